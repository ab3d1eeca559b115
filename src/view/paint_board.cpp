// paint_board.cpp: paints the board from below: other layers, the current one, holes and vias, marks, open lines.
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

// What the paint rectangle shows of components and of drilled objects, which lie on several layers.
struct Scene {
  std::vector<const Component*> components;       // those on the current side last
  std::vector<const PrimitiveHeader*> onCurrent;  // what they have on the current layer, without pads
  Pads farPads, nearPads, currentPads;  // theirs on single layers: the far side's, others', the current layer's
  Pads throughPads;                     // of components and free ones
  // Starts as a copy of throughPads; PaintSurfacePads adds drilled pads on single layers as it
  // meets them. It is complete only once the current layer has been painted.
  Pads drilled;                         // all whose holes and texts come last
  std::vector<const Via*> vias;
};

// Filled by LeaveMark and emptied at the start of PaintBoard. They point to the board's own
// records and don't own them.
std::vector<const PrimitiveHeader*> inError, selected;  // whose marks are painted last

template <class Record, class Paint>
void ForEachOf(const std::vector<const Record*>& records, Paint paint) {
  for (const Record* record : records) {
    // Tested before each record, so that an abort ends a long list early; the rest stays
    // unpainted.
    if (OperationAborted) return;
    paint(record);
  }
}

// Those that can show in the paint rectangle, on whatever layer they appear.
void AddVisiblePad(Pads& pads, const Pad* pad) {
  if (MeetsPaintRect(GetPaintedBox(pad), Mil(1) + ErrorMargin(pad, maxCoordinate))) pads.push_back(pad);
}

template <class Record>
using RectWalk = void (*)(Procedure<Record>, Length, Length, Length, Length, int layer);

// Hands the current paint rectangle to one of the board's walks, so that callers name only the
// walk, the layer and what to do.
template <class Record, class Visit>
void ForEachVisible(RectWalk<Record> walk, int layer, Visit visit) {
  const WorldBox& paint = CurrentBoard->PaintRect;
  walk(UntilAborted(visit), paint.X1, paint.Y1, paint.X2, paint.Y2, layer);
}

Pads VisiblePadsOnLayer(int layer) {
  Pads pads;
  // Hidden pads give an empty list, so callers need no test of their own.
  if (Options->DisplayModePads != DisplayHidden)
    ForEachVisible(ForEachPadInRect, layer, [&](Pad* pad) { AddVisiblePad(pads, pad); });
  return pads;
}

void PaintLayerTracks(int layer) {
  if (Options->DisplayModeTracks == DisplayHidden || !IsLayerVisible(layer)) return;
  // Zoomed in, each track goes through DrawTrack. Zoomed out, the colour, draw mode and draft form
  // are chosen once for the whole layer, which saves work on each track.
  if (GetZoomScale() > zoomedOut)
    return ForEachVisible(ForEachTrackInRect, layer, [](Track* track) { DrawTrack(track); });

  SetDrawMode(NormalMode);
  SelectLayerColour(layer);
  const auto draw = Options->DisplayModeTracks == DisplayDraft ? DrawTrackOutline : DrawTrackLine;
  // Selected tracks and those with an error mark can't use the one colour chosen above. The first
  // walk only notes that there are some, and a second walk gives them to DrawTrack, over the plain
  // ones.
  constexpr int special = SelectedFlag | ErrorMarkFlag;
  bool anySpecial = false;
  ForEachVisible(ForEachTrackInRect, layer, [&](Track* track) {
    if (track->Status & special) {
      anySpecial = true;
      return;
    }
    // The short way doesn't go through DrawTrack, so it must itself leave out tracks of hidden
    // polygons and tracks without length.
    if (track->Polygon && Options->DisplayModePolygons == DisplayHidden) return;
    if (track->X1 == track->X2 && track->Y1 == track->Y2) return;
    // The ends give only the centre line; half the width is added because a track 20 wide reaches
    // 10 to either side.
    if (!MeetsPaintRect({track->X1, track->Y1, track->X2, track->Y2}, track->Width / 2)) return;
    CheckRedrawInterrupt();
    draw(track->X1, track->Y1, track->X2, track->Y2, track->Width);
  });
  // The second walk is spared when the first met no special track.
  if (!anySpecial) return;
  ForEachVisible(ForEachTrackInRect, layer, [&](Track* track) {
    if (track->Status & special) DrawTrack(track);
  });
}

