// poured_board.cpp: what a person waits for whose ground is poured on both sides, with 5,000 pads on it and with
// 10,000. How long the program hears nobody meanwhile counts, too.
#include "support/poured_board.h"

#include <cstdio>
#include <cstring>
#include <utility>
#include <vector>

#include "boarddb/connection.h"
#include "boarddb/constructors.h"
#include "boarddb/lookups.h"
#include "boarddb/net.h"
#include "boarddb/polygon.h"
#include "boarddb/recorders.h"
#include "boarddb/settings.h"
#include "boarddb/track.h"
#include "boarddb/undo.h"
#include "boarddb/via.h"
#include "boarddb/walks.h"
#include "clearance/touch_search.h"
#include "common/options.h"
#include "edit/clipboard_commands.h"
#include "edit/move_component.h"
#include "edit/select_commands.h"
#include "netlist/netlist_start.h"
#include "platform/event_loop.h"
#include "pour/pour.h"
#include "router/auto_route.h"
#include "router/commands/route_commands.h"
#include "router/route_run.h"
#include "support/bench_window.h"
#include "support/hand.h"
#include "support/measure.h"
#include "support/waits.h"
#include "view/location.h"
#include "view/view_transform.h"
#include "view/zoom.h"

using namespace kdx;

namespace {

// Times what a person waits for on a board with ground poured on both sides, at 16 and at 32 rows.
// One Measurement builds a board and runs its stages on it in a fixed order: Pour sets top_, which
// Edit and MovePolygon need, and the later stages work on the copper it laid. They share one undo
// history, so a stage that takes work back must undo just as many steps as it made. Take passes
// each piece of work to waits_, and main merges three runs of each size before it reports them
// side by side.
Net* Ground() { return FindNetByName("GND"); }

// As after a command: what follows from it, then its picture.
void EndStep() {
  CompleteLastStep();
  RepaintWindows();
}
void UndoStep() {
  Undo();
  RepaintWindows();
}
void RedoStep() {
  Redo();
  RepaintWindows();
}

// Owns its board from the constructor to the destructor. In main it is a temporary, so the board
// is freed at the end of the statement, before the next one is built. One object serves one Run,
// which moves the waits out.
class Measurement {
 public:
  Measurement(BoardWindow& window, int rows) : window_(window) {
    board_ = MakeGroundedBoard(32, rows);
    MarkBoardReady();
    SetBoardWindow(window.GetNumber());
    ZoomToBoard();
  }
  ~Measurement() { FreeBoard(board_); }

  Waits Run();

 private:
  void Take(const char* what, double limit, FunctionRef<void()> work) { waits_.Take(what, limit, work); }
  // An attempt that changed nothing must not reach Undo, which could then take back an earlier
  // step, such as the pour.
  void TakeBack() {
    CompleteUndoGroup();
    if (HasStepChanges()) Undo();
  }

  void Pour();
  void Trace();
  void Route();
  void Edit();
  void EditLines();
  void MovePolygon();
  void ChangeAll();
  void TakeWhole(const char* what, FunctionRef<void()> command);

