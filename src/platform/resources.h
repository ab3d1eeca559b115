// resources.h: the data files that are built into the program.
#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace kdx {

// The bytes of a file below resources/, as "texts.txt" or "dialogs/YES_NO.txt"; nothing when there is none.
std::optional<std::string_view> FindResource(std::string_view name);

// Takes the first line off what is left of a file.
std::string_view TakeLine(std::string_view& file);

// The text of this number in texts.txt; empty when it has none.
std::string FindResourceText(int number);

}  // namespace kdx
