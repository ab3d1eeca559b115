// long_work.cpp: what keeps a person waiting who has 5,000 parts on the board, and 10,000, with the ground poured and
// without: whole commands, from the file that they ask for to the end of their step. With "every" it goes through all
// commands on the poured board; look for what is MISSED there.
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <set>
#include <string>
#include <string_view>

#include "app/command_table.h"
#include "edit/select_commands.h"
#include "support/person.h"
#include "support/waits.h"

using namespace kdx;

namespace {

struct Work {
  int Command;
  const char* What;
  double Limit;  // seconds
  bool OnSelection = false;
};
constexpr Work works[] = {{207, "load the netlist again", 4},  {201, "clear the netlist", 3},
                          {202, "compare two netlists", 0.5},  {178, "make a netlist of the copper", 3},
                          {140, "import a drawing", 4},        {119, "import a film", 2},
                          {111, "open another board", 1},      {116, "save the board", 1},
                          {21, "spread them", 3, true},        {18, "expand them", 3, true},
                          {507, "shove parts aside", 0.5},     {251, "new designators", 1},
                          {532, "unroute all parts", 2, true}, {240, "outline everything", 6, true}};

// They leave the program, start others, or route until somebody stops them.
const std::set<int> notTried{5, 109, 112, 113, 249, 276, 277, 278, 281, 283, 285, 301, 305};

}  // namespace

int main(int argc, char** argv) {
  const bool isEvery = argc > 1 && std::string_view(argv[1]) == "every";
  const std::filesystem::path scratch = StartProgram(argc, argv, "kdx-bench-long-work");
  const auto run = [](Person& person, Waits& waits, int command, const char* what, double limit, bool onSelection) {
    person.TakeFreshBoard();
    if (onSelection) SelectAllCommand();
    waits.Take(what, limit, [&] { person.Run(command); });
  };
  const auto goTo = [&](int parts, bool isPoured) {
    const std::filesystem::path place = scratch / (std::to_string(parts) + (isPoured ? "-poured" : ""));
    std::filesystem::create_directories(place);
    std::filesystem::current_path(place);
  };
  for (const bool isPoured : {false, true})
    for (const int parts : {5000, 10000}) {
      goTo(parts, isPoured);
      MakeFiles(parts, isPoured);
    }
  bool kept = true;
  if (isEvery) {
    goTo(5000, true);
    Waits waits;
    Person person;
    for (const bool onSelection : {false, true})
      for (int command = 1; command <= lastCommand; ++command)
        if (!notTried.contains(command)) run(person, waits, command, FindCommand(command)->name, 0.5, onSelection);
    kept = Waits::Report(waits, waits);
  } else {
    for (const bool isPoured : {false, true}) {
      std::puts(isPoured ? "With the ground poured on both sides" : "5,000 parts");
      Waits waits[2];
      for (const int times : {1, 2}) {
        goTo(5000 * times, isPoured);
        Person person;
        for (const Work& work : works)
          run(person, waits[times - 1], work.Command, work.What, work.Limit, work.OnSelection);
      }
      kept &= Waits::Report(waits[0], waits[1]);
    }
  }
  std::fflush(stdout);
  std::_Exit(kept ? 0 : 1);  // windows are still open
}
