// clock.h: a steady clock for intervals, date and time of day for texts.
#pragma once

#include <cstdint>

namespace kdx {

int64_t SteadyMilliseconds();  // since some moment before the start, true to some 10; never goes back

// Milliseconds that pass at each look at the steady clock besides. With a second, whatever happens only now and then
// happens at every occasion: tests show so that nothing depends on the speed of the machine.
extern std::int64_t haste;

struct DateTime {
  int year, month, day;  // 2026, 1 to 12, 1 to 31
  int hour, minute, second;
};
DateTime LocalDateTime(int64_t secondsSince1970);
DateTime CurrentDateTime();

}  // namespace kdx
