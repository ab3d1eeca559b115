// fill.cpp: copies of fills.
#include "boarddb/fill.h"

namespace kdx {}  // namespace kdx
