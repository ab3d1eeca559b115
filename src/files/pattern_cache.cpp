// pattern_cache.cpp: looks patterns up, and compares the places of pins with theirs.
#include "files/pattern_cache.h"

#include <complex>
#include <unordered_map>
#include <vector>

#include "boarddb/component.h"
#include "boarddb/lists.h"
#include "boarddb/pad.h"
#include "files/libraries.h"

namespace kdx {

namespace {

using Places = std::unordered_map<std::string, std::complex<Real>>;

// Of the pads whose names are there once.
Places PlacesOfPins(const Pad* first) {
  // Two pads of one name can't be told apart, so neither could be paired with a pin of the
  // pattern. The names are counted first, and the second pass takes the single ones.
  std::unordered_map<std::string, int> uses;
  for (const Pad* pad = first; pad; pad = NextPad(pad)) ++uses[pad->Name];
  Places places;
  for (const Pad* pad = first; pad; pad = NextPad(pad))
    if (uses[pad->Name] == 1) places[pad->Name] = {Real(pad->X), Real(pad->Y)};
  return places;
}

// Turned as well as may be, the places of one fit those of the other to this extent; mirrored first, to that.
struct Fit {
  Real Turned, Mirrored;
};
// Pairs the places by name and takes both sets from their middles, so position doesn't matter. If
// one set is the other one turned, all products conj(from) * to point the same way and their sum
// is as long as it can be; if it is mirrored too, this holds for from * to.
Fit Compare(const Places& pattern, const Places& board) {
  std::vector<std::pair<std::complex<Real>, std::complex<Real>>> pairs;
  std::complex<Real> middle, middleOnBoard;
  for (const auto& [name, place] : pattern)
    if (const auto own = board.find(name); own != board.end()) {
      pairs.emplace_back(place, own->second);
      middle += place;
      middleOnBoard += own->second;
    }
  // At least 1, so that sets without a common name give 0 for both and no division by zero.
  const Real count = std::max<Real>(1, Real(pairs.size()));
  std::complex<Real> turned, mirrored;
  for (const auto& [place, own] : pairs) {
    const auto from = place - middle / count, to = own - middleOnBoard / count;
    turned += std::conj(from) * to;
    mirrored += from * to;
  }
  return {std::abs(turned), std::abs(mirrored)};
}

}  // namespace

const PatternLists* PatternCache::Find(const std::string& name) {
  // The entry is made even when no pattern is found, so a missing or unreadable one is looked for
  // and reported once.
  const auto [place, isNew] = patterns_.try_emplace(name);
  if (isNew) {
    const PoolScope scope(pools_);
    for (ComponentLibrary& library : OpenLibraries) {
      if (!FindLibraryPattern(&library, name)) continue;
      place->second = LoadPatternFromLibrary(&library, name);
      // The first library that has the pattern decides: if it can't be read there, the later ones
      // are not asked.
      AnyLost |= !place->second;
      break;
    }
  }
  // Entries of a map don't move, so the pointer holds as long as the cache does.
  return place->second ? &*place->second : nullptr;
}

PinOrder ComparePinOrder(const Component* component, PatternCache& patterns) {
  constexpr Real clearly = 1.001;  // places are rounded
  const Places own = PlacesOfPins(component->Pads);
  const Fit withItself = Compare(own, own);
  // Pins in one row fit their mirror image as well as themselves, and nothing can be told from
  // them. For pins at the corners of a square, 1 from the middle each way, Turned is 8 and
  // Mirrored 0. A component without usable pins has 0 for both and ends here too.
  if (withItself.Turned <= clearly * withItself.Mirrored) return PinOrder::AsInPattern;
  const PatternLists* const pattern = patterns.Find(component->Pattern);
  if (!pattern) return PinOrder::Unknown;
  Fit fit = Compare(PlacesOfPins(pattern->Pads), own);
  // On the bottom a component is seen from behind, so there the mirrored fit is the regular one.
  if (GetComponentLayer(component) == BottomLayer) std::swap(fit.Turned, fit.Mirrored);
  return fit.Mirrored > clearly * fit.Turned ? PinOrder::Mirrored : PinOrder::AsInPattern;
}

}  // namespace kdx
