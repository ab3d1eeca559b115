// board_view.cpp: the picture of a board window, and the pointer, which the program keeps itself.
#include <QApplication>
#include <QMouseEvent>
#include <QPainter>
#include <QWidget>
#include <algorithm>
#include <cmath>
#include <optional>
#include <utility>

#include "platform/widgets.h"

namespace kdx {

namespace {

QPointF pointer;                             // on the screen, as the program keeps it
std::optional<QPoint> sentTo;                // where the program has put it; nothing once it was moved by hand
// While this is set, PointerIn answers with pointedPixel itself, so a pixel given to MovePointer
// comes back without the rounding of a trip through screen points. KeepPointer clears it, which is
// why Take and MovePointer set it only after calling KeepPointer.
const BoardWindow* pointedWindow = nullptr;  // the one that it was last seen by, at this pixel
Pixel pointedPixel;
const BoardWindow* mouseWindow = nullptr;  // the one that it was last moved over by hand
int cursorKind = 0;

// Four arms leave the middle open. A dark translucent stroke of 3 goes under a white one of 1, so
// the cross shows on light and dark ground. Upright arms run from 4 to 4 * 3.75 = 15 pixels from
// the middle at 16, reaching 1 and 31 in a picture of 33.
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
  // The painter has to let go of the picture before the cursor takes it.
  painter.end();
  return QCursor(picture, 16, 16);
}

const QCursor& CursorOfKind(int kind) {
  // Made at the first call, because a pixmap needs the application object to exist.
  static const QCursor arrow(Qt::ArrowCursor), upright = CrossCursor(false), diagonal = CrossCursor(true),
                                               hourglass(Qt::WaitCursor);
  return kind == 1 || kind == 2 ? upright : kind == 3 ? diagonal : kind == 4 ? hourglass : arrow;
}

// Takes a set of buttons: a press or release passes the one that changed, a move passes those that
// are held. Left then goes before right, and right before middle.
InputEvent::Button ButtonOf(Qt::MouseButtons buttons) {
  if (buttons & Qt::LeftButton) return InputEvent::Left;
  if (buttons & Qt::RightButton) return InputEvent::Right;
  return buttons & Qt::MiddleButton ? InputEvent::Middle : InputEvent::NoButton;
}

// The keys count for the active window only.
void Zoom(const BoardWindow& window, bool in) {
  if (&window != BoardWindow::Active() || (IsInputHeld() && !IsWaitingForInput())) return;
  InputEvent key;
  key.kind = InputEvent::KeyPress;
  key.key = in ? KeyPageUp : KeyPageDown;
  ReceiveInput(key);
}

// What a touchpad turns in smaller steps adds up.
int FullNotches(int& turned, int turn) {
  constexpr int notch = 120;
  // The remainder keeps its sign, so turning back uses it up first. Turns of 50 and 80 give 0 and
  // then 130 / 120 = 1, with 10 left over.
  turned += turn;
  return std::exchange(turned, turned % notch) / notch;
}

// Shows the canvas of one window and turns mouse events of the toolkit into input events. It draws
// no figures: the canvas reports touched pixels, ShowTouched asks for an update, and paintEvent
// copies them to the screen.
class BoardView : public QWidget {
 public:
  BoardView(QWidget* parent, BoardWindow* window);

  Pixel OnCanvas(const QPointF& local) const;

  BoardWindow* const window;

 protected:
  void paintEvent(QPaintEvent* event) override;
  void resizeEvent(QResizeEvent*) override { FitCanvas(); }
  void mousePressEvent(QMouseEvent* event) override;
  void mouseReleaseEvent(QMouseEvent* event) override;
  void mouseDoubleClickEvent(QMouseEvent* event) override;
  void mouseMoveEvent(QMouseEvent* event) override;
  void leaveEvent(QEvent*) override;
  void wheelEvent(QWheelEvent* event) override;

 private:
  void ShowTouched();
  Pixel SizeInPixels() const;
  void FitCanvas();
  bool Rests(const QMouseEvent& event) const;
  void Take(const QMouseEvent& event, InputEvent::Kind kind, InputEvent::Button button);

