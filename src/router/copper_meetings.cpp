// copper_meetings.cpp: finds out where copper of one net meets.
#include "router/copper_meetings.h"

#include <algorithm>
#include <optional>
#include <unordered_map>
#include <unordered_set>
#include <utility>

#include "boarddb/polygon.h"
#include "boarddb/walks.h"
#include "clearance/record_shapes.h"
#include "clearance/spatial_index.h"
#include "common/joined_numbers.h"
#include "common/units.h"
#include "geometry/distances.h"
#include "geometry/intersections.h"
#include "netlist/joined_copper.h"
#include "netlist/net_utilities.h"
#include "router/router_copper.h"
#include "router/track_lines.h"

namespace kdx {

namespace {

// Numbers the new tracks and vias of a net and the groups of older copper that they touch, and
// notes for each pair that meets a place on either piece. The constructor does all the looking;
// Take then settles what was left open. Firm meetings join their two numbers at once, while mere
// touches by the edge wait in a list, ordered by their gap, until it is known what the firm ones
// have joined. The numbers of the pieces and those of the joined sets must stay in step, and all
// new copper must have its number before the first look around, since an unknown piece is taken
// for older copper.
constexpr double farthestEnd = Mil(100);

double Gap(WorldPoint a, WorldPoint b) { return Distance(a.X, a.Y, b.X, b.Y); }

const Track* AsTrack(const PrimitiveHeader* copper) {
  return copper->Kind == RecordKind::Track ? static_cast<const Track*>(copper) : nullptr;
}

bool HasMiddle(const PrimitiveHeader* copper) {
  return copper->Kind == RecordKind::Pad || copper->Kind == RecordKind::Via;
}

using Places = std::pair<WorldPoint, WorldPoint>;

// What was laid by hand may lie a hair's breadth aside.
std::vector<Places> FindPlaces(const Track* track, const Track* other) {
  // The wider tolerance depends on the other track alone: how the first one was placed is not
  // asked.
  const auto meet = [isByHand = other->UserPlaced](WorldPoint a, WorldPoint b) {
    return isByHand ? IsNear(a, b) : IsSamePlace(a, b);
  };
  std::vector<Places> places;
  // Each pair holds the place on `track` first and that on `other` second, in both loops. Two
  // tracks that meet end to end give the same joint twice, once from each loop.
  for (const WorldPoint end : EndsOf(other))
    if (const WorldPoint near = NearestOnTrack(track, end); meet(near, end)) places.emplace_back(near, end);
  for (const WorldPoint end : EndsOf(track))
    if (const WorldPoint near = NearestOnTrack(other, end); meet(near, end)) places.emplace_back(end, near);
  if (!places.empty()) return places;
  // A crossing is looked for only when no end meets the other track, so a T-joint yields its end
  // and not a computed point that was rounded.
  const auto segment = [](const Track* of) { return Segment{Real(of->X1), Real(of->Y1), Real(of->X2), Real(of->Y2)}; };
  if (const std::optional<Point> crossing = SegmentIntersectionPoint(segment(track), segment(other))) {
    const WorldPoint at{ToLength(crossing->X), ToLength(crossing->Y)};
    places.emplace_back(at, at);
  }
  return places;
}

std::vector<Places> FindPlaces(const Track* track, const PrimitiveHeader* other) {
  if (AsTrack(other)) return FindPlaces(track, AsTrack(other));
  std::vector<Places> places;
  // For a pad or a via only its middle counts. A track that touches the copper but misses the
  // middle gets no place here, and Meet then notes it as loose.
  if (HasMiddle(other)) {
    const WorldPoint middle = CentreOf(other), near = NearestOnTrack(track, middle);
    if (IsSamePlace(near, middle)) places.emplace_back(near, middle);
    return places;
  }
  // Other shapes have no middle to aim at, so an end of the track lying in their copper counts.
  // One that merely passes through finds no place and is left to the loose meetings.
  for (const WorldPoint end : EndsOf(track))
    if (PrimitiveTouchesShape(other, CircleShape(end.X, end.Y, 1, track->Layer))) places.emplace_back(end, end);
  return places;
}

class MeetingFinder {
 public:
  // Tracks are numbered from 0 in the order of the list, so that a track's number is also its
  // index in `tracks`, on which LookFromEnds relies. Vias follow, and from firstFixed_ on come the
  // groups of older copper, which NumberOf opens as they are met.
  MeetingFinder(Net* net, const std::vector<Track*>& tracks, const std::vector<Via*>& vias) : copper_(net) {
    for (const Track* track : tracks) numbers_.emplace(track, joined_.Add());
    for (const Via* via : vias) numbers_.emplace(via, joined_.Add());
    firstVia_ = static_cast<int>(tracks.size());
    firstFixed_ = joined_.Count();
    for (const Track* track : tracks) LookAround(track);
    for (const Via* via : vias) LookAround(via);
    ForEachPrimitiveOfNet(net, [&](PrimitiveHeader* copper) {
      if (AsTrack(copper) && copper_.Joins(copper) && !IsNew(copper) && !IsOfPolygon(copper))
        LookFromEnds(copper, tracks);
    });
  }
  CopperMeetings Take() {
    // The smallest gap goes first, and equal ones keep the order in which they were found. With
    // loose meetings 0-1, 1-2 and 0-2 in that order, the first two join their pieces and the third
    // joins nothing new: it is dropped unless a run could join its places.
    std::ranges::stable_sort(loose_, {}, &Loose::Gap);
    for (auto& [meeting, gap] : loose_) {
      meeting.IsTouch = joined_.Join(meeting.One, meeting.Other);
      if (meeting.IsTouch || meeting.IsApart) found_.All.push_back(meeting);
    }
    found_.Pieces = joined_.Count();
    for (int number = firstFixed_; number < found_.Pieces; ++number)
      if (!stays_.contains(number)) found_.Adrift.push_back(number);
    return std::move(found_);
  }

