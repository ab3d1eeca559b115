// boards.h: small boards built in a line or two.
#pragma once

#include "boarddb/component.h"
#include "boarddb/constructors.h"
#include "boarddb/extents.h"
#include "boarddb/net.h"
#include "boarddb/pad.h"
#include "boarddb/settings.h"
#include "boarddb/text_string.h"
#include "boarddb/track.h"
#include "boarddb/via.h"
#include "boarddb/walks.h"
#include "common/progress.h"

namespace kdx {

// A board that is current while the object lives.
struct TestBoard {
  // Initialized before the constructor's body runs, so the board is there when the clearances are
  // set.
  Board* board = NewBoard();
  TestBoard() { SetClearancesOfEarlierFiles(); }  // 5 mil each: the places in the tests go by them
  ~TestBoard() {
    // The flag is global and would otherwise carry an aborted operation over into the next test.
    OperationAborted = false;
    FreeBoard(board);
  }
};

// Like the other Place functions, it fills an image on the stack and returns the record made from
// it. Fields that have no parameter keep the defaults of the type.
inline Track* PlaceTrack(Length x1, Length y1, Length x2, Length y2, int layer = TopLayer, Length width = Mil(10)) {
  Track image;
  image.X1 = x1;
  image.Y1 = y1;
  image.X2 = x2;
  image.Y2 = y2;
  image.Width = width;
  // Layers are stored in 16 bits, so the cast narrows the number.
  image.Layer = static_cast<std::int16_t>(layer);
  return NewTrackAndAdd(image);
}

inline Via* PlaceVia(Length x, Length y, Length diameter = Mil(50)) {
  Via image;
  image.X = x;
  image.Y = y;
  image.Diameter = diameter;
  return NewViaAndAdd(image);
}

inline Pad* PlacePad(Length x, Length y, Component* owner = nullptr, int layer = MultiLayer) {
  Pad image;
  image.X = x;
  image.Y = y;
  // The same 60 mil on top, middle and bottom; with the hole of 30 mil a ring of 15 mil is left
  // all round.
  image.TopSizeX = image.TopSizeY = image.MidSizeX = image.MidSizeY = image.BottomSizeX = image.BottomSizeY = Mil(60);
  image.HoleSize = Mil(30);
  image.Layer = static_cast<std::int16_t>(layer);
  Pad* pad = NewPad(image);
  AddOwnedPad(pad, owner);
  return pad;
}

inline TextString* PlaceString(Length x, Length y, const char* text, int layer = TopOverlayLayer, Real rotation = 0) {
  TextString image;
  image.X = x;
  image.Y = y;
  image.Text = text;
  image.Layer = static_cast<std::int16_t>(layer);
  image.Rotation = rotation;
  TextString* string = NewStringAndAdd(image);
  // The box is brought up to date on the finished record, not on the image.
  UpdateStringBox(string);
  return string;
}

// The angles are in degrees.
inline Arc* PlaceArc(Length x, Length y, Length radius, Real start, Real end, Length width, int layer = TopLayer) {
  Arc image;
  image.X = x;
  image.Y = y;
  image.Radius = radius;
  image.StartAngle = start;
  image.EndAngle = end;
  image.Width = width;
  image.Layer = static_cast<std::int16_t>(layer);
  return NewArcAndAdd(image);
}

inline Fill* PlaceFill(const WorldBox& box, int layer = TopLayer) {
  Fill image;
  image.X1 = box.X1;
  image.Y1 = box.Y1;
  image.X2 = box.X2;
  image.Y2 = box.Y2;
  image.Layer = static_cast<std::int16_t>(layer);
  return NewFillAndAdd(image);
}

// A rectangle.
inline Polygon* PlacePolygon(const WorldBox& box, int layer, bool hatched = false) {
  Polygon image;
  image.Layer = static_cast<std::int16_t>(layer);
  // Both hatch directions go together; without them the outline counts as a plain one.
  image.HorizontalHatch = image.VerticalHatch = hatched;
  const WorldPoint corners[] = {{box.X1, box.Y1}, {box.X2, box.Y1}, {box.X2, box.Y2}, {box.X1, box.Y2}};
  // Index of the last vertex. The outline is closed by repeating the first corner: vertex 4 takes
  // corner 4 % 4 = 0.
  image.LastVertex = 4;
  for (int vertex = 0; vertex <= 4; ++vertex) image.Vertices[vertex] = corners[vertex % 4];
  // Needs the vertices, and comes before the record is made so that the image is complete by then.
  ComputePolygonBox(&image);
  Polygon* polygon = NewPolygon(image);
  AddPolygon(polygon);
  return polygon;
}

inline Component* PlaceComponent(Length x, Length y, int pads) {
  Component image;
  image.X = x;
  image.Y = y;
  Component* component = NewComponentAndAdd(image);
  // The pads stand in a row to the right, the first on the component's own place: three pads lie
  // at x, x + 100 mil and x + 200 mil.
  for (int i = 0; i < pads; ++i) PlacePad(x + i * Mil(100), y, component);
  return component;
}

// Gives it a designator that shows, 100 mil above it, and its box.
inline Component* NameComponent(Component* component, std::string_view designator, int layer = TopOverlayLayer) {
  TextString text;
  text.X = component->X;
  text.Y = component->Y + Mil(100);
  text.Text = designator;
  text.Layer = static_cast<std::int16_t>(layer);
  // Must come before the next three calls, which work on the designator through the component.
  SetComponentDesignator(component, NewString(text));
  UpdateStringBox(component->Designator);
  ShowDesignator(component);
  // Last, when the designator has its box and is shown.
  ComputeComponentBox(component);
  return component;
}

// A net of these pads, connected one after the other.
inline Net* PlaceNet(std::string_view name, const std::vector<Pad*>& pads) {
  Net* net = NewNetAndAdd();
  SetNetName(net, name);
  NetNode* previous = nullptr;
  for (Pad* pad : pads) {
    // The pad's own link to the net and the node in the net's list are two separate records of the
    // same fact, and both are needed.
    SetNet(pad, net);
    NetNode* node = NewNode();
    SetNodePad(node, pad);
    SetNodeComponent(node, GetOwnerComponent(pad));
    // The node gets its pad and component before it is linked.
    LinkNode(node);
    // The first pad has no predecessor, so n pads make n - 1 connections; a single pad makes none,
    // and an empty list leaves a net without nodes.
    if (previous) {
      Connection* connection = NewConnection();
      SetConnectionNodeA(connection, previous);
      SetConnectionNodeB(connection, node);
      AddConnection(connection);
    }
    previous = node;
  }
  return net;
}

}  // namespace kdx
