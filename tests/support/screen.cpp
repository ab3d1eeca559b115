// screen.cpp: posts toolkit events as the desktop would.
#include "support/screen.h"

#include <gtest/gtest.h>

#include <QApplication>
#include <QCloseEvent>
#include <QComboBox>
#include <QKeyEvent>
#include <QMainWindow>
#include <QMenuBar>
#include <QMouseEvent>
#include <QPointer>
#include <QTimer>
#include <QToolButton>
#include <memory>

#include "common/value_scope.h"
#include "platform/widgets.h"

namespace kdx {

namespace {

Qt::KeyboardModifiers Modifiers(int held) {
  Qt::KeyboardModifiers modifiers;
  if (held & Shift) modifiers |= Qt::ShiftModifier;
  if (held & Ctrl) modifiers |= Qt::ControlModifier;
  if (held & Alt) modifiers |= Qt::AltModifier;
  return modifiers;
}

// Compares windows by address, and gives null when no living view belongs to this one.
QWidget* ViewOf(const BoardWindow& window) {
  for (QWidget* widget : QApplication::allWidgets())
    if (IsBoardView(widget) && &WindowOfView(widget) == &window) return widget;
  return nullptr;
}

void PostMouse(BoardWindow& window, QEvent::Type type, Pixel at, Qt::MouseButton button, int held) {
  QWidget* const view = ViewOf(window);
  // The assertion leaves only this function, so a caller such as PostClick goes on and fails again
  // for each further event.
  ASSERT_TRUE(view) << "the window is closed";
  // Nearer to the whole place, to which the toolkit rounds that of a release.
  const QPointF local((at.x + 0.25) / view->devicePixelRatioF(), (at.y + 0.25) / view->devicePixelRatioF());
  // The toolkit wants the buttons still held after the event, hence none for a release, while the
  // press itself names its button in both places.
  const bool down = type == QEvent::MouseButtonPress || type == QEvent::MouseButtonDblClick;
  // The focus is asked for ahead of the press, so that the press finds it set. The view may be
  // deleted before the call runs, which the guarded pointer notices.
  if (down)
    PostCall([view = QPointer(view)] {
      if (view) view->setFocus(Qt::MouseFocusReason);
    });
  QCoreApplication::postEvent(
      view, new QMouseEvent(type, local, view->mapToGlobal(local), type == QEvent::MouseMove ? Qt::NoButton : button,
                            down ? Qt::MouseButtons(button) : Qt::NoButton, Modifiers(held)));
}

// Keys of the keypad become the plain characters; NewKeyEvent adds the modifier that tells them
// apart from the main keys.
int ToolkitKey(int key) {
  switch (key) {
    case KeyBackspace: return Qt::Key_Backspace;
    case KeyTab: return Qt::Key_Tab;
    case KeyEnter: return Qt::Key_Return;
    case KeyEscape: return Qt::Key_Escape;
    case KeyPageUp: return Qt::Key_PageUp;
    case KeyPageDown: return Qt::Key_PageDown;
    case KeyEnd: return Qt::Key_End;
    case KeyHome: return Qt::Key_Home;
    case KeyLeft: return Qt::Key_Left;
    case KeyUp: return Qt::Key_Up;
    case KeyRight: return Qt::Key_Right;
    case KeyDown: return Qt::Key_Down;
    case KeyInsert: return Qt::Key_Insert;
    case KeyDelete: return Qt::Key_Delete;
    case KeyKeypadMultiply: return Qt::Key_Asterisk;
    case KeyKeypadAdd: return Qt::Key_Plus;
    case KeyKeypadSubtract: return Qt::Key_Minus;
  }
  // Relies on both numberings being consecutive: KeyF1 + 4 becomes Key_F5. Letters and digits fall
  // through unchanged, as the toolkit uses their capital character codes.
  if (key >= KeyF1 && key < KeyF1 + 12) return Qt::Key_F1 + key - KeyF1;
  if (key >= KeyKeypad0 && key < KeyKeypad0 + 10) return Qt::Key_0 + key - KeyKeypad0;
  return key;
}

QEvent* NewKeyEvent(QEvent::Type type, int key, int held) {
  Qt::KeyboardModifiers modifiers = Modifiers(held);
  if (key >= KeyKeypad0 && key < KeyF1) modifiers |= Qt::KeypadModifier;
  // Only a key that ToolkitKey leaves alone carries text, because codes of special keys can lie in
  // the printable range too. The text is in lower case even with Shift held: 'A' gives "a".
  const QString text =
      key >= ' ' && key < 127 && !(held & Ctrl) && ToolkitKey(key) == key ? QString(QChar(key)).toLower() : QString();
  return new QKeyEvent(type, ToolkitKey(key), modifiers, text);
}

// Steps that a command has left go with it, so that the next test does not get them.
std::unique_ptr<QObject> person;
// Counts steps not yet begun; Settle goes on while it is above zero.
int stepsAhead = 0;  // of that person
bool isActing = false;

}  // namespace

void StartScreen() {
  static int count = 1;
  static char name[] = "test", *names[] = {name, nullptr};
  // Has to be set before the application is created, as the toolkit chooses its platform then.
  qputenv("QT_QPA_PLATFORM", "offscreen");
  StartApplication(count, names);
  // Replacing the object destroys the old one, and with it the toolkit drops calls and timers
  // still queued for it. Their steps will never count down, so the counter starts again at zero.
  person = std::make_unique<QObject>();
  stepsAhead = 0;
  KeepPointer({-1, -1});  // else a move to where the last test has left it would be none
}

void Settle() {
  // Runs at least three rounds, since handling one event may post others, then goes on while steps
  // remain. Within a step it must not wait for the later ones: Act queues those only after the
  // step returns, so the loop would never end.
  for (int quiet = 0; quiet < 3 || (stepsAhead > 0 && !isActing && !IsInputHeld()); ++quiet) {
    QCoreApplication::sendPostedEvents();
    QCoreApplication::processEvents();
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);  // else they wait for the next loop
  }
}

