// status_bar.cpp: the bar below the board windows: the current layer and three fields of text.
#include <QComboBox>
#include <QElapsedTimer>
#include <QHBoxLayout>
#include <QPainter>
#include <QPointer>

#include "platform/widgets.h"

namespace kdx {

namespace {

// Builds one row of colour swatch, layer list and text fields, which the program reaches through
// free functions that share the pointer `bar`. The text setters store a value and queue a repaint
// only when it differs, while RepaintStatusBar paints at once, for work that does not return to
// the event loop. A layer picked by the user goes out as an InputEvent; SelectStatusLayer shows
// the program's own choice. NewStatusBar has to run before SetStatusLayers and ShowStatusBar.
class Swatch : public QWidget {
 public:
  Swatch() { setFixedSize(18, 18); }
  QColor colour;

 protected:
  void paintEvent(QPaintEvent*) override {
    // The colour is invalid until a layer is selected, and then nothing is drawn.
    if (!colour.isValid()) return;
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(palette().color(QPalette::Mid));
    painter.setBrush(isEnabled() ? colour : colour.lighter(130));
    // Half a pixel inwards puts the middle of the one-pixel outline at 0.5 and 17.5, so that it
    // covers whole pixels.
    painter.drawRoundedRect(QRectF(rect()).adjusted(0.5, 0.5, -0.5, -0.5), 3, 3);
  }
};

// A line of text that never asks for another layout: the percentage changes a thousand times in one phase.
class Field : public QWidget {
 public:
  explicit Field(int width) { setMinimumWidth(width); }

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
    painter.drawText(rect(), Qt::AlignRight | Qt::AlignVCenter, ToToolkit(text_));
  }

 private:
  std::string text_;
};

// The two texts beside each other. A long first one, such as the hint for a tool, pushes the second one to the right.
class Texts : public QWidget {
 public:
  Texts() { setMinimumWidth(340); }

  void SetText(int field, std::string_view value) {
    if (value == texts_[field]) return;
    texts_[field] = value;
    update();
  }
  const std::string& GetText(int field) const { return texts_[field]; }

 protected:
  void paintEvent(QPaintEvent*) override {
    constexpr int apart = 16;
    QPainter painter(this);
    painter.setPen(palette().color(QPalette::WindowText));
    int left = 0;
    for (const std::string& text : texts_) {
      const QString shown = fontMetrics().elidedText(ToToolkit(text), Qt::ElideRight, width() - left);
      painter.drawText(rect().adjusted(left, 0, 0, 0), Qt::AlignLeft | Qt::AlignVCenter, shown);
      // The second text starts at a quarter of the width unless the first needs more. At a width
      // of 400, a first text of 50 pixels puts it at 100, and one of 200 puts it at 216.
      left = std::max(width() / 4, fontMetrics().horizontalAdvance(shown) + apart);
    }
  }

 private:
  std::string texts_[2];
};

class StatusBar : public QWidget {
 public:
  StatusBar() {
    auto* const row = new QHBoxLayout(this);
    row->setContentsMargins(6, 4, 10, 4);
    row->setSpacing(8);
    layers = new QComboBox;
    // The keyboard focus stays where it was when the user clicks the list.
    layers->setFocusPolicy(Qt::NoFocus);
    layers->setMinimumWidth(170);
    layers->setMaxVisibleItems(34);
    row->addWidget(swatch = new Swatch);
    row->addWidget(layers);
    row->addWidget(texts = new Texts, 1);
    row->addWidget(percentage = new Field(60));
    // activated comes only from the user's choice, so setCurrentIndex in SelectStatusLayer does
    // not send an event back.
    QObject::connect(layers, &QComboBox::activated, this, [](int index) {
      InputEvent chosen;
      chosen.kind = InputEvent::Layer;
      chosen.key = index;
      ReceiveInput(chosen);
    });
  }

  Swatch* swatch;
  QComboBox* layers;
  Texts* texts;
  Field* percentage;

 protected:
  void paintEvent(QPaintEvent*) override {
    QPainter painter(this);
    painter.setPen(palette().color(QPalette::Mid));
    painter.drawLine(0, 0, width(), 0);
  }
};

// Becomes null by itself when the widget is deleted, which is what the checks below look for.
QPointer<StatusBar> bar;

}  // namespace

QWidget* NewStatusBar() { return bar = new StatusBar; }

void SetStatusText(int field, std::string_view text) {
  if (!bar || field < 1 || field > 3) return;
  field == 3 ? bar->percentage->SetText(text) : bar->texts->SetText(field - 1, text);
}

std::string GetStatusText(int field) {
  if (!bar || field < 1 || field > 3) return "";
  return field == 3 ? bar->percentage->GetText() : bar->texts->GetText(field - 1);
}

void SetStatusLayers(const std::vector<std::string>& names) {
  bar->layers->clear();
  for (const std::string& name : names) bar->layers->addItem(ToToolkit(name));
  // The first item added to an empty list becomes the current one; this leaves none chosen until
  // SelectStatusLayer is called.
  bar->layers->setCurrentIndex(-1);
}

void SelectStatusLayer(int index, Colour colour) {
  if (!bar) return;
  bar->layers->setCurrentIndex(index);
  bar->swatch->colour = index < 0 ? QColor() : ToolkitColour(colour);
  bar->swatch->update();
}

void ShowStatusBar(bool show) { bar->setVisible(show); }
// isHidden tells whether the bar itself was hidden, even while its window is not on the screen.
bool IsStatusBarShown() { return bar && !bar->isHidden(); }

void RepaintStatusBar() {
  constexpr int enough = 40;  // milliseconds; nobody reads faster
  static QElapsedTimer last;
  // The first call paints, as the timer is not valid yet. A text whose repaint is skipped here
  // still has its queued update.
  if (!bar || (last.isValid() && last.elapsed() < enough)) return;
  bar->repaint();
  last.start();
}

}  // namespace kdx