  int turned_[2] = {};  // of the wheel, vertically and horizontally
  int turnedToZoom_ = 0;
  double ratio_ = 0;  // of the canvas; 0 before there was one
};

BoardView::BoardView(QWidget* parent, BoardWindow* window) : QWidget(parent), window(window) {
  setFocusPolicy(Qt::StrongFocus);
  setMouseTracking(true);
  setAttribute(Qt::WA_OpaquePaintEvent);
  setAttribute(Qt::WA_InputMethodEnabled, false);
  setCursor(CursorOfKind(cursorKind));
  setMinimumSize(64, 48);
  setObjectName("board");
  // The canvas calls this only when its touched box stops being empty, and ShowTouched empties it
  // again, so a run of figures leads to one queued call. It lapses when the view is destroyed
  // first.
  window->GetCanvas().whenTouched = [this] {
    QMetaObject::invokeMethod(
        this, [this] { ShowTouched(); }, Qt::QueuedConnection);
  };
}

// ---- The picture

Pixel BoardView::SizeInPixels() const {
  return {int(std::lround(width() * devicePixelRatioF())), int(std::lround(height() * devicePixelRatioF()))};
}

void BoardView::FitCanvas() {
  Canvas& canvas = window->GetCanvas();
  const Pixel size = SizeInPixels();
  // At the first call ratio_ is 0 and OfferSize gets 1, which means no change. Going from 1 to 1.5
  // later gives it 1.5.
  const double ratio = devicePixelRatioF(), before = std::exchange(ratio_, ratio);
  constexpr int largeScreen = 1200;  // rows; lines of one pixel are hard to see there
  SetPixelRatio(ratio);
  canvas.SetFinestLine(std::max(int(std::lround(ratio)), size.y > largeScreen ? 2 : 1));
  canvas.SetSize(size.x, size.y);
  // Comes after SetSize, because it covers the canvas as it is now.
  window->Invalidate();
  OfferSize(*window, before > 0 ? ratio / before : 1);
}

void BoardView::ShowTouched() {
  const PixelBox box = window->GetCanvas().TakeTouched();
  const double ratio = devicePixelRatioF();
  // Pixels become points here, and aligning rounds outwards: a left edge at pixel 3 with a ratio
  // of 2 is 1.5, so the update starts at point 1.
  update(QRectF(box.left / ratio, box.top / ratio, box.Width() / ratio, box.Height() / ratio).toAlignedRect());
}

void BoardView::paintEvent(QPaintEvent* event) {
  const Canvas& canvas = window->GetCanvas();
  // The frame may have come to a screen that magnifies otherwise, which only asks for a picture.
  if (Pixel{canvas.Width(), canvas.Height()} != SizeInPixels())
    QMetaObject::invokeMethod(
        this, [this] { FitCanvas(); }, Qt::QueuedConnection);
  // The image borrows the memory of the canvas without a copy, so the canvas must keep its size
  // until the painting is over.
  QImage image(reinterpret_cast<const uchar*>(canvas.Data()), canvas.Width(), canvas.Height(), QImage::Format_RGB32);
  image.setDevicePixelRatio(devicePixelRatioF());
  QPainter painter(this);
  painter.setClipRegion(event->region());
  painter.drawImage(0, 0, image);
  // PaintNow leaves the parts of a hidden window waiting. When the window comes into view, this
  // starts the timer for them.
  PaintWhenIdle(*window);
}

// ---- The mouse

Pixel BoardView::OnCanvas(const QPointF& local) const {
  // Floor, not truncation: a drag can go past the left edge, and -0.4 must become -1 and not the
  // first column.
  return {int(std::floor(local.x() * devicePixelRatioF())), int(std::floor(local.y() * devicePixelRatioF()))};
}

// The desktop puts the pointer on whole points only. Where it magnifies, they are larger than a pixel.
bool BoardView::Rests(const QMouseEvent& event) const {
  if (!sentTo || pointedWindow != window) return false;
  const QPointF away = event.globalPosition() - *sentTo;
  // sentTo holds whole points, but an event may carry a fraction: 100.75 still rests on 100, and
  // 101 doesn't.
  const auto isNear = [](double distance) { return distance > -0.5 && distance < 1; };
  return isNear(away.x()) && isNear(away.y());
}

void BoardView::Take(const QMouseEvent& event, InputEvent::Kind kind, InputEvent::Button button) {
  // While the pointer rests where MovePointer put it, pointedPixel stays, so a click hits exactly
  // that pixel even where one point covers several.
  if (!Rests(event)) {
    KeepPointer(event.globalPosition());
    pointedWindow = window;
    pointedPixel = OnCanvas(event.position());
    sentTo.reset();
    // During a drag the events keep coming from outside the view, and then the mouse is over no
    // window.
    mouseWindow = QRectF(rect()).contains(event.position()) ? window : nullptr;
  }
  InputEvent input = NewInput(kind, event);
  input.button = button;
  input.window = window;
  input.at = pointedPixel;
  ReceiveInput(input);
}

void BoardView::mousePressEvent(QMouseEvent* event) { Take(*event, InputEvent::Press, ButtonOf(event->button())); }
void BoardView::mouseReleaseEvent(QMouseEvent* event) { Take(*event, InputEvent::Release, ButtonOf(event->button())); }
void BoardView::mouseDoubleClickEvent(QMouseEvent* event) {
  Take(*event, InputEvent::DoubleClick, ButtonOf(event->button()));
}
void BoardView::mouseMoveEvent(QMouseEvent* event) {
  // The desktop also reports the moves that the program made itself.
  if (!Rests(*event) && OnCanvas(event->position()) != PointerIn(*window))
    Take(*event, InputEvent::Move, ButtonOf(event->buttons()));
}
void BoardView::leaveEvent(QEvent*) {
  if (mouseWindow == window) mouseWindow = nullptr;
}

// By the lines of the scroll bars; with Ctrl it zooms as Page Up and Page Down do.
void BoardView::wheelEvent(QWheelEvent* event) {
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
    OfferScroll(*window, horizontal, lines > 0 ? ScrollAction::LineBack : ScrollAction::LineForward);
}

const BoardView& ViewOf(const BoardWindow& window) { return *static_cast<const BoardView*>(BoardViewOf(window)); }

}  // namespace

