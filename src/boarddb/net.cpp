// net.cpp: the accessors of nets and of their nodes.
#include "boarddb/net.h"

#include "boarddb/copies.h"
#include "boarddb/net_names.h"
#include "boarddb/pad.h"
#include "boarddb/places.h"
#include "boarddb/slots.h"
#include "common/kept_names.h"
#include "common/strings.h"

namespace kdx {

namespace {

NetNode* OwnNode(const Net* net, NetNode* Net::*field) {
  // The stored pointer may name a node that has since gone to another net, so it counts only while
  // the node still belongs to this one.
  NetNode* node = FieldOf(net, field);
  return node && NetOfNode(node) == net ? node : nullptr;
}

}  // namespace

const std::string& GetNetName(const Net* net) { return TextOf(net ? &net->Name : nullptr); }

void SetNetName(Net* net, std::string_view name) {
  if (!net) return;
  // This local takes the net out of the name table now and puts it back under its new name when
  // the function ends. Changing the name while the net stays in its old chain would make lookups
  // miss it.
  const NetRenaming renaming(net);
  net->Name = CutText(name, netNameLength);
}

void SetFirstNetNode(Net* net, NetNode* node) {
  if (net) AdoptList(net->Nodes, node);
}

void SetFirstNetConnection(Net* net, Connection* connection) {
  if (net) AdoptList(net->Connections, connection);
}

NetNode* GetNetStartNode(const Net* net) { return OwnNode(net, &Net::StartNode); }
NetNode* GetNetEndNode(const Net* net) { return OwnNode(net, &Net::EndNode); }

std::int32_t GetNetColour(const Net* net) {
  if (net) return net->Colour;
  return boardSlots.ConnectionColour ? boardSlots.ConnectionColour() : 0;
}

void StoreNet(Net* net, const Net& image) {
  if (!net) return;
  const NetRenaming renaming(net);
  // The list heads are saved before the assignment and put back after it; otherwise the net would
  // take over those of the image. The name may change too, hence the renaming guard.
  const NetLists lists = *net;
  *net = image;
  static_cast<NetLists&>(*net) = lists;
}

void SetNodeComponent(NetNode* node, Component* component) {
  SetReference(node, &NetNode::Component, component, &NetNode::OfComponent, &Component::Nodes);
}

void SetNodePad(NetNode* node, Pad* pad) { SetReference(node, &NetNode::Pad, pad, &NetNode::OfPad, &Pad::Nodes); }

Net* GetNodeNet(const NetNode* node) { return GetNet(GetNodePad(node)); }

Pad* GetNodeRealPad(const NetNode* node) {
  Pad* pad = GetNodePad(node);
  // Only one step is taken, from the proxy pad to the pad of its node; an ordinary pad is returned
  // as it is.
  return IsProxyPad(pad) ? GetNodePad(GetProxyPadNode(pad)) : pad;
}

}  // namespace kdx
