// standard_files.h: the component library and the pad types that are there at every start.
#pragma once

namespace kdx {

// Opens KDX.LIB and loads KDX.PAD. Whoever has none gets his own, with the patterns and pad types that come with the
// program.
void OpenStandardFiles();

}  // namespace kdx
