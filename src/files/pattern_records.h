// pattern_records.h: the primitives of a library pattern as records of 32 bytes.
#pragma once

#include <string>
#include <string_view>

#include "boarddb/pattern.h"

namespace kdx {

// Adds the first `count` primitives of a body to the lists. False when the body ends before them, which sets the I/O
// result, or when memory is exhausted.
bool ReadPattern(std::string_view body, int count, PatternLists& lists);

// The bytes that they take, as far as the body has them.
size_t PatternSize(std::string_view body, int count);

// Collects the body of a pattern.
class PatternWriter {
 public:
  explicit PatternWriter(WorldPoint reference) : reference_(reference) {}

  void Write(const Arc* arc);
  void Write(const Fill* fill);
  void Write(const Pad* pad);
  void Write(const TextString* string);
  void Write(const Track* track);
  void Write(const Via* via);
  void WriteMembers(const Component* component);  // without its designator and comment

  int Count() const { return count_; }
  const std::string& Body() const { return body_; }

 private:
  std::string Begin(int kind, const PrimitiveHeader* primitive);
  void PutPlace(std::string& record, size_t offset, Length x, Length y) const;

  WorldPoint reference_;
  int count_ = 0;
  std::string body_;
};

}  // namespace kdx
