// What changes nothing in a line must not change its rates, wherever it stands.

#include "onedipole.h"

#include "beamline/blocks/block_drift.h"

#include <gtest/gtest.h>

#include <random>
#include <vector>

namespace {

// Two achromatic stages with their slits, detectors, drifts, and mostly a wedge.
struct RandomLine {
    explicit RandomLine(int seed) : random(seed)
    {
        // Wanted for the beam, the target and the setting fragment that it puts into the global
        // settings; its own blocks are deleted before the random ones are added.
        const Ca48Line settings(0);
        Blocks().DeleteSpectrometer();
        Options().NP = 64;
        for (int stage = 0; stage < 2; ++stage) {
            const double dispersion = Even(20, 70) * (Chance() ? 1 : -1), magnification = Even(0.6, 1.5);
            // The opening corresponds to 0.3 to 2 % of momentum: at 50 mm per percent, 15 to 100
            // mm to either side.
            Slit(Section(magnification, dispersion), dispersion * Even(0.3, 2));
            if (Chance()) Layer(BlockKind::Wedge, 13, Even(100, 500));
            if (Chance()) Drift(Even(0.1, 1));
            // Undoes the first section. With magnification 1.25 and dispersion 50 this one has 0.8
            // and 40, and -0.8 * 50 + 40 = 0, so the stage ends without dispersion and at the
            // original size.
            Slit(Section(1 / magnification, dispersion / magnification), Even(1, 12));
            Layer(BlockKind::Material, Chance() ? 6 : 14, Even(2, 30));
            Drift(Even(0.1, 1));
        }
        Slit(Section(1, 0), 20);
        // The magnets can be tuned only when the blocks have their charge sections and matrices.
        Update();
        TuneForSettingFragment();
    }

    double Even(double low, double high) { return std::uniform_real_distribution<double>(low, high)(random); }
    bool Chance() { return random() % 2; }

    // Has to run after blocks were added, removed or changed and before rates are calculated;
    // ExpectSame() does so itself.
    static void Update()
    {
        AssignChargeSections();
        ResultColumns().InitTable();
        RecalculateOptics();
    }
    // The caller must name a block class that fits the kind, as the cast is not checked. A new
    // block comes without slits, so that nothing cuts the beam except what Slit() sets on purpose.
    template <class Block = BLOCK>
    static Block& Add(BlockKind kind, BLOCK* behind = nullptr)
    {
        BLOCK& block = *CreateBlock(kind, "", behind);
        for (BLOCK_Component& plane : block.planes) plane.slits.SetUsed(false);
        return static_cast<Block&>(block);
    }
    static BLOCK& Section(double magnification, double dispersion)
    {
        auto& section = Add<BLOCK_D>(BlockKind::Dipole);
        section.StoreSEMethod(ElementMode::Section);
        section.matrix.SetUnit();
        // Both planes image point to point with -1. In x the magnification and its inverse keep
        // the determinant at 1, as for a real magnet.
        for (int k = 0; k < 4; ++k) section.matrix(k, k) = -1;
        section.matrix(0, 0) = -magnification, section.matrix(1, 1) = -1 / magnification;
        section.matrix(0, 5) = dispersion;
        return section;
    }
    static BLOCK_Drift& Drift(double length_m, BLOCK* behind = nullptr)
    {
        auto& drift = Add<BLOCK_Drift>(BlockKind::Drift, behind);
        drift.SetLength(length_m);
        return drift;
    }
    static BLOCK_Compound& Layer(BlockKind kind, int Z, double mgcm2, BLOCK* behind = nullptr)
    {
        auto& layer = Add<BLOCK_Compound>(kind, behind);
        layer.material = Compound(Z, mgcm2, ThicknessUnit::MgCm2);
        layer.material.SetDefect(0, true);
        return layer;
    }
    static void Slit(BLOCK& block, double half_mm, int plane = 0)
    {
        SlitLimits& slits = block.planes[plane].slits;
        // The outer bounds are moved far away so that only the slits decide what passes.
        slits.SetSymmetricBounds(1000);
        // The dispersion, and with it the width passed in, may be negative.
        slits.SetSlits(-std::abs(half_mm), std::abs(half_mm), false);
        slits.SetUsed(true);
    }

