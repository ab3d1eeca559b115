// netlist_load.cpp: the components of a netlist, then its nets.
#include "netlist/netlist_load.h"

#include <algorithm>
#include <map>
#include <set>
#include <unordered_map>
#include <unordered_set>

#include "boarddb/board.h"
#include "boarddb/component.h"
#include "boarddb/constructors.h"
#include "boarddb/designator_index.h"
#include "boarddb/extents.h"
#include "boarddb/lookups.h"
#include "boarddb/net.h"
#include "boarddb/slots.h"
#include "boarddb/text_string.h"
#include "boarddb/undo.h"
#include "boarddb/walks.h"
#include "common/kept_names.h"
#include "common/messages.h"
#include "common/options.h"
#include "common/progress.h"
#include "common/strings.h"
#include "common/texts.h"
#include "files/board_check.h"
#include "files/component_building.h"
#include "files/libraries.h"
#include "files/pattern_replacement.h"
#include "netlist/clearance_check.h"
#include "netlist/cross_reference.h"
#include "netlist/follow_copper.h"
#include "netlist/net_rematch.h"
#include "netlist/netlist_pins.h"

namespace kdx {

namespace {

// Loads a netlist onto the board in a fixed order: components for the parts, then new nets with
// their pins, then net settings, and last the removal of what the file does not name.
// NetlistLoader::Run holds that order, and its steps share one tally and the sets of named,
// exchanged and formerly connected components. ReadNetlist wraps the run with the clearing of
// undo, the holding back of an abort and the clearance check. AddComponentFromLibrary builds one
// component from a pattern or, failing that, from the cross-reference. AddOnce keeps the names in
// a tally list in order of arrival and drops repeats.
void AddOnce(std::vector<std::string>& names, std::string_view name) {
  if (std::find(names.begin(), names.end(), name) == names.end()) names.emplace_back(name);
}

// Both comments are compared in their netlist form, so a board text that differs only in what that
// form drops is left as it is. The old text is undrawn before it changes, and its box is updated
// before the redraw, which would otherwise work with the old extent.
void UpdateComment(Component* component, const std::string& comment) {
  TextString* const text = component->Comment;
  if (!text || CommentInNetlist(text->Text) == CommentInNetlist(comment)) return;
  UndrawRecord(component);
  SetStringText(text, CommentInNetlist(comment));
  UpdateStringBox(text);
  RedrawRecord(component);
}

class NetlistLoader {
 public:
  explicit NetlistLoader(const NetlistFile& netlist) : netlist_(netlist) {}

  // The order matters: net names and pins are worked out while the old nets are still on the
  // board, because both look at them. What has to be known of the old nets later is noted just
  // before NetRematch. Components are removed at the end, when the pins of the nets have also
  // named theirs.
  NetlistLoadTally Run() {
    LoadCrossReference();
    LoadParts();
    FreeCrossReference();
    ListEqualDesignators();
    ListSharedDesignators();
    const KeptNames names = NameNets();
    const NetlistPins pins = FindNetlistPins(netlist_);
    // FindNetlistPins builds this index and leaves it standing, so its caller has to free it.
    FreeDesignatorIndex();
    tally_.EqualPins = pins.Alike;
    tally_.PinsInSeveralNets = pins.InSeveralNets;
    NoteWhatWasThere();
    NetRematch rematch;  // the old nets are off the board from here on
    LoadNets(names, pins);
    ApplySettings();
    RematchedCopper copper = rematch.Finish(exchanged_);
    tally_.DeletedCopper = std::move(copper.Deleted);
    tally_.DeletedPieces = copper.Pieces;
    tally_.JoinedPins = std::move(copper.Joined);
    // Old names are looked up among the new nets, so a net counts as deleted only when no net
    // carries that name now.
    for (const std::string& name : oldNets_)
      if (!FindNetByName(name)) tally_.DeletedNets.push_back(name);
    if (Options->NetlistLoadDeleteUnconnectedComponents) RemoveUnnamedComponents();
    return std::move(tally_);
  }

