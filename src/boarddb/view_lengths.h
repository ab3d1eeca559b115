// view_lengths.h: lengths as texts in the unit that the board shows.
#pragma once

#include <string>

#include "common/length.h"

namespace kdx {

std::string FormatViewLength(Length value);
std::string FormatViewRealLength(double value);
std::string FormatViewRealLengthNoUnit(double value);

}  // namespace kdx
