// view_start.cpp: fills the slots through which lower folders draw.
#include "view/view_start.h"

#include "boarddb/settings.h"
#include "boarddb/slots.h"
#include "common/slots.h"
#include "view/draw_state.h"
#include "view/layer_colours.h"
#include "view/redraw.h"
#include "view/repaint.h"
#include "view/zoom.h"

namespace kdx {
namespace {

// Connects the drawing requests of the board code to the view. A table pairs each kind of record
// it lists with one function that draws it and one that takes it off the screen; Paint finds the
// entry by the record's Kind and calls the side asked for. InitViewDefaults puts Paint and the
// view's own functions into boardSlots and two hooks, so requests made before it runs don't reach
// the view.
struct Painter {
  RecordKind kind;
  void (*redraw)(const Record*);
  void (*undraw)(const Record*);
};

// A pair of painters of one kind as painters of any record.
template <class T, void (*redraw)(const T*), void (*undraw)(const T*)>
constexpr Painter PainterOf(RecordKind kind) {
  // The casts rely on Kind naming the record's real type. The lambdas capture nothing, so they
  // convert to the plain function pointers of Painter.
  return {kind, [](const Record* record) { redraw(static_cast<const T*>(record)); },
          [](const Record* record) { undraw(static_cast<const T*>(record)); }};
}

constexpr Painter painters[] = {
    PainterOf<Pad, RedrawPad, UndrawPad>(RecordKind::Pad),
    PainterOf<Track, RedrawTrack, UndrawTrack>(RecordKind::Track),
    PainterOf<Via, RedrawVia, UndrawVia>(RecordKind::Via),
    PainterOf<TextString, RedrawString, UndrawString>(RecordKind::String),
    PainterOf<Fill, RedrawFill, UndrawFill>(RecordKind::Fill),
    PainterOf<Arc, RedrawArc, UndrawArc>(RecordKind::Arc),
    PainterOf<Component, RedrawComponent, UndrawComponent>(RecordKind::Component),
    PainterOf<Connection, RedrawConnection, UndrawConnection>(RecordKind::Connection),
};

// The member pointer selects the column of the table, so one loop serves both slots. A kind
// without an entry draws nothing.
void Paint(const Record* record, void (*Painter::*side)(const Record*)) {
  if (!record) return;
  for (const Painter& painter : painters)
    if (painter.kind == record->Kind) (painter.*side)(record);
}

void RedrawBox(const WorldBox& box) { InvalidateWorldBox(box, GetLargestClearance()); }

}  // namespace

void InitViewDefaults() {
  boardSlots.Redraw = [](Record* record) { Paint(record, &Painter::redraw); };
  boardSlots.Undraw = [](Record* record) { Paint(record, &Painter::undraw); };
  boardSlots.RedrawBox = RedrawBox;
  boardSlots.ResetDrawingState = ResetDrawState;
  boardSlots.ZoomToBoard = ZoomToBoard;
  boardSlots.ConnectionColour = [] { return std::int32_t(GetLayerColour(ConnectionLayer)); };
  SetRedrawViewHook(RedrawWholeView);
  SetViewChangedHook(CentreAndRedraw);
}

}  // namespace kdx
