// netlist_output.cpp: the blocks of components, nets and planes.
#include "netlist/netlist_output.h"

#include <algorithm>
#include <optional>
#include <unordered_map>
#include <unordered_set>

#include "boarddb/board.h"
#include "boarddb/component.h"
#include "boarddb/lists.h"
#include "boarddb/net.h"
#include "boarddb/pad.h"
#include "boarddb/text_string.h"
#include "boarddb/undo.h"
#include "boarddb/walks.h"
#include "clearance/sweeps.h"
#include "clearance/touch_search.h"
#include "common/cursor.h"
#include "common/file_names.h"
#include "common/messages.h"
#include "common/progress.h"
#include "common/strings.h"
#include "common/texts.h"
#include "netlist/netlist_load.h"
#include "platform/input.h"
#include "platform/text_file.h"

namespace kdx {

namespace {

// Writes netlists as bracketed blocks: square brackets around components, round ones around nets.
// NetlistWriter takes the nets from the board's records, while CopperNets finds them by following
// touching copper from one pad to the next and hands finished lines to the writer's Block. Both
// turn pads into text through FormatNetlistNode and gather pins without a usable name in
// NamelessPins, for a single message after the file is closed. Sets of pads already handled keep a
// pad from being written in two nets.
struct NodeLine {
  std::string Text;
  bool Valid;
};

// Pins that no netlist can name, for want of a designator or a pin name.
class NamelessPins {
 public:
  void Add(const Component* component, const Pad* pad) {
    const std::string designator = GetComponentDesignatorText(component);
    if (!names_.empty()) names_ += ", ";
    names_ += (designator.empty() ? GetComponentPattern(component) : designator) + "-" + GetPadName(pad);
    ++count_;
  }
  // Says nothing when no pin was added. The list is cut to 400 characters to keep the message
  // readable, but the count in front is of all pins.
  void Report(const char* what) const {
    if (count_) ShowStopMessage(LongToStr(count_) + what + std::string(CutText(names_, 400)));
  }

 private:
  std::string names_;
  int count_ = 0;
};

// Both halves are needed. A pad without a name on R1 gives ***ERROR*** INVALID-NODE (R1-) and
// Valid false; the caller decides whether such a line is written or left out.
NodeLine FormatNetlistNode(const Component* component, const Pad* pad) {
  const std::string designator = GetComponentDesignatorText(component);
  const std::string name = designator + "-" + GetPadName(pad);
  if (!designator.empty() && !GetPadName(pad).empty()) return {name, true};
  return {"***ERROR*** INVALID-NODE (" + name + ")", false};
}

class NetlistWriter {
 public:
  explicit NetlistWriter(TextFile& file) : file_(file) {}

  // The nets come before the planes, because WritePlaneNets asks which pads the net blocks have
  // already written.
  void WriteAll() {
    WriteComponentBlocks();
    WriteNetBlocks();
    WritePlaneNets();
  }

  void WriteComponentBlocks() {
    ForEachComponent([&](Component* component) {
      Block("[",
            {GetComponentDesignatorText(component), GetComponentPattern(component), GetStringText(component->Comment),
             "", "", ""},
            "]");
    });
  }

  void WriteNetBlocks() {
    ForEachNet([&](Net* net) {
      std::vector<std::string> lines = {net->Name};
      for (const NetNode* node = net->Nodes; node; node = NextNode(node)) {
        const Pad* const pad = GetNodeRealPad(node);
        // A pad that has nodes in several nets is written with the first of them only. A net left
        // without pads still gets its block, with just the name.
        if (pad && written_.insert(pad).second) lines.push_back(TextOf(pad));
      }
      Block("(", lines, ")");
    });
  }

  // What is tied to an internal plane without being on a net.
  void WritePlaneNets() {
    for (int plane = 1; plane <= 4; ++plane) {
      std::vector<std::string> lines = {"POWER_PLANE_" + std::to_string(plane)};
      std::optional<bool> knownFirst;
      ForEachOwnedPad([&](Pad* pad) {
        // Three successive values belong to each plane: 1 to 3 give plane 1, 4 to 6 give plane 2,
        // 10 to 12 give plane 4. Zero gives 2 / 3 = 0 and matches none.
        if ((pad->PlaneConnection + 2) / 3 != plane) return;
        if (!knownFirst) knownFirst = written_.count(pad) > 0;
        lines.push_back(TextOf(pad));
      });
      // The first line is the plane's name, so more than two lines means at least two pads. The
      // first pad speaks for all: if a net block has it, the plane gets no block. The optional has
      // a value here, since each pad line sets it.
      if (lines.size() > 2 && !*knownFirst) Block("(", lines, ")");
    }
  }

  void Block(const char* open, const std::vector<std::string>& lines, const char* close) {
    file_.WriteLine(open);
    // A name that is nothing but a bracket would begin or end a block.
    const auto isBracket = [](const std::string& line) {
      return line.size() == 1 && std::string_view("()[]{}").find(line[0]) != std::string_view::npos;
    };
    for (const std::string& line : lines) file_.WriteLine(isBracket(line) ? line + ' ' : line);
    file_.WriteLine(close);
  }

  NamelessPins Nameless;

 private:
  std::string TextOf(const Pad* pad) {
    NodeLine node = FormatNetlistNode(GetOwnerComponent(pad), pad);
    if (!node.Valid) Nameless.Add(GetOwnerComponent(pad), pad);
    return std::move(node.Text);
  }

