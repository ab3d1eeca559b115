// auto_route.h: a run of the autorouter: its passes, one after the other.
#pragma once

namespace kdx {

// Whether the board has nets and a layer to route on; says what is missing.
bool CanRoute();

// Routes what the filter of the run lets through (route_run.h). A run over the whole board writes the route log and
// saves the board under the results file name, each by its name in the router settings.
void AutoRouteAll();

// Around everything that routes: counters, selection, visible layers, and the status window if wanted.
void BeginRouting(bool openStatus);
void EndRouting(bool closeStatus);

}  // namespace kdx
