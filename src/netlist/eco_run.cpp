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
#include "netlist/net_joining.h"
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

std::vector<Pad*> PadsAlike(const EcoPin& pin) { return FindPadsNamed(pin.Pad->Name, pin.Component->Pads); }

// Those that are on the net; null stands for none.
std::vector<Pad*> PadsAlikeOn(const Net* net, const EcoPin& pin) {
  std::vector<Pad*> pads = PadsAlike(pin);
  std::erase_if(pads, [=](const Pad* pad) { return GetNodeNet(FindNodeOfPad(pad)) != net; });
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

class EcoRun {
 public:
  explicit EcoRun(TextFile& file) : file_(file) {}

  // The line in which the file breaks off; 0 when it is whole. Each record but remarks asks for something. A word that
  // has both of its stars is whole.
  static int FindBreak(TextFile& file, const std::string& fileName) {
    int line = 0;
    bool waits = false;
    std::string text;
    for (; !file.AtEnd(); ++line) {
      text = file.ReadLine();
      if (FindRecord(text) != records.end() || FirstWord(text) == "*NET*")
        waits = true;
      else if (!TrimBlanks(text).empty())
        waits = false;
    }
    const bool hasEnd = file.IsLastLineWhole() || IsKeyword(FirstWord(text));
    const bool isWhole = line == 0 || (!waits && (hasEnd || AskIsLastLineWhole(fileName, text)));
    file.Rewind();
    return isWhole ? 0 : line;
  }

  void Run() {
    for (bool isFirst = true; !file_.AtEnd() && !OperationAborted; isFirst = false) {
      const std::string line = Next(), word = FirstWord(line);
      if (const auto record = FindRecord(line); record != records.end()) {
        parameter_ = nullptr;
        (this->*record->second)(line);
      } else if (IsKeyword(word)) {
        parameter_ = nullptr;  // a remark, or a record that is not carried out
        if (isFirst || word == "*REMARK*" || word == "*NET*") continue;
        Remarks.Unknown.push_back(word);
      } else if (parameter_ && !TrimBlanks(line).empty()) {
        (this->*parameter_)(line);  // where a net may be called RESET*
      }
    }
    OrderChangedNets();
    Remarks.Joined = JoinNetsOfOneName();
    Remarks.Shared = SharedDesignators();
  }

  EcoRemarks Remarks;

 private:
  static bool IsKeyword(const std::string& word) {
    return word.size() > 1 && word.front() == '*' && word.back() == '*';
  }

  using Step = void (EcoRun::*)(const std::string& line);
  static const std::map<std::string, Step> records;
  static std::map<std::string, Step>::const_iterator FindRecord(const std::string& line) {
    const std::size_t star = line.find('*');
    return star == std::string::npos ? records.end() : records.find(line.substr(star, 6));
  }
  void Miss(const std::string& line) { Remarks.Missing.push_back(TrimBlanks(line)); }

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
      if (isSure || whole->second == name) return LastCalled(known->Name);
    }
    Net* const net = CreateNet(name);
    if (net) wholeNames_[net] = name;
    return net;
  }

  // Where names are exchanged several nets may bear one for a while.
  Net* LastCalled(const std::string& name) {
    Net* last = nullptr;
    if (!renamings_) return FindNetByName(name);
    ForEachNet([&](Net* net) {
      if (net->Name == name && (!last || renamed_[net] > renamed_[last])) last = net;
    });
    return last;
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
      if (!pin.Pad) {
        FitsSeveralPads(word) ? Remarks.Unsure.push_back(word) : Miss(word);
        continue;
      }
      for (Pad* pad : PadsToAdd(pin)) {
        if (NetNode* former = FindNodeOfPad(pad)) changed_.insert(GetNodeNet(former));
        TakePadToNet(net_, pad);
      }
      changed_.insert(net_);
    }
  }
  // All of one pin. Where names may have been cut alike only one is meant: one that has no net goes before one that
  // would lose its own.
  std::vector<Pad*> PadsToAdd(const EcoPin& pin) {
    const std::vector<Pad*> free = PadsAlikeOn(nullptr, pin);
    if (!MayBeCutNumber(pin.Pad->Name, padNameLength)) return PadsAlike(pin);
    if (free.size() > 1) Remarks.Unsure.push_back(FormatPinName(pin.Pad));
    return {free.empty() ? pin.Pad : free[0]};
  }

  void Join(const std::string&) {
    const auto [former, joined] = SplitNetNames(Next());
    for (const std::string& name : {former, joined})
      if (!IsNet(name)) Miss(name);
    Net *const from = FindOrCreateNet(former), *const to = FindOrCreateNet(joined);
    JoinNets(from, to);
    if (to) changed_.insert(to);
  }

  // The pins that stay need nothing; those that leave follow a signal record.
  void Split(const std::string&) { Next(); }

  void DeletePins(const std::string&) { parameter_ = &EcoRun::DeletePin; }
  void DeletePin(const std::string& line) {
    std::string rest = line;
    EcoPin pin = TakePin(rest);
    const std::string name = TrimBlanks(rest);
    if (!pin.Pad) return Miss(line);
    const Net* const net = name.empty() ? GetNodeNet(FindNodeOfPad(pin.Pad)) : FindNetByWholeName(name);
    std::vector<Pad*> pads = net ? PadsAlikeOn(net, pin) : std::vector<Pad*>();
    const bool wasThere = !left_.insert(line).second;  // a log names each pad of a pin
    if (pads.empty()) return wasThere ? void() : Miss(line);
    if (MayBeCutNumber(pin.Pad->Name, padNameLength)) pads.resize(1);
    for (Pad* pad : pads) {
      NetNode* const node = FindNodeOfPad(pad);
      changed_.insert(GetNodeNet(node));
      TakePadOffNet(node);
    }
  }

  // Names are given away before their last owner has another one: what got the name last keeps it.
  void RenameNets(const std::string&) { parameter_ = &EcoRun::RenameNet; }
  void RenameNet(const std::string& line) {
    const auto [former, name] = SplitNetNames(line);
    if (name.empty()) return Miss(line);
    if (!IsNet(former)) Miss(line);
    if (!IsNet(former) && IsNet(name)) return;  // it was done before
    Net* net = FindOrCreateNet(former);
    if (!net) return;
    ForEachNet([&](Net* other) {
      if (other->Name == net->Name && renamed_[other] < renamed_[net]) net = other;
    });
    renamed_[net] = ++renamings_;
    const std::string old = net->Name;
    bool isSure;
    const Net* const owner = FindNetByWholeName(name, &isSure);
    SetNetName(net, owner && isSure ? owner->Name : NameForNewNet(name));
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
    if (!found || names.second.empty()) return Miss(line);
    UndrawRecord(found);
    RenameComponent(found, names.second);
    RedrawRecord(found);
    renamed_[found] = ++renamings_;
  }

  std::vector<std::string> SharedDesignators() const {
    std::map<std::string, int> bearers;
    ForEachComponent([&](const Component* component) {
      if (renamed_.contains(component)) bearers[GetComponentDesignatorText(component)];
    });
    ForEachComponent([&](const Component* component) {
      if (const auto name = bearers.find(GetComponentDesignatorText(component)); name != bearers.end()) ++name->second;
    });
    std::vector<std::string> shared;
    for (const auto& [name, count] : bearers)
      if (count > 1) shared.push_back(name);
    return shared;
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
    if (!component) return Miss(line);
    RemoveComponentFromNets(component);
    UndrawRecord(component);
    RemoveRecorded(component);
    deleted_[GetComponentDesignatorText(component) + ' ' + component->Pattern] = component;
  }
  void ChangeParts(const std::string&) { parameter_ = &EcoRun::ChangePart; }
  void ChangePart(const std::string& line) {
    const auto [designator, patterns] = SplitDesignators(line);
    Component* const component = FindComponentByExactDesignator(designator);
    if (!component) return Miss(line);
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
  std::set<std::string> left_;                    // pins, with their nets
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
  const int broken = EcoRun::FindBreak(file, fileName);
  if (broken) {
    ShowStopMessage("Change File Breaks Off in Line " + LongToStr(broken) + "\r" + fileName);
    return false;
  }
  int lines = 0;
  for (; !file.AtEnd(); file.SkipLine()) ++lines;
  file.Rewind();

  const ValueScope unlogged(CurrentBoard->EcoLogging, false);
  BeginUndoGroup("Run ECO");
  {
    const ProgressPhase phase("Executing ECO file", lines);
    EcoRun run(file);
    run.Run();
    if (remarks) *remarks = std::move(run.Remarks);
  }
  return true;
}

}  // namespace kdx