// What lies on the board itself, but for pads.
void PaintFreePrimitives(int layer) {
  if (OperationAborted) return;
  // The order decides what covers what within a layer: tracks lie lowest, then fills, arcs and
  // strings.
  PaintLayerTracks(layer);
  if (Options->DisplayModeFills != DisplayHidden) ForEachVisible(ForEachFillInRect, layer, DrawFill);
  if (Options->DisplayModeArcs != DisplayHidden) ForEachVisible(ForEachArcInRect, layer, DrawArc);
  if (Options->DisplayModeStrings != DisplayHidden) ForEachVisible(ForEachStringInRect, layer, DrawString);
}

// A pad on Multi-Layer counts as drilled even with a hole size of 0, so its texts are painted with
// the others at the end.
bool IsDrilled(const Pad* pad) { return pad->HoleSize > 0 || pad->Layer == MultiLayer; }

// Pads on single layers. Their texts don't show through what covers them, unless these stand in a hole.
void PaintSurfacePads(const Pads& pads, Scene& scene) {
  ForEachOf(pads, [](const Pad* pad) { PaintPadBody(pad, NormalMode); });
  // A second pass, so that no neighbour's body covers a text. Drilled pads are put off to
  // PaintHolesAndVias. The list walked must not be scene.drilled itself, which grows here.
  ForEachOf(pads, [&](const Pad* pad) {
    if (IsDrilled(pad)) return scene.drilled.push_back(pad);
    DrawPlaneConnectionMarks(pad);
    PaintPadTexts(pad, NormalMode);
  });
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
  // Follows Next from the first record; null means an empty list. The cast holds only if the whole
  // chain is of one record type. Next is read after paint returns, so paint must not unlink the
  // record.
  for (const Record* record = first; record && !OperationAborted; record = static_cast<const Record*>(record->Next))
    paint(record);
}

// Around the whole, when it stands too near to another one, and across it: no mark of copper looks so.
void PaintMarkOfComponent(const Component* component, int mode) {
  SetDrawMode(mode);
  if (!ShowsError(component)) return;
  SelectLayerColour(ErrorLayer);
  // The outline and both diagonals of the box: for corners 0,0 and 10,20 the lines run from 0,0 to
  // 10,20 and from 0,20 to 10,0.
  const WorldBox box = GetOwnBox(component);
  DrawWorldRectOutline(box.X1, box.Y1, box.X2, box.Y2);
  DrawTrackLine(box.X1, box.Y1, box.X2, box.Y2, 0);
  DrawTrackLine(box.X1, box.Y2, box.X2, box.Y1, 0);
}

// Drawing, erasing and highlighting share this one walk and differ only in the mode, so they reach
// the same parts. A null component paints nothing.
void PaintWholeComponent(const Component* component, int mode) {
  if (!component) return;
  ForEachIn(FirstComponentArc(component), [&](const Arc* arc) { PaintArc(arc, mode); });
  ForEachIn(FirstComponentFill(component), [&](const Fill* fill) { PaintFill(fill, mode); });
  ForEachIn(FirstComponentString(component), [&](const TextString* string) { PaintString(string, mode); });
  ForEachIn(FirstComponentTrack(component), [&](const Track* track) { PaintTrack(track, mode); });
  ForEachIn(FirstComponentVia(component), [&](const Via* via) { PaintVia(via, mode); });
  ForEachIn(FirstComponentPad(component), [&](const Pad* pad) { PaintPad(pad, mode); });
  ForEachShownText(component, [&](const TextString* text) { PaintString(text, mode); });
  PaintMarkOfComponent(component, mode);
}

