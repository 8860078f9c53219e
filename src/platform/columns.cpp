/*
 * Cuts a line after whole UTF-8 characters and pads the columns still missing: column 5 in "abc"
 * adds two blanks.
 */
#include "platform/columns.h"

void PutAtColumn(std::string& line, int column, const std::string& text)
{
    const auto continuesCharacter = [](char byte) { return (byte & 0xC0) == 0x80; };    // in UTF-8
    size_t end = 0;
    for (; end < line.size() && column > 0; --column)
        do ++end;
        while (end < line.size() && continuesCharacter(line[end]));
    line = line.substr(0, end) + std::string(column, ' ') + text;
}
