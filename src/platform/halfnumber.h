#pragma once

#include <string>

// Of so many words at the start of a line the first that is a number only in part: "1.20D-03", "35;50", and "7.21(58)",
// whose error stands in the last digits. "" without one. Behind a word that is no number at all come remarks.
std::string FindHalfNumber(const std::string& line, int most);

// What is wrong with the numbers of a row that has so many of them at its start, "" for nothing: one that is a number only
// in part, or has a decimal comma, which would part it in two. "\"0,58\" is not a number (write 0.58)."
std::string FindRowFault(const std::string& line, int most);

// Rows of a file that are left out, told one by one up to the tenth.
class RowComplaints {
public:
    explicit RowComplaints(const std::string& path);
    void Add(int line, const std::string& why);
    std::string Text() const;

private:
    std::string name, text;
    int count = 0;
};
