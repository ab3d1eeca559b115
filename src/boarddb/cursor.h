// cursor.h: a position in a list that bears the removal of any record.
#pragma once

namespace kdx {

// A position in a list that moves on when its record is removed.
class ListCursor {
 public:
  ListCursor() = default;
  ListCursor(const ListCursor& other) { Set(other.at_); }
  ListCursor& operator=(const ListCursor& other) {
    Set(other.at_);
    return *this;
  }
  ~ListCursor() { Set(nullptr); }

  void Set(void* at);
  template <typename T>
  T* At() const {
    return static_cast<T*>(at_);
  }

  // Moves all cursors at `from` to `to`.
  static void Leave(void* from, void* to);
  // Ends all cursors in memory that goes.
  static void LeaveRange(const void* begin, const void* end);

 private:
  void* at_ = nullptr;
  ListCursor* next_ = nullptr;  // of the cursors that stand somewhere
  ListCursor** here_ = nullptr;
};

}  // namespace kdx
