// What scans, plots and tools propose and find in a document is the same in a fresh program and after two other documents.

#include "app/walk.h"
#include "platform/text.h"
#include "plotdata/plot.h"
#include "programfiles.h"
#include "ui/dialog.h"

#include <gtest/gtest.h>

#include <QtWidgets>

namespace {

// The texts of all its cells, lists and buttons.
std::string Tell(const Dialog& dialog)
{
    std::string text = dialog.windowTitle().toStdString();
    for (const QWidget* control : dialog.findChildren<QWidget*>()) {
        if (control->window() != &dialog || !control->isVisible()) continue;
        if (const auto* cell = qobject_cast<const QLineEdit*>(control)) text += " | " + cell->text().toStdString();
        if (const auto* list = qobject_cast<const QComboBox*>(control)) text += " | " + list->currentText().toStdString();
        if (const auto* button = qobject_cast<const QAbstractButton*>(control))
            text += " | " + button->text().toStdString() + (button->isChecked() ? " x" : "");
    }
    return text + "\n";
}

std::string Tell(const Plot& plot)
{
    std::string text = plot.title;
    for (const TMyPlot& pane : plot.panes) {
        const auto* set = std::get_if<CurveSet>(&pane.content);
        if (!set) continue;
        for (const Curve& curve : set->curves) {
            double sum = 0;
            for (const double y : curve.y) sum += HasValue(y) ? std::abs(y) : 0;
            AppendFormat(text, " | %s %d %.3g", curve.legend.c_str(), curve.GetCount(), sum);
        }
    }
    return text + "\n";
}

constexpr char Documents[] = "KOVA_TEST_DOCUMENTS", Results[] = "KOVA_TEST_RESULTS";    // of a process that tells

// Tools of their own that belong to no document, or whose choices are the user's and stored for every start.
constexpr int OfTheUser[] = {10703, 14759, 19015, 19016, 19017, 19018, 19019, 24183, 26229};

// Uses each entry of the menu in all documents, and in those before the last changes all that it proposes. Three lines for each
// tell what it was, proposed and found in the last.
void TellTools(int menu)
{
    const QStringList documents = qEnvironmentVariable(Documents).split(' ');
    const auto pathOf = [](const QString& document) { return SourceFolder() + "examples/" + document.toStdString() + ".kpp"; };
    ProgramWalk walk(pathOf(documents.last()));
    walk.patience_ms = 1000;
    std::string proposed, found;
    walk.onWindow = [&](QWidget& window) {
        if (const auto* dialog = dynamic_cast<const Dialog*>(&window)) proposed += Tell(*dialog);
    };
    walk.onPlot = [&](const Plot& plot) { found += Tell(plot); };
    QFile results(qEnvironmentVariable(Results));
    ASSERT_TRUE(results.open(QFile::WriteOnly));
    walk.Run([&] {
        for (const ProgramWalk::Step& step : walk.ListMenu(menu)) {
            for (const QString& document : documents) {
                walk.Open(pathOf(document));
                proposed = found = "";
                const bool changes = document != documents.last() && !std::ranges::count(OfTheUser, step.command);
                walk.Take(step, changes ? ProgramWalk::Manner::Change : ProgramWalk::Manner::Confirm);
            }
            if (walk.stopped) found = "stopped";
            for (std::string line : {std::to_string(step.command) + " " + step.name, proposed, found}) {
                std::ranges::replace(line, '\n', ';');
                results.write((line + "\n").c_str());
            }
        }
    });
}

struct OtherDocuments : testing::TestWithParam<int> {};

}    // namespace

TEST_P(OtherDocuments, LeaveNothingBehind)
{
    if (qEnvironmentVariableIsSet(Documents)) return TellTools(GetParam());
    const QTemporaryDir folder;
    const char* const sessions[] = {"ca48_wedge", "u238_fission gas_cell ca48_wedge"};
    QProcess programs[2];
    for (int i : {0, 1}) {
        QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
        environment.insert(Documents, sessions[i]);
        environment.insert(Results, folder.filePath(QString::number(i)));
        programs[i].setProcessEnvironment(environment);
        const std::string self = testing::UnitTest::GetInstance()->current_test_info()->name();
        programs[i].start(QCoreApplication::applicationFilePath(), {("--gtest_filter=*OtherDocuments." + self).c_str()});
    }
    QStringList told[2];
    for (int i : {0, 1}) {
        ASSERT_TRUE(programs[i].waitForFinished(280000) && programs[i].exitCode() == 0) << programs[i].readAll().toStdString();
        QFile results(folder.filePath(QString::number(i)));
        ASSERT_TRUE(results.open(QFile::ReadOnly));
        told[i] = QString(results.readAll()).split('\n');
    }
    ASSERT_EQ(told[0].size(), told[1].size());
    ASSERT_GT(told[0].size(), 30);
    for (qsizetype i = 0; i + 2 < told[0].size(); i += 3) {
        const auto line = [&](int session, int k) { return told[session][i + k].toStdString(); };
        SCOPED_TRACE(line(0, 0));
        EXPECT_EQ(line(1, 1), line(0, 1));
        if (line(0, 2) != "stopped" && line(1, 2) != "stopped") {
            EXPECT_EQ(line(1, 2), line(0, 2));
        }
    }
}

// Calculations, utilities, and both kinds of plots.
INSTANTIATE_TEST_SUITE_P(Menu, OtherDocuments, testing::Values(4, 5, 6, 7));
