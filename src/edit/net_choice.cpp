// net_choice.cpp: nets and connections by a click, by name or from a list.
#include "edit/net_choice.h"

#include <algorithm>
#include <cmath>

#include "boarddb/connection.h"
#include "boarddb/lookups.h"
#include "boarddb/walks.h"
#include "common/cursor.h"
#include "common/info_lists.h"
#include "common/kept_names.h"
#include "common/messages.h"
#include "common/value_prompts.h"
#include "edit/picking.h"
#include "edit/prompts.h"
#include "geometry/distances.h"
#include "netlist/net_editing.h"
#include "netlist/net_utilities.h"
#include "platform/input.h"
#include "view/point_input.h"
#include "view/view_transform.h"

namespace kdx {

namespace {

// Turns a click, a name or a choice from a list into a net or a connection. Searches by click
// start from `LastClick` and go from the surest meaning to the vaguest; FindNetAtClick uses
// FindConnectionAt twice for this, with a narrow and a wide reach. Typed names run through
// AskForNet, which repeats AskNetName and FindTypedNet until there is a net or the user cancels,
// and which creates a net when that is allowed and confirmed.
std::int64_t ManhattanToClick(const Pad* pad) { return ManhattanDistance(pad->X, pad->Y, LastClick.X, LastClick.Y); }

// Of connections that lie on each other the one with an end nearer to the click is meant.
std::int64_t NearerEnd(const Connection* connection) {
  return std::min(ManhattanToClick(GetConnectionRealPadA(connection)),
                  ManhattanToClick(GetConnectionRealPadB(connection)));
}

}  // namespace

PickedLine FindConnectionAt(int pixels) {
  const Pad* const pad = FindAnyPadAtClick();
  PickedLine best;
  // The reach serves as the first distance to beat, so a line exactly that far away still counts.
  double bestDistance = ScreenToWorldLength(pixels);
  std::int64_t bestEnd = 0;
  const auto look = [&](Net* net, Connection* connection) {
    if (!IsConnectionShown(connection) || IsConnectionRouted(connection)) return;
    const Pad *a = GetConnectionPadA(connection), *b = GetConnectionPadB(connection);
    if (!a || !b) return;
    const bool endsHere = pad && (a == pad || b == pad);  // however large the pad is
    // Rounding to whole units lets lines that nearly coincide tie: 11.8 and 12.3 both become 12,
    // and the nearer end then decides.
    const double distance =
        endsHere ? 0 : std::nearbyint(PointToSegmentDistance(LastClick.X, LastClick.Y, a->X, a->Y, b->X, b->Y));
    if (distance > bestDistance) return;
    const std::int64_t end = NearerEnd(connection);
    // With equal distances and ends 400 and 250 away the second line wins; when the ends tie as
    // well, the first one found stays.
    if (best.Connection && distance == bestDistance && end >= bestEnd) return;
    best = {net, connection};
    bestDistance = distance;
    bestEnd = end;
  };
  ForEachNet([&](Net* net) {
    if (!pad || net == pad->Net)
      ForEachConnectionInList([&](Connection* connection) { look(net, connection); }, net->Connections);
  });
  return best;
}

Net* FindNetAtClick() {
  // A pad settles the matter even when it has no net: the result is then null and nothing beside
  // it is tried.
  if (const Pad* const pad = FindAnyPadAtClick()) return GetNetOnBoard(pad);
  constexpr int underPointer = 3;  // pixels
  if (Net* const net = FindConnectionAt(underPointer).Net) return net;
  if (Net* const net = NetOfLaidCopperAt(LastClick)) return net;
  Net* const net = FindConnectionAt().Net;
  return net ? net : NetOfItemAtClick();
}

bool PromptSelectConnection(PickedLine& line) {
  // Cleared first, so that Escape leaves no older line behind. A click beside all lines also
  // returns true, with the line empty.
  line = {};
  if (!GetLocation(GetMessageText(379), NoTabAction)) return false;
  line = FindConnectionAt();
  return true;
}

bool PromptSelectConnectionLoop(Net*& net) {
  for (;;) {
    PickedLine line;
    if (!PromptSelectConnection(line)) return false;
    // The net is looked up apart from the line, so a click on a pad or on copper answers the
    // question, too.
    net = FindNetAtClick();
    if (net) return true;
    Beep();
  }
}

Net* GetNetUnderCursor(bool through) {
  const auto [x, y] = GetLocationXY();
  if (!through) return NetOfItemAt({x, y});
  // The first item found decides, even if it has no net. Here the centre line must pass through
  // the point; a track that is merely near gets its turn last.
  if (const Track* track = FindTrackThroughPoint(x, y)) return GetNetOnBoard(track);
  if (const Pad* pad = FindPadAt(x, y)) return GetNetOnBoard(pad);
  if (const Via* via = FindViaAtOnLayer(x, y)) return GetNetOnBoard(via);
  if (const Arc* arc = FindArcAtOnLayer(x, y)) return GetNetOnBoard(arc);
  if (const Fill* fill = FindFillAtOnLayer(x, y)) return GetNetOnBoard(fill);
  return GetNetOnBoard(FindTrackNearAt(x, y));
}

std::string GetNetNameAtCursor() {
  const Net* const net = FindNetAtClick();
  return net ? net->Name : std::string();
}

bool ChooseNetFromList(std::string& name) {
  if (!RequireNetsLoaded()) return false;
  {
    const BusyCursor busy;
    ClearInfoLists();
    ForEachNet([](Net* net) { AddInfoLine(net->Name); });
    SortInfoLines();
  }
  SetInfoTitle(GetMessageText(239));
  const int line = ShowInfoDialog();
  // Zero stands for no choice, and `name` keeps its value.
  if (line == 0) return false;
  name = GetInfoLine(line);
  return true;
}

Net* FindTypedNet(const std::string& name, bool mayCreate) {
  bool isSure = true;
  Net* const net = FindNetByWholeName(name, &isSure);
  if (net && isSure) return net;
  Net* const alike = net ? net : FindNetInAnyCase(name);
  // Where no net can be created, a name that differs only in its letters' case is taken without
  // asking. With `mayCreate` the user is asked, as the name could be meant for a new net.
  if (!net && !mayCreate) return alike;
  const bool isMeant =
      alike && AskYesNoBox("There is no net \"" + name + "\". Is \"" + alike->Name + "\" meant?", ButtonYes);
  return isMeant ? alike : nullptr;
}

namespace {

// Asks for a name; false on Cancel.
bool AskNetName(std::string& name) {
  if (!EnterNameById(name, 239, longestTypedName, 1)) return false;
  // A question mark opens the list. Cancelling the list counts as cancelling the name, which ends
  // the loop in AskForNet.
  return !name.starts_with('?') || ChooseNetFromList(name);
}

bool AskForNet(Net*& net, bool mayCreate) {
  std::string name = net && !net->Name.empty() ? net->Name : "?";
  while (AskNetName(name)) {
    if (Net* const found = FindTypedNet(name, mayCreate)) {
      net = found;
      return true;
    }
    // An empty name is never created. After the message, or when the user declines to create the
    // net, the loop asks again.
    if (!mayCreate || name.empty()) {
      ShowNetNameNotFoundMessage();
    } else if (AskCreateNet()) {
      net = CreateNet(name);
      return net;
    }
  }
  return false;
}

}  // namespace

bool PromptForNet(Net*& net) { return AskForNet(net, false); }
bool PromptForNetOrCreate(Net*& net) { return AskForNet(net, true); }

void IdentifyCommand() {
  std::string prompt;
  do {
    // The first prompt already names the net at the click made before the command.
    prompt = GetNetNameAtCursor();
    if (prompt.empty()) prompt = "Click to Identify";
  } while (GetLocation(prompt, NoTabAction));
}

}  // namespace kdx
