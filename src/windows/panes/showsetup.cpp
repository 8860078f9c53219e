#include "windows/panes/showsetup.h"

#include "beamline/blocks/block_compound.h"
#include "beamline/blocks/block_drift.h"
#include "platform/options.h"
#include "platform/websites.h"
#include "ui/glyphbutton.h"
#include "ui/icons.h"
#include "ui/markup.h"
#include "ui/picture.h"
#include "windows/panes/showblock.h"

#include <QtWidgets>

static double WidthOf(int font, const QString& text) { return QFontMetricsF(SharedFont(font)).horizontalAdvance(text); }
static QString Text(const std::string& text) { return QString::fromStdString(text); }

static void FillBox(QPainter& painter, QRectF area, QColor colour)
{
    painter.setPen(QPen(Qt::gray, 1));
    painter.setBrush(colour);
    painter.drawRect(area.adjusted(0.5, 0.5, -0.5, -0.5));
}

// ---------------------------------------------------------------- beam, reaction, fragment

// Three buttons give the first letter of the line beside them.
class SetupHead : public Picture {
public:
    SetupHead(Host host, const SetupSummary& summary);
    void LayOut();
    QSize sizeHint() const override;
    void Paint(QPainter& painter, QRectF area) const override;
    QWidget* LastButton() const { return fragment; }

private:
    QPushButton* AddButton(const char* letter, int command, const char* hint);
    void Open(int command) { OpenLater(this, [=, this] { host.commands.Run(command); }); }
    void PaintRuns(QPainter& painter, QRectF area) const;
    void PaintRegions(QPainter& painter) const;
    double RowHeight() const { return 1.15 * HeightOf(1); }
    double TextColumn() const { return projectile->geometry().right() + 3; }
    double NameColumn() const { return TextColumn() + std::max(WidthOf(3, "rojectile"), WidthOf(3, "ompound")) + 8; }

    void changeEvent(QEvent* event) override { if (event->type() == QEvent::FontChange) LayOut(); }
    void mouseMoveEvent(QMouseEvent* event) override { Hover(IsOnRegions(event)); }
    void leaveEvent(QEvent*) override { Hover(false); }
    void mousePressEvent(QMouseEvent* event) override
    {
        if (IsOnRegions(event)) Open(TShowSetup::AbrasionFissionDialog);
    }
    bool IsOnRegions(QMouseEvent* event) const
    {
        return regionBox.contains(event->position()) && host.commands.IsAllowed(TShowSetup::AbrasionFissionDialog);
    }
    void Hover(bool on)
    {
        if (std::exchange(hovered, on) != on) setCursor(on ? Qt::PointingHandCursor : Qt::ArrowCursor), update();
    }

    Host host;
    const SetupSummary& summary;
    QPushButton *projectile, *compound, *fragment;
    QRectF regionBox;    // of the fissile nuclei
    double height = 0;
    bool hovered = false;
};

SetupHead::SetupHead(Host host, const SetupSummary& summary)
    : Picture(host.parent), host(host), summary(summary),
      projectile(AddButton("P", TShowSetup::ProjectileDialog, "Projectile")),
      compound(AddButton("C", TShowSetup::FusionWindow, "Compound nucleus")),
      fragment(AddButton("F", TShowSetup::FragmentDialog, "Setting fragment"))
{
    setMouseTracking(true);
    setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
    LayOut();
}

QPushButton* SetupHead::AddButton(const char* letter, int command, const char* hint)
{
    auto* button = new QPushButton(letter, this);
    button->setToolTip(hint);
    button->setFocusPolicy(Qt::TabFocus);
    connect(button, &QPushButton::clicked, this, [=, this] { Open(command); });
    QAction* action = host.commands.Action(command);
    button->setEnabled(action->isEnabled());
    connect(action, &QAction::enabledChanged, button, &QWidget::setEnabled);
    return button;
}

