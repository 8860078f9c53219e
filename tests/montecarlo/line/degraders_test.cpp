// Distributions behind wedges, where geometry or single rays tell what is right: further slits and stages, other slopes
// and shapes, a wedge beside the image.

#include "../raytest.h"

#include "beamline/blocks/block_drift.h"
#include "beamline/blocks/block_rf.h"
#include "transport/degrader/curvedfoil.h"

namespace {

// Builds variants of a Ca48Line and checks the computed distributions, either against a value
// known from geometry or against a sample of single rays. A test creates a Line, changes its
// blocks with the helpers, and only then calls Tune, which works out the optics and settings for
// the blocks as they stand. Transmit then sends one nucleus through and stores the results that
// the checks read. The helpers work on the global block list, so a change made after Tune would
// not be in the tuned optics.
struct Degraders : RayTest {
    using Line = Ca48Line;

    // Slits and angular acceptance are switched off in both planes, so an added block cuts nothing
    // until SetSlit gives it bounds.
    template <class Block>
    static Block& AddOpen(BlockKind kind, BLOCK* behind = nullptr)
    {
        auto& block = static_cast<Block&>(*CreateBlock(kind, "", behind));
        for (BLOCK_Component& plane : block.planes) plane.slits.SetUsed(false), plane.useAngularAcceptance = false;
        return block;
    }

    // The four dipoles of the line once more, or bent the other way, with a slit of the same kind at their end.
    static std::vector<BLOCK_D*> AddStage(const Line& line, int sign, double half_mm)
    {
        std::vector<BLOCK_D*> added;
        for (const BLOCK_D* const dipole : line.dipoles) {
            added.push_back(&AddOpen<BLOCK_D>(BlockKind::Dipole));
            added.back()->StoreSEMethod(ElementMode::Section);
            added.back()->matrix = dipole->matrix;
            // Element (0, 5) is the position per momentum deviation; a sign of -1 turns the
            // dispersion round and leaves the other terms as copied.
            added.back()->matrix(0, 5) *= sign;
        }
        SetSlit(*added.back(), half_mm);
        return added;
    }

    static void SetSlit(BLOCK& block, double half_mm)
    {
        block.planes[0].slits.SetSymmetricBounds(300);
        Line::SetSlit(block, half_mm);
    }

    static void Tune()
    {
        AssignChargeSections();
        ResultColumns().InitTable();
        RecalculateOptics();
        TuneForSettingFragment();
    }

    // Half a metre behind the image, where the beam has an angle by its place.
    static void MoveWedge(Line& line, double anglePerPlace, double turn_deg)
    {
        // Over the drift this angle adds 0.5 times itself to the position term: 0.8 for 1.6, 0.95
        // for 1.9.
        line.dipoles[1]->matrix(1, 0) = anglePerPlace;
        AddOpen<BLOCK_Drift>(BlockKind::Drift, line.dipoles[1]).SetLength(0.5);
        // Behind a dipole whose position term is -1 this takes the drift's shift back: -(x + 0.5a)
        // + 0.5a = -x.
        line.dipoles[2]->matrix(0, 1) = 0.5;
        if (turn_deg == 0) return;
        AddOpen<BLOCK_Rotate>(BlockKind::Rotate, line.wedge).SetAngle(turn_deg);
        // The turn back comes behind the third dipole, so that dipole acts in the turned axes.
        AddOpen<BLOCK_Rotate>(BlockKind::Rotate, line.dipoles[2]).SetAngle(-turn_deg);
    }

    static void BendFoil(Line& line, double before_mm, double width_mm)
    {
        line.wedge->profile.reset(new CurvedProfile);
        line.wedge->profile->Build(64, before_mm, width_mm);
        // The angle is read here, so a case that changes it has to do so before bending the foil.
        CalcCurvedFoil(*line.wedge->profile, BLOCK_Wedge_Dlg(*line.wedge), line.wedge->GetAngle());
        line.wedge->SetProfileMode(WedgeProfile::Curved);
    }

    static Ccalc Transmit(int Z, int N)
    {
        Ccalc record(Creglage(Z, N));
        TransmitNucleus(record, {.store = true, .keepAllRates = true});
        return record;
    }
};

}    // namespace

