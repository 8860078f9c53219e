#include "windows/panes/showblock.h"

#include "beamline/blocks/block_compound.h"
#include "beamline/blocks/block_drift.h"
#include "beamline/blocks/block_ed.h"
#include "beamline/blocks/block_gfs.h"
#include "beamline/blocks/block_rf.h"
#include "beamline/blocks/block_sol.h"
#include "beamline/blocks/block_wien.h"
#include "platform/text.h"
#include "ui/glyphbutton.h"
#include "ui/markup.h"
#include "windows/blockdialogs.h"

#include <QtWidgets>

// ---------------------------------------------------------------- what it says

static BlockSummary::Line Setting(const char* label, const char* format, double value, const char* unit)
{
    return {label, NumberText(format, value), unit};
}

using Lines = std::vector<BlockSummary::Line>;

static Lines DescribeLayer(const BLOCK& block)
{
    const Compound& layer = static_cast<const BLOCK_Compound&>(block).material;
    if (layer.GetThickness() == 0) return {};
    // The isotope matters for reactions in the target.
    const bool isotope = block.GetKind() == BlockKind::Target && !layer.IsMixture();
    return {{isotope ? layer.GetCurrentIngredient().GetName(10) : layer.GetTitle(0)},
            Setting("", "%g", layer.GetThickness(), layer.GetUnitName().c_str())};
}

static Lines DescribeDrift(const BLOCK_Drift& drift)
{
    const bool empty = drift.IsEmptyDrift();
    const DriftMode mode = drift.GetMode();
    const int fields = drift.CheckMultipoleFields();
    static constexpr const char* multipoles[] = {"m-drift", "QUAD", "SEXT", "MULT"};
    const char* name = mode == DriftMode::Multipole ? multipoles[std::clamp(fields, 0, 3)] : DriftModeNames[int(mode)];
    Lines lines{{empty ? "slits" : name}};

    enum { Length, Brho, Field, Current };    // shown beside the name; a current follows from the field
    int shown = drift.GetShowLength();
    if (shown >= Field && (empty || mode == DriftMode::BeamLine || mode == DriftMode::Standard)) shown = Length;
    if (shown == Brho) lines.push_back(Setting("", "%.4f", drift.GetBrho(), "Tm"));
    else if (shown == Length) {
        const double length = drift.GetLength();
        if (!empty) lines.push_back(Setting("", "%.2f", length < 1 ? 100 * length : length, length < 1 ? "cm" : "m"));
    } else if (mode == DriftMode::ElectricQuadrupole) lines.push_back(Setting("", "%.4f", drift.voltage_kV, "kV"));
    else if (fields == 2) lines.push_back(Setting("", "%.4f", drift.sextField_kG, "kG6"));    // of a sextupole
    else lines.push_back(Setting("", "%.4f", drift.quadField_kG, "kG"));
    return lines;
}

static Lines DescribeShift(const BLOCK_Shift& block)
{
    Lines lines;
    for (int i = 0; i < 4; ++i)
        if (const double value = block.shift[i])
            lines.push_back({Format("d %c = %+.1f %s", "XTYP"[i], value, i % 2 ? "mrad" : "mm")});
    if (lines.empty()) lines.push_back({"no shifts"});
    return lines;
}

static Lines DescribeWien(const BLOCK_Wien& filter)
{
    const TravellingIon ion = filter.SettingIon();
    return {Setting("E", "%.1f", filter.field_kVm, "KV/m"), Setting("B", "%.2f", filter.field_G, "G"),
            Setting("DL", "%.2f", filter.CalcIonDispersion(ion.GetIonMassAtOwnQ(), ion.charge), "mm/%")};
}

static Lines DescribeGasFilled(const BLOCK_GFS& separator)
{
    Lines lines{Setting("Br", "%.4f", separator.GetBrho(), "Tm")};
    if (const Compound* gas = separator.GetGas())
        lines.push_back({gas->GetTitle(0), NumberText("%.1f", separator.GetPressure()), "Torr"});
    else lines.push_back({"no gas"});
    lines.push_back(separator.tuneOnMeanCharge ? Setting("<Q>", "%.1f", separator.GetMeanCharge(), "")
                                               : Setting("Z-Q", "%.1f", separator.GetZmQ(), ""));
    return lines;
}

