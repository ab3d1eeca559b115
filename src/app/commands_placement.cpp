// commands_placement.cpp: the commands of component placement, one a line. A line without a handler waits for it.
#include "app/command_lists.h"

namespace kdx {

std::span<const Command> PlacementCommands() {
  static const Command commands[] = {
      {8, "AlignBottomCommand", NeedsComponent},
      {9, "AlignLeftCommand", NeedsComponent},
      {10, "AlignRightCommand", NeedsComponent},
      {11, "AlignTopCommand", NeedsComponent},
      {12, "CenterHorizontalCommand", NeedsComponent},
      {13, "CenterVerticalCommand", NeedsComponent},
      {14, "ReoptimizePlacementCommand"},
      {15, "ClosePlacerWindowCommand"},
      {16, "ContractHorizontalCommand", NeedsComponent},
      {17, "ContractVerticalCommand", NeedsComponent},
      {18, "ExpandHorizontalCommand", NeedsComponent},
      {19, "ExpandVerticalCommand", NeedsComponent},
      {20, "AlignComponentsCommand"},
      {21, "SpreadHorizontalCommand", NeedsComponent},
      {22, "SpreadVerticalCommand", NeedsComponent},
      {23, "TogglePlacerComponentsCommand"},
      {24, "TogglePlacerInfoCommand"},
      {25, "TogglePlacerKeepoutCommand"},
      {26, "TogglePlacerRatsnestCommand"},
      {27, "TogglePlacerInfoLinesCommand"},
      {28, "UpdateBoardFromPlacerCommand"},
      {97, "ShowDensityMapCommand", Interactive},
      {238, "PlaceComponentsFromFile"},
      {249, "LocalPlacementCommand"},
      {285, "AutoPlaceCommand"},
      {507, "ShoveComponentsCommand", Interactive | NeedsComponent},
  };
  return commands;
}

}  // namespace kdx
