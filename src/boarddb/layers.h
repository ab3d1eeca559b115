// layers.h: the numbers of the board's layers.
#pragma once

namespace kdx {

// Signal layers are 1 to 16: the top, fourteen mid layers and the bottom.
enum LayerNumber {
  TopLayer = 1,
  BottomLayer = 16,
  TopOverlayLayer = 17,
  BottomOverlayLayer = 18,
  TopPasteLayer = 19,
  BottomPasteLayer = 20,
  TopSolderLayer = 21,
  BottomSolderLayer = 22,
  FirstPlaneLayer = 23,
  LastPlaneLayer = 26,
  DrillGuideLayer = 27,
  KeepOutLayer = 28,
  FirstMechanicalLayer = 29,
  LastMechanicalLayer = 32,
  DrillDrawingLayer = 33,
  MultiLayer = 34,  // all signal layers at once
};

// The view has eight more, which carry nothing of the board.
enum ViewLayerNumber {
  BackgroundLayer = 35,
  ConnectionLayer,
  ErrorLayer,
  SelectionLayer,
  VisibleGrid1Layer,
  VisibleGrid2Layer,
  PadHoleLayer,
  ViaHoleLayer,
};

inline constexpr int layerCount = 34;

constexpr bool IsBoardLayer(int layer) { return layer >= 1 && layer <= layerCount; }
constexpr bool IsSignalLayer(int layer) { return layer >= TopLayer && layer <= BottomLayer; }
constexpr bool IsPlaneLayer(int layer) { return layer >= FirstPlaneLayer && layer <= LastPlaneLayer; }

// The same layer seen from the other side of the board; layers without a counterpart stay.
constexpr int FlipLayer(int layer) {
  if (layer == TopLayer) return BottomLayer;
  if (layer == BottomLayer) return TopLayer;
  if (layer >= TopOverlayLayer && layer <= BottomSolderLayer) return layer % 2 ? layer + 1 : layer - 1;
  return layer;
}

}  // namespace kdx
