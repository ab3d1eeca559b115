// net_wires.cpp: cuts tracks into stretches, and finds the ways that these make.
#include "router/net_wires.h"

#include <algorithm>
#include <set>
#include <utility>

#include "clearance/current_net.h"
#include "clearance/record_shapes.h"
#include "common/units.h"
#include "geometry/distances.h"
#include "netlist/joined_copper.h"
#include "netlist/net_utilities.h"
#include "router/open_loops.h"
#include "router/router_copper.h"
#include "router/track_lines.h"

namespace kdx {

// Where something meets a track.
struct NetWires::Cut {
  // Distance from the first end of the track, by which CutTrack puts the cuts in order.
  double Along;
  WorldPoint At;
  int Spot;
};

// Pieces are numbered tracks first, then vias, then copper that stays. A piece that is no track
// has one spot, its number less firstVia: with 3 tracks and 2 vias, piece 4 is spot 1, and piece
// 5, the first that stays, is spot 2. These spots must be added before those of the cuts, or the
// numbers would not fit.
NetWires::NetWires(Net* net, const std::vector<Track*>& tracks, const std::vector<Via*>& vias)
    : tracks_(tracks), vias_(vias) {
  const CopperMeetings meetings = FindCopperMeetings(net, tracks, vias);
  const int firstVia = static_cast<int>(tracks.size()), firstFixed = firstVia + static_cast<int>(vias.size());
  for (int piece = firstVia; piece < meetings.Pieces; ++piece) spots_.Add();  // tracks have one for each meeting
  fixedAtVia_.resize(vias.size());
  std::vector<std::vector<Cut>> cuts(tracks.size());
  const auto spotOn = [&](int piece, WorldPoint at) {
    if (piece >= firstVia) return piece - firstVia;
    const Track* const track = tracks[piece];
    cuts[piece].push_back({Distance(track->X1, track->Y1, at.X, at.Y), at, spots_.Add()});
    return cuts[piece].back().Spot;
  };
  // With both ends as cuts, a track that nothing else meets still becomes a stretch.
  for (int number = 0; number < firstVia; ++number)
    for (const WorldPoint end : EndsOf(tracks[number])) spotOn(number, end);
  for (const CopperMeeting& meeting : meetings.All) {
    if (meeting.One >= firstVia && meeting.Other >= firstFixed)
      fixedAtVia_[meeting.One - firstVia].insert(meeting.Other);
    const int one = spotOn(meeting.One, meeting.AtOne), other = spotOn(meeting.Other, meeting.AtOther);
    if (meeting.IsApart)
      AddRun(meeting, one, other);
    else
      spots_.Join(one, other);
  }
  // Cutting waits until all meetings have left their cuts. The stretches of a track then follow
  // each other in its direction, which Apply needs to put neighbours together again.
  for (int number = 0; number < firstVia; ++number) CutTrack(number, std::move(cuts[number]));
  // The flags are kept under the number of a group, so they are set only after the last join.
  isAnchored_.resize(spots_.Count());
  hasVia_.resize(spots_.Count());
  for (int piece = firstFixed; piece < meetings.Pieces; ++piece)
    if (std::ranges::count(meetings.Adrift, piece) == 0) isAnchored_[spots_.GroupOf(piece - firstVia)] = true;
  for (int via = 0; via < static_cast<int>(vias.size()); ++via) hasVia_[spots_.GroupOf(via)] = true;
}

// Where something lies in between, a touch must do.
void NetWires::AddRun(const CopperMeeting& meeting, int one, int other) {
  const Track* const track = tracks_[meeting.One];
  const auto& [from, to] = std::pair(meeting.AtOne, meeting.AtOther);
  SetCurrentConnection(track->Connection);
  // The new stretch keeps Track at -1, by which Apply knows that it has to be laid. If the width
  // differs or the gap is not clear, a touch joins the spots; without a touch the two stay
  // unconnected here.
  if (track->Width == NetTrackWidth() && IsTrackSegmentClear(from.X, from.Y, to.X, to.Y, track->Layer))
    stretches_.push_back({{from, to}, {one, other}, track->Connection, track->Width, track->Layer});
  else if (meeting.IsTouch)
    spots_.Join(one, other);
}

void NetWires::CutTrack(int number, std::vector<Cut> cuts) {
  const Track* const track = tracks_[number];
  // Cuts at 0, 300, 300 and 1000 give two stretches, 0 to 300 and 300 to 1000, and the two spots
  // at 300 become one.
  std::ranges::stable_sort(cuts, {}, &Cut::Along);
  for (std::size_t i = 1; i < cuts.size(); ++i) {
    const Cut &one = cuts[i - 1], &next = cuts[i];
    if (IsSamePlace(one.At, next.At)) {
      spots_.Join(one.Spot, next.Spot);
      // The first place of several that count as the same is handed on, so the next stretch starts
      // exactly where the last one ended. Apply compares these places with ==.
      cuts[i].At = one.At;
      continue;
    }
    stretches_.push_back(
        {{one.At, next.At}, {one.Spot, next.Spot}, track->Connection, track->Width, track->Layer, number});
  }
}

std::vector<std::vector<int>> NetWires::FindStretchesAtSpots() const {
  std::vector<std::vector<int>> at(spots_.Count());
  for (int i = 0; i < static_cast<int>(stretches_.size()); ++i)
    if (!stretches_[i].IsGone)
      for (const int spot : stretches_[i].Spots) at[spots_.GroupOf(spot)].push_back(i);
  return at;
}

// Whether a wire goes on from one to the next.
bool NetWires::IsOneWire(const Stretch& one, const Stretch& next, int spot) const {
  const auto here = [&](const Stretch& stretch) {
    return stretch.Ends[spots_.GroupOf(stretch.Spots[0]) == spot ? 0 : 1];
  };
  return !hasVia_[spot] && one.Layer == next.Layer && one.Width == next.Width && IsSamePlace(here(one), here(next));
}

std::vector<NetWires::Chain> NetWires::FindChains() const {
  const std::vector<std::vector<int>> at = FindStretchesAtSpots();
  const auto next = [&](int spot, int from) {
    // A chain ends at copper that stays, at a fork or loose end, and at a stretch that comes back
    // to its own spot.
    if (isAnchored_[spot] || at[spot].size() != 2 || at[spot][0] == at[spot][1]) return -1;
    // The comparison serves as an index: if `from` is the first of the two it gives 1, otherwise
    // 0, and so the other one.
    const int other = at[spot][at[spot][0] == from];
    return IsOneWire(stretches_[from], stretches_[other], spot) ? other : -1;
  };
  const auto farSpot = [&](int stretch, int spot) {
    const auto [a, b] = stretches_[stretch].Spots;
    return spots_.GroupOf(a) == spot ? spots_.GroupOf(b) : spots_.GroupOf(a);
  };
  std::vector<Chain> chains;
  std::vector<bool> seen(stretches_.size());
  for (int spot = 0; spot < spots_.Count(); ++spot)
    for (const int first : at[spot]) {
      // A chain starts only where its first stretch cannot go on, and `seen` keeps it from being
      // found again from its far end. A ring that leads on at each spot has no such start and
      // gives no chain.
      if (seen[first] || next(spot, first) >= 0) continue;
      Chain chain{{}, {spot, spot}};
      for (int stretch = first; stretch >= 0;) {
        seen[stretch] = true;
        chain.Stretches.push_back(stretch);
        chain.Spots[1] = farSpot(stretch, chain.Spots[1]);
        stretch = next(chain.Spots[1], stretch);
      }
      chains.push_back(std::move(chain));
    }
  return chains;
}

// The pieces have the numbers of the stretches, so the answers can be written back by index.
// IsGone is set anew for all stretches, also for those that Redraw has taken out, so this belongs
// before any Redraw.
void NetWires::OpenLoops() {
  std::vector<TrackPiece> pieces;
  for (const auto& [ends, spots, connection, width, layer, track, isGone] : stretches_)
    pieces.push_back(
        {{spots_.GroupOf(spots[0]), spots_.GroupOf(spots[1])}, Distance(ends[0].X, ends[0].Y, ends[1].X, ends[1].Y)});
  std::vector<TrackSpot> spots;
  for (int spot = 0; spot < spots_.Count(); ++spot) spots.push_back({isAnchored_[spot], hasVia_[spot]});
  const std::vector<bool> isNeedless = FindNeedlessPieces(pieces, spots);
  for (std::size_t n = 0; n < stretches_.size(); ++n) stretches_[n].IsGone = isNeedless[n];
}

std::vector<Wire> NetWires::FindWires() const {
  const std::vector<std::vector<int>> at = FindStretchesAtSpots();
  std::vector<Wire> wires;
  for (Chain& chain : FindChains()) {
    const Stretch& first = stretches_[chain.Stretches[0]];
    Wire wire{{}, first.Connection, first.Width, first.Layer, {}, std::move(chain.Stretches)};
    int spot = chain.Spots[0];
    for (const int number : wire.Stretches) {
      const Stretch& stretch = stretches_[number];
      // A stretch may lie against the direction of the chain. With spots 7 and 4, reached at 4,
      // isTurned is true: Ends[1] is where the wire comes from and Ends[0] the next point.
      const bool isTurned = spots_.GroupOf(stretch.Spots[0]) != spot;
      if (wire.Points.empty()) wire.Points.push_back(stretch.Ends[isTurned]);
      wire.Points.push_back(stretch.Ends[!isTurned]);
      spot = spots_.GroupOf(stretch.Spots[!isTurned]);
    }
    for (const int end : {0, 1})
      for (const int number : at[chain.Spots[end]]) {
        const Stretch& other = stretches_[number];
        const WorldPoint here = end ? wire.Points.back() : wire.Points.front();
        // A spot can hold stretches of other layers, joined by a via, and always holds the wire's
        // own; neither tells where a neighbour on this layer leads.
        if (other.Layer != wire.Layer || std::ranges::count(wire.Stretches, number) > 0) continue;
        for (const int side : {0, 1})
          if (IsSamePlace(other.Ends[side], here)) wire.Others[end].push_back(other.Ends[!side]);
      }
    wires.push_back(std::move(wire));
  }
  return wires;
}

// The first and last of the points must lie where the wire began and ended, since the new
// stretches take over the spots there and so stay joined to the rest. Four points give three
// stretches and two new spots. The wire must have at least one stretch.
void NetWires::Redraw(const Wire& wire, const std::vector<WorldPoint>& points) {
  const auto spotAt = [&](int stretch, WorldPoint place) {
    const Stretch& end = stretches_[stretch];
    return end.Spots[IsSamePlace(end.Ends[0], place) ? 0 : 1];
  };
  int spot = spotAt(wire.Stretches.front(), wire.Points.front());
  const int last = spotAt(wire.Stretches.back(), wire.Points.back());
  for (const int stretch : wire.Stretches) stretches_[stretch].IsGone = true;
  for (std::size_t i = 1; i < points.size(); ++i) {
    const int next = i + 1 == points.size() ? last : spots_.Add();
    stretches_.push_back({{points[i - 1], points[i]}, {spot, next}, wire.Connection, wire.Width, wire.Layer});
    spot = next;
  }
  // New spots start with both flags false: nothing that stays and no via is there.
  isAnchored_.resize(spots_.Count());
  hasVia_.resize(spots_.Count());
}

NetWires::EndsByX NetWires::EndsOfStretches() const {
  EndsByX ends;
  for (const Stretch& stretch : stretches_)
    for (const WorldPoint end : stretch.Ends)
      if (!stretch.IsGone) ends.emplace(end.X, std::pair(end, stretch.Layer));
  return ends;
}

// Whether it changes the layer of something.
bool NetWires::IsViaNeeded(int number, const EndsByX& ends) const {
  constexpr Length reach = Mil(1);  // much more than lies between two ends at one place
  const Via* const via = vias_[number];
  std::set<int> layers;
  // The map is sorted by X alone, so a narrow band of X is searched and IsSamePlace decides on
  // both coordinates.
  for (auto end = ends.lower_bound(via->X - reach); end != ends.end() && end->first <= via->X + reach; ++end)
    if (const auto& [place, layer] = end->second; IsSamePlace(place, {via->X, via->Y})) layers.insert(layer);
  // Each layer with track ends counts once, as does each fixed piece. Three or more need the via,
  // one or none does not. Of the cases with two, only one layer with one fixed piece is open: the
  // track may reach that piece without the via.
  const std::size_t meeting = layers.size() + fixedAtVia_[number].size();
  if (meeting != 2 || layers.size() != 1) return meeting > 1;
  const int layer = *layers.begin();
  const auto joins = [=](const PrimitiveHeader* near) { return near->Net == via->Net && IsJoiningCopper(near); };
  SetCurrentConnection(via->Connection);
  const ClearanceShape endOfTrack = CircleShape(via->X, via->Y, NetTrackWidth() / 2, layer);
  bool isNeeded = false;
  ForEachTouching(via, joins, [&](CopperPiece near) {
    const auto [first, last] = GetShapeLayers(near.Record);
    // The via can go only if each piece visited lies on the layer of the track alone and is
    // touched by the round end of a track at this place.
    isNeeded |= first != layer || last != layer || !PrimitiveTouchesShape(near.Record, endOfTrack);
  });
  return isNeeded;
}

// New tracks are laid first, so that a failure shows before any old copper is removed or moved.
void NetWires::Apply() const {
  std::vector<std::vector<std::pair<WorldPoint, WorldPoint>>> left(tracks_.size());
  bool isWhole = true;
  const auto add = [&](const auto& like, WorldPoint from, WorldPoint to) {
    SetCurrentConnection(like.Connection);
    isWhole &= AddRouterTrack(from.X, from.Y, to.X, to.Y, like.Layer, like.Width) != nullptr;
  };
  for (const Stretch& stretch : stretches_) {
    if (stretch.IsGone) continue;
    const auto [from, to] = stretch.Ends;
    if (stretch.Track < 0)
      add(stretch, from, to);
    else if (auto& runs = left[stretch.Track]; !runs.empty() && runs.back().second == from)
      runs.back().second = to;
    else
      runs.emplace_back(from, to);
  }
  // Counting starts at 1 because the track itself is shortened to its first run further down; only
  // later runs need new tracks.
  for (std::size_t number = 0; number < tracks_.size(); ++number)
    for (std::size_t i = 1; i < left[number].size(); ++i)
      add(*tracks_[number], left[number][i].first, left[number][i].second);
  if (!isWhole) return;  // without memory the old copper stays
  const EndsByX ends = EndsOfStretches();
  for (int via = 0; via < static_cast<int>(vias_.size()); ++via)
    if (!IsViaNeeded(via, ends)) RemoveRouterCopper(vias_[via]);
  for (std::size_t number = 0; number < tracks_.size(); ++number) {
    Track* const track = tracks_[number];
    if (left[number].empty()) {
      RemoveRouterCopper(track);
      continue;
    }
    const auto& [from, to] = left[number][0];
    // Ends that are already right are not touched, so a track that was left whole stays as it was.
    if (EndsOf(track)[0] != from) MoveRouterTrackEnd(track, true, from);
    if (EndsOf(track)[1] != to) MoveRouterTrackEnd(track, false, to);
  }
}

}  // namespace kdx
