#include "platform/text.h"

#include "platform/novalue.h"

#include <gtest/gtest.h>

#include <clocale>
#include <vector>

TEST(Text, NumbersOfALine)
{
    struct Case {
        const char* line;
        int Z;
        double value, error;    // 5 where the output must stay untouched
        bool ended;             // nothing behind the last number
    };
    const Case cases[] = {
        {"92146 47.31 0.002", 92146, 47.31, 0.002, true},
        {"92146 47.31", 92146, 47.31, 5, true},
        {"12, 0.5 ; x", 12, 0.5, 0, false},
        {"\t(1,2)|[3]{4}", 1, 2, 3, false},
        {"", 0, 5, 5, true},
        {"  \r\n7", 0, 5, 5, true},
        {"abc 12abc +1.5e3", -777, 12, 1500, true},
        {"Abc zeta -.5", 0, 0, -0.5, true},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.line);
        int Z = 5;
        double value = 5, error = 5;
        const char* next = ScanDouble(error, ScanDouble(value, ScanInt(Z, c.line)));
        EXPECT_EQ(Z, c.Z);
        EXPECT_EQ(value, c.value);
        EXPECT_EQ(error, c.error);
        EXPECT_EQ(next == nullptr, c.ended);
    }
    double missing = 5;
    EXPECT_EQ(ScanDouble(missing, " , "), nullptr);
    EXPECT_EQ(missing, NoValue);
}

TEST(Text, Words)
{
    std::string word = "old";
    const char* next = ScanWord(word, " M7,T1,StopDetector", 5);
    EXPECT_EQ(word, "M7");
    next = ScanWord(word, ScanWord(word, next, 5), 5);
    EXPECT_EQ(word, "Stop");
    EXPECT_EQ(*next, 0);
    EXPECT_EQ(ScanWord(word, next), nullptr);
    EXPECT_EQ(word, "Stop");

    EXPECT_STREQ(ScanQuoted(word, "\"Beta- decay\" 255"), " 255");
    EXPECT_EQ(word, "Beta- decay");
    EXPECT_EQ(ScanQuoted(word, "5\" pipe"), nullptr);
}

TEST(Text, LargeNumbersHaveFewDigits)
{
    EXPECT_EQ(NumberText("%.3f", 1234567.5), "1234567.5");
    EXPECT_EQ(NumberText("%.3f", -3e99), "-3e+99");
}

TEST(Text, TidyNumbers)
{
    const char* const cases[][3] = {
        {"1.500000", "1.5", "1.5     "}, {"2.000", "2", "2    "},       {"100", "100", "100"},
        {"0.000", "0", "0    "},         {"-0.0500", "-0.05", "-0.05  "}, {"1.000000e+05", "1e+5", "1e+5        "},
        {"1.00E+10", "1E+10", "1E+10   "}, {"5.0e-005", "5e-005", "5e-005  "}, {"1.234500E-12", "1.2345E-12", "1.2345E-12  "},
        {"12.50%", "12.5%", "12.5% "},   {"", "", ""},
    };
    for (const auto& [text, tidy, column] : cases) {
        EXPECT_EQ(TidyNumberText(text), tidy);
        EXPECT_EQ(TidyNumberText(text, ' '), column);
    }
}

TEST(Text, NumbersAreTheSameInEveryCountry)
{
    const bool hasComma = std::setlocale(LC_NUMERIC, "de_DE.UTF-8") || std::setlocale(LC_NUMERIC, "de_DE");
    EXPECT_EQ(ReadNumber("1.5 MeV"), 1.5);
    EXPECT_EQ(ReadNumber("1,5"), 1);
    std::setlocale(LC_NUMERIC, "C");
    if (!hasComma) GTEST_SKIP() << "no locale with a decimal comma here";
}

TEST(Text, NumbersThatAreNone)
{
    for (const char* text : {"", "mm", "nan", "inf", "-inf", "1e999", ".", "--1"}) {
        EXPECT_FALSE(ReadNumber(text)) << text;
    }
    EXPECT_EQ(ReadNumber("1e-999"), 0);
    EXPECT_EQ(ReadInteger("2147483647.9"), 2147483647);
    EXPECT_FALSE(ReadInteger("2147483648"));
    EXPECT_FALSE(ReadInteger("-3e9"));
}

TEST(Text, LongTextsGrow)
{
    const std::string title(1000, 'x');
    std::string text = "a";
    EXPECT_EQ(AppendFormat(text, "%s-%d", title.c_str(), 7), 1002);
    EXPECT_EQ(text, "a" + title + "-7");
}

TEST(Text, FaultsOfNumbers)
{
    const std::pair<const char*, const char*> cases[] = {
        {"12", ""},        {"-0.5 ; a note", ""},   {"2,5", "2,5 is not a number (write 2.5)"}, {"1,0,0", "1,0,0 is not a number (write 1.0,0)"},
        {"1OO", "1OO is not a number"}, {"1 000", "1 000 is not a number"}, {"140 MeV/u", ""},
        {"", " is not a number"}, {"many", "many is not a number"}, {"700", "700 is more than 200"}, {"-7", "-7 is less than -1"},
    };
    for (auto [text, fault] : cases) EXPECT_EQ(FindNumberFault(text, -1, 200), fault) << text;
}

TEST(Text, LinesOfATextFromAnySystem)
{
    LineReader lines("one\r\n\ntwo, no end");
    std::vector<std::string> read;
    while (lines.Next()) {
        read.push_back(lines.line);
        if (lines.number == 2) {
            EXPECT_EQ(lines.rest, "two, no end");
        }
    }
    EXPECT_EQ(read, (std::vector<std::string>{"one", "", "two, no end"}));
    EXPECT_FALSE(LineReader("").Next());
}

TEST(Text, AddressesOfPages)
{
    const struct { const char *site, *page, *address; } cases[] = {
        {"", "help/1.html", ""},
        {"https://kova.org", "help/1.html", "https://kova.org/help/1.html"},
        {"https://kova.org/", "help/1.html", "https://kova.org/help/1.html"},
        {"mailto:me@kova.org", "?subject=KOVA", "mailto:me@kova.org?subject=KOVA"},
        {"https://kova.org", "", "https://kova.org"}};
    for (auto& c : cases) EXPECT_EQ(PageAddress(c.site, c.page), c.address);
}
