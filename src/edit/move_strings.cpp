// move_strings.cpp: moving texts, also the designators and comments of components.
#include <optional>
#include <vector>

#include "boarddb/component.h"
#include "boarddb/extents.h"
#include "boarddb/flags.h"
#include "boarddb/recorders.h"
#include "boarddb/slots.h"
#include "boarddb/text_string.h"
#include "boarddb/transform.h"
#include "boarddb/walks.h"
#include "common/messages.h"
#include "common/slots.h"
#include "edit/changed_objects.h"
#include "edit/follow_cursor.h"
#include "edit/move_items.h"
#include "edit/setting_popups.h"
#include "geometry/angles.h"
#include "platform/input.h"
#include "view/painter.h"

namespace kdx {

namespace {

// Shows a component in the colour of the selection while it lives.
class ShownSelected {
 public:
  explicit ShownSelected(Component* component) : component_(component) {
    const auto remember = [this](PrimitiveHeader* primitive) {
      if (IsPrimitiveSelected(primitive)) selected_.push_back(primitive);
    };
    remember(component);
    remember(component->Designator);
    remember(component->Comment);
    ForEachComponentPrimitive(component, remember);
    SelectComponentWithMembers(component);
    RedrawArea(GetOwnBox(component));
  }
  ~ShownSelected() {
    DeselectComponentWithMembers(component_);
    for (PrimitiveHeader* primitive : selected_) SelectPrimitive(primitive);
    RedrawArea(GetOwnBox(component_));
  }
  ShownSelected(const ShownSelected&) = delete;
  ShownSelected& operator=(const ShownSelected&) = delete;

 private:
  Component* const component_;
  std::vector<PrimitiveHeader*> selected_;  // before
};

// Keeps a text that follows the cursor out of all repaints.
class TextAside {
 public:
  explicit TextAside(TextString* text) : text_(text) {
    RedrawArea(GetOwnBox(text));
    Component* const owner = GetOwnerComponent(text);
    if (owner) {
      owner_.emplace(owner);
      shown_.emplace(text == owner->Designator ? owner->ShowDesignator : owner->ShowComment, false);
    } else {
      RemoveString(text);
    }
  }
  ~TextAside() {
    if (!owner_) AddString(text_);
    RedrawArea(GetOwnBox(text_));
  }
  TextAside(const TextAside&) = delete;
  TextAside& operator=(const TextAside&) = delete;

 private:
  TextString* const text_;
  std::optional<ShownSelected> owner_;
  std::optional<ValueScope<bool>> shown_;
};

void Turn(TextString* text, WorldPoint& grip, int key) {
  if (key == 'X') {
    text->Mirrored = !text->Mirrored;
    grip.X = -grip.X;
  } else if (key == 'Y') {
    text->Rotation = NormaliseTurn(text->Rotation + 180);
    text->Mirrored = !text->Mirrored;
    grip.Y = -grip.Y;
  } else if (key == KeySpace) {
    const Real turn = GetRotationStep();
    text->Rotation = NormaliseTurn(text->Rotation + turn);
    grip = MirrorThenRotatePoint(grip.X, grip.Y, NormaliseTurn(turn), false);
  }
}

}  // namespace

bool DragString(TextString* text) {
  WorldPoint grip = GripAt(text->X, text->Y);
  const TextString start = CopyString(text);
  Placement place = CopyPlacement(RecordKind::String, text);
  ShowMoveStatus(text, 230);
  bool accepted = false;
  {
    MovingFigure figure([text] { HighlightString(text); });
    accepted = FollowCursor(figure, CursorRangeOf(GetOwnBox(text)), [&](int key) {
      if (key == KeyTab) {
        StringPopupCommand();
        text->Height = Options->CurrentStringHeight;
      }
      Turn(text, grip, key);
      text->Layer = static_cast<std::int16_t>(GetCurrentLayer());
      text->X = ClampToArea(std::int64_t{GetLocationX()} + grip.X);
      text->Y = ClampToArea(std::int64_t{GetLocationY()} + grip.Y);
      UpdateStringBox(text);
    });
  }
  if (!accepted) {
    StoreString(text, start);
    return false;
  }
  if (UndoRecordingOn) {
    RecordPlacement(RecordKind::String, text, std::move(place));
    RecordSizeChange(RecordKind::String, text, text->Height, start.Height);
  }
  MarkBoardModified();
  return true;
}

void MoveString() {
  TextString* const text = PickedString;
  if (IsLocked(text)) return ShowPrimitiveLockedMessage();
  const MoveScope moving;
  BeginUndoGroup("Move String");
  if (!text) return;
  SetCurrentLayer(text->Layer);
  UpdateStatusLine();
  bool moved = false;
  {
    const TextAside aside(text);
    const ValueScope recording(UndoRecordingOn, true);
    moved = DragString(text);
  }
  if (moved) FinishChange(text);
}

}  // namespace kdx
