// vertex_editor.cpp: lets the user change the outline of a polygon with single keys.
#include "boarddb/board.h"
#include "boarddb/net.h"
#include "boarddb/pattern.h"
#include "boarddb/undo.h"
#include "common/progress.h"
#include "common/status_line.h"
#include "edit/follow_cursor.h"
#include "edit/picking.h"
#include "edit/prompts.h"
#include "platform/input.h"
#include "pour/commands/outline_figure.h"
#include "pour/commands/polygon_commands.h"
#include "pour/vertices.h"
#include "view/location.h"
#include "view/point_input.h"

namespace kdx {

namespace {

// Brings the vertex to the cursor until a click or Enter; Escape puts it back.
void DragVertex(MovingFigure& figure, Polygon& polygon, int vertex) {
  const WorldPoint before = polygon.Vertices[vertex];
  // The figure draws from this same polygon, so each change to it goes through Around.
  const auto moveTo = [&](WorldPoint to) { figure.Around([&] { MoveVertex(polygon, vertex, to); }); };
  moveTo(GetLocationXY());
  for (;;) {
    const int key = TrackCursor();
    if (key == KeyEscape) return moveTo(before);
    // Done before the test for Enter, so that the vertex ends where the cursor was at that key.
    moveTo(GetLocationXY());
    if (key == KeyEnter) return;
  }
}

void EditVertices(Polygon& polygon) {
  const MoveScope editing;
  MovingFigure figure([&] { DrawOutlineFigure(polygon); });
  SetStatusMessage("Click Moves a Corner, Insert Adds, Delete Removes, A Rounds, T Straightens");
  for (;;) {
    const int key = TrackCursor();
    // Escape ends the editing but takes nothing back; the caller still pours what was changed.
    if (key == KeyEscape) return ClearStatusMessage();
    const WorldPoint at = GetLocationXY(), meant = PlaceMeant();
    // Both are looked up before the key is acted on, since inserting or deleting shifts the
    // numbers.
    const int vertex = NearestVertex(polygon, meant.X, meant.Y), edge = NearestEdge(polygon, meant.X, meant.Y);
    // Stays true for keys that change nothing, so only a refused change beeps.
    bool done = true;
    figure.Around([&] {
      if (key == KeyInsert) done = InsertVertex(polygon, edge, at);
      if (key == KeyDelete) done = DeleteVertex(polygon, vertex);
      if (key == 'A') done = RoundCorner(polygon, vertex);
      if (key == 'T') StraightenEdge(polygon, edge);
    });
    // A new vertex takes the number of the edge it was put into, so DragVertex is given `edge`
    // after an insertion.
    if (!done)
      Beep();
    else if (key == KeyEnter || key == KeyInsert)
      DragVertex(figure, polygon, key == KeyInsert ? edge : vertex);
  }
}

}  // namespace

void EditPolygonVerticesCommand() {
  for (Polygon* polygon = nullptr; !OperationAborted && PromptSelectPolygon(polygon);) {
    // The user edits a copy; the polygon on the board stands until RepourPolygon succeeds.
    Polygon* changed = polygon ? DuplicatePolygon(polygon) : nullptr;
    if (!changed) continue;
    BeginUndoGroup("Edit Polygon Vertices " + GetNetName(GetNetOnBoard(polygon)));
    PickedLayerScope layer(polygon);
    EditVertices(*changed);
    // The copy is used up even on failure, so nothing may touch `changed` afterwards.
    if (RepourPolygon(polygon, changed)) layer.Keep();
  }
}

}  // namespace kdx
