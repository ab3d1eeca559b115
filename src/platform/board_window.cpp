// board_window.cpp: a board window: its picture, its scroll bars, and the parts that wait to be painted.
#include <QApplication>
#include <QCloseEvent>
#include <QGridLayout>
#include <QIcon>
#include <QMainWindow>
#include <QMdiArea>
#include <QMdiSubWindow>
#include <QMouseEvent>
#include <QPainter>
#include <QScrollBar>
#include <QTimer>
#include <QVarLengthArray>
#include <algorithm>
#include <cmath>
#include <optional>
#include <utility>

#include "platform/widgets.h"

namespace kdx {

namespace {

std::vector<BoardWindow*> windows;           // of boards
std::vector<BoardWindow*> besides;           // the others
QPointF pointer;                             // on the screen, as the program keeps it
std::optional<QPoint> sentTo;                // where the program has put it; nothing once it was moved by hand
const BoardWindow* pointedWindow = nullptr;  // the one that it was last seen by, at this pixel
Pixel pointedPixel;
const BoardWindow* mouseWindow = nullptr;  // the one that it was last moved over by hand
int cursorKind = 0;
constexpr int mostInvalid = 8;  // parts of a window that wait to be painted

QCursor CrossCursor(bool diagonal) {
  QPixmap picture(33, 33);
  picture.fill(Qt::transparent);
  QPainter painter(&picture);
  for (const auto& [colour, width] : {std::pair{QColor(0, 0, 0, 160), 3}, std::pair{QColor(Qt::white), 1}}) {
    painter.setPen(QPen(colour, width));
    for (const int side : {-1, 1})
      for (const int other : {-1, 1}) {
        const QPointF from = diagonal   ? QPointF(3 * side, 3 * other)
                             : side < 0 ? QPointF(4 * other, 0)
                                        : QPointF(0, 4 * other);
        const QPointF to = diagonal ? QPointF(11 * side, 11 * other) : from * 3.75;
        painter.drawLine(from + QPointF(16, 16), to + QPointF(16, 16));
      }
  }
  painter.end();
  return QCursor(picture, 16, 16);
}

const QCursor& CursorOfKind(int kind) {
  static const QCursor arrow(Qt::ArrowCursor), upright = CrossCursor(false), diagonal = CrossCursor(true),
                                               hourglass(Qt::WaitCursor);
  return kind == 1 || kind == 2 ? upright : kind == 3 ? diagonal : kind == 4 ? hourglass : arrow;
}

InputEvent::Button ButtonOf(Qt::MouseButtons buttons) {
  if (buttons & Qt::LeftButton) return InputEvent::Left;
  if (buttons & Qt::RightButton) return InputEvent::Right;
  return buttons & Qt::MiddleButton ? InputEvent::Middle : InputEvent::NoButton;
}

class View;
class SubWindow;
void Scroll(BoardWindow& window, bool horizontal, ScrollAction action, int position = 0);
void Zoom(const BoardWindow& window, bool in);
BoardWindow* NewWindow(std::string_view title, const WindowPlace& place, BoardWindowEvents events, BoardWindow* board);

}  // namespace

struct BoardWindow::Parts {
  SubWindow* frame = nullptr;
  View* view = nullptr;
  QScrollBar* bars[2] = {};  // vertical, horizontal
  int barPlaces[2] = {};
  Canvas canvas;
  BoardWindowEvents events;
  QVarLengthArray<PixelBox, mostInvalid> invalid;  // none overlaps another; needs no memory
  QTimer whenIdle;
  bool painting = false;
  bool open = false;  // its events are delivered
  int number = 0;
  BoardWindow* board = nullptr;  // that it stands beside; nil for the window of a board
};

namespace {

class View : public QWidget {
 public:
  View(QWidget* parent, BoardWindow* window) : QWidget(parent), window(window) {
    setFocusPolicy(Qt::StrongFocus);
    setMouseTracking(true);
    setAttribute(Qt::WA_OpaquePaintEvent);
    setAttribute(Qt::WA_InputMethodEnabled, false);
    setCursor(CursorOfKind(cursorKind));
    setMinimumSize(64, 48);
    setObjectName("board");
  }

  Pixel OnCanvas(const QPointF& local) const {
    return {int(std::floor(local.x() * devicePixelRatioF())), int(std::floor(local.y() * devicePixelRatioF()))};
  }

