// placement_tools.h: brings selected components into line and apart, and places them from a file.
#pragma once

namespace kdx {

// To an edge or the middle of a component that the user picks.
void AlignLeftCommand();         // command 9
void AlignRightCommand();        // command 10
void AlignTopCommand();          // command 11
void AlignBottomCommand();       // command 8
void CenterHorizontalCommand();  // command 12
void CenterVerticalCommand();    // command 13

// Equal gaps; wider or narrower ones, by one step of the placement grid.
void SpreadHorizontalCommand();    // command 21
void SpreadVerticalCommand();      // command 22
void ExpandHorizontalCommand();    // command 18
void ExpandVerticalCommand();      // command 19
void ContractHorizontalCommand();  // command 16
void ContractVerticalCommand();    // command 17

void AlignComponentsCommand();   // command 20: dragged into line with a master, one after the other
void ShoveComponentsCommand();   // command 507: what is too near to the picked one gives way
void PlaceComponentsFromFile();  // command 238: a pick-and-place file
void AutoPlaceCommand();         // command 285: by the method that the settings choose
void LocalPlacementCommand();    // command 249: the placement by rules

}  // namespace kdx
