/*
 * Reads data tables into rows keyed by column name and gives the tools their common ways to split
 * text, write files and give up. Failures to read or write end the program through Fail, so
 * callers need no checks of their own.
 */
#pragma once

#include "platform/files.h"
#include "platform/text.h"

#include <cstdio>
#include <cstdlib>
#include <map>
#include <string>
#include <vector>

// The tables of data/: tab-separated, one header line, "#" begins a comment.

using Row = std::map<std::string, std::string>;    // by column name; an empty cell has no value

[[noreturn]] inline void Fail(const std::string& what)
{
    std::fprintf(stderr, "%s\n", what.c_str());
    std::exit(1);
}

inline std::vector<std::string> Split(const std::string& text, char separator)
{
    std::vector<std::string> parts;
    // Empty parts are kept, so columns do not shift: "a;;b" gives three parts, and an empty text
    // gives one empty part.
    for (size_t start = 0; start <= text.size();) {
        const size_t end = std::min(text.find(separator, start), text.size());
        parts.push_back(text.substr(start, end - start));
        start = end + 1;
    }
    return parts;
}

inline std::vector<Row> ReadTable(const std::string& path)
{
    const std::optional<std::string> text = ReadTextFile(path);
    if (!text) Fail("cannot read " + path);
    std::vector<std::string> header;
    std::vector<Row> rows;
    for (const std::string& line : Split(*text, '\n')) {
        if (line.empty() || line[0] == '#') continue;
        const std::vector<std::string> cells = Split(line, '\t');
        if (header.empty()) {
            header = cells;
            continue;
        }
        Row row;
        // A short line is filled up with empty cells, so at() finds every column of the header;
        // cells beyond the header are dropped.
        for (size_t i = 0; i < header.size(); ++i) row[header[i]] = i < cells.size() ? cells[i] : "";
        rows.push_back(std::move(row));
    }
    if (rows.empty()) Fail("no rows in " + path);
    return rows;
}

inline int Int(const std::string& cell) { return ReadInteger(cell).value_or(0); }

inline void WriteFile(const std::string& path, const std::string& text)
{
    if (!WriteWholeFile(path, text)) Fail("cannot write " + path);
}
