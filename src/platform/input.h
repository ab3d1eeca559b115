// input.h: keys, clicks and the pointer, as the frame and its board windows get them.
//
// Idle, every event goes to its slot at once: keys to the frame's, the mouse to the board window's.
// While a HeldInput lives, events wait in a queue instead: the running command takes those that it wants,
// and the rest is delivered in its order once the last HeldInput is gone. None is lost.
// Windows that the running command opened itself, its dialogs among them, get their input all the time.
// While the command waits for input, so does everything but the board views: title bars, scroll bars, other windows.
#pragma once

#include <deque>
#include <functional>
#include <optional>

#include "platform/canvas.h"

namespace kdx {

class BoardWindow;

// Letters and digits are their own capital characters.
enum Key : int {
  KeyBackspace = 8,
  KeyTab = 9,
  KeyEnter = 13,
  KeyEscape = 27,
  KeySpace = 32,
  KeyPageUp = 33,
  KeyPageDown = 34,
  KeyEnd = 35,
  KeyHome = 36,
  KeyLeft = 37,
  KeyUp = 38,
  KeyRight = 39,
  KeyDown = 40,
  KeyInsert = 45,
  KeyDelete = 46,
  KeyKeypad0 = 96,  // to KeyKeypad0 + 9, with Num Lock
  KeyKeypadMultiply = 106,
  KeyKeypadAdd = 107,
  KeyKeypadSubtract = 109,
  KeyF1 = 112,  // to KeyF1 + 11
};

constexpr bool IsLetterKey(int key) { return key >= 'A' && key <= 'Z'; }

struct InputEvent {
  enum Kind { None, KeyPress, Move, Press, Release, DoubleClick, Layer };
  enum Button { NoButton, Left, Right, Middle };
  Kind kind = None;
  int key = 0;               // of Layer, which is chosen in the status bar: its place there, from 0
  Button button = NoButton;  // of a move: one that is down
  bool shift = false;
  bool control = false;
  bool alt = false;
  BoardWindow* window = nullptr;  // of the mouse
  Pixel at{};                     // on the canvas of that window; may lie outside while a button is held down
};

class HeldInput {
 public:
  HeldInput();
  ~HeldInput();
  HeldInput(const HeldInput&) = delete;
  HeldInput& operator=(const HeldInput&) = delete;
};
bool IsInputHeld();

// Runs the call from the event loop once no input is held, after those posted before and ahead of the input that
// waits. What menus, tools and commands start goes this way: nothing begins inside a command, a question or a repaint.
void PostWhenFree(std::function<void()> call);

// Both need a HeldInput. Taking a button press takes its release, too.
// Sleeps until there is an event, letting windows repaint, the mouse wheel scroll and timers run; kind None after the
// time or when the view has moved, -1 waits on.
// Once a window has been asked to close, every call gives Escape, until the command has ended.
InputEvent WaitForInput(int milliseconds = -1);
std::optional<InputEvent> TakeInput(std::size_t from = 0);  // passes over so many that came earlier
void PassOn(const InputEvent& event);                       // to its slot after all

// Lets waiting events in without sleeping, for work that takes long: repaints, the clicks of its own windows,
// and input for the queue, where the work may look for what should stop it.
void PollInput();
bool IsWidgetPainting();  // nothing is let in meanwhile, and nothing may be asked
// For repaints: clicks on menus, tools and title bars are delivered afterwards. True when there were any.
bool PollInputKeepingClicks();
std::deque<InputEvent>& WaitingInput();
// A window was asked to close since the last call. It does when the command has ended, unless the wish is forgotten.
bool TakeWishToClose();
void ForgetWishToClose();

// The state at the event that was delivered or taken last.
bool IsShiftDown();
bool IsKeyDown(int key);  // now

// The program keeps the pointer itself: the mouse moves it, and so does MovePointer, even where the desktop
// refuses to move the real one. Both in pixels of the window's canvas.
Pixel PointerIn(const BoardWindow& window);
void MovePointer(const BoardWindow& window, Pixel to);
bool IsMouseOver(const BoardWindow& window);  // it was moved there by hand and hasn't left the picture

// Without it, board windows ignore the mouse and keep the focus.
void AcceptBoardMouse(bool accept);

// The cursor of every board window: 0 arrow, 1 and 2 upright cross, 3 diagonal cross, 4 hourglass.
void ShowCursorKind(int kind);

void Beep();
int CountBeeps();  // since the start

}  // namespace kdx