  void ShowTouched() {
    const PixelBox box = window->GetCanvas().TakeTouched();
    const double ratio = devicePixelRatioF();
    update(QRectF(box.left / ratio, box.top / ratio, box.Width() / ratio, box.Height() / ratio).toAlignedRect());
  }

  BoardWindow* const window;

 protected:
  void paintEvent(QPaintEvent* event) override {
    const Canvas& canvas = window->GetCanvas();
    // The frame may have come to a screen that magnifies otherwise, which only asks for a picture.
    if (Pixel{canvas.Width(), canvas.Height()} != SizeInPixels())
      QMetaObject::invokeMethod(
          this, [this] { FitCanvas(); }, Qt::QueuedConnection);
    QImage image(reinterpret_cast<const uchar*>(canvas.Data()), canvas.Width(), canvas.Height(), QImage::Format_RGB32);
    image.setDevicePixelRatio(devicePixelRatioF());
    QPainter painter(this);
    painter.setClipRegion(event->region());
    painter.drawImage(0, 0, image);
    auto& parts = window->GetParts();
    if (!parts.invalid.empty() && !parts.painting) parts.whenIdle.start();
  }

  void resizeEvent(QResizeEvent*) override { FitCanvas(); }

  void mousePressEvent(QMouseEvent* event) override { Take(*event, InputEvent::Press, ButtonOf(event->button())); }
  void mouseReleaseEvent(QMouseEvent* event) override { Take(*event, InputEvent::Release, ButtonOf(event->button())); }
  void mouseDoubleClickEvent(QMouseEvent* event) override {
    Take(*event, InputEvent::DoubleClick, ButtonOf(event->button()));
  }
  void leaveEvent(QEvent*) override {
    if (mouseWindow == window) mouseWindow = nullptr;
  }
  void mouseMoveEvent(QMouseEvent* event) override {
    // The desktop also reports the moves that the program made itself.
    if (!Rests(*event) && OnCanvas(event->position()) != PointerIn(*window))
      Take(*event, InputEvent::Move, ButtonOf(event->buttons()));
  }
  // By the lines of the scroll bars; with Ctrl it zooms as Page Up and Page Down do.
  void wheelEvent(QWheelEvent* event) override {
    const QPoint turn = event->angleDelta();
    if (event->modifiers() & Qt::ControlModifier) {
      const int notches = FullNotches(turnedToZoom_, turn.y());
      for (int i = 0; i < std::abs(notches); ++i) Zoom(*window, notches > 0);
      return;
    }
    const bool horizontal = std::abs(turn.x()) > std::abs(turn.y());
    const int lines =
        FullNotches(turned_[horizontal], (horizontal ? turn.x() : turn.y()) * QApplication::wheelScrollLines());
    for (int i = 0; i < std::abs(lines); ++i)
      Scroll(*window, horizontal, lines > 0 ? ScrollAction::LineBack : ScrollAction::LineForward);
  }

 private:
  // What a touchpad turns in smaller steps adds up.
  static int FullNotches(int& turned, int turn) {
    constexpr int notch = 120;
    turned += turn;
    return std::exchange(turned, turned % notch) / notch;
  }

  Pixel SizeInPixels() const {
    return {int(std::lround(width() * devicePixelRatioF())), int(std::lround(height() * devicePixelRatioF()))};
  }

  void FitCanvas() {
    auto& parts = window->GetParts();
    const Pixel size = SizeInPixels();
    const double ratio = devicePixelRatioF(), before = std::exchange(ratio_, ratio);
    constexpr int largeScreen = 1200;  // rows; lines of one pixel are hard to see there
    SetPixelRatio(ratio);
    parts.canvas.SetFinestLine(std::max(int(std::lround(ratio)), size.y > largeScreen ? 2 : 1));
    parts.canvas.SetSize(size.x, size.y);
    window->Invalidate();
    if (ratio != before && before > 0 && parts.open && parts.events.magnified) parts.events.magnified(ratio / before);
    if (parts.open && parts.events.resized) parts.events.resized();
  }

