// aperture_table.h: the apertures of the photoplotter.
#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

#include "boarddb/records.h"

namespace kdx {

enum ApertureUse : std::uint8_t { AnyUse = 1, DrawOnly, FlashOnly };

struct ApertureEntry {
  std::int16_t DCode = 0;
  std::int16_t Shape = RoundShape;  // a PadShape up to ReliefShape
  std::uint8_t Use = AnyUse;
  Length SizeX = 0, SizeY = 0, HoleSize = 0;
  Length ReliefWidth = 0, ReliefGap = 0;
  std::int16_t ReliefEntries = 4;  // or 2
};

inline constexpr std::size_t apertureLimit = 1000;
inline constexpr int firstDCode = 4, lastDCode = 1000;  // of those that films can use

// One for the program, not for each board.
inline std::vector<ApertureEntry> ApertureTable;

bool ApertureTableEmpty();  // tells it
// Tells it, with what helps, once until ClearApertureFullMessage.
bool ApertureTableFull(std::string_view help = {});
void ClearApertureFullMessage();
void ClearApertureTable();

// Null when there is none. Of several entries with a D-code the first one counts, here and in the searches below.
const ApertureEntry* GetApertureByDCode(int dCode);
bool IsDCodeReservedOrUsed(int dCode);
std::vector<const ApertureEntry*> GetUsableApertures();

// Adds an entry for a shape, unless one serves it. What is larger than the settings allow becomes a smaller square for
// drawing.
bool AddApertureIfNew(ApertureEntry shape, bool flash);
void SortApertureTable();  // the D-codes keep their places

// --- Searches. `use` also finds entries for any use; null or a negative size when there is none.

Length SmallestSymmetricAperture(int shape, int use);
int SmallestRoundApertureDCode(int use);  // 0 when there is none
int SmallestApertureWithHole();           // its D-code, -1 when there is none

struct ApertureTolerance {
  Length larger, smaller;  // how much an aperture may be larger or smaller than the shape
};
const ApertureEntry* FindNearestAperture(const ApertureEntry& wanted, int use, ApertureTolerance tolerance);
// Symmetric ones that draw the shape with a stroke along the other axis.
const ApertureEntry* FindNearestAlongX(Length sizeX, Length sizeY, int shape, int use, ApertureTolerance tolerance);
const ApertureEntry* FindNearestAlongY(Length sizeX, Length sizeY, int shape, int use, ApertureTolerance tolerance);
const ApertureEntry* FindLargestApertureInRange(int shape, Length smallest, Length largest, int use);

}  // namespace kdx
