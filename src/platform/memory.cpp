// memory.cpp: reads the system's memory figures.
#include "platform/memory.h"

#include <malloc.h>

#include <cstdio>
#include <cstring>
#include <new>

namespace kdx {

MemoryState GetMemoryState() {
  MemoryState state;
  const struct {
    const char* name;
    int64_t* value;
  } figures[] = {
      {"MemAvailable:", &state.available}, {"MemFree:", &state.freePhysical}, {"SwapTotal:", &state.swapSize}};
  if (std::FILE* file = std::fopen("/proc/meminfo", "re")) {
    char name[64];
    long long kilobytes;
    while (std::fscanf(file, "%63s %lld%*[^\n]", name, &kilobytes) == 2)
      for (const auto& figure : figures)
        if (!std::strcmp(name, figure.name)) *figure.value = kilobytes * 1024;
    std::fclose(file);
  }
  state.freeInHeap = int64_t(mallinfo2().fordblks);
  return state;
}

void RequireMemory(int64_t bytes) {
  const int64_t available = GetMemoryState().available;  // 0 when the system doesn't tell
  if (available > 0 && available < bytes) throw std::bad_alloc();
}

}  // namespace kdx
