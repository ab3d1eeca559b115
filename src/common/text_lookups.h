// text_lookups.h: the names of layers, shapes and other choices, as the menus list them. Numbers count from 1.
#pragma once

#include <string>
#include <string_view>

#include "common/texts.h"
#include "platform/menu.h"

namespace kdx {

// Empty when the list or the entry does not exist.
inline std::string GetPopupItemText(std::string_view resourceName, int n) { return GetMenuEntryText(resourceName, n); }
inline std::string MenuItemText(std::string_view resourceName, int n) { return GetMenuEntryText(resourceName, n); }

inline std::string GetMatchModeName(int n) { return GetPopupItemText("POPUP_MATCH", n); }
inline std::string GetSelectionMatchName(int n) { return GetPopupItemText("POPUP_SELECTION_MATCH", n); }
inline std::string GetComponentMatchName(int n) { return GetPopupItemText("POPUP_COMP_MATCH", n); }
inline std::string GetApertureUseName(int n) { return GetPopupItemText("POPUP_APER_USE", n); }
inline std::string GetRouteLayerName(int n) { return GetPopupItemText("POPUP_ROUTE_LAYER", n); }
inline std::string GetFontName(int n) { return GetPopupItemText("POPUP_FONT", n); }
inline std::string GetApertureShapeName(int n) { return GetPopupItemText("POPUP_APER_SHAPE", n); }
inline std::string GetPadShapeName(int n) { return GetPopupItemText("POPUP_PAD_SHAPE", n); }
inline std::string GetPlaneConnectionName(int n) { return GetPopupItemText("POPUP_PWR_GND", n); }
inline std::string GetPlaceStatusName(int n) { return GetPopupItemText("POPUP_PLACE_STATUS", n); }
inline std::string GetLayerName(int layer) { return GetPopupItemText("POPUP_LAYERS", layer); }
inline std::string GetPlotLayerName(int n) { return GetPopupItemText("POPUP_PLOT_LAYERS", n); }
inline std::string GetSmdPadTypeLayerName(int n) { return GetPopupItemText("POPUP_SMD_PAD_TYPE_LAYER", n); }
inline std::string GetSmdLayerName(int n) { return GetPopupItemText("POPUP_SMD_LAYER", n); }
inline std::string GetPriorityName(int n) { return GetPopupItemText("POPUP_PRIORITY", n); }
inline std::string GetOptimizeName(int n) { return GetPopupItemText("POPUP_OPTIMIZE", n); }
inline std::string GetLayerPairName(int n) { return GetPopupItemText("POPUP_LAYER_PAIR", n); }
inline std::string GetTextShowName(int n) { return GetPopupItemText("POPUP_TEXT_SHOW", n); }
inline std::string GetRoutePassName(int n) { return n == 9 ? "SMD Fanout" : GetPopupItemText("POPUP_ROUTE_PASSES", n); }

inline std::string GetLoadingCaption() { return GetMessageText(189); }
inline std::string GetSavingPcbCaption() { return GetMessageText(368); }
inline std::string GetInchUnitWord() { return " " + GetMessageText(158); }
inline std::string GetMmUnitWord() { return " " + GetMessageText(222); }

}  // namespace kdx
