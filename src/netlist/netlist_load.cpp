// netlist_load.cpp: the components of a netlist, then its nets.
#include "netlist/netlist_load.h"

#include <algorithm>
#include <map>
#include <set>
#include <unordered_set>

#include "boarddb/board.h"
#include "boarddb/component.h"
#include "boarddb/constructors.h"
#include "boarddb/designator_index.h"
#include "boarddb/extents.h"
#include "boarddb/lookups.h"
#include "boarddb/net.h"
#include "boarddb/recorders.h"
#include "boarddb/slots.h"
#include "boarddb/text_string.h"
#include "boarddb/walks.h"
#include "common/messages.h"
#include "common/options.h"
#include "common/progress.h"
#include "common/strings.h"
#include "common/texts.h"
#include "files/board_check.h"
#include "files/component_building.h"
#include "files/libraries.h"
#include "files/pattern_replacement.h"
#include "netlist/cross_reference.h"
#include "netlist/follow_copper.h"
#include "netlist/net_rematch.h"

namespace kdx {

namespace {

void AddOnce(std::vector<std::string>& names, std::string_view name) {
  if (std::find(names.begin(), names.end(), name) == names.end()) names.emplace_back(name);
}

void UpdateComment(Component* component, const std::string& comment) {
  TextString* const text = component->Comment;
  if (!text || CommentInNetlist(text->Text) == comment) return;
  UndrawRecord(component);
  SetStringText(text, comment);
  UpdateStringBox(text);
  RedrawRecord(component);
}

class NetlistLoader {
 public:
  explicit NetlistLoader(const NetlistFile& netlist) : netlist_(netlist) {}

  NetlistLoadTally Run() {
    LoadCrossReference();
    LoadParts();
    FreeCrossReference();
    ListEqualDesignators();
    NetRematch rematch;  // the old nets are off the board from here on
    LoadNets();
    ApplySettings();
    rematch.Finish();
    if (Options->NetlistLoadDeleteUnconnectedComponents) RemoveUnnamedComponents();
    return std::move(tally_);
  }

 private:
  void LoadParts() {
    const ProgressPhase phase(GetMessageText(188), int(netlist_.Parts.size()));
    DesignatorTable board;
    for (const NetlistFile::Part& part : netlist_.Parts) {
      StepProgress();
      if (part.Designator.empty()) continue;
      Component* component = board.Find(part.Designator);
      if (component) {
        KeepComponent(component, part);
      } else if (AddComponentFromLibrary(part.Comment, part.Pattern, part.Designator, tally_)) {
        component = FirstComponent();
        board.Add(component);
        ++tally_.ComponentsLoaded;
      }
      named_.insert(component);
    }
  }

  void KeepComponent(Component* component, const NetlistFile::Part& part) {
    const bool sameName = named_.count(component);
    if (!sameName && Options->NetlistLoadCheckPatterns && !part.Pattern.empty() &&
        GetComponentPattern(component) != part.Pattern) {
      if (ReplaceComponentPattern(component, part.Pattern, /*leaveNodes=*/true) == PatternChange::Done) {
        ++tally_.ComponentsLoaded;
        UpdateComment(component, part.Comment);
        return;
      }
      AddOnce(tally_.MissingPatterns, part.Pattern);
    }
    ++tally_.ExistingComponents;
    if (!sameName) UpdateComment(component, part.Comment);
  }

  // Where a name was cut to 8 characters, in the file or on the board, it may stand for several others.
  void ListEqualDesignators() {
    std::map<std::string, std::set<std::string>> byStart;
    const auto add = [&](const std::string& name) {
      if (!name.empty()) byStart[UpperCase(CutText(name, cutDesignatorLength))].insert(name);
    };
    ForEachComponent([&](Component* component) { add(GetComponentDesignatorText(component)); });
    for (const NetlistFile::Part& part : netlist_.Parts) add(part.Designator);
    for (const auto& [start, names] : byStart) {
      const auto whole = std::count_if(names.begin(), names.end(),
                                       [](const std::string& name) { return TextLength(name) > cutDesignatorLength; });
      if (whole > 1 && whole < std::ptrdiff_t(names.size()))
        tally_.EqualDesignators.insert(tally_.EqualDesignators.end(), names.begin(), names.end());
    }
  }

