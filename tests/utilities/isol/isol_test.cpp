#include "beamline/blocks/block_compound.h"
#include "nucdata/matter/range.h"
#include "nucdata/matter/stopping.h"
#include "reactions/epax.h"
#include "reactions/modelcrosssections.h"
#include "transport/registry.h"
#include "transport/temporarily.h"
#include "utilities/isol/isoldlg.h"
#include "utilities/isol/isolfiles.h"
#include "utilities/isol/isolrun.h"
#include "utilities/tooltest.h"

using D = TIsolCatcherDlg;

struct Isol : ToolTest {
    int Load(const std::string& text)
    {
        WriteWholeFile(Paths().excitationDir + "/a.exfunc", text);
        setup.SetExcitationFile("a.exfunc");
        return LoadExcitationFunction(setup);
    }
    static Compound Polyethylene(double thickness_mgcm2)
    {
        Compound material(6, thickness_mgcm2, ThicknessUnit::MgCm2);
        material.SetIngredientUsed(1, true);
        material.SetIngredientZ(1, 1);
        material.SetIngredientAtoms(1, 2);
        return material;
    }
    std::unique_ptr<CatcherSource> Run(int rays)
    {
        auto source = std::make_unique<CatcherSource>(setup);
        source->MakePlot();
        grid.Reset(2000, {source->run.xLow, source->run.xHigh}, 1, {source->run.yLow, source->run.yHigh});
        source->Run(rays, grid);
        return source;
    }

    o_isol_catcher setup;
    CountGrid grid;
};

TEST_F(Isol, RateFromAFlatExcitationFunction)
{
    ASSERT_EQ(Load("100 20\n! unsorted\n1, 20 mb"), 1);
    setup.crossSectionSource = o_isol_catcher::ExcitationFile;
    setup.catcher.SetThickness(40, ThicknessUnit::Mm);
    for (const auto& [target, molarMass] :
         {std::pair{Compound(4, 10, ThicknessUnit::MgCm2), 9.012}, {Polyethylene(10), 14.027}}) {
        setup.target = target;
        const auto source = Run(5000);
        const double made_pps = 6.2415e9 * 20e-27 * 0.01 * 6.022e23 / molarMass;
        EXPECT_GT(source->run.efficiency_percent, 30);
        EXPECT_NEAR(source->run.rate_pps / (made_pps * source->run.efficiency_percent / 100), 1, 0.03);
    }
    ASSERT_EQ(Load("1 20\n20 20"), 1);    // the beam has 35 MeV/u
    EXPECT_EQ(Run(100)->run.rate_pps, 0);
}

TEST_F(Isol, BuiltInCrossSectionGivesTheProductionOfTheEngine)
{
    OpenExample();
    setup.projectile = Projectile();
    setup.fragment = SettingFragment();
    setup.place = o_isol_catcher::ReactionPlace;
    for (const Compound& target : {Compound(4, 10, ThicknessUnit::MgCm2), Polyethylene(10)}) {
        Blocks().Target().material = setup.target = target;
        ClearCalculatedNuclei();
        Ccalc record(SettingFragment());
        GetProductionCrossSection(record);
        EXPECT_NEAR(Run(2000)->run.rate_pps / CalcProduction(record, Projectile().GetIntensity(IntensityUnit::pps)), 1,
                    0.03);
    }
}

TEST_F(Isol, TargetBehindTheRangeChangesNoFusionRate)
{
    setup.projectile = Cproj(18, 22, 18, 5, 1, IntensityUnit::pnA);    // below the barrier behind 10 mg/cm2 of tin
    setup.fragment = Celement(68, 88);
    setup.reaction = o_isol_catcher::Fusion;
    setup.place = o_isol_catcher::ReactionPlace;
    setup.target = Compound(50, 15, ThicknessUnit::MgCm2);
    const double passing_pps = Run(500)->run.rate_pps;
    setup.target.SetThickness(2, ThicknessUnit::Mm);
    EXPECT_NEAR(Run(500)->run.rate_pps / passing_pps, 1, 0.03);
}

TEST_F(Isol, NarrowResonanceGivesItsArea)
{
    ASSERT_EQ(Load("1 0\n30 0\n30.1 100\n30.2 0\n50 0"), 1);    // 10 mb x MeV/u
    setup.crossSectionSource = o_isol_catcher::ExcitationFile;
    setup.place = o_isol_catcher::ReactionPlace;
    const double gcm2PerMeVu = 0.001 * 7.014 / GetStoppingPower(setup.projectile, setup.target, 30.1);
    EXPECT_NEAR(Run(500)->run.rate_pps / (6.2415e9 * 10e-27 * gcm2PerMeVu * 6.022e23 / 9.012), 1, 0.04);
}

