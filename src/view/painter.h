// painter.h: puts the current board, or single objects of it, on its picture.
// Commands erase an object before they change it and draw it again afterwards. Painting never changes a record.
#pragma once

#include "boarddb/records.h"
#include "view/draw_state.h"

namespace kdx {

// Everything that lies in the paint rectangle, the current layer on top. Returns at once when it is already running.
void PaintBoard();

void DrawVisibleGrids();

// One object in one of the draw modes. What is hidden, or lies outside the paint rectangle, is passed over.
void PaintTrack(const Track* track, int mode);
void PaintArc(const Arc* arc, int mode);
void PaintFill(const Fill* fill, int mode);
void PaintString(const TextString* string, int mode);
void PaintPad(const Pad* pad, int mode);
void PaintVia(const Via* via, int mode);
void PaintConnection(const Connection* connection, int mode);

WorldBox GetShownBox(const TextString* string);  // around what stands on the screen for it

inline void DrawTrack(const Track* track) { PaintTrack(track, NormalMode); }
inline void DrawArc(const Arc* arc) { PaintArc(arc, NormalMode); }
inline void DrawFill(const Fill* fill) { PaintFill(fill, NormalMode); }
inline void DrawString(const TextString* string) { PaintString(string, NormalMode); }
inline void DrawPad(const Pad* pad) { PaintPad(pad, NormalMode); }
inline void DrawVia(const Via* via) { PaintVia(via, NormalMode); }
inline void DrawConnection(const Connection* connection) { PaintConnection(connection, NormalMode); }
void DrawComponent(const Component* component);

inline void EraseTrack(const Track* track) { PaintTrack(track, EraseMode); }
inline void EraseArc(const Arc* arc) { PaintArc(arc, EraseMode); }
inline void EraseFill(const Fill* fill) { PaintFill(fill, EraseMode); }
inline void EraseString(const TextString* string) { PaintString(string, EraseMode); }
inline void ErasePad(const Pad* pad) { PaintPad(pad, EraseMode); }
inline void EraseVia(const Via* via) { PaintVia(via, EraseMode); }
inline void EraseConnection(const Connection* connection) { PaintConnection(connection, EraseMode); }
void EraseComponent(const Component* component);

// Doing it twice leaves the picture as it was.
inline void HighlightTrack(const Track* track) { PaintTrack(track, HighlightMode); }
inline void HighlightArc(const Arc* arc) { PaintArc(arc, HighlightMode); }
inline void HighlightFill(const Fill* fill) { PaintFill(fill, HighlightMode); }
inline void HighlightString(const TextString* string) { PaintString(string, HighlightMode); }
inline void HighlightPad(const Pad* pad) { PaintPad(pad, HighlightMode); }
inline void HighlightVia(const Via* via) { PaintVia(via, HighlightMode); }
inline void HighlightConnection(const Connection* connection) { PaintConnection(connection, HighlightMode); }
void HighlightComponent(const Component* component);
void HighlightRecord(const Record* record);  // by its kind

}  // namespace kdx