 private:
  // The component of each part of the file; none has two. The same name and pattern count first, then the same name.
  std::vector<Component*> FindParts() const {
    std::vector<Component*> found(netlist_.Parts.size());
    std::unordered_map<std::string, std::vector<Component*>> byName;
    ForEachComponent(
        [&](Component* component) { byName[TrimBlanks(GetComponentDesignatorText(component))].push_back(component); });
    DesignatorTable others;
    // Each call is one pass over the parts that have a designator and no component yet. What a
    // pass finds is reported to the table, so that the last pass can take account of it.
    const auto forEachLeft = [&](auto find) {
      for (std::size_t n = 0; n < found.size(); ++n)
        if (const NetlistFile::Part& part = netlist_.Parts[n]; !found[n] && !part.Designator.empty())
          if ((found[n] = find(part))) others.Take(found[n]);
    };
    // All parts try for the same pattern before any part settles for the name alone. With two
    // components U1 on the board, a DIP8 and a DIP14, a first part U1 with another pattern can't
    // take the DIP14 from a later part U1 that asks for it.
    for (const bool samePattern : {true, false})
      forEachLeft([&](const NetlistFile::Part& part) -> Component* {
        const auto named = byName.find(part.Designator);
        if (named == byName.end()) return nullptr;
        const auto component = std::ranges::find_if(named->second, [&](const Component* each) {
          return !samePattern || IsKeptName(each->Pattern, part.Pattern, patternNameLength);
        });
        if (component == named->second.end()) return nullptr;
        Component* const taken = *component;
        // Erased from the list, so that the next part of this name gets another component or none.
        named->second.erase(component);
        return taken;
      });
    forEachLeft([&](const NetlistFile::Part& part) { return others.Find(part.Designator); });
    return found;
  }

  void LoadParts() {
    const ProgressPhase phase(GetMessageText(188), int(netlist_.Parts.size()));
    // Matched before the first component is built, so that a part can't be given a component that
    // this same loop has just added.
    const std::vector<Component*> found = FindParts();
    for (std::size_t n = 0; n < found.size(); ++n) {
      StepProgress();
      const NetlistFile::Part& part = netlist_.Parts[n];
      Component* component = found[n];
      if (part.Designator.empty()) {
        tally_.PartsWithoutName.push_back(TrimBlanks(part.Pattern + " " + part.Comment));
        continue;
      }
      if (component) {
        KeepComponent(component, part);
      } else if (AddComponentFromLibrary(part.Comment, part.Pattern, part.Designator, shelf_, tally_)) {
        // BuildComponent answers only whether it succeeded, by way of AddComponentFromLibrary; the
        // new component is therefore taken from the head of the list, and this holds only while
        // new ones are put there.
        component = FirstComponent();
        ++tally_.ComponentsLoaded;
      }
      named_.insert(component);
      const std::string& pattern = GetComponentPattern(component);
      // The pattern on the board is the file's name cut to its length limit. The pair is listed so
      // that the user can see which short name stands for which long one.
      if (pattern != part.Pattern && pattern == CutText(part.Pattern, patternNameLength))
        AddOnce(tally_.AlternativeParts, part.Pattern + " = " + pattern);
    }
  }

  void KeepComponent(Component* component, const NetlistFile::Part& part) {
    // A pattern is exchanged only by option, and only when the part names one that differs by more
    // than the cutting of names. A pattern that failed once is not tried again for later parts;
    // the component then keeps its old pattern and counts as existing, while an exchanged one
    // counts as loaded.
    if (Options->NetlistLoadCheckPatterns && !part.Pattern.empty() &&
        !IsKeptName(GetComponentPattern(component), part.Pattern, patternNameLength)) {
      if (!tally_.LostPatterns.contains(part.Pattern) &&
          ReplaceComponentPattern(component, part.Pattern, /*leaveNodes=*/true) == PatternChange::Done) {
        ++tally_.ComponentsLoaded;
        exchanged_.insert(component);
        UpdateComment(component, part.Comment);
        return;
      }
      tally_.LostPatterns.insert(part.Pattern);
      AddOnce(tally_.MissingPatterns, part.Pattern);
    }
    ++tally_.ExistingComponents;
    UpdateComment(component, part.Comment);
  }

