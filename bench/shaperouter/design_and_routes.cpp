// design_and_routes.cpp: the design file of a large board, and as many wires read back.
// With the names of boards: writes their designs into the present directory, to be looked at with other programs.
#include <filesystem>
#include <fstream>
#include <string>

#include "boarddb/board.h"
#include "boarddb/walks.h"
#include "common/file_names.h"
#include "common/strings.h"
#include "files/board_files.h"
#include "shaperouter/design_file.h"
#include "shaperouter/design_names.h"
#include "shaperouter/route_import.h"
#include "support/bench_board.h"
#include "support/measure.h"

using namespace kdx;

namespace {

// Given board names, the program writes a design file for each and measures nothing. Without any,
// it times WriteDesignFile and ReadRouteFile on the bench board at scale 1 and scale 2.
// WriteRoutes makes the file to be read from the board's own tracks and connections, so it must
// run while that board is current.
void WriteRoutes(const std::string& name) {
  std::ofstream file(name);
  file << "(routes\n (resolution INCH 1000000)\n";
  const PinReferences pins;
  ForEachNet([&](Net* net) {
    file << "(Net " << MakeSafeName(net->Name) << "\n";
    ForEachPrimitiveOfNet(net, [&](PrimitiveHeader* p) {
      if (p->Kind != RecordKind::Track) return;
      const auto* t = static_cast<Track*>(p);
      // The board has 10,000,000 units to the inch and the file declares 1,000,000, hence the
      // division by 10: a width of 10 mil goes from 100,000 to 10,000.
      file << "(wire (path " << DesignLayerName(t->Layer) << " " << t->Width / 10 << " " << t->X1 / 10 << " "
           << t->Y1 / 10 << " " << t->X2 / 10 << " " << t->Y2 / 10 << "))\n";
    });
    ForEachConnectionInList(
        [&](Connection* c) {
          file << "(connect\n (terminal (pin " << pins.ReferenceOf(c->NodeA) << "))\n (terminal (pin "
               << pins.ReferenceOf(c->NodeB) << "))\n)\n";
        },
        net->Connections);
    file << ")\n";
  });
  file << ")\n";
}

struct Figures {
  double written, read;
};
Figures Measure(double scale) {
  Board* board = MakeBenchBoard(scale);
  // The second name is the first with ".rte" added. Both files are written over when the other
  // scale is measured.
  const std::string design = std::filesystem::temp_directory_path() / "kdx-bench.dsn", routes = design + ".rte";
  Figures figures;
  figures.written = BestOf(3, [&] { WriteDesignFile(design); });
  // Written once, outside both timings.
  WriteRoutes(routes);
  figures.read = BestOf(3, [&] { ReadRouteFile(routes); });
  FreeBoard(board);
  return figures;
}

void WriteDesign(const std::string& boardFile) {
  Board* board = NewBoard();
  SetBoardFileName(boardFile);
  LoadBoardFile(boardFile);
  // Only the base name is kept, so boards of the same name from two directories write to the same
  // file.
  WriteDesignFile(SplitFileName(boardFile).baseName + ".dsn");
  FreeBoard(board);
}

}  // namespace

int main(int argc, char** argv) {
  for (int i = 1; i < argc; ++i) WriteDesign(argv[i]);
  if (argc > 1) return 0;
  const Figures one = Measure(1), two = Measure(2);
  bool kept = Report("The design written", one.written, "s", 0.3);
  kept &= Report("Routes read", one.read, "s", 0.5);
  // Work that grows in step with the board gives 2; more than 2.3 means that it grows faster than
  // the board.
  kept &= Report("The design written, twice the board", two.written / one.written, "times", 2.3);
  kept &= Report("Routes read, twice the board", two.read / one.read, "times", 2.3);
  return kept ? 0 : 1;
}
