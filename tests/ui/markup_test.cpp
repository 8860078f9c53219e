// Captions with raised and lowered parts, and names of nuclei.

#include "ui/markup.h"

#include <gtest/gtest.h>

#include <QFontMetricsF>
#include <QImage>
#include <QPainter>

// Used for drawing and for the expected widths alike, so that the two can be compared.
static const QFont Normal("DejaVu Sans", 12);

// What is drawn of a text inside a rectangle: the number of dark points.
static int Ink(const QString& text, MarkupClip clip, QRectF inside, Qt::Alignment alignment = Qt::AlignHCenter)
{
    // The anchor at x = 100 is the middle of the image, and a centred text spreads to both sides
    // of it. Points darker than half grey count as ink, which leaves out the faint edges of
    // smoothed letters.
    QImage image(200, 60, QImage::Format_RGB32);
    image.fill(Qt::white);
    QPainter painter(&image);
    DrawMarkupText(painter, {100, 20}, text, Normal, alignment, clip, inside);
    painter.end();
    int ink = 0;
    for (int y = 0; y < image.height(); ++y)
        for (int x = 0; x < image.width(); ++x) ink += qGray(image.pixel(x, y)) < 128;
    return ink;
}

TEST(Markup, RaisedPartsAreSmaller)
{
    const QFontMetricsF metrics(Normal);
    const double two = MarkupWidth("$2$", Normal);
    EXPECT_NEAR(two / metrics.horizontalAdvance('2'), 0.75, 0.05);
    // A pair of $ raises what is between them, a pair of ~ lowers it, and neither marker takes up
    // width.
    EXPECT_NEAR(MarkupWidth("H$2$O", Normal), metrics.horizontalAdvance('H') + two + metrics.horizontalAdvance('O'), 0.01);
    EXPECT_EQ(MarkupWidth("m$2", Normal), MarkupWidth("m$2$", Normal)) << "the last marker may be missing";
    EXPECT_EQ(MarkupToHtml("B<r~0~"), "B&lt;r<sub>0</sub>");
}

TEST(Markup, TextsAtTheEdgeOfAPlot)
{
    // The clip starts 10 points left of the anchor, so a centred "Thickness" crosses it. WholeText
    // then draws nothing, while Characters keeps the letters inside.
    const QRectF wide(0, 0, 200, 60), narrow(90, 0, 110, 60);    // the text sticks out on the left
    const int all = Ink("Thickness", MarkupClip::None, {});
    EXPECT_EQ(Ink("Thickness", MarkupClip::WholeText, wide), all);
    EXPECT_EQ(Ink("Thickness", MarkupClip::WholeText, narrow), 0);
    const int part = Ink("Thickness", MarkupClip::Characters, narrow);
    EXPECT_TRUE(part > 0 && part < all);
}

TEST(Markup, PartsOfTheNameOfANucleus)
{
    // Digits up to the first letter are the mass. "28911420+" has no letter: the mass takes 289,
    // the symbol the next two characters, 11, and the rest is 420+.
    const struct { const char *name, *mass, *symbol, *rest; } cases[] = {
        {"209Pb82", "209", "Pb", "82"}, {"9Be", "9", "Be", ""}, {"256No", "256", "No", ""}, {"1H", "1", "H", ""},
        {"28911420+", "289", "11", "420+"},
        {"254No102+..102+", "254", "No", "102+..102+"}};
    for (const auto& c : cases) {
        const NuclideLabel label(c.name);
        EXPECT_EQ((label.mass + "|" + label.symbol + "|" + label.rest).toStdString(),
                  std::string(c.mass) + "|" + c.symbol + "|" + c.rest);
    }
}
