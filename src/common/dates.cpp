// dates.cpp: date and time as texts, and the time between two moments.
#include "common/dates.h"

#include <algorithm>
#include <chrono>

#include "common/strings.h"
#include "platform/clock.h"

namespace kdx {

namespace {

// Turns clock readings into texts and differences by way of plain counts of seconds and days.
constexpr int secondsPerDay = 86400;

std::chrono::sys_days DayNumber(const CalendarDate& date) {
  using namespace std::chrono;
  return sys_days(year(date.Year) / month(date.Month) / day(date.Day));
}

}  // namespace

TimeOfDay GetCurrentTime() {
  const DateTime now = CurrentDateTime();
  return {now.hour, now.minute, now.second};
}

CalendarDate GetCurrentDate() {
  const DateTime now = CurrentDateTime();
  return {now.year, now.month, now.day};
}

std::int32_t TimeToSeconds(const TimeOfDay& time) { return time.Hour * 3600 + time.Minute * 60 + time.Second; }

// Hours are not wrapped at 24: 90061 seconds give 25:01:01.
TimeOfDay SecondsToTime(std::int32_t seconds) { return {seconds / 3600, seconds / 60 % 60, seconds % 60}; }

TimeOfDay ElapsedTimeOfDay(const TimeOfDay& start, const TimeOfDay& end) {
  const int seconds = TimeToSeconds(end) - TimeToSeconds(start);
  // From 23:59:50 to 00:00:10 the difference is 10 - 86390 = -86380, and a day added makes it 20
  // seconds.
  return SecondsToTime(seconds < 0 ? seconds + secondsPerDay : seconds);
}

TimeOfDay ElapsedTime(const TimeOfDay& startTime, const TimeOfDay& endTime, const CalendarDate& startDate,
                      const CalendarDate& endDate) {
  // On one date an end before the start wraps to the next day; with different dates a negative
  // span becomes 0 below.
  if (startDate == endDate) return ElapsedTimeOfDay(startTime, endTime);
  const std::int64_t days = (DayNumber(endDate) - DayNumber(startDate)).count();
  const std::int64_t seconds = days * secondsPerDay + TimeToSeconds(endTime) - TimeToSeconds(startTime);
  // Summed in 64 bits and then limited, since a span of more than about 68 years would not fit the
  // 32-bit seconds.
  return SecondsToTime(static_cast<std::int32_t>(std::clamp<std::int64_t>(seconds, 0, INT32_MAX)));
}

std::string FormatTime(const TimeOfDay& time) {
  const auto part = [](int value) { return PadLeftWith(LongToStr(value), '0', 2); };
  return PadTo(part(time.Hour) + ":" + part(time.Minute) + ":" + part(time.Second), 8);
}

std::string FormatDate(const CalendarDate& date) {
  static constexpr const char* months[] = {"Jan", "Feb", "Mar", "Apr", "May", "Jun",
                                           "Jul", "Aug", "Sep", "Oct", "Nov", "Dec"};
  // The clamp keeps the index inside the table: month 0 reads as Jan, 13 as Dec.
  return PadTo(LongToStr(date.Day) + "-" + months[std::clamp(date.Month, 1, 12) - 1] + "-" + LongToStr(date.Year), 11);
}

std::string CurrentTimeText() { return FormatTime(GetCurrentTime()); }
std::string CurrentDateText() { return FormatDate(GetCurrentDate()); }

}  // namespace kdx
