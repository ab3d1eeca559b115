// gerber_status.h: the window that shows how far the films are.
#pragma once

#include "platform/dialog.h"

namespace kdx {

// Open while it lives; its button asks whether to stop.
class GerberStatus {
 public:
  GerberStatus();
  ~GerberStatus();
  GerberStatus(const GerberStatus&) = delete;
  GerberStatus& operator=(const GerberStatus&) = delete;

 private:
  Dialog dialog_;
};

}  // namespace kdx
