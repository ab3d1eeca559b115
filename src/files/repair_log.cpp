// repair_log.cpp: the lines of the log.
#include "files/repair_log.h"

#include <utility>

#include "boarddb/board.h"
#include "boarddb/component.h"
#include "boarddb/text_string.h"
#include "boarddb/view_lengths.h"
#include "common/dates.h"
#include "common/names.h"
#include "files/legal_codes.h"
#include "platform/io_result.h"

namespace kdx {
namespace {

// A line of entries such as "(Width :10mil) (Layer :1)".
class Entries {
 public:
  // What counts is whether there is a designator, not whether it has text: an empty one still
  // makes this a member's line. With U1 the line starts as "(Comp :U1)", without one it starts
  // empty.
  explicit Entries(const std::optional<std::string>& designator) : isMember(designator.has_value()) {
    if (designator) Begin("(Comp :" + *designator + ")");
  }

  // Replaces the whole line, including the "(Comp :" entry from the constructor, so it has to come
  // before any Add whose entry is to stay.
  void Begin(std::string text) {
    line = std::move(text);
    isBegun_ = true;
  }

  // Returns the object itself so that entries can be chained. The space depends on isBegun_ and
  // not on the line being empty: after Begin with an empty free text, the next entry still gets
  // its space.
  Entries& Add(const char* name, const std::string& value) {
    if (isBegun_) line += ' ';
    isBegun_ = true;
    line += '(' + std::string(name) + value + ')';
    return *this;
  }
  Entries& Add(const char* name, Length length) { return Add(name, FormatViewLength(length)); }
  Entries& Number(const char* name, int number) { return Add(name, std::to_string(number)); }
  Entries& Angle(const char* name, Real angle) { return Add(name, FixedText(angle, 0, 3)); }
  // Places are told for what lies on the board only.
  Entries& Place(const char* name, Length coordinate) { return isMember ? *this : Add(name, coordinate); }

  std::string line;
  const bool isMember;

 private:
  bool isBegun_ = false;
};

// The code that the file had, where it was replaced.
class Codes {
 public:
  explicit Codes(const Record* record) : record_(record) {}
  // A code that ReplacedCode knows for the record wins over the one in the image, so the old line
  // tells what the file really held. If the file gave layer 90 and reading made it 1, the image
  // holds 1 and the line shows 90.
  int operator()(CodeField field, int code) const { return ReplacedCode(record_, field).value_or(code); }

