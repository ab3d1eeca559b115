// dxf_export.h: the board as a drawing for mechanical programs.
#pragma once

#include <string>

namespace kdx {

// Kinds that the options show whole are drawn with their widths, others in outline. False when the file was not
// written, which is reported, or after an abort; an old file stays then.
bool WriteDxfFile(const std::string& fileName);

}  // namespace kdx
