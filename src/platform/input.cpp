// input.cpp: the queue of held input, the key filter of the frame, and the pointer.
#include "platform/input.h"

#include <QApplication>
#include <QDeadlineTimer>
#include <QKeyEvent>
#include <QMainWindow>
#include <QMenu>
#include <QMenuBar>
#include <QMouseEvent>
#include <QPointer>
#include <QTimer>
#include <algorithm>
#include <memory>
#include <set>
#include <vector>

#include "platform/event_loop.h"
#include "platform/menu.h"
#include "platform/widgets.h"

namespace kdx {

namespace {

// Keeps two queues, input events and posted calls, that wait while a HeldInput lives. The
// application-wide Filter and ReceiveInput feed the first, PostWhenFree the second. A running
// command draws events with TakeInput, WaitForInput or PollInput; when the outermost hold ends,
// its destructor posts DeliverWaiting, which works off calls before events, one per turn of the
// event loop. The state is plain globals shared by all of this, so nested scopes put back what
// they found.
std::deque<InputEvent> waiting;
std::deque<std::function<void()>> calls;  // that wait until no input is held
int heldDepth = 0;
int heldSerial = 0;        // counts the outermost holds, to know the windows that were opened within
bool dropRelease = false;  // the press was taken, its release does nothing
std::set<int> closing;     // windows that were asked to close meanwhile; 0: the frame
bool closingIsNews = false;
bool isWaiting = false;
bool shiftDown = false;
bool boardMouse = true;  // off: board windows ignore the mouse
std::set<int> keysDown;
int beeps = 0;

// Clicks outside the board views that came during a repaint.
struct KeptClick {
  QPointer<QWidget> widget;
  std::unique_ptr<QEvent> event;
};
std::vector<KeptClick> keptClicks;
bool keepsClicks = false;

int widgetsPainting = 0;
bool isPolling = false;

// Restores the former value instead of false, because a poll can run inside a wait and the wait
// must go on afterwards.
struct WaitingScope {
  const bool before;
  explicit WaitingScope(bool now) : before(std::exchange(isWaiting, now)) {}
  ~WaitingScope() { isWaiting = before; }
};

void Remember(const InputEvent& event) { shiftDown = event.shift; }

// Press, Release, DoubleClick, Release reaches the slots as three events: the double click sets
// dropRelease and the last release uses it up. A new press clears a leftover flag, so that its own
// release gets through.
void Deliver(const InputEvent& event) {
  if (event.kind == InputEvent::Release && std::exchange(dropRelease, false)) return;
  // The release that ends a double click does nothing either.
  if (event.kind == InputEvent::Press) dropRelease = false;
  if (event.kind == InputEvent::DoubleClick) dropRelease = true;
  Remember(event);
  PassOn(event);
}

// One at a time: what each starts may hold input again, or run out of memory.
void DeliverWaiting() {
  // Stops the chain of posted calls. If input is held again, the destructor of the outermost
  // HeldInput starts the chain anew.
  if (heldDepth > 0 || (calls.empty() && waiting.empty())) return;
  // Posted before the work, so that the rest still gets its turn when this call throws or runs an
  // event loop of its own.
  PostCall(DeliverWaiting);
  if (!calls.empty()) {
    // Taken off the queue before it runs: the call may itself change the queue.
    const auto call = std::move(calls.front());
    calls.pop_front();
    call();
  } else {
    const InputEvent event = waiting.front();
    waiting.pop_front();
    Deliver(event);
  }
}

// Where the letters lie, for keyboards whose letters are not Latin: the hardware's codes, row by row.
int LetterAt(quint32 place) {
  // Place 40 lies in the row that starts at 38, at index 2, and gives 'D'. Places outside the
  // three rows give 0.
  constexpr std::string_view upper = "QWERTYUIOP", middle = "ASDFGHJKL", lower = "ZXCVBNM";
  for (const auto& [first, row] : {std::pair{24u, upper}, std::pair{38u, middle}, std::pair{52u, lower}})
    if (place >= first && place < first + row.size()) return row[place - first];
  return 0;
}

int ProgramKey(const QKeyEvent& event) {
  const int key = LatinKey(event);
  const bool keypad = event.modifiers() & Qt::KeypadModifier;
  // Comes before the test for plain digits, which would otherwise take the keypad's too. Keypad 5
  // becomes 96 + 5 = 101.
  if (keypad && key >= Qt::Key_0 && key <= Qt::Key_9) return KeyKeypad0 + key - Qt::Key_0;
  if (key >= Qt::Key_F1 && key <= Qt::Key_F12) return KeyF1 + key - Qt::Key_F1;
  if ((key >= Qt::Key_A && key <= Qt::Key_Z) || (key >= Qt::Key_0 && key <= Qt::Key_9)) return key;
  switch (key) {
    case Qt::Key_Backspace: return KeyBackspace;
    case Qt::Key_Tab:
    case Qt::Key_Backtab: return KeyTab;
    case Qt::Key_Return:
    case Qt::Key_Enter: return KeyEnter;
    case Qt::Key_Escape: return KeyEscape;
    case Qt::Key_Space: return KeySpace;
    case Qt::Key_PageUp: return KeyPageUp;
    case Qt::Key_PageDown: return KeyPageDown;
    case Qt::Key_End: return KeyEnd;
    case Qt::Key_Home: return KeyHome;
    case Qt::Key_Left: return KeyLeft;
    case Qt::Key_Up: return KeyUp;
    case Qt::Key_Right: return KeyRight;
    case Qt::Key_Down: return KeyDown;
    case Qt::Key_Insert: return KeyInsert;
    case Qt::Key_Delete: return KeyDelete;
    // Small keyboards have no keypad.
    case Qt::Key_Asterisk: return KeyKeypadMultiply;
    case Qt::Key_Plus: return KeyKeypadAdd;
    case Qt::Key_Minus: return KeyKeypadSubtract;
    default: return 0;
  }
}

// Sees every event before its widget does.
class Filter : public QObject {
 public:
  using QObject::QObject;

