// printing.h: the printers of this computer, and sheets of paper to draw on.
#pragma once

#include <functional>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "platform/canvas.h"

namespace kdx {

struct SheetPoint {
  double X = 0, Y = 0;  // mils from the lower left corner of the printable area
};

// One print job. A sheet begins with Begin and NewSheet. Widths are in mils, 0 is the finest line.
class PrintSurface {
 public:
  virtual ~PrintSurface() = default;

  virtual double WidthMm() const = 0;  // of the printable area
  virtual double HeightMm() const = 0;
  virtual int ColourCount() const = 0;  // 2: only black on white

  virtual bool Begin(const std::string& jobName) = 0;
  virtual bool NewSheet() = 0;
  virtual bool End() = 0;  // sends the job off
  virtual void Abort() = 0;

  virtual void Line(SheetPoint from, SheetPoint to, double width, Colour colour) = 0;  // with round ends
  virtual void Polygon(std::span<const SheetPoint> corners, Colour colour) = 0;
  virtual void Ellipse(SheetPoint centre, double radiusX, double radiusY, Colour colour) = 0;
  // Degrees, counter-clockwise.
  virtual void Arc(SheetPoint centre, double radiusX, double radiusY, double start, double sweep, double width,
                   Colour colour) = 0;
};

struct Printer {
  std::string Device, Driver, Port;  // none of them empty
  bool operator==(const Printer&) const = default;
};

// There is always one that writes PDF files.
inline constexpr std::string_view pdfPrinter = "PDF";
std::vector<Printer> ListPrinters();

// Null when there is no such printer. A PDF file is written when the job ends; a failure sets the I/O result.
std::unique_ptr<PrintSurface> OpenPrinter(const std::string& device, const std::string& pdfFileName);

// The user chooses the paper, which the printer keeps until the program ends. Tests answer in the place of the dialog.
// False when the print server does not answer.
bool SetUpPrinter(const std::string& device);
extern std::function<void(const std::string& device)> whenPrinterIsSetUp;

}  // namespace kdx
