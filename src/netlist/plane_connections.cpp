// plane_connections.cpp: ties nets to the internal planes, and sees where two of them meet.
#include "netlist/plane_connections.h"

#include <algorithm>
#include <map>
#include <utility>

#include "boarddb/board.h"
#include "boarddb/found_records.h"
#include "boarddb/lists.h"
#include "boarddb/net.h"
#include "boarddb/pad.h"
#include "boarddb/recorders.h"
#include "boarddb/step_changes.h"
#include "boarddb/walks.h"
#include "clearance/planes.h"
#include "clearance/sweeps.h"
#include "common/messages.h"

namespace kdx {

namespace {

// Sets the plane connection codes of pads by the plane layer and style of their net. Connecting a
// net writes both to the net first, then ties its pads one by one; a pad that changes nets is
// untied from the former plane before it is tied to the new one. Connecting, and the look at a
// finished step, leave the name of a net that shares a plane in one variable, where a later find
// replaces an earlier one. The warning shows that name and empties the variable.
std::string netOnPlane;  // to which another one has come

enum PlaneStyles { NoStyle, ReliefStyle, DirectStyle };

void SetPadCode(Pad* pad, int code, ChangedArea& changed) {
  // An equal code ends it here, so that neither a record nor a changed area comes from a pad that
  // stays as it is.
  if (pad->PlaneConnection == code) return;
  if (UndoRecordingOn) RecordPlaneConnectionChange(RecordKind::Pad, pad, code, pad->PlaneConnection);
  SetPadPlaneConnection(pad, code);
  changed.Add(pad);
}

// False when a region of another net is in the way.
bool TiePad(Pad* pad, int code, const Net* net, ChangedArea& changed) {
  const int padCode = NormalizePadPlaneCode(code, pad->Layer);
  const Net* region = GetPlaneRegionNetAt(pad->X, pad->Y, padCode);
  // A region without a linked net doesn't bar the pad, nor does one of this very net.
  if (IsLinked(region) && region != net) return false;
  SetPadCode(pad, padCode, changed);
  return true;
}

// The plane connection code that the net's plane layer and style stand for; 0 for none.
int CodeOfNet(const Net* net) {
  // With a relief code of 4, relief style gives 4 + 1 - 1 = 4 and direct style 5. Another style,
  // or a layer without a relief code, gives 0.
  const int relief = ReliefCodeOfPlane(GetNetPlaneLayer(net)), style = GetNetPlaneStyle(net);
  return relief && (style == ReliefStyle || style == DirectStyle) ? relief + style - ReliefStyle : 0;
}

void ForEachPadOfNet(Net* net, Procedure<Pad> visit) {
  ForEachPrimitiveOfNet(net, [&](PrimitiveHeader* primitive) {
    if (auto* const pad = static_cast<Pad*>(primitive); primitive->Kind == RecordKind::Pad && !IsProxyPad(pad))
      visit(pad);
  });
}

const Net* FindOtherNetOfPlane(const Net* net) {
  for (const Net* other = FirstNet(); other; other = NextNet(other))
    if (other != net && other->PlaneLayer == net->PlaneLayer && other->Nodes) return other;
  return nullptr;
}

}  // namespace

void ConnectNetToPlaneCode(Net* net, int code) {
  const int plane = PlaneLayerOfCode(code);
  if (!net || !plane) return;
  bool splitInTheWay = false;
  {
    // The inner block ends this area before a message can come up.
    ChangedArea changed;
    SetNetPlaneLayer(net, plane);
    // Codes come in threes for each plane: 1, 4 and 7 leave a rest of 1 and mean relief, the
    // others are taken as direct.
    SetNetPlaneStyle(net, code % 3 == 1 ? ReliefStyle : DirectStyle);
    ForEachPadOfNet(net, [&](Pad* pad) {
      changed.Add(pad);  // its colour on the planes goes by the net
      // Free pads come along from another plane: they lead pads on one side of the board to it.
      const bool isMeant = FindNodeOfPad(pad) || PlaneLayerOfCode(pad->PlaneConnection);
      if (isMeant && !TiePad(pad, code, net, changed)) splitInTheWay = true;
    });
  }
  if (splitInTheWay) ShowStopMessage("Some pads weren't connected because of other split-planes");
  // Once the plane has polygons, two nets may share it by regions, so sharing is noted here just
  // for a plane without one.
  if (const Net* other = FindOtherNetOfPlane(net); other && !FirstLayerPolygon(plane)) netOnPlane = other->Name;
}

void ConnectNetToPlane(Net* net) { ConnectNetToPlaneCode(net, CodeOfNet(net)); }

void FollowPlaneOfNet(Pad* pad, const Net* former) {
  const UndoRecordingScope recording;
  ChangedArea changed;
  // Codes 1 to 3 give 1, codes 4 to 6 give 2, and 0 stays 0 by the integer division.
  const auto planeOf = [](int code) { return (code + 2) / 3; };
  // A pad tied to some other plane than that of its former net keeps its code at this step.
  if (const int code = CodeOfNet(former); code && planeOf(code) == planeOf(pad->PlaneConnection))
    SetPadCode(pad, 0, changed);
  const Net* net = GetNetOnBoard(pad);
  if (const int code = CodeOfNet(net)) TiePad(pad, code, net, changed);
}

void DisconnectNetFromPlane(Net* net) {
  if (!net) return;
  ChangedArea changed;
  ForEachPadOfNet(net, [&](Pad* pad) {
    changed.Add(pad);
    SetPadCode(pad, 0, changed);
  });
  SetNetPlaneLayer(net, MultiLayer);
}

void NoteNetsOnOnePlane(const StepChanges& step) {
  std::map<PlaneRegion, const Net*> changed;  // the net that has come, or that the region is there for
  for (const ChangedCopper& copper : step.Copper) {
    if (copper.Primitive->Kind != RecordKind::Pad || !IsOnBoard(copper.Primitive)) continue;
    const auto* const pad = static_cast<const Pad*>(copper.Primitive);
    const auto* const before = static_cast<const Pad*>(copper.Before());
    const auto region = FindRegionOfPad(*pad);
    // A pad that had the same net and region before brings nothing new. Of several nets that come
    // to one region the first stays in the map.
    if (region && !(before && GetNetOnBoard(before) == GetNetOnBoard(pad) && FindRegionOfPad(*before) == region))
      changed.emplace(*region, GetNetOnBoard(pad));
  }
  // The walk over the pads of the board is spared unless a pad came to a region or a plane layer
  // itself changed.
  if (changed.empty() && std::ranges::none_of(step.Planes, IsPlaneLayer)) return;
  const auto compare = [&](Pad* pad) {
    const auto region = FindRegionOfPad(*pad);
    const Net* const net = GetNetOnBoard(pad);
    if (!region || !net) return;
    const Net* const owner = GetNetOnBoard(region->second);
    // When the plane itself changed, no pad need have moved. The net of the region's polygon is
    // the measure then, or else that of the first pad met there.
    if (step.Planes.contains(region->first)) changed.emplace(*region, owner ? owner : net);
    const auto found = changed.find(*region);
    if (found == changed.end() || !found->second) return;
    for (const Net* other : {net, owner})
      if (other && other != found->second) netOnPlane = other->Name;
  };
  ForEachPad(compare);
  ForEachOwnedPad(compare);
}

void WarnOfNetsOnOnePlane() {
  if (netOnPlane.empty()) return;
  // The name is taken out while the text is built, so it is gone before the message shows.
  ShowStopMessage("The net: " + std::exchange(netOnPlane, {}) +
                  " was already connected to that plane. See: Plane Layers, Splitting");
}

void ForgetNetsOnOnePlane() { netOnPlane.clear(); }

}  // namespace kdx
