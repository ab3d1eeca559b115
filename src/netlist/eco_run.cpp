// eco_run.cpp: reads an ECO file record by record.
#include "netlist/eco_run.h"

#include <algorithm>
#include <map>
#include <optional>
#include <set>
#include <string_view>
#include <utility>
#include <vector>

#include "boarddb/board.h"
#include "boarddb/component.h"
#include "boarddb/connection.h"
#include "boarddb/constructors.h"
#include "boarddb/lists.h"
#include "boarddb/lookups.h"
#include "boarddb/net.h"
#include "boarddb/pad.h"
#include "boarddb/recorders.h"
#include "boarddb/slots.h"
#include "boarddb/walks.h"
#include "common/function_ref.h"
#include "common/kept_names.h"
#include "common/messages.h"
#include "common/progress.h"
#include "common/strings.h"
#include "common/value_scope.h"
#include "files/pattern_replacement.h"
#include "netlist/designators.h"
#include "netlist/leaving_nets.h"
#include "netlist/net_editing.h"
#include "netlist/netlist_load.h"
#include "netlist/plane_connections.h"
#include "platform/text_file.h"

namespace kdx {

namespace {

// The text before the first such character, which may be missing, and the text behind it.
std::string Before(const std::string& text, char c) {
  const std::size_t place = text.find(c);
  return place == std::string::npos ? std::string() : text.substr(0, place);
}
std::string Behind(const std::string& text, char c) {
  const std::size_t place = text.find(c);
  return place == std::string::npos ? text : text.substr(place + 1);
}
std::string FirstWord(const std::string& text) { return text.substr(0, text.find(' ')); }

// Two names, or one and what follows it. Names may hold blanks: the first is the longest that is known.
using Names = std::pair<std::string, std::string>;
std::optional<Names> SplitKnown(const std::string& text, FunctionRef<bool(const std::string& name)> isKnown) {
  for (std::size_t blank = text.rfind(' '); blank != std::string::npos && blank > 0; blank = text.rfind(' ', blank - 1))
    if (isKnown(text.substr(0, blank))) return Names{text.substr(0, blank), text.substr(blank + 1)};
  return std::nullopt;
}

struct EcoPin {
  kdx::Component* Component = nullptr;
  kdx::Pad* Pad = nullptr;
};

// The designator may hold dots, too.
EcoPin FindPin(const std::string& text) {
  for (std::size_t dot = text.find('.'); dot != std::string::npos; dot = text.find('.', dot + 1)) {
    Component* const component = FindComponentByExactDesignator(text.substr(0, dot));
    Pad* const pad = FindPadOfComponentByWholeName(component, text.substr(dot + 1));
    if (pad) return {component, pad};
  }
  return {};
}

// For a pin that was not found.
bool FitsSeveralPads(const std::string& pin) {
  const std::size_t dot = std::min(pin.find('.'), pin.size());
  return FindPadOfComponentByName(FindComponentByExactDesignator(pin.substr(0, dot)),
                                  CutText(std::string_view(pin).substr(std::min(dot + 1, pin.size())), padNameLength));
}

// Of the pads with this name, those that are on the net; null stands for none.
std::vector<Pad*> PadsAlikeOn(const Net* net, const EcoPin& pin) {
  std::vector<Pad*> pads;
  for (Pad* pad = pin.Component->Pads; pad; AdvancePad(pad))
    if (pad->Name == pin.Pad->Name && GetNodeNet(FindNodeOfPad(pad)) == net) pads.push_back(pad);
  return pads;
}

// Takes the pin that a line begins with, or the word that is none. A designator may hold a few blanks.
EcoPin TakePin(std::string& line) {
  std::size_t end = line.find(' ');
  const std::size_t word = end;
  for (int words = 1; words <= 4; ++words, end = line.find(' ', end + 1)) {
    const EcoPin pin = FindPin(line.substr(0, end));
    if (pin.Pad) return line.erase(0, end == std::string::npos ? end : end + 1), pin;
    if (end == std::string::npos) break;
  }
  line.erase(0, word == std::string::npos ? word : word + 1);
  return {};
}

Names SplitDesignators(const std::string& text) {
  const auto isKnown = [](const std::string& name) { return FindComponentByExactDesignator(name) != nullptr; };
  return SplitKnown(text, isKnown).value_or(Names{Before(text, ' '), Behind(text, ' ')});
}

// Names from elsewhere may be longer than they are here; of those only the beginning may tell.
bool IsSurelyNet(const std::string& name) {
  bool isSure = false;
  return FindNetByWholeName(name, &isSure) && isSure;
}
bool IsNet(const std::string& name) { return FindNetByWholeName(name); }

Names SplitNetNames(const std::string& text) {
  auto names = SplitKnown(text, IsSurelyNet);
  if (!names) names = SplitKnown(text, IsNet);
  return names.value_or(Names{Before(text, ' '), Behind(text, ' ')});
}

// The net of a signal line, with or without a width behind it. Names may end with a number, too.
std::string NetNameOf(const std::string& line) {
  const std::string text = TrimBlanks(line);
  const std::size_t last = text.rfind(' ');
  if (last != std::string::npos && ParseWholeNumber(text.substr(last + 1))) {
    const std::string name = TrimBlanks(text.substr(0, last));
    return IsNet(name) || !IsSurelyNet(text) ? name : text;
  }
  const auto known = SplitKnown(text + ' ', IsNet);
  return known ? known->first : text;
}

template <class T>
std::vector<T*> Collect(T* first) {
  std::vector<T*> records;
  for (T* record = first; record; record = static_cast<T*>(record->Next)) records.push_back(record);
  return records;
}

// All that the one has goes to the other; the one stays on the board, empty.
void JoinNets(Net* from, Net* to) {
  if (!from || !to || from == to) return;
  NetNode *const firstFrom = from->Nodes, *const firstTo = to->Nodes;
  const std::vector<Connection*> connections = Collect<Connection>(from->Connections);
  for (Connection* connection : connections) RemoveRecorded(connection);
  const std::vector<NetNode*> nodes = Collect<NetNode>(from->Nodes);
  for (NetNode* node : nodes) RemoveRecorded(node);
  const bool takesPlane = to->PlaneLayer == MultiLayer && from->PlaneLayer != MultiLayer;
  if (takesPlane) {
    RecordLayerChange(RecordKind::Net, to, from->PlaneLayer, to->PlaneLayer);
    RecordPlaneStyleChange(RecordKind::Net, to, from->PlaneStyle, to->PlaneStyle);
    SetNetPlaneLayer(to, from->PlaneLayer);
    SetNetPlaneStyle(to, from->PlaneStyle);
    for (NetNode* node = to->Nodes; node; AdvanceNode(node))
      if (!IsProxyPad(node->Pad)) FollowPlaneOfNet(node->Pad, nullptr);
  }
  std::vector<PrimitiveHeader*> primitives;
  ForEachPrimitiveOfNet(from, [&](PrimitiveHeader* primitive) { primitives.push_back(primitive); });
  for (PrimitiveHeader* primitive : primitives) {
    RecordNetChange(primitive->Kind, primitive, to, from);
    SetNet(primitive, to);
    auto* const pad = primitive->Kind == RecordKind::Pad ? static_cast<Pad*>(primitive) : nullptr;
    if (pad && !takesPlane && (pad->Owner || pad->PlaneConnection)) FollowPlaneOfNet(pad, from);
  }
  for (NetNode* node : nodes) AddRecorded(node);
  for (Connection* connection : connections) AddRecorded(connection);
  if (Connection* connection = firstFrom && firstTo ? NewConnection() : nullptr) {
    SetConnectionNodeA(connection, firstTo);
    SetConnectionNodeB(connection, firstFrom);
    AddRecorded(connection);
  }
  RecordWidthChange(RecordKind::Net, to, from->TrackWidth, to->TrackWidth);
  SetNetTrackWidth(to, from->TrackWidth);
}

class EcoRun {
 public:
  explicit EcoRun(TextFile& file) : file_(file) {}

