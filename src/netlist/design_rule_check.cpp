// design_rule_check.cpp: nets by their copper, components and pins, then clearances.
#include "netlist/design_rule_check.h"

#include <algorithm>
#include <map>
#include <set>
#include <unordered_map>
#include <unordered_set>

#include "boarddb/board.h"
#include "boarddb/component.h"
#include "boarddb/designator_index.h"
#include "boarddb/extents.h"
#include "boarddb/flags.h"
#include "boarddb/kept_marks.h"
#include "boarddb/net.h"
#include "boarddb/pad.h"
#include "boarddb/polygon.h"
#include "boarddb/primitive.h"
#include "boarddb/settings.h"
#include "boarddb/text_string.h"
#include "boarddb/undo.h"
#include "boarddb/view_lengths.h"
#include "boarddb/walks.h"
#include "clearance/clearance_search.h"
#include "clearance/plane_copper.h"
#include "clearance/planes.h"
#include "clearance/record_shapes.h"
#include "clearance/sweeps.h"
#include "clearance/touch_search.h"
#include "common/kept_names.h"
#include "common/progress.h"
#include "common/strings.h"
#include "common/text_lookups.h"
#include "common/texts.h"
#include "files/pattern_cache.h"
#include "geometry/distances.h"
#include "netlist/clearance_check.h"
#include "netlist/component_clearance.h"
#include "netlist/design_rule_report.h"
#include "netlist/net_faults.h"
#include "netlist/net_parts.h"
#include "netlist/netlist_pins.h"
#include "netlist/own_nets.h"

namespace kdx {

namespace {

using Lines = std::vector<std::string>;

bool IsComponentPad(const PrimitiveHeader* primitive) { return primitive->Kind == RecordKind::Pad && primitive->Owner; }

class NetlistCheck {
 public:
  NetlistCheck(const NetlistFile& netlist, TextFile* report) : netlist_(netlist), report_(report) {}

  RuleCheckResult Run() {
    const ValueScope unrecorded(UndoRecordingOn, false);
    DeselectAll();
    const HitList markedBefore = ListMarked();
    HitList keptBefore;
    for (PrimitiveHeader* marked : markedBefore)
      if (TestFlag(marked, KeptErrorFlag)) keptBefore.push_back(marked);
    const ProgressPhase phase("Design Rule Check", CountSteps());
    ClearMarks();
    NumberPads();
    const Differences differences = CompareWithBoard();
    CheckComponentBlocks();
    if (rules_.ComponentPatternErrors) CheckPinOrders();
    for (std::size_t i = 0; i < netlist_.Nets.size() && !OperationAborted; ++i, StepProgress())
      CheckNetBlock(netlist_.Nets[i], int(i) + 1);
    FreeDesignatorIndex();
    NumberIslands();
    if (rules_.ExtraComponentErrors) ListExtraComponents();
    if (rules_.ExtraNetErrors) FindExtraNets();
    NumberLooseCopper();
    if (rules_.SplitNetErrors) CheckOwnNets();
    if (rules_.ComponentClearances) CheckComponentClearances();
    if (rules_.ClearanceErrors || rules_.ExtraPinErrors) CheckPlanes();
    if (rules_.SplitNetErrors) CheckPlaneCopper();
    if (rules_.ClearanceErrors) CheckCopperClearances();
    if (rules_.ClearanceErrors || rules_.SplitNetErrors) CheckFaultsOfNets();
    if (OperationAborted) {  // nobody knows better
      std::ranges::for_each(markedBefore, SetPrimitiveErrorMark);
      for (PrimitiveHeader* kept : keptBefore) SetFlag(kept, KeptErrorFlag);
    } else {
      TakeOverMarks(markedBefore);
      if (rules_.ClearanceErrors && rules_.SplitNetErrors) NoteBoardChecked(true);
    }
    if (ListMarked() != markedBefore) MarkBoardModified();  // its file keeps the marks
    Write(differences);
    return result_;
  }

