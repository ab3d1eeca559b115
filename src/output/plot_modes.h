// plot_modes.h: how prints and pen plots draw the records of each kind.
#pragma once

#include "boarddb/settings.h"

namespace kdx {

enum PlotMode { FinalMode, DraftMode, HiddenMode };

// On a composite sheet as the setting of the kind says, else whole.
inline int GetPlotMode(std::uint8_t PlotterSettings::*kind, bool isComposite) {
  return isComposite ? GetPlotterSettings().*kind : int{FinalMode};
}

}  // namespace kdx
