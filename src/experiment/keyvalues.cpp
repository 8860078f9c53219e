#include "experiment/keyvalues.h"

#include "platform/text.h"

#include <cmath>

std::string KeyValue::Take(const std::string& text) const
{
    if (text.empty()) return "the value is missing";
    const std::string fault = FindNumberFault(text, limits.low, limits.high);
    if (!fault.empty()) return fault;
    const double number = *ReadNumber(text);
    if (limits.aboveLow && number == limits.low) return Format("%.40s is not more than %g", text.c_str(), limits.low);
    if (double* const* real = std::get_if<double*>(&variable)) {
        **real = number;
        return "";
    }
    const std::optional<int> whole = ReadInteger(text);
    if (!whole || *whole != number) return Format("%.40s is %s", text.c_str(), whole ? "not a whole number" : "too large");
    *std::get<int*>(variable) = *whole;
    return "";
}

std::string KeyValue::FindFault() const
{
    const double value = std::visit([](const auto* number) { return double(*number); }, variable);
    if (!std::isfinite(value)) return "it has no value";
    if (value > limits.high) return Format("%g is more than %g", value, limits.high);
    if (value < limits.low) return Format("%g is less than %g", value, limits.low);
    return limits.aboveLow && value == limits.low ? Format("%g is not more than %g", value, limits.low) : "";
}

std::string PrintFaithfully(const char* format, double value)
{
    const std::string text = Trim(Format(format, value));
    return std::abs(ReadNumber(text).value_or(value) - value) <= 1e-5 * std::abs(value) ? text : Format("%.7g", value);
}

std::string TakeValues(const std::string& text, const std::vector<KeyValue>& values)
{
    const std::string numbers = text.substr(0, text.find(';'));
    std::string faults;
    const auto tell = [&](const std::string& fault) { faults += (faults.empty() || fault.empty() ? "" : "; ") + fault; };
    const char* next = numbers.c_str();
    const auto nextWord = [&] {
        std::string word;
        if (next) next = ScanWord(word, next);
        return word;
    };
    for (const KeyValue& value : values) {
        const std::string word = nextWord();
        if (word.empty()) return faults;
        tell(value.Take(word));
    }
    // A decimal comma makes two numbers of one, and moves all behind it.
    double surplus;
    if (KeyValue(surplus).Take(nextWord()).empty()) tell(Format("there are more than %zu numbers", values.size()));
    return faults;
}

std::string TakeAllValues(const std::string& text, const std::vector<KeyValue>& values)
{
    size_t count = 0;
    std::string word;
    for (const char* next = text.c_str(); (next = ScanWord(word, next)) != nullptr && (count < values.size() || ReadNumber(word));) ++count;
    if (count == values.size()) return TakeValues(text, values);
    return Format("%.40s has %zu numbers, not %zu (write 1.5 for 1,5)", text.c_str(), count, values.size());
}
