// paint_vias.cpp: paints vias: the disc, the hole, and their shapes on planes and solder masks.
#include <algorithm>

#include "boarddb/settings.h"
#include "boarddb/via.h"
#include "clearance/sweeps.h"
#include "view/paint_parts.h"
#include "view/painter.h"
#include "view/shapes.h"

namespace kdx {
namespace {

// The hole can be larger than the disc, so the greater of the two decides, widened by the
// clearance when the via is in error.
bool IsViaPainted(const Via* via) {
  if (!via || !IsShown(via)) return false;
  return MeetsPaintRect(via->X, via->Y,
                        std::int64_t(std::max(via->Diameter, via->HoleSize) / 2) +
                            ErrorMargin(via, GetDesignRuleSettings().ViaClearance));
}

// Marked ones are solid in the draft form, too.
bool IsSolid(const Via* via) {
  return Options->DisplayModeVias == DisplayFinal || ShowsError(via) || ShowsSelection(via);
}

void DrawDisc(const Via* via) {
  (IsSolid(via) ? DrawWorldCircle : DrawWorldCircleOutline)(via->X, via->Y, via->Diameter / 2);
}

void DrawErrorRing(const Via* via) {
  if (!ShowsError(via)) return;
  // In the pass without marks the ring is left for later. The pass of the marks then comes here
  // with the disc skipped and adds the ring alone.
  if (paintedParts == PaintedParts::WithoutMarks) return LeaveMark(via);
  SelectLayerColour(ErrorLayer);
  DrawWorldCircleOutline(via->X, via->Y,
                         ToLength(via->Diameter / 2 + std::int64_t(GetDesignRuleSettings().ViaClearance)));
}

// A blind or buried via shows the colours of the two layers that it ends on.
void DrawHole(const Via* via) {
  const Length radius = via->HoleSize / 2;
  // The radius, not the diameter, has to exceed one pixel on the screen, or the hole is left out.
  if (!IsWide(radius) || !IsLayerVisible(ViaHoleLayer)) return;
  if (!IsSolid(via)) return DrawWorldCircleOutline(via->X, via->Y, radius);
  // CopyMode is still set on return. PaintViaPart sets its own mode at the start of every call, so
  // the next part does not depend on it.
  if (GetDrawMode() == NormalMode) SetDrawMode(CopyMode);  // nothing shines through a hole
  if (IsBlindVia(via)) {
    SelectLayerColour(GetViaFirstLayer(via));
    DrawHalfDisc(via->X, via->Y, radius, true);
    SelectLayerColour(GetViaLastLayer(via));
    DrawHalfDisc(via->X, via->Y, radius, false);
  } else {
    SelectLayerColour(ViaHoleLayer);
    DrawWorldCircle(via->X, via->Y, radius);
  }
}

}  // namespace

void PaintViaPart(const Via* via, ViaPart part, int mode) {
  if (!IsViaPainted(via)) return;
  CheckRedrawInterrupt();
  SetDrawMode(mode);
  // A selected via takes the selection colour for its whole disc, so selection needs no separate
  // mark and is not left for the last pass; errors are.
  if (paintedParts != PaintedParts::Marks) {
    SelectLayerColour(ShowsSelection(via) ? int(SelectionLayer) : int(MultiLayer));
    part == ViaPart::Disc ? DrawDisc(via) : DrawHole(via);
  }
  if (part == ViaPart::Disc) DrawErrorRing(via);
}

void PaintViaOnCurrentLayer(const Via* via, int mode) {
  const int layer = GetCurrentLayer();
  const bool plane = IsPlaneLayer(layer) && !IsBlindVia(via);
  const bool mask = (layer == TopSolderLayer || layer == BottomSolderLayer) && IsLayerVisible(layer) &&
                    Options->DisplayModeVias != DisplayHidden;
  // Zero stands for a current layer on which this via has no shape of its own, and ends the call
  // below. Blind and buried vias are left out on planes, but not on the masks.
  const Length radius = plane || mask ? GetViaSizeOnLayer(via, layer) / 2 : 0;
  if (radius <= 0 || !MeetsPaintRect(via->X, via->Y, radius)) return;
  SetDrawMode(mode);
  SelectLayerColour(layer);
  const bool final = Options->DisplayModeVias == DisplayFinal;
  (final ? DrawWorldCircle : DrawWorldCircleOutline)(via->X, via->Y, radius);
}

// The hole comes last so that neither the disc nor the shape on the current layer covers it.
// Highlighting stops after the disc, because overlapping figures in exclusive-or would cancel one
// another.
void PaintVia(const Via* via, int mode) {
  PaintViaPart(via, ViaPart::Disc, mode);
  if (mode == HighlightMode) return;
  PaintViaOnCurrentLayer(via, mode);
  PaintViaPart(via, ViaPart::Hole, mode);
}

}  // namespace kdx
