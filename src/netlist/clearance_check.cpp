// clearance_check.cpp: the on-line clearance check.
#include "netlist/clearance_check.h"

#include <algorithm>
#include <set>
#include <unordered_set>
#include <vector>

#include "boarddb/board.h"
#include "boarddb/component.h"
#include "boarddb/flags.h"
#include "boarddb/found_records.h"
#include "boarddb/pad.h"
#include "boarddb/recorders.h"
#include "boarddb/slots.h"
#include "boarddb/step_changes.h"
#include "boarddb/undo.h"
#include "boarddb/walks.h"
#include "clearance/clearance_search.h"
#include "clearance/sweeps.h"
#include "common/cursor.h"
#include "common/function_ref.h"
#include "common/messages.h"
#include "common/options.h"
#include "common/progress.h"
#include "common/slots.h"
#include "netlist/component_clearance.h"
#include "netlist/net_faults.h"
#include "netlist/net_utilities.h"

namespace kdx {

namespace {

bool IsTested(const PrimitiveHeader& primitive) {
  if (primitive.Kind == RecordKind::Pad && IsProxyPad(static_cast<const Pad*>(&primitive))) return false;
  return LiesOnCopper(&primitive) && !IsHiddenText(&primitive);
}

// Tests one piece after the other on a board that does not change meanwhile but for its marks.
class ClearanceTest {
 public:
  explicit ClearanceTest(bool recording = true) : recording_(recording) {}

  void Test(PrimitiveHeader* primitive);
  void ChangeMark(PrimitiveHeader* primitive, bool inError);
  bool HasFault(const Pad* pad) { return faults_.IsOnForeignPlane(pad) || faults_.IsCutOff(pad); }

  const RuleClearances Clearances = LoadRuleClearances();

 private:
  const bool recording_;  // and drawing
  NetFaults faults_;
};

void ClearanceTest::ChangeMark(PrimitiveHeader* primitive, bool inError) {
  if (IsPrimitiveInError(primitive) == inError) return;
  if (!recording_) return (inError ? SetPrimitiveErrorMark : ClearPrimitiveErrorMark)(primitive);
  UndrawRecord(primitive);
  (inError ? SetErrorMarkRecorded : ClearErrorMarkRecorded)(primitive->Kind, primitive);
  MarkBoardModified();  // its file keeps the marks
  RedrawRecord(primitive);
}

void ClearanceTest::Test(PrimitiveHeader* primitive) {
  if (!IsTested(*primitive)) return ChangeMark(primitive, false);  // got on copper
  StepProgress();
  const bool isPad = primitive->Kind == RecordKind::Pad;
  const ClearanceModes modes{
      .Net = GetNetOnBoard(primitive),
      // Texts are obstacles for all copper, so all copper is one for them.
      .ExemptOnlyWithNet = primitive->Kind == RecordKind::String,
      .IgnoreKeepOut = isPad,
      .SelectedCollide = true,  // the user selects for many reasons
  };
  bool violates = false;
  ForEachTakenShape(primitive, Clearances, [&](const ClearanceShape& shape) {
    ForEachClearanceViolation(shape, modes, primitive, [&](PrimitiveHeader* obstacle) {
      violates = true;
      ChangeMark(obstacle, true);
    });
  });
  ChangeMark(primitive, violates || (isPad && HasFault(static_cast<Pad*>(primitive))));
}

// Only the design rule check marks components that are too near to each other.
void ForEachMarkedPartWithRoom(FunctionRef<void(Component*)> visit) {
  std::vector<PlacedPart> parts;
  ForEachPrimitiveInError([&](PrimitiveHeader* marked) {
    if (marked->Kind != RecordKind::Component || !IsOnBoard(marked)) return;
    if (parts.empty()) parts = ListPlacedParts();
    const PlacedPart part(static_cast<Component*>(marked));
    const auto isNear = [&](const PlacedPart& other) { return other.Part != part.Part && AreTooNear(part, other); };
    if (std::ranges::none_of(parts, isNear)) visit(static_cast<Component*>(marked));
  });
}

void ClearMarksOfPartsWithRoom(ClearanceTest& test) {
  ForEachMarkedPartWithRoom([&](Component* part) { test.ChangeMark(part, false); });
}

// Without the box tree, which takes longer to build than it saves.
void TestWholeBoard(bool mayBeStopped) {
  std::vector<PrimitiveHeader*> all;
  ForEachPrimitive([&](PrimitiveHeader* primitive) { all.push_back(primitive); });
  const ProgressPhase phase("Clearance Check", static_cast<int>(all.size()), !mayBeStopped);
  ClearanceTest test(false);
  std::unordered_set<PrimitiveHeader*> before;
  ForEachPrimitiveInError([&](PrimitiveHeader* primitive) {
    before.insert(primitive);
    if (primitive->Kind != RecordKind::Component) test.ChangeMark(primitive, false);
  });
  ClearMarksOfPartsWithRoom(test);
  ClearDrcScratch();
  for (PrimitiveHeader* primitive : all)
    if (!OperationAborted)
      test.Test(primitive);
    else if (before.contains(primitive))
      SetPrimitiveErrorMark(primitive);  // nobody knows better
  // What has its mark again has not changed.
  const auto record = [](PrimitiveHeader* primitive) {
    RecordErrorMarkChange(primitive);
    MarkBoardModified();
  };
  ForEachPrimitiveInError([&](PrimitiveHeader* primitive) {
    if (before.erase(primitive) == 0) record(primitive);
  });
  std::ranges::for_each(before, record);
}

// What has changed, and what bears a mark around it, as it was and as it is.
class ChangeCheck {
 public:
  void Add(PrimitiveHeader* primitive) {
    if (known_.insert(primitive).second) toTest_.push_back(primitive);
  }
  void AddMarkedAround(const PrimitiveHeader* primitive);
  void AddFaults(const StepChanges& step, const std::set<Net*>& changed);

