// clearance_check.cpp: the on-line clearance check.
#include "netlist/clearance_check.h"

#include <algorithm>
#include <set>
#include <tuple>
#include <unordered_set>
#include <vector>

#include "boarddb/board.h"
#include "boarddb/component.h"
#include "boarddb/extents.h"
#include "boarddb/fetch.h"
#include "boarddb/flags.h"
#include "boarddb/found_records.h"
#include "boarddb/kept_marks.h"
#include "boarddb/lists.h"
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
#include "common/numbering.h"
#include "common/options.h"
#include "common/progress.h"
#include "common/slots.h"
#include "netlist/component_clearance.h"
#include "netlist/net_faults.h"
#include "netlist/net_utilities.h"

namespace kdx {

namespace {

// Tests one piece after the other on a board that does not change meanwhile but for its marks.
class ClearanceTest {
 public:
  // With `recording` false, marks change without undo records or drawing; TestWholeBoard uses this
  // and records the difference itself at its end.
  explicit ClearanceTest(bool recording = true) : recording_(recording) {}

  void Test(PrimitiveHeader* primitive);
  // Whether it breaks a rule; `visit` gets what it is too near to.
  bool IsAtFault(PrimitiveHeader* primitive, FunctionRef<void(PrimitiveHeader*)> visit);
  void ChangeMark(PrimitiveHeader* primitive, bool inError);
  // A via is looked at for planes alone, a pad also for being cut off; for other kinds the answer
  // is false, whatever their clearances.
  bool HasFault(const PrimitiveHeader* primitive) {
    if (primitive->Kind == RecordKind::Via) return faults_.IsOnForeignPlane(primitive);
    if (primitive->Kind != RecordKind::Pad) return false;
    return faults_.IsOnForeignPlane(primitive) || faults_.IsCutOff(static_cast<const Pad*>(primitive));
  }

  const RuleClearances Clearances = LoadRuleClearances();
  // What only the design rule check sees of these was before they changed.
  std::unordered_set<PrimitiveHeader*> ChangedWithKeptMark;

