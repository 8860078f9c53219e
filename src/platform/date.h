#pragma once

#include <string>

struct DateDMY {
    int day = 1, month = 1, year = 2001;

    static DateDMY Today();
    static DateDMY Parse(const std::string& text);    // "24-12-2026"; the default date when it is none
    long GetDayNumber() const;                        // grows by one a day
    std::string Format() const;                       // 24-12-2026
    std::string FormatWithMonthName() const;          // 24-DEC-2026
    // This date and some days more. With fromTomorrow the count begins tomorrow when the date has passed.
    DateDMY AddDays(int days, bool fromTomorrow = false) const;
};
