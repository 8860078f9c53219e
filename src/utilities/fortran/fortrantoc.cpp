/*
 * Turns FORTRAN source into the text of a C program, one statement at a time, and counts what it
 * has to leave as comments for hand work. TranslateProgram feeds a Routine until its END;
 * Translate offers a statement to Specify, which records types and arrays, and then to Act, which
 * appends lines of C to the body. Both may refuse, by returning false or by throwing, and the
 * statement then goes into the body as a comment that still opens its block. Finish writes the
 * declarations, because types, labels jumped to and helper variables are known only when the
 * routine has ended.
 */
#include "utilities/fortran/fortrantoc.h"

#include "platform/text.h"
#include "utilities/fortran/fortranformulas.h"
#include "utilities/fortran/fortranlines.h"

#include <algorithm>
#include <optional>
#include <utility>

namespace Fortran {

namespace {

// The names in the C text that begin with a large letter or have one inside belong to the translation.
class Routine : public Formulas {
public:
    // Takes the statements in the order of the source until IsFinished. Finish then comes once,
    // since it adds to the body and to the caller's declarations.
    void Translate(const Statement& statement);
    bool IsFinished() const { return finished; }
    // Declarations that are understood write no line, so a main program without a PROGRAM
    // statement counts as empty until something reaches its body.
    bool IsEmpty() const { return body.empty() && header.empty(); }
    std::string Finish(std::string& declarations);    // those of functions go to the top of the program
    const std::map<std::string, std::string>& GetCalled() const { return called; }
    // "main" after a PROGRAM statement, empty for a main program without one.
    std::string GetName() const { return header; }
    // Statements that were refused, and variables that could not be declared.
    int byHand = 0;

private:
    // Declarations. False: there are none, or they are for the reader.
    bool Specify(const std::string& text);
    bool SetLetters(const std::string& rules);
    bool Declare(std::string list, std::optional<Type> type);
    void Open(const std::string& kind, const std::string& rest, std::optional<Type> type);
    bool SetConstants(const std::string& list);
    std::string DeclareInC(const std::string& name);

    // What is done. False: this one is for the reader.
    bool Act(const std::string& text);
    bool Assign(const std::string& left, const std::string& right);
    bool If(const std::string& text);
    bool Do(const std::string& text);
    bool Jump(const std::string& text);
    bool Print(const std::string& items);
    void EndLoop();

    // At least one step: a surplus "endif" can bring indent to 0 or below, and a negative count
    // would become a huge length.
    std::string Indent() const { return std::string(4 * std::max(indent, 1), ' '); }
    void Line(const std::string& text) { body.push_back(Indent() + text); }
    std::string GoTo(const std::string& label);
    std::string Keep(const std::string& stem, Type type);    // a new variable

    // One open DO. Its head is written plainly at first and reads the last bound anew at each
    // turn; EndLoop swaps in the careful head if that bound may have changed inside.
    struct Loop {
        std::string label;                // that ends it; "" for END DO
        // An index into body, and the length of "changed" at that moment: entries from there on
        // belong to the loop.
        size_t line = 0, changes = 0;     // where it begins
        std::vector<std::string> used;    // names in its bounds
        // Empty where the head stays as it is: for DO WHILE, for counted turns and for loops left
        // to the reader.
        std::string careful;              // its head for bounds that change
        std::string kept;                 // variable of that
    };

