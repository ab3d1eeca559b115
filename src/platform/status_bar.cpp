// status_bar.cpp: the bar below the board windows: the current layer and three fields of text.
#include <QComboBox>
#include <QHBoxLayout>
#include <QLabel>
#include <QPainter>
#include <QPointer>

#include "platform/widgets.h"

namespace kdx {

namespace {

class Swatch : public QWidget {
 public:
  Swatch() { setFixedSize(18, 18); }
  QColor colour;

 protected:
  void paintEvent(QPaintEvent*) override {
    if (!colour.isValid()) return;
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(palette().color(QPalette::Mid));
    painter.setBrush(isEnabled() ? colour : colour.lighter(130));
    painter.drawRoundedRect(QRectF(rect()).adjusted(0.5, 0.5, -0.5, -0.5), 3, 3);
  }
};

class StatusBar : public QWidget {
 public:
  explicit StatusBar(const FrameEvents& events) {
    auto* const row = new QHBoxLayout(this);
    row->setContentsMargins(6, 4, 10, 4);
    row->setSpacing(8);
    layers = new QComboBox;
    layers->setFocusPolicy(Qt::NoFocus);
    layers->setMinimumWidth(170);
    layers->setMaxVisibleItems(34);
    row->addWidget(swatch = new Swatch);
    row->addWidget(layers);
    for (QLabel*& field : fields) {
      row->addWidget(field = new QLabel, &field == &fields[1] ? 1 : 0);
      field->setTextFormat(Qt::PlainText);
      field->setSizePolicy(&field == &fields[1] ? QSizePolicy::Ignored : QSizePolicy::Preferred, QSizePolicy::Preferred);
    }
    fields[0]->setMinimumWidth(230);
    fields[2]->setMinimumWidth(60);
    fields[2]->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
    QObject::connect(layers, &QComboBox::activated, this, [&events](int index) {
      if (events.layerChosen) events.layerChosen(index);
      FocusFrame();
    });
  }

  Swatch* swatch;
  QComboBox* layers;
  QLabel* fields[3];

 protected:
  void paintEvent(QPaintEvent*) override {
    QPainter painter(this);
    painter.setPen(palette().color(QPalette::Mid));
    painter.drawLine(0, 0, width(), 0);
  }
};

QPointer<StatusBar> bar;

}  // namespace

QWidget* NewStatusBar(const FrameEvents& events) { return bar = new StatusBar(events); }

void SetStatusText(int field, std::string_view text) {
  if (bar && field >= 1 && field <= 3) bar->fields[field - 1]->setText(ToToolkit(text));
}

std::string GetStatusText(int field) {
  return bar && field >= 1 && field <= 3 ? FromToolkit(bar->fields[field - 1]->text()) : std::string();
}

void SetStatusLayers(const std::vector<std::string>& names) {
  bar->layers->clear();
  for (const std::string& name : names) bar->layers->addItem(ToToolkit(name));
  bar->layers->setCurrentIndex(-1);
}

void SelectStatusLayer(int index, Colour colour) {
  if (!bar) return;
  bar->layers->setCurrentIndex(index);
  bar->swatch->colour = index < 0 ? QColor() : QColor(colour & 255, colour >> 8 & 255, colour >> 16 & 255);
  bar->swatch->update();
}

void EnableStatusBar(bool enable) { bar->setEnabled(enable); }
void ShowStatusBar(bool show) { bar->setVisible(show); }
bool IsStatusBarShown() { return bar && !bar->isHidden(); }
void RepaintStatusBar() {
  if (bar) bar->repaint();
}

}  // namespace kdx