  TextFile& file_;
  std::unordered_set<const Pad*> written_;
};

// Follows the copper from pad to pad.
class CopperNets {
 public:
  CopperNets() {
    // Numbers the pads in board order, so that the lines of a net don't depend on the order in
    // which the search finds its pads.
    ForEachOwnedPad([this](Pad* pad) { order_.emplace(pad, int(order_.size())); });
    ForEachNet([this](Net* net) { names_.insert(net->Name); });
  }

  // The lines of the net that this pad is on, its name first; none when no other pad is on it. False when two pads of
  // the board would have the same line.
  bool Trace(Pad* start, std::vector<std::string>& lines, std::vector<std::string>& nodes) {
    lines.clear();
    // An earlier trace reached this pad, so its net is already dealt with, and empty lines tell
    // the caller to write nothing.
    if (done_.count(start)) return true;
    const HitList touched = TouchSearchFromPad(start, {.FollowContacts = true, .DrawTouched = false});
    std::vector<const Pad*> pads;
    for (const PrimitiveHeader* hit : touched)
      if (hit->Kind == RecordKind::Pad && order_.count(static_cast<const Pad*>(hit)))
        pads.push_back(static_cast<const Pad*>(hit));
    DeselectTouched(touched);
    std::sort(pads.begin(), pads.end(), [this](const Pad* a, const Pad* b) { return order_[a] < order_[b]; });

    const Pad* first = nullptr;
    for (const Pad* pad : pads) {
      // Pads are marked as done even when they have no usable name, so none is traced or reported
      // again.
      if (!done_.insert(pad).second) continue;
      const NodeLine node = FormatNetlistNode(GetOwnerComponent(pad), pad);
      if (!node.Valid) {
        Nameless.Add(GetOwnerComponent(pad), pad);
        continue;
      }
      if (!first) first = pad;
      lines.push_back(node.Text);
      nodes.push_back(node.Text);
      if (!texts_.insert(node.Text).second && twice_.empty()) twice_ = node.Text;
    }
    if (lines.size() < 2) return lines.clear(), true;
    const Net* const net = GetNetOnBoard(first);
    // The group takes the name of the net that its first named pad is on, whatever nets the others
    // are on; without one it gets a new name.
    const std::string name = net ? net->Name : NextFreeName();
    if (!twice_.empty()) {
      ShowDuplicateNodesMessage(twice_ + " (" + name + ")");
      return false;
    }
    lines.insert(lines.begin(), name);
    return true;
  }

  NamelessPins Nameless;

 private:
  std::string NextFreeName() {
    std::string name;
    // Counts on from the last number given and skips names of nets on the board. With NET1 on the
    // board, the first free name is NET2.
    do name = "NET" + std::to_string(++number_);
    while (names_.count(name));
    return name;
  }

  std::unordered_map<const Pad*, int> order_;
  std::unordered_set<const Pad*> done_;
  std::unordered_set<std::string> names_, texts_;
  std::string twice_;  // the first text that two pads have
  int number_ = 0;
};

}  // namespace

bool WriteNetlistFile(const std::string& fileName) {
  TextFile file;
  NetlistWriter writer(file);
  if (file.Create(fileName)) {
    const BusyCursor busy;
    writer.WriteAll();
  }
  // Called also when the file could not be created, so both kinds of failure end here.
  if (!CloseWrittenFile(file)) return false;
  writer.Nameless.Report(" pins without a name stand in the file as ***ERROR***: ");
  return true;
}

bool GenerateNetlistFromCopper(const std::string& fileName, std::vector<std::string>& nodes) {
  TextFile file;
  if (!file.Create(fileName)) {
    CheckIoError();
    return false;
  }
  const BusyCursor busy;
  // Following the copper selects and deselects primitives, and none of that is to be recorded for
  // undo.
  const ValueScope unrecorded(UndoRecordingOn, false);
  DeselectAll();
  NetlistWriter writer(file);
  writer.WriteComponentBlocks();
  bool sound = true;
  CopperNets nets;
  {
    const ProgressPhase phase("Generating Netlist", CountList(FirstComponent()));
    std::vector<std::string> lines;
    for (const Component* component = FirstComponent(); component && sound; component = NextComponent(component)) {
      StepProgress();
      for (Pad* pad = component->Pads; pad && sound; AdvancePad(pad)) {
        // Stops both loops at the first duplicate node or when the user aborts.
        sound = nets.Trace(pad, lines, nodes) && !OperationAborted;
        if (sound && !lines.empty()) writer.Block("(", lines, ")");
      }
    }
  }
  if (!sound) {
    // A netlist broken off halfway is discarded, and the abort is used up here so that it doesn't
    // stop the next operation.
    file.Discard();
    OperationAborted = false;
    return false;
  }
  if (!CloseWrittenFile(file)) return false;
  nets.Nameless.Report(" pins without a name are not in the file: ");
  return true;
}

void SetDamagedNetlistAside() {
  // Written first, because ClearNetlist takes away the nets that the file is made from.
  WriteDamagedNetlistFile();
  ClearNetlist();
  MarkBoardModified();
}

void WriteDamagedNetlistFile() {
  const std::string name = ChangeFileExtension(GetBoardFileName(), "DMG");
  TextFile file;
  if (file.Create(name)) {
    const BusyCursor busy;
    // The message stands ahead of the first block, as a heading of the file.
    file.WriteLine(GetMessageText(108));
    NetlistWriter(file).WriteAll();
  }
  if (!CloseWrittenFile(file)) return;
  Beep();
  ShowStopMessage(GetMessageText(107) + name);
}

}  // namespace kdx
