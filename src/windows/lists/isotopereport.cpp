/*
 * Writes a report on one nucleus as rows of text. The constructor gathers its calculated entries;
 * where there are none it makes a substitute, so entries holds at least one record, on which the
 * row builders rely. MakeRows then calls the Add methods in the order of the page, and these
 * append to the shared rows. The first character of a row is a marker such as '_' or '+', and the
 * text behind it goes to fixed columns, with one column of numbers for each entry.
 */
#include "windows/lists/isotopereport.h"

#include "beamline/blocks/block_compound.h"
#include "beamline/blocks/block_optic.h"
#include "beamline/calcblock.h"
#include "nucdata/collision/csfile.h"
#include "nucdata/tables/isotopemap.h"
#include "nucdata/tables/mass.h"
#include "nucdata/tables/nuclearproperties.h"
#include "nucdata/tables/nuclidedatabase.h"
#include "platform/columns.h"
#include "platform/dbase.h"
#include "platform/mechanismset.h"
#include "platform/options.h"
#include "platform/text.h"
#include "reactions/mechanismnames.h"
#include "transport/area.h"
#include "transport/chargestates.h"
#include "transport/registry.h"
#include "transport/transmission.h"
#include "windows/lists/listwin.h"

#include <algorithm>

// Columns of the text; the marker stands in column 0.
constexpr int LabelColumn = 1, NameColumn = 3, MassColumn = 12, StatusColumn = 19, ValueColumn = 24, FirstEntry = 35,
              EntryWidth = 10, ErrorColumn = 43, UnitColumn = 45, EnergyUnitColumn = 54, MassErrorColumn = 21,
              MassUnitColumn = 32;

// Behind the numbers, also when they are long.
static void PutBehind(std::string& row, int column, const std::string& text)
{
    // Takes the column asked for unless the row already reaches it: a row of 26 characters moves a
    // text meant for column 24 to column 27, leaving one blank. An empty text leaves the row as it
    // is.
    if (!text.empty()) PutAtColumn(row, std::max<int>(column, row.size() + 1), text);
}

static std::string Marked(char marker, int column, const std::string& text)
{
    std::string row(1, marker);
    PutAtColumn(row, column, text);
    return row;
}

// ---------------------------------------------------------------- the calculated entries

// Nuclei that the calculations pass over; null for all others.
static const char* WhyPassedOver(const Celement& nucleus)
{
    // The shown code is asked first, so nuclei that the show options admit are not passed over;
    // the plain code then just chooses the message.
    if (GetShownIsotopeCode(nucleus) > 0) return nullptr;
    switch (GetIsotopeCode(nucleus)) {
        case IsotopeCode::Unbound: return "Unbound isotope!  See \"isotope show options\".";
        case IsotopeCode::Unknown: return "Unknown isotope!  See \"isotope show options\".";
        default: return "Isotope does not exist!";
    }
}

// The way of a nucleus without a result through the line tells where it is lost. It is followed to the end however few
// are made, or the blocks that it never reached would seem to let everything pass.
static Ccalc FollowThroughLine(const Celement& nucleus)
{
    // The record is built from the ion, so the charges have to be taken before.
    Creglage ion(nucleus);
    TakeChargesOfLine(ion);
    Ccalc record(ion);
    record.SetResultsToOne();
    GetProductionCrossSection(record);
    TransmitInOwnLine(record, {.store = true, .init = bool(Options().chargeStatesOn), .keepAllRates = true});
    return record;
}

