#include "windows/panes/scheme.h"

#include "beamline/blocks/block_compound.h"
#include "beamline/blocks/block_d.h"
#include "beamline/blocks/block_drift.h"
#include "platform/options.h"
#include "windows/blockdialogs.h"

#include <QtWidgets>
#include <cmath>
#include <numbers>

namespace {

// Places in the list of colours.
enum SchemeColour {
    TargetColour, StripperColour, DipoleColour, ElectricDipoleColour, QuadrupoleColour, WedgeColour, WienColour,
    MaterialColour, DriftColour, SlitsColour, RotationColour, ShiftColour, SelectedColour, GasFilledColour,
    CompensatingColour, CupColour, SeparatorColour, BuncherColour, SolenoidColour, DelayColour, FitColour,
    DisabledColour
};

SchemeColour ColourOf(const BLOCK& block)
{
    static constexpr SchemeColour colours[BlockKindCount] = {
        TargetColour, StripperColour, WedgeColour, MaterialColour, CupColour, DipoleColour, WienColour, DriftColour,
        RotationColour, ShiftColour, ElectricDipoleColour, GasFilledColour, CompensatingColour, SeparatorColour,
        BuncherColour, SolenoidColour, DelayColour, FitColour};
    return block.IsEmptyDrift() ? SlitsColour : colours[int(block.GetKind())];
}

bool IsGroundBlack() { return Settings().scheme.background == 1; }

// Position and direction on the way along the beam: s along it, t across it (to the right).
struct Pen {
    QPointF origin;
    double s = 0, t = 0, direction_deg = 0;

    QPointF At(double along, double across) const
    {
        const double angle = direction_deg * std::numbers::pi / 180;
        return origin + QPointF(std::cos(angle) * along - std::sin(angle) * across,
                                std::sin(angle) * along + std::cos(angle) * across);
    }
    QPointF Here() const { return At(s, t); }
    void MoveOrigin()
    {
        origin = Here();
        s = t = 0;
    }
};

// One walk along the line. Without a painter it only measures.
class SchemeWalk {
public:
    struct Icon {
        BLOCK* block;
        QPainterPath shape;
    };
    std::vector<Icon> icons;
    QRectF bounds;

    SchemeWalk(QPainter* painter, QPointF origin, double scale, const std::string& pointedAt)
        : painter(painter), scale(scale), u(scale <= 8 ? 1 : 2)
    {
        pen.origin = origin;
        pen.direction_deg = Settings().scheme.initialAngle;
        bounds = QRectF(origin, QSizeF(0, 0));
        for (BLOCK* block = Blocks().First(); block; block = block->GetNextEnabled()) {
            place = QRectF(pen.Here(), QSizeF(0, 0));
            shape = {};
            const bool selected = !pointedAt.empty() && block->GetShortLabel() == pointedAt;
            const size_t colour = behindCup ? DisabledColour : selected ? SelectedColour : ColourOf(*block);
            SetColour(ToColor(Settings().scheme.colours[colour]));
            if (!DrawBlock(*block)) continue;
            icons.push_back({block, shape});
            bounds |= place;
            behindCup |= block->IsFaradayCup();
        }
    }

private:
    void SetColour(QColor colour)
    {
        if (!painter) return;
        if (IsGroundBlack() && colour.value() < 64) colour = Qt::lightGray;    // slits are black
        painter->setPen(QPen(colour, 1));
        painter->setBrush(colour);
    }
    void Extend(QPointF point)
    {
        place.setLeft(std::min(place.left(), point.x()));
        place.setRight(std::max(place.right(), point.x()));
        place.setTop(std::min(place.top(), point.y()));
        place.setBottom(std::max(place.bottom(), point.y()));
    }
    void Line(QPointF from, QPointF to)
    {
        shape.moveTo(from);
        shape.lineTo(to);
        if (painter) painter->drawLine(from, to);
    }
    // Goes on along the beam, with a line.
    void Go(double length)
    {
        const QPointF from = pen.Here();
        pen.s += length;
        Line(from, pen.Here());
        Extend(pen.Here());
    }
    void Box(double from, double to, double halfHeight, bool visible = true)
    {
        const QPolygonF corners{{pen.At(from, pen.t - halfHeight), pen.At(from, pen.t + halfHeight),
                                 pen.At(to, pen.t + halfHeight), pen.At(to, pen.t - halfHeight)}};
        for (QPointF corner : corners) Extend(corner);
        shape.addPolygon(corners);
        if (painter && visible) painter->drawPolygon(corners);
    }

