// cluster_placer.cpp: sorts the parts, assembles clusters and groups, and places them one by one.
#include "placer/cluster_placer.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <deque>
#include <map>
#include <numeric>
#include <unordered_map>

#include "boarddb/board.h"
#include "boarddb/component.h"
#include "boarddb/extents.h"
#include "boarddb/lists.h"
#include "boarddb/lookups.h"
#include "boarddb/net.h"
#include "boarddb/recorders.h"
#include "boarddb/settings.h"
#include "boarddb/transform.h"
#include "boarddb/walks.h"
#include "common/messages.h"
#include "common/progress.h"
#include "common/texts.h"
#include "common/units.h"
#include "netlist/component_clearance.h"
#include "netlist/net_topology.h"
#include "placer/board_shape.h"
#include "placer/free_positions.h"
#include "placer/label_places.h"
#include "placer/placement_refinement.h"

namespace kdx {

namespace {

// Places a board's unlocked components: it sorts them into large parts, small ones and bypass
// capacitors, joins related ones into clusters and groups, and then finds room for these on the
// board, followed by the rest by rank. RunClusterPlacer calls Run and then Finish; if Finish isn't
// reached, the destructor puts the former placement back. The parts live in parts_, and the other
// lists hold pointers to them. free_ is shared: it serves one cluster after another and is then
// started anew for the board, so clusters must be complete before StartOnBoard. Refine goes over
// the result and also takes in parts that found no place.
constexpr Length lineX = Mil(5000);    // that clusters are assembled about
constexpr Length clusterTop = Mil(0);  // of an empty one

// One component with what the placer knows of it. Number is its index in parts_, and Refine relies
// on the same index for its units. Before holds the placement to restore or record, and is moved
// out when that happens, so it can be used just once.
struct Part {
  kdx::Component* Component;
  int Number;
  Placement Before;
  Length Half = 0;  // of its clearance
  bool Large = false, Locked = false;
  std::map<Net*, int> Nets;  // its pads on signal nets
  int SignalPads = 0;
  // BypassCap and Attached hang on this part: BoxOf, MoveBy and MarkPlaced take them along. A part
  // that hangs here must not be in singles_ as well, or it would be placed twice.
  Part* BypassCap = nullptr;
  std::vector<Part*> Attached;
  bool Placed = false;
};
using Parts = std::vector<Part*>;

// Half of the clearance is added on each side, so two such boxes may touch and their components
// still keep both halves between them.
WorldBox OwnBox(const Part& part) { return GrowBox(GetOwnBox(part.Component), part.Half); }
// With what hangs on it.
WorldBox BoxOf(const Part& part) {
  WorldBox box = OwnBox(part);
  if (part.BypassCap) box = UnionBox(box, OwnBox(*part.BypassCap));
  for (const Part* attached : part.Attached) box = UnionBox(box, BoxOf(*attached));
  return box;
}
// The list must not be empty, as the first part gives the box to start from.
WorldBox BoxOf(const Parts& parts) {
  WorldBox box = BoxOf(*parts[0]);
  for (const Part* part : parts) box = UnionBox(box, BoxOf(*part));
  return box;
}

// Moves the part and what hangs on it by the same distance, so an assembled cluster keeps its
// inner layout.
void MoveBy(const Part& part, Length dx, Length dy) {
  MoveComponentTo(part.Component, part.Component->X + dx, part.Component->Y + dy);
  if (part.BypassCap) MoveBy(*part.BypassCap, dx, dy);
  for (const Part* attached : part.Attached) MoveBy(*attached, dx, dy);
}

class ClusterPlacer {
 public:
  explicit ClusterPlacer(unsigned seed) : seed_(seed), settings_(GetPlacementSettings()), free_(GetPlacementGrid()) {}
  ClusterPlacer(const ClusterPlacer&) = delete;
  ClusterPlacer& operator=(const ClusterPlacer&) = delete;

