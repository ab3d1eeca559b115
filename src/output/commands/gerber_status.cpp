// gerber_status.cpp: layer, file, aperture, and how many records of each kind are drawn.
#include "output/commands/gerber_status.h"

#include <array>

#include "common/messages.h"
#include "common/progress.h"
#include "common/strings.h"
#include "output/photoplot.h"

namespace kdx {

namespace {

// Connects the film writer to a status window. The constructor fills the callbacks of the shared
// gerberStatus with functions that write into the dialog, and the destructor empties them, so one
// window at a time can be served. Counter fields follow the order of countedKinds from
// firstCounter on.
constexpr int fileText = 101, dCodeText = 102, layerText = 103, firstCounter = 201;
constexpr std::array<RecordKind, 6> countedKinds = {RecordKind::Arc,    RecordKind::Fill,  RecordKind::Pad,
                                                    RecordKind::String, RecordKind::Track, RecordKind::Via};

}  // namespace

GerberStatus::GerberStatus() : dialog_("GERBER_STATUS") {
  using Counters = std::array<int, countedKinds.size()>;
  // The callbacks outlive the constructor, so they share ownership of the counters.
  const auto counters = std::make_shared<Counters>();
  const auto show = [this](int kind, int count) { dialog_.SetText(firstCounter + kind, LongToStr(count)); };
  gerberStatus.FileName = [this](const std::string& name) { dialog_.SetText(fileText, name); };
  gerberStatus.LayerName = [this](const std::string& name) { dialog_.SetText(layerText, name); };
  gerberStatus.DCode = [this, counters, show](int dCode) {
    dialog_.SetText(dCodeText, (dCode < 10 ? "D0" : "D") + LongToStr(dCode));
    // Writing the counts again brings up those that Count held back.
    for (int kind = 0; kind < int(counters->size()); ++kind) show(kind, (*counters)[kind]);
  };
  gerberStatus.ResetCounters = [counters, show] {
    counters->fill(0);
    for (int kind = 0; kind < int(counters->size()); ++kind) show(kind, 0);
  };
  gerberStatus.Count = [counters, show](RecordKind counted) {
    for (int kind = 0; kind < int(counters->size()); ++kind) {
      if (countedKinds[kind] != counted) continue;
      const int count = ++(*counters)[kind];
      // From 100 on only tens are shown: after 100 comes 110, while a count of 107 waits for the
      // next aperture.
      if (count < 100 || count % 10 == 0) show(kind, count);
    }
  };
  dialog_.OnClick(ButtonCancel, [] {
    if (ConfirmAbort()) StopWork();
  });
  // This puts zeros in the fields before the window appears.
  gerberStatus.ResetCounters();
  dialog_.Show();
}

GerberStatus::~GerberStatus() {
  // The callbacks hold a pointer to this object, so they go before the dialog closes.
  gerberStatus = {};
  dialog_.Close();
}

}  // namespace kdx
