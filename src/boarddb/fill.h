// fill.h: the accessors of fills.
#pragma once

#include "boarddb/primitive.h"

namespace kdx {

inline Length GetFillX1(const Fill* fill) { return FieldOf(fill, &Fill::X1); }
inline Length GetFillY1(const Fill* fill) { return FieldOf(fill, &Fill::Y1); }
inline Length GetFillX2(const Fill* fill) { return FieldOf(fill, &Fill::X2); }
inline Length GetFillY2(const Fill* fill) { return FieldOf(fill, &Fill::Y2); }
inline void SetFillX1(Fill* fill, Length value) { SetShapeField(fill, &Fill::X1, value); }
inline void SetFillY1(Fill* fill, Length value) { SetShapeField(fill, &Fill::Y1, value); }
inline void SetFillX2(Fill* fill, Length value) { SetShapeField(fill, &Fill::X2, value); }
inline void SetFillY2(Fill* fill, Length value) { SetShapeField(fill, &Fill::Y2, value); }
inline int GetFillLayer(const Fill* fill) { return FieldOf(fill, &Fill::Layer); }
inline void SetFillLayer(Fill* fill, int layer) { SetPrimitiveLayer(fill, layer); }
inline Polygon* GetFillPolygon(const Fill* fill) { return FieldOf(fill, &Fill::Polygon); }
inline void SetFillPolygon(Fill* fill, Polygon* polygon) { SetField(fill, &Fill::Polygon, polygon); }

Fill CopyFill(const Fill* fill);
void StoreFill(Fill* fill, const Fill& image);

}  // namespace kdx
