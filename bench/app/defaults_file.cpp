// defaults_file.cpp: what the defaults file adds to the start, and to the end.
#include "app/defaults_file.h"

#include <unistd.h>

#include <cstdlib>
#include <string>

#include "app/main_frame.h"
#include "platform/event_loop.h"
#include "platform/files.h"
#include "support/measure.h"

using namespace kdx;

// Times writing and reading the defaults file, best of ten each, and exits with 1 unless both
// reports are kept. The configuration directory carries the process id, so that runs side by side
// don't share a file.
int main(int argc, char** argv) {
  setenv("QT_QPA_PLATFORM", "offscreen", 0);
  setenv("XDG_CONFIG_HOME", (RuntimeDirectory() + "bench" + std::to_string(getpid())).c_str(), 1);
  StartApplication(argc, argv);
  OpenMainFrame();
  bool kept = Report("writing the defaults file", 1e3 * BestOf(10, WriteDefaultsFile), "ms", 20);
  kept &= Report("reading it at the start", 1e3 * BestOf(10, ReadDefaultsFile), "ms", 20);
  return kept ? 0 : 1;
}
