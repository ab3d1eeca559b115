// text_lookups.h: the names of layers, shapes and other choices, as the menus list them. Numbers count from 1.
#pragma once

#include <string>
#include <string_view>

#include "common/texts.h"
#include "platform/menu.h"

namespace kdx {

// Empty when the list or the entry does not exist.
inline std::string GetPopupItemText(std::string_view resourceName, int n) { return GetMenuEntryText(resourceName, n); }

inline std::string GetApertureUseName(int n) { return GetPopupItemText("POPUP_APER_USE", n); }
inline std::string GetApertureShapeName(int n) { return GetPopupItemText("POPUP_APER_SHAPE", n); }
inline std::string GetLayerName(int layer) { return GetPopupItemText("POPUP_LAYERS", layer); }
inline std::string GetPlotLayerName(int n) { return GetPopupItemText("POPUP_PLOT_LAYERS", n); }
inline std::string GetLayerPairName(int n) { return GetPopupItemText("POPUP_LAYER_PAIR", n); }
inline std::string GetRoutePassName(int n) { return n == 9 ? "SMD Fanout" : GetPopupItemText("POPUP_ROUTE_PASSES", n); }

inline std::string GetLoadingCaption() { return GetMessageText(189); }

}  // namespace kdx
