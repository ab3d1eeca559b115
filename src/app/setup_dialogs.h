// setup_dialogs.h: the dialogs that edit the user's options, and what the board holds at a glance.
#pragma once

#include <array>

namespace kdx {

void RunSetupOptionsDialog();      // command 498
void RunSetupDisplayDialog();      // command 496
void RunSetupRepeatDialog();       // command 505
void RunSetupDirectoriesDialog();  // command 495
void EditCommentDefaults();        // command 492
void EditDesignatorDefaults();     // command 493
void RunInfoBoardDialog();         // command 141

std::array<int*, 7> DisplayModes();  // of arcs, fills, pads, strings, tracks, vias and polygons

}  // namespace kdx
