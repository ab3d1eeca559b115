// pad_library.h: the dialog that manages the pad types.
#pragma once

namespace kdx {

void RunPadLibraryDialog();

}  // namespace kdx
