// poured_board.cpp: what a person waits for whose ground is poured on both sides, with 5,000 pads on it and with
// 10,000. How long the program hears nobody meanwhile counts, too.
#include "support/poured_board.h"

#include <algorithm>
#include <ctime>
#include <vector>

#include "boarddb/connection.h"
#include "boarddb/lookups.h"
#include "boarddb/net.h"
#include "boarddb/polygon.h"
#include "boarddb/recorders.h"
#include "boarddb/settings.h"
#include "boarddb/track.h"
#include "boarddb/undo.h"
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
#include "view/location.h"
#include "view/zoom.h"

using namespace kdx;

namespace {

Net* Ground() { return FindNetByName("GND"); }

struct Figure {
  const char* What;
  double Limit;                     // seconds
  double Seconds = 0, Silence = 0;  // of processor time
};

double ProcessorTime() { return double(std::clock()) / CLOCKS_PER_SEC; }

// Lets the program hear the clock in place of a person, and notes how long it did not.
double LongestSilence(FunctionRef<void()> work) {
  double longest = 0, last = ProcessorTime();
  const auto note = [&] {
    const double now = ProcessorTime();
    longest = std::max(longest, now - last);
    last = now;
  };
  const int timer = StartTimer(0, note);
  work();
  note();
  StopTimer(timer);
  return longest;
}

class Measurement {
 public:
  Measurement(BoardWindow& window, int rows) : window_(window) {
    board_ = MakeGroundedBoard(32, rows);
    MarkBoardReady();
    SetBoardWindow(window.GetNumber());
    ZoomToBoard();
  }
  ~Measurement() { FreeBoard(board_); }

  std::vector<Figure> Run();

 private:
  void Take(const char* what, double limit, FunctionRef<void()> work) {
    Figure figure{what, limit};
    const double start = ProcessorTime();
    figure.Silence = LongestSilence(work);
    figure.Seconds = ProcessorTime() - start;
    figures_.push_back(figure);
  }
  void TakeBack() {
    CompleteUndoGroup();
    if (HasStepChanges()) Undo();
  }

  void Pour();
  void Trace();
  void Route();
  void Edit();
  void MoveAll();

  BoardWindow& window_;
  Board* board_;
  Polygon* top_ = nullptr;
  std::vector<Figure> figures_;
};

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
  Take("  the end of that step", 2, CompleteUndoGroup);
}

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
  ForEachConnection([&](Connection* connection) {
    if (GetConnectionNet(connection) != Ground() && !IsConnectionRouted(connection)) open = connection;
  });
  BeginUndoGroup("Route");
  Take("route a connection", 0.3, [&] { RouteOneConnection(open); });
  TakeBack();
  BeginUndoGroup("Route");
  routeRun.Filter = {.Net = GetConnectionNet(open)};
  Take("route a net of two pins", 0.3, [] {
    const UndoRecordingScope recording;
    AutoRouteAll();
  });
  routeRun.Filter = {};
  if (!IsConnectionRouted(open)) std::puts("  it found no way");
  TakeBack();
}

void Measurement::Edit() {
  Track* poured = nullptr;
  ForEachTrack([&](Track* track) {
    if (track->Polygon == top_) poured = track;
  });
  const auto widen = [=] {
    BeginUndoGroup("Change");
    RecordWidthChange(RecordKind::Track, poured, poured->Width + 10, poured->Width);
    SetShapeField(poured, &Track::Width, poured->Width + 10);
    CompleteUndoGroup();
  };
  Ground()->RoutesKnown = false;
  Take("the first edit of the ground", 0.05, widen);
  Take("the next", 0.05, widen);
  Take("undo", 0.05, Undo);
  Component* const chip = FirstComponent();
  const std::vector<InputEvent> place{MouseMove(700, 500), MouseClick(700, 500)};
  for (const char* what : {"take a chip up, and put it elsewhere", "the same again"})
    Take(what, 0.1, [&] {
      BeginUndoGroup("Move");
      SetLocationAndScroll(chip->X, chip->Y);
      MillisecondsOfSteps(window_, place, [=] { MoveComponent(chip); });
      CompleteUndoGroup();
    });
  Take("undo", 0.05, Undo);
}

void Measurement::MoveAll() {
  BeginUndoGroup("Move Polygon");
  Polygon* const moved = MakeGroundPlane(TopLayer);
  moved->RemoveDeadCopper = true;
  Take("move the polygon", 10, [&] {
    PourPolygon(moved, top_);
    CompleteUndoGroup();
  });
  Take("undo", 1, Undo);
  BeginUndoGroup("Select All");
  SelectAllCommand();
  CompleteUndoGroup();
  BeginUndoGroup("Flip");
  Take("mirror the whole board", 2, [] {
    FlipSelectionCommand();
    CompleteUndoGroup();
  });
  Take("undo", 1, Undo);
}

std::vector<Figure> Measurement::Run() {
  Pour();
  Trace();
  Route();
  Edit();
  MoveAll();
  return std::move(figures_);
}

}  // namespace

int main(int argc, char** argv) {
  BoardWindow* const window = OpenBenchWindow(argc, argv);
  InitNetlist();
  Options->LiveClearanceCheck = true;
  const HeldInput held;
  const std::vector<Figure> once = Measurement(*window, 16).Run(), twice = Measurement(*window, 32).Run();
  constexpr double tooShortToCompare = 0.02, longWork = 0.5;
  bool kept = true;
  for (std::size_t i = 0; i < once.size(); ++i) {
    kept &= Report(once[i].What, once[i].Seconds, "s", once[i].Limit);
    if (twice[i].Seconds > tooShortToCompare)
      kept &= Report("  twice the board", twice[i].Seconds / once[i].Seconds, "times", 2.3);
    if (twice[i].Seconds > longWork) kept &= Report("  hears nobody for", twice[i].Silence, "s", 0.2);
  }
  return kept ? 0 : 1;
}
