// library_conversion.cpp: the records of older component libraries and what each becomes.
#include "files/library_conversion.h"

#include <algorithm>
#include <vector>

#include "boarddb/templates.h"
#include "common/cursor.h"
#include "common/kept_names.h"
#include "common/messages.h"
#include "common/progress.h"
#include "common/status_line.h"
#include "common/strings.h"
#include "files/libraries.h"
#include "files/library_image.h"
#include "files/packed_fields.h"
#include "files/pattern_records.h"
#include "files/quillbay_codes.h"
#include "platform/files.h"
#include "platform/io_result.h"

namespace kdx {
namespace {

// Turns the bytes of an older library into a new library image. Convert reads the whole file and
// has the format's directory reader list the patterns. It then calls the format's converter, one
// primitive at a time, until a pattern's count is used up or its records run out. The primitives
// gather in a PatternWriter, whose count and body go into a LibraryImage, and that image is
// written once at the end. What differs between the two formats is held in the two functions of an
// OldFormat.
constexpr size_t oldRecordSize = 16;

// Takes the records of an old library one after the other.
class OldRecords {
 public:
  // Records count from 0 at the start of the file, so a `first` of 3 starts at byte 48.
  OldRecords(std::string_view bytes, int first) : bytes_(bytes), next_(size_t(first) * oldRecordSize) {}

  // Gives an empty view once a record would reach past the end, and keeps doing so. The converters
  // go on with the empty record without a check; Convert asks IsCut afterwards and drops the
  // pattern.
  std::string_view Take() {
    // In a file of 40 bytes, record 1 ends at 32 and fits, while record 2 would end at 48 and is
    // cut: half a record is never handed out.
    isCut_ |= next_ + oldRecordSize > bytes_.size();
    if (isCut_) return {};
    const std::string_view record = bytes_.substr(next_, oldRecordSize);
    next_ += oldRecordSize;
    return record;
  }
  bool IsCut() const { return isCut_; }

