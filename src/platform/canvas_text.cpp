// canvas_text.cpp: texts on the canvas, set in the program's font.
#include <QFont>
#include <QFontMetrics>
#include <QGuiApplication>
#include <QImage>
#include <QPainter>
#include <algorithm>
#include <cmath>
#include <map>
#include <unordered_map>
#include <utility>

#include "platform/widgets.h"

namespace kdx {

namespace {

// Sets one line of UTF-8 text through Qt into 8-bit coverage maps, then mixes these into the
// canvas's own pixels. Draw keeps the maps by height, pixel ratio and text, so TextSize and Text
// share one rendering, and a changed ratio leads to new maps instead of stale ones. Text places
// the map around its centre, clips it and reports the area through Touch.
double pixelRatio = 0;  // not known before a board was shown

// A text as it was last drawn: how much each pixel is covered by the letters, and by them with an edge around.
// Boards repeat their pad numbers and net names.
struct DrawnText {
  QImage letters, edged;
};

int EdgeWidth() { return std::max(1, int(std::lround(Canvas::PixelRatio()))); }

// Small letters are all smooth edges; more than half covered is as good as covered.
uchar Darker(uchar covered) { return uchar(std::min(covered * 5 / 3, 255)); }

// Each pixel takes the strongest coverage in the square reaching `by` pixels to every side. The
// letters passed in were darkened already, so the edge gets denser than they are: 60 became 100
// there and becomes 166 here.
QImage Widened(const QImage& letters, int by) {
  QImage edged(letters.size(), letters.format());
  for (int y = 0; y < letters.height(); ++y)
    for (int x = 0; x < letters.width(); ++x) {
      uchar most = 0;
      for (int row = std::max(y - by, 0); row <= std::min(y + by, letters.height() - 1); ++row)
        for (int column = std::max(x - by, 0); column <= std::min(x + by, letters.width() - 1); ++column)
          most = std::max(most, letters.constScanLine(row)[column]);
      edged.scanLine(y)[x] = Darker(most);
    }
  return edged;
}

// Without the empty rows above and below.
QImage Trimmed(const QImage& letters) {
  const auto isEmpty = [&](int y) {
    const uchar* row = letters.constScanLine(y);
    return std::all_of(row, row + letters.width(), [](uchar covered) { return covered == 0; });
  };
  // Both loops stop at one remaining row, so a blank text still yields an image.
  int top = 0, bottom = letters.height();
  while (top < bottom - 1 && isEmpty(top)) ++top;
  while (bottom > top + 1 && isEmpty(bottom - 1)) --bottom;
  const int edge = EdgeWidth();
  // The rectangle may reach beyond the image; QImage::copy fills such rows with 0, which leaves
  // Widened room above and below.
  return letters.copy(0, top - edge, letters.width(), bottom - top + 2 * edge);
}

// Names come again at each repaint. Whole lines, as those of a placer at work, hardly ever do.
const DrawnText& Draw(std::string_view text, int height) {
  constexpr std::size_t longestName = 40;
  static std::map<std::pair<int, double>, std::unordered_map<std::string, DrawnText>> drawnInHeight;
  static DrawnText line;
  auto& drawn = drawnInHeight[{height, Canvas::PixelRatio()}];
  // Clearing frees earlier entries, and the next long text overwrites `line`: a returned reference
  // is good only until the next call.
  if (drawn.size() > 4096) drawn.clear();
  // The limit counts bytes, not characters. Resetting `line` makes its images null, so a long text
  // is rendered at every call.
  DrawnText& known = text.size() > longestName ? line = {} : drawn[std::string(text)];
  if (known.letters.isNull()) {
    const QString line = QString::fromUtf8(text.data(), qsizetype(text.size()));
    QFont font = QGuiApplication::font();
    font.setPixelSize(int(height * Canvas::PixelRatio()));
    const QFontMetrics metrics(font);
    const int edge = EdgeWidth();
    // The margin at both sides gives the edge its room; an empty text still gets a column of its
    // own.
    QImage image(std::max(1, metrics.horizontalAdvance(line)) + 2 * edge, metrics.height(), QImage::Format_Grayscale8);
    image.fill(0);
    QPainter painter(&image);
    painter.setFont(font);
    painter.setPen(Qt::white);
    painter.drawText(edge, metrics.ascent(), line);
    // The painter must let go of the image before its rows are changed directly.
    painter.end();
    for (int y = 0; y < image.height(); ++y)
      std::transform(image.scanLine(y), image.scanLine(y) + image.width(), image.scanLine(y), Darker);
    known.letters = Trimmed(image);
    // Made from the trimmed letters, so both images have the same size and Text can index them
    // alike.
    known.edged = Widened(known.letters, edge);
  }
  return known;
}

// Coverage 0 keeps `below`, 255 gives `ink` exactly. The differences are signed because ink may be
// darker: from 200 to 0 at 128 gives 200 - 100 = 100.
std::uint32_t Blend(std::uint32_t below, std::uint32_t ink, int coverage) {
  std::uint32_t mixed = 0xff000000;
  for (int shift = 0; shift < 24; shift += 8) {
    const int from = below >> shift & 255, to = ink >> shift & 255;
    mixed |= std::uint32_t(from + (to - from) * coverage / 255) << shift;
  }
  return mixed;
}

}  // namespace

double Canvas::PixelRatio() { return pixelRatio > 0 ? pixelRatio : qGuiApp ? qGuiApp->devicePixelRatio() : 1; }
void SetPixelRatio(double value) { pixelRatio = value; }

Pixel Canvas::TextSize(std::string_view text) const {
  const QImage& image = Draw(text, textHeight_).letters;
  return {image.width(), image.height()};
}

void Canvas::Text(int centreX, int centreY, std::string_view text, std::optional<Colour> edge) {
  if (text.empty()) return;
  const auto& [letters, edged] = Draw(text, textHeight_);
  const int left = centreX - letters.width() / 2, top = centreY - letters.height() / 2;
  // The rows below are indexed without further checks, so they rely on this cut to stay inside
  // both canvas and images.
  const PixelBox area = Common({left, top, left + letters.width(), top + letters.height()}, clip_);
  if (area.IsEmpty()) return;
  const std::uint32_t ink = ink_;
  if (edge) SetColour(*edge);
  // SetColour was borrowed to turn the edge colour into ink; this takes the result and puts the
  // current ink back.
  const std::uint32_t edgeInk = std::exchange(ink_, ink);
  for (int y = area.top; y < area.bottom; ++y) {
    const uchar* coverage = letters.constScanLine(y - top);
    const uchar* around = edged.constScanLine(y - top);
    std::uint32_t* row = &pixels_[std::size_t(y) * width_];
    for (int x = area.left; x < area.right; ++x) {
      const int covered = coverage[x - left];
      if (mode_ == PixelMode::Copy) {
        // The edge goes first, so that the smooth rims of the letters mix with it and not with the
        // background.
        if (edge && around[x - left]) row[x] = Blend(row[x], edgeInk, around[x - left]);
        if (covered) row[x] = Blend(row[x], ink_, covered);
      } else if (covered > 127) {
        // Xor can't restore mixed colours, so pixels are set whole or not at all. The mask keeps
        // the top byte at 0xff.
        row[x] = mode_ == PixelMode::Xor ? row[x] ^ (ink_ & 0xffffff) : row[x] | ink_;
      }
    }
  }
  Touch(area.left, area.top, area.right, area.bottom);
}

}  // namespace kdx
