// change_dialog.h: the property dialogs, and what they say about a change of all matching objects.
#pragma once

#include <array>
#include <functional>
#include <string>

#include "boarddb/records.h"
#include "common/function_ref.h"
#include "common/program_dialog.h"

namespace kdx {

enum ChangeDialogKind {
  ChangeNetKind,
  ChangePadKind,
  ChangeViaKind,
  ChangeTrackKind,
  ChangeFillKind,
  ChangeArcKind,
  ChangeComponentKind,
  ChangeApertureKind,
  ChangePadTypeKind,
  ChangeCommentKind,
  ChangeDesignatorKind,
  ChangeStringKind,
  ChangePadStackKind,
};

// Buttons that lead from one dialog to another.
enum ChangeDialogButton { DesignatorButton = 601, CommentButton = 602, PadStackButton = 606 };

// How an object must compare with the edited one, as the match boxes list it. Box 252 asks whether it is selected or
// not, box 253 whether it belongs to the same component or to none.
enum MatchMode { MatchSame, MatchDifferent, MatchAny };
enum MatchBox { SelectionMatchBox = 252, MembershipMatchBox = 253, NetMatchBox = 254 };

inline constexpr double anyTurn = 3600;  // an angle beyond a full turn is brought into it

constexpr int MatchBoxOf(int control) {
  return control == 134 ? SelectionMatchBox : control == 172 ? NetMatchBox : control + 100;
}
constexpr int CopyBoxOf(int control) { return control + 200; }

struct ChangeDialogState {
  std::array<int, 100> MatchModes{};  // of the boxes 201 to 300
  std::array<bool, 100> Chosen{};     // which of them the user has set
  std::array<bool, 100> CopyFlags{};  // of the boxes 301 to 400
  bool AllMatching = false;           // the change is meant for all matching objects
  std::string MatchName;              // a wildcard for names, 20 characters

  int& ModeOf(int matchBox) { return MatchModes[matchBox - 201]; }
  bool& FlagOf(int copyBox) { return CopyFlags[copyBox - 301]; }
};

// What the last dialog said; it stays until the next one begins.
extern ChangeDialogState ChangeDialogData;
extern std::string CaptionNetName;  // shown in the caption of the next dialogs
extern bool ChangeDialogAccepted;

// Whose values the next dialogs show. One that hangs at the cursor has its place from there. A new one has the net of
// what lies below it, and is neither selected nor locked. So these values can't be changed then.
enum class DialogSubject { OnBoard, AtCursor, New };
extern DialogSubject ChangeDialogSubject;

void ResetChangeDialogData();  // nothing is copied, anything matches

// Whether MatchName lets the name through, in small letters or capitals. "?" stands for any character, "*" at its end
// for any rest. A longer wildcard than the name does no harm, and an empty one fits every name.
bool MatchesMatchName(std::string_view name);

// A value that the user changes is copied to all that match, and what matches is what had the old value, unless the
// user sets these boxes. The change is meant for the one object until the user says otherwise, which setting a box
// does, too.
class TChangeDialog : public TProgramDialog {
 public:
  explicit TChangeDialog(ChangeDialogKind kind);

  // Values of properties. Coordinates are held to the board.
  void BindExpansion(int id, Length& value, Length least, Length most);  // with its sign
  void BindCoordinate(int id, Length& value, Length origin);
  void BindRotation(int id, Real& value);  // brought into [0, 360)
  void BindNet(int id, Net* shown, std::function<void(Net*)> choose);
  void BindColour(int id, std::int32_t& value);
  void BindSpecialStrings(int id, int textId);

 protected:
  void Opening() override;

 private:
  void BindBoxes();
  void BindScope();
  void FollowChangesOf(int id);
  void ValueChanged(int id);

  bool scopeChosen_ = false;
};

// Shows the dialog with the controls that `bind` binds. Returns the button that ended it.
int RunChangeDialog(ChangeDialogKind kind, FunctionRef<void(TChangeDialog&)> bind);

}  // namespace kdx
