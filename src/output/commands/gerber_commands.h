// gerber_commands.h: the photoplotter's dialog, and the run that writes the films.
#pragma once

namespace kdx {

void ShowPhotoplotterDialog();  // its OK starts the run
void GenerateGerberFiles();

}  // namespace kdx
