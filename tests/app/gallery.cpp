// Pictures of the main window and of all dialogs, for a look at layouts and texts:
//
//     gallery <folder> [font size in points] [dark]
//
// Runs every command of the menu that is bound; whatever dialog opens is painted into a file and cancelled.

#include "app/frame.h"
#include "app/mainwindow.h"
#include "app/menu.h"
#include "app/recentfiles.h"
#include "beamline/blocks/block_d.h"
#include "dialogs/optics/magnets/brhodlg.h"
#include "exampleplots.h"
#include "experiment/experimentstate.h"
#include "nucdata/compound.h"
#include "platform/options.h"
#include "platform/userdir.h"
#include "plots/window/canvas.h"
#include "plots/window/graph.h"
#include "scripteduser.h"
#include "utilities/commands.h"
#include "windows/blockdialogs/accdlg.h"
#include "windows/blockdialogs/solenoiddlg.h"
#include "windows/choosers/compounddlg.h"
#include "windows/choosers/ptdlg.h"
#include "windows/lists/listshowwindow.h"
#include "windows/lists/listwin.h"

#include <QtWidgets>
#include <clocale>

static void Collect(const std::vector<Entry>& entries, QMap<int, QString>& found)
{
    for (const Entry& entry : entries) {
        if (entry.id) found[entry.id] = QString(entry.text).remove(QRegularExpression("[^A-Za-z0-9 ]")).simplified();
        Collect(entry.menu, found);
    }
}

int main(int argc, char** argv)
{
    QApplication app(argc, argv);
    std::setlocale(LC_NUMERIC, "C");
    const QStringList arguments = QApplication::arguments();
    const QString folder = arguments.value(1, ".") + "/";
    QFont font = QApplication::font();
    font.setPointSizeF(arguments.value(2, "9").toDouble());
    QApplication::setFont(font);
    if (arguments.contains("dark")) {
        QPalette dark(QColor(60, 62, 66), QColor(45, 46, 49));
        QApplication::setPalette(dark);
    }
    QDir().mkpath(folder);

    ScriptedUser user;
    Commands commands;
    TMyRecentFiles recent;
    SetupUserDirectory();
    CreateDefaultSetup();
    TFrame frame(user, commands);
    auto* window = new TMainWindow(frame, user, commands, recent);
    frame.setCentralWidget(window);
    BindUtilities({&frame, user, commands});
    window->RefreshAll();
    // The nuclei around the setting fragment, with their rates.
    commands.Run(19901);
    for (int Z = 14; Z <= 18; ++Z)
        for (int N = 23; N <= 28; ++N) {
            CurrentNucleus().SetBareZN(Z, N);
            commands.Run(CalculateNucleus);
        }
    CurrentNucleus() = SettingFragment();
    Options().animation = 1;
    commands.Run(RedrawViews);
    commands.Run(ToggleAnimation);
    commands.Run(RecentreChart);
    frame.resize(1500, 900);
    frame.show();
    QCoreApplication::processEvents();
    frame.grab().save(folder + "main.png");

    auto takePicture = [&](const QString& name) {
        QTimer::singleShot(0, [=] {
            if (QWidget* dialog = QApplication::activeModalWidget()) {
                dialog->grab().save(folder + name + ".png");
                dialog->close();
            }
        });
    };
    QMap<int, QString> found;
    Collect(MainMenu(), found);
    for (auto [id, name] : found.asKeyValueRange()) {
        if (!commands.IsAllowed(id) || id == TMyRecentFiles::ExitCommand) continue;
        const QWidgetList before = QApplication::topLevelWidgets();
        takePicture(name);
        commands.Run(id);
        QCoreApplication::processEvents();
        for (QWidget* other : QApplication::topLevelWidgets())
            if (!before.contains(other) && other->isVisible() && qobject_cast<QDialog*>(other)) {
                other->grab().save(folder + name + ".png");
                other->close();
            }
    }
    // The dialogs of blocks open from the panes.
    CreateDefaultSetup();
    for (BLOCK* block = Blocks().First(); block; block = block->GetNext())
        if (block->GetKind() == BlockKind::Dipole) {
            takePicture("Dipole");
            TBrhoDlg({&frame, user, commands}, static_cast<BLOCK_D&>(*block)).exec();
            takePicture("Acceptances");
            TAccDlg({&frame, user, commands}, *block).exec();
            break;
        }

    o_solenoid solenoid;
    takePicture("Solenoid");
    TSolenoidDlg({&frame, user, commands}, solenoid, Projectile(), true).exec();
    takePicture("Electrode");
    TElectrodeDlg({&frame, user, commands}, solenoid.electrode).exec();

    // Material dialogs open these.
    Compound material;
    takePicture("Periodic table");
    TPTDlg({&frame, user, commands}).exec();
    takePicture("Compounds");
    TCompoundDlg({&frame, user, commands}, material).exec();

    // A plot of each content, on the screen and as a page.
    for (auto& [name, plot] : ExamplePlots()) {
        TGraph* graph = ShowPlot({&frame, user, commands}, std::move(plot));
        graph->resize(800, 600);
        graph->grab().save(folder + QString::fromStdString(name) + ".png");
        graph->Canvas().Save(folder.toStdString() + name + ".pdf");
        graph->close();
    }

    auto* list = new TListWin({&frame, user, commands}, "Yields");
    for (const char* line : {"$48$Ca + $9$Be, B~rho~ = 3.42 Tm", "\n", "  A   Z    rate (pps)"}) list->AddLine(line);
    for (int A = 36; A < 48; ++A) list->AddLine("  " + std::to_string(A) + "  18    1.5e+0" + std::to_string(A % 7));
    list->grab().save(folder + "Text list.png");
    TListShowWindow report({&frame, user, commands}, "Fusion Details");
    for (const char* line : {"__Settings", "  Barrier            72.4 MeV", "_+Warning", "-_Underlined", " -Green"}) report.AddLine(line);
    report.UpdateMetrics();
    report.grab().save(folder + "Coloured list.png");
}
