/*
 * Translates Fortran formulas into C text, keeping the type of each part and whether it is a place
 * in memory. Parse reads a formula by recursive descent: Binary goes through the operators from
 * the loosest to the closest, then come Power and Primary, which leads to literals, names, array
 * elements, intrinsic functions and calls. Arguments, indices and bounds go back through Parse, so
 * one formula may be suspended while another is read. On the way the object collects the variables
 * met, the bounds to be kept, the routines called and the variables that calls may change. What
 * can't be translated throws NotUnderstood.
 */
#include "utilities/fortran/fortranformulas.h"

#include "utilities/fortran/fortranlines.h"

#include <algorithm>
#include <utility>

namespace Fortran {

// The table follows the order of Type, which also serves as a rank: the numbers run from Int over
// Real to Double, with Logical below and Text above. So std::max of two numeric types gives the
// type of their result, and range checks tell numbers from the rest.
const char* TypeName(Type type)
{
    static const char* const names[] = {"int", "int", "float", "double", "const char", "void"};
    return names[int(type)];
}

// Names that mean something else in C get an underscore: do becomes do_, while x stays. A variable
// called pow would otherwise hide the function that Power writes into the same C code.
// Declarations and uses must both come through here to agree.
std::string CName(const std::string& name)
{
    static const std::set<std::string> taken = {
        "int",   "double", "float",    "char",   "short",    "long",    "for",     "if",       "else",   "do",    "while",
        "auto",  "signed", "unsigned", "union",  "struct",   "register", "static", "const",    "case",   "switch", "break",
        "default", "goto", "return",   "void",   "extern",   "enum",    "inline",  "volatile", "main",   "sizeof", "typedef",
        "continue", "restrict", "printf", "exit", "pow", "powf", "fabs", "fabsf", "fmax", "fmaxf", "fmin", "fminf", "fmod",
        "fmodf", "trunc", "truncf", "round", "roundf", "lround", "copysign", "copysignf", "fdim", "fdimf", "log", "logf",
        "stdin", "stdout", "stderr", "signbit", "isnan", "isinf", "unix", "linux"};
    return taken.count(name) ? name + "_" : name;
}

// A routine has to avoid more names than a variable: a local variable may hide a library function,
// but a second global function of that name would clash. So the routine gamma becomes gamma_, and
// a variable gamma keeps its name.
std::string CRoutineName(const std::string& name)
{
    static const std::set<std::string> taken = {
        "abort", "acosh", "asinh", "atanh", "atexit", "atof", "atoi", "atol", "bsearch", "calloc", "cbrt", "ceil", "clock",
        "copysign", "div", "drand48", "erf", "erfc", "exp2", "expm1", "fclose", "fflush", "fgetc", "floor", "fma", "fopen",
        "fputc", "fputs", "fread", "free", "frexp", "fscanf", "fseek", "ftell", "fwrite", "gamma", "getc", "getenv", "gets",
        "hypot", "ilogb", "j0", "j1", "jn", "labs", "ldexp", "lgamma", "log1p", "log2", "logb", "malloc", "modf", "nan",
        "perror", "putc", "puts", "qsort", "rand", "random", "realloc", "remove", "rename", "rewind", "rint", "scalb",
        "scanf", "srand", "srandom", "system", "tgamma", "tmpfile", "tmpnam", "ungetc", "y0", "y1", "yn"};
    return taken.count(name) ? name + "_" : CName(name);
}

// Unless it is a single name or number.
static std::string Bracket(const std::string& text)
{
    // Operators are written with blanks around them, so a blank reveals a compound text. A minus
    // counts as well, since -3 after another minus needs its brackets: n - (-3).
    return text.find_first_of(" -*(") == std::string::npos ? text : "(" + text + ")";
}

Formulas::Formulas()
{
    // Fortran's implicit typing: names that begin with i to n, here letters 8 to 13, are whole
    // numbers, the others real.
    for (char c = 'a'; c <= 'z'; ++c) letters[c - 'a'] = c >= 'i' && c <= 'n' ? Type::Int : Type::Real;
}

// Looking a name up also creates it, with the type of its first letter, and notes it in order of
// first use. Code that only asks whether a name is known must search names itself.
Variable& Formulas::Find(const std::string& name)
{
    // The whole text has to be one name, so a+b or x(1) is refused.
    if (name.empty() || !IsLetter(name[0]) || LeadingName(name) != name) throw NotUnderstood("a name is expected");
    const auto [place, fresh] = names.try_emplace(name);
    if (fresh) {
        place->second.type = letters[name[0] - 'a'];
        order.push_back(name);
    }
    return place->second;
}

// ---------------------------------------------------------------- operators

bool Formulas::Take(const char* word)
{
    // A match of the next characters is enough, and the position moves on success only. Where one
    // operator begins another, the longer has to be tried first. At the end of the formula nothing
    // matches.
    const size_t length = std::char_traits<char>::length(word);
    if (code.compare(at, length, word) != 0) return false;
    at += length;
    return true;
}

// Can be called while an outer formula is half read, as for an index or an argument. The outer
// text and position are put aside and come back after a successful end.
Value Formulas::Parse(const std::string& formula)
{
    const std::string outerCode = std::exchange(code, formula);
    const size_t outerAt = std::exchange(at, 0);
    Value value = Binary(0);
    // Leftover characters mean that the operators stopped early, as at the second bracket of (a)).
    if (at < code.size()) throw NotUnderstood("not understood");
    code = outerCode;
    at = outerAt;
    return value;
}

// Logical values and texts are refused; the three numeric types pass with their type unchanged.
Value Formulas::ParseNumber(const std::string& formula)
{
    const Value value = Parse(formula);
    if (value.type < Type::Int || value.type > Type::Double) throw NotUnderstood("a number is expected");
    return value;
}

Value Formulas::ParseLogical(const std::string& formula)
{
    const Value value = Parse(formula);
    if (value.type != Type::Logical) throw NotUnderstood("a condition is expected");
    return value;
}

// Reads operators of one level, whose operands belong to the next closer level. The loop groups
// from the left, so a-b-c becomes a - b - c without brackets, which C groups alike.
Value Formulas::Binary(int level)
{
    struct Operator {
        const char *fortran, *c;
    };
    static const std::vector<Operator> operators[] = {
        {{".neqv.", " != "}, {".eqv.", " == "}},
        {{".or.", " || "}},
        {{".and.", " && "}},
        {{".eq.", " == "}, {".ne.", " != "}, {".le.", " <= "}, {".lt.", " < "}, {".ge.", " >= "}, {".gt.", " > "},
         {"==", " == "}, {"/=", " != "}, {"<=", " <= "}, {">=", " >= "}, {"<", " < "}, {">", " > "}},
        {{"+", " + "}, {"-", " - "}},
        {{"*", " * "}, {"/", " / "}}};
    constexpr int equivalence = 0, comparison = 3, sum = 4, product = 5;
    if (level > product) return Power();
    // The first three levels join logical values, the others numbers. This also stops a.lt.b.lt.c,
    // because the first comparison is already logical.
    const auto check = [&](const Value& value) {
        const bool logical = value.type == Type::Logical;
        if (value.type > Type::Double || logical != (level < comparison)) throw NotUnderstood("types that don't fit");
    };
    // In Fortran .not. is weaker than a comparison and stronger than .and., so .not.a.lt.b denies
    // the whole comparison and becomes !(a < b). C's own operator would bind to a alone, hence the
    // brackets.
    if (level == comparison && Take(".not.")) {
        const Value denied = Binary(comparison);
        if (denied.type != Type::Logical) throw NotUnderstood("a condition is expected");
        return {"!(" + denied.text + ")", Type::Logical};
    }
    // A sign applies to the whole first term: -a**2 is the negative of the square. Signs after
    // another operator, as in a*-b, find no operand and are refused.
    const bool isNegative = level == sum && Take("-"), isSigned = isNegative || (level == sum && Take("+"));
    Value left = Binary(level + 1);
    if (isSigned) {
        check(left);
        // The new value is no longer a place, so a call with +x passes a copy and not x itself.
        left = {(isNegative ? "-" : "") + left.text, left.type};
    }
    for (bool found = true; found;) {
        found = false;
        for (const Operator& one : operators[level]) {
            // At the level of products the / of /= would be taken for a division. Leaving the loop
            // hands the characters back to the comparisons.
            if (code.compare(at, 2, "/=") == 0 && level != comparison) break;
            if (!Take(one.fortran)) continue;
            const Value right = Binary(level + 1);
            check(left), check(right);
            // With a.neqv.b the text is (!(a) != !(b)). Each denial yields 0 or 1, so 2 and 1
            // count as equally true.
            if (level == equivalence)    // binds more closely in C, where any number but 0 is true
                left = {"(!(" + left.text + ")" + one.c + "!(" + right.text + "))", Type::Logical};
            else
                left = {left.text + one.c + right.text, level <= comparison ? Type::Logical : std::max(left.type, right.type)};
            found = true;
            break;
        }
    }
    return left;
}

// The exponent is read by Power itself, so a**b**c groups from the right as Fortran demands.
// Taking ** here also keeps the product level from seeing its first star as a multiplication.
Value Formulas::Power()
{
    const Value base = Primary();
    if (!Take("**")) return base;
    // A sign is allowed directly after ** and covers the whole exponent: a**-b**c has the exponent
    // -(b**c).
    const std::string sign = Take("-") ? "-" : "";
    const Value exponent = Power();
    const Type type = std::max(base.type, exponent.type);
    if (std::min(base.type, exponent.type) < Type::Int || type > Type::Double) throw NotUnderstood("types that don't fit");
    // Whole numbers go through double and are cut back, so 2**(-1) gives 0.5 and then 0, as in
    // Fortran. One real operand is enough for powf, one double for pow.
    const char* const function = type == Type::Int ? "(int)pow(" : type == Type::Real ? "powf(" : "pow(";
    return {function + base.text + ", " + sign + exponent.text + ")", type};
}

// The logical constants are tried before numbers and names because they begin with a point too.
Value Formulas::Primary()
{
    if (Take(".true.")) return {"1", Type::Logical};
    if (Take(".false.")) return {"0", Type::Logical};
    // Brackets are kept in the C text, and the result isn't a place: (x) as an argument passes a
    // copy, as an expression does in Fortran.
    if (Take("(")) {
        // Each bracket goes through all levels of Binary again, so the depth is limited to protect
        // the stack.
        constexpr int deepest = 100;
        if (++depth > deepest) throw NotUnderstood("too many brackets");
        Value inner = Binary(0);
        --depth;
        if (!Take(")")) throw NotUnderstood("a bracket is missing");
        return {"(" + inner.text + ")", inner.type};
    }
    // At the end of the formula a blank stands in. It starts neither a literal nor a name, so a+
    // is refused. A point begins a number only before a digit: .5 does, .and. doesn't.
    const char c = at < code.size() ? code[at] : ' ';
    if (c == '\'' || c == '"' || IsDigit(c) || (c == '.' && at + 1 < code.size() && IsDigit(code[at + 1]))) return Literal();
    const std::string name = LeadingName(code.substr(at));
    if (name.empty()) throw NotUnderstood("not understood");
    at += name.size();
    return Name(name);
}

Value Formulas::Literal()
{
    const char c = code[at];
    if (c == '\'' || c == '"') {
        const size_t end = code.find(c, at + 1);
        if (end == std::string::npos) throw NotUnderstood("a quote is missing");
        std::string text;
        for (char letter : code.substr(at + 1, end - at - 1)) {
            // Both characters would end or alter a C string and need a backslash there, but not in
            // Fortran.
            if (letter == '"' || letter == '\\') text += '\\';
            text += letter;
        }
        at = end + 1;
        return {"\"" + text + "\"", Type::Text};
    }
    std::string number;
    Type type = Type::Int;
    auto digits = [&] {
        while (at < code.size() && IsDigit(code[at])) number += code[at++];
    };
    digits();
    number.erase(0, std::min(number.find_first_not_of('0'), number.size()));    // 010 would be 8 in C
    // Covers 0 and 000, whose digits have all been erased, and .5, which has none before the point
    // and becomes 0.5f.
    if (number.empty()) number = "0";
    // The point of 1.eq.i belongs to the operator, that of 1.e5 to the number.
    const bool word = at + 2 < code.size() && IsLetter(code[at + 1]) && IsLetter(code[at + 2]);
    if (at < code.size() && code[at] == '.' && !word) number += code[at++], type = Type::Real, digits();
    // C knows no exponent letter d, so 1.5d3 becomes 1.5e3 and is Double, while 1.5e3 becomes
    // 1.5e3f.
    if (at < code.size() && (code[at] == 'e' || code[at] == 'd')) {
        type = code[at++] == 'd' ? Type::Double : Type::Real;
        number += 'e';
        if (at < code.size() && (code[at] == '-' || code[at] == '+')) number += code[at++];
        digits();
        if (!IsDigit(number.back())) throw NotUnderstood("an exponent is missing");
    }
    // Without the suffix C would take the literal as double and calculate more precisely than
    // single precision in Fortran does.
    return {number + (type == Type::Real ? "f" : ""), type};
}

// ---------------------------------------------------------------- names

Value Formulas::Name(const std::string& name)
{
    // Without a bracket it has to be a single value; arrays, texts and routines are refused here.
    // Reference handles whole arrays before it comes this far.
    if (at >= code.size() || code[at] != '(') {
        const Variable& variable = Find(name);
        if (variable.type > Type::Double || variable.routine || !variable.dimensions.empty())
            throw NotUnderstood("no single number");
        // Inside a function its name stands for the result. In C the function itself has that
        // name, so the variable gets an underscore.
        const bool own = name == result;
        // Arguments arrive as addresses and are read through a star. A constant isn't a place, so
        // calls get a copy of it.
        return {(variable.argument ? "*" : "") + CName(name) + (own ? "_" : ""), variable.type, !variable.constant};
    }
    const size_t end = FindClosing(code, at);
    if (end == std::string::npos) throw NotUnderstood("a bracket is missing");
    const std::string inside = code.substr(at + 1, end - at - 1);
    // The position passes the closing bracket first; the inside is then parsed as formulas of its
    // own.
    at = end + 1;
    // Find would create a variable for every function name, so the map is searched directly.
    const auto known = names.find(name);
    const bool isArray = known != names.end() && !known->second.dimensions.empty();
    if (isArray) return Element(name, SplitOutside(inside, ','));
    // The order decides the meaning: an array comes first, then a routine of the program, even if
    // it is named like an intrinsic function, then the intrinsic function. What remains is an
    // external function.
    if (known == names.end() || !known->second.routine) {
        const Value value = Intrinsic(name, SplitOutside(inside, ','));
        if (!value.text.empty()) return value;
    }
    // An undeclared function takes its type from its first letter, like a variable.
    const Type type = known != names.end() ? known->second.type : letters[name[0] - 'a'];
    if (type > Type::Double) throw NotUnderstood("no number");
    return {Call(name, inside, TypeName(type)), type};
}

// Whether a formula has the same value throughout the routine.
bool Formulas::IsConstant(const std::string& formula)
{
    // A formula without names, such as 10, is constant, since all_of holds for an empty list.
    return std::ranges::all_of(ListNames(formula), [this](const std::string& name) { return Find(name).constant; });
}

// Gives the lower bound of a dimension or, with size, its number of elements, as C text. A
// dimension 10 has the bound 1 and the size 10; -2:n has the bound -2 and the size n - (-2) + 1.
std::string Formulas::Bound(const std::string& name, size_t dimension, bool size)
{
    const std::string formula = Find(name).dimensions.at(dimension);
    const std::vector<std::string> limits = SplitOutside(formula, ':');
    if (!size && limits.size() < 2) return "1";
    // A last dimension * has no known size, which is refused only when the size is asked for.
    if (limits.empty() || limits.size() > 2 || (size && limits.back() == "*")) throw NotUnderstood("bounds are missing");
    const Value low = limits.size() > 1 ? ParseNumber(limits[0]) : Value{"1"}, high = size ? ParseNumber(limits.back()) : low;
    if (low.type != Type::Int || high.type != Type::Int) throw NotUnderstood("bounds are whole numbers");
    const std::string text = !size ? low.text : limits.size() < 2 ? high.text : high.text + " - " + Bracket(low.text) + " + 1";
    if (IsConstant(size ? formula : limits[0])) return text;
    // Later changes of the variables don't move the array.
    const std::string kept = name + (size ? "Size" : "Low") + std::to_string(dimension + 1);
    // The formula is stored under a name such as aSize1 or aLow2, and the element refers to that
    // name. Repeated uses write the same entry.
    bounds[kept] = text;
    return kept;
}

Value Formulas::Element(const std::string& name, const std::vector<std::string>& indices)
{
    // Needs at least one dimension, which Name checks before it comes here.
    const Variable variable = Find(name);
    if (variable.type > Type::Double || indices.size() != variable.dimensions.size()) throw NotUnderstood("no element");
    std::vector<std::string> fromZero;
    for (size_t i = 0; i < indices.size(); ++i) {
        const Value index = ParseNumber(indices[i]);
        if (index.type != Type::Int) throw NotUnderstood("an index is a whole number");
        // C counts from 0, so the lower bound is subtracted: i becomes i - 1 by default, i for a
        // dimension 0:9 and i + 5 for -5:5.
        const std::string low = variable.dimensions[i].find(':') == std::string::npos ? "1" : Bound(name, i, false);
        fromZero.push_back(index.text + (low == "0"                                 ? ""
                                         : low[0] == '-' && IsNumber(low.substr(1)) ? " + " + low.substr(1)
                                                                                    : " - " + Bracket(low)));
    }
    std::string text = CName(name);
    if (!variable.argument) {    // the first index runs fastest
        // The order of the brackets is reversed to keep the layout in memory: a(i,j) becomes a[j -
        // 1][i - 1].
        for (size_t i = fromZero.size(); i-- > 0;) text += "[" + fromZero[i] + "]";
        return {text, variable.type, true};
    }
    // The caller may have passed an array of another shape, or a part of one.
    std::string place = fromZero.back();
    // An array argument is a flat pointer, so the place is built from the last index inwards. With
    // the dimensions (10,*), a(i,j) becomes a[i - 1 + 10 * (j - 1)]. The size of the last
    // dimension is never needed, which is why * works.
    for (size_t i = fromZero.size() - 1; i-- > 0;) place = fromZero[i] + " + " + Bracket(Bound(name, i, true)) + " * " + Bracket(place);
    return {text + "[" + place + "]", variable.type, true};
}

// Their arguments are values in C too. An empty text: there is no such function.
Value Formulas::Intrinsic(const std::string& name, const std::vector<std::string>& items)
{
    struct Function {
        const char* c;
        enum Kind { Float, Any, Whole, ToInt, ToReal, ToDouble, Remainder, Missing } kind;    // of its arguments, or what it makes
        size_t arguments = 1;    // 0: two or more
    };
    using F = Function;
    // The C names are those for double; the f for single precision is added below.
    static const std::map<std::string, Function> functions = {
        {"sqrt", {"sqrt", F::Float}}, {"dsqrt", {"sqrt", F::Float}}, {"exp", {"exp", F::Float}}, {"dexp", {"exp", F::Float}},
        {"log", {"log", F::Float}}, {"alog", {"log", F::Float}}, {"dlog", {"log", F::Float}}, {"log10", {"log10", F::Float}},
        {"alog10", {"log10", F::Float}}, {"dlog10", {"log10", F::Float}}, {"sin", {"sin", F::Float}}, {"dsin", {"sin", F::Float}},
        {"cos", {"cos", F::Float}}, {"dcos", {"cos", F::Float}}, {"tan", {"tan", F::Float}}, {"dtan", {"tan", F::Float}},
        {"asin", {"asin", F::Float}}, {"dasin", {"asin", F::Float}}, {"acos", {"acos", F::Float}}, {"dacos", {"acos", F::Float}},
        {"atan", {"atan", F::Float}}, {"datan", {"atan", F::Float}}, {"atan2", {"atan2", F::Float, 2}},
        {"datan2", {"atan2", F::Float, 2}}, {"sinh", {"sinh", F::Float}}, {"dsinh", {"sinh", F::Float}},
        {"cosh", {"cosh", F::Float}}, {"dcosh", {"cosh", F::Float}}, {"tanh", {"tanh", F::Float}}, {"dtanh", {"tanh", F::Float}},
        {"aint", {"trunc", F::Float}}, {"dint", {"trunc", F::Float}}, {"anint", {"round", F::Float}}, {"dnint", {"round", F::Float}},
        {"abs", {"fabs", F::Any}}, {"dabs", {"fabs", F::Float}}, {"iabs", {"fabs", F::Whole}},
        {"sign", {"copysign", F::Any, 2}}, {"dsign", {"copysign", F::Float, 2}}, {"isign", {"copysign", F::Whole, 2}},
        {"dim", {"fdim", F::Any, 2}}, {"ddim", {"fdim", F::Float, 2}}, {"idim", {"fdim", F::Whole, 2}},
        {"max", {"fmax", F::Any, 0}}, {"amax1", {"fmax", F::Float, 0}}, {"dmax1", {"fmax", F::Float, 0}}, {"max0", {"fmax", F::Whole, 0}},
        {"min", {"fmin", F::Any, 0}}, {"amin1", {"fmin", F::Float, 0}}, {"dmin1", {"fmin", F::Float, 0}}, {"min0", {"fmin", F::Whole, 0}},
        {"int", {"(int)", F::ToInt}}, {"ifix", {"(int)", F::ToInt}}, {"idint", {"(int)", F::ToInt}}, {"nint", {"(int)lround", F::ToInt}},
        {"idnint", {"(int)lround", F::ToInt}}, {"real", {"(float)", F::ToReal}}, {"float", {"(float)", F::ToReal}},
        {"sngl", {"(float)", F::ToReal}}, {"dble", {"(double)", F::ToDouble}}, {"dfloat", {"(double)", F::ToDouble}},
        {"mod", {"fmod", F::Remainder, 2}}, {"amod", {"fmod", F::Float, 2}}, {"dmod", {"fmod", F::Float, 2}}};
    // These are refused here, or Name would take them for external routines and write a call to
    // nothing.
    static const std::set<std::string> missing = {
        "len", "index", "ichar", "char", "lge", "lgt", "lle", "llt", "cmplx", "dcmplx", "conjg", "aimag", "cabs", "csqrt", "cexp",
        "clog", "csin", "ccos", "dprod", "amax0", "amin0", "max1", "min1", "iand", "ior", "ieor", "not", "ishft", "btest"};
    if (missing.count(name)) throw NotUnderstood("no counterpart");
    const auto found = functions.find(name);
    // The empty value tells Name to go on with an external function.
    if (found == functions.end()) return {};
    const Function& function = found->second;
    if (function.arguments ? items.size() != function.arguments : items.size() < 2) throw NotUnderstood("other arguments");

    std::vector<Value> values;
    Type type = Type::Int;
    for (const std::string& item : items) {
        values.push_back(ParseNumber(item));
        // The widest argument decides the type of the call.
        type = std::max(type, values.back().type);
    }
    const bool whole = type == Type::Int;
    // A function for real numbers refuses whole ones, as in sqrt(2), and a function for whole
    // numbers refuses real ones.
    if ((function.kind == F::Float && whole) || (function.kind == F::Whole && !whole)) throw NotUnderstood("other arguments");
    const std::string first = values[0].text;
    // The % of C takes the sign of the first operand like mod in Fortran: -7 and 3 give -1 in
    // both.
    if (function.kind == F::Remainder && whole) return {"((" + first + ") % (" + values[1].text + "))"};
    if (function.kind == F::ToInt || function.kind == F::ToReal || function.kind == F::ToDouble) {
        const Type made = function.kind == F::ToInt ? Type::Int : function.kind == F::ToReal ? Type::Real : Type::Double;
        // The cast to int cuts towards zero like int in Fortran, and lround rounds halves away
        // from zero like nint: 2.5 gives 3.
        return {function.c + ("(" + first + ")"), made};
    }
    if (name == "abs" || name == "iabs")
        if (whole) return {"abs(" + first + ")"};
    const std::string c = function.c + std::string(type == Type::Real ? "f(" : "(");
    if (values.size() == 1) return {c + first + ")", type};
    std::string text = first;
    // The C functions take two arguments, so longer lists are nested: max(a,b,c) of reals becomes
    // fmaxf(fmaxf(a, b), c).
    for (size_t i = 1; i < values.size(); ++i) text = c + text + ", " + values[i].text + ")";
    return {(whole ? "(int)" : "") + text, type};    // a double holds every whole number
}

// ---------------------------------------------------------------- calls

std::string Formulas::Call(const std::string& name, const std::string& arguments, const char* type)
{
    // Refuses a function that calls itself, a routine passed as an argument and an array, none of
    // which can be written as a plain call here.
    if (name == result || Find(name).argument || !Find(name).dimensions.empty()) throw NotUnderstood("no routine");
    std::string list;
    for (const std::string& argument : SplitOutside(arguments, ',')) list += (list.empty() ? "" : ", ") + Reference(argument);
    // From now on the name is known as a routine, so Name won't take it for an intrinsic function
    // or a variable.
    Find(name).routine = true;
    called[CRoutineName(name)] = type;
    // The called routine may write to shared variables without naming them in the call, so they
    // all count as changed.
    for (const auto& [other, variable] : names)
        if (variable.shared) changed.push_back(other);
    return CRoutineName(name) + "(" + list + ")";
}

// Routines get addresses; a value gets a place of its own for the call.
std::string Formulas::Reference(const std::string& argument)
{
    const std::string name = LeadingName(argument);
    const auto known = names.find(name);
    const bool isArray = known != names.end() && !known->second.dimensions.empty();
    if (isArray && name == argument) {
        if (known->second.type > Type::Double) throw NotUnderstood("no numbers");
        changed.push_back(name);
        // An array argument is already a pointer to its first number. A local array with two
        // dimensions would pass a pointer to a row, so &a[0][0] is written instead; with one
        // dimension the name is enough.
        const size_t dimensions = known->second.argument ? 1 : known->second.dimensions.size();
        std::string first = (dimensions > 1 ? "&" : "") + CName(name);
        for (size_t i = 0; dimensions > 1 && i < dimensions; ++i) first += "[0]";
        return first;
    }
    const Value value = Parse(argument);
    if (value.type == Type::Text) return value.text;
    // A C compound literal such as &(int){5} gives a value an address. The routine may write there
    // without touching a variable of the caller.
    if (!value.place) return std::string("&(") + TypeName(value.type) + "){" + value.text + "}";
    changed.push_back(name);
    // For an argument *n the pointer n is passed on as it is; others give &x or &a[i - 1]. The
    // routine may write through the address, so the variable was noted as changed.
    return value.text[0] == '*' ? value.text.substr(1) : "&" + value.text;
}

}  // namespace Fortran
