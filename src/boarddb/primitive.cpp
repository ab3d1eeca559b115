// primitive.cpp: the accessors of what all primitives have in common.
#include "boarddb/primitive.h"

#include "boarddb/places.h"

namespace kdx {

void SetNet(PrimitiveHeader* p, Net* net) {
  SetReference(p, &PrimitiveHeader::Net, net, &PrimitiveHeader::OfNet, &Net::Primitives);
}

void SetPrimitiveLayer(PrimitiveHeader* p, int layer) { SetShapeField(p, &PrimitiveHeader::Layer, layer); }

}  // namespace kdx
