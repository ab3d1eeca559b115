// printing.cpp: print jobs through the toolkit.
#include "platform/printing.h"

#include <dlfcn.h>

#include <QBuffer>
#include <QPageSetupDialog>
#include <QPainter>
#include <QPainterPath>
#include <QPdfWriter>
#include <QPrinter>
#include <QPrinterInfo>
#include <chrono>
#include <future>
#include <map>
#include <system_error>
#include <thread>

#include "platform/files.h"
#include "platform/widgets.h"

namespace kdx {

// Opens print devices by name as surfaces that take figures in thousandths of an inch, with Y
// growing upwards. A PDF is painted into memory and written at End. For a printer, QueueSurface
// records the figures and replays them on a PrinterSurface at End. PagedSurface does the actual
// painting for both. A job is Begin, the figures with NewSheet between sheets, then End or Abort.
// Layouts chosen in SetUpPrinter reach the surfaces opened after it through pageLayouts.
std::function<void(const std::string&)> whenPrinterIsSetUp;

namespace {

constexpr int pdfResolution = 1200;

// Held in memory only, so a choice lasts until the program ends. PdfSurface and PrinterSurface
// read it when they are constructed, so a later choice does not change an open job.
std::map<std::string, QPageLayout> pageLayouts;  // what the user chose, by device

QPageLayout PdfLayout() {
  const auto chosen = pageLayouts.find(std::string(pdfPrinter));
  if (chosen != pageLayouts.end()) return chosen->second;
  return {QPageSize(QPageSize::A4), QPageLayout::Portrait, QMarginsF(5, 5, 5, 5), QPageLayout::Millimeter};
}

// The toolkit does not tell whether the print server took a job; the library through which it asks does.
bool HasServerRefused() {
  constexpr int firstError = 0x0400;
  // RTLD_NOLOAD only finds a copy that is already loaded. It has to be the toolkit's own, since
  // that one holds the error of the job just sent; when there is none, nothing counts as refused.
  void* library = dlopen("libcups.so.2", RTLD_LAZY | RTLD_NOLOAD);
  if (!library) return false;
  const auto lastError = reinterpret_cast<int (*)()>(dlsym(library, "cupsLastError"));
  const bool hasRefused = lastError && lastError() >= firstError;
  // Gives back the reference that dlopen took; the toolkit's use of the library is not affected.
  dlclose(library);
  return hasRefused;
}

// Draws on any device of the toolkit that has pages.
class PagedSurface : public PrintSurface {
 public:
  double WidthMm() const override { return Printable().width(); }
  double HeightMm() const override { return Printable().height(); }

  bool NewSheet() override {
    if (!Device().newPage()) return false;
    PrepareSheet();
    return true;
  }

  void Line(SheetPoint from, SheetPoint to, double width, Colour colour) override {
    constexpr double shortest = 0.01;  // some devices leave out what has no direction
    SetPen(width, colour);
    if (from.X == to.X && from.Y == to.Y) to.X += shortest;
    painter_.drawLine(QPointF(from.X, from.Y), QPointF(to.X, to.Y));
  }

  void Polygon(std::span<const SheetPoint> corners, Colour colour) override {
    SetBrush(colour);
    QPolygonF polygon;
    for (const SheetPoint& corner : corners) polygon << QPointF(corner.X, corner.Y);
    // With winding fill, parts where the outline overlaps itself are filled too; the odd-even rule
    // would leave holes there.
    painter_.drawPolygon(polygon, Qt::WindingFill);
  }

  void Ellipse(SheetPoint centre, double radiusX, double radiusY, Colour colour) override {
    // The line of no length becomes a dot through its round caps: radius 30 gives a pen 60 wide.
    if (radiusX == radiusY) return Line(centre, centre, 2 * radiusX, colour);  // a tenth of the bytes
    SetBrush(colour);
    painter_.drawEllipse(QPointF(centre.X, centre.Y), radiusX, radiusY);
  }

