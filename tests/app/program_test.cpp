// The program itself, as its users start it.

#include "platform/files.h"
#include "programfiles.h"

#include <gtest/gtest.h>

#include <QtCore>

namespace {

// Fixture for runs of the real program in a process of its own. HOME is a temporary folder that
// vanishes with the test, so a run finds no settings of an earlier one.
struct Program : testing::Test {
    std::string Home(const char* file) const { return home.filePath(file).toStdString(); }

    // Starts it with an argument, does what the lines say, and expects a quiet end.
    void Run(const std::string& argument, const std::string& plan)
    {
        SCOPED_TRACE(argument + "\n" + plan);
        // The plan has to be on disk before the start, because the plugin reads it once, while it
        // is being created.
        WriteWholeFile(Home("plan"), plan);
        QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
        environment.insert("HOME", home.path());
        environment.insert("QT_PLUGIN_PATH", KOVA_TEST_PLUGINS);
        environment.insert("QT_QPA_GENERIC_PLUGINS", "person:" + home.filePath("plan"));
        // Lets glibc fill memory with a pattern when it is handed out and given back, so that a
        // read of stale or unset memory shows.
        environment.insert("MALLOC_PERTURB_", "165");
        QProcess program;
        program.setProcessEnvironment(environment);
        program.setProcessChannelMode(QProcess::MergedChannels);
        program.start(QString::fromStdString(ProgramFolder() + "kova"), argument.empty() ? QStringList() : QStringList(argument.c_str()));
        // Longer than the 30 seconds the person waits for one step, so he normally ends a stuck
        // run himself, with code 99 and the step in the output.
        const bool ended = program.waitForFinished(200000);
        const std::string said = program.readAll().toStdString();
        EXPECT_TRUE(ended && program.exitStatus() == QProcess::NormalExit && program.exitCode() == 0)
            << program.exitCode() << "\n" << said;
    }

    QTemporaryDir home;
};

// Without the time at which it was written.
std::string Text(const std::string& file)
{
    std::string text = ReadTextFile(file).value_or("");
    const size_t title = text.find("document"), end = text.find("====", title);
    // Cuts from the word "document" up to the row of equals signs. Without either of them the text
    // comes back whole.
    return end == text.npos ? text : text.erase(title, end - title);
}

TEST_F(Program, EndsAndStartsAgainWithWhatItSaved)
{
    const std::string file = Home("run.kpp"), separator = "R2600_2016.kcn";
    WriteWholeFile(file, Text(SourceFolder() + "examples/gas_cell.kpp"));
    const std::string save = "choose Save\n", name = "choose Save As...\ntype " + file + "\n";
    const struct { std::string argument, caption, steps, line; } starts[] = {
        {file, file, save, "helium behind a tilted degrader"},
        {"", "[Noname", name, separator},
        {ProgramFolder() + "config/ZARL/" + separator, "[Noname", name, separator}};
    // The first run makes the file, the second opens and saves it again. Both texts must be equal,
    // or something changes on the way through a file.
    for (const auto& [argument, caption, steps, line] : starts) {
        Run(argument, "see " + caption + "]\n" + steps + "see Saved in " + file + "\nclose\n");
        const std::string saved = Text(file);
        EXPECT_NE(saved.find(line), saved.npos) << saved.substr(0, 1000);
        Run(file, "see " + file + "]\n" + save + "see Saved in " + file + "\nclose\n");
        EXPECT_EQ(Text(file), saved);
        std::filesystem::remove(file);
    }
}

}  // namespace
