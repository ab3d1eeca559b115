// clipboard.h: the program's own clipboard for parts of boards. It outlives the board that its copies were taken from.
#pragma once

#include <array>
#include <unordered_set>
#include <vector>

#include "boarddb/records.h"
#include "edit/used_designators.h"

namespace kdx {

bool ClipboardHasData();
WorldBox GetClipboardExtents();  // of what was selected
WorldPoint GetClipboardReference();

// Asks for the reference point and takes copies of the selection. False after Escape and without memory: the clipboard
// is as before then.
bool CopySelection();

// How the copied part of a board lies on its new one: mirrored, then turned about the reference point.
struct PastePlace {
  WorldPoint Reference;
  Real Angle = 0;
  bool Mirror = false;
};
void SetPasteTransform(WorldPoint oldReference, const PastePlace& place);

// Under the present transform. The centre of a flat arc lies far from it, and files keep none beyond the board.
bool DoesCentreStayOnBoard(const Arc* arc);

// Whether everything in the clipboard can be pasted there.
bool ClipboardFitsOnBoard(const PastePlace& place);

// One command that pastes, once or again and again.
class PasteRun {
 public:
  // Everything comes to `layer`, components to its side of the board; with 0 all stays on its layers. Nets that the
  // board lacks, or has lost with what was cut, are there again when they get two pins. Those that are called after a
  // part of another board are new ones.
  explicit PasteRun(int layer = 0);

  // Adds new copies to the board, recorded and selected. In an array the items count from 1, and designators and pad
  // names count on; 0 is no array. Nothing is added without memory. What the user has stopped is to be taken back.
  void PasteObjects(const PastePlace& place, int arrayIndex = 0);

  // Once, at the end: joins the pins of all new components with the others of the nets that they are on.
  void JoinNewPins();

 private:
  void PutOnNet(PrimitiveHeader* copy) const;
  void Rename(Component* component, int arrayIndex);
  void PutPinsOnNets(const Component* component);

  const int layer_;
  std::vector<Net*> nets_;  // of this board, as the copies number them from 1 on
  std::unordered_set<const Net*> netsWithNewPins_;
  std::unordered_set<int> planesOfNets_;
  std::array<bool, layerCount + 1> usedLayers_{};  // before anything was pasted
  UsedDesignators designators_;
};

}  // namespace kdx
