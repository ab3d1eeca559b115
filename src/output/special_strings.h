// special_strings.h: texts such as .PCB_FILE_NAME, which the output replaces by a value.
#pragma once

#include <string>
#include <string_view>

namespace kdx {

// The film being written.
void SetPlotFileName(std::string_view name);

// Counts the board for the texts that tell how much it holds. Every run begins with it.
void PrepareSpecialStrings();

// What stands for a text on a film, on a composite sheet, and on the screen. At most 80 characters.
std::string ExpandOutputString(std::string_view text, int code);
std::string ExpandCompositeString(std::string_view text, int layer);
std::string ExpandSpecialString(std::string_view text);  // whatever the layer
std::string ExpandSpecialStringOnScreen(std::string_view text, int layer);

// The nets that a plane carries; on a signal layer those without a plane.
std::string NetNamesOnLayer(int layer);
std::string NetNamesOnOutputLayer(int code);

// The name that a film bears: in letters that the stroke fonts have.
std::string GetFilmLayerName(int code);

}  // namespace kdx
