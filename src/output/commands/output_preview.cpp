// output_preview.cpp: paints changed copies of the records; the board stays as it is.
#include "output/commands/output_preview.h"

#include "boarddb/arc.h"
#include "boarddb/board.h"
#include "boarddb/fill.h"
#include "boarddb/pad.h"
#include "boarddb/text_string.h"
#include "boarddb/track.h"
#include "boarddb/via.h"
#include "common/slots.h"
#include "common/window_helpers.h"
#include "output/output_layers.h"
#include "view/layer_colours.h"
#include "view/painter.h"
#include "view/view_transform.h"

namespace kdx {

namespace {

// Takes over the board's window while an output runs. The constructor keeps the view, zooms to the
// given area and puts Show into the slot ShowAtOutput; a record handed to that slot is copied
// according to its kind, moved through OutputX and OutputY and drawn. With OutputMirror set,
// angles and text boxes are turned over as well. The destructor empties the slot and puts the kept
// view back.
void MoveEnds(auto& record) {
  record.X1 = OutputX(record.X1), record.Y1 = OutputY(record.Y1);
  record.X2 = OutputX(record.X2), record.Y2 = OutputY(record.Y2);
}

void MovePoint(auto& record) { record.X = OutputX(record.X), record.Y = OutputY(record.Y); }

template <typename T>
const T& As(const PrimitiveHeader* record) {
  return static_cast<const T&>(*record);
}

void ShowTrackAtOutput(Track track) {
  MoveEnds(track);
  DrawTrack(&track);
}

void ShowFillAtOutput(Fill fill) {
  MoveEnds(fill);
  DrawFill(&fill);
}

void ShowArcAtOutput(Arc arc) {
  MovePoint(arc);
  // A full circle looks the same mirrored, so its angles stay as they are.
  const bool isCircle = arc.StartAngle == arc.EndAngle || arc.EndAngle - arc.StartAngle == 360;
  if (OutputMirror && !isCircle) {
    // Mirroring left to right turns an angle a into 180 - a, kept within 0 to 360. It also
    // reverses the sense of rotation, so start and end change places: an arc from 200 to 300
    // becomes one from 240 to 340.
    const auto mirrored = [](Real angle) { return angle > 180 ? 540 - angle : 180 - angle; };
    const Real start = arc.StartAngle;
    arc.StartAngle = mirrored(arc.EndAngle);
    arc.EndAngle = mirrored(start);
  }
  DrawArc(&arc);
}

void ShowPadAtOutput(Pad pad) {
  MovePoint(pad);
  // 90 becomes 270; 0 is left alone, as it would become 360.
  if (OutputMirror && pad.Rotation != 0) pad.Rotation = 360 - pad.Rotation;
  DrawPad(&pad);
}

void ShowViaAtOutput(Via via) {
  MovePoint(via);
  DrawVia(&via);
}

void ShowStringAtOutput(TextString string) {
  MovePoint(string);
  string.BoxX1 = OutputX(string.BoxX1), string.BoxY1 = OutputY(string.BoxY1);
  string.BoxX2 = OutputX(string.BoxX2), string.BoxY2 = OutputY(string.BoxY2);
  if (OutputMirror) {
    // Mirrored x values come out in reverse order; the swap puts X1 and X2 back in the order they
    // had.
    std::swap(string.BoxX1, string.BoxX2);
    string.Mirrored = !string.Mirrored;
    if (string.Rotation != 0) string.Rotation = 360 - string.Rotation;
  }
  DrawString(&string);
}

void Show(const PrimitiveHeader* record) {
  switch (record->Kind) {
    case RecordKind::Track: return ShowTrackAtOutput(CopyTrack(&As<Track>(record)));
    case RecordKind::Fill: return ShowFillAtOutput(CopyFill(&As<Fill>(record)));
    case RecordKind::Arc: return ShowArcAtOutput(CopyArc(&As<Arc>(record)));
    case RecordKind::Pad: return ShowPadAtOutput(CopyPad(&As<Pad>(record)));
    case RecordKind::Via: return ShowViaAtOutput(CopyVia(&As<Via>(record)));
    case RecordKind::String: return ShowStringAtOutput(CopyString(&As<TextString>(record)));
    default: return;
  }
}

}  // namespace

// The initialisers must read view, location and scale before ZoomToRect changes them.
OutputPreview::OutputPreview(const WorldBox& area)
    : view_(GetViewRect()), location_(GetLocationXY()), scale_(GetZoomScale()) {
  DisableBoardWindows();
  ZoomToRect(area.X1, area.Y1, area.X2, area.Y2);
  Clear();
  ShowAtOutput = Show;
}

OutputPreview::~OutputPreview() {
  ShowAtOutput = nullptr;
  SetZoomScale(scale_);
  SetLocationX(location_.X);
  SetLocationY(location_.Y);
  SetViewRect(view_.X1, view_.Y1, view_.X2, view_.Y2);
  EnableBoardWindows();
  CallRedrawViewHook();
}

void OutputPreview::Clear() {
  SetDrawMode(CopyMode);
  SelectLayerColour(BackgroundLayer);
  Canvas& canvas = DrawingCanvas();
  canvas.Box(0, 0, canvas.Width() - 1, canvas.Height() - 1);
  SetDrawMode(NormalMode);
}

}  // namespace kdx
