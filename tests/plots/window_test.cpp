/*
 * Opens example plots in a real window and works them through tool commands, mouse events and
 * dialogs, then checks the plot held by the window, the canvas readout, the messages and the
 * files. A dialog that a command opens is answered by a function handed to NextDialog beforehand.
 * Positions for the mouse come from the current layout, so they are asked for again after a
 * change. The last part feeds odd numbers to many kinds of plot and runs their commands on them.
 */
#include "plotwindowtest.h"

#include "platform/files.h"
#include "plots/dialogs/contourdlg.h"
#include "plots/dialogs/peakdlgs.h"
#include "plots/dialogs/scaledlgs.h"
#include "plots/pane/paintplot.h"
#include "transport/isomerplotfilter.h"
#include "windows/lists/listwin.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

TEST_F(PlotWindow, ToolsFollowTheKind)
{
    Open(ExampleCurves(2));
    EXPECT_THAT(graph->GetButtons(), ElementsAre(12030, 12037, 12034, 12057, 12041, 12031, 12056, 12042, 12046, 12065,
                                                 12755, 12075, 12076, 12048));
    Open(ExampleChart(20));
    EXPECT_THAT(graph->GetButtons(), ElementsAre(12030, 12037, 12057, 12041, 12031, 12046, 12036, 12047, 12069, 12070,
                                                 12059, 12072, 12755, 12075, 12076, 12048));
    // A button on the bar must be both allowed for this plot and visible as a picture; the id is
    // printed when one is not.
    for (int id : graph->GetButtons())
        EXPECT_TRUE(graph->Tools().IsAllowed(id) && !graph->Tools().Action(id)->icon().isNull()) << id;

    Open(ExamplePeaks(4));
    for (int id : {TGraph::Gate, TGraph::Projections}) EXPECT_FALSE(graph->Tools().IsAllowed(id));
    for (int id : {TGraph::Rings, TGraph::SaveSpectrum}) EXPECT_TRUE(graph->Tools().IsAllowed(id));
    Open(ExampleCurves(1, 8));
    for (int id : {TGraph::SaveTable, TGraph::AxisLimits, TGraph::Statistics})
        EXPECT_FALSE(graph->Tools().IsAllowed(id));
    SendKey(graph, Qt::Key_Escape);
    EXPECT_FALSE(graph->isVisible());
}

TEST_F(PlotWindow, MouseReadsZoomsAndUnzooms)
{
    Plot plot = ExampleCurves(1);
    plot.panes[0].SetupAxes({"x", {10, 50}}, {"y", {1, 1e10}, Scale::Log});    // drawn up to 1e11
    // This refers to the axes inside the window, not to the local plot, so it shows what commands
    // and mouse do to them.
    const PlotAxes& axes = Open(plot).axes;
    // Takes fractions of the frame, from the left and from the bottom. A quarter of 10 to 50 is
    // 20; the y axis spans 11 decades, so 3 / 11 of the height is 1e3. Reversed, the same place
    // reads 50 - 10 = 40.
    const auto readAt = [&](double across, double up) {
        const QRectF frame = Places().frame;
        Mouse(QEvent::MouseMove, {frame.left() + across * frame.width(), frame.bottom() - up * frame.height()},
              Qt::NoButton);
        const std::vector<RateLine> lines = graph->Canvas().GetReadout().at(0).lines;
        return lines[0].text + ' ' + lines[1].text;
    };
    EXPECT_EQ(readAt(0.25, 3. / 11), "2e+1 1e+3");
    Run(TGraph::ReverseX);
    EXPECT_EQ(readAt(0.25, 3. / 11), "4e+1 1e+3");

    // A press and release at one point must not zoom to an empty range.
    Click(Places().frame.center());
    EXPECT_EQ(axes.x.GetLimits(), (ValueRange{10, 50}));
    Drag(Places().frame.center(), {5000, -100});    // ends at the corner of the frame
    // On the reversed axis the right half runs from 30 down to 10, and the limits are still stored
    // with the low one first.
    EXPECT_EQ(axes.x.GetLimits(), (ValueRange{10, 30}));
    EXPECT_TRUE(axes.x.IsReversed());
    Click({1, 1}, Qt::RightButton);
    // The right click undoes the reversal along with the zoom, so the reading is 20 again and not
    // 40.
    EXPECT_EQ(readAt(0.25, 3. / 11), "2e+1 1e+3");

    // The first drag after an activation is ignored, so that a click meant to bring the window
    // forward does not zoom it.
    graph->Canvas().NoteActivation();
    Drag(Places().frame.center(), {5000, -100});
    EXPECT_EQ(axes.x.GetLimits(), (ValueRange{10, 50}));
}

