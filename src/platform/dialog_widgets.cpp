// dialog_widgets.cpp: the controls that the toolkit does not have.
#include <QAbstractButton>
#include <QAbstractListModel>
#include <QImage>
#include <QListView>
#include <QMouseEvent>
#include <QPainter>
#include <algorithm>
#include <array>
#include <cmath>

#include "platform/dialog_parts.h"
#include "platform/widgets.h"

namespace kdx {
namespace {

// Provides a clickable control that shows a colour or a painted picture, and the model behind the
// dialogs' lists. Callers reach the first through FindLook, whose DrawnLook they fill in and whose
// clickedPixel the mouse events write. Lists need GiveEntries first, since SetListEntries and
// SetListColours cast the list's model to EntryModel unchecked. Entries are measured once when
// they are set, and the model then hands out that size for each row as long as there are no
// colours.
class DrawnControl : public QAbstractButton {
 public:
  explicit DrawnControl(QWidget* parent) : QAbstractButton(parent) {}
  DrawnLook look;

 protected:
  void paintEvent(QPaintEvent*) override;
  void mousePressEvent(QMouseEvent* event) override;
  void mouseDoubleClickEvent(QMouseEvent* event) override;

 private:
  void KeepPlace(const QMouseEvent& event) {
    // The toolkit counts in logical units, the painter's canvas in device pixels: at a ratio of
    // 1.5 a click at (10, 20) is kept as (15, 30).
    const QPointF at = event.position() * devicePixelRatioF();
    look.clickedPixel = {int(at.x()), int(at.y())};
  }
};

void DrawnControl::paintEvent(QPaintEvent*) {
  QPainter out(this);
  if (look.painter) {
    const double ratio = devicePixelRatioF();
    // In device pixels, so that the picture stays sharp: 100 units at a ratio of 1.5 make 150
    // pixels.
    Canvas canvas(int(std::lround(width() * ratio)), int(std::lround(height() * ratio)));
    canvas.SetFinestLine(int(std::lround(ratio)));
    {
      const WidgetPainting painting;
      look.painter(canvas);
    }
    // The image borrows the canvas's pixels without copying them, so the canvas has to live until
    // drawImage is done.
    QImage image(reinterpret_cast<const uchar*>(canvas.Data()), canvas.Width(), canvas.Height(), QImage::Format_RGB32);
    image.setDevicePixelRatio(ratio);
    out.drawImage(0, 0, image);
  } else {
    out.setBrush(isEnabled() ? ToolkitColour(look.colour) : QColor(Qt::lightGray));
    // One less than the size, because the outline is drawn a pixel beyond the rectangle's width
    // and height.
    out.drawRect(0, 0, width() - 1, height() - 1);
    if (look.framed) {
      out.setBrush(Qt::NoBrush);
      out.setPen(QPen(Qt::white, 2));
      out.drawRect(2, 2, width() - 4, height() - 4);
    }
  }
  if (hasFocus() && !look.painter) {
    out.setBrush(Qt::NoBrush);
    out.setPen(QPen(palette().highlight(), 2));
    out.drawRect(1, 1, width() - 2, height() - 2);
  }
}

void DrawnControl::mousePressEvent(QMouseEvent* event) {
  // Before the button hears of the press, so that its handlers already find the new place.
  KeepPlace(*event);
  QAbstractButton::mousePressEvent(event);
}

// The base class is left out, as it would treat this as another press: a double click gives one
// click and one call of doubleClicked.
void DrawnControl::mouseDoubleClickEvent(QMouseEvent* event) {
  KeepPlace(*event);
  if (event->button() == Qt::LeftButton && look.doubleClicked) look.doubleClicked();
}

class EntryModel : public QAbstractListModel {
 public:
  using QAbstractListModel::QAbstractListModel;

  // The reset makes the views drop their selection and current entry. Colours stay as they were.
  void SetEntries(std::vector<QString> value, QSize size) {
    beginResetModel();
    entries_ = std::move(value);
    entrySize_ = size;
    endResetModel();
  }