  void LoadNets() {
    const ProgressPhase phase(GetMessageText(191), int(netlist_.Nets.size()));
    BuildDesignatorIndex();
    for (const NetlistFile::NetBlock& block : netlist_.Nets) {
      StepProgress();
      Net* const net = NewNetAndAdd();
      if (!net) break;
      SetNetName(net, block.Name);
      SetNetPlaneLayer(net, MultiLayer);
      for (const std::string& line : block.Nodes) AddPin(net, netlist_.NodeText(line));
      if (net->Nodes) ++tally_.NetsLoaded;
    }
    FreeDesignatorIndex();
  }

  void AddPin(Net* net, std::string text) {
    const ResolvedNode pin = ResolveNetNode(text);
    if (!pin.Pad) {
      const std::string& missing = pin.Component ? text : pin.Designator;
      if (missing_.insert(missing).second)
        (pin.Component ? tally_.MissingPins : tally_.MissingDesignators).push_back(missing);
      return;
    }
    named_.insert(pin.Component);
    Pad* pad = pin.Pad;
    // The first net that names a pad keeps it; but several pads may have one name, and a line each.
    while (pad && (taken_.count(pad) || pad->Name != pin.Pad->Name)) AdvancePad(pad);
    if (!pad) return;
    taken_.insert(pad);
    NetNode* const node = NewNode();
    if (!node) return;
    SetNet(pad, net);
    SetNodeComponent(node, pin.Component);
    SetNodePad(node, pad);
    LinkNode(node);
  }

  void ApplySettings() {
    for (const NetlistFile::NetSettings& settings : netlist_.Settings) {
      Net* const net = FindNetByName(CutText(settings.Name, 20));
      if (!net) continue;
      SetNetTrackWidth(net, settings.TrackWidth.value_or(net->TrackWidth));
      SetNetViaSize(net, settings.ViaSize.value_or(net->ViaSize));
      SetNetTopology(net, settings.Topology.value_or(net->Topology));
      SetNetPriority(net, settings.Priority.value_or(net->Priority));
      SetNetPlaneLayer(net, settings.PlaneLayer.value_or(net->PlaneLayer));
      HoldToRange(*net);
    }
  }

  void RemoveUnnamedComponents() {
    std::vector<Component*> unnamed;
    ForEachComponent([&](Component* component) {
      if (!named_.count(component)) unnamed.push_back(component);
    });
    for (Component* component : unnamed) RemoveComponent(component);
  }

  const NetlistFile& netlist_;
  NetlistLoadTally tally_;
  std::unordered_set<const Component*> named_;
  std::unordered_set<const Pad*> taken_;
  std::unordered_set<std::string> missing_;
};

}  // namespace

bool AddComponentFromLibrary(std::string_view comment, std::string_view pattern, std::string_view designator,
                             NetlistLoadTally& tally) {
  if (designator.empty()) return false;
  std::string name(pattern);
  std::optional<PatternLists> primitives = name.empty() ? std::nullopt : LoadLibraryPattern(name);
  const bool alternative = !primitives;
  if (alternative) {
    name = comment;
    if (LookupCrossReference(name)) primitives = LoadLibraryPattern(name);
  }
  if (!primitives) {
    AddOnce(tally.MissingPatterns, pattern.empty() ? "Type(" + std::string(comment) + ")" : std::string(pattern));
    return false;
  }
  if (alternative) AddOnce(tally.AlternativeParts, designator);
  return BuildComponent(name, designator, comment, std::move(*primitives), GetLocationX(), GetLocationY()) != nullptr;
}

NetlistLoadTally ReadNetlist(const NetlistFile& netlist) {
  const AbortAside whole;  // half a netlist would be none
  ClearUndoStack();
  ClearRedoStack();
  BeginUndoGroup("Can't Undo Netlist Load");
  NetlistLoadTally tally = NetlistLoader(netlist).Run();
  FollowAllCopper();
  ClearUndoStack();
  MarkBoardModified();
  return tally;
}

void ClearNetlist() {
  ForgetNets();
  ClearUndoStack();
  ClearRedoStack();
}

}  // namespace kdx
