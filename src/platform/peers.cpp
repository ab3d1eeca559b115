// peers.cpp: datagram sockets in the runtime directory.
#include "platform/peers.h"

#include <fcntl.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <sys/un.h>
#include <unistd.h>

#include <QSocketNotifier>
#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <cstring>
#include <memory>
#include <string>
#include <vector>

#include "platform/files.h"
#include "platform/widgets.h"

namespace kdx {

namespace {

// Exchanges small text datagrams with other programs through socket files in the runtime
// directory. ListenToPeers binds this program's socket, and its notifier has Receive pass each
// well-formed message to the listener. Senders find the others by listing the directory and trying
// to connect. These four variables describe the one socket this program listens on; ownPath is
// also what keeps FindPeers from returning the program itself.
int ownSocket = -1;
std::string ownPath;
std::unique_ptr<QSocketNotifier> notifier;
std::function<void(const PeerMessage&)> listener;

bool SetAddress(sockaddr_un& address, const std::string& path) {
  address = {};
  address.sun_family = AF_UNIX;
  // The terminating zero needs a place too, so a path of exactly the array's size is refused.
  if (path.size() >= sizeof address.sun_path) return false;
  std::memcpy(address.sun_path, path.c_str(), path.size() + 1);
  return true;
}

void Receive() {
  // Three ints of at most 11 characters and two blanks make 35, so a whole message fits with its
  // terminator.
  char line[64];
  // Empties the queue in one go; once nothing is left, recv returns -1 instead of waiting. An
  // empty datagram has length 0 and does not end the loop.
  for (ssize_t length; (length = recv(ownSocket, line, sizeof line - 1, MSG_DONTWAIT)) >= 0;) {
    line[length] = '\0';
    PeerMessage message;
    if (std::sscanf(line, "%d %d %d", &message.message, &message.code, &message.identity) == 3) Call(listener, message);
  }
}

std::string SocketName(std::string_view kind, int programNumber) {
  return RuntimeDirectory() + std::string(kind) + "." + std::to_string(programNumber);
}

void DeleteSocket(const std::string& path) {
  // lstat does not follow links, so only a socket itself is ever unlinked, not what a link points
  // to.
  struct stat status;
  if (lstat(path.c_str(), &status) == 0 && S_ISSOCK(status.st_mode)) unlink(path.c_str());
}

// The sockets of running programs but this one; those of dead ones are deleted.
std::vector<std::string> FindPeers(std::string_view kind, int from) {
  std::vector<std::string> found;
  for (const DirectoryEntry& entry : ListDirectory(RuntimeDirectory()).value_or(std::vector<DirectoryEntry>())) {
    if (!entry.name.starts_with(std::string(kind) + ".")) continue;
    const std::string path = RuntimeDirectory() + entry.name;
    sockaddr_un address;
    if (path == ownPath || !SetAddress(address, path)) continue;
    // Connecting a datagram socket sends nothing and may be repeated, so one handle tries all
    // paths. Only a refusal proves that nobody is bound there; after other errors the file stays.
    if (connect(from, reinterpret_cast<sockaddr*>(&address), sizeof address) == 0)
      found.push_back(path);
    else if (errno == ECONNREFUSED)
      DeleteSocket(path);
  }
  return found;
}

// Without a socket the handle is -1: each connect then fails, and no peer is found or deleted.
struct Sender {
  const int handle = socket(AF_UNIX, SOCK_DGRAM | SOCK_CLOEXEC, 0);
  ~Sender() {
    if (handle >= 0) close(handle);
  }
};

}  // namespace

bool ListenToPeers(std::string_view kind, std::function<void(const PeerMessage&)> received) {
  StopListeningToPeers();
  const std::string path = SocketName(kind, GetProgramNumber());
  sockaddr_un address;
  if (!SetAddress(address, path)) return false;
  DeleteSocket(path);  // of a dead program that had this number
  ownSocket = socket(AF_UNIX, SOCK_DGRAM | SOCK_CLOEXEC, 0);
  if (ownSocket < 0 || bind(ownSocket, reinterpret_cast<sockaddr*>(&address), sizeof address) != 0) {
    // ownPath is still empty here, so this closes the socket but unlinks nothing.
    StopListeningToPeers();
    return false;
  }
  ownPath = path;
  listener = std::move(received);
  notifier = std::make_unique<QSocketNotifier>(ownSocket, QSocketNotifier::Read);
  QObject::connect(notifier.get(), &QSocketNotifier::activated, Receive);
  return true;
}

// The notifier goes first, as it must not watch a closed descriptor. A second call finds nothing
// left to do.
void StopListeningToPeers() {
  notifier.reset();
  if (ownSocket >= 0) close(ownSocket);
  if (!ownPath.empty()) unlink(ownPath.c_str());
  ownSocket = -1;
  ownPath.clear();
}

void BroadcastToPeers(const PeerMessage& message) {
  const Sender sender;
  const std::string line =
      std::to_string(message.message) + " " + std::to_string(message.code) + " " + std::to_string(message.identity);
  for (const char* kind : {"kdx", "dft"})
    for (const std::string& path : FindPeers(kind, sender.handle)) {
      sockaddr_un address;
      // A peer whose queue is full misses the message; waiting for it would hold up this program.
      if (SetAddress(address, path))
        sendto(sender.handle, line.data(), line.size(), MSG_DONTWAIT, reinterpret_cast<sockaddr*>(&address),
               sizeof address);
    }
}

int CountPeers(std::string_view kind) {
  const Sender sender;
  return static_cast<int>(FindPeers(kind, sender.handle).size());
}

// Each number is a byte of a file: the system lets go of its lock when the program ends, however it does.
int TakeNumberAmongPeers(int first) {
  // Stays open for good: closing any descriptor of this file would release all locks the process
  // has on it.
  static const int handle =
      open((RuntimeDirectory() + "numbers").c_str(), O_RDWR | O_CREAT | O_CLOEXEC | O_NOFOLLOW, 0600);
  constexpr int most = 10'000;
  for (int number = first; handle >= 0 && number < first + most; ++number) {
    struct flock byte = {};
    byte.l_type = F_WRLCK;
    byte.l_whence = SEEK_SET;
    byte.l_start = number;
    byte.l_len = 1;
    if (fcntl(handle, F_SETLK, &byte) == 0) return number;
    // These two errors mean that another program has the number. Any other one ends the search,
    // and `first` is returned without a lock.
    if (errno != EACCES && errno != EAGAIN) break;
  }
  return first;
}

int GetProgramNumber() { return getpid(); }

bool IsPeerRunning(std::string_view kind, int programNumber) {
  const Sender sender;
  return std::ranges::count(FindPeers(kind, sender.handle), SocketName(kind, programNumber)) > 0;
}

}  // namespace kdx
