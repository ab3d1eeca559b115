// redraw.h: takes changed objects off the picture and puts them back, at once or with the next repaint,
// as the user chose (InvalidateInsteadOfDraw).
#pragma once

#include "boarddb/records.h"

namespace kdx {

void RedrawTrack(const Track* track);
void RedrawArc(const Arc* arc);
void RedrawFill(const Fill* fill);
void RedrawString(const TextString* string);
void RedrawPad(const Pad* pad);
void RedrawVia(const Via* via);
void RedrawConnection(const Connection* connection);
void RedrawComponent(const Component* component);

void UndrawTrack(const Track* track);
void UndrawArc(const Arc* arc);
void UndrawFill(const Fill* fill);
void UndrawString(const TextString* string);
void UndrawPad(const Pad* pad);
void UndrawVia(const Via* via);
void UndrawConnection(const Connection* connection);
void UndrawComponent(const Component* component);

// Has what the box shows painted again when the program is idle.
void InvalidateWorldBox(const WorldBox& box, std::int64_t margin = 0);

}  // namespace kdx
