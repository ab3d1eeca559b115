// route_changes.cpp: takes routes off the board so that they can come back.
#include "router/route_changes.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <map>
#include <optional>
#include <set>

#include "boarddb/board.h"
#include "boarddb/connection.h"
#include "boarddb/constructors.h"
#include "boarddb/net.h"
#include "boarddb/recorders.h"
#include "boarddb/settings.h"
#include "boarddb/slots.h"
#include "boarddb/via.h"
#include "boarddb/walks.h"
#include "clearance/planes.h"
#include "common/progress.h"
#include "netlist/net_utilities.h"
#include "router/grid_run.h"
#include "router/route_run.h"
#include "router/track_lines.h"

namespace kdx {

namespace {

// Lets routes be ripped up and laid again on trial, then either keeps the outcome or puts
// everything back. Find notes the flags and copper of a connection at its first mention, so a
// connection has to be entered before it is changed. Former copper that is taken off stays in
// memory until Accept, while copper new in the trial is freed at once. The destructor restores
// whatever was not accepted. During a TrialRecordingScope undo recording is off, and recordsTrials
// tells Accept whether to record the net result.
bool recordsTrials = false;

// Gathered before use, so that callers can take pieces off without disturbing the walk.
std::vector<RoutedPrimitive*> CopperOf(Connection* connection) {
  std::vector<RoutedPrimitive*> copper;
  ForEachPrimitiveOfConnection(connection, [&](RoutedPrimitive* piece) { copper.push_back(piece); });
  return copper;
}

bool IsLaidByHand(const RoutedPrimitive* copper) {
  if (copper->Kind == RecordKind::Track) return static_cast<const Track*>(copper)->UserPlaced;
  return copper->Kind == RecordKind::Via && static_cast<const Via*>(copper)->UserPlaced;
}

// Whether this pass may change what that pass has routed.
bool IsOpenToPass(int routedBy) {
  static constexpr int always[] = {PreRoutePass, LineProbePass, MazePass, SmoothingPass, OutsideRouterPass};
  // Comes before the other rules: the first smoothing run touches only what the line probes have
  // routed, whatever the settings say.
  if (routeRun.Pass == SmoothingPass && routeRun.PassRun == 0) return routedBy == LineProbePass;
  if (routedBy == MemoryPass) return gridRun.Habits.LateSmoothing;
  return std::find(std::begin(always), std::end(always), routedBy) != std::end(always) ||
         GetRouterSettings().AnyAngleSmoothing;
}

}  // namespace

bool MayRipUp(Connection* connection) {
  if (!IsConnectionRouted(connection) || !IsOpenToPass(GetConnectionRoutedBy(connection))) return false;
  // One fixed piece is enough to keep the whole route.
  return !ArePadsJoinedByPlane(GetConnectionRealPadA(connection), GetConnectionRealPadB(connection)) &&
         !HasFixedCopper(connection);
}

bool IsFixedCopper(const RoutedPrimitive* copper) { return IsLocked(copper) || IsLaidByHand(copper); }

bool HasFixedCopper(Connection* connection) { return std::ranges::any_of(CopperOf(connection), IsFixedCopper); }

namespace {

double GetCost(const RoutedPrimitive* piece) {
  return piece->Kind == RecordKind::Via ? trackForVia : GetCopperLength(piece);
}

void Count(const RoutedPrimitive* piece, int change) {
  int CopperCounts::*const kind = CountOf(piece->Kind);
  routeRun.InPass.*kind += change;
  routeRun.InRun.*kind += change;
}

// Unlinks the piece without freeing it, so that PutOn can bring back the same record. Both adjust
// the counts, which therefore come out even after a restore.
void TakeOff(RoutedPrimitive* piece) {
  EraseCopper(piece);
  UndrawRecord(piece);
  RemoveRecord(piece);
  Count(piece, -1);
}

void PutOn(RoutedPrimitive* piece) {
  AddRecord(piece);
  DrawCopper(piece);
  RedrawRecord(piece);
  Count(piece, 1);
}

// The routed state as undo knows it: from the one before to the present one.
void RecordState(Connection* connection, std::uint8_t flags, std::uint8_t routedBy) {
  // The present state is read before the former one overwrites it; the setters then make the
  // change once more, starting from where the trial began.
  const bool isRouted = IsConnectionRouted(connection), isRippedUp = IsConnectionRippedUp(connection);
  const int by = GetConnectionRoutedBy(connection);
  connection->Flags = flags;
  connection->RoutedBy = routedBy;
  if (isRouted)
    SetConnectionRouted(connection, by);
  else if (flags & RoutedFlag)
    ClearConnectionRouted(connection);
  // One that was open all the time has not lost anything.
  SetConnectionFlag(connection, RippedUpFlag, isRippedUp && flags & (RoutedFlag | RippedUpFlag));
}

}  // namespace

// Only the first call takes the snapshot; later ones return it untouched. An index is kept instead
// of an address because routes_ grows.
RouteTrial::Route& RouteTrial::Find(Connection* connection) {
  const auto [place, isNew] = places_.try_emplace(connection, routes_.size());
  if (!isNew) return routes_[place->second];
  std::vector<RoutedPrimitive*> copper = CopperOf(connection);
  former_.insert(copper.begin(), copper.end());
  routes_.push_back({connection, connection->Flags, connection->RoutedBy, std::move(copper)});
  return routes_.back();
}

void RouteTrial::Include(Connection* connection) { Find(connection); }

// What a connection had while it was open, such as the way to a via beside its pad, it keeps.
void RouteTrial::RipUp(Connection* connection) {
  std::vector<RoutedPrimitive*> copper = CopperOf(connection);
  if (const Route& before = Find(connection); !(before.Flags & RoutedFlag))
    std::erase_if(copper, [&](RoutedPrimitive* piece) {
      return std::find(before.Copper.begin(), before.Copper.end(), piece) != before.Copper.end();
    });
  // Vias come last: when FindOtherViaUser is asked about them, the other copper being ripped up is
  // already off the board.
  const auto vias = std::partition(copper.begin(), copper.end(),
                                   [](const RoutedPrimitive* piece) { return piece->Kind != RecordKind::Via; });
  for (auto piece = copper.begin(); piece != vias; ++piece) Remove(*piece);
  for (auto piece = vias; piece != copper.end(); ++piece) {
    Connection* const other = FindOtherViaUser(static_cast<Via*>(*piece));
    if (!other) {
      Remove(*piece);
      continue;
    }
    Find(other);  // a via that is new would else outlive the trial with it
    EraseCopper(*piece);
    SetCopperConnection(*piece, other);
    DrawCopper(*piece);
  }
  // Tested first, so that ripping up an open connection doesn't lower the count again.
  if (IsConnectionRouted(connection)) --routeRun.RoutedConnections;
  SetConnectionFlag(connection, RoutedFlag, false);
  SetConnectionFlag(connection, RippedUpFlag, true);
}

// Former copper must survive for the destructor to put back; for new copper the pointer is dead
// after this.
void RouteTrial::Remove(RoutedPrimitive* piece) {
  TakeOff(piece);
  if (!IsFormer(piece)) FreeRecord(piece);
}

void RouteTrial::MarkRouted(Connection* connection, int routedBy) {
  Include(connection);
  if (!IsConnectionRouted(connection)) ++routeRun.RoutedConnections;
  SetConnectionFlag(connection, RoutedFlag, true);
  SetConnectionFlag(connection, RippedUpFlag, false);
  SetConnectionRoutedBy(connection, routedBy);
}

// Track that lies on other track of its net costs nothing: it goes in the end.
double RouteTrial::GetGain() const {
  struct Cover {
    std::vector<SpanOnLine> Before, After;
  };
  std::map<LineOfTracks, Cover> lines;
  // Tracks that have a line cost nothing here and are gathered by line, to be measured together at
  // the end; all other copper is charged directly.
  const auto cost = [&](const RoutedPrimitive* piece, std::vector<SpanOnLine> Cover::*side) {
    const Track* const track = piece->Kind == RecordKind::Track ? static_cast<const Track*>(piece) : nullptr;
    const std::optional<LineOfTracks> line = track ? LineOf(track) : std::nullopt;
    if (!line) return GetCost(piece);
    (lines[*line].*side).push_back(GetSpanOnLine(track));
    return 0.0;
  };
  double gain = 0;
  std::set<Net*> nets;
  std::set<const Connection*> changed;
  for (const Route& route : routes_) {
    for (const RoutedPrimitive* piece : route.Copper) gain += cost(piece, &Cover::Before);
    for (const RoutedPrimitive* piece : CopperOf(route.Connection)) gain -= cost(piece, &Cover::After);
    nets.insert(GetConnectionNet(route.Connection));
    changed.insert(route.Connection);
  }
  // Unchanged tracks join both sides, so that they make overlapping track free without being
  // charged themselves. With one from 0 to 100, a new track from 50 to 120 costs 20, not 70. Lines
  // without changed track are skipped, as both sides would be equal.
  for (Net* net : nets)
    ForEachPrimitiveOfNet(net, [&](PrimitiveHeader* piece) {
      if (piece->Kind != RecordKind::Track || changed.contains(static_cast<Track*>(piece)->Connection)) return;
      const std::optional<LineOfTracks> line = LineOf(static_cast<Track*>(piece));
      const auto found = line ? lines.find(*line) : lines.end();
      if (found == lines.end()) return;
      for (const auto side : {&Cover::Before, &Cover::After})
        (found->second.*side).push_back(GetSpanOnLine(static_cast<Track*>(piece)));
    });
  for (const auto& [line, cover] : lines) gain += MeasureCover(line, cover.Before) - MeasureCover(line, cover.After);
  return std::nearbyint(gain);  // what is as long as before must not be longer by the order of the sum
}

// Open routes count as pure gain, so the former copper of the others still waiting is set aside
// for them. With two separate routes of 100 ripped up, the gain is 200 but the first one gets room
// for 100. No value means no limit.
std::optional<double> RouteTrial::GetRoomFor(const Connection* connection) const {
  if (!mustPay_) return std::nullopt;
  double room = GetGain();
  for (const Route& route : routes_)  // those that still wait will hardly get shorter
    if (route.Connection != connection && !IsConnectionRouted(route.Connection))
      for (const RoutedPrimitive* piece : route.Copper) room -= GetCost(piece);
  return room;
}

void RouteTrial::Accept() {
  const ValueScope<bool> recording(UndoRecordingOn, recordsTrials);
  // New copper is recorded in this loop because IsFormer still answers for it; the next one
  // empties former_.
  for (Route& route : routes_) {
    for (RoutedPrimitive* piece : CopperOf(route.Connection))
      if (recordsTrials && !IsFormer(piece)) RecordCreated(piece->Kind, piece);
    RecordState(route.Connection, route.Flags, route.RoutedBy);
  }
  for (const Route& route : routes_)
    for (RoutedPrimitive* piece : route.Copper) {
      // A via may have been part of two routes: the first one that had it counts.
      if (former_.erase(piece) == 0) continue;
      if (recordsTrials) RecordCopperConnectionChange(piece, piece->Connection, route.Connection);
      // Former copper that is still on the board stays. The rest is freed only now, when nothing
      // can call it back.
      if (IsLinked(piece)) continue;
      if (recordsTrials) RecordDeleted(piece->Kind, piece);
      FreeRecord(piece);
    }
  // Leaves the destructor nothing to restore.
  routes_.clear();
  places_.clear();
}

bool RouteTrial::AcceptWithoutLoss() {
  if (OperationAborted) return false;
  int gained = 0;
  for (const Route& route : routes_) {
    const int change = IsConnectionRouted(route.Connection) - (route.Flags & RoutedFlag ? 1 : 0);
    // A connection that loses its route forbids the outcome unless it is a chosen one. Even then
    // the sum must not fall: one chosen route lost and another gained make 0, which is accepted.
    if (change < 0 && !IsConnectionChosen(route.Connection)) return false;
    gained += change;
  }
  if (gained < 0) return false;
  Accept();
  return true;
}

// A via may have passed from one route to another: the first one that had it gets it back.
RouteTrial::~RouteTrial() {
  // Copper of the trial goes first, found through the connections that were entered.
  for (const Route& route : routes_)
    for (RoutedPrimitive* piece : CopperOf(route.Connection))
      if (!IsFormer(piece)) Remove(piece);
  // Backwards, so that the earliest route with a piece sets its owner last. A piece still on the
  // board only changes its owner; one that was taken off is put on again.
  for (auto route = routes_.rbegin(); route != routes_.rend(); ++route) {
    for (RoutedPrimitive* piece : route->Copper) {
      const bool isThere = IsLinked(piece);
      if (isThere && piece->Connection == route->Connection) continue;
      if (isThere) EraseCopper(piece);
      SetCopperConnection(piece, route->Connection);
      isThere ? DrawCopper(piece) : PutOn(piece);
    }
    Connection& connection = *route->Connection;
    // Corrects the count by the difference between former and present state, so it has to come
    // before the flags are overwritten.
    routeRun.RoutedConnections += (route->Flags & RoutedFlag ? 1 : 0) - (connection.Flags & RoutedFlag ? 1 : 0);
    connection.Flags = route->Flags;
    connection.RoutedBy = route->RoutedBy;
  }
}

TrialRecordingScope::TrialRecordingScope() : before_(recordsTrials) {
  recordsTrials = UndoRecordingOn;
  UndoRecordingOn = false;
}

TrialRecordingScope::~TrialRecordingScope() {
  // Has to come first: the next line replaces the value that is handed back here.
  UndoRecordingOn = recordsTrials;
  recordsTrials = before_;
}

}  // namespace kdx
