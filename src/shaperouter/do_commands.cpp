// do_commands.cpp: the table of the kinds, and the sections that their options take in files.
#include "shaperouter/do_commands.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "common/messages.h"
#include "common/strings.h"
#include "platform/text_file.h"

namespace kdx {

// Keeps the list of commands, the table that describes their kinds, and the reading and writing of
// lists as lines of text. The Options string of a kind governs its layout: NewCommandRecord turns
// it into typed options with starting values, and the section writer and reader then walk those
// options in the same order. A change to such a string therefore changes the saved form as well.
// WriteAdvancedDoFile takes another path and writes the list as router commands, made by
// CommandLines.
std::vector<DoCommandItem> DoCommandList;

namespace {

// Thirty-nine terms: of the layers in both directions, and seven more.
constexpr const char* costOptions =
    "c5 c5 c5 c5 c5 c5 c5 c5 c5 c5 c5 c5 c5 c5 c5 c5 c5 c5 c5 c5 c5 c5 c5 c5 c5 c5 c5 c5 c5 c5 c5 c5 c5 c5 c5 c5 c5 c5 "
    "c5 "
    "f f f f f f f f f f f f f f f f f f f f f f f f f f f f f f f f f f f f f f f";
// As for cost, the numbers come first and their flags after them, here with 1 as the starting
// value.
constexpr const char* taxOptions =
    "r1 r1 r1 r1 r1 r1 r1 r1 r1 r1 r1 r1 r1 r1 r1 r1 r1 r1 r1 r1 r1 r1 r1 r1 r1 r1 r1 r1 r1 r1 r1 r1 r1 r1 r1 r1 r1 r1 "
    "r1 "
    "f f f f f f f f f f f f f f f f f f f f f f f f f f f f f f f f f f f f f f f";

// The place of a row, from 1, is the kind's number and is saved in lists, so a row put in the
// middle would change the meaning of saved numbers. In the options a letter gives the type and the
// rest the starting value: "i20" is an integer 20, "tA" the text A. The places are also those that
// Words counts, and the word is the key by which CommandLines finds its text.
constexpr std::array<DoKind, lastDoKind> kinds = {{
    {"assign_pin", "CHANGE_ADASSIGN_PIN", "[ADAssign_Pin]", "c t f t f tA i1 i20 i1"},
    {"autosave", "CHANGE_ADAUTOSAVE", "[ADAutosave]", "f t"},
    {"bestsave", "CHANGE_ADBESTSAVE", "[ADBestsave]", "f t"},
    {"bus", "CHANGE_ADBUS", "[ADBus]", "f"},
    {"center", nullptr, nullptr, ""},
    {"change", "CHANGE_ADCHANGE", "[ADChange]", "r"},
    {"check", nullptr, nullptr, ""},
    {"circuit", "CHANGE_ADCIRCUIT", "[ADCircuit]", "c t f r-1 r-1 r-1 f t f t f i10"},
    {"clean", "CHANGE_ADCLEAN", "[ADClean]", "i1"},
    {"cost", "CHANGE_ADCOST", "[ADCost]", costOptions},
    {"critic", nullptr, nullptr, ""},
    {"define", "CHANGE_ADDEFINE", "[ADDefine]", "c t t t t"},
    {"delete", "CHANGE_ADDELETE", "[ADDelete]", "c t"},
    {"direction", "CHANGE_ADDIRECTION", "[ADDirection]", "t c2"},
    {"do", "CHANGE_ADDO", "[ADDo]", "t"},
    {"fanout", "CHANGE_ADFANOUT", "[ADFanout]", "i1 c2 f f c r"},
    {"fence", "CHANGE_ADFENCE", "[ADFence]", "r r r r"},
    {"filter", "CHANGE_ADFILTER", "[ADFilter]", "i1"},
    {"fix", "CHANGE_ADFIX", "[ADFix]", "c t"},
    {"force_via", "CHANGE_ADTEST_VIA", "[ADTest_Via]", "f t f r f t f"},
    {"forget", "CHANGE_ADFORGET", "[ADForget]", "c t"},
    {"grid", "CHANGE_ADGRID", "[ADGrid]", "c r t t"},
    {"highlight", "CHANGE_ADHIGHLIGHT", "[ADHighlight]", "c3 t c f"},
    {"limit", "CHANGE_ADLIMIT", "[ADLimit]", "c1 r-1"},
    {"miter", "CHANGE_ADMITER", "[ADMiter]", "f r1 f r1 f r1 f r1"},
    {"order", "CHANGE_ADORDER", "[ADOrder]", "c c t c"},
    {"protect", "CHANGE_ADPROTECT", "[ADProtect]", "c t c"},
    {"quit", nullptr, nullptr, ""},
    {"read_wire", "CHANGE_ADREAD_WIRE", "[ADRead_Wire]", "t"},
    {"recorner", "CHANGE_ADRECORNER", "[ADRecorner]", "f r1 f r1 f r1"},
    {"report", "CHANGE_ADREPORT", "[ADReport]", "c t t"},
    {"route", "CHANGE_ADROUTE", "[ADRoute]", "i25 i1 f"},
    {"rule", "CHANGE_ADRULE", "[ADRule]", "c t c r c c f1 r r r c c c"},
    {"seedvia", "CHANGE_ADSEEDVIA", "[ADSeedVia]", "r1 f"},
    {"select", "CHANGE_ADSELECT", "[ADSelect]", "c t r r r r f t"},
    {"select fromto", "CHANGE_ADFROMTOSELECT", "[ADFromtoSelect]", "f r r r r f r r r r f r r f r r"},
    {"set", "CHANGE_ADSET", "[ADSet]", "c i-1"},
    {"sort", "CHANGE_ADSORT", "[ADSort]", "c f1"},
    {"spread", "CHANGE_ADSPREAD", "[ADSpread]", "f r r f r r f r r"},
    {"status_file", "CHANGE_ADSTATUS_FILE", "[ADStatus_File]", "t"},
    {"stop", nullptr, nullptr, ""},
    {"tax", "CHANGE_ADTAX", "[ADTax]", taxOptions},
    {"unfix", "CHANGE_ADUNFIX", "[ADUnFix]", "c t"},
    {"unit", "CHANGE_ADUNITT", "[ADUnitt]", "c"},
    {"unprotect", "CHANGE_ADUNPROTECT", "[ADUnProtect]", "c t c"},
    {"unselect", "CHANGE_ADUNSELECT", "[ADUnSelect]", "c t r r r r f t"},
    {"via_at_smd", "CHANGE_ADVIA_AT_SMD", "[ADVia_At_SMD]", "c"},
    {"view", "CHANGE_ADVIEW", "[ADView]", "f t"},
    {"vset", "CHANGE_ADVSET", "[ADVSet]", "f t"},
    {"wirebond", "CHANGE_ADWIREBOND", "[ADWirebond]", "t t r1"},
    {"write", "CHANGE_ADWRITE", "[ADWrite]", "c t"},
}};

}  // namespace

// Kinds count from 1. For 0 or a number past the last, at throws instead of reading outside the
// table.
const DoKind& GetDoKind(int kind) { return kinds.at(std::size_t(kind) - 1); }

// Starts with the kind's own word as the name and the options of the table in their order.
// ReadDoCommandList relies on this to know the types before it reads the values.
DoCommandItem NewCommandRecord(int kind) {
  DoCommandItem command{kind, GetDoKind(kind).Word, {}};
  std::string_view left = GetDoKind(kind).Options;
  while (!left.empty()) {
    const std::string_view word = left.substr(0, left.find(' ')), value = word.substr(1);
    // The last word has no blank behind it, so the step is held to what is left.
    left.remove_prefix(std::min(word.size() + 1, left.size()));
    const DoOptionType type = word[0] == 'f'   ? DoOptionType::Flag
                              : word[0] == 'c' ? DoOptionType::Choice
                              : word[0] == 'i' ? DoOptionType::Integer
                              : word[0] == 'r' ? DoOptionType::Real
                                               : DoOptionType::Text;
    const bool isText = type == DoOptionType::Text;
    // For "r-1" the value is "-1", which makes a real of -1. A number that does not parse, as with
    // a bare "f", starts at 0.
    command.Options.push_back({type, isText ? 0 : ParseNumber(value).value_or(0), isText ? std::string(value) : ""});
  }
  return command;
}

namespace {

using Lines = std::span<const std::string>;

// Moves the caller's span on by one line. At the end it gives an empty text, so a caller that must
// tell a blank line from a missing one checks the span first.
std::string TakeLine(Lines& lines) {
  if (lines.empty()) return {};
  const std::string& line = lines.front();
  lines = lines.subspan(1);
  return line;
}

void WriteCommandSection(std::vector<std::string>& lines, const DoCommandItem& item) {
  // Kinds without options have a null header in the table, so this return has to come before the
  // header is used.
  if (item.Options.empty()) return;
  lines.push_back(GetDoKind(item.Kind).Header);
  for (const DoOption& option : item.Options) {
    // A text takes two lines, itself and a blank one. A "fix" section, with a choice and a text,
    // thus has four lines along with its header.
    if (option.Type == DoOptionType::Text)
      lines.insert(lines.end(), {option.Text, ""});
    else
      lines.push_back(option.Type == DoOptionType::Real ? ScientificText(option.Number)
                                                        : LongToStr(std::lround(option.Number)));
  }
}

bool ReadCommandSection(Lines& lines, DoCommandItem& item) {
  if (item.Options.empty()) return true;
  // Case and outer blanks do not matter in the header.
  if (UpperCase(TrimBlanks(TakeLine(lines))) != UpperCase(GetDoKind(item.Kind).Header)) return false;
  for (DoOption& option : item.Options) {
    if (lines.empty()) return false;
    const std::string line = TakeLine(lines);
    if (option.Type == DoOptionType::Text) {
      option.Text = CutText(line, 255);
      // Takes the blank line behind a text, to stay in step with the writer. If the lines end
      // here, nothing is lost and the read goes on.
      TakeLine(lines);
      continue;
    }
    const auto number = ParseNumber(TrimBlanks(line));
    // Needed before the clamp, which would let a NaN through and turn an infinity into an ordinary
    // limit.
    if (!number || !std::isfinite(*number)) return false;
    // Integers are held to -32768 to 32767, flags and choices to -128 to 127: a choice of 300
    // becomes 127.
    const double most = option.Type == DoOptionType::Real ? 1e38 : option.Type == DoOptionType::Integer ? 32767 : 127;
    option.Number = std::clamp(*number, -most - 1, most);
  }
  return true;
}

}  // namespace

// The count comes first, then for each command its number, its name and its section, if it has
// one.
std::vector<std::string> WriteDoCommandList(const std::vector<DoCommandItem>& list) {
  std::vector<std::string> lines = {LongToStr(std::int64_t(list.size()))};
  for (const DoCommandItem& item : list) {
    lines.insert(lines.end(), {LongToStr(item.Kind), item.Name});
    WriteCommandSection(lines, item);
  }
  return lines;
}

// Reads from a copy of the span into a list of its own, and hands both over only at the end. On
// failure the caller's list and place in the lines stay as they were.
bool ReadDoCommandList(std::span<const std::string>& lines, std::vector<DoCommandItem>& list) {
  Lines left = lines;
  std::vector<DoCommandItem> read;
  const auto count = ParseWholeNumber(TrimBlanks(TakeLine(left)));
  if (!count || *count < 0) return false;
  for (int n = 0; n < *count; ++n) {
    const auto kind = ParseWholeNumber(TrimBlanks(TakeLine(left)));
    // The name must have a line, though it may be blank; after the last line the read fails here.
    if (!kind || *kind < 1 || *kind > lastDoKind || left.empty()) return false;
    DoCommandItem item = NewCommandRecord(*kind);
    item.Name = CutText(TakeLine(left), 80);
    if (!ReadCommandSection(left, item)) return false;
    // Commands past the limit are still read and checked, so that the span ends behind the whole
    // list; they are just not kept.
    if (n < mostDoCommands) read.push_back(std::move(item));
  }
  // The message spells out its number and does not take it from mostDoCommands, so the two have to
  // be changed together.
  if (*count > mostDoCommands) ShowStopMessage("Only the first 1000 commands of the list are taken");
  list = std::move(read);
  lines = left;
  return true;
}

// Writes DoCommandList in its order as router commands, not in the form that ReadDoCommandList
// takes. If the file cannot be created nothing is written, and the result comes from
// CloseWrittenFile in either case.
bool WriteAdvancedDoFile(const std::string& fileName) {
  TextFile file;
  if (file.Create(fileName)) {
    file.WriteLine("#MARLIX ADVANCED DO FILE 1.0");
    for (const DoCommandItem& item : DoCommandList)
      for (const std::string& line : CommandLines(item)) file.WriteLine(line);
  }
  return CloseWrittenFile(file);
}

}  // namespace kdx
