// slots.cpp: the slots that the frame fills.
#include "common/slots.h"

#include <utility>

namespace kdx {

namespace {

// Holds three callbacks that others set and call without knowing each other. Call skips an empty
// one, since calling an empty std::function throws; setting a hook again replaces the earlier one,
// and an empty function clears it.
std::function<void()> viewChanged, redrawView, statusLine;

void Call(const std::function<void()>& procedure) {
  if (procedure) procedure();
}

}  // namespace

void SetViewChangedHook(std::function<void()> procedure) { viewChanged = std::move(procedure); }
void SetRedrawViewHook(std::function<void()> procedure) { redrawView = std::move(procedure); }
void SetStatusLineHook(std::function<void()> procedure) { statusLine = std::move(procedure); }

void CallViewChangedHook() { Call(viewChanged); }
void CallRedrawViewHook() { Call(redrawView); }
void UpdateStatusLine() { Call(statusLine); }

}  // namespace kdx
