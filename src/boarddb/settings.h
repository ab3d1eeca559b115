// settings.h: where the settings blocks are found, and what makes them safe after a file was read.
#pragma once

#include "boarddb/settings_blocks.h"
#include "common/length.h"

namespace kdx {

// The blocks of the current board, or the default ones while no board is open. A new board copies them.
SettingsBlocks& GetSettingsBlocks();
OutputSettings& GetOutputSettings();
PhotoplotSettings& GetPhotoplotSettings();
PlotterSettings& GetPlotterSettings();
PlacementSettings& GetPlacementSettings();
DesignRuleSettings& GetDesignRuleSettings();
PolygonPourSettings& GetPolygonPourSettings();
RouterSettings& GetRouterSettings();
ShapeRouterSettings& GetShapeRouterSettings();

// The largest clearance of the design rules: as far as the marks of errors reach beyond their objects.
Length GetLargestClearance();

// Gives the blocks that `GetSettingsBlocks` answers their factory values.
void SetDefaultSettingsValues();

// Board files that tell no clearances were made for these: puts them where the current board has the factory values.
void SetClearancesOfEarlierFiles();

// Gives every choice, layer, font, pen and mode out of range its factory value and every grid a usable size.
void CheckSettingsBlocks();

}  // namespace kdx