static Lines DescribeFit(const BLOCK_Fit& fit)
{
    const std::string text = fit.FormatConstraint();
    const size_t sign = text.find_first_of("=<>");
    return {{"constraint"}, {"", Trim(text.substr(0, sign)), text.substr(sign)}};
}

static Lines DescribeSettings(const BLOCK& block)
{
    switch (block.GetKind()) {
        case BlockKind::Target: case BlockKind::Stripper: case BlockKind::Wedge: case BlockKind::Material:
            return DescribeLayer(block);
        case BlockKind::FaradayCup: return {{""}, {"", block.IsEnabled() ? "enable" : "disable"}};
        case BlockKind::Dipole:
            return {{"Brho"}, Setting("", "%.4f", static_cast<const BLOCK_D&>(block).GetBrho(), "Tm")};
        case BlockKind::Wien: return DescribeWien(static_cast<const BLOCK_Wien&>(block));
        case BlockKind::Drift: return DescribeDrift(static_cast<const BLOCK_Drift&>(block));
        case BlockKind::Rotate:
            return {{"Angle"}, Setting("", "%.0f", static_cast<const BLOCK_Rotate&>(block).GetAngle(), "deg")};
        case BlockKind::Shift: return DescribeShift(static_cast<const BLOCK_Shift&>(block));
        case BlockKind::ElecDip: {
            const auto& dipole = static_cast<const BLOCK_ED&>(block);
            return {Setting("E", "%.1f", dipole.field_kVm, "KV/m"), Setting("U", "%.1f", dipole.UpdateVoltage(), "KV"),
                    Setting("Er", "%.2f", dipole.CalcErho() * 1e-6, "MJ/C")};
        }
        case BlockKind::GasFS: return DescribeGasFilled(static_cast<const BLOCK_GFS&>(block));
        case BlockKind::CompDip: {
            const auto& dipole = static_cast<const BLOCK_D6&>(block);
            return {Setting("Br", "%.4f", dipole.GetBrho(), "Tm"), Setting("Angle", "%.2f", dipole.angle_deg, "deg")};
        }
        case BlockKind::RFsepar: case BlockKind::RFbuncher: {
            const auto& gap = dynamic_cast<const RFGap&>(block);
            return {Setting("U", "%.1f", gap.GetVoltage(), "kV"), Setting("Ph", "%.1f", gap.phaseShift_deg, "deg")};
        }
        case BlockKind::Solenoid:
            return {{"B"}, Setting("", "%.4f", static_cast<const BLOCK_Sol&>(block).solenoid.maxField, "T")};
        case BlockKind::Fit: return DescribeFit(static_cast<const BLOCK_Fit&>(block));
        case BlockKind::Delay: break;
    }
    return {};
}

BlockSummary::BlockSummary(const BLOCK& block) : lines(DescribeSettings(block))
{
    switch (block.GetKind()) {
        case BlockKind::Wien: case BlockKind::ElecDip: case BlockKind::GasFS: case BlockKind::CompDip:
        case BlockKind::RFsepar: case BlockKind::RFbuncher: form = Table; break;
        case BlockKind::Shift: form = Sentences; break;
        default: form = Heading;
    }
    for (int i : {0, 1}) {
        const SlitLimits& limits = block.planes[i].slits;
        if (limits.IsShown())
            slits.push_back({"HV"[i], NumberText("%+.1f", limits.GetLeft()), NumberText("%+.1f", limits.GetRight())});
    }
}

// ---------------------------------------------------------------- the pane

static constexpr QColor Grey(90, 90, 90), BehindCup(180, 180, 180);

static QColor GroundOf(const BLOCK& block, bool behindCup)
{
    if (!block.IsOptical() && GetChargeChangeIndex(nullptr) > 1 && block.ChangesChargeState()) return {255, 192, 192};
    if (behindCup) return BehindCup;
    if (block.GetKind() == BlockKind::Rotate && static_cast<const BLOCK_Rotate&>(block).GetAngle())
        return {180, 220, 220};
    const bool layer = block.GetKind() == BlockKind::Wedge || block.GetKind() == BlockKind::Material;
    if (layer && static_cast<const BLOCK_Compound&>(block).material.GetEntry3() < 0) return {255, 210, 210};
    if (block.IsTuned()) return {180, 240, 110};
    if (block.IsEmptyDrift()) return {225, 245, 150};
    return block.IsOptical() ? QColor(200, 220, 90) : QColor(235, 228, 90);
}

