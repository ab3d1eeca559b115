// slots.h: what lower parts tell the frame, which fills these slots at start-up. Empty slots do nothing.
#pragma once

#include <functional>

namespace kdx {

void SetViewChangedHook(std::function<void()> procedure);
void SetRedrawViewHook(std::function<void()> procedure);
void SetStatusLineHook(std::function<void()> procedure);

void CallViewChangedHook();  // the location has left the view: centre it and draw
void CallRedrawViewHook();   // the whole board looks different now
void UpdateStatusLine();     // a current value, the location or the message has changed

}  // namespace kdx
