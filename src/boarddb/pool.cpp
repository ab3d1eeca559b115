// pool.cpp: where the records of a board live: large blocks, stable addresses, all freed with the board.
#include "boarddb/pool.h"

#include <cstdlib>
#include <new>

#include "boarddb/board.h"
#include "boarddb/constructors.h"
#include "boarddb/found_records.h"
#include "boarddb/places.h"
#include "platform/memory.h"

#ifdef __SANITIZE_ADDRESS__
#include <sanitizer/asan_interface.h>
#else
#define ASAN_POISON_MEMORY_REGION(address, size) ((void)(address), (void)(size))
#define ASAN_UNPOISON_MEMORY_REGION(address, size) ((void)(address), (void)(size))
#endif

namespace kdx {

namespace {

// Blocks lie at multiples of this, so that a record's address leads to its pool. The first one of a pool is used only
// in part: most pools stay small, and the others are as large as the large pages of the system.
#ifdef __SANITIZE_ADDRESS__
constexpr std::size_t blockSize = 64 * 1024, firstSize = blockSize;  // the sanitizer fills tables for every byte
#else
constexpr std::size_t blockSize = 2 * 1024 * 1024, firstSize = 256 * 1024;
#endif

// With blocks of 2 MiB the low 21 bits are cleared: 0x40212340 leads to 0x40200000. This needs
// each block to lie at a multiple of blockSize and to be no longer than that.
std::uintptr_t BlockOf(const Record* record) { return reinterpret_cast<std::uintptr_t>(record) & ~(blockSize - 1); }

// What a free slot begins with. No record is its own neighbour.
struct FreeSlot {
  FreeSlot* Next;
  // Points to the slot itself while the slot is free; ForEachRecord tells free slots from records
  // by this.
  FreeSlot* Self;
};

RecordPools* scopePools = nullptr;
int recordsLeft = -1;

template <typename T>
void Destroy(void* slot) {
  static_cast<T*>(slot)->~T();
}

struct KindLayout {
  std::size_t size;
  void (*destroy)(void*);
};

template <typename T>
constexpr KindLayout LayoutOf() {
  return {sizeof(T), std::is_trivially_destructible_v<T> ? nullptr : &Destroy<T>};
}

KindLayout Layout(RecordKind kind) {
  switch (kind) {
    case RecordKind::Pad: return LayoutOf<Pad>();
    case RecordKind::Track: return LayoutOf<Track>();
    case RecordKind::Via: return LayoutOf<Via>();
    case RecordKind::String: return LayoutOf<TextString>();
    case RecordKind::Fill: return LayoutOf<Fill>();
    case RecordKind::Arc: return LayoutOf<Arc>();
    case RecordKind::Component: return LayoutOf<Component>();
    case RecordKind::Connection: return LayoutOf<Connection>();
    case RecordKind::Node: return LayoutOf<NetNode>();
    case RecordKind::Net: return LayoutOf<Net>();
    case RecordKind::Polygon: return LayoutOf<Polygon>();
    default: return {0, nullptr};
  }
}

}  // namespace

// Stands at the aligned start of its memory with the slots right behind it, so BlockOf on a record
// yields this header.
struct RecordPool::Block {
  RecordPool* pool;
  Block* next;
  std::size_t size;

