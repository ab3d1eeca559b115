// canvas_test.cpp: figures on the canvas.
#include "platform/canvas.h"

#include <gtest/gtest.h>

#include <functional>

#include "support/screen.h"

namespace kdx {
namespace {

// Checks drawing by rules that hold for a picture rather than by stored pictures. Two tests run
// through the shared table of figures: inverted twice, a figure must leave its background
// unchanged, and drawn in clipped parts it must equal the one drawn whole. The others count pixels
// against expected areas and follow one spot through scrolling and resizing. The table contains
// text, and the tests that use it call StartScreen before drawing.
constexpr Colour white = Rgb(255, 255, 255);

// Counts what differs from 0, so it gives a figure's size only on a canvas that was empty before.
int CountPixels(const Canvas& canvas) {
  int count = 0;
  for (int y = 0; y < canvas.Height(); ++y)
    for (int x = 0; x < canvas.Width(); ++x) count += canvas.GetPixel(x, y) != 0;
  return count;
}

// Every figure, each also partly outside.
const std::function<void(Canvas&)> figures[] = {
    [](Canvas& c) { c.Line(3, 4, 90, 37); },
    [](Canvas& c) { c.Line(-2000, -900, 700, 433); },
    [](Canvas& c) { c.SetPenWidth(9), c.Line(70, 80, 12, 30); },
    [](Canvas& c) { c.SetPenWidth(2), c.Line(5, 5, 5, 200); },
    [](Canvas& c) { c.Arc(50, 50, 30, 0, 360); },
    [](Canvas& c) { c.SetPenWidth(20), c.Arc(50, 50, 35, 10, 89.7); },
    [](Canvas& c) { c.SetPenWidth(5), c.Arc(90, 90, 40, 300, 200); },
    [](Canvas& c) { c.Box(80, 10, 20, 30); },
    [](Canvas& c) { c.Ellipse(10, 20, 60, 90); },
    [](Canvas& c) { c.HalfEllipse(10, 20, 60, 70, true), c.HalfEllipse(62, 20, 112, 70, false); },
    [](Canvas& c) { c.RoundBox(10, 10, 80, 30, 20); },
    [](Canvas& c) { c.RoundBoxOutline(10, 10, 80, 30, 20); },
    [](Canvas& c) { c.BoxOutline(5, 5, 60, 60); },
    [](Canvas& c) { c.DottedFrame(5, 5, 60, 61); },
    [](Canvas& c) {
      c.ConvexPolygon(std::vector<Pixel>{{10, 10}, {80, 30}, {60, 90}, {20, 60}});
    },
    [](Canvas& c) { c.Text(50, 50, "R12 电阻"); },
};

TEST(Canvas, InvertingTwiceRestoresEachPixel) {
  StartScreen();
  for (std::size_t i = 0; i < 2 * std::size(figures); ++i) {
    const auto& figure = figures[i / 2];
    Canvas canvas(100, 100);
    // Rows differ in colour, so a figure that overwrote pixels instead of inverting them would not
    // give them back. This comes before SetFinestLine, as a span covers two rows when that is 2.
    for (int y = 0; y < 100; ++y) canvas.SetColour(Rgb(y * 2, 255 - y, 77)), canvas.HorizontalSpan(0, 99, y);
    const std::vector<std::uint32_t> before(canvas.Data(), canvas.Data() + 10000);
    canvas.SetMode(PixelMode::Xor);
    canvas.SetColour(white);
    canvas.SetFinestLine(1 + i % 2);
    figure(canvas);
    // Without this, a figure that draws nothing would pass the check after it.
    EXPECT_FALSE(std::equal(before.begin(), before.end(), canvas.Data())) << "figure " << i / 2 << " drew nothing";
    figure(canvas);
    EXPECT_TRUE(std::equal(before.begin(), before.end(), canvas.Data())) << "figure " << i / 2;
  }
}

// Parts of a figure that are drawn under different clip boxes fit together; nothing lies outside the box.
TEST(Canvas, ClippedPartsMakeTheWhole) {
  StartScreen();
  for (std::size_t i = 0; i < 2 * std::size(figures); ++i) {
    const auto& figure = figures[i / 2];
    Canvas whole(100, 100), parts(100, 100);
    for (Canvas* canvas : {&whole, &parts}) canvas->SetFinestLine(1 + i % 2);
    whole.SetColour(white);
    parts.SetColour(white);
    figure(whole);
    // The boxes fill the canvas without sharing a pixel: right and bottom edges are exclusive, so
    // the first has x 0 to 40 and y 0 to 32.
    for (const PixelBox& box : {PixelBox{0, 0, 41, 33}, {41, 0, 100, 33}, {0, 33, 60, 100}, {60, 33, 100, 100}}) {
      parts.SetClip(box);
      figure(parts);
      // Checked after the first box only, as the next one begins at column 41.
      if (box == PixelBox{0, 0, 41, 33}) {
        EXPECT_EQ(parts.GetPixel(41, 20), 0u);
      }
    }
    EXPECT_TRUE(std::equal(whole.Data(), whole.Data() + 10000, parts.Data())) << "figure " << i / 2;
  }
}

TEST(Canvas, FiguresHaveTheirSize) {
  const struct {
    const char* what;
    std::function<void(Canvas&)> draw;
    int least, most;
  } cases[] = {
      {"line one pixel wide", [](Canvas& c) { c.Line(10, 10, 60, 40); }, 51, 51},
      {"point", [](Canvas& c) { c.Line(10, 10, 10, 10); }, 1, 1},
      {"line two pixels wide", [](Canvas& c) { c.SetPenWidth(2), c.Line(10, 10, 59, 10); }, 100, 100},
      {"round ends", [](Canvas& c) { c.SetPenWidth(10), c.Line(20, 20, 69, 20); }, 560, 580},
      {"box with both corners", [](Canvas& c) { c.Box(10, 10, 19, 14); }, 50, 50},
      {"disc", [](Canvas& c) { c.Ellipse(10, 10, 50, 50); }, 1290, 1350},
      {"frame", [](Canvas& c) { c.BoxOutline(10, 10, 19, 19); }, 36, 36},
      {"quarter ring", [](Canvas& c) { c.SetPenWidth(20), c.Arc(10, 90, 60, 0, 90); }, 1870, 1920},
      {"ring across 0 degrees", [](Canvas& c) { c.SetPenWidth(10), c.Arc(20, 50, 50, 330, 30); }, 510, 545},
      {"three quarters of a ring", [](Canvas& c) { c.SetPenWidth(10), c.Arc(50, 50, 40, 90, 360); }, 1860, 1920},
      {"line on a fine display", [](Canvas& c) { c.SetFinestLine(2), c.Line(10, 10, 59, 10); }, 100, 100},
      {"frame on a fine display", [](Canvas& c) { c.SetFinestLine(2), c.BoxOutline(10, 10, 19, 19); }, 64, 64},
      {"cross on a fine display", [](Canvas& c) { c.SetFinestLine(2), c.HorizontalSpan(10, 59, 9); }, 100, 100},
      {"dot on a fine display", [](Canvas& c) { c.SetFinestLine(2), c.Spot(10, 10); }, 4, 4},
      {"frame of every second pixel", [](Canvas& c) { c.DottedFrame(10, 10, 20, 20); }, 20, 20},
  };
  for (const auto& [what, draw, least, most] : cases) {
    Canvas canvas(100, 100);
    canvas.SetColour(white);
    draw(canvas);
    const int count = CountPixels(canvas);
    EXPECT_TRUE(count >= least && count <= most) << what << ": " << count << " pixels";
  }
}

TEST(Canvas, ScrollsAndKeepsItsPictureWhenResized) {
  Canvas canvas(10, 8);
  canvas.SetColour(Rgb(1, 2, 3));
  canvas.Spot(4, 4);
  canvas.Scroll(3, -2);
  EXPECT_EQ(canvas.GetPixel(7, 2), Rgb(1, 2, 3));
  // From (7, 2) the spot moves to (0, 7), the bottom left corner of 10 by 8 pixels; a step further
  // left or down would lose it.
  canvas.Scroll(-7, 5);
  EXPECT_EQ(canvas.GetPixel(0, 7), Rgb(1, 2, 3));
  canvas.SetSize(20, 9);
  EXPECT_EQ(canvas.GetPixel(0, 7), Rgb(1, 2, 3));
  EXPECT_EQ(canvas.GetPixel(15, 8), 0u);
}

}  // namespace
}  // namespace kdx