  void Run(bool partsHaveChanged = false) {
    const ProgressPhase phase("Clearance Check", static_cast<int>(toTest_.size()), true);
    if (partsHaveChanged) ClearMarksOfPartsWithRoom(test_);
    for (PrimitiveHeader* primitive : toTest_) test_.Test(primitive);
  }

 private:
  // Whose mark says something else, for whatever reason.
  void AddFault(Pad* pad) {
    if (pad && !IsProxyPad(pad) && IsPrimitiveInError(pad) != test_.HasFault(pad)) Add(pad);
  }

  ClearanceTest test_;
  std::unordered_set<const PrimitiveHeader*> known_;
  std::vector<PrimitiveHeader*> toTest_;
};

void ChangeCheck::AddMarkedAround(const PrimitiveHeader* primitive) {
  if (CurrentBoard->Pools.InError.empty() || !LiesOnCopper(primitive)) return;
  ForEachTakenShape(primitive, test_.Clearances, [&](const ClearanceShape& shape) {
    for (PrimitiveHeader* near : QueryIndexWithShape(shape, true, test_.Clearances.Largest()))
      if (IsPrimitiveInError(near)) Add(near);
  });
}

// Of the nets whose copper or connections have changed, and of those that are tied to a plane where something has.
void ChangeCheck::AddFaults(const StepChanges& step, const std::set<Net*>& changed) {
  std::set<int> planes = step.Planes;
  std::set<const Net*> nets(changed.begin(), changed.end());
  const auto add = [&](const PrimitiveHeader* primitive) {
    nets.insert(GetNetOnBoard(primitive));
    if (primitive->Kind == RecordKind::Pad)
      planes.insert(PlaneLayerOfCode(static_cast<const Pad*>(primitive)->PlaneConnection));
  };
  for (const ChangedCopper& copper : step.Copper) {
    if (copper.Before()) add(copper.Before());
    add(copper.Primitive);
  }
  std::erase_if(planes, [](int layer) { return !IsPlaneLayer(layer); });
  if (!planes.empty()) {
    const auto addTied = [&](Pad* pad) {
      if (!planes.contains(PlaneLayerOfCode(pad->PlaneConnection))) return;
      AddFault(pad);
      nets.insert(GetNetOnBoard(pad));
    };
    ForEachPad(addTied);
    ForEachOwnedPad(addTied);
  }
  for (const Net* net : nets)
    if (IsLinked(net))
      for (NetNode* node = net->Nodes; node; AdvanceNode(node)) AddFault(node->Pad);
}

}  // namespace

void CheckStep(const StepChanges& step, const std::set<Net*>& nets) {
  if (!Options->LiveClearanceCheck) return;
  const AbortAside whole;
  ChangeCheck check;
  for (const ChangedCopper& changed : step.Copper) {
    if (changed.Before()) check.AddMarkedAround(changed.Before());
    check.AddMarkedAround(changed.Primitive);
    if (IsOnBoard(changed.Primitive)) check.Add(changed.Primitive);
  }
  check.AddFaults(step, nets);
  const auto isOfComponent = [](const ChangedCopper& changed) { return changed.Primitive->Owner != nullptr; };
  check.Run(std::ranges::any_of(step.Copper, isOfComponent));
}

void CheckReplayedStep(UndoGroup* replayed) {
  if (!replayed || !Options->LiveClearanceCheck) return;
  ForEachMarkedPartWithRoom([&](Component* part) {
    UndrawRecord(part);
    ClearErrorMarkInStep(*replayed, part);
    MarkBoardModified();  // its file keeps the marks, and the step may have been a selection
    RedrawRecord(part);
  });
}

void CheckClearance(PrimitiveHeader* primitive) {
  if (!Options->LiveClearanceCheck) return;
  ChangeCheck check;
  check.AddMarkedAround(primitive);
  if (IsOnBoard(primitive)) check.Add(primitive);
  check.Run();
}

void CheckAllClearances() {
  if (!Options->LiveClearanceCheck) return;
  const AbortAside whole;
  TestWholeBoard(false);
}

namespace {

void CheckWholeBoard() {
  const BusyCursor busy;
  CompleteUndoGroup();
  SetLayerVisible(ErrorLayer, true);
  DeselectAll();
  TestWholeBoard(true);
  CallRedrawViewHook();
  if (OperationAborted) ShowStopMessage(checkStoppedText);
}

}  // namespace

void AskAndRunClearanceCheck() {
  if (Options->LiveClearanceCheck && BoardHasNets() && AskClearanceCheck()) CheckWholeBoard();
}

void RunClearanceCheck() {
  if (!RequireNetsLoaded()) return;
  BeginUndoGroup("Clearance Check");
  CheckWholeBoard();
}

void ClearDrcErrorMarks() {
  ForEachPrimitiveInError([](PrimitiveHeader* primitive) {
    ClearPrimitiveErrorMark(primitive);
    MarkBoardModified();
  });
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
