// resources.cpp: looks up the data files that are built into the program.
#include "platform/resources.h"

#include "platform/resource_table.h"

namespace kdx {

std::optional<std::string_view> FindResource(std::string_view name) {
  for (const ResourceEntry* entry = resourceTable; entry->name; ++entry)
    if (name == entry->name) return std::string_view(entry->begin, entry->end - entry->begin);
  return std::nullopt;
}

}  // namespace kdx
