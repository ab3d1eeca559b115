// film_preview.h: shows films and plots on the board's window while they are written.
#pragma once

#include "boarddb/records.h"

namespace kdx {

// While it lives, the window shows the film or sheet, and each record where it is drawn on it. Afterwards it shows the
// board as before.
class FilmPreview {
 public:
  FilmPreview();
  ~FilmPreview();
  FilmPreview(const FilmPreview&) = delete;
  FilmPreview& operator=(const FilmPreview&) = delete;

  void ShowSheet(Length sizeX, Length sizeY);  // an empty one, from (0, 0) on

 private:
  const double scale_;
  const WorldPoint location_, corner_;
};

// Paints a copy of the record at its place on the film.
void PaintAtOutput(const PrimitiveHeader* record);

}  // namespace kdx
