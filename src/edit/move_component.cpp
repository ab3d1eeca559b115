// move_component.cpp: a component at the cursor, with its texts, its connection lines and the copper that hangs on it.
#include "edit/move_component.h"

#include <set>

#include "boarddb/component.h"
#include "boarddb/connection.h"
#include "boarddb/extents.h"
#include "boarddb/lists.h"
#include "boarddb/recorders.h"
#include "boarddb/slots.h"
#include "boarddb/transform.h"
#include "common/messages.h"
#include "edit/alignment.h"
#include "edit/component_choice.h"
#include "edit/component_copper.h"
#include "edit/follow_cursor.h"
#include "edit/move_items.h"
#include "edit/picking.h"
#include "geometry/angles.h"
#include "netlist/net_topology.h"
#include "view/location.h"
#include "view/painter.h"
#include "view/point_input.h"

namespace kdx {

namespace {

// Keeps a component off the board, where it is neither painted nor found, and brings it back as it was.
class ComponentAside {
 public:
  explicit ComponentAside(Component* component)
      : component_(component), before_(CopyPlacement(RecordKind::Component, component)) {
    UnlinkComponent(component);
    RedrawArea(GetPictureBox(component));
  }
  ~ComponentAside() {
    if (IsLinked(component_)) return;
    RestorePlacement(RecordKind::Component, component_, std::move(before_));
    AddComponent(component_);
    RedrawArea(GetPictureBox(component_));
  }
  ComponentAside(const ComponentAside&) = delete;
  ComponentAside& operator=(const ComponentAside&) = delete;

  void PutDown() {
    AddComponent(component_);
    RedrawArea(GetPictureBox(component_));
    MarkBoardModified();
    if (!UndoRecordingOn) return;  // a new component is recorded as such
    RecordPlacement(RecordKind::Component, component_, std::move(before_));
    RecordDragMoves();
  }

 private:
  Component* const component_;
  Placement before_;
};

class ComponentMove {
 public:
  explicit ComponentMove(Component* component);
  bool Run();

 private:
  void Step(int key);
  void MoveToCursor();
  void Turn(Real angle, bool mirror);
  void TurnOver();
  void ReorderNets();
  void KeepOnBoard();
  void ShowStatus() const;