  // The desktop puts the pointer on whole points only. Where it magnifies, they are larger than a pixel.
  bool Rests(const QMouseEvent& event) const {
    if (!sentTo || pointedWindow != window) return false;
    const QPointF away = event.globalPosition() - *sentTo;
    const auto isNear = [](double distance) { return distance > -0.5 && distance < 1; };
    return isNear(away.x()) && isNear(away.y());
  }

  void Take(const QMouseEvent& event, InputEvent::Kind kind, InputEvent::Button button) {
    if (!Rests(event)) {
      KeepPointer(event.globalPosition());
      pointedWindow = window;
      pointedPixel = OnCanvas(event.position());
      sentTo.reset();
      mouseWindow = QRectF(rect()).contains(event.position()) ? window : nullptr;
    }
    InputEvent input = NewInput(kind, event);
    input.button = button;
    input.window = window;
    input.at = pointedPixel;
    ReceiveInput(input);
  }

  int turned_[2] = {};  // of the wheel, vertically and horizontally
  int turnedToZoom_ = 0;
  double ratio_ = 0;  // of the canvas; 0 before there was one
};

class SubWindow : public QMdiSubWindow {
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
    if (!window || ((BelongsToWork(this) || !PutOffClosing(window->GetNumber())) && window->MayClose()))
      Leave(event);
    else
      event->ignore();
  }

 private:
  void KeepPlace() {
    if (isVisible() && !isMaximized() && !isMinimized()) normal = geometry();
  }