void SetupHead::LayOut()
{
    double y = 2;
    const double row = RowHeight();
    const QSize size(qRound(WidthOf(1, "M") + 10), qRound(1.12 * HeightOf(1)));
    auto place = [&](QPushButton* button) {
        button->setFont(SharedFont(1));
        button->setGeometry(QRect(QPoint(3, qRound(y)), size));
        y += row;
    };
    place(projectile);
    y += HeightOf(4);
    regionBox = {};
    if (!summary.compound.empty()) place(compound);
    else if (summary.isAbrasionFission) {
        const double box = summary.regions.size() * row + 2;
        regionBox = QRectF(2, y, NameColumn() + 8 * WidthOf(1, "0"), box);
        y += box + 2;
    }
    if (summary.hasFragment) place(fragment);
    fragment->setText(summary.isResidue ? "R" : "F");
    fragment->setVisible(summary.hasFragment);
    compound->setVisible(!summary.compound.empty());
    height = std::max(y + 2, summary.runs.size() * 2 * HeightOf(5) + 3);
    updateGeometry();
    update();
}

QSize SetupHead::sizeHint() const
{
    return {qRound(34 * QFontMetricsF(SharedFont(1)).averageCharWidth() + TextColumn()), qCeil(height)};
}

void SetupHead::Paint(QPainter& painter, QRectF area) const
{
    FillBox(painter, area, QColor(230, 255, 10));
    auto line = [&](const QPushButton* button, const char* word, QColor colour, const std::string& name,
                    QColor nameColour) {
        const double y = button->geometry().center().y() - HeightOf(3) / 2 + 1;
        painter.setPen(colour);
        DrawMarkupText(painter, {TextColumn(), y}, word, SharedFont(3));
        painter.setPen(nameColour);
        DrawNuclideLabel(painter, {NameColumn(), y}, Text(name));
        return y;
    };
    const QColor red(215, 0, 0), blue(0, 0, 220);
    line(projectile, "rojectile", red, summary.projectile, Qt::black);
    painter.setPen(Qt::black);
    DrawMarkupText(painter, {TextColumn() + 5, projectile->geometry().bottom() + 1.}, Text(summary.beam),
                   SharedFont(4));
    if (!summary.compound.empty()) line(compound, "ompound", blue, summary.compound, blue);
    PaintRegions(painter);
    if (summary.hasFragment) {
        const double y = line(fragment, summary.isResidue ? "esidual" : "ragment", red, summary.fragment, Qt::black);
        painter.setPen(red);
        DrawMarkupText(painter, {area.right() - 5, y + 2}, Text(summary.fragmentTag), SharedFont(4), Qt::AlignRight);
    }
    PaintRuns(painter, area);
}

void SetupHead::PaintRegions(QPainter& painter) const
{
    if (regionBox.isEmpty()) return;
    painter.setPen(hovered ? QColor(60, 138, 140) : QColor(215, 215, 20));
    painter.setBrush(hovered ? QColor(Qt::white) : QColor(230, 255, 10));
    painter.drawRect(regionBox);
    double y = regionBox.top() + 1;
    const double value = 8 + WidthOf(4, "HighEx:  0000");
    for (const auto& [label, nucleus, energy, preliminary] : summary.regions) {
        painter.setPen(QColor(90, 90, 5));
        DrawMarkupText(painter, {5, y}, label, SharedFont(4));
        painter.setPen(preliminary ? QColor(225, 0, 0) : QColor(90, 90, 140));
        DrawMarkupText(painter, {value, y}, Text(energy), SharedFont(4), Qt::AlignRight);
        if (!preliminary) painter.setPen(QColor(40, 110, 112));
        const double end = DrawMarkupText(painter, {value + 2, y}, "MeV", SharedFont(4));
        painter.setPen(QColor(105, 107, 40));
        DrawNuclideLabel(painter, {std::max(NameColumn(), end + 6), y - 1}, Text(nucleus));
        y += RowHeight();
    }
}

// In the upper right corner the number of nuclei in each model run.
void SetupHead::PaintRuns(QPainter& painter, QRectF area) const
{
    const double width = WidthOf(5, "00000") + 6, left = area.right() - width, step = HeightOf(5);
    double y = area.top() + 2;
    for (const auto& [label, count] : summary.runs) {
        painter.setPen(QColor(0, 120, 60));
        DrawMarkupText(painter, {left + width / 2, y}, label, SharedFont(5), Qt::AlignHCenter);
        DrawMarkupText(painter, {left + width / 2, y + step - 1}, QString::number(count), SharedFont(5),
                       Qt::AlignHCenter);
        y += 2 * step;
        painter.setPen(Qt::gray);
        painter.drawPolyline(QPolygonF{{left, y - 2 * step}, {left, y - 1}, {area.right() - 1, y - 1}});
    }
}

