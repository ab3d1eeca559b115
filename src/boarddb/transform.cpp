// transform.cpp: moves, turns and mirrors records, the selection and the whole board.
#include "boarddb/transform.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numeric>
#include <optional>
#include <utility>
#include <vector>

#include "boarddb/arc.h"
#include "boarddb/component.h"
#include "boarddb/extents.h"
#include "boarddb/flags.h"
#include "boarddb/pad.h"
#include "boarddb/recorders.h"
#include "boarddb/slots.h"
#include "boarddb/undo.h"
#include "boarddb/walks.h"
#include "common/cursor.h"
#include "common/progress.h"
#include "common/value_scope.h"
#include "geometry/angles.h"

namespace kdx {

namespace {

// Applies one shared transform to points, single records, the selection or the whole board. Each
// setter replaces just its own part, so the other parts stay as the last user left them. The
// record functions send their points through TransformPoint, adjust angles when there is more than
// a shift, and end with ShapeChanged. The component moves, flips and turns, and MoveBoardBy, set
// all three parts themselves, while RotateSelection and RelocateBoard work with what they find.
GlobalTransform transform;

// A shift changes no angle, so that the way back leads to the very same values.
bool OnlyShifts() { return !transform.Mirror && (transform.Angle == 0 || transform.Angle == 360); }

// Both coordinates are computed before either is written, because a turn makes each depend on the
// other.
void MovePoint(Length& x, Length& y) {
  const WorldPoint moved = TransformPoint(x, y);
  x = moved.X;
  y = moved.Y;
}

// An angle as seen after the transform.
Real TurnedAngle(Real angle, Real turn, Real half) {
  // `half` is 180 for pads and components and 360 for texts: mirrored, an angle of 30 becomes 150
  // or 330.
  if (transform.Mirror) angle = half - angle;
  angle = NormaliseAngle(angle + turn);
  // A full turn is stored as 0, so that one direction has one value.
  return angle == 360 ? 0 : angle;
}

// For angles from 0 to 360 the result stays within that range: 30 gives 150, 200 gives 340, and
// 270 stays 270.
Real MirroredAngle(Real angle) { return angle <= 180 ? 180 - angle : 540 - angle; }

}  // namespace

void SetTransformOffset(Length dx, Length dy) {
  transform.OffsetX = dx;
  transform.OffsetY = dy;
}

void SetTransformCenter(Length x, Length y) {
  transform.CenterX = x;
  transform.CenterY = y;
}

void SetTransformRotation(Real angle, bool mirror) {
  transform.Angle = NormaliseAngle(angle);
  transform.Mirror = mirror;
}

Real GetTransformRotation() { return transform.Angle; }

// With centre (100, 0), a quarter turn and offset (5, 0), the point (110, 0) is (10, 0) from the
// centre, turns to (0, 10), returns to (100, 10) and ends at (105, 10). Sums are formed in 64 bits
// before ToLength makes a Length of them.
WorldPoint TransformPoint(Length x, Length y) {
  const auto sum = [](std::int64_t a, std::int64_t b) { return ToLength(a + b); };
  const GlobalTransform& t = transform;
  if (!OnlyShifts()) {
    const WorldPoint turned =
        MirrorThenRotatePoint(sum(x, -std::int64_t{t.CenterX}), sum(y, -std::int64_t{t.CenterY}), t.Angle, t.Mirror);
    x = sum(turned.X, t.CenterX);
    y = sum(turned.Y, t.CenterY);
  }
  return {sum(x, t.OffsetX), sum(y, t.OffsetY)};
}

void TransformTrack(Track* track) {
  if (!track) return;
  MovePoint(track->X1, track->Y1);
  MovePoint(track->X2, track->Y2);
  ShapeChanged(track);
}

void TransformVia(Via* via) {
  if (!via) return;
  MovePoint(via->X, via->Y);
  ShapeChanged(via);
}

namespace {

// The nearest whole number of quarters: 40 degrees gives 0, 100 gives 1.
int QuarterTurns(Real angle) { return static_cast<int>(std::lround(angle / 90)); }

// A fill has no angle: turned aslant, it keeps its sides and lies level or, after an odd number of quarter turns,
// upright.
void TransformFillBy(Fill* fill, int quarterTurns) {
  // At whole quarter turns the corners themselves can be moved. They may change places, so they
  // are sorted again to keep X1 <= X2 and Y1 <= Y2.
  if (std::fmod(transform.Angle, 90) == 0) {
    MovePoint(fill->X1, fill->Y1);
    MovePoint(fill->X2, fill->Y2);
    if (fill->X1 > fill->X2) std::swap(fill->X1, fill->X2);
    if (fill->Y1 > fill->Y2) std::swap(fill->Y1, fill->Y2);
  } else {
    // At other angles only the middle is moved and the sides are laid around it again. A fill of
    // 40 by 10 turned by 100 degrees comes out 10 wide and 40 high.
    Length x = std::midpoint(fill->X1, fill->X2), y = std::midpoint(fill->Y1, fill->Y2);
    std::int64_t width = std::int64_t{fill->X2} - fill->X1, height = std::int64_t{fill->Y2} - fill->Y1;
    // The count may be negative when it comes from a component; an odd one still leaves a
    // remainder other than 0.
    if (quarterTurns % 2) std::swap(width, height);
    MovePoint(x, y);
    fill->X1 = ToLength(x - width / 2);
    fill->Y1 = ToLength(y - height / 2);
    // Measured from the new first corner, not from the middle, so that an odd side keeps its
    // length: a width of 5 runs from x - 2 to x + 3.
    fill->X2 = ToLength(fill->X1 + width);
    fill->Y2 = ToLength(fill->Y1 + height);
  }
  ShapeChanged(fill);
}

}  // namespace

void TransformFill(Fill* fill) {
  if (fill) TransformFillBy(fill, QuarterTurns(transform.Angle));
}

void TransformArc(Arc* arc) {
  if (!arc) return;
  MovePoint(arc->X, arc->Y);
  // A shift moves the stored end points along with the centre and leaves the angles untouched.
  if (OnlyShifts()) {
    MovePoint(arc->StartX, arc->StartY);
    MovePoint(arc->EndX, arc->EndY);
  } else {
    // Whole circles keep their angles, since turning them shows nothing and could lose the span: 0
    // to 360 turned by 90 could end as 90 to 90.
    const bool wholeCircle = arc->StartAngle == arc->EndAngle || std::abs(arc->EndAngle - arc->StartAngle) == 360;
    if (!wholeCircle) {
      Real start = arc->StartAngle, end = arc->EndAngle;
      // An arc from 0 to 90 has its ends mirrored to 180 and 90; exchanged, they give 90 to 180.
      if (transform.Mirror) {
        start = MirroredAngle(start);
        end = MirroredAngle(end);
        std::swap(start, end);  // the arc still runs counter-clockwise
      }
      arc->StartAngle = NormaliseAngle(start + transform.Angle);
      arc->EndAngle = NormaliseAngle(end + transform.Angle);
    }
    NormalizeArcAngles(arc);
  }
  ShapeChanged(arc);
}

void TransformPad(Pad* pad) {
  if (!pad) return;
  MovePoint(pad->X, pad->Y);
  if (!OnlyShifts()) SetPadRotation(pad, TurnedAngle(pad->Rotation, transform.Angle, 180));
  ShapeChanged(pad);
}

void TransformString(TextString* string) {
  if (!string) return;
  MovePoint(string->X, string->Y);
  // A mirrored text takes the opposite angle and also changes its Mirrored flag; the two belong
  // together.
  if (!OnlyShifts()) string->Rotation = TurnedAngle(string->Rotation, transform.Angle, 360);
  if (transform.Mirror) string->Mirrored = !string->Mirrored;
  // Must follow the changes of place, angle and mirroring, from which the outline results.
  UpdateStringBox(string);
  ShapeChanged(string);
}

void TransformComponent(Component* component) {
  if (!component) return;
  TransformString(component->Designator);
  TransformString(component->Comment);
  // Taken before the rotation changes, because the fills below need the difference between before
  // and after.
  const int quarterTurns = QuarterTurns(component->Rotation);
  if (!OnlyShifts()) {
    // Off the top layer the rotation counts the other way round, so the same turn is subtracted.
    const Real turn = GetComponentLayer(component) == TopLayer ? transform.Angle : -transform.Angle;
    component->Rotation = NormaliseAngle(TurnedAngle(component->Rotation, turn, 180));
  }
  // Fills follow the component's rounded rotation, not the single turn, so that small turns add
  // up. On the top layer, going from 0 to 30 leaves a fill as it lies, and going on from 30 to 60
  // passes from 0 quarters to 1 and sets it upright. Rounding each turn of 30 by itself would
  // never do so.
  const auto fill = [&](Fill* fill) { TransformFillBy(fill, QuarterTurns(component->Rotation) - quarterTurns); };
  ForEachComponentPrimitive(component, TransformArc, fill, TransformPad, TransformString, TransformTrack, TransformVia);
  MovePoint(component->X, component->Y);
  // Comes after the primitives and the reference point have moved, so that the box is taken from
  // their new places.
  ComputeComponentBox(component);
  ShapeChanged(component);
}

void TransformPolygon(Polygon* polygon) {
  if (!polygon) return;
  // LastVertex is itself a valid index, hence the `<=`.
  for (int i = 0; i <= polygon->LastVertex; ++i) {
    MovePoint(polygon->Vertices[i].X, polygon->Vertices[i].Y);
    TransformArc(std::as_const(*polygon).CornerArcs[i]);  // takes no memory for straight edges
  }
  ComputePolygonBox(polygon);
  ShapeChanged(polygon);
}

void TransformRecord(Record* record) {
  // The record must not be null here, unlike in the functions called below. Kinds without a case
  // are left unchanged.
  switch (record->Kind) {
    case RecordKind::Pad: return TransformPad(static_cast<Pad*>(record));
    case RecordKind::Track: return TransformTrack(static_cast<Track*>(record));
    case RecordKind::Via: return TransformVia(static_cast<Via*>(record));
    case RecordKind::String: return TransformString(static_cast<TextString*>(record));
    case RecordKind::Fill: return TransformFill(static_cast<Fill*>(record));
    case RecordKind::Arc: return TransformArc(static_cast<Arc*>(record));
    case RecordKind::Component: return TransformComponent(static_cast<Component*>(record));
    case RecordKind::Polygon: return TransformPolygon(static_cast<Polygon*>(record));
    default: return;
  }
}

namespace {

// Every x becomes `sum` - x.
void FlipComponent(Component* component, std::int64_t sum) {
  if (!component) return;
  // Before its primitives change sides: a side that was never set follows from theirs.
  component->Layer = static_cast<std::int16_t>(FlipLayer(GetComponentLayer(component)));
  SetTransformRotation(0, true);
  // Mirroring about c gives 2c - x, so an odd sum needs the remainder as an offset. With sum 7 the
  // centre is 3 and the offset 1: x = 2 goes to 4, then to 5, which is 7 - 2.
  SetTransformOffset(static_cast<Length>(sum % 2), 0);
  SetTransformCenter(static_cast<Length>(sum / 2), 0);
  for (TextString* text : {component->Designator, component->Comment}) FlipPrimitiveLayer(text);
  // Vias get no function here and change no layer, but TransformComponent still mirrors their
  // places.
  ForEachComponentPrimitive(component, FlipPrimitiveLayer, FlipPrimitiveLayer, FlipPadSide, FlipPrimitiveLayer,
                            FlipPrimitiveLayer, nullptr);
  // TransformComponent would mirror the rotation too, making 30 into 150, so it is put back
  // afterwards.
  const Real rotation = component->Rotation;
  TransformComponent(component);
  component->Rotation = rotation;
}

}  // namespace

// The mirror line is vertical, so y plays no part.
void FlipComponentAbout(Component* component, Length x, Length) { FlipComponent(component, 2 * std::int64_t{x}); }

// The box stays where it is, so that turning the part over again leads back.
void FlipComponentAboutCenter(Component* component) {
  // The sum of both edges exchanges them: in a box from 10 to 30, x = 10 becomes 40 - 10 = 30.
  if (component) FlipComponent(component, std::int64_t{component->BoxX1} + component->BoxX2);
}

void FlipComponentAboutReference(Component* component) {
  if (component) FlipComponentAbout(component, component->X, component->Y);
}

void MoveComponentTo(Component* component, Length x, Length y) {
  if (!component) return;
  // All three parts are set, so that no turn or centre from an earlier use takes effect. The
  // offset is the way from the present reference point to the new one.
  SetTransformRotation(0, false);
  SetTransformCenter(0, 0);
  SetTransformOffset(ToLength(std::int64_t{x} - component->X), ToLength(std::int64_t{y} - component->Y));
  TransformComponent(component);
}

void RotateComponentBy(Component* component, Real angle, Length centerX, Length centerY, bool mirror) {
  angle = NormaliseAngle(angle);
  // Without a turn or a mirror the component and the shared transform both stay as they were.
  if ((angle == 0 || angle == 360) && !mirror) return;
  SetTransformRotation(angle, mirror);
  SetTransformCenter(centerX, centerY);
  SetTransformOffset(0, 0);
  TransformComponent(component);
}

namespace {

// Turns what is selected, after all of it is known: tracks go to other lists meanwhile.
class SelectionTurn {
 public:
  SelectionTurn() {
    const auto add = [this](PrimitiveHeader* primitive) {
      // One unselected record is enough to clear `takesAll_`, since distances to it will change.
      IsPrimitiveSelected(primitive) ? selected_.push_back(primitive) : void(takesAll_ = false);
    };
    ForEachFreePrimitive(add);
    ForEachComponent(add);
  }

