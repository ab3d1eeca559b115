// extents.h: boxes of records, of the board and of the selection, and which layers carry something.
#pragma once

#include <optional>

#include "boarddb/board.h"
#include "boarddb/primitive.h"

namespace kdx {

// The accumulator is shared: each computation starts with a reset and reads its result before the next one.
void ResetExtents();
void AddPointsToExtents(Length x1, Length y1, Length x2, Length y2);
WorldBox GetExtents();  // the whole board area when nothing was added
void MarkLayerUsed(int layer);
bool IsLayerUsed(int layer);  // display layers 1..42
bool IsDrillPairUsed(int pair);
bool WasPadFound();

void AddTrackToExtents(const Track* track);
void AddArcToExtents(const Arc* arc);
void AddFillToExtents(const Fill* fill);
void AddPadToExtents(const Pad* pad);
void AddViaToExtents(const Via* via);
void AddStringToExtents(const TextString* string);
void AddComponentToExtents(const Component* component);  // its box and the texts that it shows

bool ComputeBoardExtents();           // into the board's area; false when the board is empty
WorldBox MeasureBoard();              // the same; an empty board has no size, at its origin
bool ComputeBoardExtentsByMembers();  // from the primitives of components in place of their boxes
std::optional<WorldBox> ComputeSelectionExtents();
std::optional<WorldBox> ComputeKeepOutExtents();
bool LayerHasPrimitives(int layer);
void SurveyLayerUse();         // for IsLayerUsed, IsDrillPairUsed and WasPadFound
void ShowSignalLayersInUse();  // of a board that came without a view

// These bring a record's own box up to date.
void ComputeComponentBox(Component* component);
void ComputeComponentLayerFromMembers(Component* component);  // its side
void ComputeStringBox(TextString& image);
void UpdateStringBox(TextString* string);
void ComputePolygonBox(Polygon* polygon);

// What a primitive covers at most, whatever the layer.
WorldBox GetPadIndexBox(const Pad* pad);
WorldBox GetViaIndexBox(const Via* via);
WorldBox GetTrackIndexBox(const Track* track);
WorldBox GetFillIndexBox(const Fill* fill);
WorldBox GetStringIndexBox(const TextString* string);
WorldBox GetArcIndexBox(const Arc* arc);
WorldBox GetIndexBox(const PrimitiveHeader* primitive);  // by its kind

// With its hole and its rings on masks and planes, without the mark of an error.
WorldBox GetPaintedBox(const PrimitiveHeader* primitive);

// The box that holds nothing: together with any other one it gives that one.
inline constexpr WorldBox noBox{maxCoordinate, maxCoordinate, -maxCoordinate, -maxCoordinate};
constexpr bool IsNoBox(const WorldBox& box) { return box.X1 > box.X2; }

// All that has to be painted when a record appears, goes or looks different: with its rings on masks and planes and the
// connections that end on it, without the marks of errors.
WorldBox GetPictureBox(Record* record);

}  // namespace kdx