    bool DrawBlock(const BLOCK& block)
    {
        switch (block.GetKind()) {
            case BlockKind::Target: case BlockKind::Stripper: case BlockKind::Wedge: case BlockKind::Material:
                if (static_cast<const BLOCK_Compound&>(block).material.GetThickness() == 0) return false;
                Go(u);
                Box(pen.s, pen.s + 2 * u, 0.9 * scale);
                pen.s += 2 * u;
                Go(u);
                return true;
            case BlockKind::FaradayCup: Circle(1.5 * u); return true;
            case BlockKind::Rotate: Circle(0.05 * scale + u); return true;
            case BlockKind::Delay: Circle(0.1 * scale + u); return true;
            case BlockKind::Shift: Kink(static_cast<const BLOCK_Shift&>(block)); return true;
            case BlockKind::Dipole: case BlockKind::CompDip: case BlockKind::ElecDip: case BlockKind::GasFS:
                Bend(static_cast<const BLOCK_D&>(block));
                return true;
            default: return Straight(static_cast<const BLOCK_Optic&>(block));
        }
    }

    void Circle(double x)
    {
        Go(2.7 * x);
        const double radius = 2.7 * x;
        Box(pen.s - 2 * x, pen.s + 2 * x, 2 * x, false);
        if (painter) painter->drawEllipse(pen.Here(), radius, radius);
        Go(3 * x);
    }

    void Kink(const BLOCK_Shift& block)
    {
        pen.MoveOrigin();
        const double across = -block.shift(0, 0) * scale * 0.001;
        Line(pen.At(0, 0), pen.At(0, across));
        pen.t = across;
        pen.MoveOrigin();
        pen.direction_deg += block.shift(1, 0) * 0.001 * 180 / std::numbers::pi;
        const double b = std::max(0.4 * scale, 2.);
        const QPolygonF diamond{{pen.At(0, 0), pen.At(b, b), pen.At(2 * b, 0), pen.At(b, -b)}};
        for (QPointF corner : diamond) Extend(corner);
        shape.addPolygon(diamond);
        if (painter) painter->drawPolygon(diamond);
        pen.s = 2 * b;
    }

    // Half-height of the box against a metre of beam line.
    static double HeightOf(const BLOCK_Optic& block)
    {
        if (block.GetKind() == BlockKind::Solenoid) return 0.7;
        if (block.GetKind() == BlockKind::Fit) return 1.2;
        if (block.GetKind() != BlockKind::Drift) return 1.1;
        if (block.GetLength() <= 0) return 1.3;
        static constexpr double heights[] = {0.3, 0.05, 0.85, 0.5};
        return heights[int(static_cast<const BLOCK_Drift&>(block).GetMode())];
    }

