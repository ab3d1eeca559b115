// rubber_bands.cpp: keeps the painters of the figures that follow the cursor.
#include "view/rubber_bands.h"

#include <algorithm>

#include "view/crosshair.h"

namespace kdx {

namespace {
// Keeps the painters of the figures on show in a fixed table, where null marks a free place.
// RubberBand enters its painter for as long as it lives; RubberBandsAside saves the table, empties
// it and restores it at its end. Painters toggle their figures, so calls that show and remove must
// stay paired.
RubberBandHooks slots{};
}

void ClearRubberBandHooks() { slots = {}; }

void AddRubberBandHook(RubberBandHook painter) {
  const auto free = std::find(slots.begin(), slots.end(), nullptr);
  if (free != slots.end()) *free = painter;
}

void RemoveRubberBandHook(RubberBandHook painter) {
  std::replace(slots.begin(), slots.end(), painter, RubberBandHook{nullptr});
}

void CallRubberBandHooks() {
  // Works on a copy, so hooks changed by a painter do not affect this round.
  const RubberBandHooks present = slots;
  for (const RubberBandHook painter : present)
    if (painter) painter();
  ToggleCrosshairImage();
}

RubberBand::RubberBand(RubberBandHook painter) : painter_(painter) { Show(); }
RubberBand::~RubberBand() { Hide(); }

void RubberBand::Show() {
  painter_();
  AddRubberBandHook(painter_);
}

void RubberBand::Hide() {
  RemoveRubberBandHook(painter_);
  painter_();
}

RubberBandsAside::RubberBandsAside() : hooks_(slots), crosshairShown_(IsCrosshairShown()) {
  HideCrosshair();
  CallRubberBandHooks();
  ClearRubberBandHooks();
}

RubberBandsAside::~RubberBandsAside() {
  slots = hooks_;
  CallRubberBandHooks();
  if (crosshairShown_) ShowCrosshair();
}

}  // namespace kdx
