#include "montecarlo/files/inputrays.h"

#include "nucdata/element.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "platform/text.h"

#include <algorithm>
#include <cmath>

// A ray file may have semicolons between all its columns. In other lines one begins a remark.
static void ReplaceSemicolons(std::string& line)
{
    const size_t behindZ = line.find_first_not_of("0123456789", line.find_first_not_of(' '));
    if (behindZ != line.npos && line[behindZ] == ';') std::ranges::replace(line, ';', ' ');
}

std::optional<InputRay> ParseInputRay(std::string line)
{
    ReplaceSemicolons(line);
    constexpr int Needed = 13, Most = 15;
    double v[Most] = {};
    int count = 0;
    std::string word;
    for (const char* cursor = line.c_str(); cursor && count < Most; ++count) {
        word.clear();
        cursor = ScanWord(word, cursor);
        const std::optional<double> number = ReadNumber(word);
        if (!number || !std::isfinite(*number)) break;
        v[count] = *number;
    }
    if (count < Needed || v[0] < 1 || v[0] > MaxZ || v[1] < 0 || v[1] > MaxN || v[2] < 1 || v[2] > v[0])
        return std::nullopt;
    return InputRay{int(v[0]),    int(v[1]),    int(v[2]),     {v[3], v[4]},   {v[5], v[6]},
                    {v[7], v[8]}, {v[9], v[10]}, {v[11], v[12]}, {v[13], v[14]}};
}

bool InputRays::Read(const std::string& path)
{
    *this = {};
    const std::optional<std::string> text = ReadWholeFile(path);
    if (!text) return false;
    for (LineReader reader(*text); reader.Next(); ++lines) {
        if (reader.line.starts_with('!') || reader.line.starts_with(';')) ++comments;
        else if (const std::optional<InputRay> ray = ParseInputRay(reader.line)) rays.push_back(*ray);
    }
    return true;
}

const InputRay* InputRays::ReadInputRay(bool recycle)
{
    if (next == rays.size() && recycle) Rewind();
    return next < rays.size() ? &rays[next++] : nullptr;
}

int CountInputRays(const std::string& path)
{
    InputRays file;
    return file.Read(path) ? int(file.GetRays().size()) : -1;
}

std::string GetInputRaysPath()
{
    const std::string& name = Paths().monteCarloInputRaysFile;
    return name.empty() ? name : AbsolutePath(name, Paths().filesDir);
}