// ---------------------------------------------------------------- files, acceptance, mechanism

class SetupFoot : public Picture {
public:
    SetupFoot(Host host, const SetupSummary& summary) : Picture(host.parent), host(host), summary(summary)
    {
        setMouseTracking(true);
        setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Expanding);
        startTimer(10000);
    }
    QSize sizeHint() const override { return {0, qCeil(9 * HeightOf(4))}; }
    QSize minimumSizeHint() const override { return {0, qCeil(5.3 * HeightOf(4))}; }
    void Paint(QPainter& painter, QRectF area) const override;

private:
    QRectF LogoPlace(QRectF area) const;
    void timerEvent(QTimerEvent*) override { logo++, update(); }
    // The picture leads to the web site, if there is one.
    void enterEvent(QEnterEvent*) override { leadsToSite = !LinkAddress("HomePage", "").empty(); }
    bool IsOnLink(QMouseEvent* event) const { return leadsToSite && LogoPlace(rect()).contains(event->position()); }
    void mouseMoveEvent(QMouseEvent* event) override
    {
        setCursor(IsOnLink(event) ? Qt::PointingHandCursor : Qt::ArrowCursor);
    }
    void mousePressEvent(QMouseEvent* event) override
    {
        if (IsOnLink(event)) host.commands.Post(14250);
    }

    Host host;
    const SetupSummary& summary;
    int logo = 0;
    bool leadsToSite = false;
};

// Between the lines of text and the mechanism, when there is enough room to see something.
QRectF SetupFoot::LogoPlace(QRectF area) const
{
    const double row = HeightOf(4), top = area.top() + (summary.crossSections.empty() ? 3 : 4) * row + 8;
    const double side = std::min(area.bottom() - row - 8 - top, 0.6 * area.width());
    if (side < 2 * row) return {};
    const double middle = (top + area.bottom() - row - 8) / 2;
    return {area.center().x() - side / 2, middle - side / 2, side, side};
}

void SetupFoot::Paint(QPainter& painter, QRectF area) const
{
    FillBox(painter, area, QColor(215, 215, 20));
    const QFont font = SharedFont(4);
    const double row = HeightOf(4), right = area.right() - 4;
    const QColor label(150, 40, 30), value(100, 30, 150);

    double y = area.top() + 2;
    const double column = area.left() + 3 + WidthOf(4, "version:  ");
    const double room = right - WidthOf(4, "dp/p total ") - column;
    auto line = [&](const char* what, const std::string& name) {
        painter.setPen(label);
        DrawMarkupText(painter, {area.left() + 3, y}, what, font);
        painter.setPen(value);
        DrawMarkupText(painter, {column, y}, QFontMetricsF(font).elidedText(Text(name), Qt::ElideMiddle, room), font);
        y += row;
    };
    line("config:", summary.configuration);
    line("option:", summary.options);
    if (!summary.crossSections.empty()) line("CS file:", summary.crossSections);
    line("version:", ProgramVersion);

    y = area.top() + 2;
    painter.setPen(label);
    const std::string acceptance[] = {"dp/p", summary.acceptance, "total"};
    for (const std::string& text : acceptance) {
        DrawMarkupText(painter, {right - WidthOf(4, "dp/p total") / 2, y}, Text(text), font, Qt::AlignHCenter);
        y += row;
    }

    static constexpr const char* logos[] = {"kova",      "atom",        "spectrometer", "isotopes", "optics",
                                            "mechanism", "evaporation", "kinematics",   "dipole",   "quadrupole",
                                            "solenoid",  "radiation",   "montecarlo",   "tune"};
    if (const QRectF place = LogoPlace(area); !place.isEmpty())
        DrawIcon(painter, place, logos[logo % std::size(logos)], QColor(70, 70, 40));
    painter.setPen(QColor(30, 30, 200));
    DrawMarkupText(painter, {area.center().x(), area.bottom() - row - 3}, Text(summary.mechanism), font,
                   Qt::AlignHCenter);
}

// ---------------------------------------------------------------- the pane

