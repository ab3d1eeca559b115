// files.h: the files that tests read and write.
#pragma once

#include <string>

#include "platform/files.h"

namespace kdx {

// A path in a directory that only the running test has. It is gone when the test ends.
std::string TestPath(const std::string& name = "");
void RemoveTestDirectory();

inline std::string ReadBytes(const std::string& path) { return ReadWholeFile(path).value_or("no file"); }

inline const std::string examplePath = std::string(KDX_ROOT) + "/examples/sensor.pcb";

}  // namespace kdx
