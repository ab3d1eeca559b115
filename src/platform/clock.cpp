// clock.cpp: the system's clocks.
#include "platform/clock.h"

#include <chrono>
#include <ctime>

namespace kdx {

int64_t SteadyMilliseconds() {
  using namespace std::chrono;
  return duration_cast<milliseconds>(steady_clock::now().time_since_epoch()).count();
}

DateTime LocalDateTime(int64_t secondsSince1970) {
  const std::time_t seconds = secondsSince1970;
  std::tm t = {};
  localtime_r(&seconds, &t);
  return {t.tm_year + 1900, t.tm_mon + 1, t.tm_mday, t.tm_hour, t.tm_min, t.tm_sec};
}

DateTime CurrentDateTime() { return LocalDateTime(std::time(nullptr)); }

}  // namespace kdx
