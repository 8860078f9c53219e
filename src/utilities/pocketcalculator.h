#pragma once

#include <string>

// A scientific pocket calculator. Keys are worked off from left to right without precedence: 2 + 3 x 4 = gives 20.
//
// A key is one character: digits, ".", "\b" (backspace), "_" (sign), "C" (clear), "+" "-" "*" "/" "X" (x^y) "=" "%",
// the functions Q (sqrt) E (exp) N (ln) G (lg) I (sin) S (cos) T (tan) A (asin) O (acos), and D and R, which turn to
// degrees and radians and convert the shown angle.
class PocketCalculator {
public:
    void Press(char key);
    std::string GetDisplay() const { return (negative ? "-" : "") + text; }
    bool InDegrees() const { return degrees; }

private:
    enum class State { Ready, Shown, Error };
    void StartEntry();
    double GetValue() const;
    void Operate(char key);
    void Apply(char function);
    void Show(double x);
    void Fail();

    State state = State::Ready;
    char pending = '=';          // operator that waits for its second number
    std::string text = "0";      // of the shown number, without its sign
    bool negative = false;
    double accumulator = 0;
    bool degrees = true;
};
