// library_changes.h: how the file of an open library changes: as a whole, or not at all.
#pragma once

#include "common/function_ref.h"
#include "files/libraries.h"

namespace kdx {

// Writes what `change` makes of the library. When that answers false or the file can't be written, which is reported,
// all stays as it was, and the answer is false.
bool ChangeLibrary(ComponentLibrary& library, FunctionRef<bool(LibraryImage&)> change);

}  // namespace kdx