 private:
  void Write(const std::string& line) {
    if (report_) report_->WriteLine(line);
  }
  void Write(int text, const std::string& rest) { Write(LoadResourceText(text) + rest); }
  void Error(int text, const std::string& rest) {
    ++result_.Errors;
    Write(text, rest);
  }

  int CountSteps() const {
    int copper = 0;
    if (rules_.ClearanceErrors) ForEachCheckedPrimitive([&](PrimitiveHeader*) { ++copper; });
    return int(netlist_.Nets.size()) + copper + 1;
  }

  static HitList ListMarked() {
    HitList marked;
    ForEachPrimitiveInError([&](PrimitiveHeader* primitive) { marked.push_back(primitive); });
    return marked;
  }

  // What the clearance check has marked and would mark again, whether or not this one was to look for it. Where it
  // would not, it leaves the marks of this one.
  void TakeOverMarks(HitList before) {
    std::erase_if(before, IsPrimitiveInError);
    std::ranges::for_each(before, SetPrimitiveErrorMark);
    const HitList confirmed = FindConfirmedMarks(before);
    std::ranges::for_each(before, ClearPrimitiveErrorMark);
    for (PrimitiveHeader* marked : confirmed) {
      const bool isPart = marked->Kind == RecordKind::Component;
      if (isPart && rules_.ComponentClearances) continue;  // listed, and not to be marked
      SetPrimitiveErrorMark(marked);
      Error(86, " (marked before)");
      Write(isPart ? LoadResourceText(154) + GetComponentDesignatorText(static_cast<Component*>(marked))
                   : DescribeCopper(marked, NetNameOf(marked)));
      Write("");
    }
    const HitList marked = ListMarked(), seen = FindConfirmedMarks(marked);
    const std::unordered_set<const PrimitiveHeader*> known(seen.begin(), seen.end());
    for (PrimitiveHeader* each : marked)
      if (!known.contains(each)) SetFlag(each, KeptErrorFlag);
  }

  void ClearMarks() {
    const auto clear = [](PrimitiveHeader* primitive) {
      ClearFlag(primitive, MarkedFlag);
      ClearFlag(primitive, KeptErrorFlag);
      ClearPrimitiveErrorMark(primitive);
      SetPrimitiveTag(primitive, 0);
    };
    ForEachPrimitive(clear);
    ForEachComponent([&](Component* component) { clear(component); });
  }

  // --- Components of the file

  void CheckComponentBlocks() {
    if (!rules_.ComponentPatternErrors && !rules_.ComponentValueErrors) return;
    for (const NetlistFile::Part& part : netlist_.Parts) {
      const Component* component = LookupDesignator(part.Designator);
      if (!component) continue;
      const auto differ = [&](int text, const std::string& onBoard, const std::string& inFile) {
        Error(text, part.Designator);
        Write("  \"" + onBoard + "\" instead of \"" + inFile + "\"");
      };
      const std::string& comment = GetStringText(component->Comment);
      if (rules_.ComponentPatternErrors && !part.Pattern.empty() &&
          !IsKeptName(GetComponentPattern(component), part.Pattern, patternNameLength))
        differ(99, GetComponentPattern(component), part.Pattern);
      if (rules_.ComponentValueErrors && CommentInNetlist(part.Comment) != CommentInNetlist(comment))
        differ(87, comment, CommentInNetlist(part.Comment));
    }
  }

  void CheckPinOrders() {
    PatternCache patterns;
    ForEachComponent([&](Component* component) {
      if (OperationAborted) return;
      const PinOrder order = ComparePinOrder(component, patterns);
      if (order == PinOrder::Mirrored) {
        Error(99, GetComponentDesignatorText(component));
        Write("  The pins are mirrored against the pattern \"" + GetComponentPattern(component) + "\"");
      } else if (order == PinOrder::Unknown) {
        ++result_.PartsNotCompared;
      }
    });
  }

  // --- File and board

