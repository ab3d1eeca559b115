// canvas.h: a picture in memory that commands draw on, erase and invert at any moment.
// No anti-aliasing: a figure touches each of its pixels once, so drawing it twice in Xor restores them all.
// It needs no window and, but for texts, no running application.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

namespace kdx {

using Colour = std::uint32_t;  // red in the low byte, then green, then blue

constexpr Colour Rgb(int red, int green, int blue) {
  return Colour(red & 255) | Colour(green & 255) << 8 | Colour(blue & 255) << 16;
}

struct Pixel {
  int x = 0;
  int y = 0;
  bool operator==(const Pixel&) const = default;
};

// Pixels from left and top on; right and bottom are the first that lie outside.
struct PixelBox {
  int left = 0;
  int top = 0;
  int right = 0;
  int bottom = 0;
  int Width() const { return right - left; }
  int Height() const { return bottom - top; }
  bool IsEmpty() const { return right <= left || bottom <= top; }
  bool Contains(Pixel at) const { return at.x >= left && at.x < right && at.y >= top && at.y < bottom; }
  bool operator==(const PixelBox&) const = default;
};

PixelBox Common(const PixelBox& a, const PixelBox& b);    // what lies in both
PixelBox Surround(const PixelBox& a, const PixelBox& b);  // the smallest box around both

enum class PixelMode { Copy, Merge, Xor };

// Rows grow downwards. Corners and end points belong to their figure, in whatever order they stand.
class Canvas {
 public:
  explicit Canvas(int width = 0, int height = 0);

  void SetSize(int width, int height);  // keeps the upper left part; what is new is black
  void SetFinestLine(int pixels);       // more than 1 on fine displays: no line, outline or spot is thinner
  int Width() const { return width_; }
  int Height() const { return height_; }
  PixelBox Area() const { return {0, 0, width_, height_}; }

  void SetMode(PixelMode value) { mode_ = value; }
  void SetColour(Colour value);
  void SetPenWidth(int value) { penWidth_ = value < finest_ ? finest_ : value; }
  void SetTextHeight(int value) { textHeight_ = value; }  // on an ordinary display

  // Nothing is drawn outside the clip box.
  void SetClip(const PixelBox& box) { clip_ = Common(box, Area()); }
  void ClearClip() { clip_ = Area(); }

  // With the pen. Ends are flat below a width of 3 and round from there on.
  void Line(int x1, int y1, int x2, int y2);
  // Counterclockwise from one angle to the other, in degrees; 0 to 360 is the full circle. Ends are flat.
  void Arc(int centreX, int centreY, double radius, double startAngle, double endAngle);

  void Spot(int x, int y);
  void HorizontalSpan(int x1, int x2, int y);
  void VerticalSpan(int x, int y1, int y2);

  void Box(int x1, int y1, int x2, int y2);
  void Ellipse(int x1, int y1, int x2, int y2);
  void HalfEllipse(int x1, int y1, int x2, int y2, bool leftHalf);
  void RoundBox(int x1, int y1, int x2, int y2, int corner);  // corner: diameter of the rounding
  void ConvexPolygon(std::span<const Pixel> corners);

  // As wide as the finest line.
  void BoxOutline(int x1, int y1, int x2, int y2);
  void RoundBoxOutline(int x1, int y1, int x2, int y2, int corner);
  void DottedFrame(int x1, int y1, int x2, int y2);  // inverts every second pixel, whatever the mode

  // On one line around a point, in the current colour; in Copy mode with a thin `edge` of another one.
  void Text(int centreX, int centreY, std::string_view text, std::optional<Colour> edge = {});
  Pixel TextSize(std::string_view text) const;
  void Picture(std::string_view name);  // of resources/pictures.txt, as large as the canvas, whatever the clip box
  static double PixelRatio();           // pixels to one of an ordinary display: more on fine displays

  void Scroll(int right, int down);  // moves all pixels; what is uncovered keeps its old content

  Colour GetPixel(int x, int y) const;                          // black outside
  const std::uint32_t* Data() const { return pixels_.data(); }  // row by row, 0xffRRGGBB

  // What was drawn since the last call; `whenTouched` runs when the first pixel after it changes.
  PixelBox TakeTouched();
  std::function<void()> whenTouched;

 private:
  struct Range {
    int first;
    int last;  // before `first` when the row is empty
  };
  template <class Row>
  void FillRows(int first, int last, Row row);
  template <class Row>
  void OutlineRows(int first, int last, Row row);
  void FillRow(int y, int first, int last);
  void ThinLine(int x1, int y1, int x2, int y2);
  void WideLine(int x1, int y1, int x2, int y2);
  void Touch(int left, int top, int right, int bottom);

  int width_ = 0;
  int height_ = 0;
  std::vector<std::uint32_t> pixels_;
  PixelBox clip_;
  PixelBox touched_;
  PixelMode mode_ = PixelMode::Copy;
  std::uint32_t ink_ = 0xff000000;
  int finest_ = 1;
  int penWidth_ = 1;
  int textHeight_ = 12;
};

}  // namespace kdx
