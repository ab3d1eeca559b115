// commands.h: asks the frame to run one of the program's commands.
#pragma once

namespace kdx {

// Runs when the running command has ended, after those posted before.
void PostCommand(int command);
// Runs at once, inside the caller: for a command, its dialog or its point input.
void SendCommand(int command);

// Filled by the dispatcher.
void SetCommandHooks(void (*post)(int command), void (*send)(int command));

}  // namespace kdx
