// serial_port.cpp: terminals in raw mode.
#include "platform/serial_port.h"

#include <fcntl.h>
#include <poll.h>
#include <sys/file.h>
#include <sys/ioctl.h>
#include <termios.h>
#include <unistd.h>

#include <cerrno>
#include <cstdlib>
#include <string>

namespace kdx {

namespace {

// Opens a terminal device for one program at a time, puts it into raw mode and feeds it without
// blocking. Open leaves the handle open only when every step up to the mode has worked, and Write
// and IsSent need that handle. Both pause for about waitMilliseconds when the port cannot go on,
// so a caller can repeat them in a loop without using up the processor.
constexpr int waitMilliseconds = 10;

std::string DeviceOf(int number) {
  const std::string digit = std::to_string(number);
  const char* named = std::getenv(("KDX_COM" + digit).c_str());
  // A variable that is set but empty counts as unset. Ports count from 1 and devices from 0, so 1
  // gives /dev/ttyS0.
  return named && *named ? named : "/dev/ttyS" + std::to_string(number - 1);
}

speed_t SpeedOf(int baud) {
  constexpr struct {
    int baud;
    speed_t speed;
  } speeds[] = {{110, B110},   {150, B150},   {300, B300},   {600, B600},    {1200, B1200},
                {2400, B2400}, {4800, B4800}, {9600, B9600}, {19200, B19200}};
  for (const auto& entry : speeds)
    if (entry.baud == baud) return entry.speed;
  return B9600;
}

void Apply(const SerialSetup& setup, termios& mode) {
  constexpr tcflag_t sizes[] = {CS5, CS6, CS7, CS8};
  cfmakeraw(&mode);
  mode.c_cflag &= ~(CSIZE | CSTOPB | PARENB | PARODD | CMSPAR | CRTSCTS);
  // DataBits must be 5 to 8, as it picks the entry: 8 takes sizes[3], CS8. CLOCAL ignores the
  // carrier line.
  mode.c_cflag |= CLOCAL | CREAD | sizes[setup.DataBits - 5];
  if (setup.TwoStopBits) mode.c_cflag |= CSTOPB;
  switch (setup.Parity) {
    case SerialSetup::NoParity: break;
    case SerialSetup::Even: mode.c_cflag |= PARENB; break;
    case SerialSetup::Odd: mode.c_cflag |= PARENB | PARODD; break;
    // With CMSPAR the parity bit is constant: PARODD makes it 1, and without PARODD it is 0.
    case SerialSetup::Mark: mode.c_cflag |= PARENB | PARODD | CMSPAR; break;
    case SerialSetup::Space: mode.c_cflag |= PARENB | CMSPAR; break;
  }
  mode.c_iflag &= ~(IXON | IXOFF | IXANY);
  if (setup.Handshake == SerialSetup::XonXoff) mode.c_iflag |= IXON | IXOFF;
  cfsetispeed(&mode, SpeedOf(setup.Baud));
  cfsetospeed(&mode, SpeedOf(setup.Baud));
}

}  // namespace

SerialPort::Result SerialPort::Open(int number, const SerialSetup& setup) {
  Close();
  // O_NONBLOCK also keeps open from waiting for a carrier, and O_NOCTTY keeps the port from
  // becoming the controlling terminal.
  handle_ = open(DeviceOf(number).c_str(), O_RDWR | O_NOCTTY | O_NONBLOCK | O_CLOEXEC);
  if (handle_ < 0) return errno == EBUSY ? Busy : Missing;
  termios mode;
  const auto fail = [this](Result result) {
    Close();
    return result;
  };
  if (tcgetattr(handle_, &mode) != 0) return fail(Missing);
  // The lock is seen only by programs that also ask for it; TIOCEXCL below makes later opens fail
  // with EBUSY.
  if (flock(handle_, LOCK_EX | LOCK_NB) != 0) return fail(Busy);
  ioctl(handle_, TIOCEXCL);
  Apply(setup, mode);
  if (tcsetattr(handle_, TCSANOW, &mode) != 0) return fail(BadSetup);
  waitsForDsr_ = setup.Handshake == SerialSetup::Hardwire;
  return Opened;
}

int SerialPort::Write(std::string_view bytes) {
  int lines = 0;
  if (waitsForDsr_ && ioctl(handle_, TIOCMGET, &lines) == 0 && !(lines & TIOCM_DSR)) {
    poll(nullptr, 0, waitMilliseconds);
    return 0;
  }
  pollfd port{handle_, POLLOUT, 0};
  if (poll(&port, 1, waitMilliseconds) <= 0) return 0;
  const ssize_t taken = write(handle_, bytes.data(), bytes.size());
  if (taken >= 0) return static_cast<int>(taken);
  return errno == EAGAIN || errno == EINTR ? 0 : -1;
}

bool SerialPort::IsSent() {
  int waiting = 0;
  // A queue that cannot be read counts as sent, so a loop that waits for the end does not hang.
  if (ioctl(handle_, TIOCOUTQ, &waiting) != 0 || waiting == 0) return true;
  poll(nullptr, 0, waitMilliseconds);
  return false;
}

void SerialPort::Discard() { tcflush(handle_, TCOFLUSH); }

void SerialPort::Close() {
  if (handle_ < 0) return;
  ioctl(handle_, TIOCNXCL);
  close(handle_);
  handle_ = -1;
}

}  // namespace kdx