  // The pins that lie on one net of the file and on another of the board, by the names of both.
  using Differences = std::map<std::pair<std::string, std::string>, std::vector<const Pad*>>;

  Differences CompareWithBoard() {
    Differences differences;
    if (!BoardHasNets()) return differences;
    ForEachOwnedPad([&](Pad* pad) {
      const int inFile = GetPrimitiveTag(pad);
      const Net* const net = GetNodeNet(FindNodeOfPad(pad));
      const Net* const onBoard = IsLinked(net) ? net : nullptr;
      const auto number = numbers_.find(onBoard);
      if (inFile == (number == numbers_.end() ? 0 : number->second) && (inFile || !onBoard)) return;
      differences[{inFile ? netlist_.Nets[inFile - 1].Name : "", GetNetName(onBoard)}].push_back(pad);
      ++result_.PinsThatDiffer;
    });
    return differences;
  }

  void Write(const Differences& differences) {
    if (differences.empty()) return;
    Write("");
    Write("Pins That Are on Other Nets in the File Than on the Board");
    for (const auto& [names, pads] : differences) {
      const auto show = [](const std::string& name) { return name.empty() ? "no net" : "\"" + name + "\""; };
      std::string pins;
      for (const Pad* pad : pads) pins += " " + FormatPinName(pad);
      Write("  " + show(names.first) + " in the file, " + show(names.second) + " on the board :" + pins);
    }
  }

  // Of those that the file has whole, the copper was looked at already.
  void CheckOwnNets() {
    for (const OpenNet& open : FindOpenNets()) {
      std::set<int> inFile;
      for (NetNode* node = open.Net->Nodes; node; AdvanceNode(node))
        if (node->Pad && !IsProxyPad(node->Pad)) inFile.insert(GetPrimitiveTag(node->Pad));
      if (inFile.size() == 1 && split_.contains(*inFile.begin())) continue;
      Error(97, GetNetName(open.Net) + LoadResourceText(85));
      for (const auto& [from, to] : open.Gaps) Write("  " + NameOf(from) + " is not connected to " + NameOf(to));
    }
  }

  std::string NameOf(const Pad* pad) const {
    return pad->Owner ? FormatPinName(pad) : DescribeCopper(pad, GetNetName(GetNetOnBoard(pad)));
  }

  // --- Nets of the file

  // Every pad that the file names carries the number of its net.
  void NumberPads() {
    ForEachOwnedPad([this](Pad* pad) { order_.emplace(pad, int(order_.size())); });
    nodes_ = FindNetlistPins(netlist_).OfNets;
    int number = 0;
    for (const std::vector<NetlistPin>& nodes : nodes_) {
      const Net* const net = FindNetByWholeName(netlist_.Nets[number++].Name);
      if (net) numbers_.emplace(net, number);
      for (const NetlistPin& node : nodes)
        if (node.Pad && !node.IsTaken) SetPrimitiveTag(node.Pad, number);
    }
  }

  void CheckNetBlock(const NetlistFile::NetBlock& net, int number) {
    HitList reached;                 // all copper of the net
    std::vector<std::size_t> parts;  // where the copper of each part begins there
    bool anyNode = false;
    for (const NetlistPin& node : nodes_[number - 1]) {
      if (!node.Component) {
        if (rules_.MissingComponentErrors) Error(94, node.Designator);
      } else if (!node.Pad) {
        if (rules_.MissingPinErrors) Error(95, node.Designator + "-" + node.PinName);
      } else {
        anyNode = true;
        namedComponents_.insert(node.Component);
        if (!NeedsCopper()) continue;
        known_.insert(node.Pad);
        if (IsPrimitiveSelected(node.Pad)) continue;
        parts.push_back(reached.size());
        const HitList touched = TouchSearchFromPad(node.Pad, {.FollowContacts = true, .PlaneTag = number});
        reached.insert(reached.end(), touched.begin(), touched.end());
      }
    }
    NumberCopper(reached, number);
    if (parts.size() > 1 && rules_.SplitNetErrors) {
      split_.insert(number);
      ListParts(net.Name, reached, parts);
    }
    if (!anyNode && rules_.ExtraNetErrors) Error(90, net.Name);
    ListExtraPins(net.Name, reached);
    DeselectTouched(reached);
  }

