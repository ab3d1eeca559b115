// format_losses.cpp: counts what a file would not bring back.
#include "files/format_losses.h"

#include <cmath>

#include "boarddb/fields.h"
#include "boarddb/pad.h"
#include "boarddb/via.h"
#include "boarddb/walks.h"
#include "clearance/sweeps.h"
#include "common/progress.h"
#include "files/quillbay_codes.h"

namespace kdx {

namespace {

bool IsAtRightAngle(Real angle) { return std::fmod(angle, 90) == 0; }

// The older formats keep one size and shape for a pad, as it lies.
bool HasOnlyOneForm(const Pad* pad) {
  const bool isSquare = GetPadSizeX(pad) == GetPadSizeY(pad);
  const bool looksUnturned = IsAtRightAngle(pad->Rotation) || (isSquare && GetPadShape(pad) == RoundShape);
  return (pad->Layer != MultiLayer || IsPadSameOnAllLayers(pad)) && looksUnturned;
}

bool LiesBetweenMils(const PrimitiveHeader* primitive) {
  bool found = false;
  VisitRecord(static_cast<const Record&>(*primitive), [&]<typename T>(const T& record) {
    ForEachField<T>([&](auto field) {
      if constexpr (field.isPlace) found |= field(record) % Mil(1) != 0;
    });
  });
  return found;
}

struct Losses {
  int BetweenMils = 0, Polygons = 0, Pads = 0, Components = 0, NoLayer = 0, OtherLayer = 0, BlindVias = 0, Arcs = 0,
      Texts = 0;

  void CountForQuillbay(const PrimitiveHeader* primitive) {
    if (primitive->Kind == RecordKind::Via) {
      BlindVias += IsBlindVia(static_cast<const Via*>(primitive));
      return;
    }
    const int code = QuillbayLayerCode(primitive->Layer);
    NoLayer += code == 0;
    OtherLayer += code != 0 && quillbayLayers[code] != primitive->Layer;
    if (primitive->Kind == RecordKind::String)
      Texts += !IsAtRightAngle(static_cast<const TextString*>(primitive)->Rotation);
    if (primitive->Kind == RecordKind::Arc) {
      const Arc* const arc = static_cast<const Arc*>(primitive);
      Arcs += !IsAtRightAngle(arc->StartAngle) || !IsAtRightAngle(arc->EndAngle);
    }
  }
};

}  // namespace

WorldPoint GetSizeAsItLies(const Pad* pad) {
  const WorldPoint size{GetPadSizeX(pad), GetPadSizeY(pad)};
  return IsAtRightAngle(pad->Rotation) && std::fmod(pad->Rotation, 180) != 0 ? WorldPoint{size.Y, size.X} : size;
}

std::string ListWhatIsLost(SaveType type) {
  if (type != SaveOldText && type != SaveQuillbay) return {};
  const AbortAside whole;
  Losses lost;
  ForEachPolygon([&](Polygon*) { ++lost.Polygons; });
  ForEachPrimitive([&](PrimitiveHeader* primitive) {
    if (primitive->Kind == RecordKind::Pad) {
      const Pad* const pad = static_cast<const Pad*>(primitive);
      if (IsProxyPad(pad)) return;
      lost.Pads += !HasOnlyOneForm(pad);
    }
    lost.BetweenMils += LiesBetweenMils(primitive);
    if (type == SaveQuillbay) lost.CountForQuillbay(primitive);
  });
  if (type == SaveQuillbay)
    ForEachComponent([&](Component* component) { lost.Components += !HasQuillbayTexts(component); });
  std::string lines;
  for (const auto& [count, what] : {std::pair(lost.BetweenMils, "Objects Between Whole Mils, Which Are Rounded"),
                                    {lost.Polygons, "Polygons, Of Which Only The Copper Stays"},
                                    {lost.Pads, "Pads That Are Turned Or Differ From Layer To Layer"},
                                    {lost.Components, "Components Whose Texts Are On Layers That It Lacks"},
                                    {lost.NoLayer, "Objects On Layers That It Lacks"},
                                    {lost.OtherLayer, "Objects That Come To Another Layer"},
                                    {lost.BlindVias, "Blind Vias, Which Go Through The Board Then"},
                                    {lost.Arcs, "Arcs That Are No Whole Quadrants"},
                                    {lost.Texts, "Texts At Odd Angles"}})
    if (count > 0) lines += (lines.empty() ? "" : "\r") + std::to_string(count) + " " + what;
  return lines;
}

}  // namespace kdx
