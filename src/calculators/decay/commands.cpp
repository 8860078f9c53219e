#include "calculators/decay/commands.h"

#include "calculators/decay/alphadecaydlg.h"
#include "calculators/decay/clusterradlg.h"
#include "calculators/decay/isotopbranchdlg.h"
#include "calculators/decay/isotopexdlg.h"
#include "calculators/decay/protonradlg.h"
#include "calculators/decay/spontaneousdlg.h"
#include "calculators/figures.h"

void BindDecayCalculators(Host host)
{
    BindCalculator<TIsotopDlg>(host, 18855);
    BindCalculator<TProtonRADlg>(host, 19015);
    BindCalculator<TAlphaDecayDlg>(host, 19016);
    BindCalculator<TClusterRADlg>(host, 19017);
    BindCalculator<TSpontaneousDlg>(host, 19018);
    BindCalculator<TIsotopExDlg>(host, 19019);
    BindCalculator<TIsotopBranchDlg>(host, 29915);
}
