// change_dialog.cpp: the property dialogs, their match and copy boxes and the buttons that all of them share.
#include "edit/change_dialog.h"

#include <algorithm>
#include <vector>

#include "boarddb/board.h"
#include "boarddb/net.h"
#include "boarddb/walks.h"
#include "common/kept_names.h"
#include "common/lengths.h"
#include "common/strings.h"
#include "geometry/angles.h"
#include "view/colour_dialog.h"

namespace kdx {

// Holds what a property dialog says beyond the values themselves: how others must match, what is
// copied to them and whether they are meant at all. RunChangeDialog builds a TChangeDialog, lets
// the caller bind the values, runs it and leaves the outcome in these globals, where the storing
// code reads it. The net name and the subject are inputs and must be set before, as the
// constructor and Opening read them. Control numbers tie it together: a property from 101 to 200
// has its copy box 200 higher and, with two exceptions, its match box 100 higher.
ChangeDialogState ChangeDialogData;
std::string CaptionNetName;
bool ChangeDialogAccepted = false;
DialogSubject ChangeDialogSubject = DialogSubject::OnBoard;

namespace {

enum Control { OnlyThis = 401, AllThatMatch = 402, MatchNameEdit = 603 };

// Indexed by ChangeDialogKind, so the order must be the same: ChangePadStackKind is 12 and finds
// the last name.
constexpr const char* resourceNames[] = {
    "CHANGE_NET",        "CHANGE_PAD",       "CHANGE_VIA",      "CHANGE_TRACK",   "CHANGE_FILL",
    "CHANGE_ARC",        "CHANGE_COMPONENT", "CHANGE_APERTURE", "CHANGE_PADTYPE", "CHANGE_COMMENT",
    "CHANGE_DESIGNATOR", "CHANGE_STRING",    "CHANGE_PADSTACK",
};

constexpr const char* specialStrings[] = {
    ".LAYER_NAME",     ".PCB_FILE_NAME",   ".PCB_FILE_NAME_NO_PATH",
    ".PLOT_FILE_NAME", ".PRINT_TIME",      ".PRINT_DATE",
    ".PRINT_SCALE",    ".LEGEND",          ".NET_NAMES_ON_LAYER",
    ".ARC_COUNT",      ".COMPONENT_COUNT", ".FILL_COUNT",
    ".HOLE_COUNT",     ".NET_COUNT",       ".PAD_COUNT",
    ".STRING_COUNT",   ".TRACK_COUNT",     ".VIA_COUNT",
};

// Points, radii and arc angles belong to one object: they have no copy box, and their numbers would lead to others.
constexpr bool CanBeCopied(int property) { return property < 151 || property > 159; }

// Properties 151 to 159 can be changed only for an object on the board. The others are open at the
// cursor too, and for a new object all but those listed here. So 125 is open at the cursor but
// disabled for a new object, and 151 is disabled for both.
bool IsOnlyShown(int property) {
  if (!CanBeCopied(property)) return ChangeDialogSubject != DialogSubject::OnBoard;
  if (ChangeDialogSubject != DialogSubject::New) return false;
  constexpr int ofNew[] = {125, 134, 172, 179}, layersOfVia = 126;  // plane, selection, net and lock
  return std::ranges::count(ofNew, property) || (property == layersOfVia && !Options->BlindVias);
}

// Two nets on one plane are a short: the plane of a net is that of others only where the user ticks it.
constexpr bool IsOfThisOneAlone(int property) { return property == 182 || property == 183; }

}  // namespace

// Clearing Chosen matters as much as the modes: only a box that isn't chosen is set by
// ValueChanged.
void ResetChangeDialogData() {
  ChangeDialogData.MatchModes.fill(MatchAny);
  ChangeDialogData.Chosen.fill(false);
  ChangeDialogData.CopyFlags.fill(false);
  ChangeDialogData.AllMatching = false;
  ChangeDialogData.MatchName.clear();
}

bool MatchesMatchName(std::string_view name) {
  std::string wildcard = UpperCase(TrimBlanks(ChangeDialogData.MatchName));
  if (wildcard.empty()) return true;
  if (wildcard.back() == '*') {
    wildcard.pop_back();
    if (wildcard.size() < name.size()) wildcard.resize(name.size(), '?');
  }
  const std::string letters = UpperCase(name);
  return wildcard.size() >= name.size() && wildcard.find_first_not_of('?', name.size()) == wildcard.npos &&
         std::equal(letters.begin(), letters.end(), wildcard.begin(),
                    [](char c, char w) { return w == '?' || w == c; });
}

TChangeDialog::TChangeDialog(ChangeDialogKind kind) : TProgramDialog(resourceNames[kind]) {
  if (!CaptionNetName.empty()) SetCaption(CutText(GetCaption() + " - " + CaptionNetName + " Net", 80));
  BindBoxes();
  BindScope();
  if (HasControl(PadStackButton))
    OnClick(PadStackButton, [this] {
      // The run ends with this button and not with OK, so RunChangeDialog reports neither
      // acceptance nor a change of all.
      for (int box = 263; box <= 271; ++box) ChangeDialogData.ModeOf(box) = MatchSame;
      End(PadStackButton);
    });
}

// Of a component the first control is a button, and Enter would press it.
void TChangeDialog::Opening() {
  TProgramDialog::Opening();
  for (int property = 101; property <= 200; ++property)
    if (IsOnlyShown(property))
      for (const int control : {property, CopyBoxOf(property)})
        if (HasControl(control)) SetEnabled(control, false);
  if (HasControl(DesignatorButton)) SetFocus(101);
}

// Dialogs differ in their controls, so each number is tried and the absent ones are passed over. A
// property is followed only if it has a copy box to tick.
void TChangeDialog::BindBoxes() {
  for (int box = 201; box <= 300; ++box)
    if (HasControl(box)) BindChoice(box, ChangeDialogData.ModeOf(box));
  for (int property = 101; property <= 200; ++property) {
    if (!CanBeCopied(property) || !HasControl(CopyBoxOf(property))) continue;
    BindCheck(CopyBoxOf(property), ChangeDialogData.FlagOf(CopyBoxOf(property)));
    if (HasControl(property)) FollowChangesOf(property);
  }
  BindText(MatchNameEdit, ChangeDialogData.MatchName, longestTypedName);
}

// A dialog without the choice between one and all is left alone. Otherwise it begins with the one
// object, and touching a match box, a copy box or the name moves the choice to all, but only until
// the user has clicked one of the two buttons.
void TChangeDialog::BindScope() {
  if (!HasControl(AllThatMatch)) return;
  SetCheckedOf({OnlyThis, AllThatMatch}, 0);
  for (const int radio : {OnlyThis, AllThatMatch}) OnClick(radio, [this] { scopeChosen_ = true; });
  const auto meanAll = [this] {
    if (!scopeChosen_) SetCheckedOf({OnlyThis, AllThatMatch}, 1);
  };
  for (int box = 201; box <= 300; ++box)
    if (HasControl(box))
      OnChange(box, [=] {
        // From now on ValueChanged leaves this box as the user set it.
        ChangeDialogData.Chosen[box - 201] = true;
        meanAll();
      });
  for (int box = 301; box <= 400; ++box)
    if (CanBeCopied(box - 200) && HasControl(box)) OnClick(box, meanAll);
  if (HasControl(MatchNameEdit)) OnChange(MatchNameEdit, meanAll);
}

void TChangeDialog::FollowChangesOf(int id) {
  OnChange(id, [this, id] { ValueChanged(id); });
  OnClick(id, [this, id] { ValueChanged(id); });
}

// A change of 101 ticks 301 and sets 201 to MatchSame, unless the user has chosen in 201 already.
// The net, 172, has its match box at 254.
void TChangeDialog::ValueChanged(int id) {
  if (IsOfThisOneAlone(id)) return;
  SetChecked(CopyBoxOf(id), true);
  const int box = MatchBoxOf(id);  // that of the selection names a state, not the old one
  if (box != SelectionMatchBox && HasControl(box) && !ChangeDialogData.Chosen[box - 201]) SetChoice(box, MatchSame);
}

// The value is read back only if the text differs from what was shown, so that rounding in the
// display can't alter an untouched value. The unit is fixed here for both showing and reading.
void TChangeDialog::BindExpansion(int id, Length& value, Length least, Length most) {
  const bool inMil = IsDisplayImperial();
  LimitLength(id, inMil, least, most);
  const std::string shown = (value >= 0 ? "+" : "") + FormatLengthIn(value, inMil);
  Bind([=, this] { SetText(id, shown); },
       [=, this, &value] {
         if (GetText(id) != shown) value = GetLengthEditValue(*this, id, value, inMil);
       });
}

// Shown relative to the origin but stored from the corner of the board. With an origin of 1000, a
// value of 1500 shows as 500, and an entry of -2000 would give -1000 and is held at 0. The sum is
// made in 64 bits, so it can't overflow before it is clamped.
void TChangeDialog::BindCoordinate(int id, Length& value, Length origin) {
  const bool inMil = IsDisplayImperial();
  LimitLength(id, inMil, -origin, maxCoordinate - origin);
  Bind([=, this, &value] { SetLengthEditValue(*this, id, value - origin, inMil); },
       [=, this, &value] {
         const std::int64_t entry = GetLengthEditValue(*this, id, value - origin, inMil);
         value = static_cast<Length>(std::clamp<std::int64_t>(entry + origin, 0, maxCoordinate));
       });
}

void TChangeDialog::BindRotation(int id, Real& value) {
  LimitNumber(id, -anyTurn, anyTurn);
  Bind([=, this, &value] { SetRealEditValue(*this, id, value); },
       [=, this, &value] { value = NormaliseTurn(GetRealEditValue(*this, id, value)); });
}

// Both lists run in parallel, with the null net in row 0 as "No Net". `choose` is called only for
// another row than the first one shown, so an untouched list changes nothing.
void TChangeDialog::BindNet(int id, Net* shown, std::function<void(Net*)> choose) {
  std::vector<Net*> nets = {nullptr};
  std::vector<std::string> names = {"No Net"};
  ForEachNet([&](Net* net) {
    nets.push_back(net);
    names.push_back(GetNetName(net));
  });
  const int row = static_cast<int>(std::find(nets.begin(), nets.end(), shown) - nets.begin());
  SetEntries(id, names);
  Bind([=, this] { SetChoice(id, row); },
       [=, this] {
         if (const int chosen = GetChoice(id); chosen >= 0 && chosen != row) choose(nets[chosen]);
       });
}

// The chosen colour lives in a shared object, because the click and both binding functions outlive
// this call. `value` gets it only when the bound values are read back.
void TChangeDialog::BindColour(int id, std::int32_t& value) {
  auto colour = std::make_shared<Colour>(value);
  OnClick(id, [=, this] {
    ChooseColour(*colour);
    SetColour(id, *colour);
    ValueChanged(id);
  });
  Bind([=, this] { SetColour(id, *colour); }, [=, &value] { value = static_cast<std::int32_t>(*colour); });
}

void TChangeDialog::BindSpecialStrings(int id, int textId) {
  SetEntries(id, {std::begin(specialStrings), std::end(specialStrings)});
  SetChoice(id, -1);
  // The choice replaces the whole text, and ValueChanged is called for the text field as if it had
  // been typed there.
  OnChange(id, [=, this] {
    SetText(textId, GetText(id));
    ValueChanged(textId);
  });
}

// `bind` must have bound its controls before Run. The returned button lets the caller go on to
// another dialog, and anything but OK clears AllMatching.
int RunChangeDialog(ChangeDialogKind kind, FunctionRef<void(TChangeDialog&)> bind) {
  TChangeDialog dialog(kind);
  bind(dialog);
  const int button = dialog.Run();
  ChangeDialogAccepted = button == ButtonOk;
  ChangeDialogData.AllMatching = ChangeDialogAccepted && dialog.IsChecked(AllThatMatch);
  return button;
}

}  // namespace kdx
