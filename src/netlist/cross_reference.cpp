// cross_reference.cpp: reads KDX.XRF, lines of a part type and its patterns with commas between them.
#include "netlist/cross_reference.h"

#include <algorithm>
#include <map>
#include <string_view>

#include "common/file_names.h"
#include "common/messages.h"
#include "common/progress.h"
#include "common/strings.h"
#include "common/texts.h"
#include "platform/text_file.h"

namespace kdx {

namespace {
std::map<std::string, std::string> patterns;  // by part type
}  // namespace

void LoadCrossReference() {
  patterns.clear();
  std::string name = "KDX.XRF";
  TextFile file(TextEncoding::CodePageOrUtf8);
  if (!LocateFile(name)) return;
  if (!file.OpenForReading(name)) {
    const AbortAside withoutIt;
    return ReportUnreadableFile();
  }
  const ProgressPhase phase(GetMessageText(201), 100);
  while (!file.AtEnd()) {
    const std::string line = file.ReadLine();
    std::string_view rest = line;
    const auto takeField = [&rest] {
      const std::string field(CutText(rest.substr(0, rest.find(',')), 80));
      rest.remove_prefix(std::min(rest.find(','), rest.size() - 1) + 1);
      return field;
    };
    if (rest.empty()) continue;
    const std::string partType = takeField();
    if (partType.empty() || partType.find('*') != std::string::npos) continue;
    std::string pattern;  // the last one of the line counts
    while (!rest.empty())
      if (std::string field = takeField(); !field.empty()) pattern = std::move(field);
    if (!pattern.empty()) patterns.emplace(partType, pattern);  // of equal types the first line counts
  }
}

bool LookupCrossReference(std::string& name) {
  const auto found = patterns.find(name);
  if (found == patterns.end()) return false;
  name = found->second;
  return true;
}

void FreeCrossReference() { patterns.clear(); }

}  // namespace kdx
