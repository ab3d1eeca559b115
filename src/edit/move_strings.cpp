// move_strings.cpp: moving texts, also the designators and comments of components.
#include <optional>
#include <vector>

#include "boarddb/component.h"
#include "boarddb/copies.h"
#include "boarddb/extents.h"
#include "boarddb/flags.h"
#include "boarddb/recorders.h"
#include "boarddb/slots.h"
#include "boarddb/templates.h"
#include "boarddb/walks.h"
#include "common/messages.h"
#include "common/slots.h"
#include "edit/change_dialog.h"
#include "edit/change_items.h"
#include "edit/changed_objects.h"
#include "edit/follow_cursor.h"
#include "edit/move_items.h"
#include "edit/picking.h"
#include "edit/setting_popups.h"
#include "geometry/angles.h"
#include "platform/input.h"
#include "view/layer_steps.h"
#include "view/painter.h"

namespace kdx {

namespace {

// Shows a component in the colour of the selection while it lives.
class ShownSelected {
 public:
  explicit ShownSelected(Component* component) : component_(component) {
    // What is selected already has to be noted before the whole component gets selected, because
    // afterwards the flags no longer tell the two apart.
    const auto remember = [this](PrimitiveHeader* primitive) {
      if (IsPrimitiveSelected(primitive)) selected_.push_back(primitive);
    };
    remember(component);
    ForEachMember(component, remember);
    SelectComponentWithMembers(component);
    RedrawArea(GetPictureBox(component));
  }
  ~ShownSelected() {
    // Everything is deselected first and the remembered primitives are selected again after it. A
    // component of which one pad was selected ends with just that pad selected.
    DeselectComponentWithMembers(component_);
    for (PrimitiveHeader* primitive : selected_) SelectPrimitive(primitive);
    RedrawArea(GetPictureBox(component_));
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
    RedrawArea(GetPaintedBox(text));
    // The owner decides how the text disappears: one of a component has its show flag cleared, a
    // free one leaves its list. The destructor must undo the same way, and tells the cases apart
    // by `owner_`.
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
    RedrawArea(GetPaintedBox(text_));
  }
  TextAside(const TextAside&) = delete;
  TextAside& operator=(const TextAside&) = delete;

 private:
  TextString* const text_;
  std::optional<ShownSelected> owner_;
  // Declared after `owner_` and so destroyed before it: the flag has its old value again when the
  // component is redrawn.
  std::optional<ValueScope<bool>> shown_;
};

// A text at the cursor, and how it was when the history last heard of it.
class TextDrag {
 public:
  explicit TextDrag(TextString* text)
      : text_(text), grip_(GripAt(text->X, text->Y)), known_(*text), place_(CopyPlacement(RecordKind::String, text)) {}

  // The place is worked out anew from cursor and grip at each step, so clamping at the edge never
  // wears the grip down. The box comes last, since it depends on all the values set above it.
  void Step(int key) {
    if (key == KeyTab) Change();
    Turn(key);
    text_->Layer = static_cast<std::int16_t>(GetCurrentLayer());
    text_->X = ClampToArea(std::int64_t{GetLocationX()} + grip_.X);
    text_->Y = ClampToArea(std::int64_t{GetLocationY()} + grip_.Y);
    UpdateStringBox(text_);
  }

  void Record() {
    // The placement is given away here, so another Record needs a fresh copy first, as
    // ChangeRecorded takes one.
    RecordPlacement(RecordKind::String, text_, std::move(place_));
    RecordSizeChange(RecordKind::String, text_, text_->Height, known_.Height);
  }

  void PutBack() {
    // These are the values of the last recorded state, which after a dialog are not those from the
    // start of the drag. The step is taken back from there.
    StorePrimitive(text_, known_);
    if (UndoRecordingOn) TakeBackStep();
  }

 private:
  void Turn(int key) {
    if (key == 'X') {
      text_->Mirrored = !text_->Mirrored;
      // The grip is mirrored with the text, so the text flips about the cursor: a grip of (30, 10)
      // becomes (-30, 10).
      grip_.X = -grip_.X;
    } else if (key == 'Y') {
      // A flip from top to bottom is a flip from left to right and half a turn.
      text_->Rotation = NormaliseTurn(text_->Rotation + 180);
      text_->Mirrored = !text_->Mirrored;
      grip_.Y = -grip_.Y;
    } else if (key == KeySpace) {
      const Real turn = GetRotationStep();
      text_->Rotation = NormaliseTurn(text_->Rotation + turn);
      // Turning the grip by the same angle makes the text swing round the cursor and not round its
      // own origin.
      grip_ = MirrorThenRotatePoint(grip_.X, grip_.Y, NormaliseTurn(turn), false);
    }
  }

  // The values of a text that is being placed go on to the next one.
  void Change() {
    if (!Options->TabPopsDialog) {
      StringPopupCommand();
      text_->Height = Options->CurrentStringHeight;
    } else if (UndoRecordingOn) {
      ChangeRecorded();
    } else if (ChangeDefaults(*text_)) {
      StringDefaults = *text_;
    }
  }

  void ChangeRecorded() {
    // The way dragged so far is recorded before the dialog, because both copies are renewed after
    // it and that way would then be missing from the history.
    Record();
    const ValueScope subject(ChangeDialogSubject, DialogSubject::AtCursor);
    ChangeString(text_);
    RedrawArea(GetPaintedBox(text_));  // the dialog leaves it in the picture
    ShowLayer(text_->Layer);
    known_ = *text_;
    place_ = CopyPlacement(RecordKind::String, text_);
  }

  TextString* const text_;
  WorldPoint grip_;  // the way from the cursor
  TextString known_;
  Placement place_;
};

}  // namespace

bool DragString(TextString* text) {
  TextDrag drag(text);
  ShowMoveStatus(text, 230);
  bool accepted = false;
  {
    // The figure ends with this block, before the text is put back or recorded.
    MovingFigure figure([text] { HighlightString(text); });
    accepted = FollowCursor(figure, CursorRangeOf(GetOwnBox(text)), [&](int key) { drag.Step(key); });
  }
  if (!accepted) {
    drag.PutBack();
    return false;
  }
  if (UndoRecordingOn) drag.Record();
  MarkBoardModified();
  return true;
}

void MoveString(TextString* text) {
  if (IsLocked(text)) return ShowPrimitiveLockedMessage();
  const MoveScope moving;
  BeginUndoGroup("Move String");
  if (!text) return;
  // Without Keep, as after Escape, its destructor brings back the layer that was current before.
  PickedLayerScope layer(text);
  ChangeCurrentLayer(text->Layer);
  UpdateStatusLine();
  bool moved = false;
  {
    // Recording starts after the text is set aside and ends before it returns, and both are over
    // before FinishChange runs.
    const TextAside aside(text);
    const UndoRecordingScope recording;
    moved = DragString(text);
  }
  if (!moved) return;
  layer.Keep();
  FinishChange(text);
}

}  // namespace kdx
