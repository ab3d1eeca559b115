// follow_copper.cpp: what the end of a step costs that changes one track of a net with 10,000 pads, on a board of
// 100,000 tracks.
#include "netlist/follow_copper.h"

#include <algorithm>
#include <array>
#include <vector>

#include "boarddb/connection.h"
#include "boarddb/constructors.h"
#include "boarddb/net.h"
#include "boarddb/pad.h"
#include "boarddb/recorders.h"
#include "boarddb/track.h"
#include "boarddb/undo.h"
#include "boarddb/walks.h"
#include "netlist/netlist_start.h"
#include "platform/event_loop.h"
#include "support/bench_board.h"
#include "support/measure.h"

using namespace kdx;

namespace {

// Rows and columns alike: 100 times 100 gives the 10,000 pads.
constexpr int side = 100;
// Pads of 30 mil at steps of 60 mil leave gaps of 30 mil, so no two pads touch and only the tracks
// join them.
constexpr Length pitch = Mil(60);

// Runs from the centre of one pad to that of the other. The track is on the board before it gets
// its net and its connection.
Track* PlaceTrack(Net* net, Connection* connection, const Pad* a, const Pad* b) {
  Track image;
  image.X1 = a->X;
  image.Y1 = a->Y;
  image.X2 = b->X;
  image.Y2 = b->Y;
  image.Width = Mil(8);
  image.Layer = TopLayer;
  Track* const track = NewTrackAndAdd(image);
  SetNet(track, net);
  SetCopperConnection(track, connection);
  return track;
}

// Rows of pads, each joined from left to right, and all rows at their left ends.
struct LargeNet {
  std::array<std::array<NetNode*, side>, side> Nodes;
  std::vector<Track*> Tracks;  // the last ones join the rows

  LargeNet() {
    Net* const net = NewNetAndAdd();
    SetNetName(net, "GND");
    // All pads and nodes come first, because Join takes the ends of its tracks from the pads of
    // the nodes.
    for (int row = 0; row < side; ++row)
      for (int column = 0; column < side; ++column) {
        Pad image;
        image.X = Mil(500) + column * pitch;
        image.Y = Mil(500) + row * pitch;
        image.TopSizeX = image.TopSizeY = image.MidSizeX = image.MidSizeY = image.BottomSizeX = image.BottomSizeY =
            Mil(30);
        image.Layer = MultiLayer;
        Pad* const pad = NewPad(image);
        AddPad(pad);
        SetNet(pad, net);
        NetNode* const node = Nodes[row][column] = NewNode();
        SetNodePad(node, pad);
        LinkNode(node);
      }
    // 100 rows of 99 tracks are 9,900, and the loop below adds 99 at the left edge. These 9,999
    // tracks join 10,000 pads without a loop, so taking any one away cuts the net in two.
    for (int row = 0; row < side; ++row)
      for (int column = 1; column < side; ++column) Join(net, Nodes[row][column - 1], Nodes[row][column]);
    // These have to stay last in Tracks: main finds the middle one by counting back from the end.
    for (int row = 1; row < side; ++row) Join(net, Nodes[row - 1][0], Nodes[row][0]);
  }
  // Makes a connection between two nodes with the track that routes it. The nodes are set before
  // the connection is added, and both nodes must have their pads by then.
  void Join(Net* net, NetNode* a, NetNode* b) {
    Connection* const connection = NewConnection();
    SetConnectionNodeA(connection, a);
    SetConnectionNodeB(connection, b);
    AddConnection(connection);
    MarkConnectionRouted(connection, 0);
    Tracks.push_back(PlaceTrack(net, connection, a->Pad, b->Pad));
  }
};

// The end of a step alone: the step itself is what it always was.
template <typename Change>
double EndOfStep(Change change) {
  // Only CompleteUndoGroup is timed. The change runs inside the open group, so what it records is
  // there when the group is closed.
  BeginUndoGroup("Change");
  change();
  return SecondsOf(CompleteUndoGroup);
}

void Widen(Track* track) {
  // Takes the new width and the old one, so it has to come before the field is set. Each call adds
  // 10 units, so repeated calls on one track are real changes each time.
  RecordWidthChange(RecordKind::Track, track, track->Width + 10, track->Width);
  SetShapeField(track, &Track::Width, track->Width + 10);
}

// As a drawing brings them: without a net, each joined to the one before it.
void DrawLines() {
  Track image;
  image.Y1 = image.Y2 = Mil(95000);
  image.Width = Mil(8);
  image.Layer = TopLayer;
  for (int i = 0; i < 5000; ++i) {
    image.X1 = Mil(1000 + 10 * i);
    image.X2 = Mil(1010 + 10 * i);
    AddTrackRecorded(NewTrack(image));
  }
}

void Delete(Track* track) {
  // Takes the track off the board but leaves the object in use, since BringBack puts the same
  // pointer back.
  RemoveTrack(track);
  RecordDeleted(RecordKind::Track, track);
}

void BringBack(Track* track) {
  // The counterpart of Delete, for a track that is off the board at that moment.
  AddTrack(track);
  RecordCreated(RecordKind::Track, track);
}

}  // namespace

