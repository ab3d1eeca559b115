// clearance_check.cpp: the on-line clearance check.
#include "netlist/clearance_check.h"

#include <algorithm>
#include <array>
#include <vector>

#include "boarddb/board.h"
#include "boarddb/component.h"
#include "boarddb/extents.h"
#include "boarddb/flags.h"
#include "boarddb/pad.h"
#include "boarddb/recorders.h"
#include "boarddb/settings.h"
#include "boarddb/slots.h"
#include "boarddb/walks.h"
#include "clearance/clearance_search.h"
#include "clearance/planes.h"
#include "clearance/sweeps.h"
#include "common/cursor.h"
#include "common/messages.h"
#include "common/options.h"
#include "common/progress.h"
#include "common/slots.h"
#include "common/value_scope.h"
#include "netlist/net_utilities.h"

namespace kdx {

namespace {

bool checking = false;  // a test that is reached from inside another one does nothing
bool drawing = true;

void ChangeMark(PrimitiveHeader* primitive, bool inError) {
  if (IsPrimitiveInError(primitive) == inError) return;
  if (drawing) UndrawRecord(primitive);
  (inError ? SetErrorMarkRecorded : ClearErrorMarkRecorded)(primitive->Kind, primitive);
  MarkBoardModified();  // its file keeps the marks
  if (drawing) RedrawRecord(primitive);
}

bool IsTested(const PrimitiveHeader& primitive) {
  if (primitive.Kind == RecordKind::Pad && IsProxyPad(static_cast<const Pad*>(&primitive))) return false;
  return LiesOnCopper(&primitive) && !IsHiddenText(&primitive);
}

bool LiesInForeignPlane(const Pad& pad, const Net* net) {
  if (pad.HoleSize == 0) return false;
  const Net* plane = GetPlaneRegionNetAt(pad.X, pad.Y, pad.PlaneConnection);
  return IsLinked(plane) && plane != net;
}

// The test itself, which knows no guard.
void Test(PrimitiveHeader* primitive) {
  if (!IsTested(*primitive)) {
    ChangeMark(primitive, false);  // got on copper
    return;
  }
  StepProgress();
  const Net* const net = GetNetOnBoard(primitive);
  const bool isPad = primitive->Kind == RecordKind::Pad;
  const ClearanceModes modes{
      .Net = net,
      // Texts are obstacles for all copper, so all copper is one for them.
      .ExemptOnlyWithNet = primitive->Kind == RecordKind::String,
      .IgnoreKeepOut = isPad,
      .SelectedCollide = true,  // the user selects for many reasons
  };
  bool violates = isPad && LiesInForeignPlane(*static_cast<Pad*>(primitive), net);
  const RuleClearances clearances = LoadRuleClearances();
  const LayerSpan layers = GetShapeLayers(primitive);
  for (int layer = layers.First; layer <= layers.Last; ++layer)
    ForEachClearanceViolation(BuildShape(primitive, layer, clearances), modes, primitive,
                              [&](PrimitiveHeader* obstacle) {
                                violates = true;
                                ChangeMark(obstacle, true);
                              });
  ChangeMark(primitive, violates);
}

void TestGuarded(PrimitiveHeader* primitive) {
  if (!primitive || primitive->Kind == RecordKind::Polygon || !Options->LiveClearanceCheck || checking) return;
  const ValueScope guard(checking, true);
  if (primitive->Kind != RecordKind::Component) return Test(primitive);
  auto* const component = static_cast<Component*>(primitive);
  ForEachComponentPrimitive(component, Test);
  for (TextString* text : {component->Designator, component->Comment})
    if (text) Test(text);
}

// Few marks are tested without letting events in: what the user types meanwhile belongs to the command.
template <class Choose>
void Recheck(bool few, Choose choose) {
  if (!Options->LiveClearanceCheck || checking) return;
  std::vector<PrimitiveHeader*> marked;
  ForEachPrimitiveInError([&](PrimitiveHeader* primitive) {
    if (choose(GetIndexBox(primitive))) marked.push_back(primitive);
  });
  if (marked.empty()) return;
  const AbortAside once;  // Escape ends this check, not the command
  const ProgressPhase phase("Clearance Check", static_cast<int>(marked.size()), few);
  for (PrimitiveHeader* primitive : marked) {
    if (OperationAborted) return;
    TestGuarded(primitive);
  }
}

void TestAndRecheck(PrimitiveHeader* primitive) {
  TestGuarded(primitive);
  RecheckMarkedPrimitives();
}

void ClearErrorMarks() {
  ForEachPrimitiveInError([](PrimitiveHeader* primitive) {
    ClearPrimitiveErrorMark(primitive);
    MarkBoardModified();
  });
}

// Without the box tree, which takes longer to build than it saves.
void TestWholeBoard() {
  std::vector<PrimitiveHeader*> all;
  ForEachPrimitive([&](PrimitiveHeader* primitive) { all.push_back(primitive); });
  const ProgressPhase phase("Clearance Check", static_cast<int>(all.size()));
  ForEachPrimitiveInError([](PrimitiveHeader* primitive) { ChangeMark(primitive, false); });
  ClearDrcScratch();
  for (PrimitiveHeader* primitive : all) {
    if (OperationAborted) break;
    TestGuarded(primitive);
  }
}

}  // namespace

void CheckClearance(PrimitiveHeader* primitive) { TestGuarded(primitive); }
void CheckTrackClearance(Track* track) { TestGuarded(track); }
void CheckViaClearance(Via* via) { TestGuarded(via); }
void CheckPadClearance(Pad* pad) { TestGuarded(pad); }
void CheckFillClearance(Fill* fill) { TestGuarded(fill); }
void CheckArcClearance(Arc* arc) { TestGuarded(arc); }
void CheckStringClearance(TextString* string) { TestGuarded(string); }
void CheckComponentClearance(Component* component) { TestGuarded(component); }

void CheckViaClearanceAndRecheck(Via* via) { TestAndRecheck(via); }
void CheckPadClearanceAndRecheck(Pad* pad) { TestAndRecheck(pad); }
void CheckFillClearanceAndRecheck(Fill* fill) { TestAndRecheck(fill); }
void CheckArcClearanceAndRecheck(Arc* arc) { TestAndRecheck(arc); }
void CheckStringClearanceAndRecheck(TextString* string) { TestAndRecheck(string); }
void CheckComponentClearanceAndRecheck(Component* component) { TestAndRecheck(component); }

void RecheckMarkedPrimitives() {
  Recheck(false, [](const WorldBox&) { return true; });
}

void RecheckMarkedInRect(Length x1, Length y1, Length x2, Length y2) {
  RecheckMarkedNear(std::array{NormaliseBox(WorldBox{x1, y1, x2, y2})});
}

void RecheckMarkedNear(std::span<const WorldBox> boxes) {
  const std::int64_t reach = 2 * std::int64_t{GetLargestClearance()};
  Recheck(true, [&](const WorldBox& marked) {
    return std::any_of(boxes.begin(), boxes.end(),
                       [grown = GrowBox(marked, reach)](const WorldBox& box) { return BoxesOverlap(grown, box); });
  });
}

void AskAndRunClearanceCheck() {
  if (Options->LiveClearanceCheck && AskClearanceCheck()) RunClearanceCheck();
}

void RunClearanceCheck() {
  if (!RequireNetsLoaded()) return;
  const BusyCursor busy;
  BeginUndoGroup("Clearance Check");
  SetLayerVisible(ErrorLayer, true);
  DeselectAll();
  {
    const ValueScope live(Options->LiveClearanceCheck, true), undrawn(drawing, false);
    TestWholeBoard();
  }
  CallRedrawViewHook();
}

void ClearDrcErrorMarks() {
  ClearErrorMarks();
  ClearDrcScratch();
  CallRedrawViewHook();
}

void ClearDrcScratch() {
  ForEachPrimitive([](PrimitiveHeader* primitive) {
    SetNumber(primitive, 0);
    SetPrimitiveTag(primitive, 0);
  });
}

}  // namespace kdx
