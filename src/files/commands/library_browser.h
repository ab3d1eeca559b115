// library_browser.h: the dialog that manages the open libraries and their patterns.
#pragma once

namespace kdx {

void RunLibraryBrowseDialog();

}  // namespace kdx
