// route_log.h: the log of a run over the whole board: its settings, a line for each pass, and what stays open.
// Runs with a filter write nothing.
#pragma once

namespace kdx {

// Under the log name of the router settings; a name without a directory lies beside the board. Without a file the later
// lines are dropped, too.
void CreateRouteLog();

// The line of the present pass. Clears the counters of the pass; the next one begins now.
void WriteRoutePassLine();
void WritePassNotUsedLine(int pass);
void WriteRouteTotals();

}  // namespace kdx