  // Where nets are shorted, copper stays with that of them which it was laid for: else every pad of the others would
  // count as an error, and nobody would find the place.
  void NumberCopper(const HitList& reached, int number) {
    std::unordered_set<int> met;
    for (const PrimitiveHeader* copper : reached)
      if (IsComponentPad(copper)) met.insert(GetPrimitiveTag(copper));
    for (PrimitiveHeader* copper : reached) {
      if (IsComponentPad(copper) || GetPrimitiveTag(copper)) continue;
      const int own = NumberOfNet(copper);
      SetPrimitiveTag(copper, own && met.count(own) ? own : number);
    }
  }

  // Poured copper that reaches no pad still belongs to the net of its polygon.
  void NumberIslands() {
    ForEachPrimitive([&](PrimitiveHeader* copper) {
      if (!GetPrimitiveTag(copper) && IsOfPolygon(copper)) SetPrimitiveTag(copper, NumberOfNet(copper));
    });
  }

  // What touches no pad belongs to the net that it was laid for.
  void NumberLooseCopper() {
    ForEachPrimitive([&](PrimitiveHeader* copper) {
      if (!GetPrimitiveTag(copper) && !IsComponentPad(copper)) SetPrimitiveTag(copper, NumberOfNet(copper));
    });
  }

  // In the file, of the net that the board gives it; 0 when it has none there.
  int NumberOfNet(const PrimitiveHeader* copper) const {
    const auto found = numbers_.find(GetNetOnBoard(copper));
    return found == numbers_.end() ? 0 : found->second;
  }

  bool NeedsCopper() const {
    return rules_.ExtraPinErrors || rules_.ExtraUnnamedPinErrors || rules_.SplitNetErrors || rules_.ExtraNetErrors ||
           rules_.ComponentClearances || rules_.ClearanceErrors;
  }

  void ListParts(const std::string& netName, const HitList& reached, std::vector<std::size_t> starts) {
    constexpr int perLine = 5, width = 14;
    Write("");
    Error(97, netName + LoadResourceText(85));
    starts.push_back(reached.size());
    ListCutOffPads(reached, starts);
    if (!rules_.SplitNetDetails || !report_) return;
    for (std::size_t part = 1; part < starts.size(); ++part) {
      Write(101, " " + std::to_string(part));
      int column = 0;
      for (const Pad* pad : PadsOf({reached.begin() + starts[part - 1], reached.begin() + starts[part]})) {
        report_->Write(PadRightTo(FormatPinName(pad) + " ", width));
        if (++column % perLine == 0) report_->WriteLine();
      }
      report_->WriteLine();
      if (column % perLine) report_->WriteLine();
    }
  }

  // Those that are tied to a plane where most of the net is, but lie in a region of their own.
  void ListCutOffPads(const HitList& reached, const std::vector<std::size_t>& starts) {
    std::map<int, std::map<std::size_t, int>> partsOnPlanes;
    const auto forEachTied = [&](auto visit) {
      for (std::size_t part = 1; part < starts.size(); ++part)
        for (Pad* pad : PadsOf({reached.begin() + starts[part - 1], reached.begin() + starts[part]}))
          if (const auto region = FindRegionOfPad(*pad)) visit(pad, region->first, part);
    };
    forEachTied([&](Pad*, int plane, std::size_t part) { ++partsOnPlanes[plane][part]; });
    forEachTied([&](Pad* pad, int plane, std::size_t part) {
      const auto& parts = partsOnPlanes[plane];
      if (parts.size() >= 2 && FindLargest(parts) != part) WriteCutOff(pad, plane);
    });
  }
  void WriteCutOff(Pad* pad, int plane) {
    Write("  " + FormatPinName(pad) + " is cut off on " + GetLayerName(plane));
    SetPrimitiveErrorMark(pad);
  }

