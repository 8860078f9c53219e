// An ion has one charge at one place, whoever asks: magnets, plots, statistics and rays.

#include "beamline/blocks/block_drift.h"
#include "beamline/blocks/block_ed.h"
#include "beamline/blocks/block_gfs.h"
#include "beamline/blocks/block_rf.h"
#include "beamline/blocks/block_sol.h"
#include "beamline/blocks/block_wien.h"
#include "beamline/optics/testrays.h"
#include "examplesetup.h"
#include "montecarlo/raytest.h"
#include "nucdata/kinematics.h"
#include "studies/scans/ratestatistics.h"
#include "transport/registry.h"

namespace {

// 200Po, whose helium leaves it about 8 of its 84 charges.
struct BehindGas : TestExperiment {
    BehindGas() { OpenExample("ar40_gasfilled.kpp"); }

    template <class Block>
    static Block& Add(BlockKind kind)
    {
        auto& block = static_cast<Block&>(*CreateBlock(kind));
        for (BLOCK_Component& plane : block.planes) plane.slits.SetUsed(false);
        return block;
    }
    static void AddLayer(const Compound& material) { Add<BLOCK_Compound>(BlockKind::Material).material = material; }
    static void AddDipole()
    {
        auto& dipole = Add<BLOCK_D>(BlockKind::Dipole);
        dipole.matrix.SetUnit();
        dipole.matrix(0, 5) = 10;
    }
    static BLOCK_Drift& AddQuadrupole(double field_kG)
    {
        auto& quadrupole = Add<BLOCK_Drift>(BlockKind::Drift);
        quadrupole.quadField_kG = field_kG;
        quadrupole.automatic = AutoUpdate::KeepField;
        quadrupole.SetElementType(DriftMode::Multipole);
        quadrupole.SetLength(0.3);
        quadrupole.UpdateLengthFromType();
        return quadrupole;
    }
    static void Tune(int charge)
    {
        Options().charge = Options().chargeStatesOn = charge != 84;
        AssignChargeSections();
        SettingFragment().SetAllCharges(charge);
        AssignChargeStatesFromSetting();
        FollowDistributionPoints();
        ResultColumns().InitTable();
        WorkCalc().ResizeResults();
        ASSERT_EQ(TuneForSettingFragment(), 1);
    }

    RunMonitorThatNeverStops monitor;
};

}  // namespace

TEST_F(BehindGas, AllFiguresOfAnIonKnowItsCharge)
{
    const Compound carbon(6, 0.02, ThicknessUnit::MgCm2);
    Compound helium = static_cast<BLOCK_GFS*>(FindFirstTuned())->gas;
    helium.SetThickness(0.02, ThicknessUnit::MgCm2);
    // The charge follows the velocity, and so the rigidity hardly changes in a second gas. In a solid the ion collides
    // so often that it loses more electrons.
    const struct { const char* what; std::function<void()> add; double low_Tm, high_Tm; } cases[] = {
        {"the magnet itself", [] {}, 1.40, 1.44},
        {"doublet", [] { AddQuadrupole(5), AddQuadrupole(-4.5); }, 1.40, 1.44},
        {"dipole", [] { AddDipole(); }, 1.40, 1.44},
        {"two dipoles", [] { AddDipole(), AddDipole(); }, 1.40, 1.44},
        {"Wien filter", [] { Add<BLOCK_Wien>(BlockKind::Wien).field_kVm = 300; }, 1.40, 1.44},
        {"electric dipole", [] { Add<BLOCK_ED>(BlockKind::ElecDip); }, 1.40, 1.44},
        {"solenoid", [] { Add<BLOCK_Sol>(BlockKind::Solenoid); }, 1.40, 1.44},
        {"RF separator", [] { Add<BLOCK_Kicker>(BlockKind::RFsepar); }, 1.40, 1.44},
        {"gas cell", [&] { AddLayer(helium); }, 1.40, 1.46},
        {"dipole behind a gas cell", [&] { AddLayer(helium), AddDipole(); }, 1.40, 1.46},
        {"second separator", [] { Add<BLOCK_GFS>(BlockKind::GasFS).SetPressure(1); }, 1.40, 1.46},
        {"foil", [&] { AddLayer(carbon); }, 0.5, 0.8},
        {"dipole behind a foil", [&] { AddLayer(carbon), AddDipole(); }, 0.5, 0.8},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        OpenExample("ar40_gasfilled.kpp");
        c.add();
        Tune(84);
        BLOCK* const last = Blocks().Last();
        const Creglage& fragment = SettingFragment();

        const RateStatistics statistics(fragment, Options().mechanism, monitor);
        const auto& at = statistics.GetBlocks().back();
        const double brho_Tm = at.spreads[10]->mean;    // of the ions that the acceptance passes: faster than the others
        EXPECT_GT(brho_Tm, c.low_Tm);
        EXPECT_LT(brho_Tm, c.high_Tm);
        if (last->IsOptical()) {
            EXPECT_NEAR(static_cast<BLOCK_Optic*>(last)->GetBrho() / brho_Tm, 1, 0.01) << "its setting";
        }

        TestRayRequest request;
        request.ion = &fragment;
        request.energyBlock = last;
        TraceTestRays(request);
        EXPECT_NEAR(request.brho_Tm / brho_Tm, 1, 0.01) << "test rays";

        const RaySample rays(fragment, At(RayQuantity::Brho, last), At(RayQuantity::Charge, last), 20000);
        EXPECT_NEAR(rays.x.Mean() / brho_Tm, 1, 0.015);
        const double momentum = at.spreads[9]->mean;    // MeV/c; 1 Tm is 299.79 of it for each charge
        EXPECT_NEAR(momentum / rays.y.Mean() / 299.79 / brho_Tm, 1, 0.015);
        const double rate_pps = statistics.CalcRates(int(statistics.GetBlocks().size()) - 1)[0].out_pps;
        EXPECT_NEAR(rays.Transmission() * rays.record.GetProduction() / rate_pps, 1, 0.12);
    }
}

