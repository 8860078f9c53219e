/*
 * Shows and edits the energies and the half-life of one nucleus, either from its record in the
 * nuclide database or, for the mass excess alone, from the user's file. ShowSource() fits the
 * cells to the chosen source, ShowNucleus() finds the record and fills them. Database cells reach
 * the file only through SaveRecord(); a mass typed for the user's file enters the table in memory
 * at once, so MayLeave() must be asked before the source or the dialog is left. Saving compares
 * the values in force before and after and clears the rates if they differ.
 */
#include "windows/databases/dbdlg.h"

#include "nucdata/decay/halflife.h"
#include "nucdata/reglage.h"
#include "nucdata/tables/isotopemap.h"
#include "nucdata/tables/mass.h"
#include "nucdata/tables/nuclearproperties.h"
#include "nucdata/tables/nuclidedatabase.h"
#include "platform/dbase.h"
#include "platform/files.h"
#include "platform/novalue.h"
#include "platform/paths.h"
#include "platform/text.h"

#include <QtWidgets>

namespace {

// Fields of the nuclide database beside the energies.
enum { KeyField = 1, MassField, SymbolField, ProtonField, HalfLifeField = 13, UnitField, HalfLifeErrorField };

// Field numbers count from 1. A row without a field is calculated and cannot be edited.
struct EnergyRow {
    const char* label;
    int property;
    int field, errorField;    // 0: follows from the masses
};
// The index gives the cell, FirstValue + i. Row 0 must stay the mass excess, which EditUserValue()
// reads from FirstValue. Rows 0 and 1 share error field 16, so only row 1 shows and writes it for
// the database.
constexpr EnergyRow Energies[TDBDlg::ValueCount] = {
    {"Mass Excess", Property::MassExcess, 5, 16},
    {"Binding Energy", Property::BindingEnergy, 6, 16},
    {"Beta- decay energy", Property::QBetaMinus, 0, 0},
    {"Beta+ decay energy", Property::QBetaPlus, 0, 0},
    {"S 2n", Property::S2n, 8, 18},
    {"S 2p", Property::S2p, 9, 19},
    {"Q alpha", Property::QAlpha, 10, 20},
    {"S 1n", Property::S1n, 11, 21},
    {"S 1p", Property::S1p, 12, 22}};

// Positions in HalfLifeUnits. The rows before Stable, 0 to 17, hold a half-life with its error,
// and tests such as unit < Stable rely on that order.
enum UnitRow { Stable = 18, Unbound, Unknown, Private };
constexpr int DatabaseMasses = 100, UserMasses = 200;
constexpr char HalfLifeText[] = "0-9> <=.@#$%^&*[]A-Za-z+-";

std::string NumberOrBlank(double value) { return HasValue(value) ? Format("%.4f", value) : " "; }

std::string UserFileName() { return ExtractFileName(Masses().GetUserFile()); }

// "2e-9" or "12 ms" would be read wrongly by everybody who asks the database.
bool IsPlainNumber(const std::string& text)
{
    // A text like 1.2.3 fails because its first and last points differ. An empty text passes both
    // of these tests and is left to ReadNumber().
    return text.find_first_not_of("0123456789.") == std::string::npos && text.find('.') == text.rfind('.') && ReadNumber(text);
}

}    // namespace

TDBDlg::TDBDlg(Host host)
    : TRecordDlg(host, "Databases", NuclideDatabase(), ProtonField), source(Masses().GetMassDataBase())
{
    auto* sources = ComboBox(Source, {MassDataBaseNames[0], "1 - User's ME file (" + UserFileName() + ")"});
    sources->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
    Choose(Source, source);

    Label(Hint)->setMinimumHeight(2 * fontMetrics().lineSpacing());
    Arrange({{sources},
             {Columns({NucleusBox(), HalfLifeBox()}, {EnergyBox(), Control(Hint)})},
             {Beside({Button(AddRecord, "Add Record", "plus"), Button(DeleteRecord, "Delete Record", "erase"),
                      Button(Save, "Save", "save"), Button(ShowStructure, "Show Structure", "text"),
                      Button(Calculations, "calculations", "calculator"), Button(Discovery, "Discovery", "web")})}},
            QDialogButtonBox::Close | QDialogButtonBox::Help);
    SetText(Cancel, "Quit");

    On(Source, &TDBDlg::ChangeSource);
    On(Unit, &TDBDlg::ShowUnitLabels);
    for (int id : {int(FirstValue), int(FirstError)}) On(id, &TDBDlg::EditUserValue);
    On(Save, &TDBDlg::CmSave);
    On(AddRecord, &TDBDlg::CmAddRecord);
    On(DeleteRecord, &TDBDlg::CmDeleteRecord);
    On(ShowStructure, [this] { WriteStructure("kovadbf.lst"); });
    On(Calculations, [this] { TDBcalculDlg(Here(), nucleus).exec(); });
    On(Discovery, &TDBDlg::ShowDiscovery);
    On(Help, [this] { TDatabaseAboutDlg(Here()).exec(); });
    // Last, as it writes to controls that must exist by now.
    ShowSource();
}