  void ListExtraPins(const std::string& netName, const HitList& reached) {
    if (!rules_.ExtraPinErrors && !rules_.ExtraUnnamedPinErrors) return;
    for (Pad* pad : PadsOf(reached)) {
      if (!(GetPadName(pad).empty() ? rules_.ExtraUnnamedPinErrors : rules_.ExtraPinErrors)) continue;
      if (!known_.insert(pad).second) continue;
      const int own = GetPrimitiveTag(pad);
      Error(91, netName + " : " + FormatPinName(pad) + (own ? " should be on net " + netlist_.Nets[own - 1].Name : ""));
    }
  }

  // The pads of components, in the order of the board.
  std::vector<Pad*> PadsOf(const HitList& copper) {
    std::vector<Pad*> pads;
    for (PrimitiveHeader* primitive : copper)
      if (IsComponentPad(primitive)) pads.push_back(static_cast<Pad*>(primitive));
    std::sort(pads.begin(), pads.end(), [this](const Pad* a, const Pad* b) { return order_[a] < order_[b]; });
    return pads;
  }

  // --- What only the board has

  void ListExtraComponents() {
    ForEachComponent([this](Component* component) {
      if (!namedComponents_.count(component)) Error(89, GetComponentDesignatorText(component));
    });
  }

  // Copper between pads that no net of the file names.
  void FindExtraNets() {
    bool anyLeft = false;
    ForEachPrimitive([&](PrimitiveHeader* primitive) {
      const RecordKind kind = primitive->Kind;
      anyLeft |= !GetPrimitiveTag(primitive) && LiesOnCopper(primitive) && primitive->Layer != KeepOutLayer &&
                 (kind == RecordKind::Track || kind == RecordKind::Fill || kind == RecordKind::Arc);
    });
    if (!anyLeft) return;
    int number = int(netlist_.Nets.size());
    ForEachOwnedPad([&](Pad* pad) {
      if (OperationAborted || known_.count(pad)) return;
      const HitList reached = TouchSearchFromPad(pad, {.FollowContacts = true});
      Lines members;
      for (Pad* other : PadsOf(reached))
        if (other != pad && known_.insert(other).second) members.push_back(FormatPinName(other));
      if (!members.empty()) {
        known_.insert(pad);
        Error(88, "");
        Write(FormatPinName(pad));
        for (const std::string& member : members) Write(member);
        ++number;
        for (PrimitiveHeader* copper : reached)
          if (!GetPrimitiveTag(copper)) SetPrimitiveTag(copper, number);
      }
      DeselectTouched(reached);
    });
  }

  // --- Clearances

  void CheckComponentClearances() {
    const std::vector<PlacedPart> parts = ListPlacedParts();
    for (const auto& [a, b] : FindTooNear(parts)) {
      StepProgress();
      if (OperationAborted) return;
      const bool overlap = BoxesOverlap(parts[a].Box, parts[b].Box);
      Error(86, overlap ? " (" + LoadResourceText(153) + ")" : "");
      Write("  Distance between components : " + FormatViewLength(GapBetween(parts[a], parts[b])) +
            ", to be at least " + FormatViewLength(WantedBetween(parts[a], parts[b])));
      for (const PlacedPart& part : {parts[a], parts[b]}) {
        Write(154,
              GetComponentDesignatorText(part.Part) + " " + DescribeBox(part.Box) + "  " + GetLayerName(part.Side));
        if (rules_.MarkComponentClearanceErrors) SetPrimitiveErrorMark(part.Part);
      }
    }
  }

