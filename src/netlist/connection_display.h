// connection_display.h: which connections are shown, and their lines on the picture.
#pragma once

#include "boarddb/connection.h"  // ShowNetConnections, HideNetConnections

namespace kdx {

void ShowConnectionIfHidden(Connection* connection);
void HideConnectionIfShown(Connection* connection);

// Those with an end at the component.
void ShowComponentConnections(Component* component);
void HideComponentConnections(Component* component);

}  // namespace kdx
