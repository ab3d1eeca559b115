// polygon_commands.h: the commands that place, pour, move and delete polygons.
#pragma once

namespace kdx {

struct Polygon;

void InitPolygonItems();  // at start-up: what the commands for any item do with a polygon

void PlacePolygon();                // command 229
void RepourPolygonCommand();        // 269
void DeletePolygonsCommand();       // 77
void MovePolygonsCommand();         // 188
void EditPolygonVerticesCommand();  // 102: vertex_editor.cpp
void OutlineSelection();            // 240: outline_selection.cpp
void ConvertTracksToFills();        // 530: fill_commands.cpp

// Lets the user look at the settings, then pours `changed`, a copy that is not on the board, in the place of the
// polygon. False, and everything as it was, when that was cancelled, aborted or failed. The copy is used up.
bool RepourPolygon(Polygon* polygon, Polygon* changed);

}  // namespace kdx
