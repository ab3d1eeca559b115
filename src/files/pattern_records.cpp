// pattern_records.cpp: the layout of each kind of primitive in a library. Masks, planes and line widths stand where
// older programs left zeros, with a byte that says so: these programs pass over them.
#include "files/pattern_records.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "boarddb/arc.h"
#include "boarddb/component.h"
#include "boarddb/constructors.h"
#include "boarddb/extents.h"
#include "boarddb/pad.h"
#include "boarddb/templates.h"
#include "boarddb/text_string.h"
#include "common/kept_names.h"
#include "common/progress.h"
#include "files/board_check.h"
#include "files/legal_codes.h"
#include "files/library_image.h"
#include "files/packed_fields.h"
#include "geometry/angles.h"
#include "platform/code_page.h"
#include "platform/io_result.h"

namespace kdx {
namespace {

// These numbers stand in the first word of a record in the files, so they must not change.
enum Kind { ArcKind = 1, FillKind, SimplePadKind, TrackKind = 5, StringKind, ViaKind = 8, PadKind };

// In this order behind the name of a pad.
constexpr std::array padDetails = {&Pad::SolderMaskExpansion, &Pad::PasteMaskExpansion, &Pad::ReliefConductorWidth,
                                   &Pad::ReliefAirGap, &Pad::PlaneClearance};

// Held to the range of coordinates on both sides, since places are relative to the reference point
// and may be negative.
Length PlaceAt(std::string_view record, size_t offset) {
  return std::clamp(LongAt(record, offset), -maxCoordinate, maxCoordinate);
}

std::int16_t CodeAt(std::string_view record, size_t offset, CodeField field) {
  return static_cast<std::int16_t>(LegalCode(field, WordAt(record, offset)));
}

// There is always one record more than full ones: an empty text takes one, a text that fills one
// record exactly takes two. PatternWriter pads texts to match this.
int TextRecordsOf(std::string_view string) { return NumberAt(string, 24) / int(libraryRecordSize) + 1; }

// Walks through the body record by record and adds what it finds to the lists. Each primitive
// starts from its template, so fields that the file lacks have sensible values, and goes through
// Push. Records have no marks between them: each method must take exactly as many as its kind has,
// or all that follows is misread.
class PatternReader {
 public:
  PatternReader(std::string_view body, PatternLists& lists) : body_(body), lists_(lists) {}

  bool Read(int count) {
    const AbortAside aside;  // set by exhausted memory
    // The count is of primitives, not of records: a pad or a string takes several.
    for (; count > 0 && !OperationAborted && !isCut_; --count) ReadPrimitive();
    KeepReplacedCodes(nullptr);
    // No board has room for a pattern whose records are not where they should be.
    const bool isWhole = !isCut_ && std::int64_t{reach_.X2} - reach_.X1 <= maxCoordinate &&
                         std::int64_t{reach_.Y2} - reach_.Y1 <= maxCoordinate;
    // Shifted records show as wild places, so the extent is checked as well as the length. What
    // was pushed before stays in the lists; the caller has to go by the answer.
    if (!isWhole) SetIoResult(IoBadNumber);
    return isWhole && !OperationAborted;
  }

 private:
  // At the end of the body this gives what is left, even nothing, and marks the pattern as cut.
  // The fields of a short record read as 0, so the methods need no checks of their own.
  std::string_view Take() {
    isCut_ |= body_.size() < libraryRecordSize;
    const std::string_view record = body_.substr(0, libraryRecordSize);
    body_.remove_prefix(record.size());
    return record;
  }

  void ReadPrimitive() {
    const std::string_view record = Take();
    switch (WordAt(record, 0)) {
      case ArcKind: return ReadArc(record);
      case FillKind: return ReadFill(record);
      case SimplePadKind: return ReadSimplePad(record);
      case PadKind: return ReadPad(record);
      case TrackKind: return ReadTrack(record);
      case StringKind: return ReadString(record);
      case ViaKind: return ReadVia(record);
      // A record of an unknown kind is passed over as a single one.
      default: return;
    }
  }

  template <typename T>
  T* Push(T& image, T* (*push)(const T&, T*&), T*& head) {
    // Once a record was missing, the image may consist of zeros in part, so it doesn't get into
    // the lists.
    if (isCut_) return nullptr;
    HoldMemberToRange(image);
    T* const made = push(image, head);
    // Collects the extent of all that was made, which Read checks at the end.
    if (made) reach_ = UnionBox(reach_, GetIndexBox(made));
    return made;
  }

