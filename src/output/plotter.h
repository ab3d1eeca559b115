// plotter.h: what a pen plotter is told, in its language, and the port or file that takes it.
#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <string_view>

#include "common/length.h"

namespace kdx {

// By the places of the choices in their lists.
struct SerialPortSettings {
  std::uint8_t Parity = 0, DataBits = 3, StopBits = 0, BaudRate = 7, Handshake = 1;
  bool operator==(const SerialPortSettings&) const = default;
};
extern std::array<SerialPortSettings, 5> SerialSettings;  // of COM1 to COM4

// --- The channel. Writing ends at the abort flag, which a failure sets after its message.

bool OpenPlotPort(int number);  // COM1 to COM4; tells why it does not open
bool OpenPlotFile(const std::string& name);
void WriteChannel(std::string_view text);
// Waits until a port has sent everything. A file takes its place only when the plot is whole.
bool ClosePlotChannel();

// --- Commands. Coordinates are lengths on the paper.

inline constexpr Length noCoordinate = -999'990'000;
extern Length PenPosX, PenPosY;  // where the pen was last sent

void StartPlot(int language);  // 0 HPGL, 1 DMPL
void EndSheet(bool changesPaper);
void SelectPenCommand(int pen);
void SpeedCommand(int speed);
void PenDown();
void PenUp();
void LiftPen();   // when it is down
void LowerPen();  // when it is up
void MoveAbsolute(Length x, Length y);
// Whole degrees, counter-clockwise when positive, from where the pen is.
void BareArc(Length centreX, Length centreY, int sweep);
// From its nearer end; the pen goes there first.
void ArcWithEnds(Length centreX, Length centreY, Length startX, Length startY, Length endX, Length endY, int sweep);
void FullCircle(Length x, Length y, Length radius);

}  // namespace kdx