    // Of the setting fragment, and of its neighbours where they are not rare.
    static std::vector<double> GetRates()
    {
        std::vector<double> rates;
        for (const auto& [Z, N] : {std::pair(16, 26), {16, 27}, {15, 25}, {17, 27}}) {
            Ccalc record(Creglage(Z, N));
            TransmitNucleus(record, {.store = true, .keepAllRates = true});
            rates.push_back(record.Get(ColRate));
        }
        // Neighbours below 2 % of the setting fragment are set to zero, and ExpectSame() skips
        // those that were zero in the reference. The ratio of two tiny rates would say little.
        for (double& rate : rates)
            if (rate < 0.02 * rates[0]) rate = 0;
        return rates;
    }

    std::mt19937 random;
};

using L = RandomLine;

// Brings the line up to date and compares each rate with the reference as a ratio. The name of the
// block goes into the message, so that a failure tells where in the random line it happened.
void ExpectSame(const std::vector<double>& before, const char* what, const BLOCK& place, double tolerance)
{
    L::Update();
    const std::vector<double> now = L::GetRates();
    for (size_t i = 0; i < now.size(); ++i)
        if (before[i] > 0) { EXPECT_NEAR(now[i] / before[i], 1, tolerance) << what << " behind " << place.GetName(); }
}

}    // namespace

TEST(Invariants, NothingIsLostWhereNothingIsInTheWay)
{
    // Fixed seeds, so that a line that fails can be built again.
    for (int seed = 1; seed <= 6; ++seed) {
        SCOPED_TRACE("line " + std::to_string(seed));
        const RandomLine line(seed);
        const std::vector<double> before = L::GetRates();
        ASSERT_GT(before[0], 0);
        // Collected before anything is inserted: the loop below adds and deletes blocks, and must
        // neither visit them nor follow a pointer to a deleted one.
        std::vector<BLOCK*> places;
        for (BLOCK* b = &Blocks().Stripper(); b; b = b->GetNext()) places.push_back(b);
        for (BLOCK* const place : places) {
            BLOCK& drift = L::Drift(0, place);
            ExpectSame(before, "an empty drift", *place, 0.01);
            // Far wider than the beam, first in x and then in y.
            L::Slit(drift, 600), L::Slit(drift, 600, 1);
            ExpectSame(before, "slits that take nothing", *place, 0.01);
            // A drift of zero length sees the ions exactly where the block before it does, so the
            // same opening a second time has nothing left to take.
            if (place->planes[0].slits.IsUsed()) {
                drift.planes[0].slits = place->planes[0].slits;
                ExpectSame(before, "the same slits", *place, 0.01);
            }
            DeleteBlock(&drift);

            // With magnification 2 and dispersion 50 it would spoil the rates at once if it
            // counted.
            BLOCK& magnet = L::Section(2, 50);
            magnet.SetEnabled(false);
            ExpectSame(before, "a disabled block", *place, 0.01);
            DeleteBlock(&magnet);

            BLOCK& foil = L::Layer(BlockKind::Material, 6, 0.01, place);
            ExpectSame(before, "a thin foil", *place, 0.01);
            DeleteBlock(&foil);
        }
    }
}

