// memory_pass.h: routes the regular connections of rows and columns of parts first, as memories have them.
#pragma once

namespace kdx {

void RunMemoryPass();  // over the parked connections

}  // namespace kdx
