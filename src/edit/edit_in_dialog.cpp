// edit_in_dialog.cpp: runs the property dialogs on copies of objects.
#include "edit/edit_in_dialog.h"

#include <initializer_list>

#include "boarddb/lists.h"
#include "boarddb/lookups.h"
#include "boarddb/net.h"
#include "common/messages.h"
#include "common/options.h"
#include "common/strings.h"
#include "common/value_scope.h"
#include "edit/change_component.h"
#include "edit/change_records.h"
#include "files/board_check.h"
#include "netlist/designators.h"

namespace kdx {

namespace {

// At first the dialog matches the objects that are as this one in these boxes, and free ones for a free one.
void BeginDialog(std::initializer_list<int> sameBoxes, const PrimitiveHeader& image) {
  // The reset comes first, so that no choice of an earlier dialog carries over and the modes set
  // below survive.
  ResetChangeDialogData();
  for (const int box : sameBoxes) ChangeDialogData.ModeOf(box) = MatchSame;
  ChangeDialogData.ModeOf(MembershipMatchBox) = image.Owner ? MatchAny : MatchDifferent;
}

// Checked as a designator by RunOn and as a net name by EditNetInDialog.
constexpr int nameEdit = 101;

// What is typed beyond the range of a value would come back otherwise from the file.
template <class T>
int RunOn(ChangeDialogKind kind, T& image, const Component* named = nullptr) {
  // The dialog is bound to the image itself, so what is typed lands there. With `named`, the
  // designator is checked, too: the function returns the fault to show, or an empty text to
  // accept.
  const int button = RunChangeDialog(kind, [&](TChangeDialog& dialog) {
    BindProperties(dialog, image);
    if (named)
      dialog.Require(nameEdit, [named](const std::string& typed) -> std::string {
        const std::string designator = TrimBlanks(typed);
        if (designator.empty()) return "A component has a designator";
        return IsDesignatorFree(designator, named) ? "" : GetMessageText(39);
      });
  });
  // The call is left out for a type without such a function; EditPadTypeInDialog uses HoldToRange
  // itself.
  if constexpr (requires { HoldMemberToRange(image); }) HoldMemberToRange(image);
  return button;
}

// Returns whether all matching objects are to change, not which button was pressed. Callers that
// need the button use RunOn.
template <class T>
bool EditInDialog(ChangeDialogKind kind, T& image, const Component* named = nullptr) {
  RunOn(kind, image, named);
  return ChangeDialogData.AllMatching;
}

std::string FaultOfNetName(const Net* net, const std::string& typed) {
  const std::string name = TrimBlanks(typed);
  if (name.empty()) return "A net has a name";
  // Finding the net itself is no fault: typing " GND " for the net GND is trimmed and accepted,
  // while the name of another net is refused.
  const Net* const other = FindNetByName(name);
  return other && other != net ? "Net \"" + name + "\" already exists!" : "";
}

// A node of the net as "U1-7", or none.
void BindNode(TChangeDialog& dialog, int id, NetNode*& node, const Net* net) {
  const std::string shown = FormatNodeName(node);
  dialog.SetTextLimit(id, 80);
  dialog.Require(id, [net](const std::string& typed) {
    return TrimBlanks(typed).empty() || FindNetNodeByName(TrimBlanks(typed), net) ? "" : "No pin of this net";
  });
  // The node is looked up again only when the text differs from what was shown, so an untouched
  // field keeps its pointer. `dialog` and `node` are held by reference and must outlive the
  // binding.
  dialog.Bind([=, &dialog] { dialog.SetText(id, shown); },
              [=, &dialog, &node] {
                if (dialog.GetText(id) != shown) node = FindNetNodeByName(TrimBlanks(dialog.GetText(id)), net);
              });
}

// From the dialog of a component, whose match and copy boxes stay as they are.
void EditTextOfComponent(ComponentText& image, bool (*edit)(ComponentText&), TextString* Component::*which) {
  const ValueScope<ChangeDialogState> componentDialog(ChangeDialogData);
  // `edit` writes into the image, so the state before it is kept: ChangeMatchingTexts needs both.
  // Without "all matching" the change stays in the image alone.
  const ComponentText before = image;
  if (edit(image)) ChangeMatchingTexts(before, image, which);
}

}  // namespace

// Does not go through EditInDialog because of the extra check box, which is bound to a setting in
// Options and not to the track.
bool EditTrackInDialog(Track& image) {
  BeginDialog({215}, image);
  RunChangeDialog(ChangeTrackKind, [&](TChangeDialog& dialog) {
    BindProperties(dialog, image);
    dialog.BindCheck(162, Options->ArcsInTrackEdit);
  });
  HoldMemberToRange(image);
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

// PadStackButton leaves the pad dialog for the stack dialog, after which the pad dialog runs again
// on the same image, so the changes of both add up. Cancel in the pad dialog also drops those made
// to the stack. The answer of the last stack dialog is kept apart, because the pad dialog runs
// after it; either one is enough for true, but only when the dialog was accepted.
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

bool EditStringInDialog(TextString& image, bool isDesignator) {
  BeginDialog({211}, image);
  const std::string before = image.Text;
  const bool allMatching = EditInDialog(ChangeStringKind, image, isDesignator ? image.Owner : nullptr);
  // A changed designator is trimmed and put in capitals, "u7 " becoming "U7". An untouched one
  // stays as it is, even in small letters.
  if (isDesignator && image.Text != before) image.Text = UpperCase(TrimBlanks(image.Text));
  return allMatching;
}

// The two text buttons open their own dialog and then return to this one with the image as it
// stands; each other button ends the loop. The owner of the designator is passed so that the typed
// name is checked for this component.
bool EditComponentInDialog(ComponentImage& image) {
  ResetChangeDialogData();
  ChangeDialogData.ModeOf(202) = MatchSame;
  const ComponentImage before = image;
  for (;;) {
    const int button = RunOn(ChangeComponentKind, image, image.DesignatorImage.Owner);
    if (button == ButtonCancel) image = before;
    if (button == DesignatorButton)
      EditTextOfComponent(image.DesignatorImage, EditDesignatorInDialog, &Component::Designator);
    else if (button == CommentButton)
      EditTextOfComponent(image.CommentImage, EditCommentInDialog, &Component::Comment);
    else
      return ChangeDialogData.AllMatching;
  }
}

bool EditPadTypeInDialog(PadType& image) {
  ResetChangeDialogData();
  const bool allMatching = EditInDialog(ChangePadTypeKind, image);
  HoldToRange(image);
  return allMatching;
}

bool EditApertureInDialog(ApertureEntry& image) {
  ResetChangeDialogData();
  for (const int box : {223, 212, 213, 286, 287, 288}) ChangeDialogData.ModeOf(box) = MatchSame;
  return EditInDialog(ChangeApertureKind, image);
}

bool EditNetInDialog(const Net* net, Net& image) {
  ResetChangeDialogData();
  ChangeDialogData.ModeOf(215) = ChangeDialogData.ModeOf(214) = MatchSame;
  // A net without a start or end node of its own is shown with its first and second node. This
  // must come before BindNode, which takes the shown text from the image. `net` is the real net,
  // used for the lookups; only the image is edited.
  if (!GetNetStartNode(net)) image.StartNode = FirstNetNode(net);
  if (!GetNetEndNode(net)) image.EndNode = NextNode(FirstNetNode(net));
  RunChangeDialog(ChangeNetKind, [&](TChangeDialog& dialog) {
    BindProperties(dialog, image);
    dialog.Require(nameEdit, [net](const std::string& typed) { return FaultOfNetName(net, typed); });
    BindNode(dialog, 555, image.StartNode, net);
    BindNode(dialog, 556, image.EndNode, net);
  });
  HoldToRange(image);
  return ChangeDialogData.AllMatching;
}

// Passing the owner turns on the designator check in RunOn.
bool EditDesignatorInDialog(ComponentText& image) {
  BeginDialog({211}, image);
  return EditInDialog(ChangeDesignatorKind, image, image.Owner);
}

// No component is passed, so nothing is checked: a comment may be empty or occur many times.
bool EditCommentInDialog(ComponentText& image) {
  BeginDialog({211}, image);
  return EditInDialog(ChangeCommentKind, image);
}

}  // namespace kdx