// Of the label above the values.
static std::pair<QColor, int> HeadingOf(const BLOCK& block)
{
    if (block.GetKind() == BlockKind::Fit) return {{60, 40, 245}, 4};
    if (!block.IsOptical()) return {{60, 60, 60}, 3};
    const bool multipole =
        block.GetKind() == BlockKind::Drift && static_cast<const BLOCK_Drift&>(block).GetMode() == DriftMode::Multipole;
    return {multipole ? QColor(10, 10, 200) : QColor(175, 45, 45), 2};
}

TShowBlock::TShowBlock(Host host, BLOCK& block, bool behindCup)
    : Picture(host.parent), block(block),
      button(new TMyGlyphButton(this, "", "", block.IsOptical() ? QColor(210, 240, 8) : QColor(230, 240, 8))),
      host(host), kind(block.GetKind()), behindCup(behindCup), optical(block.IsOptical()), summary(block)
{
    setMouseTracking(true);
    connect(button, &QAbstractButton::clicked, this, [this] { Open(false); });
    if (block.IsFaradayCup()) {
        cupSwitch = new QCheckBox(this);
        cupSwitch->setPalette(QPalette(GroundOf(block, behindCup)));
        cupSwitch->setToolTip("The cup is in the beam");
        connect(cupSwitch, &QCheckBox::clicked, this, [this](bool in) {
            this->block.SetEnabled(in);
            this->host.commands.Post(RefreshAll);
        });
    }
    ShowBlock();
}

void TShowBlock::ShowBlock()
{
    summary = BlockSummary(block);
    ground = GroundOf(block, behindCup);
    std::tie(headingColour, headingFont) = HeadingOf(block);
    usable = block.IsEnabled();
    const QString name = QString::fromStdString(block.GetName());
    button->setText(name);
    button->setToolTip(name);
    button->SetIcon(BlockIcon(block));
    button->SetDisabledFaceColor(ground);
    button->setEnabled(usable && !behindCup);
    if (cupSwitch) cupSwitch->setChecked(usable);
    LayOut();
    updateGeometry();
    update();
}

// The dialogs may lead to other panes, so the pane has to be done with the click before they open.
void TShowBlock::Open(bool slits)
{
    if (behindCup) return;
    const Host here{host.parent->window(), host.user, host.commands};
    OpenLater(host.parent, [here, which = &block, slits] {
        if (IsInBlockList(which)) slits ? EditSlits(here, *which) : EditBlock(here, *which);
    });
}

// ---- places

void TShowBlock::LayOut()
{
    const int height = qCeil(2 * HeightOf(6)) + 6;    // for names of two lines
    button->setFont(SharedFont(6));
    button->setGeometry(2, 2, qRound(0.4 * width()), height);
    if (cupSwitch)
        cupSwitch->move(button->geometry().right() + height, 2 + (height - cupSwitch->sizeHint().height()) / 2);
    if (cupSwitch) cupSwitch->resize(cupSwitch->sizeHint());
}

QSize TShowBlock::sizeHint() const
{
    const double top = button->geometry().bottom() + 1, row = HeightOf(5) + 2;
    double height = top + 2;
    if (usable) {
        const double text =
            summary.form == BlockSummary::Table ? summary.lines.size() * HeightOf(2) : HeightOf(3) + HeightOf(4);
        height = std::max(summary.slits.empty() ? height : top + summary.slits.size() * row + 4, text + 2);
    }
    return {30 * QFontMetrics(SharedFont(4)).averageCharWidth(), qCeil(height)};
}

QRectF TShowBlock::MeasureSlits() const
{
    if (!usable || summary.slits.empty()) return {};
    const QRectF name = button->geometry();
    return {name.left(), name.bottom() + 1, name.width(), summary.slits.size() * (HeightOf(5) + 2)};
}

// ---- painting

void TShowBlock::Paint(QPainter& painter, QRectF area) const
{
    painter.fillRect(area, ground);
    painter.setPen(QPen(Qt::gray, 1));
    painter.drawLine(area.topLeft(), area.topRight());
    painter.drawLine(area.bottomLeft(), area.bottomRight());
    if (!usable && !cupSwitch) return;
    PaintSettings(painter, area.adjusted(button->geometry().right() + 2, 1, -1, -1));
    PaintSlits(painter);
}