  BoardWindow& window_;
  Board* board_;
  Polygon* top_ = nullptr;
  Waits waits_;
};

// Both planes go into one undo group, which stays open over the loop and is closed in a piece of
// work timed by itself. The bottom is poured first; only the top one has its dead copper removed.
void Measurement::Pour() {
  top_ = MakeGroundPlane(TopLayer);
  top_->RemoveDeadCopper = true;
  Polygon* const bottom = MakeGroundPlane(BottomLayer);
  BeginUndoGroup("Pour");
  for (Polygon* polygon : {bottom, top_}) {
    AddPolygonRecorded(polygon);
    Take(polygon == top_ ? "pour the ground, without dead copper" : "pour the other side", 10,
         [=] { PourPolygon(polygon); });
  }
  Take("  the end of that step", 2, [] {
    CompleteUndoGroup();
    RepaintWindows();
  });
}

// Probes at the first pad of the ground, so that net needs a node with a pad. Deselecting is part
// of the time, and leaves the second probe the same start as the first.
void Measurement::Trace() {
  const Pad* const pad = Ground()->Nodes->Pad;
  for (const bool follow : {false, true})
    Take(follow ? "select the physical net" : "select a physical connection", 2, [=] {
      const TouchModes modes{.FollowContacts = follow, .DrawTouched = false};
      DeselectTouched(ProbePoint(pad->X, pad->Y, TopLayer, modes));
    });
}

void Measurement::Route() {
  GetRouterSettings().ResultsFileName.clear();
  GetRouterSettings().LogFileName.clear();
  Connection* open = nullptr;
  // The last match wins. The board must have an unrouted connection outside the ground, since the
  // steps below use it unchecked.
  ForEachConnection([&](Connection* connection) {
    if (GetConnectionNet(connection) != Ground() && !IsConnectionRouted(connection)) open = connection;
  });
  BeginUndoGroup("Route");
  Take("route a connection", 0.3, [&] { RouteOneConnection(open); });
  // Opens the connection again, so that the second way of routing starts from the same board as
  // the first.
  TakeBack();
  BeginUndoGroup("Route");
  routeRun.Filter = {.Net = GetConnectionNet(open)};
  Take("route a net of two pins", 0.3, [] {
    const UndoRecordingScope recording;
    AutoRouteAll();
  });
  // The filter is shared state: left as it is, it would narrow later routing to this one net. The
  // check on the next line has to come before TakeBack, which takes the tracks away again.
  routeRun.Filter = {};
  if (!IsConnectionRouted(open)) std::puts("  it found no way");
  TakeBack();
}

// At places all over the pour, one step for each.
void Measurement::EditLines() {
  constexpr int places = 10;
  std::vector<Track*> all, lines;
  ForEachTrack([&](Track* track) {
    if (track->Polygon) all.push_back(track);
  });
  // Dividing first keeps the index in range: 1,234 lines give a stride of 123 and the places 0,
  // 123 and so on to 1,107. It takes at least ten lines, as fewer give a stride of 0.
  for (int place = 0; place < places; ++place) lines.push_back(all[all.size() / places * place]);
  const auto take = [&](const char* what, FunctionRef<void(Track*)> change) {
    // Allows 50 ms for each step, so half a second for the ten.
    Take(what, places * 0.05, [&] {
      for (Track* line : lines) {
        BeginUndoGroup("Change");
        change(line);
        CompleteUndoGroup();
      }
    });
  };
  take("put 10 vias on the ground", [](Track* line) {
    Via via;
    via.X = line->X1;
    via.Y = line->Y1;
    via.Diameter = Mil(30);
    Via* const added = NewVia(via);
    AddViaRecorded(added);
    SetNet(added, line->Net);
  });
  // The track is taken off the board but not freed, because Undo has to bring this very record
  // back.
  take("delete 10 of its lines", [](Track* line) {
    RemoveTrack(line);
    RecordDeleted(RecordKind::Track, line);
  });
  // Ten vias and ten deletions make twenty steps. One Undo more would reach into the widening done
  // before them.
  Take("undo all that", 2 * places * 0.05, [] {
    for (int step = 0; step < 2 * places; ++step) Undo();
  });
}

void Measurement::Edit() {
  Track* poured = nullptr;
  ForEachTrack([&](Track* track) {
    if (track->Polygon == top_) poured = track;
  });
  // Each call adds 10 to the width that the line has by then. The record comes first, as it reads
  // the old width from the track.
  const auto widen = [=] {
    BeginUndoGroup("Change");
    RecordWidthChange(RecordKind::Track, poured, poured->Width + 10, poured->Width);
    SetShapeField(poured, &Track::Width, poured->Width + 10);
    CompleteUndoGroup();
  };
  // Leaves it to the first edit to find the routes of the ground anew, while the next one shows
  // the cost without that.
  Ground()->RoutesKnown = false;
  Take("the first edit of the ground", 0.05, widen);
  Take("the next", 0.05, widen);
  Take("undo", 0.05, Undo);
  EditLines();
  Component* const chip = FirstComponent();
  const std::vector<InputEvent> place{MouseMove(700, 500), MouseClick(700, 500)};
  // Each pass is a step of its own, and the Undo after the loop takes back the second only.
  for (const char* what : {"take a chip up, and put it elsewhere", "the same again"})
    Take(what, 0.1, [&] {
      BeginUndoGroup("Move");
      SetLocationAndScroll(chip->X, chip->Y);
      MillisecondsOfSteps(window_, place, [=] { MoveComponent(chip); });
      CompleteUndoGroup();
    });
  Take("undo", 0.05, Undo);
  std::vector<InputEvent> way;
  // Twenty moves of 5 pixels, from 705 to 800; the click at 800 then puts the chip down.
  for (int x = 1; x <= 20; ++x) way.push_back(MouseMove(700 + 5 * x, 500));
  way.push_back(MouseClick(800, 500));
  Take("drag it with its tracks by 20 steps", 20 * 0.05, [&] {
    const UndoRecordingScope recording;
    SetLocationAndScroll(chip->X, chip->Y);
    MillisecondsOfSteps(window_, way, [=] { MoveComponent(chip); });
    CompleteLastStep();
  });
  Take("undo", 0.05, Undo);
}

// Pours a second plane in place of top_, as a move of the polygon would. The undo matters beyond
// its timing: it puts top_ back on the board.
void Measurement::MovePolygon() {
  BeginUndoGroup("Move Polygon");
  Polygon* const moved = MakeGroundPlane(TopLayer);
  moved->RemoveDeadCopper = true;
  Take("move the polygon", 10, [&] {
    PourPolygon(moved, top_);
    EndStep();
  });
  Take("  undo", 1, UndoStep);
}

// With all that it leads to: the end of the step, the picture, the way back, and the way there once more.
void Measurement::TakeWhole(const char* what, FunctionRef<void()> command) {
  // Four steps, of which the last is not timed: do, undo, redo, undo. The command after it thus
  // finds the board as this one did.
  Take(what, 2, [&] {
    command();
    EndStep();
  });
  Take("  undo", 1, UndoStep);
  Take("  redo", 1, RedoStep);
  UndoStep();
}

// Room for a second board of this size beside the first one.
void Measurement::ChangeAll() {
  const WorldBox board = CurrentBoard->BoardArea;
  const Length width = board.X2 - board.X1;
  // The view reaches 500 mil plus a board's width past the right edge. The second board starts 300
  // mil past that edge, so 200 mil stay free beside it. Zoom before turning places into pixels, or
  // the clicks land elsewhere.
  ZoomToArea(board.X1, board.Y1, board.X2 + width + Mil(500), board.Y2);
  const Pixel from = WorldToScreenPoint(board.X1, board.Y1), to = WorldToScreenPoint(board.X2 + Mil(300), board.Y1);
  const InputEvent takeUp = MouseClick(from.x, from.y), putDown = MouseClick(to.x, to.y);
  // Keeps the events by value, as the returned function outlives the parameter. The function
  // itself lives until the end of the statement, which is long enough for Take and TakeWhole to
  // call it.
  const auto byHand = [this](std::vector<InputEvent> events, void (*command)()) {
    return [=, this] { MillisecondsOfSteps(window_, events, command); };
  };
  Take("select the whole board", 1, [] {
    SelectAllCommand();
    EndStep();
  });
  TakeWhole("mirror it", FlipSelectionCommand);
  TakeWhole("move it", byHand({takeUp, putDown}, MoveSelectionCommand));
  // Copying leaves the board alone, so there is nothing to undo. It has to precede the paste,
  // which puts down what it copied.
  Take("copy it", 1, byHand({takeUp}, CopySelectionCommand));
  TakeWhole("paste it beside itself", byHand({putDown}, PasteCommand));
  TakeWhole("delete it", ClearSelectionCommand);
}

Waits Measurement::Run() {
  Pour();
  Trace();
  Route();
  Edit();
  MovePolygon();
  ChangeAll();
  return std::move(waits_);
}

// What memory alone adds: the tracks of the smaller board fit into the last cache of most processors, twice as many
// don't. To copy them takes more than twice as long, and so does all that touches each of them.
void ReportMemoryAlone() {
  // Swapping makes each round copy from what the last one wrote. Cost in step with size would give
  // a growth of 2; whatever lies above that comes from memory.
  const auto secondsToCopy = [](std::size_t tracks) {
    std::vector<char> from(tracks * sizeof(Track), 1), to(from.size());
    return BestOf(50, [&] {
      std::memcpy(to.data(), from.data(), from.size());
      std::swap(from, to);
    });
  };
  constexpr std::size_t poured = 65'000;
  const double growth = secondsToCopy(2 * poured) / secondsToCopy(poured);
  std::printf("for comparison, to copy the bytes of the tracks: twice the board %.4g times\n", growth);
}

}  // namespace

int main(int argc, char** argv) {
  BoardWindow* const window = OpenBenchWindow(argc, argv);
  InitNetlist();
  Options->LiveClearanceCheck = true;
  const HeldInput held;
  Waits once, twice;
  // The sizes take turns, so that a slow spell of the machine is less likely to strike only one of
  // them.
  for (int run = 0; run < 3; ++run) {
    once.KeepShorter(Measurement(*window, 16).Run());
    twice.KeepShorter(Measurement(*window, 32).Run());
  }
  ReportMemoryAlone();
  return Waits::Report(once, twice) ? 0 : 1;
}
