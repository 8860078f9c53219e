/*
 * Translates FORTRAN 77 text into C99 text, one statement at a time and without a syntax tree:
 * each expression becomes its C text together with a type. Lines are first joined into statements.
 * A Routine then takes these one by one, gathers names, jump targets and body lines, and writes
 * itself out at its end, because only then are the types and the labels in use known. Parsing
 * works on a shared cursor and throws when it cannot go on; the statement then stays in the C text
 * as a "by hand" comment and is counted. The prototypes are gathered apart and put in front of all
 * the code.
 */
#include "utilities/fortrantoc.h"

#include "platform/text.h"

#include <cctype>
#include <map>
#include <set>
#include <sstream>
#include <stdexcept>
#include <utility>
#include <vector>

namespace
{

// The cast is needed because the functions of cctype are undefined for negative values, which a
// plain char may hold.
bool IsDigit(char c) { return std::isdigit(static_cast<unsigned char>(c)); }
bool IsLetter(char c) { return std::isalpha(static_cast<unsigned char>(c)); }

// ---------------------------------------------------------------- lines

struct Statement {
    // 0 means that there is no label.
    int label = 0;
    std::string text;  // lower case, without blanks except in quotes
    std::string original;
    // A comment or blank line: only "original" is filled, without its comment mark, and it is
    // empty for a blank line.
    bool comment = false;
};

// Small letters and no blanks, which mean nothing in FORTRAN; quoted texts stay. An "!" ends the statement.
std::string Squeeze(const std::string& line)
{
    // "quote" holds the character that opened the text, so the other kind may stand inside. A
    // doubled quote, as in 'it''s', closes the text and opens it again at once, which keeps its
    // blanks and capitals.
    std::string text;
    char quote = 0;
    for (char c : line) {
        if (quote) {
            text += c;
            if (c == quote) quote = 0;
        } else if (c == '!') {
            break;
        } else if (!std::isspace(static_cast<unsigned char>(c))) {
            if (c == '\'' || c == '"') quote = c;
            text += static_cast<char>(std::tolower(static_cast<unsigned char>(c)));
        }
    }
    return text;
}

// Accepts both ways to continue a statement: a mark in column six, or an "&" at the end of the
// line before. Comments and blank lines become entries of their own, so that they keep their place
// in the C text.
std::vector<Statement> ReadStatements(const std::string& source)
{
    std::vector<Statement> all;
    std::istringstream in(source);
    bool joined = false;  // the line before ended with "&"
    for (std::string line; std::getline(in, line);) {
        while (!line.empty() && (line.back() == '\r' || line.back() == ' ')) line.pop_back();
        const std::string whole = Trim(line);
        const char first = line.empty() ? ' ' : static_cast<char>(std::tolower(static_cast<unsigned char>(line[0])));
        // A "c" in the first column makes a comment unless a letter follows it. So "c sum" is a
        // comment, while "call f" written from the first column stays a statement.
        const bool letterC = first == 'c' && (line.size() < 2 || !IsLetter(line[1]));
        if (whole.empty() || whole[0] == '!' || first == '*' || letterC) {
            // Drops the whole run of marks, so "*** Title" gives "Title". A line of nothing but
            // marks gives an empty comment.
            const size_t from = whole.find_first_not_of(first == '*' ? "*" : first == 'c' ? "cC" : "!");
            all.push_back({0, "", from == std::string::npos ? "" : Trim(whole.substr(from)), true});
            continue;
        }
        // Index 5 is column six. The five columns before it must be blank, and a "0" there begins
        // a new statement instead of continuing one.
        const bool sixth = line.size() > 5 && line.find_first_not_of(' ') == 5 && line[5] != '0';
        if ((joined || sixth) && !all.empty()) {
            const std::string rest = sixth ? line.substr(6) : whole[0] == '&' ? whole.substr(1) : whole;
            all.back().text += Squeeze(rest);
            all.back().original += " " + Trim(rest);
        } else {
            Statement next;
            size_t digits = 0;
            while (digits < whole.size() && IsDigit(whole[digits])) ++digits;
            // Five digits at most reach stoi, so the number cannot exceed 99999 and the conversion
            // cannot overflow. The digits are cut from the statement either way.
            if (digits) next.label = std::stoi(whole.substr(0, std::min<size_t>(digits, 5)));
            next.original = Trim(whole.substr(digits));
            next.text = Squeeze(next.original);
            all.push_back(next);
        }
        std::string& text = all.back().text;
        // Looks at the squeezed text, where a trailing "!" comment is gone already, so "a + & !
        // note" still joins the next line. The "&" is removed because the parser has no meaning
        // for it.
        joined = !text.empty() && text.back() == '&';
        if (joined) text.pop_back();
    }
    return all;
}

// ---------------------------------------------------------------- texts in brackets

size_t FindClosing(const std::string& text, size_t open)
{
    // "open" must be the index of a "(", which brings the depth to 1; the result is the index of
    // the ")" that brings it back to 0. Brackets inside quotes do not count. npos means that the
    // bracket is never closed.
    int depth = 0;
    char quote = 0;
    for (size_t i = open; i < text.size(); ++i) {
        if (quote) {
            if (text[i] == quote) quote = 0;
        } else if (text[i] == '\'' || text[i] == '"') {
            quote = text[i];
        } else if (text[i] == '(') {
            ++depth;
        } else if (text[i] == ')' && --depth == 0) {
            return i;
        }
    }
    return std::string::npos;
}

// Cuts at separators that stand outside of brackets and quotes: "a(i,j),b" gives "a(i,j)" and "b".
// An empty text gives no parts at all, but "a," gives "a" and an empty part.
std::vector<std::string> SplitOutside(const std::string& text, char separator)
{
    std::vector<std::string> parts(1);
    for (size_t i = 0; i < text.size(); ++i) {
        // A bracket or a quote is copied in one step up to its partner, which hides the separators
        // in it. Without a partner, the rest of the text goes into the current part.
        size_t end = i;
        if (text[i] == '(') end = FindClosing(text, i);
        if (text[i] == '\'' || text[i] == '"') end = text.find(text[i], i + 1);
        if (end == std::string::npos) end = text.size() - 1;
        if (text[i] == separator)
            parts.emplace_back();
        else
            parts.back() += text.substr(i, end - i + 1);
        i = end;
    }
    if (parts.size() == 1 && parts[0].empty()) parts.clear();
    return parts;
}

// ---------------------------------------------------------------- one routine

struct Variable {
    // The order counts: Binary takes the larger of two types, so Int with Real gives Real. Logical
    // values are Int as well.
    enum Type { Int, Real, Text } type = Real;
    std::vector<std::string> dimensions;  // "n" or "low:high"
    // An argument without dimensions is a pointer in C. A constant comes from PARAMETER and counts
    // as having no address.
    bool argument = false, constant = false;
};

// What the parser gives back for an expression. The defaults fit a whole number that cannot be
// assigned to, so results such as {"1"} need only their text.
struct Value {
    std::string text;
    Variable::Type type = Variable::Int;
    bool place = false;  // has an address
};

// Their arguments are values in C too.
const std::map<std::string, const char*> Intrinsics = {
    {"abs", "fabs"},      {"dabs", "fabs"},        {"iabs", "abs"},      {"sqrt", "sqrt"},      {"dsqrt", "sqrt"},
    {"exp", "exp"},       {"dexp", "exp"},         {"log", "log"},       {"alog", "log"},       {"dlog", "log"},
    {"log10", "log10"},   {"alog10", "log10"},     {"dlog10", "log10"},  {"sin", "sin"},        {"dsin", "sin"},
    {"cos", "cos"},       {"dcos", "cos"},         {"tan", "tan"},       {"dtan", "tan"},       {"asin", "asin"},
    {"acos", "acos"},     {"atan", "atan"},        {"datan", "atan"},    {"atan2", "atan2"},    {"datan2", "atan2"},
    {"sinh", "sinh"},     {"cosh", "cosh"},        {"tanh", "tanh"},     {"sign", "copysign"},  {"dsign", "copysign"},
    {"max", "fmax"},      {"amax1", "fmax"},       {"dmax1", "fmax"},    {"max0", "fmax"},      {"min", "fmin"},
    {"amin1", "fmin"},    {"dmin1", "fmin"},       {"min0", "fmin"},     {"int", "(int)"},      {"ifix", "(int)"},
    {"idint", "(int)"},   {"nint", "(int)lround"}, {"real", "(double)"}, {"float", "(double)"}, {"dble", "(double)"},
    {"sngl", "(double)"}, {"aint", "trunc"},       {"mod", "%"},         {"amod", "fmod"},      {"dmod", "fmod"}};

// One program, subroutine or function. Translate must see its statements in order, since open
// blocks and known names carry over from one to the next; Finish comes last and puts the
// declarations, which may stem from names met anywhere in the body, before the lines.
class Routine
{
public:
    void Translate(const Statement& statement);
    bool IsFinished() const { return finished; }
    // Comments do not end this state, which lets FortranToC write those ahead of a routine outside
    // of its braces.
    bool IsEmpty() const { return body.empty() && header.empty(); }
    std::string Finish(std::string& declarations);  // those of functions go to the top of the program
    int byHand = 0;

private:
    Variable& Find(const std::string& name);
    void Declare(const std::string& list, Variable::Type type);
    void Open(const std::string& kind, const std::string& rest, Variable::Type type);
    // Specify and Act return false when they have no translation; Translate then leaves the
    // statement to the reader.
    bool Specify(const std::string& text);
    bool Act(const std::string& text);
    bool If(const std::string& text);
    bool Do(const std::string& text);
    bool Print(const std::string& items);
    // Never less than one step, even if the source closes more blocks than it opened.
    std::string Indent() const { return std::string(4 * std::max(depth, 1), ' '); }
    void Line(const std::string& text) { body.push_back(Indent() + text); }
    // The label is remembered because Finish writes only those labels that some jump uses.
    void GoTo(const std::string& label) { targets.insert(label), Line("goto L" + label + ";"); }

