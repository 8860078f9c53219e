// Every switch and parameter of the dialogs of the production mechanisms reaches a figure of the calculation.
// The figure is asked for before the change too, so that whatever is kept from the first time must follow.

#include "dialogs/models/evaporation/apfautodlg.h"
#include "dialogs/models/evaporation/apfdlg.h"
#include "dialogs/models/evaporation/apfexdlg.h"
#include "dialogs/models/evaporation/fissionbarrierdlg.h"
#include "dialogs/models/fragmentation/convolutiondlg.h"
#include "dialogs/models/fragmentation/fragmentationdlg.h"
#include "dialogs/models/fragmentation/friedmandlg.h"
#include "dialogs/models/fusion/mechanismfusiondlg.h"
#include "dialogs/models/mechanism/mechanismdlg.h"
#include "dialogs/models/suppressiondlg.h"
#include "evaporation/abrasionablation.h"
#include "experiment/setuptext.h"
#include "nucdata/distrfour.h"
#include "nucdata/kinematics.h"
#include "nucdata/matter/chargestates.h"
#include "nucdata/matter/range.h"
#include "nucdata/matter/straggling.h"
#include "nucdata/targetmaterial.h"
#include "platform/files.h"
#include "reactions/epax.h"
#include "reactions/fragmentvelocity.h"
#include "reactions/fragmentwidth.h"
#include "reactions/modelcrosssections.h"
#include "transport/registry.h"
#include "beamline/calcblock.h"

#include "dialogs/models/modelsetup.h"

