// The dialogs that lay out a plot over the chart: what is done in them, and the records that come back.

#include "plots/choice/fusionplotdlg.h"
#include "plots/choice/plotcs2dbdlg.h"
#include "plots/choice/systematicsdlg.h"

#include "beamline/blocks/block_compound.h"
#include "beamline/calcblock.h"
#include "beamline/setuprevision.h"
#include "drive.h"
#include "examplesetup.h"
#include "nucdata/collision/csfile.h"
#include "nucdata/proj.h"
#include "nucdata/tables/isotopemap.h"
#include "platform/text.h"
#include "testexperiment.h"

namespace {

using D = TPlotCS2Dlg;
using F = TFusionPlotDlg;
using DB = TPlotCS2DB_Dlg;

// Each test starts from the example experiment with fresh records. The dialogs write their outcome
// into these records, so a test reads the members after pressing Ok, and some fields already after
// construction.
struct PlotChoice : TestExperiment {
    PlotChoice()
    {
        OpenExample();
        Forget();
    }
    ~PlotChoice() override { Forget(); }

    // Raising the document number makes the next dialog start from first-use values. Emptying the
    // records would not do, because accepted limits are also kept outside them, as LastChains()
    // shows. The destructor calls it as well, so that a later test does not inherit choices.
    void Forget()
    {
        ++DocumentNumber();
        choice = {}, range = {}, fusion = {.low = 150, .high = 300}, fission = {}, oddEven = {}, data = {};
    }
    // Has to run before a dialog is built, since the constructors already work out barrier and
    // excitation from the reaction. The ingredient mass of 207.977 turns natural lead into 208Pb,
    // so a 48Ca projectile leads to Z = 20 + 82 = 102 and A = 48 + 208 = 256, the 256No expected
    // below.
    static void SetReaction(int mechanism, int Z, int N, double energy_MeVu)
    {
        Options().mechanism = mechanism;
        Projectile() = Cproj(Z, N, Z, energy_MeVu, 1, IntensityUnit::pnA);
        Blocks().Target().material = Compound(82, 0.5, ThicknessUnit::MgCm2);
        Blocks().Target().material.SetIngredientMass(0, 207.977);
    }
    // Puts the common part of all dialogs into one line, so a failed comparison shows every value
    // at once. The flag twoDimensional is added to 1 to give 1D or 2D.
    std::string Chains() const
    {
        return Format("kind %d axis %d %dD, %d to %d parity %d, method %d", choice.kind, choice.axis,
                      1 + choice.twoDimensional, range.first, range.last, range.parity, range.method);
    }

