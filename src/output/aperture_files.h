// aperture_files.h: apertures in files of their own, and as definitions in a film.
#pragma once

#include <string>

namespace kdx {

// Replaces the table. A file that does not open leaves it as it was; a bad line ends the reading. Failures are
// reported.
void LoadApertureFile(const std::string& name);
bool SaveApertureFile(const std::string& name);
std::string ApertureListText();  // what it writes

// The definitions of all usable apertures, in the unit of the film, line by line.
std::string EmbeddedApertures();

// Tells that octagons with two sizes will be embedded with round ends.
void WarnNonSymmetricalOctagons();

}  // namespace kdx
