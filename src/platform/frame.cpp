// frame.cpp: the frame: its layout, closing, focus, and the arrangement of the board windows.
#include <QApplication>
#include <QCloseEvent>
#include <QMainWindow>
#include <QMdiArea>
#include <QMdiSubWindow>
#include <QMenuBar>
#include <QPointer>
#include <QScreen>
#include <QSessionManager>
#include <QStyle>
#include <QThread>
#include <QVBoxLayout>
#include <utility>
#include <vector>

#include "platform/event_loop.h"
#include "platform/widgets.h"

namespace kdx {

namespace {

// A board window that fills the area, or nearly so in a cascade, grows and shrinks with it.
class Area : public QMdiArea {
 protected:
  void resizeEvent(QResizeEvent* event) override {
    const QSize old = event->oldSize();
    const auto fills = [&old](const QRect& place) {
      return place.width() * 4 > old.width() * 3 && place.height() * 4 > old.height() * 3 && !old.isEmpty();
    };
    std::vector<std::pair<QMdiSubWindow*, QSize>> filling;
    for (QMdiSubWindow* window : subWindowList())
      if (!window->isMaximized() && !window->isMinimized() && fills(window->geometry()))
        filling.emplace_back(window, window->size() + event->size() - event->oldSize());
    QMdiArea::resizeEvent(event);
    for (const auto& [window, size] : filling) window->resize(size);
  }
};

class Frame : public QMainWindow {
 public:
  FrameEvents events;
  QMdiArea* area = nullptr;

  bool MayClose() { return !events.mayClose || events.mayClose(); }

