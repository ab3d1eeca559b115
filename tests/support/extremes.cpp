// extremes.cpp: the edges of each field, by its role.
#include "support/extremes.h"

#include <limits>
#include <type_traits>

#include "boarddb/fields.h"
#include "boarddb/settings.h"
#include "boarddb/walks.h"
#include "files/settings_walk.h"

namespace kdx {
namespace {

// Walks over the records and settings of the current board and replaces values, each with the
// given chance, by ones at the edge of their range. MakeExtreme hands one object to every walk, so
// a single generator decides everything in the order of the walks. Records come in through the
// call operators, which choose by the role of a field; settings come in through the methods that
// WalkSettings calls, which go through Change to a Set for the type. Nothing derived from the
// values is computed again.
class Extremes {
 public:
  Extremes(std::mt19937& random, int inHundred) : random_(random), inHundred_(inHundred) {}

  template <typename T>
  void operator()(T* record) {
    ForEachField<T>([&](auto field) {
      if (!Chosen()) return;
      if constexpr (field.isPlace)
        field(*record) = Edge();
      else if constexpr (field.isSize)
        field(*record) = OneOf({field.lowest, field.lowest + 10, 0, 10, field.highest - 10, field.highest});
      else if constexpr (field.role == FieldRole::Angle)
        field(*record) = OneOf({0.0, 0.001, 45.0, 90.0, 180.0, 359.999, 360.0});
      else if constexpr (field.role == FieldRole::Side || field.role == FieldRole::Value)
        Set(field(*record));
    });
  }

  // The more special overload for pads. The explicit <Pad> below calls the general template; a
  // plain call would choose this overload again and never end.
  void operator()(Pad* pad) {
    operator()<Pad>(pad);
    // The general pass may have set a shape to the one that marks a proxy, so this has to come
    // after it.
    for (auto* shape : {&pad->TopShape, &pad->MidShape, &pad->BottomShape})
      if (*shape == ProxyShape) *shape = OctagonalShape;  // proxies belong to damaged netlists
  }

  void operator()(Polygon* polygon) {
    // The vertex count is kept through the general pass, because the loop below uses it as an
    // index: an extreme count would lead outside the vertices.
    const auto last = polygon->LastVertex;
    operator()<Polygon>(polygon);
    polygon->LastVertex = last;
    for (int i = 0; i <= last; ++i)
      for (Length* place : {&polygon->Vertices[i].X, &polygon->Vertices[i].Y})
        if (Chosen()) *place = Edge();
  }

  // The settings blocks, as their files are written.
  void Line(auto&&... values) { (Change(values), ...); }
  void Spaced(auto&... values) { (Change(values), ...); }
  void Entries(auto& table, std::size_t first, std::size_t last) {
    for (std::size_t i = first; i <= last; ++i) Change(table[i]);
  }
  void Text(std::string& text, std::size_t) { Change(text); }
  void Colour(std::int32_t& colour) { Change(colour); }
  void Pens(PlotterSettings& settings) {
    for (PlotterPen& pen : settings.PlotterPens) Line(pen.PenSpeed, pen.PenThickness);
  }
  // Empty on purpose of the walk: these settings keep their values.
  void RouterFiles(RouterSettings&) {}

 private:
  // Draws 0 to 99, so 0 in a hundred changes nothing and 100 changes everything.
  bool Chosen() { return int(random_() % 100) < inHundred_; }
  template <typename T>
  T OneOf(std::initializer_list<T> values) {
    return values.begin()[random_() % values.size()];
  }

  Length Edge() { return OneOf({0, 10, maxCoordinate / 2, maxCoordinate - 10, maxCoordinate}); }

  void Change(auto& value) {
    if (Chosen()) Set(value);
  }
  // Only unwraps; the chance is drawn once, in the call for the inner value.
  void Change(Floating& real) { Change(real.value); }
  void Change(TwoFlags& flags) { Line(flags.first, flags.second); }

  // For a bool this overload wins over the template for integers, so a chosen flag really changes.
  void Set(bool& flag) { flag = !flag; }
  void Set(double& value) { value = OneOf({0.0, 0.00001, 1.0, 1000.0, 99999.0, 1e9}); }
  void Set(std::string& text) {
    text = OneOf<std::string>({"", " ", "中", std::string(255, 'W'), std::string(60, '\x01'), ".PRINT_SCALE", "$ . ;"});
  }
  template <typename Integer>
  requires std::is_integral_v<Integer>
  void Set(Integer& value) {
    // Three times out of four the result is a small number from 0 to 35, otherwise 0, 1 or a limit
    // of the type.
    const bool isCode = random_() % 4;
    value = isCode ? Integer(random_() % 36)
                   : OneOf<Integer>({0, 1, std::numeric_limits<Integer>::min(), std::numeric_limits<Integer>::max()});
  }

  std::mt19937& random_;
  const int inHundred_;
};

}  // namespace

void MakeExtreme(std::mt19937& random, int inHundred) {
  Extremes change(random, inHundred);
  // Generic, so that the type of the record selects the overload for pads or polygons where there
  // is one.
  const auto each = [&](auto* record) { change(record); };
  ForEachComponent(each);
  ForEachOwnedString(each);
  ForEachOwnedTrack(each);
  ForEachOwnedFill(each);
  ForEachOwnedArc(each);
  ForEachOwnedVia(each);
  ForEachOwnedPad(each);
  ForEachPolygon(each);
  ForEachNet(each);
  WalkSettings(change, GetSettingsBlocks());
}

}  // namespace kdx
