// pattern_replacement.cpp: exchanges the primitives of components.
#include "files/pattern_replacement.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "boarddb/component.h"
#include "boarddb/constructors.h"
#include "boarddb/flags.h"
#include "boarddb/lookups.h"
#include "boarddb/net.h"
#include "boarddb/pad.h"
#include "boarddb/recorders.h"
#include "boarddb/slots.h"
#include "boarddb/transform.h"
#include "boarddb/walks.h"
#include "common/progress.h"
#include "files/component_place.h"
#include "files/libraries.h"

namespace kdx {

namespace {

using PadPair = std::pair<Pad*, Pad*>;  // an old one on a net, and the one that takes its place there

// Gathers the pointers first, so that callers can unlink members while they go through them; a
// walk along Next would lose its way as soon as a member left its list.
std::vector<Record*> MembersOf(const Component* component) {
  std::vector<Record*> members;
  for (const ListHead* list : component->AllLists())
    for (Record* member = list->First; member; member = member->Next) members.push_back(member);
  return members;
}

// Each pad serves one of the old ones. False when one with a node finds none; pasted pads name a net and have none.
bool PairPads(const Component* old, const Component* replacement, std::vector<PadPair>& pairs) {
  bool complete = true;
  for (Pad* pad = old->Pads; pad; AdvancePad(pad)) {
    const bool hasNode = FindNodeOfPad(pad);
    // A pad with neither a node nor a net has nothing to hand on and needs no successor.
    if (!hasNode && !GetNetOnBoard(pad)) continue;
    // Keeps the pairing one to one. When two old pads are both named 1, the first gets the first
    // new pad of that name and the second gets the next.
    const auto isTaken = [&](const Pad* other) {
      return std::any_of(pairs.begin(), pairs.end(), [=](const PadPair& pair) { return pair.second == other; });
    };
    const Pad* const meant = FindPadOfComponentByWholeName(replacement, pad->Name);  // 1 of a diode may be K now
    // The lookup above settles only the name; this search starts again from the first pad to find
    // a free one of that name. Without a name to look for it runs to the end and leaves null.
    Pad* successor = replacement->Pads;
    while (successor && (!meant || successor->Name != meant->Name || isTaken(successor))) AdvancePad(successor);
    if (successor)
      pairs.emplace_back(pad, successor);
    else if (hasNode)
      complete = false;
  }
  return complete;
}

// As the component lies on the board.
void LayOut(Component* replacement, const Component* component) {
  // The move comes first, because the rotation turns about the component's own X and Y, and the
  // replacement has to lie there by then.
  MoveComponentTo(replacement, component->X, component->Y);
  RotateComponentBy(replacement, component->Rotation, component->X, component->Y, false);
  if (GetComponentLayer(component) == BottomLayer) FlipComponentAboutReference(replacement);
}

void MoveNodes(Pad* from, Pad* to) {
  // The nodes are gathered before any is changed, since SetNodePad alters the very link between
  // pad and node by which the walk finds them.
  std::vector<NetNode*> nodes;
  ForEachNodeOfPad(from, [&](NetNode* node) { nodes.push_back(node); });
  for (NetNode* node : nodes) {
    RecordNodePadChange(RecordKind::Node, node, to, from);
    SetNodePad(node, to);
  }
}

}  // namespace

// Builds the pattern as a second component and pairs the pads before the old primitives are
// touched, so the early returns leave the component as it was. After that the members change owner
// and the emptied replacement is freed.
PatternChange ReplaceComponentPattern(Component* component, std::string_view pattern, bool leaveNodes) {
  const AbortAside whole;
  std::string name(pattern);
  std::optional<PatternLists> lists = LoadPatternByWholeName(name);
  if (!lists) return PatternChange::NotInLibrary;
  Component image;
  image.Layer = TopLayer;
  Component* const replacement = NewComponent(image);
  if (!replacement) return PatternChange::NotInLibrary;  // without memory, which has been said
  GiveToComponent(replacement, std::move(*lists));
  SetComponentOwnerLinks(replacement);

  std::vector<PadPair> pads;
  if (!PairPads(component, replacement, pads) && !leaveNodes) {
    FreeComponent(replacement);
    return PatternChange::PadsMissing;
  }
  LayOut(replacement, component);
  for (const auto& [old, successor] : pads) {
    SetNet(successor, old->Net);
    // The old code is fitted to the layer of the new pad, which may differ from that of the old
    // one.
    successor->PlaneConnection =
        static_cast<std::uint8_t>(NormalizePadPlaneCode(old->PlaneConnection, successor->Layer));
  }

  // The pairs still point to the old pads, and MoveNodes reads them further down, so the removed
  // records have to stay in memory.
  for (Record* member : MembersOf(component)) RemoveRecorded(member);
  std::vector<Record*> members = MembersOf(replacement);
  std::reverse(members.begin(), members.end());  // each goes to the head of its list
  for (Record* member : members) {
    auto* primitive = static_cast<PrimitiveHeader*>(member);
    // Unlinked while Owner still names the replacement; only then does the member get its new
    // owner and go into that one's lists.
    RemoveRecord(member);
    primitive->Owner = component;
    if (IsPrimitiveSelected(component)) SelectPrimitive(primitive);
    AddRecorded(member);
  }
  FreeComponent(replacement);
  for (const auto& [old, successor] : pads) MoveNodes(old, successor);

  const std::string before = component->Pattern;
  SetComponentPattern(component, name);
  // Exchanging a pattern for one of the same name renews the primitives but leaves no text change
  // to record.
  if (component->Pattern != before) RecordTextChange(RecordKind::Component, component, before);
  // Copied before the shift, because the record needs the placement as it was.
  Placement place = CopyPlacement(RecordKind::Component, component);
  ShiftOntoBoard(component);  // the new pattern may be larger
  RecordPlacement(RecordKind::Component, component, std::move(place));
  if (boardSlots.EcoLogChangePart)
    boardSlots.EcoLogChangePart(GetComponentDesignatorText(component), before, component->Pattern);
  return PatternChange::Done;
}

}  // namespace kdx