 protected:
  void closeEvent(QCloseEvent* event) override {
    event->ignore();
    if (PutOffClosing(0) || !MayClose()) return;
    event->accept();
    if (events.closing) events.closing();
    DiscardBoardWindows();
    QuitApplication(0);
  }
};

QPointer<Frame> frame;

// Names of files may hold bytes that are no UTF-8. Each becomes half a character, which no text has, and comes back.
constexpr char16_t strayByte = 0xDC00;

}  // namespace

QMainWindow* FrameWidget() { return frame; }
QMdiArea* BoardArea() { return frame ? frame->area : nullptr; }

QWidget* DialogParent() {
  QWidget* const active =
      QApplication::activeModalWidget() ? QApplication::activeModalWidget() : QApplication::activeWindow();
  return active ? active : frame;
}

bool OfferKey(const InputEvent& event) { return frame && frame->events.key && frame->events.key(event); }

void OfferLayer(int index) {
  if (!frame) return;
  Call(frame->events.layerChosen, index);
  FocusFrame();
}

QString ToToolkit(std::string_view text) {
  const auto convert = [](std::string_view piece) { return QString::fromUtf8(piece.data(), qsizetype(piece.size())); };
  QString whole = convert(text);
  if (!whole.contains(QChar::ReplacementCharacter)) return whole;
  whole.clear();
  while (!text.empty()) {
    const unsigned char first = static_cast<unsigned char>(text[0]);
    const std::string_view one = text.substr(0, first < 0xC0 ? 1 : first < 0xE0 ? 2 : first < 0xF0 ? 3 : 4);
    const QString character = convert(one);
    const bool isCharacter = !character.contains(QChar::ReplacementCharacter);
    whole += isCharacter ? character : QString(QChar(strayByte + first));
    text.remove_prefix(isCharacter ? one.size() : 1);
  }
  return whole;
}

std::string FromToolkit(const QString& text) {
  std::string bytes;
  qsizetype begin = 0;
  for (qsizetype i = 0; i < text.size(); ++i) {
    const char16_t unit = text[i].unicode();
    if (text[i].isHighSurrogate()) {
      ++i;  // with its other half
    } else if (unit >= strayByte + 0x80 && unit <= strayByte + 0xFF) {
      bytes += text.mid(begin, i - begin).toStdString() + char(unit & 0xFF);
      begin = i + 1;
    }
  }
  return bytes + text.mid(begin).toStdString();
}
QColor ToolkitColour(Colour colour) { return QColor(colour & 255, colour >> 8 & 255, colour >> 16 & 255); }

WindowPlace PlaceOf(const QWidget& window) {
  const QRect place = window.isMaximized() || window.isMinimized() ? window.normalGeometry() : window.geometry();
  return {place.x(), place.y(), place.width(), place.height(),
          window.isMinimized()   ? WindowPlace::Minimised
          : window.isMaximized() ? WindowPlace::Maximised
                                 : WindowPlace::Normal};
}

namespace {

void MakeFrame() {
  frame = new Frame;
  frame->setWindowIcon(ToolPicture("PCB"));
  frame->menuBar()->setNativeMenuBar(false);

  frame->area = new Area;
  frame->area->setBackground(QColor(0xd5, 0xd9, 0xdf));
  frame->area->setFrameShape(QFrame::NoFrame);
  frame->area->setActivationOrder(QMdiArea::ActivationHistoryOrder);  // who follows a closed window
  frame->area->setFocusPolicy(Qt::StrongFocus);
  auto* const content = new QWidget;
  auto* const rows = new QVBoxLayout(content);
  rows->setContentsMargins(0, 0, 0, 0);
  rows->setSpacing(0);
  rows->addWidget(NewToolBox(frame->events));
  rows->addWidget(frame->area, 1);
  rows->addWidget(NewStatusBar());
  frame->setCentralWidget(content);

  QObject::connect(qApp, &QGuiApplication::commitDataRequest, frame, [](QSessionManager& session) {
    if (!session.allowsInteraction()) return;
    if (!frame->close()) session.cancel();
  });
}

}  // namespace

void OpenFrame(std::string_view title, FrameEvents events) {
  if (!frame) MakeFrame();
  DiscardBoardWindows();
  frame->events = std::move(events);
  frame->setWindowTitle(ToToolkit(title));
  const QRect screen = QApplication::primaryScreen()->availableGeometry();
  frame->resize(screen.width(), screen.height() - 80);
  frame->move(screen.topLeft());  // with its title bar, unlike setGeometry
  frame->show();
  frame->area->setFocus();
}

void CloseFrame() {
  if (frame) frame->close();
}

void FocusFrame() {
  if (!frame) return;
  frame->setWindowState(frame->windowState() & ~Qt::WindowMinimized);  // maximised, if it was
  // From another program the desktop is only asked for attention.
  const QWidget* const active = QApplication::activeWindow();
  if (!active && QApplication::platformName() != "offscreen")
    QApplication::alert(frame);
  else if (active != frame)
    frame->activateWindow();
  BoardWindow* const board = BoardWindow::Active();
  if (board && board->GetPlace().state != WindowPlace::Minimised)
    board->Activate();
  else
    frame->area->setFocus();
}

namespace {

// A frame that the screen has no room for. Until the user gives it another size it counts as being where it was meant
// to be: the next screen may be a larger one again.
WindowPlace wantedPlace;
QSize sizeOnScreen;

}  // namespace

WindowPlace GetFramePlace() {
  const WindowPlace place = PlaceOf(*frame);
  if (QSize(place.width, place.height) != sizeOnScreen) return place;
  return {wantedPlace.x, wantedPlace.y, wantedPlace.width, wantedPlace.height, place.state};
}

void SetFramePlace(const WindowPlace& place) {
  const QScreen* const there = QApplication::screenAt({place.x + place.width / 2, place.y + place.height / 2});
  QRect screen = (there ? there : QApplication::primaryScreen())->availableGeometry();
  screen.setTop(screen.top() + GetFrameMetrics().caption);  // the place is that of what lies below the title bar
  QRect wanted(place.x, place.y, std::min(place.width, screen.width()), std::min(place.height, screen.height()));
  wanted.moveLeft(std::clamp(wanted.x(), screen.x(), screen.right() + 1 - wanted.width()));
  wanted.moveTop(std::clamp(wanted.y(), screen.y(), screen.bottom() + 1 - wanted.height()));
  if (place.width > 0 && place.height > 0) frame->setGeometry(wanted);
  const bool fits = wanted.size() == QSize(place.width, place.height);
  wantedPlace = place;
  sizeOnScreen = fits ? QSize() : wanted.size();
  if (place.state != WindowPlace::Maximised) return;
  // The window manager gives the size a moment later, and board windows are about to be placed in it.
  const QSize before = frame->size();
  frame->showMaximized();
  for (int waits = 0; frame->size() == before && waits < 30; ++waits) {
    QThread::msleep(10);
    RepaintWindows();
  }
}

PixelBox GetFrameArea() {
  frame->layout()->activate();  // the menu bar may have come just now
  frame->centralWidget()->layout()->activate();
  return {0, 0, frame->area->width(), frame->area->height()};
}

FrameMetrics GetFrameMetrics() {
  const QStyle& style = *QApplication::style();
  return {style.pixelMetric(QStyle::PM_MdiSubWindowFrameWidth), style.pixelMetric(QStyle::PM_TitleBarHeight), 160, 120};
}

void TileBoardWindows() { frame->area->tileSubWindows(); }

int ArrangeBoardIcons() {
  int x = 0, bottom = frame->area->height(), top = bottom;
  for (QMdiSubWindow* window : frame->area->subWindowList()) {
    if (!window->isMinimized()) continue;
    if (x > 0 && x + window->width() > frame->area->width()) {
      x = 0;
      bottom -= window->height();
    }
    top = bottom - window->height();
    window->move(x, top);
    x += window->width();
  }
  return top;
}

}  // namespace kdx
