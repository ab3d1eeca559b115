// memory.cpp: reads the system's memory figures.
#include "platform/memory.h"

#include <malloc.h>
#include <sys/mman.h>

#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <new>

namespace kdx {

namespace {

// Bytes that the system has at hand in pieces of 2 MB and more, where programs get their memory from: the last zone of
// its list.
std::size_t FreeInLargePages() {
  constexpr int largeOrder = 9;  // 4 kB << 9
  std::size_t pages = 0;
  if (std::FILE* file = std::fopen("/proc/buddyinfo", "re")) {
    char line[512];
    while (std::fgets(line, sizeof line, file)) {
      const char* counts = std::strstr(line, "zone ");  // its name, then how many pieces there are of each order
      if (!counts) continue;
      counts += std::strlen("zone ");
      counts += std::strspn(counts, " ");
      counts += std::strcspn(counts, " ");
      pages = 0;
      char* end;
      for (int order = 0; order < 16; ++order, counts = end) {
        const std::size_t count = std::strtoul(counts, &end, 10);
        if (end == counts) break;
        if (order >= largeOrder) pages += count << order;
      }
    }
    std::fclose(file);
  }
  return pages * 4096;
}

}  // namespace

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

void KeepFreedMemory() {
  mallopt(M_MMAP_THRESHOLD, 32 << 20);
  mallopt(M_TRIM_THRESHOLD, 256 << 20);
}

void GiveBackFreedMemory() { malloc_trim(0); }

// When the system has to move memory about to make large pages, that takes longer than they save.
void PreferLargePages(void* memory, std::size_t size) {
  constexpr std::size_t forOthers = 64 << 20;
  if (FreeInLargePages() >= size + forOthers) madvise(memory, size, MADV_HUGEPAGE);
}

}  // namespace kdx
