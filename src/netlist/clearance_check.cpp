// clearance_check.cpp: the on-line clearance check.
#include "netlist/clearance_check.h"

#include <algorithm>
#include <map>
#include <optional>
#include <set>
#include <unordered_set>
#include <utility>
#include <vector>

#include "boarddb/board.h"
#include "boarddb/component.h"
#include "boarddb/extents.h"
#include "boarddb/connection.h"
#include "boarddb/flags.h"
#include "boarddb/found_records.h"
#include "boarddb/net.h"
#include "boarddb/pad.h"
#include "boarddb/recorders.h"
#include "boarddb/settings.h"
#include "boarddb/slots.h"
#include "boarddb/step_changes.h"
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
#include "netlist/net_parts.h"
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

bool IsTiedToPlane(const Pad* pad) { return pad->HoleSize > 0 && PlaneLayerOfCode(pad->PlaneConnection); }

// The nets that meet on the planes.
class PlaneNets {
 public:
  PlaneNets() {
    const auto add = [this](Pad* pad) {
      if (IsTiedToPlane(pad)) nets_[RegionOf(pad)].insert(GetNetOnBoard(pad));
    };
    ForEachPad(add);
    ForEachOwnedPad(add);
  }
  // Whether another net is tied to the region of the pad, or owns it.
  bool IsShorted(const Pad* pad) {
    if (!IsTiedToPlane(pad)) return false;
    const Region region = RegionOf(pad);
    const Net* const owner = GetNetOnBoard(region.second);
    return nets_[region].size() > 1 || (owner && owner != GetNetOnBoard(pad));
  }

 private:
  using Region = std::pair<int, const Polygon*>;
  static Region RegionOf(const Pad* pad) {
    const int plane = PlaneLayerOfCode(pad->PlaneConnection);
    return {plane, FindPlaneRegion(pad->X, pad->Y, plane)};
  }

  std::map<Region, std::set<const Net*>> nets_;
};

// What tests ask about whole nets and planes, made when one first needs it.
std::optional<PlaneNets> planeNets;
std::map<const Net*, NetParts> netParts;

bool IsShortedOnPlane(const Pad* pad) {
  if (!IsTiedToPlane(pad)) return false;
  if (!planeNets) planeNets.emplace();
  return planeNets->IsShorted(pad);
}

// Whether no connections lead to the pad from the first one of its net.
bool IsCutOffFromNet(const Pad* pad) {
  const NetNode* const node = FindNodeOfPad(pad);
  const Net* const net = GetNodeNet(node);
  if (!net) return false;
  NetNode* first = net->Nodes;
  while (first && IsProxyPad(first->Pad)) AdvanceNode(first);
  NetParts& parts = netParts.try_emplace(net, net).first->second;
  return first && parts.Of(pad) != parts.Of(first->Pad);
}

bool IsMisconnected(const Pad* pad) { return IsShortedOnPlane(pad) || IsCutOffFromNet(pad); }

// While it lives, the board does not change but for its marks.
class TestScope {
 public:
  TestScope() = default;
  ~TestScope() {
    planeNets.reset();
    netParts.clear();
  }
  TestScope(const TestScope&) = delete;
  TestScope& operator=(const TestScope&) = delete;

 private:
  const ValueScope<bool> guard_{checking, true};
};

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
  bool violates = isPad && IsMisconnected(static_cast<Pad*>(primitive));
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
  const TestScope scope;
  for (PrimitiveHeader* primitive : all) {
    if (OperationAborted) break;
    Test(primitive);
  }
}

// What a step of the history has changed, and what bears a mark around it, as it was and as it is.
class StepCheck {
 public:
  explicit StepCheck(const StepChanges& step) : planes_(step.Planes) {
    ForEachPrimitiveInError([this](PrimitiveHeader*) { anyMarked_ = true; });
    for (const ChangedCopper& changed : step.Copper) {
      const PrimitiveHeader* const before = changed.Before();
      if (before) LookAround(before);
      if (!IsOnBoard(changed.Primitive)) continue;
      if (before != changed.Primitive) LookAround(changed.Primitive);
      Add(changed.Primitive);
    }
    if (std::ranges::any_of(planes_, IsPlaneLayer)) AddPadsOnPlanes();
    for (const Net* net : step.Nets)
      if (IsLinked(net))
        for (NetNode* node = net->Nodes; node; AdvanceNode(node)) AddMisconnected(node->Pad);
  }

  void Run() {
    const ProgressPhase phase("Clearance Check", static_cast<int>(toTest_.size()), true);
    for (PrimitiveHeader* primitive : toTest_) Test(primitive);
  }

 private:
  void Add(PrimitiveHeader* primitive) {
    if (known_.insert(primitive).second) toTest_.push_back(primitive);
  }

  void LookAround(const PrimitiveHeader* primitive) {
    if (primitive->Kind == RecordKind::Pad && IsTiedToPlane(static_cast<const Pad*>(primitive)))
      planes_.insert(PlaneLayerOfCode(static_cast<const Pad*>(primitive)->PlaneConnection));
    if (!anyMarked_ || !LiesOnCopper(primitive)) return;
    const LayerSpan layers = GetShapeLayers(primitive);
    for (int layer = layers.First; layer <= layers.Last; ++layer)
      for (PrimitiveHeader* near :
           QueryIndexWithShape(BuildShape(primitive, layer, clearances_), false, true, clearances_.Largest()))
        if (IsPrimitiveInError(near)) Add(near);
  }

  // Or those that no longer are.
  void AddMisconnected(Pad* pad) {
    if (!IsProxyPad(pad) && IsPrimitiveInError(pad) != IsMisconnected(pad)) Add(pad);
  }

  void AddPadsOnPlanes() {
    const auto add = [this](Pad* pad) {
      if (planes_.contains(PlaneLayerOfCode(pad->PlaneConnection))) AddMisconnected(pad);
    };
    ForEachPad(add);
    ForEachOwnedPad(add);
  }

  const RuleClearances clearances_ = LoadRuleClearances();
  std::set<int> planes_;
  bool anyMarked_ = false;
  std::unordered_set<const PrimitiveHeader*> known_;
  std::vector<PrimitiveHeader*> toTest_;
};

}  // namespace

void CheckStep(const StepChanges& step) {
  if (!Options->LiveClearanceCheck || checking) return;
  const AbortAside whole;
  const SpatialIndexScope ownIndex;
  const TestScope scope;
  StepCheck(step).Run();
}

void CheckClearance(PrimitiveHeader* primitive) {
  if (!primitive || primitive->Kind == RecordKind::Polygon || !Options->LiveClearanceCheck || checking) return;
  const TestScope scope;
  if (primitive->Kind != RecordKind::Component) return Test(primitive);
  auto* const component = static_cast<Component*>(primitive);
  ForEachComponentPrimitive(component, Test);
  for (TextString* text : {component->Designator, component->Comment})
    if (text) Test(text);
}

void RecheckMarkedPrimitives() {
  if (!Options->LiveClearanceCheck || checking) return;
  std::vector<PrimitiveHeader*> marked;
  ForEachPrimitiveInError([&](PrimitiveHeader* primitive) { marked.push_back(primitive); });
  const TestScope scope;
  for (PrimitiveHeader* primitive : marked) Test(primitive);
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