  void Run() {
    while (!file_.AtEnd()) {
      const std::string line = Next(), word = FirstWord(line);
      const std::size_t star = line.find('*');
      const auto record = star == std::string::npos ? records.end() : records.find(line.substr(star, 6));
      if (record != records.end()) {
        parameter_ = nullptr;
        (this->*record->second)(line);
      } else if (word.size() > 1 && word.front() == '*' && word.back() == '*') {
        parameter_ = nullptr;  // a remark, or a record that asks for nothing
      } else if (parameter_ && !TrimBlanks(line).empty()) {
        (this->*parameter_)(line);  // where a net may be called RESET*
      }
    }
    OrderChangedNets();
  }

  EcoRemarks Remarks;

 private:
  using Step = void (EcoRun::*)(const std::string& line);
  static const std::map<std::string, Step> records;

  std::string Next() {
    StepProgress();
    return file_.ReadLine();
  }

  // Once for the whole file: a log has a record for each pin.
  void OrderChangedNets() {
    for (Net* net : changed_)
      if (IsLinked(net)) OrderEditedNet(net);
  }

  // Of two whole names that begin alike only the first can be that of a net which only its beginning tells.
  Net* FindOrCreateNet(const std::string& name) {
    if (name.empty()) return nullptr;
    bool isSure;
    Net* const known = FindNetByWholeName(name, &isSure);
    if (known) {
      const auto [whole, isNew] = wholeNames_.emplace(known, name);
      if (isNew && !isSure) Remarks.Unsure.push_back(name + " = " + known->Name);
      if (isSure || whole->second == name) return known;
    }
    Net* const net = CreateNet(name);
    if (net) wholeNames_[net] = name;
    return net;
  }

