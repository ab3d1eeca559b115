// standard_files.h: the component library and the pad types that are there at every start.
#pragma once

namespace kdx {

// Opens KDX.LIB. Whoever has none gets one of his own, with the patterns that come with the program.
void OpenStandardFiles();

}  // namespace kdx
