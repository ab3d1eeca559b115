// moving_connections.cpp: the connection lines of what is being moved.
#include "edit/moving_connections.h"

#include <utility>

#include "boarddb/connection.h"
#include "boarddb/slots.h"
#include "boarddb/walks.h"
#include "clearance/record_shapes.h"
#include "common/value_scope.h"
#include "view/painter.h"
#include "view/redraw.h"

namespace kdx {

namespace {

// Parts that lie on one another, as those of a new netlist do, come apart when one of them moves.
bool AreJoinedByLyingThere(const Pad* a, const Pad* b) {
  return a->Owner != b->Owner && PadTouchesShape(a, BuildPadShape(b, GetShapeLayers(b).First));
}

}  // namespace

// Hidden ones are painted by nobody else.
void MovingConnections::Add(Connection* connection) {
  const Pad *a = GetConnectionPadA(connection), *b = GetConnectionPadB(connection);
  if (!a || !b || !IsConnectionShown(connection)) return;
  if (IsConnectionRouted(connection) && !AreJoinedByLyingThere(a, b)) return;
  connections_.push_back(connection);
  UndrawConnection(connection);
  HideConnection(connection);
}

void MovingConnections::AddOf(Pad* pad) {
  ForEachConnectionOfPad(pad, [this](Connection* connection) { Add(connection); });
}

void MovingConnections::AddOf(Component* component) {
  ForEachConnectionOfComponent(component, [this](Connection* connection) { Add(connection); });
}

void MovingConnections::Highlight() const {
  for (Connection* connection : connections_) {
    const ValueScope<std::uint8_t> open(connection->Flags, ShownFlag);
    HighlightConnection(connection);
  }
}

void MovingConnections::Release() {
  for (Connection* connection : std::exchange(connections_, {})) {
    ShowConnection(connection);
    const Pad *a = GetConnectionPadA(connection), *b = GetConnectionPadB(connection);
    if (a && b) RedrawArea({a->X, a->Y, b->X, b->Y});
  }
}

}  // namespace kdx
