// menus_and_keys.cpp: how long a key command and the opening of a menu take on a large board.
#include <cstdlib>

#include "app/dispatcher.h"
#include "app/menu_state.h"
#include "platform/event_loop.h"
#include "platform/windows.h"
#include "support/bench_board.h"
#include "support/measure.h"

using namespace kdx;

int main(int argc, char** argv) {
  setenv("QT_QPA_PLATFORM", "offscreen", 0);
  StartApplication(argc, argv);
  OpenFrame("measuring", {});
  SetMenuEvents(MakeMenuEvents());
  SetDispatcherEvents({});
  ShowMenuBar("BoardMenu");
  MakeBenchBoard();
  InputEvent key;
  key.kind = InputEvent::KeyPress;
  key.key = 'Q';
  bool kept = Report("key command", 1e3 * BestOf(200, [&] { RunKey(key); }), "ms", 1);
  kept &= Report("opening a menu", 1e3 * BestOf(200, [] { GetShownState(422); }), "ms", 1);
  return kept ? 0 : 1;
}