  void Arc(SheetPoint centre, double radiusX, double radiusY, double start, double sweep, double width,
           Colour colour) override {
    SetPen(width, colour);
    const QRectF square(centre.X - radiusX, centre.Y - radiusY, 2 * radiusX, 2 * radiusY);
    QPainterPath path;  // its angles run the other way, since here Y grows upwards
    // A start of 30 and a sweep of 60 become -30 and -60, which the mirrored Y axis turns back
    // into a counterclockwise arc. Moving to the start first avoids a line from the origin.
    path.arcMoveTo(square, -start);
    path.arcTo(square, -start, -sweep);
    painter_.drawPath(path);
  }

 protected:
  virtual QPagedPaintDevice& Device() = 0;
  virtual const QPagedPaintDevice& Device() const = 0;
  virtual int Resolution() const = 0;

  // Beginning already opens the first sheet, so NewSheet is for the second and later ones.
  bool BeginPainting() {
    if (!painter_.begin(&Device())) return false;
    PrepareSheet();
    return true;
  }
  // Does nothing when painting has already ended, so the destructors may call it after End or
  // Abort.
  bool EndPainting() { return !painter_.isActive() || painter_.end(); }

 private:
  // The page without its margins: A4 with 5 mm on each side leaves 200 by 287 mm.
  QRectF Printable() const { return Device().pageLayout().paintRect(QPageLayout::Millimeter); }

  void PrepareSheet() {
    const double pixelsPerMil = Resolution() / 1000.0;
    const double width = WidthMm() / 0.0254, height = HeightMm() / 0.0254;
    // Flips Y and moves the origin to the lower left corner. At 1200 dots per inch a unit is 1.2
    // pixels; a sheet 287 mm high has about 11299 units, so y = 0 lands on pixel row 13559 and the
    // top on row 0.
    painter_.setTransform(QTransform(pixelsPerMil, 0, 0, -pixelsPerMil, 0, height * pixelsPerMil));
    painter_.setRenderHint(QPainter::Antialiasing);
    // Set after the transformation, because the rectangle is in the units of the sheet.
    painter_.setClipRect(QRectF(0, 0, width, height));
    // Makes the first figure of a sheet set its pen or brush again, as no real width equals -1.
    penWidth_ = -1;
    hasBrush_ = false;
  }

