// Every switch and parameter of the dialogs of fission, secondary reactions and production in materials reaches a
// figure of the calculation. The figure is asked for before the change too, so that whatever is kept must follow.

#include "beamline/calcblock.h"
#include "dialogs/models/fission/abrasionfissiondlg.h"
#include "dialogs/models/fission/fissionpropertiesdlg.h"
#include "dialogs/models/fission/mechanismcoulombfissiondlg.h"
#include "dialogs/models/secondary/secondarytargetdlg.h"
#include "dialogs/models/secondary/secreactdlg.h"
#include "dialogs/models/suppressiondlg.h"
#include "evaporation/fissioncompare.h"
#include "nucdata/compound.h"
#include "experiment/setuptext.h"
#include "reactions/epax.h"
#include "reactions/fissionmeans.h"
#include "reactions/secondaryreactions.h"

#include "dialogs/models/plotsetup.h"

namespace {

using P = TFissionPropertiesDlg;
using C = TMechanismCoulombFissionDlg;
using A = TAbrasionFissionDlg;
using R = TSecReactDlg;
using O = TSecondaryTargetDlg;

enum Direction { Falls, Rises, Moves };
struct Case {
    const char* what;
    std::function<std::unique_ptr<Dialog>(Host)> open;
    int control;
    const char* text;    // to type, or the line to choose
    std::function<double()> figure;
    Direction direction;
    std::function<void()> prepare;
};
template <class D> std::unique_ptr<Dialog> In(Host host) { return std::make_unique<D>(host); }

// ---- set-ups

void Abrasion() { PlotSetup::Open("u238_fission.kpp"); }
void QuickAbrasion() { Abrasion(), Options().PostScissionEvaporation = 0; }
void AnglesCutBehindSlits()
{
    QuickAbrasion();
    for (int dipole : {1, 4})
        for (auto& plane : FindBlockOfKind(BlockKind::Dipole, dipole)->planes) {
            plane.useAngularAcceptance = dipole == 4;
            plane.angularAcceptance_mrad = 20;
        }
}
void Coulomb()
{
    Abrasion();
    Options().mechanism = Mechanism::CoulombFission;
    EnsureMainMechanismEnabled();
}
void QuickCoulomb() { Coulomb(), Options().PostScissionEvaporation = 0; }
void ByHand() { QuickCoulomb(), Options().DeexcitFunctionPoints = 2; }
void ByQValue() { Coulomb(), Options().FisTXEmethod = 1; }

template <int Filter> void Filtered()
{
    Options().SecondaryReactions = 1;
    Settings().secReactions.fragmentation = {1, 1, 1, 1, 1, Filter, Filter, Filter};
}
void Corners() { Filtered<1>(); }
void Diagonal() { Filtered<2>(); }
void InWedge()
{
    PlotSetup::Open("ca48_wedge_production.kpp");
    Settings().secTarget.method = DistributionMethod;
}
void InTwoMaterials()
{
    InWedge();
    BLOCK* second = CreateBlock(BlockKind::Material, "Second", FindBlockOfKind(BlockKind::Wedge, 1));
    static_cast<BLOCK_Compound_CS*>(second)->material = Compound(4, 100, ThicknessUnit::MgCm2);
    static_cast<BLOCK_Compound_CS*>(second)->SetProductionTarget(true);
    RecalculateOptics();
    ResultColumns().IsChainUnchanged();
    WorkCalc().ResizeResults();
    Settings().secTarget.daughters = FragmentRect(15, 24, 20, 28);
}

// ---- figures

template <int Z, int A> double Sigma() { return CrossSections().CrossSection(Z, A); }
double Rate() { return PlotSetup::Rate(); }
double AngularWidth()
{
    Rate();
    return FindBlockOfKind(BlockKind::Dipole, 3)->planes[1].angle.ComputeMoments();
}
double KineticEnergy()
{
    Sigma<50, 132>();
    FissionCS* const yields[] = {FissionYieldModels(Mechanism::CoulombFission).yields.get()};
    return CalcFragmentMean(yields, Celement(50, 82), FissionItem::TKE, false).value;
}
template <int Region> double SigmaOfRegion() { return FissionCrossSectionAbrasion(100, 40, Region); }
template <int Region> double Hint()
{
    AF_FissileRegion regions = AbrasionFissionRegions();
    RunAbrasionFission(regions);
    return regions.hints[Region]->crossSection_mb;
}
template <SecondaryProcedure Procedure> double Gain()
{
    Base_SR memory;
    SecondaryReactionsInTarget(memory, nullptr, Blocks().Target().material, Procedure, SettingFragment());
    return memory.GetCorrection(SettingFragment());
}
template <int Target> const D2calcArray& Daughters()
{
    ClearCalculatedNuclei();
    RunMonitorThatNeverStops monitor;
    CalcArea(Celement(16, 26), Celement(16, 25), monitor);
    return CalculatedNuclei().productionTargets[Target].products;
}
template <int Target> double Links() { return CountD2calcList(Daughters<Target>()); }
double DaughterSpread() { return Daughters<0>().at(0).links.at(0).energyWidth_MeVu; }

const Case Cases[] = {
    {"OddEven", In<P>, P::OddEven, "", Sigma<52, 134>, Falls, QuickCoulomb},
    {"PostScission", In<P>, P::PostScission, "", Sigma<50, 136>, Rises, Coulomb},
    {"MethodOfExcitation", In<P>, P::QValue, "", Sigma<50, 134>, Moves, Coulomb},
    {"FactorOfQValue", In<P>, P::Factor, "0.003", Sigma<50, 136>, Rises, ByQValue},
    {"WidthOfExcitation", In<P>, P::Width, "9", Sigma<50, 136>, Rises, Coulomb},
    {"FirstShellPosition", In<P>, P::ShellPosition, "80", Sigma<52, 134>, Moves, QuickCoulomb},
    {"FirstShellStrength", In<P>, P::ShellStrength, "-4", Sigma<52, 134>, Rises, QuickCoulomb},
    {"FirstShellCurvature", In<P>, P::ShellCurvature, "3", Sigma<52, 134>, Falls, QuickCoulomb},
    {"SecondShellPosition", In<P>, P::ShellPosition + 1, "87", Sigma<58, 152>, Falls, QuickCoulomb},
    {"SecondShellStrength", In<P>, P::ShellStrength + 1, "-5", Sigma<56, 146>, Rises, QuickCoulomb},
    {"SecondShellCurvature", In<P>, P::ShellCurvature + 1, "1", Sigma<58, 152>, Falls, QuickCoulomb},
    {"NoMomentumCut", In<P>, P::MomentumCut, "", Rate, Moves, AnglesCutBehindSlits},
    {"MomentumCutOfMatrices", In<P>, P::MomentumCut + 1, "", AngularWidth, Moves, AnglesCutBehindSlits},
    {"Suppression", In<TFissionCS_SuppressionDlg>, 6804, "1e-3", Sigma<50, 136>, Falls, QuickCoulomb},
    {"SuppressionInPlots", In<TFissionCS_SuppressionDlg>, 6805, "0.5", KineticEnergy, Falls, QuickCoulomb},

    {"ByHand", In<C>, C::Manually, "", Sigma<40, 100>, Rises, QuickCoulomb},
    {"EnergyByHand", In<C>, C::Excitation, "20.2", Sigma<46, 119>, Rises, ByHand},
    {"CrossSectionByHand", In<C>, C::CrossSection, "1010", Sigma<40, 100>, Rises, ByHand},

    {"RegionTakesPart", In<A>, A::TakesPart + 1, "", Rate, Falls, QuickAbrasion},
    {"MainRegion", In<A>, A::MainRegion + 2, "", Sigma<50, 132>, Falls, QuickAbrasion},
    {"LowEnergy", In<A>, A::Excitation, "35", SigmaOfRegion<0>, Moves, QuickAbrasion},
    {"MiddleEnergy", In<A>, A::Excitation + 1, "140", SigmaOfRegion<1>, Moves, QuickAbrasion},
    {"HighEnergy", In<A>, A::Excitation + 2, "400", SigmaOfRegion<2>, Moves, QuickAbrasion},
    {"LowCrossSection", In<A>, A::CrossSection, "1", SigmaOfRegion<0>, Falls, QuickAbrasion},
    {"MiddleCrossSection", In<A>, A::CrossSection + 1, "1", SigmaOfRegion<1>, Falls, QuickAbrasion},
    {"HighCrossSection", In<A>, A::CrossSection + 2, "5000", SigmaOfRegion<2>, Rises, QuickAbrasion},
    {"VelocityOfFissile", In<A>, A::FissileVelocity, "", Rate, Moves,
     [] { QuickAbrasion(), Options().velocityMethod = 1; }},
    {"LowBoundary", In<A>, A::Boundary, "70", Hint<0>, Rises, Abrasion},
    {"HighBoundary", In<A>, A::Boundary + 1, "120", Hint<2>, Rises, Abrasion},
    {"LowestElement", In<A>, A::ZbCoefficient, "0.9", Hint<2>, Falls, Abrasion},

    {"SecondaryReactions", In<R>, R::UseContribution, "", Rate, Rises, [] {}},
    {"Dimension", In<R>, R::Dimension, "3", Rate, Moves, Corners},
    {"SecondaryModel", In<R>, R::Model, "0", Rate, Moves, Corners},
    {"TopN", In<R>, R::TopN, "4", Rate, Rises, Corners},
    {"TopZ", In<R>, R::TopZ, "4", Rate, Rises, Corners},
    {"BottomN", In<R>, R::BottomN, "4", Rate, Rises, Corners},
    {"BottomZ", In<R>, R::BottomZ, "4", Rate, Rises, Corners},
    {"Diagonal", In<R>, R::Ellipse, "4", Rate, Rises, Diagonal},
    {"FilterOfOptimumTarget", In<R>, R::Filter, "0", Gain<SecondaryProcedure::OptimumTarget>, Rises, Corners},
    {"FilterOfRates", In<R>, R::Filter + 1, "0", Rate, Rises, Corners},
    {"FilterOfPlots", In<R>, R::Filter + 2, "0", Gain<SecondaryProcedure::Plots>, Rises, Corners},

    {"PointsInMaterial", In<O>, O::Points8, "", DaughterSpread, Moves, InWedge},
    {"GaussianMethod", In<O>, O::Gaussian, "", DaughterSpread, Moves, InWedge},
    {"DispersionMethod", In<O>, O::Dispersion, "", DaughterSpread, Moves, InWedge},
    {"LinkThreshold", In<O>, O::Threshold, "0.1", Links<0>, Falls, InWedge},
    {"Tertiary", In<O>, O::NoTertiary, "", Links<1>, Falls, InTwoMaterials},
    {"Rectangle", In<O>, O::Accurate, "", Links<0>, Rises, InTwoMaterials}};

struct FissionAndSecondaryOptions : PlotSetup, testing::WithParamInterface<int> {};

TEST_P(FissionAndSecondaryOptions, ReachTheirFigure)
{
    const Case& c = Cases[GetParam()];
    c.prepare();
    const double before = c.figure();
    const std::string setup = DescribeSetup().rates;
    const std::unique_ptr<Dialog> dialog = c.open(host);
    Use(*dialog, c.control, c.text);
    Press(*dialog, Dialog::Ok);
    ASSERT_EQ(dialog->result(), QDialog::Accepted) << user.heard.back();
    EXPECT_TRUE(WasSent(CheckRates));
    EXPECT_NE(DescribeSetup().rates, setup) << "the old rates would stay";

    const double after = c.figure();
    EXPECT_GT(std::abs(after - before), 1e-9 * std::abs(before)) << before << " stays";
    if (c.direction != Moves) {
        EXPECT_EQ(after > before, c.direction == Rises) << before << " -> " << after;
    }
}

INSTANTIATE_TEST_SUITE_P(, FissionAndSecondaryOptions, testing::Range(0, int(std::size(Cases))),
                         [](const auto& info) { return Cases[info.param].what; });

}    // namespace
