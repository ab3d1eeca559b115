// library_conversion.h: component libraries of the two older formats, in records of 16 bytes, become current ones.
#pragma once

#include <string>
#include <string_view>

namespace kdx {

enum class OldLibraryFormat { None, Format10, Pcb4 };
OldLibraryFormat OldFormatOf(std::string_view bytes);

// Write a new library with the patterns of the old one, whose file stays as it is. True when the new file is complete;
// a failure has been reported and leaves the file that was there. A pattern that can't be read is reported and left
// out.
bool ConvertLibraryFormat10(const std::string& oldFileName, const std::string& newFileName);
bool ConvertPcb4Library(const std::string& oldFileName, const std::string& newFileName);

}  // namespace kdx
