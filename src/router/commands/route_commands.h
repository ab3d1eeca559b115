// route_commands.h: the commands that choose what the autorouter works on.
#pragma once

#include "boarddb/records.h"

namespace kdx {

void RouteAllCommand();
void RouteNetCommand();
void RouteComponentCommand();
void RouteSelectedComponentsCommand();
void RouteConnectionCommand();
void RoutePadToPadCommand();
void RouteAllByMazeCommand();  // the connections that the user picks, one by one

// By the patterns of the line-probe pass, as far as it is open; recorded.
void RouteOneConnection(Connection* connection);

}  // namespace kdx
