// pad_types.cpp: the table of pad types and the four forms of its files.
#include "files/pad_types.h"

#include <algorithm>
#include <iterator>
#include <optional>

#include "boarddb/templates.h"
#include "common/file_at_fault.h"
#include "common/function_ref.h"
#include "common/messages.h"
#include "common/options.h"
#include "common/progress.h"
#include "common/strings.h"
#include "common/value_scope.h"
#include "files/legal_codes.h"
#include "platform/files.h"
#include "platform/io_result.h"
#include "platform/text_file.h"

namespace kdx {

std::vector<PadType> PadTypeTable;
int CurrentPadType = 0;
std::string PadTypeFile;
// ArePadTypesChanged compares the table with this copy, so a change that is taken back counts as
// none. Loading and saving set it together with the stamp.
static std::vector<PadType> typesInFile;  // as they were read or saved last
static std::optional<FileStamp> stampOfFile;

namespace {

// The values are indexes into firstLines. Form10 has to stay last: its first line is also the
// beginning of the two before it, and the search takes the first entry that fits.
enum Form { MacroForm, Form20, Form30, Form10 };
constexpr std::string_view firstLines[] = {"PADMACROFILE", "PADTYPEFILE 2.0", "PADTYPEFILE 3.0", "PADTYPEFILE"};

constexpr std::size_t longestName = 10;
constexpr const char* globalPad = "Global Pad";  // who needs no type

// Takes a file of any form apart, type by type. A type is a line with its name and then its
// numbers, whose order and unit depend on the form that the first line tells. What becomes of the
// types is up to the caller: LoadPadTypeFile fills the table with them, MergePadType looks for a
// single one.
class PadTypeReader {
 public:
  // Hands over each type until `take` answers false. A failure is reported.
  void Read(const std::string& fileName, FunctionRef<void()> begin, FunctionRef<bool(const PadType&)> take) {
    if (!file_.OpenForReading(fileName)) return ReportUnreadableFile();
    const ValueScope named(fileAtFault, fileName);
    const std::string line = file_.ReadLine();
    const auto form = std::find_if(std::begin(firstLines), std::end(firstLines),
                                   [&](std::string_view first) { return line.starts_with(first); });
    if (form == std::end(firstLines)) return ShowBadPadTypeFileMessage();
    form_ = static_cast<Form>(form - std::begin(firstLines));
    // Called only when the first line is known, so a file that can't be opened or is of another
    // kind leaves the caller's data alone.
    begin();
    while (!file_.AtEnd() && !OperationAborted) {
      const std::string name = file_.ReadLine();
      if (name.empty()) continue;
      type_ = {};
      type_.Name = UpperCase(CutText(name, longestName));
      const bool isTaken = ReadValues();
      // One check behind all numbers is enough, since ReadNumber gives 0 once a result is pending.
      // The type at fault is not handed over; those before it have been.
      if (PendingIoResult()) {
        fileAtFault = WhatIoResultIsAbout();
        TakeIoResult();
        return ShowBadPadTypeFileMessage();
      }
      // The numbers end within a line. Without this the rest of it would be read as the next name.
      file_.SkipLine();
      if (isTaken && !take(type_)) return;
    }
  }

 private:
  // What the file ends before is no number.
  int ReadNumber() {
    // After a failure the remaining numbers of the type are not read, and the first failure stays
    // the one that is reported.
    if (PendingIoResult()) return 0;
    while (!file_.AtEnd() && static_cast<unsigned char>(file_.PeekCharacter()) <= ' ') file_.ReadCharacter();
    // Line ends count as blanks above, so the numbers of a type may be spread over several lines.
    if (file_.AtEnd()) SetIoResult(IoBadNumber, fileAtFault);
    return file_.ReadInteger();
  }

  // The macro form and the first PADTYPEFILE form hold mils, the others the program's own units.
  // The product is made in 64 bits, so that a huge number is clamped and doesn't overflow.
  Length ReadSize() {
    const bool inMils = form_ == MacroForm || form_ == Form10;
    return ClampToArea(std::int64_t{ReadNumber()} * (inMils ? unitsPerMil : 1));
  }

  // The code for a proxy is no shape for a type: it becomes round.
  std::int16_t ReadShape() {
    const int shape = LegalCode(CodeField::TopShape, ReadNumber());
    KeepReplacedCodes(nullptr);
    return static_cast<std::int16_t>(shape == ProxyShape ? int{RoundShape} : shape);
  }

  void ReadGroup(std::int16_t& shape, Length& x, Length& y) {
    shape = ReadShape();
    x = ReadSize();
    y = ReadSize();
  }

