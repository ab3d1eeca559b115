// dates.h: date and time as texts, and the time between two moments.
#pragma once

#include <cstdint>
#include <string>

namespace kdx {

struct TimeOfDay {
  int Hour = 0, Minute = 0, Second = 0;  // as an elapsed time the hours run past 23
  bool operator==(const TimeOfDay&) const = default;
};

struct CalendarDate {
  int Year = 1970, Month = 1, Day = 1;
  bool operator==(const CalendarDate&) const = default;
};

TimeOfDay GetCurrentTime();
CalendarDate GetCurrentDate();

std::int32_t TimeToSeconds(const TimeOfDay& time);
TimeOfDay SecondsToTime(std::int32_t seconds);
// On a 24-hour clock: an end before the start lies on the next day.
TimeOfDay ElapsedTimeOfDay(const TimeOfDay& start, const TimeOfDay& end);
TimeOfDay ElapsedTime(const TimeOfDay& startTime, const TimeOfDay& endTime, const CalendarDate& startDate,
                      const CalendarDate& endDate);

std::string FormatTime(const TimeOfDay& time);     // "09:05:03"
std::string FormatDate(const CalendarDate& date);  // "5-Jan-1998 ", 11 characters
std::string CurrentTimeText();
std::string CurrentDateText();

}  // namespace kdx