    ScriptedUser user;
    Commands commands;
    // Must stay below user and commands: members are constructed in the order of declaration, and
    // the host is given both.
    Host host{nullptr, user, commands};
    PlotTypeChoice choice;
    PlotTypeRange range;
    FusionPlotChoice fusion;
    FissionPlotChoice fission;
    OddEvenChoice oddEven;
    DataSetChoice data;
    // Z and N, thus 102 + 152 = 254, the 254No in the expected file name.
    Celement residue{102, 152};
};

// A click, a text typed, or with "#" a line picked.
struct Step {
    // A null text means a click, while an empty string is typed and so clears a field.
    int id;
    const char* text = nullptr;
};

// The null test must come first, because the next branch reads the first character. Steps run
// strictly in the order given, and this matters: the dialogs react to each one, so a later step
// can undo what an earlier one selected.
void Do(const Dialog& dialog, const std::vector<Step>& steps)
{
    for (auto [id, text] : steps)
        if (!text) Press(dialog, id);
        else if (*text == '#') Pick(dialog, id, std::atoi(text + 1));
        else Type(dialog, id, text);
}

// Runs one table over all dialog types. A case lists only the steps before Ok; the loop presses Ok
// itself and compares the common line, then whatever the case checks on its own.
TEST_F(PlotChoice, EveryDialogReturnsWhatWasChosen)
{
    using Make = std::function<Dialog*()>;
    // Factories rather than finished dialogs: a constructor already writes to the records, so it
    // may run only after Forget() has cleared them for its case.
    const Make yields = [&] { return new TPlotCSnewDlg(host, choice, range, 0); };
    // The kind is captured by value, because the parameter is gone by the time the loop calls the
    // returned factory.
    const auto ofData = [&](DataKind kind) { return [=, this] { return new DB(host, kind, choice, range, data); }; };
    const auto TKE = FissionPlotMode::TKE, CS = FissionPlotMode::CrossSections;
    // The expected lines also pin down side effects of a step. Take the case where a rule selects:
    // with 16 to 20 chosen, parity 1 and method 1 are picked, then the upper limit goes back to
    // 16. A single chain has no use for parity and selects all methods, so the result is parity 0
    // and method 5, not what was picked.
    const struct {
        const char* what;
        Make make;
        std::vector<Step> steps;
        const char* chains;
        // Cases whose outcome is fully told by the common line leave this out and pass.
        std::function<bool()> own = [] { return true; };
    } cases[] = {
        {"one chain of isobars",
         [&] { return new TPlotCS1Dlg(host, choice, range); },
         {{D::Kind + 1}, {D::ChainValue, "42"}},
         "kind 1 axis 0 1D, 42 to 42 parity 0, method 0"},
        {"first use: the element of the setting fragment by all methods",
         yields,
         {},
         "kind 0 axis 1 1D, 16 to 16 parity 0, method 5",
         [&] { return range.WantsAllMethods(); }},
        {"several chains show the default method",
         yields,
         {{D::ChainMax, "20"}, {D::Parity + 2}, {D::AxisButton + 2}},
         "kind 0 axis 2 1D, 16 to 20 parity 2, method 4"},
        {"what a rule selects is chosen",
         yields,
         {{D::ChainMax, "20"}, {D::Parity + 1}, {D::MethodList, "#1"}, {D::ChainMax, "16"}},
         "kind 0 axis 1 1D, 16 to 16 parity 0, method 5"},
        {"a map never has all methods", yields, {{D::TwoDimensional}}, "kind 0 axis 1 2D, 16 to 16 parity 0, method 4"},
        {"sums are curves of all methods",
         yields,
         {{D::TwoDimensional}, {D::ChainMax, "48"}, {D::Kind + 7}},
         "kind 7 axis 1 1D, 16 to 48 parity 0, method 5"},
        {"NZ chart", yields, {{D::Kind + 8}, {D::NZChart}}, "kind 2 axis 0 2D, 0 to 200 parity 0, method 4"},
        {"Q values",
         [&] { return new TPlotCS2QgDlg(host, choice, range, oddEven); },
         {{D::Kind + 3}, {D::ChainValue, "-4"}, {TPlotCS2QgDlg::Proton}},
         "kind 3 axis 1 1D, -4 to 16 parity 0, method 0",
         [&] { return oddEven.proton && !oddEven.neutron; }},
        {"systematics keep their last method",
         [&] { return new TPlotCS_SystematicsDlg(host, choice, range, oddEven, 0); },
         {{D::ChainMax, "18"}, {D::MethodList, "#4"}, {TPlotCS2QgDlg::Neutron}},
         "kind 0 axis 1 1D, 16 to 18 parity 0, method 4",
         [&] { return oddEven.neutron && range.allMethodsLine < 0; }},
        {"the chart of transmissions shows rates",
         [&] { return new TPlotCStransDlg(host, choice, range); },
         {{D::MethodList, "#9"}, {D::NZChart}},
         "kind 2 axis 0 2D, 0 to 200 parity 0, method 3"},
        {"convolution",
         [&] { return new TPlotCS_VelocityConvolution_Dlg(host, choice, range); },
         {{D::MethodList, "#7"}},
         "kind 0 axis 1 1D, 16 to 16 parity 0, method 7"},
        {"excitation function with its file",
         [&] { return new F(host, residue, choice, range, fusion); },
         {{F::EnergyDependence},
          {F::ResidueYes},
          {F::CreateFile},
          {F::EnergyAxis + 3},
          {F::EnergyMin, "10"},
          {F::Points, "#2"}},
         "kind 0 axis 1 1D, 16 to 16 parity 0, method 0",
         [&] {
             // The switch to the excitation axis converts limits already present: 300 becomes 300
             // + 19.65 = 319.65. The lower limit is typed after the switch and therefore stays 10;
             // typed before, it would be shifted too.
             return fusion.residue && fusion.writeFile && fusion.energyAxis == FusionEnergyAxis::Excitation &&
                    fusion.low == 10 && std::abs(fusion.high - 319.65) < 0.02 &&    // Q is 19.65 MeV
                    Options().NP_fusion_plot == 64 &&
                    Paths().excitationFunctionFile == "48Ca_9Be_FR_254No.kexf";
         }},
        {"at a fixed energy there is no residue",
         [&] { return new F(host, residue, choice, range, fusion); },
         {{F::EnergyDependence}, {F::ResidueYes}, {F::CreateFile}, {F::FixedEnergy}, {D::Kind + 6}},
         "kind 6 axis 0 1D, 16 to 16 parity 0, method 0",
         [&] { return !fusion.energyDependence && !fusion.residue && !fusion.writeFile; }},
        {"abrasion-fission yields",
         [&] { return new T_AF_PlotDlg(host, choice, range, fission, CS); },
         {{T_AF_PlotDlg::Region + 1}, {F::Initial}},
         "kind 0 axis 1 1D, 16 to 16 parity 0, method 0",
         [&] { return fission.region == 1 && fission.initial; }},
        {"a region that is switched off gives way to all",
         [&] { return Options().HML_show = 5, new T_AF_PlotDlg(host, choice, range, fission, TKE); },
         {{F::Item + 6}, {F::BothFragments}},
         "kind 0 axis 1 1D, 16 to 16 parity 0, method 0",
         [&] { return fission.region == 3 && fission.item == FissionItem::dN_out && fission.bothFragments; }},
        {"all masses along one chain",
         ofData(DataKind::Masses),
         {{DB::FirstList, "#5"}, {DB::DecayFilter, "#4"}},
         "kind 0 axis 1 1D, 16 to 16 parity 0, method 0",
         [&] { return data.firstSet == 5 && data.decayFilter == 4 && data.extrapolate; }},
        {"more chains take the entry before it",
         ofData(DataKind::Masses),
         {{DB::FirstList, "#5"}, {D::ChainMax, "18"}},
         "kind 0 axis 1 1D, 16 to 18 parity 0, method 0",
         [&] { return data.firstSet == 4; }},
        {"compilations of half-lives",
         ofData(DataKind::HalfLives),
         {{DB::Difference}, {DB::SecondList, "#4"}, {DB::Extrapolate}},
         "kind 0 axis 1 1D, 16 to 16 parity 0, method 0",
         [&] { return data.difference && data.secondSet == 4 && data.extrapolate; }},
    };
    for (const auto& c : cases) {
        // Names the case in any failure message, as all cases share the same expectations.
        SCOPED_TRACE(c.what);
        Forget();
        const std::unique_ptr<Dialog> dialog(c.make());
        Do(*dialog, c.steps);
        Press(*dialog, D::Ok);
        EXPECT_EQ(dialog->result(), QDialog::Accepted);
        EXPECT_EQ(Chains(), c.chains);
        EXPECT_TRUE(c.own());
    }
    // Messages pile up over the whole loop, so one check at the end proves that none of the cases
    // raised any.
    EXPECT_TRUE(user.heard.empty());
}

// A refused Ok leaves the dialog open with its fields as typed, so one dialog can go through both
// errors and then succeed.
TEST_F(PlotChoice, RefusesBadLimitsAndRemembersGoodOnes)
{
    TPlotCSnewDlg first(host, choice, range, 0);
    // The lower limit is 16 at first, so 10 as the upper one is refused. Setting the lower limit
    // to 0 cures the order but breaks the allowed range, which gives the second message.
    Do(first, {{D::ChainMax, "10"}, {D::Ok}, {D::ChainValue, "0"}, {D::Ok}});
    EXPECT_EQ(user.heard, (std::vector<std::string>{"Upper Limit < Lower Limit | Error!",
                                                    "Value is not in the range 1 to 330. | Error!"}));
    // Refused limits are not remembered: the last chain is still 16, not 10.
    EXPECT_EQ(LastChains().last, 16);
    // The fields still hold 0 and 10. Under this kind 0 is a valid lower limit, so the same
    // numbers now pass.
    Do(first, {{D::Kind + 8}, {D::Parity + 1}, {D::Ok}});

    // Checked without pressing Ok, so it is the constructor that fits the choice to what this
    // dialog offers: kind 8 comes back as 2.
    TPlotCS2QgDlg next(host, choice, range, oddEven);
    EXPECT_EQ(Chains(), "kind 2 axis 0 1D, 0 to 10 parity 1, method 5") << "five kinds have no sums";
    EXPECT_FALSE(next.Control(D::AxisButton + 2)->isEnabled());
}

// An absurd upper energy gives one message and no result; the same dialog then accepts 1e3.
TEST_F(PlotChoice, ExcitationFunctionsEndWhereBeamsDo)
{
    F dialog(host, residue, choice, range, fusion);
    Do(dialog, {{F::EnergyDependence}, {F::EnergyMax, "1e30"}, {D::Ok}});
    EXPECT_EQ(user.heard.size(), 1u);
    Do(dialog, {{F::EnergyMax, "1e3"}, {D::Ok}});
    EXPECT_EQ(dialog.result(), QDialog::Accepted);
}

// Saved choices may not match the lists of today, so opening a dialog must bring them back to an
// existing line.
TEST_F(PlotChoice, RememberedLinesBeyondTheirListsSelectTheLast)
{
    LastPlotChoices().resultColumn = 5000;
    TPlotCStransDlg columns(host, choice, range);
    Press(columns, D::Ok);
    EXPECT_EQ(range.method, ResultColumns().GetCount() - 1);

    // 40 has no line of its own and moves up to 64, whereas 2000 lies beyond the end and takes the
    // last, 1024. The first pair fixes the element type, which the second needs to be braces only.
    for (auto [saved, chosen] : {std::pair(40, 64), {2000, 1024}}) {
        Options().NP_fusion_plot = saved;
        F dialog(host, residue, choice, range, fusion);
        Press(dialog, D::Ok);
        EXPECT_EQ(Options().NP_fusion_plot, chosen);
    }
}

TEST_F(PlotChoice, UserFileJoinsTheMethods)
{
    UserCrossSections().SetEntry(Celement(16, 26), 1e-3, 0, 0);
    Options().CrossSection_FitFile = 1;
    TPlotCSnewDlg dialog(host, choice, range, 0);
    // The constructor fills in userFileLine, so it can be read only once the dialog exists.
    Pick(dialog, D::MethodList, range.userFileLine);
    EXPECT_EQ(dialog.Text(D::MethodList), "User CS file");
    // One more than the 5 seen without a user file, because the file takes a line of its own in
    // the list.
    EXPECT_EQ(range.allMethodsLine, 6);

    UserCrossSections().ShowCSinPlot = 0;
    const TPlotCSnewDlg without(host, choice, range, 0);
    EXPECT_EQ(range.userFileLine, -1);
    // Put back by hand, since Forget() does not touch this setting and later tests would lose the
    // line.
    UserCrossSections().ShowCSinPlot = 1;
}

TEST_F(PlotChoice, BarrierIsThatOfTheNucleusThatFissions)
{
    // 4.8 MeV/u gives 48Ca about 230 MeV, or 187 MeV in the centre of mass. The fusion Q value
    // takes most of it, which leaves the excitation near 32 MeV checked below.
    SetReaction(Mechanism::FusionFission, 20, 28, 4.8);
    TFusFissionPlotDlg yields(host, residue, choice, range, fusion, fission);
    EXPECT_NEAR(yields.Number(F::Barrier), 5, 1.5) << "256No";
    EXPECT_NEAR(fission.meanExcitation_MeV, 32, 3);
    EXPECT_GT(fission.crossSection_mb, 0);
    Do(yields, {{F::Initial}, {D::Ok}});
    EXPECT_TRUE(fission.initial);

    // A fresh record shows that the second dialog works out the same barrier itself instead of
    // finding it in the first one's record.
    FissionPlotChoice other;
    TFusFissionTKEPlotDlg energies(host, choice, range, other);
    EXPECT_EQ(other.barrier_MeV, fission.barrier_MeV);
    Press(energies, F::Item + 1);
    EXPECT_EQ(energies.Text(D::Kind + 7), "<TXE>;  A=const");
}

TEST_F(PlotChoice, CoulombFissionByHand)
{
    using C = TFissionPlotDlg;
    SetReaction(Mechanism::CoulombFission, 92, 146, 1000);
    // A marker value: the TKE dialog must leave the field alone, even when Ok is pressed in manual
    // mode.
    fission.differential_mbMeV = 77;
    C energies(host, choice, range, fission, FissionPlotMode::TKE);
    EXPECT_NEAR(fission.barrier_MeV, 6, 1) << "238U";
    EXPECT_NEAR(fission.crossSection_mb, 2100, 700) << "Armbruster et al., Z. Phys. A 355 (1996) 191";
    EXPECT_FALSE(energies.Control(C::Excitation)->isEnabled());
    // Excitation can be edited only after Manual. 3 MeV lies below the barrier of about 6 MeV,
    // which brings a warning but does not stop Ok.
    Do(energies, {{C::Manual}, {C::Excitation, "3"}, {D::Ok}});
    EXPECT_EQ(user.heard.back(), "Fission barrier > Excitation energy | Check cells!");
    EXPECT_EQ(energies.result(), QDialog::Accepted);
    EXPECT_EQ(fission.differential_mbMeV, 77);

    // Manual is not pressed again, because the record carries it over from the first dialog.
    C yields(host, choice, range, fission, FissionPlotMode::CrossSections);
    Do(yields, {{C::Excitation, "13"}, {C::Differential, "50"}, {D::Ok}});
    EXPECT_GT(yields.Number(C::AtExcitation), 50) << "in the giant resonance";
    EXPECT_TRUE(fission.manual && fission.excitation_MeV == 13 && fission.differential_mbMeV == 50);
}

TEST_F(PlotChoice, ExternalColoursNeedBothFiles)
{
    DB dialog(host, DataKind::Masses, choice, range, data);
    const std::string bin = ProgramFolder() + "bin/";
    // Answers to the file questions, used up in this order: first the iso file, then the isolist.
    user.names = {bin + "table2016.iso", bin + "decay_mode2012.isolist"};
    // Each of the three presses of Ok gets one step further: the first lacks both files, the
    // second only the isolist, and the third succeeds.
    Do(dialog, {{D::NZChart}, {DB::External}, {D::Ok}, {DB::IsoFile}, {D::Ok}, {DB::IsoListFile}, {D::Ok}});
    // Stops the test here if it fails, as the next lines index both messages.
    ASSERT_EQ(user.heard.size(), 2u);
    EXPECT_TRUE(user.heard[0].starts_with("Can't open ISO-file! | " + folder));
    EXPECT_TRUE(user.heard[1].starts_with("Can't open ISOLIST-file!"));
    EXPECT_TRUE(data.externalColours);
    EXPECT_EQ(GetMapCodeZN(20, 20), GetIsotopeCodeZN(20, 20));
}

}  // namespace
