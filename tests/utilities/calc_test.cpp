/*
 * Presses keys on the pocket calculator, first on the bare class and then through its dialog, and
 * converts values in the units dialog. The calculator takes one character at a time and keeps its
 * state between them, so the order of keys decides the result. In the units dialog a quantity is
 * picked first, and typing into one cell then fills the others.
 */
#include "utilities/calc.h"
#include "utilities/unitsdlg.h"

#include "drive.h"
#include "scripteduser.h"

TEST(PocketCalculator, KeysFromLeftToRight)
{
    // Each string is a row of single keys. Operators work at once, so 2+3*4 is (2+3)*4 = 20. The
    // percent key depends on the waiting operator: after 200+ it takes 5 % of 200 and gives 210,
    // after 200* it gives 200 * 0.05 = 10.
    const struct { const char* what; const char* keys; const char* shown; } cases[] = {
        {"no precedence", "2+3*4=", "20"},
        {"tenths add up", "0.1+0.2=", "0.3"},
        {"a third", "1/3=", "0.3333333333333"},
        {"division by zero", "1/0=", "Error"},
        {"an error stays", "1/0=5+", "Error"},
        {"until it is cleared", "1/0=C5", "5"},
        {"percentage added", "200+5%", "210"},
        {"percentage multiplied", "200*5%", "10"},
        {"a function drops the waiting sum", "2+3Q=", "1.732050807569"},
        {"a digit after = starts anew", "2+3=7", "7"},
        {"an operator after = goes on", "2+3=*2=", "10"},
        {"large", "1000000000*10=", "1.00000000e+10"},
        {"a small result", "1/500000=", "0.000002"},
        {"is not lost on the way back", "1/500000=*1000000=", "2"},
        {"one in a million more", "1.000004*1=", "1.000004"},
        {"a digit after an exponent starts anew", "20E3", "3"},
        {"so does one after no angle at all", "0I25+1=", "26"},
        {"zero as a result", "5-5=", "0.00000000e+00"},
        {"power", "2X10=", "1024"},
        {"power of nothing", "0X2=", "Error"},
        {"sign and backspace", "12_\b", "-1"},
        {"sine of 30 degrees", "30I", "0.5"},
        {"180 degrees in radians", "180R", "3.14159265359"},
        {"already in degrees", "180D", "180"},
        {"no angle has the sine 2", "2A", "Error"},
        {"logarithm of a negative number", "1_N", "Error"},
        {"beyond all numbers", "1000E", "Error"},
        {"no more than 22 digits", "1234567890123456789012345", "1234567890123456789012"}};
    for (auto& c : cases) {
        SCOPED_TRACE(c.what);
        // A new calculator for each case, since an error or a waiting operator would carry over
        // into the next.
        PocketCalculator calculator;
        for (const char* key = c.keys; *key; ++key) calculator.Press(*key);
        EXPECT_EQ(calculator.GetDisplay(), c.shown);
    }
}

TEST(TCalc, KeyboardAndButtonsWorkAlike)
{
    ScriptedUser user;
    Commands commands;
    TCalc dialog({nullptr, user, commands});
    for (QChar key : QString("200+5")) SendKey(&dialog, key.unicode(), key);
    // The buttons have their key characters as ids, so a click and a key can be mixed within one
    // calculation.
    Press(dialog, '%');
    EXPECT_EQ(dialog.Text(TCalc::Display), "210");
    Press(dialog, 'R');
    EXPECT_FALSE(dialog.IsChecked('D'));
    SendKey(&dialog, Qt::Key_C, "c");
    SendKey(&dialog, Qt::Key_Return, "\r");
    EXPECT_EQ(dialog.Text(TCalc::Display), "0");
}

// "1 200" is not 1.
TEST(TUnitsDlg, WhatIsNoNumberIsNotConverted)
{
    using D = TUnitsDlg;
    ScriptedUser user;
    Commands commands;
    D dialog({nullptr, user, commands});
    // The whole text is refused, not cut at the blank, and the other cell stays empty instead of
    // showing a converted 1.
    Type(dialog, D::FirstValue, "1 200");
    EXPECT_EQ(dialog.Text(D::FirstValue + 1), "");
    Type(dialog, D::FirstValue, "1200");
    EXPECT_EQ(dialog.Number(D::FirstValue + 1), 1.2e9);
}

TEST(TUnitsDlg, EveryCellConvertsIntoTheOthers)
{
    using D = TUnitsDlg;
    ScriptedUser user;
    Commands commands;
    D dialog({nullptr, user, commands});
    // The units must be spelled as in the table of unit families, because they are looked up by
    // name.
    const struct { const char* family; const char* from; const char* typed; const char* to; double expected; } cases[] = {
        {"Energy", "J", "1.602176634e-13", "MeV", 1},
        {"Mass", "u", "1", "MeV/c²", 931.494061},
        {"Mass", "g", "1", "u", 6.02214076e23},
        {"Cross section", "cm²", "1e-24", "b", 1},
        {"Angle", "degree", "180", "rad", 3.14159265},
        {"Pressure", "atm", "1", "Torr", 760},
        {"Magnetic field", "kG", "15", "T", 1.5},
        {"Activity", "Ci", "1", "GBq", 37}};
    for (auto& c : cases) {
        SCOPED_TRACE(c.from);
        const auto& families = UnitFamilies();
        const auto family = std::find_if(families.begin(), families.end(), [&](auto& f) { return std::string(f.name) == c.family; });
        auto place = [&](const char* unit) {
            // The position of a unit in its family is also the offset of its cell from FirstValue.
            int i = 0;
            while (std::string(family->units.at(i).first) != unit) ++i;
            return i;
        };
        // Must come before typing, since the picked quantity decides which unit each cell stands
        // for.
        Pick(dialog, D::Quantity, static_cast<int>(family - families.begin()));
        Type(dialog, D::FirstValue + place(c.from), c.typed);
        // Compared as a ratio, because the expected values reach from 1 to 6e23 and no absolute
        // tolerance would suit them all.
        EXPECT_NEAR(dialog.Number(D::FirstValue + place(c.to)) / c.expected, 1, 1e-6);
    }
}