TEST_F(PlotWindow, ArrowsShiftTheColours)
{
    ColourScale& colours = *Open(ExamplePeaks(4)).FindColourScale();
    colours.logBase = 10;
    // One step of the arrows is a factor of ten: 10 becomes 100 and then 10 again.
    Click(Places().raiseScale.center());
    EXPECT_DOUBLE_EQ(colours.logBase, 100);
    Click(Places().lowerScale.center());
    EXPECT_DOUBLE_EQ(colours.logBase, 10);
}

TEST_F(PlotWindow, AGateIsDrawnInDataValuesAndSurvivesADamagedFile)
{
    Plot plot{PlotKind::Chart};
    plot.AddPane().SetupAxes({"x", {0, 10}}, {"y", {1, 1e4}, Scale::Log});
    // Both cells lie at x = 5. The one at y = 100 with value 7 is inside the triangle drawn below;
    // the one at y = 5000 with value 11 is above its tip at 1000. The sum over the gate is
    // therefore 7.
    plot.panes[0].SetCellValues({{5, 1, 100, 10, 7}, {5, 1, 5000, 10, 11}}, Scale::Log);
    TMyPlot& pane = Open(plot);
    // Prepared before Run, because the dialog comes up while the command is running.
    NextDialog<TPlotContourDlg>([](TPlotContourDlg& dialog) {
        EXPECT_EQ(dialog.Text(dialog.State), "No contour in memory");
        Press(dialog, dialog.Create);
    });
    Run(TGraph::Gate);
    for (cPoint corner : {cPoint{2, 10}, {8, 10}, {5, 1000}}) Click(Places().ToPoint(pane.axes, corner.x, corner.y));
    // The right click closes the contour without adding a corner, so three points remain.
    Click({1, 1}, Qt::RightButton);
    ASSERT_EQ(pane.gate->GetCount(), 3);
    EXPECT_NEAR(pane.gate->GetPoints()[2].y, 1000, 1e-6);
    EXPECT_EQ(pane.gate->statistics.sum, 7);

    const std::string good = folder + "/good.contour", bad = folder + "/bad.contour";
    // A comment, words, bytes that are not UTF-8, values that are not finite and one too large for
    // a double: no line gives a usable point.
    WriteWholeFile(bad, "!only words\n#### ????\n\xff \xfe\nnan inf\n1e999 2\n");
    TPlotContourDlg dialog(Here(), graph->GetPlot(), [] {});
    // One name for each file dialog in turn: the failing load, the save, and the load after the
    // contour was deleted.
    user.names = {bad, good, good};
    Press(dialog, dialog.Load);
    EXPECT_THAT(user.heard, ElementsAre("error: open file | bad.contour"));
    // The failed load must leave the contour in memory as it was.
    EXPECT_EQ(dialog.Text(dialog.PointCount), "3");
    NextDialog<Dialog>([](Dialog& comments) { Press(comments, Dialog::Ok); });
    Press(dialog, dialog.Save);
    EXPECT_THAT(*ReadWholeFile(good), testing::HasSubstr("\n!Y-axis: y"));
    Press(dialog, dialog.Delete);
    Press(dialog, dialog.Load);
    EXPECT_EQ(dialog.Text(dialog.FileName), "File:  \"good\"");
    // The sum belongs to the data, so it has to be worked out again for the loaded contour.
    EXPECT_EQ(pane.gate->statistics.sum, 7);
}

TEST_F(PlotWindow, APaneOpensWholeAndNotZoomed)
{
    main.setWindowTitle("first.kpp");
    Open(ExampleMeasurements());
    main.setWindowTitle("second.kpp");    // another document was opened
    // The zoom is made in the shared window only; the pane opened alone must show its full range
    // from 0.08 to 1000.
    graph->GetPlot().panes[1].axes.Zoom(0.2, 0.2, 0.5, 0.5);
    Click(Places(1).button.center());
    const Plot& alone = Newest()->GetPlot();
    ASSERT_EQ(alone.panes.size(), 1u);
    // The caption names the document the plot was made from, even though the main window has since
    // changed its title.
    EXPECT_EQ(Newest()->Canvas().caption, "first.kpp");
    EXPECT_EQ(alone.title, "Distributions at the focal plane:  Position after the slits");
    EXPECT_EQ(alone.panes[0].axes.x.GetLimits(), (ValueRange{0.08, 1000}));
    EXPECT_FALSE(std::get<CurveSet>(alone.panes[0].content).curves[0].yError.empty());
}

