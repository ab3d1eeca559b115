// planes.cpp: what ground planes cost, and what they do to real boards.
//   bench_planes                          the figures
//   bench_planes DIRECTORY BOARD.pcb...   pours over each board, on both sides and in each style; saves what came out,
//                                         and tells what the check of the whole board finds that it had not found
//                                         before
#include <cmath>
#include <filesystem>
#include <map>
#include <string>

#include "boarddb/constructors.h"
#include "boarddb/extents.h"
#include "boarddb/flags.h"
#include "boarddb/net.h"
#include "boarddb/pad.h"
#include "boarddb/settings.h"
#include "boarddb/undo.h"
#include "boarddb/walks.h"
#include "clearance/record_shapes.h"
#include "clearance/spatial_index.h"
#include "files/board_files.h"
#include "netlist/clearance_check.h"
#include "platform/event_loop.h"
#include "pour/pour.h"
#include "support/bench_board.h"
#include "support/measure.h"

using namespace kdx;

namespace {

// Planes are poured in two ways: over made-up boards to time them against limits, or over real
// boards to see whether they add clearance errors. Fewer than two arguments choose the timing in
// Measure. Otherwise PourOver takes each board through each style, pours both sides, saves the
// result, reads it back and checks it again. Both ways get their polygon from PlacePlane, which
// only adds it to the board; the pour is a separate step. A single board over its limits makes the
// exit status 1, but the others still run.
struct Style {
  const char* name;
  bool horizontal, vertical, octagons, fills;
  Length grid;
};
// The timings pick styles by index, 0 for the grid and 5 for the solid plane, so new entries
// belong at the end. The names become part of the saved files' names and must differ.
constexpr Style styles[] = {
    {"grid", true, true, false, false, Mil(20)},        {"grid-octagons", true, true, true, false, Mil(20)},
    {"horizontal", true, false, false, false, Mil(20)}, {"vertical", false, true, true, false, Mil(20)},
    {"outlines", false, false, false, false, Mil(20)},  {"solid", true, false, false, false, Mil(10)},
    {"fills", true, true, false, true, Mil(20)},        {"solid-fills", true, false, true, true, Mil(10)},
};

Polygon* PlacePlane(const WorldBox& box, int layer, Net* net, const Style& style) {
  Polygon image;
  image.Layer = static_cast<std::int16_t>(layer);
  image.Net = net;
  image.RemoveDeadCopper = image.PourOverSameNet = true;
  image.HorizontalHatch = style.horizontal;
  image.VerticalHatch = style.vertical;
  image.SurroundWithOctagons = style.octagons;
  image.HatchAsFills = style.fills;
  image.Grid = style.grid;
  const WorldPoint corners[] = {{box.X1, box.Y1}, {box.X2, box.Y1}, {box.X2, box.Y2}, {box.X1, box.Y2}};
  image.LastVertex = 4;
  // Five vertices for four corners: vertex 4 takes corners[4 % 4], the first one again, which
  // closes the outline.
  for (int vertex = 0; vertex <= 4; ++vertex) image.Vertices[vertex] = corners[vertex % 4];
  ComputePolygonBox(&image);
  Polygon* polygon = NewPolygon(image);
  AddPolygon(polygon);
  return polygon;
}

// Counts tracks, arcs and fills that belong to a polygon, of the whole board: planes that came
// with a loaded file are included.
int CountPieces() {
  int pieces = 0;
  const auto count = [&](const auto* copper) { pieces += copper->Polygon != nullptr; };
  ForEachTrack(count);
  ForEachArc(count);
  ForEachFill(count);
  return pieces;
}

// Runs the check anew on each call, and counts the primitives in error, not the pairs that
// conflict.
int CountErrors() {
  RunClearanceCheck();
  int errors = 0;
  ForEachPrimitiveInError([&](PrimitiveHeader*) { ++errors; });
  return errors;
}

// Keeps a pour that did nothing from passing as a very fast one: with 1000 pieces or fewer on the
// board the whole program ends with status 1.
void PourOrEnd(Polygon* plane) {
  if (PourPolygon(plane) && CountPieces() > 1000) return;
  std::puts("nothing was poured");
  std::exit(1);
}

Net* LargestNet() {
  std::map<Net*, int> pads;
  ForEachNode([&](NetNode* node) { ++pads[GetNodeNet(node)]; });
  Net* largest = nullptr;
  // With equal counts the net that comes first in the map stays, and the map is ordered by
  // address.
  for (const auto& [net, count] : pads)
    if (!largest || count > pads[largest]) largest = net;
  return largest;
}

bool PourOver(const std::string& file, const std::string& directory, const Style& style) {
  Board* board = NewBoard();
  if (LoadBoardFile(file) == LoadFailed) return false;
  ComputeBoardExtents();
  Net* net = LargestNet();
  // A copy, because the name is printed after the board and its nets have been freed.
  const std::string netName = net->Name;
  // Taken before the planes exist: a real board may have errors of its own, and only added ones
  // count against the pour.
  const int before = CountErrors();
  BeginUndoGroup("Planes");
  double seconds = 0;
  for (const int layer : {TopLayer, BottomLayer}) {
    Polygon* plane = PlacePlane(board->BoardArea, layer, net, style);
    seconds += SecondsOf([&] { PourPolygon(plane); });
  }
  int open = 0;
  std::string openPads;
  ForEachPrimitiveOfNet(net, [&](PrimitiveHeader* primitive) {
    if (primitive->Kind != RecordKind::Pad) return;
    const Pad* pad = static_cast<const Pad*>(primitive);
    bool joined = false;
    for (int layer : {TopLayer, BottomLayer}) {
      // A pad on one side is looked for on that side only. A MultiLayer pad is tried on both, and
      // a plane touching it on either is enough.
      if (pad->Layer != MultiLayer && pad->Layer != layer) continue;
      const ClearanceShape shape = BuildPadShape(pad, layer);
      // A hit counts only if it is a track of a polygon and PrimitiveTouchesShape confirms that it
      // meets the pad.
      for (const PrimitiveHeader* hit : QueryIndexWithShape(shape, false))
        joined |= hit->Kind == RecordKind::Track && static_cast<const Track*>(hit)->Polygon &&
                  PrimitiveTouchesShape(hit, shape);
    }
    if (joined) return;
    ++open;
    // Places in mil, to find the pads on the board. The printed line shows the first 40 characters
    // of them.
    openPads += " " + std::to_string(pad->X / Mil(1)) + "," + std::to_string(pad->Y / Mil(1));
  });
  const int after = CountErrors();
  const std::string stem = std::filesystem::path(file).stem().string() + "-" + style.name;
  const std::string saved = SavedBoardFileName(directory + "/" + stem);
  SaveBoardFile(saved, SaveText);
  // Counted before the board is freed, as the board read back below takes its place.
  const int pieces = CountPieces();
  FreeBoard(board);
  board = NewBoard();
  LoadBoardFile(saved);
  const int readAgain = CountErrors();
  std::printf("%-45s %-6s %6d pieces %6.2f s  errors %d -> %d, read again %d  pads not joined %d%s\n", stem.c_str(),
              netName.c_str(), pieces, seconds, before, after, readAgain, open, openPads.substr(0, 40).c_str());
  std::fflush(stdout);
  FreeBoard(board);
  // Neither the board as poured nor the one read back may have more errors than at the start: 3
  // before, 3 after and 4 read again fails. Pads not joined are only printed.
  return after <= before && readAgain <= before;
}

// Pads of many nets all over a square plane, one in ten of the plane's own.
double PourOverPads(int pads, double side) {
  Board* board = NewBoard();
  Net* ground = NewNetAndAdd();
  // The square root rounded down, used as the number of pads in a row: 2,000 pads give 44, and a
  // side of 10,000 mil a step of about 222 mil.
  const int rows = static_cast<int>(std::sqrt(pads));
  const Length step = static_cast<Length>(side / (rows + 1));
  Pad image;
  image.TopSizeX = image.TopSizeY = image.MidSizeX = image.MidSizeY = image.BottomSizeX = image.BottomSizeY = Mil(60);
  image.HoleSize = Mil(30);
  image.Layer = MultiLayer;
  for (int i = 0; i < pads; ++i) {
    // The shifts, up to 18 mil across and 12 mil up, take the pads off a regular lattice, so they
    // meet the hatch lines at varying offsets.
    image.X = Mil(1000) + step * (1 + i % rows) + Mil(3) * (i % 7);
    image.Y = Mil(1000) + step * (1 + i / rows) + Mil(3) * (i % 5);
    Pad* pad = NewPadAndAdd(image);
    if (i % 10 == 0) SetNet(pad, ground);
  }
  const WorldBox box{Mil(1000), Mil(1000), Mil(1000) + Length(side), Mil(1000) + Length(side)};
  // Each run places, pours and removes its own plane, so the next one does not find it there. The
  // time covers all of that, the count in PourOrEnd included.
  const double seconds = BestOf(7, [&] {
    BeginUndoGroup("Plane");
    Polygon* plane = PlacePlane(box, TopLayer, ground, styles[0]);
    PourOrEnd(plane);
    AbandonUndoGroup();
    RemovePolygon(plane);
  });
  FreeBoard(board);
  return seconds;
}

// Two solid planes over a board full of tracks.
double PourOverTracks(int tracks) {
  // MakeBenchBoard makes 100,000 tracks at scale 1, so 8,800 tracks mean scale 0.088: 88
  // components with 20 pads and 5 tracks from each pad.
  Board* board = MakeBenchBoard(tracks / 100'000.0);
  ComputeBoardExtents();
  const double seconds = BestOf(7, [&] {
    BeginUndoGroup("Planes");
    for (const int layer : {TopLayer, BottomLayer}) {
      // One plane is removed before the other side gets its own, so the two never stand together.
      Polygon* plane = PlacePlane(board->BoardArea, layer, FirstNet(), styles[5]);
      PourOrEnd(plane);
      RemovePolygon(plane);
    }
    AbandonUndoGroup();
  });
  FreeBoard(board);
  return seconds;
}

bool Measure() {
  // A side longer by the root of 2 doubles the area, and twice the pads keep the density. Time
  // that grows in step with the area gives a ratio of 2; the limit of 2.3 leaves 15 percent above
  // that.
  const double side = Mil(10'000), one = PourOverPads(2000, side), two = PourOverPads(4000, side * std::sqrt(2));
  bool isKept = Report("plane of 10 x 10 inch, 2,000 pads, 20 mil grid", one, "s", 1);
  isKept &= Report("  twice the area", two / one, "times", 2.3);
  isKept &= Report("two solid planes over 8,800 tracks", PourOverTracks(8800), "s", 0.5);
  return isKept;
}

}  // namespace

int main(int argc, char** argv) {
  StartApplication(argc, argv);
  if (argc < 3) return Measure() ? 0 : 1;
  bool isKept = true;
  for (int i = 2; i < argc; ++i)
    for (const Style& style : styles) isKept &= PourOver(argv[i], argv[1], style);
  return isKept ? 0 : 1;
}
