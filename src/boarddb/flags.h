// flags.h: the bits of the status word: selection, marks of the sweeps, errors.
#pragma once

#include "boarddb/primitive.h"

namespace kdx {

constexpr bool TestWord(int word, StatusFlag flag) { return (word & flag) != 0; }
constexpr int SetWord(int word, StatusFlag flag) { return word | flag; }
constexpr int ClearWord(int word, StatusFlag flag) { return word & ~flag; }
constexpr int SelectWord(int word) { return (word & 0xFFF0) | SelectedFlag; }
constexpr bool IsSelectedUnmarked(int word) { return (word & (SelectedFlag | MarkedFlag)) == SelectedFlag; }

inline bool TestFlag(const PrimitiveHeader* p, StatusFlag flag) { return TestWord(GetPrimitiveStatus(p), flag); }
inline void SetFlag(PrimitiveHeader* p, StatusFlag flag) {
  SetPrimitiveStatus(p, SetWord(GetPrimitiveStatus(p), flag));
}
inline void ClearFlag(PrimitiveHeader* p, StatusFlag flag) {
  SetPrimitiveStatus(p, ClearWord(GetPrimitiveStatus(p), flag));
}

// Selected. Selecting also clears bits 0 to 3.
inline bool IsTrackSelected(const Track* p) { return TestFlag(p, SelectedFlag); }
inline bool IsPadSelected(const Pad* p) { return TestFlag(p, SelectedFlag); }
inline bool IsViaSelected(const Via* p) { return TestFlag(p, SelectedFlag); }
inline bool IsArcSelected(const Arc* p) { return TestFlag(p, SelectedFlag); }
inline bool IsStringSelected(const TextString* p) { return TestFlag(p, SelectedFlag); }
inline bool IsFillSelected(const Fill* p) { return TestFlag(p, SelectedFlag); }
inline bool IsComponentSelected(const Component* p) { return TestFlag(p, SelectedFlag); }
inline bool IsPrimitiveSelected(const PrimitiveHeader* p) { return TestFlag(p, SelectedFlag); }
inline void SelectTrack(Track* p) { SetPrimitiveStatus(p, SelectWord(GetPrimitiveStatus(p))); }
inline void SelectPad(Pad* p) { SetPrimitiveStatus(p, SelectWord(GetPrimitiveStatus(p))); }
inline void SelectVia(Via* p) { SetPrimitiveStatus(p, SelectWord(GetPrimitiveStatus(p))); }
inline void SelectArc(Arc* p) { SetPrimitiveStatus(p, SelectWord(GetPrimitiveStatus(p))); }
inline void SelectString(TextString* p) { SetPrimitiveStatus(p, SelectWord(GetPrimitiveStatus(p))); }
inline void SelectFill(Fill* p) { SetPrimitiveStatus(p, SelectWord(GetPrimitiveStatus(p))); }
inline void SelectComponent(Component* p) { SetPrimitiveStatus(p, SelectWord(GetPrimitiveStatus(p))); }
inline void SelectPrimitive(PrimitiveHeader* p) { SetPrimitiveStatus(p, SelectWord(GetPrimitiveStatus(p))); }
inline void DeselectTrack(Track* p) { ClearFlag(p, SelectedFlag); }
inline void DeselectPad(Pad* p) { ClearFlag(p, SelectedFlag); }
inline void DeselectVia(Via* p) { ClearFlag(p, SelectedFlag); }
inline void DeselectArc(Arc* p) { ClearFlag(p, SelectedFlag); }
inline void DeselectString(TextString* p) { ClearFlag(p, SelectedFlag); }
inline void DeselectFill(Fill* p) { ClearFlag(p, SelectedFlag); }
inline void DeselectComponent(Component* p) { ClearFlag(p, SelectedFlag); }
inline void DeselectPrimitive(PrimitiveHeader* p) { ClearFlag(p, SelectedFlag); }
inline bool IsPadSelectedUnmarked(const Pad* p) { return IsSelectedUnmarked(GetPrimitiveStatus(p)); }
inline bool IsViaSelectedUnmarked(const Via* p) { return IsSelectedUnmarked(GetPrimitiveStatus(p)); }

// Marked.
inline bool IsTrackMarked(const Track* p) { return TestFlag(p, MarkedFlag); }
inline bool IsPadMarked(const Pad* p) { return TestFlag(p, MarkedFlag); }
inline bool IsViaMarked(const Via* p) { return TestFlag(p, MarkedFlag); }
inline bool IsArcMarked(const Arc* p) { return TestFlag(p, MarkedFlag); }
inline bool IsStringMarked(const TextString* p) { return TestFlag(p, MarkedFlag); }
inline bool IsFillMarked(const Fill* p) { return TestFlag(p, MarkedFlag); }
inline bool IsComponentMarked(const Component* p) { return TestFlag(p, MarkedFlag); }
inline bool IsPrimitiveMarked(const PrimitiveHeader* p) { return TestFlag(p, MarkedFlag); }
inline void MarkTrack(Track* p) { SetFlag(p, MarkedFlag); }
inline void MarkPad(Pad* p) { SetFlag(p, MarkedFlag); }
inline void MarkVia(Via* p) { SetFlag(p, MarkedFlag); }
inline void MarkArc(Arc* p) { SetFlag(p, MarkedFlag); }
inline void MarkString(TextString* p) { SetFlag(p, MarkedFlag); }
inline void MarkFill(Fill* p) { SetFlag(p, MarkedFlag); }
inline void MarkComponent(Component* p) { SetFlag(p, MarkedFlag); }
inline void MarkPrimitive(PrimitiveHeader* p) { SetFlag(p, MarkedFlag); }
inline void UnmarkTrack(Track* p) { ClearFlag(p, MarkedFlag); }
inline void UnmarkPad(Pad* p) { ClearFlag(p, MarkedFlag); }
inline void UnmarkVia(Via* p) { ClearFlag(p, MarkedFlag); }
inline void UnmarkArc(Arc* p) { ClearFlag(p, MarkedFlag); }
inline void UnmarkString(TextString* p) { ClearFlag(p, MarkedFlag); }
inline void UnmarkFill(Fill* p) { ClearFlag(p, MarkedFlag); }
inline void UnmarkComponent(Component* p) { ClearFlag(p, MarkedFlag); }

// Moving and dragging.
inline bool IsTrackSecondEndAttached(const Track* p) { return TestFlag(p, SecondEndAttachedFlag); }
inline bool IsPadSecondEndAttached(const Pad* p) { return TestFlag(p, SecondEndAttachedFlag); }
inline bool IsViaSecondEndAttached(const Via* p) { return TestFlag(p, SecondEndAttachedFlag); }
inline bool IsArcSecondEndAttached(const Arc* p) { return TestFlag(p, SecondEndAttachedFlag); }
inline void SetTrackSecondEndAttached(Track* p) { SetFlag(p, SecondEndAttachedFlag); }
inline void SetPadSecondEndAttached(Pad* p) { SetFlag(p, SecondEndAttachedFlag); }
inline void SetViaSecondEndAttached(Via* p) { SetFlag(p, SecondEndAttachedFlag); }
inline void SetArcSecondEndAttached(Arc* p) { SetFlag(p, SecondEndAttachedFlag); }
inline void ClearTrackSecondEndAttached(Track* p) { ClearFlag(p, SecondEndAttachedFlag); }
inline void ClearPadSecondEndAttached(Pad* p) { ClearFlag(p, SecondEndAttachedFlag); }
inline void ClearViaSecondEndAttached(Via* p) { ClearFlag(p, SecondEndAttachedFlag); }
inline void ClearArcSecondEndAttached(Arc* p) { ClearFlag(p, SecondEndAttachedFlag); }

inline bool IsTrackFirstEndAttached(const Track* p) { return TestFlag(p, FirstEndAttachedFlag); }
inline void SetTrackFirstEndAttached(Track* p) { SetFlag(p, FirstEndAttachedFlag); }
inline void ClearTrackFirstEndAttached(Track* p) { ClearFlag(p, FirstEndAttachedFlag); }

inline bool IsTrackDragHorizontal(const Track* p) { return TestFlag(p, DragHorizontalFlag); }
inline void SetTrackDragHorizontal(Track* p) { SetFlag(p, DragHorizontalFlag); }
inline void ClearTrackDragHorizontal(Track* p) { ClearFlag(p, DragHorizontalFlag); }

inline bool IsTrackDragVertical(const Track* p) { return TestFlag(p, DragVerticalFlag); }
inline void SetTrackDragVertical(Track* p) { SetFlag(p, DragVerticalFlag); }
inline void ClearTrackDragVertical(Track* p) { ClearFlag(p, DragVerticalFlag); }

inline bool IsTrackDragDiagonal(const Track* p) { return TestFlag(p, DragDiagonalFlag); }
inline bool IsViaDragDiagonal(const Via* p) { return TestFlag(p, DragDiagonalFlag); }
inline bool IsArcDragDiagonal(const Arc* p) { return TestFlag(p, DragDiagonalFlag); }
inline void SetTrackDragDiagonal(Track* p) { SetFlag(p, DragDiagonalFlag); }
inline void SetViaDragDiagonal(Via* p) { SetFlag(p, DragDiagonalFlag); }
inline void SetArcDragDiagonal(Arc* p) { SetFlag(p, DragDiagonalFlag); }
inline void ClearTrackDragDiagonal(Track* p) { ClearFlag(p, DragDiagonalFlag); }
inline void ClearViaDragDiagonal(Via* p) { ClearFlag(p, DragDiagonalFlag); }
inline void ClearArcDragDiagonal(Arc* p) { ClearFlag(p, DragDiagonalFlag); }

// The batch check.
inline bool IsPadCheckMark(const Pad* p) { return TestFlag(p, PadCheckMarkFlag); }
inline void SetPadCheckMark(Pad* p) { SetFlag(p, PadCheckMarkFlag); }
inline void ClearPadCheckMark(Pad* p) { ClearFlag(p, PadCheckMarkFlag); }

// Tracing.
inline bool IsTrackTraceMark(const Track* p) { return TestFlag(p, TraceMarkFlag); }
inline bool IsPadTraceMark(const Pad* p) { return TestFlag(p, TraceMarkFlag); }
inline bool IsViaTraceMark(const Via* p) { return TestFlag(p, TraceMarkFlag); }
inline bool IsArcTraceMark(const Arc* p) { return TestFlag(p, TraceMarkFlag); }
inline bool IsComponentTraceMark(const Component* p) { return TestFlag(p, TraceMarkFlag); }
inline void SetTrackTraceMark(Track* p) { SetFlag(p, TraceMarkFlag); }
inline void SetPadTraceMark(Pad* p) { SetFlag(p, TraceMarkFlag); }
inline void SetViaTraceMark(Via* p) { SetFlag(p, TraceMarkFlag); }
inline void SetArcTraceMark(Arc* p) { SetFlag(p, TraceMarkFlag); }
inline void SetComponentTraceMark(Component* p) { SetFlag(p, TraceMarkFlag); }
inline void ClearTrackTraceMark(Track* p) { ClearFlag(p, TraceMarkFlag); }
inline void ClearPadTraceMark(Pad* p) { ClearFlag(p, TraceMarkFlag); }
inline void ClearViaTraceMark(Via* p) { ClearFlag(p, TraceMarkFlag); }
inline void ClearArcTraceMark(Arc* p) { ClearFlag(p, TraceMarkFlag); }
inline void ClearComponentTraceMark(Component* p) { ClearFlag(p, TraceMarkFlag); }

// The touch search.
inline bool IsTrackTouchMark(const Track* p) { return TestFlag(p, TouchMarkFlag); }
inline bool IsPadTouchMark(const Pad* p) { return TestFlag(p, TouchMarkFlag); }
inline bool IsViaTouchMark(const Via* p) { return TestFlag(p, TouchMarkFlag); }
inline bool IsArcTouchMark(const Arc* p) { return TestFlag(p, TouchMarkFlag); }
inline bool IsFillTouchMark(const Fill* p) { return TestFlag(p, TouchMarkFlag); }
inline void SetTrackTouchMark(Track* p) { SetFlag(p, TouchMarkFlag); }
inline void SetPadTouchMark(Pad* p) { SetFlag(p, TouchMarkFlag); }
inline void SetViaTouchMark(Via* p) { SetFlag(p, TouchMarkFlag); }
inline void SetArcTouchMark(Arc* p) { SetFlag(p, TouchMarkFlag); }
inline void SetFillTouchMark(Fill* p) { SetFlag(p, TouchMarkFlag); }
inline void ClearTrackTouchMark(Track* p) { ClearFlag(p, TouchMarkFlag); }
inline void ClearPadTouchMark(Pad* p) { ClearFlag(p, TouchMarkFlag); }
inline void ClearViaTouchMark(Via* p) { ClearFlag(p, TouchMarkFlag); }
inline void ClearArcTouchMark(Arc* p) { ClearFlag(p, TouchMarkFlag); }
inline void ClearFillTouchMark(Fill* p) { ClearFlag(p, TouchMarkFlag); }

// Design-rule errors.
inline bool IsTrackErrorMark(const Track* p) { return TestFlag(p, ErrorMarkFlag); }
inline bool IsPadErrorMark(const Pad* p) { return TestFlag(p, ErrorMarkFlag); }
inline bool IsViaErrorMark(const Via* p) { return TestFlag(p, ErrorMarkFlag); }
inline bool IsArcErrorMark(const Arc* p) { return TestFlag(p, ErrorMarkFlag); }
inline bool IsStringErrorMark(const TextString* p) { return TestFlag(p, ErrorMarkFlag); }
inline bool IsFillErrorMark(const Fill* p) { return TestFlag(p, ErrorMarkFlag); }
inline bool IsComponentErrorMark(const Component* p) { return TestFlag(p, ErrorMarkFlag); }
inline void SetTrackErrorMark(Track* p) { SetFlag(p, ErrorMarkFlag); }
inline void SetPadErrorMark(Pad* p) { SetFlag(p, ErrorMarkFlag); }
inline void SetViaErrorMark(Via* p) { SetFlag(p, ErrorMarkFlag); }
inline void SetArcErrorMark(Arc* p) { SetFlag(p, ErrorMarkFlag); }
inline void SetStringErrorMark(TextString* p) { SetFlag(p, ErrorMarkFlag); }
inline void SetFillErrorMark(Fill* p) { SetFlag(p, ErrorMarkFlag); }
inline void SetComponentErrorMark(Component* p) { SetFlag(p, ErrorMarkFlag); }
inline void ClearTrackErrorMark(Track* p) { ClearFlag(p, ErrorMarkFlag); }
inline void ClearPadErrorMark(Pad* p) { ClearFlag(p, ErrorMarkFlag); }
inline void ClearViaErrorMark(Via* p) { ClearFlag(p, ErrorMarkFlag); }
inline void ClearArcErrorMark(Arc* p) { ClearFlag(p, ErrorMarkFlag); }
inline void ClearStringErrorMark(TextString* p) { ClearFlag(p, ErrorMarkFlag); }
inline void ClearFillErrorMark(Fill* p) { ClearFlag(p, ErrorMarkFlag); }
inline void ClearComponentErrorMark(Component* p) { ClearFlag(p, ErrorMarkFlag); }
inline bool IsPrimitiveInError(const PrimitiveHeader* p) { return TestFlag(p, ErrorMarkFlag); }
inline void SetPrimitiveErrorMark(PrimitiveHeader* p) { SetFlag(p, ErrorMarkFlag); }
inline void ClearPrimitiveErrorMark(PrimitiveHeader* p) { ClearFlag(p, ErrorMarkFlag); }

// The whole word.
inline void ClearTrackStatus(Track* p) { SetPrimitiveStatus(p, 0); }
inline void ClearPadStatus(Pad* p) { SetPrimitiveStatus(p, 0); }
inline void ClearViaStatus(Via* p) { SetPrimitiveStatus(p, 0); }
inline void ClearArcStatus(Arc* p) { SetPrimitiveStatus(p, 0); }
inline void ClearStringStatus(TextString* p) { SetPrimitiveStatus(p, 0); }
inline void ClearFillStatus(Fill* p) { SetPrimitiveStatus(p, 0); }
inline void ClearComponentStatus(Component* p) { SetPrimitiveStatus(p, 0); }

}  // namespace kdx
