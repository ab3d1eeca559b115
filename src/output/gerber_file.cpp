// gerber_file.cpp: the text of a film, with only what has changed since the line before.
#include "output/gerber_file.h"

#include <algorithm>
#include <charconv>

#include "boarddb/board.h"
#include "boarddb/settings.h"
#include "common/messages.h"
#include "common/strings.h"
#include "output/aperture_files.h"
#include "output/gerber_numbers.h"
#include "output/output_layers.h"
#include "platform/files.h"
#include "platform/io_result.h"

namespace kdx {

// Writes a film as a stream of blocks and leaves out what a reader of the format still remembers.
// The memory is `file`: the last point, the selected aperture, the arc mode and the last
// operation, all reset by WriteGerberHeader. Board points are mapped by OnFilm, then strokes,
// moves and flashes pass through GoTo and arcs through WriteArc, which both update that memory.
// GoTo selects CurrentDCode, so callers set it before they draw. A film is opened, drawn,
// completed and then finished, or discarded instead.
int CurrentDCode = 0;

namespace {

constexpr int noDCode = -32000;
enum Quadrants { Single = 1, Multiple };  // straight moves since the last arc, or an arc was written last
enum LastOperation { None, Draw, Move };

struct GerberFile {
  FileWriter writer;
  WorldPoint last;  // on the film
  int selectedDCode = noDCode;
  Quadrants quadrants = Single;
  LastOperation operation = None;
} file;

// A line of the film, put together without allocation.
class Line {
 public:
  // The text goes out when the object dies: a temporary at the end of its statement, a named one
  // at the end of its scope. Two that live at once would be written in reverse order.
  ~Line() {
    *this << "\r\n";
    file.writer.Write({text_, end_});
    if (PendingIoResult()) CheckIoError();
  }
  Line& operator<<(std::string_view piece) {
    end_ = std::copy(piece.begin(), piece.end(), end_);
    return *this;
  }
  Line& operator<<(int number) {
    end_ = std::to_chars(end_, text_ + sizeof text_, number).ptr;
    return *this;
  }

