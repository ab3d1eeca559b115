// clock.cpp: the system's clocks.
#include "platform/clock.h"

#include <ctime>

namespace kdx {

// Reads the coarse monotonic clock for intervals and the system's local time for dates.
std::int64_t haste = 0;

int64_t SteadyMilliseconds() {
  static std::int64_t ahead = 0;
  timespec now;
  clock_gettime(CLOCK_MONOTONIC_COARSE, &now);  // long work asks at every step
  // The sum is kept, so setting `haste` back to 0 doesn't turn the time back; at 1000, three calls
  // add three seconds.
  ahead += haste;
  return std::int64_t{now.tv_sec} * 1000 + now.tv_nsec / 1'000'000 + ahead;
}

DateTime LocalDateTime(int64_t secondsSince1970) {
  const std::time_t seconds = secondsSince1970;
  std::tm t = {};
  localtime_r(&seconds, &t);
  return {t.tm_year + 1900, t.tm_mon + 1, t.tm_mday, t.tm_hour, t.tm_min, t.tm_sec};
}

DateTime CurrentDateTime() { return LocalDateTime(std::time(nullptr)); }

}  // namespace kdx
