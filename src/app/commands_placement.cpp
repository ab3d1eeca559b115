// commands_placement.cpp: the commands of component placement, one a line.
#include "app/command_lists.h"
#include "placer/commands/density_view.h"
#include "placer/commands/placement_tools.h"
#include "placer/commands/placer_window.h"

namespace kdx {

// Maps the numbers for arranging components, by hand or automatically, and for the placer window
// to their procedures. Aligning and spacing mostly ask for a component on the board, while the
// commands of the placer window carry no flags. The rows reach callers through the command index.
std::span<const Command> PlacementCommands() {
  // Rows 23 to 27 differ in name but share one procedure. CommandHandler looks at whether a
  // procedure can be called with an int and, if so, passes it the command's number, which is how a
  // shared one can tell 23 from 27; renumbering these rows therefore touches the procedure as
  // well. Rows 15 and 28 lack NotWhilePlacing, so an open placer window does not grey them.
  static const Command commands[] = {
      {8, "AlignBottomCommand", NeedsComponent, AlignBottomCommand},
      {9, "AlignLeftCommand", NeedsComponent, AlignLeftCommand},
      {10, "AlignRightCommand", NeedsComponent, AlignRightCommand},
      {11, "AlignTopCommand", NeedsComponent, AlignTopCommand},
      {12, "CenterHorizontalCommand", NeedsComponent, CenterHorizontalCommand},
      {13, "CenterVerticalCommand", NeedsComponent, CenterVerticalCommand},
      {14, "ReoptimizePlacementCommand", 0, ReoptimizePlacementCommand},
      {15, "ClosePlacerWindowCommand", 0, ClosePlacerWindowCommand},
      {16, "ContractHorizontalCommand", NeedsComponent, ContractHorizontalCommand},
      {17, "ContractVerticalCommand", NeedsComponent, ContractVerticalCommand},
      {18, "ExpandHorizontalCommand", NeedsComponent, ExpandHorizontalCommand},
      {19, "ExpandVerticalCommand", NeedsComponent, ExpandVerticalCommand},
      {20, "AlignComponentsCommand", 0, AlignComponentsCommand},
      {21, "SpreadHorizontalCommand", NeedsComponent, SpreadHorizontalCommand},
      {22, "SpreadVerticalCommand", NeedsComponent, SpreadVerticalCommand},
      {23, "TogglePlacerComponentsCommand", 0, TogglePlacerViewCommand},
      {24, "TogglePlacerInfoCommand", 0, TogglePlacerViewCommand},
      {25, "TogglePlacerKeepoutCommand", 0, TogglePlacerViewCommand},
      {26, "TogglePlacerRatsnestCommand", 0, TogglePlacerViewCommand},
      {27, "TogglePlacerInfoLinesCommand", 0, TogglePlacerViewCommand},
      {28, "UpdateBoardFromPlacerCommand", 0, UpdateBoardFromPlacerCommand},
      {97, "ShowDensityMapCommand", Interactive, ShowDensityMapCommand},
      {238, "PlaceComponentsFromFile", 0, PlaceComponentsFromFile},
      {249, "LocalPlacementCommand", Interactive, LocalPlacementCommand},
      {285, "AutoPlaceCommand", Interactive, AutoPlaceCommand},
      {507, "ShoveComponentsCommand", Interactive | NeedsComponent, ShoveComponentsCommand},
  };
  return commands;
}

}  // namespace kdx