TEST_F(PlotWindow, StatisticsAndTablesAreOfTheChosenPane)
{
    Open(ExampleCurves(2, 4));
    // With several panes each command asks which one is meant, so the choice has to be prepared
    // anew before every Run.
    const auto chooseThird = [] { NextDialog<TChoicePlotDlg>([](TChoicePlotDlg& dialog) { Press(dialog, 18732); }); };
    chooseThird();
    Run(TGraph::Statistics);
    // The status list of the scripted user serves here as a place to collect the fourth line of
    // each list window.
    for (QWidget* child : graph->findChildren<QWidget*>())
        if (auto* list = dynamic_cast<TListWin*>(child)) user.status.push_back(list->GetLines().at(3));
    EXPECT_THAT(user.status, ElementsAre("Plot 3"));

    user.names = {folder + "/table.txt", folder + "/missing/table.txt"};
    for (int i = 0; i < 2; ++i) chooseThird(), Run(TGraph::SaveTable);
    EXPECT_THAT(*ReadWholeFile(folder + "/table.txt"), testing::HasSubstr("\n-690.000000\t"));
    EXPECT_THAT(user.heard, ElementsAre("Can't open file! | " + folder + "/missing/table.txt"));
}

TEST_F(PlotWindow, ChangedPeaksAreNotLostOnClosing)
{
    Plot plot = ExamplePeaks(4);
    plot.kind = PlotKind::Peaks2D;
    TMyPlot& pane = Open(plot);
    PeakMap& map = *pane.FindPeaks();
    NextDialog<TEditPeakDlg>([](TEditPeakDlg& dialog) {
        // The comma separates the fields of a line in the peak file, so it is dropped from the
        // name: "a,b" becomes "ab".
        Type(dialog, dialog.Name, "a,b");
        Press(dialog, Dialog::Ok);
    });
    Mouse(QEvent::MouseButtonDblClick, Places().ToPoint(pane.axes, map.peaks[3].x, map.peaks[3].y));
    EXPECT_EQ(map.peaks[3].label, "ab");

    map.fileName = folder + "/missing/peaks.bir";
    // Three attempts to close: Cancel keeps the window, Yes with a folder that does not exist must
    // keep it too, since the peaks are still unsaved, and Yes with a good path lets it go.
    user.answers = {Answer::Cancel, Answer::Yes, Answer::Yes};
    EXPECT_FALSE(graph->close());
    EXPECT_FALSE(graph->close());
    EXPECT_EQ(user.heard.back(), "Can't open file! | " + map.fileName);
    map.fileName = folder + "/peaks.bir";
    EXPECT_TRUE(graph->close());
    EXPECT_THAT(*ReadWholeFile(folder + "/peaks.bir"), testing::EndsWith(" ab,  1"));
}

TEST_F(PlotWindow, ADoubleClickAsksForTheGammasOfAFragment)
{
    int chosen = 0;
    // Taking the filter out of the global also empties it, so that nothing is left for a later
    // test.
    commands.On(18886, [&] { chosen = std::exchange(IsomerPlotFilter(), {})->GetA(); });
    TMyPlot& pane = Open(ExamplePeaks(4));
    pane.FindPeaks()->hasIsomers = true;
    Mouse(QEvent::MouseButtonDblClick, Places().ToPoint(pane.axes, 210, 101));
    // The command may arrive through the event queue, so pending events run before the result is
    // read.
    QCoreApplication::processEvents();
    EXPECT_EQ(chosen, 23);
}

