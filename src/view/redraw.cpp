// redraw.cpp: draws or invalidates changed objects, as the user chose.
#include "view/redraw.h"

#include <algorithm>

#include "boarddb/connection.h"
#include "boarddb/pad.h"
#include "boarddb/settings.h"
#include "boarddb/walks.h"
#include "platform/windows.h"
#include "view/painter.h"
#include "view/view_transform.h"

namespace kdx {
namespace {

std::int64_t HalfOf(Length length) { return (std::int64_t(length) + 1) / 2; }

void Invalidate(const Track* track) {
  InvalidateWorldBox({track->X1, track->Y1, track->X2, track->Y2},
                     GetDesignRuleSettings().TrackClearance + HalfOf(track->Width));
}

void Invalidate(const Arc* arc) {
  InvalidateWorldBox({arc->X, arc->Y, arc->X, arc->Y},
                     std::int64_t(arc->Radius) + GetDesignRuleSettings().ArcClearance + HalfOf(arc->Width));
}

void Invalidate(const Fill* fill) {
  InvalidateWorldBox({fill->X1, fill->Y1, fill->X2, fill->Y2}, GetDesignRuleSettings().FillClearance);
}

void Invalidate(const TextString* string) {
  InvalidateWorldBox(GetOwnBox(string), GetDesignRuleSettings().TextClearance);
}

void Invalidate(const Pad* pad) {
  InvalidateWorldBox(
      {pad->X, pad->Y, pad->X, pad->Y},
      std::int64_t(std::max(GetPadMaxSizeX(pad), GetPadMaxSizeY(pad))) + GetDesignRuleSettings().PadClearance);
}

void Invalidate(const Via* via) {
  InvalidateWorldBox({via->X, via->Y, via->X, via->Y},
                     GetDesignRuleSettings().ViaClearance + HalfOf(std::max(via->Diameter, via->HoleSize)));
}

void Invalidate(const Connection* connection) {
  const Pad* from = GetConnectionPadA(connection);
  const Pad* to = GetConnectionPadB(connection);
  if (IsConnectionShown(connection) && from && to) InvalidateWorldBox({from->X, from->Y, to->X, to->Y}, 1);
}

void Invalidate(const Component* component) {
  InvalidateWorldBox(GetOwnBox(component));
  for (const TextString* text : {component->Designator, component->Comment})
    if (text) Invalidate(text);
  if (BoardHasNets())
    ForEachConnectionOfComponent(const_cast<Component*>(component), [](Connection* c) { Invalidate(c); });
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
