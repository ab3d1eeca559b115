// canvas_text.cpp: texts on the canvas, set in the program's font.
#include <QFont>
#include <QFontMetrics>
#include <QGuiApplication>
#include <QImage>
#include <QPainter>
#include <map>
#include <unordered_map>

#include "platform/canvas.h"

namespace kdx {

namespace {

// A text as it was last drawn: how much each pixel is covered. Boards repeat their pad numbers and net names.
const QImage& Coverage(std::string_view text, int height) {
  static std::map<int, std::unordered_map<std::string, QImage>> drawnInHeight;
  auto& drawn = drawnInHeight[height];
  if (drawn.size() > 4096) drawn.clear();
  QImage& image = drawn[std::string(text)];
  if (image.isNull()) {
    const QString line = QString::fromUtf8(text.data(), qsizetype(text.size()));
    QFont font = QGuiApplication::font();
    font.setPixelSize(int(height * Canvas::PixelRatio()));
    const QFontMetrics metrics(font);
    image = QImage(std::max(1, metrics.horizontalAdvance(line) + 2), metrics.height(), QImage::Format_Grayscale8);
    image.fill(0);
    QPainter painter(&image);
    painter.setFont(font);
    painter.setPen(Qt::white);
    painter.drawText(1, metrics.ascent(), line);
  }
  return image;
}

std::uint32_t Blend(std::uint32_t below, std::uint32_t ink, int coverage) {
  std::uint32_t mixed = 0xff000000;
  for (int shift = 0; shift < 24; shift += 8) {
    const int from = below >> shift & 255, to = ink >> shift & 255;
    mixed |= std::uint32_t(from + (to - from) * coverage / 255) << shift;
  }
  return mixed;
}

}  // namespace

double Canvas::PixelRatio() { return qGuiApp ? qGuiApp->devicePixelRatio() : 1; }

Pixel Canvas::TextSize(std::string_view text) const {
  const QImage& image = Coverage(text, textHeight_);
  return {image.width(), image.height()};
}

void Canvas::Text(int centreX, int centreY, std::string_view text, std::optional<Colour> paper) {
  if (text.empty()) return;
  const QImage& image = Coverage(text, textHeight_);
  const int left = centreX - image.width() / 2, top = centreY - image.height() / 2;
  const PixelBox area = Common({left, top, left + image.width(), top + image.height()}, clip_);
  if (area.IsEmpty()) return;
  if (paper) {
    const std::uint32_t before = ink_;
    SetColour(*paper);
    Box(area.left, area.top, area.right - 1, area.bottom - 1);
    ink_ = before;
  }
  for (int y = area.top; y < area.bottom; ++y) {
    const uchar* coverage = image.constScanLine(y - top);
    std::uint32_t* row = &pixels_[std::size_t(y) * width_];
    for (int x = area.left; x < area.right; ++x) {
      const int covered = coverage[x - left];
      if (mode_ == PixelMode::Copy)
        row[x] = covered ? Blend(row[x], ink_, covered) : row[x];
      else if (covered > 127)
        row[x] = mode_ == PixelMode::Xor ? row[x] ^ (ink_ & 0xffffff) : row[x] | ink_;
    }
  }
  Touch(area.left, area.top, area.right, area.bottom);
}

}  // namespace kdx
