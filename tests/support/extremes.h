// extremes.h: boards that keep to the rules, and lie at their edges.
#pragma once

#include <random>

namespace kdx {

// Gives so many in a hundred of the values on the current board, its settings included, one at the edge of what a file
// may say. The board is only good to be written then: links and boxes are not followed.
void MakeExtreme(std::mt19937& random, int inHundred);

}  // namespace kdx
