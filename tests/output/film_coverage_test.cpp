// film_coverage_test.cpp: the light of a film falls on the copper and nowhere else, whatever apertures there are.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "boarddb/settings.h"
#include "clearance/record_shapes.h"
#include "output/aperture_table.h"
#include "output/gerber_numbers.h"
#include "output/gerber_run.h"
#include "support/boards.h"
#include "support/files.h"

using namespace kdx;

namespace {

// A move of the light with an aperture, in mils.
struct Light {
  // A flash has both ends at the same place.
  double x1, y1, x2, y2;
  const ApertureEntry* aperture;

  bool FallsOn(double x, double y) const {
    const double half = UnitsToMils(aperture->SizeX) / 2, dx = x2 - x1, dy = y2 - y1;
    if (aperture->Shape == RoundShape) {
      const double square = dx * dx + dy * dy;
      // The nearest point on the path, held between its ends. For a path from 0 to 100 and a point
      // at 110, t is 1 and the distance 10. A flash has no length to divide by and uses its own
      // place.
      const double t = square > 0 ? std::clamp(((x - x1) * dx + (y - y1) * dy) / square, 0.0, 1.0) : 0;
      return std::hypot(x1 + t * dx - x, y1 + t * dy - y) <= half;
    }
    // Each axis gives the part of the way during which the square covers the point, and the point
    // is lit if the two parts overlap. On a path from 0 to 100 with a 12 mil square, a point at 50
    // is covered from 0.44 to 0.56.
    double first = 0, last = 1;  // of the way, where the square lies over the point
    for (const auto& [from, along, at] : {std::tuple{x1, dx, x}, std::tuple{y1, dy, y}}) {
      // Without movement along an axis the square either covers the point there all the time or
      // not at all.
      if (along == 0 && std::abs(at - from) > half) return false;
      if (along == 0) continue;
      const double a = (at - half - from) / along, b = (at + half - from) / along;
      // A move towards smaller coordinates swaps a and b, hence the min and max.
      first = std::max(first, std::min(a, b));
      last = std::min(last, std::max(a, b));
    }
    return first <= last;
  }
};

// Of a film in inches with 5 decimals and no arcs.
std::vector<Light> ReadFilm(const std::string& film) {
  std::vector<Light> lights;
  const ApertureEntry* aperture = nullptr;
  double x = 0, y = 0;
  // Starts at the first line with a D code, which skips the header and its aperture definitions,
  // and goes on line by line until find has no more.
  for (std::size_t at = film.find("\nD"); at < film.size(); at = film.find('\n', at + 1)) {
    const std::string line = film.substr(at + 1, film.find('*', at) - at - 1);
    const auto number = [&](char letter, double old) {
      const std::size_t place = line.find(letter);
      // A coordinate that is left out keeps its old value. Five decimals of an inch are hundredths
      // of a mil, so X150000 is 1500 mils.
      return place == line.npos ? old : std::atof(line.c_str() + place + 1) / 100;
    };
    if (line.starts_with('D') && line.size() > 1 && std::atoi(line.c_str() + 1) >= firstDCode) {
      // Points into ApertureTable, so the lights can be used only until that table changes.
      aperture = GetApertureByDCode(std::atoi(line.c_str() + 1));
      continue;
    }
    const double newX = number('X', x), newY = number('Y', y);
    // A draw starts where the last command ended, so x and y are updated after it. A line that
    // ends in neither code only moves the light.
    if (line.ends_with("D01")) lights.push_back({x, y, newX, newY, aperture});
    if (line.ends_with("D03")) lights.push_back({newX, newY, newX, newY, aperture});
    x = newX;
    y = newY;
  }
  return lights;
}

Pad* PlaceLand(int shape, Length x, Length y, Length sizeX, Length sizeY, Real rotation) {
  Pad* const pad = PlacePad(x, y, nullptr, TopLayer);
  pad->HoleSize = 0;
  pad->TopShape = static_cast<std::int16_t>(shape);
  pad->TopSizeX = sizeX;
  pad->TopSizeY = sizeY;
  pad->Rotation = rotation;
  // Comes last, when the fields written directly above have their final values.
  ShapeChanged(pad);
  return pad;
}

}  // namespace

