// jumps.cpp: takes the cursor to a named place.
#include "edit/jumps.h"

#include <string>
#include <unordered_set>
#include <utility>

#include "boarddb/board.h"
#include "boarddb/flags.h"
#include "boarddb/lookups.h"
#include "boarddb/net.h"
#include "boarddb/via.h"
#include "boarddb/walks.h"
#include "common/file_dialogs.h"
#include "common/messages.h"
#include "common/program_dialog.h"
#include "common/strings.h"
#include "edit/component_choice.h"
#include "edit/net_choice.h"
#include "edit/picking.h"
#include "geometry/distances.h"
#include "netlist/net_utilities.h"
#include "platform/input.h"
#include "view/layer_steps.h"
#include "view/location.h"
#include "view/rubber_bands.h"

namespace kdx {
namespace {

// Takes the cursor to a point that the user names by coordinates, component, net, pad or text, or
// to the next selected or faulty object. The commands look up a record or point and end in
// JumpToLocation. They hold an InterruptedCommand while they run, as they can start in the middle
// of another command. The jumps to selection and errors each keep a static Round, which remembers
// between calls what was visited.
void JumpToLocation(WorldPoint place) { SetExactLocation(place.X, place.Y); }

// Gives a point on the object: a track from (100,100) to (300,200) yields (200,150). For an arc it
// is the end point, as the centre lies off the copper. A kind without a case leaves the cursor
// where it is.
WorldPoint PlaceOf(const PrimitiveHeader* primitive) {
  switch (primitive->Kind) {
    case RecordKind::Track: {
      const auto* track = static_cast<const Track*>(primitive);
      return MiddleOf({track->X1, track->Y1, track->X2, track->Y2});
    }
    case RecordKind::Fill: {
      const auto* fill = static_cast<const Fill*>(primitive);
      return MiddleOf({fill->X1, fill->Y1, fill->X2, fill->Y2});
    }
    case RecordKind::String: return MiddleOf(GetOwnBox(static_cast<const TextString*>(primitive)));
    case RecordKind::Via: return {static_cast<const Via*>(primitive)->X, static_cast<const Via*>(primitive)->Y};
    case RecordKind::Pad: return {static_cast<const Pad*>(primitive)->X, static_cast<const Pad*>(primitive)->Y};
    case RecordKind::Arc: return {static_cast<const Arc*>(primitive)->EndX, static_cast<const Arc*>(primitive)->EndY};
    case RecordKind::Component:
      return {static_cast<const Component*>(primitive)->X, static_cast<const Component*>(primitive)->Y};
    default: return GetLocationXY();
  }
}

void ShowLayerOf(const PrimitiveHeader* primitive) {
  if (primitive->Kind == RecordKind::Component) return;
  if (primitive->Kind != RecordKind::Via) return ShowLayer(primitive->Layer);
  const auto* via = static_cast<const Via*>(primitive);
  // A via spans several layers. If its last one is visible nothing changes, else the first is
  // shown.
  if (!IsLayerVisible(GetViaLastLayer(via))) ShowLayer(GetViaFirstLayer(via));
}

// The objects of one kind of jump that were visited in this round.
class Round {
 public:
  void Begin() {
    // std::exchange returns the old window, so this compares the last call's board with the
    // present one. The addresses in the set are only compared, so records deleted since then are
    // not read.
    if (std::exchange(window_, CurrentBoard->Window) != CurrentBoard->Window) visited_.clear();
  }
  // The caller may offer everything on every call; the first object not yet visited wins and later
  // offers are ignored. With A, B and C the calls go to A, B, C, then beep, then to A again.
  void Offer(const PrimitiveHeader* primitive) {
    if (!next_ && !visited_.contains(primitive)) next_ = primitive;
  }
  // Must follow the offers. Nothing new means that the round is over or that there was nothing to
  // visit, and both end in a beep and an empty set.
  void Go() {
    if (next_) {
      visited_.insert(next_);
      ShowLayerOf(next_);
      JumpToLocation(PlaceOf(next_));
    } else {
      visited_.clear();
      Beep();
    }
    // The object outlives the command, and a leftover would block the offers of the next call.
    next_ = nullptr;
  }