 private:
  const Record* record_;  // null for the new values
};

void Describe(Entries& entries, const TextString& text, const Codes& codes) {
  // A member's text becomes an entry after the designator. A free text opens the line itself,
  // without name or brackets, and that is why Begin is used there.
  if (entries.isMember)
    entries.Add("String :", text.Text);
  else
    entries.Begin(text.Text);
  // For a member both places are left out, so its line goes on from the text straight to the size.
  entries.Place("X:", text.X).Place("Y:", text.Y).Add("Size :", text.Height).Angle("Angle :", text.Rotation);
  entries.Number("Font :", codes(CodeField::Font, text.Font)).Number("Layer :", codes(CodeField::Layer, text.Layer));
}

void Describe(Entries& entries, const Track& track, const Codes& codes) {
  entries.Place("X1:", track.X1).Place("Y1:", track.Y1).Place("X2:", track.X2).Place("Y2:", track.Y2);
  entries.Add("Width :", track.Width).Number("Layer :", codes(CodeField::Layer, track.Layer));
}

void Describe(Entries& entries, const Arc& arc, const Codes& codes) {
  entries.Place("X:", arc.X).Place("Y:", arc.Y).Add("Radius :", arc.Radius);
  entries.Angle("Angle1 :", arc.StartAngle).Angle("Angle2 :", arc.EndAngle).Add("Width :", arc.Width);
  entries.Number("Layer :", codes(CodeField::Layer, arc.Layer));
}

void Describe(Entries& entries, const Fill& fill, const Codes& codes) {
  entries.Place("X1:", fill.X1).Place("Y1:", fill.Y1).Place("X2:", fill.X2).Place("Y2:", fill.Y2);
  entries.Number("Layer :", codes(CodeField::Layer, fill.Layer));
}

void Describe(Entries& entries, const Via& via, const Codes& codes) {
  entries.Place("X:", via.X).Place("Y:", via.Y).Add("Size :", via.Diameter).Add("Hole Size :", via.HoleSize);
  entries.Number("Layer Pair:", codes(CodeField::DrillPair, via.DrillPair));
  entries.Add("Solder: ", via.SolderMaskExpansion).Add("Pwr/Gnd: ", via.PlaneClearance);
}

// The size and shape entries come three times under the same names, for top, middle and bottom.
// Their order alone tells them apart in the log, so it has to stay as it is.
void Describe(Entries& entries, const Pad& pad, const Codes& codes) {
  entries.Place("X:", pad.X).Place("Y:", pad.Y);
  entries.Add("XSize :", pad.TopSizeX).Add("YSize :", pad.TopSizeY);
  entries.Number("Shape:", codes(CodeField::TopShape, pad.TopShape));
  entries.Add("XSize :", pad.MidSizeX).Add("YSize :", pad.MidSizeY);
  entries.Number("Shape:", codes(CodeField::MidShape, pad.MidShape));
  entries.Add("XSize :", pad.BottomSizeX).Add("YSize :", pad.BottomSizeY);
  entries.Number("Shape:", codes(CodeField::BottomShape, pad.BottomShape));
  entries.Add("Hole Size :", pad.HoleSize);
  entries.Number("PwrGnd:", codes(CodeField::PlaneConnection, pad.PlaneConnection));
  entries.Number("Layer :", codes(CodeField::Layer, pad.Layer));
  entries.Add("Solder: ", pad.SolderMaskExpansion).Add("Paste: ", pad.PasteMaskExpansion);
  entries.Add("Pwr/Gnd: ", pad.PlaneClearance).Add("Conductor: ", pad.ReliefConductorWidth);
  entries.Add("Air Gap: ", pad.ReliefAirGap);
}

// A component's line has no codes to put back, so that parameter goes unused. Begin drops the
// "(Comp :" entry, as the name is told here: designator U1 gives "(Name :U1) (X:" and then the
// place. The coordinates go through Add and not Place, so they are told even while a designator is
// set.
void Describe(Entries& entries, const Component& component, const Codes&) {
  const std::string name = component.Designator ? GetStringText(component.Designator) + ") " : "";
  entries.Begin("(Name :" + name + "(X:" + FormatViewLength(component.X) + ")");
  entries.Add("Y:", component.Y).Add("MinX :", component.BoxX1).Add("MinY :", component.BoxY1);
  entries.Add("MaxX :", component.BoxX2).Add("MaxY :", component.BoxY2);
}

struct Title {
  // RepairLog::Add takes `member` while a designator is set and `free` otherwise.
  const char *member, *free;
};
Title TitleOf(RecordKind kind) {
  switch (kind) {
    case RecordKind::String: return {"Comp Text :", "Free Text : "};
    case RecordKind::Track: return {"Comp Track : ", "Free Track : "};
    case RecordKind::Arc: return {"Comp Arc  : ", "Free Arc  : "};
    case RecordKind::Fill: return {"Comp Fill  : ", "Free Fill  : "};
    case RecordKind::Via: return {"Comp Via : ", "Free Via  : "};
    case RecordKind::Pad: return {"Comp Pad   : ", "Free Pad   : "};
    default: return {"Component : ", "Component : "};
  }
}

}  // namespace

// The reset comes first so that null leaves no designator behind; otherwise free records would be
// logged as members of the component before them. The choice holds for all entries until the next
// call.
void RepairLog::SetComponent(const Component* component) {
  designator_.reset();
  if (component) designator_ = GetComponentDesignatorText(component);
}

// Runs at the first entry and not at the start, so a board without repairs gets no log file. Later
// calls return at once, also after the log was given up.
void RepairLog::Open() {
  if (isOpen_ || isGivenUp_) return;
  fileName_ = ChangeFileExtension(GetBoardFileName(), "VLD");
  isOpen_ = file_.Create(fileName_);
  WriteLine("Data Integrity Report for PCB file :  " + GetBoardFileName());
  WriteLine(CurrentDateText() + " at " + CurrentTimeText());
  WriteLine("");
}

// The result is taken even when nothing was written, so a failure left by Create is noticed at the
// first title line. After a failure the file is discarded and isGivenUp_ keeps Open from trying
// again; further entries are then dropped without a message.
void RepairLog::WriteLine(const std::string& line) {
  if (isOpen_) file_.WriteLine(line);
  if (!TakeIoResult()) return;
  file_.Discard();
  isOpen_ = false;
  isGivenUp_ = true;
}

// Both lines start from the same designator and differ in their codes: the old one looks up what
// the file gave for `record`, the new one shows the image as it is. The title goes by the kind of
// the new image.
template <typename T>
void RepairLog::Add(const T* record, const T& old, const T& now) {
  Open();
  Entries before(designator_), after(designator_);
  Describe(before, old, Codes(record));
  Describe(after, now, Codes(nullptr));
  const Title title = TitleOf(now.Kind);
  WriteLine((designator_ ? title.member : title.free) + before.line);
  WriteLine("New Values: " + after.line);
  WriteLine("");
}

// The template's body is in this file, so other files can link only to the kinds instantiated
// here. A further kind needs its line here, a Describe of its own and a title in TitleOf.
template void RepairLog::Add(const TextString*, const TextString&, const TextString&);
template void RepairLog::Add(const Track*, const Track&, const Track&);
template void RepairLog::Add(const Arc*, const Arc&, const Arc&);
template void RepairLog::Add(const Fill*, const Fill&, const Fill&);
template void RepairLog::Add(const Via*, const Via&, const Via&);
template void RepairLog::Add(const Pad*, const Pad&, const Pad&);
template void RepairLog::Add(const Component*, const Component&, const Component&);

// Names the component last given to SetComponent, so that has to be called first.
void RepairLog::AddDuplicatePads(const std::string& name) {
  Open();
  WriteLine("Duplicate pads \"\"" + name + "\"\" in component " + designator_.value_or(""));
}

// False when no entry was ever added, when the log was given up and when closing fails. The
// closing line reaches the file only if it is open. The last result is taken so that a failed log
// isn't mistaken for a failure of whatever runs next.
bool RepairLog::Close() {
  WriteLine("End of Data Integrity Report");
  const bool isWritten = isOpen_ && file_.Close();
  TakeIoResult();
  return isWritten;
}

}  // namespace kdx