  // Unfinished, all is as it was, also after an abort or without memory.
  ~ClusterPlacer() {
    // Finish sets isRecorded_ before it moves the old placements out, so they are never restored
    // from emptied copies.
    if (isRecorded_) return;
    for (Part& part : parts_) RestorePlacement(RecordKind::Component, part.Component, std::move(part.Before));
  }

  // The order matters: capacitors are taken out before groups are sought, groups before small
  // parts are attached, and parts are turned before clusters are built, since a turn changes the
  // boxes that are packed.
  void Run(const WorldBox& outline) {
    outline_ = outline;
    TakeParts();
    SetProgressCaption(GetMessageText(7));
    TakeBypassCaps();
    std::vector<Parts> groups;
    if (settings_.GroupComponents) {
      SetProgressCaption(GetMessageText(10));
      groups = FindGroups();
      SetProgressCaption(GetMessageText(11));
      AttachSmallParts();
      SetProgressCaption(GetMessageText(12));
      for (Part& part : parts_)
        if (!part.Locked) Orient(part, /*upright=*/true);
      SetProgressCaption(GetMessageText(13));
      // What finds no room in a cluster goes to small_, not to singles_, so this loop's iterators
      // stay valid. Clusters within groups are left to LayOutGroup.
      for (Part* part : singles_)
        if (!part->Attached.empty()) AssembleCluster(*part);
      for (Parts& group : groups) LayOutGroup(group);
    }
    PlaceAll(std::move(groups));
  }

  // Records all moves. Answers the designators of what found no room.
  std::vector<std::string> Finish() {
    // Rounding comes before the labels are placed and the moves are recorded, so both see the
    // final positions.
    for (const Part& part : parts_) {
      if (part.Locked) continue;
      const WorldPoint place = OnExactGrid({part.Component->X, part.Component->Y});
      MoveComponentTo(part.Component, place.X, place.Y);
    }
    PlaceLabels();
    isRecorded_ = true;
    for (Part& part : parts_) RecordPlacement(RecordKind::Component, part.Component, std::move(part.Before));
    return std::move(withoutRoom_);
  }

 private:
  void TakeParts() {
    SetProgressCaption(GetMessageText(5));
    bypass_[0] = FindNetInAnyCase(settings_.BypassNet1);
    bypass_[1] = FindNetInAnyCase(settings_.BypassNet2);
    ForEachComponent([this](Component* component) {
      Part& part = parts_.emplace_back();
      part.Component = component;
      part.Number = int(parts_.size()) - 1;
      part.Before = CopyPlacement(RecordKind::Component, component);
      part.Large = CountList(component->Pads) >= largePartFrom;
      part.Half = GetPlacementClearance(part.Large) / 2;
      part.Locked = IsLocked(component);
      for (const Pad* pad = component->Pads; pad; pad = NextPad(pad)) {
        Net* const net = GetNetOnBoard(pad);
        // Pads on the two bypass nets count as no signal pads. These nets would otherwise link
        // nearly unrelated parts, and they are absent from Nets, partsOfNet_ and so from
        // padsInPlace_ too.
        if (!net || net == bypass_[0] || net == bypass_[1]) continue;
        ++part.Nets[net];
        ++part.SignalPads;
        partsOfNet_[net].push_back(&part);
      }
    });
    // The pads of one component are visited in one go, so its repeated entries are neighbours and
    // unique needs no sorting. The lists stay in the order of part numbers, which FirstWithPads
    // relies on.
    for (auto& [net, parts] : partsOfNet_) parts.erase(std::unique(parts.begin(), parts.end()), parts.end());
    SetProgressCaption(GetMessageText(6));
    // A locked part is taken whatever its size. An unlocked one that doesn't fit enters neither
    // list, but stays in parts_, where Refine sees it as a unit without a place.
    for (Part& part : parts_)
      if (part.Locked || FitsOnBoard(part)) (part.Locked ? locked_ : singles_).push_back(&part);
    total_ = static_cast<int>(singles_.size());
  }