QWidget* NewBoardView(QWidget* parent, BoardWindow& window) { return new BoardView(parent, &window); }

// ---- The pointer

void KeepPointer(const QPointF& onScreen) {
  pointer = onScreen;
  pointedWindow = nullptr;
}

// Called when a window leaves. Its address must not stay behind, since a later window could get
// the same one and be taken for it.
void ForgetPointerIn(const BoardWindow& window) {
  for (const BoardWindow** pointed : {&pointedWindow, &mouseWindow})
    if (*pointed == &window) *pointed = nullptr;
}

Pixel PointerIn(const BoardWindow& window) {
  if (pointedWindow == &window) return pointedPixel;
  const BoardView& view = ViewOf(window);
  return view.OnCanvas(view.mapFromGlobal(pointer));
}

void MovePointer(const BoardWindow& window, Pixel to) {
  const BoardView& view = ViewOf(window);
  const double ratio = view.devicePixelRatioF();
  // Aims at the middle of the pixel: pixel 3 with a ratio of 2 lies at point 1.75, which OnCanvas
  // turns back into 3.
  KeepPointer(view.mapToGlobal(QPointF((to.x + 0.5) / ratio, (to.y + 0.5) / ratio)));
  pointedWindow = &window;
  pointedPixel = to;
  mouseWindow = nullptr;
  sentTo = QPoint(int(std::floor(pointer.x())), int(std::floor(pointer.y())));
  // Comes last, because Rests knows the move that the desktop reports in answer by sentTo and
  // pointedWindow.
  QCursor::setPos(*sentTo);
}

bool IsMouseOver(const BoardWindow& window) { return mouseWindow == &window; }

void ShowCursorKind(int kind) {
  if (kind == cursorKind) return;
  cursorKind = kind;
  for (BoardWindow* window : BoardWindow::All()) BoardViewOf(*window)->setCursor(CursorOfKind(kind));
}

bool IsBoardView(const QWidget* widget) { return dynamic_cast<const BoardView*>(widget) != nullptr; }
// The cast is unchecked, so the widget must be one that IsBoardView accepts.
BoardWindow& WindowOfView(const QWidget* view) { return *static_cast<const BoardView*>(view)->window; }

}  // namespace kdx