    // The body holds complete lines with their indentation, labels such as "L10:;" in the first
    // column. Constants and variables are whole declarations that Finish indents.
    std::vector<std::string> arguments, body, constants, variables;
    // Labels that some goto names, without leading zeros. Finish drops the others.
    std::set<std::string> targets;
    std::vector<Loop> loops;
    std::string header;
    int indent = 1, keptCount = 0;
    bool finished = false, savesAll = false;
};

// Takes the name of a type off the front of a declaration.
std::optional<Type> TakeType(std::string& text)
{
    // What follows the type stays in text: "real*8x" gives Double and leaves "x". Without a known
    // word the text is untouched. Types marked Other are recognised as declarations although C
    // gets no variable for them.
    static const struct {
        const char* word;
        Type type;
    } types[] = {{"integer", Type::Int},    {"logical", Type::Logical}, {"doubleprecision", Type::Double}, {"real", Type::Real},
                 {"character", Type::Other}, {"complex", Type::Other},   {"doublecomplex", Type::Other}};
    for (auto [word, type] : types) {
        if (!text.starts_with(word)) continue;
        text.erase(0, std::char_traits<char>::length(word));
        if (!text.starts_with("*")) return type;
        size_t end = 1;
        while (end < text.size() && IsDigit(text[end])) ++end;
        const std::string length = text.substr(1, end - 1);
        // The length may be a bracket, as in "character*(*)". If it does not close, npos + 1 is 0
        // and nothing is erased.
        if (type == Type::Other && text.starts_with("*(")) end = FindClosing(text, 1) + 1;
        text.erase(0, end);
        if (type == Type::Real && length == "8") return Type::Double;
        // "logical*1" stays Logical whatever its length, but "integer*2" becomes Other.
        if (type == Type::Logical || length == "4") return type;
        return Type::Other;
    }
    return std::nullopt;
}

// ---------------------------------------------------------------- declarations

// "real*8(a-h,o-z),integer(i-n)"
bool Routine::SetLetters(const std::string& rules)
{
    if (rules == "none") return true;
    bool understood = true;
    for (std::string rule : SplitOutside(rules, ',')) {
        // The last bracket holds the letters; one before it may be a length, as in
        // "character*(8)(a-c)".
        const size_t open = rule.rfind('(');
        if (open == std::string::npos || rule.back() != ')') return false;
        const std::string ranges = rule.substr(open + 1, rule.size() - open - 2);
        rule.resize(open);
        const std::optional<Type> type = TakeType(rule);
        if (!type || !rule.empty()) return false;
        understood &= type != Type::Other;
        for (const std::string& range : SplitOutside(ranges, ',')) {
            if (range.empty() || !IsLetter(range.front()) || !IsLetter(range.back())) return false;
            // The two ends are enough: "a-h" sets a to h, and a single "x" is both front and back.
            for (char c = range.front(); c <= range.back(); ++c) letters[c - 'a'] = *type;
        }
    }
    // These names were entered before this statement and still follow the former letters. In
    // "subroutine s(a)" with "implicit real*8(a-h,o-z)" behind it, "a" becomes Double here.
    for (auto& [name, variable] : names)    // of the head
        if (!variable.declared) variable.type = letters[name[0] - 'a'];
    return understood;
}

bool Routine::Declare(std::string list, std::optional<Type> type)
{
    // Without a type, as for DIMENSION and COMMON, a name keeps the one it has and gains just its
    // dimensions. A refused list still leaves its names recorded, so later formulas know them.
    if (list.starts_with("::")) list.erase(0, 2);
    bool understood = type != Type::Other;
    for (const std::string& item : SplitOutside(list, ',')) {
        const std::string name = LeadingName(item);
        Variable& variable = Find(name);
        if (type) variable.type = *type, variable.declared = true;
        std::string rest = item.substr(name.size());
        if (rest.starts_with("(")) {
            const size_t close = FindClosing(rest, 0);
            if (close == std::string::npos) throw NotUnderstood("a bracket is missing");
            variable.dimensions = SplitOutside(rest.substr(1, close - 1), ',');
            rest.erase(0, close + 1);
        }
        // The length may also stand behind the name, as in "real x*8". Any other rest makes the
        // variable Other, and Finish then leaves it undeclared.
        if (rest == "*8" && variable.type == Type::Real) variable.type = Type::Double;
        else if (!rest.empty() && rest != "*4") {    // "x/5/", "c*(*)"
            variable.type = Type::Other;
            understood = false;
        }
    }
    return understood;
}

void Routine::Open(const std::string& kind, const std::string& rest, std::optional<Type> type)
{
    // The rest is "name" or "name(a,b)". A function's name is entered as a variable too, because
    // its body assigns the result to it.
    const std::string name = LeadingName(rest);
    if (kind == "function") {
        Variable& value = Find(name);
        if (type) value.type = *type, value.declared = true;
        result = name;
    }
    header = kind == "program" ? "main" : CRoutineName(name);
    if (name.size() == rest.size() || kind == "program") return;
    for (const std::string& argument : SplitOutside(rest.substr(name.size() + 1, rest.rfind(')') - name.size() - 1), ',')) {
        Find(argument).argument = true;
        arguments.push_back(argument);
    }
}

bool Routine::SetConstants(const std::string& list)
{
    for (const std::string& item : SplitOutside(list, ',')) {
        const std::string name = LeadingName(item);
        if (item.substr(name.size(), 1) != "=") return false;
        const Value value = Parse(item.substr(name.size() + 1));
        Variable& constant = Find(name);
        if (value.type > Type::Double || constant.type > Type::Double) return false;
        constant.constant = true;
        // Logical and Int rank lowest, so this means whole numbers. A real value is cut as FORTRAN
        // does: 2.7 for a whole name gives 2. A text with "pow" calls a library function, which C
        // does not accept in an enumerator, so it becomes a const variable.
        const bool whole = constant.type <= Type::Int;
        const std::string text = whole && value.type > Type::Int ? "(int)(" + value.text + ")" : value.text;
        // As an enumerator it may stand in the size of an array.
        constants.push_back(whole && text.find("pow") == std::string::npos
                                ? "enum { " + CName(name) + " = " + text + " };"
                                : std::string("const ") + TypeName(constant.type) + " " + CName(name) + " = " + text + ";");
    }
    return true;
}

bool Routine::Specify(const std::string& text)
{
    auto after = [&](const char* word) { return text.substr(std::char_traits<char>::length(word)); };
    // An "=" means that this is no plain declaration but, say, an assignment to a variable called
    // "realx". PARAMETER has one as well and is therefore handled in Act.
    if (text.find('=') != std::string::npos) return false;
    if (text.starts_with("implicit")) return SetLetters(after("implicit"));
    if (text == "save") return savesAll = true;
    if (text.starts_with("save")) {
        const std::vector<std::string> saved = SplitOutside(after("save"), ',');
        for (const std::string& name : saved)
            if (name[0] != '/') Find(name).saved = true;
        return text.find('/') == std::string::npos;    // common blocks are for the reader
    }
    if (text.starts_with("external")) {
        for (const std::string& name : SplitOutside(after("external"), ',')) Find(name).routine = true;
        return true;
    }
    if (text.starts_with("intrinsic")) {    // to be passed to a routine
        // As Other it gets no variable in Finish.
        for (const std::string& name : SplitOutside(after("intrinsic"), ',')) Find(name).type = Type::Other;
        return true;
    }
    if (text.starts_with("dimension")) return Declare(after("dimension"), std::nullopt);
    if (text.starts_with("common")) {    // for the reader, but the arrays are known
        std::string list;
        bool inName = false;
        // Slashes become commas and the block name between them is dropped: "/blk/a,b(3)" gives
        // ",,a,b(3)", whose empty items are skipped below.
        for (char c : after("common")) {
            if (c == '/') inName = !inName, list += ',';
            else if (!inName) list += c;
        }
        for (const std::string& item : SplitOutside(list, ','))
            if (!item.empty()) Declare(item, std::nullopt), Find(LeadingName(item)).shared = true;
        return false;
    }
    if (text.starts_with("blockdata")) {
        header = "blockdata_" + after("blockdata");
        return false;
    }
    for (const char* kind : {"program", "subroutine", "function"})
        if (text.starts_with(kind)) return Open(kind, after(kind), std::nullopt), true;
    // A typed function comes this way: "real*8functionf(x)" loses its type and leaves
    // "functionf(x)".
    std::string rest = text;
    const std::optional<Type> type = TakeType(rest);
    if (!type) return false;
    if (!rest.starts_with("function")) return Declare(rest, type);
    Open("function", rest.substr(8), type);
    return type != Type::Other;
}

// ---------------------------------------------------------------- statements

std::string Routine::GoTo(const std::string& label)
{
    if (!IsNumber(label)) throw NotUnderstood("a label is expected");
    // Nine digits fit into a long. The way through a number drops leading zeros, so "goto 0010"
    // meets the "L10" that Translate writes.
    const std::string number = std::to_string(std::stol(label.substr(0, 9)));
    targets.insert(number);
    return "goto L" + number + ";";
}

std::string Routine::Keep(const std::string& stem, Type type)
{
    // The counter is shared by all stems, and names from the source are in small letters, so
    // "Last1" or "Step2" meets no other variable.
    const std::string name = stem + std::to_string(++keptCount);
    variables.push_back(std::string(TypeName(type)) + " " + name + ";");
    return name;
}

bool Routine::Print(const std::string& items)
{
    std::string format, list;
    for (const std::string& item : SplitOutside(items, ',')) {
        const Value value = Parse(item);
        // Indexed by Type, so the order here must follow that enum. Other is turned away before
        // the lookup.
        static const char* const formats[] = {"%c", "%d", "%.9g", "%.17g", "%s"};    // every digit that the number has
        if (value.type > Type::Text) return false;
        format += (format.empty() ? "" : " ") + std::string(formats[int(value.type)]);
        list += ", " + (value.type == Type::Logical ? "(" + value.text + ") ? 'T' : 'F'" : value.text);
    }
    Line("printf(\"" + format + "\\n\"" + list + ");");
    return true;
}

// To one of several labels.
bool Routine::Jump(const std::string& text)
{
    // Calls in the value must not be made anew for each label.
    const auto once = [this](const Value& value) {
        // Without a bracket there is no call in the text, and it can be repeated as it stands.
        if (value.text.find("(") == std::string::npos) return value.text;
        const std::string kept = Keep("Value", value.type);
        Line(kept + " = " + value.text + ";");
        return kept;
    };
    // "goto(10,20),k" becomes "if (k == 1) goto L10;" and "if (k == 2) goto L20;". Any other k
    // passes both tests and runs on to the next statement, as FORTRAN wants it.
    if (text.starts_with("goto(")) {    // by the value of a whole number
        const size_t end = FindClosing(text, 4);
        if (end == std::string::npos || end + 1 == text.size()) return false;
        const auto labels = SplitOutside(text.substr(5, end - 5), ',');
        const Value selector = ParseNumber(text.substr(end + (text[end + 1] == ',' ? 2 : 1)));
        if (selector.type != Type::Int) return false;
        const std::string number = once(selector);
        for (size_t i = 0; i < labels.size(); ++i) Line("if (" + number + " == " + std::to_string(i + 1) + ") " + GoTo(labels[i]));
        return true;
    }
    // below, at and above zero
    const size_t end = FindClosing(text, 2);
    // If has already made sure that the bracket closes, so end is a real position here.
    const auto labels = SplitOutside(text.substr(end + 1), ',');
    if (labels.size() != 3) return false;
    const std::string number = once(ParseNumber(text.substr(3, end - 3)));
    const char* const tests[] = {" < 0", " == 0", " > 0"};
    for (size_t i = 0; i < 3; ++i) Line("if (" + number + tests[i] + ") " + GoTo(labels[i]));
    return true;
}

bool Routine::If(const std::string& text)
{
    const size_t end = FindClosing(text, 2);
    if (end == std::string::npos || end + 1 == text.size()) return false;
    const std::string rest = text.substr(end + 1);
    // Labels behind the bracket, as in "if(x)10,20,30": the bracket then holds a number, so this
    // must be decided before ParseLogical sees it.
    if (IsDigit(rest[0])) return Jump(text);
    const std::string condition = ParseLogical(text.substr(3, end - 3)).text;
    if (rest == "then") {
        Line("if (" + condition + ") {");
        ++indent;
        return true;
    }
    // The C "if" guards one line, so the inner statement must yield exactly one.
    // "if(l)goto(10,20),k" yields two and "if(l)continue" none; both are refused and their lines
    // taken back.
    const size_t before = body.size();
    if (!Act(rest) || body.size() != before + 1) {
        body.resize(before);
        return false;
    }
    body.back() = Indent() + "if (" + condition + ") " + Trim(body.back());
    return true;
}

// The bounds count as they are when the loop begins.
bool Routine::Do(const std::string& text)
{
    if (text.starts_with("dowhile(")) {
        Line("while (" + ParseLogical(text.substr(8, text.size() - 9)).text + ") {");
        loops.push_back({"", body.size() - 1, changed.size(), {}, "", ""});
        ++indent;
        return true;
    }
    // From "do10i=1,n" come the label "10", the counter "i" and the range "1" and "n". A comma may
    // follow the label.
    size_t i = 2;
    while (i < text.size() && IsDigit(text[i])) ++i;
    const std::string label = text.substr(2, i - 2);
    if (i < text.size() && text[i] == ',') ++i;
    const size_t equal = text.find('=', i);
    if (equal == std::string::npos) return false;
    const auto range = SplitOutside(text.substr(equal + 1), ',');
    if (range.size() < 2 || range.size() > 3) return false;
    const std::string name = text.substr(i, equal - i);
    const Value counter = ParseNumber(name);
    // The counter must be a plain variable; an array element is refused.
    if (!counter.place || LeadingName(name) != name) return false;
    const bool whole = counter.type == Type::Int;
    std::vector<std::string> bounds;
    for (const std::string& bound : range) {
        const Value value = ParseNumber(bound);
        bounds.push_back(whole && value.type != Type::Int ? "(int)(" + value.text + ")" : value.text);
    }
    const std::string i_ = counter.text, &first = bounds[0], &last = bounds[1], step = bounds.size() > 2 ? bounds[2] : "1";
    const std::string size = step[0] == '-' ? step.substr(1) : step;

    // The length of "changed" is noted before the counter is added, so the counter counts as
    // changed within its own loop. A bound that names it, as in "do i=1,i", thus gets the careful
    // head.
    Loop loop{label, body.size(), changed.size(), ListNames(range[1]), "", ""};
    changed.push_back(name);
    // With a step written as a number its sign is known, and so is the comparison. "do i=1,n"
    // gives "for (i = 1; i <= n; i += 1) {", and carefully "for (Last1 = n, i = 1; i <= Last1; i
    // += 1) {". The bound is taken before the counter is set, since it may depend on the counter's
    // old value.
    if (whole && IsNumber(size) && size != "0") {
        const std::string compare = step[0] == '-' ? " >= " : " <= ", next = "; " + i_ + " += " + step + ") {";
        loop.kept = "Last" + std::to_string(++keptCount);
        loop.careful = "for (" + loop.kept + " = " + last + ", " + i_ + " = " + first + "; " + i_ + compare + loop.kept + next;
        // The counter is among the changes, so naming it here forces the careful head and the
        // bound is worked out once.
        if (last.find('(') != std::string::npos) loop.used.push_back(name);    // a function or an element
        Line("for (" + i_ + " = " + first + "; " + i_ + compare + last + next);
    } else {    // the number of turns, as the language defines it
        // From 1 to 10 by 3 this makes (10 - 1 + 3) / 3 = 4 turns, with 1, 4, 7 and 10. A negative
        // step works too: from 10 to 1 by -3 it is (1 - 10 - 3) / -3 = 4. A result of zero or less
        // means no turn.
        const std::string end = Keep("Last", counter.type), by = Keep("Step", counter.type), left = Keep("Turns", Type::Int);
        Line(end + " = " + last + ", " + by + " = " + step + ", " + i_ + " = " + first + ";");
        Line("for (" + left + " = (int)((" + end + " - " + i_ + " + " + by + ") / " + by + "); " + left + " > 0; --" + left + ", " +
             i_ + " += " + by + ") {");
    }
    loops.push_back(loop);
    ++indent;
    return true;
}

void Routine::EndLoop()
{
    // Serves END DO and the label that ends a loop. Nested loops may share one label; Translate
    // then calls this once for each of them.
    if (loops.empty()) throw NotUnderstood("no loop is open");
    const Loop loop = loops.back();
    loops.pop_back();
    // Must come before the head is replaced, because the head stands one step further out than the
    // lines inside.
    --indent;
    const auto isChanged = [&](const std::string& name) {
        // An empty entry stands for a statement that was left to the reader and counts as a change
        // of every name. Changes in inner loops are found too, since their entries lie behind this
        // loop's start.
        return std::find_if(changed.begin() + loop.changes, changed.end(),
                            [&](const std::string& one) { return one == name || one.empty(); }) != changed.end();
    };
    if (!loop.careful.empty() && std::ranges::any_of(loop.used, isChanged)) {
        body[loop.line] = Indent() + loop.careful;
        // Declared here, because the plain head does not use it. The numbers of kept variables may
        // therefore have gaps.
        variables.push_back("int " + loop.kept + ";");
    }
    Line("}");
}

bool Routine::Assign(const std::string& left, const std::string& right)
{
    const Value place = Parse(left), value = Parse(right);
    // C converts between the number types by itself, but a logical goes with a logical alone, and
    // text or Other is refused.
    if (!place.place || value.type > Type::Double || (place.type == Type::Logical) != (value.type == Type::Logical)) return false;
    Line(place.text + " = " + value.text + ";");
    // An element counts under the name of its array: "a(3)=1" notes "a".
    changed.push_back(LeadingName(left));
    return true;
}

bool Routine::Act(const std::string& text)
{
    auto after = [&](const char* word) { return text.substr(std::char_traits<char>::length(word)); };
    auto begins = [&](const char* word) { return text.starts_with(word); };

    // Words are not reserved: what matters is an "=" behind a name or an element, and no "," behind that.
    const std::string name = LeadingName(text);
    // "do10i=1.5" sets a variable called do10i, while "do10i=1,5" has a comma outside brackets and
    // goes on to Do. In the same way "if(3)=x" sets an element of an array.
    size_t equal = name.size();
    if (equal < text.size() && text[equal] == '(') equal = FindClosing(text, equal) + 1;    // 0 without one
    // PARAMETER without brackets, as in "parametern=5", looks like an assignment but is left to
    // the reader.
    if (!name.empty() && equal > 0 && text.compare(equal, 1, "=") == 0 && SplitOutside(text.substr(equal + 1), ',').size() == 1)
        return !begins("parameter") && Assign(text.substr(0, equal), text.substr(equal + 1));

    if (begins("if(")) return If(text);
    if (begins("elseif(")) {
        const size_t end = FindClosing(text, 6);
        if (end == std::string::npos || text.substr(end + 1) != "then") return false;
        const std::string condition = ParseLogical(text.substr(7, end - 7)).text;
        --indent;
        Line("} else if (" + condition + ") {");
        ++indent;
        return true;
    }
    if (text == "else" || text == "endif") {
        --indent;
        Line(text == "else" ? "} else {" : "}");
        if (text == "else") ++indent;
        return true;
    }
    if (text == "enddo") return EndLoop(), true;
    if (begins("do")) return Do(text);
    if (text == "continue") return true;
    // Has to be asked before the plain "goto", which begins with the same letters.
    if (begins("goto(")) return Jump(text);
    if (begins("goto")) return Line(GoTo(after("goto"))), true;
    if (begins("call")) {
        const std::string call = after("call"), routine = LeadingName(call);
        // Nothing may follow the closing bracket. A missing one gives npos + 1 = 0, which differs
        // from the size, so it is refused as well.
        if (call.size() > routine.size() && FindClosing(call, routine.size()) + 1 != call.size()) return false;
        const std::string list = call.size() > routine.size() ? call.substr(routine.size() + 1, call.size() - routine.size() - 2) : "";
        Line(Call(routine, list, "void") + ";");
        return true;
    }
    if (text == "return" || begins("stop")) {
        // STOP ends the program from wherever it stands. RETURN in a function hands over the
        // variable that Finish declares with an underscore behind the function's name.
        Line(begins("stop")   ? "exit(0);"
             : result.empty() ? header.empty() || header == "main" ? "return 0;" : "return;"
                              : "return " + CName(result) + "_;");
        return true;
    }
    if (text == "print*") return Print("");
    for (const char* word : {"print*,", "write(*,*)", "write(6,*)"})
        if (begins(word)) return Print(after(word));
    if (begins("parameter(") && text.back() == ')') return SetConstants(text.substr(10, text.size() - 11));
    return false;
}

void Routine::Translate(const Statement& statement)
{
    // Comments ahead of a routine are written by TranslateProgram; those within it keep their
    // place between the lines of the body.
    if (statement.comment) {
        if (!IsEmpty()) body.push_back(statement.original.empty() ? "" : Indent() + "// " + statement.original);
        return;
    }
    const std::string& text = statement.text;
    const std::string label = statement.label ? std::to_string(statement.label) : "";
    // The ";" is an empty statement, so the label may stand right before a "}". It is written
    // before the size of the body is noted and so survives a refusal of its statement.
    if (!label.empty()) body.push_back("L" + label + ":;");
    if (text == "end" || text.starts_with("endprogram") || text.starts_with("endsubroutine") || text.starts_with("endfunction")) {
        finished = true;
        return;
    }

    const size_t before = body.size();
    const int outer = indent;
    bool done = false;
    try {
        // A formula that threw may have left it above zero.
        depth = 0;
        constexpr size_t longest = 2000;    // the language has 20 lines for a statement
        // Specify goes first, since "doubleprecisionx" would look like a DO to Act.
        done = text.size() <= longest && (Specify(text) || Act(text));
    } catch (const std::exception&) {    // not understood, or cut off
    }
    if (!done) {
        ++byHand;
        changed.emplace_back();    // whatever it may set
        // Drops the lines written before the refusal. What was learned about names stays.
        body.resize(before);
        indent = outer;
        std::string original = statement.original;
        for (size_t end; (end = original.find("*/")) != std::string::npos;) original.insert(end + 1, " ");
        // Its block stays one.
        const bool opensIf = text.starts_with("if(") && text.ends_with(")then"), isElse = text.starts_with("elseif(");
        // The brace keeps the blocks matched, because the "endif", "enddo" or label that comes
        // later writes its "}" regardless. "double" begins a declaration, not a loop.
        const bool opensLoop = text.starts_with("do") && !text.starts_with("double");
        Line((isElse ? "} " : "") + ("/* by hand: " + original + " */") + (opensIf || opensLoop || isElse ? " {" : ""));
        if (opensLoop) {
            // In "do10i=1,n" the digits end at position 4, which gives the label "10". Without
            // digits it is "" and the loop waits for END DO.
            const size_t digits = text.find_first_not_of("0123456789", 2);
            loops.push_back({text.substr(2, digits == std::string::npos ? digits : digits - 2), before, changed.size(), {}, "", ""});
        }
        if (opensIf || opensLoop) ++indent;
    }
    while (!label.empty() && !loops.empty() && loops.back().label == label) EndLoop();
}

// ---------------------------------------------------------------- the routine in C

std::string Routine::DeclareInC(const std::string& name)
{
    // The dimensions are written in reverse: FORTRAN lets the first index run fastest, C the last.
    // So a(3,5) gets its lengths as [5][3] and the elements keep their order in memory.
    const Variable variable = Find(name);
    std::string text = std::string(TypeName(variable.type)) + " " + CName(name);
    for (size_t i = variable.dimensions.size(); i-- > 0;) text += "[" + Bound(name, i, true) + "]";
    // Old codes count on what large arrays keep from call to call, and on zeros at the start.
    const bool stays = savesAll || variable.saved || !variable.dimensions.empty();
    // C wants constant lengths for a static array. A text that mentions "Size" is taken to have a
    // length worked out at run time and goes without "static".
    return (stays && text.find("Size") == std::string::npos ? "static " : "") + text + ";";
}

std::string Routine::Finish(std::string& declarations)
{
    std::string parameters;
    // FORTRAN routines can change what they are passed, hence pointers.
    for (const std::string& name : arguments)
        parameters += (parameters.empty() ? "" : ", ") + std::string(TypeName(Find(name).type)) + " *" + CName(name);
    std::string text = "int main(void)";
    if (!header.empty() && header != "main") {
        text = std::string(result.empty() ? "void" : TypeName(Find(result).type)) + " " + header + "(" +
               (parameters.empty() ? "void" : parameters) + ")";
        // With prototypes at the top the routines may call each other in whatever order they
        // stand.
        declarations += text + ";\n";
    }
    text += "\n{\n";
    // Made before the constants and bounds are printed but placed behind them, because array
    // lengths may name either.
    std::vector<std::string> locals;
    // Walks a copy, so that a name added to the list meanwhile cannot upset the loop.
    for (const std::string& name : std::vector<std::string>(order)) {
        const Variable variable = Find(name);
        // Arguments stand in the parameter list, constants have their own lines, and the result is
        // declared below.
        if (variable.argument || variable.constant || variable.routine || variable.type > Type::Double || name == result) continue;
        try {
            locals.push_back(DeclareInC(name));
        } catch (const NotUnderstood&) {
            ++byHand;
            locals.push_back("/* by hand: " + name + " */");
        }
    }
    for (const std::string& constant : constants) text += "    " + constant + "\n";
    for (const auto& [name, value] : bounds) text += "    const int " + name + " = " + value + ";\n";
    for (const std::string& local : locals) text += "    " + local + "\n";
    for (const std::string& variable : variables) text += "    " + variable + "\n";
    // The value of a function is a variable of its name.
    if (!result.empty()) {
        // The underscore keeps it apart from the function itself, and the 0 gives a defined value
        // where nothing is assigned.
        text += "    " + std::string(TypeName(Find(result).type)) + " " + CName(result) + "_ = 0;\n";
        const std::string last = "    return " + CName(result) + "_;";
        if (body.empty() || body.back() != last) body.push_back(last);
    }
    for (const std::string& line : body) {
        // From "L10:;" this takes "10". It has to wait until here, since a goto further down may
        // still name the label.
        if (line.starts_with("L") && line.ends_with(":;") && !targets.count(line.substr(1, line.size() - 3))) continue;
        text += line + "\n";
    }
    return text + "}\n";
}

TranslatedProgram TranslateProgram(const std::string& source)
{
    TranslatedProgram program;
    std::string declarations = "#include <math.h>\n#include <stdio.h>\n#include <stdlib.h>\n\n";
    // A routine called from several places keeps the type that was found first.
    std::map<std::string, std::string> called;
    std::set<std::string> here;
    Routine routine;
    auto finish = [&] {
        program.text += routine.Finish(declarations);
        program.byHand += routine.byHand;
        called.insert(routine.GetCalled().begin(), routine.GetCalled().end());
        here.insert(routine.GetName());
        // Names, letters of IMPLICIT and numbers of kept variables hold for one routine, so the
        // next one starts afresh.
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
    // The source may break off without an END.
    if (!routine.IsEmpty()) finish();
    for (const auto& [name, type] : called)
        if (!here.count(name)) declarations += type + " " + name + "();    // of another file\n";
    // Empty brackets leave the parameters open in C before C23; nothing is known of them here but
    // the calls.
    program.text = declarations + "\n" + program.text;
    return program;
}

}  // namespace

}  // namespace Fortran

TranslatedProgram FortranToC(const std::string& source) { return Fortran::TranslateProgram(source); }
