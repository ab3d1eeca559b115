// film_preview.cpp: moved and mirrored copies of records, painted as those of the board.
#include "output/commands/film_preview.h"

#include <cmath>
#include <type_traits>

#include "boarddb/extents.h"
#include "geometry/angles.h"
#include "output/output_layers.h"
#include "platform/windows.h"
#include "view/draw_state.h"
#include "view/painter.h"
#include "view/repaint.h"
#include "view/view_transform.h"

namespace kdx {

namespace {

// Paints records on the board's window where they fall on the film. AtOutput copies a record and
// moves the copy through OutputX and OutputY, so the board's own data stays untouched.
// PaintAtOutput picks the type by the record's kind and draws the copy; FilmPreview installs it as
// ShowAtOutput while it lives and restores the former view at its end.
template <typename T>
T AtOutput(const PrimitiveHeader* record) {
  T copy = *static_cast<const T*>(record);
  // Records with a single reference point are told from those with two points by their members, so
  // a new record type needs X and Y or the four coordinates X1 to Y2.
  if constexpr (requires { copy.X; }) {
    copy.X = OutputX(copy.X);
    copy.Y = OutputY(copy.Y);
    if constexpr (requires { copy.StartAngle; }) {
      const Real sweep = copy.EndAngle - copy.StartAngle;
      // Mirroring turns an angle a into 180 - a and swaps the ends: an arc from 0 to 90 becomes
      // one from 90 to 180. The new start is taken from the new end, so the sweep is kept. Circles
      // and empty sweeps are left alone, as normalising could confuse the two.
      if (OutputMirror && sweep != 0 && sweep != 360) {
        copy.EndAngle = NormaliseAngle(180 - copy.StartAngle);
        copy.StartAngle = NormaliseAngle(copy.EndAngle - sweep);
      }
    }
    if constexpr (std::is_same_v<T, Pad>)
      if (OutputMirror) copy.Rotation = std::fmod(360 - copy.Rotation, 360);
  } else {
    copy.X1 = OutputX(copy.X1);
    copy.Y1 = OutputY(copy.Y1);
    copy.X2 = OutputX(copy.X2);
    copy.Y2 = OutputY(copy.Y2);
  }
  return copy;
}

void PaintStringAtOutput(const PrimitiveHeader* record) {
  TextString copy = AtOutput<TextString>(record);
  if (OutputMirror) copy.Mirrored = !copy.Mirrored;
  // The box is worked out after moving and flipping, since the copy still carries the one of the
  // original.
  ComputeStringBox(copy);
  DrawString(&copy);
}

}  // namespace

void PaintAtOutput(const PrimitiveHeader* record) {
  const auto paint = [&]<typename T>(void (*draw)(const T*)) {
    const T copy = AtOutput<T>(record);
    draw(&copy);
  };
  switch (record->Kind) {
    case RecordKind::Track: return paint(DrawTrack);
    case RecordKind::Arc: return paint(DrawArc);
    case RecordKind::Fill: return paint(DrawFill);
    case RecordKind::Pad: return paint(DrawPad);
    case RecordKind::Via: return paint(DrawVia);
    case RecordKind::String: return PaintStringAtOutput(record);
    default: return;
  }
}

FilmPreview::FilmPreview() : scale_(GetZoomScale()), location_(GetLocationXY()), corner_{GetViewMinX(), GetViewMinY()} {
  ShowAtOutput = PaintAtOutput;
}

FilmPreview::~FilmPreview() {
  // The hook goes first, so it is no longer set when the old view is put back and redrawn.
  ShowAtOutput = nullptr;
  SetZoomScale(scale_);
  SetLocationX(location_.X);
  SetLocationY(location_.Y);
  PlaceView(corner_.X, corner_.Y);
  RedrawWholeView();
}

void FilmPreview::ShowSheet(Length sizeX, Length sizeY) {
  ZoomToRect(0, 0, sizeX, sizeY);
  if (BoardWindow* window = ViewWindow()) window->Validate();
  ResetDrawState();
  Canvas& canvas = DrawingCanvas();
  canvas.SetColour(0);
  canvas.Box(0, 0, canvas.Width(), canvas.Height());
}

}  // namespace kdx