void PostMoveBeside(BoardWindow& window, double pixels) {
  QWidget* const view = ViewOf(window);
  const Pixel pointer = PointerIn(window);
  const QPointF local(pointer.x + pixels, pointer.y);
  QCoreApplication::postEvent(view, new QMouseEvent(QEvent::MouseMove, local, view->mapToGlobal(local), Qt::NoButton,
                                                    Qt::NoButton, Qt::NoModifier));
}
void PostMove(BoardWindow& window, Pixel to) { PostMouse(window, QEvent::MouseMove, to, Qt::NoButton, Nothing); }

void PostClick(BoardWindow& window, Pixel at, InputEvent::Button button, int held) {
  const Qt::MouseButton pressed = button == InputEvent::Left ? Qt::LeftButton : Qt::RightButton;
  // The move comes first, so that the pointer is already at the place when the button goes down.
  PostMouse(window, QEvent::MouseMove, at, Qt::NoButton, held);
  PostMouse(window, QEvent::MouseButtonPress, at, pressed, held);
  PostMouse(window, QEvent::MouseButtonRelease, at, pressed, held);
}

void PostDoubleClick(BoardWindow& window, Pixel at, int held) {
  // A double click reaches a widget as press, release, double click, release; the plain click
  // supplies the first two.
  PostClick(window, at, InputEvent::Left, held);
  PostMouse(window, QEvent::MouseButtonDblClick, at, Qt::LeftButton, held);
  PostMouse(window, QEvent::MouseButtonRelease, at, Qt::LeftButton, held);
}

void PostLeave(BoardWindow& window) {
  // Without a view only the leave event is dropped; the menu bar still gets its move.
  if (QWidget* const view = ViewOf(window)) QCoreApplication::postEvent(view, new QEvent(QEvent::Leave));
  QWidget* const bar = FrameWidget()->menuBar();
  const QPointF middle = QRectF(bar->rect()).center();
  QCoreApplication::postEvent(bar, new QMouseEvent(QEvent::MouseMove, middle, bar->mapToGlobal(middle), Qt::NoButton,
                                                   Qt::NoButton, Qt::NoModifier));
}

void PostWheel(BoardWindow& window, int notches) {
  QWidget* const view = ViewOf(window);
  ASSERT_TRUE(view) << "the window is closed";
  const QPointF middle = QRectF(view->rect()).center();
  // The toolkit counts eighths of a degree, 120 to a notch of 15 degrees: -2 notches give -240.
  QCoreApplication::postEvent(view, new QWheelEvent(middle, view->mapToGlobal(middle), {}, {0, 120 * notches},
                                                    Qt::NoButton, Qt::NoModifier, Qt::NoScrollPhase, false));
}

void PostKey(int key, int held) {
  // Whatever has the focus when the key arrives gets it, not what has it now.
  PostCall([=] {
    // An open popup takes keys ahead of the focus widget, and the frame is the last resort. Press
    // and release both go to the widget found here, even if the press moves the focus.
    QWidget* focus = QApplication::activePopupWidget();
    if (!focus) focus = QApplication::focusWidget();
    if (!focus) focus = FrameWidget();
    for (const QEvent::Type type : {QEvent::KeyPress, QEvent::KeyRelease})
      QCoreApplication::postEvent(focus, NewKeyEvent(type, key, held));
  });
}

