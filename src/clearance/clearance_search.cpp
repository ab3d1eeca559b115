// clearance_search.cpp: finds what comes too near to a shape, with a spatial index or without one.
#include "clearance/clearance_search.h"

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

}  // namespace kdx
