/*
 * Holds a whole dBase table in memory and rewrites the whole file at each change. d_open checks
 * the file, drops deleted records and builds an index from the integers in the first field.
 * d_getrec copies a record into the buffer, d_putfld edits it there, and d_putrec stores it.
 * Changes to the records of an open table go through Exchange, which writes the file first and
 * then renews index, current record and buffer. Records and fields count from 1.
 */
#include "platform/dbase.h"

#include <unistd.h>

#include <algorithm>
#include <filesystem>
#include <numeric>

#include "platform/date.h"
#include "platform/files.h"
#include "platform/novalue.h"
#include "platform/text.h"

// The file: a header of 32 bytes, 32 bytes for each field, the byte 13; then the records, each with a leading blank or,
// when deleted, "*"; then the byte 26. Numbers are stored low byte first.

namespace {

constexpr int HeaderLength = 32, FieldLength = 32;

unsigned ReadBytes(const std::string& content, size_t position, int bytes)
{
    unsigned value = 0;
    for (int i = bytes; i-- > 0;) {
        // Without the cast a byte above 127 could turn negative and fill the higher bits.
        value = value << 8 | (unsigned char)content[position + i];
    }
    return value;
}

void WriteBytes(std::string& content, size_t position, int bytes, unsigned value)
{
    for (int i = 0; i < bytes; ++i, value >>= 8) {
        content[position + i] = char(value & 0xFF);
    }
}

// The result is a view into the record, valid only while that text stays unchanged; a wrong field
// number or an empty record gives an empty view.
std::string_view RawField(const DBF& file, std::string_view record, int field)
{
    if (field < 1 || field > file.FieldCount() || record.empty()) {
        return {};
    }
    const DBF::Field& place = file.fields[field - 1];
    return record.substr(place.offset, place.width);
}

std::string_view RawRecord(const DBF& file, int record)
{
    if (record < 1 || record > file.count) {
        return {};
    }
    return std::string_view(file.records).substr(size_t(record - 1) * file.recordLength, file.recordLength);
}

void PlaceFields(DBF& file)
{
    // Byte 0 is the deletion mark, so widths 5 and 10 give offsets 1 and 6 and a record length of
    // 16.
    file.recordLength = 1;
    for (DBF::Field& field : file.fields) {
        field.offset = file.recordLength;
        file.recordLength += field.width;
    }
}

// Must follow each change of file.records, since count, keys and isSorted all derive from it. A
// first field that gives no integer gets the key -1.
void MakeIndex(DBF& file)
{
    file.count = int(file.records.size() / file.recordLength);
    file.keys.resize(file.count);
    for (int i = 0; i < file.count; ++i) {
        file.keys[i] = ReadInteger(RawField(file, RawRecord(file, i + 1), 1)).value_or(-1);
    }
    file.isSorted = std::is_sorted(file.keys.begin(), file.keys.end());
}

std::string FileContent(const DBF& file)
{
    const size_t headerLength = HeaderLength + FieldLength * file.fields.size() + 1;
    std::string content(headerLength, '\0');
    const DateDMY today = DateDMY::Today();
    content[0] = 3;
    content[1] = char(today.year - 1900);
    content[2] = char(today.month);
    content[3] = char(today.day);
    // Counted from the records themselves, because file.count is still the old one when Exchange
    // calls this and is not set in d_create.
    WriteBytes(content, 4, 4, unsigned(file.records.size() / file.recordLength));
    WriteBytes(content, 8, 2, unsigned(headerLength));
    WriteBytes(content, 10, 2, unsigned(file.recordLength));
    for (size_t i = 0; i < file.fields.size(); ++i) {
        const DBF::Field& field = file.fields[i];
        const size_t place = HeaderLength + FieldLength * i;
        // Replaces as many bytes as it inserts, at most 10, so the header keeps its length and the
        // eleventh byte stays 0 to end the name.
        content.replace(place, std::min<size_t>(field.name.size(), 10), field.name, 0, 10);
        content[place + 11] = field.type;
        content[place + 16] = char(field.width);
        content[place + 17] = char(field.decimals);
    }
    content[headerLength - 1] = 13;
    return content + file.records + char(26);
}

// The new records take the place of the old ones in the file and then in memory; the record named or, behind the end,
// the last one becomes current.
bool Exchange(DBF& file, std::string records, int current)
{
    if (!file.isOpen || file.mode != 2) {
        return false;
    }
    // FileContent reads file.records, so the new records go in before writing; when that fails,
    // the second swap brings the old ones back.
    std::swap(file.records, records);
    if (!WriteWholeFile(file.path, FileContent(file))) {
        std::swap(file.records, records);
        return false;
    }
    MakeIndex(file);
    // The inner max keeps the range valid for an empty table, where d_getrec then changes nothing.
    d_getrec(file, std::clamp(current, 1, std::max(file.count, 1)));
    return true;
}

// Puts numbers at the right and other text at the left: "42" in width 5 becomes three blanks and
// 42 for type N. The cell always fills its width, so the offsets behind it hold.
void SetField(DBF& file, std::string& record, int field, const std::string& text)
{
    const DBF::Field& place = file.fields[field - 1];
    std::string cell = text.substr(0, place.width);
    cell.insert(place.type == 'N' ? 0 : cell.size(), place.width - cell.size(), ' ');
    record.replace(place.offset, place.width, cell);
}

}  // namespace

