// key_table.h: the keys of resources/keys.txt and the commands that they run.
#pragma once

#include "platform/input.h"

namespace kdx {

// 0 for a key without a command. Letters count with and without Shift.
int FindKeyCommand(const InputEvent& key);

}  // namespace kdx
