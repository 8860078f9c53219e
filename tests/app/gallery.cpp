// Pictures of the main window, of all dialogs and of all plots, for a look at layouts and texts:
//
//     gallery <folder> [font size in points] [dark] [example.kpp ...]
//
// Goes through all commands and blocks of each example. A window of which there is a picture gets no second one.

#include "app/frame.h"
#include "app/walk.h"
#include "plots/window/graph.h"

#include <QtWidgets>
#include <clocale>

int main(int argc, char** argv)
{
    QApplication app(argc, argv);
    std::setlocale(LC_NUMERIC, "C");
    QLocale::setDefault(QLocale::c());
    const QStringList arguments = QApplication::arguments();
    const QString folder = arguments.value(1, ".") + "/";
    QFont font = QApplication::font();
    font.setPointSizeF(arguments.value(2, "9").toDouble());
    QApplication::setFont(font);
    if (arguments.contains("dark")) QApplication::setPalette(QPalette(QColor(60, 62, 66), QColor(45, 46, 49)));
    QDir().mkpath(folder);

    std::vector<std::string> examples;
    for (const QString& name : arguments.filter(".kpp")) examples.push_back(name.toStdString());
    QSet<QString> seen;
    for (const std::string& example : examples.empty() ? ListExamples() : examples) {
        ProgramWalk walk(example);
        walk.patience = 20000;
        const QString setup = QFileInfo(QString::fromStdString(example)).baseName();
        if (setup.startsWith("ca48")) walk.Take({0, "all nuclei", [&] { walk.commands.Run(18871); }}, ProgramWalk::Manner::Confirm);
        walk.GetFrame().grab().save(folder + setup + ".png");
        int command = 0;
        walk.onWindow = [&](QWidget& window) {
            // Titles of plots name their nuclei and blocks; of those behind the blocks of a menu one is enough.
            const bool isPlot = dynamic_cast<TGraph*>(&window);
            const QString title = window.windowTitle().remove(QRegularExpression("[^A-Za-z0-9 ]")).simplified().left(50);
            const QString kind = isPlot && command > 36300 ? QString::number((command - 36301) / 500) + setup
                                                           : typeid(window).name() + (isPlot ? title : "");
            if (seen.contains(kind)) return;
            seen << kind;
            window.grab().save(folder + QString("%1 %2 %3 %4.png").arg(isPlot ? "plot" : "dialog").arg(command, 5, 10, QChar('0'))
                                            .arg(title).arg(seen.size()));
        };
        const auto takeAll = [&](const std::vector<ProgramWalk::Step>& steps) {
            for (auto step = steps.rbegin(); step != steps.rend(); ++step)    // the last block tells more than the target
                for (auto manner : {ProgramWalk::Manner::Confirm, ProgramWalk::Manner::Explore}) {
                    command = step->command;
                    walk.Take(*step, manner);
                    walk.Reopen();
                }
        };
        for (int menu = 0; menu < walk.GetFrame().menuBar()->actions().size(); ++menu) takeAll(walk.ListMenu(menu));
        takeAll(walk.ListBlocks());
    }
}