TEST_F(Isol, ModelRunAsksNothingAndAProductThatIsNotMadeIsRefused)
{
    const auto question = [](User&, const Celement&, AblationRange&) {
        ADD_FAILURE() << "asked";
        return AblationRange::Answer::Cancel;
    };
    const Temporarily<AblationRange> range(AblationRangeSettings(), {.question = question});
    SetCrossSectionOwner(&user);
    Write(Paths().catcherFile, "[fragment]\nZ=10\nN=12\n[options]\nreaction=1");    // from 7Li and Be
    D dialog(host);
    Press(dialog, D::Calculate);
    SetCrossSectionOwner(nullptr);
    ASSERT_EQ(user.heard.size(), 1u);
    EXPECT_TRUE(user.heard[0].starts_with("The built-in cross section of 22Ne is 0."));
    EXPECT_TRUE(GraphsOf(dialog).empty());
}

TEST_F(Isol, BeamStopsAtItsRangeInTheSchemeAsDrawn)
{
    setup.place = o_isol_catcher::ProjectileStop;
    setup.target = Compound(6, 0.01, ThicknessUnit::Mm);    // drawn 1 mm thick
    Run(2000);
    double sum = 0, count = 0;
    grid.ForEachBin([&](double z, double, double events) { sum += z * events, count += events; });
    const double range_mm = GetRange(setup.projectile, 35, setup.catcher) / (100 * setup.catcher.GetDensity());
    EXPECT_NEAR(sum / count - 51, range_mm, 0.03 * range_mm);
}

TEST_F(Isol, ExcitationFilesWithFaults)
{
    const std::pair<const char*, int> cases[] = {
        {"1 2", -4}, {"1 2\n", -2}, {"; nothing\n", -2}, {"1 2\n\n3 4\n", -3}, {"1 2\n3\n", -3}, {"1 2\n3 many\n", -3},
        {"30,5 2,1\n40 3\n", -3}};
    for (const auto& [text, code] : cases) {
        EXPECT_EQ(Load(text), code) << text;
        EXPECT_FALSE(setup.excitationFunction);
    }
}

TEST_F(Isol, FileComesBackOrChangesNothing)
{
    o_isol_catcher read;
    ASSERT_EQ(ReadCatcherSettings(ProgramFolder() + "files/li7_he6.isol", read), "");
    read.useMaterial[4] = read.reaction = 1;
    read.view = 3;
    read.materials[4] = Polyethylene(3);
    const std::string path = Paths().filesDir + "/a.isol";
    ASSERT_TRUE(WriteCatcherSettings(path, read));
    ASSERT_EQ(ReadCatcherSettings(path, setup), "");
    WriteCatcherSettings(path + "2", setup);
    EXPECT_EQ(ReadWholeFile(path + "2"), ReadWholeFile(path));
    Paths().excitationDir = ProgramFolder() + "CrossSections";
    EXPECT_EQ(LoadExcitationFunction(setup), 1);

    EXPECT_EQ(ReadCatcherSettings(Write("b.isol", "[options]\nplot=5"), setup),
              "[options] plot = 5: must be from 0 to 4");
    EXPECT_TRUE(setup.excitationFunction);
    EXPECT_EQ(ReadCatcherSettings(Write("b.isol", "[geometry]\nTarget Radius=7"), setup), "");
    EXPECT_EQ((std::vector{setup.view, setup.reaction, setup.crossSectionSource, setup.useMaterial[4]}),
              (std::vector{3, 0, 0, 0}));
    EXPECT_EQ(setup.excitationFile, "");
}

TEST_F(Isol, DialogRefusesWhatCannotRun)
{
    Write(Paths().catcherFile, "[materials]\nm2=1\n[Material_02]\ndetector=1,4,50,2,0,0");
    D dialog(host);
    Press(dialog, D::Calculate);
    Press(dialog, D::UseMaterial + 1);
    Press(dialog, D::CrossSection + 1);
    Press(dialog, D::Calculate);
    ASSERT_EQ(user.heard.size(), 2u);
    EXPECT_TRUE(user.heard[0].starts_with("The beam stops before the target."));
    EXPECT_TRUE(user.heard[1].starts_with("There is no excitation function."));

    Load("1 20\n50 20\n");
    for (const int button : {Dialog::Cancel, Dialog::Ok}) {
        EXPECT_EQ(dialog.Text(D::ExcitationFile), "--- absent ---");
        user.names = {Paths().excitationDir + "/a.exfunc"};
        NextDialog<TExcitationFileDlg>([=](TExcitationFileDlg& file) {
            Press(file, TExcitationFileDlg::OpenFile);
            EXPECT_EQ(file.Text(TExcitationFileDlg::RowCount), "2");
            Press(file, button);
        });
        Press(dialog, D::ExcitationFile);
    }
    Press(dialog, D::Calculate);
    ASSERT_EQ(GraphsOf(dialog).size(), 1u);
    EXPECT_TRUE(GraphsOf(dialog)[0]->IsRunning());
}

TEST_F(Isol, FileRefusedAtOpeningIsNotSavedOver)
{
    const std::string path = Write(Paths().catcherFile, "[options]\nplace=9");
    D dialog(host);
    Press(dialog, D::SaveAndExit);
    EXPECT_EQ(user.asked.size(), 1u);
    EXPECT_EQ(ReadWholeFile(path), "[options]\nplace=9");
}
