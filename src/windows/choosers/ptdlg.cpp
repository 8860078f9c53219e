/*
 * Lays out the elements as buttons in a grid and keeps the one clicked. Row 0 and column 0 carry
 * the group and period numbers, so PlaceOf() can give period and group directly as row and column;
 * rows 9 and 10 hold the lanthanides and actinides. A click stores Z before accept(), after which
 * ChosenElementZ() hands it out.
 */
#include "windows/choosers/ptdlg.h"

#include "nucdata/element.h"

#include <QtWidgets>

namespace {

// An element: its symbol, with the number small in the corner.
class ElementButton : public QPushButton {
public:
    explicit ElementButton(int Z) : number(QString::number(Z))
    {
        const std::string_view symbol = ElementSymbol(Z), name = ElementName(Z);
        setText(QString::fromLatin1(symbol.data(), static_cast<int>(symbol.size())).trimmed());
        setToolTip(QString::fromLatin1(name.data(), static_cast<int>(name.size())));
        // Qt makes push buttons in a dialog answer Enter by default; here Enter must not choose an
        // element.
        setAutoDefault(false);
        setSizePolicy(QSizePolicy::Minimum, QSizePolicy::Expanding);
    }
    QSize sizeHint() const override
    {
        const int height = fontMetrics().height();
        // Square, two and a half lines wide: a line of 16 pixels gives 40.
        return {height * 5 / 2, height * 5 / 2};
    }
    QSize minimumSizeHint() const override { return sizeHint(); }

private:
    void paintEvent(QPaintEvent* event) override
    {
        // The button is painted first, or it would cover the number.
        QPushButton::paintEvent(event);
        QPainter painter(this);
        QFont small = font();
        small.setPointSizeF(small.pointSizeF() * 0.7);
        painter.setFont(small);
        painter.setOpacity(0.75);
        painter.setPen(palette().color(QPalette::ButtonText));
        painter.drawText(rect().adjusted(5, 3, -4, 0), Qt::AlignLeft | Qt::AlignTop, number);
    }
    QString number;
};

struct Place {
    int row, column;    // both from 1
};

// The lanthanides and actinides stand in two rows of their own below the table.
Place PlaceOf(int Z)
{
    // Z lies in the period whose noble gas is the first not below it; the leading 0 lets period 1
    // count from hydrogen. Z above 118 would run past the table.
    constexpr int noble[] = {0, 2, 10, 18, 36, 54, 86, 118};
    int period = 1;
    while (Z > noble[period]) ++period;
    if (Z >= 57 && Z <= 71) return {9, Z - 57 + 3};
    if (Z >= 89 && Z <= 103) return {10, Z - 89 + 3};
    const int fromLeft = Z - noble[period - 1], fromRight = noble[period] - Z;
    const int inLeftBlock = period == 1 ? 1 : 2;
    // Counting from the right skips the gaps and the lanthanides: Z 26 is 10 before krypton and
    // falls in column 8, Z 72 is 14 before radon, column 4. Helium, second in period 1, goes to
    // column 18.
    return {period, fromLeft <= inLeftBlock ? fromLeft : 18 - fromRight};
}

}    // namespace

TPTDlg::TPTDlg(Host host) : Dialog(host, "Periodic Tables of Elements")
{
    // A light ground with red captions, and the same in the dark.
    const bool dark = palette().color(QPalette::Window).lightness() < 128;
    QPalette colours = palette();
    colours.setColor(QPalette::Window, dark ? QColor(28, 56, 58) : QColor(213, 255, 255));
    colours.setColor(QPalette::WindowText, dark ? QColor(255, 150, 140) : QColor(190, 30, 30));
    setPalette(colours);

    auto* table = new QGridLayout;
    table->setSpacing(3);
    const auto caption = [&](const QString& text, int row, int column, int columns = 1) {
        table->addWidget(new QLabel(text), row, column, 1, columns, Qt::AlignCenter);
    };
    for (int group = 1; group <= 18; ++group) caption(QString::number(group), 0, group);
    for (int period = 1; period <= 7; ++period) caption(QString::number(period), period, 0);
    caption("57-71", 6, 3);
    caption("89-103", 7, 3);
    caption("Lanthanides", 9, 0, 3);
    caption("Actinides", 10, 0, 3);
    table->setRowMinimumHeight(8, fontMetrics().height() / 2);

    auto* title = new QLabel("P E R I O D I C    T A B L E\nO F     E L E M E N T S");
    QFont large = font();
    large.setBold(true);
    large.setPointSizeF(large.pointSizeF() * 1.2);
    title->setFont(large);
    title->setAlignment(Qt::AlignCenter);
    title->setMargin(8);
    QPalette yellow = colours;
    yellow.setColor(QPalette::Window, dark ? QColor(80, 76, 20) : QColor(255, 255, 0));
    title->setPalette(yellow);
    title->setAutoFillBackground(true);
    // Columns 3 to 12 are free in periods 1 and 2.
    table->addWidget(title, 1, 3, 2, 10, Qt::AlignCenter);

    for (int Z = 1; Z <= LastZ; ++Z) {
        const Place place = PlaceOf(Z);
        table->addWidget(Add(FirstElement + Z, new ElementButton(Z)), place.row, place.column);
        On(FirstElement + Z, [=, this] {
            chosen = Z;
            accept();
        });
    }
    Arrange({{table}}, QDialogButtonBox::Cancel);
}
