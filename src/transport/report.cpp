/*
 * Builds the results of a calculation as one plain text of fixed-width columns, and can write it
 * to a file. MakeResultsReport owns the string, and the Print functions append to it, so the order
 * of the calls is the layout. They read the shared state (Options, Settings, Blocks,
 * CalculatedNuclei) directly instead of getting it passed. The distribution table prints stored
 * results, while the ellipse tables trace test rays for the nuclei again. The nuclei have to be
 * sorted before the tables, because the sum rows rely on records of one nucleus standing together.
 */
#include "transport/report.h"

#include "beamline/blocks/block_d.h"
#include "beamline/blocks/block_drift.h"
#include "beamline/blocks/block_wedge.h"
#include "beamline/blocks/block_wien.h"
#include "beamline/optics/testrays.h"
#include "nucdata/decay/halflife.h"
#include "nucdata/matter/chargestates.h"
#include "nucdata/proj.h"
#include "platform/files.h"
#include "platform/novalue.h"
#include "platform/options.h"
#include "platform/text.h"
#include "platform/user.h"
#include "reactions/fragmentvelocity.h"
#include "reactions/fragmentwidth.h"
#include "reactions/mechanismnames.h"
#include "transport/registry.h"
#include "transport/testrayrequest.h"

#include <algorithm>
#include <cmath>
#include <ctime>

