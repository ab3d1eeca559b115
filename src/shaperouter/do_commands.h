// do_commands.h: the commands of the outside router that users put together: their options, and files of them.
#pragma once

#include <span>
#include <string>
#include <vector>

namespace kdx {

inline constexpr int lastDoKind = 51, mostDoCommands = 1000;

enum class DoOptionType { Flag, Choice, Integer, Real, Text };

struct DoOption {
  DoOptionType Type;
  double Number = 0;
  std::string Text;

  bool operator==(const DoOption&) const = default;
};

// Without options for the kinds that have none.
struct DoCommandItem {
  int Kind = 0;  // from 1
  std::string Name;
  std::vector<DoOption> Options;

  bool operator==(const DoCommandItem&) const = default;
};

struct DoKind {
  const char* Word;
  const char* Dialog;   // null without options
  const char* Header;   // of its section in files
  const char* Options;  // a letter for each, and what it is at first
};
const DoKind& GetDoKind(int kind);
DoCommandItem NewCommandRecord(int kind);

// What the router reads: one line, several, or none.
std::vector<std::string> CommandLines(const DoCommandItem& command);

// The one list of the program.
extern std::vector<DoCommandItem> DoCommandList;

// As the lines of a file.
std::vector<std::string> WriteDoCommandList(const std::vector<DoCommandItem>& list);
// Takes the list off the front of the lines. False when they are no such list; both stay then. What is above 1000
// commands is left out.
bool ReadDoCommandList(std::span<const std::string>& lines, std::vector<DoCommandItem>& list);

bool WriteAdvancedDoFile(const std::string& fileName);  // a failure is reported

}  // namespace kdx