 private:
  int window_ = 0;  // of the board: another one can have its records at the same places
  std::unordered_set<const PrimitiveHeader*> visited_;
  const PrimitiveHeader* next_ = nullptr;
};

// The first text that passes: those on the board itself come first.
template <class Test>
const TextString* FindText(Test test) {
  const TextString* found = nullptr;
  const auto look = [&](const TextString* string) {
    // The walks go on after a hit, so the test of `found` is what keeps the first one. A
    // component's designator or comment can be null.
    if (!found && string && test(string->Text)) found = string;
  };
  ForEachString(look);
  ForEachComponent([&](Component* component) {
    look(component->Designator);
    look(component->Comment);
    ForEachStringInList(look, component->Strings);
  });
  return found;
}

const TextString* FindText(const std::string& text) {
  // Three passes, from strict to loose: the same text, the same beginning, the same beginning in
  // any case. So "R1" finds R1 even if R10 comes earlier on the board, while "r1" reaches the
  // third pass and takes whichever comes first.
  const std::string capitals = UpperCase(text);
  const TextString* found = FindText([&](const std::string& other) { return other == text; });
  if (!found) found = FindText([&](const std::string& other) { return other.starts_with(text); });
  if (!found) found = FindText([&](const std::string& other) { return UpperCase(other).starts_with(capitals); });
  return found;
}

}  // namespace

bool AskJumpLocation(Length& x, Length& y) {
  TProgramDialog dialog("JUMP_LOCATION");
  const Length originX = GetOriginX(), originY = GetOriginY();
  // The limits are relative to the origin as well: with the origin at 1000, x may go from -1000 to
  // maxCoordinate - 1000, which is 0 to maxCoordinate on the board.
  dialog.BindLength(101, x, IsDisplayImperial(), -originX, maxCoordinate - originX);
  dialog.BindLength(102, y, IsDisplayImperial(), -originY, maxCoordinate - originY);
  return dialog.Run() == ButtonOk;
}

void JumpToAbsoluteOriginCommand() {
  const InterruptedCommand interrupted;
  JumpToLocation({0, 0});
}

void JumpToCurrentOriginCommand() {
  const InterruptedCommand interrupted;
  JumpToLocation({GetOriginX(), GetOriginY()});
}

void JumpToLocationCommand() {
  const InterruptedCommand interrupted;
  // The dialog opens with the present place, counted from the relative origin; the origin is added
  // again after OK.
  Length x = GetLocationX() - GetOriginX(), y = GetLocationY() - GetOriginY();
  if (AskJumpLocation(x, y))
    JumpToLocation({ToLength(std::int64_t{x} + GetOriginX()), ToLength(std::int64_t{y} + GetOriginY())});
}

void JumpToComponentCommand() {
  const InterruptedCommand interrupted;
  if (const Component* component = AskComponent()) JumpToLocation({component->X, component->Y});
}

void JumpToNetCommand() {
  const InterruptedCommand interrupted;
  Net* net = nullptr;
  if (!RequireNetsLoaded() || !PromptForNet(net)) return;
  const Pad* nearest = nullptr;
  std::int64_t distance = maxCoordinate;
  for (const NetNode* node = FirstNetNode(net); node; node = NextNode(node)) {
    // A node can be without a pad and is then no target.
    if (!node->Pad) continue;
    const std::int64_t next = ManhattanDistance(GetLocationX(), GetLocationY(), node->Pad->X, node->Pad->Y);
    // Of pads equally far away the first one in the net's list stays.
    if (next >= distance) continue;
    distance = next;
    nearest = node->Pad;
  }
  // A net without a pad in reach leaves the cursor alone.
  if (nearest) JumpToLocation({nearest->X, nearest->Y});
}

void JumpToPadCommand() {
  const InterruptedCommand interrupted;
  // Asks again after each jump or failure until the dialog is cancelled, and `text` keeps the last
  // entry meanwhile.
  for (std::string text; AskPinNumberToJump(text);) {
    std::size_t dash = text.find('-');
    // Without a dash the text names a pad that belongs to no component.
    const Pad* pad = dash == std::string::npos ? FindPadOfComponent(nullptr, text) : nullptr;
    // Tries each dash in turn as the separator until a pad turns up: "X-1-2" is first pad "1-2" of
    // X, then pad "2" of X-1.
    for (; !pad && dash != std::string::npos; dash = text.find('-', dash + 1))  // designators may hold some, too
      pad = FindComponentPad(text.substr(0, dash), text.substr(dash + 1)).Pad;
    pad ? JumpToLocation({pad->X, pad->Y}) : ShowPadNotFoundMessage();
  }
}

void JumpToStringCommand() {
  // Static, so that the next call offers the last text again.
  static std::string LastJumpText;
  const InterruptedCommand interrupted;
  while (AskJumpText(LastJumpText)) {
    const TextString* const string = FindText(LastJumpText);
    if (!string) {
      ShowStringNotFoundMessage();
      continue;
    }
    // The layer is shown and made current before the cursor goes there.
    ShowLayer(string->Layer);
    MakeLayerCurrent(string->Layer);
    JumpToLocation({string->X, string->Y});
  }
}

void JumpToSelectionCommand() {
  static Round round;
  const InterruptedCommand interrupted;
  round.Begin();
  // Components are not offered themselves, just their selected primitives. The order of the walks
  // below is the order of the round: free objects first, then component by component.
  const auto offer = [&](const PrimitiveHeader* primitive) {
    if (IsPrimitiveSelected(primitive)) round.Offer(primitive);
  };
  ForEachSignalTrack(offer);
  ForEachVia(offer);
  ForEachSignalFill(offer);
  ForEachSignalArc(offer);
  ForEachSignalString(offer);
  ForEachPad(offer);
  ForEachComponent([&](Component* component) { ForEachComponentPrimitive(component, offer); });
  round.Go();
}

void JumpToErrorCommand() {
  static Round round;
  const InterruptedCommand interrupted;
  round.Begin();
  // Brings up the error marks first; Go may then switch to the layer of the object found.
  ShowLayer(ErrorLayer);
  ForEachPrimitiveInError([&](const PrimitiveHeader* primitive) { round.Offer(primitive); });
  round.Go();
}

}  // namespace kdx
