// script_file.h: what the outside router is to do with a design, and how it is started.
#pragma once

#include <string>
#include <vector>

namespace kdx {

bool WriteScriptFile(const std::string& designPath);  // beside the design; a failure is reported

// How the router is started on a design; the first word is the program.
std::vector<std::string> RouterCommandLine(const std::string& program, const std::string& designPath);
bool WriteBatchFile(const std::string& program, const std::string& designPath);

}  // namespace kdx
