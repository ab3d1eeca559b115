// netlist_file.cpp: reads the blocks of a netlist file.
#include "netlist/netlist_file.h"

#include <algorithm>
#include <unordered_map>

#include "boarddb/layers.h"
#include "common/messages.h"
#include "common/strings.h"
#include "common/units.h"
#include "platform/text_file.h"

namespace kdx {

namespace {

// The place of a text in a list of names.
std::optional<int> PlaceOf(std::string_view text, std::initializer_list<std::string_view> names) {
  // The position, counted from 0, is itself the value that callers store. The order of their lists
  // therefore must not change.
  const auto found = std::find(names.begin(), names.end(), text);
  return found == names.end() ? std::nullopt : std::optional<int>(int(found - names.begin()));
}

// Text that is no whole number leaves the setting empty instead of damaging the block.
std::optional<Length> WholeMils(std::string_view text) {
  const auto mils = ParseWholeNumber(text);
  return mils ? std::optional<Length>(MilsToUnits(*mils)) : std::nullopt;
}

class NetlistReader {
 public:
  explicit NetlistReader(TextFile& file) : file_(file) {}

  // False when a block is damaged; Line() is the place then.
  bool Read(NetlistFile& netlist) {
    // The first line is used up by this test. In a file without the heading it may already open a
    // block, so reading starts again and the line count with it.
    netlist.IsVersion2 = Next() == "MARLIX NETLIST 2.0";
    if (!netlist.IsVersion2) {
      file_.Rewind();
      number_ = 0;
    }
    while (!file_.AtEnd()) {
      const std::string line = Next();
      // Other text between blocks is passed over, which includes a "{" in a file that isn't
      // version 2, but a closing bracket without its block is damage.
      const bool sound = line == "("                         ? ReadNet(netlist)
                         : line == "["                       ? ReadPart(netlist)
                         : line == "{" && netlist.IsVersion2 ? ReadSettings(netlist)
                                                             : line != ")" && line != "]";  // of a block without a head
      if (!sound) return false;
    }
    // Waits for the end of the file, so that a made-up name can't meet one that is given further
    // down.
    NameTheNameless(netlist);
    return true;
  }
  int Line() const { return number_; }

 private:
  // Every line must be read through here, or the line number in the error message would be wrong.
  std::string Next() {
    ++number_;
    return file_.ReadLine();
  }
  // Only a line of exactly one bracket counts; one with a blank beside it is plain text.
  static bool IsMarker(std::string_view line) {
    return line.size() == 1 && std::string_view("()[]{}").find(line[0]) != std::string_view::npos;
  }

  bool ReadNet(NetlistFile& netlist) {
    NetlistFile::NetBlock net;
    net.Name = Next();
    // A bracket in place of the name means that the block has none. An empty line is accepted and
    // gets a name later.
    if (IsMarker(net.Name)) return false;
    if (IsMarker(TrimBlanks(net.Name))) net.Name = TrimBlanks(net.Name);  // with its blank it is none
    std::string line;
    while (!file_.AtEnd() && (line = Next()) != ")") {
      if (IsMarker(line)) return false;
      if (!TrimBlanks(line).empty()) net.Nodes.push_back(line);
    }
    // The file may also have ended before the bracket came.
    if (line != ")") return false;
    // As merged sheets give it, a net may have several blocks. One without a name is none of the others.
    const auto [known, isNew] = places_.try_emplace(net.Name, netlist.Nets.size());
    // The place noted is the size before the push, which is where the new net will stand. Nameless
    // blocks all share one entry, but each is added as a net of its own.
    if (isNew || net.Name.empty()) return netlist.Nets.push_back(std::move(net)), true;
    std::vector<std::string>& nodes = netlist.Nets[known->second].Nodes;
    // The nodes of a later block go behind those of the first, and the net keeps the place of its
    // first block.
    nodes.insert(nodes.end(), net.Nodes.begin(), net.Nodes.end());
    return true;
  }

