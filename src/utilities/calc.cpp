#include "utilities/calc.h"

#include <QtWidgets>

TCalc::TCalc(Host host) : Dialog(host, "Calculator")
{
    const struct { const char* text; int key; } keys[5][6] = {
        {{"C", 'C'}, {"<-", '\b'}, {"%", '%'}, {"s&qrt", 'Q'}, {"s&in", 'I'}, {"/", '/'}},
        {{"7", '7'}, {"8", '8'}, {"9", '9'}, {"&exp", 'E'}, {"co&s", 'S'}, {"*", '*'}},
        {{"4", '4'}, {"5", '5'}, {"6", '6'}, {"&x^y", 'X'}, {"&tan", 'T'}, {"-", '-'}},
        {{"1", '1'}, {"2", '2'}, {"3", '3'}, {"l&n", 'N'}, {"&asin", 'A'}, {"+", '+'}},
        {{".", '.'}, {"0", '0'}, {"+/-", '_'}, {"l&g", 'G'}, {"ac&os", 'O'}, {"=", '='}}};

    QPalette blue(QColor(190, 205, 255), QColor(0, 0, 255));
    blue.setColor(QPalette::WindowText, Qt::yellow);
    setPalette(blue);

    auto* display = Label(Display, "0");
    QFont large = display->font();
    large.setPointSizeF(1.6 * large.pointSizeF());
    display->setFont(large);
    display->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
    display->setMargin(6);
    display->setMinimumWidth(QFontMetrics(large).horizontalAdvance("-0.0000000000000000000000"));
    display->setAutoFillBackground(true);
    display->setPalette(QPalette(Qt::yellow, Qt::black, Qt::black, Qt::black, Qt::black, Qt::yellow, Qt::black));

    auto* pad = new QGridLayout;
    pad->setSpacing(6);
    for (int row = 0; row < 5; ++row)
        for (int column = 0; column < 6; ++column) {
            auto [text, key] = keys[row][column];
            auto* button = Button(key, text);
            button->setFocusPolicy(Qt::NoFocus);    // Enter and the space bar press no button of their own
            button->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
            button->setMinimumHeight(2 * fontMetrics().height());
            On(key, [=, this] { Press(key); });
            pad->addWidget(button, row, column);
        }
    for (auto [text, key] : {std::pair("&deg", 'D'), std::pair("&rad", 'R')}) {
        Radio(key, text)->setFocusPolicy(Qt::NoFocus);
        On(key, [=, this] { Press(key); });
    }
    Check('D');
    Arrange({{display}, {Beside({Control('D'), Control('R')})}, {pad}}, QDialogButtonBox::NoButton);
}

void TCalc::Press(int key)
{
    calculator.Press(static_cast<char>(key));
    SetText(Display, calculator.GetDisplay());
    Check(calculator.InDegrees() ? 'D' : 'R');
}

void TCalc::keyPressEvent(QKeyEvent* event)
{
    int key = event->text().isEmpty() ? 0 : std::toupper(event->text()[0].toLatin1());
    if (event->key() == Qt::Key_Escape) return reject();
    if (event->key() == Qt::Key_Enter || event->key() == Qt::Key_Return) key = '=';
    if (!key || !Has(key)) return event->ignore();

    // The button goes down for a moment, as if the mouse had pressed it.
    auto* button = static_cast<QAbstractButton*>(Control(key));
    button->setDown(true);
    QTimer::singleShot(100, button, [button] { button->setDown(false); });
    Press(key);
}
