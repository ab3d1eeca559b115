// person.h: somebody who uses the whole program, on boards and files made for it.
#pragma once

#include <string>

#include "boarddb/board.h"

namespace kdx {

// The program with its frame, from the directory of its sources. It goes on in one with settings of its own, which is
// the answer.
std::string StartProgram(int& argc, char** argv, const char* name);

// In the present directory: a board of small chips twice, a netlist, a drawing and a film of it.
void MakeFiles(int parts, bool isPoured);

// Says yes to everything, and clicks on the first chip where a command wants a point.
class Person {
 public:
  Person() = default;
  ~Person();
  Person(const Person&) = delete;
  Person& operator=(const Person&) = delete;

  void TakeFreshBoard();  // that of the present directory, unless it is open and unchanged
  // Answers how long the program went on after an Escape that came so many seconds after the start; 0 when it had ended
  // by then.
  double Run(int command, double escapeAfter = never);

  static constexpr double never = 1e9;

 private:
  Board* fresh_ = nullptr;
};

}  // namespace kdx
