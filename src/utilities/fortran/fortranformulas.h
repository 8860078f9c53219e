#pragma once

#include <map>
#include <set>
#include <stdexcept>
#include <string>
#include <vector>

// Formulas of one FORTRAN routine in C. What has no counterpart throws.

namespace Fortran {

enum class Type { Logical, Int, Real, Double, Text, Other };    // numbers by rank; other: what C lacks

const char* TypeName(Type type);    // in C

struct NotUnderstood : std::runtime_error {
    using std::runtime_error::runtime_error;
};

struct Variable {
    Type type = Type::Real;
    bool declared = false;                // its type; else it follows from the first letter
    std::vector<std::string> dimensions;  // "n" or "low:high"
    bool argument = false, constant = false, saved = false;
    bool shared = false;                  // with other routines, in a common block
    bool routine = false;                 // a function or subroutine of this name is called
};

struct Value {
    std::string text;
    Type type = Type::Int;
    bool place = false;    // has an address
};

class Formulas {
protected:
    Variable& Find(const std::string& name);
    Value Parse(const std::string& formula);
    Value ParseNumber(const std::string& formula);      // of these types only
    Value ParseLogical(const std::string& formula);
    std::string Call(const std::string& name, const std::string& arguments, const char* type);
    std::string Bound(const std::string& name, size_t dimension, bool size);    // lowest index, or length

    Type letters[26];                            // of names that are not declared
    std::map<std::string, Variable> names;
    std::vector<std::string> order;              // of their appearance
    std::string result;                          // name of the function, "" in other routines
    std::map<std::string, std::string> bounds;   // of arrays, taken when the routine begins
    std::map<std::string, std::string> called;   // routines, and what they return
    std::vector<std::string> changed;            // names that got a value, in order
    int depth = 0;                               // of brackets

    Formulas();

private:
    // By rising precedence. They read on at "at".
    Value Binary(int level);
    Value Power();
    Value Primary();
    Value Literal();
    Value Name(const std::string& name);
    Value Element(const std::string& name, const std::vector<std::string>& indices);
    Value Intrinsic(const std::string& name, const std::vector<std::string>& items);
    std::string Reference(const std::string& argument);
    bool IsConstant(const std::string& formula);
    bool Take(const char* word);

    std::string code;
    size_t at = 0;
};

std::string CName(const std::string& name);           // names that C keeps for itself get an underscore
std::string CRoutineName(const std::string& name);    // those of its libraries too

}  // namespace Fortran
