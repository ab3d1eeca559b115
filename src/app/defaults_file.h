// defaults_file.h: keeps the working environment from one run to the next: windows, colours, options, open boards.
#pragma once

namespace kdx {

// What is damaged in the file leaves its value as it was; the user is told once.
void ReadDefaultsFile();
// When the options say so. A file that can't be written stays as it was.
void WriteDefaultsFile();

}  // namespace kdx