// At a second image of themselves slits stand in nobody's way.
TEST_F(Degraders, SameSlitAgainPassesAll)
{
    // The first entry fixes the tuple type for the braced ones, so its 5. must stay a double.
    for (const auto& [half_mm, Z, N] : {std::tuple(5., 16, 26), {5., 17, 26}, {10., 17, 27}}) {
        Line line;
        SetSlit(*line.dipoles[3], half_mm);
        BLOCK& second = *AddStage(line, 1, half_mm).back();
        Tune();
        EXPECT_NEAR(Transmit(Z, N).GetOfBlock(second, BlockColXSpace), 1, 0.02) << Celement(Z, N).GetName(0);
    }
}

TEST_F(Degraders, AgreeWithSingleRays)
{
    // A plain function pointer takes only lambdas without captures; whatever a case needs must
    // come through the Line.
    struct Case { const char* what; void (*change)(Line&); double ofRate, ofWidth; };
    const Case cases[] = {
        {"two achromatic wedges, in stages that bend oppositely",
         [](Line& line) {
             const auto stage = AddStage(line, -1, 2);
             SetSlit(*stage[1], 30);
             auto& second = AddOpen<BLOCK_Wedge>(BlockKind::Wedge, stage[1]);
             second.material = line.wedge->material;
             second.SetProfileMode(WedgeProfile::Wedge);
             // Dispersion is reversed in this stage, so the slope must be reversed too.
             second.SetAngle(-line.wedge->GetAngle());
         }, 0.1, 0.1},
        {"monochromatic", [](Line& line) { line.MakeAchromatic(0); }, 0.1, 0.1},
        {"half way", [](Line& line) { line.MakeAchromatic(0.5); }, 0.1, 0.1},
        {"beyond monochromatic, and one more dipole behind the slit",
         [](Line& line) {
             // On this scale 0 is monochromatic and 0.5 half way to achromatic, so a negative
             // value lies on the far side.
             line.MakeAchromatic(-0.6);
             auto& last = AddOpen<BLOCK_D>(BlockKind::Dipole);
             last.StoreSEMethod(ElementMode::Section);
             last.matrix = line.dipoles[0]->matrix;
             SetSlit(last, 4);
         }, 0.1, 0.1},
        {"an RF separator behind the slit shows it again",
         [](Line& line) {
             line.MakeAchromatic(0.5);
             SetSlit(*line.dipoles[3], 2);
             auto& separator = AddOpen<BLOCK_Kicker>(BlockKind::RFsepar);
             separator.plane = 0;
             separator.SetVoltage(60);
             separator.SetLength();
             SetSlit(separator, 2);
         }, 0.1, 0.1},
        {"a bent foil that ends 5 mm beside the slit", [](Line& line) { BendFoil(line, 35, 70); }, 0.1, 0.1},
        {"one that ends with it", [](Line& line) { BendFoil(line, 30, 60); }, 0.1, 0.1},
        {"beside the image", [](Line& line) { MoveWedge(line, 1.6, 0); }, 0.1, 0.1},
        {"where the line to there is nearly a parallel to point one", [](Line& line) { MoveWedge(line, 1.9, 0); }, 0.1, 0.1},
        {"turned behind the wedge, and back", [](Line& line) { MoveWedge(line, 1.6, 40); }, 0.1, 0.1},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.what);
        Line line;
        c.change(line);
        Tune();
        // Looked up after the change, because some cases append blocks and the comparison belongs
        // at the new end.
        BLOCK* const last = Blocks().Last();
        const Ccalc record = Transmit(16, 26);
        distribution positions = last->planes[0].positionOut;
        const RaySample rays(record, At(RayQuantity::X, last), At(RayQuantity::Y, last), 30000);
        // Ratios make the tolerances relative: 0.1 accepts 0.45 to 0.55 where the rays give 0.5.
        EXPECT_NEAR(record.Get(ColTotalTransmission) / rays.Transmission(), 1, c.ofRate);
        EXPECT_NEAR(positions.GetSigma() / rays.x.Width(), 1, c.ofWidth);
    }
}
