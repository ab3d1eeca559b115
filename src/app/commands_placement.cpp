// commands_placement.cpp: the commands of component placement, one a line. A line without a handler waits for it.
#include "app/command_lists.h"
#include "placer/commands/density_view.h"
#include "placer/commands/placement_tools.h"

namespace kdx {

std::span<const Command> PlacementCommands() {
  static const Command commands[] = {
      {8, "AlignBottomCommand", NeedsComponent, AlignBottomCommand},
      {9, "AlignLeftCommand", NeedsComponent, AlignLeftCommand},
      {10, "AlignRightCommand", NeedsComponent, AlignRightCommand},
      {11, "AlignTopCommand", NeedsComponent, AlignTopCommand},
      {12, "CenterHorizontalCommand", NeedsComponent, CenterHorizontalCommand},
      {13, "CenterVerticalCommand", NeedsComponent, CenterVerticalCommand},
      {14, "ReoptimizePlacementCommand"},
      {15, "ClosePlacerWindowCommand"},
      {16, "ContractHorizontalCommand", NeedsComponent, ContractHorizontalCommand},
      {17, "ContractVerticalCommand", NeedsComponent, ContractVerticalCommand},
      {18, "ExpandHorizontalCommand", NeedsComponent, ExpandHorizontalCommand},
      {19, "ExpandVerticalCommand", NeedsComponent, ExpandVerticalCommand},
      {20, "AlignComponentsCommand", 0, AlignComponentsCommand},
      {21, "SpreadHorizontalCommand", NeedsComponent, SpreadHorizontalCommand},
      {22, "SpreadVerticalCommand", NeedsComponent, SpreadVerticalCommand},
      {23, "TogglePlacerComponentsCommand"},
      {24, "TogglePlacerInfoCommand"},
      {25, "TogglePlacerKeepoutCommand"},
      {26, "TogglePlacerRatsnestCommand"},
      {27, "TogglePlacerInfoLinesCommand"},
      {28, "UpdateBoardFromPlacerCommand"},
      {97, "ShowDensityMapCommand", Interactive, ShowDensityMapCommand},
      {238, "PlaceComponentsFromFile", 0, PlaceComponentsFromFile},
      {249, "LocalPlacementCommand", 0, LocalPlacementCommand},
      {285, "AutoPlaceCommand", 0, AutoPlaceCommand},
      {507, "ShoveComponentsCommand", Interactive | NeedsComponent, ShoveComponentsCommand},
  };
  return commands;
}

}  // namespace kdx
