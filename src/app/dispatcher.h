// dispatcher.h: runs the program's commands, one at a time.
//
// While a command runs its board is pinned, no window closes and no other command starts, but for those that the
// command itself sends (common/commands.h). Posted commands wait for its end, and for that of a repaint.
#pragma once

#include <functional>

#include "platform/input.h"

namespace kdx {

// From a menu, a key, a tool button or the mouse: all of them come when no input is held. False when it is held all the
// same, or when this command can't run now.
bool StartCommand(int command);

bool IsCommandRunning();
// Runs when the running command has ended; at once when there is none.
void AfterCommand(std::function<void()> call);

// For questions that no command asks: while it lives, no command starts and the current board stays.
class CommandPause {
 public:
  CommandPause();
  ~CommandPause();
  CommandPause(const CommandPause&) = delete;
  CommandPause& operator=(const CommandPause&) = delete;

 private:
  bool aborted_;
  const HeldInput held_;
};

bool CanCommandRun(int command);  // it is built, and a board is open if it needs one

// What the frame does around commands.
struct DispatcherEvents {
  std::function<void(bool enable)> enableMenus;  // the menu bar and the tool box
  std::function<void()> ended;                   // an outermost command has; nothing is pinned any more
};
void SetDispatcherEvents(DispatcherEvents events);

}  // namespace kdx