  std::byte* Begin() { return reinterpret_cast<std::byte*>(this + 1); }
  std::byte* End() { return reinterpret_cast<std::byte*>(this) + size; }
};

void RecordPool::Init(RecordKind kind, RecordPools* pools) {
  pools_ = pools;
  kind_ = kind;
  size_ = Layout(kind).size;
}

RecordPool::~RecordPool() { Clear(); }

bool RecordPool::AddBlock() {
  try {
    // Asked for before the block, so that a failure here leaves the pool as it was. The number is
    // an upper bound, as the header and the shorter first block leave fewer slots.
    pools_->Boxes.MakeRoom(blockSize / size_);
  } catch (const std::bad_alloc&) {
    return false;
  }
  void* memory = std::aligned_alloc(blockSize, blockSize);
  if (!memory) return false;
  if (blocks_) PreferLargePages(memory, blockSize);
  // The first block also takes up a whole blockSize of addresses, which BlockOf relies on, but
  // slots are handed out only from its first firstSize bytes.
  blocks_ = new (memory) Block{this, blocks_, blocks_ ? blockSize : firstSize};
  fresh_ = blocks_->Begin();
  freshEnd_ = blocks_->End();
  return true;
}

void* RecordPool::Take() {
  // The limit counts for all pools together. With 2, two calls bring it to 1 and 0; the third is
  // refused and sets it back to 0, since -1 would lift the limit.
  if (recordsLeft >= 0 && recordsLeft-- == 0) {
    recordsLeft = 0;
    return nullptr;
  }
  if (free_) {
    auto* slot = static_cast<FreeSlot*>(free_);
    free_ = slot->Next;
    ASAN_UNPOISON_MEMORY_REGION(slot, size_);
    return slot;
  }
  if (static_cast<std::size_t>(freshEnd_ - fresh_) < size_ && !AddBlock()) return nullptr;
  void* slot = fresh_;
  fresh_ += size_;
  return slot;
}

void RecordPool::Give(void* slot) {
  auto* free = static_cast<FreeSlot*>(slot);
  free->Next = static_cast<FreeSlot*>(free_);
  free->Self = free;
  free_ = free;
  ASAN_POISON_MEMORY_REGION(free + 1, size_ - sizeof(FreeSlot));
}

void RecordPool::ForEachRecord(FunctionRef<void(Record*)> visit) {
  for (Block* block = blocks_; block; block = block->next) {
    std::byte* slot = block->Begin();
    // The newest block is used only up to fresh_. Older ones are full, but for a tail too short
    // for a slot: with 1000 bytes and slots of 96, the walk ends after 960.
    std::byte* end = block == blocks_ ? fresh_ : slot + (block->End() - slot) / size_ * size_;
    for (; slot < end; slot += size_)
      if (reinterpret_cast<FreeSlot*>(slot)->Self != reinterpret_cast<FreeSlot*>(slot))
        visit(reinterpret_cast<Record*>(slot));
  }
}

void RecordPool::LetGo() {
  for (Block* block = blocks_; block; block = block->next) ListCursor::LeaveRange(block, block->End());
  // A copy on the clipboard may stand in the chain of a net on a board.
  ForEachRecord([](Record* record) {
    LeaveChains(record);
    ReleaseChains(record);
  });
}

void RecordPool::Clear() {
  // Destructors run while all blocks of the pool still stand; free slots are skipped, so nothing
  // is destroyed twice.
  if (const auto destroy = Layout(kind_).destroy) ForEachRecord([&](Record* record) { destroy(record); });
  while (Block* block = blocks_) {
    blocks_ = block->next;
    ASAN_UNPOISON_MEMORY_REGION(block, block->size);
    std::free(block);
  }
  free_ = nullptr;
  fresh_ = freshEnd_ = nullptr;
}

RecordPools::RecordPools() {
  for (std::size_t kind = 0; kind < pools_.size(); ++kind) pools_[kind].Init(static_cast<RecordKind>(kind), this);
}

RecordPools::~RecordPools() { Clear(); }

void RecordPools::Clear() {
  FoundRecords::Forget(*this);
  // Every pool lets go before any is cleared: chains join records of different kinds, such as a
  // track and its net, so LeaveChains may touch records in another pool.
  for (RecordPool& pool : pools_) pool.LetGo();
  Boxes.Clear();
  NetsByName.Clear();
  InError.clear();
  for (RecordPool& pool : pools_) pool.Clear();
}

PoolScope::PoolScope(RecordPools& pools) : ValueScope(scopePools, &pools) {}

RecordPools& CurrentPools() {
  static RecordPools* const ofNoBoard = new RecordPools;
  return scopePools ? *scopePools : CurrentBoard ? CurrentBoard->Pools : *ofNoBoard;
}

RecordPools& PoolsOf(const Record* record) {
  return *reinterpret_cast<RecordPool::Block*>(BlockOf(record))->pool->pools_;
}

void ReturnToPool(Record* record) {
  RecordPool* pool = reinterpret_cast<RecordPool::Block*>(BlockOf(record))->pool;
  // All that needs the record's fields comes before destroy, and Give comes last, since it writes
  // its links over the record.
  ListCursor::Leave(record, record->Next);  // of a walk through records that are in no list
  PoolsOf(record).InError.erase(record);
  if (const auto destroy = Layout(record->Kind).destroy) destroy(record);
  pool->Give(record);
}

void KeepRecord(Record* record) {
  if (record) ++record->Keepers;
}

void ReleaseRecord(Record* record) {
  // The last keeper to go frees the record, but only if its freeing is wanted and it is not
  // linked. After two KeepRecord calls the first release leaves one keeper and frees nothing.
  if (record && record->Keepers > 0 && --record->Keepers == 0 && record->FreeWanted && !record->Place)
    FreeRecord(record);
}

void LimitRecordMemory(int records) { recordsLeft = records; }

}  // namespace kdx
