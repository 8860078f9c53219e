/*
 * Edits the isomer database one gamma ray at a time, with the table IsomerFields laying out the
 * cells, their filters and the place of the values in the file. Showing runs from a record or a
 * nucleus through FindIsomerRecords() to database.current, and from there into the cells. Saving
 * and adding go the other way: the fields are put into the current record, written, sorted, and
 * shown again through GoToRecord(). The list of isomers is rebuilt on opening the database and
 * when the dialog ends.
 */
#include "windows/databases/didlg.h"

#include "nucdata/tables/nuclidedatabase.h"
#include "platform/dbase.h"
#include "platform/text.h"
#include "transport/registry.h"

#include <QtWidgets>

// Letters, digits and the signs between "(" and "}".
static constexpr char Words[] = "()*+,-./0-9:;<=>?@A-Z[\\]^_`a-z{|} ";
static constexpr char Number[] = "0-9. ";

// The order is that of the fields in the file: FieldOf() sums over this table, and GammaEnergy,
// DataSource and UserName index it, so a row moved or inserted shifts the fields read and written
// after it.
const IsomerField IsomerFields[IsomerFieldCount] = {
    {"Gamma energy", "keV", true, Number, "50"},
    {"Isomeric ratio", "%", true, Number, "10"},
    {"T 1/2", "us", true, "0-9.eE+ -", "1"},
    {"Level energy", "keV", true, Words, "50"},
    {"J pi", "", false, Words, " "},
    {"I gamma", "%", true, Words, "100"},
    {"M gamma", "", false, Words, " "},
    {"M ratio", "", true, Words, " "},
    {"Conversion coefficient", "", true, Words, " "},
    {"Data source", "", false, Words, "KOVA"},
    {"User name", "", false, Words, " "}};

namespace {

// Fields of the file: the key, A, Z, then the values with their errors.
enum { IsomerKey = 1, IsomerMass, IsomerProtons, FirstField };
constexpr int FieldCount = 21;

enum { GammaEnergy = 0, DataSource = 9, UserName = 10 };

int FieldOf(int value)
{
    int field = FirstField;
    for (int i = 0; i < value; ++i) field += 1 + IsomerFields[i].hasError;
    return field;
}

// A cell takes no more than the file does.
int FieldWidth(int field)
{
    const DBF& database = IsomerDatabase();
    return field <= database.FieldCount() ? std::min(database.fields[field - 1].width, 30) : 30;
}

}    // namespace

void OpenIsomerDatabase(User& user)
{
    const int code = ReopenIsomerDatabase();
    DBF& database = IsomerDatabase();
    if (code != 0) {
        user.Show(Box::Note, database.path, Format("Isomer database error! [code=%d]", code));
    } else if (database.FieldCount() != FieldCount) {
        user.Show(Box::Error, database.path, "Wrong database structure!");
        // The field numbers above hold for a file of 21 fields, so one with another layout is
        // closed before the dialog can use them on it.
        d_close(database);
    }
    RebuildIsomerList();
}

TDIDlg::TDIDlg(Host host) : TRecordDlg(host, "Isomer Database", IsomerDatabase(), IsomerProtons)
{
    QList<Row> values = {{"", "Value", "Error", ""}};
    for (int i = 0; i < IsomerFieldCount; ++i) {
        const IsomerField& field = IsomerFields[i];
        Row row = {field.name, Edit(FirstValue + 2 * i, field.filter, FieldWidth(FieldOf(i)))};
        if (field.hasError) row << Edit(FirstError + 2 * i, Words, FieldWidth(FieldOf(i) + 1)) << field.unit;
        values << row;
    }
    QWidget* rays = Group("Gamma rays of the nucleus", {{"Number", Label(Ray), "of", Label(RayCount)}});
    Arrange({{Columns({NucleusBox(), rays}, {Group("Gamma ray", values)})},
             {Beside({Button(AddRecord, "Add Record", "plus"), Button(DeleteRecord, "Delete Record", "erase"),
                      Button(Save, "Save", "save"), Button(ShowStructure, "Show Structure", "text")})}},
            QDialogButtonBox::Close | QDialogButtonBox::Help);
    SetText(Cancel, "Quit");
    if (!IsWritable()) {
        Enable(AddRecord, false);
        for (int id : {int(AddRecord), int(DeleteRecord)}) SetText(id, "\"Read only\" mode");
    }

    On(Save, &TDIDlg::CmSave);
    On(AddRecord, &TDIDlg::CmAddRecord);
    On(DeleteRecord, &TDIDlg::CmDeleteRecord);
    On(ShowStructure, [this] { WriteStructure("kova_isomer.lst"); });
    OnHelp(18909);

    // Called here and not in the base constructor, where the overrides of this class cannot be
    // reached yet. A nucleus without isomers leaves record at 0, and the step then opens the
    // dialog on the next record of the file.
    ShowNucleus();
    if (record == 0) Step(1);
}

