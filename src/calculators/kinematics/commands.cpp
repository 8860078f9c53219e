#include "calculators/kinematics/commands.h"

#include "calculators/kinematics/monitordlg.h"
#include "calculators/kinematics/utildifcsdlg.h"
#include "dialogs/models/crosssections/difcsfiledlg.h"

void BindKinematicsCalculators(Host host)
{
    host.commands.On(OpenKinematicsCalculator, [=] { (new TMonitorDlg(host))->Stay(); });
    host.commands.On(OpenLabCmConverter, [=] {
        TUtilDifCSDlg participants(host);
        if (participants.exec() == QDialog::Accepted) (new T_DifCSFileDlg(host, participants.GetKinematics()))->Stay();
    });
}
