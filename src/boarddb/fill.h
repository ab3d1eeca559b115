// fill.h: the accessors of fills.
#pragma once

#include "boarddb/primitive.h"

namespace kdx {

inline void SetFillX2(Fill* fill, Length value) { SetShapeField(fill, &Fill::X2, value); }
inline void SetFillY2(Fill* fill, Length value) { SetShapeField(fill, &Fill::Y2, value); }
inline void SetFillLayer(Fill* fill, int layer) { SetPrimitiveLayer(fill, layer); }

}  // namespace kdx
