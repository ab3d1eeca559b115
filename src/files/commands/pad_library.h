// pad_library.h: the dialog that manages the pad types.
#pragma once

namespace kdx {

void RunPadLibraryDialog();
bool MayLeavePadTypes();  // the program ends, and types were changed: offers to save them. False to go on

}  // namespace kdx
