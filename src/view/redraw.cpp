// redraw.cpp: draws or invalidates changed objects, as the user chose.
#include "view/redraw.h"

#include "boarddb/connection.h"
#include "boarddb/extents.h"
#include "boarddb/settings.h"
#include "platform/windows.h"
#include "view/painter.h"
#include "view/view_transform.h"

namespace kdx {
namespace {

// The connections of a pad are drawn by themselves, those of a component with it.
void Invalidate(const PrimitiveHeader* primitive) {
  InvalidateWorldBox(GetPaintedBox(primitive), GetLargestClearance());
}

void Invalidate(const Component* component) {
  InvalidateWorldBox(GetPictureBox(const_cast<Component*>(component)), GetLargestClearance());
}

void Invalidate(const Connection* connection) {
  const Pad* from = GetConnectionPadA(connection);
  const Pad* to = GetConnectionPadB(connection);
  if (IsConnectionShown(connection) && from && to) InvalidateWorldBox({from->X, from->Y, to->X, to->Y}, 1);
}

// Drawing covers what belongs above the object, erasing takes away what lies under it: both come back when the program
// is idle.
template <class Record>
void PaintAndInvalidate(const Record* record, void (*paint)(const Record*)) {
  if (!record) return;
  if (!Options->InvalidateInsteadOfDraw) paint(record);
  Invalidate(record);
}

}  // namespace

void RedrawTrack(const Track* track) { PaintAndInvalidate(track, DrawTrack); }
void RedrawArc(const Arc* arc) { PaintAndInvalidate(arc, DrawArc); }
void RedrawFill(const Fill* fill) { PaintAndInvalidate(fill, DrawFill); }
void RedrawString(const TextString* string) { PaintAndInvalidate(string, DrawString); }
void RedrawPad(const Pad* pad) { PaintAndInvalidate(pad, DrawPad); }
void RedrawVia(const Via* via) { PaintAndInvalidate(via, DrawVia); }
void RedrawConnection(const Connection* connection) { PaintAndInvalidate(connection, DrawConnection); }
void RedrawComponent(const Component* component) { PaintAndInvalidate(component, DrawComponent); }

void UndrawTrack(const Track* track) { PaintAndInvalidate(track, EraseTrack); }
void UndrawArc(const Arc* arc) { PaintAndInvalidate(arc, EraseArc); }
void UndrawFill(const Fill* fill) { PaintAndInvalidate(fill, EraseFill); }
void UndrawString(const TextString* string) { PaintAndInvalidate(string, EraseString); }
void UndrawPad(const Pad* pad) { PaintAndInvalidate(pad, ErasePad); }
void UndrawVia(const Via* via) { PaintAndInvalidate(via, EraseVia); }
void UndrawConnection(const Connection* connection) { PaintAndInvalidate(connection, EraseConnection); }
void UndrawComponent(const Component* component) { PaintAndInvalidate(component, EraseComponent); }

void InvalidateWorldBox(const WorldBox& box, std::int64_t margin) {
  const int more = int(3 * Canvas::PixelRatio());  // the marks at the ends of connections
  BoardWindow* window = ViewWindow();
  if (!window) return;
  const PixelBox area = ScreenRectOfBox(box, margin);
  window->Invalidate({area.left - more, area.top - more, area.right + more, area.bottom + more});
}

}  // namespace kdx