TEST_F(BehindGas, AQuadrupoleFocusesTheIonsThatComeOutOfTheGas)
{
    BLOCK_Drift& quadrupole = AddQuadrupole(5);
    Tune(84);
    // 0.5 T at 5 cm bend ions of 1.421 Tm by k2 = 0.5 / 0.05 / 1.421 per m2.
    const double phase = 0.3 * std::sqrt(0.5 / 0.05 / 1.421);
    EXPECT_NEAR(quadrupole.matrix(0, 0), std::cos(phase), 0.003);
    EXPECT_NEAR(quadrupole.matrix(2, 2), std::cosh(phase), 0.003);
}

// With charge states a rate is that of one charge. The gas makes it, whatever the target has left. Where nothing behind
// asks for the charge, one stands for all.
TEST_F(BehindGas, RaysAndDistributionsCountTheSameChargeState)
{
    const struct { const char* what; std::function<void()> add; double low, high; } cases[] = {
        {"at the end", [] {}, 1, 1},
        {"before a quadrupole", [] { AddQuadrupole(5); }, 1, 1},
        {"before a cup", [] { Add<BLOCK_Compound>(BlockKind::FaradayCup); }, 0.15, 0.3},
        {"before a dipole", [] { AddDipole(); }, 0.15, 0.3}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        OpenExample("ar40_gasfilled.kpp");
        c.add();
        Tune(84);
        const double ofAll_pps = FreshRate();
        Tune(8);
        const double single_pps = FreshRate();
        CurrentNucleus() = SettingFragment();
        ASSERT_TRUE(CalcNucleusTransmission(monitor));
        double sum_pps = 0, entry_pps = 0;
        for (const Ccalc& entry : CalculatedNuclei().nuclei) {
            sum_pps += entry.Get(ColRate);
            if (entry.GetCharge(0) == 8) entry_pps = entry.Get(ColRate);
        }
        EXPECT_GE(entry_pps / sum_pps, c.low);
        EXPECT_LE(entry_pps / sum_pps, c.high);
        EXPECT_NEAR(sum_pps / ofAll_pps, 1, 0.02);
        EXPECT_NEAR(single_pps / entry_pps, 1, 0.03);
        const RaySample rays(SettingFragment(), At(RayQuantity::Charge, Blocks().Last()),
                             At(RayQuantity::Brho, Blocks().Last()), 40000);
        EXPECT_NEAR(rays.x.Mean(), 8, 0.02);    // detectors blur it
        EXPECT_NEAR(rays.Transmission() * rays.record.GetProduction() / entry_pps, 1, 0.12);
    }
}

// The charge behind the target does not last, so it must not choose among the energies: hardly an ion leaves the target
// with 8 charges, and those are the slow ones.
TEST_F(BehindGas, TheChargeInTheGasSaysNothingAboutTheEnergyBefore)
{
    const auto energies = [&](int charge) {
        OpenExample("ar40_gasfilled.kpp");
        Tune(charge);
        FreshRate();
        return std::pair(Blocks().Stripper().momentumOut.GetMean(), Blocks().Last()->planes[0].positionOut.GetMean());
    };
    const auto [momentum, x_mm] = energies(84);
    for (int charge : {6, 10}) {
        const auto [ofCharge, xOfCharge_mm] = energies(charge);
        EXPECT_NEAR(ofCharge / momentum, 1, 0.002) << charge;
        EXPECT_NEAR(xOfCharge_mm, x_mm, 1) << charge;
    }
}