namespace {

// Operates the controls of the model dialogs as a user would and checks that a calculated number
// follows. A test lists its cases in a table, and Run takes each one through reset, preparation,
// first figure, dialog and second figure. Figures and preparations are closures, so they read or
// write the global options, reaction and setting fragment when they are called, not when the table
// is built. Those globals are the state shared by all steps, which is why the order of the
// preparations matters. The last test has no such table; it compares the dialog, the file it
// writes and the transmission with one another.
enum Direction { Falls, Rises, Moves };
using Figure = std::function<double()>;
using Preparation = std::function<void()>;

// One row of a table. Controls of a group are given as the first one plus an offset, and rows that
// need nothing typed or chosen from a list leave the text empty.
struct Case {
    const char* what;
    int control;
    const char* text;    // to type, or the line to choose
    // Called twice per row, so it must work from the current globals and leave nothing behind that
    // would alter its second answer.
    Figure figure;
    Direction direction;
    // The default is a function that does nothing, not an empty std::function, because Run calls
    // it unchecked and calling an empty one throws.
    Preparation prepare = [] {};
};

struct ModelOptions : ModelSetup {
    // Only the dialog type is named by the caller. The arguments go to the constructor as lvalues
    // and are not forwarded, since one dialog is built per row and a moved-from argument would
    // spoil the second.
    template <class D, class... Arguments> void Run(const std::vector<Case>& cases, Arguments&&... arguments)
    {
        for (const Case& c : cases) {
            SCOPED_TRACE(c.what);
            // Reset comes first, then the common preparation, then that of the row, so a row can
            // override what its table has in common.
            Reset();
            // Cleared after Reset, so that messages of Reset or of the previous row cannot satisfy
            // the check for sent messages below.
            sent.clear();
            common();
            c.prepare();
            const double before = c.figure();
            // Taken after the preparations, so a difference in this text can only come from what
            // follows, the dialog.
            const std::string setup = DescribeSetup().rates;
            D dialog(host, arguments...);
            Use(dialog, c.control, c.text);
            Press(dialog, Dialog::Ok);
            // A refused dialog ends this Run, and the remaining rows of its table are skipped; the
            // message shown is the last one the user heard.
            ASSERT_EQ(dialog.result(), QDialog::Accepted) << user.heard.back();
            EXPECT_TRUE(WasSent(CheckRates) && WasSent(19057));
            EXPECT_NE(DescribeSetup().rates, setup) << "the old rates would stay";

            const double after = c.figure();
            // The bound is relative: a figure of 2 must change by more than 2e-9. The comparison
            // is strict, so a figure that is zero both times fails, and so does a NaN, for which
            // every such comparison is false.
            EXPECT_GT(std::abs(after - before), 1e-9 * std::abs(before)) << before << " stays";
            if (c.direction != Moves) {
                // Equality cannot slip through as a fall, because the check above has already
                // reported an unchanged figure.
                EXPECT_EQ(after > before, c.direction == Rises) << before << " -> " << after;
            }
            // Puts one fixed mass method in force again, so that a row that switches the masses
            // does not change the figures of the rows after it.
            Masses().SetMethod(0, 0, 2);
            Masses().ApplyMethod();
        }
    }
    // Stays in force for later Run calls of the same test until it is assigned again. Each test
    // starts with an empty one, as googletest builds a new fixture per test.
    Preparation common = [] {};
};

// Keeps a reference to the setting but a copy of the value. The reference is taken while the table
// is built, so the setting must stay at its address through every Reset.
template <class T, class V> Preparation With(T& setting, V value)
{
    return [&setting, value] { setting = value; };
}
// Runs the left side first, so the right side wins where both write the same setting. For example,
// slow + Reaction(54, 136, 100, 4, 9, 0.5) ends at 100 MeV/u although slow asks for 25.
Preparation operator+(Preparation first, Preparation second)
{
    return [=] { first(), second(); };
}
Preparation Reaction(int Z, int A, double energy_MeVu, int targetZ, int targetA, double thickness_mgcm2 = 0.1)
{
    return [=] { ModelSetup::SetReaction(Z, A, energy_MeVu, targetZ, targetA, thickness_mgcm2); };
}

// ---------------------------------------------------------------- figures

Figure CrossSection(int Z, int A)
{
    return [=] { return CrossSections().CrossSection(Z, A); };
}
// The projectile is read inside the closure, so a reaction set by a preparation counts. Celement
// wants neutrons, hence A - Z: the default 16, 42 becomes 16 protons and 26 neutrons.
Figure Velocity(int Z = 16, int A = 42)
{
    return [=] { return FragmentVelocityRatioInTarget(Projectile(), Celement(Z, A - Z), Projectile().energy_MeVu); };
}
// Itself a figure, listed in the tables without parentheses, whereas Velocity and CrossSection are
// called to make one.
double Width() { return MomentumWidthDefaultModel(SettingFragment(), false); }

// Momenta of the setting fragment as the transmission has them.
distribution2 GetMomentaBehindTarget()
{
    distrFour set;
    // The set must point at its block before the transmission, which fills it through plotSet. The
    // argument is switched to momentum afterwards, before the distribution is read.
    set.block = &Blocks().Stripper();
    Ccalc record(SettingFragment());
    TransmitNucleus(record, {.plotSet = &set});
    set.SetArgument(e4P, true);
    return set[e4I];
}

// Of all charge states of an ion that arrive, after the line was tuned to the setting fragment.
Figure ChargeStates(int Z, int A, bool countThem)
{
    return [=] {
        // The line is prepared for the setting fragment first, and only then is the ion Z, A sent
        // through it; the two may differ.
        AssignChargeSections();
        SettingFragment().SetChargesFromStrippers();
        TuneForSettingFragment();
        RecalculateOptics();
        ResultColumns().Rebuild();
        // The figure is asked for twice per row, and states kept from the first time would be
        // counted again in the second.
        ClearCalculatedNuclei();
        CurrentNucleus().SetBareZN(Z, A - Z);
        RunMonitorThatNeverStops monitor;
        CalcNucleusTransmission(monitor);
        return countThem ? CalculatedNuclei().GetLastIndex() + 1 : CalculatedNuclei().rateSum;
    };
}

// ---------------------------------------------------------------- the tables

TEST_F(ModelOptions, OfEnergyLossChargeStatesAndMasses)
{
    using D = TMechanismDlg;
    OptionRecord& o = Options();
    // Celement takes protons and neutrons, while the CrossSection and ChargeStates figures take
    // protons and mass number: 54 and 82 here are the ion of mass 136.
    const Celement xenon(54, 82), beam(20, 28);
    const Compound foil(13, 2, ThicknessUnit::MgCm2);
    const Figure energy = [=] { return GetEnergyAfterLayer(beam, 140, foil, 500); };
    const Figure straggling = [=] { return GetEnergyStraggling(beam, 140, foil, 500); };
    const Figure angle = [=] { return GetAngularStraggling(beam, 140, foil, 500); };
    const auto charge = [=](double energy_MeVu, Celement ion = Celement(54, 82)) {
        return [=] { return CalcChargeStateDistribution(ion, energy_MeVu, foil); };
    };
    // The width comes back through the last argument; the mean charge that the call returns is not
    // needed.
    const Figure chargeWidth = [=] {
        double width = 0;
        CalcMeanChargeAndWidth(xenon, 20, foil, width);
        return width;
    };
    // The nucleus is built anew in each call, so its mass is looked up after the change and not
    // carried over from before.
    const Figure mass = [] { return Celement(16, 26).GetMassExcess(); };
    // Parameters that belong to one model only show when that model is in force, so these are put
    // before the rows that type them.
    const Preparation leon = With(o.chargeModel, 1), global = With(o.chargeModel, 3);
    const Preparation own = With(o.energyStragglingMethod, 0), charges = With(o.chargeStatesOn, 1);
    // The setting fragment with 52 protons and 78 neutrons has mass 130, the same ion that the
    // rate below follows through the line.
    const Preparation slow = Reaction(54, 136, 25, 4, 9, 20) + charges +
                             With(SettingFragment(), Creglage(52, 78)) + [] {
        // Starts at the block after the stripper, so the stripper keeps its matter while material
        // and wedge blocks behind it no longer change the charge states.
        for (BLOCK* block = Blocks().Stripper().GetNext(); block; block = block->GetNext())
            if (block->GetKind() == BlockKind::Material || block->GetKind() == BlockKind::Wedge)
                block->SetEnabled(false);
    };
    const Figure rate = ChargeStates(52, 130, false);

    // Typed limits are chosen to lie across from the ion: xenon with 54 protons falls below a
    // lowest element of 60, and its 80 MeV/u lies under a boundary of 150.
    Run<D>({
        {"main mechanism", D::MainMechanism + 1, "", Velocity(), Falls},
        {"energy loss", D::EnergyLoss, "0", energy, Moves},
        {"no energy straggling", D::EnergyStraggling, "2", straggling, Falls},
        {"shape of the loss", D::GaussianShape, "", [] { return GetMomentaBehindTarget().GetSigma(); }, Moves},
        {"straggling from the table", D::Interpolation, "", straggling, Moves},
        {"its slope", D::StragglingSlope, "0.4", straggling, Rises, own},
        {"its free member", D::StragglingFreeMember, "2", straggling, Rises, own},
        {"no angular straggling", D::AngularStraggling, "3", angle, Falls},
        {"charge model", D::ChargeModel, "5", charge(20), Moves},
        {"Leon's width", D::LeonWidth, "2", chargeWidth, Rises, leon},
        {"Leon's factor", D::LeonFactor, "0.9", charge(20), Falls, leon},
        {"Leon's power", D::LeonPower, "0.447", charge(20), Moves, leon},
        {"bare ions stay bare in a thin foil", D::NonEquilibrium, "", charge(100), Rises, global},
        {"end of the mixed region", D::GlobalBoundary, "150", charge(80), Moves, global},
        {"lightest element of GLOBAL", D::GlobalLowestZ, "60", charge(80), Moves, global},
        {"charge at the middle energy alone", D::ChargeAtAllPoints, "", rate, Moves, slow},
        {"limit of the automatic choice", D::ChargeEnergyLimit, "5", rate, Moves, slow},
        {"electrons after the reaction", D::ElectronsAfterReaction, "5", rate, Moves,
         slow + global + With(o.globalEquilibriumMode, 1) + Reaction(54, 136, 100, 4, 9, 0.5)},
        {"masses from the formula", D::OnlyFormula, "", mass, Moves},
        {"mass formula", D::MassFormula, "0", [] { return Celement(16, 44).GetMassExcess(); }, Moves},
        {"electrons without binding", D::ElectronBinding, "", [=] { return xenon.GetNuclearMass(); }, Falls},
    });

    using S = TChargeStatesSuppressionDlg;
    // The figures here count the states that arrive instead of adding their rates. The beam rows
    // replace the fragment of slow by 54 protons and 82 neutrons, so the line is tuned to the
    // beam, mass 136, whose states they count.
    common = slow;
    Run<S>({
        {"one state of a fragment", S::FragmentIndividual, "0.9", ChargeStates(52, 130, true), Falls},
        {"all states of a fragment", S::FragmentTotal, "0.9", ChargeStates(52, 130, true), Falls},
        {"one state of the beam", S::BeamIndividual, "0.9", ChargeStates(54, 136, true), Falls,
         With(SettingFragment(), Creglage(54, 82))},
        {"all states of the beam", S::BeamTotal, "0.9", ChargeStates(54, 136, true), Falls,
         With(SettingFragment(), Creglage(54, 82))},
    });
}

TEST_F(ModelOptions, OfFragmentation)
{
    using D = TFragmentationDlg;
    OptionRecord& o = Options();
    // Called while the table is built, it returns a preparation that refers to the option itself,
    // not to this lambda.
    const auto velocity = [&](int method) { return With(o.velocityMethod, method); };
    // Lifts the velocity limit for rows whose shift it could otherwise cut off.
    const Preparation unlimited = With(o.VelocityExceed, 0), modified = With(o.crossSectionMethod, EPAX_215_user);
    const Preparation convolution = velocity(ConvolutionVelocity) + With(o.widthMethod, ConvolutionWidth);
    const Figure perpendicular = [] { return PerpendicularMomentumWidth(SettingFragment(), false); };
    // Measures the low-momentum side alone, where a tail shows that a symmetric width would blur.
    const Figure tail = [] { return GetMomentaBehindTarget().GetLeftSigmaFromHalfMax(); };
    Run<D>({
        {"Borrel", D::Velocity + 1, "", Velocity(), Falls},
        {"Rami", D::Velocity + 2, "", Velocity(), Falls},
        {"convolution", D::Velocity + 3, "", Velocity(), Falls},
        {"two bodies", D::Velocity + 4, "", Velocity(), Moves, unlimited},
        {"Morrissey", D::Velocity + 5, "", Velocity(), Falls},
        {"constant ratio", D::ConstantRatio, "0.98", Velocity(), Falls},
        {"no two-body limit", D::TwoBodyLimit, "", Velocity(), Rises, With(o.V0, 1.1)},
        {"no symmetry", D::Symmetry, "", Velocity(6, 12), Falls, velocity(BorrelVelocity)},
        {"no shift by pick-up", D::PickupShift, "", Velocity(20, 49), Rises, unlimited},
        {"shift by charge exchange", D::NoExchangeShift, "", Velocity(21, 48), Falls, unlimited},
        {"binding energy", D::BorrelEnergy, "16", Velocity(), Falls, velocity(BorrelVelocity)},
        {"shift", D::BorrelShift, "-0.01", Velocity(), Falls, velocity(BorrelVelocity)},
        {"fragment for prefragment", D::RamiPrefragment, "", Velocity(), Falls, velocity(RamiVelocity)},
        {"loss near the projectile", D::MorrisseyLoss, "12", Velocity(), Falls, velocity(MorrisseyVelocity)},
        {"loss at half its mass", D::MorrisseyLossAtHalf, "12", Velocity(), Falls, velocity(MorrisseyVelocity)},
        {"Morrissey's width", D::Width + 1, "", Width, Rises},
        {"Friedman's width", D::Width + 2, "", Width, Falls},
        {"Goldhaber's coefficient", D::Sigma0, "100", Width, Rises},
        {"Morrissey's coefficient", D::SigmaM, "100", Width, Rises, With(o.widthMethod, MorrisseyWidth)},
        {"coefficient of the convolution", D::SigmaConvol, "100", Width, Rises, convolution},
        {"asymmetry", D::Asymmetry, "30", tail, Rises, Reaction(20, 48, 140, 4, 9)},
        {"Coulomb correction", D::CoulombCorrection, "", Width, Falls},
        {"mass correction", D::MassCorrection, "", Width, Falls},
        {"deflection", D::SigmaD, "100", perpendicular, Falls},
        {"EPAX 3.1a", D::CrossSectionModel, "4", CrossSection(16, 44), Falls},
        {"abrasion-ablation", D::CrossSectionModel, "0", CrossSection(16, 44), Moves},
        {"its fast mode", D::FastMode, "", CrossSection(16, 42), Moves, With(o.crossSectionMethod, 0)},
        {"normalisation", D::EpaxNorm, "2", CrossSection(16, 42), Rises, modified},
        {"neutron-rich slope", D::EpaxUn, "1.8", CrossSection(16, 44), Falls, modified},
        {"proton-rich slope", D::EpaxUp0, "2", CrossSection(16, 31), Falls, modified},
        {"its linear term", D::EpaxUp1, "0.01", CrossSection(16, 31), Falls, modified},
        {"its quadratic term", D::EpaxUp2, "1e-4", CrossSection(16, 31), Falls, modified},
        {"no lightest elements", D::EpaxLightElements, "", CrossSection(2, 4), Falls, modified},
    });

    using C = TConvolutionDlg;
    // Sets the velocity and the width method together, because the table below asks for both
    // figures.
    common = convolution;
    std::vector<Case> cases = {{"both energies", C::Mode + 2, "", Velocity(), Falls},
                               {"width of the Gaussian", C::Sigma, "50", Width, Falls}};
    // Each mode has its own coefficient and shift control, so the mode is put in force before its
    // control is tried. Three modes give six rows on top of the two above.
    for (int mode = 0; mode < 3; ++mode) {
        cases.push_back({"friction", C::Coefficient + mode, "6", Width, Rises, With(o.convolutionMode, mode)});
        cases.push_back({"shift", C::Shift + mode, "0.5", Velocity(), Falls, With(o.convolutionMode, mode)});
    }
    Run<C>(cases);

    using F = TFriedmanDlg;
    // An assignment, not an addition: the convolution set for the previous table is no longer
    // applied.
    common = With(o.widthMethod, FriedmanWidth);
    Run<F>({{"Q value alone", F::Mode, "", Width, Falls},
            {"surface alone", F::Mode + 1, "", Width, Falls},
            {"fragment for prefragment", F::UsePrefragment, "", Width, Rises},
            {"no Coulomb energy", F::Coulomb, "", Width, Falls}});
}

TEST_F(ModelOptions, OfFusion)
{
    using D = TMechanismFusionDlg;
    OptionRecord& o = Options();
    // 16 times 5.1 is 81.6 MeV in the laboratory, or about 75.8 MeV in the centre of mass (times
    // 208/224). So close to the barrier, small changes of its height or thickness show clearly.
    common = With(o.mechanism, Mechanism::FusionResidue) + Reaction(8, 16, 5.1, 82, 208);    // just below the barrier
    // The compound nucleus has 8 + 82 = 90 protons and mass 224. The residue 90, 221 has lost
    // three neutrons, and 45, 110 is about half of the compound.
    const Figure residue = CrossSection(90, 221), fission = CrossSection(45, 110);
    const Preparation well = With(o.NuclPotential, 1), fissions = With(o.mechanism, Mechanism::FusionFission);
    const Figure compound = [] { return ComputePartialWaves(ReactionNew(0)).sum[FusionPart::Compound]; };
    // Replaces only the reaction; the fusion mechanism from the common preparation remains.
    const Preparation fast = Reaction(18, 40, 7, 67, 165);

    std::vector<Case> cases = {{"no vanishing barrier", D::Vanishing, "", compound, Rises, fast},
                               {"FisRot holds more", D::FisRot, "", compound, Rises, fast},
                               {"diffuseness in L", D::LDiffuseness, "6", compound, Rises, fast}};
    // Every row of this block is tried for the residue and again for the fission fragment, for
    // which the mechanism is switched over the common one. The well rows also need the potential
    // chosen by well.
    for (const auto& [figure, mechanism] : {std::pair(residue, Preparation([] {})), {fission, fissions}})
        cases.insert(cases.end(), {{"no tunnelling", D::Classical, "", figure, Falls, mechanism},
                                   {"thinner barrier", D::BarrierCurvature, "5", figure, Rises, mechanism},
                                   {"quasi-fission", D::FormationProbability, "", figure, Falls, mechanism},
                                   {"potential", D::WoodsSaxon, "", figure, Moves, mechanism},
                                   {"deeper well", D::WellDepth, "130", figure, Rises, mechanism + well},
                                   {"wider well", D::WellRadius, "1.15", figure, Rises, mechanism + well},
                                   {"softer well", D::WellDiffuseness, "0.8", figure, Rises, mechanism + well}});
    Run<D>(cases, FusionMode::Residue);
}

TEST_F(ModelOptions, OfEvaporation)
{
    using D = TApfDlg;
    OptionRecord& o = Options();
    EvaporationSettings& e = Settings().evaporation;
    // The neon beam on carbon serves the rows about fragments; rows with heavy or another Reaction
    // override it.
    common = With(o.crossSectionMethod, AbrasionAblationMethod) + Reaction(10, 22, 140, 6, 12);
    const Figure fragment = CrossSection(6, 13);
    const auto total = [](int channel) {
        return [=] {
            // The cross section itself is dropped. Asking for it brings the run up to date, whose
            // channel totals are read next.
            CrossSections().CrossSection(3, 7);
            // Fragmentation and fusion keep separate runs, so the mechanism in force decides which
            // one holds the totals just calculated.
            const CachedAblation& kept = Options().mechanism == 0 ? FragmentationRun() : FusionEvaporationRun();
            return kept.run->GetChannelTotals()[channel];
        };
    };
    const Figure protons = total(DecayChannel::Proton), fission = total(DecayChannel::Fission),
                 breakup = total(DecayChannel::Breakup);
    const Preparation manual = With(e.modeManual, 1), debugging = With(e.protectedChannels, 0);
    const Preparation fusion = With(o.mechanism, Mechanism::FusionResidue);
    // Oxygen on gold gives a compound of 87 protons and mass 213, heavy enough for fission to
    // compete. It brings the fusion mechanism along, so the totals come from the fusion run.
    const Preparation heavy = fusion + Reaction(8, 16, 6.5, 79, 197);
    const Figure rami = [] { return RamiVelocityRatio(Celement(6, 7), 140); };

    // The three breakup temperatures belong to mass regions, so each row brings nuclei of its own:
    // fragments of neon, then compounds of mass 16 + 132 = 148 and 16 + 232 = 248.
    std::vector<Case> cases = {
        {"points", D::Points, "2", fragment, Moves},
        {"search of the prefragment", D::SearchMethod + 1, "", rami, Moves},
        {"manual mode", D::Manual, "", fragment, Moves},
        {"equidistant levels", D::StateDensity, "", fragment, Moves, manual},
        {"levels with pairing", D::StateDensity + 1, "", fission, Moves, manual + heavy},
        {"odd-even difference", D::OddEven, "6", fragment, Moves, manual},
        {"that at the saddle", D::OddEvenFission, "7", fission, Moves, manual + heavy},
        {"no tunnelling", D::Tunnelling, "", protons, Falls, manual + heavy},
        {"more tunnelling", D::BarrierCorrection, "8", protons, Rises, manual + heavy},
        {"no unbound nuclei, automatic mode", D::Unbound, "", CrossSection(3, 5), Rises, With(e.avoidUnboundCS, 0)},
        {"no unbound nuclei, manual mode", D::Unbound, "", CrossSection(3, 5), Rises,
         manual + With(e.avoidUnboundCS, 0)},
        {"short-lived residues stay", D::AvoidShortLived, "", CrossSection(4, 8), Rises},
        {"mean particle energy", D::MeanParticleEnergy, "", fragment, Moves},
        {"Kramers", D::Kramers, "", fission, Falls, heavy},
        {"no delay of fission", D::StepFunction, "", fission, Rises, heavy},
        {"more dissipation", D::Beta, "20", fission, Falls, heavy + With(o.DissipationKramers, 1)},
        {"light nuclei stand less", D::BreakupTemperature, "5", breakup, Rises},
        {"middle ones", D::BreakupTemperature + 1, "0.5", breakup, Rises, fusion + Reaction(8, 16, 8, 54, 132)},
        {"heavy ones", D::BreakupTemperature + 2, "0.01", breakup, Rises, fusion + Reaction(8, 16, 8, 90, 232)},
        {"softer limit", D::BreakupDiffuseness, "1", breakup, Moves}};
    // Using the control flips the channel, so one that is on must fall and one that is off must
    // rise. The switch is read here, before Run, and so relies on Reset restoring the same state.
    // Only fission needs the heavy compound.
    for (int i = 0; i < DecayChannel::Count; ++i)
        cases.push_back({DecayChannelNames[i], D::Channel + i, "", total(i), e.channel[i] ? Falls : Rises,
                         i == DecayChannel::Fission ? debugging + heavy : debugging});
    Run<D>(cases, CurrentNucleus(), D::Full);

    using A = TApfAutoDlg;
    // The common preparation is still the neon one, which the last two rows use; the proton rows
    // override it with heavy.
    Run<A>({{"a0", A::A0, "2", protons, Rises, heavy},
            {"a1", A::A1, "1", protons, Rises, heavy},
            {"a2", A::A2, "0.2", protons, Rises, heavy},
            {"limit of unbound nuclei", A::UnboundLimit, "4", CrossSection(3, 5), Rises, With(e.avoidUnboundCS, 0)},
            {"limit of pairing", A::PairingLimit, "50", fragment, Moves}}, 125);

    using B = TFissionBarrierDlg;
    // The fission mechanism of the second row wins over the one inside heavy, because the
    // preparation of a row runs after the common one.
    common = heavy;
    cases = {{"higher barrier", B::Factor, "1.3", fission, Falls},
             {"and its fragments", B::Factor, "1.3", CrossSection(43, 104), Falls,
              With(o.mechanism, Mechanism::FusionFission)}};
    for (int model = 1; model < 7; ++model)
        cases.push_back({"model", B::Model + model, "", fission, Moves, Reaction(8, 16, 6.5, 76, 192)});
    Run<B>(cases, CurrentNucleus());
}

// More heat leaves fewer of the cold fragments that have lost protons alone.
TEST_F(ModelOptions, OfTheExcitationEnergy)
{
    using D = TApfExDlg;
    EvaporationSettings& e = Settings().evaporation;
    common = With(Options().crossSectionMethod, AbrasionAblationMethod) + Reaction(10, 22, 140, 6, 12);
    // From neon with 10 protons and mass 22 to 8 and 20, two nucleons are lost and both are
    // protons. All 12 neutrons remain, so a prefragment hot enough to evaporate one no longer ends
    // here.
    const Figure cold = CrossSection(8, 20);
    // Numbers 0, 1 and 3 stand for the models A, B and D. Rows about C carry no model, since they
    // count on it being in force after Reset.
    const auto model = [&](int number) { return With(e.excitationMethod, number); };
    Run<D>({
        {"model A", D::Model, "", cold, Moves},
        {"model B", D::Model + 1, "", cold, Moves},
        {"model D", D::Model + 3, "", cold, Moves},
        {"thermalisation", D::Thermalisation, "", cold, Rises},
        {"slower", D::TimeCoefficient, "3e-21", cold, Rises, With(e.thermalization, 1)},
        {"surface energy", D::SurfaceCoefficient, "2", cold, Falls, model(0)},
        {"width of A", D::WidthCoefficientA, "15", cold, Rises, model(0)},
        {"distortion", D::DistortionCoefficient, "5", cold, Falls, model(0)},
        {"its square", D::DistortionCoefficient + 1, "20", cold, Falls, model(0)},
        {"no friction", D::Friction, "", cold, Rises, model(0)},
        {"friction", D::FrictionCoefficient, "8", cold, Falls, model(0)},
        {"with both chords", D::FrictionCoefficient + 1, "0.5", cold, Falls, model(0)},
        {"rings of the sharp radii", D::GeometryCorrection, "", cold, Moves},
        {"hole depth", D::HoleDepth, "60", cold, Falls, model(1)},
        {"mean of C", D::MeanCoefficient + 1, "27", cold, Falls},
        {"width of C", D::WidthCoefficient + 1, "5", cold, Falls},
        {"temperature", D::MeanTemperature, "20", cold, Falls, model(3)},
    }, CurrentNucleus());
}

// ---------------------------------------------------------------- the same numbers everywhere

TEST_F(ModelOptions, DialogFileAndTransmissionAgree)
{
    using D = TFragmentationDlg;
    // The target is thin so that it adds little energy loss and straggling to the velocity and
    // width being compared.
    SetReaction(20, 48, 140, 4, 9, 0.01);
    // The text is the label of a line in the written file, with its tab; the numbers are the
    // offsets of the matching buttons from the first velocity and the first width.
    const struct { const char* row; int velocity, width; } pairs[] = {
        {"Borrel\tGoldhaber", 1, 0}, {"EMV\tEMV", 5, 1}, {"Rami\tFriedman", 2, 2}, {"Convol\tdS", 3, 3}};
    for (const auto& [row, velocity, width] : pairs)
        for (const char* asymmetry : {"0", "20"}) {
            SCOPED_TRACE(std::string(row) + " " + asymmetry);
            // Returns the options to their defaults between the eight combinations, as Reset is
            // not called in this loop.
            Settings() = {};
            BeamEmittance()[5] = 0;
            // OK is not pressed in this test: the file and the transmission below are expected to
            // follow the choices while the dialog is still open.
            D dialog(host);
            Use(dialog, D::Asymmetry, asymmetry);
            Use(dialog, D::Velocity + velocity);
            Use(dialog, D::Width + width);
            // The answer to the question for a file name has to be waiting before the button is
            // used.
            user.names = {folder + "/a.velocity"};
            Use(dialog, D::WriteFile);
            const std::string file = ReadTextFile(folder + "/a.velocity").value();
            double mean, peak, sigma, laboratory;
            // Reading starts right behind the label, and %lf skips the blanks or tabs before each
            // number. Fewer than four numbers end the test before an unset variable is compared.
            ASSERT_EQ(std::sscanf(file.c_str() + file.find(row) + std::strlen(row), "%lf%lf%lf%lf", &mean, &peak,
                                  &sigma,
                                  &laboratory), 4);
            // The two ratios must agree exactly, so the dialog and the file have to give the same
            // digits. The widths may differ by the rounding to one decimal, at most 0.05.
            EXPECT_EQ(dialog.Number(D::MeanRatio), mean);
            EXPECT_EQ(dialog.Number(D::PeakRatio), peak);
            EXPECT_NEAR(dialog.Number(D::UsedWidth), sigma, 0.051);
            EXPECT_NEAR(dialog.Number(D::UsedLaboratoryWidth), laboratory, 0.051);

            distribution2 momenta = GetMomentaBehindTarget();
            // Turns the mean momentum into a velocity and divides it by that of the beam at 140
            // MeV/u, which is the ratio the file gives.
            EXPECT_NEAR(BetaFromMomentum(SettingFragment(), momenta.GetMean()) / BetaFromEnergy(140), mean, 2e-4);
            // The width is derived from the half maximum, so far tails weigh little, and it may
            // differ from the file by 3 percent.
            EXPECT_NEAR(momenta.GetSigmaFromFWHM() / laboratory, 1, 0.03);
        }
}

}    // namespace