void PaintRecord(const Record* record, int mode) {
  // Kind alone decides the cast, so it must match the record's real type. Other kinds paint
  // nothing.
  switch (record->Kind) {
    case RecordKind::Pad: return PaintPad(static_cast<const Pad*>(record), mode);
    case RecordKind::Track: return PaintTrack(static_cast<const Track*>(record), mode);
    case RecordKind::Via: return PaintVia(static_cast<const Via*>(record), mode);
    case RecordKind::String: return PaintString(static_cast<const TextString*>(record), mode);
    case RecordKind::Fill: return PaintFill(static_cast<const Fill*>(record), mode);
    case RecordKind::Arc: return PaintArc(static_cast<const Arc*>(record), mode);
    case RecordKind::Component: return PaintWholeComponent(static_cast<const Component*>(record), mode);
    case RecordKind::Connection: return PaintConnection(static_cast<const Connection*>(record), mode);
    default: return;
  }
}

// ---- The board, from below

void AddPads(Scene& scene, const Component* component) {
  // The far side is the bottom unless the bottom is current, when it is the top. With a mask or
  // plane current, pads on the top layer therefore go to nearPads.
  const int current = GetCurrentLayer(), far = current == BottomLayer ? TopLayer : BottomLayer;
  ForEachIn(FirstComponentPad(component), [&](const Pad* pad) {
    // The order of the tests matters: when Multi-Layer is current, its pads still go to
    // throughPads, not to currentPads.
    AddVisiblePad(pad->Layer == MultiLayer ? scene.throughPads
                  : pad->Layer == current  ? scene.currentPads
                  : pad->Layer == far      ? scene.farPads
                                           : scene.nearPads,
                  pad);
  });
}

Scene FindScene() {
  Scene scene;
  const int current = GetCurrentLayer();
  const WorldBox& paint = CurrentBoard->PaintRect;
  std::vector<const Component*> onTop;
  RegionIterator near;
  SetRegionIteratorRect(near, paint.X1, paint.Y1, paint.X2, paint.Y2, TopLayer, MultiLayer);
  // Components on the current layer are gathered apart and appended afterwards, so that they are
  // painted over the others.
  const auto sort = [&](Component* component) {
    (GetComponentLayer(component) == current ? onTop : scene.components).push_back(component);
  };
  ForEachComponentInRegion(sort, near);
  scene.components.insert(scene.components.end(), onTop.begin(), onTop.end());

  if (IsLayerVisible(MultiLayer)) scene.throughPads = VisiblePadsOnLayer(MultiLayer);
  if (Options->DisplayModePads != DisplayHidden)
    for (const Component* component : scene.components) AddPads(scene, component);
  // A copy, so it must come after both the free pads and those of components have been added.
  scene.drilled = scene.throughPads;

  // With vias hidden the list stays empty, and the passes over it later do nothing.
  if (Options->DisplayModeVias == DisplayHidden) return scene;
  ForEachVisible(ForEachViaInXRange, MultiLayer, [&](Via* via) { scene.vias.push_back(via); });
  for (const Component* component : scene.components)
    ForEachIn(FirstComponentVia(component), [&](const Via* via) { scene.vias.push_back(via); });
  return scene;
}