TEST_F(PlotWindow, CellsAtTheEdgeOfAChartAreNamedToo)
{
    // The cell of N = 26 spans 25.5 to 26.5. With margin 0.4 the axis starts at 25.6 and nearly
    // all of it shows; with -0.45 it starts at 26.45 and a strip of 0.05 is left, too narrow for a
    // name.
    for (const auto& [margin, named] : {std::pair{0.4, true}, {-0.45, false}}) {
        Plot plot{PlotKind::Chart};
        TMyPlot& pane = plot.AddPane();
        pane.SetupAxes({"N", {26 - margin, 28.4}}, {"Z", {15.6, 16.4}});
        pane.SetCellValues({{26, 0.5, 16, 0.5, 1e6}, {27, 0.5, 16, 0.5, 1}}, Scale::Log)
            .SetNuclideAxes(Axis::N, Axis::Z);
        const PlotAxes& axes = Open(std::move(plot)).axes;
        // Leaves out the frame line on the left and the upper and lower borders of the cell, so
        // that black pixels can come from the name alone.
        const QRectF cell = Places().ToRect(axes, 26, 0.5, 16, 0.3) & Places().frame.adjusted(8, 0, 0, 0);
        const QImage picture = graph->Canvas().grab(cell.toRect()).toImage().convertToFormat(QImage::Format_RGB32);
        const auto* pixels = reinterpret_cast<const QRgb*>(picture.constBits());
        // RGB32 has four bytes to a pixel and so no padding between rows, which lets the whole
        // picture be counted as one array.
        EXPECT_EQ(std::count(pixels, pixels + picture.width() * picture.height(), qRgb(0, 0, 0)) > 0, named) << margin;
    }
}

TEST_F(PlotWindow, NoTextLiesOnAnother)
{
    for (const auto& [name, plot] : ExamplePlots())
        for (QSizeF size : {QSizeF(770, 570), {400, 300}, {1600, 1000}}) {
            SCOPED_TRACE(name + " " + std::to_string(size.width()));
            const QRectF area({}, size);
            const PlotLayout layout = LayOut(plot, area);
            QList<QRectF> places{layout.title, layout.lines[0], layout.lines[1], layout.lines[2], layout.yieldNote,
                                 layout.summary, layout.footer, layout.runButton};
            for (const PaneLayout& pane : layout.panes) {
                places << pane.xTitle << pane.yTitle << pane.title << pane.button << pane.legend << pane.chi2
                       << pane.colourLegend << pane.colourUnit << pane.readout << pane.raiseScale << pane.lowerScale;
                for (const TextBox& box : pane.boxes) places << box.place;
                // Fewer than two numbers would leave the scale of an axis unreadable, however free
                // of overlaps it is.
                for (const auto& numbers : {pane.xNumbers, pane.yNumbers}) {
                    EXPECT_GE(numbers.size(), 2u);
                    for (const AxisNumber& number : numbers) places << number.place;
                }
            }
            // Parts that a plot does not have are empty rectangles. They go before the comparison,
            // so the indices in a failure message count the remaining places.
            places.removeIf([](QRectF place) { return place.isEmpty(); });
            for (int i = 0; i < places.size(); ++i) {
                // Shrinking one of the two by a tenth of a pixel lets neighbours touch along an
                // edge.
                const QRectF inner = places[i].adjusted(0.1, 0.1, -0.1, -0.1);
                EXPECT_TRUE(area.contains(inner)) << i;
                for (int k = 0; k < i; ++k) EXPECT_FALSE(inner.intersects(places[k])) << i << " on " << k;
            }
        }
}

// ---------------------------------------------------------------- odd data

