#include "dialogs/optics/design/commands.h"

#include "beamline/optics/lineoptics.h"
#include "dialogs/optics/beam/beamdlg.h"
#include "dialogs/optics/matrix/calculatormatrixdlg.h"

void BindDesignCommands(Host host)
{
    Commands& commands = host.commands;
    commands.On(18842, [host] {
        const BeamRequest request = {.emittance = &BeamEmittance(), .offset = &BeamAxisOffset(), .ofExperiment = true};
        if (EditBeam(host, Projectile(), request)) host.commands.Run(RefreshSetup);
    });
    commands.On(21480, [host] { (new TCalculatorMatrixDlg(host))->Stay(); });
}
