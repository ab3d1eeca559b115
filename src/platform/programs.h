// programs.h: starts other programs, never through a shell, and knows how they name files to this one.
#pragma once

#include <string>
#include <vector>

namespace kdx {

bool IsProgram(const std::string& path);  // a file that this user may run

// Whether the program runs; looked for on PATH when its name has no "/". It outlives this one.
bool StartProgram(const std::string& program, const std::vector<std::string>& arguments,
                  const std::string& directory = "");

// Opens a file with the program that the desktop has for it.
bool OpenWithDesktop(const std::string& path);

// Shows a file with `viewer`, or with the desktop's program when there is no such viewer.
bool ShowFileWith(const std::string& viewer, const std::string& path);

// The file that another program names. Some desktops write "file:///home/me/my%20board.pcb".
std::string FileOfArgument(const std::string& argument);

}  // namespace kdx