TEST(FilmCoverage, LightFallsOnCopperAlone) {
  TestBoard board;
  std::vector<PrimitiveHeader*> copper;
  Length x = 0;
  for (const int shape : {RoundShape, RectangularShape, OctagonalShape})
    for (const Real rotation : {0, 90, 270, 30}) {
      // Twelve columns, 300 mils apart. Even the diagonal of the largest land, about 139 mils,
      // leaves a wide gap, so the light of one land is not taken for stray light of the next.
      x += Mil(300);
      copper.push_back(PlaceLand(shape, x, Mil(300), Mil(120), Mil(70), rotation));
      copper.push_back(PlaceLand(shape, x, Mil(600), Mil(80), Mil(80), rotation));
    }
  copper.push_back(PlaceTrack(Mil(300), Mil(900), Mil(500), Mil(1050), TopLayer, Mil(61)));
  copper.push_back(PlaceArc(Mil(900), Mil(1000), Mil(100), 20, 250, Mil(37)));
  copper.push_back(PlaceFill({Mil(1200), Mil(900), Mil(1333), Mil(977)}));
  copper.push_back(PlaceVia(Mil(1600), Mil(950), Mil(56)));

  SetBoardFileName(TestPath("f.PCB"));
  PhotoplotSettings& settings = GetPhotoplotSettings();
  // ReadFilm follows straight moves only, so arcs have to be drawn as short lines.
  settings.EmbeddedApertures = settings.SoftwareArcs = true;
  GetOutputSettings().PlotLayers.fill(false);
  GetOutputSettings().PlotLayers[TopLayer] = true;
  const auto aperture = [](int dCode, int shape, double size) {
    return ApertureEntry{
        .DCode = std::int16_t(dCode), .Shape = std::int16_t(shape), .SizeX = Mil(size), .SizeY = Mil(size)};
  };
  // With these two alone, nearly everything has to be painted in many narrow strokes.
  const std::vector<ApertureEntry> few = {aperture(10, RoundShape, 5), aperture(11, RectangularShape, 12)};
  std::vector<ApertureEntry> more = few;
  more.insert(more.end(), {aperture(12, RoundShape, 30), aperture(13, RectangularShape, 31)});
  std::vector<ApertureEntry> tooLarge = few;  // for some
  // 88 mils is wider than the 80 mil lands and the 70 mil side of the others, so this aperture
  // would spill over them if it were chosen.
  tooLarge.insert(tooLarge.end(), {aperture(12, RoundShape, 88), aperture(13, RectangularShape, 100)});
  for (const std::vector<ApertureEntry>& apertures : {few, more, tooLarge}) {
    // Set before the films are written, and left alone until the lights have been checked, as they
    // point into it.
    ApertureTable = apertures;
    ASSERT_EQ(WriteGerberFiles(TestPath("f")), GerberResult::Finished);
    const std::vector<Light> lights = ReadFilm(ReadBytes(TestPath("f.GTL")));
    for (const PrimitiveHeader* record : copper) {
      const ClearanceShape shape = BuildShape(record, TopLayer);
      std::vector<Light> near;
      // Keeps the lights whose path meets the box of the shape, which spares testing each point
      // against the whole film. Lights are in mils and boxes in units, hence the factor.
      std::ranges::copy_if(lights, std::back_inserter(near), [&](const Light& light) {
        const auto [left, right] = std::minmax(light.x1, light.x2);
        const auto [bottom, top] = std::minmax(light.y1, light.y2);
        return right * unitsPerMil > shape.BoxX1 && left * unitsPerMil < shape.BoxX2 &&
               top * unitsPerMil > shape.BoxY1 && bottom * unitsPerMil < shape.BoxY2;
      });
      constexpr double chord = 0.4;  // so far the straight pieces of a curve may lie inside it
      int dark = 0, astray = 0;
      // The grid starts 8 mils outside the box, so light beside the copper is seen as well. Its
      // step of 3.7 mils is finer than the smallest aperture.
      for (double px = shape.BoxX1 / unitsPerMil - 8; px < shape.BoxX2 / unitsPerMil + 8; px += 3.7)
        for (double py = shape.BoxY1 / unitsPerMil - 8; py < shape.BoxY2 / unitsPerMil + 8; py += 3.7) {
          const bool isLit = std::ranges::any_of(near, [&](const Light& light) { return light.FallsOn(px, py); });
          const auto isCopper = [&](double dx, double dy) {
            return DistanceToShape(shape, (px + dx) * unitsPerMil, (py + dy) * unitsPerMil) <= 0;
          };
          // Copper must also be found 0.4 mil away on all four sides, so points right at an edge
          // are not called dark.
          const bool isWellInside =
              isCopper(chord, 0) && isCopper(-chord, 0) && isCopper(0, chord) && isCopper(0, -chord);
          dark += !isLit && isWellInside;
          // Light may reach up to one mil past the copper before it counts as astray.
          astray += isLit && DistanceToShape(shape, px * unitsPerMil, py * unitsPerMil) > unitsPerMil;
        }
      EXPECT_EQ(astray, 0) << int(record->Kind) << " at " << shape.BoxX1 / unitsPerMil << " with " << apertures.size();
      EXPECT_EQ(dark, 0) << int(record->Kind) << " at " << shape.BoxX1 / unitsPerMil << " with " << apertures.size();
    }
  }
  // The table is global, and this test has no fixture to empty it.
  ApertureTable.clear();
}
