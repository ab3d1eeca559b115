// sampler.h: a board with objects of every kind and look, and pictures of it without a window.
#pragma once

#include <gtest/gtest.h>

#include <algorithm>
#include <sstream>

#include "boarddb/extents.h"
#include "boarddb/flags.h"
#include "boarddb/text_string.h"
#include "support/boards.h"
#include "view/draw_state.h"
#include "view/layer_colours.h"
#include "view/painter.h"
#include "view/view_transform.h"

namespace kdx {

// Within (0, 0) to (3000 mil, 2000 mil).
struct Sampler : TestBoard {
  Component* component;

  Sampler() {
    MarkBoardReady();
    component = PlaceComponent(Mil(300), Mil(1000), 8);
    int i = 0;
    for (Pad* pad = FirstComponentPad(component); pad; pad = NextPad(pad), ++i) {
      // Shapes repeat after three pads and widths after four, so no two of the eight pads share
      // both. The fifth, with i = 4, gets shape 2, a width of 60 mil and a rotation of 180.
      pad->TopShape = pad->MidShape = pad->BottomShape = static_cast<std::int16_t>(1 + i % 3);
      pad->TopSizeX = Mil(60 + 10 * (i % 4));
      pad->BottomSizeY = Mil(80);
      pad->Rotation = 45 * i;
      pad->Name = std::to_string(i + 1);
      ShapeChanged(pad);
    }
    NameComponent(component, "U1");
    Component* other = PlaceComponent(Mil(1500), Mil(400), 4);
    ComputeComponentBox(other);
    Component* crossed = PlaceComponent(Mil(450), Mil(1300), 1);
    AddOwnedTrack(PlaceTrack(Mil(290), Mil(1130), Mil(450), Mil(1300), TopOverlayLayer), crossed);  // over a text of U1
    ComputeComponentBox(crossed);
    // Comes after AddOwnedTrack, so that the track is already a member when the members are
    // selected.
    SelectComponentWithMembers(crossed);
    PlaceNet("CLOCK", {FirstComponentPad(component), FirstComponentPad(other)});

    const Length y = Mil(1500);
    PlaceTrack(Mil(200), Mil(200), Mil(900), Mil(200), TopLayer, Mil(30));
    // From here on, things are placed plain, selected or with an error mark, so that a picture
    // holds these looks side by side.
    SelectPrimitive(PlaceTrack(Mil(200), Mil(300), Mil(900), Mil(600), BottomLayer, Mil(30)));
    SetFlag(PlaceTrack(Mil(950), Mil(300), Mil(950), Mil(900), TopLayer, Mil(20)), ErrorMarkFlag);
    PlaceVia(Mil(900), Mil(200));
    SelectPrimitive(PlaceVia(Mil(1100), Mil(200)));
    SetViaLayerPair(PlaceVia(Mil(1200), Mil(200)), 1, 2);
    SetFlag(PlaceVia(Mil(1300), Mil(200)), ErrorMarkFlag);
    // The three arcs differ in their angles: one ends at a fraction of a degree, one goes from 300
    // to 45 and so passes through 0, and one is a full circle.
    PlaceArc(Mil(400), y, Mil(150), 10, 89.7, Mil(40));
    SelectPrimitive(PlaceArc(Mil(800), y, Mil(150), 300, 45, Mil(20)));
    PlaceArc(Mil(1200), y, Mil(150), 0, 360, Mil(8));
    PlaceString(Mil(1500), y, "Board");
    SelectPrimitive(PlaceString(Mil(1900), y, "turned", BottomLayer, 30));
    SetFlag(PlaceString(Mil(2400), y, "wrong"), ErrorMarkFlag);
    PlaceFill({Mil(2000), Mil(200), Mil(2200), Mil(500)}, BottomLayer);
    SetFlag(PlaceFill({Mil(2300), Mil(200), Mil(2500), Mil(500)}, TopLayer), ErrorMarkFlag);
    PlacePad(Mil(2700), Mil(300), nullptr, TopLayer);
    SetFlag(PlacePad(Mil(2700), Mil(600)), ErrorMarkFlag);
    // Shown for the three pads below, which differ in their PlaneConnection, 1 to 3; the first
    // also has no hole.
    SetLayerVisible(FirstPlaneLayer, true);
    for (int i = 1; i <= 3; ++i) {
      Pad* onPlane = PlacePad(Mil(2500 + 90 * i), Mil(900));
      onPlane->PlaneConnection = static_cast<std::uint8_t>(i);
      if (i == 1) onPlane->HoleSize = 0;
    }
  }
};

// A canvas that shows a box of the current board.
struct Picture {
  // Must be declared before the scope, which is built from it and has to be destroyed first.
  Canvas canvas;
  CanvasScope scope;

  // Zooming changes the view of the current board, so a board must exist before its picture, and a
  // later picture replaces the view of an earlier one.
  explicit Picture(const WorldBox& box = {0, 0, Mil(3000), Mil(2000)}, int width = 600, int height = 400)
      : canvas(width, height), scope(canvas) {
    ZoomToRect(box.X1, box.Y1, box.X2, box.Y2);
  }

  void Clear() {
    canvas.SetMode(PixelMode::Copy);
    canvas.SetColour(GetLayerColour(BackgroundLayer));
    canvas.Box(0, 0, canvas.Width() - 1, canvas.Height() - 1);
  }
  void Paint() {
    Clear();
    PaintBoard();
  }
  void PaintPart(const PixelBox& part) {
    // The clip comes before Clear, so that only the part is wiped and the rest of the picture
    // stays as it was.
    canvas.SetClip(part);
    Clear();
    const WorldBox area = WorldBoxOfPixels(part);
    SetPaintRect(area.X1, area.Y1, area.X2, area.Y2);
    PaintBoard();
    canvas.ClearClip();
    // The clip and the paint rectangle outlive this call. Without putting both back to the whole
    // view, the next Paint would be confined to this part.
    SetPaintRect(GetViewMinX(), GetViewMinY(), GetViewMaxX(), GetViewMaxY());
  }
  std::vector<std::uint32_t> Pixels() const {
    // A copy, row by row from the top of the buffer, which later painting doesn't change.
    return {canvas.Data(), canvas.Data() + canvas.Width() * canvas.Height()};
  }
  // The first pixel that is another one than in `before`, for messages; empty when there is none.
  std::string Difference(const std::vector<std::uint32_t>& before) const {
    // `before` must come from a canvas of the same size, as its length alone bounds the
    // comparison. In a picture 600 pixels wide, index 1205 is reported as 5,2.
    const auto [now, then] = std::mismatch(canvas.Data(), canvas.Data() + before.size(), before.data());
    const auto at = int(then - before.data());
    if (at == int(before.size())) return "";
    std::ostringstream text;
    text << at % canvas.Width() << "," << at / canvas.Width() << ": " << std::hex << *now << " was " << *then;
    return text.str();
  }
  int CountOf(Colour colour) const {
    int count = 0;
    for (int y = 0; y < canvas.Height(); ++y)
      for (int x = 0; x < canvas.Width(); ++x) count += canvas.GetPixel(x, y) == colour;
    return count;
  }
};

}  // namespace kdx
