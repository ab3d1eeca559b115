// text_string.h: the accessors of texts. UpdateStringBox (extents.h) brings the outline box up to date.
#pragma once

#include <string_view>

#include "boarddb/primitive.h"

namespace kdx {

inline Length GetStringX(const TextString* string) { return FieldOf(string, &TextString::X); }
inline Length GetStringY(const TextString* string) { return FieldOf(string, &TextString::Y); }
inline Length GetStringBoxX1(const TextString* string) { return FieldOf(string, &TextString::BoxX1); }
inline Length GetStringBoxY1(const TextString* string) { return FieldOf(string, &TextString::BoxY1); }
inline Length GetStringBoxX2(const TextString* string) { return FieldOf(string, &TextString::BoxX2); }
inline Length GetStringBoxY2(const TextString* string) { return FieldOf(string, &TextString::BoxY2); }
inline Length GetStringHeight(const TextString* string) { return FieldOf(string, &TextString::Height); }
inline Length GetStringLineWidth(const TextString* string) { return FieldOf(string, &TextString::LineWidth); }
inline void SetStringX(TextString* string, Length value) { SetShapeField(string, &TextString::X, value); }
inline void SetStringY(TextString* string, Length value) { SetShapeField(string, &TextString::Y, value); }
inline void SetStringBoxX1(TextString* string, Length value) { SetShapeField(string, &TextString::BoxX1, value); }
inline void SetStringBoxY1(TextString* string, Length value) { SetShapeField(string, &TextString::BoxY1, value); }
inline void SetStringBoxX2(TextString* string, Length value) { SetShapeField(string, &TextString::BoxX2, value); }
inline void SetStringBoxY2(TextString* string, Length value) { SetShapeField(string, &TextString::BoxY2, value); }
inline void SetStringHeight(TextString* string, Length value) { SetShapeField(string, &TextString::Height, value); }
inline void SetStringLineWidth(TextString* string, Length value) {
  SetShapeField(string, &TextString::LineWidth, value);
}
inline int GetStringFont(const TextString* string) { return FieldOf(string, &TextString::Font, 1); }
inline void SetStringFont(TextString* string, int font) { SetField(string, &TextString::Font, font); }
inline Real GetStringRotation(const TextString* string) { return FieldOf(string, &TextString::Rotation); }
inline void SetStringRotation(TextString* string, Real angle) { SetField(string, &TextString::Rotation, angle); }
inline bool IsStringMirrored(const TextString* string) { return FieldOf(string, &TextString::Mirrored); }
inline void SetStringMirrored(TextString* string, bool mirrored) { SetField(string, &TextString::Mirrored, mirrored); }
inline int GetStringLayer(const TextString* string) { return FieldOf(string, &TextString::Layer); }
inline void SetStringLayer(TextString* string, int layer) { SetPrimitiveLayer(string, layer); }
const std::string& GetStringText(const TextString* string);
void SetStringText(TextString* string, std::string_view text);

TextString CopyString(const TextString* string);
void StoreString(TextString* string, const TextString& image);

}  // namespace kdx
