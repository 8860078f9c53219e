#include "dialogs/materials/commands.h"

#include "dialogs/materials/blocks/wedgedlg.h"
#include "platform/options.h"
#include "reactions/epax.h"
#include "windows/blockdialogs.h"

// Fusion, fission, abrasion and two-body reactions are calculated for one target nucleus.
static bool NeedsMainIngredient()
{
    const int mechanism = Options().mechanism;
    if (mechanism == Mechanism::Fragmentation) return Options().crossSectionMethod == AbrasionAblationMethod;
    return mechanism <= Mechanism::TwoBody;
}

static void CmTarget(Host host)
{
    BLOCK_Cible& target = Blocks().Target();
    if (NeedsMainIngredient()) {
        if (!TTargetFusionDlg(host, target).exec()) return;
        target.material.MoveMainIngredientFirst();
    } else if (!TTargetDlg(host, target).exec()) {
        return;
    }
    host.commands.Run(RefreshSetup);    // also tilts the stripper, where the two are held together
}

static void CmStripper(Host host)
{
    if (!TStripperDlg(host, Blocks().Stripper()).exec()) return;
    Compound& target = Blocks().Target().material;
    const double angle_deg = Blocks().Stripper().material.GetAngle();
    if (Options().holdAngles && target.GetAngle() != angle_deg) {
        target.SetAngle(angle_deg);
        host.user.Show(Box::Note, "Angle of target has been changed!", "See menu 'Options->Preferences'");
    }
    host.commands.Run(RefreshSetup);
    host.commands.Run(RedrawScheme);
}

void BindMaterialDialogs(Host host)
{
    const auto hasTarget = [] { return Options().mechanism != Mechanism::Isol; };
    host.commands.On(18843, [host] { CmTarget(host); }, hasTarget);
    host.commands.On(18844, [host] { CmStripper(host); }, hasTarget);
    BindBlockDialog<TWedgeDlg, BLOCK_Wedge>(BlockKind::Wedge);
    for (BlockKind kind : {BlockKind::Material, BlockKind::FaradayCup}) BindBlockDialog<TMatDlg, BLOCK_M>(kind);
}