  // On the board or in the file, in small letters or capitals.
  void ListSharedDesignators() {
    // Keyed by capitals, so u1 and U1 fall together and both spellings are listed. Board and file
    // are counted apart, since a name that is once in each is the normal case.
    std::map<std::string, std::vector<std::string>> onBoard, inFile;
    ForEachComponent([&](Component* component) {
      const std::string name = TrimBlanks(GetComponentDesignatorText(component));
      if (!name.empty()) onBoard[UpperCase(name)].push_back(name);
    });
    for (const NetlistFile::Part& part : netlist_.Parts)
      if (!part.Designator.empty()) inFile[UpperCase(part.Designator)].push_back(part.Designator);
    for (const auto* const all : {&onBoard, &inFile})
      for (const auto& [capitals, names] : *all)
        if (names.size() > 1)
          for (const std::string& name : names) AddOnce(tally_.SharedDesignators, name);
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
      // Needs at least two names over the limit and one within it. CONNECTOR1, CONNECTOR2 and
      // CONNECTO share a start: two of three are longer, so all three are listed. Without CONNECTO
      // the count is two of two, and nothing is unclear.
      if (whole > 1 && whole < std::ptrdiff_t(names.size()))
        tally_.EqualDesignators.insert(tally_.EqualDesignators.end(), names.begin(), names.end());
    }
  }

  // By their marks the nets that the board has now are known, whatever others have gone.
  KeptNames NameNets() {
    // Has to run while the old nets are on the board: a marked form is added only when a net of
    // that name is found there.
    KeptNames names(netNameLength);
    for (const NetlistFile::NetBlock& block : netlist_.Nets) {
      names.Add(block.Name);
      for (const NameForm form : {NameForm::Marked, NameForm::MarkedLong})
        if (FindNetByName(KeptName(block.Name, form, netNameLength))) names.Add(block.Name, form);
    }
    for (const NetlistFile::NetBlock& block : netlist_.Nets)
      if (names.IsMarked(block.Name)) AddOnce(tally_.EqualNets, names.Of(block.Name) + " = " + block.Name);
    return names;
  }

  void LoadNets(const KeptNames& names, const NetlistPins& pins) {
    const ProgressPhase phase(GetMessageText(191), int(netlist_.Nets.size()));
    for (std::size_t n = 0; n < netlist_.Nets.size(); ++n) {
      StepProgress();
      Net* const net = NewNetAndAdd();
      // No net could be made, so the remaining nets are left out.
      if (!net) break;
      SetNetName(net, names.Of(netlist_.Nets[n].Name));
      SetNetPlaneLayer(net, MultiLayer);
      // Kept under the file's whole name, not the name on the board, because the settings are
      // looked up by the former.
      nets_[netlist_.Nets[n].Name] = net;
      for (const NetlistPin& pin : pins.OfNets[n]) AddPin(net, pin);
      if (net->Nodes) ++tally_.NetsLoaded;
    }
  }

  // A node without a pad is reported once, by its whole text when the component exists and by the
  // designator when it doesn't. The component is marked as named before the check for a taken pin,
  // so one whose pins all went to other nets still isn't removed as unnamed.
  void AddPin(Net* net, const NetlistPin& pin) {
    if (!pin.Pad) {
      const std::string& missing = pin.Component ? pin.Text : pin.Designator;
      if (missing_.insert(missing).second)
        (pin.Component ? tally_.MissingPins : tally_.MissingDesignators).push_back(missing);
      return;
    }
    named_.insert(pin.Component);
    if (pin.PinName == "1" && pin.Pad->Name == "K") tally_.NumberedDiodes.push_back(pin.Designator);
    NetNode* const node = pin.IsTaken ? nullptr : NewNode();
    if (!node) return;
    SetNet(pin.Pad, net);
    SetNodeComponent(node, pin.Component);
    SetNodePad(node, pin.Pad);
    LinkNode(node);
  }

  void ApplySettings() {
    for (const NetlistFile::NetSettings& settings : netlist_.Settings) {
      const auto found = nets_.find(settings.Name);
      if (found == nets_.end()) continue;
      Net* const net = found->second;
      // A setting that the file leaves out keeps the net's present value. The range is enforced
      // once all values are in.
      SetNetTrackWidth(net, settings.TrackWidth.value_or(net->TrackWidth));
      SetNetViaSize(net, settings.ViaSize.value_or(net->ViaSize));
      SetNetTopology(net, settings.Topology.value_or(net->Topology));
      SetNetPriority(net, settings.Priority.value_or(net->Priority));
      SetNetPlaneLayer(net, settings.PlaneLayer.value_or(net->PlaneLayer));
      HoldToRange(*net);
    }
  }

  // Names are copied and components collected here because the old nets, with their nodes, are
  // gone once the rematch begins.
  void NoteWhatWasThere() {
    ForEachNet([this](const Net* net) {
      oldNets_.push_back(net->Name);
      for (const NetNode* node = net->Nodes; node; node = NextNode(node)) wereOnNets_.insert(GetNodeComponent(node));
    });
  }

