// board_window.cpp: a board window: its place, its scroll bars, and the parts that wait to be painted.
#include <QApplication>
#include <QCloseEvent>
#include <QGridLayout>
#include <QIcon>
#include <QMainWindow>
#include <QMdiArea>
#include <QMdiSubWindow>
#include <QScrollBar>
#include <QTimer>
#include <QVarLengthArray>
#include <algorithm>
#include <utility>

#include "platform/clock.h"
#include "platform/widgets.h"

namespace kdx {

namespace {

// A window is in one of the two lists from NewWindow until Leave. All() gives only this one, while
// Find searches both.
std::vector<BoardWindow*> windows;  // of boards
std::vector<BoardWindow*> besides;  // the others
constexpr int mostInvalid = 8;      // parts of a window that wait to be painted

class BoardSubWindow;

}  // namespace

// The state behind a BoardWindow. The frame and the widgets in it belong to the toolkit; the
// canvas, the timer and the events live here and go when the BoardWindow is deleted, after its
// frame.
struct BoardWindow::Parts {
  BoardSubWindow* frame = nullptr;
  QWidget* view = nullptr;
  QScrollBar* bars[2] = {};  // vertical, horizontal
  // Where SetScrollBar last put the bars; TakeScroll sets them back to it.
  int barPlaces[2] = {};
  Canvas canvas;
  BoardWindowEvents events;
  QVarLengthArray<PixelBox, mostInvalid> invalid;  // none overlaps another; needs no memory
  QTimer whenIdle;
  bool painting = false;
  std::int64_t lastPainting = 0;  // how long it took, in milliseconds
  std::int64_t restsUntil = 0;    // from painting, while work runs
  bool open = false;              // its events are delivered
  int number = 0;
  BoardWindow* board = nullptr;  // that it stands beside; nil for the window of a board
};

namespace {

// The frame in the toolkit's area. It and its BoardWindow point at each other until Leave cuts the
// tie by clearing `window`; the BoardWindow itself is deleted once the frame is destroyed.
class BoardSubWindow : public QMdiSubWindow {
 public:
  BoardWindow* window = nullptr;
  QRect normal;  // the place to which it goes back; the toolkit doesn't tell it
  QString title;

  // A small one has room for the name of its file, not for the whole path.
  // At [*] the toolkit shows that there is something to save.
  void ShowTitle() { setWindowTitle((isMinimized() ? title.section('/', -1) : title) + "[*]"); }

 protected:
  void changeEvent(QEvent* event) override {
    QMdiSubWindow::changeEvent(event);
    if (event->type() == QEvent::WindowStateChange) ShowTitle();
  }
  void moveEvent(QMoveEvent* event) override {
    QMdiSubWindow::moveEvent(event);
    KeepPlace();
  }
  void resizeEvent(QResizeEvent* event) override {
    QMdiSubWindow::resizeEvent(event);
    KeepPlace();
  }
  void closeEvent(QCloseEvent* event) override {
    // The questions are asked in order: a frame that belongs to work skips PutOffClosing, and
    // MayClose, which may ask the user, comes only when closing wasn't put off.
    if (!window || ((BelongsToWork(this) || !PutOffClosing(window->GetNumber())) && window->MayClose()))
      Leave(event);
    else
      event->ignore();
  }

 private:
  void KeepPlace() {
    // Geometry that is hidden, minimised or maximised isn't a place to go back to, so `normal`
    // keeps the last plain one.
    if (isVisible() && !isMaximized() && !isMinimized()) normal = geometry();
  }

