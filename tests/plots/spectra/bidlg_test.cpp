/*
 * Drives the peak search dialog as a user would: a test writes a spectrum with known peaks,
 * browses to it, types into cells and presses buttons, then checks the messages, the files and the
 * plots. The scripted user supplies file names and answers and collects what it was told in heard.
 * A search needs a readable input, and its peak list goes beside that input.
 */
#include "platform/files.h"
#include "platform/profile.h"
#include "plots/spectra/bidlg.h"
#include "plots/window/graph.h"

#include "drive.h"
#include "gaussianspectra.h"
#include "scripteduser.h"
#include "testexperiment.h"

using testing::HasSubstr;

namespace {

using D = TBiDlg;

struct PeakSearchDialog : TestExperiment {
    // Two peaks on the axes given.
    void Open(const std::string& name, SpectrumAxis x = SpectrumAxis::OfCentres(90, 100, 189))
    {
        input = folder + "/" + name;
        // Peak places count channels from 0, not axis values: on the default x axis of 100 to 189,
        // the peak at 20 is centred on 120.
        WriteSpectrum(WithPeaks({x, SpectrumAxis::OfCentres(60, 0, 59)}, {{900, 20, 3, 20, 3}, {500, 70, 3, 40, 3}}),
                      input);
        user.names = {input};
        Press(dialog, D::BrowseInput);
    }
    bool Exists(const char* name) const { return std::filesystem::exists(folder + "/" + name); }

    // The dialog is given the address of main and the user and commands objects, so these are
    // declared before it and destroyed after it.
    ScriptedUser user;
    Commands commands;
    QWidget main;
    D dialog{{&main, user, commands}};
    std::string input;
};

}  // namespace

TEST_F(PeakSearchDialog, SearchesListsAndPlots)
{
    EXPECT_FALSE(dialog.Control(D::Search)->isEnabled());
    Open("aq.root", SpectrumAxis::OfEdges(90, 2.41237, 2.7));
    EXPECT_EQ(dialog.Text(D::InputName) + " " + dialog.Text(D::OutputName), "aq.root aqb.root");
    // One channel is 0.28763 / 90 = 0.003196 wide, and the proposed sigma is ten of them, 0.03196.
    const double channel = (2.7 - 2.41237) / 90;
    EXPECT_NEAR(dialog.Number(D::Xsigma), 10 * channel, 1e-5);
    Type(dialog, D::Xsigma, "0.0095");
    Press(dialog, D::Search);
    EXPECT_EQ(user.heard, std::vector<std::string>());
    EXPECT_EQ(dialog.Text(D::FinalCounter), "2");
    EXPECT_TRUE(Exists("aq.bir"));
    // The output spectrum is optional and was not asked for, so the search leaves the peak list
    // alone.
    EXPECT_FALSE(Exists("aqb.root"));

    Press(dialog, D::PlotResults);
    Type(dialog, D::Level, "11");
    // Results found with the old level no longer belong to the cells, so they cannot be plotted
    // until the next search.
    EXPECT_FALSE(dialog.Control(D::PlotResults)->isEnabled());
    Press(dialog, D::Cancel);
    // The plot has to outlive the cancelled dialog, as a direct child of the main window.
    auto* graph = dynamic_cast<TGraph*>(main.findChild<QMainWindow*>({}, Qt::FindDirectChildrenOnly));
    ASSERT_TRUE(graph);
    EXPECT_EQ(graph->GetPlot().panes[0].FindPeaks()->peaks.size(), 2u);

    const ProfileFile kept = ProfileFile::Load(folder + "/bi.ini");
    EXPECT_EQ(kept.GetSection("Sizes").size() + kept.GetSection("Search").size(), 16u);
    const D again({&main, user, commands});
    // Sigma is kept in channels: 0.0095 / 0.003196 = 2.97, which a new dialog without a spectrum
    // shows as it stands.
    EXPECT_NEAR(again.Number(D::Xsigma), 0.0095 / channel, 1e-6);    // for spectra of any scale
    EXPECT_EQ(again.Text(D::Xmin), "-10000");
}

