#include "calculators/decay/shellscheme.h"

#include "nucdata/tables/shell.h"

#include <QtWidgets>
#include <map>

namespace {

constexpr int MagicNumbers[] = {2, 8, 20, 28, 50, 82, 126, 184};
constexpr double Spacing = 19, Width = 720, Height = 800;

bool IsMagic(int nucleons) { return std::ranges::count(MagicNumbers, nucleons) > 0; }

// Several levels before a force has split them: at their centre of gravity.
struct Unsplit {
    double sum = 0, weight = 0, y = 0;
    void Add(double place, int capacity) { sum += place * capacity, weight += capacity, y = sum / weight; }
};

}    // namespace

QPixmap DrawShellScheme()
{
    std::vector<std::pair<SubLevel, double>> levels;
    std::map<std::pair<int, int>, Unsplit> orbitals;    // by n and l
    std::map<int, Unsplit> shells;
    double y = Height - 50;
    for (int filled = 0; filled < std::end(MagicNumbers)[-1];) {
        const SubLevel level = *Shell::GetLevelOfNucleon(filled + 1);
        levels.emplace_back(level, y);
        orbitals[{level.n, level.l}].Add(y, level.GetCapacity());
        shells[2 * (level.n - 1) + level.l].Add(y, level.GetCapacity());
        filled = level.cumulative;
        y -= IsMagic(filled) ? 2 * Spacing : Spacing;
    }
    // Orbitals keep room for their names.
    std::vector<Unsplit*> upwards;
    for (auto& [name, orbital] : orbitals) upwards.push_back(&orbital);
    std::ranges::sort(upwards, std::greater(), &Unsplit::y);
    for (size_t i = 1; i < upwards.size(); ++i) upwards[i]->y = std::min(upwards[i]->y, upwards[i - 1]->y - Spacing);

    QPixmap picture(static_cast<int>(Width), static_cast<int>(Height));
    picture.fill(Qt::white);
    QPainter painter(&picture);
    painter.setRenderHint(QPainter::Antialiasing);
    QFont font = painter.font();
    font.setPixelSize(13);
    painter.setFont(font);
    const auto write = [&](double x, double middle, const QString& text, QColor colour = Qt::black) {
        painter.setPen(colour);
        painter.drawText(QRectF(x - 80, middle - 20, 160, 40), Qt::AlignCenter, text);
    };
    const auto draw = [&](double left, double middle, double middleBefore) {
        painter.setPen(QPen(QColor(20, 60, 160), 2));
        painter.drawLine(QLineF(left, middle, left + 90, middle));
        painter.setPen(QPen(Qt::gray, 1, Qt::DashLine));
        if (middleBefore > 0) painter.drawLine(QLineF(left - 70, middleBefore, left, middle));
    };
    const auto nameOf = [](int n, int l) { return QString::number(n) + "spdfghij"[l]; };

    for (const auto& [number, shell] : shells) {
        draw(70, shell.y, 0);
        write(38, shell.y, QString("N = %1").arg(number));
    }
    for (const auto& [name, orbital] : orbitals) {
        draw(230, orbital.y, shells[2 * (name.first - 1) + name.second].y);
        write(275, orbital.y - 9, nameOf(name.first, name.second));
    }
    for (const auto& [level, middle] : levels) {
        draw(390, middle, orbitals[{level.n, level.l}].y);
        write(520, middle, nameOf(level.n, level.l) + QString(" %1/2").arg(level.twoJ));
        write(590, middle, QString::number(level.GetCapacity()));
        write(665, middle, QString::number(level.cumulative), IsMagic(level.cumulative) ? Qt::red : Qt::gray);
        if (IsMagic(level.cumulative)) painter.drawRoundedRect(QRectF(645, middle - 9, 40, 18), 8, 8);
    }
    const std::pair<double, const char*> columns[] = {{115, "harmonic\noscillator"},
                                                      {275, "with the\norbit-orbit term"},
                                                      {435, "with the\nspin-orbit term"},
                                                      {590, "2j + 1"},
                                                      {665, "nucleons\nin all"}};
    for (const auto& [x, title] : columns) write(x, Height - 22, title);
    return picture;
}
