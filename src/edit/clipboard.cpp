// clipboard.cpp: copies parts of boards and pastes them.
#include "edit/clipboard.h"

#include <algorithm>
#include <memory>
#include <optional>
#include <unordered_map>

#include "boarddb/component.h"
#include "boarddb/constructors.h"
#include "boarddb/extents.h"
#include "boarddb/flags.h"
#include "boarddb/lookups.h"
#include "boarddb/net.h"
#include "boarddb/pad.h"
#include "boarddb/pattern.h"
#include "boarddb/polygon.h"
#include "boarddb/recorders.h"
#include "boarddb/text_string.h"
#include "boarddb/track.h"
#include "boarddb/transform.h"
#include "boarddb/via.h"
#include "boarddb/walks.h"
#include "clearance/sweeps.h"
#include "common/cursor.h"
#include "common/kept_names.h"
#include "common/names.h"
#include "common/options.h"
#include "common/progress.h"
#include "common/strings.h"
#include "edit/paste_outline.h"
#include "edit/prompts.h"
#include "edit/selection.h"
#include "files/component_place.h"
#include "netlist/eco_log.h"
#include "netlist/net_editing.h"
#include "netlist/plane_connections.h"
#include "view/layer_steps.h"

namespace kdx {
namespace {

using Primitives = std::vector<PrimitiveHeader*>;

struct CopiedNet {
  std::string Name;  // the board may be gone
  bool IsLocal;      // on another board the same name means something else
};

struct BoardClipboard {
  RecordPools Pools;
  Primitives Copies;  // in list order. Their numbers, and those of members, count the nets from 1; 0 is none
  std::vector<CopiedNet> Nets;
  std::string BoardName;  // it may be open again
  int Window;             // or have another name
  WorldBox Extents;
  WorldPoint Reference;
};
std::unique_ptr<BoardClipboard> clipboard;

void ForEachWithMembers(PrimitiveHeader* primitive, Procedure<PrimitiveHeader> procedure) {
  procedure(primitive);
  if (primitive->Kind == RecordKind::Component) ForEachMember(static_cast<Component*>(primitive), procedure);
}

// Copies in the current pools, in the same order. Copper that was poured for one of the polygons belongs to its copy.
// There are none without memory, or when it was stopped.
Primitives Duplicate(const Primitives& sources) {
  Primitives copies;
  copies.reserve(sources.size());
  std::unordered_map<const Polygon*, Polygon*> polygons;
  for (const PrimitiveHeader* source : sources) {
    PumpMessages();
    PrimitiveHeader* const copy = OperationAborted ? nullptr : DuplicatePrimitive(source);
    if (!copy) {
      for (PrimitiveHeader* made : copies) FreeRecord(made);
      return {};
    }
    copies.push_back(copy);
    if (copy->Kind == RecordKind::Polygon) polygons[static_cast<const Polygon*>(source)] = static_cast<Polygon*>(copy);
  }
  if (polygons.empty()) return copies;
  for (std::size_t i = 0; i < copies.size(); ++i) {
    const auto found = polygons.find(PolygonOf(sources[i]));
    if (found != polygons.end()) SetPolygonOf(copies[i], found->second);
  }
  return copies;
}

// What the user has selected on the board, without the open ends of connections.
Primitives SelectedPrimitives() {
  Primitives selected;
  const auto add = [&](PrimitiveHeader* primitive) {
    if (!IsSelectedWhole(primitive)) return;
    if (primitive->Kind == RecordKind::Pad && IsProxyPad(static_cast<Pad*>(primitive))) return;
    selected.push_back(primitive);
  };
  ForEachPolygon(add);
  ForEachComponent(add);
  ForEachTrack(add);
  ForEachVia(add);
  ForEachArc(add);
  ForEachString(add);
  ForEachFill(add);
  ForEachPad(add);
  return selected;
}

// Schematic programs call a net without a name after a pin of it: "Net-(D2-Pad1)", "NetD2_1". With a number behind that
// it was pasted (FreeNetName), and its parts may have other names now.
bool IsNamedAfterPart(const Net* net) {
  const std::string_view name = net->Name;
  const auto isPartOfWord = [](char c) { return IsDigit(c) || (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z'); };
  for (const NetNode* node = net->Nodes; node; node = NextNode(node)) {
    const std::string part = node->Component ? GetComponentDesignatorText(node->Component) : "";
    const std::size_t start = part.empty() ? name.npos : name.find(part);
    if (start == name.npos) continue;
    const std::string_view before = name.substr(0, start), after = name.substr(start + part.size());
    if (after.empty() || isPartOfWord(after.front())) continue;
    if (before.empty() || before == "Net" || !isPartOfWord(before.back())) return true;
  }
  const std::size_t mark = name.rfind('_');
  if (mark == name.npos || !ParseWholeNumber(name.substr(mark + 1))) return false;
  const Net* const original = FindNetByName(name.substr(0, mark));
  return original && IsNamedAfterPart(original);
}

std::string FreeNetName(const std::string& name) {
  std::string free = name;
  for (int number = 2; FindNetByName(free); ++number) {
    const std::string mark = "_" + std::to_string(number);
    free = std::string(CutText(name, netNameLength - mark.size())) + mark;
  }
  return free;
}

// That of the current board which a copied one means there; null when it lacks one and too few pins come for it.
Net* FindOrMakeNet(const CopiedNet& copied, int newPins) {
  const bool isOtherBoard = GetBoardFileName() != clipboard->BoardName && GetBoardWindow() != clipboard->Window;
  if (copied.IsLocal && isOtherBoard) return newPins > 1 ? CreateNet(FreeNetName(copied.Name)) : nullptr;
  if (Net* const net = FindNetByName(copied.Name)) return net;
  Net* const gone = newPins > 0 ? BringNetBack(copied.Name, newPins) : nullptr;
  return gone || newPins < 2 ? gone : CreateNet(copied.Name);
}

std::vector<CopiedNet> NumberByNets(const Primitives& primitives) {
  std::vector<CopiedNet> nets;
  std::unordered_map<const Net*, int> numbers;
  for (PrimitiveHeader* primitive : primitives)
    ForEachWithMembers(primitive, [&](PrimitiveHeader* part) {
      const Net* net = GetNetOnBoard(part);
      int number = 0;
      if (net) {
        const auto [known, isNew] = numbers.try_emplace(net, int(nets.size()) + 1);
        if (isNew) nets.push_back({net->Name, IsNamedAfterPart(net)});
        number = known->second;
      }
      SetNumber(part, number);
    });
  return nets;
}

bool IsTurnedOverFor(const Component* component, int layer) {
  const bool top = layer == TopLayer || layer == TopOverlayLayer;
  const bool hasSide = top || layer == BottomLayer || layer == BottomOverlayLayer;
  return hasSide && (GetComponentLayer(component) == TopLayer) != top;
}

// What goes through the board still does: it joins the layers of its tracks.
void MoveToLayer(PrimitiveHeader* copy, int layer) {
  switch (copy->Kind) {
    case RecordKind::Component: {
      auto* const component = static_cast<Component*>(copy);
      if (IsTurnedOverFor(component, layer)) FlipComponentAboutCenter(component);
      return;
    }
    case RecordKind::Via: {
      auto* const via = static_cast<Via*>(copy);
      if (IsBlindVia(via)) SetViaDrillPairOfLayer(via, layer);
      return;
    }
    case RecordKind::Polygon: SetPolygonArcsLayer(static_cast<Polygon*>(copy), layer); break;
    case RecordKind::Pad: {
      auto* const pad = static_cast<Pad*>(copy);
      if (pad->Layer == MultiLayer && pad->HoleSize > 0) return;
      SetPadPlaneConnection(pad, NormalizePadPlaneCode(pad->PlaneConnection, layer));
      break;
    }
    default: break;
  }
  SetPrimitiveLayer(copy, layer);
}

// When all components are turned over, the rest is with them: tracks still end in their pads.
void MoveAllToLayer(const Primitives& copies, int layer) {
  int components = 0, turned = 0;
  for (const PrimitiveHeader* copy : copies)
    if (copy->Kind == RecordKind::Component)
      ++components, turned += IsTurnedOverFor(static_cast<const Component*>(copy), layer);
  const Length middle = MiddleOf(clipboard->Extents).X;
  for (PrimitiveHeader* copy : copies) {
    if (turned > 0 && turned == components) {
      if (copy->Kind == RecordKind::Component) {
        FlipComponentAbout(static_cast<Component*>(copy), middle, 0);
        continue;
      }
      SetTransformCenter(middle, 0);
      SetTransformOffset(0, 0);
      SetTransformRotation(0, true);
      TransformRecord(copy);
    }
    MoveToLayer(copy, layer);
  }
}

void CountPadNamesOn() {
  if (Options->ArrayTextIncrement == "0") return;
  for (PrimitiveHeader* copy : clipboard->Copies)
    if (copy->Kind == RecordKind::Pad) {
      auto* const pad = static_cast<Pad*>(copy);
      SetPadName(pad, IncrementDesignator(pad->Name, Options->ArrayTextIncrement));
    }
}

}  // namespace

bool ClipboardHasData() { return clipboard && !clipboard->Copies.empty(); }
WorldBox GetClipboardExtents() { return clipboard->Extents; }
WorldPoint GetClipboardReference() { return clipboard->Reference; }

bool CopySelection() {
  const std::optional<WorldBox> extents = ComputeSelectionExtents();
  if (!extents) {  // no point is asked for it
    clipboard.reset();
    return true;
  }
  if (!PromptReferencePoint()) return false;
  const BusyCursor busy;
  const Primitives selected = SelectedPrimitives();
  auto fresh = std::make_unique<BoardClipboard>();
  fresh->Reference = GetLocationXY();
  fresh->Extents = *extents;
  fresh->Nets = NumberByNets(selected);
  fresh->BoardName = GetBoardFileName();
  fresh->Window = GetBoardWindow();
  {
    const PoolScope scope(fresh->Pools);
    fresh->Copies = Duplicate(selected);
  }
  if (fresh->Copies.size() < selected.size()) return false;
  for (PrimitiveHeader* copy : fresh->Copies)
    if (copy->Kind == RecordKind::Track) MarkTrackUserPlaced(static_cast<Track*>(copy));
  clipboard = std::move(fresh);
  return true;
}

void SetPasteTransform(WorldPoint oldReference, const PastePlace& place) {
  SetTransformCenter(oldReference.X, oldReference.Y);
  SetTransformOffset(place.Reference.X - oldReference.X, place.Reference.Y - oldReference.Y);
  SetTransformRotation(place.Angle, place.Mirror);
}

bool DoesCentreStayOnBoard(const Arc* arc) {
  const auto [x, y] = TransformPoint(arc->X, arc->Y);
  return x == ClampToArea(x) && y == ClampToArea(y);
}

bool ClipboardFitsOnBoard(const PastePlace& place) {
  if (!FitsOnBoard(clipboard->Extents, clipboard->Reference, place)) return false;
  SetPasteTransform(clipboard->Reference, place);
  return std::ranges::all_of(clipboard->Copies, [](const PrimitiveHeader* copy) {
    return copy->Kind != RecordKind::Arc || DoesCentreStayOnBoard(static_cast<const Arc*>(copy));
  });
}

PasteRun::PasteRun(int layer) : layer_(layer) {
  designators_.AddAll();
  SurveyLayerUse();
  for (int each = 1; each <= layerCount; ++each) usedLayers_[each] = IsLayerUsed(each);
  for (const Net* net = FirstNet(); net; net = NextNet(net)) planesOfNets_.insert(net->PlaneLayer);
  std::vector<int> pins(clipboard->Nets.size() + 1);  // that components bring, by the numbers of their nets
  for (const PrimitiveHeader* copy : clipboard->Copies)
    if (copy->Kind == RecordKind::Component)
      for (const Pad* pad = static_cast<const Component*>(copy)->Pads; pad; pad = NextPad(pad)) ++pins[pad->Number];
  nets_.resize(clipboard->Nets.size());
  for (const bool isLocal : {false, true})  // these take names that no other copied net has
    for (std::size_t i = 0; i < nets_.size(); ++i)
      if (clipboard->Nets[i].IsLocal == isLocal) nets_[i] = FindOrMakeNet(clipboard->Nets[i], pins[i + 1]);
}

void PasteRun::PutOnNet(PrimitiveHeader* copy) const {
  if (copy->Number == 0) return;
  Net* const net = nets_[copy->Number - 1];
  SetNet(copy, net);
  if (copy->Kind != RecordKind::Pad) return;
  // On another board the plane may belong to other nets.
  auto* const pad = static_cast<Pad*>(copy);
  const int plane = PlaneLayerOfCode(pad->PlaneConnection);
  if (planesOfNets_.contains(plane) && GetNetPlaneLayer(net) != plane) SetPadPlaneConnection(pad, 0);
}

void PasteRun::Rename(Component* component, int arrayIndex) {
  const std::string designator = GetComponentDesignatorText(component);
  if (arrayIndex > 0 || designators_.Contains(designator)) {
    std::string prefix = designator;
    while (prefix.size() > 1 && IsDigit(prefix.back())) prefix.pop_back();
    const std::int64_t number = ParseWholeNumber(designator.substr(prefix.size())).value_or(0);
    std::string next;
    if (const auto step = StrToInt(Options->ArrayTextIncrement)) {
      next = prefix + std::to_string(number + std::int64_t{arrayIndex} * *step);
    } else {
      next = prefix + 'A';
      while (designators_.Contains(next) && next.back() != 'Z') ++next.back();
    }
    if (designators_.Contains(next)) next = designators_.NextFree(prefix);
    SetStringText(component->Designator, next);
    UpdateStringBox(component->Designator);
  }
  designators_.Add(GetComponentDesignatorText(component));
}

void PasteRun::PutPinsOnNets(const Component* component) {
  for (Pad* pad = component->Pads; pad; AdvancePad(pad)) {
    if (!FindOrAddNode(pad->Net, pad)) continue;
    netsWithNewPins_.insert(pad->Net);
    if (!pad->PlaneConnection) FollowPlaneOfNet(pad, nullptr);  // on the board that it comes from there was none
  }
}

void PasteRun::PasteObjects(const PastePlace& place, int arrayIndex) {
  if (arrayIndex > 0) CountPadNamesOn();
  const Primitives pasted = Duplicate(clipboard->Copies);
  if (layer_ > 0) MoveAllToLayer(pasted, layer_);
  ChangedArea changed;
  const ProgressPhase phase("Paste", static_cast<int>(pasted.size()));
  // Each goes to the head of its list: from the last on, they keep their order.
  for (auto next = pasted.rbegin(); next != pasted.rend(); ++next) {
    PrimitiveHeader* const copy = *next;
    StepProgress();
    if (OperationAborted && copy->Kind != RecordKind::Polygon) {  // copper may name that
      FreeRecord(copy);
      continue;
    }
    ForEachWithMembers(copy, [this](PrimitiveHeader* part) { PutOnNet(part); });
    SetPasteTransform(clipboard->Reference, place);  // a component that is shifted leaves another one
    TransformRecord(copy);
    if (copy->Kind == RecordKind::Component) {
      auto* const component = static_cast<Component*>(copy);
      if (!Options->DuplicateDesignatorsAllowed && component->Designator) Rename(component, arrayIndex);
      ShiftOntoBoard(component);  // turned over or with a longer name it reaches farther than what was copied
      SelectComponentWithMembers(component);
      EcoLogAddPart(GetComponentDesignatorText(component), component->Pattern);
    } else {
      SelectPrimitive(copy);
    }
    AddRecorded(copy);
    if (copy->Kind == RecordKind::Component) PutPinsOnNets(static_cast<Component*>(copy));
    if (!usedLayers_[copy->Layer]) ShowLayer(copy->Layer);  // nobody has had a reason to show it on this board
    changed.Add(copy);
  }
  if (!pasted.empty()) MarkBoardModified();
}

void PasteRun::JoinNewPins() {
  for (Net* net : nets_) {
    if (!netsWithNewPins_.contains(net)) continue;
    OrderEditedNet(net);
    PumpMessages();
  }
}

}  // namespace kdx
