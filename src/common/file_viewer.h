// file_viewer.h: shows a finished report or log in the user's own program.
#pragma once

#include <string>
#include <vector>

namespace kdx {

// Set by a command that has handed the focus to another program. The dispatcher clears it before each command.
extern bool KeepFocusAfterCommand;

// Starts a program that gets the focus, as StartProgram does.
bool LaunchProgram(const std::string& program, const std::vector<std::string>& arguments = {});

// Starts the program that the options name for texts or for comma-separated values; does nothing without such a name
// and when the operation was aborted.
void LaunchFileViewer(const std::string& fileName, bool useSpreadsheet = false);

}  // namespace kdx