  // Either way round. What does not can't be placed, and is named in the end.
  bool FitsOnBoard(const Part& part) const {
    // The braces choose the form of minmax that returns values; with two plain arguments it would
    // return references to temporaries that are gone. The shorter sides are compared with each
    // other, and so are the longer: 1200 by 300 fits on 1000 by 1500, as 300 <= 1000 and 1200 <=
    // 1500.
    const auto sides = [](const WorldBox& box) {
      return std::minmax({std::int64_t{box.X2} - box.X1, std::int64_t{box.Y2} - box.Y1});
    };
    const auto own = sides(OwnBox(part)), board = sides(outline_);
    return own.first <= board.first && own.second <= board.second;
  }

  // True for a part with exactly two pads and a small body, whose pads lie on the two bypass nets
  // in either order, or both on no net.
  bool IsBypassCap(const Part& part) const {
    const Pad *const a = part.Component->Pads, *const b = NextPad(a);
    if (!b || NextPad(b)) return false;
    const WorldBox box = OwnBox(part);
    // The box holds half of the clearance on both sides, so the limits below are raised by one
    // whole clearance to apply to the bare body.
    const Length shorter = std::min(box.X2 - box.X1, box.Y2 - box.Y1),
                 longer = std::max(box.X2 - box.X1, box.Y2 - box.Y1), clearance = GetPlacementClearance(false);
    if (longer > Mil(500) + clearance || shorter > Mil(200) + clearance) return false;
    Net *const netA = GetNetOnBoard(a), *const netB = GetNetOnBoard(b);
    return (netA == bypass_[0] && netB == bypass_[1]) || (netA == bypass_[1] && netB == bypass_[0]) || (!netA && !netB);
  }

  // Gives the large parts in singles_ one capacitor each, in list order, until either runs out.
  // Capacitors left over go to small_ and are treated as small parts.
  void TakeBypassCaps() {
    Parts caps;
    // Moves the wanted parts from singles_ to another list. The partition is stable, so both lists
    // keep the order of the parts, and the result depends on that order.
    const auto take = [&](auto wanted, Parts& to) {
      const auto rest =
          std::stable_partition(singles_.begin(), singles_.end(), [&](Part* part) { return !wanted(*part); });
      to.insert(to.end(), rest, singles_.end());
      singles_.erase(rest, singles_.end());
    };
    take([this](const Part& part) { return IsBypassCap(part); }, caps);
    for (Part* cap : caps) Orient(*cap, false);
    // This comes after the capacitors are taken, or those that aren't Large would be swept into
    // small_ with the others. Without grouping, small parts stay in singles_.
    if (settings_.GroupComponents) take([](const Part& part) { return !part.Large; }, small_);
    auto cap = caps.begin();
    for (Part* part : singles_)
      if (part->Large && cap != caps.end()) part->BypassCap = *cap++;
    small_.insert(small_.end(), cap, caps.end());
  }

  // Turns a part that lies the other way.
  void Orient(Part& part, bool upright) {
    if (!settings_.RotateComponents) return;
    Component* const component = part.Component;
    const WorldBox box = GetOwnBox(component);
    const Length width = box.X2 - box.X1, height = box.Y2 - box.Y1;
    // A square part counts as lying right both ways and is not turned.
    if (upright ? width <= height : height <= width) return;
    // The angle depends on which side of the origin reaches further. As the two turns are
    // opposite, the longer arm points the same way afterwards in both cases.
    RotateComponentBy(component, component->X - box.X1 > box.X2 - component->X ? 90 : 270, component->X, component->Y,
                      false);
    ComputeComponentBox(component);
  }

