// other_formats.cpp: files for other programs, of a large board, and reading it in each foreign format.
// With the names of boards: writes theirs into the present directory, to be looked at with other programs.
#include <ctime>
#include <filesystem>
#include <string>

#include "boarddb/board.h"
#include "boarddb/component.h"
#include "boarddb/lookups.h"
#include "boarddb/pad.h"
#include "boarddb/undo.h"
#include "boarddb/walks.h"
#include "common/file_names.h"
#include "common/options.h"
#include "exchange/dxf_export.h"
#include "exchange/dxf_import.h"
#include "exchange/foreign_boards.h"
#include "exchange/hyperlynx_export.h"
#include "files/board_files.h"
#include "platform/dialog.h"
#include "platform/event_loop.h"
#include "platform/files.h"
#include "support/bench_board.h"
#include "support/measure.h"

using namespace kdx;

namespace {

// Times the writing of a generated board as DXF and HyperLynx files, and the reading of five input
// files made from the same board. Each entry of the formats table pairs a function that builds the
// text with the importer that reads it and the dialog to be answered. Measure writes all the
// inputs while the board exists, frees it, and lets SecondsToRead import each into new boards.
// main does this at two scales and checks both the seconds and the growth. Given board names, it
// only exports those boards.
std::string ScratchFile(const char* name) { return std::filesystem::temp_directory_path() / name; }

// Of the processor, so that other programs don't count.
template <typename Work>
double ProcessorTimeOf(Work work) {
  const std::clock_t start = std::clock();
  work();
  return double(std::clock() - start) / CLOCKS_PER_SEC;
}

template <typename Work>
double LeastTimeOf(Work work) {
  // The work runs three times in a row, so it must bear repeating.
  return std::min({ProcessorTimeOf(work), ProcessorTimeOf(work), ProcessorTimeOf(work)});
}

// --- The board as other programs would write it. Everything on it stands on whole mils.

std::string Mils(std::initializer_list<Length> lengths) {
  // Each number ends in a space, so callers can append the next field directly: 100 and 300 mils
  // give "100 300 ".
  std::string text;
  for (Length length : lengths) text += std::to_string(length / unitsPerMil) + " ";
  return text;
}

std::string InTango() {
  std::string text = "TANGO PCB 2.0\n";
  // The nets must be numbered before any text is made: the NET lines declare the numbers, and
  // netOf repeats them on pads and lines, with 0 for no net.
  NumberNets();
  RenumberBoardRecords();
  const auto netOf = [](const PrimitiveHeader* p) { return std::to_string(p->Net ? p->Net->Number : 0) + " "; };
  ForEachNet([&](Net* net) { text += "NET " + net->Name + " " + std::to_string(net->Number) + " 0 0 0 NP\n"; });
  int number = 0;
  ForEachComponent([&](Component* c) {
    // The line of the component and those of its pads all end in this same string, which ties them
    // together. Numbers start at 1.
    const std::string own = std::to_string(++number) + " 0\n";
    text +=
        "COMP " + c->Designator->Text + " x " + c->Comment->Text + " DIP20 x " + Mils({c->X, c->Y}) + "0 0 0 0 " + own;
    for (Pad* pad = FirstComponentPad(c); pad; pad = NextPad(pad))
      text += "PAD EL 50 50 28 ML NC " + pad->Name + " " + Mils({pad->X, pad->Y}) + netOf(pad) + own;
  });
  ForEachTrack([&](Track* t) { text += "LINE 10 0 " + Mils({t->X1, t->Y1, t->X2, t->Y2}) + netOf(t) + "0 0\n"; });
  // Connections become LINE records too, with 15 where a track has 0. They run from pad to pad and
  // take their net from the first pad.
  ForEachConnection([&](Connection* c) {
    const Pad *a = c->NodeA->Pad, *b = c->NodeB->Pad;
    text += "LINE 10 15 " + Mils({a->X, a->Y, b->X, b->Y}) + netOf(a) + "0 0\n";
  });
  return text;
}

std::string InNumbers() {
  // Two texts grow side by side because the total of pads and tracks must stand before the items,
  // while the components follow them.
  std::string items, components;
  int count = 0, parts = 0;
  ForEachComponent([&](Component* c) {
    // count + 1 is the place of the component's first pad among the items, so this must come
    // before the pad loop advances count. With 20 pads each, the first component gets 1 and the
    // second 21.
    components += c->Designator->Text + "\nDIP20\n" + c->Comment->Text + "\n0 0 0 0 " + std::to_string(count + 1) +
                  " 20 " + Mils({c->X, c->Y}) + "\n";
    ++parts;
    for (Pad* pad = FirstComponentPad(c); pad; pad = NextPad(pad), ++count)
      items += "20 " + Mils({pad->X}) + "1 " + Mils({pad->Y}) + pad->Name + " 129\n";
  });
  ForEachTrack([&](Track* t) {
    // Both x values come first here, then both y values, unlike the track records of the other
    // formats.
    items += "30 " + Mils({t->X1, t->X2, t->Y1, t->Y2}) + "1\n";
    ++count;
  });
  return std::to_string(count) + "\n" + items + "0\n" + std::to_string(parts) + "\n" + components;
}

// Seven tracks for each connection.
std::string InPads() {
  // Parts and routes are gathered apart, since the whole part section has to precede the routes.
  std::string text = "*PADS2000-V1.0-MILS*\n*PARTDECAL*\nDIP20 I 0 0 0 100 0 0 20 1 0\n", routes = "*ROUTE*\n";
  // Two rows of ten pins, 100 mils apart: pin 3 becomes "T300 0" and pin 13 "T300 300".
  for (int pin = 0; pin < 20; ++pin) (text += "T") += std::to_string(pin % 10 * 100) + (pin < 10 ? " 0\n" : " 300\n");
  text += "PAD 0 3\n-2 50 R 28\n-1 50 R 28\n0 50 R 28\n*PARTTYPE*\nIC DIP20 I IC 0 0 0\n*PART*\n";
  ForEachComponent([&](Component* c) {
    text += c->Designator->Text + " IC " + Mils({c->X, c->Y}) + "0 U N 0 0 0 0\n";
  });
  ForEachNet([&](Net* net) {
    routes += "*SIGNAL* " + net->Name + " 10 0\n";
    for (Connection* c = net->Connections; c; AdvanceConnection(c)) {
      const auto pin = [](const NetNode* n) { return n->Component->Designator->Text + "." + n->Pad->Name + " "; };
      const Pad* a = c->NodeA->Pad;
      routes += pin(c->NodeA) + pin(c->NodeB) + "R\n";
      // Eight corners make a staircase of seven legs of 10 mils, going by turns in y and x. From
      // the pad, corner 1 is at (0, 10), corner 2 at (10, 10) and corner 7 at (30, 40). The last
      // corner has a different ending because no leg follows it.
      for (int corner = 0; corner < 8; ++corner)
        routes +=
            Mils({a->X + corner / 2 * Mil(10), a->Y + (corner + 1) / 2 * Mil(10)}) + (corner < 7 ? "1 10\n" : "31 0\n");
    }
    routes += "\n";
  });
  return text + routes + "*END*\n";
}

std::string InPdif() {
  std::string text = "{COMPONENT BOARD\n{ENVIRONMENT {LYRSTR PADCOM 1}}\n{DETAIL {SUBCOMP {COMP_DEF DIP20 {PIN_DEF\n";
  // The same two rows as in InPads, but the names count from 1: index 13 is pin 14 at "300 300".
  for (int pin = 0; pin < 20; ++pin)
    text += "{P " + std::to_string(pin + 1) + "{PLOC " + std::to_string(pin % 10 * 100) +
            (pin < 10 ? " 0}}\n" : " 300}}\n");
  text += "}}\n";
  ForEachComponent([&](Component* c) {
    text += "{I DIP20 " + c->Designator->Text + "{ATR {IN {PL " + Mils({c->X, c->Y}) + "}}}{CN";
    for (Pad* pad = FirstComponentPad(c); pad; pad = NextPad(pad))
      text += " " + pad->Name + " " + (pad->Net ? pad->Net->Name : "?");
    text += "}}\n";
  });
  text += "}{NET_DEF [LY PADCOM][WD 10]\n";
  ForEachNet([&](Net* net) {
    text += "{N " + net->Name + " {DG\n";
    ForEachPrimitiveOfNet(net, [&](PrimitiveHeader* p) {
      // The cast comes before the kind is known, so t may be read only once the check for Track
      // has passed.
      const auto* t = static_cast<Track*>(p);
      if (p->Kind == RecordKind::Track) text += "{W " + Mils({t->X1, t->Y1, t->X2, t->Y2}) + "}\n";
    });
    text += "}}\n";
  });
  return text + "}}}\n";
}

std::string InDrawing() {
  const std::string fileName = ScratchFile("kdx-bench.dxf");
  WriteDxfFile(fileName);
  // The exporter delivers a file, so the text is fetched back from it. A file that can't be read
  // gives an empty text.
  return ReadWholeFile(fileName).value_or("");
}

// Fits ReadDxfFile to the signature that the table needs. It succeeds only if a result came back
// and nothing was counted as out of range.
bool ImportDrawing(const std::string& fileName) {
  BeginUndoGroup("Import DXF");
  const auto leftOut = ReadDxfFile(fileName);
  return leftOut && leftOut->OutOfRange == 0;
}

// Write draws on the present board and takes no argument, so it must be called before that board
// is freed.
struct Format {
  const char* Name;
  std::string (*Write)();
  bool (*Import)(const std::string& fileName);
  const char* Dialog;
};
constexpr Format formats[] = {{"A Tango board", InTango, ImportTango, "YES_NO"},
                              {"A board of numbers", InNumbers, ImportPcb312, "YES_NO"},
                              {"A PADS board", InPads, ImportPads, "PADS_LAYERS"},
                              {"A PDIF board", InPdif, ImportPdif, "PDIF_LAYERS"},
                              {"A drawing", InDrawing, ImportDrawing, "YES_NO"}};

// The dialogs before it are answered at once.
double SecondsToRead(const Format& format, const std::string& fileName, int tracks) {
  double best = 1e9;
  for (int run = 0; run < 3; ++run) {
    // A new board for each run, so that the tracks counted below come from one import only.
    Board* board = NewBoard();
    SetBoardFileName(fileName);
    // Answers are laid down before the import asks. A format whose own dialog is YES_NO gets two
    // answers of No; the others get OK first and then a No.
    ScriptDialog(format.Dialog, std::string_view(format.Dialog) == "YES_NO" ? ButtonNo : ButtonOk);
    ScriptDialog("YES_NO", ButtonNo);
    bool isRead = false;
    best = std::min(best, ProcessorTimeOf([&] { isRead = format.Import(fileName); }));
    int found = 0;
    ForEachTrack([&](Track*) { ++found; });
    if (!isRead || found < tracks) std::printf("%s was not read whole: %d tracks\n", format.Name, found);
    // Answers that no dialog asked for are dropped, or they would be left over for the next run.
    TakeUnusedScripts();
    FreeBoard(board);
  }
  return best;
}

struct Figures {
  double written, simulated;
  // The :: picks the table outside, as this member has the same name.
  double formats[std::size(::formats)];
};
Figures Measure(double scale) {
  Board* board = MakeBenchBoard(scale);
  const std::string drawing = ScratchFile("kdx-bench.dxf"), simulation = ScratchFile("kdx-bench.hyp");
  Figures figures;
  figures.written = LeastTimeOf([&] { WriteDxfFile(drawing); });
  figures.simulated = LeastTimeOf([&] { WriteHyperLynxFile(simulation); });
  std::string names[std::size(formats)];
  for (std::size_t i = 0; i < std::size(formats); ++i) {
    names[i] = ScratchFile("kdx-bench-") + std::to_string(i) + ".pcb";
    WriteWholeFile(names[i], formats[i].Write());
  }
  FreeBoard(board);
  // Scale 1 expects at least 100,000 tracks to be read, scale 2 at least 200,000.
  for (std::size_t i = 0; i < std::size(formats); ++i)
    figures.formats[i] = SecondsToRead(formats[i], names[i], int(100000 * scale));
  return figures;
}

void WriteAll(const std::string& boardFile) {
  Board* board = NewBoard();
  SetBoardFileName(boardFile);
  LoadBoardFile(boardFile);
  const std::string base = SplitFileName(boardFile).baseName;
  WriteDxfFile(base + ".dxf");
  WriteHyperLynxFile(base + ".hyp");
  FreeBoard(board);
}

}  // namespace

int main(int argc, char** argv) {
  StartApplication(argc, argv);
  whenScriptFails = [](const std::string& complaint) { std::printf("%s\n", complaint.c_str()); };
  for (int i = 1; i < argc; ++i) WriteAll(argv[i]);
  if (argc > 1) return 0;
  const Figures one = Measure(1), two = Measure(2);
  bool kept = Report("A drawing written", one.written, "s", 0.3);
  kept &= Report("The file for simulation", one.simulated, "s", 0.3);
  // Time that grows in step with the board gives 2 and quadratic growth would give 4, so 2.3
  // leaves a little room for noise.
  kept &= Report("A drawing written, twice the board", two.written / one.written, "times", 2.3);
  kept &= Report("The file for simulation, twice the board", two.simulated / one.simulated, "times", 2.3);
  for (std::size_t i = 0; i < std::size(formats); ++i) {
    kept &= Report((std::string(formats[i].Name) + " read").c_str(), one.formats[i], "s", 0.5);
    kept &= Report((std::string(formats[i].Name) + " read, twice the board").c_str(), two.formats[i] / one.formats[i],
                   "times", 2.3);
  }
  return kept ? 0 : 1;
}