 private:
  // A line and its break must fit here. An arc with four numbers of 11 characters needs 58.
  char text_[128];
  char* end_ = text_;
};

WorldPoint OnFilm(Length x, Length y) { return {OutputX(x), OutputY(y)}; }

void GoTo(WorldPoint to, LastOperation operation) {
  SelectAperture(CurrentDCode);
  // The aperture has been selected even when nothing else is written. A flash on the same spot
  // relies on that.
  if (to.X == file.last.X && to.Y == file.last.Y) return;
  if (file.quadrants == Multiple) {
    Line() << "G01*";
    Line() << "G74*";
  }
  Line line;
  // A coordinate left out keeps its value: from (1000, 2000) to (1000, 5000) only Y is written.
  if (to.X != file.last.X) line << "X" << UnitsToGerber(to.X);
  if (to.Y != file.last.Y) line << "Y" << UnitsToGerber(to.Y);
  line << (operation == Draw ? "D01*" : "D02*");
  file.last = to;
  file.quadrants = Single;
  file.operation = operation;
}

double SquareOfDistance(WorldPoint a, WorldPoint b) {
  const double dx = double(a.X) - b.X, dy = double(a.Y) - b.Y;
  return dx * dx + dy * dy;
}

// Without the small shift of to.X, GoTo would find a dot's end equal to its start and write no
// D01.
void DrawStroke(WorldPoint from, WorldPoint to) {
  GoTo(from, Move);
  // A stroke without length still exposes a dot.
  if (from.X == to.X && from.Y == to.Y) to.X = ToLength(to.X + std::int64_t{unitsPerMil} / GetGerberUnitScale());
  GoTo(to, Draw);
}

// Whether an arc goes around more than half of its circle.
bool IsLongArc(bool isClockwise, WorldPoint start, WorldPoint end, double i, double j) {
  // A cross product. Counterclockwise from (1, 0) to (0, 1) about 0, i is -1 and j is 0, so side
  // is 1: a quarter. Clockwise, the same ends leave three quarters. A half circle gives 0 and
  // isn't long.
  const double side = i * (double(start.Y) - end.Y) - j * (double(start.X) - end.X);
  return isClockwise ? side > 0 : side < 0;
}

void WriteArc(bool isClockwise, WorldPoint start, WorldPoint end, Length i, Length j) {
  // OnFilm has mapped the ends, but not the offset of the centre.
  if (OutputMirror) i = -i;
  const int endX = UnitsToGerber(end.X), endY = UnitsToGerber(end.Y);
  const int offsetX = UnitsToGerber(i), offsetY = UnitsToGerber(j);
  // With the same numbers at both ends every reader makes a whole circle of it.
  const bool looksWhole = endX == UnitsToGerber(start.X) && endY == UnitsToGerber(start.Y);
  const bool isWhole = start == end || IsLongArc(isClockwise, start, end, i, j);
  // A short arc whose ends round to the same numbers would be read as a full circle, and one whose
  // offsets round to 0 has no centre. A short stroke takes their place.
  if ((looksWhole && !isWhole) || (!offsetX && !offsetY)) return DrawStroke(start, end);
  GoTo(start, Move);
  // GoTo may just have left the arc mode with G74, so this is asked after it. An arc that begins
  // where the last one ended needs no second G75.
  if (file.quadrants != Multiple) Line() << "G75*";
  Line line;
  line << (isClockwise ? "G02*" : "G03*") << "X" << endX << "Y" << endY;
  if (offsetX) line << "I" << offsetX;
  if (offsetY) line << "J" << offsetY;
  line << "D01*";
  file.last = end;
  file.quadrants = Multiple;
  file.operation = Draw;
}

}  // namespace

bool OpenGerberFile(const std::string& name) {
  file.writer.Discard();
  const bool isOpen = file.writer.Open(name);
  CheckIoError();
  if (isOpen) WriteGerberHeader();
  return isOpen;
}

bool IsGerberFileOpen() { return file.writer.IsOpen(); }
void DiscardGerberFile() { file.writer.Discard(); }

void WriteGerberHeader() {
  file.last = {0, 0};
  file.selectedDCode = noDCode;
  file.quadrants = Single;
  file.operation = None;
  const bool inInches = IsDisplayImperial();
  // With 4 decimals in inches this is "24", and the line reads %FSLAX24Y24*%.
  const std::string format = (inInches ? "2" : "5") + LongToStr(GetGerberDecimals());
  Line() << "%FSLAX" << format << "Y" << format << "*%";
  Line() << (inInches ? "%MOIN*%" : "%MOMM*%");
  Line() << "G01*";
  if (GetPhotoplotSettings().EmbeddedApertures) file.writer.Write(EmbeddedApertures());
}

bool CompleteGerberFile() {
  GerberPenUp();
  Line() << "M02*";
  const bool isComplete = file.writer.Sync();
  CheckIoError();
  return isComplete;
}

bool FinishGerberFile() {
  const bool isInPlace = file.writer.Close();
  CheckIoError();
  return isInPlace;
}

void SelectAperture(int dCode) {
  if (dCode == file.selectedDCode) return;
  Line() << (GetPhotoplotSettings().UseG54 ? "G54D" : "D") << (dCode < 10 ? "0" : "") << dCode << "*";
  file.selectedDCode = dCode;
  // The pen counts as up after a change of aperture, so GerberPenUp adds no D02.
  file.operation = Move;
}

void GerberMoveTo(Length x, Length y) { GoTo(OnFilm(x, y), Move); }

void GerberFlash(Length x, Length y) {
  GerberMoveTo(x, y);
  Line() << "D03*";
}

void GerberSegment(Length x1, Length y1, Length x2, Length y2) {
  WorldPoint from = OnFilm(x1, y1), to = OnFilm(x2, y2);
  // In a chain of strokes the nearer end is the last point itself, and no move is written.
  if (SquareOfDistance(file.last, from) > SquareOfDistance(file.last, to)) std::swap(from, to);
  DrawStroke(from, to);
}

void GerberArcCCW(Length startX, Length startY, Length endX, Length endY, Length i, Length j) {
  WriteArc(false, OnFilm(startX, startY), OnFilm(endX, endY), i, j);
}

void GerberArcCW(Length startX, Length startY, Length endX, Length endY, Length i, Length j) {
  WriteArc(true, OnFilm(startX, startY), OnFilm(endX, endY), i, j);
}

void GerberPenUp() {
  if (file.operation == Move) return;
  Line() << "D02*";
  file.operation = Move;
}

}  // namespace kdx
