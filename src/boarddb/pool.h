// pool.h: where the records of a board live: large blocks, stable addresses, all freed with the board.
#pragma once

#include <array>
#include <cstddef>
#include <unordered_set>

#include "boarddb/box_index.h"
#include "boarddb/net_names.h"
#include "common/value_scope.h"

namespace kdx {

class RecordPools;

// Records of one kind.
class RecordPool {
 public:
  RecordPool() = default;
  RecordPool(const RecordPool&) = delete;
  RecordPool& operator=(const RecordPool&) = delete;
  ~RecordPool();

  void Init(RecordKind kind, RecordPools* pools);
  void* Take();  // raw memory for a record; null when there is none
  void Give(void* slot);
  void LetGo();  // of all cursors and records outside that stand at records of this pool
  void Clear();
  void ForEachRecord(FunctionRef<void(Record*)> visit);  // on the board or off it

 private:
  struct Block;
  RecordPools* pools_ = nullptr;
  RecordKind kind_ = RecordKind::Pad;
  std::size_t size_ = 0;  // of a slot
  Block* blocks_ = nullptr;
  void* free_ = nullptr;        // given back
  std::byte* fresh_ = nullptr;  // never used
  std::byte* freshEnd_ = nullptr;

  bool AddBlock();
  friend void ReturnToPool(Record* record);
  friend RecordPools& PoolsOf(const Record* record);
};

// One pool for each kind: those of a board, of the clipboard, or of what belongs to no board.
class RecordPools {
 public:
  RecordPools();
  ~RecordPools();
  void Clear();  // frees every record
  RecordPool& Of(RecordKind kind) { return pools_[static_cast<std::size_t>(kind)]; }
  BoxIndex Boxes;
  NetNames NetsByName;
  ChainHead<PrimitiveHeader> WithoutNet;
  std::unordered_set<Record*> InError;  // those with the error mark; some may have left the board

 private:
  std::array<RecordPool, 14> pools_;
};

// While it lives, the constructors take memory from `pools` and not from those of the current board.
struct PoolScope : ValueScope<RecordPools*> {
  explicit PoolScope(RecordPools& pools);
};

// Where constructors take memory from now.
RecordPools& CurrentPools();

RecordPools& PoolsOf(const Record* record);

// Ends a record and gives its memory back to the pool that it came from.
void ReturnToPool(Record* record);

// An undo record keeps the memory of the records that it names, whatever is freed meanwhile.
void KeepRecord(Record* record);
void ReleaseRecord(Record* record);

// For tests: that many more records can be made, then memory is exhausted; a negative count ends it.
void LimitRecordMemory(int records);

}  // namespace kdx
