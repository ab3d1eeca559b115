// output_options.h: the dialog of the layers that final output makes, with those of drill layers and mirroring.
#pragma once

namespace kdx {

void ShowOutputOptionsDialog();

}  // namespace kdx
