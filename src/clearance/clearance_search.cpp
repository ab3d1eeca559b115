// clearance_search.cpp: finds what comes too near to a shape, with a spatial index or without one.
#include "clearance/clearance_search.h"

#include "boarddb/flags.h"
#include "clearance/current_net.h"

namespace kdx {

SearchModes searchModes;
PrimitiveHeader* HitPrimitive = nullptr;

namespace {

ClearanceShape extraObstacle;

bool IsExempt(const PrimitiveHeader& primitive) {
  if (searchModes.ExemptOnlyWithNet && !GetCurrentNet()) return false;
  if (searchModes.ExemptByGroup) return searchModes.SkipGroup >= 0 && primitive.Tag == searchModes.SkipGroup;
  return GetNetOnBoard(&primitive) == GetCurrentNet();
}

// By what the primitive is, wherever it lies. Texts belong to no net and are never exempt.
bool CanCollide(const PrimitiveHeader& primitive) {
  if (!LiesOnCopper(&primitive)) return false;
  if (primitive.Kind == RecordKind::Pad) {
    if (static_cast<const Pad&>(primitive).TopShape == ProxyShape) return false;
    if (searchModes.SingleLayerPadsCollide && primitive.Layer != MultiLayer) return true;
  }
  if (!searchModes.SelectedCollide && IsPrimitiveSelected(&primitive)) return false;
  if (searchModes.IgnoreKeepOut && primitive.Layer == KeepOutLayer && primitive.Kind != RecordKind::Via) return false;
  return primitive.Kind == RecordKind::String || !IsExempt(primitive);
}

HitList FindCandidates(const ClearanceShape& shape, const RuleClearances& clearances) {
  return QueryIndexWithShape(shape, searchModes.SkipExcludedLeaves, true, clearances.Largest());
}

// Visits the obstacles among the candidates, pads first, until `visit` answers false.
void VisitObstacles(const HitList& candidates, const ClearanceShape& shape, const RuleClearances& clearances,
                    const PrimitiveHeader* except, FunctionRef<bool(PrimitiveHeader*)> visit) {
  for (const bool pads : {true, false})
    for (PrimitiveHeader* primitive : candidates) {
      if ((primitive->Kind == RecordKind::Pad) != pads || primitive == except || !CanCollide(*primitive)) continue;
      if (PrimitiveTouchesShape(primitive, shape, clearances) && !visit(primitive)) return;
    }
}

bool FindsNothing(const ClearanceShape& shape) { return searchModes.IgnoreKeepOut && shape.Layer == KeepOutLayer; }

}  // namespace

bool FindClearanceViolation(const ClearanceShape& shape, bool useCache, const PrimitiveHeader* except) {
  if (!useCache) HitListCache.clear();
  if (FindsNothing(shape)) return false;
  if (ShapesOverlap(shape, extraObstacle)) return true;
  const RuleClearances clearances = LoadRuleClearances();
  if (!useCache || !IsSpatialIndexValid() || HitListCache.empty()) HitListCache = FindCandidates(shape, clearances);
  bool found = false;
  VisitObstacles(HitListCache, shape, clearances, except, [&](PrimitiveHeader* primitive) {
    HitPrimitive = primitive;
    found = true;
    return false;
  });
  return found;
}

void ForEachClearanceViolation(const ClearanceShape& shape, const PrimitiveHeader* except,
                               FunctionRef<void(PrimitiveHeader*)> visit) {
  if (FindsNothing(shape)) return;
  const RuleClearances clearances = LoadRuleClearances();
  VisitObstacles(FindCandidates(shape, clearances), shape, clearances, except, [&](PrimitiveHeader* primitive) {
    visit(primitive);
    return true;
  });
}

void SetExtraObstacleCircle(Length x, Length y, Length radius) {
  extraObstacle = CircleShape(x, y, radius, MultiLayer);
}

void ClearExtraObstacle() { extraObstacle = {}; }

}  // namespace kdx
