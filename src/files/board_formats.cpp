// board_formats.cpp: recognises board files and knows their readers.
#include "files/board_formats.h"

#include <array>

#include "common/messages.h"
#include "common/strings.h"
#include "files/binary_board.h"
#include "files/old_binary_board.h"
#include "files/quillbay_board.h"
#include "files/text_board.h"
#include "platform/files.h"

namespace kdx {

// Empty until an importer assigns it, so DetectBoardFileFormat tests it before calling it.
std::function<bool(const std::string&)> IsPdifFile;

namespace {

// `text` is searched for anywhere in a line that was turned to upper case, so it has to be upper
// case itself. A text that is contained in another, as "PCB FILE 6" is in those with a version,
// must come after the longer ones.
struct Signature {
  const char* text;
  BoardFormat format;
};

// The first that the line contains decides.
constexpr Signature signatures[] = {
    {"*PAD", PadsFormat},
    {"SCHEMA", PadsFormat},
    {"PCB FILE 4", QuillbayFormat},
    {"PCB FILE 5", QuillbayFormat},
    {"PCB FILE 6 VERSION 1.10", TextFormat110},
    {"PCB FILE 6 VERSION 2.00", TextFormat200},
    {"PCB FILE 6 VERSION 2.10", TextFormat210},
    {"PCB FILE 6 VERSION 2.20", TextFormat220},
    {"PCB FILE 6 VERSION 2.30", TextFormat230},
    {"PCB FILE 6 VERSION 2.40", TextFormat240},
    {"PCB FILE 6 VERSION 2.50", TextFormat250},
    {"PCB FILE 6 VERSION 2.60", TextFormat260},
    {"PCB FILE 6", NewestTextFormat},  // without a version: 1.0
    {"PCB FILE 7", OldBinaryFormat7},
    {"PCB FILE 8", OldBinaryFormat8},
    {"PCB FILE 9 VERSION 1.10", BinaryFormat110},
    {"PCB FILE 9 VERSION 2.00", BinaryFormat200},
    {"PCB FILE 9 VERSION 2.10", BinaryFormat210},
    {"PCB FILE 9 VERSION 2.20", BinaryFormat220},
    {"PCB FILE 9 VERSION 2.30", BinaryFormat230},
    {"PCB FILE 9 VERSION 2.40", BinaryFormat240},
    {"PCB FILE 9 VERSION 2.50", BinaryFormat250},
    {"PCB FILE 9 VERSION 2.60", BinaryFormat260},
    {"PCB FILE 9 VERSION 2.70", BinaryFormat270},
    {"TANGO", TangoFormat},
    {"VERSION", TangoFormat},
};

// At most 80 bytes. A line end as the very first byte belongs to the line: some formats begin with a length of 10.
std::string FirstLine(std::string bytes) {
  // Just one byte goes. Without this, a file that begins with a line end would have an empty first
  // line and match nothing.
  if (!bytes.empty() && (bytes[0] == '\n' || bytes[0] == '\r')) bytes.erase(0, 1);
  // Without a line end find_first_of gives npos, the largest size_t, and the minimum is then 80.
  return bytes.substr(0, std::min<size_t>(bytes.find_first_of("\r\n"), 80));
}

// The readers get a version as the distance from the first format of their run: TextFormat100 is
// 0, TextFormat110 is 1, TextFormat200 is 2. These two checks stop the build when a format is
// added on one side only.
static_assert(NewestTextFormat - TextFormat100 == newestTextVersion);
static_assert(NewestBinaryFormat - BinaryFormat110 == newestBinaryVersion);

bool ReadText(const std::string& fileName, BoardFormat format, bool& hasBoardRecord) {
  const TextBoardResult result = ReadTextBoardFile(fileName, format - TextFormat100);
  hasBoardRecord = result.HasBoardRecord;
  return result.Read;
}

// Counts from BinaryFormat110, so BinaryFormat200 is version 1 here, while TextFormat200 is 2 in
// ReadText.
bool ReadBinary(const std::string& fileName, BoardFormat format, bool& hasBoardRecord) {
  const BinaryBoardResult result = ReadBinaryBoardFile(fileName, format - BinaryFormat110);
  hasBoardRecord = result.HasBoardRecord;
  return result.Read;
}

bool ReadOldBinary(const std::string& fileName, BoardFormat format, bool& hasBoardRecord) {
  return ReadOldBinaryBoardFile(fileName, format == OldBinaryFormat7 ? 7 : 8, hasBoardRecord);
}

// The table is built at the first call and not at program start, so SetBoardReader works even from
// the initialiser of a static object in another source file. Formats that aren't filled in keep an
// empty Read.
std::array<BoardReader, BoardFormatCount>& Readers() {
  static std::array<BoardReader, BoardFormatCount> readers = [] {
    std::array<BoardReader, BoardFormatCount> own;
    for (int format = TextFormat100; format <= NewestTextFormat; ++format) own[format] = {ReadText};
    // From BinaryFormat200 on, BringsIntoRange is true and Load leaves out CheckAndRepairBoard; a
    // BinaryFormat110 board still goes through it.
    for (int format = BinaryFormat110; format <= NewestBinaryFormat; ++format)
      own[format] = {ReadBinary, format >= BinaryFormat200};
    own[OldBinaryFormat7] = own[OldBinaryFormat8] = {ReadOldBinary};
    // Leaves the flag for the board record alone, which LoadBoardFile has set to false beforehand.
    own[QuillbayFormat] = {
        [](const std::string& fileName, BoardFormat, bool&) { return ReadQuillbayBoardFile(fileName); }};
    return own;
  }();
  return readers;
}

}  // namespace

BoardFormat DetectBoardFileFormat(const std::string& fileName) {
  // 81 bytes are the 80 of the longest line and one for a line end in front, which FirstLine
  // drops.
  const std::optional<std::string> start = ReadFileStart(fileName, 81);
  if (!start) {
    ReportUnreadableFile();
    return UnknownFormat;
  }
  const std::string line = UpperCase(FirstLine(*start));
  for (const Signature& signature : signatures) {
    if (line.find(signature.text) == std::string::npos) continue;
    // The row for "PCB FILE 6" catches two cases. Without the word VERSION the file is
    // TextFormat100; with a version that no row above names, such as 2.70, it is read as the
    // newest text format.
    return signature.format == NewestTextFormat && line.find("VERSION") == std::string::npos ? TextFormat100
                                                                                             : signature.format;
  }
  // Reached only when no signature was found: a first line that is nothing but a whole number,
  // blanks aside.
  if (ParseWholeNumber(TrimBlanks(line))) return Pcb312Format;
  // The last test, because it is given the whole file to look at and not just the line.
  if (IsPdifFile && IsPdifFile(fileName)) return PdifFormat;
  ShowUnknownBoardFormatMessage();
  return UnknownFormat;
}

void SetBoardReader(BoardFormat format, BoardReader reader) { Readers()[format] = std::move(reader); }
// The reference leads into the table itself, so a later SetBoardReader for the same format changes
// what it shows.
const BoardReader& GetBoardReader(BoardFormat format) { return Readers()[format]; }

}  // namespace kdx