void GiveKey(int key, int held) {
  // Once a dialog has closed, nothing has the focus on this display.
  QWidget* const focus = QApplication::focusWidget() ? QApplication::focusWidget() : FrameWidget();
  // Only a key meant for the frame itself is sent directly; with a popup, a modal dialog or
  // another window in front it takes the posted way.
  const bool isCommandAsked =
      focus->window() == FrameWidget() && !QApplication::activePopupWidget() && !QApplication::activeModalWidget();
  if (!isCommandAsked) return PostKey(key, held);
  for (const QEvent::Type type : {QEvent::KeyPress, QEvent::KeyRelease}) {
    // Sending, unlike posting, leaves the event with the caller, so it is freed here. The press is
    // handled completely before the release is made.
    const std::unique_ptr<QEvent> event(NewKeyEvent(type, key, held));
    QCoreApplication::sendEvent(focus, event.get());
  }
}

namespace {

// Runs the first step from the event queue, then hands the rest to itself, so that steps never
// overlap. An empty list ends the chain.
void Act(std::vector<std::function<void()>> steps) {
  if (steps.empty()) return;
  const auto post = [](auto call) { QMetaObject::invokeMethod(person.get(), std::move(call), Qt::QueuedConnection); };
  post([post, steps = std::move(steps)]() mutable {
    // While input is held and no command waits for it, the whole list is tried again after 5 ms,
    // with nothing run or counted down.
    if (IsInputHeld() && !IsWaitingForInput())
      return QTimer::singleShot(5, person.get(), [steps = std::move(steps)] { Act(steps); });
    // Counted down before the step runs, so the number covers only those still to come.
    --stepsAhead;
    {
      // Set only while the step itself runs, and put back before the rest is queued.
      const ValueScope acting(isActing, true);
      steps.front()();
    }
    steps.erase(steps.begin());
    // Queued twice over: the first call lands behind the events that the step has posted, the
    // second behind those which handling them has posted in turn.
    post([post, steps = std::move(steps)]() mutable { post([steps = std::move(steps)] { Act(steps); }); });
  });
}

}  // namespace

void PostSteps(std::vector<std::function<void()>> steps) {
  // Counted before anything is queued, so that a Settle straight afterwards knows of the steps.
  // Further lists add to the same number.
  stepsAhead += int(steps.size());
  Act(std::move(steps));
}

void EscapeOnceWaiting() {
  if (IsCommandWaiting()) return PostKey(KeyEscape);
  // Looks again every 5 ms without blocking, so an event loop must be running for the key to be
  // posted at all.
  QTimer::singleShot(5, FrameWidget(), EscapeOnceWaiting);
}

bool IsCommandWaiting() { return IsWaitingForInput(); }

void PostCloseFrame() { QCoreApplication::postEvent(FrameWidget(), new QCloseEvent); }

void ChooseStatusLayer(int layer) {
  for (QComboBox* list : FrameWidget()->findChildren<QComboBox*>()) {
    // Layers count from 1 and list entries from 0, so layer 1 is entry 0. Setting the index does
    // not emit activated, which the toolkit keeps for a person's choice, hence the signal by hand.
    list->setCurrentIndex(layer - 1);
    emit list->activated(layer - 1);
  }
}

bool IsMouseTaken() { return QWidget::mouseGrabber(); }

void OpenMenuByKey(int place) {
  QMenuBar* const bar = FrameWidget()->menuBar();
  bar->setFocus(Qt::MenuBarFocusReason);
  // The place is not checked, so it must be below the number of entries in the bar.
  bar->setActiveAction(bar->actions()[place]);
  Settle();
}

void PostToolButton(int command) {
  // Only the first match is pressed. A button without the property reads as 0, so command 0 would
  // match it.
  for (QToolButton* button : FrameWidget()->findChildren<QToolButton*>())
    if (button->property("command").toInt() == command) {
      const QPointF middle = button->rect().center();
      for (const QEvent::Type type : {QEvent::MouseButtonPress, QEvent::MouseButtonRelease})
        QCoreApplication::postEvent(
            button, new QMouseEvent(type, middle, button->mapToGlobal(middle), Qt::LeftButton,
                                    type == QEvent::MouseButtonPress ? Qt::LeftButton : Qt::NoButton, {}));
      return;
    }
  FAIL() << "no tool button for command " << command;
}

void PressToolButton(int command) {
  // If no button matches, the failure is recorded there and this still settles.
  PostToolButton(command);
  Settle();
}

}  // namespace kdx