int d_open(DBF& file)
{
    const std::string path = file.path;
    // Clears all but the path, so a failed opening leaves nothing of an earlier table.
    file = {};
    file.path = path;

    const std::optional<std::string> content = ReadWholeFile(path);
    if (!content) {
        return -1;
    }
    // Only the low three bits must be 3, so a first byte of 0x83 passes as well.
    if (content->size() < HeaderLength || ((*content)[0] & 7) != 3) {
        return -2;
    }
    const size_t headerLength = ReadBytes(*content, 8, 2);
    const size_t count = ReadBytes(*content, 4, 4);
    if (headerLength > content->size()) {
        return -3;
    }
    for (size_t place = HeaderLength; place + FieldLength < headerLength && (*content)[place] != 13;
         place += FieldLength) {
        DBF::Field field;
        // Through c_str the name ends at its first zero byte.
        field.name = content->substr(place, 11).c_str();
        field.type = (*content)[place + 11];
        field.width = (unsigned char)(*content)[place + 16];
        field.decimals = (unsigned char)(*content)[place + 17];
        file.fields.push_back(field);
    }
    if (file.fields.empty()) {
        return -4;
    }
    PlaceFields(file);
    const size_t recordLength = size_t(file.recordLength);
    // The header's record length must equal the sum of the widths plus 1. Dividing the remaining
    // size, which the check above keeps from wrapping, ensures that all records counted are really
    // there.
    if (ReadBytes(*content, 10, 2) != recordLength || count > (content->size() - headerLength) / recordLength) {
        return -3;
    }

    file.records.reserve(count * recordLength);
    for (size_t i = 0; i < count; ++i) {
        const size_t place = headerLength + i * recordLength;
        // Records behind a deleted one move up in number, and the next rewriting removes the
        // deleted one from the file too.
        if ((*content)[place] != '*') {
            file.records.append(*content, place, recordLength);
        }
    }
    MakeIndex(file);
    const std::string folder = std::filesystem::path(path).parent_path().string();
    // Mode 2, which Exchange demands, needs write access to both the file and its folder.
    const bool writable = access(path.c_str(), W_OK) == 0 && access(folder.empty() ? "." : folder.c_str(), W_OK) == 0;
    file.mode = writable ? 2 : 1;
    file.isOpen = true;
    d_getrec(file, 1);
    return 0;
}

void d_close(DBF& file)
{
    const std::string path = file.path;
    file = {};
    file.path = path;
}

// Overwrites the buffer, so edits not yet stored by d_putrec are lost. A wrong number changes
// nothing.
int d_getrec(DBF& file, int record)
{
    if (record < 1 || record > file.count) {
        return -1;
    }
    file.current = record;
    file.buffer = RawRecord(file, record);
    return 0;
}

// Reads the buffer and so sees edits of d_putfld at once, unlike d_getnum and d_gettext, which
// read the stored records.
std::string d_getfld(const DBF& file, int field) { return Trim(RawField(file, file.buffer, field)); }

// Returns the first record with the key or, with above, the one with the next larger key; 0 when
// there is none. In unsorted keys 5, 9, 7 a search for 6 with above takes record 2 first, then the
// closer 3.
int d_find(const DBF& file, int key, bool above)
{
    if (!file.isSorted) {
        int best = 0;
        for (int i = 0; i < file.count; ++i) {
            const int candidate = file.keys[i];
            if (candidate == key || (above && candidate > key && (best == 0 || candidate < file.keys[best - 1]))) {
                best = i + 1;
                if (candidate == key) {
                    break;
                }
            }
        }
        return best;
    }
    const auto place = std::lower_bound(file.keys.begin(), file.keys.end(), key);
    return place == file.keys.end() || (!above && *place != key) ? 0 : int(place - file.keys.begin()) + 1;
}

