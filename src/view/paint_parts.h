// paint_parts.h: what the painters of the single kinds share, and the parts of pads and vias that
// a repaint draws in passes over many of them. Not for other folders.
#pragma once

#include "boarddb/board.h"
#include "boarddb/flags.h"
#include "view/draw_state.h"
#include "view/interrupts.h"
#include "view/layer_colours.h"
#include "view/view_transform.h"

namespace kdx {

// Corners in any order.
inline bool MeetsPaintRect(const WorldBox& box, std::int64_t margin = 0) {
  if (!CurrentBoard) return false;
  const WorldBox& paint = CurrentBoard->PaintRect;
  return std::min(box.X1, box.X2) - margin <= paint.X2 && std::max(box.X1, box.X2) + margin >= paint.X1 &&
         std::min(box.Y1, box.Y2) - margin <= paint.Y2 && std::max(box.Y1, box.Y2) + margin >= paint.Y1;
}
inline bool MeetsPaintRect(Length x, Length y, std::int64_t margin) { return MeetsPaintRect({x, y, x, y}, margin); }

inline bool IsWide(Length width) { return WorldToScreenLength(width) > 1; }

// Figures in exclusive-or bear no marks: two colours on one another would mix to a third, often an invisible one.
inline bool ShowsError(const PrimitiveHeader* primitive) {
  return GetDrawMode() != HighlightMode && IsPrimitiveInError(primitive) && IsLayerVisible(ErrorLayer);
}
inline bool ShowsSelection(const PrimitiveHeader* primitive) {
  return GetDrawMode() != HighlightMode && IsPrimitiveSelected(primitive);
}

// A repaint leaves the marks of errors and of what is selected for last, so that nothing covers them.
enum class PaintedParts { All, WithoutMarks, Marks };
extern PaintedParts paintedParts;
void LeaveMark(const PrimitiveHeader* primitive);

// How far the mark of an error reaches beyond its primitive.
inline Length ErrorMargin(const PrimitiveHeader* primitive, Length clearance) {
  return IsPrimitiveInError(primitive) ? clearance : 0;
}

// The common look of a shape: marked by an error, selected, or as the display mode of its kind says.
// `solid` and `outline` draw the shape larger by a clearance on every side.
template <class Solid, class Outline, class Draft>
void PaintMarked(const PrimitiveHeader* primitive, int layer, Length width, Length clearance, int displayMode,
                 Solid solid, Outline outline, Draft draft) {
  const bool wide = IsWide(width);
  const bool error = ShowsError(primitive);
  if (!error && !ShowsSelection(primitive)) {
    SelectLayerColour(layer);
    return displayMode == DisplayFinal ? solid(0) : draft();
  }
  if (wide && paintedParts != PaintedParts::Marks) {
    SelectLayerColour(layer);
    solid(0);
  }
  if (paintedParts == PaintedParts::WithoutMarks) return LeaveMark(primitive);
  SelectLayerColour(error ? ErrorLayer : SelectionLayer);
  const Length growth = error ? clearance : 0;
  wide ? outline(growth) : solid(growth);
}

// ---- Parts of pads

// A pad on all layers shows its top, mid and bottom form, of two equal ones only one.
bool ShowsTopForm(const Pad* pad);
bool ShowsBottomForm(const Pad* pad);
bool IsBodyOnCurrentLayer(const Pad* pad);  // of a pad on all layers: the current one has the form of the inner ones

void PaintPadBody(const Pad* pad, int mode);
void PaintPadOnLayer(const Pad* pad, int layer);  // in the present mode
void PaintPadPlane(const Pad* pad, int mode);     // on the current layer, when that is a plane
void PaintPadHole(const Pad* pad, int mode);
void PaintPadTexts(const Pad* pad, int mode);
void DrawPlaneConnectionMarks(const Pad* pad);
bool AppearsOnMask(const Pad* pad, int layer);  // a paste or solder mask

// ---- Parts of vias

enum class ViaPart { Disc, Hole };
void PaintViaPart(const Via* via, ViaPart part, int mode);
void PaintViaOnCurrentLayer(const Via* via, int mode);  // its shape on the current plane or solder mask

}  // namespace kdx
