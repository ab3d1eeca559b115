// text_string.h: the accessors of texts. UpdateStringBox (extents.h) brings the outline box up to date.
#pragma once

#include <string_view>

#include "boarddb/primitive.h"

namespace kdx {

inline void SetStringX(TextString* string, Length value) { SetShapeField(string, &TextString::X, value); }
inline void SetStringY(TextString* string, Length value) { SetShapeField(string, &TextString::Y, value); }
inline void SetStringRotation(TextString* string, Real angle) { SetField(string, &TextString::Rotation, angle); }
const std::string& GetStringText(const TextString* string);
void SetStringText(TextString* string, std::string_view text);

}  // namespace kdx
