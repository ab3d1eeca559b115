// flags.h: the bits of the status word: selection, marks of the sweeps, errors.
#pragma once

#include "boarddb/primitive.h"

namespace kdx {

// Reads and changes single bits in the status word of a primitive. Every change takes the whole
// word from GetPrimitiveStatus and hands it back to SetPrimitiveStatus, so the other bits survive.
// Selecting is the exception, as it goes through SelectWord, which keeps bits 4 to 15 of the old
// word and adds the selection.
constexpr int SelectWord(int word) { return (word & 0xFFF0) | SelectedFlag; }  // selecting also clears bits 0 to 3

inline bool TestFlag(const PrimitiveHeader* p, StatusFlag flag) { return (GetPrimitiveStatus(p) & flag) != 0; }
inline void SetFlag(PrimitiveHeader* p, StatusFlag flag) { SetPrimitiveStatus(p, GetPrimitiveStatus(p) | flag); }
inline void ClearFlag(PrimitiveHeader* p, StatusFlag flag) { SetPrimitiveStatus(p, GetPrimitiveStatus(p) & ~flag); }

inline bool IsPrimitiveSelected(const PrimitiveHeader* p) { return TestFlag(p, SelectedFlag); }
// Not SetFlag, because the low bits have to go too; deselecting does not bring them back.
inline void SelectPrimitive(PrimitiveHeader* p) { SetPrimitiveStatus(p, SelectWord(GetPrimitiveStatus(p))); }
inline void DeselectPrimitive(PrimitiveHeader* p) { ClearFlag(p, SelectedFlag); }

inline bool IsPrimitiveMarked(const PrimitiveHeader* p) { return TestFlag(p, MarkedFlag); }
inline void MarkPrimitive(PrimitiveHeader* p) { SetFlag(p, MarkedFlag); }

// Breaks a design rule.
inline bool IsPrimitiveInError(const PrimitiveHeader* p) { return TestFlag(p, ErrorMarkFlag); }
inline void SetPrimitiveErrorMark(PrimitiveHeader* p) { SetFlag(p, ErrorMarkFlag); }
inline void ClearPrimitiveErrorMark(PrimitiveHeader* p) { ClearFlag(p, ErrorMarkFlag); }

}  // namespace kdx
