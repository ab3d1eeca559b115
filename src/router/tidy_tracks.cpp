// tidy_tracks.cpp: finds tiny loops and odd angles among routed tracks.
#include "router/tidy_tracks.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdlib>
#include <functional>
#include <numbers>
#include <optional>
#include <unordered_set>
#include <utility>
#include <vector>

#include "boarddb/connection.h"
#include "boarddb/walks.h"
#include "clearance/current_net.h"
#include "clearance/record_shapes.h"
#include "common/progress.h"
#include "common/units.h"
#include "geometry/distances.h"
#include "netlist/joined_copper.h"
#include "netlist/net_utilities.h"
#include "router/router_copper.h"
#include "router/track_lines.h"

namespace kdx {

namespace {

constexpr Length longestLoop = Mil(400);
constexpr std::size_t mostAround = 30;  // pieces of the other half of a loop

using Pieces = std::vector<PrimitiveHeader*>;

bool IsRouted(const PrimitiveHeader* copper) {
  if (copper->Kind != RecordKind::Track || !IsUnlocked(copper)) return false;
  const Track* const track = static_cast<const Track*>(copper);
  return track->Connection && !track->UserPlaced && !track->Polygon;
}

std::vector<Track*> FindRoutedTracks() {
  std::vector<Track*> tracks;
  ForEachSignalTrack([&](Track* track) {
    if (IsRouted(track)) tracks.push_back(track);
  });
  return tracks;
}

WorldPoint EndOf(const Track* track, bool isFirst) {
  return isFirst ? WorldPoint{track->X1, track->Y1} : WorldPoint{track->X2, track->Y2};
}
bool BeginsAt(const Track* track, WorldPoint place) { return EndOf(track, true) == place; }
bool EndsAt(const Track* track, WorldPoint place) { return BeginsAt(track, place) || EndOf(track, false) == place; }

// The centre line of a track, all of anything else.
bool Holds(const PrimitiveHeader* copper, WorldPoint place, int layer) {
  if (copper->Kind != RecordKind::Track) return PrimitiveTouchesShape(copper, CircleShape(place.X, place.Y, 1, layer));
  const Track* const track = static_cast<const Track*>(copper);
  return PointNearSegment(place.X, place.Y, track->X1, track->Y1, track->X2, track->Y2, 2);
}

// What else of its net a track touches.
struct Neighbours {
  std::array<Pieces, 2> AtEnds;  // the second end first
  bool Elsewhere = false;        // some of it only between the ends

  const Pieces& At(bool isFirst) const { return AtEnds[isFirst]; }
};

Neighbours FindNeighbours(const Track* track) {
  Neighbours found;
  const auto isSameNet = [track](const PrimitiveHeader* near) {
    return IsJoiningCopper(near) && near->Net == track->Net;
  };
  ForEachTouching(track, isSameNet, [&](CopperPiece near) {
    bool isAtEnd = false;
    for (const bool isFirst : {false, true}) {
      if (!Holds(near.Record, EndOf(track, isFirst), track->Layer)) continue;
      found.AtEnds[isFirst].push_back(near.Record);
      isAtEnd = true;
    }
    found.Elsewhere |= !isAtEnd;
  });
  return found;
}

// --- Tiny loops

// Whether a track alone would end there, be it on a pad: what leads on to the centre stays.
bool IsLooseEnd(const Pieces& pieces, WorldPoint place) {
  const auto isCentre = [&](const PrimitiveHeader* piece) {
    if (piece->Kind != RecordKind::Pad && piece->Kind != RecordKind::Via) return false;
    const Circle hole = GetHole(piece);
    return IsSamePlace({ToLength(hole.X), ToLength(hole.Y)}, place);
  };
  const auto isTrack = [](const PrimitiveHeader* piece) { return piece->Kind == RecordKind::Track; };
  const auto tracks = std::ranges::count_if(pieces, isTrack);
  return std::ranges::none_of(pieces, isCentre) &&
         (tracks == 0 ||
          (tracks == 1 && EndsAt(static_cast<const Track*>(*std::ranges::find_if(pieces, isTrack)), place)));
}

// Tracks one after the other between two places where more than two pieces meet, or something else does.
struct Chain {
  std::vector<Track*> Tracks;
  std::array<Pieces, 2> AtEnds;
  double Length = 0;

