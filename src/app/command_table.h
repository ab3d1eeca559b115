// command_table.h: the program's commands: their numbers, names, when they may run, and what they do.
#pragma once

#include <type_traits>

namespace kdx {

enum CommandFlags : unsigned {
  Interactive = 1,       // the menus and the tool box are greyed while it runs
  WithoutBoard = 2,      // runs while no board is open, too
  NeedsNet = 4,          // greyed while the board has no net,
  NeedsComponent = 8,    //   no component,
  NotWhilePlacing = 16,  //   or its placer window open
  KeepsFocus = 32,       // the focus stays where it went
  NeedsClipboard = 64,   // greyed while the clipboard is empty
};

// A procedure without arguments, or one that serves several commands and gets the command's number.
class CommandHandler {
 public:
  constexpr CommandHandler() = default;
  template <class Procedure>
  constexpr CommandHandler(Procedure procedure) {
    if constexpr (std::is_invocable_v<Procedure, int>)
      numbered_ = procedure;
    else
      plain_ = procedure;
  }
  explicit operator bool() const { return plain_ || numbered_; }
  void operator()(int command) const { plain_ ? plain_() : numbered_(command); }

 private:
  void (*plain_)() = nullptr;
  void (*numbered_)(int) = nullptr;
};

struct Command {
  int number = 0;
  const char* name = "";
  unsigned flags = 0;
  CommandHandler handler = {};  // without one it is greyed everywhere
};

inline constexpr int lastCommand = 549;

// Nil for a number that is no command.
const Command* FindCommand(int number);

// For tests: puts a command of their own in the place of one of the program's.
void ReplaceCommand(const Command& command);

}  // namespace kdx