double d_getnum(const DBF& file, int record, int field)
{
    return ReadNumber(RawField(file, RawRecord(file, record), field)).value_or(NoValue);
}

std::string d_gettext(const DBF& file, int record, int field)
{
    return Trim(RawField(file, RawRecord(file, record), field));
}

// Changes only the buffer. A result of 1 means that the text was stored but cut to the width.
int d_putfld(DBF& file, int field, const std::string& text)
{
    if (field < 1 || field > file.FieldCount() || file.buffer.empty()) {
        return -1;
    }
    SetField(file, file.buffer, field, text);
    return text.size() > size_t(file.fields[field - 1].width) ? 1 : 0;
}

int d_putrec(DBF& file, int record)
{
    if (record < 1 || record > file.count) {
        return -1;
    }
    // Works on a copy, so a refused or failed Exchange leaves the table as it was.
    std::string records = file.records;
    records.replace(size_t(record - 1) * file.recordLength, file.recordLength, file.buffer);
    return Exchange(file, std::move(records), record) ? 0 : -2;
}

int d_addrec(DBF& file)
{
    // The blank record becomes current and fills the buffer, ready for d_putfld and d_putrec.
    return Exchange(file, file.records + std::string(file.recordLength, ' '), file.count + 1) ? 0 : -2;
}

void d_blank(DBF& file) { file.buffer.assign(file.recordLength, ' '); }

int d_delrec(DBF& file)
{
    if (!file.isOpen) {
        return -4;
    }
    if (file.mode != 2) {
        return -1;
    }
    std::string records = file.records;
    if (file.current >= 1 && file.current <= file.count) {
        // Takes the bytes out instead of marking them. With record 2 of 3 deleted, the old third
        // becomes record 2 and is current.
        records.erase(size_t(file.current - 1) * file.recordLength, file.recordLength);
    }
    return Exchange(file, std::move(records), file.current) ? 0 : -3;
}

int d_copy(DBF& file)
{
    std::string records;
    for (int i = 0; i < file.count; ++i) {
        // Leaves out records with negative keys, among them those that MakeIndex gave -1.
        if (file.keys[i] >= 0) {
            records += RawRecord(file, i + 1);
        }
    }
    return Exchange(file, std::move(records), file.current) ? 0 : -2;
}

int d_sorting(DBF& file)
{
    std::vector<int> order(file.count);
    std::iota(order.begin(), order.end(), 0);
    // A stable sort keeps records with equal keys in their order.
    std::stable_sort(order.begin(), order.end(), [&](int a, int b) { return file.keys[a] < file.keys[b]; });
    std::string records;
    records.reserve(file.records.size());
    for (const int i : order) {
        records += RawRecord(file, i + 1);
    }
    // Follows the current record to its new place: keys 30, 10, 20 give the order 1, 2, 0, so
    // record 1 becomes record 3.
    const int current = int(std::find(order.begin(), order.end(), file.current - 1) - order.begin()) + 1;
    return Exchange(file, std::move(records), current) ? 0 : -2;
}

int d_stat(const DBF& file, const std::string& listing)
{
    if (!file.isOpen) {
        return -4;
    }
    std::string text = "Database: " + file.path + "\n" + Format("Records:  %d\nFields:   %d\n\n", file.count, file.FieldCount());
    text += "  #  name        type  width  decimals\n";
    for (int i = 0; i < file.FieldCount(); ++i) {
        const DBF::Field& field = file.fields[i];
        AppendFormat(text, "%3d  %-10s  %c     %5d  %8d\n", i + 1, field.name.c_str(), field.type, field.width, field.decimals);
    }
    return WriteWholeFile(listing, text) ? 0 : -1;
}

bool d_create(const std::string& path, std::vector<DBF::Field> fields, const std::vector<std::vector<std::string>>& rows)
{
    DBF file;
    file.fields = std::move(fields);
    PlaceFields(file);
    for (const std::vector<std::string>& row : rows) {
        std::string record(file.recordLength, ' ');
        for (size_t i = 0; i < row.size(); ++i) {
            // Text that is too long fails the whole creation before anything is written, whereas
            // d_putfld cuts it. A row may be shorter than the field list, leaving blanks, but not
            // longer.
            if (row[i].size() > size_t(file.fields[i].width)) {
                return false;
            }
            SetField(file, record, int(i) + 1, row[i]);
        }
        file.records += record;
    }
    return WriteWholeFile(path, FileContent(file));
}
