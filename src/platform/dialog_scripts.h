// dialog_scripts.h: what dialogs and menus ask about the scripts of tests. Not for other folders.
#pragma once

#include <optional>
#include <string>

namespace kdx {

class Dialog;

// Called before the dialog waits for its user: its script runs as soon as it does.
void RunScriptOf(Dialog& dialog);

// The entry that a test chooses from this menu, 0 for none; nothing outside of tests.
std::optional<int> TakeMenuScript(const std::string& name);

void ComplainAboutScript(const std::string& complaint);

}  // namespace kdx
