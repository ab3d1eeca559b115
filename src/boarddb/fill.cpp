// fill.cpp: copies of fills.
#include "boarddb/fill.h"

#include "boarddb/copies.h"

namespace kdx {}  // namespace kdx
