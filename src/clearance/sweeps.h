// sweeps.h: selection and marks of the whole board at once. Sweeps run to their end, whatever the abort flag says.
#pragma once

#include "boarddb/records.h"
#include "common/function_ref.h"

namespace kdx {

// Tracks, vias, arcs, fills, pads and texts, those of components and their designators and comments included.
void ForEachPrimitive(FunctionRef<void(PrimitiveHeader*)> procedure);

// Collects the boxes of what was changed, and has them drawn once at its end.
class ChangedArea {
 public:
  ChangedArea() = default;
  ~ChangedArea();
  ChangedArea(const ChangedArea&) = delete;
  ChangedArea& operator=(const ChangedArea&) = delete;
  void Add(const PrimitiveHeader* primitive);
  void AddDrawn(Record* record);  // with its masks and connections

 private:
  void Add(const WorldBox& box);

  bool any_ = false;
  WorldBox box_;
};

// Selects what is not selected of a net's copper and the other way round. While RegionVisibleOnly is set, only what is
// shown.
void ToggleNetSelection(Net* net);

void DeselectAll();           // draws nothing
void DeselectAllAndRedraw();  // polygons keep their selection

void ZeroAllPrimitiveNumbers();
void UnmarkAllPrimitives();
void ClearPadAndViaMarks();

}  // namespace kdx
