// moving_connections.h: the connection lines of what is being moved: they follow it at the cursor.
#pragma once

#include <vector>

#include "boarddb/records.h"

namespace kdx {

class MovingConnections {
 public:
  MovingConnections() = default;
  ~MovingConnections() { Release(); }
  MovingConnections(const MovingConnections&) = delete;
  MovingConnections& operator=(const MovingConnections&) = delete;

  // Takes the lines to be drawn off the picture, and off every repaint.
  void Add(Connection* connection);
  void AddOf(Pad* pad);
  void AddOf(Component* component);

  void Highlight() const;  // as the pads lie now, in exclusive-or
  void Release();          // they are lines of the board again

  const std::vector<Connection*>& Get() const { return connections_; }

 private:
  std::vector<Connection*> connections_;
};

}  // namespace kdx