 private:
  // The gap is a rank rather than a pure distance: for some meetings the width of the track is
  // added, so that they come later.
  struct Loose {
    CopperMeeting Meeting;
    double Gap;
  };

  bool IsNew(const PrimitiveHeader* copper) const {
    const auto number = numbers_.find(copper);
    return number != numbers_.end() && number->second < firstFixed_;
  }
  int NumberOf(PrimitiveHeader* copper);
  bool IsLooseEnd(const PrimitiveHeader* track, WorldPoint end) const;
  void LookAround(const PrimitiveHeader* copper);
  void LookFromEnds(PrimitiveHeader* older, const std::vector<Track*>& tracks);
  void Meet(int number, const Track* track, PrimitiveHeader* near);
  void Meet(int number, const Via* via, PrimitiveHeader* near);
  void Add(const CopperMeeting& meeting) {
    found_.All.push_back(meeting);
    joined_.Join(meeting.One, meeting.Other);
  }

  const JoinedCopper copper_;
  std::unordered_map<const PrimitiveHeader*, int> numbers_;
  std::unordered_set<int> stays_;  // what has a pad, or was poured
  int firstVia_ = 0, firstFixed_ = 0;
  JoinedNumbers joined_;
  CopperMeetings found_;
  std::vector<Loose> loose_;
};

bool MeetingFinder::IsLooseEnd(const PrimitiveHeader* track, WorldPoint end) const {
  const ClearanceShape shape = CircleShape(end.X, end.Y, 1, track->Layer);
  return std::ranges::none_of(QueryIndexWithShape(shape, false), [&](const PrimitiveHeader* near) {
    return near != track && copper_.Joins(near) && PrimitiveTouchesShape(near, shape);
  });
}

// Poured pieces stand for themselves: nobody wants to follow all of them.
int MeetingFinder::NumberOf(PrimitiveHeader* copper) {
  // The number given to an unknown piece is the next free one, and Add must follow before anything
  // else asks for the count, or two groups would share it.
  const auto [known, isNew] = numbers_.try_emplace(copper, joined_.Count());
  const int number = known->second;
  if (!isNew) return number;
  joined_.Add();
  if (IsOfPolygon(copper)) {
    stays_.insert(number);
    return number;
  }
  std::vector<PrimitiveHeader*> reached{copper};
  // Copper that has a number already ends the search. New tracks and vias are among it, so two
  // older parts that are linked by new copper alone remain two groups.
  const auto isFixed = [this](const PrimitiveHeader* near) {
    return copper_.Joins(near) && !IsOfPolygon(near) && !numbers_.contains(near);
  };
  // The list grows while it is walked, hence an index and no iterator. A single pad is enough to
  // keep the whole group from being reported as adrift.
  for (std::size_t n = 0; n < reached.size(); ++n) {
    if (reached[n]->Kind == RecordKind::Pad) stays_.insert(number);
    ForEachTouching(reached[n], isFixed, [&](CopperPiece near) {
      if (numbers_.try_emplace(near.Record, number).second) reached.push_back(near.Record);
    });
  }
  return number;
}

void MeetingFinder::LookAround(const PrimitiveHeader* copper) {
  const int number = numbers_.at(copper);
  std::unordered_set<const PrimitiveHeader*> seen;
  const auto joins = [this](const PrimitiveHeader* near) { return copper_.Joins(near); };
  ForEachTouching(copper, joins, [&](CopperPiece near) {
    // A pair of new pieces is dealt with from the lower number: when track 1 looks around, track 0
    // has already noted their meeting. As tracks come before vias, a track and a via always go
    // through the overload for tracks.
    if (!seen.insert(near.Record).second || (IsNew(near.Record) && numbers_.at(near.Record) < number)) return;
    if (const Track* track = AsTrack(copper))
      Meet(number, track, near.Record);
    else
      Meet(number, static_cast<const Via*>(copper), near.Record);
  });
}

// Where somebody has taken tracks away, others go on from what is left, and do not run beside it.
void MeetingFinder::LookFromEnds(PrimitiveHeader* older, const std::vector<Track*>& tracks) {
  for (const WorldPoint end : EndsOf(AsTrack(older))) {
    std::vector<int> near;  // new tracks, in their order
    for (const PrimitiveHeader* copper :
         QueryIndexWithShape(CircleShape(end.X, end.Y, farthestEnd, older->Layer), false))
      if (AsTrack(copper) && IsNew(copper)) near.push_back(numbers_.at(copper));
    // Sorted so that the result does not depend on the order of the index: at equal distance the
    // lower number wins, because a later track must be strictly nearer.
    std::ranges::sort(near);
    const Track* nearest = nullptr;
    WorldPoint at{};
    double least = farthestEnd;
    for (const int number : near) {
      const Track* const track = tracks[number];
      if (track->Layer != older->Layer) continue;
      const WorldPoint place = NearestOnTrack(track, end);
      if (Gap(place, end) >= least) continue;
      least = Gap(place, end);
      nearest = track;
      at = place;
    }
    // Only the nearest track is considered. If it touches the older one already, LookAround has
    // dealt with the pair, and no farther track is tried instead.
    if (!nearest || PrimitiveTouchesShape(nearest, BuildShape(older, older->Layer)) || !IsLooseEnd(older, end))
      continue;
    // Nothing is joined here, since no copper touches. NumberOf is called this late because it may
    // open a new group, which then counts among the pieces and may turn out adrift.
    found_.All.push_back({numbers_.at(nearest), NumberOf(older), at, end, true, false});
  }
}

void MeetingFinder::Meet(int number, const Track* track, PrimitiveHeader* near) {
  const int other = NumberOf(near);
  // A track without length counts as an edge touch even if it lies on the line, so it matters only
  // where nothing else joins the pieces.
  const bool isDot = AsTrack(near) && GetCopperLength(near) == 0;
  const std::vector<Places> places = isDot ? std::vector<Places>() : FindPlaces(track, near);
  for (const auto& [at, atOther] : places) Add({number, other, at, atOther});
  if (!places.empty()) return;
  const ClearanceShape shape = BuildShape(near, track->Layer);
  // Say the new track is 10 wide, the older one 12, and their lines run 8 apart. The end lies 2
  // from the older copper, less than 5, and is noted with 8 + 10 = 18. The plain touch below gets
  // 2 + 10 = 12 and so is joined first; the ends stay in the list as places for a run.
  if (AsTrack(near) && !isDot && other >= firstFixed_)  // a track that runs along an older one had better join it
    for (const WorldPoint end : EndsOf(track))
      if (const WorldPoint at = NearestOnTrack(AsTrack(near), end);
          DistanceToShape(shape, end.X, end.Y) < track->Width / 2)
        loose_.push_back({{number, other, end, at, true}, Gap(end, at) + track->Width});
  if (!HasMiddle(near)) {
    const WorldPoint at = NearestToShape(track, shape);
    return loose_.push_back({{number, other, at, at}, DistanceToShape(shape, at.X, at.Y) + track->Width});
  }
  const WorldPoint middle = CentreOf(near);
  WorldPoint at = NearestOnTrack(track, middle);
  // The point nearest to the middle need not lie on the copper, as with a long pad that is touched
  // near its end; then the point nearest to the copper is taken.
  if (DistanceToShape(shape, at.X, at.Y) > 0) at = NearestToShape(track, shape);
  loose_.push_back({{number, other, at, middle, true}, Gap(at, middle)});
}

void MeetingFinder::Meet(int number, const Via* via, PrimitiveHeader* near) {
  const WorldPoint middle{via->X, via->Y};
  const int other = NumberOf(near);
  const LayerSpan layers = GetShapeLayers(near);
  // The diameter is the upper limit of the rank; the layer on which the copper comes nearest
  // decides.
  double gap = via->Diameter;
  for (int layer = layers.First; layer <= layers.Last; ++layer)
    gap = std::min(gap, double(DistanceToShape(BuildShape(near, layer), middle.X, middle.Y)));
  const CopperMeeting meeting{number, other, middle, middle};
  // A gap of 0 or less means that the middle of the via lies in the other copper, which is a firm
  // meeting. Otherwise only the rim touches.
  gap <= 0 ? Add(meeting) : loose_.push_back({meeting, gap});
}

}  // namespace

CopperMeetings FindCopperMeetings(Net* net, const std::vector<Track*>& tracks, const std::vector<Via*>& vias) {
  return MeetingFinder(net, tracks, vias).Take();
}

}  // namespace kdx
