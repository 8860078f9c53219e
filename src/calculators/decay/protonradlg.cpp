#include "calculators/decay/protonradlg.h"

#include "calculators/decay/shellscheme.h"
#include "calculators/figures.h"
#include "nucdata/decay/decaymodels.h"
#include "nucdata/tables/shell.h"
#include "platform/novalue.h"
#include "platform/options.h"
#include "platform/text.h"
#include "windows/panes/showbitwin.h"

#include <QtWidgets>

static constexpr int ShownL = 3, ToHalfLife = TProtonRADlg::HalfLife1p - TProtonRADlg::Width1p;

TProtonRADlg::TProtonRADlg(Host host) : DecayDialog(host, "Proton Radioactivity")
{
    OptionRecord& options = Options();
    std::vector<std::string> momenta = {"Calculation (spherical case)"};
    for (int L = 0; L <= 6; ++L) momenta.push_back(Format("L = %d", L));

    QList<Row> energies = {{MassSourceRow()}, {Label(DecayText)}};
    int id = FirstSeparation;
    for (const char* name : {"S_1p", "S_2p", "S_1p + CB", "S_2p + CB"})
        energies << Row{name, Figure(Label(id++)), "MeV"};
    Button(Shells, "Shells in a harmonic oscillator");
    On(Shells, [this] {
        const char* title = "Nuclear shells in a harmonic oscillator with orbit-orbit and spin-orbit terms";
        (new TShowBitWin(Here(), title, DrawShellScheme()))->show();
    });

    Open({{NucleusBox(), Group("Energies", energies)},
          {Group("One-particle Proton levels (spherical case)",
                 {{Beside({"Configuration =", Figure(Label(Configuration), 17), "L =", Figure(Label(Orbital), 2)})},
                  {Beside({Control(Shells)})}}),
           CodeBox("1 -  proton_f", options.protonCode, options.protonRadius)},
          {WidthBox("1p-emission", Width1p, Bound), WidthBox("2p-emission", Width2p, Bound2p)},
          {Group("Assume the next momentum for decays",
                 {{"1p - emission", LiveList(Momentum1p, momenta, options.protonL1)},
                  {"2p - emission", LiveList(Momentum2p, momenta, options.protonL2)}}),
           Group("Result being used in the code",
                 {{"Use", LiveList(Use, {"both 1p and 2p cases", "only 1p case", "only 2p case"}, options.protonUse)},
                  {"Final result \nfor p-emission",
                   Beside({Figure(Label(Final), 11), Figure(Label(FinalUnit, "T1/2\nsec"), 4)})}})}});
}

QComboBox* TProtonRADlg::LiveList(int id, const std::vector<std::string>& lines, int& setting)
{
    QComboBox* list = ComboBox(id, lines);
    Choose(id, setting);
    On(id, [this, id, &setting] {
        setting = Chosen(id);
        CheckNucleus();
    });
    RestoreOnCancel(setting);
    return list;
}

QWidget* TProtonRADlg::WidthBox(const char* title, int firstWidth, int bound)
{
    QList<Row> rows = {{"L   ", "Width (MeV)  ", "T (sec)"}};
    for (int L = 0; L <= ShownL; ++L)
        rows << Row{QString::number(L), Figure(Label(firstWidth + L)), Figure(Label(firstWidth + ToHalfLife + L))};
    return Group(title, rows << Row{ClassMarkers(bound)});
}

void TProtonRADlg::ShowWidths(int protons, int firstWidth, int barrierClass, double separation_MeV)
{
    const bool emits = barrierClass == 0 && nucleus.GetZ() > protons;
    const DecayWidths widths =
        emits ? GetProtonEmissionWidths(nucleus, protons, ShownL, separation_MeV) : DecayWidths{};
    for (int L = 0; L <= ShownL; ++L) {
        const int width = firstWidth + L;
        ShowFigure(*this, width, "%.1e", widths[L] > 0 ? widths[L] : NoValue);
        ShowFigure(*this, width + ToHalfLife, "%.1e", widths[L] > 0 ? DecayWidthConstant / widths[L] : NoValue);
        for (int id : {width, width + ToHalfLife}) Show(id, emits);
    }
}

void TProtonRADlg::OnNucleusValid()
{
    DecayData data;
    const double halfLife_s = CalcProtonEmissionHalfLife(nucleus, &data);
    SetText(DecayText, data.GetText());
    int id = FirstSeparation;
    for (double energy : {data.S1p, data.S2p, data.S1pBarrier, data.S2pBarrier})
        ShowFigure(*this, id++, "%.3f", energy);
    const std::optional<SubLevel> level = Shell::GetLevelOfNucleon(nucleus.GetZ());
    SetText(Configuration, level ? level->GetText() : " ");
    SetText(Orbital, level ? std::to_string(level->GetOrbitalL()) : " ");

    // Hydrogen and helium have no inner protons to lose.
    const int one = nucleus.GetZ() > 1 ? GetProtonClass(data.S1p, data.S1pBarrier) : 1;
    const int two = nucleus.GetZ() > 2 ? GetProtonClass(data.S2p, data.S2pBarrier) : 1;
    ShowWidths(1, Width1p, one, data.S1p);
    ShowWidths(2, Width2p, two, data.S2p);
    ShowClass(Bound, one);
    ShowClass(Bound2p, two);

    const bool noWidth = halfLife_s > 0 && (one == 0 || two == 0) && !(Options().protonRadius > 0);
    Show(FinalUnit, halfLife_s >= 0 && halfLife_s <= 1e19);
    SetText(Final, noWidth              ? " "
                   : halfLife_s < 0     ? "xp-unbound"
                   : halfLife_s > 1e19  ? "xp-bound"
                                        : Format("%.1e", halfLife_s));
}