QWidget* TDBDlg::EnergyBox()
{
    QList<Row> rows = {{"", "Value", "Error", ""}};
    for (int i = 0; i < ValueCount; ++i) {
        rows << Row{Energies[i].label, Edit(FirstValue + i, i == 1 ? "0-9*." : "0-9*.-", 14),
                    Edit(FirstError + i, "0-9*.", 14), "MeV"};
    }
    return Group("Energies", rows);
}

QWidget* TDBDlg::HalfLifeBox()
{
    std::vector<std::string> units;
    for (const HalfLifeUnit& unit : HalfLifeUnits) units.push_back(unit.name);
    QList<Row> rows = {{Label(HalfLifeLabel), Edit(HalfLife, HalfLifeText, 14), ComboBox(Unit, units)},
                       {Label(HalfLifeErrorLabel), Edit(HalfLifeError, HalfLifeText, 14)}};
    const char* const models[] = {"Experiment, s", "Beta decay, s", "Alpha decay, s", "Proton emission, s"};
    for (int i = 0; i < 4; ++i) rows << Row{models[i], Label(FirstModel + i)};
    return Group("Half-life", rows);
}

// ---------------------------------------------------------------- showing

void TDBDlg::ShowNucleus()
{
    // Looked up first: what follows depends on record, where 0 means that the nucleus has none.
    record = FindNuclideInDatabase(nucleus);
    TRecordDlg::ShowNucleus();
    SetText(Key, std::to_string(nucleus.GetCode()));
    Show(Discovery, GetDiscoveryCode(nucleus) != 0);
    if (FromUserFile()) ShowUserValues();
    else ShowDatabaseRecord();
    ShowModelHalfLives();
}

void TDBDlg::ShowEnergy(int row, int massSource)
{
    double error;
    const double value = GetNuclearProperty(nucleus, Energies[row].property, &error, massSource);
    SetText(FirstValue + row, NumberOrBlank(value));
    SetText(FirstError + row, NumberOrBlank(error));
}

void TDBDlg::ShowDatabaseRecord()
{
    const bool present = record > 0;
    for (int i = 0; i < ValueCount; ++i) {
        const EnergyRow& energy = Energies[i];
        if (!present) {
            SetText(FirstValue + i, "Absent!");
            SetText(FirstError + i, "Absent!");
        } else if (energy.field > 0) {
            SetText(FirstValue + i, d_getfld(database, energy.field));
            SetText(FirstError + i, d_getfld(database, energy.errorField));
        } else {
            ShowEnergy(i, DatabaseMasses);
        }
        Enable(FirstValue + i, present);
        Enable(FirstError + i, present);
    }

    // Stays for a record whose unit is not among HalfLifeUnits, and for a nucleus without a
    // record.
    int unit = Unknown;
    for (int i = 0; i < HalfLifeUnitCount; ++i)
        if (present && d_getfld(database, UnitField) == HalfLifeUnits[i].name) unit = i;
    Choose(Unit, unit);
    for (auto [cell, field] : {std::pair(HalfLife, HalfLifeField), std::pair(HalfLifeError, HalfLifeErrorField)}) {
        // For a private entry the comparison below yields 0 or 1, the characters to drop: *abc
        // shows as abc, and abc stays.
        std::string text = present ? d_getfld(database, field) : "Absent!";
        // A star may stand before the words of a private entry.
        if (present && unit == Private) text = text.substr(text.empty() ? 0 : text[0] == '*');
        SetText(cell, unit == Private ? text : TrimBlanks(text, true));
        Enable(cell, present);
    }
    Enable(Unit, present);
    Enable(Save, present);
    Enable(AddRecord, !present && IsWritable());    // one record for each nucleus
    Enable(DeleteRecord, present && IsWritable());
    SetText(Hint, "Put  \" * \"  into a cell\nIf  value is unknown");
    // After the cells, since it blanks the half-life of an unbound or unknown nucleus.
    ShowUnitLabels();
}