  // Large parts that share most of their nets, which are two at least: the parts of its largest net, as a ground that
  // joins them all, count only where they are on another one, too.
  std::vector<Parts> FindGroups() {
    constexpr std::size_t mostGroups = 100;
    std::vector<Parts> groups;
    std::unordered_map<const Part*, bool> grouped;
    for (Part* a : singles_) {
      PumpMessages();
      if (OperationAborted) break;
      // Asking grouped for an unknown part enters it as false. After the hundredth group the loop
      // just runs out, and the remaining parts stay single.
      if (a->SignalPads < largePartFrom || grouped[a] || groups.size() == mostGroups) continue;
      const auto sizeOf = [this](const auto& net) { return partsOfNet_[net.first].size(); };
      Net* const largest = std::ranges::max_element(a->Nets, {}, sizeOf)->first;
      // The key is the part number rather than its address, so a group's members come in a fixed
      // order after its first part.
      std::map<int, int> shared;  // nets, by the number of the other part
      for (const auto& [net, pads] : a->Nets)
        if (net != largest)
          for (const Part* b : partsOfNet_[net])
            if (b != a && b->Large && !b->Locked && !grouped[b]) ++shared[b->Number];
      Parts group = {a};
      for (const auto& [number, nets] : shared) {
        Part* const b = &parts_[number];
        // Nets are counted against the pads of the part with fewer of them. With 20 and 30 signal
        // pads, 0.7 * 20 gives 14, so at least 15 shared nets are needed; the largest net adds one
        // if both are on it.
        const int least = static_cast<int>(std::nearbyint(0.7 * std::min(a->SignalPads, b->SignalPads)));
        if (least >= 1 && nets + int(b->Nets.count(largest)) > least) group.push_back(b);
      }
      if (group.size() < 2) continue;
      for (Part* part : group) grouped[part] = true;
      groups.push_back(std::move(group));
    }
    // Grouped parts leave singles_ and are placed through their group. PlaceAll puts a member back
    // there if the group has to shrink.
    std::erase_if(singles_, [&](Part* part) { return grouped[part]; });
    return groups;
  }

  // Each small part hangs on the first large one that takes half of its connections. Many lie between the same nets,
  // as capacitors between supply and ground.
  void AttachSmallParts() {
    // The answer depends on nothing but the nets and the pads on each, as SignalPads is their sum,
    // so parts with equal maps share it. A null answer is kept as well, which spares a repeated
    // search in vain. Parts without a match stay in small_.
    std::map<std::map<Net*, int>, Part*> known;
    std::erase_if(small_, [&](Part* part) {
      const auto [large, isNew] = known.try_emplace(part->Nets, nullptr);
      if (isNew) large->second = FindLargeFor(*part);
      if (large->second) large->second->Attached.push_back(part);
      return large->second != nullptr;
    });
  }

  // Counts connections as pairs of pads: a net with 2 pads here and 3 on the large part gives 6.
  // The first large part by number wins whose count reaches half of the small part's signal pads,
  // not the one with the highest count.
  Part* FindLargeFor(const Part& small) {
    if (small.Nets.empty()) return nullptr;
    const auto sizeOf = [this](const auto& net) { return partsOfNet_[net.first].size(); };
    const auto& [largest, pads] = *std::ranges::max_element(small.Nets, {}, sizeOf);
    std::map<int, int> links;  // by the number of the large part; of those on the largest net alone only the first
    // Sums over all shared nets at once, the largest included. Each large part must therefore be
    // added only once, which the callers ensure by looking in links first.
    const auto add = [&](const Part* large) {
      int& count = links[large->Number];
      for (const auto& [net, own] : small.Nets)
        if (const auto its = large->Nets.find(net); its != large->Nets.end()) count += own * its->second;
    };
    for (const auto& [net, own] : small.Nets)
      if (net != largest)
        for (const Part* large : partsOfNet_[net])
          if (large->Large && !large->Locked && !links.contains(large->Number)) add(large);
    // The second argument is SignalPads / (2 * pads) rounded up, the fewest pads that reach half
    // on this net alone. With 8 signal pads, 1 of them here, it is (8 + 2 - 1) / 2 = 4, and 1 * 4
    // pairs are half of 8. Later parts on this net alone can't win over the first one that
    // qualifies, so a long list needs no full walk.
    if (const Part* const first = FirstWithPads(largest, (small.SignalPads + 2 * pads - 1) / (2 * pads));
        first && !links.contains(first->Number))
      add(first);
    for (const auto& [number, count] : links)
      if (count > 0 && 2 * count >= small.SignalPads) return &parts_[number];
    return nullptr;
  }

