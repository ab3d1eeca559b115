// quillbay_codes.h: what the codes in files of the earlier layout program stand for.
#pragma once

#include <array>
#include <cstdint>

#include "boarddb/records.h"

namespace kdx {

inline constexpr std::array<std::int16_t, 14> quillbayLayers = {0, 1, 2, 3, 4, 15, 16, 17, 18, 23, 24, 29, 28, 34};
// 0 for a layer that the program doesn't have. Several may share a code.
constexpr int QuillbayLayerCode(int layer) {
  constexpr std::array<std::uint8_t, layerCount + 1> codes = {
      0, 1, 2, 3, 4, 5, 2, 3, 4, 5, 2, 3, 4, 5, 2, 5, 6, 7, 8, 0, 0, 0, 0, 9, 10, 9, 10, 0, 12, 11, 11, 11, 11, 0, 13};
  return IsBoardLayer(layer) ? codes[layer] : 0;
}
inline constexpr std::array<std::uint8_t, 8> quillbayPlaneConnections = {0, 0, 1, 2, 4, 5, 3, 6};

// A component with a text on a layer that these files lack stays out of them.
inline bool HasQuillbayTexts(const Component* component) {
  const auto fits = [](const TextString* text) { return !text || QuillbayLayerCode(text->Layer) != 0; };
  return fits(component->Designator) && fits(component->Comment);
}

// How a text lies, in libraries and in boards of numbers.
inline void SetQuillbayOrientation(TextString& text, int flags) {
  const bool isTurnedOver = flags & 32;
  text.Rotation = ((flags & 3) * 90 + (isTurnedOver ? 180 : 0)) % 360;
  text.Mirrored = bool(flags & 16) != isTurnedOver;
}

// The quadrants that an arc covers, a bit each, from 0 to 90 degrees on; two that face each other make two arcs.
template <typename Procedure>
void ForEachQuillbayArc(int quadrants, Procedure procedure) {
  struct Angles {
    int start, end;
  };
  constexpr Angles angles[] = {{0, 0},     {0, 90},   {90, 180},  {0, 180},  {180, 270}, {0, 90},
                               {90, 270},  {0, 270},  {270, 360}, {270, 90}, {90, 180},  {270, 180},
                               {180, 360}, {180, 90}, {90, 360},  {0, 360}};
  quadrants &= 15;
  procedure(angles[quadrants].start, angles[quadrants].end);
  if (quadrants == 5) procedure(180, 270);
  if (quadrants == 10) procedure(270, 360);
}

}  // namespace kdx
