// damage.h: what happens to files on bad disks, in bad hands and in other programs.
#pragma once

#include <random>
#include <string>

namespace kdx {

// Somewhere in `bytes`: a bit, a byte, a piece that is missing, stands twice or is cut off, another value, a line
// without an end, or a name, a number or brackets without measure.
void DamageOnce(std::string& bytes, std::mt19937& random);

}  // namespace kdx
