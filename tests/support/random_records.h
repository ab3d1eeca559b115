// random_records.h: records of all kinds, at random places and of random sizes.
#pragma once

#include <random>
#include <vector>

#include "boarddb/records.h"
#include "boarddb/walks.h"

namespace kdx {

class RandomRecords {
 public:
  explicit RandomRecords(int seed) : random_(seed) {}

  // The limit must be above zero, since it divides; results run from 0 to limit - 1.
  int Below(int limit) { return static_cast<int>(random_() % limit); }
  bool Chance(int inHundred) { return Below(100) < inHundred; }

 protected:
  // The largest result is 3999 * 9973 + 100,000,000 = 139,882,027, which still fits an int.
  Length Somewhere() { return Below(4000) * 9973 + 100'000'000; }
  Length Size() { return (1 + Below(60)) * 10'007; }
  int SomeLayer() { return 1 + Below(Chance(70) ? 16 : 34); }
  // Quarter turns run from 0 to 360 inclusive, the others stay just below 358.
  Real SomeAngle() { return Chance(60) ? 90.0 * Below(5) : Below(35900) / 100.3; }
  // Collects all that the walk visits before choosing; an empty walk gives null and draws no
  // number.
  template <typename T>
  T* Pick(void (*walk)(Procedure<T>)) {
    std::vector<T*> all;
    walk([&](T* record) { all.push_back(record); });
    return all.empty() ? nullptr : all[Below(all.size())];
  }

  // On no list yet.
  Track* SomeTrack(Length x, Length y);
  Pad* SomePad(Length x, Length y);
  Arc* SomeArc(Length x, Length y);
  TextString* SomeText(Length x, Length y);
  Fill* SomeFill(Length x, Length y);
  Via* SomeVia(Length x, Length y);

 private:
  std::mt19937 random_;
};

}  // namespace kdx
