// peers.h: short messages between programs of this user that run side by side.
// Each has a socket in the runtime directory, named by its kind and process number; a socket that refuses belonged to
// a program that is gone.
#pragma once

#include <functional>
#include <string_view>

namespace kdx {

struct PeerMessage {
  int message = 0;
  int code = 0;
  int identity = 0;  // of the sender
};

// From now on other programs reach this one. False when no socket can be had.
bool ListenToPeers(std::string_view kind, std::function<void(const PeerMessage&)> received);
void StopListeningToPeers();

void BroadcastToPeers(const PeerMessage& message);  // to all but this program
int CountPeers(std::string_view kind);              // those that are running
// The next number from `first` on that no other running program has taken. This one has it until it ends.
int TakeNumberAmongPeers(int first);

int GetProgramNumber();  // of this program, until it ends
bool IsPeerRunning(std::string_view kind, int programNumber);

}  // namespace kdx