namespace {

const char* const ShortMechanism[TransportMechanismCount] = {"FA", "FR", "FF", "CF", "AL", "AM",
                                                             "AH", "TB", "IS", "T1", "T2", "T3"};
const char* const FriedmanModeNames[4] = {"Energy from Qg", "Excitation from dSurface", "Qg + dSurface", "Qg"};
const char* const ConvolutionModeNames[3] = {"Qg", "dSurface", "Qg+Surface"};
const char* const MultipoleNames[4] = {"m-drift", "QUADrupole", "SEXTupole", "MULTipole"};
const char* const IntensityUnitNames[4] = {"enA", "pnA", "pps", "kW "};
const char* YesNo(int value) { return value ? "Yes" : "No"; }

// A negative count must become 0 here, because append takes an unsigned size and would see a huge
// number.
void Repeat(std::string& text, char c, int count) { text.append(std::max(count, 0), c); }
void Repeat(std::string& text, const char* piece, int count) { while (count-- > 0) text += piece; }

std::string Padded(std::string text, size_t width)
{
    // Only lengthens: a text already wider than the column stays whole and pushes what follows to
    // the right.
    text.resize(std::max(width, text.size()), ' ');
    return text;
}

// A text in a column of fixed width.
std::string Cell(std::string text, size_t width)
{
    // Cuts as well as pads, so the bars of a table stay aligned whatever the length of a name.
    text.resize(width, ' ');
    return text;
}

std::string Centred(const std::string& name, size_t width)
{
    if (name.size() >= width) return Cell(name.substr(0, width - 1), width);
    // With 4 letters in 13 columns, (13 - 4) / 2 gives 4 blanks before the name, and Cell adds the
    // 5 after it.
    return Cell(std::string((width - name.size()) / 2, ' ') + name, width);
}

const char Rule106[] =
    "==========================================================================================================\n";
const char Rule91[] = "===========================================================================================\n";
const char Margin[] = "              ";

// ---- set-up

void PrintLayer(std::string& report, const char* label, const Compound& layer)
{
    std::string line = Padded(label + (layer.GetEntry3() > 0 ? layer.BuildFormula() : std::string(" ")), 40);
    line += Format("%-7g mg/cm2 (%-7g microns)", layer.GetThicknessInUnit(ThicknessUnit::MgCm2),
                   layer.GetThicknessInUnit(ThicknessUnit::Micron));
    // The angle starts after 72 characters, or after two blanks when the line is too long for
    // that: 60 characters grow to 72, but 75 to 77.
    line = Padded(line, line.size() + 1 < 72 ? 72 : line.size() + 2);
    // The factor is 1000 * pi / 180, from degrees to milliradians, so 2 degrees print as 34.91
    // mrad.
    report += line + Format("angle=%.2f mrad\n", layer.GetAngle() * 17.453292519943297);
}

// Adds lines that depend on the chosen velocity and width methods; the lines with the velocity
// options and Sigma0 appear for all of them. Method numbers are clamped before they index a name
// table, so a number out of range prints the nearest name.
void PrintFragmentationModels(std::string& report)
{
    const OptionRecord& o = Options();
    const double surface = Settings().evaporation.Gamma_Surface;
    const std::string velocity = o.velocityMethod == ConstantVelocity
                                     ? Format("%.3f", o.V0)
                                     : VelocityMethodNames[std::clamp(o.velocityMethod, 0, 5)];
    AppendFormat(report, "\n         Mechanism : Vopt/Vbeam=%s       Momentum=%s", velocity.c_str(),
                 WidthMethodNames[std::clamp(o.widthMethod, 0, 3)]);
    if (o.velocityMethod == BorrelVelocity)
        AppendFormat(report, "\n                   : BindingEnergy=%.3f MeV    Shift of VV0 calc=%.4f",
                     o.BindingEnergyVV0, o.ShiftVV0);
    AppendFormat(report, "\n                   : Velocity options - Exceed=%s  g=%.3f MeV/fm^2",
                 YesNo(o.VelocityExceed), surface);
    if (o.velocityMethod == RamiVelocity) AppendFormat(report, "  prefragment=%s", YesNo(o.Prefragment_Rami));
    if (o.widthMethod == GoldhaberWidth || o.widthMethod == MorrisseyWidth)
        AppendFormat(report, "\n                   : Momentum options - %s=%s       %s=%s", "Coulomb energy",
                     YesNo(o.sigmaCorr[0]), "Projectile mass", YesNo(o.sigmaCorr[1]));
    AppendFormat(report, "\n                   : Sigma0=%.1f  SigmaD=%.1f  SigmaM=%.1f Sigma0conv=%.1f MeV/c", o.Sigma0,
                 o.SigmaD, o.SigmaM, o.SigmaConvol);
    if (o.widthMethod == FriedmanWidth)
        AppendFormat(report, "\n                   : mode=%s   prefragment=%s   coulomb=%s",
                     FriedmanModeNames[std::clamp(o.friedmanMode, 0, 3)], YesNo(o.Prefragment_Fri),
                     YesNo(o.Coulomb_Friedman));
    if (o.widthMethod == ConvolutionWidth) {
        const int mode = std::clamp(o.convolutionMode, 0, 2);
        AppendFormat(report, "\n                   : mode=%s     coef=%.4f     shift=%.4f", ConvolutionModeNames[mode],
                     o.CoefConv[mode], o.ShiftConv[mode]);
    } else
        AppendFormat(report, "\n                   : Asymmetry=%.3f %%", o.Asymmetry);
}

void PrintHeader(std::string& report, const ReportTitle& title)
{
    const OptionRecord& o = Options();
    const Cproj& beam = Projectile();
    const std::time_t now = std::time(nullptr);
    // Copied at once, since localtime returns a pointer to storage that a later call overwrites.
    const std::tm t = *std::localtime(&now);
    AppendFormat(report, "                    KOVA++ calculations     %s\n\n",
                 Format("Version %s", ProgramVersion).c_str());
    report += "  File : " + title.file + " \nConfig : " + title.configuration + " \nOption : " + title.options + " \n";
    AppendFormat(report, "  Date : %d-%d-%d    Time : %2d:%02d:%02d \n", t.tm_mday, t.tm_mon + 1, t.tm_year + 1900,
                 t.tm_hour, t.tm_min, t.tm_sec);
    report += " Title : " + title.title + " \n\n";
    AppendFormat(report, "          Projectile : %s at %g MeV/u - Intensity : %g %.3s\n", beam.GetName(1).c_str(),
                 beam.energy_MeVu, beam.GetIntensity(), IntensityUnitNames[static_cast<int>(beam.GetIntensityUnit())]);
    PrintLayer(report, "          Target     : ", Blocks().Target().material);
    if (Blocks().Stripper().GetThickness() > 0)
        PrintLayer(report, "          Stripper   : ", Blocks().Stripper().material);
    AppendFormat(report, "          Settings on: %s\n\n", SettingFragment().GetName(o.chargeStatesOn ? 4 : 0).c_str());
    const Compound& target = Blocks().Target().material;
    const bool onOneElement = Mechanism::SharesTargetNucleons(o.mechanism);
    // The text behind c_str() is a temporary that lives until the end of this statement; a pointer
    // kept in a variable of its own would dangle.
    AppendFormat(report, "            Reaction : %s%s\n",
                 ReactionMechanismNames[std::clamp(o.mechanism, 0, TransportMechanismCount - 1)],
                 onOneElement && target.IsMixture() ? (" on " + Celement(target).GetName()).c_str() : "");
    if (o.mechanism == Mechanism::Fragmentation) PrintFragmentationModels(report);
    AppendFormat(report, "\n           Methods : Cross Section=%d  Charge states=%d  EnergyLoss=%d  NP=%i  NPevap=%i\n",
                 o.crossSectionMethod, o.chargeModel, o.energyLossMethod, o.NP, Settings().evaporation.NPevaporation);
    if (o.chargeStatesOn && o.chargeModel == LeonCharges)
        AppendFormat(report, "            Correction for charge state distribution - Width=%.3f   gZt=%.3f\n",
                     o.G_LeonD, o.G_LeonA);
    AppendFormat(report, "                   : Secondary reactions=%s\n", o.SecondaryReactions ? "On" : "Off");
}

// Gives the text for the last column of the block table. Dipoles, Wien filters and drifts return
// from the switch; other kinds are described by their material, or by nothing if they have none.
std::string DescribeBlock(BLOCK& block)
{
    switch (block.GetKind()) {
        case BlockKind::Dipole: {
            const auto& dipole = static_cast<BLOCK_D&>(block);
            const double brho = dipole.GetBrho();
            // A radius of 0 prints a field of 0 instead of dividing by it. Otherwise 3.2 Tm over
            // 1.6 m gives 2 T.
            return Format("Brho=%.4f Tm   (B=%.4f T)", brho, dipole.radius_m > 0 ? brho / dipole.radius_m : 0);
        }
        case BlockKind::Wien: {
            const auto& filter = static_cast<BLOCK_Wien&>(block);
            return Format("E=%-6g kV/m     B=%-6g G", filter.field_kVm, filter.field_G);
        }
        case BlockKind::Drift: {
            const auto& drift = static_cast<BLOCK_Drift&>(block);
            if (drift.IsEmptyDrift()) return "slits";
            const int fields = drift.CheckMultipoleFields();
            return fields >= 0 ? MultipoleNames[fields] : DriftModeNames[static_cast<int>(drift.GetMode())];
        }
        default: break;
    }
    // Has to come before the cast below, which is valid only for blocks derived from
    // BLOCK_Compound.
    if (!block.IsMaterialBlock()) return "";
    const Compound& layer = static_cast<BLOCK_Compound&>(block).material;
    if (layer.GetThickness() == 0) return "";
    std::string text = Padded(layer.BuildFormula(), 17) + Format("%-6g", layer.GetThickness());
    text = Padded(text, 25) + layer.GetUnitName();
    if (block.GetKind() == BlockKind::Wedge)
        text = Padded(text, 33) + Format("Angle=%.1fmrad ", static_cast<BLOCK_Wedge&>(block).GetSlope());
    return text;
}

void PrintBlocks(std::string& report)
{
    report += "\n          Configuration : ";
    for (BLOCK* b = Blocks().Stripper().GetNextEnabled(); b; b = b->GetNextEnabled()) report += b->GetKindLetter();
    AppendFormat(report, "        Momentum Acceptance dp/p=%.2f%% ", CalcMomentumAcceptance());
    report += std::string("\n\n") + Rule91 +
              "|     Block        |       Name      |            Principal characteristics               |\n" + Rule91;
    // Cells of 18, 17 and 52 characters with four bars make the 91 of Rule91, so they change
    // together.
    for (BLOCK* b = Blocks().Stripper().GetNextEnabled(); b; b = b->GetNextEnabled())
        report += "|" + Cell(std::string(" ") + b->GetKindName(), 18) + "|" + Cell(" " + b->GetName(), 17) + "|" +
                       Cell(" " + DescribeBlock(*b), 52) + "|\n";
    report += std::string(Rule91) + "\n";
}

// ---- tables

int Sections() { return Options().chargeStatesOn ? Options().chargeSectionCount : 0; }

// Starts a row in all the tables of nuclei: seven characters for the nucleus, four for each charge
// column and three for the mechanism. The heads and rules count on these 10 + 4 * Sections().
void PrintNucleus(std::string& report, const Ccalc& entry)
{
    AppendFormat(report, "|%3d%s|", entry.GetA(), Cell(entry.GetSymbol(), 2).c_str());
    for (int i = 0; i < Sections(); ++i) AppendFormat(report, "%3d|", entry.GetCharge(i));
    AppendFormat(report, "%.2s|", ShortMechanism[std::clamp(entry.GetMechanism(), 0, TransportMechanismCount - 1)]);
}

void PrintSectionTitles(std::string& report)
{
    for (int i = 1; i <= Sections(); ++i) AppendFormat(report, "Q%-2d|", i);
}

// Blocks that have a column each.
template <class Choice>
std::vector<BLOCK*> Columns(BLOCK* from, Choice wanted)
{
    std::vector<BLOCK*> blocks;
    for (BLOCK* b = from; b; b = b->GetNextEnabled())
        if (wanted(*b)) blocks.push_back(b);
    return blocks;
}

// Turns finished rows into a percentage for the monitor, which may be null. One object is shared
// by both groups of tables, so the percentage keeps rising from one to the next.
class Progress {
public:
    Progress(RunMonitor* monitor, int steps) : monitor(monitor), steps(std::max(steps, 1)) {}
    void Advance()
    {
        ++done;
        if (monitor) monitor->Report(100.0 * done / steps, "Calculation results");
    }

private:
    RunMonitor* monitor;
    int steps, done = 0;
};

void PrintRates(std::string& report, const Ccalc& entry, const std::vector<BLOCK*>& blocks)
{
    PrintNucleus(report, entry);
    // A gain below 1 counts as 1, so the division can only reduce the printed transmissions. With
    // a gain of 1.25, a total transmission of 0.5 prints as 50 / 1.25 = 40.
    const double gain = entry.GetOfBlock(Blocks().Target(), BlockColSecondaryReactions), divisor = std::max(gain, 1.0);
    AppendFormat(report, "%8.2e|%8.2e|%8.2e|", entry.Get(ColRate), entry.Get(ColTotalTransmission) * 100 / divisor,
                 entry.Get(ColCrossSectionTarget));
    if (Options().SecondaryReactions) report += gain <= 1.005 ? "       1|" : Format("%8.2e|", gain);
    for (BLOCK* b : blocks) {
        // Only the first block column is divided by the coefficient, as the footnote under the
        // table tells the reader.
        const double percent = entry.GetOfBlock(*b, BlockColTransmission) * 100 / (b == blocks[0] ? divisor : 1);
        const int decimals = PercentDecimals(percent);
        // Only 0 and 100 come without decimals. They get a leading blank and four places, the
        // others five, so both forms aim at five characters and a bar.
        report += decimals == 0 ? Format(" %-*.*f|", 4, 0, percent) : Format("%-*.*f|", 5, decimals, percent);
    }
    AppendFormat(report, "%8s|\n", ValueText("%.2e", GetHalfLife(entry, 0)).c_str());
}

// Takes the sum from one record of the nucleus, where it is already stored, rather than adding up
// the printed rows.
void PrintSum(std::string& report, const Ccalc& entry, int blocks)
{
    AppendFormat(report, "|%3d%s|", entry.GetA(), Cell(entry.GetSymbol(), 2).c_str());
    // Without charge columns the count is -1, which Repeat treats as nothing to do.
    Repeat(report, "---|", Sections() - 1);
    // "-- Sum|" spans the last charge column and the mechanism column, 4 + 3 characters. Without
    // charge columns, "Sum" fills the 3 of the mechanism column and takes the place of its bar.
    report += Sections() > 0 ? "-- Sum|" : "Sum";
    AppendFormat(report, "%8.2e|--------|--------|", entry.Get(ColAllReactionsTotal));
    if (Options().SecondaryReactions) report += "--------|";
    Repeat(report, "-----|", blocks);
    report += "--------|\n";
}

void PrintDistributionTable(std::string& report, Progress& progress)
{
    const bool secondary = Options().SecondaryReactions != 0;
    const std::vector<BLOCK*> blocks = Columns(Blocks().First(), [](BLOCK&) { return true; });
    const int count = static_cast<int>(blocks.size());
    // Widths follow the rows: 10 for nucleus and mechanism, 4 per charge, 9 per number column, 6
    // per block. A new column needs its share here and in the title lines.
    const auto rule = [&] {
        report += "==========";
        Repeat(report, "====", Sections());
        if (secondary) report += "=========";
        report += "===========================";
        Repeat(report, '=', 6 * count);
        report += "=========\n";
    };
    report +=
        "\n                       Transmission and Rate calculations\n\nCalculated by \"Distribution\" method\n\n";
    rule();
    report += "| A Z |";
    PrintSectionTitles(report);
    report += std::string("Re|  Rate  | Total* |   CS   |") + (secondary ? "SecReact|" : "");
    for (BLOCK* b : blocks) report += Cell(b->GetName(), 5) + "|";
    report += "  T 1/2 |\n|     |";
    Repeat(report, "   |", Sections());
    report += std::string("  |  (pps) | Trans% |  (mb)  |") + (secondary ? "  coef. |" : "");
    Repeat(report, "trans|", count);
    report += "   sec  |\n|-----|";
    Repeat(report, "---|", Sections());
    report += std::string("--|--------|--------|--------|") + (secondary ? "--------|" : "");
    Repeat(report, "-----|", count);
    report += "--------|\n";

    const std::vector<Ccalc>& nuclei = CalculatedNuclei().nuclei;
    const bool sums = Options().chargeStatesOn || Mechanism::IsAbrasionFission(Options().mechanism);
    for (size_t i = 0; i < nuclei.size(); ++i) {
        PrintRates(report, nuclei[i], blocks);
        progress.Advance();
        // Looks one record ahead; the size test comes first so that nothing is read past the end.
        // Records of one nucleus must be neighbours, or it would get several sum rows.
        const bool lastOfNucleus = i + 1 == nuclei.size() || !nuclei[i + 1].IsSameNucleus(nuclei[i]);
        if (sums && lastOfNucleus) PrintSum(report, nuclei[i], count);
    }
    rule();
    AppendFormat(report, "\n                    ALMOST : %-7.2g pps", CalculatedNuclei().rateSum);
    if (secondary)
        report += "\n\n* - Total & Target transmissions are decreased by the Secondary Reactions coefficient\n";
}

TestRayRequest RequestFor(const Ccalc& entry)
{
    // Callers get a new request for each trace and set only the blocks they need, so no setting
    // carries over from the trace before.
    TestRayRequest request = MakeTestRayRequest(entry);
    request.bunch = 1;
    return request;
}

// Heads the two block tables. The width is a block's column without its last bar: 13 is 7 + 1 + 5
// for the energies, 14 is 7 + 1 + 6 for the losses. Both titles and dashes must be width + 1
// characters long.
void PrintTableHead(std::string& report, const std::vector<BLOCK*>& blocks, int width, const char* titles,
                    const char* dashes)
{
    report += "==========";
    Repeat(report, "====", Sections());
    Repeat(report, '=', (width + 1) * static_cast<int>(blocks.size()));
    report += "\n|        ";
    Repeat(report, "    ", Sections());
    report += "|";
    for (BLOCK* b : blocks) report += Centred(b->GetName(), width) + "|";
    report += width == 13 ? "\n|--------" : "\n|-----";
    Repeat(report, "----", Sections());
    report += width == 13 ? "|" : "---|";
    for (size_t i = 0; i < blocks.size(); ++i) report += std::string(width, '-') + "|";
    report += "\n| A Z |";
    PrintSectionTitles(report);
    report += "Re|";
    Repeat(report, titles, static_cast<int>(blocks.size()));
    report += "\n|-----|";
    Repeat(report, "---|", Sections());
    report += "--|";
    Repeat(report, dashes, static_cast<int>(blocks.size()));
    report += "\n";
}

// Test rays have no value where a nucleus does not get, and none for one made behind the target whose parents are not known.
std::string ValueOrDash(double value, int width, int decimals)
{
    // Infinite and NaN results are treated like a missing value. The dash is right-aligned: for
    // width 7 it follows six blanks.
    return HasValue(FiniteOrNoValue(value)) ? Format("%*.*f", width, decimals, value) : std::string(width - 1, ' ') + "-";
}

void PrintValue(std::string& report, double value, int width)
{
    // Two decimals unless the number needs the room: 12345.6 in 7 places keeps one, as 7 - 5 - 1 =
    // 1.
    report += ValueOrDash(value, width, std::min(2, FitDecimals(value, width))) + "|";
}

// A row for each nucleus with a value and its width at every block, as test rays give them.
void PrintValuesAtBlocks(std::string& report, Progress& progress, const std::vector<BLOCK*>& blocks, int digitsOfWidth,
                         BLOCK* TestRayRequest::*where, TestRayRequest::Value TestRayRequest::*what)
{
    // The member pointers tell which block field to set and which result to read, so the energy
    // and energy-loss tables share this loop. Rays are traced once for each pair of nucleus and
    // block, so the time grows with the product of both.
    for (const Ccalc& entry : CalculatedNuclei().nuclei) {
        PrintNucleus(report, entry);
        for (BLOCK* b : blocks) {
            TestRayRequest request = RequestFor(entry);
            request.*where = b;
            TraceTestRays(request);
            PrintValue(report, (request.*what).mean, 7);
            PrintValue(report, (request.*what).width, digitsOfWidth);
        }
        report += "\n";
        progress.Advance();
    }
}

void PrintTimesOfFlight(std::string& report, Progress& progress, BLOCK* start, BLOCK* stop)
{
    // A start by RF adds the column "TOF HF" in front of the other four; the count of values, the
    // titles and the printing below have to agree on this.
    const bool byRF = Settings().plots.acquisitionStart == 1;
    const int values = byRF ? 5 : 4;
    AppendFormat(report, "\n%s     Start of TOF = %s         Stop of TOF = %s\n", Margin, start->GetName().c_str(),
                 stop->GetName().c_str());
    AppendFormat(report, "%s     Acquisition start = %s     Length = %.2f m\n\n", Margin, byRF ? "RF" : "Detector",
                 GetPathLengthBetween(start, stop));
    const auto rule = [&] {
        AppendFormat(report, "%s==========", Margin);
        Repeat(report, "====", Sections());
        Repeat(report, "==========", values);
        report += "\n";
    };
    rule();
    AppendFormat(report, "%s| A Z |", Margin);
    PrintSectionTitles(report);
    AppendFormat(report, "Re|%s   TOF   |  dTOF   |  Energy | dEnergy |\n%s|     |", byRF ? " TOF HF  |" : "", Margin);
    Repeat(report, "   |", Sections());
    AppendFormat(report, "  |%s  (ns)   |  (ns)   | (MeV/u) | (MeV/u) |\n%s|-----|", byRF ? "  (ns)   |" : "", Margin);
    Repeat(report, "---|", Sections());
    report += "--|";
    Repeat(report, "---------|", values);
    report += "\n";
    for (const Ccalc& entry : CalculatedNuclei().nuclei) {
        TestRayRequest request = RequestFor(entry);
        request.tofStart = start;
        request.tofStop = request.energyBlock = stop;
        TraceTestRays(request);
        report += Margin;
        PrintNucleus(report, entry);
        const auto print = [&](double value) { report += " " + ValueOrDash(value, 7, 2) + " |"; };
        if (byRF) print(request.tof_ns.mean);
        print(request.rawTof_ns);
        print(request.tof_ns.width);
        print(entry.Get(ColEnergyAfterTarget));
        print(entry.Get(ColEnergyDeviation));
        report += "\n";
        progress.Advance();
    }
    rule();
    report += "\n\n";
}

void PrintEllipseTables(std::string& report, Progress& progress)
{
    const PlotSettings& plots = Settings().plots;
    AppendFormat(report,
                 "\n\n%s================== Time of flight, energy and energy loss calculations (3 tables) "
                 "========================\n%s\n",
                 Rule106, Rule106);
    AppendFormat(report,
                 "\nCalculated by \"Ellipse\" method\n\n%s     Table 1.     Time of flight, Energy after stripper\n",
                 Margin);

    // Finds a detector by its label. A label that matches no block, a disabled block, a block
    // without material and the stripper all give null.
    const auto detector = [](const std::string& label) {
        BLOCK* block = FindBlockByLabel(label);
        const bool counts = block && block->IsEnabled() && block->IsMaterialBlock() && block != &Blocks().Stripper();
        return counts ? block : nullptr;
    };
    // With an RF start the target is the starting point and the label in tofStart is ignored; the
    // stop has to be a detector in either case.
    BLOCK* const start = plots.acquisitionStart == 1 ? &Blocks().Target() : detector(plots.tofStart);
    BLOCK* const stop = detector(plots.tofStop);
    if (!start || !stop) {
        // The return also skips tables 2 and 3, and their progress steps stay unreported.
        report += "\n  Start of TOF  or   Stop of TOF  is not defined!!!!";
        return;
    }
    PrintTimesOfFlight(report, progress, start, stop);

    AppendFormat(report, "%s     Table 2.     Energy after blocks\n\n", Margin);
    const std::vector<BLOCK*> all = Columns(Blocks().Stripper().GetNextEnabled(), [](BLOCK&) { return true; });
    PrintTableHead(report, all, 13, "E-MeV/u| dE  |", "-------|-----|");
    // 5 places for the spread, 7 for the mean and the bar between them fill the 13 passed to the
    // head above.
    PrintValuesAtBlocks(report, progress, all, 5, &TestRayRequest::energyBlock, &TestRayRequest::energyThere_MeVu);
    report += "=======";
    Repeat(report, "====", Sections());
    Repeat(report, '=', 14 * static_cast<int>(all.size()));
    report += "\n\n\n";

    AppendFormat(report, "%s     Table 3.     Energy loss in materials (MeV)\n\n", Margin);
    const std::vector<BLOCK*> layers = Columns(Blocks().Stripper().GetNextEnabled(), [](BLOCK& b) {
        return b.IsMaterialBlock() && static_cast<BLOCK_Compound&>(b).material.GetEntry3() > 0;
    });
    PrintTableHead(report, layers, 14, " Eloss |dEloss|", "-------|------|");
    PrintValuesAtBlocks(report, progress, layers, 6, &TestRayRequest::dE, &TestRayRequest::loss_MeV);
    report += "==========";
    Repeat(report, "====", Sections());
    Repeat(report, '=', 15 * static_cast<int>(layers.size()));
    report += "\n";
}

}  // namespace

