// fill.cpp: copies of fills.
#include "boarddb/fill.h"

#include "boarddb/copies.h"

namespace kdx {

Fill CopyFill(const Fill* fill) { return CopyOf(fill); }
void StoreFill(Fill* fill, const Fill& image) { StorePrimitive(fill, image); }

}  // namespace kdx