static Plot OddPlot(PlotKind kind, const std::vector<double>& values, Scale scale)
{
    Plot plot{kind};
    TMyPlot& pane = plot.AddPane();
    ValueRange range;
    Curve curve("odd");
    std::vector<MapCell> cells;
    std::vector<MapPeak> peaks;
    for (double v : values) {
        // With NaN every comparison is false, so std::min keeps the old low while std::max returns
        // v and high becomes NaN. In the list 1, NaN, infinity, -2 the next value replaces it, and
        // high ends as infinity.
        range = {std::min(range.low, v), std::max(v, range.high)};
        curve.Add(v, v);
        curve.yError.push_back(v);
        cells.push_back({v, v / 2, v, v / 2, v});
        peaks.push_back({v, v / 2, v, v / 2, v, "odd"});
    }
    pane.SetupAxes({"x", range, scale}, {"y", range, scale}, Headroom::Wide);
    pane.blocks = {{5, "block", range.low, range.high}};
    pane.SetXMarker(range.high, range.low);
    pane.gate = Contour::Rectangle(range.low, range.low, range.high, range.high);
    // The content has to match the kind, because the window chooses its tools by it. Kinds without
    // a branch of their own get one curve, drawn by the method numbered kind modulo 7.
    if (kind == PlotKind::Chart || kind == PlotKind::ClassChart) {
        CellMap& map = pane.SetCellValues(cells, scale);
        map.SetNuclideAxes(Axis::N, Axis::Z);
        map.AddRegion(range.low, range.low, range.high);
        if (kind == PlotKind::ClassChart) map.SetClasses({});
    } else if (kind == PlotKind::Peaks2D || kind == PlotKind::Identification)
        pane.content.emplace<PeakMap>(peaks, 0).hasIsomers = true;
    else if (kind == PlotKind::Spectrum2D || IsMonteCarlo(kind)) {
        using enum CountGrid::Holds;
        const auto holds = kind == PlotKind::Spectrum2D             ? Spectrum
                           : kind == PlotKind::MonteCarloDeposition ? Density
                                                                    : Events;
        CountGrid& grid = pane.content.emplace<CountGrid>(holds, values.size(), range, values.size(), range);
        // The values fill the diagonal of a square grid; an empty list makes a grid without bins.
        for (size_t i = 0; i < values.size(); ++i) grid.At(i, i) = values[i];
    } else
        pane.SetCurves({curve}, {Legend::Box, true, CurveMethod(int(kind) % 7), true});
    return plot;
}

struct OddData : PlotWindow, testing::WithParamInterface<int> {};

TEST_P(OddData, EveryCommandRuns)
{
    const PlotKind kind = PlotKind(GetParam());
    // Five lists of values on two scales and the plot without a pane make eleven plots for each
    // kind.
    std::vector<Plot> plots(1);    // without a pane
    plots[0].kind = kind;
    for (const std::vector<double>& values :
         std::vector<std::vector<double>>{{}, {3}, {0, 0, 0}, {1, NAN, HUGE_VAL, -2}, {1e-300, 1, 1e300}})
        for (Scale scale : {Scale::Linear, Scale::Log}) plots.push_back(OddPlot(kind, values, scale));

    // Every dialog is accepted, except that for the printer.
    QTimer clicker;
    // Fires from within the event loop of a modal dialog, which would otherwise block the test. A
    // dialog that is still there after being accepted, perhaps over a bad cell, is closed.
    clicker.callOnTimeout([] {
        if (auto* dialog = qobject_cast<QDialog*>(QApplication::activeModalWidget()))
            dynamic_cast<Dialog*>(dialog) ? dialog->accept() : dialog->reject();
        if (QWidget* refused = QApplication::activeModalWidget()) refused->close();
    });
    clicker.start(0);
    for (Plot& plot : plots) {
        std::unique_ptr<TGraph> window(graph = ShowPlot(Here(), std::move(plot)));
        std::vector<int> ids = graph->GetButtons();
        ids.insert(ids.end(), {TGraph::SmoothMap, TGraph::Legends, TGraph::FirstPane, TGraph::Unzoom});
        std::erase_if(ids, [](int id) { return id == TGraph::PrintPage || id == TGraph::PrintHalfPage; });
        // Far too small for the titles and numbers, so drawing must cope with a frame that has
        // hardly any room.
        graph->resize(100, 100);
        graph->grab();
        graph->resize(260, 220);
        for (int id : ids) {
            // Set again for each command, since an earlier one may have used the name up.
            user.names = {folder + "/file.spa"};
            Run(id);
            // Commands may change what the mouse does, so a drag and a readout follow each of
            // them.
            Drag({110, 90}, {140, 120});
            graph->Canvas().GetReadout();
        }
        EXPECT_TRUE(graph->Canvas().Save(folder + "/odd.pdf"));
        for (QMainWindow* other : main.findChildren<QMainWindow*>())
            static_cast<TGraph*>(other)->resize(260, 220), other->grab();
        // The window is deleted through its owner first. Deleting the children of main before that
        // would destroy it twice.
        window.reset();
        qDeleteAll(main.findChildren<QMainWindow*>(Qt::FindDirectChildrenOnly));
    }
}

// The numbers are cast to PlotKind, so a new kind is covered once its number is added here.
INSTANTIATE_TEST_SUITE_P(Kinds, OddData, testing::Values(1, 2, 3, 4, 5, 6, 7, 8, 20, 25, 26, 27, 28, 29, 30, 35));
