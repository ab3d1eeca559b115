// memory_monitor.h: warns when memory runs low, and tells how the system is.
#pragma once

#include <cstdint>
#include <string>

#include "platform/memory.h"

namespace kdx {

// The user's choices; the defaults file keeps them.
struct MemoryMonitor {
  bool MemoryCheck = true;
  bool ResourceCheck = true;
  std::int32_t MemoryThreshold = 2000;  // kilobytes
  double ResourceThreshold = 30;        // percent
  std::int32_t CheckInterval = 16;      // kept for the defaults file alone
};
extern MemoryMonitor TheMemoryMonitor;

bool IsMemoryLow(const MemoryState& memory);
// Before every command: warns when memory is low; looks at it at most once a second.
void CheckMemory();

void EditMemoryMonitor();
void RunSystemInfoCommand();

std::string FormatByteSize(std::int64_t bytes);  // "2.000KB"

}  // namespace kdx
