// reannotate.h: gives the components new designators in the order in which they lie on the board.
#pragma once

namespace kdx {

void Reannotate(bool allComponents);  // else only the selected ones get new designators
void ReannotateCommand();

}  // namespace kdx
