// script_file.cpp: the passes of the router by the settings, and the reports that it writes.
#include "shaperouter/script_file.h"

#include <map>

#include "boarddb/settings.h"
#include "boarddb/walks.h"
#include "common/file_names.h"
#include "common/messages.h"
#include "common/names.h"
#include "common/strings.h"
#include "platform/text_file.h"
#include "shaperouter/design_names.h"
#include "shaperouter/do_commands.h"

namespace kdx {

namespace {

// Turns the router settings into a command script beside the design, and writes a batch file that
// starts the router on it. WriteScriptFile puts the passes into the do file through WritePasses,
// which hands classes, fanout and corners to helpers, or has the do file call an advanced one
// instead. The paths of the written files and of the router's reports are the design path with
// another extension. Settings are only read here, and WriteLines tells by its result whether a
// file came out whole.
std::string Number(int value) { return LongToStr(value); }

// The classes that nets were given, by their first nets; none when all have the same.
void WriteNetClasses(TextFile& file) {
  // The map sorts by class number, so `order` keeps the sequence in which classes first show up
  // among the nets.
  std::map<int, std::vector<Net*>> classes;
  std::vector<int> order;
  ForEachNet([&](Net* net) {
    // The entry is made before the test of the pins. A class whose nets all fail that test still
    // counts towards the two needed below, but never gets into `order` and so has no define.
    std::vector<Net*>& members = classes[net->Class];
    if (!HasTwoPins(net)) return;
    if (members.empty()) order.push_back(net->Class);
    members.push_back(net);
  });
  if (classes.size() < 2) return;
  const PinReferences references;
  for (int number : order) {
    file.WriteLine("define (class c" + Number(number));
    int names = 0;
    for (const Net* net : classes[number]) {
      // Breaks the line before the 11th, 21st and so on, never after the last name: 20 names take
      // two lines, 21 take three.
      if (names > 0 && names % 10 == 0) file.Write("\r\n  ");
      file.Write(references.NetName(net) + " ");
      ++names;
    }
    file.WriteLine(")");
  }
}

void WriteFanout(TextFile& file, const ShapeRouterSettings& s) {
  std::string line = "fanout " + Number(s.FanoutPasses);
  // Without either direction the clause is left out. In alone, 2 passes, shared vias and signal
  // pins give "fanout 2 (direction in) (pin_share off) (via_share on) (pintype signal)".
  if (s.FanoutIn || s.FanoutOut)
    line += s.FanoutIn && s.FanoutOut ? " (direction in_out)" : s.FanoutIn ? " (direction in)" : " (direction out)";
  line += s.FanoutSharePads ? " (pin_share on)" : " (pin_share off)";
  line += s.FanoutShareVias ? " (via_share on)" : " (via_share off)";
  if (s.FanoutPowerPins) line += " (pintype power)";
  if (s.FanoutSignalPins) line += " (pintype signal)";
  file.WriteLine(line);
}

void WriteCorners(TextFile& file, const ShapeRouterSettings& s) {
  // The order matters: recorner takes the first three by index, and tjunction has to stay last
  // because only miter knows it.
  const struct {
    const char* name;
    bool isOn;
    Length length;
  } setbacks[] = {{"pin", s.PinSetbackOn, s.PinSetback},
                  {"slant", s.SlantSetbackOn, s.SlantSetback},
                  {"bend", s.BendSetbackOn, s.BendSetback},
                  {"tjunction", s.TJunctionSetbackOn, s.TJunctionSetback}};
  // With all three setbacks on, one diagonal command carries the three lengths. With fewer, each
  // that is on gets a recorner line of its own.
  if (s.RecornerPass && s.PinSetbackOn && s.SlantSetbackOn && s.BendSetbackOn) {
    file.WriteLine("recorner diagonal " + FormatDesignNumber(s.PinSetback) + " " + FormatDesignNumber(s.SlantSetback) +
                   " " + FormatDesignNumber(s.BendSetback));
  } else if (s.RecornerPass) {
    for (int n = 0; n < 3; ++n)
      if (setbacks[n].isOn)
        file.WriteLine(std::string("recorner ") + setbacks[n].name + " " + FormatDesignNumber(setbacks[n].length));
  }
  if (!s.MiterPass) return;
  std::string line;
  for (const auto& setback : setbacks)
    if (setback.isOn) line += std::string(" (") + setback.name + " " + FormatDesignNumber(setback.length) + ")";
  // A miter pass with no setback on writes nothing. With pin and bend on, it is one line with both
  // in brackets.
  if (!line.empty()) file.WriteLine("miter" + line);
}

void WritePasses(TextFile& file, const ShapeRouterSettings& s) {
  WriteNetClasses(file);
  if (s.ReorderNets) {
    file.WriteLine("order starburst");
    file.WriteLine("rule pcb (tjunction off)");
  }
  constexpr const char* methods[] = {" smart", " random", " length", " area"};
  // A method from 4 up leaves a bare "sort". Only length and area take a direction: method 2 with
  // direction 0 gives "sort length up", method 1 just "sort random".
  std::string sort = s.SortMethod < 4 ? methods[s.SortMethod] : "";
  if (s.SortMethod == 2 || s.SortMethod == 3) sort += s.SortDirection == 0 ? " up" : " down";
  file.WriteLine("sort" + sort);
  if (s.BusPass) file.WriteLine(s.BusDiagonal ? "bus diagonal" : "bus orthogonal");
  if (s.SeedVias) file.WriteLine("seedvia " + FormatDesignNumber(s.SeedViaDistance));
  if (s.ForceVias) file.WriteLine("force_via");
  if (s.FanoutPass) WriteFanout(file, s);
  if (s.RoutePasses != 0) file.WriteLine("route " + Number(s.RoutePasses));
  if (s.CleanPasses != 0) file.WriteLine("clean " + Number(s.CleanPasses));
  if (s.CriticPass) file.WriteLine("critic");
  if (s.SpreadPass) file.WriteLine("spread");
  if (s.RemoveConflicts) file.WriteLine("delete conflicts");
  // The clean after a filter is fixed at 4 and comes on top of the CleanPasses above, even when
  // those are 0.
  if (s.FilterPasses != 0) {
    file.WriteLine("filter " + Number(s.FilterPasses));
    file.WriteLine("clean 4");
  }
  WriteCorners(file, s);
}

// A path as one word of the batch file, whatever it holds. Where that runs, no name has quotes.
std::string BatchWord(const std::string& path) {
  // A batch file takes % as the start of a variable, so it is doubled, and a quote would end the
  // quoted word early. C:\My 50%\a.dsn becomes "C:\My 50%%\a.dsn", in quotes because of the space.
  std::string word;
  for (const char c : path) word += c == '%' ? "%%" : std::string(1, c == '"' ? '_' : c);
  return word.find_first_of(" \t&|<>^()',;=") == word.npos ? word : '"' + word + '"';
}

// The file is closed even when it could not be created, so the result of CloseWrittenFile alone
// stands for creating, writing and closing.
bool WriteLines(const std::string& fileName, FunctionRef<void(TextFile& file)> write) {
  TextFile file;
  if (file.Create(fileName)) write(file);
  return CloseWrittenFile(file);
}

}  // namespace

bool WriteScriptFile(const std::string& designPath) {
  const auto beside = [&](const char* extension) { return ChangeFileExtension(designPath, extension); };
  const ShapeRouterSettings& s = GetShapeRouterSettings();
  if (s.UseAdvancedDo) {
    const bool isListWritten = WriteLines(beside("pdl"), [](TextFile& file) {
      for (const std::string& line : WriteDoCommandList(DoCommandList)) file.WriteLine(line);
    });
    // The advanced do file is written first in this test, so it is tried even when the list
    // failed. If either fails, no do file is written that would call them.
    if (!WriteAdvancedDoFile(beside("ado")) || !isListWritten) return false;
  }
  return WriteLines(beside("do"), [&](TextFile& file) {
    file.WriteLine("unit INCH");
    file.WriteLine("bestsave on " + beside("bst"));
    file.WriteLine("status_file " + beside("sts"));
    // The advanced file replaces all the passes from the settings; the routes, wires and reports
    // below are asked for in both cases.
    if (s.UseAdvancedDo)
      file.WriteLine("do " + beside("ado"));
    else
      WritePasses(file, s);
    file.WriteLine("write routes " + beside("rte"));
    file.WriteLine("write wires " + beside("w"));
    // An entry without a third value keeps isWanted true. Crosstalk and length depend on Adv10,
    // force_via on Dfm10.
    const struct {
      const char *report, *extension;
      bool isWanted = true;
    } reports[] = {{"class", "rcl"},
                   {"conflicts", "rcf"},
                   {"corners", "rcn"},
                   {"crosstalk", "rct", s.Adv10},
                   {"force_via", "rfv", s.Dfm10},
                   {"group", "rgr"},
                   {"length", "rln", s.Adv10},
                   {"padstack", "rps"},
                   {"placement", "rpl"},
                   {"rules", "rrl"},
                   {"status", "rst"},
                   {"unconnect", "ruc"},
                   {"vias", "rva"}};
    for (const auto& [report, extension, isWanted] : reports)
      if (isWanted) file.WriteLine(std::string("report ") + report + " " + beside(extension));
    // Has to stay the last line, as the router would leave before writing routes and reports.
    if (s.QuitWhenDone) file.WriteLine("quit");
  });
}

// Every path is a word of its own here and goes in unchanged. Only the batch file, which joins
// words to a line, needs BatchWord.
std::vector<std::string> RouterCommandLine(const std::string& program, const std::string& designPath) {
  const auto beside = [&](const char* extension) { return ChangeFileExtension(designPath, extension); };
  return {program, designPath, "-do", beside("do"), "-noclean", "-did", beside("did")};
}

bool WriteBatchFile(const std::string& program, const std::string& designPath) {
  const auto beside = [&](const char* extension) { return ChangeFileExtension(designPath, extension); };
  return WriteLines(beside("bat"), [&](TextFile& file) {
    file.WriteLine(program + " " + BatchWord(ExtractDirectory(designPath)) + " -design " +
                   BatchWord(ExtractFileName(designPath)) + " -do " + BatchWord(beside("do")) + " -noclean  -did " +
                   BatchWord(beside("did")));
    // Keeps the console window open after the router has ended, so that its messages can be read.
    file.WriteLine("PAUSE");
  });
}

}  // namespace kdx