  void NameTheNameless(NetlistFile& netlist) {
    int number = 0;
    for (NetlistFile::NetBlock& net : netlist.Nets)
      while (net.Name.empty())
        if (std::string name = "NET" + std::to_string(++number); places_.try_emplace(name, 0).second) net.Name = name;
  }

  bool ReadPart(NetlistFile& netlist) {
    std::string values[3];
    for (std::string& value : values) {
      // In version 2 a label line stands before each value. It is skipped, and only a bracket in
      // its place is an error.
      if (netlist.IsVersion2 && IsMarker(Next())) return false;
      if (file_.AtEnd()) return false;
      const std::string line = Next();
      if (IsMarker(line)) return false;
      value = TrimBlanks(line);
    }
    netlist.Parts.push_back({values[0], values[1], values[2]});
    std::string line;
    // Further lines of the part are ignored. An opening bracket among them means that this block
    // was never closed.
    while (!file_.AtEnd() && (line = Next()) != "]")
      if (line == "[" || line == "(") return false;
    return line == "]";
  }

  bool ReadSettings(NetlistFile& netlist) {
    NetlistFile::NetSettings settings;
    settings.Name = Next();
    std::string key;
    while (!file_.AtEnd() && (key = Next()) != "}") {
      if (IsMarker(key)) return false;
      // Key and value are always read as a pair, so an unknown key is skipped together with its
      // value.
      const std::string value = Next();
      if (key == "TRACK") settings.TrackWidth = WholeMils(value);
      if (key == "VIA") settings.ViaSize = WholeMils(value);
      if (key == "NET TOPOLOGY")
        settings.Topology = PlaceOf(value, {"X-BIAS", "Y-BIAS", "SHORTEST", "DAISY CHAIN", "MIN DAISY CHAIN",
                                            "START/END DAISY CHAIN", "STAR POINT", "MANUAL"});
      if (key == "ROUTING PRIORITY") settings.Priority = PlaceOf(value, {"HIGHEST", "HIGH", "MEDIUM", "LOW", "LOWEST"});
      if (key == "LAYER")
        if (const auto plane =
                PlaceOf(value, {"MULTI-LAYER", "POWER PLANE 1", "POWER PLANE 2", "POWER PLANE 3", "POWER PLANE 4"}))
          settings.PlaneLayer = *plane ? FirstPlaneLayer + *plane - 1 : int(MultiLayer);
    }
    netlist.Settings.push_back(std::move(settings));
    return key == "}";
  }

  TextFile& file_;
  int number_ = 0;
  std::unordered_map<std::string, std::size_t> places_;  // of the nets, by name
};

}  // namespace

std::string NetlistFile::NodeText(const std::string& line) const {
  // Without a blank the position is npos and the whole line is kept. "U1-14 IN" gives "U1-14" in
  // version 2 and stays whole otherwise.
  const std::size_t blank = IsVersion2 ? line.find(' ') : std::string::npos;
  return line.substr(0, blank);
}

// Blanks are trimmed before the cut, so leading ones don't use up any of the 32 characters.
std::string CommentInNetlist(std::string_view comment) { return std::string(CutText(TrimBlanks(comment), 32)); }

std::optional<NetlistFile> LoadNetlistFile(const std::string& fileName) {
  TextFile file(TextEncoding::CodePageOrUtf8);
  if (!file.OpenForReading(fileName)) {
    ReportUnreadableFile();
    return std::nullopt;
  }
  NetlistFile netlist;
  NetlistReader reader(file);
  if (!reader.Read(netlist)) {
    ShowStopMessage("Netlist Error in Line " + LongToStr(reader.Line()) + "\r" + fileName);
    return std::nullopt;
  }
  // Since text outside blocks is passed over, a file that is no netlist at all may be read without
  // an error and is caught here. Parts without nets are enough, and so are nets without parts.
  if (netlist.Parts.empty() && netlist.Nets.empty()) {
    ShowStopMessage("No Netlist Found In " + fileName);
    return std::nullopt;
  }
  return netlist;
}

}  // namespace kdx