  // Nets that meet on one, each once.
  void CheckPlanes() {
    std::map<PlaneRegion, HitList> met;  // a pad of each net
    const auto check = [&](Pad* pad) {
      const auto isOfSameNet = [&](const PrimitiveHeader* other) {
        return GetPrimitiveTag(other) == GetPrimitiveTag(pad);
      };
      for (const PlaneRegion& region : FindRegionsAtHole(*pad)) {
        HitList& pads = met[region];
        if (std::ranges::any_of(pads, isOfSameNet)) continue;
        pads.push_back(pad);
        if (pads.size() < 2) continue;
        // Only the one at fault is marked, where the nets of the board tell.
        const bool isFirst = faults_.IsOnForeignPlane(pads[0]), isThis = faults_.IsOnForeignPlane(pad);
        if (isFirst || !isThis) SetPrimitiveErrorMark(pads[0]);
        if (isThis || !isFirst) SetPrimitiveErrorMark(pad);
        ListViolation(pads[0], pad, " (" + GetLayerName(region.first) + ")");
      }
    };
    ForEachPad(check);
    ForEachOwnedPad(check);
  }

  // Pads that have their region of a plane in common with others of their net, but not its copper: holes or lines part
  // it, and no track leads around them.
  void CheckPlaneCopper() {
    using NetOfEither = std::pair<int, const Net*>;  // in the file, else on the board
    std::map<PlaneRegion, std::map<NetOfEither, std::vector<Pad*>>> tied;
    const auto add = [&](Pad* pad) {
      const int number = GetPrimitiveTag(pad);
      const NetOfEither net{number, number ? nullptr : GetNetOnBoard(pad)};
      if (const auto region = FindRegionOfPad(*pad); region && net != NetOfEither{}) tied[*region][net].push_back(pad);
    };
    ForEachPad(add);
    ForEachOwnedPad(add);
    std::map<int, PlaneCopper> planes;
    for (const auto& [region, nets] : tied)
      for (const auto& [net, pads] : nets) {
        if (pads.size() < 2 || OperationAborted) continue;
        PlaneCopper& copper = planes.try_emplace(region.first, region.first).first->second;
        const std::vector<Pad*> cutOff = FindCutOffPads(pads, copper);
        if (cutOff.empty()) continue;
        Write("");
        Error(97, NetNameOf(pads[0]) + LoadResourceText(85));
        for (Pad* pad : cutOff) WriteCutOff(pad, region.first);
      }
  }

  static std::vector<Pad*> FindCutOffPads(const std::vector<Pad*>& pads, PlaneCopper& copper) {
    for (const Pad* pad : pads) copper.PieceAt(*pad);  // joins what meets at it
    PadGroups joined;
    std::map<int, const Pad*> firstOf;  // each piece
    for (const Pad* pad : pads)
      if (const int piece = copper.PieceAt(*pad)) joined.Join(firstOf.try_emplace(piece, pad).first->second, pad);
    const auto isWithFirst = [&](const Pad* pad) { return joined.Of(pad) == joined.Of(pads[0]); };
    if (std::ranges::all_of(pads, isWithFirst)) return {};

    std::unordered_set<const PrimitiveHeader*> open(pads.begin(), pads.end());  // whose tracks were not followed yet
    for (Pad* pad : pads) {
      if (open.erase(pad) == 0) continue;
      const HitList reached = TouchSearchFromPad(pad, {.FollowContacts = true, .PassOverPlanes = true});
      for (const PrimitiveHeader* other : reached)
        if (open.erase(other) > 0) joined.Join(pad, static_cast<const Pad*>(other));
      DeselectTouched(reached);
    }
    if (OperationAborted) return {};
    std::map<int, int> sizes;
    for (const Pad* pad : pads) ++sizes[joined.Of(pad)];
    const std::optional<int> largest = FindLargest(sizes);
    std::vector<Pad*> cutOff;
    std::ranges::copy_if(pads, std::back_inserter(cutOff), [&](const Pad* pad) { return joined.Of(pad) != largest; });
    return cutOff;
  }

  // In the order of the report.
  template <class Procedure>
  static void ForEachCheckedPrimitive(Procedure procedure) {
    const auto test = [&](PrimitiveHeader* primitive) {
      if (IsClearanceTested(primitive)) procedure(primitive);
    };
    ForEachTrack(test);
    ForEachVia(test);
    ForEachFill(test);
    ForEachArc(test);
    ForEachPad(test);
    ForEachComponent([&](Component* component) { ForEachMember(component, test); });
    ForEachString(test);
  }

