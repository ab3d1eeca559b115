// change_records.h: stores what a dialog has changed, in the edited object and in all that match it.
// For the workers of the change commands.
#pragma once

#include "edit/properties.h"

namespace kdx {

// Puts an image of the record in order, records how it differs, and stores it. What lies on the board itself is put on
// its list again. The boxes of components are for the caller. False when it had to stay within the board.
template <class T>
bool StoreChanges(T* record, T& now);

// Everything on the board that was as `before` where the match boxes want it gets the values of `now` that are ticked,
// when the user agrees to so many. Poured copper is left to its polygon. Drawn once; checks nothing. Whether any has
// changed.
template <class T>
bool ChangeMatching(const T& before, const T& now);

// Asks the user, when the options say so.
bool MayChangeAll(std::span<PrimitiveHeader* const> others);

}  // namespace kdx