  // The first large part that has so many pads on the net.
  const Part* FirstWithPads(Net* net, int pads) {
    // The table is built at the first question for a net and kept. Entry n is the first large
    // unlocked part with at least n pads: parts A, B, C with 2, 1 and 5 pads give A, A, A, C, C,
    // C, so 3 finds C, B is never needed, and 6 finds nothing.
    const auto [known, isNew] = firstWithPads_.try_emplace(net);
    std::vector<const Part*>& first = known->second;  // by the number of pads
    if (isNew)
      for (const Part* part : partsOfNet_[net])
        if (part->Large && !part->Locked)
          while (int(first.size()) <= part->Nets.at(net)) first.push_back(part);
    return pads < int(first.size()) ? first[pads] : nullptr;
  }

  void PutCapBeside(Part& part) {
    if (!part.BypassCap) return;
    const WorldBox box = OwnBox(part), cap = OwnBox(*part.BypassCap);
    const Component* const own = part.BypassCap->Component;
    // The capacitor is centred on the part's box, where the nearest grid place will do. Its lower
    // edge goes to the part's Y2 and is snapped up, not to the nearest place, so that it can't
    // slip back into the part.
    const Length x = free_.SnapNearest(own->X + std::midpoint(box.X1, box.X2) - std::midpoint(cap.X1, cap.X2));
    MoveComponentTo(part.BypassCap->Component, x, free_.SnapUp(own->Y + box.Y2 - cap.Y1));
  }

  // Moves a part alone, so that its box begins there.
  static void MoveCornerTo(const Part& part, Length left, Length bottom, const FreePositions& grid) {
    // Snapping up can leave the box a little beyond the wanted corner, but never before it.
    const WorldBox box = OwnBox(part);
    MoveComponentTo(part.Component, grid.SnapUp(part.Component->X + left - box.X1),
                    grid.SnapUp(part.Component->Y + bottom - box.Y1));
  }

  // Builds a cluster around a head: the head is centred on lineX, its capacitor put beside it, and
  // the members are added one by one where free_ finds room. They may differ from those that were
  // attached before.
  void AssembleCluster(Part& head) {
    // The list is emptied first, so that BoxOf below covers just the head and its capacitor.
    // Members return to it as they find a place.
    Parts members = std::exchange(head.Attached, {});
    for (Part* member : members) Orient(*member, members.size() <= 4);
    const WorldBox size = OwnBox(head);
    MoveCornerTo(head, lineX - (size.X2 - size.X1) / 2, clusterTop, free_);
    PutCapBeside(head);
    const WorldBox box = BoxOf(head);
    free_.Start({Mil(12000), box.Y1, Mil(20000), box.Y2});
    free_.Occupy(OwnBox(head));
    if (head.BypassCap) free_.Occupy(OwnBox(*head.BypassCap));
    for (Part* member : members) {
      PumpMessages();
      // Members not yet handled are then in no list. That does no harm, as an aborted run ends
      // with the old placement restored from parts_.
      if (OperationAborted) return;
      WorldPoint target = SharedPadsOf(head, *member);
      const WorldBox area = free_.Area();
      // The member is drawn to the upper or lower edge of the area, whichever half its shared pads
      // lie in. The area was read before it is raised for this member.
      target.Y = target.Y > area.Y2 / 2 ? area.Y2 : area.Y1;
      const WorldBox own = OwnBox(*member);
      // The area grows by the height of the member before the search, to give it room beyond those
      // already placed.
      free_.RaiseTop(own.Y2 - own.Y1);
      const Component* const component = member->Component;
      // The box is taken relative to the component's origin, since the place that is found is used
      // as the new origin.
      const WorldBox about = ShiftBox(own, {-component->X, -component->Y});
      if (const auto place = free_.FindBesideLine(about, lineX, target)) {
        MoveComponentTo(member->Component, place->X, place->Y);
        free_.Occupy(OwnBox(*member));
        head.Attached.push_back(member);
      } else {
        // A member without room is placed later on its own.
        small_.push_back(member);
      }
    }
  }

