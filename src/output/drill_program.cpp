// drill_program.cpp: the words and numbers that drills read.
#include "output/drill_program.h"

#include <cmath>
#include <cstdint>
#include <cstdlib>
#include <map>

#include "common/strings.h"
#include "common/units.h"

namespace kdx {

namespace {

// The code of tape punches.
char TapeCode(char c) {
  // Built once, at the first call. A character that is not in the table gives 0, which Write takes
  // as nothing to punch.
  static const std::map<char, int> codes = [] {
    std::map<char, int> table;
    // Pairs characters and values by position, so each row needs at least as many values as
    // characters, or the iterator runs past the end.
    const auto row = [&](std::string_view characters, std::initializer_list<int> values) {
      auto value = values.begin();
      for (char character : characters) table[character] = *value++;
    };
    row(" %+,-./", {0x10, 0x0B, 0x70, 0x3B, 0x40, 0x6B, 0x31});
    row("0123456789", {0x20, 0x01, 0x02, 0x13, 0x04, 0x15, 0x16, 0x07, 0x08, 0x19});
    row("ABCDEFGHI", {0x61, 0x62, 0x73, 0x64, 0x75, 0x76, 0x67, 0x68, 0x79});
    row("JKLMNOPQR", {0x51, 0x52, 0x43, 0x54, 0x45, 0x46, 0x57, 0x58, 0x49});
    row("STUVWXYZ", {0x32, 0x23, 0x34, 0x25, 0x26, 0x37, 0x38, 0x29});
    return table;
  }();
  const auto code = codes.find(c);
  return static_cast<char>(code == codes.end() ? 0 : code->second);
}

}  // namespace

// The tape is opened only after the text file could be created.
bool DrillProgram::Create(const std::string& textName, const std::string& tapeName) {
  return text_.Create(textName) && tape_.Open(tapeName);
}

void DrillProgram::Begin(const std::vector<DrillTool>& tools) {
  if (inMil_) Write("M72");
  Write("M48");
  Write(inMil_ ? "INCH,LZ" : "METRIC,LZ");
  if (!inMil_) Write("M71");  // some programs complain when it comes before the form of the numbers
  // Sizes follow the unit of the header, with three decimals: in inches, a tool of 35 mils becomes
  // 0.035.
  for (const DrillTool& tool : tools)
    Write("T" + std::to_string(tool.Number) + "F00S00C" +
          FormatFixed(inMil_ ? UnitsToMils(tool.Size) / 1000 : UnitsToMm(tool.Size), 3));
  Write("%");
}

// Forgetting the last place makes the first hole of a tool write both coordinates, and keeps it
// from being dropped where the previous tool ended.
void DrillProgram::SelectTool(int number) {
  Write((number < 10 ? "T0" : "T") + std::to_string(number));
  last_.reset();
}

// Compares the written words and not the lengths, so places that round to the same numbers count
// as one hole. A coordinate that did not change is left out: after X01Y02, a hole at X01Y03 writes
// only Y03.
bool DrillProgram::Drill(WorldPoint place) {
  const WrittenPlace now{"X" + Coordinate(place.X), "Y" + Coordinate(place.Y)};
  const bool sameX = last_ && last_->X == now.X, sameY = last_ && last_->Y == now.Y;
  if (sameX && sameY) return false;
  Write((sameX ? "" : now.X) + (sameY ? "" : now.Y));
  last_ = now;
  return true;
}

void DrillProgram::End() { Write("M30"); }

void DrillProgram::Write(const std::string& line) {
  text_.WriteLine(line);
  std::string punched;
  for (char c : line)
    if (const char code = TapeCode(c)) punched += code;
  // On tape, the byte 0x80 closes each line in place of a line break.
  tape_.Write(punched + '\x80');
}

// All leading digits, no trailing zeros.
std::string DrillProgram::Coordinate(Length value) const {
  const double magnitude = std::abs(static_cast<double>(value));
  // Whole mils, or whole micrometres, as a mil is 25.4 of them.
  const auto number =
      static_cast<std::int64_t>(std::nearbyint(inMil_ ? magnitude / unitsPerMil : magnitude / unitsPerMil * 25.4));
  // Zero must leave here, since stripping its zeros below would leave no digit at all.
  if (number == 0) return "0";
  // Padding fixes where the number starts, so trailing zeros can go: 1500 mils is 01500 and
  // becomes 015; in metric it is 038100 and becomes 0381.
  std::string digits = PadLeftWith(LongToStr(number), '0', inMil_ ? 5 : 6);
  digits.erase(digits.find_last_not_of('0') + 1);
  return (value < 0 ? "-" : "") + digits;
}

}  // namespace kdx