  // False for a type that is not taken.
  bool ReadValues() {
    // Only this form has a shape and size for each of top, middle and bottom. SavePadTypeFile
    // writes the numbers in the order they are read here.
    if (form_ == Form30) {
      ReadGroup(type_.TopShape, type_.TopSizeX, type_.TopSizeY);
      ReadGroup(type_.MidShape, type_.MidSizeX, type_.MidSizeY);
      ReadGroup(type_.BottomShape, type_.BottomSizeX, type_.BottomSizeY);
      type_.ThroughHole = ReadNumber() == 1;
      type_.HoleSize = ReadSize();
      return true;
    }
    // Each call takes the next number of the file, so these lines have to stay in this order. The
    // macro form starts with a number of its own kind where the others have the pad shape.
    const int macroShape = form_ == MacroForm ? ReadNumber() : 0;
    type_.TopShape = form_ == MacroForm ? std::int16_t{RoundShape} : ReadShape();
    type_.ThroughHole = ReadNumber() == 1;
    type_.TopSizeX = ReadSize();
    type_.TopSizeY = ReadSize();
    type_.HoleSize = ReadSize();
    if (form_ == MacroForm) {
      // Macro shapes 2 and 3 serve as the shape code themselves, 1 and 4 stay round; 1 and 3 have
      // one size for both directions. So shape 3 with the sizes 60 and 80 becomes a pad of shape
      // 3, 60 by 60 mils.
      if (macroShape == 2 || macroShape == 3) type_.TopShape = static_cast<std::int16_t>(macroShape);
      if (macroShape == 1 || macroShape == 3) type_.TopSizeY = type_.TopSizeX;
    }
    // The older forms describe one pad, which is used on all layers.
    type_.MidShape = type_.BottomShape = type_.TopShape;
    type_.MidSizeX = type_.BottomSizeX = type_.TopSizeX;
    type_.MidSizeY = type_.BottomSizeY = type_.TopSizeY;
    // Decided only after all numbers are read, so that the reader stands at the right place for
    // the next type.
    return form_ != MacroForm || (macroShape >= 1 && macroShape <= 4);
  }