  // The running middle of the head's pads on nets that the member has, too.
  WorldPoint SharedPadsOf(const Part& head, const Part& member) const {
    const WorldBox box = OwnBox(head);
    WorldPoint target{std::midpoint(box.X1, box.X2), std::midpoint(box.Y1, box.Y2)};
    for (const Pad* pad = head.Component->Pads; pad; pad = NextPad(pad))
      if (member.Nets.count(GetNetOnBoard(pad))) target = {pad->X / 2 + target.X / 2, pad->Y / 2 + target.Y / 2};
    return target;
  }

  // Lays the members out in rows, which fixes how they lie to each other. Where the rows start
  // doesn't matter, as PlaceGroup later moves the group as a whole.
  void LayOutGroup(Parts& group) {
    const Length width = outline_.X2 - outline_.X1;
    Length x = Mil(1000), y = Mil(1000), rowHeight = 0;
    for (Part* part : group) {
      if (!part->Attached.empty())
        AssembleCluster(*part);
      else
        PutCapBeside(*part);
      WorldBox box = BoxOf(*part);
      // The first test keeps a part that is wider than the row from starting a new row when it
      // already stands at the beginning. With a width of 4000 mil and parts of 1600, the first
      // ends at 2600, and the second would end at 4200 and starts a new row.
      if (x > Mil(1000) && std::int64_t{x} + box.X2 - box.X1 > width) {
        x = Mil(1000);
        y = AddLengths(y, rowHeight);
        rowHeight = 0;
      }
      const Component* const component = part->Component;
      const auto snap = [this](std::int64_t place) { return free_.SnapUp(ToLength(place)); };
      // The target is snapped for the part's own origin and then turned into a distance, so what
      // hangs on the part moves equally far.
      MoveBy(*part, snap(std::int64_t{component->X} + x - box.X1) - component->X,
             snap(std::int64_t{component->Y} + y - box.Y1) - component->Y);
      box = BoxOf(*part);
      x = box.X2;
      rowHeight = std::max(rowHeight, box.Y2 - y);
    }
  }

  // --- The final places

  void PlaceAll(std::vector<Parts> groups) {
    for (int layer : {int(TopLayer), int(KeepOutLayer), int(MultiLayer)})
      ForEachFillOnLayer([this](Fill* fill) { obstacles_.push_back({fill->X1, fill->Y1, fill->X2, fill->Y2}); }, layer);
    for (const auto& boxes : {FindOutsideOfOutline(outline_), FindFreePads()})
      obstacles_.insert(obstacles_.end(), boxes.begin(), boxes.end());
    StartOnBoard();
    std::vector<WorldBox> neighbours;
    for (const Part* part : locked_)
      if (part->Large) neighbours.push_back(OwnBox(*part));
    // Parts with something attached got their capacitor placed in AssembleCluster already.
    for (Part* part : singles_)
      if (part->Attached.empty()) PutCapBeside(*part);

    for (; !groups.empty() && !OperationAborted; groups.pop_back())
      for (Parts& group = groups.back(); !group.empty() && !PlaceGroup(group, neighbours);) {
        singles_.push_back(group.back());
        group.pop_back();
      }
    // This must wait until all clusters are built, since small_ also collects the members that
    // those had no room for.
    singles_.insert(singles_.end(), small_.begin(), small_.end());
    while (!singles_.empty() && !OperationAborted) {
      // The choice is made anew for every part, as each placement changes the connections of those
      // that wait. The pointer is copied before the erasure and the later insertions make the
      // iterator invalid.
      const auto best = BestConnected();
      Part* const part = *best;
      singles_.erase(best);
      if (PlaceGroup({part}, neighbours)) continue;
      // Without what hangs on it there may be room.
      if (!part->Attached.empty()) {
        const Parts freed = std::exchange(part->Attached, {});
        singles_.insert(singles_.end(), freed.begin(), freed.end());
        singles_.push_back(part);
      } else if (part->BypassCap) {
        singles_.push_back(std::exchange(part->BypassCap, nullptr));
        singles_.push_back(part);
      }
    }
    Refine();
  }

