// plane_nets.h: whose the parts of the internal planes are, as the outside router is told, and what it takes for joined
// by them.
#pragma once

#include <array>
#include <optional>
#include <vector>

#include "clearance/planes.h"

namespace kdx {

class PlaneNets {
 public:
  PlaneNets();
  // Outside all polygons: the only net that has this plane but no polygon there. Null when there is none, or several.
  const Net* NetOfRest(int plane) const { return rest_[plane - FirstPlaneLayer]; }
  // What a hole of the net can join there of its own plane; nothing where it would join another part with it.
  std::optional<PlaneRegion> RegionAt(Length x, Length y, Length holeSize, const Net* net) const;

  // The router takes each pin and via over the plane of its net for joined to it. Of the net's pins and these vias,
  // those that have to be tied, so that the plane joins what would be apart.
  std::vector<PrimitiveHeader*> FindMissingTies(Net* net, const std::vector<Via*>& vias) const;

 private:
  std::array<const Net*, LastPlaneLayer - FirstPlaneLayer + 1> rest_{};
};

}  // namespace kdx
