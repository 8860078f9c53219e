#include "app/aboutdlg.h"

#include "app/version.h"
#include "platform/options.h"
#include "ui/icons.h"

#include <QtWidgets>

TAboutDlg::TAboutDlg(Host host) : Dialog(host, "About KOVA++")
{
    auto* picture = new QLabel;
    picture->setPixmap(Icon("kova").pixmap(5 * fontMetrics().height()));
    auto* name = new QLabel("K O V A ++");
    QFont large = font();
    large.setPointSizeF(2 * large.pointSizeF());
    large.setBold(true);
    name->setFont(large);
    const QString version = QString("Version %1\nLast revision %2").arg(ProgramVersion, ProgramDate);
    Arrange({{picture, Rows({{name},
                             {version},
                             {"Production and selection of radioactive ion beams:\nfrom a beam, a target and a spectrometer "
                              "to the ions that arrive,\ntheir rates and their purity."}})}},
            QDialogButtonBox::Ok);
}

void TAboutDlg::Greet()
{
    setAttribute(Qt::WA_ShowWithoutActivating);
    Stay();
    // A message over it would go with it.
    auto* patience = new QTimer(this);
    patience->callOnTimeout([this] { if (!QApplication::activeModalWidget()) close(); });
    patience->start(2500);
}
