// do_list_dialog.h: puts together the commands that the outside router runs.
#pragma once

namespace kdx {

void RunAdvDoDialog();

}  // namespace kdx
