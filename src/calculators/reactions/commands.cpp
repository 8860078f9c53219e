/*
 * Binds three calculator dialogs to their command numbers, so that running one of these commands
 * opens the matching dialog.
 */
#include "calculators/reactions/commands.h"

#include "calculators/figures.h"
#include "calculators/reactions/characteristicsdlg.h"
#include "calculators/reactions/fusioncalcdlg.h"
#include "calculators/reactions/fusioninfdlg.h"

void BindReactionCalculators(Host host)
{
    BindCalculator<TFusionCalcDlg>(host, 10701);
    BindCalculator<TFusionInfDlg>(host, 18751);
    BindCalculator<T_REACTION_CHARACTERISTICS_Dlg>(host, 19005);
}