void PaintOtherLayers(Scene& scene) {
  const int current = GetCurrentLayer();
  // Goes up by layer number, so a higher layer covers a lower one. Pads on Multi-Layer are left
  // out here because throughPads already holds them.
  for (int layer = TopLayer; layer <= MultiLayer; ++layer) {
    if (layer == current || !IsLayerVisible(layer)) continue;
    PaintFreePrimitives(layer);
    if (layer != MultiLayer) PaintSurfacePads(VisiblePadsOnLayer(layer), scene);
  }
  // Parts of components that lie on the current layer are kept for PaintCurrentLayer, which must
  // paint them over the other layers. Vias and pads aren't walked below, since FindScene has
  // already sorted them. The null test also covers a text that a component doesn't have.
  const auto paintOrKeep = [&](const PrimitiveHeader* primitive) {
    if (primitive && primitive->Layer == current) return scene.onCurrent.push_back(primitive);
    if (primitive) PaintRecord(primitive, NormalMode);
  };
  ForEachOf(scene.components, [&](const Component* component) {
    ForEachIn(FirstComponentArc(component), paintOrKeep);
    ForEachIn(FirstComponentFill(component), paintOrKeep);
    ForEachIn(FirstComponentString(component), paintOrKeep);
    ForEachIn(FirstComponentTrack(component), paintOrKeep);
    ForEachShownText(component, paintOrKeep);
  });
  // The far side comes first, so that nearer pads cover it.
  PaintSurfacePads(scene.farPads, scene);
  PaintSurfacePads(scene.nearPads, scene);
  SetDrawMode(NormalMode);
  ForEachOf(scene.throughPads, [&](const Pad* pad) {
    // The form on the current side waits for PaintCurrentLayer. With the top layer current, only
    // the bottom form is painted here; with an inner layer current, both are, the top one over the
    // bottom one.
    if (current != BottomLayer && ShowsBottomForm(pad)) PaintPadOnLayer(pad, BottomLayer);
    if (current != TopLayer && ShowsTopForm(pad)) PaintPadOnLayer(pad, TopLayer);
    if (!IsBodyOnCurrentLayer(pad)) PaintPadBody(pad, NormalMode);
  });
}

// Masks and planes show pads of other layers, too.
void PaintPadsOnSpecialLayer(const Scene& scene) {
  const int current = GetCurrentLayer();
  // Relies on the numbering: the mask and plane layers lie between these two, and on other layers
  // nothing is to be added.
  if (current < TopPasteLayer || current > LastPlaneLayer) return;
  const auto paint = [&](const Pad* pad) {  // all drills go through a plane
    if (IsPlaneLayer(current) ? IsDrilled(pad) : AppearsOnMask(pad, current)) PaintPadOnLayer(pad, current);
  };
  SetDrawMode(NormalMode);
  // This finds the pads that lie on the board itself; those of components come from the four lists
  // below.
  for (int layer = TopLayer; layer <= MultiLayer; ++layer) ForEachOf(VisiblePadsOnLayer(layer), paint);
  for (const Pads* owned : {&scene.farPads, &scene.nearPads, &scene.currentPads, &scene.throughPads})
    ForEachOf(*owned, paint);
}

// Runs after PaintOtherLayers, which fills onCurrent. The through pads left out there get their
// body or their form on this side here, over the tracks and fills.
void PaintCurrentLayer(Scene& scene) {
  const int current = GetCurrentLayer();
  PaintFreePrimitives(current);
  ForEachOf(scene.onCurrent, [](const PrimitiveHeader* primitive) { PaintRecord(primitive, NormalMode); });
  SetDrawMode(NormalMode);
  ForEachOf(scene.throughPads, [&](const Pad* pad) {
    if (IsBodyOnCurrentLayer(pad)) PaintPadBody(pad, NormalMode);
    if (current == BottomLayer && ShowsBottomForm(pad)) PaintPadOnLayer(pad, BottomLayer);
    if (current == TopLayer && ShowsTopForm(pad)) PaintPadOnLayer(pad, TopLayer);
  });
  // When Multi-Layer is current, its free pads have just been painted from throughPads.
  if (current != MultiLayer) PaintSurfacePads(VisiblePadsOnLayer(current), scene);
  PaintSurfacePads(scene.currentPads, scene);
  PaintPadsOnSpecialLayer(scene);
}

