// tool_box.cpp: the rows of picture buttons below the menu bar.
#include <QCursor>
#include <QEvent>
#include <QPainter>
#include <QPointer>
#include <QToolButton>
#include <QToolTip>

#include "platform/widgets.h"

namespace kdx {

namespace {

// Shows picture buttons in rows that wrap with the width, and reports presses and pointing through
// the frame's event slots. The free functions at the end forward to the one widget that NewToolBox
// made last; all but IsToolBoxShown need it to exist. A button carries its command number as a
// property, set in SetButtons and read again by Enable and the event filter.
constexpr int cell = 30, gap = 2, border = 4, pictureSize = 22;

class ToolBox : public QWidget {
 public:
  explicit ToolBox(const FrameEvents& events) : events_(events) {
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
    setFocusPolicy(Qt::NoFocus);
  }

  void SetButtons(const std::vector<ToolButton>& wanted) {
    qDeleteAll(buttons_);
    buttons_.clear();
    for (const ToolButton& tool : wanted) {
      auto* const button = new QToolButton(this);
      button->setIcon(ToolPicture(tool.picture));
      button->setIconSize({pictureSize, pictureSize});
      button->setAutoRaise(true);
      button->setCheckable(true);
      button->setFocusPolicy(Qt::NoFocus);
      button->setObjectName(ToToolkit(tool.picture));
      button->setProperty("command", tool.command);
      button->installEventFilter(this);
      connect(button, &QToolButton::clicked, this, [this, button, command = tool.command](bool down) {
        // A click on a button that is still down only releases it.
        if (!down) return;
        // The toolkit has already switched the button when this runs, so `down` is its new state.
        // Release lets go of this button too, hence the setChecked after it.
        Release();
        button->setChecked(true);
        PostWhenFree([this, command] { Call(events_.toolPressed, command); });
      });
      button->show();
      buttons_.push_back(button);
    }
    Arrange();
  }

  void Enable(const std::function<bool(int)>& works) {
    for (QToolButton* button : buttons_) button->setEnabled(works(button->property("command").toInt()));
  }

  void Release() {
    for (QToolButton* button : buttons_) button->setChecked(false);
  }

 protected:
  void resizeEvent(QResizeEvent*) override { Arrange(); }

  void paintEvent(QPaintEvent*) override {
    QPainter painter(this);
    painter.setPen(palette().color(QPalette::Mid));
    painter.drawLine(0, height() - 1, width(), height() - 1);
  }

  bool eventFilter(QObject* button, QEvent* event) override {
    // Enter and Leave are only watched: the filter returns false for them, so the button still
    // gets them for its own highlight. The tool tip alone is swallowed.
    if ((event->type() == QEvent::Enter || event->type() == QEvent::Leave) && events_.toolPointed)
      events_.toolPointed(event->type() == QEvent::Enter ? button->property("command").toInt() : 0);
    if (event->type() != QEvent::ToolTip) return false;
    QToolTip::showText(QCursor::pos(), ToToolkit(GetStatusText(1)), static_cast<QWidget*>(button));  // what it does
    return true;
  }

 private:
  void Arrange() {
    // n columns need n cells but only n - 1 gaps, so one gap is added before dividing. At a width
    // of 200: (200 - 8 + 2) / 32 = 6. At least 1 keeps the divisions below valid.
    const int columns = std::max(1, (width() - 2 * border + gap) / (cell + gap));
    for (int i = 0; i < int(buttons_.size()); ++i)
      buttons_[i]->setGeometry(border + i % columns * (cell + gap), border + i / columns * (cell + gap), cell, cell);
    const int rows = std::max(1, (int(buttons_.size()) + columns - 1) / columns);
    // 8 buttons in 6 columns make 2 rows and a height of 8 + 64 - 2 + 1 = 71; the last pixel is
    // for the line of paintEvent. The height has no part in the columns, so the resize that this
    // may cause settles at once.
    setFixedHeight(2 * border + rows * (cell + gap) - gap + 1);
  }

  // A reference: the FrameEvents given to NewToolBox must outlive the widget.
  const FrameEvents& events_;
  std::vector<QToolButton*> buttons_;
};

// Becomes null by itself when the widget is destroyed, which IsToolBoxShown relies on.
QPointer<ToolBox> toolBox;

}  // namespace

QWidget* NewToolBox(const FrameEvents& events) { return toolBox = new ToolBox(events); }

void SetToolButtons(const std::vector<ToolButton>& buttons) { toolBox->SetButtons(buttons); }
void EnableTools(const std::function<bool(int command)>& works) { toolBox->Enable(works); }
void ReleaseToolButtons() { toolBox->Release(); }
void ShowToolBox(bool show) { toolBox->setVisible(show); }
bool IsToolBoxShown() { return toolBox && !toolBox->isHidden(); }

}  // namespace kdx