  // What stays where it is.
  void StartOnBoard() {
    // Drops what the clusters left in free_, which had an area of its own.
    free_.Start(outline_);
    for (Length x : {outline_.X1, outline_.X2})
      for (Length y : {outline_.Y1, outline_.Y2}) free_.Occupy({x, y, x, y});
    for (const WorldBox& obstacle : obstacles_) free_.Occupy(obstacle);
    // Beyond the room they take, this enters the pads of locked parts in padsInPlace_, so the
    // first parts are already drawn to them. A second call would count these pads twice.
    for (const Part* part : locked_) Occupy(*part);
  }

  // What found no place by the rules gets one here as long as there is room.
  void Refine() {
    std::vector<PlacedUnit> units;
    NetNumbers nets;
    for (const Part& part : parts_) {
      // Units are made for all parts in the order of parts_, locked ones included, so a part's
      // Number finds its unit. One shared nets makes the numbering common to them.
      units.push_back(TakeUnit(part.Component, part.Half, nets));
      units.back().HasPlace = part.Placed || part.Locked;
    }
    // A capacitor that was separated for want of room is no longer in BypassCap and gets no
    // leader.
    for (const Part& part : parts_)
      if (part.BypassCap) units[part.BypassCap->Number].Leader = part.Number;
    const std::vector<PlacedUnit::Land> texts = FindCopperThatStays(), freeTexts = FindFreeTexts();
    const PlacementTask task{
        obstacles_,    outline_,  free_.Grid(), settings_.RotateComponents, texts, CountRoutingLayers(), GetLaneWidth(),
        GetViaWidth(), freeTexts, seed_};
    int percent = 0;
    RefinePlacement(units, task, [&](double done) {
      // Makes up one step for each whole percent since the last call: at 0.03 after 0.01, two
      // steps. A value that falls back adds none.
      for (; percent < int(100 * done); ++percent) StepProgress();
      PumpMessages();
      return !OperationAborted;
    });
    for (const Part& part : parts_) {
      if (part.Locked) continue;
      const PlacedUnit& unit = units[part.Number];
      Component* const component = part.Component;
      // The part is named, but still gets the turn and position of its unit below.
      if (!unit.HasPlace) withoutRoom_.push_back(GetComponentDesignatorText(component));
      if (unit.Turn != 0) RotateComponentBy(component, 90 * unit.Turn, component->X, component->Y, false);
      MoveComponentTo(component, unit.At.X, unit.At.Y);
      ComputeComponentBox(component);
    }
  }

  static WorldBox About(const Parts& group) {
    const Component* const component = group[0]->Component;
    return ShiftBox(BoxOf(group), {-component->X, -component->Y});
  }

  // The box and the place found are relative to the origin of the group's first part. PlaceAt
  // moves all the others by the same distance as that one.
  bool PlaceGroup(const Parts& group, const std::vector<WorldBox>& neighbours) {
    PumpMessages();
    return PlaceAt(group, free_.Find(About(group), TargetOf(group), neighbours));
  }

  bool PlaceAt(const Parts& group, std::optional<WorldPoint> place) {
    if (!place) return false;
    const Component* const first = group[0]->Component;
    // The distance is worked out before the loop, which moves the first part itself.
    const Length dx = place->X - first->X, dy = place->Y - first->Y;
    for (Part* part : group) {
      MoveBy(*part, dx, dy);
      MarkPlaced(*part);
    }
    return true;
  }

  void Occupy(const Part& part) {
    free_.Occupy(OwnBox(part));
    for (const Pad* pad = part.Component->Pads; pad; pad = NextPad(pad))
      if (Net* const net = GetNetOnBoard(pad); part.Nets.contains(net)) {
        PadsInPlace& pads = padsInPlace_[net];
        pads.X += pad->X;
        pads.Y += pad->Y;
        ++pads.Count;
      }
  }