void TShowBlock::PaintSettings(QPainter& painter, QRectF place) const
{
    const double middle = place.center().x();
    auto text = [&](double x, double y, const std::string& words, int font, QColor colour,
                    Qt::Alignment alignment = Qt::AlignLeft) {
        painter.setPen(behindCup ? Grey : colour);
        DrawMarkupText(painter, {x, y}, QString::fromStdString(words), SharedFont(font), alignment);
    };
    const QColor valueColour(50, 50, 255), unitColour(0, 100, 215);
    double y = place.top();
    painter.save();
    painter.setClipRect(place);
    switch (summary.form) {
        case BlockSummary::Table:
            for (const auto& [label, value, unit] : summary.lines) {
                text(place.left() + 2, y, label, 2, {160, 50, 50});
                text(middle + 3, y, value, 4, valueColour, Qt::AlignRight);
                text(middle + 7, y, unit, 4, unitColour);
                y += HeightOf(2);
            }
            break;
        case BlockSummary::Sentences:
            for (size_t i = 0; i < std::min<size_t>(summary.lines.size(), 2); ++i, y += HeightOf(4))
                text(place.left() + 7, y, summary.lines[i].label, 4, {50, 30, 255});
            break;
        case BlockSummary::Heading: {
            if (summary.lines.empty()) break;
            // The formula of an alloy may be long: its beginning is shown, as small as need be.
            const std::string& heading = summary.lines[0].label;
            const auto width = [&](int font) { return MarkupWidth(QString::fromStdString(heading), SharedFont(font)); };
            const int font = width(headingFont) > place.width() ? 4 : headingFont;
            text(std::max(middle - width(font) / 2, place.left() + 2), y, heading, font, headingColour);
            if (summary.lines.size() < 2) break;
            y += HeightOf(headingFont) - 1;
            text(middle + 3, y, summary.lines[1].value, 4, valueColour, Qt::AlignRight);
            text(middle + 7, y, summary.lines[1].unit, 4, unitColour);
        }
    }
    painter.restore();
}

// A gap between two jaws with their positions, for each plane.
void TShowBlock::PaintSlits(QPainter& painter) const
{
    const QRectF all = MeasureSlits();
    if (all.isEmpty()) return;
    const QFont font = SharedFont(5);
    const double row = all.height() / summary.slits.size(), half = QFontMetricsF(font).horizontalAdvance('H') * 0.9;
    const double middle = all.left() + 0.43 * all.width();
    const int red = optical ? 222 : 255;
    const QColor jaws = behindCup ? BehindCup : QColor(red, 255, 90),
                 gap = behindCup ? BehindCup : QColor(red, 255, 160);
    const QColor frame = behindCup ? Grey : QColor(90, 190, 90);
    double y = all.top();
    for (const auto& [plane, left, right] : summary.slits) {
        painter.setPen(QPen(frame, 1));
        painter.setBrush(jaws);
        painter.drawRect(QRectF(all.left() + 0.5, y + 0.5, middle - half - all.left() - 0.5, row - 1));
        painter.drawRect(QRectF(middle + half, y + 0.5, all.right() - middle - half - 0.5, row - 1));
        painter.fillRect(QRectF(middle - half + 0.5, y + 1, 2 * half - 1, row - 2), gap);
        painter.setPen(behindCup ? Grey : QColor(60, 60, 60));
        DrawMarkupText(painter, {middle - half - 3, y + 1}, QString::fromStdString(left), font, Qt::AlignRight);
        DrawMarkupText(painter, {middle + half + 3, y + 1}, QString::fromStdString(right) + " mm", font);
        painter.setPen(behindCup ? Grey : QColor(150, 40, 200));
        DrawMarkupText(painter, {middle, y + 1}, QString(QLatin1Char(plane)), font, Qt::AlignHCenter);
        y += row;
    }
}

// ---- events

void TShowBlock::changeEvent(QEvent* event)
{
    if (event->type() == QEvent::FontChange) ShowBlock();
}

void TShowBlock::mouseMoveEvent(QMouseEvent* event)
{
    const bool onSlits = !behindCup && MeasureSlits().contains(event->position());
    setCursor(onSlits ? Qt::PointingHandCursor : Qt::ArrowCursor);
    setToolTip(onSlits ? "Acceptances & Slits" : "");
}

void TShowBlock::mousePressEvent(QMouseEvent* event)
{
    Open(event->button() == Qt::RightButton || MeasureSlits().contains(event->position()));
}
