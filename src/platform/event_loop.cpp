// event_loop.cpp: the toolkit's application object and what runs from its event loop.
#include "platform/event_loop.h"

#include <fcntl.h>
#include <unistd.h>

#include <QAbstractButton>
#include <QApplication>
#include <QFont>
#include <QFontDatabase>
#include <QFontInfo>
#include <QPalette>
#include <QPixmapCache>
#include <QProxyStyle>
#include <QShortcutEvent>
#include <QSocketNotifier>
#include <QStyleOption>
#include <QTimer>
#include <algorithm>
#include <atomic>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <ctime>
#include <map>
#include <memory>
#include <new>

#include "platform/input.h"
#include "platform/memory.h"
#include "platform/widgets.h"

namespace kdx {

std::function<void()> whenOutOfMemory;

namespace {

bool running = false;
QtMessageHandler usualMessages = nullptr;

// A button that is pressed by its letter acts at once. The toolkit shows it pressed first, for a tenth of a second, and
// Enter, typed meanwhile, would close the dialog before it has acted.
bool PressByLetter(QObject* receiver, QEvent* event) {
  if (event->type() != QEvent::Shortcut || static_cast<QShortcutEvent*>(event)->isAmbiguous()) return false;
  auto* const button = qobject_cast<QAbstractButton*>(receiver);
  if (!button) return false;
  button->click();
  return true;
}

class Application : public QApplication {
 public:
  using QApplication::QApplication;