    // Expressions, by rising precedence. They read on at "at".
    Value Parse(const std::string& expression);
    Value Binary(int level);
    Value Power();
    Value Primary();
    Value Name(const std::string& name);
    std::string Reference(const std::string& argument);
    bool Take(const char* word);
    // The text being parsed and the next character to read, shared by the expression methods below
    // Parse.
    std::string code;
    size_t at = 0;

    std::map<std::string, Variable> names;
    // "order" keeps the names as they first appeared, since the map sorts them by letter.
    // "constants" holds finished C lines.
    std::vector<std::string> order, arguments, body, constants;
    std::set<std::string> targets;
    std::vector<std::string> loops;  // labels that end them; "" for END DO
    // An empty header at the end means a main program without a PROGRAM line. "result" is the name
    // of the function, and empty for other routines.
    std::string header, result;
    int depth = 1;
    bool finished = false;
};

// Looks a name up and creates it when it is new, so asking is enough to get it declared in C. A
// new name is typed by its first letter: "kount" is Int, "x" is Real. Declare may change the type
// later. References stay valid while other names are added, as is the rule for std::map.
Variable& Routine::Find(const std::string& name)
{
    const auto [place, fresh] = names.try_emplace(name);
    if (fresh) {
        place->second.type = name[0] >= 'i' && name[0] <= 'n' ? Variable::Int : Variable::Real;
        order.push_back(name);
    }
    return place->second;
}

// Names that C keeps for itself.
std::string CName(const std::string& name)
{
    static const std::set<std::string> taken = {
        "int",   "double", "float",    "char",   "short",    "long",    "for",     "if",       "else",
        "do",    "while",  "auto",     "signed", "unsigned", "union",   "struct",  "register", "static",
        "const", "case",   "switch",   "break",  "default",  "goto",    "return",  "void",     "extern",
        "enum",  "inline", "volatile", "main",   "sizeof",   "typedef", "continue"};
    return taken.count(name) ? name + "_" : name;
}

bool Routine::Take(const char* word)
{
    const size_t length = std::char_traits<char>::length(word);
    // Near the end of the code, compare sees a shorter piece, which cannot match, so nothing is
    // read beyond it.
    if (code.compare(at, length, word) != 0) return false;
    at += length;
    return true;
}

// Can be called while another expression is being read: Name parses indices and arguments with it.
// Therefore the cursor of the outer expression is put aside and restored. An exception skips the
// restoring, but it leaves all nested calls up to Translate, and the next Parse sets the cursor
// anew.
Value Routine::Parse(const std::string& expression)
{
    const std::string outerCode = std::exchange(code, expression);
    const size_t outerAt = std::exchange(at, 0);
    Value value = Binary(0);
    // The expression must be used up; a rest means that some of it would be lost.
    if (at < code.size()) throw std::runtime_error("not understood");
    code = outerCode;
    at = outerAt;
    return value;
}

// Each level reads its operands from the next higher one and then joins them from left to right.
// For "a+b*c", level 4 gets "a" from level 5, takes "+", and gets "b * c" whole from level 5.
Value Routine::Binary(int level)
{
    struct Operator {
        const char *fortran, *c;
    };
    // The row is the level. Within a row the first match wins, so "<=" must stand before "<";
    // otherwise "<" would be taken and "=" left over.
    static const std::vector<Operator> operators[] = {{{".neqv.", " != "}, {".eqv.", " == "}},
                                                      {{".or.", " || "}},
                                                      {{".and.", " && "}},
                                                      {{".eq.", " == "},
                                                       {".ne.", " != "},
                                                       {".le.", " <= "},
                                                       {".lt.", " < "},
                                                       {".ge.", " >= "},
                                                       {".gt.", " > "},
                                                       {"==", " == "},
                                                       {"/=", " != "},
                                                       {"<=", " <= "},
                                                       {">=", " >= "},
                                                       {"<", " < "},
                                                       {">", " > "}},
                                                      {{"+", " + "}, {"-", " - "}},
                                                      {{"*", " * "}, {"/", " / "}}};
    constexpr int comparison = 3, sum = 4, product = 5;
    if (level > product) return Power();
    // Here the operator covers a whole comparison, while "!" in C binds to the nearest operand,
    // hence the brackets: ".not.a.eq.b.and.c" gives "!(a == b) && c".
    if (level == comparison && Take(".not.")) return {"!(" + Binary(comparison).text + ")"};
    // A sign may lead only a sum, and it is taken before the first product. So "-a**2" gives
    // "-pow(a, 2)", the power first. In "a*-b" no sign is expected, and Primary refuses it.
    const bool isNegative = level == sum && Take("-");
    if (level == sum && !isNegative) Take("+");
    Value left = Binary(level + 1);
    if (isNegative) {
        left.text.insert(0, "-");
        // "-x" has no address. If it kept the mark of "x", Reference would put "&" before it.
        left.place = false;
    }
    for (bool found = true; found;) {
        found = false;
        for (const Operator& one : operators[level]) {
            // At the product level "/" would match the first half of "/=". Stopping here leaves
            // both characters to the comparison level.
            if (code.compare(at, 2, "/=") == 0 && level != comparison) break;
            if (!Take(one.fortran)) continue;
            const Value right = Binary(level + 1);
            // Comparisons and logical operators give Int whatever they compare. The new value has
            // no address, so "a+b" as an argument gets a temporary place.
            left = {left.text + one.c + right.text,
                    level <= comparison ? Variable::Int : std::max(left.type, right.type)};
            found = true;
            break;
        }
    }
    return left;
}

// The exponent is read by Power itself, which groups from the right: "a**b**c" gives "pow(a,
// pow(b, c))". A sign is allowed before it, as in "x**-2". Two whole operands must stay whole, so
// "2**3" becomes "(int)pow(2, 3)".
Value Routine::Power()
{
    const Value base = Primary();
    if (!Take("**")) return base;
    const std::string sign = Take("-") ? "-" : "";
    const Value exponent = Power();
    const bool whole = base.type == Variable::Int && exponent.type == Variable::Int;
    return {(whole ? "(int)pow(" : "pow(") + base.text + ", " + sign + exponent.text + ")",
            whole ? Variable::Int : Variable::Real};
}

Value Routine::Primary()
{
    if (Take(".true.")) return {"1"};
    if (Take(".false.")) return {"0"};
    if (Take("(")) {
        Value inner = Binary(0);
        if (!Take(")")) throw std::runtime_error("a bracket is missing");
        // The address is dropped on purpose: "(x)" as an argument is a value, and the routine
        // called must not change "x" through it.
        return {"(" + inner.text + ")", inner.type};
    }
    const char c = at < code.size() ? code[at] : ' ';
    if (c == '\'' || c == '"') {
        const size_t end = code.find(c, at + 1);
        if (end == std::string::npos) throw std::runtime_error("a quote is missing");
        const std::string text = code.substr(at + 1, end - at - 1);
        at = end + 1;
        return {"\"" + text + "\"", Variable::Text};
    }
    if (IsDigit(c) || c == '.') {
        std::string number;
        bool real = false;
        auto digits = [&] {
            while (at < code.size() && IsDigit(code[at])) number += code[at++];
        };
        digits();
        // The point of 1.eq.i belongs to the operator, that of 1.e5 to the number.
        const bool word = at + 2 < code.size() && IsLetter(code[at + 1]) && IsLetter(code[at + 2]);
        if (at < code.size() && code[at] == '.' && !word) number += code[at++], real = true, digits();
        // C knows no "d" exponent, so "1.5d-3" becomes "1.5e-3". An exponent makes the number real
        // even without a point: "2d0" gives "2e0".
        if (at < code.size() && (code[at] == 'e' || code[at] == 'd')) {
            number += 'e', ++at, real = true;
            if (at < code.size() && (code[at] == '-' || code[at] == '+')) number += code[at++];
            digits();
        }
        return {number, real ? Variable::Real : Variable::Int};
    }
    std::string name;
    while (at < code.size() && (std::isalnum(static_cast<unsigned char>(code[at])) || code[at] == '_'))
        name += code[at++];
    if (name.empty()) throw std::runtime_error("not understood");
    return Name(name);
}

// Decides what a name stands for, with the cursor just behind it. Without a bracket it is a
// variable. With one, it is an array if it has dimensions, else an intrinsic, else a call of a
// function; a declared array therefore wins over an intrinsic of the same name.
Value Routine::Name(const std::string& name)
{
    if (at >= code.size() || code[at] != '(') {
        const Variable& variable = Find(name);
        // Array arguments are pointers already and take no star. The variable that holds the
        // result of a function gets a "_", because the bare name is the function itself in C.
        const bool pointer = variable.argument && variable.dimensions.empty();
        return {(pointer ? "*" : "") + CName(name) + (name == result ? "_" : ""), variable.type, !variable.constant};
    }
    const size_t end = FindClosing(code, at);
    if (end == std::string::npos) throw std::runtime_error("a bracket is missing");
    const auto items = SplitOutside(code.substr(at + 1, end - at - 1), ',');
    at = end + 1;

    const auto known = names.find(name);
    if (known != names.end() && !known->second.dimensions.empty()) {
        // The first index runs fastest in memory, in C the last one.
        std::string text = CName(name);
        const std::vector<std::string> dimensions = known->second.dimensions;
        // Indices are written from last to first and moved to start at 0. With the dimensions "10"
        // and "0:5", "a(i,j)" becomes "a[j][i - 1]": the low bound 0 needs no shift and a missing
        // one counts as 1. A low bound of -3 is added: "i + 3".
        for (size_t i = items.size(); i-- > 0;) {
            const auto bounds = SplitOutside(i < dimensions.size() ? dimensions[i] : "1", ':');
            const Value index = Parse(items[i]);
            const std::string low = bounds.size() > 1 ? Parse(bounds[0]).text : "1";
            text += "[" + index.text + (low == "0" ? "" : low[0] == '-' ? " + " + low.substr(1) : " - " + low) + "]";
        }
        return {text, known->second.type, true};
    }
    std::string list;
    if (const auto function = Intrinsics.find(name); function != Intrinsics.end()) {
        const std::string c = function->second;
        // max0 and min0 must be told by their FORTRAN name, since they share fmax and fmin with
        // the real ones; the others show it in their C name.
        auto type =
            c.starts_with("(int)") || c == "abs" || name == "max0" || name == "min0" ? Variable::Int : Variable::Real;
        if (c == "%") {
            // "%" works on whole numbers only, so one real operand leads to fmod. The inner
            // brackets keep "mod(i+1,3)" as "((i + 1) % (3))". With fewer than two items, at()
            // throws and the statement is left to the reader.
            const Value a = Parse(items.at(0)), b = Parse(items.at(1));
            if (a.type == Variable::Int && b.type == Variable::Int) return {"((" + a.text + ") % (" + b.text + "))"};
            return {"fmod(" + a.text + ", " + b.text + ")", Variable::Real};
        }
        if (c == "fmax" || c == "fmin") {  // of any number of values
            // Nested because the C functions take two values: "max0(i,j,k)" gives
            // "(int)fmax(fmax(i, j), k)".
            std::string text = Parse(items.at(0)).text;
            for (size_t i = 1; i < items.size(); ++i) text = c + "(" + text + ", " + Parse(items[i]).text + ")";
            return {(type == Variable::Int ? "(int)" : "") + text, type};
        }
        for (const std::string& item : items) list += (list.empty() ? "" : ", ") + Parse(item).text;
        // Casts are table entries too, so "int(x)" becomes "(int)(x)" by the same joining.
        return {c + "(" + list + ")", type};
    }
    for (const std::string& item : items) list += (list.empty() ? "" : ", ") + Reference(item);
    // The name was looked up with names.find and not with Find, as a mere call must not declare
    // the function as a variable. An unknown one is typed by its first letter.
    const bool whole = known != names.end() ? known->second.type == Variable::Int : name[0] >= 'i' && name[0] <= 'n';
    return {CName(name) + "(" + list + ")", whole ? Variable::Int : Variable::Real};
}

// Routines get addresses; a value gets a place of its own for the call.
std::string Routine::Reference(const std::string& argument)
{
    // A local "x" gives "&x", an element "a(1)" gives "&a[1 - 1]", and a whole array its bare
    // name. A scalar argument "*n" is a pointer already and is passed on as "n". Anything else,
    // such as 3, becomes "&(int){3}", a C99 literal with an address that lives until the block
    // around the call ends.
    const Value value = Parse(argument);
    if (value.type == Variable::Text) return value.text;
    const auto known = names.find(argument);
    if (known != names.end() && !known->second.dimensions.empty()) return value.text;
    if (value.place) return value.text[0] == '*' ? value.text.substr(1) : "&" + value.text;
    return std::string("&(") + (value.type == Variable::Int ? "int" : "double") + "){" + value.text + "}";
}

// ---------------------------------------------------------------- statements

void Routine::Declare(const std::string& list, Variable::Type type)
{
    for (std::string item : SplitOutside(list, ',')) {
        item = item.substr(0, item.find('*'));
        const size_t open = item.find('(');
        Variable& variable = Find(item.substr(0, open));
        variable.type = type;
        // Without brackets the earlier dimensions stay, so "dimension a(10)" and "integer a" may
        // come in either order.
        if (open != std::string::npos)
            variable.dimensions = SplitOutside(item.substr(open + 1, item.size() - open - 2), ',');
    }
}

// The marks on the arguments must be set before the body is read, since Name writes its stars by
// them.
void Routine::Open(const std::string& kind, const std::string& rest, Variable::Type type)
{
    const size_t open = rest.find('(');
    const std::string name = rest.substr(0, open);
    if (open != std::string::npos) arguments = SplitOutside(rest.substr(open + 1, rest.rfind(')') - open - 1), ',');
    for (const std::string& argument : arguments) Find(argument).argument = true;
    if (kind == "function") {
        result = name;
        Find(name).type = type;
    }
    // This text also serves as the sign of a main program for RETURN and for Finish.
    header = kind == "program" ? "int main(void)" : CName(name);
}

bool Routine::Print(const std::string& items)
{
    // The format follows from the types: "'x =',x" gives printf("%s %g\n", "x =", x). Texts go
    // through "%s", so a percent sign in them is not taken for a format. No items give an empty
    // line.
    std::string format, list;
    for (const std::string& item : SplitOutside(items, ',')) {
        const Value value = Parse(item);
        format += std::string(format.empty() ? "" : " ") + (value.type == Variable::Int    ? "%d"
                                                            : value.type == Variable::Real ? "%g"
                                                                                           : "%s");
        list += ", " + value.text;
    }
    Line("printf(\"" + format + "\\n\"" + list + ");");
    return true;
}

// Handles the block form with THEN, the form with three labels, and the form with one statement
// behind the condition. Index 2 is the bracket of "if(".
bool Routine::If(const std::string& text)
{
    const size_t end = FindClosing(text, 2);
    if (end == std::string::npos) return false;
    const std::string condition = Parse(text.substr(3, end - 3)).text, rest = text.substr(end + 1);
    if (rest == "then") {
        Line("if (" + condition + ") {");
        ++depth;
        return true;
    }
    if (IsDigit(rest[0])) {  // below, at and above zero
        const auto labels = SplitOutside(rest, ',');
        const char* const tests[] = {" < 0", " == 0", " > 0"};
        for (size_t i = 0; i < 3 && i < labels.size(); ++i) {
            Line("if ((" + condition + ")" + tests[i] + ") goto L" + labels[i] + ";");
            targets.insert(labels[i]);
        }
        return true;
    }
    // The statement behind the condition must give exactly one line, because no braces are
    // written. Otherwise, as with a computed GOTO of two labels, its lines are taken back and the
    // whole IF is left to the reader.
    const size_t before = body.size();
    if (!Act(rest) || body.size() != before + 1) {
        body.resize(before);
        return false;
    }
    // The line is already indented, so it is trimmed before the condition is put in front:
    // "if(x.gt.0)goto10" gives "if (x > 0) goto L10;".
    body.back() = Indent() + "if (" + condition + ") " + Trim(body.back());
    return true;
}

bool Routine::Do(const std::string& text)
{
    if (text.starts_with("dowhile(")) {
        Line("while (" + Parse(text.substr(8, text.size() - 9)).text + ") {");
        // An empty label cannot match the label of a statement, so only END DO closes this loop.
        loops.push_back("");
        ++depth;
        return true;
    }
    // Blanks are gone, so the digits behind "do" are the label and the counter follows directly:
    // "do10i=1,n" has the label "10" and gives "for (i = 1; i <= n; i += 1) {".
    size_t i = 2;
    while (i < text.size() && IsDigit(text[i])) ++i;
    const std::string label = text.substr(2, i - 2);
    if (text[i] == ',') ++i;
    const size_t equal = text.find('=', i);
    const auto range = SplitOutside(text.substr(equal + 1), ',');
    if (range.size() < 2) return false;
    const std::string counter = Parse(text.substr(i, equal - i)).text,
                      step = range.size() > 2 ? Parse(range[2]).text : "1";
    // The direction is read from the text of the step: one that begins with "-" runs down with
    // ">=". All parts are parsed before the line is added, so an exception leaves no open brace.
    Line("for (" + counter + " = " + Parse(range[0]).text + "; " + counter + (step[0] == '-' ? " >= " : " <= ") +
         Parse(range[1]).text + "; " + counter + " += " + step + ") {");
    loops.push_back(label);
    ++depth;
    return true;
}

// False: this one is for the reader.
bool Routine::Act(const std::string& text)
{
    auto after = [&](const char* word) { return text.substr(std::char_traits<char>::length(word)); };
    auto begins = [&](const char* word) { return text.starts_with(word); };

    // An assignment has "=" outside of brackets and no "," behind it; its left side may look like any other word.
    const auto sides = SplitOutside(text, '=');
    const bool comparison = text.find("==") != std::string::npos;
    // The comma tells an assignment from a loop: "do10i=1.5" sets a variable "do10i", while
    // "do10i=1,5" goes on to Do. This test has to come before the words, as FORTRAN reserves none
    // of them.
    if (sides.size() == 2 && !comparison && SplitOutside(sides[1], ',').size() == 1 &&
        sides[0].find_first_of("'/<>*") == std::string::npos &&
        !(begins("if(") && sides[0].back() != ')' && sides[0].find(')') != std::string::npos)) {
        const Value left = Parse(sides[0]), right = Parse(sides[1]);
        // No address on the left means a constant or something like "f(x)=x*x", where "f" is not
        // an array. Neither this nor texts can be written as a plain C assignment.
        if (!left.place || right.type == Variable::Text || left.type == Variable::Text) return false;
        Line(left.text + " = " + right.text + ";");
        return true;
    }
    if (begins("if(")) return If(text);
    if (begins("elseif(")) {
        // One step back for the brace and one forward again, so that it lines up with its "if".
        --depth;
        Line("} else if (" + Parse(text.substr(7, FindClosing(text, 6) - 7)).text + ") {");
        ++depth;
        return true;
    }
    if (text == "else" || text == "endif" || text == "enddo") {
        --depth;
        Line(text == "else" ? "} else {" : "}");
        if (text == "else") ++depth;
        if (text == "enddo" && !loops.empty()) loops.pop_back();
        return true;
    }
    // Specify runs before Act in Translate and has taken "doubleprecision" by now, which also
    // begins with "do".
    if (begins("do")) return Do(text);
    // Nothing to write: Translate has placed the label already and closes the loops that end here.
    if (text == "continue") return true;
    if (begins("goto(")) {  // by the value of a whole number
        const size_t end = FindClosing(text, 4);
        const auto labels = SplitOutside(text.substr(5, end - 5), ',');
        const std::string selector = Parse(text.substr(end + (text[end + 1] == ',' ? 2 : 1))).text;
        // "goto(10,20),k" gives a jump to L10 if k is 1 and to L20 if k is 2. For other values the
        // program runs on to the next statement.
        for (size_t i = 0; i < labels.size(); ++i) {
            Line("if (" + selector + " == " + std::to_string(i + 1) + ") goto L" + labels[i] + ";");
            targets.insert(labels[i]);
        }
        return true;
    }
    if (begins("goto")) {
        GoTo(after("goto"));
        return true;
    }
    if (begins("call")) {
        const std::string call = after("call");
        // A call without brackets is written here directly, because Parse would take the bare name
        // for a variable and declare it.
        Line((call.find('(') == std::string::npos ? CName(call) + "()" : Parse(call).text) + ";");
        return true;
    }
    if (text == "return" || begins("stop")) {
        // A function returns its result variable, a main program 0, and a subroutine nothing. STOP
        // ends the program from anywhere, and its code or text is dropped.
        Line(begins("stop")   ? "exit(0);"
             : result.empty() ? header == "int main(void)" ? "return 0;" : "return;"
                              : "return " + CName(result) + "_;");
        return true;
    }
    if (begins("print*,")) return Print(after("print*,"));
    for (const char* word : {"write(*,*)", "write(6,*)"})
        if (begins(word)) return Print(after(word));
    if (begins("parameter(")) {
        for (const std::string& item : SplitOutside(text.substr(10, text.size() - 11), ',')) {
            const size_t equal = item.find('=');
            const Value value = Parse(item.substr(equal + 1));
            Variable& constant = Find(item.substr(0, equal));
            // Keeps Finish from declaring the name a second time and Act from assigning to it.
            constant.constant = true;
            constants.push_back(std::string("const ") + (constant.type == Variable::Int ? "int " : "double ") +
                                CName(item.substr(0, equal)) + " = " + value.text + ";");
        }
        return true;
    }
    return false;
}

// Heads of routines and declarations; true when it was one.
bool Routine::Specify(const std::string& text)
{
    // Assignments and PARAMETER belong to Act. Without this test "realx=1" would be taken for a
    // declaration of "x".
    if (text.find('=') != std::string::npos) return false;
    if (text.starts_with("implicit") || text == "save" || text.starts_with("external")) return true;
    // Only sizes are given here, so the type that the name has so far, declared or from its first
    // letter, is handed back to Declare.
    if (text.starts_with("dimension")) {
        for (const std::string& item : SplitOutside(text.substr(9), ','))
            Declare(item, Find(item.substr(0, item.find('('))).type);
        return true;
    }
    for (const char* kind : {"program", "subroutine", "function"}) {
        if (!text.starts_with(kind)) continue;
        const std::string rest = text.substr(std::char_traits<char>::length(kind));
        Open(kind, rest, rest[0] >= 'i' && rest[0] <= 'n' ? Variable::Int : Variable::Real);
        return true;
    }
    // "real*8" must come before "real": only then does the rest of "real*8function" begin with
    // "function". Both become double. A length behind another word, such as the "*4" of
    // "integer*4", is cut off below.
    static const struct {
        const char* word;
        Variable::Type type;
    } types[] = {{"integer", Variable::Int},
                 {"logical", Variable::Int},
                 {"doubleprecision", Variable::Real},
                 {"real*8", Variable::Real},
                 {"real", Variable::Real}};
    for (const auto& [word, type] : types) {
        if (!text.starts_with(word)) continue;
        const std::string rest = text.substr(std::char_traits<char>::length(word));
        if (rest.starts_with("function"))
            Open("function", rest.substr(8), type);
        else
            Declare(rest.starts_with("*") ? rest.substr(2) : rest, type);
        return true;
    }
    return false;
}

void Routine::Translate(const Statement& statement)
{
    if (statement.comment) {
        if (!IsEmpty()) body.push_back(statement.original.empty() ? "" : Indent() + "// " + statement.original);
        return;
    }
    std::string text = statement.text;
    const std::string label = statement.label ? std::to_string(statement.label) : "";
    // The empty statement is there because a C99 label must be followed by a statement, and a
    // brace may come next. The line is not indented, which is how Finish tells it from the others.
    if (!label.empty()) body.push_back("L" + label + ":;");
    if (text == "end" || text.starts_with("endprogram") || text.starts_with("endsubroutine") ||
        text.starts_with("endfunction")) {
        finished = true;
        return;
    }

    bool done = false;
    try {
        // Limits how deep nested brackets can take the recursive parser; longer statements are
        // left to the reader.
        constexpr size_t longest = 2000;    // the language has 20 lines for a statement
        done = text.size() <= longest && (Specify(text) || Act(text));
    } catch (const std::exception&) {  // not understood
    }
    if (!done) {
        ++byHand;
        Line("/* by hand: " + statement.original + " */");
    }
    // Runs after the statement, which still belongs to the loop. Several loops may end at one
    // label: two loops "do 10" and one "10 continue" give two closing braces, the innermost first.
    while (!label.empty() && !loops.empty() && loops.back() == label) {
        loops.pop_back();
        --depth;
        Line("}");
    }
}

// Call it once, after the last statement: it may add a line to the body. Functions and subroutines
// also add their prototype to "declarations"; a main program needs none.
std::string Routine::Finish(std::string& declarations)
{
    auto declare = [this](const std::string& name, const Variable& variable, bool argument) {
        std::string text = std::string(variable.type == Variable::Int    ? "int "
                                       : variable.type == Variable::Real ? "double "
                                                                         : "const char *");
        text += (argument && variable.dimensions.empty() && variable.type != Variable::Text ? "*" : "") + CName(name);
        // Dimensions are reversed in the same way as the indices in Name. A local "a(10,0:5)"
        // gives "double a[5 - (0) + 1][10]"; as an argument it gives "double a[][10]", since C
        // lets only the first size be missing.
        for (size_t i = variable.dimensions.size(); i-- > 0;) {
            const auto bounds = SplitOutside(variable.dimensions[i], ':');
            const bool open = argument && i + 1 == variable.dimensions.size();  // its length is known to the caller
            std::string size;
            if (!open && !bounds.empty()) size = bounds.back();
            if (!open && bounds.size() > 1) size += " - (" + bounds[0] + ") + 1";
            text += "[" + size + "]";
        }
        return text;
    };
    std::string parameters;
    for (const std::string& name : arguments)
        parameters += (parameters.empty() ? "" : ", ") + declare(name, Find(name), true);
    std::string text;
    if (header.empty() || header == "int main(void)")
        text = "int main(void)";
    else {
        text = result.empty() ? "void " : Find(result).type == Variable::Int ? "int " : "double ";
        text += header + "(" + (parameters.empty() ? "void" : parameters) + ")";
        declarations += text + ";\n";
    }
    text += "\n{\n";
    // Constants come first because the sizes of the arrays below may use them.
    for (const std::string& constant : constants) text += "    " + constant + "\n";
    for (const std::string& name : std::vector<std::string>(order)) {
        const Variable variable = Find(name);
        // Arguments stand in the parameter list, constants are written above, and the result
        // follows with its own name.
        if (!variable.argument && !variable.constant && name != result)
            text += "    " + declare(name, variable, false) + ";\n";
    }
    // The value of a function is a variable of its name.
    if (!result.empty()) text += "    " + declare(result, Find(result), false) + "_ = 0;\n";
    // FORTRAN may leave a function by END alone, so a return is added unless the body ends with
    // this very line.
    const std::string last = "    return " + CName(result) + "_;";
    if (!result.empty() && (body.empty() || body.back() != last)) body.push_back(last);
    for (const std::string& line : body) {
        // "L10:;" is cut to "10" and dropped if no jump goes there; most labels of loops vanish
        // this way.
        if (line.starts_with("L") && line.ends_with(":;") && !targets.count(line.substr(1, line.size() - 3))) continue;
        text += line + "\n";
    }
    return text + "}\n";
}

}  // namespace

TranslatedProgram FortranToC(const std::string& source)
{
    TranslatedProgram program;
    // Kept apart until the end so that the prototypes stand before all code and a routine can call
    // one that is defined further down.
    std::string declarations = "#include <math.h>\n#include <stdio.h>\n#include <stdlib.h>\n\n";
    Routine routine;
    auto finish = [&] {
        program.text += routine.Finish(declarations);
        program.byHand += routine.byHand;
        // A fresh object, so that no names, labels or open loops pass into the next routine. The
        // count must be added before.
        routine = {};
    };
    for (const Statement& statement : ReadStatements(source)) {
        if (statement.comment && routine.IsEmpty()) {
            program.text += statement.original.empty() ? "\n" : "// " + statement.original + "\n";
            continue;
        }
        routine.Translate(statement);
        if (routine.IsFinished()) finish();
    }
    // Writes a last routine whose END is missing. Mere comments do not count as one.
    if (!routine.IsEmpty()) finish();
    program.text = declarations + "\n" + program.text;
    return program;
}