void TDIDlg::done(int result)
{
    RebuildIsomerList();
    Dialog::done(result);
}

void TDIDlg::ShowNucleus()
{
    // With -777 the ray is taken from the current record, so database.current must already stand
    // on it, as it does after GoToRecord(). The call puts the number of the ray shown into ray.
    int ray = record > 0 ? -777 : 1;    // of the record, or the first one
    const int rays = std::max(FindIsomerRecords(nucleus, ray), 0);
    record = rays > 0 ? database.current : 0;
    TRecordDlg::ShowNucleus();
    SetText(Key, rays > 0 ? d_getfld(database, IsomerKey) : Format("%d****", nucleus.GetA() * 100 + nucleus.GetZ()));
    SetText(Ray, std::to_string(rays > 0 ? ray : 0));
    SetText(RayCount, std::to_string(rays));

    for (int i = 0; i < IsomerFieldCount; ++i) {
        const bool asWritten = i == DataSource || i == UserName;
        const std::string text = rays > 0 ? d_getfld(database, FieldOf(i)) : "Absent!";
        SetText(FirstValue + 2 * i, asWritten ? text : TrimBlanks(text, true));
        SetReadOnly(FirstValue + 2 * i, rays == 0);
        if (!IsomerFields[i].hasError) continue;
        SetText(FirstError + 2 * i, rays > 0 ? d_getfld(database, FieldOf(i) + 1) : "Absent!");
        SetReadOnly(FirstError + 2 * i, rays == 0);
    }
    for (int id : {int(DeleteRecord), int(Save)}) Enable(id, rays > 0 && IsWritable());
}

void TDIDlg::CmSave()
{
    // The key of a record has four digits for the energy: a fifth would file the ray under another element.
    const double energy_keV = Dialog::Number(FirstValue + 2 * GammaEnergy);
    if (energy_keV >= 10000) {
        user.Show(Box::Error, "The gamma energy must be less than 10000 keV.", "Check cells!");
        return;
    }
    if (Trim(Text(FirstValue + 2 * UserName)).empty())
        user.Show(Box::Error, "Enter your name\nin the \"User name\" field!", "Field is empty!");

    // Loads the stored record first, so that A and Z, which are not put below, keep their values
    // when the whole record is written back.
    d_getrec(database, record);
    for (int i = 0; i < IsomerFieldCount; ++i) {
        d_putfld(database, FieldOf(i), Text(FirstValue + 2 * i));
        if (IsomerFields[i].hasError) d_putfld(database, FieldOf(i) + 1, Text(FirstError + 2 * i));
    }
    // For A = 178, Z = 72 and 426.4 keV the key is 178720000 + 426 = 178720426; the fraction is
    // cut off.
    d_putfld(database, IsomerKey, std::to_string(FirstKey() + static_cast<int>(energy_keV)));
    if (WriteRecord()) d_sorting(database);
    GoToRecord(database.current);
}

void TDIDlg::CmAddRecord()
{
    const auto patience = user.Watch("Be patient, please...  I'm working");
    if (d_addrec(database) != 0) {
        user.Show(Box::Error, "Write a record to file!", "Error!");
        return;
    }
    d_putfld(database, IsomerKey, std::to_string(FirstKey() + std::atoi(IsomerFields[GammaEnergy].standard)));
    d_putfld(database, IsomerMass, std::to_string(nucleus.GetA()));
    d_putfld(database, IsomerProtons, std::to_string(nucleus.GetZ()));
    for (int i = 0; i < IsomerFieldCount; ++i) {
        const std::string standard = IsomerFields[i].standard;
        d_putfld(database, FieldOf(i), standard);
        if (IsomerFields[i].hasError) d_putfld(database, FieldOf(i) + 1, standard == " " ? " " : "AP");
    }
    // Written at database.current, the new record, and not through WriteRecord(), which would
    // write to the number of the one on display.
    if (d_putrec(database, database.current) != 0) user.Show(Box::Error, "Write a record to file!", "Error!");
    else d_sorting(database);
    GoToRecord(database.current);
}

void TDIDlg::CmDeleteRecord()
{
    if (!MayDelete()) return;
    const auto patience = user.Watch("Be patient, please...  I'm working");
    d_getrec(database, record);
    if (const int code = d_delrec(database)) {
        const char* const texts[] = {"-1: Database file is protected", "-2: Error to remove a file",
                                     "-3: Error to rename a file", "-4: Error to open a database"};
        user.Show(Box::Error, texts[std::clamp(-code, 1, 4) - 1], "\"Delete Record\" command ");
        // After -4 the database could not be opened again, so the dialog closes instead of reading
        // another record.
        if (code == -4) return reject();
    } else {
        // The display goes to the record before the deleted one; from record 1 this gives 0, which
        // GoToRecord() raises to 1.
        --record;
    }
    GoToRecord(record);
}
