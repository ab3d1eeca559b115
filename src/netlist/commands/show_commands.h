// show_commands.h: the commands that show and hide connections. The history doesn't hold what they do.
#pragma once

namespace kdx {

void ShowSelectedComponentsConnections();
void HideSelectedComponentsConnections();
void ShowComponentNetsCommand();  // the connections that end at a component
void HideComponentNetsCommand();
void ShowComponentPadNetsCommand();  // all of the nets of its pads
void HideComponentPadNetsCommand();
void ShowNetConnectionsCommand();
void HideNetConnectionsCommand();
void ShowAllNetConnections();
void HideAllNetConnections();
void ShowAllConnectionsCommand();
void HideAllConnectionsCommand();
void HideConnectionCommand();

}  // namespace kdx
