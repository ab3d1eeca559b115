// unroute_commands.h: the commands that turn routed copper back into connections.
#pragma once

namespace kdx {

void UnrouteAllCommand();
void UnrouteNetCommand();
void UnrouteConnectionCommand();
void UnrouteComponentCommand();
void UnrouteSelectedComponentsCommand();

}  // namespace kdx
