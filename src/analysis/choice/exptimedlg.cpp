#include "analysis/choice/exptimedlg.h"

#include "platform/text.h"

#include <QtWidgets>

TExpTimeDlg::TExpTimeDlg(Host host, int seconds) : Dialog(host, "Expended time to calculate all nuclei")
{
    Arrange({{"Expended time", Label(Clock), "hh:mm:ss"}, {"or", Label(Seconds), "seconds"}}, QDialogButtonBox::Close);
    SetText(Cancel, "Quit");
    SetText(Clock, Format("%02d:%02d:%02d", seconds / 3600, seconds % 3600 / 60, seconds % 60));
    SetText(Seconds, std::to_string(seconds));
}
