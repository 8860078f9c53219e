#include "app/setupchecks.h"

#include "beamline/blocks/block_compound.h"
#include "beamline/optics/lineoptics.h"
#include "evaporation/abrasionfission.h"
#include "experiment/changes.h"
#include "experiment/optionsfile.h"
#include "nucdata/collision/fusioncompound.h"
#include "nucdata/tables/isotopemap.h"
#include "nucdata/tables/mass.h"
#include "nucdata/tables/nuclidedatabase.h"
#include "platform/mechanismset.h"
#include "platform/options.h"
#include "platform/paths.h"
#include "platform/user.h"
#include "ui/attention.h"

#include <cmath>

void SetupChecks::Run(User& user)
{
    HoldAngles(user);
    FollowBeamAndTarget(user);

    const bool byFission = Mechanism::IsAbrasionFission(Options().mechanism) || IsAbrasionFissionEnabled();
    if (byFission && !AbrasionFissionRegions().CheckBeamState(true))
        user.Show(Box::Note,
                  "AF exctiation energy regions have been changed due to modifications in the beam-target combination.",
                  "Check AF settings");

    if (std::exchange(Masses().userFileCreated, false) && !Paths().settingsFileMissing)
        user.Show(Box::Note, "User's mass excess file has been created on the base of AME2003 database",
                  Paths().massExcessFile);
}

void SetupChecks::HoldAngles(User& user)
{
    const Compound& target = Blocks().Target().material;
    Compound& stripper = Blocks().Stripper().material;
    if (!Options().holdAngles || stripper.GetAngle() == target.GetAngle()) return;
    stripper.SetAngle(target.GetAngle());
    if (stripper.GetThickness() > 0)
        user.Show(Box::Note, "Angle of stripper has been changed!", "See menu 'Options->Preferences'");
}

void SetupChecks::FollowBeamAndTarget(User& user)
{
    using namespace Mechanism;
    const Compound& material = Blocks().Target().material;
    const Cproj& projectile = Projectile();
    const auto takesPart = [](int code) { return code == Options().mechanism || IsMechanismEnabled(code); };
    const bool wasFusion = std::exchange(fusion, takesPart(FusionResidue) || takesPart(FusionFission));
    const bool same = beam.IsSameNucleus(projectile) && beam.energy_MeVu == projectile.energy_MeVu &&
                      target.IsSame(material) && target.GetEntry3() == material.GetEntry3() &&
                      HaveSameIsotopes(target, material);
    if (same && wasFusion == fusion) return;
    beam = projectile;
    target = material;
    FusionCompound().Set(projectile, material);
    if (fusion && GetIsotopeCode(FusionCompound()) < 1)
        user.Show(Box::Note, "This compound nucleus doesn't exist!", Attention);
}

// A field typed with too many digits, say, has no finite optics, and no rate means anything behind it.
void SetupChecks::CheckDispersion(User& user)
{
    const OPTICAL_MATRIX& line = Optics().matrix;
    const bool wrong = !std::isfinite(line(0, 5)) || !std::isfinite(line(2, 5));
    if (wrong && !dispersionWrong)
        user.Show(Box::Note, "Momentum Dispersion is wrong! Check!", "Probable Error!");
    dispersionWrong = wrong;
}

void SetupChecks::SaveChangedOptions(User& user)
{
    if (!ChangedOptions().Any()) return;
    const std::string problem = WriteOptionsFile();
    if (problem != std::exchange(problemToldOf, problem) && !problem.empty()) user.SetStatus(problem);
}