IsotopeReport::IsotopeReport(const Celement& nucleus, Contents contents) : nucleus(nucleus), contents(contents)
{
    FindEntries();
    calculated = !entries.empty();
    if (calculated) return;
    const bool follow = contents == Contents::WithRates && !WhyPassedOver(nucleus);
    const OptionRecord& options = Options();
    Ccalc record = follow ? FollowThroughLine(nucleus) : Ccalc(nucleus.GetZ(), nucleus.GetN());
    const double rate_pps = record.Get(ColRate);
    // The test for a positive rate matters when the threshold is 0, which a rate of 0 would pass.
    calculated = follow && rate_pps > 0 && rate_pps >= options.rateThreshold;
    // With a threshold of 1e-10, a rate of 3e-12 becomes 0 in the three rate columns while the
    // transmissions stay. By these AddWhyNothing tells a nucleus that is too rare from one that is
    // lost on its way.
    for (int rate : {ColRate, ColReactionTotal, ColAllReactionsTotal}) record.Put(rate, calculated ? rate_pps : 0);
    // One charge of many, one reaction of several, or what the first step makes without the second would pass for the whole
    // nucleus when that is calculated.
    const bool inSteps = FindChargeChangingBlock(0) || (options.SecondaryReactions && AreSecondaryReactionsPossible());
    const bool isWhole = !options.chargeStatesOn && !Mechanism::IsAbrasionFission(record.GetMechanism()) &&
                         CountEnabledMechanisms() < 2 && !inSteps;
    // Stored among the calculated nuclei, where the next report finds it with FindEntries. A
    // record for a part of the nucleus is shown in this report but not stored.
    if (calculated && isWhole) AddCalculatedNucleus(record);
    entries.push_back(record);
}

void IsotopeReport::FindEntries()
{
    for (const Ccalc& entry : CalculatedNuclei().nuclei)
        if (entry.IsSameNucleus(nucleus)) entries.push_back(entry);
    // Highest charges first, compared section by section, then the higher mechanism number: (50,
    // 49) comes before (50, 48), and that before (49, 49). The first entry is the one from which
    // the totals are read.
    std::ranges::stable_sort(entries, [](const Ccalc& a, const Ccalc& b) {
        for (int section = 0; section < a.GetNumChargeStates(); ++section)
            if (a.GetCharge(section) != b.GetCharge(section)) return a.GetCharge(section) > b.GetCharge(section);
        return a.GetMechanism() > b.GetMechanism();
    });
}

// ---------------------------------------------------------------- the rows

std::vector<std::string> IsotopeReport::MakeRows()
{
    rows = {" "};
    AddTitle();
    if (contents == Contents::WithRates) {
        if (calculated) rows.push_back(" ");
        else AddWhyNothing();
        AddTotals();
        AddCharges();
        AddResults();
        Separator('+');
        rows.push_back("+ Total transmission includes blocks");
        rows.push_back("+ from Target up to " + FindEndOfLine()->GetName());
    } else {
        rows.push_back(" ");
    }
    Separator('+');
    // Record numbers begin at 1; 0 means that the database lacks the nucleus, and the mass tables
    // stand in.
    if (const int record = FindNuclideInDatabase(nucleus)) AddDatabaseValues(record);
    else AddMassTableValues();
    rows.push_back(" ");
    AddReactionEnergy();
    Separator('+');
    AddUserCrossSections();
    AddIsomers();
    // Last, because the isomer rows are built with tabs, which become blanks here.
    for (std::string& row : rows) row = ExpandTabs(row);
    // The rows are handed over without a copy, which leaves the member without useful contents; a
    // further call starts by assigning it.
    return std::move(rows);
}

void IsotopeReport::AddTitle()
{
    const int code = std::clamp(GetIsotopeCode(nucleus), 0, IsotopeCode::Count - 1);
    std::string row = Marked(' ', NameColumn, nucleus.GetName());
    PutAtColumn(row, StatusColumn,
                std::string(DecayModeNames[code]) + Format(" (Z=%d, N=%d)        ", nucleus.GetZ(), nucleus.GetN())
                    + std::string(ElementName(nucleus.GetZ())));
    rows.push_back(row);
}

void IsotopeReport::AddWhyNothing()
{
    rows.push_back("_Transmission of this isotope is 0!");
    if (const char* reason = WhyPassedOver(nucleus)) rows.push_back(std::string("_Special case: ") + reason);
    else if (entries[0].Get(ColTotalTransmission) > 0)    // rare, or not made at all
        rows.push_back(Format("_Special case: Its rate is below the threshold of %.1e pps!", Options().rateThreshold));
}

