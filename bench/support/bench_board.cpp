// bench_board.cpp: the board that all measurements are made on.
#include "support/bench_board.h"

#include <cmath>
#include <string>
#include <vector>

#include "boarddb/component.h"
#include "boarddb/connection.h"
#include "boarddb/constructors.h"
#include "boarddb/extents.h"
#include "boarddb/net.h"

namespace kdx {

namespace {

// A board of any scale is made from equal parts: components in a square field, nets that join four
// neighbours, and a short zigzag of tracks at each pad. MakeBenchBoard collects components until
// it has four, then hands MakeNet the pads at the same position in each. MakeNet links the pads
// into a chain and has MakeTracks draw the copper. Nothing is random, so equal scales give equal
// boards.
constexpr int padsPerComponent = 20, padsPerNet = 4, tracksPerPad = 5;
// Room for a component with its tracks: these reach from 25 mil left of its origin to 935 mil
// right, and from 125 mil below to 425 mil above, so neighbours stay apart.
constexpr Length cellWidth = Mil(1200), cellHeight = Mil(800);

std::string Named(const char* prefix, int number) { return std::string(prefix).append(std::to_string(number)); }

// The string is not added to the board here; the caller hands it to a component as its designator
// or comment.
TextString* MakeText(const std::string& text, Length x, Length y) {
  TextString image;
  image.Text = text;
  image.X = x;
  image.Y = y;
  image.Layer = TopOverlayLayer;
  TextString* string = NewString(image);
  UpdateStringBox(string);
  return string;
}

// Two rows of ten pads; their tracks leave them to the outside.
Component* MakeComponent(int number, Length x, Length y) {
  Component image;
  image.X = x;
  image.Y = y;
  image.Layer = TopLayer;
  image.ShowDesignator = true;
  Component* component = NewComponentAndAdd(image);
  SetComponentPattern(component, "DIP20");
  SetComponentDesignator(component, MakeText(Named("U", number), x, y + Mil(100)));
  SetComponentComment(component, MakeText("74LS244", x, y + Mil(200)));
  Pad pad;
  pad.TopSizeX = pad.TopSizeY = pad.MidSizeX = pad.MidSizeY = pad.BottomSizeX = pad.BottomSizeY = Mil(50);
  pad.HoleSize = Mil(28);
  pad.Layer = MultiLayer;
  for (int i = padsPerComponent; i >= 1; --i) {
    // Pads 1 to 10 lie on the component's own Y and 11 to 20 lie 300 mil above, so pad 11 is right
    // above pad 1.
    pad.X = x + Mil(100) * ((i - 1) % 10);
    pad.Y = i <= 10 ? y : y + Mil(300);
    pad.Name = std::to_string(i);
    AddOwnedPad(NewPad(pad), component);
  }
  ComputeComponentBox(component);
  return component;
}

void MakeTracks(const Pad* pad, Net* net, Connection* connection, bool isLowerRow) {
  const Length step = isLowerRow ? -Mil(30) : Mil(30);
  // In steps of 30 mil: 60 out, 30 right, 30 out, 30 back, 30 out, ending 120 mil from the pad.
  // The bend leaves 40 mil to the next pad, which is 100 mil away, so nets do not touch.
  constexpr WorldPoint corners[tracksPerPad + 1] = {{0, 0}, {0, 2}, {1, 2}, {1, 3}, {0, 3}, {0, 4}};
  Track image;
  image.Width = Mil(10);
  for (int i = 0; i < tracksPerPad; ++i) {
    image.X1 = pad->X + corners[i].X * Mil(30);
    image.Y1 = pad->Y + corners[i].Y * step;
    image.X2 = pad->X + corners[i + 1].X * Mil(30);
    image.Y2 = pad->Y + corners[i + 1].Y * step;
    Track* track = NewTrack(image);
    track->Net = net;
    track->Connection = connection;
    AddTrack(track);
  }
}

void MakeNet(int number, const std::vector<Pad*>& pads) {
  Net* net = NewNetAndAdd();
  SetNetName(net, Named("N", number));
  NetNode* previous = nullptr;
  for (Pad* pad : pads) {
    SetNet(pad, net);
    NetNode* node = NewNode();
    node->Pad = pad;
    node->Component = pad->Owner;
    LinkNode(node);
    // Stays null for the first pad, whose tracks belong to no connection. Four pads thus give
    // three connections.
    Connection* connection = nullptr;
    if (previous) {
      connection = NewConnection();
      connection->NodeA = previous;
      connection->NodeB = node;
      AddConnection(connection);
    }
    // Pads of the lower row share their component's Y, and this tells MakeTracks to lead their
    // tracks downwards.
    MakeTracks(pad, net, connection, pad->Y == pad->Owner->Y);
    previous = node;
  }
}

}  // namespace

Board* MakeBenchBoard(double scale) {
  Board* board = NewBoard();
  if (!board) return nullptr;
  const int components = static_cast<int>(std::lround(1000 * scale));
  // Chosen to make the field about square: 1,000 components give 26 columns and 39 rows, 31,200
  // mil each way.
  const int columns = static_cast<int>(std::ceil(std::sqrt(components * double(cellHeight) / cellWidth)));
  std::vector<Component*> row;  // neighbours share nets
  for (int i = 0; i < components; ++i) {
    row.push_back(MakeComponent(i + 1, Mil(1000) + i % columns * cellWidth, Mil(1000) + i / columns * cellHeight));
    // Nets are made only for full groups of four; when the number of components is no multiple of
    // four, the last ones keep pads without nets or tracks.
    if (row.size() < padsPerNet) continue;
    std::vector<Pad*> next;
    for (Component* component : row) next.push_back(component->Pads);
    for (int pad = 0; pad < padsPerComponent; ++pad) {
      // i is the last of its group: 3 gives nets 1 to 20, and 7 gives 21 to 40.
      MakeNet(i / padsPerNet * padsPerComponent + pad + 1, next);
      // By reference, so that all four pointers move on together and the next net again joins pads
      // of the same position.
      for (Pad*& each : next) each = NextPad(each);
    }
    row.clear();
  }
  ComputeBoardExtents();
  return board;
}

}  // namespace kdx
