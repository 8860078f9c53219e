#pragma once

// The numbers of a key and what they may be. One that is not taken as it is written is told, and its variable stays.

#include <string>
#include <variant>
#include <vector>

// Without limits of its own a number is still no larger than anything that a line can be made of.
struct Limits {
    static constexpr double Largest = 1e12;
    double low = -Largest, high = Largest;
    bool aboveLow = false;    // the lower limit itself is too small
};
constexpr Limits NotNegative{0}, Positive{0, Limits::Largest, true};

class KeyValue {
public:
    KeyValue(double& value, Limits limits = {}) : variable(&value), limits(limits) {}
    KeyValue(int& value, Limits limits = {}) : variable(&value), limits(limits) {}

    std::string Take(const std::string& text) const;    // what is wrong with the text; "": it was taken
    std::string FindFault() const;                      // why the present value would not be taken back; "": it would

private:
    std::variant<double*, int*> variable;
    Limits limits;
};

// The numbers of one line, in order; where it ends early the others keep their values. Returns what is wrong, or "".
std::string TakeValues(const std::string& text, const std::vector<KeyValue>& values);
// The same for a line that is only taken whole: where a decimal comma makes two numbers of one, all behind it have moved.
std::string TakeAllValues(const std::string& text, const std::vector<KeyValue>& values);

// In this format, or with seven digits where the format would change the value: a gap of 0.4 mm is not 0.000 m.
std::string PrintFaithfully(const char* format, double value);
