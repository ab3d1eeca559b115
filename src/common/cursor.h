// cursor.h: the mouse cursor of the board windows, and the hourglass of long work.
#pragma once

namespace kdx {

// 0 arrow, 1 and 2 upright cross, 3 diagonal cross, 4 hourglass.
void SetCursorKind(int kind);
int GetCursorKind();

// Shows the hourglass and keeps automatic backups away while it lives. They can be nested.
class BusyCursor {
 public:
  BusyCursor();
  ~BusyCursor();
  BusyCursor(const BusyCursor&) = delete;
  BusyCursor& operator=(const BusyCursor&) = delete;
};

}  // namespace kdx
