// gerber_run.h: writes the films that the output settings name.
#pragma once

#include <string>
#include <vector>

namespace kdx {

enum class GerberResult { Finished, Stopped, Unmatched };  // what is not Finished has been told

// One film for each layer, or several layers on a film: base.GTL with base.ATL, base.P01 with base.A01. A film that
// could not be completed leaves the file that was there; Unmatched: the match report says what has no aperture.
// `olderFilms` takes the names of those that lie there from an earlier run and were not written anew.
GerberResult WriteGerberFiles(const std::string& base, std::string* olderFilms = nullptr);

// By name, the layers with copper that the output settings give no film.
std::vector<std::string> ListCopperWithoutFilm();

std::vector<std::string> FindFilms(const std::string& base);  // that lie there already, and lists of their apertures

// The name of the board without what tells its kind.
std::string GetFilmBaseName(const std::string& name);

}  // namespace kdx
