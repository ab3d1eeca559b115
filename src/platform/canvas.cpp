// canvas.cpp: figures on the canvas, each made of rows of pixels.
#include "platform/canvas.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstring>
#include <numbers>
#include <utility>

namespace kdx {

namespace {

constexpr std::uint32_t opaque = 0xff000000;

// Exchanges the lowest and the third byte and clears the top one: 0x112233 becomes 0x332211.
// Applied twice it gives the colour back, so SetColour and GetPixel share it.
std::uint32_t Swap(std::uint32_t value) { return (value & 0xff) << 16 | (value & 0xff00) | (value >> 16 & 0xff); }

// The whole numbers next to a value, held to the range of pixels.
int Hold(double value) { return int(std::clamp(value, -1e9, 1e9)); }
int Above(double value) {
  // The conversion cuts towards zero, so only a positive fraction needs the step up: 2.3 gives 3,
  // and -2.3 gives -2. Below mirrors this.
  const int whole = Hold(value);
  return whole + (whole < value);
}
int Below(double value) {
  const int whole = Hold(value);
  return whole - (whole > value);
}

// Half the length of the chord that a circle cuts from the row at `distance`; negative when it misses the row.
double HalfChord(double radius, double distance) {
  // A radius of 5 at a distance of 3 gives 4. A row that only touches the circle gives 0, which
  // isn't a miss.
  const double square = radius * radius - distance * distance;
  return square < 0 ? -1 : std::sqrt(square);
}

// The x that fulfil slope * x + constant >= 0.
struct Interval {
  double first = -1e9;
  double last = 1e9;
  bool IsEmpty() const { return first > last; }
};

Interval HalfPlane(double slope, double constant) {
  // A slope near zero would blow up the division, and then the constant alone decides between all
  // x and none. Otherwise 2 * x - 6 gives x from 3 upwards, and -2 * x + 6 gives x up to 3.
  if (std::abs(slope) < 1e-12) return constant >= 0 ? Interval{} : Interval{1, 0};
  return slope > 0 ? Interval{-constant / slope, 1e9} : Interval{-1e9, -constant / slope};
}

Interval Common(const Interval& a, const Interval& b) { return {std::max(a.first, b.first), std::min(a.last, b.last)}; }

// What lies between two directions from the middle.
class Sector {
 public:
  // Angles are in degrees and run counterclockwise. From 350 to 10 the sweep is -340, which
  // becomes 20 with its middle at 360. A full turn is recognised before this correction, and
  // isWhole_ relies on sweep_ being declared ahead of it.
  Sector(double startAngle, double endAngle) : sweep_(endAngle - startAngle), isWhole_(std::abs(sweep_) >= 360) {
    if (sweep_ < 0) sweep_ += 360;
    start_ = Direction(startAngle);
    middle_ = Direction(startAngle + sweep_ / 2);
    end_ = Direction(startAngle + sweep_);
  }

  // Two parts of the row at that height, which don't overlap.
  std::array<Interval, 2> InRow(double up) const {
    constexpr double slack = 0.5;  // the pixels that the end points lie in belong to the arc
    constexpr Interval none{1, 0};
    if (isWhole_) return {Interval{}, none};
    // The row is cut by the line through the middle along each end direction: what lies to the
    // left of the start and to the right of the end.
    const Interval afterStart = HalfPlane(-start_.y, start_.x * up + slack);
    const Interval beforeEnd = HalfPlane(end_.y, slack - end_.x * up);
    // Up to half a turn both conditions must hold. With the slack, a sweep near 0 would also let
    // through a strip on the opposite side of the middle, which the half plane around middle_
    // removes.
    if (sweep_ <= 180)
      return {Common(Common(afterStart, beforeEnd), HalfPlane(middle_.x, middle_.y * up + slack)), none};
    // Beyond half a turn one condition is enough. Parts that meet are joined into one, because a
    // pixel written twice in the inverting mode would be back as it was.
    if (afterStart.IsEmpty() || beforeEnd.IsEmpty() || Common(afterStart, beforeEnd).IsEmpty())
      return {afterStart, beforeEnd};
    return {Interval{std::min(afterStart.first, beforeEnd.first), std::max(afterStart.last, beforeEnd.last)}, none};
  }

