// plane_connections.cpp: ties nets to the internal planes.
#include "netlist/plane_connections.h"

#include "boarddb/board.h"
#include "boarddb/lists.h"
#include "boarddb/net.h"
#include "boarddb/pad.h"
#include "boarddb/recorders.h"
#include "clearance/planes.h"
#include "clearance/sweeps.h"
#include "common/messages.h"

namespace kdx {

namespace {

enum PlaneStyles { NoStyle, ReliefStyle, DirectStyle };

void SetPadCode(Pad* pad, int code, ChangedArea& changed) {
  if (pad->PlaneConnection == code) return;
  if (UndoRecordingOn) RecordPlaneConnectionChange(RecordKind::Pad, pad, code, pad->PlaneConnection);
  SetPadPlaneConnection(pad, code);
  changed.Add(pad);
}

// False when a region of another net is in the way.
bool TiePad(Pad* pad, int code, const Net* net, ChangedArea& changed) {
  const int padCode = NormalizePadPlaneCode(code, pad->Layer);
  const Net* region = GetPlaneRegionNetAt(pad->X, pad->Y, padCode);
  if (IsLinked(region) && region != net) return false;
  SetPadCode(pad, padCode, changed);
  return true;
}

// The plane connection code that the net's plane layer and style stand for; 0 for none.
int CodeOfNet(const Net* net) {
  const int relief = ReliefCodeOfPlane(GetNetPlaneLayer(net)), style = GetNetPlaneStyle(net);
  return relief && (style == ReliefStyle || style == DirectStyle) ? relief + style - ReliefStyle : 0;
}

const Net* FindOtherNetOfPlane(const Net* net) {
  for (const Net* other = FirstNet(); other; other = NextNet(other))
    if (other != net && other->PlaneLayer == net->PlaneLayer) return other;
  return nullptr;
}

}  // namespace

void ConnectNetToPlaneCode(Net* net, int code) {
  const int plane = PlaneLayerOfCode(code);
  if (!net || !plane) return;
  bool splitInTheWay = false;
  {
    ChangedArea changed;
    for (NetNode* node = net->Nodes; node; AdvanceNode(node)) {
      Pad* const pad = node->Pad;
      if (pad && !IsProxyPad(pad) && !TiePad(pad, code, net, changed)) splitInTheWay = true;
    }
  }
  SetNetPlaneLayer(net, plane);
  SetNetPlaneStyle(net, code % 3 == 1 ? ReliefStyle : DirectStyle);
  if (splitInTheWay) ShowStopMessage("Some pads weren't connected because of other split-planes");
  if (const Net* other = FindOtherNetOfPlane(net); other && !FirstLayerPolygon(plane))
    ShowStopMessage("The net: " + other->Name + " was already connected to that plane. See: Plane Layers, Splitting");
}

void ConnectNetToPlane(Net* net) { ConnectNetToPlaneCode(net, CodeOfNet(net)); }

void FollowPlaneOfNet(Pad* pad, const Net* former) {
  const ValueScope recording(UndoRecordingOn, true);
  ChangedArea changed;
  const auto planeOf = [](int code) { return (code + 2) / 3; };
  if (const int code = CodeOfNet(former); code && planeOf(code) == planeOf(pad->PlaneConnection))
    SetPadCode(pad, 0, changed);
  const Net* net = GetNetOnBoard(pad);
  if (const int code = CodeOfNet(net)) TiePad(pad, code, net, changed);
}

void DisconnectNetFromPlane(Net* net) {
  if (!net) return;
  ChangedArea changed;
  for (NetNode* node = net->Nodes; node; AdvanceNode(node))
    if (node->Pad && !IsProxyPad(node->Pad)) SetPadCode(node->Pad, 0, changed);
  SetNetPlaneLayer(net, MultiLayer);
}

}  // namespace kdx
