// status_bar.cpp: the bar below the board windows: the current layer and three fields of text.
#include <QComboBox>
#include <QElapsedTimer>
#include <QHBoxLayout>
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

// A line of text that never asks for another layout: the percentage changes a thousand times in one phase.
class Field : public QWidget {
 public:
  Field(int width, Qt::Alignment alignment) : alignment_(alignment) { setMinimumWidth(width); }

  void SetText(std::string_view value) {
    if (value == text_) return;
    text_ = value;
    update();
  }
  const std::string& GetText() const { return text_; }

 protected:
  void paintEvent(QPaintEvent*) override {
    QPainter painter(this);
    painter.setPen(palette().color(QPalette::WindowText));
    painter.drawText(rect(), alignment_, fontMetrics().elidedText(ToToolkit(text_), Qt::ElideRight, width()));
  }

 private:
  std::string text_;
  Qt::Alignment alignment_;
};

class StatusBar : public QWidget {
 public:
  StatusBar() {
    auto* const row = new QHBoxLayout(this);
    row->setContentsMargins(6, 4, 10, 4);
    row->setSpacing(8);
    layers = new QComboBox;
    layers->setFocusPolicy(Qt::NoFocus);
    layers->setMinimumWidth(170);
    layers->setMaxVisibleItems(34);
    row->addWidget(swatch = new Swatch);
    row->addWidget(layers);
    row->addWidget(fields[0] = new Field(180, Qt::AlignLeft | Qt::AlignVCenter), 1);
    row->addWidget(fields[1] = new Field(160, Qt::AlignLeft | Qt::AlignVCenter), 3);
    row->addWidget(fields[2] = new Field(60, Qt::AlignRight | Qt::AlignVCenter));
    QObject::connect(layers, &QComboBox::activated, this, [](int index) {
      InputEvent chosen;
      chosen.kind = InputEvent::Layer;
      chosen.key = index;
      ReceiveInput(chosen);
    });
  }

  Swatch* swatch;
  QComboBox* layers;
  Field* fields[3];

 protected:
  void paintEvent(QPaintEvent*) override {
    QPainter painter(this);
    painter.setPen(palette().color(QPalette::Mid));
    painter.drawLine(0, 0, width(), 0);
  }
};

QPointer<StatusBar> bar;

}  // namespace

QWidget* NewStatusBar() { return bar = new StatusBar; }

void SetStatusText(int field, std::string_view text) {
  if (bar && field >= 1 && field <= 3) bar->fields[field - 1]->SetText(text);
}

std::string GetStatusText(int field) {
  return bar && field >= 1 && field <= 3 ? bar->fields[field - 1]->GetText() : std::string();
}

void SetStatusLayers(const std::vector<std::string>& names) {
  bar->layers->clear();
  for (const std::string& name : names) bar->layers->addItem(ToToolkit(name));
  bar->layers->setCurrentIndex(-1);
}

void SelectStatusLayer(int index, Colour colour) {
  if (!bar) return;
  bar->layers->setCurrentIndex(index);
  bar->swatch->colour = index < 0 ? QColor() : ToolkitColour(colour);
  bar->swatch->update();
}

void ShowStatusBar(bool show) { bar->setVisible(show); }
bool IsStatusBarShown() { return bar && !bar->isHidden(); }

void RepaintStatusBar() {
  constexpr int enough = 40;  // milliseconds; nobody reads faster
  static QElapsedTimer last;
  if (!bar || (last.isValid() && last.elapsed() < enough)) return;
  bar->repaint();
  last.start();
}

}  // namespace kdx
