// clearance_search.cpp: finds what comes too near to a shape, with a spatial index or without one.
#include "clearance/clearance_search.h"

#include <cmath>

#include "boarddb/box_index.h"
#include "boarddb/flags.h"

namespace kdx {

namespace {

// Outlines have no net; copper without one keeps its distance from them all the same.
bool IsExempt(const PrimitiveHeader& primitive, const ClearanceShape& shape, const ClearanceModes& modes) {
  if ((primitive.Layer == KeepOutLayer) != (shape.Layer == KeepOutLayer)) return false;
  if (modes.Tag && primitive.Tag != *modes.Tag) return false;
  if (modes.ExemptOnlyWithNet && !modes.Net) return false;
  return GetNetOnBoard(&primitive) == modes.Net;
}

// The net of which no track, arc or fill on copper can collide; null when there is none.
const Net* ExemptNet(const ClearanceShape& shape, const ClearanceModes& modes) {
  return IsLinked(modes.Net) && !modes.Tag && shape.Layer != KeepOutLayer ? modes.Net : nullptr;
}

// By what the primitive is, wherever it lies. Texts belong to no net and are never exempt.
bool CanCollide(const PrimitiveHeader& primitive, const ClearanceShape& shape, const ClearanceModes& modes) {
  if (!LiesOnCopper(&primitive)) return false;
  if (primitive.Kind == RecordKind::Pad) {
    if (static_cast<const Pad&>(primitive).TopShape == ProxyShape) return false;
    if (modes.SingleLayerPadsCollide && primitive.Layer != MultiLayer) return true;
  }
  if (!modes.SelectedCollide && IsPrimitiveSelected(&primitive)) return false;
  if (modes.IgnoreKeepOut && primitive.Layer == KeepOutLayer && primitive.Kind != RecordKind::Via) return false;
  return primitive.Kind == RecordKind::String || !IsExempt(primitive, shape, modes);
}

// Visits the obstacles, pads first, until `visit` answers false.
void VisitObstacles(const ClearanceShape& shape, const ClearanceModes& modes, const PrimitiveHeader* except,
                    FunctionRef<bool(PrimitiveHeader*)> visit) {
  const RuleClearances clearances = LoadRuleClearances();
  const HitList candidates = QueryIndexWithShape(shape, true, clearances.Largest(), nullptr, ExemptNet(shape, modes));
  for (const bool pads : {true, false})
    for (PrimitiveHeader* primitive : candidates) {
      if ((primitive->Kind == RecordKind::Pad) != pads || primitive == except || !CanCollide(*primitive, shape, modes))
        continue;
      if (PrimitiveBlocksShape(primitive, shape, clearances) && !visit(primitive)) return;
    }
}

}  // namespace

PrimitiveHeader* FindClearanceViolation(const ClearanceShape& shape, const ClearanceModes& modes,
                                        const PrimitiveHeader* except) {
  PrimitiveHeader* found = nullptr;
  VisitObstacles(shape, modes, except, [&](PrimitiveHeader* primitive) {
    found = primitive;
    return false;
  });
  return found;
}

void ForEachClearanceViolation(const ClearanceShape& shape, const ClearanceModes& modes, const PrimitiveHeader* except,
                               FunctionRef<void(PrimitiveHeader*)> visit) {
  VisitObstacles(shape, modes, except, [&](PrimitiveHeader* primitive) {
    visit(primitive);
    return true;
  });
}

namespace {

constexpr Length partSize = Length{1} << 22;  // 420 mil

// What copper of a net may come too near to within a part of the board.
std::vector<WorldBox> FindOthers(int x, int y, int layer, const ClearanceModes& modes) {
  const Real left = Real(x) * partSize, bottom = Real(y) * partSize;
  const ClearanceShape part = RectangleShape({left, bottom, left + partSize, bottom + partSize}, layer);
  std::vector<WorldBox> others;
  for (PrimitiveHeader* primitive : QueryIndexWithShape(part, true, 0, nullptr, modes.Net))
    if (CanCollide(*primitive, part, modes)) others.push_back(GetPlaceBox(primitive));
  return others;
}

}  // namespace

bool RoomAroundNets::HasRoom(const ClearanceShape& shape, const ClearanceModes& modes) {
  constexpr int few = 100, widest = 8;
  const Net* const net = ExemptNet(shape, modes);
  if (!net || !IsSignalLayer(shape.Layer)) return false;
  Surroundings& around = nets_[{net, shape.Layer}];
  if (++around.Questions <= few) return false;
  const WorldBox box = GrowBox({ToLength(std::floor(shape.BoxX1)), ToLength(std::floor(shape.BoxY1)),
                                ToLength(std::ceil(shape.BoxX2)), ToLength(std::ceil(shape.BoxY2))},
                               LoadRuleClearances().Largest());
  const int x1 = box.X1 / partSize, y1 = box.Y1 / partSize, x2 = box.X2 / partSize, y2 = box.Y2 / partSize;
  if (box.X1 < 0 || box.Y1 < 0 || x2 - x1 + y2 - y1 > widest) return false;
  for (int x = x1; x <= x2; ++x)
    for (int y = y1; y <= y2; ++y) {
      const auto [part, isNew] = around.Others.try_emplace(x << 16 | y);
      if (isNew) part->second = FindOthers(x, y, shape.Layer, modes);
      for (const WorldBox& other : part->second)
        if (BoxesOverlap(other, box)) return false;
    }
  return true;
}

}  // namespace kdx