  void ReadArc(std::string_view record) {
    Arc image = ArcTemplate;
    image.Layer = CodeAt(record, 2, CodeField::Layer);
    image.X = PlaceAt(record, 4);
    image.Y = PlaceAt(record, 8);
    image.Radius = LongAt(record, 12);
    image.StartAngle = RealAt(record, 16);
    image.EndAngle = RealAt(record, 22);
    image.Width = LongAt(record, 28);
    NormalizeArcAngles(Push(image, NewArcPush, lists_.Arcs));
  }

  void ReadFill(std::string_view record) {
    Fill image = FillTemplate;
    image.Layer = CodeAt(record, 2, CodeField::Layer);
    image.X1 = PlaceAt(record, 4);
    image.Y1 = PlaceAt(record, 8);
    image.X2 = PlaceAt(record, 12);
    image.Y2 = PlaceAt(record, 16);
    Push(image, NewFillPush, lists_.Fills);
  }

  void ReadTrack(std::string_view record) {
    Track image = TrackTemplate;
    image.Layer = CodeAt(record, 2, CodeField::Layer);
    image.X1 = PlaceAt(record, 4);
    image.Y1 = PlaceAt(record, 8);
    image.X2 = PlaceAt(record, 12);
    image.Y2 = PlaceAt(record, 16);
    image.Width = LongAt(record, 20);
    Push(image, NewTrackPush, lists_.Tracks);
  }

  void ReadVia(std::string_view record) {
    Via image = ViaTemplate;
    image.X = PlaceAt(record, 4);
    image.Y = PlaceAt(record, 8);
    image.Diameter = LongAt(record, 12);
    image.HoleSize = LongAt(record, 16);
    image.DrillPair = static_cast<std::uint8_t>(LegalCode(CodeField::DrillPair, ByteAt(record, 22)));
    // Without this byte the two fields hold zeros that mean nothing, and the values of the
    // template stay.
    if (ByteAt(record, 23)) {
      image.SolderMaskExpansion = LongAt(record, 24);
      image.PlaneClearance = LongAt(record, 28);
    }
    Push(image, NewViaPush, lists_.Vias);
  }

  void ReadString(std::string_view record) {
    TextString image = StringTemplate;
    image.Layer = CodeAt(record, 2, CodeField::Layer);
    image.X = PlaceAt(record, 4);
    image.Y = PlaceAt(record, 8);
    image.Height = LongAt(record, 12);
    image.Font = static_cast<std::int16_t>(LegalCode(CodeField::Font, ByteAt(record, 16)));
    image.Mirrored = ByteAt(record, 17) != 0;
    image.Rotation = NormaliseTurn(RealAt(record, 18));
    if (ByteAt(record, 30)) image.LineWidth = LongAt(record, 26);
    std::string text;  // still encoded: a character may lie in two records
    // Each piece ends at its first zero byte, which drops the padding of the last record.
    for (int left = TextRecordsOf(record); left > 0 && !isCut_; --left) {
      const std::string_view piece = Take();
      text += piece.substr(0, piece.find('\0'));
    }
    // The count is in encoded bytes, so the text is cut before it is decoded.
    image.Text = DecodeText(std::string_view(text).substr(0, size_t(NumberAt(record, 24))));
    TextString* const string = Push(image, NewStringPush, lists_.Strings);
    SetStringText(string, image.Text);  // with its blanks
    UpdateStringBox(string);
  }

  void ReadSimplePad(std::string_view record) {
    Pad image = PadTemplate;
    // This kind has one size and shape, which go to all three layers.
    image.TopSizeX = image.MidSizeX = image.BottomSizeX = LongAt(record, 12);
    image.TopSizeY = image.MidSizeY = image.BottomSizeY = LongAt(record, 16);
    image.HoleSize = LongAt(record, 20);
    image.TopShape = image.MidShape = image.BottomShape = CodeAt(record, 24, CodeField::TopShape);
    PushPad(image, record);
  }