  void Run() {
    std::ranges::for_each(selected_, UntilAborted([this](PrimitiveHeader* primitive) { Turn(primitive); }));
  }

  // Also when memory for the history has ended the turn halfway.
  ~SelectionTurn() {
    if (!IsNoBox(area_)) RedrawArea(area_);
  }

  // Whether all is as far from all the rest as before. The boxes of texts are rounded.
  bool KeepsDistances() const {
    // An area that reaches the limits of Length may have had coordinates cut off there, so
    // distances cannot be relied on. Angles other than whole quarters are excluded as well,
    // because fills then do not turn with the rest.
    constexpr Length low = std::numeric_limits<Length>::min(), high = std::numeric_limits<Length>::max();
    const bool isHeldBack = area_.X1 == low || area_.Y1 == low || area_.X2 == high || area_.Y2 == high;
    return takesAll_ && !OperationAborted && !hasTextOnCopper_ && !isHeldBack && std::fmod(transform.Angle, 90) == 0;
  }

 private:
  void Turn(PrimitiveHeader* primitive) {
    // The area takes in the picture before and after the turn, so that the old place is painted
    // over too.
    area_ = UnionBox(area_, GetPictureBox(primitive));
    // The old placement has to be copied before the transform and recorded after PutInPlace, when
    // the new one is final.
    if (UndoRecordingOn) CopyPlacement(primitive, before_);
    TransformRecord(primitive);
    area_ = UnionBox(area_, GetPictureBox(primitive));
    PutInPlace(primitive);
    if (UndoRecordingOn) RecordPlacement(primitive->Kind, primitive, before_);
    hasTextOnCopper_ |= IsTextOnCopper(primitive);
    if (primitive->Kind == RecordKind::Component)
      ForEachMember(static_cast<Component*>(primitive),
                    [this](const PrimitiveHeader* member) { hasTextOnCopper_ |= IsTextOnCopper(member); });
  }

