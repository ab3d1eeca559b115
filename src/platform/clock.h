// clock.h: a steady clock for intervals, date and time of day for texts.
#pragma once

#include <cstdint>

namespace kdx {

int64_t SteadyMilliseconds();  // since some moment before the start, true to some 10; never goes back

struct DateTime {
  int year, month, day;  // 2026, 1 to 12, 1 to 31
  int hour, minute, second;
};
DateTime LocalDateTime(int64_t secondsSince1970);
DateTime CurrentDateTime();

}  // namespace kdx