  void Signal(const std::string& line) {
    const std::size_t name = line.find("*SIGNAL* ");
    net_ = name == std::string::npos ? nullptr : FindOrCreateNet(NetNameOf(line.substr(name + 9)));
    if (net_) parameter_ = &EcoRun::AddPins;
  }
  void AddPins(const std::string& line) {
    std::string rest = line;
    while (!rest.empty()) {
      const std::string word = FirstWord(rest);
      EcoPin pin = TakePin(rest);
      const std::vector<Pad*> free = pin.Pad ? PadsAlikeOn(nullptr, pin) : std::vector<Pad*>();
      if (pin.Pad ? free.size() > 1 : FitsSeveralPads(word)) Remarks.Unsure.push_back(word);
      if (!pin.Pad) continue;
      if (!free.empty()) pin.Pad = free[0];
      if (NetNode* former = FindNodeOfPad(pin.Pad)) changed_.insert(GetNodeNet(former));
      TakePadToNet(net_, pin.Pad);
      changed_.insert(net_);
    }
  }

  void Join(const std::string&) {
    const auto [former, joined] = SplitNetNames(Next());
    Net *const from = FindOrCreateNet(former), *const to = FindOrCreateNet(joined);
    JoinNets(from, to);
    if (to) changed_.insert(to);
  }

  void Split(const std::string&) {
    Next();
    while (!file_.AtEnd())
      if (const std::string line = Next(); line.find("*SIGNAL*") != std::string::npos) return Signal(line);
  }

  void DeletePins(const std::string&) { parameter_ = &EcoRun::DeletePin; }
  void DeletePin(const std::string& line) {
    std::string rest = line;
    EcoPin pin = TakePin(rest);
    const Net* const net = pin.Pad ? FindNetByWholeName(TrimBlanks(rest)) : nullptr;
    if (const auto onNet = net ? PadsAlikeOn(net, pin) : std::vector<Pad*>(); !onNet.empty()) pin.Pad = onNet[0];
    NetNode* const node = pin.Pad ? FindNodeOfPad(pin.Pad) : nullptr;
    if (!node) return;
    changed_.insert(GetNodeNet(node));
    TakePadOffNet(node);
  }

  // Names are given away before their last owner has another one: what got the name last keeps it.
  void RenameNets(const std::string&) { parameter_ = &EcoRun::RenameNet; }
  void RenameNet(const std::string& line) {
    const auto [former, name] = SplitNetNames(line);
    Net* net = FindOrCreateNet(former);
    if (!net) return;
    ForEachNet([&](Net* other) {
      if (other->Name == net->Name && renamed_[other] < renamed_[net]) net = other;
    });
    renamed_[net] = ++renamings_;
    const std::string old = net->Name;
    SetNetName(net, NameForNewNet(name));
    wholeNames_[net] = name;
    RecordTextChange(RecordKind::Net, net, old);
  }

