// Pictures of the main window, of all dialogs and of all plots, for a look at layouts and texts:
//
//     gallery <folder> [font size in points] [dark] [example.kpp ...]
//
// Goes through all commands and blocks of each example. A window of which there is a picture gets no second one.
// Tells of cut texts, and of windows that scroll or do not fit on the screen.

#include "app/frame.h"
#include "app/layoutfaults.h"
#include "app/walk.h"
#include "plots/window/graph.h"

#include <QtWidgets>
#include <clocale>
#include <iostream>

// One class may make several dialogs; their buttons and frames tell them apart.
static QString DescribeControls(const QWidget& window)
{
    QString texts = typeid(window).name();
    for (const QWidget* control : window.findChildren<QWidget*>())
        if (control->window() == &window && !control->isHidden())
            texts += control->inherits("QGroupBox") ? "[" : control->inherits("QAbstractButton") ? "b" : "";
    return texts;
}

// Whether there were new ones.
static bool TellFaults(QWidget& window, QSet<QString>& told)
{
    const qsizetype known = told.size();
    std::vector<std::string> faults = FindLayoutFaults(window);
    if (auto* rows = window.findChild<QScrollArea*>({}, Qt::FindDirectChildrenOnly); rows && window.inherits("QDialog"))
        faults.push_back(QString("%1: scrolls, %2 x %3").arg(window.windowTitle()).arg(window.sizeHint().width())
                             .arg(window.sizeHint().height()).toStdString());
    if (window.width() > window.screen()->size().width() || window.height() > window.screen()->size().height())
        faults.push_back(window.windowTitle().toStdString() + ": larger than the screen");
    for (const std::string& fault : faults)
        if (!told.contains(fault.c_str())) told << fault.c_str(), std::cout << fault << std::endl;
    return told.size() > known;
}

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
    QSet<QString> seen, told;
    for (const std::string& example : examples.empty() ? ListExamples() : examples) {
        ProgramWalk walk(example);
        walk.patience_ms = 5000;
        walk.thorough = true;
        const QString setup = QFileInfo(QString::fromStdString(example)).baseName();
        int command = 0;
        walk.onWindow = [&](QWidget& window) {
            // Titles of plots name their nuclei and blocks; of those behind the blocks of a menu one is enough.
            const bool isPlot = dynamic_cast<TGraph*>(&window);
            const QString title = window.windowTitle().remove(QRegularExpression("[^A-Za-z0-9 ]")).simplified().left(50);
            const QString ofPlot = command > 36300 ? QString::number((command - 36301) / 500) + setup : title;
            const QString kind = isPlot ? ofPlot : DescribeControls(window);
            TellFaults(window, told);
            if (seen.contains(kind)) return;
            seen << kind;
            QString name = folder + QString("%1 %2 %3 %4").arg(isPlot ? "plot" : "dialog").arg(command, 5, 10, QChar('0'))
                                        .arg(title).arg(seen.size());
            ForEachPage(window, [&] { window.grab().save(name + ".png"), name += "+"; });
        };
        walk.onPressed = [&](QWidget& window) {
            if (TellFaults(window, told)) window.grab().save(folder + QString("fault %1.png").arg(told.size()));
        };
        const auto takeAll = [&](const std::vector<ProgramWalk::Step>& steps) {
            for (auto step = steps.rbegin(); step != steps.rend(); ++step)    // the last block tells more than the target
                for (auto manner : {ProgramWalk::Manner::Confirm, ProgramWalk::Manner::Explore}) {
                    command = step->command;
                    walk.Take(*step, manner);
                    walk.Reopen();
                }
        };
        walk.Run([&] {
            walk.Reopen();
            if (setup.startsWith("ca48"))
                walk.Take({0, "all nuclei", [&] { walk.GetCommands().Run(18871); }}, ProgramWalk::Manner::Confirm);
            walk.GetFrame().grab().save(folder + setup + ".png");
            for (int menu = 0; menu < walk.GetFrame().menuBar()->actions().size(); ++menu) takeAll(walk.ListMenu(menu));
            takeAll(walk.ListBlocks());
        });
    }
}
