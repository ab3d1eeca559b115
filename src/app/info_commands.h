// info_commands.h: lists of what the board holds, and lengths measured on it.
#pragma once

namespace kdx {

void ListComponentsCommand();     // command 142
void ListSelectedPinsCommand();   // command 143
void ListNetsCommand();           // command 145
void ListPlanePins(int command);  // commands 146 to 149, one for each plane
void MeasureDistanceCommand();    // command 179: again and again
void SelectedLengthCommand();     // command 180
void MeasureOnceCommand();        // command 181

}  // namespace kdx
