// rubber_bands.h: the figures that follow the cursor while a command runs.
// Their painters draw in exclusive-or: one call shows a figure, the next removes it.
#pragma once

#include <array>
#include <string>

#include "common/status_line.h"

namespace kdx {

using RubberBandHook = void (*)();
using RubberBandHooks = std::array<RubberBandHook, 16>;

void ClearRubberBandHooks();
void AddRubberBandHook(RubberBandHook painter);  // dropped when all places are taken
void RemoveRubberBandHook(RubberBandHook painter);
void CallRubberBandHooks();  // the crosshair last

// A figure that is on the picture as long as this lives.
class RubberBand {
 public:
  explicit RubberBand(RubberBandHook painter);
  ~RubberBand();
  RubberBand(const RubberBand&) = delete;
  RubberBand& operator=(const RubberBand&) = delete;

  // Takes the figure off, has `change` alter what it shows, and draws it anew.
  template <class Change>
  void Around(Change change) {
    Hide();
    change();
    Show();
  }

 private:
  void Show();
  void Hide();
  const RubberBandHook painter_;
};

// While it lives, the figures are off the picture and no repaint draws them: for changes of the view.
class RubberBandsAside {
 public:
  RubberBandsAside();
  ~RubberBandsAside();
  RubberBandsAside(const RubberBandsAside&) = delete;
  RubberBandsAside& operator=(const RubberBandsAside&) = delete;

 private:
  RubberBandHooks hooks_;
  bool crosshairShown_;
};

// A command that another one runs inside finds its figures, its crosshair and its message as they were.
class InterruptedCommand {
 public:
  ~InterruptedCommand() { SetStatusMessage(message_); }

 private:
  const std::string message_ = GetStatusMessage();
  const RubberBandsAside aside_;
};

}  // namespace kdx