 private:
  struct Vector {
    double x, y;
  };
  static Vector Direction(double degrees) {
    const double angle = degrees * std::numbers::pi / 180;
    return {std::cos(angle), std::sin(angle)};
  }

  double sweep_;
  const bool isWhole_;
  Vector start_, middle_, end_;
};

}  // namespace

PixelBox Common(const PixelBox& a, const PixelBox& b) {
  const PixelBox both{std::max(a.left, b.left), std::max(a.top, b.top), std::min(a.right, b.right),
                      std::min(a.bottom, b.bottom)};
  return both.IsEmpty() ? PixelBox{} : both;
}

PixelBox Surround(const PixelBox& a, const PixelBox& b) {
  // An empty box is left out, or its zeros would stretch the result to the corner of the canvas.
  if (a.IsEmpty()) return b;
  if (b.IsEmpty()) return a;
  return {std::min(a.left, b.left), std::min(a.top, b.top), std::max(a.right, b.right), std::max(a.bottom, b.bottom)};
}

Canvas::Canvas(int width, int height) { SetSize(width, height); }

void Canvas::SetSize(int newWidth, int newHeight) {
  newWidth = std::max(newWidth, 0);
  newHeight = std::max(newHeight, 0);
  if (newWidth != width_ || newHeight != height_) {
    std::vector<std::uint32_t> old(std::size_t(newWidth) * newHeight, opaque);
    // The new pixels start as opaque black, and the part of the old picture that fits is copied
    // row by row from the top left. width_ still has to be the old one here, since it is the
    // stride of the old rows.
    old.swap(pixels_);
    for (int y = 0; y < std::min(height_, newHeight); ++y)
      std::copy_n(&old[std::size_t(y) * width_], std::min(width_, newWidth),
                  pixels_.begin() + std::size_t(y) * newWidth);
    width_ = newWidth;
    height_ = newHeight;
  }
  // Must come before Touch, which cuts to the clip box.
  ClearClip();
  Touch(0, 0, width_, height_);
}

void Canvas::SetFinestLine(int pixels) {
  finest_ = std::max(pixels, 1);
  SetPenWidth(penWidth_);
}

void Canvas::SetColour(Colour value) { ink_ = opaque | Swap(value); }

Colour Canvas::GetPixel(int x, int y) const {
  if (x < 0 || y < 0 || x >= width_ || y >= height_) return 0;
  return Swap(pixels_[std::size_t(y) * width_ + x]);
}

PixelBox Canvas::TakeTouched() { return std::exchange(touched_, {}); }

void Canvas::Touch(int left, int top, int right, int bottom) {
  const bool first = touched_.IsEmpty();
  touched_ = Surround(touched_, kdx::Common({left, top, right, bottom}, clip_));
  // The box is stored before the call, so a handler may take it at once. Further touches stay
  // silent until TakeTouched has emptied it.
  if (first && !touched_.IsEmpty() && whenTouched) whenTouched();
}

// Every pixel of every figure is written here, within the clip box.
void Canvas::FillRow(int y, int first, int last) {
  // `last` is included, while the right edge of the clip box isn't. Only the columns are held
  // here; callers must pass a `y` that lies within the clip box.
  first = std::max(first, clip_.left);
  last = std::min(last, clip_.right - 1);
  if (last < first) return;
  std::uint32_t* const begin = &pixels_[std::size_t(y) * width_ + first];
  std::uint32_t* const end = begin + (last - first + 1);
  if (mode_ == PixelMode::Copy) {
    std::fill(begin, end, ink_);
  } else if (mode_ == PixelMode::Merge) {
    for (std::uint32_t* pixel = begin; pixel != end; ++pixel) *pixel |= ink_;
  } else {
    // The top byte is left out, so that pixels stay opaque. The same figure drawn twice restores
    // the picture, provided that it writes each pixel once.
    const std::uint32_t flip = ink_ & ~opaque;
    for (std::uint32_t* pixel = begin; pixel != end; ++pixel) *pixel ^= flip;
  }
}

template <class Row>
void Canvas::FillRows(int first, int last, Row row) {
  first = std::max(first, clip_.top);
  last = std::min(last, clip_.bottom - 1);
  // Starting the wrong way round marks that nothing was drawn: if no row has pixels, left stays
  // beyond right and nothing is touched.
  int left = clip_.right;
  int right = clip_.left;
  for (int y = first; y <= last; ++y) {
    const Range range = row(y);
    if (range.last < range.first) continue;
    left = std::min(left, range.first);
    right = std::max(right, range.last);
    FillRow(y, range.first, range.last);
  }
  if (left <= right) Touch(left, first, right + 1, last + 1);
}

// The pixels of a filled convex figure that lie next to its edge.
template <class Row>
void Canvas::OutlineRows(int first, int last, Row row) {
  constexpr Range none{1, 0};
  for (int y = std::max(first, clip_.top); y <= std::min(last, clip_.bottom - 1); ++y) {
    const Range range = row(y);
    if (range.last < range.first) continue;
    // Measured from the true first row and not from the clipped one, or the clip box would get an
    // outline of its own.
    const Range above = y - first >= finest_ ? row(y - finest_) : none;
    const Range below = last - y >= finest_ ? row(y + finest_) : none;
    // Inside is what lies finest_ away from both ends and is also covered by the rows finest_
    // above and below. For a box with columns 0 to 9 and finest_ at 1, a middle row gives 1 to 8
    // and only 0 and 9 are drawn. In the top row `none` gives 1 and 0, so the whole row is drawn.
    const int inner = std::max({range.first + finest_, above.first, below.first});
    const int outer = std::min({range.last - finest_, above.last, below.last});
    if (inner > outer) {
      FillRow(y, range.first, range.last);
    } else {
      FillRow(y, range.first, inner - 1);
      FillRow(y, outer + 1, range.last);
    }
    Touch(range.first, y, range.last + 1, y + 1);
  }
}

// An even width lies above and to the left of the middle, as with a pen.
void Canvas::Spot(int x, int y) {
  // A finest_ of 2 covers x - 1 and x, and 3 covers x - 1 to x + 1.
  const int before = finest_ / 2, after = (finest_ - 1) / 2;
  Box(x - before, y - before, x + after, y + after);
}

void Canvas::HorizontalSpan(int x1, int x2, int y) { Box(x1, y - finest_ / 2, x2, y + (finest_ - 1) / 2); }
void Canvas::VerticalSpan(int x, int y1, int y2) { Box(x - finest_ / 2, y1, x + (finest_ - 1) / 2, y2); }

void Canvas::Line(int x1, int y1, int x2, int y2) {
  if (penWidth_ > 2) return WideLine(x1, y1, x2, y2);
  ThinLine(x1, y1, x2, y2);
  if (penWidth_ == 1) return;
  const bool flat = std::abs(double(x2) - x1) >= std::abs(double(y2) - y1);
  // A pen of 2 is a second thin line, shifted up for a flat line and to the left for a steep one.
  ThinLine(x1 - !flat, y1 - flat, x2 - !flat, y2 - flat);
}

void Canvas::ThinLine(int x1, int y1, int x2, int y2) {
  if (y1 == y2 || x1 == x2) return Box(x1, y1, x2, y2);
  if (y1 > y2) {
    std::swap(x1, x2);
    std::swap(y1, y2);
  }
  // Each step along the longer side has its place on the shorter one, whatever the clip box leaves of the line.
  const std::int64_t across = std::int64_t(x2) - x1;
  // In 64 bits, because the products below can outgrow an int.
  const std::int64_t down = std::int64_t(y2) - y1;
  const std::int64_t wide = std::abs(across);
  const int direction = across < 0 ? -1 : 1;
  if (wide <= down) {
    FillRows(y1, y2, [&](int y) {
      // Rounds to the nearest column. From (0, 0) to (2, 4), rows 0 to 4 give the columns 0, 1, 1,
      // 2, 2.
      const int x = x1 + direction * int((2 * wide * (y - y1) + down) / (2 * down));
      return Range{x, x};
    });
  } else {
    // Row y holds the steps whose place, rounded, is y.
    const auto firstStep = [&](std::int64_t row) {
      // The first step is a division rounded up. From (0, 0) to (6, 2), row 1 starts at 9 / 4 = 2
      // and row 2 at 21 / 4 = 5, so the rows hold 0 to 1, 2 to 4 and 5 to 6.
      return row <= 0 ? 0 : ((2 * row - 1) * wide + 2 * down - 1) / (2 * down);
    };
    FillRows(y1, y2, [&](int y) {
      const int first = int(firstStep(y - y1));
      const int last = y == y2 ? int(wide) : int(firstStep(y - y1 + 1)) - 1;
      return direction > 0 ? Range{x1 + first, x1 + last} : Range{x1 - last, x1 - first};
    });
  }
}

// The line with a disc on both ends, as one figure.
void Canvas::WideLine(int x1, int y1, int x2, int y2) {
  if (y1 > y2) {
    std::swap(x1, x2);
    std::swap(y1, y2);
  }
  const double half = penWidth_ / 2.0;
  const double shift = penWidth_ % 2 ? 0 : 0.5;  // an even pen lies between two pixels
  const double startX = x1 - shift, startY = y1 - shift, endX = x2 - shift, endY = y2 - shift;
  const double length = std::hypot(endX - startX, endY - startY);
  // A line without length gets a level direction, which avoids dividing by zero and leaves just
  // the disc.
  const double alongX = length > 0 ? (endX - startX) / length : 1;
  const double alongY = length > 0 ? (endY - startY) / length : 0;
  const double reach = half + 1;
  FillRows(Below(startY - reach), Above(endY + reach), [&](int y) {
    const double down = y - startY;
    // Within half the width of the centre line; near the ends also not beyond them, but for the discs.
    Interval body = Common(HalfPlane(-alongY, alongX * down + half), HalfPlane(alongY, half - alongX * down));
    // Rows this far from both ends can't meet a disc or an end of the body, so the strip alone
    // decides.
    if (y >= startY + reach && y <= endY - reach) return Range{Above(startX + body.first), Below(startX + body.last)};
    body = Common(body, Common(HalfPlane(alongX, alongY * down), HalfPlane(-alongX, length - alongY * down)));
    Range range{1, 0};
    if (!body.IsEmpty()) range = {Above(startX + body.first), Below(startX + body.last)};
    for (const auto& [centreX, centreY] : {std::pair{startX, startY}, std::pair{endX, endY}}) {
      // With a pen of 3 the radius is 1.4: the middle row reaches 1 pixel to each side, and the
      // rows next to it only 0.98, so one pixel. With 1.5 they would reach 1.1 and fill the
      // square.
      const double chord = HalfChord(half - 0.1, y - centreY);  // a pen of 3 pixels draws a plus, not a square
      const Range disc{Above(centreX - chord), Below(centreX + chord)};
      if (chord < 0 || disc.last < disc.first) continue;
      // Body and discs become one range, so that their common pixels are written once.
      range =
          range.last < range.first ? disc : Range{std::min(range.first, disc.first), std::max(range.last, disc.last)};
    }
    return range;
  });
}

void Canvas::Arc(int centreX, int centreY, double radius, double startAngle, double endAngle) {
  const Sector sector(startAngle, endAngle);
  // With an even pen the outer edge would fall on a pixel and add one: radius 10 and width 2 would
  // cover 9 to 11. At 10.99 it covers 9 and 10. With width 1, the limits 9.5 and 10.5 leave just
  // 10.
  const double outer = radius + penWidth_ / 2.0 - (penWidth_ % 2 ? 0 : 0.01);
  const double inner = std::max(radius - penWidth_ / 2.0, 0.0);
  const int top = std::max(Below(centreY - outer), clip_.top);
  const int bottom = std::min(Above(centreY + outer), clip_.bottom - 1);
  for (int y = top; y <= bottom; ++y) {
    // Rows count downwards, but angles turn counterclockwise, so the height is reversed for the
    // sector.
    const double up = centreY - y;
    const double outerChord = HalfChord(outer, up);
    if (outerChord < 0) continue;
    const int last = Below(outerChord);
    const double innerChord = HalfChord(inner, up);
    const int gap = innerChord < 0 ? 0 : Above(innerChord);  // the row's inner pixels that the ring leaves out
    // With a gap the row has a left and a right piece. Without one the first piece is the whole
    // row and the second is empty, so the middle isn't written twice.
    for (const Range& ring : {Range{-last, gap > 0 ? -gap : last}, Range{gap, gap > 0 ? last : gap - 1}})
      for (const Interval& part : sector.InRow(up))
        FillRow(y, centreX + std::max(ring.first, Above(part.first)), centreX + std::min(ring.last, Below(part.last)));
  }
  if (top <= bottom) Touch(Below(centreX - outer), top, Above(centreX + outer) + 1, bottom + 1);
}

void Canvas::Box(int x1, int y1, int x2, int y2) {
  if (x1 > x2) std::swap(x1, x2);
  if (y1 > y2) std::swap(y1, y2);
  FillRows(y1, y2, [&](int) { return Range{x1, x2}; });
}

void Canvas::Ellipse(int x1, int y1, int x2, int y2) {
  if (x1 > x2) std::swap(x1, x2);
  if (y1 > y2) std::swap(y1, y2);
  const double centreX = (double(x1) + x2) / 2, centreY = (double(y1) + y2) / 2;
  // Both corners belong to the figure, hence the + 1: columns 0 to 4 have their centre at 2 and a
  // half width of 2.5. Each row is measured on a circle of radius 1 and then stretched.
  const double halfWidth = (double(x2) - x1 + 1) / 2, halfHeight = (double(y2) - y1 + 1) / 2;
  FillRows(y1, y2, [&](int y) {
    const double chord = HalfChord(1, (y - centreY) / halfHeight) * halfWidth;
    return Range{Above(centreX - chord), Below(centreX + chord)};
  });
}

void Canvas::HalfEllipse(int x1, int y1, int x2, int y2, bool leftHalf) {
  const int middle = int((std::int64_t(x1) + x2) / 2);
  const PixelBox before = clip_;
  // The middle column belongs to both halves: for columns 0 to 4, the left one draws 0 to 2 and
  // the right one 2 to 4. The clip box from before is put back afterwards.
  SetClip(kdx::Common(before, leftHalf ? PixelBox{before.left, before.top, middle + 1, before.bottom}
                                       : PixelBox{middle, before.top, before.right, before.bottom}));
  Ellipse(x1, y1, x2, y2);
  clip_ = before;
}

namespace {

// How far the rounded corners push in the row `y` of a box from y1 to y2.
int CornerInset(int y, int y1, int y2, double radius) {
  // Measured from the middle of the row to the nearer edge. With a radius of 4 the first row has a
  // depth of 0.5 and a half chord of 1.94, so it is pushed in by 2; the second is pushed in by 1
  // and the third by 0.
  const double depth = std::min(double(y) - y1, double(y2) - y) + 0.5;
  return depth >= radius ? 0 : int(std::lround(radius - HalfChord(radius, radius - depth)));
}

double CornerRadius(int x1, int y1, int x2, int y2, int corner) {
  // `corner` is a diameter and can't exceed the box: 8 in a box 10 wide and 4 high gives a radius
  // of 2.
  return std::min({double(corner), double(x2) - x1 + 1, double(y2) - y1 + 1}) / 2;
}

}  // namespace

void Canvas::RoundBox(int x1, int y1, int x2, int y2, int corner) {
  if (x1 > x2) std::swap(x1, x2);
  if (y1 > y2) std::swap(y1, y2);
  const double radius = CornerRadius(x1, y1, x2, y2, corner);
  FillRows(y1, y2, [&](int y) {
    const int inset = CornerInset(y, y1, y2, radius);
    return Range{x1 + inset, x2 - inset};
  });
}

void Canvas::RoundBoxOutline(int x1, int y1, int x2, int y2, int corner) {
  if (x1 > x2) std::swap(x1, x2);
  if (y1 > y2) std::swap(y1, y2);
  const double radius = CornerRadius(x1, y1, x2, y2, corner);
  // Uses the same rows as RoundBox, so the outline lies exactly on the edge of the filled figure.
  OutlineRows(y1, y2, [&](int y) {
    const int inset = CornerInset(y, y1, y2, radius);
    return Range{x1 + inset, x2 - inset};
  });
}

void Canvas::BoxOutline(int x1, int y1, int x2, int y2) { RoundBoxOutline(x1, y1, x2, y2, 0); }

void Canvas::ConvexPolygon(std::span<const Pixel> corners) {
  if (corners.empty()) return;
  const auto [top, bottom] =
      std::minmax_element(corners.begin(), corners.end(), [](const Pixel& a, const Pixel& b) { return a.y < b.y; });
  FillRows(top->y, bottom->y, [&](int y) {
    // Since the figure is convex, the outermost crossings of its edges bound the row. For the
    // corners (0, 0), (8, 0) and (4, 4), row 2 is crossed at 6 and 2 and filled from 2 to 6. A
    // level edge has no single crossing and gives both its ends.
    double first = 1e9, last = -1e9;
    for (std::size_t i = 0; i < corners.size(); ++i) {
      const Pixel& a = corners[i];
      const Pixel& b = corners[i + 1 == corners.size() ? 0 : i + 1];
      if (y < std::min(a.y, b.y) || y > std::max(a.y, b.y)) continue;
      const double from = a.y == b.y ? a.x : a.x + (double(b.x) - a.x) * (double(y) - a.y) / (double(b.y) - a.y);
      const double to = a.y == b.y ? b.x : from;
      first = std::min({first, from, to});
      last = std::max({last, from, to});
    }
    return Range{int(std::lround(first)), int(std::lround(last))};
  });
}

void Canvas::DottedFrame(int x1, int y1, int x2, int y2) {
  if (x1 > x2) std::swap(x1, x2);
  if (y1 > y2) std::swap(y1, y2);
  // Inverts whatever the ink and the mode are, so drawing the same frame again removes it. The
  // dots are squares of finest_ pixels fixed to the canvas, not to the corner of the frame.
  const auto invert = [&](int y, int first, int last) {
    for (int x = std::max(first, clip_.left); x <= std::min(last, clip_.right - 1); ++x)
      if ((x / finest_ + y / finest_) % 2 == 0) pixels_[std::size_t(y) * width_ + x] ^= ~opaque;
  };
  for (int y = std::max(y1, clip_.top); y <= std::min(y2, clip_.bottom - 1); ++y) {
    // A narrow frame is inverted as whole rows. In one that is a single pixel wide, the two sides
    // would otherwise invert the same pixels twice and vanish.
    if (y < y1 + finest_ || y > y2 - finest_ || x2 - x1 < 2 * finest_) {
      invert(y, x1, x2);
    } else {
      invert(y, x1, x1 + finest_ - 1);
      invert(y, x2 - finest_ + 1, x2);
    }
  }
  Touch(x1, y1, x2 + 1, y2 + 1);
}

void Canvas::Scroll(int right, int down) {
  const int columns = width_ - std::abs(right);
  const int rows = height_ - std::abs(down);
  // Nothing of the picture would remain in sight, so the pixels stay until they are painted over.
  if (columns <= 0 || rows <= 0) return;
  for (int step = 0; step < rows; ++step) {
    // The order keeps rows from being overwritten before they are read: moving down by 3 in a
    // height of 10 starts with row 6 going to row 9. Within a row the two stretches may overlap,
    // which memmove allows. The bared strips keep their old pixels.
    const int to = down > 0 ? height_ - 1 - step : step;
    std::memmove(&pixels_[std::size_t(to) * width_ + std::max(right, 0)],
                 &pixels_[std::size_t(to - down) * width_ + std::max(-right, 0)], std::size_t(columns) * 4);
  }
  Touch(0, 0, width_, height_);
}

}  // namespace kdx
