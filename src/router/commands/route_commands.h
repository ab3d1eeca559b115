// route_commands.h: the commands that choose what the autorouter works on.
#pragma once

namespace kdx {

void RouteAllCommand();
void RouteNetCommand();
void RouteComponentCommand();
void RouteSelectedComponentsCommand();
void RouteAllByMazeCommand();  // the connections that the user picks, one by one

}  // namespace kdx