  void ReadPad(std::string_view record) {
    Pad image = PadTemplate;
    image.HoleSize = LongAt(record, 12);
    image.Rotation = NormaliseTurn(RealAt(record, 16));
    // The records of a pad are the pad itself, its name and its sizes. The first is already taken,
    // so the sizes lie one record ahead. They are looked at here because PushPad needs them before
    // it takes the name; the offset is held to the end, since substr would throw beyond it.
    const std::string_view sizes = body_.substr(std::min(libraryRecordSize, body_.size()));
    image.TopSizeX = LongAt(sizes, 2);
    image.TopSizeY = LongAt(sizes, 6);
    image.TopShape = CodeAt(sizes, 10, CodeField::TopShape);
    image.MidSizeX = LongAt(sizes, 12);
    image.MidSizeY = LongAt(sizes, 16);
    image.MidShape = CodeAt(sizes, 20, CodeField::MidShape);
    image.BottomSizeX = LongAt(sizes, 22);
    image.BottomSizeY = LongAt(sizes, 26);
    image.BottomShape = CodeAt(sizes, 30, CodeField::BottomShape);
    PushPad(image, record);
    // Passes over the sizes. If they were not there, this is what marks the pattern as cut.
    Take();
  }

  void PushPad(Pad& image, std::string_view record) {
    image.Layer = CodeAt(record, 2, CodeField::Layer);
    image.X = PlaceAt(record, 4);
    image.Y = PlaceAt(record, 8);
    // Taken before anything is decided about the pad: a missing name record keeps it out of the
    // list, and a pad that is left out still uses up its records.
    const std::string_view name = Take();
    image.Name = CutText(ShortTextAt(name, 0, 8), padNameLength);
    image.PlaneConnection = static_cast<std::uint8_t>(LegalCode(CodeField::PlaneConnection, ByteAt(name, 9)));
    // This byte also speaks for the relief entries, although they stand in the first record.
    if (ByteAt(name, 11)) {
      image.ReliefEntries = static_cast<std::int16_t>(WordAt(record, 22));
      for (size_t i = 0; i < padDetails.size(); ++i) image.*padDetails[i] = LongAt(name, 12 + 4 * i);
    }
    // Proxy pads don't get into a pattern; the writer leaves them out too.
    if (image.TopShape == ProxyShape) return;
    if (Pad* pad = Push(image, NewPadPush, lists_.Pads)) pad->PlaneConnection = image.PlaneConnection;
  }

