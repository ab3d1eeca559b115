// text_settings.h: the settings blocks of a board in its text file.
#pragma once

#include "platform/text_file.h"

namespace kdx {

// Writes the section "OPTIONS" with the settings blocks of the current board.
void WriteTextOptions(TextFile& file);

// Reads the section, whose first line was read already, into the settings blocks of the current board.
// Where the file ends or a word is no number, the values not read yet stay as they were.
void ReadTextOptions(TextFile& file);

}  // namespace kdx