  TextFile file_;
  Form form_ = Form30;
  PadType type_;
};

}  // namespace

bool PadTypeExists(std::string_view name) {
  return std::any_of(PadTypeTable.begin(), PadTypeTable.end(), [=](const PadType& type) { return type.Name == name; });
}

void SelectPadTypeByName(std::string_view name) {
  // Goes from the end, so the last of several types with this name wins. The counter is one above
  // the index, just as CurrentPadType is.
  for (std::size_t i = PadTypeTable.size(); i > 0; --i) {
    if (PadTypeTable[i - 1].Name != name) continue;
    CurrentPadType = static_cast<int>(i);
    return ApplyCurrentPadType();
  }
}

void TakePadType(Pad& pad, const PadType& type) {
  pad.TopSizeX = type.TopSizeX;
  pad.TopSizeY = type.TopSizeY;
  pad.TopShape = type.TopShape;
  pad.MidSizeX = type.MidSizeX;
  pad.MidSizeY = type.MidSizeY;
  pad.MidShape = type.MidShape;
  pad.BottomSizeX = type.BottomSizeX;
  pad.BottomSizeY = type.BottomSizeY;
  pad.BottomShape = type.BottomShape;
  pad.HoleSize = type.HoleSize;
  pad.Layer = type.ThroughHole == 1 ? MultiLayer : TopLayer;
}

void ApplyCurrentPadType() {
  // The table may have become shorter than the number of the current type.
  if (CurrentPadType > static_cast<int>(PadTypeTable.size())) CurrentPadType = 0;
  // Without a current type the name stays empty, and the pad defaults keep what they had.
  Options->CurrentPadTypeName.clear();
  if (!CurrentPadType) return;
  const PadType& type = PadTypeTable[std::size_t(CurrentPadType) - 1];
  Options->CurrentPadTypeName = type.Name;
  TakePadType(PadDefaults, type);
}

PadType GetCurrentPadType() {
  // The table is indexed without a check here: whoever shortens it has to call ApplyCurrentPadType
  // before this.
  if (!Options->TabPopsDialog) return CurrentPadType ? PadTypeTable[std::size_t(CurrentPadType) - 1] : PadType();
  const Pad& pad = PadDefaults;
  // The values follow the order of the fields in PadType: first the X sizes of the three layers,
  // then the Y sizes, then the shapes. A field added there has to be added here at the same place.
  return {
      globalPad,    pad.TopSizeX, pad.MidSizeX,    pad.BottomSizeX,         pad.TopSizeY, pad.MidSizeY, pad.BottomSizeY,
      pad.TopShape, pad.MidShape, pad.BottomShape, pad.Layer == MultiLayer, pad.HoleSize};
}

std::string NameOfNextPad() {
  PadType next = GetCurrentPadType();
  // Without the option the next pad is the current type itself, so its name holds without a
  // comparison.
  if (!CurrentPadType || next.Name != globalPad) return Options->CurrentPadTypeName;
  const PadType& type = PadTypeTable[std::size_t(CurrentPadType) - 1];
  // The comparison includes the name, so the type's own is put in first; what is left to differ is
  // sizes, shapes, layer and hole. One changed pad default is enough for "Global Pad".
  next.Name = type.Name;
  return next == type ? type.Name : globalPad;
}

bool CheckPadTypesLoaded() {
  if (PadTypeTable.empty()) ShowNoPadTypesMessage();
  return PadTypeTable.empty();
}

bool CheckPadTypeSpace() {
  const bool isFull = PadTypeTable.size() >= mostPadTypes;
  if (isFull) ShowNoPadTypeSpaceMessage();
  return isFull;
}

void LoadPadTypeFile(const std::string& fileName) {
  const auto begin = [&] {
    PadTypeFile = fileName;
    PadTypeTable.clear();
    CurrentPadType = 0;
    ApplyCurrentPadType();
  };
  PadTypeReader().Read(fileName, begin, [](const PadType& type) {
    // Answering false ends the reading, so the message comes once and the types that did fit stay.
    if (CheckPadTypeSpace()) return false;
    PadTypeTable.push_back(type);
    // Only the first type gets past this line. It is applied at once, so the defaults are right
    // even if a later type can't be read.
    if (CurrentPadType) return true;
    CurrentPadType = 1;
    ApplyCurrentPadType();
    return true;
  });
  // The name is set in begin. If it differs, nothing was read, and the copy and stamp still belong
  // to the former file.
  if (PadTypeFile != fileName) return;
  typesInFile = PadTypeTable;
  stampOfFile = GetFileStamp(fileName);
}

// An empty table never counts as changed, even after its types were removed.
bool ArePadTypesChanged() { return !PadTypeTable.empty() && PadTypeTable != typesInFile; }

std::string ReplacedPadTypeFile() {
  return FileExists(PadTypeFile) && GetFileStamp(PadTypeFile) != stampOfFile ? PadTypeFile : "";
}

void MergePadType(const std::string& fileName, std::string_view name) {
  bool isFound = false, isRead = false;
  PadTypeReader().Read(
      fileName, [&] { isRead = true; },
      [&](const PadType& type) {
        // The first type of that name ends the search. It counts as found even when the table has
        // no room, which has its own message.
        isFound = type.Name == name;
        if (isFound && !CheckPadTypeSpace()) PadTypeTable.push_back(type);
        return !isFound;
      });
  // Without isRead, a file that can't be opened would get a second message.
  if (isRead && !isFound) ShowPadTypeNotFoundMessage();
}

bool SavePadTypeFile(const std::string& fileName) {
  TextFile file;
  const std::string target = FollowLinks(fileName);  // one that came with somebody's board may lead anywhere
  // A link is followed only to a file with the extension .PAD, in capitals or not. Otherwise the
  // name is used as it was given.
  if (file.Create(UpperCase(SplitFileName(target).extension) == ".PAD" ? target : fileName)) {
    file.WriteLine(firstLines[Form30]);
    for (const PadType& type : PadTypeTable) {
      std::string line;
      // A number that fills its field gets a blank in front.
      const auto put = [&line](int value, int width) {
        const std::string text = PadLeftTo(LongToStr(value), width);
        // Without the blank two numbers would run together, and ReadNumber would take them for
        // one.
        line += (text[0] == ' ' || line.empty() ? "" : " ") + text;
      };
      const auto putGroup = [&](int shape, Length x, Length y) {
        put(shape, 6);
        put(x, 9);
        put(y, 9);
      };
      putGroup(type.TopShape, type.TopSizeX, type.TopSizeY);
      putGroup(type.MidShape, type.MidSizeX, type.MidSizeY);
      putGroup(type.BottomShape, type.BottomSizeX, type.BottomSizeY);
      put(type.ThroughHole, 6);
      put(type.HoleSize, 9);
      file.WriteLine(type.Name);
      file.WriteLine(line);
    }
  }
  // Reached after a failed Create as well. On failure the name, copy and stamp stay as they were,
  // so the table still counts as changed.
  if (!CloseWrittenFile(file)) return false;
  PadTypeFile = fileName;
  typesInFile = PadTypeTable;
  stampOfFile = GetFileStamp(fileName);
  return true;
}

}  // namespace kdx
