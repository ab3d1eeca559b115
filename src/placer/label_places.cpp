// label_places.cpp: tries the places around each component; the nearest one that covers least counts.
#include "placer/label_places.h"

#include <algorithm>
#include <limits>
#include <vector>

#include "boarddb/board.h"
#include "boarddb/component.h"
#include "boarddb/extents.h"
#include "boarddb/flags.h"
#include "boarddb/primitive.h"
#include "boarddb/text_string.h"
#include "boarddb/walks.h"
#include "clearance/record_shapes.h"
#include "common/function_ref.h"
#include "common/units.h"
#include "placer/board_shape.h"
#include "placer/box_raster.h"
#include "placer/placed_unit.h"

namespace kdx {

namespace {

constexpr Length gap = Mil(8), farther = Mil(25);
constexpr int rings = 4;   // of places around a component, each so much farther away
constexpr int rounds = 2;  // in the second one all others have their places
// What it costs to cover something with all of the text, and what else is not so good.
constexpr double onPad = 100, onText = 60, outsideBoard = 40, onComponent = 8;
constexpr double onOwnComponent = 3, vertical = 1.5, eachRing = 2, eachPlace = 0.05;
constexpr double nearOthers = 4;  // when other components are all around it: it seems to be one of their names

struct Taken {
  WorldBox Box;
  int Side;
};

// Many of them, of which only those near a place are looked at.
class TakenPlaces {
 public:
  explicit TakenPlaces(const WorldBox& area) : raster_(area, 5000) {}
  std::size_t Count() const { return all_.size(); }
  void Add(const Taken& taken) {
    all_.push_back(taken);
    raster_.Add(taken.Box, int(all_.size()) - 1);
  }
  void Set(std::size_t number, const Taken& taken) {
    all_[number] = taken;
    raster_.Add(taken.Box, int(number));
  }
  std::vector<Taken> Near(const WorldBox& box) const {
    std::vector<Taken> near;
    for (const int number : raster_.OwnersIn(box)) near.push_back(all_[number]);
    return near;
  }

 private:
  std::vector<Taken> all_;
  BoxRaster raster_;
};

struct Label {
  TextString* Text;
  const Component* Of;
  int Side;
  // So that words stay apart, most of all those on one line.
  Taken Place() const {
    const WorldBox box = GetStringIndexBox(Text);
    const Length width = box.X2 - box.X1, height = box.Y2 - box.Y1;
    const Length between = std::max(gap, std::min(width, height) / 2);
    const Length x = width > height ? between : gap, y = width > height ? gap : between;
    return {{box.X1 - x, box.Y1 - y, box.X2 + x, box.Y2 + y}, Side};
  }
};

class Labels {
 public:
  explicit Labels(const WorldBox& area) : outline_(ComputeKeepOutExtents()), pads_(area), bodies_(area), texts_(area) {
    if (outline_)
      for (const WorldBox& box : FindOutsideOfOutline(*outline_)) outside_.push_back({box, 0});
    ForEachComponent([&](Component* component) {
      const int side = SideOfComponent(component);
      bodies_.Add({GetOwnBox(component), side});
      for (const Pad* pad = FirstComponentPad(component); pad; pad = NextPad(pad))
        if (LiesOnCopper(pad)) pads_.Add({GrowBox(GetPadIndexBox(pad), gap / 2), SideOfPad(pad)});
      for (TextString* text : {GetComponentDesignator(component), GetComponentComment(component)}) {
        if (!text || IsHiddenText(text) || GetStringText(text).empty()) continue;
        const Label label{text, component, side};
        if (IsLocked(text))
          texts_.Add(label.Place());
        else
          labels_.push_back(label);
      }
    });
    ForEachVia([this](Via* via) { pads_.Add({GetViaIndexBox(via), 0}); });
    for (const PlacedUnit::Land& text : FindFreeTexts()) texts_.Add({text.Box, text.Side});
    // Where there is little choice, first.
    std::stable_sort(labels_.begin(), labels_.end(),
                     [](const Label& a, const Label& b) { return AreaOf(GetOwnBox(a.Of)) < AreaOf(GetOwnBox(b.Of)); });
  }

  void PlaceAll() {
    const std::size_t fixed = texts_.Count();
    for (int round = 0; round < rounds; ++round)
      for (std::size_t n = 0; n < labels_.size(); ++n) {
        if (round > 0) texts_.Set(fixed + n, {});
        Place(labels_[n]);
        const Taken place = labels_[n].Place();
        if (round > 0)
          texts_.Set(fixed + n, place);
        else
          texts_.Add(place);
      }
  }

