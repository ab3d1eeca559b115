// bench_window.cpp: the board of the measurements in a window of a large screen.
#include "support/bench_window.h"

#include "platform/event_loop.h"
#include "support/bench_board.h"
#include "view/repaint.h"
#include "view/view_start.h"

namespace kdx {

BoardWindow* OpenBenchWindow(int& argc, char** argv) {
  StartApplication(argc, argv);
  InitViewDefaults();
  OpenFrame("bench", {});
  SetFramePlace({0, 0, 1920, 1080});
  MakeBenchBoard();
  MarkBoardReady();
  BoardWindowEvents events;
  events.paint = [](const PixelBox& part) { return PaintBoardPart(CurrentBoard, part); };
  BoardWindow* window = BoardWindow::Open("board", {0, 0, 1800, 900}, events);
  SetBoardWindow(window->GetNumber());
  RepaintWindows();
  return window;
}

}  // namespace kdx
