// aperture_table.cpp: the searches in the table, and how it grows.
#include "output/aperture_table.h"

#include <algorithm>
#include <bitset>
#include <cstdlib>
#include <tuple>

#include "boarddb/settings.h"
#include "common/messages.h"

namespace kdx {

namespace {

// Searches ApertureTable and controls how it grows. The searches by size rate entries through
// FindBest, which walks GetUsableApertures, so an entry whose D-code is out of range or already
// taken is never their result. Pointers they return lead into the table and can't be relied on
// once it is changed or sorted. This flag holds back repeated warnings of a full table until
// ClearApertureFullMessage resets it.
bool fullMessageShown = false;

constexpr char howToSaveApertures[] =
    "Make the list again with a smaller 最大光圈大小 (largest aperture): what is larger is then drawn in strokes";

bool ServesUse(const ApertureEntry& entry, int use) { return entry.Use == use || entry.Use == AnyUse; }
bool IsSymmetric(const ApertureEntry& entry) { return entry.SizeX == entry.SizeY; }

auto ReliefValues(const ApertureEntry& entry) {
  return std::tuple(entry.ReliefEntries, entry.ReliefGap, entry.ReliefWidth);
}
// Serves both to recognize equal shapes and to sort, so the order of these values is the order of
// the table.
auto Definition(const ApertureEntry& entry) {
  return std::tuple_cat(std::tuple(entry.Shape, entry.SizeX, entry.SizeY), ReliefValues(entry));
}

// The difference is wanted minus found, so a larger aperture makes it negative. With 1 larger and
// 2 smaller allowed, a wanted 50 accepts 48 to 51.
bool IsWithin(std::int64_t difference, ApertureTolerance tolerance) {
  return -std::int64_t{tolerance.larger} <= difference && difference <= tolerance.smaller;
}

// The entry for which `rate` gives the smallest value, the first of equal ones. Negative: not that one.
// One with a hole would leave the middle of pads and tracks open: it serves where no other does.
const ApertureEntry* FindBest(auto rate) {
  const ApertureEntry* best = nullptr;
  std::pair<bool, std::int64_t> least;
  for (const ApertureEntry* entry : GetUsableApertures()) {
    // The hole is compared first: an exact fit with a hole (true, 0) loses to a closed one that is
    // off by 3 (false, 3). An equal rating doesn't replace the best, so the earlier entry stays.
    const std::pair rating(entry->HoleSize > 0, std::int64_t{rate(*entry)});
    if (rating.second < 0 || (best && rating >= least)) continue;
    best = entry;
    least = rating;
  }
  return best;
}

const ApertureEntry* FindNearestAlong(Length size, Length other, int shape, int use, ApertureTolerance tolerance) {
  return FindBest([&](const ApertureEntry& entry) -> std::int64_t {
    const std::int64_t difference = std::int64_t{size} - entry.SizeX;
    // The last condition keeps the aperture from reaching past the ends of the shape: for 20 by
    // 60, one of 60 across the long side fails against 20 plus the tolerance.
    const bool fits = entry.Shape == shape && ServesUse(entry, use) && IsSymmetric(entry) &&
                      IsWithin(difference, tolerance) && entry.SizeX <= std::int64_t{other} + tolerance.larger;
    return fits ? std::abs(difference) : -1;
  });
}

const ApertureEntry* FindSmallest(auto test) {
  return FindBest(
      [&](const ApertureEntry& entry) -> std::int64_t { return IsSymmetric(entry) && test(entry) ? entry.SizeX : -1; });
}

}  // namespace

bool ApertureTableEmpty() {
  if (ApertureTable.empty()) ShowNoAperturesMessage();
  return ApertureTable.empty();
}

bool ApertureTableFull(std::string_view help) {
  if (ApertureTable.size() < apertureLimit) return false;
  if (!fullMessageShown) ShowNoApertureSpaceMessage(help);
  fullMessageShown = true;
  return true;
}

void ClearApertureFullMessage() { fullMessageShown = false; }
void ClearApertureTable() { ApertureTable.clear(); }

const ApertureEntry* GetApertureByDCode(int dCode) {
  for (const ApertureEntry& entry : ApertureTable)
    if (entry.DCode == dCode) return &entry;
  return nullptr;
}

bool IsDCodeReservedOrUsed(int dCode) { return dCode < firstDCode || GetApertureByDCode(dCode); }

std::vector<const ApertureEntry*> GetUsableApertures() {
  std::vector<const ApertureEntry*> usable;
  std::bitset<lastDCode + 1> taken;
  for (const ApertureEntry& entry : ApertureTable) {
    // The range is tested before the bitset is indexed. It has lastDCode + 1 bits, so that
    // lastDCode itself is a valid index.
    if (entry.DCode < firstDCode || entry.DCode > lastDCode || taken[entry.DCode]) continue;
    taken.set(entry.DCode);
    usable.push_back(&entry);
  }
  return usable;
}

bool AddApertureIfNew(ApertureEntry shape, bool flash) {
  const Length largest = GetPhotoplotSettings().LargestAperture;
  if (shape.SizeX > largest || shape.SizeY > largest) {
    // With a limit of 100, 150 by 60 becomes 60 by 60, and 150 by 200 becomes 100 by 100. The
    // square no longer has the size of the shape, so it can't be flashed for it.
    shape.SizeX = shape.SizeY = std::min({shape.SizeX, shape.SizeY, largest});
    flash = false;
  }
  // For a flashed shape, an entry for any use is no match, even with the same sizes. The search
  // comes before the test for space, so a shape that is found raises no warning.
  for (const ApertureEntry& entry : ApertureTable)
    if (Definition(entry) == Definition(shape) && flash == (entry.Use == FlashOnly)) return false;
  if (ApertureTableFull(howToSaveApertures)) return false;
  shape.HoleSize = 0;
  shape.Use = flash || shape.Shape == ReliefShape ? FlashOnly : AnyUse;
  ApertureTable.push_back(shape);
  return true;
}

void SortApertureTable() {
  std::vector<std::int16_t> dCodes;
  for (const ApertureEntry& entry : ApertureTable) dCodes.push_back(entry.DCode);
  std::stable_sort(ApertureTable.begin(), ApertureTable.end(), [](const ApertureEntry& a, const ApertureEntry& b) {
    // Negated, the use puts flash entries (3) before those for any use (1) among equal shapes.
    return std::tuple_cat(Definition(a), std::tuple(-a.Use)) < std::tuple_cat(Definition(b), std::tuple(-b.Use));
  });
  // The numbers return by position: if D10 was 60 mils and D11 was 20, D10 is 20 afterwards and
  // D11 is 60. A D-code noted before the sort may thus mean another aperture.
  for (std::size_t i = 0; i < dCodes.size(); ++i) ApertureTable[i].DCode = dCodes[i];
}

Length SmallestSymmetricAperture(int shape, int use) {
  const ApertureEntry* found =
      FindSmallest([&](const ApertureEntry& entry) { return entry.Shape == shape && ServesUse(entry, use); });
  return found ? found->SizeX : -1;
}

int SmallestRoundApertureDCode(int use) {
  const auto find = [&](Length thinnest) {
    return FindSmallest([&](const ApertureEntry& entry) {
      return entry.Shape == RoundShape && ServesUse(entry, use) && entry.SizeX >= thinnest;
    });
  };
  // Films of other programs bring apertures so thin that nobody would see their lines.
  const ApertureEntry* found = find(Mil(1));
  if (!found) found = find(0);
  return found ? found->DCode : 0;
}

int SmallestApertureWithHole() {
  // The candidates here all have holes, so the preference of FindBest for closed ones has no
  // effect and the size decides.
  const ApertureEntry* found = FindSmallest([](const ApertureEntry& entry) { return entry.HoleSize > 0; });
  return found ? found->DCode : -1;
}

const ApertureEntry* FindNearestAperture(const ApertureEntry& wanted, int use, ApertureTolerance tolerance) {
  return FindBest([&](const ApertureEntry& entry) -> std::int64_t {
    // Deviations on both axes add up: 2 in X and 1 in Y rate 3. The tolerance covers the sizes
    // alone; a relief must agree exactly in entries, gap and width.
    const std::int64_t dx = std::int64_t{wanted.SizeX} - entry.SizeX, dy = std::int64_t{wanted.SizeY} - entry.SizeY;
    const bool fits = entry.Shape == wanted.Shape && ServesUse(entry, use) && IsWithin(dx, tolerance) &&
                      IsWithin(dy, tolerance) &&
                      (entry.Shape != ReliefShape || ReliefValues(entry) == ReliefValues(wanted));
    return fits ? std::abs(dx) + std::abs(dy) : -1;
  });
}

const ApertureEntry* FindNearestAlongX(Length sizeX, Length sizeY, int shape, int use, ApertureTolerance tolerance) {
  return FindNearestAlong(sizeX, sizeY, shape, use, tolerance);
}

const ApertureEntry* FindNearestAlongY(Length sizeX, Length sizeY, int shape, int use, ApertureTolerance tolerance) {
  return FindNearestAlong(sizeY, sizeX, shape, use, tolerance);
}

const ApertureEntry* FindLargestApertureInRange(int shape, Length smallest, Length largest, int use) {
  return FindBest([&](const ApertureEntry& entry) -> std::int64_t {
    const bool fits = entry.Shape == shape && ServesUse(entry, use) && IsSymmetric(entry) && smallest <= entry.SizeX &&
                      entry.SizeX <= largest;
    // FindBest takes the smallest value, so subtracting from maxCoordinate lets the largest
    // aperture win. A range with `smallest` above `largest` gives null, which the filling of
    // shapes counts on.
    return fits ? std::int64_t{maxCoordinate} - entry.SizeX : -1;
  });
}

}  // namespace kdx
