// board_formats.h: the kinds of files that boards are read from, and who reads them.
#pragma once

#include <functional>
#include <string>

namespace kdx {

enum BoardFormat {
  UnknownFormat,
  TangoFormat,
  PadsFormat,
  Pcb312Format,
  QuillbayFormat,
  TextFormat100,
  TextFormat110,
  TextFormat200,
  TextFormat210,
  TextFormat220,
  TextFormat230,
  TextFormat240,
  TextFormat250,
  TextFormat260,
  TextFormat270,
  NewestTextFormat = TextFormat270,
  OldBinaryFormat7,
  OldBinaryFormat8,
  BinaryFormat110,
  BinaryFormat200,
  BinaryFormat210,
  BinaryFormat220,
  BinaryFormat230,
  BinaryFormat240,
  BinaryFormat250,
  BinaryFormat260,
  BinaryFormat270,
  NewestBinaryFormat = BinaryFormat270,
  PdifFormat,
  BoardFormatCount,
};

// By the first line of the file. One that can't be read or isn't known was reported.
BoardFormat DetectBoardFileFormat(const std::string& fileName);

struct BoardReader {
  // Reads a file of one format into the current board, which is empty. False after a failure, which it has reported.
  std::function<bool(const std::string& fileName, BoardFormat format, bool& hasBoardRecord)> Read;
  bool BringsIntoRange = false;  // itself; else the board is checked and repaired afterwards
};

// For the importers of other programs' formats. A format without a reader is refused with a message.
void SetBoardReader(BoardFormat format, BoardReader reader);
const BoardReader& GetBoardReader(BoardFormat format);

// Whether a file is PDIF, which has no first line of its own.
extern std::function<bool(const std::string& fileName)> IsPdifFile;

}  // namespace kdx
