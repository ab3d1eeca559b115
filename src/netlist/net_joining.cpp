// net_joining.cpp: gives the pins, connections and copper of one net to another.
#include "netlist/net_joining.h"

#include <map>

#include "boarddb/connection.h"
#include "boarddb/constructors.h"
#include "boarddb/lists.h"
#include "boarddb/net.h"
#include "boarddb/pad.h"
#include "boarddb/recorders.h"
#include "boarddb/undo.h"
#include "boarddb/walks.h"
#include "common/left_out.h"
#include "common/messages.h"
#include "netlist/net_editing.h"
#include "netlist/plane_connections.h"

namespace kdx {

namespace {

// Moves everything that names one net over to another: its connections and nodes leave their
// lists, its primitives are renamed, and then nodes and connections are added again under the
// other net. JoinNetsOfOneName does this for each group of nets with the same name, removes the
// emptied ones and has the survivor ordered once. Lists are collected before they are changed,
// because removing a record breaks the walk over it.
template <class T>
std::vector<T*> Collect(T* first) {
  std::vector<T*> records;
  for (T* record = first; record; record = static_cast<T*>(record->Next)) records.push_back(record);
  return records;
}

}  // namespace

void JoinNets(Net* from, Net* to) {
  if (!from || !to || from == to) return;
  // Read before anything moves, as the nodes of both nets share one list afterwards and the two
  // sides could not be told apart.
  NetNode *const firstFrom = from->Nodes, *const firstTo = to->Nodes;
  const std::vector<Connection*> connections = Collect<Connection>(from->Connections);
  // Connections leave before the nodes they end at, and come back after them.
  for (Connection* connection : connections) RemoveRecorded(connection);
  const std::vector<NetNode*> nodes = Collect<NetNode>(from->Nodes);
  for (NetNode* node : nodes) RemoveRecorded(node);
  // MultiLayer stands for no plane here: a plane is taken over just when the other net has none.
  const bool takesPlane = to->PlaneLayer == MultiLayer && from->PlaneLayer != MultiLayer;
  if (takesPlane) {
    RecordLayerChange(RecordKind::Net, to, from->PlaneLayer, to->PlaneLayer);
    RecordPlaneStyleChange(RecordKind::Net, to, from->PlaneStyle, to->PlaneStyle);
    SetNetPlaneLayer(to, from->PlaneLayer);
    SetNetPlaneStyle(to, from->PlaneStyle);
    // Its own pads were tied to no plane so far, hence no former net.
    for (NetNode* node = to->Nodes; node; AdvanceNode(node))
      if (!IsProxyPad(node->Pad)) FollowPlaneOfNet(node->Pad, nullptr);
  }
  std::vector<PrimitiveHeader*> primitives;
  ForEachPrimitiveOfNet(from, [&](PrimitiveHeader* primitive) { primitives.push_back(primitive); });
  for (PrimitiveHeader* primitive : primitives) {
    RecordNetChange(primitive->Kind, primitive, to, from);
    SetNet(primitive, to);
    auto* const pad = primitive->Kind == RecordKind::Pad ? static_cast<Pad*>(primitive) : nullptr;
    // When the plane was taken over, these pads are on the right one already. Otherwise they leave
    // that of their old net.
    if (pad && !takesPlane && (pad->Owner || pad->PlaneConnection)) FollowPlaneOfNet(pad, from);
  }
  for (NetNode* node : nodes) AddRecorded(node);
  for (Connection* connection : connections) AddRecorded(connection);
  // One connection bridges the two sets of pins. If either net had no nodes there is nothing to
  // bridge.
  if (Connection* connection = firstFrom && firstTo ? NewConnection() : nullptr) {
    SetConnectionNodeA(connection, firstTo);
    SetConnectionNodeB(connection, firstFrom);
    AddRecorded(connection);
  }
  RecordWidthChange(RecordKind::Net, to, from->TrackWidth, to->TrackWidth);
  SetNetTrackWidth(to, from->TrackWidth);
}

std::vector<std::string> JoinNetsOfOneName() {
  std::map<std::string, std::vector<Net*>> byName;
  ForEachNet([&](Net* net) { byName[net->Name].push_back(net); });
  std::vector<std::string> joined;
  for (const auto& [name, nets] : byName) {
    // Nets without a name are not the same net for that.
    if (nets.size() < 2 || name.empty()) continue;
    Net* const eldest = nets.back();  // new ones come first
    for (Net* net : nets) {
      if (net == eldest) continue;
      const Length width = eldest->TrackWidth;
      JoinNets(net, eldest);
      // JoinNets overwrites the width, even with 0. An eldest net of width 10 that takes in one of
      // width 0 gets its 10 back here; a width other than 0 stays.
      if (eldest->TrackWidth == 0 && width) {
        RecordWidthChange(RecordKind::Net, eldest, width, 0);
        SetNetTrackWidth(eldest, width);
      }
      RemoveRecorded(net);
    }
    // Once, after all its namesakes have been taken in.
    OrderEditedNet(eldest);
    joined.push_back(name);
  }
  return joined;
}

void JoinNetsLeftApart() {
  BeginUndoGroup("Join Nets");
  const std::vector<std::string> names = JoinNetsOfOneName();
  CompleteUndoGroup();
  // Cleared after the group is complete, so the joining cannot be undone.
  ClearUndoStack();
  if (!names.empty()) ShowInfoMessage("Nets that there were twice are one now : " + JoinNames(names));
}

}  // namespace kdx
