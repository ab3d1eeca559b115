// record_numbers.h: what the writers of board files need to know first: how many records there are, the numbers by
// which a file refers to them, and what to say meanwhile.
#pragma once

#include <string>

#include "boarddb/records.h"

namespace kdx {

// Members of components count with their kind; tracks without length don't count.
struct RecordCounts {
  int Connections = 0, Tracks = 0, Nodes = 0, Nets = 0, Arcs = 0, Vias = 0;
  int Components = 0, Fills = 0, Pads = 0, Polygons = 0, Strings = 0;

  int Total() const {  // without polygons
    return Connections + Tracks + Nodes + Nets + Arcs + Vias + Components + Fills + Pads + Strings;
  }
};
RecordCounts CountBoardRecords();

// Numbers everything that a file refers to, from 1 in list order: components, nets and polygons, the nodes and
// connections of each net, the pads of each component and, among themselves, those of the board. What is not
// written gets 0: connections without both nodes, and proxy pads of the board without a net.
void NumberRecordsForWriting();

// The number of a net, connection, node, polygon, component or pad; 0 for none and for one that is off the board.
int LinkNumber(const Record* record);

// What a file says of a node: its component and its pad there. A pad of the board and a proxy pad have component 0.
int NodeComponentNumber(const NetNode* node);
int NodePadNumber(const NetNode* node);

// For a component without this text: files hold an empty one, which also tells its side.
TextString EmptyTextOf(const Component* component);

// These count within the net of the copper or pad; 0 when the connection or node belongs to another one.
int CopperConnectionNumber(const RoutedPrimitive* copper);
int ProxyNodeNumber(const Pad* pad);  // the node that a proxy pad stands for

// A file on its way to replace a board is shown under the board's name.
std::string SavingCaption(const std::string& fileName, const char* form);

}  // namespace kdx
