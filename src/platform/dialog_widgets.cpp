// dialog_widgets.cpp: the controls that the toolkit does not have.
#include <QImage>
#include <QMouseEvent>
#include <QPainter>

#include "platform/dialog_parts.h"

namespace kdx {
namespace {

QColor ToToolkit(Colour colour) { return QColor(colour & 255, colour >> 8 & 255, colour >> 16 & 255); }

}  // namespace

void DrawnControl::paintEvent(QPaintEvent*) {
  QPainter out(this);
  if (painter) {
    Canvas canvas(width(), height());
    painter(canvas);
    out.drawImage(0, 0, QImage(reinterpret_cast<const uchar*>(canvas.Data()), width(), height(), QImage::Format_RGB32));
  } else {
    out.setBrush(isEnabled() ? ToToolkit(colour) : QColor(Qt::lightGray));
    out.drawRect(0, 0, width() - 1, height() - 1);
    if (framed) {
      out.setBrush(Qt::NoBrush);
      out.setPen(QPen(Qt::white, 2));
      out.drawRect(2, 2, width() - 4, height() - 4);
    }
  }
  if (hasFocus() && !painter) {
    out.setBrush(Qt::NoBrush);
    out.setPen(QPen(palette().highlight(), 2));
    out.drawRect(1, 1, width() - 2, height() - 2);
  }
}

void DrawnControl::mousePressEvent(QMouseEvent* event) {
  clickedPixel = {int(event->position().x()), int(event->position().y())};
  QAbstractButton::mousePressEvent(event);
}

void DrawnControl::mouseDoubleClickEvent(QMouseEvent* event) {
  clickedPixel = {int(event->position().x()), int(event->position().y())};
  if (event->button() == Qt::LeftButton && doubleClicked) doubleClicked();
}

void EntryModel::SetEntries(std::vector<QString> value) {
  beginResetModel();
  entries = std::move(value);
  endResetModel();
}

void EntryModel::SetColours(std::vector<Colour> value) {
  beginResetModel();
  colours = std::move(value);
  endResetModel();
}

QVariant EntryModel::data(const QModelIndex& index, int role) const {
  const size_t row = size_t(index.row());
  if (row >= entries.size()) return {};
  if (role == Qt::DisplayRole) return entries[row];
  if (role == Qt::DecorationRole && row < colours.size()) return ToToolkit(colours[row]);
  return {};
}

}  // namespace kdx
