// report_commands.h: the reports of the File menu, written and shown in the user's own program.
#pragma once

namespace kdx {

void WriteBillOfMaterials();     // command 265
void WriteNetsReport();          // command 266
void WritePickAndPlaceFile();    // command 267
void WriteBoardSpecification();  // command 268

}  // namespace kdx