  static bool IsTextOnCopper(const PrimitiveHeader* primitive) {
    const int layer = primitive->Layer;
    return primitive->Kind == RecordKind::String &&
           (IsSignalLayer(layer) || layer == MultiLayer || layer == KeepOutLayer);
  }

  std::vector<PrimitiveHeader*> selected_;
  Placement before_;
  WorldBox area_ = noBox;  // to be painted
  bool takesAll_ = true, hasTextOnCopper_ = false;
};

}  // namespace

void RotateSelection() {
  if (UndoRecordingOn) BeginUndoGroup("Rotate Selection");
  SelectionTurn turn;
  turn.Run();
  // Needs the group to be still open: it marks the records so far as followed, and the follow-up
  // work for this step is skipped.
  if (UndoRecordingOn && turn.KeepsDistances()) NoteNothingFollows();
}

namespace {

// What is off the board but may come back by Undo. The texts of components and the corners of polygons were never on a
// list; they move with these.
void TransformRemovedRecords() {
  for (RecordKind kind : {RecordKind::Pad, RecordKind::Track, RecordKind::Via, RecordKind::String, RecordKind::Fill,
                          RecordKind::Arc, RecordKind::Component, RecordKind::Polygon})
    CurrentBoard->Pools.Of(kind).ForEachRecord([](Record* record) {
      // Records with a Place were already moved by the walks over the board; taking them here
      // would move them twice.
      if (record->Keepers > 0 && !record->Place && record->Serial > 0) TransformRecord(record);
    });
}

}  // namespace

void RelocateBoard() {
  if (!CurrentBoard) return;
  // The 9 matches the StepProgress calls below; a further phase needs both changed.
  const ProgressPhase phase("Relocating Board", 9, true);
  StepProgress();
  ForEachString(TransformString);
  StepProgress();
  ForEachTrack(TransformTrack);
  StepProgress();
  ForEachFill(TransformFill);
  StepProgress();
  ForEachArc(TransformArc);
  StepProgress();
  ForEachVia(TransformVia);
  StepProgress();
  ForEachPad(TransformPad);
  StepProgress();
  ForEachComponent(TransformComponent);
  StepProgress();
  ForEachPolygon(TransformPolygon);
  TransformRemovedRecords();
  StepProgress();
  // Waits until components have moved their own tracks and vias too, since the lists depend on the
  // final places.
  RebucketTracksAndVias();
  Board& board = *CurrentBoard;
  MovePoint(board.OriginX, board.OriginY);
  MovePoint(board.LocationX, board.LocationY);
  MovePoint(board.ViewRect.X1, board.ViewRect.Y1);
  MovePoint(board.ViewRect.X2, board.ViewRect.Y2);
  // The board's running shift can only express shifts, so a turn or mirror leaves it alone.
  if (OnlyShifts()) {
    board.Shift.X = ToLength(std::int64_t{board.Shift.X} + transform.OffsetX);
    board.Shift.Y = ToLength(std::int64_t{board.Shift.Y} + transform.OffsetY);
  }
}

void MoveBoardBy(Length dx, Length dy, bool zoomAfter) {
  const BusyCursor busy;
  // A stop left over from earlier work must not affect this move.
  OperationAborted = false;
  SetTransformOffset(dx, dy);
  SetTransformCenter(0, 0);
  SetTransformRotation(0, false);
  RelocateBoard();
  MarkBoardModified();
  if (zoomAfter && boardSlots.ZoomToBoard) boardSlots.ZoomToBoard();
}

namespace {

// How far an axis must move so that its origin lies on the grid and the board begins about eleven steps from 0.
Length SnapShift(Length minimum, Length origin, double grid) {
  // With grid 100, minimum 1230 and origin 30, twelve steps less one give 1100, and the result is
  // 30 + 1100 - 1000 = 130. Moved back by 130, the origin lies at -100 and the board begins at
  // 1100, eleven steps from 0.
  double shift = std::nearbyint((double(minimum) - origin) / grid) * grid - grid;
  // For a grid with fractions it goes down until the shift is nearly whole: with 12.5, from 112.5
  // to 100. The limit on tries ends the search for grids that never get there.
  for (int tries = 0; tries < 10'000 && std::abs(std::trunc(shift) - shift) > 0.01; ++tries) shift -= grid;
  return ToLength(origin + shift - 10 * grid);
}

void MoveBoardForAWhile(Length dx, Length dy) {
  const AbortAside whole;  // on the way back, too, after which the work is still one that was stopped
  // MoveBoardBy marks the board as modified, which a passing move should not do, so both flags are
  // kept by scopes.
  const ValueScope modified(CurrentBoard->Modified), sinceBackup(CurrentBoard->ModifiedSinceBackup);
  MoveBoardBy(dx, dy);
  // Adds up over both moves, so that the way back returns it to its former value.
  CurrentBoard->SnapShift = {CurrentBoard->SnapShift.X + dx, CurrentBoard->SnapShift.Y + dy};
  ComputeBoardExtents();
}

}  // namespace

std::optional<WorldPoint> SnapBoardToPlacementGrid(double grid) {
  if (!CurrentBoard || !std::isfinite(grid) || grid < 10) return std::nullopt;
  // The minimums read below must be current before the shift is worked out.
  ComputeBoardExtents();
  const WorldPoint shift{SnapShift(GetBoardMinX(), GetOriginX(), grid), SnapShift(GetBoardMinY(), GetOriginY(), grid)};
  // The board moves by the negative shift while the positive one is returned, ready to be added by
  // RestoreBoardPosition.
  MoveBoardForAWhile(ToLength(-std::int64_t{shift.X}), ToLength(-std::int64_t{shift.Y}));
  return shift;
}

void RestoreBoardPosition(WorldPoint shift) { MoveBoardForAWhile(shift.X, shift.Y); }

BoardSnapScope::BoardSnapScope(double grid) {
  const std::optional<WorldPoint> shift = SnapBoardToPlacementGrid(grid);
  snapped_ = shift.has_value();
  shift_ = shift.value_or(WorldPoint());
}

BoardSnapScope::~BoardSnapScope() {
  // After a refused grid nothing was moved, so nothing may be moved back.
  if (!snapped_) return;
  RestoreBoardPosition(shift_);
}

}  // namespace kdx
