// serial_port.h: the serial ports COM1 to COM4, for plotters.
#pragma once

#include <string>
#include <string_view>

namespace kdx {

struct SerialSetup {
  int Baud = 9600;
  int DataBits = 8;  // 5 to 8
  bool TwoStopBits = false;
  enum ParityKind { NoParity, Even, Odd, Mark, Space } Parity = NoParity;
  enum HandshakeKind { NoHandshake, XonXoff, Hardwire } Handshake = XonXoff;  // Hardwire: while DSR is high
};

// Device files: /dev/ttyS0 to /dev/ttyS3, or what the environment variables KDX_COM1 to KDX_COM4 name.
class SerialPort {
 public:
  enum Result { Opened = 0, Missing = -1, Busy = -2, BadSetup = -5 };

  SerialPort() = default;
  SerialPort(const SerialPort&) = delete;
  SerialPort& operator=(const SerialPort&) = delete;
  ~SerialPort() { Close(); }

  Result Open(int number, const SerialSetup& setup);  // 1 to 4, for this program alone
  bool IsOpen() const { return handle_ >= 0; }

  // How many bytes the port has taken, after a wait of some milliseconds at most; -1 when it is gone.
  int Write(std::string_view bytes);
  bool IsSent();   // all that was taken
  void Discard();  // what was not sent yet
  void Close();

 private:
  int handle_ = -1;
  bool waitsForDsr_ = false;
};

}  // namespace kdx
