// net.h: the accessors of nets and of their nodes.
#pragma once

#include <string_view>

#include "boarddb/primitive.h"

namespace kdx {

const std::string& GetNetName(const Net* net);
void SetNetName(Net* net, std::string_view name);
inline NetNode* FirstNetNode(const Net* net) { return FieldOf(net, &Net::Nodes); }
inline Connection* FirstNetConnection(const Net* net) { return FieldOf(net, &Net::Connections); }
void SetFirstNetNode(Net* net, NetNode* node);  // these also take what hangs on the record into the list
void SetFirstNetConnection(Net* net, Connection* connection);
inline Length GetNetTrackWidth(const Net* net) { return FieldOf(net, &Net::TrackWidth); }
inline Length GetNetViaSize(const Net* net) { return FieldOf(net, &Net::ViaSize); }
inline void SetNetTrackWidth(Net* net, Length value) { SetField(net, &Net::TrackWidth, value); }
inline void SetNetViaSize(Net* net, Length value) { SetField(net, &Net::ViaSize, value); }
inline void SetNetTopology(Net* net, int topology) { SetField(net, &Net::Topology, topology); }
inline int GetNetPriority(const Net* net) { return FieldOf(net, &Net::Priority, 2); }
inline void SetNetPriority(Net* net, int priority) { SetField(net, &Net::Priority, priority); }
NetNode* GetNetStartNode(const Net* net);  // null when the node is off the net
NetNode* GetNetEndNode(const Net* net);
inline void SetNetStartNode(Net* net, NetNode* node) { SetField(net, &Net::StartNode, node); }
inline void SetNetEndNode(Net* net, NetNode* node) { SetField(net, &Net::EndNode, node); }
inline int GetNetPlaneLayer(const Net* net) { return FieldOf(net, &Net::PlaneLayer, MultiLayer); }
inline void SetNetPlaneLayer(Net* net, int layer) { SetField(net, &Net::PlaneLayer, layer); }
inline int GetNetPlaneStyle(const Net* net) { return FieldOf(net, &Net::PlaneStyle); }
inline void SetNetPlaneStyle(Net* net, int style) { SetField(net, &Net::PlaneStyle, style); }
std::int32_t GetNetColour(const Net* net);  // the colour of all connections for no net

void StoreNet(Net* net, const Net& image);  // the lists stay

inline Component* GetNodeComponent(const NetNode* node) { return FieldOf(node, &NetNode::Component); }
inline Pad* GetNodePad(const NetNode* node) { return FieldOf(node, &NetNode::Pad); }
void SetNodeComponent(NetNode* node, Component* component);
void SetNodePad(NetNode* node, Pad* pad);
Net* GetNodeNet(const NetNode* node);      // the net of its pad
Pad* GetNodeRealPad(const NetNode* node);  // through a proxy pad to the pad that it stands for

}  // namespace kdx
