// move_component.cpp: what a hand that moves a large component waits for on a large board.
#include "edit/move_component.h"

#include <vector>

#include "boarddb/component.h"
#include "boarddb/connection.h"
#include "boarddb/constructors.h"
#include "boarddb/extents.h"
#include "boarddb/net.h"
#include "boarddb/undo.h"
#include "common/options.h"
#include "support/bench_window.h"
#include "support/hand.h"
#include "support/measure.h"
#include "view/location.h"
#include "view/zoom.h"

using namespace kdx;

namespace {

// Times how a component of 200 pads follows a hand on a large board: moving, turning or mirroring,
// and taking it up and putting it back. PlaceLargeComponent puts it in the middle, and main
// repeats all three with the whole board in view and with the component filling it. Live clearance
// check and dragging of connected tracks are on, so their cost is part of every step.
constexpr int steps = 200;

// Ten rows of twenty pads, each with a track and a connection to a pad of its own net.
Component* PlaceLargeComponent(Length x, Length y) {
  Component image;
  image.X = x;
  image.Y = y;
  Component* component = NewComponentAndAdd(image);
  // Each pad takes the next net, so neighbours belong to different nets.
  Net* net = FirstNet();
  for (int i = 0; i < 200; ++i, AdvanceNet(net)) {
    Pad pad;
    // Pad 45 sits in column 5 of row 2, so 250 mil across and 100 mil up from the origin.
    pad.X = x + Mil(50) * (i % 20);
    pad.Y = y + Mil(50) * (i / 20);
    pad.TopSizeX = pad.TopSizeY = Mil(25);
    pad.Layer = TopLayer;
    Pad* const added = NewPad(pad);
    AddOwnedPad(added, component);
    SetNet(added, net);
    NetNode* const node = NewNode();
    SetNodePad(node, added);
    SetNodeComponent(node, component);
    LinkNode(node);
    Connection* const connection = NewConnection();
    // Joins the first two nodes of the net. The new node is linked before this, so that it is
    // among the net's nodes.
    SetConnectionNodeA(connection, FirstNetNode(net));
    SetConnectionNodeB(connection, NextNode(FirstNetNode(net)));
    AddConnection(connection);
    Track track;
    track.X1 = pad.X;
    track.Y1 = pad.Y;
    track.X2 = pad.X + Mil(300);
    track.Y2 = pad.Y;
    track.Width = Mil(8);
    NewTrackAndAdd(track);
  }
  // Has to wait for the last pad, since main zooms to this box.
  ComputeComponentBox(component);
  return component;
}

}  // namespace

int main(int argc, char** argv) {
  BoardWindow* const window = OpenBenchWindow(argc, argv);
  Options->LiveClearanceCheck = true;
  Options->DragTracksMode = DragConnectedTracks;
  SetSnapGrid(Mil(1));
  const WorldBox area = CurrentBoard->BoardArea;
  // Halving before adding keeps the sum from overflowing on large coordinates.
  Component* const component = PlaceLargeComponent(area.X1 / 2 + area.X2 / 2, area.Y1 / 2 + area.Y2 / 2);
  // Begins after the component is placed, so that only the moves are recorded.
  const ValueScope recording(UndoRecordingOn, true);

  bool kept = true;
  for (const bool whole : {true, false}) {
    std::printf("%s\n", whole ? "The whole board in sight" : "The component fills the view");
    std::vector<InputEvent> moves, turns;
    for (int i = 1; i <= steps; ++i) {
      moves.push_back(MouseMove(600 + 3 * i, 300 + i));
      // Space and X in turn, beginning with Space.
      turns.push_back(KeyStroke(i % 2 ? int{KeySpace} : 'X'));
    }
    const auto move = [&] {
      // Both views start from the whole board, whatever the run before left.
      ZoomToBoard();
      if (!whole) ZoomToArea(component->BoxX1, component->BoxY1, component->BoxX2, component->BoxY2);
      SetLocationAndScroll(component->X, component->Y);
      MoveComponent(component);
    };
    kept &= Report("a step with a component of 200 pads", MillisecondsOfSteps(*window, moves, move), "ms", 10);
    kept &= Report("turning or mirroring it", MillisecondsOfSteps(*window, turns, move), "ms", 10);
    const std::clock_t start = std::clock();
    // Without events there are no steps to time, so the clock around the call counts instead:
    // processor time, with the zooming included.
    MillisecondsOfSteps(*window, {}, move);
    kept &= Report("taking it up and putting it back", 1e3 * double(std::clock() - start) / CLOCKS_PER_SEC, "ms", 300);
  }
  return kept ? 0 : 1;
}
