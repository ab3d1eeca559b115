// poured_board.cpp: a board of small chips in rows, with its ground poured on both sides.
#include "support/poured_board.h"

#include <string>

#include "boarddb/component.h"
#include "boarddb/constructors.h"
#include "boarddb/extents.h"
#include "boarddb/lookups.h"
#include "boarddb/net.h"
#include "boarddb/polygon.h"
#include "boarddb/text_string.h"
#include "boarddb/track.h"
#include "boarddb/walks.h"
#include "netlist/net_topology.h"

namespace kdx {

namespace {

// Builds a board of chips on a regular grid, joins neighbours by nets and tracks, and prepares a
// ground polygon for it. The helpers fill in an image and hand it to a constructor that names no
// board, so NewBoard has to come before them. MakeGroundPlane finds the net GND and the board's
// area as MakeGroundedBoard left them, so it is called afterwards, while that board is current.
constexpr Length pitch = Mil(500), firstPlace = Mil(1000);

Track* AddLine(Length x1, Length y1, Length x2, Length y2, Length width, int layer) {
  Track image;
  image.X1 = x1;
  image.Y1 = y1;
  image.X2 = x2;
  image.Y2 = y2;
  image.Width = width;
  image.Layer = static_cast<std::int16_t>(layer);
  return NewTrackAndAdd(image);
}

Net* AddNet(const std::string& name) {
  Net* net = NewNetAndAdd();
  SetNetName(net, name);
  return net;
}

Component* AddChip(int number, Length x, Length y) {
  Component image;
  image.X = x;
  image.Y = y;
  image.Layer = TopLayer;
  Component* chip = NewComponentAndAdd(image);
  SetComponentPattern(chip, "SO14");
  TextString text;
  text.X = x;
  text.Y = y + Mil(180);
  text.Layer = TopOverlayLayer;
  text.Text = "U" + std::to_string(number);
  SetComponentDesignator(chip, NewString(text));
  UpdateStringBox(chip->Designator);
  return chip;
}

void AddPin(Component* chip, int pin, Length x, Length y, Net* net) {
  Pad image;
  image.X = x;
  image.Y = y;
  image.TopSizeX = Mil(60);
  image.TopSizeY = Mil(24);
  image.TopShape = RectangularShape;
  image.HoleSize = 0;
  image.Layer = TopLayer;
  image.Name = std::to_string(pin);
  Pad* pad = NewPad(image);
  AddOwnedPad(pad, chip);
  SetNet(pad, net);
  // LinkNode gets nothing but the node, so the pad has its net, and the node its pad and chip,
  // before it is called.
  NetNode* node = NewNode();
  SetNodePad(node, pad);
  SetNodeComponent(node, chip);
  LinkNode(node);
}

}  // namespace

Board* MakeGroundedBoard(int columns, int rows) {
  Board* board = NewBoard();
  Net* ground = AddNet("GND");
  for (int row = 0; row < rows; ++row) {
    // The two nets that come from the left neighbour. Each chip makes two for its right side,
    // which become these for the next chip. The nets at both ends of a row have a single pin.
    // Names stay unique: row 1 starts with E2 and E3, chip 1 makes S2 and S3, chip 2 makes S4 and
    // S5.
    Net* before[2] = {AddNet("E" + std::to_string(2 * row)), AddNet("E" + std::to_string(2 * row + 1))};
    for (int column = 0; column < columns; ++column) {
      const int number = row * columns + column + 1;
      const Length x = firstPlace + column * pitch, y = firstPlace + row * pitch;
      Component* chip = AddChip(number, x, y);
      Net* after[2];
      for (int line = 0; line < 2; ++line) after[line] = AddNet("S" + std::to_string(2 * number + line));
      for (int pin = 1; pin <= 14; ++pin) {
        const bool isLeft = pin < 8;
        const int line = isLeft ? pin - 1 : 14 - pin;
        AddPin(chip, pin, x + (isLeft ? -Mil(100) : Mil(100)), y + Mil(150 - 50 * line),
               line > 1 ? ground : (isLeft ? before : after)[line]);
      }
      // Chip 2 gets tracks to chip 1, but chip 3 none to chip 2. The first column has no neighbour
      // on the left. Each track spans the 300 mil between the facing pads.
      for (int line = 0; line < 2 && column > 0 && number % 2 == 0; ++line) {
        const Length height = y + Mil(150 - 50 * line);
        SetNet(AddLine(x - pitch + Mil(100), height, x - Mil(100), height, Mil(8), TopLayer), before[line]);
      }
      ComputeComponentBox(chip);
      for (int line = 0; line < 2; ++line) before[line] = after[line];
    }
  }
  // The edge runs half a pitch outside the outer chip centres: with 100 columns these lie from
  // 1000 to 50500 mil, and the edge from 750 to 50750.
  const WorldBox edge{firstPlace - Mil(250), firstPlace - Mil(250), firstPlace + columns * pitch - Mil(250),
                      firstPlace + rows * pitch - Mil(250)};
  for (const Length y : {edge.Y1, edge.Y2}) AddLine(edge.X1, y, edge.X2, y, Mil(10), KeepOutLayer);
  for (const Length x : {edge.X1, edge.X2}) AddLine(x, edge.Y1, x, edge.Y2, Mil(10), KeepOutLayer);
  // Extents and net order are worked out last, when every pad and track is in place.
  ComputeBoardExtents();
  ForEachNet(OrderNetConnections);
  return board;
}

Polygon* MakeGroundPlane(int layer) {
  Polygon image;
  image.Layer = static_cast<std::int16_t>(layer);
  image.Net = FindNetByName("GND");
  image.PourOverSameNet = true;
  image.Grid = Mil(18);
  // Wider than the grid of 18 mil, so that neighbouring tracks overlap by 2 and leave no gap.
  image.TrackWidth = Mil(20);
  const WorldBox box = GrowBox(CurrentBoard->BoardArea, -Mil(30));
  const WorldPoint corners[] = {{box.X1, box.Y1}, {box.X2, box.Y1}, {box.X2, box.Y2}, {box.X1, box.Y2}};
  // An index, not a count: vertex 4 repeats corner 0 and so closes the outline.
  image.LastVertex = 4;
  for (int vertex = 0; vertex <= 4; ++vertex) image.Vertices[vertex] = corners[vertex % 4];
  ComputePolygonBox(&image);
  return NewPolygon(image);
}

}  // namespace kdx