  void RenameParts(const std::string&) { parameter_ = &EcoRun::RenamePart; }
  void RenamePart(const std::string& line) {
    const Names names = SplitDesignators(line);
    const std::string& old = names.first;
    Component* found = nullptr;
    ForEachComponent([&](Component* component) {
      if (!old.empty() && GetComponentDesignatorText(component) == old &&
          (!found || renamed_[component] < renamed_[found]))
        found = component;
    });
    if (!found) return;
    UndrawRecord(found);
    RenameComponent(found, names.second);
    RedrawRecord(found);
    renamed_[found] = ++renamings_;
  }

  void AddParts(const std::string&) { parameter_ = &EcoRun::AddPart; }
  void AddPart(const std::string& part) {
    const std::string designator = Before(part, ' ');
    if (BringBack(part)) return;
    if (!FindComponentByExactDesignator(designator) &&
        !AddComponentFromLibrary("", Behind(part, ' '), designator, shelf_, tally_))
      Remarks.LeftOut.push_back(part);
  }
  // A part that was deleted before, as after Undo: no library may have its pattern.
  bool BringBack(const std::string& part) {
    const auto found = deleted_.find(part);
    if (found == deleted_.end() || FindComponentByExactDesignator(GetComponentDesignatorText(found->second)))
      return false;
    Component* const component = found->second;
    deleted_.erase(found);
    for (Pad* pad = component->Pads; pad; AdvancePad(pad)) {
      RecordNetChange(RecordKind::Pad, pad, nullptr, pad->Net);
      SetNet(pad, nullptr);
    }
    AddRecorded(component);
    RedrawRecord(component);
    return true;
  }
  void DeleteParts(const std::string&) { parameter_ = &EcoRun::DeletePart; }
  void DeletePart(const std::string& line) {
    Component* const component = FindComponentByExactDesignator(SplitDesignators(line + ' ').first);
    if (!component) return;
    RemoveComponentFromNets(component);
    UndrawRecord(component);
    RemoveRecorded(component);
    deleted_[GetComponentDesignatorText(component) + ' ' + component->Pattern] = component;
  }
  void ChangeParts(const std::string&) { parameter_ = &EcoRun::ChangePart; }
  void ChangePart(const std::string& line) {
    const auto [designator, patterns] = SplitDesignators(line);
    Component* const component = FindComponentByExactDesignator(designator);
    if (!component) return;
    UndrawRecord(component);
    const std::string pattern = Behind(patterns, ' ');
    if (ReplaceComponentPattern(component, pattern) != PatternChange::Done)
      Remarks.LeftOut.push_back(designator + ' ' + pattern);
    RedrawRecord(component);
  }

  TextFile& file_;
  Step parameter_ = nullptr;  // what the lines without a keyword mean now
  Net* net_ = nullptr;
  std::set<Net*> changed_;
  std::map<const Net*, std::string> wholeNames_;  // as far as this run knows them
  std::map<std::string, Component*> deleted_;     // by designator and pattern
  std::map<const Record*, int> renamed_;          // in which order, the last time
  int renamings_ = 0;
  PartShelf shelf_;
  NetlistLoadTally tally_;
};

const std::map<std::string, EcoRun::Step> EcoRun::records = {
    {"*SIGNA", &EcoRun::Signal},     {"*JOINN", &EcoRun::Join},        {"*SPLIT", &EcoRun::Split},
    {"*DELPI", &EcoRun::DeletePins}, {"*RENNE", &EcoRun::RenameNets},  {"*RENPA", &EcoRun::RenameParts},
    {"*PART*", &EcoRun::AddParts},   {"*DELPA", &EcoRun::DeleteParts}, {"*CHGPA", &EcoRun::ChangeParts},
};

}  // namespace

bool RunEcoFile(const std::string& fileName, EcoRemarks* remarks) {
  TextFile file(TextEncoding::CodePageOrUtf8);
  if (!file.OpenForReading(fileName)) {
    ReportUnreadableFile();
    return false;
  }
  int lines = 0;
  for (; !file.AtEnd(); file.SkipLine()) ++lines;
  file.Rewind();

  const ValueScope unlogged(CurrentBoard->EcoLogging, false);
  BeginUndoGroup("Run ECO");
  {
    const ProgressPhase phase("Executing ECO file", lines, true);
    EcoRun run(file);
    run.Run();
    if (remarks) *remarks = std::move(run.Remarks);
  }
  return true;
}

}  // namespace kdx