 private:
  const bool recording_;  // and drawing
  NetFaults faults_;
  RoomAroundNets room_;
};

void ClearanceTest::ChangeMark(PrimitiveHeader* primitive, bool inError) {
  if (IsPrimitiveInError(primitive) == inError) return;
  // A mark with KeptErrorFlag stays, as this check cannot retest what the design rule check found;
  // here it goes only when the piece itself has changed. Setting a mark is not held back.
  if (!inError && TestFlag(primitive, KeptErrorFlag) && !ChangedWithKeptMark.contains(primitive)) return;
  if (!recording_) return (inError ? SetPrimitiveErrorMark : ClearPrimitiveErrorMark)(primitive);
  // Undrawn with the old mark and redrawn with the new one, so the change has to stand between the
  // two calls.
  UndrawRecord(primitive);
  (inError ? SetErrorMarkRecorded : ClearErrorMarkRecorded)(primitive->Kind, primitive);
  MarkBoardModified();  // its file keeps the marks
  RedrawRecord(primitive);
}

// Goes through all violations instead of stopping at the first, because callers need each
// obstacle. An obstacle may be visited more than once when the piece has several shapes.
bool ClearanceTest::IsAtFault(PrimitiveHeader* primitive, FunctionRef<void(PrimitiveHeader*)> visit) {
  const ClearanceModes modes = GetClearanceModes(primitive);
  const bool isLine = primitive->Kind == RecordKind::Track || primitive->Kind == RecordKind::Arc;
  bool violates = false;
  ForEachTakenShape(primitive, Clearances, [&](const ClearanceShape& shape) {
    // This leaves the lambda, not the method: only the search around this one shape is saved, and
    // the next shape is still looked at.
    if (isLine && room_.HasRoom(shape, modes)) return;
    ForEachClearanceViolation(shape, modes, primitive, [&](PrimitiveHeader* obstacle) {
      violates = true;
      visit(obstacle);
    });
  });
  return violates || HasFault(primitive);
}

// Sets the piece's own mark either way, but those of its obstacles only to true. An obstacle
// tested later is judged anew by its own test, so the last test decides; FindFaults and Run keep
// to the same rule.
void ClearanceTest::Test(PrimitiveHeader* primitive) {
  if (!IsClearanceTested(primitive)) return ChangeMark(primitive, false);  // got on copper
  StepProgress();
  ChangeMark(primitive, IsAtFault(primitive, [this](PrimitiveHeader* obstacle) { ChangeMark(obstacle, true); }));
}

// Only the design rule check marks components that are too near to each other.
void ForEachMarkedPartWithRoom(FunctionRef<void(Component*)> visit) {
  std::vector<PlacedPart> parts;
  ForEachPrimitiveInError([&](PrimitiveHeader* marked) {
    if (marked->Kind != RecordKind::Component || !IsOnBoard(marked)) return;
    // Listed at the first marked component, so that a board without such marks does not pay for
    // it.
    if (parts.empty()) parts = ListPlacedParts();
    const PlacedPart part(static_cast<Component*>(marked));
    // A part is left out of its own comparison, or it could count as too near to itself.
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
  // Marks are wiped so that the tests below start afresh. Those with KeptErrorFlag survive, since
  // ChangeMark finds nothing in ChangedWithKeptMark here; components are left to
  // ClearMarksOfPartsWithRoom.
  ForEachPrimitiveInError([&](PrimitiveHeader* primitive) {
    before.insert(primitive);
    if (primitive->Kind != RecordKind::Component) test.ChangeMark(primitive, false);
  });
  ClearMarksOfPartsWithRoom(test);
  ClearDrcScratch();
  // After a stop the loop runs on without testing, to give the remaining pieces back the marks
  // they had before the wipe.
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
  // Only differences are recorded. With marks on A and B before and on B and C now, B is struck
  // from `before`, C is recorded here as new, and A, which is left over, is recorded below as
  // lost.
  ForEachPrimitiveInError([&](PrimitiveHeader* primitive) {
    if (before.erase(primitive) == 0) record(primitive);
  });
  std::ranges::for_each(before, record);
  NoteBoardChecked(!OperationAborted);
}

// What has changed, and what bears a mark around it, as it was and as it is.
class ChangeCheck {
 public:
  void Add(PrimitiveHeader* primitive) { toTest_.Of(primitive); }
  // The flag is noted before anything is tested: it lets ChangeMark clear a kept mark of this
  // piece, and Run drops the flag at its end.
  void AddChanged(PrimitiveHeader* primitive) {
    if (TestFlag(primitive, KeptErrorFlag)) test_.ChangedWithKeptMark.insert(primitive);
    Add(primitive);
  }
  void AddMarkedAround(const PrimitiveHeader* primitive);
  void AddFaults(const StepChanges& step, const std::set<Net*>& changed);

  // All findings are gathered before the first of these marks changes, so a stop during the search
  // leaves the copper marks as they were.
  void Run(bool mayBeStopped, bool partsHaveChanged) {
    const ProgressPhase phase("Clearance Check", toTest_.Count(), !mayBeStopped);
    if (partsHaveChanged) ClearMarksOfPartsWithRoom(test_);
    const std::vector<Finding> findings = FindFaults(mayBeStopped);
    // The count is read anew, because FindFaults has numbered obstacles that were not in the list
    // before; `findings` has grown along with it.
    for (int number = 0; number < toTest_.Count(); ++number) {
      if (mayBeStopped) PumpMessages();
      if (mayBeStopped && OperationAborted) return;
      const Finding& finding = findings[std::size_t(number)];
      // Gives the marks that testing by number would leave. If piece 5 finds no fault itself but
      // piece 8 finds it too near, it is marked; if only piece 3 did, its own later test counts
      // and it is not.
      test_.ChangeMark(toTest_[number], finding.IsAtFault || finding.LastFoundBy > number);
    }
    for (PrimitiveHeader* primitive : test_.ChangedWithKeptMark) ClearFlag(primitive, KeptErrorFlag);
  }

 private:
  // Whose mark says something else, for whatever reason.
  void AddFault(PrimitiveHeader* drilled) {
    // A null pad is passed over. A mark that differs from HasFault need not be wrong, as it may
    // come from a clearance; the piece is merely tested again.
    if (drilled && IsClearanceTested(drilled) && IsPrimitiveInError(drilled) != test_.HasFault(drilled)) Add(drilled);
  }

  struct Finding {
    bool IsAtFault;
    int LastFoundBy = none;  // of all that are too near to it, by their numbers: the last one tested is right
  };
  // Lower than every number, so that `LastFoundBy > number` is false for what nobody has found.
  static constexpr int none = -1;
  std::vector<int> InStrips() const;
  std::vector<Finding> FindFaults(bool mayBeStopped);

  ClearanceTest test_;
  Numbering<PrimitiveHeader*> toTest_;
};

// By their numbers, in an order in which neighbours are near each other: what is around them is still in the cache.
std::vector<int> ChangeCheck::InStrips() const {
  // Sorted by the strip of the lower edge, then by the left edge; the number comes last and
  // settles ties.
  std::vector<std::tuple<int, Length, int>> places;
  for (int number = 0; number < toTest_.Count(); ++number) {
    const WorldBox box = GetIndexBox(toTest_[number]);
    places.emplace_back(BucketOf(box.Y1), box.X1, number);
  }
  std::ranges::sort(places);
  std::vector<int> numbers;
  for (const auto& place : places) numbers.push_back(std::get<2>(place));
  return numbers;
}

// Also of what is not tested itself: that is numbered behind the others.
std::vector<ChangeCheck::Finding> ChangeCheck::FindFaults(bool mayBeStopped) {
  // One finding for each number given so far. InStrips is evaluated once, before the loop, so
  // obstacles numbered during the search are not tested themselves.
  std::vector<Finding> findings(std::size_t(toTest_.Count()), {false});
  for (const int number : InStrips()) {
    if (mayBeStopped && OperationAborted) break;
    PrimitiveHeader* const primitive = toTest_[number];
    if (!IsClearanceTested(primitive)) continue;  // got on copper
    StepProgress();
    const bool isAtFault = test_.IsAtFault(primitive, [&](PrimitiveHeader* obstacle) {
      // An obstacle not met before gets the next free number, which equals the size of `findings`;
      // adding one entry keeps both in step. It starts as at fault, since no test of its own will
      // say so.
      const auto other = std::size_t(toTest_.Of(obstacle));
      if (other == findings.size()) findings.push_back({true});
      // Strip order is not the order of the numbers: when piece 9 finds it first and piece 4
      // afterwards, 9 has to stay.
      findings[other].LastFoundBy = std::max(findings[other].LastFoundBy, number);
    });
    findings[std::size_t(number)].IsAtFault = isAtFault;
  }
  return findings;
}

// Neighbours that bear a mark may owe it to this piece and have to be tested again. Those without
// one need no entry: if they are too near now, the test of the piece itself finds them.
void ChangeCheck::AddMarkedAround(const PrimitiveHeader* primitive) {
  if (CurrentBoard->Pools.InError.empty() || !LiesOnCopper(primitive)) return;
  ForEachTakenShape(primitive, test_.Clearances, [&](const ClearanceShape& shape) {
    // Searched as far as the largest clearance of all rules, so that no marked neighbour is missed
    // whichever rule applies to it.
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
  for (std::size_t next = 0; next < step.Copper.size(); ++next) {
    FetchAhead(step.Copper, next, &ChangedCopper::Primitive);
    const ChangedCopper& copper = step.Copper[next];
    // The state before counts as well: a pad that changed its net or plane can alter the faults of
    // both the old and the new one.
    if (copper.Before()) add(copper.Before());
    add(copper.Primitive);
  }
  // Codes that stand for no plane layer are dropped, so that the walks over all pads and vias
  // below are spared when no plane is concerned.
  std::erase_if(planes, [](int layer) { return !IsPlaneLayer(layer); });
  if (!planes.empty()) {
    const auto addTied = [&](Pad* pad) {
      const bool isTied = planes.contains(PlaneLayerOfCode(pad->PlaneConnection));
      if (isTied || pad->PlaneClearance <= 0) AddFault(pad);
      // Through a plane, a change can cut off or join pads far away, so the whole net of each tied
      // pad is looked at.
      if (isTied) nets.insert(GetNetOnBoard(pad));
    };
    const auto addTouching = [&](Via* via) {
      if (via->PlaneClearance <= 0) AddFault(via);
    };
    ForEachPad(addTied);
    ForEachOwnedPad(addTied);
    ForEachVia(addTouching);
    ForEachOwnedVia(addTouching);
  }
  for (const Net* net : nets)
    if (IsLinked(net))
      for (NetNode* node = net->Nodes; node; AdvanceNode(node)) AddFault(node->Pad);
}

}  // namespace

bool IsClearanceTested(const PrimitiveHeader* primitive) {
  // A proxy pad stands for the open end of a connection and is no copper of its own.
  if (primitive->Kind == RecordKind::Pad && IsProxyPad(static_cast<const Pad*>(primitive))) return false;
  return LiesOnCopper(primitive) && !IsHiddenText(primitive);
}

ClearanceModes GetClearanceModes(const PrimitiveHeader* primitive) {
  return {
      .Net = GetNetOnBoard(primitive),
      // Texts are obstacles for all copper, so all copper is one for them.
      .ExemptOnlyWithNet = primitive->Kind == RecordKind::String,
      .IgnoreKeepOut = primitive->Kind == RecordKind::Pad,
      .SelectedCollide = true,  // the user selects for many reasons
  };
}

// Changes no mark and keeps the order of `marked`. Components are judged by their room to other
// parts, everything else by the same test that sets the marks.
std::vector<PrimitiveHeader*> FindConfirmedMarks(const std::vector<PrimitiveHeader*>& marked) {
  std::vector<PrimitiveHeader*> confirmed;
  std::unordered_set<PrimitiveHeader*> withRoom;
  ForEachMarkedPartWithRoom([&](Component* part) { withRoom.insert(part); });
  ClearanceTest test(false);
  for (PrimitiveHeader* primitive : marked) {
    const bool isAtFault = primitive->Kind == RecordKind::Component
                               ? !withRoom.contains(primitive)
                               : IsClearanceTested(primitive) && test.IsAtFault(primitive, [](PrimitiveHeader*) {});
    if (isAtFault) confirmed.push_back(primitive);
  }
  return confirmed;
}

namespace {

// CheckReplayedStep knows the step of a check by this text, so RunClearanceCheck has to open its
// group with it.
constexpr std::string_view checkDescription = "Clearance Check";  // of its step

}  // namespace

// Without a board there is nothing left to check, so the answer is true.
bool IsBoardChecked() { return !CurrentBoard || CurrentBoard->Checked; }
void NoteBoardChecked(bool checked) {
  if (CurrentBoard) CurrentBoard->Checked = checked;
}

void CheckStep(const StepChanges& step, const std::set<Net*>& nets) {
  // With the live check off nothing is tested, but changed copper or planes make the earlier
  // result void. Other steps leave it standing.
  if (!Options->LiveClearanceCheck) {
    if (!step.Copper.empty() || !step.Planes.empty()) NoteBoardChecked(false);
    return;
  }
  ChangeCheck check;
  for (std::size_t next = 0; next < step.Copper.size(); ++next) {
    PumpMessages();
    if (OperationAborted) return;
    FetchAhead(step.Copper, next, &ChangedCopper::Primitive);
    const ChangedCopper& changed = step.Copper[next];
    // Neighbours are gathered around the old place and the new one: the first may lose their
    // marks, the second may owe theirs to something that is still there. Removed copper is not
    // tested itself.
    if (changed.Before()) check.AddMarkedAround(changed.Before());
    check.AddMarkedAround(changed.Primitive);
    if (IsOnBoard(changed.Primitive)) check.AddChanged(changed.Primitive);
  }
  check.AddFaults(step, nets);
  const auto isOfComponent = [](const ChangedCopper& changed) { return changed.Primitive->Owner != nullptr; };
  check.Run(true, std::ranges::any_of(step.Copper, isOfComponent));
}

void CheckReplayedStep(UndoGroup* replayed) {
  if (!replayed) return;
  // With the marks of a check goes what it knew.
  const bool isCheck = replayed->Description == checkDescription;
  // A check that is done again makes the board checked, one that is undone makes it unchecked.
  // With the live check off, any other replayed step makes it unchecked too; with it on, the state
  // stays.
  if (isCheck || !Options->LiveClearanceCheck) NoteBoardChecked(isCheck && replayed->Done);
  if (!Options->LiveClearanceCheck) return;
  ForEachMarkedPartWithRoom([&](Component* part) {
    UndrawRecord(part);
    // The clearing goes into the replayed group itself, not into a new step of the history.
    ClearErrorMarkInStep(*replayed, part);
    MarkBoardModified();  // its file keeps the marks, and the step may have been a selection
    RedrawRecord(part);
  });
}

void CheckClearance(PrimitiveHeader* primitive) {
  if (!Options->LiveClearanceCheck) return;
  ChangeCheck check;
  check.AddMarkedAround(primitive);
  // What has been removed is no longer tested, but the marks around it are. Add is used instead of
  // AddChanged, so a kept mark stays until the step ends.
  if (IsOnBoard(primitive)) check.Add(primitive);
  check.Run(false, false);
}

void CheckAllClearances(std::string_view done) {
  if (!Options->LiveClearanceCheck) return NoteBoardChecked(false);
  const AbortAside whole;  // what came before it is done
  TestWholeBoard(!done.empty());
  if (OperationAborted) LeaveUnchecked(done);
}

void LeaveUnchecked(std::string_view done) {
  NoteBoardChecked(false);
  // The second sentence is added only while the live check is on; otherwise `done` is shown alone.
  ShowStopMessage(std::string(done) + (Options->LiveClearanceCheck ? ". " + std::string(checkStoppedText) : ""));
}

namespace {

void CheckWholeBoard() {
  const BusyCursor busy;
  CompleteUndoGroup();
  SetLayerVisible(ErrorLayer, true);
  DeselectAll();
  TestWholeBoard(true);
  // TestWholeBoard changes marks without drawing them, so the view is redrawn as a whole.
  CallRedrawViewHook();
  if (OperationAborted) ShowStopMessage(checkStoppedText);
}

}  // namespace

void AskAndRunClearanceCheck() {
  // The question comes last, so the user is not asked when the check is off or the board has no
  // nets.
  if (Options->LiveClearanceCheck && BoardHasNets() && AskClearanceCheck()) CheckWholeBoard();
}

void RunClearanceCheck() {
  if (!RequireNetsLoaded()) return;
  BeginUndoGroup(checkDescription);
  CheckWholeBoard();
}

void ClearDrcErrorMarks() {
  ForEachPrimitiveInError([](PrimitiveHeader* primitive) {
    // Without this, ChangeMark would hold on to a mark that is set here later. Neither change is
    // recorded for undo.
    ClearFlag(primitive, KeptErrorFlag);
    ClearPrimitiveErrorMark(primitive);
    MarkBoardModified();
  });
  ClearDrcScratch();
  NoteBoardChecked(false);
  CallRedrawViewHook();
}

void ClearDrcScratch() {
  ForEachPrimitive([](PrimitiveHeader* primitive) {
    SetNumber(primitive, 0);
    SetPrimitiveTag(primitive, 0);
  });
}

}  // namespace kdx
