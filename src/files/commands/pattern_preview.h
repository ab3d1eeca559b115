// pattern_preview.h: the picture of a library pattern in a dialog, with its size, zoom and scroll bars.
#pragma once

#include "boarddb/board.h"
#include "files/libraries.h"
#include "platform/canvas.h"
#include "platform/dialog.h"

namespace kdx {

// The pattern lies on a board of its own, which has no window and is never the current one outside.
class PatternPreview {
 public:
  explicit PatternPreview(Dialog& dialog);
  ~PatternPreview();
  PatternPreview(const PatternPreview&) = delete;
  PatternPreview& operator=(const PatternPreview&) = delete;

  void Show(ComponentLibrary* library, std::string_view name);  // empty when there is no such pattern

 private:
  void Fit();
  void Zoom(double factor);
  void Scroll();
  void Paint(Canvas& canvas);

  Dialog& dialog_;
  const bool inMil_;
  Board* board_;
  bool isLoaded_ = false;
  WorldBox box_;
  WorldPoint centre_;
  double scale_ = 0;  // 0: the whole pattern, whatever the size of the picture
};

}  // namespace kdx