  // The last ones are given up first: connection lines return when the component is back.
  const DragSetScope ending_;
  MovingConnections connections_;
  Component* const component_;
  WorldPoint grip_;  // the way from the cursor to the reference point
  ComponentAside aside_;
  ComponentCopper copper_;
  WorldBox range_;    // of the cursor
  WorldPoint shift_;  // of the component in the present step
};

ComponentMove::ComponentMove(Component* component)
    : component_(component), grip_(GripAt(component->X, component->Y)), aside_(component), copper_(component) {
  connections_.AddOf(component);
  KeepOnBoard();
}

bool ComponentMove::Run() {
  ShowStatus();
  {
    MovingFigure figure([this] {
      HighlightComponent(component_);
      connections_.Highlight();
      HighlightDragSet();
    });
    if (!FollowCursor(figure, range_, [this](int key) { Step(key); })) return false;
  }
  aside_.PutDown();
  connections_.Release();
  return true;
}

void ComponentMove::Step(int key) {
  shift_ = {};
  MoveToCursor();
  const bool turns = key == 'X' || key == 'Y' || key == 'S' || key == KeySpace;
  if (key == 'X') Turn(0, true);
  if (key == 'Y') Turn(180, true);
  if (key == 'S') TurnOver();
  if (key == KeySpace) Turn(GetRotationStep(), false);
  if (key == 'N') ReorderNets();
  if (turns) SetAlignToMasterMode(component_, Alignment);
  if (const auto side = AlignmentOfKey(key)) SetAlignToMasterMode(component_, *side);
  MoveToCursor();
  if (turns) KeepOnBoard();
  copper_.AdjustFarEnds(shift_);
  ShowStatus();
}

void ComponentMove::MoveToCursor() {
  const ComponentAlignment& a = componentAlignment;
  const Length x = a.AlignX ? a.AlignedX : ToLength(std::int64_t{GetLocationX()} + grip_.X);
  const Length y = a.AlignY ? a.AlignedY : ToLength(std::int64_t{GetLocationY()} + grip_.Y);
  shift_.X += x - component_->X;
  shift_.Y += y - component_->Y;
  MoveComponentTo(component_, x, y);
  copper_.TransformAttached();
}

// About the cursor.
void ComponentMove::Turn(Real angle, bool mirror) {
  SetTransformRotation(angle, mirror);
  SetTransformCenter(GetLocationX(), GetLocationY());
  SetTransformOffset(0, 0);
  TransformComponent(component_);
  copper_.TransformAttached();
  grip_ = MirrorThenRotatePoint(grip_.X, grip_.Y, GetTransformRotation(), mirror);
}

void ComponentMove::TurnOver() {
  FlipComponentAbout(component_, GetLocationX(), GetLocationY());
  SetTransformRotation(0, true);
  SetTransformCenter(GetLocationX(), GetLocationY());
  SetTransformOffset(0, 0);
  copper_.TransformAttached();
  grip_.X = -grip_.X;
}

// Joins the nets of the lines that are seen anew, with the component where it is now.
void ComponentMove::ReorderNets() {
  std::set<Net*> nets;
  for (const Connection* connection : connections_.Get()) nets.insert(GetConnectionNet(connection));
  connections_.Release();
  for (Net* net : nets) OrderNetConnectionsRedrawn(net);
  connections_.AddOf(component_);
}

// The component with its texts and what is attached to it, whatever way they have been turned. What is too large for
// the board doesn't count.
void ComponentMove::KeepOnBoard() {
  WorldBox reach = GetOwnBox(component_);
  const auto include = [&](const WorldBox& box) {
    const WorldBox wider = UnionBox(reach, box);
    const auto fits = [](Length low, Length high) { return std::int64_t{high} - low <= maxCoordinate; };
    if (fits(wider.X1, wider.X2) && fits(wider.Y1, wider.Y2)) reach = wider;
  };
  for (const TextString* text : {component_->Designator, component_->Comment})
    if (text) include(GetOwnBox(text));
  include(copper_.GetAttachedBox());
  range_ = CursorRangeOf(reach);
  const Length x = std::max(std::min(GetLocationX(), range_.X2), range_.X1);
  const Length y = std::max(std::min(GetLocationY(), range_.Y2), range_.Y1);
  if (WorldPoint{x, y} == GetLocationXY()) return;
  SetLocationAndScroll(x, y);
  MoveToCursor();
}

void ComponentMove::ShowStatus() const {
  std::string text = GetMessageText(227) + " " + GetComponentDesignatorText(component_);
  if (componentAlignment.AlignX || componentAlignment.AlignY)
    text += " Aligned" + std::string(AlignmentName(Alignment));
  SetStatusMessage(text);
}

}  // namespace

bool MoveComponent(Component* component) {
  if (IsLocked(component)) {
    ShowComponentLockedMessage();
    return false;
  }
  const MoveScope moving;
  if (UndoRecordingOn) BeginUndoGroup("Move " + GetComponentDesignatorText(component));
  if (!component) return false;
  const ValueScope aligning(AlignmentMasterSet, componentAlignment.Master != nullptr);
  if (ComponentMove(component).Run()) return true;
  if (UndoRecordingOn) TakeBackStep();
  return false;
}

void MoveComponentsCommand() {
  BeginUndoGroup("Move Components");
  const UndoRecordingScope recording;
  for (Component* component = nullptr; !OperationAborted && PromptSelectComponent(component);)
    if (component) MoveComponent(component);
}

void MoveComponentCommand() {
  Component* const component = FindComponentAtClick();
  SnapLastClickToGrid();
  const UndoRecordingScope recording;
  component ? void(MoveComponent(component)) : Beep();
}

}  // namespace kdx