  void CheckCopperClearances() {
    const RuleClearances clearances = LoadRuleClearances();
    ForEachCheckedPrimitive([&](PrimitiveHeader* primitive) {
      if (OperationAborted) return;
      StepProgress();
      MarkPrimitive(primitive);
      // What is of one net by the file and by the board may touch.
      ClearanceModes modes = GetClearanceModes(primitive);
      modes.Tag = GetPrimitiveTag(primitive);
      HitList obstacles;
      ForEachTakenShape(primitive, clearances, [&](const ClearanceShape& shape) {
        ForEachClearanceViolation(shape, modes, primitive, [&](PrimitiveHeader* obstacle) {
          // A pair was reported when the first of the two was tested.
          if (!IsPrimitiveMarked(obstacle) && !std::count(obstacles.begin(), obstacles.end(), obstacle))
            obstacles.push_back(obstacle);
        });
      });
      for (PrimitiveHeader* obstacle : obstacles) {
        SetPrimitiveErrorMark(primitive);
        SetPrimitiveErrorMark(obstacle);
        ListViolation(primitive, obstacle);
      }
    });
    ForEachPrimitive([](PrimitiveHeader* primitive) { ClearFlag(primitive, MarkedFlag); });
  }

  // By the nets of the board: pads and vias on planes of others, and pads that a region cuts off.
  void CheckFaultsOfNets() {
    ForEachCheckedPrimitive([&](PrimitiveHeader* primitive) {
      if (OperationAborted || IsPrimitiveInError(primitive)) return;
      if (rules_.ClearanceErrors && faults_.IsOnForeignPlane(primitive)) {
        SetPrimitiveErrorMark(primitive);
        Error(86, " (plane of another net)");
        Write(DescribeCopper(primitive, NetNameOf(primitive)));
        Write("");
      } else if (rules_.SplitNetErrors && primitive->Kind == RecordKind::Pad) {
        const auto* const pad = static_cast<Pad*>(primitive);
        if (!faults_.IsCutOff(pad)) return;
        SetPrimitiveErrorMark(primitive);
        Error(97, GetNetName(GetNetOnBoard(pad)) + LoadResourceText(85));
        Write("  " + NameOf(pad) + " is cut off");
      }
    });
  }

  void ListViolation(const PrimitiveHeader* primitive, const PrimitiveHeader* obstacle, const std::string& where = "") {
    Error(86, where);
    for (const PrimitiveHeader* copper : {primitive, obstacle}) Write(DescribeCopper(copper, NetNameOf(copper)));
    Write("");
  }

  std::string NetNameOf(const PrimitiveHeader* primitive) const {
    const int number = GetPrimitiveTag(primitive);
    if (number && number <= int(netlist_.Nets.size())) return netlist_.Nets[number - 1].Name;
    if (const Net* const own = GetNetOnBoard(primitive)) return GetNetName(own);
    return number ? "No Name" : "No Net";
  }

  const NetlistFile& netlist_;
  TextFile* const report_;
  RuleCheckResult result_;
  const DesignRuleSettings rules_ = GetDesignRuleSettings();
  std::vector<std::vector<NetlistPin>> nodes_;   // of each net of the file
  std::unordered_map<const Net*, int> numbers_;  // in the file, of the nets of the board
  std::unordered_map<const Pad*, int> order_;    // of the pads of components
  std::unordered_set<const Pad*> known_;         // named by a net so far, or listed
  std::unordered_set<const Component*> namedComponents_;
  std::set<int> split_;  // nets of the file, listed as such
  NetFaults faults_;
};

}  // namespace

RuleCheckResult CheckBoardAgainstNetlist(const NetlistFile& netlist, TextFile* report) {
  return NetlistCheck(netlist, report).Run();
}

}  // namespace kdx
