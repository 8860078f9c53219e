#include "windows/panes/mainpanes.h"

#include "platform/options.h"
#include "windows/choosers/choosenucleus.h"
#include "windows/panes/isotable.h"
#include "windows/panes/navigation.h"
#include "windows/panes/scheme.h"
#include "windows/panes/showbitwin.h"
#include "windows/panes/showsetup.h"
#include "windows/panes/speedball.h"

#include <QtWidgets>

MainPanes::MainPanes(Host host)
    : host{this, host.user, host.commands}, setup(new TShowSetup(this->host)), chart(new TIsoTable(this->host))
{
    auto* columns = new QHBoxLayout(this);
    columns->setContentsMargins(2, 2, 2, 2);
    columns->setSpacing(2);
    columns->addWidget(setup);
    columns->addWidget(chart, 1);
    chart->viewport()->installEventFilter(this);
    PlaceWindows();
}

void MainPanes::ShowSetup()
{
    PlaceWindows();    // an options file may have switched some on or off
    setup->ShowSetup();
    chart->Refresh();
    if (map) map->DrawMap();
}

// Opens or closes a window as its setting says; places it at the top edge of the chart, beside the one before.
template <class Window> void MainPanes::Place(Window*& window, bool wanted, QRect& room, QSize size)
{
    if (!wanted) {
        if (window) std::exchange(window, nullptr)->deleteLater();
        return;
    }
    if (!window) {
        window = new Window(host);
        window->setParent(this);
        window->show();
    }
    size.setWidth(std::clamp(size.width(), 1, std::max(room.width(), 1)));
    window->setGeometry(QRect(room.topLeft(), size));
    window->raise();
    room.setLeft(room.left() + size.width());
}

void MainPanes::PlaceWindows()
{
    const OptionRecord& options = Options();
    const SchemeOptions& drawing = Settings().scheme;
    const QSize cell = chart->GetCellSize();
    QRect room(chart->viewport()->mapTo(this, QPoint()), chart->viewport()->size());
    auto cells = [&](int columns, int rows) { return QSize(columns * cell.width(), rows * cell.height() + 1); };
    Place(balls, options.animation, room, cells(2, 2));
    Place(map, options.navigation, room, cells(4, 2));
    Place(scheme, drawing.show, room, cells(drawing.width, drawing.height));
    chart->overviewMap = map;
    if (scheme) scheme->Fit();
}

bool MainPanes::eventFilter(QObject*, QEvent* event)
{
    if (event->type() == QEvent::Resize) PlaceWindows();
    return false;
}

void BindWindowCommands(Host host, MainPanes& panes)
{
    Commands& commands = host.commands;
    TIsoTable& chart = panes.GetChart();
    commands.On(RecentreChart, [&] { chart.CmCentre(); });
    commands.On(PickOnChart, [&] { AnswerPickOnChart(chart); });
    commands.On(221, 229, [&](int id) { chart.CmScroll(id - 10); });    // clicks in the overview map
    commands.On(RedrawViews, [&] { panes.ShowSetup(); });
    for (int id : {int(RedrawScheme), 26211}) commands.On(id, [&] { if (panes.GetScheme()) panes.GetScheme()->Fit(); });
    for (int id : {ToggleAnimation, ToggleOverviewMap, ToggleScheme, PlaceWindows})
        commands.On(id, [&] { panes.PlaceWindows(); });
    BindPictureCommands(host);
}
