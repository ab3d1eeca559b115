// resource_table.h: the table of built-in files that the build writes.
#pragma once

namespace kdx {

struct ResourceEntry {
  const char* name;  // path below resources/; null ends the table
  const char* begin;
  const char* end;
};

extern const ResourceEntry resourceTable[];

}  // namespace kdx
