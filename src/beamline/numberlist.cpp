#include "beamline/numberlist.h"

#include "platform/files.h"
#include "platform/paths.h"

bool NumberFile::Open(const std::string& name)
{
    const std::string path = AbsolutePath(name, Paths().userDir + "calibrations");
    fileName = ExtractFileName(path, true);
    const std::optional<std::string> text = ReadTextFile(path);
    if (text) in.str(*text);
    return text.has_value();
}

int NumberFile::Next(double* numbers, int most)
{
    ++lineNumber;
    return std::getline(in, line) ? ScanNumbers(line, numbers, most) : -1;
}

int NumberFile::CountWords() const
{
    int count = 0;
    for (const char* cursor = line.c_str(); cursor;) {
        std::string word;
        cursor = ScanWord(word, cursor);
        count += !word.empty();
    }
    return count;
}

std::string NumberFile::Complain(const std::string& what) const
{
    return Format("%s, line %d: ", fileName.c_str(), lineNumber) + what;
}
