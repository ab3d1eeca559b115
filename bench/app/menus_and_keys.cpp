// menus_and_keys.cpp: how long a key command and the opening of a menu take on a large board.
#include <chrono>
#include <cstdio>
#include <cstdlib>

#include "app/dispatcher.h"
#include "app/menu_state.h"
#include "boarddb/board.h"
#include "boarddb/constructors.h"
#include "platform/event_loop.h"
#include "platform/windows.h"

using namespace kdx;

namespace {

template <class Call>
void Measure(const char* what, int times, Call call) {
  const auto start = std::chrono::steady_clock::now();
  for (int i = 0; i < times; ++i) call();
  const std::chrono::duration<double, std::milli> time = std::chrono::steady_clock::now() - start;
  std::printf("%s: %.3f ms\n", what, time.count() / times);
}

}  // namespace

int main(int argc, char** argv) {
  setenv("QT_QPA_PLATFORM", "offscreen", 0);
  StartApplication(argc, argv);
  OpenFrame("measuring", {});
  SetMenuEvents(MakeMenuEvents());
  SetDispatcherEvents({});
  ShowMenuBar("BoardMenu");
  NewBoard();
  for (int i = 0; i < 100'000; ++i) {
    Track track;
    track.X1 = track.Y1 = i * 5000;
    track.X2 = track.X1 + Mil(100);
    track.Y2 = track.Y1;
    track.Layer = 1;
    NewTrackAndAdd(track);
  }
  InputEvent key;
  key.kind = InputEvent::KeyPress;
  key.key = 'Q';
  Measure("key command", 200, [&] { RunKey(key); });
  Measure("opening a menu", 200, [] { GetShownState(422); });
}
