#include "dialogs/optics/design/commands.h"

#include "beamline/blocks/block_drift.h"
#include "beamline/optics/lineoptics.h"
#include "dialogs/optics/beam/beamdlg.h"
#include "dialogs/optics/design/fitdlg.h"
#include "dialogs/optics/design/setupqdlg.h"
#include "dialogs/optics/design/setupquaddlg.h"
#include "dialogs/optics/design/spectrometerdlg.h"
#include "dialogs/optics/matrix/calculatormatrixdlg.h"
#include "montecarlo/run/dialogopen.h"
#include "transport/productiontarget.h"
#include "windows/blockdialogs.h"

#include <QtWidgets>

void BindDesignCommands(Host host)
{
    Commands& commands = host.commands;
    commands.On(18842, [host] {
        const BeamRequest request = {.emittance = &BeamEmittance(), .offset = &BeamAxisOffset(), .ofExperiment = true};
        if (!EditBeam(host, Projectile(), request)) return;
        ResetSecondaryProductRange();    // or a heavier beam would make only the products of the former one in a wedge
        host.commands.Run(RefreshSetup);
    });
    commands.On(19706, [host] { TSpectrometerDlg{host}.exec(); }, [] { return !MonteCarloDialogOpen(); });
    commands.On(28881, [host] { TSetupQuadDlg{host}.exec(); });
    commands.On(21480, [host] { (new TCalculatorMatrixDlg(host))->Stay(); });

    ChargeStatesDialog() = [](Host opener, Creglage& fragment) {
        return TSetupQDlg(opener, fragment).exec() == QDialog::Accepted;
    };
    BindBlockDialog<TFitDlg, BLOCK_Fit>(BlockKind::Fit);
}
