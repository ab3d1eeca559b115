// text_values.h: the values of dialogs in text files.
#pragma once

#include <string>
#include <string_view>

#include "platform/text_file.h"

namespace kdx {

// Numbers are written without a blank or a line end behind them. Blanks and line ends before them are skipped.
inline void ReadFlagValue(TextFile& file, bool& flag) { flag = (file.ReadInteger() & 255) != 0; }
inline void WriteFlagValue(TextFile& file, bool flag) { file.WriteInteger(flag); }
inline void ReadIntValue(TextFile& file, int& value) { value = file.ReadInteger(); }
inline void WriteIntValue(TextFile& file, int value) { file.WriteInteger(value); }
inline void ReadRealValue(TextFile& file, double& value) { value = file.ReadReal(); }
inline void WriteRealValue(TextFile& file, double value) { file.WriteScientific(value); }
inline void ReadTextLine(TextFile& file, std::string& text) { text = file.ReadLine(); }
inline void WriteTextLine(TextFile& file, std::string_view text) { file.WriteLine(text); }

}  // namespace kdx