  bool notify(QObject* receiver, QEvent* event) override {
    try {
      return PressByLetter(receiver, event) || QApplication::notify(receiver, event);
    } catch (const std::bad_alloc&) {
      if (whenOutOfMemory) whenOutOfMemory();
      return true;
    }
  }
};

std::function<bool()> prepareEnd;

// Some displays say at every step what they can't do. Others may end before the program, as some sessions do: when the
// toolkit has said so, it ends the program.
void HearToolkit(QtMsgType type, const QMessageLogContext& context, const QString& text) {
  const bool isRefusal =
      text.startsWith("This plugin does not support") || text.startsWith("Setting cursor position is not possible");
  if (!isRefusal) usualMessages(type, context, text);
  if (prepareEnd && text.contains("connection broke")) prepareEnd();
}

std::map<int, std::unique_ptr<QTimer>>& Timers() {
  static std::map<int, std::unique_ptr<QTimer>> timers;
  return timers;
}

const char* noDisplay = nullptr;

[[noreturn]] void EndWithoutDisplay() {
  std::fputs(noDisplay, stderr);
  std::_Exit(1);
}

// What the toolkit says while it looks for the display; it gives up with a fatal message.
void WhileConnecting(QtMsgType type, const QMessageLogContext&, const QString&) {
  if (type == QtFatalMsg) EndWithoutDisplay();
}

// Shows which entry of the menu bar has the keyboard, also while its menu is closed.
class Style : public QProxyStyle {
 public:
  Style() : QProxyStyle("Fusion") {}
  void drawControl(ControlElement element, const QStyleOption* option, QPainter* painter,
                   const QWidget* widget) const override {
    const auto* entry = qstyleoption_cast<const QStyleOptionMenuItem*>(option);
    if (element != CE_MenuBarItem || !entry || !(entry->state & State_Selected))
      return QProxyStyle::drawControl(element, option, painter, widget);
    QStyleOptionMenuItem marked = *entry;
    marked.state |= State_Sunken;
    QProxyStyle::drawControl(element, &marked, painter, widget);
  }
  // Beside large letters the check marks of a menu take more room than the style reserves, and long entries lost
  // theirs.
  QSize sizeFromContents(ContentsType type, const QStyleOption* option, const QSize& contents,
                         const QWidget* widget) const override {
    constexpr int reserved = 21;
    QSize size = QProxyStyle::sizeFromContents(type, option, contents, widget);
    if (type == CT_MenuItem) size.rwidth() += std::max(size.height() - reserved, 0);
    return size;
  }
};

void SetLook() {
  // The toolkit keeps a name of every picture that it ever kept, and it does so anew for each window.
  QPixmapCache::setCacheLimit(0);
  QApplication::setStyle(new Style);
  constexpr int smallestText = 13;  // pixels; a desktop with larger letters has them here, too
  QFont font("WenQuanYi Micro Hei");
  font.setPixelSize(std::max(QFontInfo(QApplication::font()).pixelSize(), smallestText));
  QApplication::setFont(font);

  // All that the style draws with; what is left out would come from the desktop, which may be dark.
  constexpr struct {
    QPalette::ColorRole role;
    QRgb colour;
  } look[] = {{QPalette::Window, 0xf3f4f6},
              {QPalette::Button, 0xf3f4f6},
              {QPalette::Base, 0xffffff},
              {QPalette::AlternateBase, 0xf7f8fa},
              {QPalette::Light, 0xffffff},
              {QPalette::Midlight, 0xcacaca},
              {QPalette::Mid, 0xb8b8b8},
              {QPalette::Dark, 0x9f9f9f},
              {QPalette::Shadow, 0x767676},
              {QPalette::Highlight, 0x1f7a6d},
              {QPalette::HighlightedText, 0xffffff},
              {QPalette::BrightText, 0xffffff}};
  QPalette colours;
  for (const auto& [role, colour] : look) colours.setColor(role, QColor(colour));
  for (const auto role : {QPalette::WindowText, QPalette::ButtonText, QPalette::Text}) {
    colours.setColor(role, QColor(0x22, 0x28, 0x33));
    colours.setColor(QPalette::Disabled, role, QColor(0xa3, 0xa9, 0xb3));
  }
  QApplication::setPalette(colours);
}

int endPipe[2] = {-1, -1};

constexpr unsigned standstill = 10;  // seconds

// A signal may come at any moment: it only leaves word for the event loop. Where that stands still, another signal ends
// the program, or the alarm does. At the end of a session several come at once, which count as one.
void NoteSignal(int signal) {
  static std::atomic<std::time_t> first = 0;
  const std::time_t now = std::time(nullptr);
  if (first && now > first + 1) {
    std::signal(signal, SIG_DFL);
    std::raise(signal);
  }
  if (first) return;
  first = now;
  alarm(standstill);
  const char word = 0;
  [[maybe_unused]] const ssize_t written = write(endPipe[1], &word, 1);
}

}  // namespace

void StartApplication(int& argc, char** argv, const char* withoutDisplay) {
  if (qApp) return;
  KeepFreedMemory();
  noDisplay = withoutDisplay;
  const auto isSet = [](const char* name) {
    const char* value = std::getenv(name);
    return value && *value;
  };
  if (!isSet("QT_QPA_PLATFORM") && !isSet("DISPLAY") && !isSet("WAYLAND_DISPLAY")) EndWithoutDisplay();
  usualMessages = qInstallMessageHandler(WhileConnecting);
  new Application(argc, argv);  // lives until the process ends: widgets may outlast main
  qInstallMessageHandler(HearToolkit);
  QApplication::setQuitOnLastWindowClosed(false);
  SetLook();
  WatchInput();
}

bool HasChineseFont() { return !QFontDatabase::families(QFontDatabase::SimplifiedChinese).isEmpty(); }

int RunApplication() {
  running = true;
  const int code = QApplication::exec();
  running = false;
  return code;
}

// Without a running loop the toolkit would keep the wish and end the next dialog with it.
void QuitApplication(int exitCode) {
  if (running) QApplication::exit(exitCode);
}

void WhenToldToEnd(std::function<bool()> prepare) {
  if (endPipe[0] >= 0 || pipe2(endPipe, O_CLOEXEC | O_NONBLOCK)) return;
  prepareEnd = std::move(prepare);
  auto* const word = new QSocketNotifier(endPipe[0], QSocketNotifier::Read, qApp);
  QObject::connect(word, &QSocketNotifier::activated, [word] {
    word->setEnabled(false);
    constexpr int interval = 50, longest = 5000;
    StartTimer(interval, [left = longest / interval]() mutable {
      alarm(0);
      if (prepareEnd() || --left == 0) std::_Exit(0);
      alarm(standstill);
    });
  });
  for (const int signal : {SIGHUP, SIGINT, SIGTERM})
    if (std::signal(signal, NoteSignal) == SIG_IGN) std::signal(signal, SIG_IGN);  // nohup outlives its terminal
}

void PostCall(std::function<void()> call) { QMetaObject::invokeMethod(qApp, std::move(call), Qt::QueuedConnection); }

int StartTimer(int milliseconds, std::function<void()> call) {
  static int last = 0;
  auto timer = std::make_unique<QTimer>();
  QObject::connect(timer.get(), &QTimer::timeout, std::move(call));
  timer->start(milliseconds);
  Timers()[++last] = std::move(timer);
  return last;
}

void StopTimer(int timer) {
  // A timer may stop itself from its own call.
  if (auto found = Timers().find(timer); found != Timers().end()) {
    found->second->stop();
    found->second.release()->deleteLater();
    Timers().erase(found);
  }
}

void RepaintWindows() {
  if (!IsWidgetPainting()) QCoreApplication::processEvents(QEventLoop::ExcludeUserInputEvents);
}

}  // namespace kdx