// All discs come before any hole, so that no neighbour covers a hole.
void PaintHolesAndVias(const Scene& scene) {
  // Holes come before connection marks and texts, which would otherwise be cut by the hole they
  // stand in. The list is complete only after both layer steps have run.
  ForEachOf(scene.drilled, [](const Pad* pad) { PaintPadHole(pad, NormalMode); });
  SetDrawMode(NormalMode);
  ForEachOf(scene.drilled, DrawPlaneConnectionMarks);
  ForEachOf(scene.drilled, [](const Pad* pad) { PaintPadTexts(pad, NormalMode); });

  // Vias follow in separate passes over the whole list: discs, then the form on a plane or solder
  // mask if one is current, then holes.
  ForEachOf(scene.vias, [](const Via* via) { PaintViaPart(via, ViaPart::Disc, NormalMode); });
  const int current = GetCurrentLayer();
  if (IsPlaneLayer(current) || current == TopSolderLayer || current == BottomSolderLayer)
    ForEachOf(scene.vias, [](const Via* via) { PaintViaOnCurrentLayer(via, NormalMode); });
  ForEachOf(scene.vias, [](const Via* via) { PaintViaPart(via, ViaPart::Hole, NormalMode); });
}

// Keeps the mark of a pad to its body and that of a via to its disc, without going through their
// holes or texts again. Other kinds go the usual way.
void PaintMark(const PrimitiveHeader* primitive) {
  switch (primitive->Kind) {
    case RecordKind::Pad: return PaintPadBody(static_cast<const Pad*>(primitive), NormalMode);
    case RecordKind::Via: return PaintViaPart(static_cast<const Via*>(primitive), ViaPart::Disc, NormalMode);
    default: return PaintRecord(primitive, NormalMode);
  }
}

// Of errors, then of what is selected.
void PaintMarks(const Scene& scene) {
  // Replaces the setting made by PaintBoard until this function returns. Nothing painted here may
  // call LeaveMark: adding to a list while it is walked could move its elements.
  const ValueScope onlyMarks(paintedParts, PaintedParts::Marks);
  SetDrawMode(NormalMode);
  ForEachOf(inError, PaintMark);
  ForEachOf(scene.components, [](const Component* component) { PaintMarkOfComponent(component, NormalMode); });
  // Last, so that a selection lies over an error mark where the two overlap.
  ForEachOf(selected, PaintMark);
}

}  // namespace

void DrawComponent(const Component* component) { PaintWholeComponent(component, NormalMode); }
void EraseComponent(const Component* component) { PaintWholeComponent(component, EraseMode); }
void HighlightComponent(const Component* component) { PaintWholeComponent(component, HighlightMode); }

void HighlightRecord(const Record* record) { PaintRecord(record, HighlightMode); }

PaintedParts paintedParts = PaintedParts::All;
// A primitive that is both in error and selected goes to inError alone, so it is listed once.
void LeaveMark(const PrimitiveHeader* primitive) { (ShowsError(primitive) ? inError : selected).push_back(primitive); }

void PaintBoard() {
  // A call made while a painting is under way returns at once; otherwise it would empty the lists
  // of marks that the outer one is still filling.
  if (!CurrentBoard || IsPaintingBoard()) return;
  const RunningRepaint running;
  const CanvasScope sameCanvas(ViewCanvas());
  ResetDrawState();
  // The grids come first, so that the board's objects cover them.
  DrawVisibleGrids();
  inError.clear();
  selected.clear();
  {
    // Holds marks back while the layers are painted. The block ends before the connections, so
    // they are drawn with the former setting.
    const ValueScope marksLater(paintedParts, PaintedParts::WithoutMarks);
    Scene scene = FindScene();
    // The order of these steps is fixed by more than what covers what: each adds to lists that a
    // later one reads, such as onCurrent, drilled and the marks.
    PaintOtherLayers(scene);
    PaintCurrentLayer(scene);
    PaintHolesAndVias(scene);
    PaintMarks(scene);
  }
  ForEachConnection(UntilAborted(DrawConnection));
  ResetDrawState();
}

}  // namespace kdx