void IsotopeReport::AddTotals()
{
    // For a single entry AddResults lists the sum over all reactions itself; with several it
    // leaves that column out, and the sum stands here.
    if (entries.size() < 2 && !IsAbrasionFissionEnabled()) return;
    rows.push_back("_");
    std::string row = "_All reactions total isotope rate";
    PutAtColumn(row, FirstEntry, TidyNumberText(Format("%.2e", entries[0].Get(ColAllReactionsTotal))));
    PutAtColumn(row, UnitColumn, "pps");
    rows.push_back(row);

    const double transmission = CalcOverallTransmission(nucleus, true);    // %
    if (transmission <= 0) return;
    row = Marked(' ', LabelColumn, "and Overall isotope transmission");
    // From 0.01 % upwards fixed digits, below that an exponent, or 0.0004 would be printed as
    // 0.000.
    PutAtColumn(row, FirstEntry, TidyNumberText(Format(transmission >= 0.01 ? "%.3f" : "%.3e", transmission)));
    PutAtColumn(row, UnitColumn, "%");
    rows.push_back(row);
    // The two calls differ in the correction alone; equal numbers mean that nothing was corrected,
    // so the note is left out.
    if (transmission == CalcOverallTransmission(nucleus, false)) return;
    rows.push_back("+Overall transmission value has been corrected");
    rows.push_back("+for missing Abrasion-Fission Region(s) in transmission!!!");
}

void IsotopeReport::AddCharges()
{
    rows.push_back("_");
    const BLOCK* block = Blocks().First();
    for (int section = 0; section < Options().chargeSectionCount; ++section) {
        // Each section ends at the next tuned block; the search goes on behind the one found
        // before.
        block = FindTunedDownstream(block->GetNextEnabled());
        if (!block && section > 0) break;
        // Without any tuned block the first section still gets a row, named after the stripper if
        // that has a thickness, otherwise after the target; the loop then ends, as there is
        // nothing to go on from.
        const std::string place = block ? block->GetName() : Blocks().Stripper().GetThickness() > 0 ? "stripper" : "target";
        std::string row = Marked(' ', NameColumn, "Q" + std::to_string(section + 1) + "(" + place + ")");
        for (size_t k = 0; k < entries.size(); ++k)
            PutAtColumn(row, FirstEntry + EntryWidth * k, Format("%-3d", entries[k].GetCharge(section)));
        rows.push_back(row);
        if (!block) break;
    }
    if (!entries[0].secondaryCoefApplied) return;
    rows.push_back("_Zero cross section has been changed due to secondary reactions!");
    Separator('-');
}

void IsotopeReport::AddResults()
{
    const CalcBlock& table = ResultColumns();
    const int end = table.GetFirstCupColumn();
    bool behindCup = false;
    for (int i = 0; i < table.GetCount(); ++i) {
        // Puts the first seven rows in an order of their own; from i = 7 on the table's order
        // holds. The list has to hold the columns 0 to 6 once each, or a column would be shown
        // twice or be missing.
        static constexpr int first[] = {ColReaction, ColRate, ColTotalTransmission, ColReactionTotal,
                                        ColAllReactionsTotal, ColCrossSectionTarget, ColCrossSectionStripper};
        const int column = i < static_cast<int>(std::size(first)) ? first[i] : i;
        const ResultColumn& descriptor = table[column];
        if (column == ColAllReactionsTotal && entries.size() > 1) continue;
        if (descriptor.state == ColumnState::DoesNotApply || !descriptor.shown) continue;
        // Past the cup only columns of text are still listed. The flag is set after AddResult, so
        // the cup itself keeps its row.
        if (behindCup && descriptor.state != ColumnState::Text) continue;
        AddResult(column, column == end);
        behindCup |= column == end;
    }
}

// The limits apply to the value before it becomes a percentage. A fraction of 0.004 is written
// with %.3f as 0.400, 3e-6 as 3.00e-04, 0.5 in the column's own format, each then tidied. Values
// that are not percentages keep their format up to 1000 and get an exponent above.
std::string ResultValueText(double value, const char* format, bool percent)
{
    if (percent || value > 1000) {
        if (value > 0 && value < 1e-5) format = "%.2e";
        else if (value < 0.01) format = "%.3f";
        else if (value > 1) format = "%.2e";
    }
    return TidyNumberText(Format(format, percent ? 100 * value : value));
}

