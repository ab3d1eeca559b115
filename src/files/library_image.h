// library_image.h: a component library as it lies in its file: a header, a directory of patterns and their bodies, all
// in records of 32 bytes.
#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace kdx {

inline constexpr size_t libraryRecordSize = 32;

class LibraryImage {
 public:
  LibraryImage();  // an empty library
  // Nothing when the bytes are no library of a version that is read here: 20, 21 or 22.
  static std::optional<LibraryImage> Parse(std::string bytes);

  const std::string& Bytes() const { return bytes_; }

  // Entries of the directory count from 1; 0 is none.
  int Capacity() const { return capacity_; }
  bool IsUsed(int entry) const;
  std::string NameOf(int entry) const;
  int PrimitiveCountOf(int entry) const;
  std::string_view BodyOf(int entry) const;  // from its first record to the end of the file
  int Find(std::string_view name) const;     // exactly, else whatever the case
  int FindFree() const;

  // False when the library has no place for the pattern; then it stays as it is. A library that is as large as it can
  // get loses the bodies that no pattern has any more.
  bool Store(std::string_view name, int primitiveCount, std::string_view body);  // in place of the one of that name
  bool Add(std::string_view name, int primitiveCount, std::string_view body);    // whatever other patterns are called
  void Remove(int entry);
  void Rename(int entry, std::string_view name);

 private:
  size_t OffsetOf(int entry) const { return size_t(entry) * libraryRecordSize; }
  int BodyStartOf(int entry) const;
  size_t NextBodyStart() const;
  bool StoreAt(int entry, std::string_view name, int primitiveCount, std::string_view body);
  LibraryImage WithoutUnusedBodies(int dropped) const;

  int capacity_ = 2000;
  std::string bytes_;
};

}  // namespace kdx
