#pragma once

#include <string>
#include <vector>

// dBase files with the nuclide and isomer data. A file is read once, look-ups work on the copy in memory; only edits
// touch the file, and an interrupted one leaves it as it was. Records and fields are numbered from 1; the records are
// sorted by the number in field 1, their key.
//
//     DBF isotopes;
//     isotopes.path = Paths().programBinDir + "/kova2013.dbf";
//     if (int code = d_open(isotopes)) ...
//     if (int record = d_find(isotopes, 82126)) double mass = d_getnum(isotopes, record, 5);

struct DBF {
    struct Field {
        std::string name;
        char type = 'C';          // C text, N number
        int width = 0, decimals = 0;
        int offset = 0;           // in the record, behind the deletion mark
    };

    std::string path;             // set before opening
    bool isOpen = false;
    int mode = 0;                 // 1 readable, 2 writable too
    int current = 0;              // record number
    int count = 0;                // records
    std::vector<Field> fields;

    int FieldCount() const { return int(fields.size()); }

    // Of the functions below.
    int recordLength = 0;
    std::string records;          // all of them, one behind the other
    std::string buffer;           // the record in work
    std::vector<int> keys;        // field 1 of every record as a number, -1 without one
    bool isSorted = false;
};

// 0, or -1 no file, -2 not a dBase file, -3 its size does not fit its header, -4 without fields.
int d_open(DBF& file);
void d_close(DBF& file);

// Makes the record current and copies it to the buffer. 0, or -1: no such record.
int d_getrec(DBF& file, int record);
// Text of a field of the buffer, without blanks around it.
std::string d_getfld(const DBF& file, int field);

// First record with this key or, with above, with the next higher one; 0 when there is none. Needs no current record.
int d_find(const DBF& file, int key, bool above = false);
// A field of any record as a number; NoValue for "*", "Absent!" and other texts.
double d_getnum(const DBF& file, int record, int field);
std::string d_gettext(const DBF& file, int record, int field);

// Edits. 0, or not 0: nothing was written.
int d_putfld(DBF& file, int field, const std::string& text);    // in the buffer; 1: the text was cut to the field
int d_putrec(DBF& file, int record);
int d_addrec(DBF& file);                                        // an empty record at the end becomes current
void d_blank(DBF& file);                                        // clears the buffer
int d_delrec(DBF& file);    // the current one; -1 file protected, -2 old file not removed, -3 not renamed, -4 not open
int d_copy(DBF& file);      // drops records without a key
int d_sorting(DBF& file);   // sorts by key; the current record stays the current one
int d_stat(const DBF& file, const std::string& listing);    // describes the fields in a text file; negative: failed

// Writes a new file from field descriptions and rows of texts.
bool d_create(const std::string& path, std::vector<DBF::Field> fields, const std::vector<std::vector<std::string>>& rows);