    bool Straight(const BLOCK_Optic& block)
    {
        const bool fit = block.GetKind() == BlockKind::Fit;
        if (fit && !(Options().ShowFit && static_cast<const BLOCK_Fit&>(block).active)) return false;

        int before = block.quadsBefore, after = block.quadsAfter;
        double share = block.fieldLengthCoefficient;
        const double length = block.GetLength() * scale;
        bool boxDrawn = true;
        // A beam line is drawn as its quadrupoles alone.
        if (block.GetKind() == BlockKind::Drift &&
            static_cast<const BLOCK_Drift&>(block).GetMode() == DriftMode::BeamLine && before + after > 0 &&
            length > 0) {
            boxDrawn = false;
            share = 0;
            before += std::exchange(after, 0);
        }
        double front = 0, rear = 0, box = length;
        if (length <= 0) {
            front = rear = fit ? 0.4 * u : 1.5 * u;
            box = fit ? 0.2 * u : u;
            before = after = 0;
        } else if (share != 1) {
            const double free = (1 - share) * length;
            front = before + after ? before * free / (before + after) : free / 2;
            rear = free - front;
            box = length - free;
        }
        Quadrupoles(front, before, block.hideQuadsBefore);
        const double gap = box > 4 ? 1 : 0;
        Box(pen.s + gap, pen.s + box - gap, HeightOf(block) * scale, boxDrawn && box > 0);
        pen.s += box;
        Quadrupoles(rear, after, block.hideQuadsAfter);
        Extend(pen.Here());
        return true;
    }

    void Quadrupoles(double length, int count, bool hidden)
    {
        if (length <= 0) return;
        if (hidden) count = 0;
        double gap = length / (count + 1), half = gap / 4;
        if (half < 1 && count > 0) count = 0, gap = length;
        const QPen before = painter ? painter->pen() : QPen();
        const QBrush brush = painter ? painter->brush() : QBrush();
        if (painter) {
            painter->setPen(QPen(before.color(), std::floor(0.1 * scale + 1)));
            painter->setBrush(ToColor(Settings().scheme.colours[behindCup ? DisabledColour : QuadrupoleColour]));
        }
        const double end = pen.s + length;
        Go(gap);
        for (int i = 0; i < count; ++i) {
            if (painter) painter->setPen(Qt::NoPen);
            Box(pen.s - half, pen.s + half, 0.6 * scale);
            if (painter) painter->setPen(QPen(before.color(), std::floor(0.1 * scale + 1)));
            pen.s += half;
            Go(gap - half);
        }
        pen.s = end;
        if (painter) painter->setPen(before), painter->setBrush(brush);
    }

    // A sector between two straight parts.
    void Bend(const BLOCK_D& block)
    {
        double angle_deg = block.angle_deg, radius = block.radius_m * scale;
        const bool tiny = std::abs(angle_deg) < 1;
        if (tiny) angle_deg = 1, radius = scale;    // still to be seen; the line goes on as it came
        const double halfWidth = std::min(0.8 * radius, scale);

        const double straight = std::max(0., (block.GetLength() - block.GetArcLength()) * scale);
        const int before = block.quadsBefore, after = block.quadsAfter;
        double front = straight / 2;
        if (before > 0 && after > 0) front = before * straight / (before + after);
        else if (after > 0) front = std::min(straight, std::max(1., scale / 3));
        else if (before > 0) front = straight - std::min(straight, std::max(1., scale / 3));
        Quadrupoles(front, before, block.hideQuadsBefore);

        const int side = angle_deg > 0 ? 1 : -1;
        const QPointF centre = pen.At(pen.s, pen.t + side * radius);
        const double start_deg = pen.direction_deg;
        QPainterPath sector;
        const auto rim = [&](double r, double along_deg) {
            Pen there{centre, 0, 0, start_deg + along_deg};
            return there.At(0, -side * r);
        };
        // Qt counts angles against the clock, the line with it.
        const double qtStart = side > 0 ? 90 - start_deg : 270 - start_deg;
        const auto circle = [&](double r) { return QRectF(centre.x() - r, centre.y() - r, 2 * r, 2 * r); };
        sector.moveTo(rim(radius + halfWidth, 0));
        sector.arcTo(circle(radius + halfWidth), qtStart, -angle_deg);
        sector.arcTo(circle(radius - halfWidth), qtStart - angle_deg, angle_deg);
        sector.closeSubpath();
        if (painter) painter->drawPath(sector);
        shape.addPath(sector);
        place |= sector.boundingRect();

        pen.origin = rim(radius, angle_deg);
        pen.s = pen.t = 0;
        pen.direction_deg += angle_deg;
        Quadrupoles(straight - front, after, block.hideQuadsAfter);
        Extend(pen.Here());
        if (tiny) {
            pen.MoveOrigin();
            pen.direction_deg -= 1;
        }
    }