  // Colours belong to entries by their place; entries beyond the last colour get no swatch.
  void SetColours(const std::vector<Colour>& value) {
    beginResetModel();
    colours_ = value;
    endResetModel();
  }

  int rowCount(const QModelIndex& = {}) const override { return int(entries_.size()); }

  QVariant data(const QModelIndex& index, int role) const override {
    // An invalid index has row -1, which becomes a huge number here and fails the next test.
    const size_t row = size_t(index.row());
    if (row >= entries_.size()) return {};
    if (role == Qt::DisplayRole) return entries_[row];
    if (role == Qt::DecorationRole && row < colours_.size()) return Swatch(colours_[row]);
    // With colours the list measures each entry itself, as the swatch needs room that entrySize_
    // does not include.
    if (role == Qt::SizeHintRole && colours_.empty()) return entrySize_;
    return {};
  }

 private:
  // Without a picture of its own for chosen entries the toolkit would tint it.
  QIcon Swatch(Colour colour) const {
    // The cast relies on the parent that GiveEntries passes.
    QPixmap picture(static_cast<QListView*>(QObject::parent())->iconSize());
    picture.fill(ToolkitColour(colour));
    QIcon icon(picture);
    icon.addPixmap(picture, QIcon::Selected);
    return icon;
  }

  std::vector<QString> entries_;
  std::vector<Colour> colours_;
  QSize entrySize_;
};

EntryModel& Model(QListView& list) { return static_cast<EntryModel&>(*list.model()); }

// Of their letters one by one: to lay out thousands of texts takes long.
double WidestOf(const std::vector<QString>& texts, const QFontMetricsF& metrics) {
  std::array<double, 128> latin;
  for (std::size_t letter = 0; letter < latin.size(); ++letter)
    latin[letter] = metrics.horizontalAdvance(QChar(char16_t(letter)));
  double widest = 0;
  for (const QString& text : texts) {
    double width = 0;
    for (const QChar letter : text)
      width += letter.unicode() < latin.size() ? latin[letter.unicode()] : metrics.horizontalAdvance(letter);
    widest = std::max(widest, width);
  }
  return widest;
}

// Wide enough for every entry. Several columns share the width of the list.
QSize EntrySize(const QListView& list, const std::vector<QString>& entries) {
  const QFontMetrics metrics = list.fontMetrics();
  int width = int(std::ceil(WidestOf(entries, QFontMetricsF(list.font()))));
  width += 10;
  if (list.isWrapping()) {
    const int whole = list.minimumWidth() - 2 * list.frameWidth() - 2;
    // Widens the entries until the columns fill the list. With whole 296, width 90 and spacing 2,
    // 296 / 94 gives 3 columns of 296 / 3 - 4 = 94. An entry wider than the list still counts as
    // one column, and keeps its width.
    width = std::max(width, whole / std::max(whole / (width + 2 * list.spacing()), 1) - 2 * list.spacing());
  }
  return {width, metrics.height() + 2};
}

}  // namespace

QWidget* NewDrawnControl(QWidget* parent) { return new DrawnControl(parent); }

// The look lives inside the widget and is gone with it. Writing to it repaints nothing by itself.
DrawnLook* FindLook(QWidget* widget) {
  auto* drawn = dynamic_cast<DrawnControl*>(widget);
  return drawn ? &drawn->look : nullptr;
}

// The list is the model's parent, so it deletes the model with itself.
void GiveEntries(QListView& list) { list.setModel(new EntryModel(&list)); }

void SetListEntries(QListView& list, const std::vector<std::string>& entries) {
  std::vector<QString> texts;
  texts.reserve(entries.size());
  for (const std::string& entry : entries) texts.push_back(ToToolkit(entry));
  // Measured before the texts are moved away, and with the present font and minimum width: after a
  // change of either the entries have to be set again.
  const QSize size = EntrySize(list, texts);
  Model(list).SetEntries(std::move(texts), size);
}

void SetListColours(QListView& list, const std::vector<Colour>& colours) { Model(list).SetColours(colours); }

}  // namespace kdx
