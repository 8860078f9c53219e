#include "calculators/evaporation/commands.h"

#include "calculators/evaporation/evaporationdlg.h"
#include "calculators/evaporation/pickupdlg.h"
#include "calculators/figures.h"

void BindEvaporationCalculators(Host host)
{
    BindCalculator<TEvaporationDlg>(host, 10700);
    BindCalculator<TPickupDlg>(host, 19002);
}
