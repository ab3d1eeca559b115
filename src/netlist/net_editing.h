// net_editing.h: pads that come to a net and leave it, and connections that are added and deleted by hand.
// All of it is recorded, and the board marked modified.
#pragma once

#include <string>
#include <string_view>

#include "boarddb/records.h"

namespace kdx {

// Null without memory. A long name is kept as NameForNewNet says.
Net* CreateNet(std::string_view wholeName);

// A net that has left the board, with what still names it. Null when there is none of this name, or when it would have
// fewer pins than two with so many new ones.
Net* BringNetBack(const std::string& name, int newPins);

// Afterwards the connections of the nets are ordered anew. A pad leaves its former net first; free pads are refused.
void AddPadToNet(Net* net, Pad* pad, Component* component);
void RemovePadFromNet(NetNode* node);
void OrderEditedNet(Net* net);

// The same without that, for many pads at a time: OrderEditedNet follows once for each net.
void TakePadToNet(Net* net, Pad* pad);
void TakePadOffNet(NetNode* node);

// Where parts were pasted, earlier versions left pins that bear a net but are no nodes of it: nobody joined them, and
// no netlist named them. They become nodes of it, and the user is told; the history does not know of it.
void JoinPinsLeftOut();

// The node of a pad on a net; a new one when it has none there.
NetNode* FindOrAddNode(Net* net, Pad* pad);

// The first connection from this one on that joins the two pads, in either direction.
Connection* FindParallelConnection(Connection* first, const Pad* a, const Pad* b);
void DropConnection(Connection* connection);              // off its net, and its copper off the board
void DeleteConnection(Net* net, Connection* connection);  // a step of the history
void MakeNetManual(Net* net);                             // its connections stay as they are from now on

void RejoinBrokenNet(Net* net);  // and says so

// Two pads exchange their nets. Copper that was routed to them goes. False when one has no net or both have the same.
bool SwapPins(Pad* a, Pad* b);

}  // namespace kdx
