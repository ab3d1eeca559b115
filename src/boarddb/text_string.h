// text_string.h: the accessors of texts. UpdateStringBox (extents.h) brings the outline box up to date.
#pragma once

#include <string_view>

#include "boarddb/primitive.h"

namespace kdx {

inline Length GetStringX(const TextString* string) { return FieldOf(string, &TextString::X); }
inline Length GetStringY(const TextString* string) { return FieldOf(string, &TextString::Y); }
inline void SetStringX(TextString* string, Length value) { SetShapeField(string, &TextString::X, value); }
inline void SetStringY(TextString* string, Length value) { SetShapeField(string, &TextString::Y, value); }
inline void SetStringHeight(TextString* string, Length value) { SetShapeField(string, &TextString::Height, value); }
inline Real GetStringRotation(const TextString* string) { return FieldOf(string, &TextString::Rotation); }
inline void SetStringRotation(TextString* string, Real angle) { SetField(string, &TextString::Rotation, angle); }
inline int GetStringLayer(const TextString* string) { return FieldOf(string, &TextString::Layer); }
const std::string& GetStringText(const TextString* string);
void SetStringText(TextString* string, std::string_view text);

}  // namespace kdx
