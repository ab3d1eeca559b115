// film_preview.h: shows films and plots on the board's window while they are written.
#pragma once

#include "boarddb/board.h"

namespace kdx {

// While it lives, the window shows the film or sheet from (0, 0) on, and each record where it is drawn on it.
class FilmPreview {
 public:
  FilmPreview(Length sizeX, Length sizeY);
  ~FilmPreview();
  FilmPreview(const FilmPreview&) = delete;
  FilmPreview& operator=(const FilmPreview&) = delete;

 private:
  WorldBox view_;
};

// Paints a copy of the record at its place on the film.
void PaintAtOutput(const PrimitiveHeader* record);

}  // namespace kdx
