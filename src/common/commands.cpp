// commands.cpp: hands commands to the dispatcher.
#include "common/commands.h"

namespace kdx {

namespace {
void (*postCommand)(int) = nullptr;
void (*sendCommand)(int) = nullptr;
}  // namespace

void PostCommand(int command) {
  if (postCommand) postCommand(command);
}

void SendCommand(int command) {
  if (sendCommand) sendCommand(command);
}

void SetCommandHooks(void (*post)(int), void (*send)(int)) {
  postCommand = post;
  sendCommand = send;
}

}  // namespace kdx
