// copies.h: storing an image over a record that stays where it is.
#pragma once

#include "boarddb/connection.h"
#include "boarddb/primitive.h"

namespace kdx {

template <typename T>
void StorePrimitive(T* record, const std::type_identity_t<T>& image) {
  if (!record) return;
  SetNet(record, image.Net);
  if constexpr (std::is_base_of_v<RoutedPrimitive, T>) SetCopperConnection(record, image.Connection);
  *record = image;
  ShapeChanged(record);
  ErrorMarkChanged(record);
}

// For getters of texts.
inline const std::string& TextOf(const std::string* text) {
  static const std::string none;
  return text ? *text : none;
}

}  // namespace kdx
