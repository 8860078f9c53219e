#include "evaporation/prefragmentscan.h"

#include "beamontarget.h"
#include "evaporation/abrasionablation.h"
#include "scripteduser.h"

using Prefragments = BeamOnTarget;

TEST_F(Prefragments, AddUpToTheWholeRun)
{
    AblationTask task;
    task.mode = AblationMode::Fragmentation;
    task.initial = Projectile();
    task.lastZ = 16;
    const ManagementAbrationAblation whole(task);
    for (const Celement& fragment : {Celement(16, 26), Celement(18, 22)}) {
        const PrefragmentScan scan = ScanPrefragments(fragment);
        const double ratio = scan.sum_mb / whole.GetCrossSection(fragment.GetA(), fragment.GetZ());
        RecordProperty(fragment.GetName(), std::to_string(ratio));
        EXPECT_NEAR(ratio, 1, 0.03) << fragment.GetName();
        EXPECT_GT(scan.meanLostN, scan.meanLostZ) << "neutron-rich nuclei lose neutrons";
    }
}

TEST_F(Prefragments, OfNeighboursOfTheBeam)
{
    for (int method = 0; method < 4; ++method) {
        Settings().evaporation.excitationMethod = method;
        const PrefragmentScan scan = ScanPrefragments(Celement(19, 27));
        EXPECT_EQ(scan.sources.size(), 4u);
        EXPECT_GT(scan.sum_mb, 1) << method;
    }
    for (const Celement& none : {Celement(20, 28), Celement(21, 20), Celement(10, 29)})
        EXPECT_TRUE(ScanPrefragments(none).sources.empty());
}

TEST_F(Prefragments, EscKeepsWhatWasCalculated)
{
    const Celement fragment(18, 22);
    ScriptedUser user;
    user.escapeAfter = 500;
    const PrefragmentScan part = ScanPrefragments(fragment, user.Watch("").get());
    EXPECT_TRUE(part.stopped);
    EXPECT_GT(part.sum_mb, 0);
    EXPECT_LT(part.sum_mb, ScanPrefragments(fragment).sum_mb);
}