void TDBDlg::ShowUserValues(bool typing)
{
    // While typing, row 0 is left alone: rewriting it would turn a half-typed -17. into -17.0000
    // under the cursor. The other rows follow from the new mass.
    for (int i = typing ? 1 : 0; i < ValueCount; ++i) {
        ShowEnergy(i, UserMasses);
        Enable(FirstValue + i);
        Enable(FirstError + i);
    }
    const bool inFile = Masses().GetCodeForNucleus(nucleus, s_me_table::Kind::UserFile) != 0;
    SetText(Hint, modified ? "ME value has been modified!"
                  : inFile ? "Data from User's ME file"
                           : "LDM calculation.\nClick \"add record\" to put it in ME file");
    Enable(Save);
    Enable(AddRecord);
    Enable(DeleteRecord, inFile);
}

void TDBDlg::ShowUnitLabels()
{
    const int unit = Chosen(Unit);
    const bool hasError = unit < Stable || unit == Private;
    SetText(HalfLifeLabel, unit == Stable ? "Abundance,%" : unit == Private ? "Private string" : "T 1/2");
    SetText(HalfLifeErrorLabel, unit == Private ? "comment" : "dT<sub>1/2</sub>");
    Show(HalfLifeError, !FromUserFile() && hasError);
    Show(HalfLifeErrorLabel, !FromUserFile() && hasError);
    if (unit == Unbound || unit == Unknown) SetText(HalfLife, "");
}

void TDBDlg::ShowModelHalfLives()
{
    int decay = 0;
    const bool unbound = IsParticleUnbound(nucleus, &decay), losesNeutrons = decay == 1 || decay == 2;
    const auto seconds = [](double halfLife) {    // the models tell no more than their longest one
        return halfLife < StableHalfLife_s ? Format("%.2e", halfLife) : "> 1e+20";
    };
    const auto energy = [this](int property) { return GetNuclearProperty(nucleus, property); };

    const double measured = GetHalfLifeFromSource(nucleus, HalfLifeSource::Database);
    // The order of the tests matters: a stable nucleus comes first, then a measured half-life, and
    // unbound is said only where nothing was measured.
    SetText(FirstModel, measured >= StableHalfLife_s ? "stable" : measured > 0 ? seconds(measured) : unbound ? "unbound" : " ");

    const double beta = GetHalfLifeFromSource(nucleus, HalfLifeSource::BetaTable);
    const bool betaUnstable = energy(Property::QBetaMinus) > 0 || energy(Property::QBetaPlus) > 0;
    // Where the table has no value, a positive decay energy gives a fixed text between stars
    // instead of a blank; the alpha row does the same above 6 MeV.
    SetText(FirstModel + 1, unbound ? " " : beta > 0 ? seconds(beta) : betaUnstable ? "* 1e-4 *" : " ");

    const double alpha = GetHalfLifeFromSource(nucleus, HalfLifeSource::AlphaModel);
    SetText(FirstModel + 2, unbound ? " " : alpha > 0 ? seconds(alpha) : energy(Property::QAlpha) > 6 ? "* 1e-5 *" : " ");

    const double proton = GetHalfLifeFromSource(nucleus, HalfLifeSource::ProtonModel);
    // The test !(proton > 0) also holds for a NaN, which thus gives the text and not a number. A
    // nucleus that loses neutrons and a value above 1e19 leave the row blank.
    SetText(FirstModel + 3, losesNeutrons || proton > 1e19 ? " " : !(proton > 0) ? "xp-unbound" : Format("%.1e", proton));
}

// ---------------------------------------------------------------- the user's mass excesses

void TDBDlg::ChangeSource()
{
    const int wanted = Chosen(Source);
    // The list already shows the new source, but source still names the old one while MayLeave()
    // asks about it. On a refusal Choose() below puts the list back.
    const bool mayChange = MayLeave();
    if (mayChange) source = wanted;
    Choose(Source, source);
    if (mayChange) ShowSource();
}

