// outline_figure.cpp: the outline of a polygon as a figure.
#include "pour/commands/outline_figure.h"

#include "view/draw_state.h"
#include "view/shapes.h"

namespace kdx {

namespace {

// Draws an outline edge by edge: edge i runs from vertex i - 1 to vertex i, as the arc in
// CornerArcs[i] or else as a straight track. Both public forms set mode and colour first, then
// share DrawEdges.
void DrawEdges(const Polygon& outline, Length width) {
  for (int i = 1; i <= outline.LastVertex; ++i) {
    const WorldPoint from = outline.Vertices[i - 1], to = outline.Vertices[i];
    if (const Arc* arc = outline.CornerArcs[i])
      DrawWideArc(arc->X, arc->Y, arc->StartAngle, arc->EndAngle, arc->Radius, width);
    else if (from != to)
      DrawTrackOutline(from.X, from.Y, to.X, to.Y, width);
  }
}

}  // namespace

void DrawOutlineFigure(const Polygon& outline, int layer, Length width) {
  SetDrawMode(HighlightMode);
  SelectLayerColour(layer);
  DrawEdges(outline, width);
}

void DrawOutlineFigure(const Polygon& outline) {
  SetDrawMode(HighlightMode);
  SetDrawColour(Rgb(255, 255, 255));
  // White was set without SelectLayerColour, so a remembered layer colour no longer holds.
  ForgetLayerColour();
  DrawEdges(outline, outline.TrackWidth);
}

}  // namespace kdx