  // Mounting holes and their like are in no netlist.
  void RemoveUnnamedComponents() {
    // Collected first, because removing a component while walking the list would change the list
    // under the walk. The name is likewise read before the removal.
    std::vector<Component*> unnamed;
    ForEachComponent([&](Component* component) {
      if (!named_.contains(component)) unnamed.push_back(component);
    });
    for (Component* component : unnamed) {
      const bool stays = IsLocked(component) || !wereOnNets_.contains(component);
      (stays ? tally_.KeptComponents : tally_.DeletedComponents).push_back(NameOf(component));
      if (!stays) RemoveComponent(component);
    }
  }
  static std::string NameOf(const Component* component) {
    const std::string designator = TrimBlanks(GetComponentDesignatorText(component));
    return designator.empty() ? component->Pattern : designator;
  }

  const NetlistFile& netlist_;
  NetlistLoadTally tally_;
  PartShelf shelf_;
  // Components that the file names, those that got a new pattern, and those that had a node on an
  // old net.
  std::unordered_set<const Component*> named_, exchanged_, wereOnNets_;
  std::vector<std::string> oldNets_;
  std::unordered_map<std::string, Net*> nets_;  // by whole name
  std::unordered_set<std::string> missing_;
};

}  // namespace

bool AddComponentFromLibrary(std::string_view comment, std::string_view pattern, std::string_view designator,
                             PartShelf& shelf, NetlistLoadTally& tally) {
  if (designator.empty()) return false;
  const auto load = [&](std::string& name) {
    std::optional<PatternLists> primitives;
    // An empty name fails without being recorded as lost, so a part without a pattern goes
    // straight on to the cross-reference.
    if (name.empty() || tally.LostPatterns.contains(name)) return primitives;
    primitives = LoadPatternByWholeName(name);
    if (!primitives) tally.LostPatterns.insert(name);
    return primitives;
  };
  std::string name(pattern);
  std::optional<PatternLists> primitives = load(name);
  const bool alternative = !primitives;
  const std::string shortComment = CommentInNetlist(comment);
  if (alternative) {
    name = comment;
    // The whole comment is looked up first, then its netlist form; the assignment inside the call
    // starts the second lookup from a fresh name.
    if (LookupCrossReference(name) || LookupCrossReference(name = shortComment)) primitives = load(name);
  }
  if (!primitives) {
    AddOnce(tally.MissingPatterns, pattern.empty() ? "Type(" + shortComment + ")" : std::string(pattern));
    return false;
  }
  if (alternative) AddOnce(tally.AlternativeParts, designator);
  return BuildComponent(name, designator, shortComment, std::move(*primitives), shelf) != nullptr;
}

NetlistLoadTally ReadNetlist(const NetlistFile& netlist) {
  const AbortAside whole;
  ClearUndoStack();
  ClearRedoStack();
  BeginUndoGroup("Can't Undo Netlist Load");
  NetlistLoadTally tally;
  std::string_view done = "The netlist is loaded";
  {
    const StopAtEnd end;  // half a netlist would be none
    // The copper is followed inside the same scope, so a request to stop takes effect only after
    // it, where it decides whether the clearances are checked.
    tally = NetlistLoader(netlist).Run();
    if (HasRunOutOfMemory()) done = "The netlist is not loaded as a whole";
    FollowAllCopper();
  }
  (OperationAborted ? LeaveUnchecked : CheckAllClearances)(done);
  ClearUndoStack();
  MarkBoardModified();
  return tally;
}

int CountNamedComponents(const NetlistFile& netlist) {
  std::unordered_set<const Component*> named;
  DesignatorTable board;
  // Nothing is marked as taken here, so two parts may find one component; the set counts it once.
  for (const NetlistFile::Part& part : netlist.Parts) named.insert(board.Find(part.Designator));
  for (const std::vector<NetlistPin>& pins : FindNetlistPins(netlist).OfNets)
    for (const NetlistPin& pin : pins) named.insert(pin.Component);
  FreeDesignatorIndex();
  // Parts and pins without a component all put the same null into the set, so at most one is
  // subtracted.
  return int(named.size() - named.count(nullptr));
}

void ClearNetlist() {
  ForgetNets();
  ClearUndoStack();
  ClearRedoStack();
  CheckAllClearances("The netlist is cleared");
}

}  // namespace kdx