int PercentDecimals(double percent)
{
    if (percent == 0 || percent == 100) return 0;
    // 99.97 prints as 100.0, 45.678 as 45.68 and 4.5678 as 4.568, five characters each.
    return percent + 0.05 >= 100 ? 1 : percent >= 10 ? 2 : 3;
}

int FitDecimals(double value, int width)
{
    // Written with ! so that NaN is caught along with zero and negative values, before log10 sees
    // them.
    if (!(value > 0)) return 0;
    // 250 has a log10 of 2.4 and so 3 digits; in width 7 that leaves 7 - 3 - 1 = 3 decimals, where
    // the 1 is for the point. Values below 1 count one digit for the leading zero.
    const int digits = std::max(1, static_cast<int>(std::log10(value) + 1));
    return std::max(0, width - digits - 1);
}

// The header and the block table are printed whatever part is asked for; BlocksOnly selects
// neither group of tables.
std::string MakeResultsReport(const ReportTitle& title, ReportPart part, RunMonitor* monitor)
{
    std::string report;
    PrintHeader(report, title);
    PrintBlocks(report);
    const int n = static_cast<int>(CalculatedNuclei().nuclei.size());
    if (n == 0) {
        AppendFormat(report, "\n                    ALMOST : %-7.2g pps\n", CalculatedNuclei().rateSum);
        return report;
    }
    // Reorders the shared list itself, so the new order outlasts the report.
    SortCalculatedNuclei();
    const bool distributions = part == ReportPart::All || part == ReportPart::Distributions;
    const bool ellipses = part == ReportPart::All || part == ReportPart::Ellipses;
    // One step per row: n for the distribution table and n for each of the three ellipse tables,
    // so 20 nuclei with all parts make 80.
    Progress progress(monitor, (distributions ? n : 0) + (ellipses ? 3 * n : 0));
    if (distributions) PrintDistributionTable(report, progress);
    if (ellipses) PrintEllipseTables(report, progress);
    return report;
}

std::string WriteResultsReport(const std::string& path, const ReportTitle& title, ReportPart part, RunMonitor* monitor)
{
    if (WriteWholeFile(path, MakeResultsReport(title, part, monitor))) return {};
    return path + " could not be written";
}
