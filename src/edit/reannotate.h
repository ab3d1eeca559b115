// reannotate.h: gives the components new designators in the order in which they lie on the board.
#pragma once

namespace kdx {

void ReannotateCommand();

}  // namespace kdx
