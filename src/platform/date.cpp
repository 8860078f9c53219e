/*
 * Converts dates to and from the day count of std::chrono, which takes care of month lengths and
 * leap years when days are added.
 */
#include "platform/date.h"

#include <algorithm>
#include <chrono>
#include <cstdio>

#include "platform/clock.h"

namespace {

const char* const MonthNames[] = {"JAN", "FEB", "MAR", "APR", "MAY", "JUN",
                                  "JUL", "AUG", "SEP", "OCT", "NOV", "DEC"};

DateDMY FromDays(std::chrono::sys_days days)
{
    const std::chrono::year_month_day date(days);
    return {int(unsigned(date.day())), int(unsigned(date.month())), int(date.year())};
}

std::chrono::sys_days ToDays(const DateDMY& date)
{
    return std::chrono::year(date.year) / date.month / date.day;
}

}  // namespace

DateDMY DateDMY::Today()
{
    const TimeStamp now = GetTimeStamp();
    return {now.day, now.month, now.year};
}

DateDMY DateDMY::Parse(const std::string& text)
{
    DateDMY date;
    // Needs all three numbers with dashes between them; text after the year is ignored.
    if (std::sscanf(text.c_str(), "%2d-%2d-%4d", &date.day, &date.month, &date.year) < 3) {
        return {};
    }
    // Refuses days that the calendar lacks: 31-02-2025 gives the default date.
    const bool valid = (std::chrono::year(date.year) / date.month / date.day).ok();
    return valid ? date : DateDMY{};
}

long DateDMY::GetDayNumber() const
{
    // Day 0 is 1 January 1970; earlier dates are negative.
    return ToDays(*this).time_since_epoch().count();
}

std::string DateDMY::Format() const
{
    char text[40];
    std::snprintf(text, sizeof text, "%02d-%02d-%04d", day, month, year);
    return text;
}

std::string DateDMY::FormatWithMonthName() const
{
    char text[40];
    // The clamp keeps the index inside the table for a month outside 1 to 12.
    std::snprintf(text, sizeof text, "%02d-%3s-%04d", day, MonthNames[std::clamp(month, 1, 12) - 1], year);
    return text;
}

DateDMY DateDMY::AddDays(int days, bool fromTomorrow) const
{
    std::chrono::sys_days start = ToDays(*this);
    if (fromTomorrow) {
        // Today counts as passed too: on the 10th, the 5th or the 10th plus 3 days gives the 14th.
        start = std::max(start, ToDays(Today()) + std::chrono::days(1));
    }
    return FromDays(start + std::chrono::days(days));
}
