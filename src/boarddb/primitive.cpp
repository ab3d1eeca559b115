// primitive.cpp: the accessors of what all primitives have in common.
#include "boarddb/primitive.h"

#include "boarddb/places.h"
#include "boarddb/pool.h"

namespace kdx {

void SetNet(PrimitiveHeader* p, Net* net) {
  if (!p || p->Net == net) return;
  LeaveChain(p, &PrimitiveHeader::OfNet);
  p->Net = net;
  if (IsOnList(p)) JoinChain(ChainOfNet(p), p, &PrimitiveHeader::OfNet);
  if (p->OfBoxes.Square) ForgetBox(p);  // its square may be that of one net
}

void ErrorMarkChanged(PrimitiveHeader* p) {
  if (!IsOwnText(p) && !IsOnList(p)) return;
  if (p->Status & ErrorMarkFlag)
    PoolsOf(p).InError.insert(p);
  else
    PoolsOf(p).InError.erase(p);
}

void SetPrimitiveLayer(PrimitiveHeader* p, int layer) { SetShapeField(p, &PrimitiveHeader::Layer, layer); }

}  // namespace kdx
