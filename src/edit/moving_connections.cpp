// moving_connections.cpp: the connection lines of what is being moved.
#include "edit/moving_connections.h"

#include <utility>

#include "boarddb/connection.h"
#include "boarddb/slots.h"
#include "boarddb/walks.h"
#include "view/painter.h"
#include "view/redraw.h"

namespace kdx {

// Hidden ones are painted by nobody else.
void MovingConnections::Add(Connection* connection) {
  if (!IsConnectionShown(connection) || IsConnectionRouted(connection)) return;
  if (!GetConnectionPadA(connection) || !GetConnectionPadB(connection)) return;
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
    ShowConnection(connection);
    HighlightConnection(connection);
    HideConnection(connection);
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
