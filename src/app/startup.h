// startup.h: the run of the program from its start to its end.
#pragma once

namespace kdx {

int RunProgram(int argc, char** argv);  // returns the exit code

}  // namespace kdx