 private:
  std::string_view bytes_;
  size_t next_;
  bool isCut_ = false;
};

struct OldPattern {
  std::string name;
  int count, firstRecord;
};

// What sets one old format apart from the other; Convert does the rest for both.
struct OldFormat {
  std::vector<OldPattern> (*readDirectory)(std::string_view bytes);
  // It takes as many records as its primitive needs, one or two, so that the next call starts at
  // the next primitive.
  void (*convert)(OldRecords& records, PatternWriter& writer);  // one primitive
};

Length ByteMilsAt(std::string_view record, size_t offset) { return Mil(ByteAt(record, offset)); }

// Reads four lengths of two bytes each, from `offset` on. The layer, and the width of a track, are
// left to the caller.
template <typename T>
T LineAt(T image, std::string_view record, size_t offset) {  // of a track or a fill
  image.X1 = MilsAt(record, offset);
  image.Y1 = MilsAt(record, offset + 2);
  image.X2 = MilsAt(record, offset + 4);
  image.Y2 = MilsAt(record, offset + 6);
  return image;
}

// The old records know one size and one shape for a pad, which here hold for its top, middle and
// bottom alike.
void SetSizes(Pad& pad, Length x, Length y, int shape) {
  pad.TopSizeX = pad.MidSizeX = pad.BottomSizeX = x;
  pad.TopSizeY = pad.MidSizeY = pad.BottomSizeY = y;
  pad.TopShape = pad.MidShape = pad.BottomShape = static_cast<std::int16_t>(shape);
}

// --- "MARLIX PCBLIB 10"

std::vector<OldPattern> ReadDirectory10(std::string_view bytes) {
  std::vector<OldPattern> patterns;
  // Entry i is record i, behind the header in record 0. Entry 3, for example, has its name at
  // bytes 48 to 59, its count at 60 and its first record at 62.
  for (int i = 1; i <= 500; ++i) {
    const std::string_view entry = OldRecords(bytes, i).Take();
    // A first record of 0 marks an entry that is not in use.
    if (const int first = NumberAt(entry, 14)) patterns.push_back({TextAt(entry, 0, 12), NumberAt(entry, 12), first});
  }
  return patterns;
}

// Word 0 of the record tells the kind and word 2 the layer. An unknown kind writes nothing but has
// used up its record and one of the pattern's count, so the writer may end with fewer primitives
// than the directory names.
void Convert10(OldRecords& records, PatternWriter& writer) {
  const std::string_view record = records.Take();
  const auto layer = static_cast<std::int16_t>(WordAt(record, 2));
  switch (WordAt(record, 0)) {
    case 1: {
      Arc arc = ArcTemplate;
      arc.Layer = layer;
      arc.X = MilsAt(record, 4);
      arc.Y = MilsAt(record, 6);
      arc.Radius = MilsAt(record, 8);
      arc.StartAngle = WordAt(record, 10);
      arc.EndAngle = WordAt(record, 12);
      arc.Width = MilsAt(record, 14);
      return writer.Write(&arc);
    }
    case 2: {
      Fill fill = LineAt(FillTemplate, record, 4);
      fill.Layer = layer;
      return writer.Write(&fill);
    }
    case 3: {
      Pad pad = PadTemplate;
      pad.Layer = layer;
      pad.X = MilsAt(record, 4);
      pad.Y = MilsAt(record, 6);
      SetSizes(pad, MilsAt(record, 8), MilsAt(record, 10), WordAt(record, 14));
      pad.HoleSize = MilsAt(record, 12);
      // A pad goes on in a second record. Its name fills nine bytes there, a length and up to
      // eight characters, which is why the next word starts at the odd offset 9.
      const std::string_view more = records.Take();
      pad.Name = ShortTextAt(more, 0, 8);
      pad.PlaneConnection = static_cast<std::uint8_t>(WordAt(more, 9));
      return writer.Write(&pad);
    }
    case 5: {
      Track track = LineAt(TrackTemplate, record, 4);
      track.Layer = layer;
      track.Width = MilsAt(record, 12);
      return writer.Write(&track);
    }
    case 6: {
      TextString string = StringTemplate;
      string.Layer = layer;
      string.X = MilsAt(record, 4);
      string.Y = MilsAt(record, 6);
      string.Height = MilsAt(record, 8);
      string.Rotation = WordAt(record, 12);
      // The length of the text stands in the first record, the text itself in the second.
      string.Text = TextAt(records.Take(), 0, size_t(NumberAt(record, 14)));
      return writer.Write(&string);
    }
    case 8: {
      // A via takes no layer from the record and keeps that of the template.
      Via via = ViaTemplate;
      via.X = MilsAt(record, 4);
      via.Y = MilsAt(record, 6);
      via.Diameter = MilsAt(record, 8);
      via.HoleSize = MilsAt(record, 10);
      via.DrillPair = static_cast<std::uint8_t>(ByteAt(record, 14));
      return writer.Write(&via);
    }
    default: return;
  }
}

// --- "PCB 4 LIBRARY"

std::vector<OldPattern> ReadDirectory4(std::string_view bytes) {
  std::vector<OldPattern> patterns;
  for (int i = 0; i < 200; ++i) {
    // An entry takes two records: entry 0 has records 1 and 2, entry 1 has 3 and 4. The name is in
    // the first, the count and the first record of the body in the second.
    OldRecords records(bytes, 2 * i + 1);
    const std::string_view name = records.Take(), place = records.Take();
    if (const int first = WordAt(place, 4); first > 0)
      patterns.push_back({ShortTextAt(name, 2, 13), NumberAt(place, 2), first});
  }
  return patterns;
}

// One old record can hold several arcs, so the writer may end with more primitives than the
// pattern's count. That is why Convert passes on writer.Count() and not the old count.
void WriteArcs4(Arc arc, int quadrants, PatternWriter& writer) {
  ForEachQuillbayArc(quadrants, [&](int start, int end) {
    arc.StartAngle = start;
    arc.EndAngle = end;
    writer.Write(&arc);
  });
}

Pad Pad4(std::string_view record, std::string_view more) {
  Pad pad = PadTemplate;
  pad.X = MilsAt(record, 2);
  pad.Y = MilsAt(record, 4);
  // Greater plane values count as 7 before they index the table.
  const int shape = ByteAt(record, 12), plane = std::min(ByteAt(record, 13), 7);
  // Shapes 2 and 4 have a height of their own; for the others the width serves as both. A pad of
  // 60 by 100 stays so with shape 2, becomes 60 by 60 with shape 3, and with shape 4 becomes round
  // at 60 by 100.
  const bool keepsHeight = shape == 2 || shape == 4;
  SetSizes(pad, MilsAt(record, 6), MilsAt(record, keepsHeight ? 8 : 6), shape == 2 || shape == 3 ? shape : RoundShape);
  pad.HoleSize = MilsAt(record, 10);
  pad.PlaneConnection = quillbayPlaneConnections[plane];
  pad.Name = ShortTextAt(more, 2, 8);
  return pad;
}

TextString String4(std::string_view record, std::string_view more) {
  TextString string = StringTemplate;
  string.X = MilsAt(record, 2);
  string.Y = MilsAt(record, 4);
  string.Height = MilsAt(record, 6);
  SetQuillbayOrientation(string, ByteAt(record, 9));
  string.Text = ShortTextAt(more, 2, 13);
  return string;
}

void Convert4(OldRecords& records, PatternWriter& writer) {
  const std::string_view record = records.Take();
  const int kind = ByteAt(record, 1), code = ByteAt(record, 0);
  // The second record is taken before the layer is checked. A pad or string that is then passed
  // over has still used both its records, and the next call starts in the right place.
  const std::string_view more = kind == 3 || kind == 6 ? records.Take() : std::string_view();
  // A layer code past the end of the table drops the primitive.
  if (code >= int(quillbayLayers.size())) return;
  const auto write = [&](auto image) {
    image.Layer = quillbayLayers[code];
    writer.Write(&image);
  };
  switch (kind) {
    case 1: {
      Arc arc = ArcTemplate;
      // Arcs go through WriteArcs4 instead of `write`, so their layer is set here.
      arc.Layer = quillbayLayers[code];
      arc.X = MilsAt(record, 2);
      arc.Y = MilsAt(record, 4);
      arc.Radius = MilsAt(record, 6);
      arc.Width = ByteMilsAt(record, 9);
      return WriteArcs4(arc, ByteAt(record, 8), writer);
    }
    case 2: return write(LineAt(FillTemplate, record, 2));
    case 3: return write(Pad4(record, more));
    case 5: {
      Track track = LineAt(TrackTemplate, record, 2);
      track.Width = ByteMilsAt(record, 10);
      return write(track);
    }
    case 6: return write(String4(record, more));
    case 8: {
      Via via = ViaTemplate;
      via.X = MilsAt(record, 2);
      via.Y = MilsAt(record, 4);
      via.Diameter = ByteMilsAt(record, 6);
      via.HoleSize = MilsAt(record, 10);
      return write(via);
    }
    default: return;
  }
}

// --- Both

// Names that differ in their thirteenth character alone would hide one another.
std::string NewNameIn(const LibraryImage& library, std::string_view name) {
  std::string fresh(CutText(name, patternNameLength));
  for (int n = 2;; ++n) {
    const int entry = library.Find(fresh);
    // Find also answers with a name that differs in case alone. Such a name is no clash here, so
    // "Res" and "RES" can both be stored.
    if (!entry || library.NameOf(entry) != fresh) return fresh;
    const std::string number = "_" + LongToStr(n);
    // The name is cut to make room for the number. If "CONNECTOR-25" is taken, "CONNECTOR-_2" is
    // tried next, and with 10 it would be "CONNECTOR_10": twelve characters each time.
    fresh = std::string(CutText(name, 12 - number.size())) + number;
  }
}

bool Convert(const OldFormat& format, const std::string& oldFileName, const std::string& newFileName) {
  const BusyCursor busy;
  const std::optional<std::string> bytes = ReadWholeFile(oldFileName);
  if (!bytes) {
    ReportUnreadableFile();
    return false;
  }
  LibraryImage library;
  std::string lost;
  for (const OldPattern& pattern : format.readDirectory(*bytes)) {
    SetStatusMessage("Library Pattern " + pattern.name);
    PumpMessages();
    PatternWriter writer{WorldPoint()};
    OldRecords records(*bytes, pattern.firstRecord);
    for (int left = pattern.count; left > 0 && !records.IsCut(); --left) format.convert(records, writer);
    // A pattern whose records ran out is left out whole, even if some primitives were read. Its
    // name joins the list that is reported at the end. A pattern without primitives is passed over
    // silently.
    if (records.IsCut()) {
      lost += (lost.empty() ? "" : ", ") + pattern.name;
    } else if (writer.Count() > 0 && !library.Add(NewNameIn(library, pattern.name), writer.Count(), writer.Body())) {
      ShowLibraryFullMessage();
      break;
    }
    if (OperationAborted) break;
  }
  ClearStatusMessage();
  // Checked before anything is written, so stopping leaves the file at the new name as it was.
  if (OperationAborted) return false;
  ReportLostPatterns(oldFileName, lost);
  const bool isWritten = WriteWholeFile(newFileName, library.Bytes());
  CheckIoError();
  return isWritten;
}

}  // namespace

OldLibraryFormat OldFormatOf(std::string_view bytes) {
  // This signature is a short text at offset 2, whose 13 characters end with the first record; the
  // other one starts at byte 0.
  if (ShortTextAt(bytes.substr(0, oldRecordSize), 2, 13) == "PCB 4 LIBRARY") return OldLibraryFormat::Pcb4;
  return bytes.starts_with("MARLIX PCBLIB 10") ? OldLibraryFormat::Format10 : OldLibraryFormat::None;
}

bool ConvertLibraryFormat10(const std::string& oldFileName, const std::string& newFileName) {
  return Convert({ReadDirectory10, Convert10}, oldFileName, newFileName);
}

bool ConvertPcb4Library(const std::string& oldFileName, const std::string& newFileName) {
  return Convert({ReadDirectory4, Convert4}, oldFileName, newFileName);
}

}  // namespace kdx