  // Call it after the part and all that hangs on it have moved, as it enters boxes and pads where
  // they are now.
  void MarkPlaced(Part& part) {
    part.Placed = true;
    Occupy(part);
    SetProgressCaption(GetMessageText(14) + "   " + std::to_string(++placedCount_) + "/" + std::to_string(total_));
    if (part.BypassCap) MarkPlaced(*part.BypassCap);
    for (Part* attached : part.Attached) MarkPlaced(*attached);
  }

  // The mean place of the pads that it is to be connected with.
  WorldPoint TargetOf(const Parts& group) {
    PadsInPlace all;
    for (const Part* part : group)
      for (const auto& [net, pads] : part->Nets) {
        const PadsInPlace& others = padsInPlace_[net];
        all.X += others.X;
        all.Y += others.Y;
        all.Count += others.Count;
      }
    if (all.Count == 0) return MiddleOf(outline_);
    return {ToLength(all.X / all.Count), ToLength(all.Y / all.Count)};
  }

  // Among those with parts around them first, then among the large ones.
  Parts::iterator BestConnected() {
    const auto links = [this](const Part& part) {
      int count = 0;
      for (const auto& [net, pads] : part.Nets) count += padsInPlace_[net].Count;
      return count;
    };
    auto best = singles_.begin();
    // The tuples are compared from left to right, so a cluster with 2 connections goes before a
    // large part with 40 and nothing attached. The count starts at -1 so that a part without
    // connections can win, and among equals the first stays. The list must not be empty.
    std::tuple<bool, bool, int> most{false, false, -1};
    for (auto part = singles_.begin(); part != singles_.end(); ++part) {
      const std::tuple<bool, bool, int> own{!(*part)->Attached.empty(), (*part)->Large, links(**part)};
      if (own > most) most = own, best = part;
    }
    return best;
  }

  const unsigned seed_;
  const PlacementSettings settings_;
  FreePositions free_;
  WorldBox outline_;
  Net* bypass_[2] = {};
  // A deque, because growing at its end leaves the addresses of earlier parts valid, and the lists
  // and maps below hold pointers to them.
  std::deque<Part> parts_;
  std::unordered_map<Net*, Parts> partsOfNet_;
  std::unordered_map<Net*, std::vector<const Part*>> firstWithPads_;
  struct PadsInPlace {
    // Sums of coordinates over many pads, kept as double so that they don't overflow a Length;
    // TargetOf divides them by the count.
    double X = 0, Y = 0;  // of all together
    int Count = 0;
  };
  std::unordered_map<Net*, PadsInPlace> padsInPlace_;  // of each net
  Parts singles_, small_, locked_;
  std::vector<WorldBox> obstacles_;
  std::vector<std::string> withoutRoom_;
  int placedCount_ = 0, total_ = 0;
  bool isRecorded_ = false;
};

// Also false on a board without components.
bool AnyUnlocked() {
  bool any = false;
  ForEachComponent([&](Component* component) { any |= !IsLocked(component); });
  return any;
}

}  // namespace

// Nothing in the answer means that no placement was made: all is locked, there is no outline, or
// the user aborted. An empty list means that every part found room.
std::optional<std::vector<std::string>> RunClusterPlacer(unsigned seed) {
  if (!AnyUnlocked()) return ShowNoUnlockedComponentsMessage(), std::nullopt;
  const BoardSnapScope snapped(GetPlacementGrid());
  const std::optional<WorldBox> outline = ComputeKeepOutExtents();
  if (!outline) return ShowNoKeepOutOutlineMessage(), std::nullopt;
  BeginUndoGroup("Local Placement");
  // Declared after the snap scope, so on an abort its destructor restores the parts while that
  // scope still holds.
  ClusterPlacer placer(seed);
  {
    const ProgressPhase phase(GetMessageText(14), 100);
    placer.Run(*outline);
  }
  // Leaving before Finish is what undoes the moves, so Finish must not be called after an abort.
  if (OperationAborted) return std::nullopt;
  std::vector<std::string> withoutRoom = placer.Finish();
  // Connections are put in order only after Finish, when the pads are where they will stay.
  ForEachNet(OrderConnectionsOfPlacedNet);
  MarkBoardModified();
  return withoutRoom;
}

}  // namespace kdx
