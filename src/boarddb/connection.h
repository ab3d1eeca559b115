// connection.h: the accessors of connections: two nodes of a net that must be joined, and how far that is done.
#pragma once

#include "boarddb/primitive.h"

namespace kdx {

// The pads, nets and components of the two ends. "Real" pads are those behind proxy pads.
inline NetNode* GetConnectionNodeA(const Connection* connection) { return FieldOf(connection, &Connection::NodeA); }
inline NetNode* GetConnectionNodeB(const Connection* connection) { return FieldOf(connection, &Connection::NodeB); }
void SetConnectionNodeA(Connection* connection, NetNode* node);
void SetConnectionNodeB(Connection* connection, NetNode* node);
void SwapConnectionNodes(Connection* connection);
Pad* GetConnectionPadA(const Connection* connection);
Pad* GetConnectionPadB(const Connection* connection);
Pad* GetConnectionRealPadA(const Connection* connection);
Pad* GetConnectionRealPadB(const Connection* connection);
Component* GetConnectionComponentA(const Connection* connection);
Component* GetConnectionComponentB(const Connection* connection);
Net* GetConnectionNet(const Connection* connection);  // of the pad of node A

inline int GetConnectionFlags(const Connection* connection) { return FieldOf(connection, &Connection::Flags); }
void SetConnectionFlag(Connection* connection, int mask, bool on);
inline bool TestConnectionFlag(const Connection* connection, int mask) {
  return (GetConnectionFlags(connection) & mask) != 0;
}
inline bool IsConnectionRouted(const Connection* connection) { return TestConnectionFlag(connection, RoutedFlag); }
inline bool IsConnectionRippedUp(const Connection* connection) { return TestConnectionFlag(connection, RippedUpFlag); }
inline bool IsConnectionShown(const Connection* connection) { return TestConnectionFlag(connection, ShownFlag); }
inline void ShowConnection(Connection* connection) { SetConnectionFlag(connection, ShownFlag, true); }
inline void HideConnection(Connection* connection) { SetConnectionFlag(connection, ShownFlag, false); }
void ShowNetConnections(Net* net);  // these two also draw and erase the lines
void HideNetConnections(Net* net);
bool AreNetConnectionsShown(const Net* net);  // any of them
inline void ClearConnectionRippedUp(Connection* connection) { SetConnectionFlag(connection, RippedUpFlag, false); }

// How a connection was completed: 0 manually, 1 pre-route, 2 SMD stringer, 3 memory, 4 line probe, 5 maze,
// 6 smoothing, 7 arc replacer, 8 the outside shape-based router, 99 another program.
inline int GetConnectionRoutedBy(const Connection* connection) { return FieldOf(connection, &Connection::RoutedBy); }
inline void SetConnectionRoutedBy(Connection* connection, int code) {
  SetField(connection, &Connection::RoutedBy, code);
}
void MarkConnectionRouted(Connection* connection, int code);  // and resolves its proxy ends
void MarkConnectionUnrouted(Connection* connection);

// Measures between the pads of the two nodes as stored; 0 or false when one is missing.
std::int64_t GetConnectionManhattanLength(const Connection* connection);
bool ConnectionTouchesComponent(const Connection* connection, const Component* component);

// The connection that a track, via or arc was routed for; linked copper is found by it from then on.
void SetCopperConnection(RoutedPrimitive* copper, Connection* connection);

// Moves one end of a connection that is being routed in steps to (x, y): to a proxy pad there.
void MoveConnectionEndTo(Length x, Length y, int layer, Net* net, Connection* connection, bool endA);
// Brings proxy ends back to the nodes that they stand for; their pads and nodes leave the board.
void ResolveProxyEnds(Connection* connection);

// Takes all connections off their nets for the autorouter; its destructor brings them back. Nothing may save or back
// up the board meanwhile.
class ParkedConnectionsScope {
 public:
  ParkedConnectionsScope();
  ~ParkedConnectionsScope();
  ParkedConnectionsScope(const ParkedConnectionsScope&) = delete;
  ParkedConnectionsScope& operator=(const ParkedConnectionsScope&) = delete;
};
void ParkAllConnections();
void ReattachConnectionsToNets();

}  // namespace kdx