  std::string_view body_;
  PatternLists& lists_;
  WorldBox reach_{};  // with the reference point
  bool isCut_ = false;
};

}  // namespace

bool ReadPattern(std::string_view body, int count, PatternLists& lists) {
  return PatternReader(body, lists).Read(count);
}

// Finds the length of a pattern without making anything. The records counted for each kind have to
// agree with what PatternReader takes: 3 for a pad, 2 for a simple pad, 1 and those of its text
// for a string, 1 for the rest. A body that ends too early gives its own size.
size_t PatternSize(std::string_view body, int count) {
  size_t size = 0;
  for (; count > 0 && size < body.size(); --count) {
    const std::string_view record = body.substr(size, libraryRecordSize);
    const int kind = WordAt(record, 0);
    const size_t more = kind == PadKind         ? 2
                        : kind == SimplePadKind ? 1
                        : kind == StringKind    ? TextRecordsOf(record)
                                                : 0;
    size += (1 + more) * libraryRecordSize;
  }
  return std::min(size, body.size());
}

// Counts the primitive, so it may be called only for one that is written. All bytes start as zero,
// which is what unused fields hold. A via has no layer, and its field stays 0.
std::string PatternWriter::Begin(int kind, const PrimitiveHeader* primitive) {
  ++count_;
  std::string record(libraryRecordSize, '\0');
  PutWord(record, 0, kind);
  if (kind != ViaKind) PutWord(record, 2, primitive->Layer);
  return record;
}

// Places are stored relative to the reference point. The difference is made in 64 bits, as two far
// coordinates could overflow a Length.
void PatternWriter::PutPlace(std::string& record, size_t offset, Length x, Length y) const {
  PutLong(record, offset, ToLength(std::int64_t{x} - reference_.X));
  PutLong(record, offset + 4, ToLength(std::int64_t{y} - reference_.Y));
}

void PatternWriter::Write(const Arc* arc) {
  std::string record = Begin(ArcKind, arc);
  PutPlace(record, 4, arc->X, arc->Y);
  PutLong(record, 12, arc->Radius);
  PutReal(record, 16, arc->StartAngle);
  PutReal(record, 22, arc->EndAngle);
  PutLong(record, 28, arc->Width);
  body_ += record;
}

void PatternWriter::Write(const Fill* fill) {
  std::string record = Begin(FillKind, fill);
  PutPlace(record, 4, fill->X1, fill->Y1);
  PutPlace(record, 12, fill->X2, fill->Y2);
  body_ += record;
}

void PatternWriter::Write(const Track* track) {
  std::string record = Begin(TrackKind, track);
  PutPlace(record, 4, track->X1, track->Y1);
  PutPlace(record, 12, track->X2, track->Y2);
  PutLong(record, 20, track->Width);
  body_ += record;
}

void PatternWriter::Write(const Via* via) {
  std::string record = Begin(ViaKind, via);
  PutPlace(record, 4, via->X, via->Y);
  PutLong(record, 12, via->Diameter);
  PutLong(record, 16, via->HoleSize);
  PutWord(record, 20, 1);
  PutByte(record, 22, via->DrillPair);
  // Tells ReadVia that the two values behind it are meant.
  PutByte(record, 23, 1);
  PutLong(record, 24, via->SolderMaskExpansion);
  PutLong(record, 28, via->PlaneClearance);
  body_ += record;
}

void PatternWriter::Write(const TextString* string) {
  // Encoded first, because the count and the padding go by bytes and not by characters.
  const std::string text = EncodeText(string->Text);
  std::string record = Begin(StringKind, string);
  PutPlace(record, 4, string->X, string->Y);
  PutLong(record, 12, string->Height);
  PutByte(record, 16, string->Font);
  PutByte(record, 17, string->Mirrored);
  // The turn of a string is rounded to a whole number; that of a pad is written as it is.
  PutReal(record, 18, std::nearbyint(string->Rotation));
  PutWord(record, 24, static_cast<int>(text.size()));
  PutLong(record, 26, string->LineWidth);
  PutByte(record, 30, 1);
  body_ += record + text;
  // Adds from one zero byte to a whole record of them, never none. With a text that fills its
  // records exactly, the extra record is the one TextRecordsOf counts.
  body_.append(libraryRecordSize - text.size() % libraryRecordSize, '\0');
}

void PatternWriter::Write(const Pad* pad) {
  // Stands before Begin, so that a proxy pad is not counted either.
  if (IsProxyPad(pad)) return;
  std::string record = Begin(PadKind, pad);
  PutPlace(record, 4, pad->X, pad->Y);
  PutLong(record, 12, pad->HoleSize);
  PutReal(record, 16, pad->Rotation);
  PutWord(record, 22, pad->ReliefEntries);
  std::string name(libraryRecordSize, '\0');
  PutShortText(name, 0, 8, pad->Name);
  // Fills bytes 9 and 10, of which ReadPad uses the first.
  PutWord(name, 9, pad->PlaneConnection);
  PutByte(name, 11, 1);
  // Five values of 4 bytes each from offset 12 on. The order of padDetails is thus part of the
  // file format.
  for (size_t i = 0; i < padDetails.size(); ++i) PutLong(name, 12 + 4 * i, pad->*padDetails[i]);
  std::string sizes(libraryRecordSize, '\0');
  PutLong(sizes, 2, pad->TopSizeX);
  PutLong(sizes, 6, pad->TopSizeY);
  PutWord(sizes, 10, pad->TopShape);
  PutLong(sizes, 12, pad->MidSizeX);
  PutLong(sizes, 16, pad->MidSizeY);
  PutWord(sizes, 20, pad->MidShape);
  PutLong(sizes, 22, pad->BottomSizeX);
  PutLong(sizes, 26, pad->BottomSizeY);
  PutWord(sizes, 30, pad->BottomShape);
  // ReadPad expects the three records in just this order.
  body_ += record + name + sizes;
}

// The order of the kinds doesn't matter to the reader, since each record names its own. Within a
// kind the members keep the order of their list.
void PatternWriter::WriteMembers(const Component* component) {
  for (const Arc* arc = FirstComponentArc(component); arc; arc = NextArc(arc)) Write(arc);
  for (const Fill* fill = FirstComponentFill(component); fill; fill = NextFill(fill)) Write(fill);
  for (const Pad* pad = FirstComponentPad(component); pad; pad = NextPad(pad)) Write(pad);
  for (const TextString* string = FirstComponentString(component); string; string = NextString(string)) Write(string);
  for (const Track* track = FirstComponentTrack(component); track; track = NextTrack(track)) Write(track);
  for (const Via* via = FirstComponentVia(component); via; via = NextVia(via)) Write(via);
}

}  // namespace kdx
