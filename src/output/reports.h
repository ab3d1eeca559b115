// reports.h: what the assembly and the archive want to know of a board. Each writes the current board to an open file.
#pragma once

#include "output/report_file.h"

namespace kdx {

void WriteBomBody(ReportFile& report);            // components that are alike in one entry; the board keeps their order
void WritePickAndPlaceBody(ReportFile& report);   // where each component goes; the same; stops at the abort flag
void WriteSpecificationBody(ReportFile& report);  // size, layers, vias and holes
void WriteNetsBody(ReportFile& report);           // how each connection was routed; the nets stay sorted by name

}  // namespace kdx