// The acceptance leaves peaks that are narrower than a step of the distributions, and the slit cuts them.
TEST(Invariants, AThinFoilKeepsTheFragmentsOnTheirSphere)
{
    struct Case {
        int mechanism;
        Cproj beam;
        Compound target;
        int Z, N;
    };
    const Compound hydrogen(1, 0.5, ThicknessUnit::MgCm2), beryllium(4, 1, ThicknessUnit::MgCm2);
    for (const Case& c : {Case{Mechanism::TwoBody, Cproj(3, 4, 3, 8, 1, IntensityUnit::pnA), hydrogen, 4, 3},
                          {Mechanism::FusionFission, Cproj(92, 146, 92, 24, 1, IntensityUnit::pnA), beryllium, 48, 72}}) {
        SCOPED_TRACE(c.Z);
        const OneDipole line(c.mechanism, c.beam, c.target);
        for (BLOCK_Component& plane : line.dipole->planes) plane.useAngularAcceptance = true, plane.angularAcceptance_mrad = 40;
        Ca48Line::SetSlit(*line.dipole, 30);
        // The reference is taken with the acceptance and the slit already in place, so that the
        // foil is the only difference.
        const double without = line.Transmit(c.Z, c.N).Get(ColTotalTransmission);
        EXPECT_GT(without, 0);
        for (const BlockKind kind : {BlockKind::Material, BlockKind::Wedge}) {
            // So thin that its energy loss and scattering mean nothing; what is tested is that
            // passing the distributions through one more layer does not smear them. Hence the
            // narrow tolerance of 0.002.
            BLOCK& foil = L::Layer(kind, 6, 1e-5, &Blocks().Stripper());
            L::Update();
            EXPECT_NEAR(line.Transmit(c.Z, c.N).Get(ColTotalTransmission) / without, 1, 0.002);
            DeleteBlock(&foil);
        }
    }
}

// Whatever a slit takes, less of it arrives; the rest is what groups of momenta simplify.
TEST(Invariants, ASlitThatClosesRaisesNoRate)
{
    for (int seed = 1; seed <= 6; ++seed) {
        SCOPED_TRACE("line " + std::to_string(seed));
        const RandomLine line(seed);
        for (const auto& [Z, N] : {std::pair(16, 26), {17, 27}, {15, 26}, {17, 26}})
            for (BLOCK* block = Blocks().Stripper().GetNext(); block; block = block->GetNext()) {
                if (block->GetKind() != BlockKind::Dipole) continue;
                // The slits are closed step by step below and have to be back before the next
                // dipole has its turn.
                const SlitLimits slits = block->planes[0].slits;
                double least = 1e99, open = 0;
                // Half-widths from 250 mm downwards, each 1.25 times smaller than the last, which
                // makes 22 settings.
                for (double half_mm = 250; half_mm > 2; half_mm /= 1.25) {
                    L::Slit(*block, half_mm);
                    Ccalc record(Creglage(Z, N));
                    TransmitNucleus(record, {.store = true, .keepAllRates = true});
                    const double rate = record.Get(ColRate);
                    open = std::max(open, rate);
                    // Compared with the lowest rate so far and not just with the previous one, so
                    // that a slow climb over several steps is caught too. After rates of 100 and
                    // 80 the next one must stay below 104. The first passes because least starts
                    // at 1e99, and rates below a thousandth of the highest are not judged.
                    if (rate > 1e-3 * open) { EXPECT_LT(rate, 1.3 * least) << Z << " " << N << " " << block->GetName() << " " << half_mm; }
                    least = std::min(least, rate);
                }
                block->planes[0].slits = slits;
            }
    }
}

TEST(Invariants, HalvesAreAsGoodAsTheWhole)
{
    for (int seed = 1; seed <= 6; ++seed) {
        SCOPED_TRACE("line " + std::to_string(seed));
        const RandomLine line(seed);
        // One reference for the whole line: the halves stay in place, so deviations of all splits
        // so far add up within the same 2 %.
        const std::vector<double> before = L::GetRates();
        for (BLOCK* b = Blocks().Stripper().GetNext(); b; b = b->GetNext()) {
            const bool isLayer = b->GetKind() == BlockKind::Material;
            if (!isLayer && b->GetKind() != BlockKind::Drift) continue;
            BLOCK* second = nullptr;
            if (isLayer) {
                Compound& material = static_cast<BLOCK_Compound*>(b)->material;
                material.SetThickness(material.GetEntry3() / 2, ThicknessUnit::MgCm2);
                // The carbon is only a placeholder; the next statement replaces it with the halved
                // material of the first layer.
                second = &L::Layer(BlockKind::Material, 6, 1, b);
                static_cast<BLOCK_Compound*>(second)->material = material;
            } else {
                b->SetLength(b->GetLength() / 2);
                // The length has already been halved here, so 0.6 m become twice 0.3 m.
                second = &L::Drift(b->GetLength(), b);
            }
            ExpectSame(before, "two halves", *b, 0.02);
            // Goes on from the new half, or it would be split in its turn without end.
            b = second;
        }
    }
}
