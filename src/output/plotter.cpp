// plotter.cpp: plotter languages, the state of the pen, and flow to the port.
#include "output/plotter.h"

#include <algorithm>
#include <cmath>

#include "common/messages.h"
#include "common/progress.h"
#include "common/strings.h"
#include "common/units.h"
#include "platform/files.h"
#include "platform/serial_port.h"

namespace kdx {

// Turns pen moves into HPGL or DMPL text and sends it to one channel, a serial port or a file. The
// channel is opened first, then StartPlot fixes the language and forgets the pen's state, the
// commands follow, and ClosePlotChannel ends the plot. The commands pass their text to
// WriteChannel, which drops it once OperationAborted is set. The recorded pen place and pen state
// let later commands leave out moves. The settings are indexed by the port number itself, so COM1
// is element 1.
std::array<SerialPortSettings, 5> SerialSettings;
Length PenPosX = noCoordinate, PenPosY = noCoordinate;

namespace {

bool isDmpl = false, isPenDown = false;
int portInUse = 1;  // for a file, the settings of COM1 count
SerialPort port;
FileWriter file;

// DMPL gets whole mils. HPGL gets steps of 0.025 mm, so 1000 mils become 1016.
std::string Coordinate(Length units) {
  constexpr double unitsOfHpgl = 1.016;  // of 0.025 mm to a mil
  const double mils = UnitsToMils(units);
  return LongToStr(static_cast<int>(std::nearbyint(isDmpl ? mils : mils * unitsOfHpgl)));
}

SerialSetup SetupOf(const SerialPortSettings& settings) {
  constexpr int bauds[] = {110, 150, 300, 600, 1200, 2400, 4800, 9600, 19200};
  SerialSetup setup;
  // The settings hold places in lists, so 7 means 9600 baud and 3 means 8 data bits. Values past
  // the end take the last entry.
  setup.Baud = bauds[std::min<int>(settings.BaudRate, std::size(bauds) - 1)];
  setup.DataBits = 5 + std::min<int>(settings.DataBits, 3);
  setup.TwoStopBits = settings.StopBits > 0;
  setup.Parity = static_cast<SerialSetup::ParityKind>(std::min<int>(settings.Parity, SerialSetup::Space));
  setup.Handshake = static_cast<SerialSetup::HandshakeKind>(std::min<int>(settings.Handshake, SerialSetup::Hardwire));
  return setup;
}

const char* WhyPortFails(int result) {
  switch (result) {
    case SerialPort::Missing: return "The device is invalid or unsupported";
    case SerialPort::Busy: return "The device is already open";
    default: return "The default parameters are in error";
  }
}

void StopAtLostPort() {
  // A run that is already aborted gets no second message.
  if (!OperationAborted) ShowStopMessage(WhyPortFails(SerialPort::Missing));
  OperationAborted = true;
}

double DistanceToPen(Length x, Length y) { return std::hypot(double(x) - PenPosX, double(y) - PenPosY); }

}  // namespace

bool OpenPlotPort(int number) {
  portInUse = number;
  const SerialPort::Result result = port.Open(number, SetupOf(SerialSettings[number]));
  if (result != SerialPort::Opened) ShowStopMessage(WhyPortFails(result));
  return result == SerialPort::Opened;
}

bool OpenPlotFile(const std::string& name) {
  portInUse = 1;
  if (file.Open(name)) return true;
  CheckIoError();
  return false;
}

// An open file takes precedence over the port. A port may take only part of the text, so the rest
// is offered again, with messages pumped in between so that an abort can end the wait.
void WriteChannel(std::string_view text) {
  if (OperationAborted) return;
  if (file.IsOpen()) return file.Write(text);
  while (!text.empty() && port.IsOpen() && !OperationAborted) {
    const int taken = port.Write(text);
    if (taken < 0) return StopAtLostPort();
    text.remove_prefix(taken);
    PumpMessages();
  }
}

bool ClosePlotChannel() {
  while (port.IsOpen() && !OperationAborted && !port.IsSent()) PumpMessages();
  // After an abort the unsent rest is dropped before the port closes.
  if (port.IsOpen() && OperationAborted) port.Discard();
  port.Close();
  if (!file.IsOpen()) return !OperationAborted;
  if (OperationAborted) {
    file.Discard();
    return false;
  }
  if (file.Close()) return true;
  CheckIoError();
  return false;
}

void StartPlot(int language) {
  isDmpl = language == 1;
  isPenDown = false;
  PenPosX = PenPosY = noCoordinate;
  WriteChannel(isDmpl ? ";: EC1 H " : "IN;");
  if (!isDmpl && SerialSettings[portInUse].Handshake == SerialSetup::XonXoff) WriteChannel("\x1b.P1:");
}

void EndSheet(bool changesPaper) {
  SelectPenCommand(0);
  if (isDmpl || !changesPaper) return;
  WriteChannel("PG;");
  // Without a known place, the next arc has to begin with a move.
  PenPosX = PenPosY = noCoordinate;  // plotters differ in where they leave the pen
}

void SelectPenCommand(int pen) { WriteChannel(isDmpl ? "P" + LongToStr(pen) + " " : "SP" + LongToStr(pen) + ";"); }

void SpeedCommand(int speed) {
  constexpr double centimetresPerInch = 2.54;
  // HPGL gets centimetres for inches: 10 becomes 25.
  const int rounded = static_cast<int>(std::nearbyint(speed * centimetresPerInch));
  WriteChannel(isDmpl ? "V" + LongToStr(speed) + " " : "VS" + LongToStr(rounded) + " ");
}

void PenDown() {
  WriteChannel(isDmpl ? "D " : "PD;");
  isPenDown = true;
}

void PenUp() {
  WriteChannel(isDmpl ? "U " : "PU;");
  isPenDown = false;
}

void LiftPen() {
  if (isPenDown) PenUp();
}

void LowerPen() {
  if (!isPenDown) PenDown();
}

void MoveAbsolute(Length x, Length y) {
  const std::string place = Coordinate(x) + "," + Coordinate(y);
  WriteChannel(isDmpl ? "A " + place + "  " : "PA" + place + ";");
  PenPosX = x;
  PenPosY = y;
}

// Leaves PenPosX and PenPosY as they were, so the caller must record where the arc ends.
void BareArc(Length centreX, Length centreY, int sweep) {
  const std::string place = Coordinate(centreX) + "," + Coordinate(centreY);
  WriteChannel(isDmpl ? "CA " + place + " " + LongToStr(sweep) + " " : "AA" + place + "," + LongToStr(sweep) + ";");
}

void ArcWithEnds(Length centreX, Length centreY, Length startX, Length startY, Length endX, Length endY, int sweep) {
  // With the pen at the end of a 90 degree arc, the ends are swapped and -90 is sent. Equal
  // distances keep the given order.
  if (DistanceToPen(endX, endY) < DistanceToPen(startX, startY)) {
    std::swap(startX, endX);
    std::swap(startY, endY);
    sweep = -sweep;
  }
  if (PenPosX != startX || PenPosY != startY) {
    PenUp();
    MoveAbsolute(startX, startY);
  }
  LowerPen();
  BareArc(centreX, centreY, sweep);
  PenPosX = endX;
  PenPosY = endY;
}

void FullCircle(Length x, Length y, Length radius) {
  // Start and end are both the rightmost point, summed in 64 bits so that a large radius cannot
  // overflow.
  ArcWithEnds(x, y, ToLength(std::int64_t{x} + radius), y, ToLength(std::int64_t{x} + radius), y, 360);
}

}  // namespace kdx
