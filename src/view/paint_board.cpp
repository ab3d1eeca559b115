// paint_board.cpp: paints the board layer by layer and kind by kind, the current layer and side on top.
#include <vector>

#include "boarddb/component.h"
#include "boarddb/extents.h"
#include "boarddb/walks.h"
#include "common/progress.h"
#include "view/paint_parts.h"
#include "view/painter.h"
#include "view/shapes.h"

namespace kdx {
namespace {

// At or below it tracks are painted without a look at each one's colour and draft form.
constexpr double zoomedOut = 0.000005;

using Pads = std::vector<const Pad*>;
using Components = std::vector<const Component*>;

template <class Paint>
void ForEachOf(const Pads& pads, Paint paint) {
  for (const Pad* pad : pads) {
    if (OperationAborted) return;
    paint(pad);
  }
}

void PaintTopForm(const Pad* pad) {
  if (pad->Layer == TopLayer) return PaintPadBody(pad, NormalMode);
  if (ShowsTopForm(pad)) PaintPadOnLayer(pad, TopLayer);
}

void PaintBottomForm(const Pad* pad) {
  if (pad->Layer == BottomLayer) return PaintPadBody(pad, NormalMode);
  if (ShowsBottomForm(pad)) PaintPadOnLayer(pad, BottomLayer);
}

void PaintMidForm(const Pad* pad) {
  if (pad->Layer != TopLayer && pad->Layer != BottomLayer) PaintPadBody(pad, NormalMode);
}

// The shapes of many pads, those of the current layer on top.
void PaintPadForms(const Pads& pads) {
  const int current = GetCurrentLayer();
  SetDrawMode(NormalMode);
  if (current != BottomLayer) ForEachOf(pads, PaintBottomForm);
  if (current != TopLayer) ForEachOf(pads, PaintTopForm);
  ForEachOf(pads, PaintMidForm);
  if (current == BottomLayer) ForEachOf(pads, PaintBottomForm);
  if (current == TopLayer) ForEachOf(pads, PaintTopForm);
}

void PaintPadMasks(const Pads& pads) {
  const int current = GetCurrentLayer();
  if (current < TopPasteLayer || current > BottomSolderLayer) return;
  SetDrawMode(NormalMode);
  ForEachOf(pads, [&](const Pad* pad) {
    if (AppearsOnMask(pad, current)) PaintPadOnLayer(pad, current);
  });
}

void PaintPadHoles(const Pads& pads) {
  ForEachOf(pads, [](const Pad* pad) { PaintPadHole(pad, NormalMode); });
}

void PaintPadPlanes(const Pads& pads) {
  ForEachOf(pads, [](const Pad* pad) { PaintPadPlane(pad, NormalMode); });
}

// Those that can show in the paint rectangle, on whatever layer they appear.
void AddVisiblePad(Pads& pads, const Pad* pad) {
  if (MeetsPaintRect(GetPaintedBox(pad), Mil(1) + ErrorMargin(pad, maxCoordinate))) pads.push_back(pad);
}

template <class Record>
using RectWalk = void (*)(Procedure<Record>, Length, Length, Length, Length, int layer);

template <class Record, class Visit>
void ForEachVisible(RectWalk<Record> walk, int layer, Visit visit) {
  const WorldBox& paint = CurrentBoard->PaintRect;
  walk(UntilAborted(visit), paint.X1, paint.Y1, paint.X2, paint.Y2, layer);
}

Pads VisiblePadsOnLayer(int layer) {
  Pads pads;
  if (Options->DisplayModePads != DisplayHidden)
    ForEachVisible(ForEachPadInRect, layer, [&](Pad* pad) { AddVisiblePad(pads, pad); });
  return pads;
}

void PaintLayerTracks(int layer) {
  if (Options->DisplayModeTracks == DisplayHidden || !IsLayerVisible(layer)) return;
  if (GetZoomScale() > zoomedOut)
    return ForEachVisible(ForEachTrackInRect, layer, [](Track* track) { DrawTrack(track); });

  SetDrawMode(NormalMode);
  SelectLayerColour(layer);
  const auto draw = Options->DisplayModeTracks == DisplayDraft ? DrawTrackOutline : DrawTrackLine;
  constexpr int special = SelectedFlag | ErrorMarkFlag;
  bool anySpecial = false;
  ForEachVisible(ForEachTrackInRect, layer, [&](Track* track) {
    if (track->Status & special) {
      anySpecial = true;
      return;
    }
    if (track->Polygon && Options->DisplayModePolygons == DisplayHidden) return;
    if (track->X1 == track->X2 && track->Y1 == track->Y2) return;
    if (!MeetsPaintRect({track->X1, track->Y1, track->X2, track->Y2}, track->Width / 2)) return;
    CheckRedrawInterrupt();
    draw(track->X1, track->Y1, track->X2, track->Y2, track->Width);
  });
  if (!anySpecial) return;
  ForEachVisible(ForEachTrackInRect, layer, [&](Track* track) {
    if (track->Status & special) DrawTrack(track);
  });
}

void PaintLayer(int layer) {
  if (OperationAborted) return;
  PaintLayerTracks(layer);
  if (Options->DisplayModeFills != DisplayHidden) ForEachVisible(ForEachFillInRect, layer, DrawFill);
  if (Options->DisplayModeArcs != DisplayHidden) ForEachVisible(ForEachArcInRect, layer, DrawArc);
  if (Options->DisplayModeStrings != DisplayHidden) ForEachVisible(ForEachStringInRect, layer, DrawString);

  const Pads pads = VisiblePadsOnLayer(layer);
  PaintPadForms(pads);
  PaintPadHoles(pads);
  PaintPadMasks(pads);
  if (layer == MultiLayer) PaintPadPlanes(pads);
  ForEachOf(pads, DrawPlaneConnectionMarks);
  ForEachOf(pads, [](const Pad* pad) { PaintPadTexts(pad, NormalMode); });
}

// Masks and planes show pads of other layers, too.
void PaintPadsOnSpecialLayer() {
  const int current = GetCurrentLayer();
  if (current < TopPasteLayer || current > LastPlaneLayer) return;
  for (int layer = TopLayer; IsPlaneLayer(current) && layer < MultiLayer; ++layer)  // all drills go through a plane
    ForEachOf(VisiblePadsOnLayer(layer), [](const Pad* pad) {
      if (pad->HoleSize > 0) DrawPad(pad);
    });
  ForEachOf(VisiblePadsOnLayer(MultiLayer), DrawPad);
  if (current <= BottomSolderLayer)
    PaintPadMasks(VisiblePadsOnLayer(current == TopPasteLayer || current == TopSolderLayer ? TopLayer : BottomLayer));
}

// All discs come before any hole, so that no neighbour covers a hole.
void PaintVias() {
  if (Options->DisplayModeVias == DisplayHidden) return;
  const auto pass = [](auto visit) { ForEachVisible(ForEachViaInXRange, MultiLayer, visit); };
  pass([](Via* via) { PaintViaPart(via, ViaPart::Disc, NormalMode); });
  const int current = GetCurrentLayer();
  if (IsPlaneLayer(current) || current == TopSolderLayer || current == BottomSolderLayer)
    pass([](Via* via) { PaintViaOnCurrentLayer(via, NormalMode); });
  pass([](Via* via) { PaintViaPart(via, ViaPart::Hole, NormalMode); });
}

// ---- Components

// The shown texts of a component, which can lie far from it.
template <class Paint>
void ForEachShownText(const Component* component, Paint paint) {
  if (component->ShowComment) paint(component->Comment);
  if (component->ShowDesignator) paint(component->Designator);
}

template <class Record, class Paint>
void ForEachIn(const Record* first, Paint paint) {
  for (const Record* record = first; record && !OperationAborted; record = static_cast<const Record*>(record->Next))
    paint(record);
}

// Everything but pads and texts.
void PaintComponentBody(const Component* component, int mode) {
  ForEachIn(FirstComponentArc(component), [&](const Arc* arc) { PaintArc(arc, mode); });
  ForEachIn(FirstComponentFill(component), [&](const Fill* fill) { PaintFill(fill, mode); });
  ForEachIn(FirstComponentString(component), [&](const TextString* string) { PaintString(string, mode); });
  ForEachIn(FirstComponentTrack(component), [&](const Track* track) { PaintTrack(track, mode); });
  ForEachIn(FirstComponentVia(component), [&](const Via* via) { PaintVia(via, mode); });
}

// Around the whole, when it stands too near to another one, and across it: no mark of copper looks so.
void PaintMarkOfComponent(const Component* component, int mode) {
  SetDrawMode(mode);
  if (!ShowsError(component)) return;
  SelectLayerColour(ErrorLayer);
  const WorldBox box = GetOwnBox(component);
  DrawWorldRectOutline(box.X1, box.Y1, box.X2, box.Y2);
  DrawTrackLine(box.X1, box.Y1, box.X2, box.Y2, 0);
  DrawTrackLine(box.X1, box.Y2, box.X2, box.Y1, 0);
}

// The surface pads of the far side come first, with their texts, so that these don't show through what covers them.
void PaintComponentPads(const Components& components) {
  if (Options->DisplayModePads == DisplayHidden) return;
  const int current = GetCurrentLayer();
  const bool bottomMask = current == BottomPasteLayer || current == BottomSolderLayer;  // stays above all pads
  const int under = current == BottomLayer ? TopLayer : bottomMask ? 0 : BottomLayer;
  Pads covered, others, pads;
  for (const Component* component : components)
    ForEachIn(FirstComponentPad(component), [&](const Pad* pad) {
      const bool surface = pad->Layer == under && pad->HoleSize == 0;
      AddVisiblePad(surface ? covered : pad->Layer == current ? pads : others, pad);
    });
  pads.insert(pads.begin(), others.begin(), others.end());  // those on the current layer get their texts last
  for (const Pads* each : {&covered, &pads}) {
    PaintPadForms(*each);
    PaintPadPlanes(*each);
    PaintPadHoles(*each);
    ForEachOf(*each, DrawPlaneConnectionMarks);
    PaintPadMasks(*each);
    ForEachOf(*each, [](const Pad* pad) { PaintPadTexts(pad, NormalMode); });
  }
}

void PaintComponents() {
  const int current = GetCurrentLayer();
  const WorldBox& paint = CurrentBoard->PaintRect;
  Components visible, onTop;
  RegionIterator near;
  SetRegionIteratorRect(near, paint.X1, paint.Y1, paint.X2, paint.Y2, TopLayer, MultiLayer);
  const auto sort = [&](Component* component) {
    (GetComponentLayer(component) == current ? onTop : visible).push_back(component);
  };
  ForEachComponentInRegion(sort, near);
  visible.insert(visible.end(), onTop.begin(), onTop.end());
  for (const Component* component : visible) {
    if (OperationAborted) return;
    PaintComponentBody(component, NormalMode);
    ForEachShownText(component, DrawString);
  }
  PaintComponentPads(visible);
  for (const Component* component : visible) PaintMarkOfComponent(component, NormalMode);
}

void PaintWholeComponent(const Component* component, int mode) {
  if (!component) return;
  PaintComponentBody(component, mode);
  if (mode == NormalMode)
    PaintComponentPads({component});
  else
    ForEachIn(FirstComponentPad(component), [&](const Pad* pad) { PaintPad(pad, mode); });
  ForEachShownText(component, [&](const TextString* text) { PaintString(text, mode); });
  PaintMarkOfComponent(component, mode);
}

}  // namespace

void DrawComponent(const Component* component) { PaintWholeComponent(component, NormalMode); }
void EraseComponent(const Component* component) { PaintWholeComponent(component, EraseMode); }
void HighlightComponent(const Component* component) { PaintWholeComponent(component, HighlightMode); }

void HighlightRecord(const Record* record) {
  switch (record->Kind) {
    case RecordKind::Pad: return HighlightPad(static_cast<const Pad*>(record));
    case RecordKind::Track: return HighlightTrack(static_cast<const Track*>(record));
    case RecordKind::Via: return HighlightVia(static_cast<const Via*>(record));
    case RecordKind::String: return HighlightString(static_cast<const TextString*>(record));
    case RecordKind::Fill: return HighlightFill(static_cast<const Fill*>(record));
    case RecordKind::Arc: return HighlightArc(static_cast<const Arc*>(record));
    case RecordKind::Component: return HighlightComponent(static_cast<const Component*>(record));
    case RecordKind::Connection: return HighlightConnection(static_cast<const Connection*>(record));
    default: return;
  }
}

void PaintBoard() {
  if (!CurrentBoard || IsPaintingBoard()) return;
  const RunningRepaint running;
  const CanvasScope sameCanvas(ViewCanvas());
  ResetDrawState();
  DrawVisibleGrids();
  const int current = GetCurrentLayer();
  for (int layer = 1; layer < MultiLayer; ++layer)
    if (layer != current && IsLayerVisible(layer)) PaintLayer(layer);
  if (current != MultiLayer) PaintLayer(current);
  if (IsLayerVisible(MultiLayer)) PaintLayer(MultiLayer);
  PaintPadsOnSpecialLayer();
  PaintVias();
  ForEachConnection(UntilAborted(DrawConnection));
  PaintComponents();
  ResetDrawState();
}

}  // namespace kdx
