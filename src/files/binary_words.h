// binary_words.h: the words that the binary board file consists of, and the attributes that records share in it.
// Blocks of 2048 words of 16 bits, low byte first. The high byte of a word says what it is; no item crosses the end of
// a block.
#pragma once

#include <array>
#include <cstdint>

namespace kdx {

inline constexpr int wordsPerBlock = 2048;

enum WordClass : std::uint16_t {
  FillerWord = 0xA000,  // up to the end of the block
  StringWord = 0xA100,  // with the length; the characters follow, two to a word
  EndWord = 0xA200,     // of the file
  TagWord = 0xA300,     // with the number of an attribute; its value follows
};

// Written when they change, and in force for all records that follow, in every section.
enum BinaryAttribute {
  StatusAttribute,
  LayerAttribute,
  NetAttribute,
  TrackWidthAttribute,
  TrackUserPlacedAttribute,
  ViaDiameterAttribute,
  ViaHoleAttribute,
  ViaUserPlacedAttribute,
  DrillPairAttribute,
  PadSizeXAttribute,  // on all layers; of older writers, as the next
  PadSizeYAttribute,
  PadHoleAttribute = 0x0C,
  PlaneConnectionAttribute,
  PadXAttribute,
  PadYAttribute,
  ProxyNodeLowAttribute,
  ProxyNodeHighAttribute,
  StringHeightAttribute,
  StringLineWidthAttribute,
  StringMirroredAttribute,
  StringFontAttribute,
  PolygonAttribute,
  TopSizeXAttribute,
  TopSizeYAttribute,
  MidSizeXAttribute,
  MidSizeYAttribute,
  BottomSizeXAttribute,
  BottomSizeYAttribute,
  UnlockedAttribute,
  AttributeCount,
};

// Lengths take two words, the high one first.
constexpr bool IsLongAttribute(int attribute) {
  constexpr std::uint32_t longs = 1u << TrackWidthAttribute | 1u << ViaDiameterAttribute | 1u << ViaHoleAttribute |
                                  1u << PadSizeXAttribute | 1u << PadSizeYAttribute | 1u << PadHoleAttribute |
                                  1u << PadXAttribute | 1u << PadYAttribute | 1u << StringHeightAttribute |
                                  1u << StringLineWidthAttribute | 0x3Fu << TopSizeXAttribute;
  return longs >> attribute & 1;
}

// What both sides start from.
using BinaryAttributes = std::array<std::int32_t, AttributeCount>;
constexpr BinaryAttributes StartAttributes() {
  BinaryAttributes attributes{};
  attributes[UnlockedAttribute] = 1;
  return attributes;
}

}  // namespace kdx