  bool eventFilter(QObject* receiver, QEvent* event) override {
    // Once another program has the keyboard, releases no longer arrive here, and keys would seem
    // to stay down.
    if (event->type() == QEvent::ApplicationDeactivate) keysDown.clear();
    if (!receiver->isWidgetType()) return false;
    auto* const widget = static_cast<QWidget*>(receiver);
    switch (event->type()) {
      case QEvent::Show:
        // Windows shown during a hold count as the command's own and get their input at once; see
        // BelongsToWork.
        if (widget->isWindow() && widget != FrameWidget()) MarkAsOfWork(widget);
        return false;
      case QEvent::ShortcutOverride:  // Alt alone would give the menu bar the keyboard
        return heldDepth > 0 && widget == FrameWidget() && static_cast<QKeyEvent*>(event)->key() == Qt::Key_Alt;
      case QEvent::KeyPress: return Key(widget, static_cast<QKeyEvent*>(event));
      case QEvent::KeyRelease:
        // Auto-repeat sends releases while the key is still held down; they must not clear it.
        if (!static_cast<QKeyEvent*>(event)->isAutoRepeat())
          keysDown.erase(ProgramKey(*static_cast<QKeyEvent*>(event)));
        return false;
      case QEvent::MouseMove:
        if (!IsBoardView(widget)) KeepPointer(static_cast<QMouseEvent*>(event)->globalPosition());
        return false;
      case QEvent::Shortcut:  // the letter of a grey menu, too
        if (heldDepth > 0 && qobject_cast<QMenuBar*>(widget)) return true;
        [[fallthrough]];
      case QEvent::MouseButtonPress:
      case QEvent::MouseButtonRelease:
      case QEvent::MouseButtonDblClick:
      case QEvent::Wheel:
      case QEvent::ContextMenu:
        // Board views get their events even during a hold. For the others, returning true swallows
        // the event.
        if (!MustWait(widget) || IsBoardView(widget)) return false;
        // The toolkit destroys the event after the filter, so a copy is kept.
        if (keepsClicks) keptClicks.push_back({widget, std::unique_ptr<QEvent>(event->clone())});
        return true;
      default: return false;
    }
  }

 private:
  // While the command waits for input, isWaiting lets other windows work. PollInput switches it
  // off, which holds them back again.
  static bool MustWait(const QWidget* widget) { return heldDepth > 0 && !isWaiting && !BelongsToWork(widget); }

