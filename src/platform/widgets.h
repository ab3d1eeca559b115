// widgets.h: what the .cpp files of platform/ share about the toolkit's widgets. Not for other folders.
#pragma once

#include <new>
#include <string>
#include <string_view>

#include "platform/event_loop.h"
#include "platform/input.h"
#include "platform/windows.h"

class QColor;
class QIcon;
class QInputEvent;
class QKeyEvent;
class QMainWindow;
class QMdiArea;
class QPainter;
class QPointF;
class QRectF;
class QSize;
class QString;
class QWidget;

namespace kdx {

QString ToToolkit(std::string_view text);
std::string FromToolkit(const QString& text);

QColor ToolkitColour(Colour colour);
WindowPlace PlaceOf(const QWidget& window);
int LatinKey(const QKeyEvent& event);                                 // by its place on keyboards with other letters
InputEvent NewInput(InputEvent::Kind kind, const QInputEvent& from);  // with its Shift, Ctrl and Alt

// Calls a slot that may be empty. Exhausted memory ends that call alone.
template <class Slot, class... Arguments>
void Call(const Slot& slot, Arguments... arguments) {
  if (!slot) return;
  try {
    const Slot kept = slot;  // it may replace itself
    kept(arguments...);
  } catch (const std::bad_alloc&) {
    if (whenOutOfMemory) whenOutOfMemory();
  }
}

void NeedApplication();  // dialogs and menus may come before StartApplication

QMainWindow* FrameWidget();              // nil before OpenFrame
QMdiArea* BoardArea();                   // nil before OpenFrame
QWidget* DialogParent();                 // what a new dialog belongs to: the active window of the program
bool OfferKey(const InputEvent& event);  // to the frame's slot
void OfferLayer(int index);              // to the frame's slot

// To the slots of a board window.
void DeliverMouse(const InputEvent& event);
void OfferScroll(BoardWindow& window, bool horizontal, ScrollAction action, int position = 0);
void OfferSize(BoardWindow& window, double times);  // `times`: the screen has so many more pixels than before

// The part of a board window that shows the picture and takes the mouse.
QWidget* NewBoardView(QWidget* parent, BoardWindow& window);
QWidget* BoardViewOf(const BoardWindow& window);
bool IsBoardView(const QWidget* widget);
BoardWindow& WindowOfView(const QWidget* view);
void PaintWhenIdle(BoardWindow& window);  // what is invalid

// Delivers an event to its slot, or keeps it while input is held.
void ReceiveInput(const InputEvent& event);
void ForgetInputOf(const BoardWindow& window);
bool IsWaitingForInput();  // a command does, with nothing else to do
bool IsWorkPolling();      // work lets events in for a moment
// True when a window, by its number, or the frame, 0, must wait with closing: the running command ends as with Escape,
// then it is asked again.
bool PutOffClosing(int window);
// While a command works, only what was opened since then takes part: dialogs, menus, windows of the command.
bool BelongsToWork(const QWidget* widget);
void MarkAsOfWork(QWidget* widget);
void WatchInput();  // once, by StartApplication
// What draws a widget for the toolkit may let no events in: the toolkit would begin to paint amid its own painting.
class WidgetPainting {
 public:
  WidgetPainting();
  ~WidgetPainting();
  WidgetPainting(const WidgetPainting&) = delete;
  WidgetPainting& operator=(const WidgetPainting&) = delete;
};
void KeepPointer(const QPointF& onScreen);
void ForgetPointerIn(const BoardWindow& window);

// The pictures of resources/pictures.txt, drawn in whatever size.
QIcon ToolPicture(std::string_view name);
void PaintPicture(QPainter& painter, std::string_view name, const QRectF& where);
QSize PictureSize(std::string_view name);  // its own; empty when there is none

void SetPixelRatio(double value);  // what Canvas::PixelRatio answers: that of the screen where the boards are

void DiscardBoardWindows();  // without asking, when the frame goes

// The bars of the frame, made by OpenFrame.
QWidget* NewToolBox(const FrameEvents& events);
QWidget* NewStatusBar();

}  // namespace kdx
