// event_loop.h: the application and its event loop: posted calls, timers, waiting events.
// Exhausted memory in a call from the loop ends that call alone and runs `whenOutOfMemory`.
#pragma once

#include <functional>

namespace kdx {

// Comes before everything that shows something. Without a display the program writes that text and ends with 1.
void StartApplication(int& argc, char** argv, const char* withoutDisplay = "There is no display.\n");
int RunApplication();  // until the frame has been closed; returns the exit code
void QuitApplication(int exitCode);
bool HasChineseFont();

extern std::function<void()> whenOutOfMemory;

// When the session ends or the terminal is closed, the call is made from the event loop, again and again until it says
// that the program may end. After some seconds the program ends all the same. It is made once, from wherever the
// program is, when the display has gone.
void WhenToldToEnd(std::function<bool()> prepare);

// Runs the call from the event loop, nested ones included, after those posted before.
void PostCall(std::function<void()> call);

int StartTimer(int milliseconds, std::function<void()> call);  // again and again; returns the timer's number
void StopTimer(int timer);

// Shows what was drawn and lets windows repaint; keys and clicks keep waiting.
void RepaintWindows();

}  // namespace kdx