int main(int argc, char** argv) {
  StartApplication(argc, argv);
  InitNetlist();
  // About 90,000 tracks, which the 9,999 of the large net bring to about 100,000.
  Board* const board = MakeBenchBoard(0.9);
  // Its constructor adds to the present board, so the board has to be there first.
  const LargeNet net;
  ForEachTrackInRect([](Track*) {}, 0, 0, 0, 0, TopLayer);  // it was painted: where all of it lies is known
  // One second, far above the limit of 5 ms, is only a start for the minimum.
  double first = 1;
  for (int i = 0; i < 20; ++i) {
    // Cleared before each run, so that all twenty count as a first change and not just the first
    // of them.
    net.Tracks[0]->Net->RoutesKnown = false;
    first = std::min(first, EndOfStep([&] { Widen(net.Tracks[0]); }));
  }

  std::vector<double> widened, deleted, broughtBack;
  // Steps of 97 through 9,999 tracks give 104 samples, the last at 9,991. As a row has 99 tracks,
  // they fall on different columns, and the last one is among those that join the rows.
  for (std::size_t i = 0; i < net.Tracks.size(); i += 97) {
    Track* const track = net.Tracks[i];
    // The three steps build on one another: the widened track is deleted, then brought back, so
    // the net is whole again for the next sample.
    widened.push_back(EndOfStep([=] { Widen(track); }));
    deleted.push_back(EndOfStep([=] { Delete(track); }));
    broughtBack.push_back(EndOfStep([=] { BringBack(track); }));
  }
  // Index 9,999 - 50 = 9,949. The joining tracks start at 9,900 with the one between rows 0 and 1,
  // so this one lies between rows 49 and 50 and leaves 5,000 pads on each side.
  Track* const middle = net.Tracks[net.Tracks.size() - side / 2];
  double halved = 1, joined = 1;
  for (int i = 0; i < 20; ++i) {
    // Each run cuts the net and the next line heals it, so every run starts from a whole net.
    halved = std::min(halved, EndOfStep([=] { Delete(middle); }));
    joined = std::min(joined, EndOfStep([=] { BringBack(middle); }));
  }
  // Takes a copy, which it may sort, and turns seconds into milliseconds. Of the 104 values it
  // gives the one at index 52, the upper of the two in the middle.
  const auto median = [](std::vector<double> values) {
    std::ranges::sort(values);
    return 1000 * values[values.size() / 2];
  };
  bool kept = Report("A track gets wider", median(widened), "ms", 5);
  kept &= Report("A track is deleted", median(deleted), "ms", 5);
  kept &= Report("It comes back", median(broughtBack), "ms", 5);
  kept &= Report("Two halves of the net are joined", 1000 * joined, "ms", 5);
  // Runs once, as the lines stay on the board afterwards.
  kept &= Report("5000 lines without a net are drawn at once", 1000 * EndOfStep(DrawLines), "ms", 200);
  // These look at all of its copper.
  kept &= Report("It is cut in two halves", 1000 * halved, "ms", 5);
  kept &= Report("The first change since the board was opened", 1000 * first, "ms", 5);
  kept &= Report("All nets, after a netlist was loaded or the board was routed", SecondsOf(FollowAllCopper), "s", 0.2);
  FreeBoard(board);
  return kept ? 0 : 1;
}