void IsotopeReport::AddResult(int column, bool isEnd)
{
    const ResultColumn& descriptor = ResultColumns()[column];
    const bool isBlock = descriptor.state == ColumnState::Header;
    std::string row(1, isBlock || column == ColRate ? '_' : ' ');
    if (isBlock) {
        PutAtColumn(row, LabelColumn, descriptor.owner);
        PutBehind(row, ValueColumn, "(%)");
    } else if (column == ColCrossSectionTarget && Options().mechanism == Mechanism::Isol) {
        PutAtColumn(row, LabelColumn, "Intensity Coefficient");
    } else {
        PutAtColumn(row, LabelColumn, descriptor.title);
    }
    for (size_t k = 0; k < entries.size() && !isEnd; ++k) {
        const Ccalc& entry = entries[k];
        std::string text;
        if (descriptor.state == ColumnState::Text)
            text = entry.GetFlag() ? "BEAM" : TransportMechanismShortNames[std::clamp(entry.GetMechanism(), 0, TransportMechanismCount - 1)];
        else if (column == ColCrossSectionTarget && entry.GetFlag())
            text = "beam";
        else
            text = ResultValueText(entry.Get(column), descriptor.format, descriptor.percent);
        // Entry k starts at 35 + 10 * k, as in AddCharges, so the numbers stand under the charges
        // they belong to.
        PutAtColumn(row, FirstEntry + EntryWidth * k, text);
    }
    rows.push_back(row);
}

// ---------------------------------------------------------------- masses and decay

void IsotopeReport::AddDatabaseValues(int record)
{
    const auto field = [&](int number) { return d_gettext(NuclideDatabase(), record, number); };
    const auto add = [&](const char* label, const std::string& value, const std::string& error, const char* unit = "") {
        std::string row = Marked(' ', LabelColumn, label);
        PutAtColumn(row, ValueColumn, value);
        PutAtColumn(row, ErrorColumn, error);
        if (value != "*") PutBehind(row, EnergyUnitColumn, unit);
        rows.push_back(row);
    };
    const auto addDecay = [&](const char* label, int property) {
        // Preset, so that a property without an error shows an asterisk.
        double error = NoValue;
        const double value = GetNuclearProperty(nucleus, property, &error);
        add(label, HasValue(value) ? Format("%.4f", value) : "*", HasValue(error) ? Format("%.4f", error) : "*", "MeV");
    };
    add("AME2012 index", field(1), "error");
    add("Mass excess, [MeV]", field(5), field(16));
    add("Binding energy", field(6), field(16), "MeV");
    addDecay("Beta- decay", Property::QBetaMinus);
    addDecay("Beta+ decay", Property::QBetaPlus);
    const struct { const char* label; int value, error; } others[] = {
        {"S(2n)", 8, 18}, {"S(2p)", 9, 19}, {"Q(alpha)", 10, 20}, {"S(n)", 11, 21}, {"S(p)", 12, 22}};
    for (auto& [label, value, error] : others) add(label, field(value), field(error), "MeV");

    const DatabaseHalfLife life = FindDatabaseHalfLife(nucleus);
    // A note replaces the half-life, and an abundance above 0 means stable; a half-life with its
    // unit is given when neither holds.
    if (life.isPrivate) add("T1/2 note:", life.note, "");
    else if (life.abundance > 0) add("<Stable> Abundance:", Format("%.4g%%", life.abundance), "");
    else add("T 1/2", field(13) + " " + field(14), field(15));

    // Codes of the isotope map that stand for two ways to decay; the first one's share is known for some nuclei.
    static constexpr int twoModes[] = {4, 6, 7, 9, 10, 12, 13, 14, 17, 18};
    if (std::ranges::find(twoModes, GetIsotopeCode(nucleus)) == std::end(twoModes)) return;
    double first = BranchingRatios().GetForNucleus(nucleus);
    // An unknown share counts as one half. The limits keep the second share, 1 - first, from
    // becoming negative: 0.873 gives 87.3 and 12.7 percent, 1.2 gives 100 and 0.
    first = HasValue(first) ? std::clamp(first, 0., 1.) : 0.5;
    const auto percent = [](double share) { return TidyNumberText(Format("%.3f", 100 * share)) + "%"; };
    add("Branching", percent(first) + ", " + percent(1 - first), "");
}

