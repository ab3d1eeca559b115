// connection_display.cpp: shows and hides connections.
#include "netlist/connection_display.h"

#include "boarddb/slots.h"
#include "boarddb/walks.h"

namespace kdx {

void ShowConnectionIfHidden(Connection* connection) {
  if (!connection || IsConnectionShown(connection)) return;
  ShowConnection(connection);
  RedrawRecord(connection);
}

void HideConnectionIfShown(Connection* connection) {
  if (!IsConnectionShown(connection)) return;
  UndrawRecord(connection);
  HideConnection(connection);
}

void ShowComponentConnections(Component* component) { ForEachConnectionOfComponent(component, ShowConnectionIfHidden); }
void HideComponentConnections(Component* component) { ForEachConnectionOfComponent(component, HideConnectionIfShown); }

}  // namespace kdx