void TDBDlg::ShowSource()
{
    const bool inDatabase = !FromUserFile();
    for (int id : {int(HalfLife), int(Record)}) ShowRow(id, inDatabase);
    Enable(ShowStructure, inDatabase);
    Show(FirstError, !inDatabase);    // the binding energy has the same one
    for (int i = 0; i < ValueCount; ++i) {
        // In the user's file only the mass excess can be typed; in the database all rows that have
        // a field.
        const bool readOnly = inDatabase ? Energies[i].field == 0 : i > 0;
        SetReadOnly(FirstValue + i, readOnly);
        SetReadOnly(FirstError + i, readOnly);
    }
    ShowUnitLabels();
    ShowNucleus();
}

void TDBDlg::EditUserValue()
{
    if (!FromUserFile()) return;
    // At the first change the stored value is kept for a later No in MayLeave(); further changes
    // must not replace it. If the file has none, NoValue is kept and savedError is not set, which
    // does not matter as StoreUserValue() then ignores the error.
    if (!modified) savedValue = Masses().GetTable(s_me_table::Kind::UserFile).HasValue(nucleus.GetA(), nucleus.GetZ())
                                    ? Masses().GetMassExcess(nucleus, &savedError, s_me_table::Kind::UserFile)
                                    : NoValue;
    modified = true;
    // The cells are read at each change, so a text that gives no number takes the value out of the
    // table until more is typed.
    StoreUserValue(ReadNumber(Text(FirstValue)).value_or(NoValue), ReadNumber(Text(FirstError)).value_or(NoValue));
    ShowUserValues(true);
}

void TDBDlg::StoreUserValue(double value, double error)
{
    // The last argument tells whether there is a value; with NoValue the error is dropped too.
    Masses().SetUserValue(nucleus.GetA(), nucleus.GetZ(), value, HasValue(value) ? error : NoValue, HasValue(value));
}

// What is in force for this nucleus at the moment. Take it before a change and hand it to
// ClearRatesUnless() afterwards, which asks again and compares.
TDBDlg::InForce TDBDlg::GetValuesInForce() const
{
    const s_me_table& masses = Masses().GetTable(s_me_table::Kind::Working);
    return {masses.GetForNucleus(nucleus), GetHalfLife(nucleus, 2), masses.HasValue(nucleus.GetA(), nucleus.GetZ())};
}

void TDBDlg::ClearRatesUnless(const InForce& same)
{
    if (GetValuesInForce() != same) commands.Post(ClearRates);
}

bool TDBDlg::SaveUserFile()
{
    const InForce before = GetValuesInForce();
    if (Masses().SaveUserFile()) {
        ClearRatesUnless(before);
        // Only after success: a failed write keeps the question in MayLeave() alive.
        modified = false;
        return true;
    }
    user.Show(Box::Error, "Writing to file..\nProbaly the file is protected", "Error!");
    return false;
}

// True lets the caller go on. Yes does so only if the cells hold proper numbers and the file was
// written, No puts back the value from before the first change, and Cancel stays with the text as
// typed.
bool TDBDlg::MayLeave()
{
    if (!FromUserFile() || !modified) return true;
    switch (user.Show(Box::YesNoCancel, "Do you want to save the new value in User's ME file?", "ME value has been changed!")) {
        case Answer::Yes: return CheckEnergies() && SaveUserFile();
        case Answer::No:
            StoreUserValue(savedValue, savedError);
            modified = false;
            ShowUserValues();
            return true;
        default: return false;
    }
}

void TDBDlg::reject()
{
    // Qt sends Esc and the window's own close button here too, so they do not bypass the question.
    if (MayLeave()) Dialog::reject();
}

// ---------------------------------------------------------------- records

// "-17.6.3" would be read as -17.6 and "5-3" as 5.
bool TDBDlg::CheckEnergies()
{
    for (int i = 0; i < ValueCount; ++i)
        for (int cell : {FirstValue + i, FirstError + i}) {
            const std::string text = Trim(Text(cell));
            // An empty cell and a star are allowed, for a value that is not known.
            if (text.empty() || text == "*") continue;
            if (const std::string fault = FindNumberFault(text, -1e6, 1e6); !fault.empty()) {
                user.Show(Box::Error, Energies[i].label + (": " + fault), "Check cells!");
                return false;
            }
        }
    return true;
}