 public:
  // Takes the window out of use, while the BoardWindow object lives on until its frame is
  // destroyed. Close comes here after asking, Discard and DiscardBoardWindows without asking.
  void Leave(QCloseEvent* event) {
    BoardWindow* const leaving = window;
    if (!leaving) return;
    // Cleared first, so that a second call, from a handler or from another close event, returns at
    // once.
    window = nullptr;
    auto& parts = leaving->GetParts();
    ForgetInputOf(*leaving);
    ForgetPointerIn(*leaving);
    std::erase(windows, leaving);
    std::erase(besides, leaving);
    // Goes through a copy, because Discard leads back to Leave, which erases from `besides`.
    for (BoardWindow* beside : std::vector(besides))
      if (beside->GetParts().board == leaving) beside->Discard();
    parts.open = false;
    parts.whenIdle.stop();
    parts.canvas.whenTouched = nullptr;
    // The caller may still stand in one of the window's own operations.
    connect(this, &QObject::destroyed, qApp, [leaving] { delete leaving; });
    setAttribute(Qt::WA_DeleteOnClose);
    // DiscardBoardWindows passes no event and deletes the frame itself, so the toolkit's own
    // closing is skipped there.
    if (event) QMdiSubWindow::closeEvent(event);  // another window is active from here on
    if (parts.events.closed) parts.events.closed();
  }
};

}  // namespace

void OfferScroll(BoardWindow& window, bool horizontal, ScrollAction action, int position) {
  const auto& parts = window.GetParts();
  // While input is held, scrolling passes only if something is waiting for input.
  if (!parts.open || !parts.events.scrolled || (IsInputHeld() && !IsWaitingForInput())) return;
  parts.events.scrolled(horizontal, action, position);
  if (IsWaitingForInput()) ReceiveInput({});  // something else lies under the pointer now
}

void OfferSize(BoardWindow& window, double times) {
  const auto& parts = window.GetParts();
  // The change of magnification is told before the new size, so the handler of `resized` already
  // finds it dealt with.
  if (times != 1 && parts.open && parts.events.magnified) parts.events.magnified(times);
  if (parts.open && parts.events.resized) parts.events.resized();
}

void PaintWhenIdle(BoardWindow& window) {
  auto& parts = window.GetParts();
  // The timer has no interval set, so it fires once the waiting events are done. During painting
  // it isn't started; PaintNow does that at its end if parts remain.
  if (!parts.invalid.empty() && !parts.painting) parts.whenIdle.start();
}

namespace {

// On a large board, work would otherwise spend most of its time on pictures of what it has not finished. They take a
// tenth of it, and most work is done before the first one.
void RestFromPainting(BoardWindow::Parts& parts) {
  constexpr std::int64_t shortest = 500;
  // Nine times the last painting makes it a tenth of the whole: after 200 ms it rests for 1800 ms.
  // After 20 ms the 180 ms are raised to 500.
  parts.restsUntil = SteadyMilliseconds() + std::max(9 * parts.lastPainting, shortest);
}

void PaintInTurn(BoardWindow& window) {
  auto& parts = window.GetParts();
  const bool rests = IsWorkPolling() && SteadyMilliseconds() < parts.restsUntil;
  // Starting the timer again only puts the painting off; the invalid parts stay in the list.
  rests ? parts.whenIdle.start() : window.PaintNow();
}

void TakeScroll(BoardWindow& window, bool horizontal, int action) {
  auto& parts = window.GetParts();
  QScrollBar* const bar = parts.bars[horizontal];
  // The toolkit has already moved the slider when it reports an action, but hasn't yet taken over
  // the value. The position must be read before the next line puts the slider back, and that line
  // keeps the bar still until SetScrollBar moves it.
  const int position = bar->sliderPosition();
  bar->setSliderPosition(parts.barPlaces[horizontal]);  // the view decides where the bar stands
  switch (action) {
    case QAbstractSlider::SliderSingleStepSub: return OfferScroll(window, horizontal, ScrollAction::LineBack);
    case QAbstractSlider::SliderSingleStepAdd: return OfferScroll(window, horizontal, ScrollAction::LineForward);
    case QAbstractSlider::SliderPageStepSub: return OfferScroll(window, horizontal, ScrollAction::PageBack);
    case QAbstractSlider::SliderPageStepAdd: return OfferScroll(window, horizontal, ScrollAction::PageForward);
    case QAbstractSlider::SliderMove: return OfferScroll(window, horizontal, ScrollAction::Position, position);
    default: return;
  }
}

// The whole area for the first window; the next ones step down from the one on top.
QRect PlaceForNew(const WindowPlace& place) {
  // A place without a positive width and height means that none was given.
  if (place.width > 0 && place.height > 0) return {place.x, place.y, place.width, place.height};
  const PixelBox area = GetFrameArea();
  const QMdiSubWindow* const top = BoardArea()->currentSubWindow();
  if (!top || top->isMinimized() || top->isMaximized()) return {3, 3, area.Width() - 6, area.Height() - 6};
  const auto [border, caption, leastWidth, leastHeight] = GetFrameMetrics();
  // With a border of 4 and a caption of 20, a window at (10, 10) is followed by one at (14, 34),
  // so that the caption below stays visible.
  QRect next = top->geometry().translated(border, caption + border);
  next.moveTo(std::max(next.x(), 3), std::max(next.y(), 3));
  // Moves only the right edge, so the window shrinks instead of sliding back. QRect counts its
  // last pixel as inside: in an area ending at 800 the limit is 796, which leaves the same 3
  // pixels free as on the left.
  next.setRight(std::min(next.right(), area.right - 4));
  next.setBottom(std::min(next.bottom(), area.bottom - 4));
  // The least size wins over the margin when little room is left.
  return next.united({next.topLeft(), QSize(leastWidth, leastHeight)});
}

void AddScrollBar(BoardWindow* window, bool horizontal, QWidget* content, QGridLayout* grid) {
  auto* const bar = new QScrollBar(horizontal ? Qt::Horizontal : Qt::Vertical, content);
  bar->setContextMenuPolicy(Qt::PreventContextMenu);
  bar->setFocusPolicy(Qt::NoFocus);
  QPalette colours = content->palette();
  colours.setColor(QPalette::Button, QColor(0xb9, 0xc1, 0xcb));
  bar->setPalette(colours);
  bar->setRange(0, BoardWindow::scrollEnd);
  // The flag serves as row and column: the vertical bar goes to row 0, column 1, the horizontal
  // one to row 1, column 0.
  grid->addWidget(bar, horizontal, !horizontal);
  window->GetParts().bars[horizontal] = bar;
  // The view is the context of the connection, which ends with it. So the view must be in the
  // parts before the bars are added.
  QObject::connect(bar, &QAbstractSlider::actionTriggered, window->GetParts().view,
                   [window, horizontal](int action) { TakeScroll(*window, horizontal, action); });
}

// The picture between its scroll bars.
QWidget* NewContent(BoardWindow* window) {
  auto* const content = new QWidget;
  QWidget* const view = NewBoardView(content, *window);
  window->GetParts().view = view;
  auto* const grid = new QGridLayout(content);
  grid->setContentsMargins(0, 0, 0, 0);
  grid->setSpacing(0);
  grid->addWidget(view, 0, 0);
  for (const bool horizontal : {false, true}) AddScrollBar(window, horizontal, content, grid);
  content->setFocusProxy(view);
  return content;
}

// The focus comes earlier, when another window is still the active one.
void TellWhenActivated(BoardWindow* window) {
  QObject::connect(BoardArea(), &QMdiArea::subWindowActivated, window->GetParts().view,
                   [window](const QMdiSubWindow* active) {
                     const BoardWindow::Parts& parts = window->GetParts();
                     // Signals that come while the window is being built or after it has left are
                     // dropped. A window beside a board also reports its board as activated.
                     if (active != parts.frame || !parts.open) return;
                     Call(parts.events.activated);
                     if (parts.board) Call(parts.board->GetParts().events.activated);
                   });
}

BoardWindow* NewWindow(std::string_view title, const WindowPlace& place, BoardWindowEvents events, BoardWindow* board) {
  // Must come before the new frame joins the area, because it steps down from the window that is
  // on top now.
  const QRect where = PlaceForNew(place);
  auto* const window = new BoardWindow(std::make_unique<BoardWindow::Parts>());
  BoardWindow::Parts& parts = window->GetParts();
  static int lastNumber = 0;
  parts.number = ++lastNumber;
  parts.board = board;
  parts.events = std::move(events);
  parts.frame = new BoardSubWindow;
  parts.frame->window = window;
  parts.frame->setWidget(NewContent(window));
  parts.frame->title = ToToolkit(title);
  parts.frame->ShowTitle();
  parts.frame->setWindowIcon(ToolPicture("PCB"));
  parts.whenIdle.setSingleShot(true);
  QObject::connect(&parts.whenIdle, &QTimer::timeout, parts.view, [window] { PaintInTurn(*window); });
  TellWhenActivated(window);

  BoardArea()->addSubWindow(parts.frame);
  parts.frame->setGeometry(where);
  // Set by hand, because KeepPlace skips a hidden frame. A window that opens minimised or
  // maximised would otherwise have no place to go back to.
  parts.frame->normal = where;
  (board ? besides : windows).push_back(window);
  if (place.state == WindowPlace::Minimised)
    parts.frame->showMinimized();
  else if (place.state == WindowPlace::Maximised)
    parts.frame->showMaximized();
  else
    parts.frame->show();
  // Lays out the content at once, so that the view and its canvas get their size before the caller
  // has the window. The window isn't open yet, so `resized` isn't called for this.
  parts.frame->widget()->layout()->activate();
  parts.open = true;
  return window;
}

}  // namespace

BoardWindow::BoardWindow(std::unique_ptr<Parts> parts) : parts_(std::move(parts)) {}
BoardWindow::~BoardWindow() = default;

BoardWindow* BoardWindow::Open(std::string_view title, const WindowPlace& place, BoardWindowEvents events) {
  return NewWindow(title, place, std::move(events), nullptr);
}

BoardWindow* BoardWindow::OpenBeside(BoardWindow& board, std::string_view title, const WindowPlace& place,
                                     BoardWindowEvents events) {
  BoardWindow* const window = NewWindow(title, place, std::move(events), &board);
  window->ShowScrollBars(false);
  MarkAsOfWork(window->GetParts().frame);
  return window;
}

const std::vector<BoardWindow*>& BoardWindow::All() { return windows; }

BoardWindow* BoardWindow::Active() {
  // Null when there is no area, no current window, or one of another kind. A frame that has left
  // gives null too, since its `window` is cleared.
  auto* const top = BoardArea() ? dynamic_cast<BoardSubWindow*>(BoardArea()->currentSubWindow()) : nullptr;
  return top ? top->window : nullptr;
}

BoardWindow* BoardWindow::Find(int number) {
  for (const auto* list : {&windows, &besides})
    for (BoardWindow* window : *list)
      if (window->GetNumber() == number) return window;
  return nullptr;
}

int BoardWindow::GetNumber() const { return parts_->number; }
BoardWindow& BoardWindow::OfBoard() { return parts_->board ? *parts_->board : *this; }
const std::string& BoardWindow::GetMenuBar() const { return parts_->events.menuBar; }
Canvas& BoardWindow::GetCanvas() { return parts_->canvas; }
QWidget* BoardViewOf(const BoardWindow& window) { return window.GetParts().view; }

void BoardWindow::Invalidate(const PixelBox& part) {
  PixelBox added = Common(part, parts_->canvas.Area());
  if (added.IsEmpty()) return;
  auto& invalid = parts_->invalid;
  if (invalid.empty()) RestFromPainting(*parts_);
  const auto overlaps = [&](const PixelBox& box) { return !Common(box, added).IsEmpty(); };
  // Each round swallows one box that overlaps the grown one and looks again, since growing may
  // reach others. With {0, 0, 10, 10} and {20, 0, 30, 10} waiting, adding {5, 0, 25, 10} grows to
  // {0, 0, 25, 10} and then to {0, 0, 30, 10}. If nothing overlaps but the list is full, the
  // oldest box is swallowed, which keeps it within 8. Each round removes a box, so the loop ends.
  for (auto found = invalid.end(); !invalid.empty();) {
    found = std::find_if(invalid.begin(), invalid.end(), overlaps);
    if (found == invalid.end()) {
      if (invalid.size() < mostInvalid) break;
      found = invalid.begin();
    }
    added = Surround(added, *found);
    invalid.erase(found);
  }
  invalid.push_back(added);
  PaintWhenIdle(*this);
}

void BoardWindow::Invalidate() { Invalidate(parts_->canvas.Area()); }
bool BoardWindow::IsPainting() const { return parts_->painting; }

void BoardWindow::PaintNow() {
  if (parts_->painting || !parts_->open || !parts_->events.paint) return;
  // A window that nobody sees is painted when it is seen.
  if (parts_->frame->isMinimized() || parts_->view->visibleRegion().isEmpty()) return;
  parts_->whenIdle.stop();
  // The list is emptied before the handler runs, so what it invalidates while painting is gathered
  // apart and painted in a later turn.
  const auto now = std::exchange(parts_->invalid, {});
  parts_->painting = true;
  // Runs on each way out from here on. `painting` must be false again before anything else can
  // start the timer or paint.
  struct Ending {
    Parts& parts;
    const std::int64_t start = SteadyMilliseconds();
    ~Ending() {  // also when memory runs out
      parts.canvas.ClearClip();
      parts.painting = false;
      parts.lastPainting = SteadyMilliseconds() - start;
      RestFromPainting(parts);
      if (!parts.invalid.empty()) parts.whenIdle.start();
    }
  } ending{*parts_};
  bool whole = true;
  for (const PixelBox& box : now) {
    parts_->canvas.SetClip(box);
    try {
      // Once a call returns false, the handler isn't called again and the boxes from there on go
      // back to the list: if the second of three is broken off, the second and third wait for the
      // next turn.
      whole = whole && parts_->events.paint(box);
    } catch (const std::bad_alloc&) {  // scopes repaint on their way out: it must end here
      if (whenOutOfMemory) whenOutOfMemory();
      return;
    }
    if (!whole) parts_->invalid.push_back(box);
  }
}

void BoardWindow::Validate() {
  parts_->whenIdle.stop();
  parts_->invalid.clear();
}

void BoardWindow::Scroll(int right, int down) {
  Canvas& canvas = parts_->canvas;
  canvas.Scroll(right, down);
  // Waiting boxes move along with the pixels they stand for. The list is taken out first, because
  // Invalidate fills it again.
  for (const PixelBox& box : std::exchange(parts_->invalid, {}))
    Invalidate({box.left + right, box.top + down, box.right + right, box.bottom + down});
  const int width = canvas.Width(), height = canvas.Height();
  // Only the bared strip needs painting: in a width of 100, moving by 10 bares columns 0 to 9, by
  // -10 columns 90 to 99. A move of 0 gives an empty box, which Invalidate drops, and one beyond
  // the width is cut to the whole canvas.
  Invalidate(right > 0 ? PixelBox{0, 0, right, height} : PixelBox{width + right, 0, width, height});
  Invalidate(down > 0 ? PixelBox{0, 0, width, down} : PixelBox{0, height + down, width, height});
}

void BoardWindow::SetScrollBar(bool horizontal, int centre, int length) {
  QScrollBar* const bar = parts_->bars[horizontal];
  const QSignalBlocker quiet(bar);
  length = std::clamp(length, scrollEnd / 50, scrollEnd);
  bar->setPageStep(length);
  bar->setSingleStep(std::max(1, length / 10));
  // The value is the centre of the visible part, so it stays half a length away from both ends. If
  // scrollEnd were 10000, a length of 2000 would allow 1000 to 9000.
  bar->setRange(length / 2, scrollEnd - length / 2);
  bar->setValue(centre);
  // Read back, because the bar holds the value within its range.
  parts_->barPlaces[horizontal] = bar->value();
}

void BoardWindow::ShowScrollBars(bool show) {
  for (QScrollBar* bar : parts_->bars) bar->setVisible(show);
}

void BoardWindow::SetTitle(std::string_view title) {
  parts_->frame->title = ToToolkit(title);
  parts_->frame->ShowTitle();
}
std::string BoardWindow::GetTitle() const { return FromToolkit(parts_->frame->title); }
void BoardWindow::MarkUnsaved(bool unsaved) { parts_->frame->setWindowModified(unsaved); }

WindowPlace BoardWindow::GetPlace() const {
  WindowPlace place = PlaceOf(*parts_->frame);
  const QRect& normal = parts_->frame->normal;
  // The geometry of a minimised or maximised frame isn't its own place, so the kept one is
  // reported along with the state.
  if (place.state != WindowPlace::Normal)
    place = {normal.x(), normal.y(), normal.width(), normal.height(), place.state};
  return place;
}

void BoardWindow::SetPlace(const WindowPlace& place) {
  // The frame must be back to normal before it gets a geometry, and is minimised or maximised only
  // after that.
  if (place.state == WindowPlace::Normal && (parts_->frame->isMinimized() || parts_->frame->isMaximized()))
    parts_->frame->showNormal();
  if (place.width > 0 && place.height > 0) parts_->frame->setGeometry(place.x, place.y, place.width, place.height);
  if (place.state == WindowPlace::Minimised) parts_->frame->showMinimized();
  if (place.state == WindowPlace::Maximised) parts_->frame->showMaximized();
}

void BoardWindow::Activate() {
  if (parts_->frame->isMinimized()) parts_->frame->showNormal();
  BoardArea()->setActiveSubWindow(parts_->frame);
  parts_->view->setFocus();
}

bool BoardWindow::MayClose() const { return !parts_->events.mayClose || parts_->events.mayClose(); }
// Goes through closeEvent, so the window can refuse.
void BoardWindow::Close() { parts_->frame->close(); }

void BoardWindow::Discard() {
  QCloseEvent event;
  BoardSubWindow* const frame = parts_->frame;
  frame->Leave(&event);
  // Leave was given an event made here, not one from the toolkit's close(), so the frame isn't
  // deleted by its attribute and has to be deleted here, once control is back in the event loop.
  frame->deleteLater();
}

void DiscardBoardWindows() {
  while (!windows.empty()) {
    BoardSubWindow* const frame = windows.back()->GetParts().frame;
    // Takes the window off the list, which is what ends the loop. Deleting the frame then deletes
    // the BoardWindow through the connection made in Leave.
    frame->Leave(nullptr);
    delete frame;
  }
}

void DeliverMouse(const InputEvent& event) {
  auto& parts = event.window->GetParts();
  if (parts.open && parts.events.mouse) parts.events.mouse(event);
}

}  // namespace kdx
