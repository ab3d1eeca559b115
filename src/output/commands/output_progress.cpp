// output_progress.cpp: fills the slots of output_status.h.
#include "output/commands/output_progress.h"

#include "common/messages.h"
#include "common/progress.h"
#include "common/strings.h"
#include "output/output_status.h"
#include "platform/clock.h"

namespace kdx {

namespace {

// Joins the output run to its window through the slots of outputStatus. The constructor shows the
// dialog and fills the slots with functions that write texts, count records or pass a new sheet to
// the preview. They hold a pointer to this object, so the destructor empties the slots before the
// dialog closes.
enum Control { PageText = 101, ItemText, FirstCounter = 201 };

constexpr RecordKind countedKinds[] = {RecordKind::Arc,    RecordKind::Fill,  RecordKind::Pad,
                                       RecordKind::String, RecordKind::Track, RecordKind::Via};

}  // namespace

OutputProgress::OutputProgress() {
  dialog_.OnClick(ButtonCancel, [this] {
    if (dialog_.IsOpen() && ConfirmAbort()) StopWork();  // a late Escape finds it closed
  });
  dialog_.Show();
  ShowCounters();
  outputStatus.ItemText = [this](const std::string& text) { dialog_.SetText(ItemText, text); };
  outputStatus.PageText = [this](const std::string& text) { dialog_.SetText(PageText, text); };
  outputStatus.ResetCounters = [this] {
    counters_ = {};
    ShowCounters();
  };
  outputStatus.ShowCounters = [this] { ShowCounters(); };
  outputStatus.Count = [this](RecordKind kind) { Count(kind); };
  outputStatus.NewSheet = [this](Length width, Length height) { preview_.ShowSheet(width, height); };
}

OutputProgress::~OutputProgress() {
  outputStatus = {};
  dialog_.Close();
}

void OutputProgress::ShowCounters() {
  // Control 201 + i shows the count of countedKinds[i]: arcs in 201, vias in 206. The two orders
  // must stay in step.
  for (int i = 0; i < static_cast<int>(counters_.size()); ++i)
    dialog_.SetText(FirstCounter + i, LongToStr(counters_[i]));
}

void OutputProgress::Count(RecordKind kind) {
  constexpr int refreshMilliseconds = 100;
  for (std::size_t i = 0; i < counters_.size(); ++i)
    if (countedKinds[i] == kind) ++counters_[i];
  const std::int64_t now = SteadyMilliseconds();
  // Counts go on in between, but the window is written at most once in 100 milliseconds; the
  // ShowCounters slot writes the latest numbers without this wait.
  if (now - shownAt_ < refreshMilliseconds) return;
  shownAt_ = now;
  ShowCounters();
}

}  // namespace kdx
