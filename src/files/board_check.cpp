// board_check.cpp: the legal range of every field, and the walk over the board that enforces it.
#include "files/board_check.h"

#include <algorithm>
#include <cmath>
#include <string>
#include <vector>

#include "boarddb/arc.h"
#include "boarddb/component.h"
#include "boarddb/constructors.h"
#include "boarddb/extents.h"
#include "boarddb/fields.h"
#include "boarddb/lists.h"
#include "boarddb/pad.h"
#include "boarddb/walks.h"
#include "common/file_at_fault.h"
#include "common/file_viewer.h"
#include "common/lengths.h"
#include "common/messages.h"
#include "common/progress.h"
#include "common/value_scope.h"
#include "files/component_place.h"
#include "files/legal_codes.h"
#include "files/pad_types.h"
#include "files/record_numbers.h"
#include "files/repair_log.h"
#include "geometry/angles.h"
#include "platform/input.h"
#include "platform/io_result.h"

namespace kdx {
namespace {

// --- Fields. Each answers whether the value was out of range.

bool Hold(Length& value, Length lowest, Length highest, Length below) {
  // A value above the range gets highest, one under it gets below, which need not be lowest.
  // Repair passes the larger of lowest and 0: in a range of -1 to 100, -5 becomes 0, while -1
  // itself stands.
  if (value >= lowest && value <= highest) return false;
  value = value < lowest ? below : highest;
  return true;
}
bool HoldCoordinate(Length& value) { return Hold(value, 0, maxCoordinate, 0); }

bool HoldAngle(Real& angle) {
  // 0 and 360 both stand, so a full turn isn't reduced to nothing.
  if (angle >= 0 && angle <= 360) return false;
  angle = NormaliseTurn(angle);
  return true;
}

// Moves both ends along an axis, so that what fits keeps its length.
bool HoldPair(Length& first, Length& second) {
  // The first end found outside leads and the other follows by the same shift: (-100, 300) becomes
  // (0, 400). What still falls outside is clamped, so a pair longer than the area is shortened.
  // The sum is made in 64 bits.
  for (auto [leader, follower] : {std::pair(&first, &second), std::pair(&second, &first)}) {
    const std::int64_t before = *leader;
    if (!HoldCoordinate(*leader)) continue;
    *follower = ClampToArea(std::int64_t{*follower} + *leader - before);
    return true;
  }
  return false;
}

// --- Records. `isFree`: on the board itself, where places are checked one by one. All checks run: hence "|".

// What the list of fields (boarddb/fields.h) doesn't say.
bool RepairWhole(Record&, bool) { return false; }

bool RepairWhole(Track& track, bool isFree) {
  // Tracks of a component stay put here, since moving one alone would tear it from the rest.
  return isFree && (HoldPair(track.X1, track.X2) | HoldPair(track.Y1, track.Y2));
}

bool RepairWhole(Fill& fill, bool isFree) {
  if (!isFree) return false;
  // Widening comes before HoldPair, which then pushes the fill back: with both X at maxCoordinate,
  // X2 goes a step beyond, and the pair ends at maxCoordinate - textFileStep and maxCoordinate.
  const bool changed = fill.X1 == fill.X2 || fill.Y1 == fill.Y2;
  if (fill.X1 == fill.X2) fill.X2 = ToLength(std::int64_t(fill.X2) + textFileStep);
  if (fill.Y1 == fill.Y2) fill.Y2 = ToLength(std::int64_t(fill.Y2) + textFileStep);
  return changed | HoldPair(fill.X1, fill.X2) | HoldPair(fill.Y1, fill.Y2);
}

bool RepairWhole(Pad& pad, bool) {
  if (pad.TopShape != ProxyShape && pad.MidShape != ProxyShape && pad.BottomShape != ProxyShape) return false;
  const bool changed = pad.TopSizeX || pad.TopSizeY;
  pad.TopSizeX = pad.TopSizeY = pad.HoleSize = 0;
  pad.PlaneConnection = 0;
  return changed;
}

template <typename T>
bool Repair(T& record, bool isFree) {
  // Runs before the single fields: a pair shifted as a whole is in range by then, so
  // HoldCoordinate below finds nothing to cut and the length survives.
  bool changed = RepairWhole(record, isFree);
  ForEachField<T>([&](auto field) {
    if constexpr (field.isSize)
      changed |= Hold(field(record), field.lowest, field.highest, std::max(field.lowest, 0));
    else if constexpr (field.role == FieldRole::Angle)
      changed |= HoldAngle(field(record));
    else if constexpr (field.isPlace)
      changed |= isFree && HoldCoordinate(field(record));
  });
  return changed;
}

// Logged, though nothing can be repaired.
bool IsInvisible(const Pad& pad) {
  // A pad counts as visible if some layer has a width and some layer, perhaps another, has a
  // height.
  return !IsProxyPad(&pad) &&
         ((!pad.TopSizeX && !pad.MidSizeX && !pad.BottomSizeX) || (!pad.TopSizeY && !pad.MidSizeY && !pad.BottomSizeY));
}
bool IsInvisible(const PrimitiveHeader&) { return false; }

// Box and angles depend on fields that a repair may change. Other records fall to the base-class
// overload, which does nothing.
void BringUpToDate(TextString* text) { UpdateStringBox(text); }
void BringUpToDate(Arc* arc) { NormalizeArcAngles(arc); }
void BringUpToDate(PrimitiveHeader*) {}

// --- The board

class BoardCheck {
 public:
  explicit BoardCheck(bool isLogged) : isLogged_(isLogged), log_(isLogged) {}

