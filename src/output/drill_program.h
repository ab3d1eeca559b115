// drill_program.h: the program of a drill, as text and as the tape of older machines.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "geometry/types.h"
#include "platform/text_file.h"

namespace kdx {

struct DrillTool {
  int Number = 0;
  Length Size = 0;
};

// A program that is not closed leaves the files of before.
class DrillProgram {
 public:
  explicit DrillProgram(bool inMil) : inMil_(inMil) {}

  bool Create(const std::string& textName, const std::string& tapeName);
  void Begin(const std::vector<DrillTool>& tools);
  void SelectTool(int number);
  // At a place that counts from the origin. False, with nothing written, where the tool has just drilled: for the drill
  // holes are where they are written.
  bool Drill(WorldPoint place);
  void End();
  bool CloseText() { return text_.Close(); }
  bool CloseTape() { return tape_.Close(); }

 private:
  struct WrittenPlace {
    std::string X, Y;
  };

  void Write(const std::string& line);
  std::string Coordinate(Length value) const;

  const bool inMil_;
  TextFile text_;
  FileWriter tape_;
  std::optional<WrittenPlace> last_;  // of the present tool
};

}  // namespace kdx
