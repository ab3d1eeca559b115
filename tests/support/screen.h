// screen.h: the off-screen display as a test uses it: clicks, keys and the mouse.
// Each step is posted, as the desktop does it: it takes effect when an event loop runs, be it that of a command
// which waits for input, or Settle.
#pragma once

#include <functional>
#include <vector>

#include "platform/event_loop.h"
#include "platform/input.h"
#include "platform/windows.h"

namespace kdx {

enum Held { Nothing = 0, Shift = 1, Ctrl = 2, Alt = 4 };

void StartScreen();  // the application without a visible display; as often as you like
void Settle();       // until nothing waits any more

void PostMove(BoardWindow& window, Pixel to);
void PostMoveBeside(BoardWindow& window, double pixels);  // of the pointer, as a desktop that rounds its places
void PostClick(BoardWindow& window, Pixel at, InputEvent::Button button = InputEvent::Left, int held = Nothing);
void PostDoubleClick(BoardWindow& window, Pixel at, int held = Nothing);
void PostLeave(BoardWindow& window);               // the mouse leaves the picture for the menu bar
void PostWheel(BoardWindow& window, int notches);  // up when positive
void PostKey(int key, int held = Nothing);         // a Key, a capital letter or a digit, to whatever has the focus
void PostCloseFrame();                             // as the desktop asks for it
// At once, to a command that waits for it: a repaint that comes first would take Escape for itself.
void GiveKey(int key, int held = Nothing);

// The same, and Settle.
inline void Click(BoardWindow& window, Pixel at, InputEvent::Button button = InputEvent::Left, int held = Nothing) {
  PostClick(window, at, button, held);
  Settle();
}
inline void PressKey(int key, int held = Nothing) {
  PostKey(key, held);
  Settle();
}

void PostToolButton(int command);
void PressToolButton(int command);  // and Settle
void OpenMenuByKey(int place);      // in the menu bar, from 0; and Settle
void ChooseStatusLayer(int layer);  // in the list of the status bar
bool IsMouseTaken();                // by the program, from all others

bool IsCommandWaiting();   // for a point or a key, with nothing else to do
void EscapeOnceWaiting();  // however long it takes until a command asks for something

// What a person does while a command runs: each step once what the one before it posted has arrived and the command
// waits for input. An Escape that came earlier would stop no more than a repaint, or whatever is being worked at.
void PostSteps(std::vector<std::function<void()>> steps);

}  // namespace kdx
