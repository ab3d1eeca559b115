// sweeps.h: selection and marks of the whole board at once.
#pragma once

#include <vector>

#include "boarddb/extents.h"
#include "common/function_ref.h"

namespace kdx {

// Tracks, vias, arcs, fills, pads and texts, those of components and their designators and comments included.
void ForEachPrimitive(FunctionRef<void(PrimitiveHeader*)> procedure);

// Collects what was changed, and has it painted once at its end. What moves or grows is added before and after.
class ChangedArea {
 public:
  ChangedArea() = default;
  ~ChangedArea();
  ChangedArea(const ChangedArea&) = delete;
  ChangedArea& operator=(const ChangedArea&) = delete;
  void Add(Record* record);

 private:
  WorldBox box_ = noBox;
};

bool IsOnShownLayer(const PrimitiveHeader* primitive);  // a via: one of its layers, and the Multi-Layer
// By its layer and the display mode of its kind; a polygon by that of tracks, a component when any of its members is.
bool IsShown(const PrimitiveHeader* primitive);

// Every command that works on what is selected asks this before it begins: Select All, and layers that were hidden
// since, leave objects selected that nobody sees. Whether it may go on with all of them. Asks only while
// RegionVisibleOnly is set. What was poured counts as its polygon, and the open ends of connections don't count.
bool MayTakeSelected(const std::vector<const PrimitiveHeader*>& selected);

// Those that a command may work on, asked in the same way. Says so when none is selected.
std::vector<Component*> TakeSelectedComponents();

// Selects what is not selected of a net's copper and polygons and the other way round, recorded while UndoRecordingOn
// is set. While RegionVisibleOnly is set, only what is shown gets selected.
void ToggleNetSelection(Net* net);

void DeselectAll();  // draws nothing
void DeselectAllAndRedraw();

// While it lives, nothing is selected but whole components and polygons: touch searches end at what is, and clearance
// searches pass over it.
class SelectionAside {
 public:
  SelectionAside();
  ~SelectionAside();
  SelectionAside(const SelectionAside&) = delete;
  SelectionAside& operator=(const SelectionAside&) = delete;

 private:
  std::vector<PrimitiveHeader*> selected_;
};

void ClearPadAndViaMarks();

}  // namespace kdx
