/*
 * Builds two documents from opened examples, a fitted quadrupole doublet and a gas-filled
 * separator, and writes each below SourceFolder(). Both drop the spectrometer first, add their own
 * blocks and call TuneNewLine before a field or rate is printed. Only the two writes are checked;
 * the rates and the final pressure scan are just printed.
 */
#include "mixedline.h"
#include "testexperiment.h"
#include "nucdata/proj.h"
#include "studies/scans/pressurescan.h"
#include "transport/registry.h"
using Scratch = TestExperiment;
TEST_F(Scratch, Make)
{
    OpenExample();
    Blocks().DeleteSpectrometer();
    Paths().commentText = "A quadrupole doublet for 42S; the optics fit makes it image the target in both planes";
    TuneNewLine();
    AddDrift(1.5);
    // Opposite signs make one quadrupole focus in the plane where the other defocuses. Both fields
    // take part in the fit, two unknowns for the two constraints below.
    auto& a = AddQuadrupole(0.5, 3); a.SetName("Q1"); a.bFit.use = 1;
    AddDrift(0.4);
    auto& b = AddQuadrupole(0.5, -3); b.SetName("Q2"); b.bFit.use = 1;
    AddDrift(3);
    AddConstraint(1, 2, 0).SetName("Focus X");
    AddConstraint(3, 4, 0).SetName("Focus Y");
    TuneNewLine();
    printf("doublet %g %g\n", a.GetBrho(), FreshRate());
    EXPECT_EQ(WriteDocumentFile(SourceFolder() + "examples/quadrupole_doublet.kpp", FilePart::Document), "");

    OpenExample("kr86_fusion.kpp");
    EnsureMainMechanismEnabled();
    Blocks().DeleteSpectrometer();
    Paths().commentText = "200Po from 40Ar on 164Dy in a separator filled with helium; for the scan of the gas pressure";
    Projectile() = Cproj(18, 22, 9, 4.5, 100, IntensityUnit::pnA);
    Compound target(66, 0.3, ThicknessUnit::MgCm2);
    target.SetIngredientMass(0, 163.929);
    target.SetThickness(0.3, ThicknessUnit::MgCm2);
    Blocks().Target().material = target;
    Blocks().Stripper().material.SetThickness(0, ThicknessUnit::MgCm2);
    Options().chargeStatesOn = 0;
    Options().chargeModel = 5;
    FollowDistributionPoints();
    // 18 + 66 protons and 22 + 98 neutrons fuse to 204Po, the upper corner set below; 200Po is
    // left after four neutrons evaporate.
    SettingFragment().SetBareZN(84, 116);
    Experiment().highest = Celement(84, 120); Experiment().lowest = Celement(82, 113);
    auto& g = AddBlock<BLOCK_GFS>(BlockKind::GasFS);
    g.SetName("Gas-filled dipole");
    // The arc would be only 1.85 m x 25 degrees = 0.81 m, so lengthFromArc is off and the 4 m are
    // given directly.
    g.radius_m = 1.85; g.angle_deg = 25; g.lengthFromArc = false; g.gasLength_m = 4; g.SetLength(4);
    g.SetPressure(0.75);
    g.matrix.SetUnit();
    // The vertical pair -4 and -0.25 multiplies to 1, as the horizontal pair does, which preserves
    // the phase-space area in each plane.
    g.matrix(0,0) = -1; g.matrix(1,1) = -1; g.matrix(2,2) = -4; g.matrix(3,3) = -0.25; g.matrix(0,5) = 10; g.matrix(1,5) = 2;
    for (int p : {0, 1}) { auto& c = g.planes[p]; c.slits.SetSymmetricBounds(100); c.slits.SetSlits(p ? -20 : -60, p ? 20 : 60, true); c.slits.Enable(); c.slits.SetShown(true); c.useAngularAcceptance = true; c.angularAcceptance_mrad = p ? 85 : 40; }
    g.ResetDistributions();
    TuneNewLine();
    printf("gas %g %g q %g\n", g.GetBrho(), FreshRate(), g.GetMeanCharge());
    EXPECT_EQ(WriteDocumentFile(SourceFolder() + "examples/ar40_gasfilled.kpp", FilePart::Document), "");
    RunMonitorThatNeverStops m;
    auto s = ScanGasPressure(SettingFragment(), g, {}, m);
    for (int i = 0; i < 33; i += 4) { printf("%g:", s.table.x[i]); for (auto& y : s.table.y) printf(" %g", y[i]); puts(""); }
}