 private:
  // What share of the box is covered.
  static double Covered(const WorldBox& box, int side, const std::vector<Taken>& taken) {
    double area = 0;
    for (const Taken& other : taken)
      if (ShareSide(other.Side, side)) area += OverlapOf(box, other.Box);
    return area / AreaOf(box);
  }

  // Around the component, the nearest first, and on it, where it is larger than the text.
  static void ForEachPlace(const WorldBox& own, Length width, Length height,
                           FunctionRef<void(Length left, Length bottom, double cost)> offer) {
    const WorldPoint middle = MiddleOf(own), centred{middle.X - width / 2, middle.Y - height / 2};
    for (int ring = 0; ring < rings; ++ring) {
      const Length away = gap + ring * farther;
      double cost = ring * eachRing;
      for (const Length x : {own.X1, centred.X, own.X2 - width, own.X1 - width / 2, own.X2 - width / 2}) {
        offer(x, own.Y2 + away, cost);
        offer(x, own.Y1 - away - height, cost + eachPlace);
        cost += 2 * eachPlace;
      }
      for (const Length y : {centred.Y, own.Y1, own.Y2 - height}) {
        offer(own.X2 + away, y, cost);
        offer(own.X1 - away - width, y, cost + eachPlace);
        cost += 2 * eachPlace;
      }
    }
    if (own.X2 - own.X1 > width && own.Y2 - own.Y1 > height) offer(centred.X, centred.Y, onOwnComponent - onComponent);
  }

  void Place(const Label& label) {
    const WorldBox own = GetOwnBox(label.Of);
    TextString best = *label.Text;
    double least = std::numeric_limits<double>::max();
    const WorldBox present = NormaliseBox(GetOwnBox(label.Text));
    const Length size = std::max(present.X2 - present.X1, present.Y2 - present.Y1);
    const WorldBox reach = GrowBox(UnionBox(own, present), std::int64_t{size} + gap + (rings + 1) * farther);
    const std::vector<Taken> pads = pads_.Near(reach), texts = texts_.Near(reach), bodies = bodies_.Near(reach);
    for (const bool isVertical : {false, true}) {
      TextString image = *label.Text;
      image.Rotation = !isVertical ? 0 : image.Mirrored ? 270 : 90;
      ComputeStringBox(image);
      const WorldBox now = NormaliseBox(GetOwnBox(&image));
      const Length width = now.X2 - now.X1, height = now.Y2 - now.Y1;
      const auto offer = [&](Length left, Length bottom, double cost) {
        const WorldBox box{left, bottom, left + width, bottom + height};
        if (isVertical) cost += vertical;
        if (outline_ && (UnionBox(box, *outline_) != *outline_ || Covered(box, 0, outside_) > 0)) cost += outsideBoard;
        for (const auto& [taken, weight] : {std::pair{&pads, onPad}, {&texts, onText}, {&bodies, onComponent}}) {
          if (cost >= least) return;
          cost += weight * Covered(box, label.Side, *taken);
        }
        const WorldBox around = GrowBox(box, farther);
        cost += nearOthers * (Covered(around, label.Side, bodies) - OverlapOf(around, own) / AreaOf(around));
        if (cost >= least) return;
        least = cost;
        best = image;
        // A long text beside a component at the edge may begin beyond it.
        best.X = ClampToArea(std::int64_t{image.X} + left - now.X1);
        best.Y = ClampToArea(std::int64_t{image.Y} + bottom - now.Y1);
      };
      if (IsLocked(label.Of) && label.Text->Rotation == image.Rotation)
        offer(now.X1, now.Y1, -onComponent * OverlapOf(now, own) / AreaOf(now));
      ForEachPlace(own, width, height, offer);
    }
    SetStringX(label.Text, best.X);
    SetStringY(label.Text, best.Y);
    SetStringRotation(label.Text, best.Rotation);
    UpdateStringBox(label.Text);
  }

  const std::optional<WorldBox> outline_;
  std::vector<Label> labels_;
  std::vector<Taken> outside_;
  TakenPlaces pads_, bodies_, texts_;  // at the end of the texts those that have been placed
};

}  // namespace

void PlaceLabels() { Labels(ComputeKeepOutExtents().value_or(CurrentBoard->BoardArea)).PlaceAll(); }

}  // namespace kdx