  static bool Key(QWidget* widget, const QKeyEvent* event) {
    const int key = ProgramKey(*event);
    keysDown.insert(key);
    // Menus compare letters, so a letter of another script is sent again as its Latin one. The
    // second pass ends the recursion, since LatinKey leaves that key as it is.
    if (const int letter = LatinKey(*event); letter != event->key() && qobject_cast<QMenu*>(widget)) {
      QKeyEvent latin(event->type(), letter, event->modifiers(), QString(QChar(letter)));
      QCoreApplication::sendEvent(widget, &latin);
      return true;
    }
    if (widget->window() != FrameWidget()) return MustWait(widget);
    // A key that nobody took is offered to the parents in turn; it counts once.
    if (const QWidget* const focus = QApplication::focusWidget(); focus && focus != widget) return false;
    if (qobject_cast<QMenuBar*>(widget)) return heldDepth > 0;
    if (key == 0) return false;
    InputEvent input = NewInput(InputEvent::KeyPress, *event);
    input.key = key;
    // A queue that isn't empty counts as well, even without a hold: a new key would otherwise
    // overtake the older events.
    if (heldDepth > 0 || !waiting.empty()) {
      waiting.push_back(input);
      return true;
    }
    Remember(input);
    return OfferKey(input);
  }
};

}  // namespace

int LatinKey(const QKeyEvent& event) {
  const int key = event.key();
  // The toolkit numbers special keys from 0x01000000 and Latin characters up to 0xff; what lies
  // between are letters of other scripts, looked up by their place. U+0424 at scan code 38 gives
  // 'A'.
  return key > 0xff && key < 0x01000000 ? LetterAt(event.nativeScanCode()) : key;
}

InputEvent NewInput(InputEvent::Kind kind, const QInputEvent& from) {
  InputEvent input;
  input.kind = kind;
  input.shift = from.modifiers() & Qt::ShiftModifier;
  input.control = from.modifiers() & Qt::ControlModifier;
  input.alt = from.modifiers() & Qt::AltModifier;
  return input;
}

bool BelongsToWork(const QWidget* widget) {
  // Climbs from the widget to its window and no further. An unmarked widget reads as 0, which
  // can't match, as heldSerial is at least 1 during a hold. Marks from earlier holds carry older
  // numbers and no longer count.
  for (; widget && heldDepth > 0; widget = widget->parentWidget()) {
    if (widget->property("heldSerial").toInt() == heldSerial) return true;
    if (IsMenuBarOfWork() && qobject_cast<const QMenuBar*>(widget)) return true;
    if (widget->isWindow()) break;
  }
  return false;
}

void MarkAsOfWork(QWidget* widget) {
  if (heldDepth > 0) widget->setProperty("heldSerial", heldSerial);
}

// Needs the QApplication to exist, which then owns the filter. To be called once, since each call
// installs another filter.
void WatchInput() { qApp->installEventFilter(new Filter(qApp)); }

HeldInput::HeldInput() {
  if (heldDepth++ == 0) ++heldSerial;
}

HeldInput::~HeldInput() {
  if (--heldDepth > 0) return;
  // The set is in ascending order and push_front turns it round: {0, 2, 5} closes 5, then 2, then
  // the frame, all before the calls that already waited. Numbers are kept instead of pointers, as
  // a window may be gone by then.
  for (const int window : std::exchange(closing, {}))
    calls.push_front([window] {
      if (window == 0)
        CloseFrame();
      else if (BoardWindow* const open = BoardWindow::Find(window))
        open->Close();
    });
  if (!(calls.empty() && waiting.empty())) PostCall(DeliverWaiting);
}

bool IsInputHeld() { return heldDepth > 0; }

void PostWhenFree(std::function<void()> call) {
  calls.push_back(std::move(call));
  PostCall(DeliverWaiting);
}

void PassOn(const InputEvent& event) {
  if (event.kind == InputEvent::KeyPress) {
    OfferKey(event);
  } else if (event.kind == InputEvent::Layer) {
    OfferLayer(event.key);
  } else if (event.window) {
    DeliverMouse(event);
  }
}

void AcceptBoardMouse(bool accept) { boardMouse = accept; }

void ReceiveInput(const InputEvent& event) {
  if (event.window && !boardMouse) return;
  // Direct delivery needs an empty queue too, or this event would pass those still waiting.
  if (heldDepth == 0 && waiting.empty()) return Deliver(event);
  // Of several moves in a row the last one counts.
  if (event.kind == InputEvent::Move && !waiting.empty() && waiting.back().kind == InputEvent::Move) waiting.pop_back();
  waiting.push_back(event);
}

void ForgetInputOf(const BoardWindow& window) {
  // Events hold a bare pointer to their window, so they must go before the window does.
  std::erase_if(waiting, [&](const InputEvent& event) { return event.window == &window; });
}

bool IsWaitingForInput() { return isWaiting; }
bool IsWorkPolling() { return isPolling; }

bool PutOffClosing(int window) {
  // False tells the caller that nothing is running and that it may close now. True means the wish
  // is noted for the end of the hold; asking again for the same window is no news.
  if (heldDepth == 0) return false;
  closingIsNews |= closing.insert(window).second;
  return true;
}

bool TakeWishToClose() { return std::exchange(closingIsNews, false) && !closing.empty(); }
void ForgetWishToClose() { closing.clear(); }

std::optional<InputEvent> TakeInput(std::size_t from) {
  // With `from` 2, the first two events stay in the queue and the third is taken. Skipped releases
  // are removed, so the same index then holds the next event.
  while (waiting.size() > from) {
    const InputEvent event = waiting[from];
    waiting.erase(waiting.begin() + std::ptrdiff_t(from));
    if (event.kind == InputEvent::Release && std::exchange(dropRelease, false)) continue;
    if (event.kind == InputEvent::Press || event.kind == InputEvent::DoubleClick) dropRelease = true;
    Remember(event);
    return event;
  }
  return {};
}

InputEvent WaitForInput(int milliseconds) {
  // Without a HeldInput, events are delivered directly and don't reach the queue, so a wait of -1
  // might not end.
  const QDeadlineTimer end(milliseconds < 0 ? QDeadlineTimer::Forever : QDeadlineTimer(milliseconds));
  QTimer alarm;
  // Wakes the sleeping event loop at the deadline, which by itself wakes nobody.
  if (milliseconds >= 0) alarm.start(std::max(milliseconds, 1));
  for (bool looked = false;; looked = true) {
    // Comes before the queue and leaves `closing` as it is, so that repeated calls keep giving
    // Escape and nested questions all end.
    if (!closing.empty()) {
      closingIsNews = false;
      InputEvent escape;
      escape.kind = InputEvent::KeyPress;
      escape.key = KeyEscape;
      return escape;
    }
    if (const auto event = TakeInput()) return *event;
    // `looked` makes sure that events are processed at least once: with 0 milliseconds the
    // deadline has passed already in the first round.
    if (end.hasExpired() && looked) return {};
    const WaitingScope waits(true);
    QCoreApplication::processEvents(end.hasExpired() ? QEventLoop::AllEvents
                                                     : QEventLoop::AllEvents | QEventLoop::WaitForMoreEvents);
  }
}

WidgetPainting::WidgetPainting() { ++widgetsPainting; }
WidgetPainting::~WidgetPainting() { --widgetsPainting; }
bool IsWidgetPainting() { return widgetsPainting > 0; }

void PollInput() {
  // Handling events in the middle of painting could start another repaint.
  if (IsWidgetPainting()) return;
  const WaitingScope works(false);
  const bool before = std::exchange(isPolling, true);
  QCoreApplication::processEvents(QEventLoop::AllEvents);
  isPolling = before;
}
bool PollInputKeepingClicks() {
  keepsClicks = true;
  PollInput();
  keepsClicks = false;
  const auto clicks = std::exchange(keptClicks, {});
  // Posted, not sent, so they arrive in a later turn of the event loop. The event loop takes
  // ownership of what is posted, hence another copy. Widgets deleted meanwhile are passed over.
  for (const KeptClick& click : clicks)
    if (click.widget) QCoreApplication::postEvent(click.widget, click.event->clone());
  return !clicks.empty();
}

std::deque<InputEvent>& WaitingInput() { return waiting; }

bool IsShiftDown() { return shiftDown; }
bool IsKeyDown(int key) { return keysDown.count(key) > 0; }

void Beep() {
  ++beeps;
  if (qApp) QApplication::beep();
}
int CountBeeps() { return beeps; }

}  // namespace kdx
