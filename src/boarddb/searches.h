// searches.h: the first record near a rectangle, or on the board, for which a test holds.
// The record is left as the iterator's current one of its kind; null when there is none.
#pragma once

#include "boarddb/walks.h"

namespace kdx {

template <typename T>
using Predicate = FunctionRef<bool(T*)>;

bool FindTrackInRegion(RegionIterator& it, Predicate<Track> test);
bool FindViaInRegion(RegionIterator& it, Predicate<Via> test);
bool FindPadInRegion(RegionIterator& it, Predicate<Pad> test);
bool FindArcInRegion(RegionIterator& it, Predicate<Arc> test);
bool FindFillInRegion(RegionIterator& it, Predicate<Fill> test);
bool FindStringInRegion(RegionIterator& it, Predicate<TextString> test);
bool FindPolygonInRegion(RegionIterator& it, Predicate<Polygon> test);
bool FindComponentInRegion(RegionIterator& it, Predicate<Component> test);

bool FindComponentAnywhere(RegionIterator& it, Predicate<Component> test);

}  // namespace kdx