// The value may be an estimate that now stands in the file like a measured one.
void TDBDlg::CmSave()
{
    if (!CheckEnergies()) return;
    if (FromUserFile()) {
        double error;
        const double value = Masses().GetMassExcess(nucleus, &error, s_me_table::Kind::UserFile);
        StoreUserValue(value, error);
        SaveUserFile();
    } else if (!SaveRecord()) {
        // A refused record leaves the cells as typed, to be corrected; ShowNucleus() would
        // overwrite them.
        return;
    }
    ShowNucleus();
}

bool TDBDlg::SaveRecord()
{
    if (record == 0) return false;
    const int unit = Chosen(Unit);
    const std::string value = Text(HalfLife);
    std::string error = Text(HalfLifeError);
    if (unit == Stable && !IsPlainNumber(error)) error = "*";    // its cell is hidden: nobody could correct it
    const char* const caption = "Check abundance cell!";
    // Half-lives and abundances must be plain numbers; a private string is free, and an unbound or
    // unknown nucleus stores none.
    if (unit <= Stable && !IsPlainNumber(value)) {
        user.Show(Box::Error, "T_1/2 cell contains wrong symbols!", caption);
        return false;
    }
    if (unit <= Stable && !error.empty() && error != "*" && !IsPlainNumber(error)) {
        user.Show(Box::Error, "dT_1/2 cell contains wrong symbols!", caption);
        return false;
    }
    if (unit == Stable && !(Number(HalfLife) > 0 && Number(HalfLife) <= 100)) {
        user.Show(Box::Error, "Abunndance should be\nmore than 0, and less\nor equal 100%", caption);
        return false;
    }

    // Taken before the database is loaded again below, which brings the new values into force.
    const InForce before = GetValuesInForce();
    d_getrec(database, record);
    // A star stands before a private entry, unless that needs all the room.
    const auto withStar = [&](const std::string& text, int field) {
        // The array fields counts from 0, hence field - 1. In a field of width 10, a text of 9
        // characters gets the star and one of 10 does not.
        return unit == Private && int(text.size()) < database.fields[field - 1].width ? "*" + text : text;
    };
    d_putfld(database, HalfLifeField, unit == Unbound || unit == Unknown ? "*" : withStar(value, HalfLifeField));
    // For an unbound or unknown nucleus the error field is not written.
    if (unit <= Stable || unit == Private) d_putfld(database, HalfLifeErrorField, withStar(error, HalfLifeErrorField));
    d_putfld(database, UnitField, HalfLifeUnits[unit].name);
    for (int i = 0; i < ValueCount; ++i) {
        if (Energies[i].field == 0) continue;
        d_putfld(database, Energies[i].field, Text(FirstValue + i));
        // Row 0 shares its error field with row 1 and its error cell is hidden, so its text must
        // not overwrite the other.
        if (i > 0) d_putfld(database, Energies[i].errorField, Text(FirstError + i));
    }
    if (!WriteRecord()) return false;
    // Must come before the comparison, which would otherwise find the old values still in force.
    Masses().LoadDatabase();
    ClearRatesUnless(before);
    return true;
}

void TDBDlg::CmAddRecord()
{
    // In the user's file adding is the same as saving: the value shown goes into the table and the
    // file.
    if (FromUserFile()) return CmSave();
    const auto patience = user.Watch("Be patient, please...  I'm working");
    if (d_addrec(database) != 0) {
        user.Show(Box::Error, "Write a record to file!", "Error!");
        return;
    }
    const struct { int field; std::string text; } known[] = {
        {KeyField, std::to_string(nucleus.GetCode())}, {MassField, std::to_string(nucleus.GetA())},
        {SymbolField, nucleus.GetSymbol()}, {ProtonField, std::to_string(nucleus.GetZ())},
        {HalfLifeField, "0"}, {UnitField, "ky"}};
    // Stars first, then the known fields: half-life and unit, 13 and 14, lie in the same range and
    // must end up as 0 ky.
    for (int field = 5; field <= database.FieldCount(); ++field) d_putfld(database, field, "*");
    for (const auto& [field, text] : known) d_putfld(database, field, text);
    if (d_putrec(database, database.current) != 0) user.Show(Box::Error, "Write a record to file!", "Error!");
    else d_sorting(database);
    // Sorting may move the record, so it is looked up again.
    ShowNucleus();
}

