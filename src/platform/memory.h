// memory.h: the memory that the system and the program have left.
#pragma once

#include <cstddef>
#include <cstdint>

namespace kdx {

struct MemoryState {
  int64_t available = 0;     // what programs can still get without swapping
  int64_t freePhysical = 0;  // unused at all
  int64_t swapSize = 0;
  int64_t freeInHeap = 0;  // held by this program, not in use
};
MemoryState GetMemoryState();  // bytes

// Throws std::bad_alloc when the system has fewer bytes left. It hands out more memory than it has, and ends the
// program when that is used: work that a file can make large asks in time.
void RequireMemory(int64_t bytes);

// What the program frees it keeps, up to a limit. A step on a large board takes some megabytes and frees them: to get
// them from the system each time would take as long as the rest of the step.
void KeepFreedMemory();

// For the end of something large, such as a board: what lies free between the pieces in use goes back to the system.
void GiveBackFreedMemory();

// For memory that will be filled soon: touched page by page, it costs several times as much.
void PreferLargePages(void* memory, std::size_t size);

}  // namespace kdx
