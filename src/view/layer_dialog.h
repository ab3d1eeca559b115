// layer_dialog.h: which layers are shown, and in which colours.
#pragma once

namespace kdx {

void ShowLayerSetupDialog();  // command 497

}  // namespace kdx
