/*
 * Compares caption texts built from the current settings with exact strings, and checks how
 * calculated nuclei fall into the groups that are plotted as curves. The fixture puts a 48Ca beam,
 * a beryllium target and the setting fragment 42S into the global settings; the tests then add
 * blocks or change options and ask for the text. What they get depends on that shared state and
 * not on the arguments alone.
 */
#include "transport/captions.h"

#include "beamline/blocks/block_compound.h"
#include "beamline/blocks/block_optic.h"
#include "beamline/calcblock.h"
#include "nucdata/proj.h"
#include "nucdata/reglage.h"
#include "testexperiment.h"
#include "transport/registry.h"
#include "transport/settingfilter.h"

class Captions : public TestExperiment {
protected:
    Captions()
    {
        // A new block list comes first, as replacing it later would discard the target and the
        // stripper thickness set below.
        Blocks() = BlockList();
        Projectile() = Cproj(20, 28, 20, 140, 1, IntensityUnit::pnA);
        SettingFragment().SetBareZN(16, 26);
        Blocks().Target().material = Compound(4, 100, ThicknessUnit::MgCm2);
        Blocks().Stripper().material.SetThickness(0, ThicknessUnit::MgCm2);
        ResultColumns().InitTable();
    }
    ~Captions() override { Blocks() = BlockList(); }
};

TEST_F(Captions, SetUp)
{
    // The disabled wedge leaves no letter in the configuration, so three blocks give only DM.
    CreateBlock(BlockKind::Dipole);
    CreateBlock(BlockKind::Wedge)->SetEnabled(false);
    CreateBlock(BlockKind::Material);
    EXPECT_EQ(GetSettingsCaption(CaptionLine::SetUp, true),
              "$48$Ca (140 MeV/u) + Be (100 mg/cm$2$);  Settings on $42$S$16+$;  Config: DM");

    // With these there are 32 letters to show; the caption keeps 26 of them, DM and 24 drifts, and
    // ends in dots.
    for (int i = 0; i < 30; ++i) CreateBlock(BlockKind::Drift);
    const std::string text = GetSettingsCaption(CaptionLine::SetUp, true);
    EXPECT_EQ(text.substr(text.find("Config: ") + 8), "DM" + std::string(24, BlockKinds[int(BlockKind::Drift)].letter) + "...");

    Options().mechanism = Mechanism::Isol;    // 48 u x 140 MeV/u / 20 = 336000 kV
    EXPECT_EQ(GetSettingsCaption(CaptionLine::SetUp, false), "Ion Source mode: U=3.4e+05 KV");
}

TEST_F(Captions, WedgesAndRigidities)
{
    for (int i = 0; i < 7; ++i) static_cast<BLOCK_Optic*>(CreateBlock(BlockKind::Dipole))->SetBrho(3 + i);
    BLOCK_Compound& wedge = static_cast<BLOCK_Compound&>(*CreateBlock(BlockKind::Wedge));
    wedge.material = Compound(13, 450, ThicknessUnit::MgCm2);
    // A wedge of zero thickness is still listed, as a bare 0 without its element.
    static_cast<BLOCK_Compound&>(*CreateBlock(BlockKind::Wedge)).material.SetThickness(0, 0);
    const std::string text = GetSettingsCaption(CaptionLine::Acceptance, true);
    EXPECT_EQ(text.find("dp/p="), 0u);
    // Seven dipoles run from 3 to 9 Tm, but the list breaks off after five.
    EXPECT_EQ(text.substr(text.find(';')), "; Wedges: Al (450 mg/cm$2$), 0; Brho(Tm): 3.0000, 4.0000, 5.0000, 6.0000, 7.0000, ....");
}

TEST_F(Captions, ExcitationAndEvaporation)
{
    EvaporationSettings& settings = Settings().evaporation;
    Options().FissionBarrierMode = 3;
    Options().FissionBarrierFactor = 1;
    EXPECT_EQ(GetExcitationMethodText(2, settings, true),
              "Excit.Energy Method:< 2 >;  <E*>:13.3*dA MeV  Sigma:9.60; No Intrinsic Thermalization");
    EXPECT_EQ(GetExcitationMethodText(1, settings, false), "Excit.Energy Method:< 1 >;    Hole Depth :  40.0 MeV");
    EXPECT_EQ(GetExcitationMethodText(7, settings, false),
              "NP=32; SE:\"DB0+Cal2\" Density:\"auto\" GeomCor:\"On\" Tunlg:\"auto\" $Fis$Bar=#3  Bar$Fac$=1.00  "
              "Modes=$1010 1000 110$");
    // In manual mode the entries that read auto above show definite choices instead.
    settings.modeManual = 1;
    EXPECT_NE(GetExcitationMethodText(7, settings, false).find("Density:\"C\" GeomCor:\"On\" Tunlg:\"On\"  dR=5.7fm"),
              std::string::npos);
    EXPECT_EQ(GetExcitationMethodText(5, settings, false), "");
}

// 42S in two charge states and by two mechanisms, and another nucleus.
TEST_F(Captions, GroupsOfCurves)
{
    Options().chargeStatesOn = 1;
    Options().sectionElectrons = {0};
    const auto entry = [](int Z, int N, int charge, int mechanism) {
        Ccalc nucleus(Z, N);
        nucleus.ResizeResults();
        nucleus.SetCharge(0, charge);
        nucleus.SetMechanism(mechanism);
        return nucleus;
    };
    const Ccalc all[] = {entry(16, 26, 16, 0), entry(16, 26, 15, 0), entry(16, 26, 16, 7), entry(15, 26, 15, 0)};
    const Ccalc* const list[] = {&all[0], &all[1], &all[2], &all[3]};

    // groupOf holds the curve of each list entry, numbered by first appearance, and -1 for an
    // entry left out.
    struct Case { const char* what; int charges, mechanisms; std::vector<int> groupOf; };
    const Case cases[] = {
        {"one charge state, one mechanism", 0, 0, {0, -1, -1, 1}},
        {"all separate",                    1, 1, {0, 1, 2, 3}},
        {"charge states summed",            2, 1, {0, 0, 1, 2}},
        {"mechanisms summed",               1, 2, {0, 1, 0, 2}},
        {"all summed",                      2, 2, {0, 0, 0, 1}},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.what);
        Options().plotChargeMode = c.charges;
        Options().plotReactionMode = c.mechanisms;
        EXPECT_EQ(GroupSettings(list).groupOf, c.groupOf);
    }

    ClearCalculatedNuclei();
    CalculatedNuclei().nuclei.assign(std::begin(all), std::end(all));
    EXPECT_EQ(CountMatchingSettings(4, {}), 3);
    EXPECT_EQ(CountMatchingSettings(4, {.charges = true}), 2);
    // The flags name what must agree. 41P counts here although its charge is 15 and not 16,
    // because both ions carry no electrons; 42S with 15+ and the one of mechanism 7 drop out.
    EXPECT_EQ(CountMatchingSettings(4, {.charges = true, .mechanism = true, .anyNucleus = true}), 2);
    EXPECT_EQ(CountMatchingInList(list, {.mechanism = true, .anyNucleus = true}), 3);
    EXPECT_FALSE(SettingMatches(0, 0, {}));
    ClearCalculatedNuclei();
}
