// stroke_text_test.cpp: the stroke fonts, and texts laid out with them.
#include "geometry/stroke_text.h"

#include <gtest/gtest.h>

#include <limits>
#include <vector>

using namespace kdx;

namespace {

constexpr Length mil = unitsPerMil;

// The ends of a stroke are kept in the order in which they are drawn, so comparing two lists
// compares direction and sequence too. Text height is fixed at 100 mils and line width at 10.
std::vector<WorldBox> Strokes(std::string_view text, Length x, Length y, Real rotation, bool mirrored, int font) {
  std::vector<WorldBox> strokes;
  DrawStrokeText(text, x, y, 100 * mil, 10 * mil, rotation, mirrored, font,
                 [&](Length x1, Length y1, Length x2, Length y2, Length width) {
                   EXPECT_EQ(width, 10 * mil);
                   strokes.push_back({x1, y1, x2, y2});
                 });
  return strokes;
}

TEST(StrokeText, EveryCharacterHasAShapeAndCapitalsTheGivenHeight) {
  for (int font = 1; font <= 3; ++font) {
    std::vector<std::vector<WorldBox>> shapes;
    for (char c = '!'; c <= '~'; ++c) {
      const auto strokes = Strokes({&c, 1}, 0, 0, 0, false, font);
      EXPECT_FALSE(strokes.empty()) << font << c;
      // A glyph has to differ from the ones before it, which over 94 characters rules out a shared
      // placeholder.
      for (const auto& other : shapes) EXPECT_NE(strokes, other) << font << c;
      shapes.push_back(strokes);
    }
    for (const char* text : {"A", "E", "H", "T", "Z", "R1"}) {
      // With a line width of 0 the box is that of the centre lines, so Y1 is the base line itself
      // and Y2 the bare height.
      const WorldBox box = MeasureStrokeText(text, 0, 0, 100 * mil, 0, 0, false, font);
      EXPECT_EQ(box.Y1, 0) << font << text;
      EXPECT_NEAR(box.Y2, 100 * mil, mil / 10) << font << text;
    }
  }
}

TEST(StrokeText, TurnsAndMirrorsAboutItsOrigin) {
  const auto plain = Strokes("R1 g", 0, 0, 0, false, 2);
  const auto turned = Strokes("R1 g", 500, -700, 90, false, 2), mirrored = Strokes("R1 g", 0, 0, 0, true, 2);
  const auto slanted = Strokes("R1 g", 0, 0, 45, false, 2);
  ASSERT_EQ(turned.size(), plain.size());
  for (std::size_t i = 0; i < plain.size(); ++i) {
    const WorldBox& p = plain[i];
    // A quarter turn takes (x, y) to (-y, x) and then adds the origin: (30, 100) lands on (400,
    // -670). The match is exact, so nothing may be lost to rounding here.
    EXPECT_EQ(turned[i], (WorldBox{500 - p.Y1, -700 + p.X1, 500 - p.Y2, -700 + p.X2}));
    EXPECT_EQ(mirrored[i], (WorldBox{-p.X1, p.Y1, -p.X2, p.Y2}));
    // At 45 degrees x becomes (x - y) times the cosine, which is seldom whole; hence one unit of
    // tolerance.
    EXPECT_NEAR(slanted[i].X1, (p.X1 - p.Y1) * 0.70710678, 1);
  }
}

TEST(StrokeText, Boxes) {
  EXPECT_EQ(MeasureStrokeText("", 5, -6, 100 * mil, 10 * mil, 0, false, 1), (WorldBox{5, -6, 5, -6}));
  EXPECT_EQ(MeasureStrokeText("  ", 5, -6, 100 * mil, 10 * mil, 0, false, 1), (WorldBox{5, -6, 5, -6}));
  const WorldBox thin = MeasureStrokeText("E", -900 * mil, -900 * mil, 100 * mil, 0, 0, false, 1);
  EXPECT_EQ(thin.X1, -900 * mil);
  EXPECT_GT(thin.X2, thin.X1 + 50 * mil);
  EXPECT_EQ(MeasureStrokeText("E", -900 * mil, -900 * mil, 100 * mil, 10 * mil, 0, false, 1), GrowBox(thin, 10 * mil));
  // A blank, as a code without a glyph, is as wide as an "E"; a character that it lacks is one frame of that width.
  const auto start = [](std::string_view text) { return MeasureStrokeText(text, 0, 0, 100 * mil, 0, 0, false, 1).X2; };
  // The literal is split because "\xFFE" would be read as one hexadecimal escape.
  for (const char* text : {" E", "\tE",
                           "\xFF"
                           "E"})
    EXPECT_EQ(start(text), start("EE")) << text;
  // In UTF-8 this character has three bytes and must still take one frame.
  EXPECT_EQ(start("板E"), start("EE"));
  EXPECT_EQ(Strokes("100µF", 0, 0, 0, false, 1), Strokes("100uF", 0, 0, 0, false, 1));
  // The ohm sign shares the glyph at 0x7F, one past the range tested above.
  EXPECT_EQ(Strokes("10Ω", 0, 0, 0, false, 1), Strokes("10\x7F", 0, 0, 0, false, 1));
  // Four letters of the greatest height would overflow Length; the edge has to stop at the
  // maximum.
  EXPECT_EQ(MeasureStrokeText("WWWW", 0, 0, std::numeric_limits<Length>::max(), 0, 0, false, 9).X2,
            std::numeric_limits<Length>::max());
}

TEST(StrokeText, LineWidths) {
  // Heights are in mils, widths in units. The line does not grow in proportion: 2000 units per mil
  // of height at 30, but 1000 at 100.
  const Length cases[][2] = {{30, 60000}, {40, 66667}, {70, 80000}, {100, 100000}};
  for (const auto& [height, width] : cases) EXPECT_EQ(StringStrokeWidth(height * mil), width) << height;
}

}  // namespace
