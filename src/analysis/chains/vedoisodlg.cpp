#include "analysis/chains/vedoisodlg.h"

#include "platform/text.h"
#include "studies/chains/facilityrates.h"

#include <QtWidgets>

TVEDOisoDlg::TVEDOisoDlg(Host host, BeamTime& time) : Dialog(host, "Define parameteres for VEDO isotope plot")
{
    Arrange({{"Number of days to run", Edit(Days), "days"}, {"Minimum number of events", Edit(Events, Digits, 9), Gap()}});
    SetText(Cancel, "Quit");
    SetNumber(Days, "%.5f", time.days);
    SetNumber(Events, "%.0f", time.events);
    Require([this] { return Trim(Text(Days)).empty() || FindNumberFault(Trim(Text(Days)), -1e300, 1e300).empty(); });
    Store([this, &time] { time = {Number(Days) > 0 ? Number(Days) : 1, std::max(static_cast<int>(Number(Events)), 1)}; });
}