void IsotopeReport::AddMassTableValues()
{
    rows.push_back(" Information for this isotope is absent in the AME2012 database!");
    const s_mass& masses = Masses();
    const int formula = masses.GetMassFormula();
    rows.push_back((masses.GetMassMethod() == 0
                        ? Format(" Database(%s) + LDM #%d", MassDataBaseNames[masses.GetMassDataBase()], formula)
                        : Format(" LDM #%s", MassFormulaNames[formula]))
                   + " is used to get masses");
    rows.push_back(" ");
    const struct { const char* label; int property; } values[] = {
        {"ME", Property::MassExcess}, {"BE", Property::BindingEnergy}, {"BE/A", Property::BindingPerNucleon},
        {"S1n", Property::S1n}, {"S2n", Property::S2n}, {"S1p", Property::S1p}, {"S2p", Property::S2p},
        {"Qa", Property::QAlpha}, {"BetaM", Property::QBetaMinus}, {"BetaP", Property::QBetaPlus}};
    for (auto& [label, property] : values) {
        // Inside the loop, so that the error of one property cannot pass to the next.
        double error = NoValue;
        const double value = GetNuclearProperty(nucleus, property, &error);
        std::string row = Marked(' ', LabelColumn, label);
        PutAtColumn(row, MassColumn, HasValue(value) ? Format("%.3f", value) : "*");
        if (HasValue(value) && HasValue(error)) PutBehind(row, MassErrorColumn, Format("%.3f", error));
        if (HasValue(value)) PutBehind(row, MassUnitColumn, "MeV");
        rows.push_back(row);
    }
}

// ---------------------------------------------------------------- reaction, cross sections, isomers

void IsotopeReport::AddReactionEnergy()
{
    // In Coulomb fission the beam nucleus breaks up by itself, so the target is left out of the
    // energy balance and of the label.
    const bool beamAlone = Options().mechanism == Mechanism::CoulombFission;
    double error = NoValue;
    const double energy_MeV = GetReactionQValue(nucleus, &error, !beamAlone);
    if (!HasValue(energy_MeV)) {
        rows.push_back(" Q-reaction is unknown");
        return;
    }
    std::string row = Format(" Q-reaction (%s -> f1+f2)  %.2f MeV", beamAlone ? "b" : "b+t", energy_MeV);
    if (HasValue(error)) row += Format("   (error=%.4f MeV)", error);
    rows.push_back(row);
}

void IsotopeReport::AddUserCrossSections()
{
    const std::vector<Ccross>& list = UserCrossSections().GetEntries();
    bool found = false;
    for (size_t i = 0; i < list.size(); ++i) {
        const Ccross& entry = list[i];
        if (!entry.nucleus.IsSameNucleus(nucleus)) continue;
        found = true;
        // N is the place in the whole list of user cross sections, counted from 0, not among the
        // rows shown; it identifies the entry. The marker '_' stands for a differential one.
        rows.push_back(Format("%cN=%-4d user cross section : %.2e(%.2e)mb for %s  %s", entry.differential ? '_' : '+',
                              static_cast<int>(i), entry.value, entry.error,
                              ReactionMechanismNames[std::clamp(entry.reaction, 0, 8)],
                              entry.differential ? "[ Diff. CS ]" : " "));
    }
    if (!found) rows.push_back(" No user cross sections were found for this isotope");
}

void IsotopeReport::AddIsomers()
{
    const int place = FindIsomer(nucleus);
    // Both are needed: a calculated isomer and a record in the database. The place is counted from
    // 0, the record from 1.
    if (place < 0 || FindIsomerRecord(nucleus) < 1) return;
    const Cisomer& isomer = CalculatedNuclei().isomers.GetIsomers()[place];
    // The sum over the levels is taken as gammas per fragment; times the ion rate it gives gammas
    // per second: 0.02 at 500 ions a second makes 10.
    const double seen = isomer.SumLevelValues();
    Separator('+');
    rows.push_back(Format("+ Isomeric states: gamma/frag=%7.2e   IT=%7.2e/s", seen, seen * isomer.GetIonRate()));
    rows.push_back(" ");
    rows.push_back(" E_gamma\tT12[mks]\t  ITrt&Ig\t Efficien\tg-AcqGate\tProduct");
    for (const IsomerLevel& level : isomer.GetLevels())
        rows.push_back(Format("  %6.1f\t%8.3e\t  %6.1e\t% 7.2e\t% 7.2e\t% 7.2e", level.energy_keV, level.halfLife_us,
                              level.population, level.efficiency, level.decayFraction, level.detectedFraction));
}
