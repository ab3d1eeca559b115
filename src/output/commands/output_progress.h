// output_progress.h: the window that shows how far a print or a pen plot is, and lets the user stop it.
#pragma once

#include <array>
#include <cstdint>

#include "boarddb/records.h"
#include "common/cursor.h"
#include "output/commands/film_preview.h"
#include "platform/dialog.h"

namespace kdx {

// Open while it lives; together with the preview.
class OutputProgress {
 public:
  OutputProgress();
  ~OutputProgress();
  OutputProgress(const OutputProgress&) = delete;
  OutputProgress& operator=(const OutputProgress&) = delete;

 private:
  void ShowCounters();
  void Count(RecordKind kind);

  BusyCursor busy_;
  Dialog dialog_{"PRINT_CANCEL"};
  FilmPreview preview_;
  std::array<int, 6> counters_{};
  std::int64_t shownAt_ = 0;
};

}  // namespace kdx
