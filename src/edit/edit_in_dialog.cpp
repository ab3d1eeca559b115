// edit_in_dialog.cpp: runs the property dialogs on copies of objects.
#include "edit/edit_in_dialog.h"

#include <initializer_list>

#include "common/options.h"

namespace kdx {

namespace {

// At first the dialog matches the objects that are as this one in these boxes, and free ones for a free one.
void BeginDialog(std::initializer_list<int> sameBoxes, const PrimitiveHeader& image) {
  ResetChangeDialogData();
  for (const int box : sameBoxes) ChangeDialogData.ModeOf(box) = MatchSame;
  ChangeDialogData.ModeOf(MembershipMatchBox) = image.Owner ? MatchAny : MatchDifferent;
}

template <class T>
int RunOn(ChangeDialogKind kind, T& image) {
  return RunChangeDialog(kind, [&](TChangeDialog& dialog) { BindProperties(dialog, image); });
}

template <class T>
bool EditInDialog(ChangeDialogKind kind, T& image) {
  RunOn(kind, image);
  return ChangeDialogData.AllMatching;
}

}  // namespace

bool EditTrackInDialog(Track& image) {
  BeginDialog({215}, image);
  RunChangeDialog(ChangeTrackKind, [&](TChangeDialog& dialog) {
    BindProperties(dialog, image);
    dialog.BindCheck(162, Options->ArcsInTrackEdit);
  });
  return ChangeDialogData.AllMatching;
}

bool EditFillInDialog(Fill& image) {
  BeginDialog({221}, image);
  return EditInDialog(ChangeFillKind, image);
}

bool EditArcInDialog(Arc& image) {
  BeginDialog({215}, image);
  return EditInDialog(ChangeArcKind, image);
}

bool EditViaInDialog(Via& image) {
  BeginDialog({214, 216}, image);
  return EditInDialog(ChangeViaKind, image);
}

bool EditPadInDialog(Pad& image) {
  ResetChangeDialogData();
  const Pad before = image;
  bool allMatchStack = false;
  int button;
  while ((button = RunOn(ChangePadKind, image)) == PadStackButton)
    allMatchStack = EditInDialog(ChangePadStackKind, image);
  if (button == ButtonCancel) image = before;
  return ChangeDialogAccepted && (allMatchStack || ChangeDialogData.AllMatching);
}

bool EditStringInDialog(TextString& image) {
  BeginDialog({211}, image);
  return EditInDialog(ChangeStringKind, image);
}

bool EditDesignatorInDialog(ComponentText& image) {
  BeginDialog({211}, image);
  return EditInDialog(ChangeDesignatorKind, image);
}

bool EditCommentInDialog(ComponentText& image) {
  BeginDialog({211}, image);
  return EditInDialog(ChangeCommentKind, image);
}

}  // namespace kdx
