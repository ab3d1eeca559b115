// print_commands.h: prints the current board.
#pragma once

namespace kdx {

void PrintComposite();             // command 225: all layers in one picture
void PrintFinal();                 // command 226: every output layer for itself
void ShowPrinterSetupComposite();  // commands 503 and 504: the settings before, and then the print
void ShowPrinterSetupFinal();

// Which layers a composite sheet shows, and in which colours; on a printer without colours, in greys.
void ShowPrintLayerColours(bool inColour);

}  // namespace kdx