 public:
  void Leave(QCloseEvent* event) {
    BoardWindow* const leaving = window;
    if (!leaving) return;
    window = nullptr;
    auto& parts = leaving->GetParts();
    ForgetInputOf(*leaving);
    for (const BoardWindow** pointed : {&pointedWindow, &mouseWindow})
      if (*pointed == leaving) *pointed = nullptr;
    std::erase(windows, leaving);
    std::erase(besides, leaving);
    for (BoardWindow* beside : std::vector(besides))
      if (beside->GetParts().board == leaving) beside->Discard();
    parts.open = false;
    parts.whenIdle.stop();
    parts.canvas.whenTouched = nullptr;
    // The caller may still stand in one of the window's own operations.
    connect(this, &QObject::destroyed, qApp, [leaving] { delete leaving; });
    setAttribute(Qt::WA_DeleteOnClose);
    if (event) QMdiSubWindow::closeEvent(event);  // another window is active from here on
    if (parts.events.closed) parts.events.closed();
  }
};

void Scroll(BoardWindow& window, bool horizontal, ScrollAction action, int position) {
  const auto& parts = window.GetParts();
  if (!parts.open || !parts.events.scrolled || (IsInputHeld() && !IsWaitingForInput())) return;
  parts.events.scrolled(horizontal, action, position);
  if (IsWaitingForInput()) ReceiveInput({});  // something else lies under the pointer now
}

// The keys count for the active window only.
void Zoom(const BoardWindow& window, bool in) {
  if (&window != BoardWindow::Active() || (IsInputHeld() && !IsWaitingForInput())) return;
  InputEvent key;
  key.kind = InputEvent::KeyPress;
  key.key = in ? KeyPageUp : KeyPageDown;
  ReceiveInput(key);
}

void TakeScroll(BoardWindow& window, bool horizontal, int action) {
  auto& parts = window.GetParts();
  QScrollBar* const bar = parts.bars[horizontal];
  const int position = bar->sliderPosition();
  bar->setSliderPosition(parts.barPlaces[horizontal]);  // the view decides where the bar stands
  switch (action) {
    case QAbstractSlider::SliderSingleStepSub: return Scroll(window, horizontal, ScrollAction::LineBack);
    case QAbstractSlider::SliderSingleStepAdd: return Scroll(window, horizontal, ScrollAction::LineForward);
    case QAbstractSlider::SliderPageStepSub: return Scroll(window, horizontal, ScrollAction::PageBack);
    case QAbstractSlider::SliderPageStepAdd: return Scroll(window, horizontal, ScrollAction::PageForward);
    case QAbstractSlider::SliderMove: return Scroll(window, horizontal, ScrollAction::Position, position);
    default: return;
  }
}

// The whole area for the first window; the next ones step down from the one on top.
QRect PlaceForNew(const WindowPlace& place) {
  if (place.width > 0 && place.height > 0) return {place.x, place.y, place.width, place.height};
  const PixelBox area = GetFrameArea();
  const QMdiSubWindow* const top = BoardArea()->currentSubWindow();
  if (!top || top->isMinimized() || top->isMaximized()) return {3, 3, area.Width() - 6, area.Height() - 6};
  const auto [border, caption, leastWidth, leastHeight] = GetFrameMetrics();
  QRect next = top->geometry().translated(border, caption + border);
  next.moveTo(std::max(next.x(), 3), std::max(next.y(), 3));
  next.setRight(std::min(next.right(), area.right - 4));
  next.setBottom(std::min(next.bottom(), area.bottom - 4));
  return next.united({next.topLeft(), QSize(leastWidth, leastHeight)});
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

namespace {

BoardWindow* NewWindow(std::string_view title, const WindowPlace& place, BoardWindowEvents events, BoardWindow* board) {
  const QRect where = PlaceForNew(place);
  auto* const window = new BoardWindow(std::make_unique<BoardWindow::Parts>());
  BoardWindow::Parts& parts = window->GetParts();
  parts.board = board;
  static int lastNumber = 0;
  parts.number = ++lastNumber;
  parts.events = std::move(events);

  parts.frame = new SubWindow;
  parts.frame->window = window;
  auto* const content = new QWidget;
  parts.view = new View(content, window);
  auto* const grid = new QGridLayout(content);
  grid->setContentsMargins(0, 0, 0, 0);
  grid->setSpacing(0);
  grid->addWidget(parts.view, 0, 0);
  QPalette barColours = content->palette();
  barColours.setColor(QPalette::Button, QColor(0xb9, 0xc1, 0xcb));
  for (const bool horizontal : {false, true}) {
    QScrollBar*& bar = parts.bars[horizontal];
    bar = new QScrollBar(horizontal ? Qt::Horizontal : Qt::Vertical, content);
    bar->setContextMenuPolicy(Qt::PreventContextMenu);
    bar->setFocusPolicy(Qt::NoFocus);
    bar->setPalette(barColours);
    bar->setRange(0, BoardWindow::scrollEnd);
    grid->addWidget(bar, horizontal, !horizontal);
    QObject::connect(bar, &QAbstractSlider::actionTriggered, parts.view,
                     [window, horizontal](int action) { TakeScroll(*window, horizontal, action); });
  }
  content->setFocusProxy(parts.view);
  parts.frame->setWidget(content);
  parts.frame->title = ToToolkit(title);
  parts.frame->ShowTitle();
  parts.frame->setWindowIcon(ToolPicture("PCB"));

  parts.whenIdle.setSingleShot(true);
  QObject::connect(&parts.whenIdle, &QTimer::timeout, parts.view, [window] { window->PaintNow(); });
  parts.canvas.whenTouched = [view = parts.view] {
    QMetaObject::invokeMethod(
        view, [view] { view->ShowTouched(); }, Qt::QueuedConnection);
  };

  // The focus comes earlier, when another window is still the active one.
  QObject::connect(BoardArea(), &QMdiArea::subWindowActivated, parts.view, [window](const QMdiSubWindow* active) {
    const BoardWindow::Parts& parts = window->GetParts();
    if (active != parts.frame || !parts.open) return;
    Call(parts.events.activated);
    if (parts.board) Call(parts.board->GetParts().events.activated);
  });
  BoardArea()->addSubWindow(parts.frame);
  parts.frame->setGeometry(where);
  parts.frame->normal = where;
  (board ? besides : windows).push_back(window);
  if (place.state == WindowPlace::Minimised)
    parts.frame->showMinimized();
  else if (place.state == WindowPlace::Maximised)
    parts.frame->showMaximized();
  else
    parts.frame->show();
  content->layout()->activate();
  parts.open = true;
  return window;
}

}  // namespace

const std::vector<BoardWindow*>& BoardWindow::All() { return windows; }

BoardWindow* BoardWindow::Active() {
  auto* const top = BoardArea() ? dynamic_cast<SubWindow*>(BoardArea()->currentSubWindow()) : nullptr;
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

void BoardWindow::Invalidate(const PixelBox& part) {
  PixelBox added = Common(part, parts_->canvas.Area());
  if (added.IsEmpty()) return;
  auto& invalid = parts_->invalid;
  const auto overlaps = [&](const PixelBox& box) { return !Common(box, added).IsEmpty(); };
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
  if (!parts_->painting) parts_->whenIdle.start();
}

void BoardWindow::Invalidate() { Invalidate(parts_->canvas.Area()); }
bool BoardWindow::IsPainting() const { return parts_->painting; }

void BoardWindow::PaintNow() {
  if (parts_->painting || !parts_->open || !parts_->events.paint) return;
  // A window that nobody sees is painted when it is seen.
  if (parts_->frame->isMinimized() || parts_->view->visibleRegion().isEmpty()) return;
  parts_->whenIdle.stop();
  const auto now = std::exchange(parts_->invalid, {});
  parts_->painting = true;
  struct Ending {
    Parts& parts;
    ~Ending() {  // also when memory runs out
      parts.canvas.ClearClip();
      parts.painting = false;
      if (!parts.invalid.empty()) parts.whenIdle.start();
    }
  } ending{*parts_};
  bool whole = true;
  for (const PixelBox& box : now) {
    parts_->canvas.SetClip(box);
    try {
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
  for (const PixelBox& box : std::exchange(parts_->invalid, {}))
    Invalidate({box.left + right, box.top + down, box.right + right, box.bottom + down});
  const int width = canvas.Width(), height = canvas.Height();
  Invalidate(right > 0 ? PixelBox{0, 0, right, height} : PixelBox{width + right, 0, width, height});
  Invalidate(down > 0 ? PixelBox{0, 0, width, down} : PixelBox{0, height + down, width, height});
}

void BoardWindow::SetScrollBar(bool horizontal, int centre, int length) {
  QScrollBar* const bar = parts_->bars[horizontal];
  const QSignalBlocker quiet(bar);
  length = std::clamp(length, scrollEnd / 50, scrollEnd);
  bar->setPageStep(length);
  bar->setSingleStep(std::max(1, length / 10));
  bar->setRange(length / 2, scrollEnd - length / 2);
  bar->setValue(centre);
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
  if (place.state != WindowPlace::Normal)
    place = {normal.x(), normal.y(), normal.width(), normal.height(), place.state};
  return place;
}

void BoardWindow::SetPlace(const WindowPlace& place) {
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
void BoardWindow::Close() { parts_->frame->close(); }

void BoardWindow::Discard() {
  QCloseEvent event;
  SubWindow* const frame = parts_->frame;
  frame->Leave(&event);
  frame->deleteLater();
}

void DiscardBoardWindows() {
  while (!windows.empty()) {
    SubWindow* const frame = windows.back()->GetParts().frame;
    frame->Leave(nullptr);
    delete frame;
  }
}

// ---- The pointer

void KeepPointer(const QPointF& onScreen) {
  pointer = onScreen;
  pointedWindow = nullptr;
}

Pixel PointerIn(const BoardWindow& window) {
  if (pointedWindow == &window) return pointedPixel;
  const View& view = *window.GetParts().view;
  return view.OnCanvas(view.mapFromGlobal(pointer));
}

void MovePointer(const BoardWindow& window, Pixel to) {
  const View& view = *window.GetParts().view;
  const double ratio = view.devicePixelRatioF();
  KeepPointer(view.mapToGlobal(QPointF((to.x + 0.5) / ratio, (to.y + 0.5) / ratio)));
  pointedWindow = &window;
  pointedPixel = to;
  mouseWindow = nullptr;
  sentTo = QPoint(int(std::floor(pointer.x())), int(std::floor(pointer.y())));
  QCursor::setPos(*sentTo);
}

bool IsMouseOver(const BoardWindow& window) { return mouseWindow == &window; }

void ShowCursorKind(int kind) {
  if (kind == cursorKind) return;
  cursorKind = kind;
  for (BoardWindow* window : windows) window->GetParts().view->setCursor(CursorOfKind(kind));
}

bool IsBoardView(const QWidget* widget) { return dynamic_cast<const View*>(widget) != nullptr; }
BoardWindow& WindowOfView(const QWidget* view) { return *static_cast<const View*>(view)->window; }

void DeliverMouse(const InputEvent& event) {
  auto& parts = event.window->GetParts();
  if (parts.open && parts.events.mouse) parts.events.mouse(event);
}

}  // namespace kdx
