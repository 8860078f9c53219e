/*
 * Keeps a nucleus and its record in step for the database dialogs. Move() and FindNucleus() set
 * the nucleus and clear record, leaving it to ShowNucleus() of the derived dialog to look one up;
 * Step() and GoToRecord() go the other way and take the nucleus from the record. Move(), Step()
 * and FindNucleus() ask MayLeave() first, but GoToRecord() does not, so its callers must settle
 * unsaved input themselves.
 */
#include "windows/databases/recorddlg.h"

#include "nucdata/reglage.h"
#include "nucdata/tables/isotopemap.h"
#include "platform/dbase.h"
#include "platform/novalue.h"
#include "platform/paths.h"
#include "windows/choosers/choosenucleus.h"
#include "windows/lists/listwin.h"

#include <QtWidgets>

// The nucleus is a copy, so stepping here leaves CurrentNucleus() alone until FindNucleus(); the
// database is held by reference and must outlive the dialog.
TRecordDlg::TRecordDlg(Host host, const std::string& title, DBF& database, int protonField)
    : Dialog(host, title), nucleus(CurrentNucleus().GetZ(), CurrentNucleus().GetN(), -1, false), database(database),
      protonField(protonField)
{
}

QWidget* TRecordDlg::NucleusBox()
{
    const auto steps = [this](int down, int up, int dZ, int dN) {
        On(down, [=, this] { Move(-dZ, -dN); });
        On(up, [=, this] { Move(dZ, dN); });
    };
    const QList<Row> rows = {
        {"A", Label(Mass)},
        {"Element", Label(Symbol), Label(Name)},
        {"Z", Label(Protons), ToolButton(ZDown, "minus", "Z - 1"), ToolButton(ZUp, "plus", "Z + 1")},
        {"N", Label(Neutrons), ToolButton(NDown, "minus", "N - 1"), ToolButton(NUp, "plus", "N + 1")},
        {"Status", Label(Status)},
        {"Index", Label(Key)},
        {"Record", Label(Record), ToolButton(Previous, "left", "Previous record"), ToolButton(Next, "right", "Next record")},
        {Button(Find, "Find", "isotopes")}};
    steps(ZDown, ZUp, 1, 0);
    steps(NDown, NUp, 0, 1);
    On(Previous, [this] { Step(-1); });
    On(Next, [this] { Step(1); });
    On(Find, [this] { FindNucleus(); });
    for (int id : {Mass, Symbol}) {
        QFont bold = font();
        bold.setBold(true);
        Control(id)->setFont(bold);
    }
    return Group("Nucleus", rows);
}

QLayout* TRecordDlg::Columns(const QList<QWidget*>& left, const QList<QWidget*>& right)
{
    auto* both = new QHBoxLayout;
    both->setSpacing(16);
    for (const QList<QWidget*>& boxes : {left, right}) {
        auto* column = new QVBoxLayout;
        column->setSpacing(14);
        for (QWidget* box : boxes) column->addWidget(box);
        column->addStretch();
        both->addLayout(column);
    }
    return both;
}

void TRecordDlg::ShowNucleus()
{
    SetText(Mass, std::to_string(nucleus.GetA()));
    SetText(Symbol, nucleus.GetSymbol());
    SetText(Name, std::string(ElementName(nucleus.GetZ())));
    SetText(Protons, std::to_string(nucleus.GetZ()));
    SetText(Neutrons, std::to_string(nucleus.GetN()));
    const int code = GetIsotopeCode(nucleus);
    SetText(Status, code >= 0 && code < IsotopeCode::Count ? DecayModeNames[code] : "");
    SetText(Record, record > 0 ? std::to_string(record) : "");
}

void TRecordDlg::Move(int dZ, int dN)
{
    if (!MayLeave()) return;
    nucleus.Set(std::clamp(nucleus.GetZ() + dZ, 1, MaxZ), std::clamp(nucleus.GetN() + dN, 0, MaxN));
    record = 0;
    ShowNucleus();
}

// A nucleus without a record has its place between two others.
void TRecordDlg::Step(int direction)
{
    if (!MayLeave()) return;
    int wanted = record + direction;
    if (record == 0) {
        // If the key belongs just before record 41, forward gives 41 and back 40. With no record
        // above, the place is count + 1: back gives the last record, and GoToRecord() brings
        // forward down to it too.
        const int above = d_find(database, FirstKey(), true);
        wanted = (above > 0 ? above : database.count + 1) - (direction < 0);
    }
    GoToRecord(wanted);
}

void TRecordDlg::GoToRecord(int wanted)
{
    // The inner max keeps the upper bound at 1 or more in an empty file, since std::clamp is
    // undefined when the upper bound is below the lower.
    wanted = std::clamp(wanted, 1, std::max(database.count, 1));
    if (d_getrec(database, wanted) != 0) return;
    const double Z = d_getnum(database, wanted, protonField), A = d_getnum(database, wanted, 2);
    // A = 178 and Z = 72 give N = 106. A record lacking either number leaves the nucleus as it
    // was.
    if (HasValue(Z) && HasValue(A)) nucleus.Set(static_cast<int>(Z), static_cast<int>(A - Z));
    record = wanted;
    ShowNucleus();
}

void TRecordDlg::FindNucleus()
{
    if (!MayLeave()) return;
    // CurrentNucleus() carries the nucleus into the chooser and the choice back; a cancelled
    // choice leaves the nucleus and record of the dialog unchanged.
    CurrentNucleus().SetBareZN(nucleus.GetZ(), nucleus.GetN());
    if (!ChooseNucleusCNSDialog(Here(), "Choose nucleus")) return;
    nucleus.Set(CurrentNucleus().GetZ(), CurrentNucleus().GetN());
    record = 0;
    ShowNucleus();
}

bool TRecordDlg::IsWritable() const { return database.isOpen && database.mode == 2; }

bool TRecordDlg::MayDelete()
{
    return user.Show(Box::YesNoCancel, "Do you want to delete this database record ???", "\"Delete a record\" command")
        == Answer::Yes;
}

// Writes to the place given by record, so the caller must first load that record with d_getrec()
// and put its fields, as TDIDlg::CmSave() does.
bool TRecordDlg::WriteRecord()
{
    const bool written = d_putrec(database, record) == 0;
    if (!written) user.Show(Box::Error, "Writing to file..", "Error!");
    return written;
}

void TRecordDlg::WriteStructure(const char* listing)
{
    const std::string path = Paths().programBinDir + "/" + listing;
    if (d_stat(database, path) >= 0) ShowTextFile(Here(), path);
    else user.Show(Box::Error, "Writing to file..\n" + path, "Error!");
}
