// pad_types.h: the named pad stacks that new pads are made from, and their files.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "boarddb/records.h"

namespace kdx {

struct PadType {
  std::string Name;  // 10 characters
  Length TopSizeX = 0, MidSizeX = 0, BottomSizeX = 0;
  Length TopSizeY = 0, MidSizeY = 0, BottomSizeY = 0;
  std::int16_t TopShape = RoundShape, MidShape = RoundShape, BottomShape = RoundShape;
  std::int16_t ThroughHole = 1;  // 1 on all layers, 0 on one
  Length HoleSize = 0;

  bool operator==(const PadType&) const = default;
};

inline constexpr std::size_t mostPadTypes = 200;
extern std::vector<PadType> PadTypeTable;
extern int CurrentPadType;       // from 1; 0 is none
extern std::string PadTypeFile;  // where the table was read from or saved last

bool PadTypeExists(std::string_view name);
void SelectPadTypeByName(std::string_view name);  // the last one of that name; without one nothing changes
void TakePadType(Pad& pad, const PadType& type);  // sizes, shapes, hole and layer
// Brings the status line's pad name and the defaults for new pads up to the current type.
void ApplyCurrentPadType();
// What the next pad is made of: with the option TabPopsDialog the pad defaults, as "Global Pad". Without a type the
// name is empty.
PadType GetCurrentPadType();
std::string NameOfNextPad();  // that of the current type only while the next pad is like it

// True after a message.
bool CheckPadTypesLoaded();  // no type is there
bool CheckPadTypeSpace();    // no more will fit

// Replaces the table; the first type read becomes current. Failures have been reported; what was read before stays.
void LoadPadTypeFile(const std::string& fileName);
bool SavePadTypeFile(const std::string& fileName);
bool ArePadTypesChanged();          // since they were read or saved
std::string ReplacedPadTypeFile();  // their file when another program has written it since then, else empty
// Adds the type of this name from a file.
void MergePadType(const std::string& fileName, std::string_view name);

}  // namespace kdx
