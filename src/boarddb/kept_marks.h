// kept_marks.h: error marks for what only the design rule check sees. The clearance check leaves them.
#pragma once

#include <cstdint>

#include "boarddb/flags.h"

namespace kdx {

inline constexpr auto KeptErrorFlag = static_cast<StatusFlag>(0x2000);  // beside the error mark

// As board files hold error marks: 0 for none, 2 for one that is kept, else 1. Every other number is read as 1.
inline int ErrorMarkCode(const PrimitiveHeader* p) {
  return !IsPrimitiveInError(p) ? 0 : TestFlag(p, KeptErrorFlag) ? 2 : 1;
}
inline std::uint16_t ErrorMarkOf(int code) {
  return code == 0 ? 0 : code == 2 ? ErrorMarkFlag | KeptErrorFlag : int(ErrorMarkFlag);
}

}  // namespace kdx
