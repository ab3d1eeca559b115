// convert_primitives.cpp: vias become free pads, free pads become vias, and components fall apart.
#include "edit/convert_primitives.h"

#include <vector>

#include "boarddb/component.h"
#include "boarddb/constructors.h"
#include "boarddb/extents.h"
#include "boarddb/flags.h"
#include "boarddb/net.h"
#include "boarddb/pad.h"
#include "boarddb/pattern.h"
#include "boarddb/recorders.h"
#include "boarddb/slots.h"
#include "boarddb/templates.h"
#include "boarddb/via.h"
#include "boarddb/walks.h"
#include "clearance/sweeps.h"
#include "common/messages.h"
#include "edit/changed_objects.h"
#include "edit/component_choice.h"
#include "edit/follow_cursor.h"
#include "files/board_check.h"
#include "netlist/leaving_nets.h"
#include "view/painter.h"

namespace kdx {

namespace {

// The record goes first, so the redrawn area no longer shows it. The primitive itself can still be
// read afterwards, and both replacing functions depend on that.
template <class T>
void TakeOff(T* primitive) {
  RemoveRecorded(primitive);
  RedrawArea(GetIndexBox(primitive));
}

// Starts from the template, which supplies the fields not set here, and carries over position,
// hole, net and lock.
void ReplaceByPad(Via* via) {
  TakeOff(via);
  Net* const net = GetNetOnBoard(via);
  Pad image = PadTemplate;
  image.Name.assign(1, '0');
  image.X = via->X;
  image.Y = via->Y;
  image.Layer = MultiLayer;
  image.HoleSize = via->HoleSize;
  // A via has one diameter, so the pad gets it in both directions at the top, in the middle and at
  // the bottom.
  image.TopSizeX = image.TopSizeY = image.MidSizeX = image.MidSizeY = image.BottomSizeX = image.BottomSizeY =
      via->Diameter;
  image.SolderMaskExpansion = via->SolderMaskExpansion;
  image.PlaneClearance = via->PlaneClearance;
  image.PlaneConnection = static_cast<std::uint8_t>(ReliefCodeOfPlane(GetNetPlaneLayer(net)));
  Pad* const pad = NewPadAndAdd(image);
  if (!pad) return;
  SetUnlocked(pad, via->Unlocked);
  // The replacement is selected as the original was, so the command can be followed by another on
  // the same selection.
  SelectPrimitive(pad);
  SetNet(pad, net);
  FinishPlacing(pad);
}

void ReplaceByVia(Pad* pad) {
  TakeOff(pad);
  Via image = ViaTemplate;
  image.X = pad->X;
  image.Y = pad->Y;
  image.HoleSize = pad->HoleSize;
  // The larger side is taken: a pad of 60 by 90 becomes a via of 90.
  image.Diameter = std::max(GetPadSizeX(pad), GetPadSizeY(pad));
  image.SolderMaskExpansion = pad->SolderMaskExpansion;
  image.PlaneClearance = pad->PlaneClearance;
  HoldToRange(image);  // pads may have no size
  Via* const via = NewViaAndAdd(image);
  if (!via) return;
  SetUnlocked(via, pad->Unlocked);
  SelectPrimitive(via);
  SetNet(via, GetNetOnBoard(pad));
  FinishPlacing(via);
}

// A primitive of its own in the place of one that a component held.
template <class T>
void Free(const T* member, T* (*duplicate)(const T*)) {
  T* const copy = duplicate(member);
  if (!copy) return;
  AddRecord(copy);
  // Pads get no net here, as they leave theirs when the component is ungrouped. Other copper takes
  // over the net of the member it replaces.
  if (copy->Kind != RecordKind::Pad) SetNet(copy, GetNetOnBoard(member));
  FinishPlacing(copy);
}

// Walks the component's own chain, which the copies do not join, so adding records does not
// disturb the loop. The chain links general primitives, hence the cast back to the list's kind.
template <class T>
void FreeAll(T* first, T* (*duplicate)(const T*)) {
  for (const T* member = first; member; member = static_cast<const T*>(member->Next)) Free(member, duplicate);
}

// Its designator and comment go; its pads belong to no net any more.
void Ungroup(Component* component) {
  // The area is noted and the nets are cleared while the component is still on the board. The
  // members are copied after its removal, so the component must remain readable until the last
  // list is done.
  ChangedArea().Add(component);
  MarkBoardModified();
  RemoveComponentFromNets(component, RoutedCopper::Stays);
  RemoveRecorded(component);
  FreeAll(FirstComponentArc(component), DuplicateArc);
  FreeAll(FirstComponentFill(component), DuplicateFill);
  FreeAll(FirstComponentPad(component), DuplicatePad);
  FreeAll(FirstComponentString(component), DuplicateString);
  FreeAll(FirstComponentTrack(component), DuplicateTrack);
  FreeAll(FirstComponentVia(component), DuplicateVia);
}

int AskWhetherToUngroup(const Component* component) {
  // The figure lives until the function returns, so the component is highlighted while the
  // question is open.
  MovingFigure highlight([component] { HighlightComponent(component); });
  return AskExplodeComponent();
}

}  // namespace

void ConvertViasToPadsCommand() {
  BeginUndoGroup("Convert Vias to Pads");
  std::vector<Via*> vias;
  ForEachVia([&](Via* via) {
    // Gathered first and replaced later, since replacing changes the records that this walk goes
    // through. Blind vias are passed over: the new pad is a multilayer one and would reach layers
    // that the via does not.
    if (IsPrimitiveSelected(via) && !IsBlindVia(via)) vias.push_back(via);
  });
  if (vias.empty()) return ShowNoneSelectedMessage("Through Vias");
  // Asked before the first change, so a refusal leaves the board as it is.
  if (!MayTakeSelected({vias.begin(), vias.end()})) return;
  for (Via* via : vias) ReplaceByPad(via);
}

void ConvertPadsToViasCommand() {
  BeginUndoGroup("Convert Pads to Vias");
  std::vector<Pad*> pads;
  ForEachPad([&](Pad* pad) {
    // Pads on a single layer have no counterpart among vias, and proxy pads are ends of
    // connections and not real pads.
    if (IsPrimitiveSelected(pad) && pad->Layer == MultiLayer && !IsProxyPad(pad)) pads.push_back(pad);
  });
  if (pads.empty()) return ShowNoneSelectedMessage("Free Multilayer Pads");
  if (!MayTakeSelected({pads.begin(), pads.end()})) return;
  // Done for the whole group before the first pad is taken off; the routed copper stays.
  RemovePadsFromNets(pads, RoutedCopper::Stays);
  for (Pad* pad : pads) ReplaceByVia(pad);
}

void UngroupComponentsCommand() {
  BeginUndoGroup("Ungroup Components");
  // The prompt can succeed without a component, which leads to a beep and another try. The loop
  // ends when no point is given or the operation is aborted.
  for (Component* component = nullptr; !OperationAborted && PromptSelectComponent(component);) {
    if (!component) {
      Beep();
      continue;
    }
    // Opened anew for each component, so that they can be undone one by one.
    BeginUndoGroup("Ungroup " + GetComponentDesignatorText(component));
    const int answer = AskWhetherToUngroup(component);
    // Cancel ends the command, while No just goes on to the next component.
    if (answer == ButtonCancel) return;
    if (answer == ButtonYes) Ungroup(component);
  }
}

}  // namespace kdx
