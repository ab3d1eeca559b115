// legal_codes.h: codes in board files that index tables, brought into their range while they are read.
#pragma once

#include <optional>

#include "boarddb/records.h"

namespace kdx {

enum class CodeField { Layer, DrillPair, PlaneConnection, Font, TopShape, MidShape, BottomShape };

// The code itself, or what stands for one out of range: layer 32, drill pair and plane connection 0, font and shape 1.
// A replaced code is remembered for the record that `KeepReplacedCodes` names next.
int LegalCode(CodeField field, int code);
void KeepReplacedCodes(const Record* record);  // null: the record was not made

// What the file said where it was replaced, for the log of the check after loading.
bool HasReplacedCodes(const Record* record);
std::optional<int> ReplacedCode(const Record* record, CodeField field);
void ForgetReplacedCodes();

// Those of nets are not logged.
int LegalTopology(int code);     // 0 to 7, else 2
int LegalPriority(int code);     // 0 to 4, else 2
int LegalPlaneLayer(int layer);  // 23 to 26, else 34

}  // namespace kdx
