// cross_probe.h: shows an object of the board in the schematic program, and what that program asks for on the board.
#pragma once

namespace kdx {

void StartCrossProbing();  // from now on requests are heard

void ProbeNetInSchematic();        // command 68
void ProbeComponentInSchematic();  // command 69
void ProbePinInSchematic();        // command 70
void RunSchematicCommand();        // command 302: goes to the running program, or starts it
void RunSchematicFromMenu();       // command 283: starts it

// What the exchange file names.
void JumpToProbedComponent();
void JumpToProbedNet();
void JumpToProbedPin();

}  // namespace kdx