  void SetPen(double width, Colour colour) {
    // Pen and brush share colour_, and hasBrush_ tells which of them is in force. After a filled
    // figure the pen therefore has to be set again, even with the same width and colour.
    if (penWidth_ == width && colour_ == colour && !hasBrush_) return;
    painter_.setPen(QPen(ToolkitColour(colour), width, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    painter_.setBrush(Qt::NoBrush);
    penWidth_ = width;
    colour_ = colour;
    hasBrush_ = false;
  }

  void SetBrush(Colour colour) {
    if (hasBrush_ && colour_ == colour) return;
    // Without a pen a filled figure keeps its exact size, with no outline added around it.
    painter_.setPen(Qt::NoPen);
    painter_.setBrush(ToolkitColour(colour));
    colour_ = colour;
    hasBrush_ = true;
  }

  QPainter painter_;
  double penWidth_ = -1;
  Colour colour_ = 0;
  bool hasBrush_ = false;
};

// The document stays in buffer_ until End, so an aborted job writes no file.
class PdfSurface : public PagedSurface {
 public:
  explicit PdfSurface(std::string fileName) : fileName_(std::move(fileName)), writer_(&buffer_) {
    writer_.setPageLayout(PdfLayout());
    writer_.setResolution(pdfResolution);
    buffer_.open(QIODevice::WriteOnly);
  }
  // The painter belongs to the base class and outlives writer_ and buffer_, so painting has to end
  // before they are destroyed.
  ~PdfSurface() override { EndPainting(); }

  int ColourCount() const override { return 1 << 24; }
  bool Begin(const std::string& jobName) override {
    writer_.setTitle(QString::fromStdString(jobName));
    return BeginPainting();
  }
  bool End() override {
    // Ending the painting completes the document; before that the buffer holds only part of it.
    if (!EndPainting()) return false;
    const QByteArray& bytes = buffer_.data();
    return WriteWholeFile(fileName_, std::string_view(bytes.constData(), bytes.size()));
  }
  void Abort() override { EndPainting(); }

 protected:
  QPagedPaintDevice& Device() override { return writer_; }
  const QPagedPaintDevice& Device() const override { return writer_; }
  int Resolution() const override { return pdfResolution; }

 private:
  std::string fileName_;
  // Declared before writer_, which writes into it and so has to be destroyed first.
  QBuffer buffer_;
  QPdfWriter writer_;
};

class PrinterSurface : public PagedSurface {
 public:
  explicit PrinterSurface(const QPrinterInfo& info) : printer_(info, QPrinter::HighResolution) {
    const auto chosen = pageLayouts.find(info.printerName().toStdString());
    if (chosen != pageLayouts.end()) printer_.setPageLayout(chosen->second);
    // A printer without colour counts as having two, black and white.
    colours_ = info.supportedColorModes().contains(QPrinter::Color) ? 1 << 24 : 2;
  }
  ~PrinterSurface() override { EndPainting(); }

  int ColourCount() const override { return colours_; }
  bool Begin(const std::string& jobName) override {
    printer_.setDocName(QString::fromStdString(jobName));
    return BeginPainting();
  }
  // The order matters: ending the painting hands over the job, and only then can the server have
  // refused it.
  bool End() override { return EndPainting() && !HasServerRefused(); }
  void Abort() override { EndPainting(); }

 protected:
  QPagedPaintDevice& Device() override { return printer_; }
  const QPagedPaintDevice& Device() const override { return printer_; }
  int Resolution() const override { return printer_.resolution(); }

 private:
  QPrinter printer_;
  int colours_;
};

// The toolkit sends what was drawn on a printer, also after an abort. So nothing is drawn there before the job is
// whole.
class QueueSurface : public PrintSurface {
 public:
  explicit QueueSurface(const QPrinterInfo& info) : printer_(info) {}

  double WidthMm() const override { return printer_.WidthMm(); }
  double HeightMm() const override { return printer_.HeightMm(); }
  int ColourCount() const override { return printer_.ColourCount(); }

  // The printer is not touched yet, so a failure to start shows only in End. The same goes for
  // NewSheet.
  bool Begin(const std::string& jobName) override {
    jobName_ = jobName;
    return true;
  }
  bool NewSheet() override {
    Keep(Figure::Sheet, 0, {});
    return true;
  }
  bool End() override {
    if (!printer_.Begin(jobName_)) return false;
    // The numbers of all figures lie one after another, and n moves on by the count of each: 5 for
    // a line, 0 for a new sheet.
    const double* n = numbers_.data();
    for (const Figure& figure : figures_) {
      if (!Draw(figure, n)) return false;
      n += figure.count;
    }
    return printer_.End();
  }
  void Abort() override {}

  void Line(SheetPoint from, SheetPoint to, double width, Colour colour) override {
    Keep(Figure::Line, colour, {from.X, from.Y, to.X, to.Y, width});
  }
  // The number of corners varies, so the figure is kept with count 0 first and corrected
  // afterwards: a triangle has 6 numbers.
  void Polygon(std::span<const SheetPoint> corners, Colour colour) override {
    Keep(Figure::Polygon, colour, {});
    for (const SheetPoint& corner : corners) numbers_.insert(numbers_.end(), {corner.X, corner.Y});
    figures_.back().count = static_cast<int>(2 * corners.size());
  }
  void Ellipse(SheetPoint centre, double radiusX, double radiusY, Colour colour) override {
    Keep(Figure::Ellipse, colour, {centre.X, centre.Y, radiusX, radiusY});
  }
  void Arc(SheetPoint centre, double radiusX, double radiusY, double start, double sweep, double width,
           Colour colour) override {
    Keep(Figure::Arc, colour, {centre.X, centre.Y, radiusX, radiusY, start, sweep, width});
  }

 private:
  struct Figure {
    enum Kind { Sheet, Line, Polygon, Ellipse, Arc } kind;
    Colour colour;
    int count;  // of its numbers
  };

  // The order of the numbers given here is the order in which Draw takes them apart; change both
  // together.
  void Keep(Figure::Kind kind, Colour colour, std::initializer_list<double> numbers) {
    figures_.push_back({kind, colour, static_cast<int>(numbers.size())});
    numbers_.insert(numbers_.end(), numbers);
  }

  bool Draw(const Figure& figure, const double* n) {
    switch (figure.kind) {
      case Figure::Sheet: return printer_.NewSheet();
      case Figure::Line: printer_.Line({n[0], n[1]}, {n[2], n[3]}, n[4], figure.colour); break;
      case Figure::Ellipse: printer_.Ellipse({n[0], n[1]}, n[2], n[3], figure.colour); break;
      case Figure::Arc: printer_.Arc({n[0], n[1]}, n[2], n[3], n[4], n[5], n[6], figure.colour); break;
      case Figure::Polygon: {
        std::vector<SheetPoint> corners;
        for (int i = 0; i < figure.count; i += 2) corners.push_back({n[i], n[i + 1]});
        printer_.Polygon(corners, figure.colour);
      }
    }
    return true;
  }

  PrinterSurface printer_;
  std::string jobName_;
  std::vector<Figure> figures_;
  std::vector<double> numbers_;
};

std::string OrDash(const QString& text) { return text.trimmed().isEmpty() ? "-" : text.toStdString(); }

// The printers of the print server. Nothing when it does not answer: the toolkit would wait for it for ever, so it is
// asked in a thread of its own, and by nobody else before it has answered.
std::optional<std::vector<Printer>> AskPrintServer() {
  constexpr std::chrono::seconds patience(5);
  // Outlives the call. After a timeout the next call waits for the same answer instead of starting
  // a second thread; once get has taken the answer, the future is invalid and the next call asks
  // afresh. Nothing locks it, so the callers have to share one thread.
  static std::future<std::vector<Printer>> answer;
  if (!answer.valid()) {
    std::promise<std::vector<Printer>> promise;
    answer = promise.get_future();
    auto ask = [promise = std::move(promise)]() mutable {
      std::vector<Printer> printers;
      for (const QPrinterInfo& info : QPrinterInfo::availablePrinters())
        printers.push_back({info.printerName().toStdString(), OrDash(info.makeAndModel()), OrDash(info.location())});
      promise.set_value(std::move(printers));
    };
    try {
      // Detached, because joining a thread that waits for a silent server would block just as
      // long.
      std::thread(std::move(ask)).detach();
    } catch (const std::system_error&) {  // the system has no thread left
      // Without this the future would stay valid, and the next call would take the broken promise
      // for an answer.
      answer = {};
      return std::nullopt;
    }
  }
  if (answer.wait_for(patience) != std::future_status::ready) return std::nullopt;
  return answer.get();
}

}  // namespace

std::vector<Printer> ListPrinters() {
  std::vector<Printer> printers = AskPrintServer().value_or(std::vector<Printer>());
  // Added last and without the server, so the list is never empty.
  printers.push_back({std::string(pdfPrinter), std::string(pdfPrinter), "FILE"});
  return printers;
}

std::unique_ptr<PrintSurface> OpenPrinter(const std::string& device, const std::string& pdfFileName) {
  if (device == pdfPrinter) return std::make_unique<PdfSurface>(pdfFileName);
  // Comes before printerInfo, which would itself wait for a server that does not answer. The list
  // is not used, only the fact that it came.
  if (!AskPrintServer()) return nullptr;
  const QPrinterInfo info = QPrinterInfo::printerInfo(QString::fromStdString(device));
  if (device.empty() || info.isNull()) return nullptr;
  return std::make_unique<QueueSurface>(info);
}

// False means that the print server did not answer; closing the dialog without accepting still
// gives true.
bool SetUpPrinter(const std::string& device) {
  // When set, this function takes the place of the dialog and the server is not asked.
  if (whenPrinterIsSetUp) {
    whenPrinterIsSetUp(device);
    return true;
  }
  if (!AskPrintServer()) return false;
  const QPrinterInfo info = QPrinterInfo::printerInfo(QString::fromStdString(device));
  QPrinter printer(info, QPrinter::HighResolution);
  if (device == pdfPrinter) {
    printer.setOutputFormat(QPrinter::PdfFormat);
    printer.setPageLayout(PdfLayout());
  } else if (const auto chosen = pageLayouts.find(device); chosen != pageLayouts.end()) {
    printer.setPageLayout(chosen->second);
  }
  // Only an accepted dialog changes the kept layout; a cancelled one leaves the earlier choice.
  if (QPageSetupDialog(&printer).exec()) pageLayouts[device] = printer.pageLayout();
  return true;
}

}  // namespace kdx