// As high as its blocks; it scrolls when there is no room for all.
struct BlockScroll : QScrollArea {
    BlockScroll()
    {
        setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Maximum);
        setWidgetResizable(true);
        setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
        setFrameShape(QFrame::NoFrame);
        setFocusPolicy(Qt::NoFocus);
        viewport()->setPalette(QPalette(QColor(235, 235, 85)));    // its bar looks like all others
    }
    QSize sizeHint() const override { return widget() ? widget()->sizeHint() : QSize(); }
    QSize minimumSizeHint() const override { return {0, std::min(qRound(6 * HeightOf(4)), sizeHint().height())}; }
};

TShowSetup::TShowSetup(Host outside)
    : QWidget(outside.parent), host{this, outside.user, outside.commands}, head(new SetupHead(host, summary)),
      fixed(new QWidget), list(new BlockScroll), foot(new SetupFoot(host, summary))
{
    setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Preferred);
    setAutoFillBackground(true);
    setPalette(QPalette(QColor(Qt::lightGray)));
    auto* column = new QVBoxLayout(this);
    column->setContentsMargins(1, 1, 1, 1);
    column->setSpacing(2);
    for (QWidget* part : std::initializer_list<QWidget*>{head, fixed, list, foot}) column->addWidget(part);
    auto* first = new QVBoxLayout(fixed);
    first->setContentsMargins(0, 0, 0, 0);
    first->setSpacing(0);
    ShowSetup();
}

struct ShownBlock {
    BLOCK* block;
    bool behindCup;
};

static std::vector<ShownBlock> BlocksToShow()
{
    std::vector<ShownBlock> blocks{{&Blocks().Target(), false}, {&Blocks().Stripper(), false}};
    bool behindCup = false;
    for (BLOCK* block = Blocks().Stripper().GetNextEnabled(); block; block = block->GetNextEnabled()) {
        const bool hidden =
            block->GetKind() == BlockKind::Fit && !(Options().ShowFit && static_cast<BLOCK_Fit*>(block)->active);
        if (!hidden) blocks.push_back({block, behindCup});
        behindCup |= block->IsFaradayCup();
    }
    return blocks;
}

void TShowSetup::ShowSetup()
{
    ShowSummary();
    ShowBlocks();
}

void TShowSetup::ShowSummary()
{
    summary = SetupSummary();
    head->LayOut();
    foot->update();
    fixed->setVisible(summary.hasFragment);    // an ion source has no target
}

void TShowSetup::ShowBlocks()
{
    const std::vector<ShownBlock> blocks = BlocksToShow();
    const bool same = std::ranges::equal(panes, blocks, [](const TShowBlock* pane, const ShownBlock& shown) {
        return pane->IsFor(*shown.block, shown.behindCup);
    });
    if (same) {
        for (TShowBlock* pane : panes) pane->ShowBlock();
    } else {
        const int position = list->verticalScrollBar()->value();
        for (size_t i = 0; i < std::min<size_t>(panes.size(), 2); ++i) delete panes[i];
        panes.clear();
        auto* others = new QWidget;
        auto* column = new QVBoxLayout(others);
        column->setContentsMargins(0, 0, 0, 0);
        column->setSpacing(0);
        for (const auto& [block, behindCup] : blocks) {
            panes.push_back(new TShowBlock(host, *block, behindCup));
            (panes.size() <= 2 ? fixed->layout() : column)->addWidget(panes.back());
        }
        column->addStretch();
        list->setWidget(others);
        // The Tab key goes along the line.
        QWidget* before = head->LastButton();
        for (TShowBlock* pane : panes)
            for (QWidget* control : std::initializer_list<QWidget*>{pane->button, pane->cupSwitch})
                if (control) setTabOrder(std::exchange(before, control), control);
        list->verticalScrollBar()->setValue(position);
    }
    list->updateGeometry();
}

TShowBlock* TShowSetup::FindPane(const BLOCK& block) const
{
    const auto pane = std::ranges::find_if(panes, [&](const TShowBlock* one) { return &one->block == &block; });
    return pane == panes.end() ? nullptr : *pane;
}

void TShowSetup::changeEvent(QEvent* event)
{
    if (event->type() == QEvent::FontChange) ShowSetup();
}