  bool Has(const PrimitiveHeader* copper) const { return std::ranges::count(Tracks, copper) > 0; }
};

std::optional<Chain> FollowChain(Track* from) {
  Chain chain{{from}, {}, GetCopperLength(from)};
  for (const bool isFirst : {false, true}) {
    Track* track = from;
    for (bool atFirst = isFirst;;) {
      const Neighbours near = FindNeighbours(track);
      if (near.Elsewhere || chain.Length > longestLoop) return std::nullopt;
      const Pieces& next = near.At(atFirst);
      const WorldPoint joint = EndOf(track, atFirst);
      Track* const only = next.size() == 1 && IsRouted(next[0]) ? static_cast<Track*>(next[0]) : nullptr;
      if (!only || !EndsAt(only, joint) || chain.Has(only)) {
        if (IsLooseEnd(next, joint)) return std::nullopt;
        chain.AtEnds[isFirst] = next;
        break;
      }
      chain.Tracks.push_back(only);
      chain.Length += GetCopperLength(only);
      atFirst = !BeginsAt(only, joint);
      track = only;
    }
  }
  // A via that nothing else leads to would stay behind.
  const auto isLeftOver = [](const Pieces& pieces) { return pieces.size() == 1 && pieces[0]->Kind == RecordKind::Via; };
  if (std::ranges::any_of(chain.AtEnds, [&](const Pieces& end) { return end.empty() || isLeftOver(end); }))
    return std::nullopt;
  return chain;
}

// Whether a short way leads from one end of the chain to the other without it.
bool IsHalfOfLoop(const Chain& chain) {
  Pieces reached = chain.AtEnds[0];
  std::unordered_set<const PrimitiveHeader*> known(reached.begin(), reached.end());
  const auto joins = [&](const PrimitiveHeader* near) {
    return IsJoiningCopper(near) && near->Net == chain.Tracks[0]->Net && !chain.Has(near) && !known.contains(near);
  };
  for (std::size_t n = 0; n < reached.size() && n < mostAround; ++n) {
    const PrimitiveHeader* const piece = reached[n];
    if (std::ranges::count(chain.AtEnds[1], piece) > 0) return true;
    ForEachTouching(piece, joins, [&](CopperPiece near) {
      const auto endsOn = [](const PrimitiveHeader* one, const PrimitiveHeader* other) {
        if (one->Kind != RecordKind::Track) return false;
        const Track* const track = static_cast<const Track*>(one);
        return Holds(other, EndOf(track, true), track->Layer) || Holds(other, EndOf(track, false), track->Layer);
      };
      if ((endsOn(piece, near.Record) || endsOn(near.Record, piece)) && known.insert(near.Record).second)
        reached.push_back(near.Record);
    });
  }
  return false;
}

// --- Odd angles

// How sharp the corner is between two ways from one place: 0 straight on, 4 straight back.
int SharpnessOf(WorldPoint corner, WorldPoint one, WorldPoint other) {
  const double ax = double(corner.X) - one.X, ay = double(corner.Y) - one.Y, bx = double(other.X) - corner.X,
               by = double(other.Y) - corner.Y;
  return int(std::lround(std::abs(std::atan2(ax * by - ay * bx, ax * bx + ay * by)) * 4 / std::numbers::pi));
}

// Over all tracks that end there, from the track that is to begin there in that direction.
int SharpnessAt(const Pieces& pieces, WorldPoint corner, int layer, WorldPoint towards) {
  int sharpest = 0;
  for (const PrimitiveHeader* piece : pieces) {
    if (piece->Kind == RecordKind::Pad) return 0;
    if (piece->Kind != RecordKind::Track || piece->Layer != layer) continue;
    const Track* const track = static_cast<const Track*>(piece);
    if (EndsAt(track, corner))
      sharpest = std::max(sharpest, SharpnessOf(corner, EndOf(track, !BeginsAt(track, corner)), towards));
  }
  return sharpest;
}

bool IsStraightOn(const Track* track, WorldPoint end, WorldPoint from) {
  const WorldPoint far = EndOf(track, !BeginsAt(track, end));
  const double ax = double(end.X) - from.X, ay = double(end.Y) - from.Y, bx = double(far.X) - end.X,
               by = double(far.Y) - end.Y;
  return ax * by == ay * bx && ax * bx + ay * by > 0;
}

}  // namespace

TrackTidier::TrackTidier() {
  for (const Track* track : FindRoutedTracks()) before_.insert(PlaceOf(track));
}

// Whichever end comes first.
TrackTidier::Place TrackTidier::PlaceOf(const Track* track) {
  const auto [low, high] = std::minmax({std::pair(track->X1, track->Y1), std::pair(track->X2, track->Y2)});
  return {track->Net, track->Layer, low.first, low.second, high.first, high.second};
}

// Of the two halves of a loop the longer one goes.
void TrackTidier::RemoveTinyLoops() const {
  const auto isNew = [this](const Track* track) { return IsNew(track); };
  std::vector<Track*> tracks = FindRoutedTracks();
  std::erase_if(tracks, [this](const Track* track) { return !IsNew(track) || GetCopperLength(track) > longestLoop; });
  std::vector<Chain> chains;
  std::unordered_set<const Track*> seen;
  for (Track* track : tracks) {
    if (seen.contains(track)) continue;
    std::optional<Chain> chain = FollowChain(track);
    if (!chain || !std::ranges::all_of(chain->Tracks, isNew)) continue;
    seen.insert(chain->Tracks.begin(), chain->Tracks.end());
    if (IsHalfOfLoop(*chain)) chains.push_back(std::move(*chain));
  }
  std::ranges::stable_sort(chains, std::greater(), &Chain::Length);
  std::unordered_set<const PrimitiveHeader*> gone;
  for (const Chain& old : chains) {
    if (gone.contains(old.Tracks[0])) continue;
    const std::optional<Chain> chain = FollowChain(old.Tracks[0]);  // what went before may have opened the loop
    if (!chain || !std::ranges::all_of(chain->Tracks, isNew) || !IsHalfOfLoop(*chain)) continue;
    for (Track* track : chain->Tracks) {
      gone.insert(track);
      RemoveRouterCopper(track);
    }
  }
}

void TrackTidier::LeadOverBend(Track* track) const {
  SetCurrentConnection(track->Connection);
  if (track->Width != NetTrackWidth()) return;
  const Neighbours near = FindNeighbours(track);
  if (near.Elsewhere) return;
  const WorldPoint a = EndOf(track, true), b = EndOf(track, false);
  const Length dx = b.X - a.X, dy = b.Y - a.Y, slant = std::min(std::abs(dx), std::abs(dy));
  const WorldPoint by{dx > 0 ? slant : -slant, dy > 0 ? slant : -slant};
  std::array bends = {WorldPoint{a.X + by.X, a.Y + by.Y}, WorldPoint{b.X - by.X, b.Y - by.Y}};
  const auto sharpness = [&](WorldPoint bend) {
    return SharpnessAt(near.At(true), a, track->Layer, bend) + SharpnessAt(near.At(false), b, track->Layer, bend);
  };
  if (sharpness(bends[1]) < sharpness(bends[0])) std::swap(bends[0], bends[1]);
  const auto isClear = [&](WorldPoint bend) {
    return IsTrackSegmentClear(a.X, a.Y, bend.X, bend.Y, track->Layer) &&
           IsTrackSegmentClear(bend.X, bend.Y, b.X, b.Y, track->Layer);
  };
  const auto bend = std::ranges::find_if(bends, isClear);
  if (bend == bends.end()) return;
  // The track that goes on straight from there takes the second half over.
  for (const bool isFirst : {true, false}) {
    const Pieces& next = near.At(isFirst);
    const WorldPoint end = EndOf(track, isFirst);
    if (next.size() != 1 || !IsRouted(next[0])) continue;
    Track* const other = static_cast<Track*>(next[0]);
    if (!IsNew(other) || !EndsAt(other, end) || other->Width != track->Width || !IsStraightOn(other, end, *bend))
      continue;
    MoveRouterTrackEnd(other, BeginsAt(other, end), *bend);
    MoveRouterTrackEnd(track, isFirst, *bend);
    return;
  }
  if (AddRouterTrack(bend->X, bend->Y, b.X, b.Y, track->Layer)) MoveRouterTrackEnd(track, false, *bend);
}

void TrackTidier::Tidy() const {
  const AbortAside whole;
  const CurrentNetScope net;
  RemoveTinyLoops();
  for (Track* track : FindRoutedTracks())
    if (IsNew(track) && GetCopperLength(track) > 0 && !LineOf(track)) LeadOverBend(track);
}

}  // namespace kdx