void TDBDlg::CmDeleteRecord()
{
    if (!MayDelete()) return;
    const auto patience = user.Watch("Be patient, please...  I'm working");
    if (FromUserFile()) {
        StoreUserValue(NoValue, NoValue);
        SaveUserFile();
    } else {
        const InForce before = GetValuesInForce();
        // The call of d_delrec() names no record and acts on the one loaded here.
        d_getrec(database, record);
        if (d_delrec(database) != 0) user.Show(Box::Error, "Writing to file..", "Error!");
        Masses().LoadDatabase();
        ClearRatesUnless(before);
    }
    ShowNucleus();
}

void TDBDlg::ShowDiscovery()
{
    CurrentNucleus().SetBareZN(nucleus.GetZ(), nucleus.GetN());
    commands.Run(OpenIsotopeAbstract);
}

// ---------------------------------------------------------------- calculations

TDBcalculDlg::TDBcalculDlg(Host host, const Celement& nucleus) : Dialog(host, "Calculations"), nucleus(nucleus)
{
    const int formula = Masses().GetMassFormula();
    // The order must match sources in Calculate(), and the first three lines also the number of
    // the mass formula, which is chosen at the start. The + 2 drops the first two characters of a
    // name, as the list writes its own number 3 there.
    ComboBox(Method, {MassFormulaNames[0], MassFormulaNames[1], MassFormulaNames[2],
                      Format("3 %s + LDM%d", MassDataBaseNames[0] + 2, formula),
                      Format("4 %s (%s) + LDM%d", "- User's ME file", UserFileName().c_str(), formula)});
    Choose(Method, formula);

    QList<Row> rows;
    for (int i = 0; i < TDBDlg::ValueCount; ++i) {
        rows << Row{Energies[i].label, Edit(FirstValue + i), "MeV"};
        SetReadOnly(FirstValue + i);
    }
    Arrange({{Rows({{"Mass formula", Control(Method)}})},
             {Group("Nucleus", {{"A", Label(Mass)}, {"Element", Label(Symbol)}, {"Z", Label(Protons)},
                                {"N", Label(Neutrons)}, {"Status", Label(Status)}})},
             {Group("Energies", rows)}},
            QDialogButtonBox::Close | QDialogButtonBox::Help);
    SetText(Cancel, "Quit");
    On(Method, &TDBcalculDlg::Calculate);
    OnHelp(18909);
    Calculate();
}

void TDBcalculDlg::Calculate()
{
    SetText(Mass, std::to_string(nucleus.GetA()));
    SetText(Symbol, nucleus.GetSymbol());
    SetText(Protons, std::to_string(nucleus.GetZ()));
    SetText(Neutrons, std::to_string(nucleus.GetN()));
    SetText(Status, DecayModeNames[std::clamp(GetIsotopeCode(nucleus), 0, IsotopeCode::Count - 1)]);
    constexpr int sources[] = {100000, 100001, 100002, DatabaseMasses, UserMasses};
    for (int i = 0; i < TDBDlg::ValueCount; ++i) {
        SetText(FirstValue + i, Format("%.4f", GetNuclearProperty(nucleus, Energies[i].property, nullptr, sources[Chosen(Method)])));
    }
}

// Help of TDBDlg: where the models behind the beta, alpha and proton rows come from.
TDatabaseAboutDlg::TDatabaseAboutDlg(Host host) : Dialog(host, "About Half-life Calculations")
{
    Arrange({{"Beta+, beta-", "Y. Zhou et al., Sci. China Phys. Mech. Astron. 60 (2017) 082012;\n"
                              "coefficients fitted to measured half-lives"},
             {"Alpha", "G. Royer, J. Phys. G 26 (2000) 1149 (table of values);\n"
                       "B.A. Brown, Phys. Rev. C 46 (1992) 811;\n"
                       "K.A. Keller, H. Münzel, Z. Phys. 255 (1972) 419"},
             {"Proton", "Penetration of the Coulomb and centrifugal barrier:\n"
                        "B.A. Brown, Phys. Rev. C 43 (1991) R1513;\n"
                        "A.R. Barnett et al., Comput. Phys. Commun. 27 (1982) 147"}},
            QDialogButtonBox::Ok);
}