  CheckResult Run();

 private:
  void CheckNet(Net* net);
  template <typename T>
  void Check(T* record);
  void CheckComponent(Component* component);
  void CheckPadNames(const Component* component);

  // Checking a record puts it on its list anew, so the walk comes first.
  template <typename T>
  void CheckAll(void (*forEach)(Procedure<T>)) {
    std::vector<T*> records;
    forEach([&](T* record) { records.push_back(record); });
    for (T* record : records) Check(record);
  }

  const bool isLogged_;
  RepairLog log_;
  // True while the parts of components are checked; Check then leaves places and lists alone.
  bool inComponent_ = false;
  bool isDamaged_ = false;
  bool hasChanges_ = false;
};

void BoardCheck::CheckNet(Net* net) {
  StepProgress();
  // Repairs to a net are neither logged nor counted in hasChanges_; missing ends of nodes and
  // connections are reported as damage and stay as they are.
  HoldToRange(*net);
  net->Priority = LegalPriority(net->Priority);
  net->Topology = LegalTopology(net->Topology);
  for (NetNode* node = net->Nodes; node; AdvanceNode(node)) {
    StepProgress();
    isDamaged_ |= !node->Component || !node->Pad;
  }
  for (Connection* connection = net->Connections; connection; AdvanceConnection(connection)) {
    StepProgress();
    isDamaged_ |= !connection->NodeA || !connection->NodeB;
  }
}

template <typename T>
void BoardCheck::Check(T* record) {
  if (!record) return;
  StepProgress();
  // Repairs go into a copy, so that the log gets the old and the new state side by side before the
  // record changes.
  T image = *record;
  const bool isChanged = Repair(image, !inComponent_) | HasReplacedCodes(record);
  hasChanges_ |= isChanged;
  if (isChanged || IsInvisible(image)) log_.Add(record, *record, image);
  if (isChanged) {
    // The record leaves its list with the old values and returns with the new ones. Parts of a
    // component, and records that aren't linked, are overwritten in place.
    const bool linked = !inComponent_ && IsLinked(record);
    if (linked) RemoveRecord(record);
    *record = image;
    ShapeChanged(record);
    if (linked) AddRecord(record);
  }
  BringUpToDate(record);
}

void BoardCheck::CheckPadNames(const Component* component) {
  // Sorting copies brings equal names together and leaves the pads in their order. Three pads of
  // one name give three pairs and so three lines; the limit of 10,000 holds for the whole
  // component.
  std::vector<std::string> names;
  for (const Pad* pad = FirstComponentPad(component); pad; pad = NextPad(pad)) names.push_back(pad->Name);
  std::sort(names.begin(), names.end());
  // One line for each pair, up to what anyone can read.
  size_t lines = 0;
  for (size_t i = 0; i < names.size(); ++i)
    for (size_t j = i + 1; j < names.size() && names[j] == names[i] && lines < 10'000; ++j, ++lines) {
      log_.AddDuplicatePads(names[i]);
    }
}

void BoardCheck::CheckComponent(Component* component) {
  StepProgress();
  const Component old = *component;
  log_.SetComponent(component);
  Check(component->Designator);
  Check(component->Comment);
  const auto check = [this](auto* record) { Check(record); };
  ForEachComponentPrimitive(component, check, check, check, check, check, check);

  // The parts kept their places above; the component is brought inside as a whole. The box is
  // computed afterwards, and the log entry comes last so that it has the new one.
  const bool isChanged = BringInside(component) | HoldAngle(component->Rotation);
  ComputeComponentBox(component);
  if (isChanged) {
    hasChanges_ = true;
    log_.Add(component, old, *component);
  }
  CheckPadNames(component);
}

CheckResult BoardCheck::Run() {
  const RecordCounts counts = CountBoardRecords();
  ProgressPhase phase(LoadResourceText(141) + GetBoardFileName(), counts.Total(), true);
  // Collected first, because FreePad would alter the list under the walk. Without nets the proxy
  // pads are freed; with nets, one without a node counts as damage.
  std::vector<Pad*> proxies;
  ForEachPad([&](Pad* pad) {
    if (IsProxyPad(pad)) proxies.push_back(pad);
  });
  for (Pad* pad : proxies) {
    if (!BoardHasNets())
      FreePad(pad);
    else
      isDamaged_ |= !GetProxyPadNode(pad);
  }
  ForEachNet([this](Net* net) { CheckNet(net); });

  inComponent_ = true;
  ForEachComponent([this](Component* component) { CheckComponent(component); });
  inComponent_ = false;
  log_.SetComponent(nullptr);
  CheckAll<TextString>(ForEachString);
  CheckAll<Track>(ForEachTrack);
  CheckAll<Fill>(ForEachFill);
  CheckAll<Arc>(ForEachArc);
  CheckAll<Via>(ForEachVia);
  CheckAll<Pad>(ForEachPad);
  // Comes after the last Check, which still asks HasReplacedCodes.
  ForgetReplacedCodes();

  // Equal pad names are usual in switches and connectors: they are for the log alone.
  const bool hasLog = log_.Close();
  if (isLogged_ && hasChanges_) {
    Beep();
    const ValueScope unnamed(fileAtFault, std::string());  // the log bears its name
    ShowStopMessage(hasLog ? LoadResourceText(169) + log_.FileName() : "Out of Range Data found");
    if (hasLog) LaunchFileViewer(log_.FileName());
  }
  // Damage outranks repairs: a board with both gives NetlistDamaged.
  return isDamaged_ ? NetlistDamaged : hasChanges_ ? RecordsRepaired : NothingRepaired;
}

}  // namespace

void HoldToRange(Net& net) { Repair(net, false); }
void HoldToRange(PadType& type) {
  for (Length* size :
       {&type.TopSizeX, &type.TopSizeY, &type.MidSizeX, &type.MidSizeY, &type.BottomSizeX, &type.BottomSizeY})
    Hold(*size, 0, Mil(9999), 0);
  Hold(type.HoleSize, 0, Mil(1000), 0);
}

// These change fields alone: lists, string boxes and the normalising of arc angles are left to the
// caller, unlike in Check.
bool HoldToRange(TextString& text, bool isFree) { return Repair(text, isFree); }
bool HoldToRange(Track& track, bool isFree) { return Repair(track, isFree); }
bool HoldToRange(Arc& arc, bool isFree) { return Repair(arc, isFree); }
bool HoldToRange(Fill& fill, bool isFree) { return Repair(fill, isFree); }
bool HoldToRange(Via& via, bool isFree) { return Repair(via, isFree); }
bool HoldToRange(Pad& pad, bool isFree) { return Repair(pad, isFree); }

void CheckBoardSettings() {
  Board* board = CurrentBoard;
  if (!board) return;
  HoldCoordinate(board->OriginX);
  HoldCoordinate(board->OriginY);
  HoldCoordinate(board->LocationX);
  HoldCoordinate(board->LocationY);
  // std::clamp passes NaN through, so it is caught first; infinity also becomes 10. A grid of 3 is
  // raised to 10.
  for (double* grid : {&board->VisibleGrid1, &board->VisibleGrid2, &board->ComponentGrid, &board->SnapGrid})
    *grid = std::isfinite(*grid) ? std::clamp(*grid, 10.0, 1000.0 * unitsPerMil) : 10.0;
  if (!IsBoardLayer(board->CurrentLayer)) board->CurrentLayer = LastMechanicalLayer;
  SetZoomScale(board->ZoomScale);
}

namespace {

CheckResult RunCheck(bool isLogged) {
  const AbortAside aside;  // a log that can't be written is no reason to have no board
  TakeIoResult();
  const CheckResult result = BoardCheck(isLogged).Run();
  TakeIoResult();
  return result;
}

}  // namespace

CheckResult CheckAndRepairBoard() { return RunCheck(true); }
// Makes the same repairs, but without log or message, and drops the verdict.
void HoldBoardToRange() { RunCheck(false); }

}  // namespace kdx