TEST_F(PeakSearchDialog, NamesTheFirstBadCell)
{
    Open("a.txt");
    const struct { int cell; const char *typed, *name; } cases[] = {
        {D::Coefsi, "0", "coefsi"}, {D::Siglevel, "1.1", "siglevel"}, {D::Minbipeak, "", "minbipeak"},
        {D::Ymax, "60", "Ymax"},    {D::Xmax, "99", "Xmax"},          {D::Xmin, "99", "Xmin"}};
    // Earlier cells stay bad while the next is spoilt, so each case must be checked before those
    // above it: Xmin first, coefsi last. Xmax 99 lies below the x axis, Ymax 60 beyond the last y
    // channel at 59.
    for (const auto& c : cases) {
        Type(dialog, c.cell, c.typed);
        Press(dialog, D::Search);
        EXPECT_EQ(user.heard.back(), std::string("Error in the cell \"") + c.name + "\" | Be accurately!");
    }
    EXPECT_FALSE(Exists("a.bir"));
}

TEST_F(PeakSearchDialog, KeepsTheInputAndTheNextRun)
{
    // The dialog proposes the next run number as output, so this file is in the way before the
    // first search.
    WriteWholeFile(folder + "/runR8.2D", "measured");
    Open("runR7.2d");
    Press(dialog, D::CreateOutput);
    Press(dialog, D::Search);
    EXPECT_THAT(user.heard.back(), HasSubstr("Replace"));
    EXPECT_EQ(ReadWholeFile(folder + "/runR8.2D"), "measured");
    user.answers = {Answer::Yes};
    Press(dialog, D::Search);
    Press(dialog, D::Search);    // its own file now
    // Both messages are the question about replacing; the third search wrote over its own output
    // without asking.
    EXPECT_EQ(user.heard.size(), 2u);
    EXPECT_NEAR(ReadSpectrum({2, folder + "/runR8.2D"}).spectrum->At(20, 20), 900, 50);

    for (int browse : {D::BrowseOutput, D::BrowseResult}) {
        // Another spelling of the input path must be recognised as the same file, or the search
        // could overwrite the measurement.
        user.names = {folder + "/./runR7.2d"};
        Press(dialog, browse);
        EXPECT_THAT(user.heard.back(), HasSubstr("is the input"));
    }
    user.names = {folder + "/no/model.txt"};
    Press(dialog, D::BrowseOutput);
    Press(dialog, D::Search);
    EXPECT_THAT(user.heard.back(), HasSubstr("Cannot write"));
    EXPECT_FALSE(dialog.IsChecked(D::CreateOutput));
}

TEST_F(PeakSearchDialog, FollowsTheFile)
{
    Open("a.spc");
    EXPECT_THAT(user.heard.back(), HasSubstr("This spectr format doesn't support yet. Sorry."));
    EXPECT_FALSE(dialog.Control(D::Search)->isEnabled());

    // Centres from 0 to 16383 make channel and axis value equal, so the peak must be listed at
    // 15000.0.
    WriteSpectrum(WithPeaks(Spectrum(SpectrumAxis::OfCentres(16384, 0, 16383)), {{99, 15000, 9}}), folder + "/e.spa");
    user.names = {folder + "/e.spa"};
    Press(dialog, D::BrowseInput);
    EXPECT_TRUE(dialog.IsChecked(D::OneDimension));
    EXPECT_FALSE(dialog.Control(D::Ymin)->isEnabled());
    Press(dialog, D::Search);
    EXPECT_THAT(*ReadWholeFile(folder + "/e.bir"), HasSubstr("15000.0"));
}

TEST_F(PeakSearchDialog, ShippedSpectra)
{
    const char* const pictures = std::getenv("KOVA_PICTURES");
    // Each of the two spectra is plotted once as input and once with its results, which makes the
    // four windows counted below.
    for (const std::string name : {"energy_loss.txt", "de_tof.spa"}) {
        std::filesystem::copy(ProgramFolder() + "spectra/" + name, folder);
        Press(dialog, name.ends_with("txt") ? D::OneDimension : D::TwoDimensions);
        user.names = {folder + "/" + name};
        for (int id : {D::BrowseInput, D::PlotInput, D::Search, D::PlotResults}) Press(dialog, id);
    }
    EXPECT_EQ(user.heard, std::vector<std::string>());
    const QList<QMainWindow*> plots = dialog.findChildren<QMainWindow*>();
    EXPECT_EQ(plots.size(), 4);
    if (!pictures) return;
    dialog.show();
    dialog.grab().save(QString("%1/bi.png").arg(pictures));
    for (int i = 0; i < plots.size(); ++i) plots[i]->grab().save(QString("%1/bi%2.png").arg(pictures).arg(i));
}
