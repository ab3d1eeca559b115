// output_preview.h: while it lives, the board's window shows each record where it lies on the film or sheet.
#pragma once

#include "geometry/types.h"

namespace kdx {

class OutputPreview {
 public:
  explicit OutputPreview(const WorldBox& area);  // what the window shows meanwhile, empty at first
  ~OutputPreview();                              // shows the board again as it was
  OutputPreview(const OutputPreview&) = delete;
  OutputPreview& operator=(const OutputPreview&) = delete;

  void Clear();  // for the next sheet

 private:
  WorldBox view_;
  WorldPoint location_;
  double scale_;
};

}  // namespace kdx
