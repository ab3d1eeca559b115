// view_lengths.cpp: lengths as texts in the unit that the board shows.
#include "boarddb/view_lengths.h"

#include "boarddb/board.h"
#include "common/lengths.h"

namespace kdx {

std::string FormatViewLength(Length value) { return FormatLengthIn(value, IsDisplayImperial()); }
std::string FormatViewRealLength(double value) { return FormatRealLength(value, IsDisplayImperial(), true); }
std::string FormatViewRealLengthNoUnit(double value) { return FormatRealLength(value, IsDisplayImperial(), false); }

}  // namespace kdx
