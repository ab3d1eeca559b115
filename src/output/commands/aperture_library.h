// aperture_library.h: the dialog in which the apertures of the photoplotter are listed and changed.
#pragma once

namespace kdx {

void ShowApertureLibraryDialog();

}  // namespace kdx