    QPainter* painter;
    double scale;    // points per metre
    double u;        // unit of icons without a length
    Pen pen;
    QRectF place;          // of the present icon, and what it covers
    QPainterPath shape;
    bool behindCup = false;
};

struct SchemePlace {
    double scale;
    QPointF origin;
};

// The largest scale at which the line fits into the area, and where it then begins.
SchemePlace FitScheme(QSizeF area)
{
    const double margin = Settings().scheme.margin;
    double scale = 32;
    QRectF bounds;
    for (double step = 16; step > 0.05; step /= 2) {
        bounds = SchemeWalk(nullptr, {}, scale, "").bounds;
        const bool fits = bounds.width() <= area.width() - 2 * margin && bounds.height() <= area.height() - 2 * margin;
        scale = std::max(0.0625, fits ? scale + step : scale - step);
    }
    bounds = SchemeWalk(nullptr, {}, scale, "").bounds;
    return {scale, QPointF(area.width() / 2, area.height() / 2) - bounds.center()};
}

}    // namespace

TScheme::TScheme(Host host) : Picture(host.parent), host(host) { setMouseTracking(true); }

void TScheme::Fit()
{
    const auto [scale, origin] = FitScheme(size());
    places.clear();
    for (const auto& icon : SchemeWalk(nullptr, origin, scale, "").icons)
        places.emplace_back(icon.block->GetShortLabel(), icon.shape);
    update();
}

void TScheme::resizeEvent(QResizeEvent*) { Fit(); }

void TScheme::Paint(QPainter& painter, QRectF area) const
{
    const bool black = IsGroundBlack();
    QLinearGradient ground(area.topLeft(), area.bottomLeft());
    ground.setColorAt(0, black ? QColor(38, 42, 50) : QColor(226, 229, 233));
    ground.setColorAt(1, black ? QColor(10, 12, 16) : QColor(198, 203, 210));
    painter.fillRect(area, ground);
    const auto [scale, origin] = FitScheme(area.size());
    SchemeWalk(&painter, area.topLeft() + origin, scale, pointedAt);
}

BLOCK* TScheme::BlockAt(QPointF point) const
{
    // Many icons are only a line wide.
    const QRectF near(point - QPointF(2, 2), QSizeF(4, 4));
    auto found = std::ranges::find_if(places, [&](const auto& icon) { return icon.second.contains(point); });
    if (found == places.end())
        found = std::ranges::find_if(places, [&](const auto& icon) { return icon.second.intersects(near); });
    return found == places.end() ? nullptr : FindBlockByLabel(found->first);
}

void TScheme::mouseMoveEvent(QMouseEvent* event)
{
    const BLOCK* block = BlockAt(event->position());
    const std::string label = block ? block->GetShortLabel() : "";
    if (label == pointedAt) return;
    pointedAt = label;
    setCursor(block ? Qt::PointingHandCursor : Qt::ArrowCursor);
    setToolTip(block ? QString::fromStdString(block->GetName()) : "");
    update();
}

void TScheme::leaveEvent(QEvent*)
{
    pointedAt.clear();
    update();
}

void TScheme::mousePressEvent(QMouseEvent* event)
{
    BLOCK* block = BlockAt(event->position());
    if (!block) return;
    const Host here{window(), host.user, host.commands};
    const bool made = block->GetKind() == BlockKind::Target || block->GetKind() == BlockKind::Stripper;
    if (event->button() == Qt::RightButton) EditSlits(here, *block);
    else if (!(made && Options().mechanism == Mechanism::Isol)) EditBlock(here, *block);
}
