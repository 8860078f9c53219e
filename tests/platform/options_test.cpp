#include "platform/options.h"

#include <gtest/gtest.h>

TEST(Options, Versions)
{
    EXPECT_EQ(VersionNumber::Parse("10.0.6").ToInt(), 1000006);
    EXPECT_EQ(VersionNumber::Parse("9.4").ToInt(), 904000);
    EXPECT_EQ(VersionNumber::Parse("10").GetMajor(), 10);
    EXPECT_EQ(VersionNumber::Parse("new").GetMajor(), -1);
}

TEST(Options, Dates)
{
    const DateDMY leapDay = DateDMY::Parse("29-02-2024");
    EXPECT_EQ(leapDay.FormatWithMonthName(), "29-FEB-2024");
    EXPECT_EQ(leapDay.AddDays(366).Format(), "01-03-2025");
    EXPECT_EQ(DateDMY::Parse("01-01-1971").GetDayNumber() - DateDMY::Parse("01-01-1970").GetDayNumber(), 365);
    for (const char* text : {"29-02-2023", "00-01-2020", "today", ""}) {
        EXPECT_EQ(DateDMY::Parse(text).Format(), "01-01-2001") << text;
    }
    EXPECT_EQ(leapDay.AddDays(7, true).GetDayNumber(), DateDMY::Today().GetDayNumber() + 8);
}
