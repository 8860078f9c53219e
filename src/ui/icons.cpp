/*
 * Turns a table of small text drawings into icons that are drawn afresh at the size asked for.
 * Icon() wraps the layers of a named entry in a DrawnIcon for QIcon to paint later; DrawIcon()
 * uses the same class at once on a caller's painter. Both ways end in Draw(), which fits the field
 * into the place and hands its layers to PaintLayer(). That picks the colour, then writes text
 * itself or has ReadPath() build a shape with the help of Scanner.
 */
#include "ui/icons.h"

#include <QtWidgets>
#include <cstring>

// Every icon is drawn on a field of 24 x 24 in layers "colour path". Colours: k text colour, b blue, r red, g green,
// y amber; a "+" behind the colour fills the shape instead of drawing its outline, a "~" fills it faintly.
//
// Paths use the letters of SVG (M L H V C Q Z, small letters relative) and two of their own: "O x y r" is a circle,
// "P x y r from sweep" an arc in degrees, anticlockwise from three o'clock. "T x y size text" writes centred text.
static const struct { const char* name; std::vector<const char*> layers; } Drawings[] = {
    // files
    {"open", {"y~ M3 19V5h6l2 3h9v3H7l-3 8z", "k M3 19V5h6l2 3h9v3 M3 19l4-8h15l-4 8z"}},
    {"save", {"b~ M4 4h13l3 3v13H4z", "k M4 4h13l3 3v13H4z M8 4v5h7V4 M7 20v-7h10v7"}},
    {"print", {"k M7 9V3h10v6 M7 17H4V9h16v8h-3", "b~ M7 14h10v7H7z", "k M7 14h10v7H7z"}},
    {"text", {"k M6 3h9l4 4v14H6z M14 3v5h5 M9 12h7 M9 15.5h7 M9 8.5h2"}},
    {"exit", {"k M13 4H5v16h8", "r M10 12h11 M17 8l4 4-4 4"}},

    // settings and marks
    {"ok", {"g M4 13l5 5L20 6"}},
    {"cancel", {"r M6 6l12 12 M18 6L6 18"}},
    {"help", {"b O 12 12 9", "b M9 9.5C9 6.5 15 6.5 15 9.7 15 12 12 12 12 14.3", "b+ O 12 17.3 1.1"}},
    {"info", {"b O 12 12 9", "b M12 11v6", "b+ O 12 7.5 1.2"}},
    {"warning", {"y~ M12 3l10 17H2z", "y M12 3l10 17H2z", "k M12 9v5", "k+ O 12 17 1.1"}},
    {"plus", {"k M12 5v14 M5 12h14"}},
    {"minus", {"k M5 12h14"}},
    {"left", {"k M15 5l-7 7 7 7"}},
    {"right", {"k M9 5l7 7-7 7"}},
    {"clear", {"k M4 20h16", "r~ M8 18l-4-4L14 4l6 6-8 8z", "k M8 18l-4-4L14 4l6 6-8 8z M9 9l6 6"}},
    {"link", {"b M10 14L14 10 M9 10L5.5 13.5C3 16 8 21 10.5 18.5L14 15 M10 9L13.5 5.5C16 3 21 8 18.5 10.5L15 14"}},
    {"settings", {"k M4 7h9 M17 7h3 M4 17h3 M11 17h9", "b O 15 7 2.2", "b O 9 17 2.2"}},
    {"colours", {"r+ O 8 9 4", "g+ O 16 9 4", "b+ O 12 16 4"}},

    // set-up and tuning
    {"spectrometer", {"b~ M6 21.5v-6C9 15.5 9.5 14 10 12l5 1.5C14 18 11 21.5 6 21.5z M18 2.5v6C15 8.5 14.5 10 14 12L9 10.5C10 6 13 2.5 18 2.5z",
                      "k M1 18.5h5C14 18.5 10 5.5 18 5.5h5"}},
    {"optics", {"b~ M9 3C13 8 13 16 9 21 5 16 5 8 9 3z", "b M9 3C13 8 13 16 9 21 5 16 5 8 9 3z", "k M2 8h7l12 4 M2 16h7l12-4"}},
    {"mechanism", {"b+ O 7 12 3.5", "r+ O 17.5 7 2.2", "g+ O 18.5 16 1.8", "k M11.5 10.5L14.5 8.5 M11.5 13.5l4 1.5 M1.5 12h1"}},
    {"tune", {"r O 12 12 5", "r+ O 12 12 1.7", "k M12 2v5 M12 17v5 M2 12h5 M17 12h5"}},
    {"goodies", {"y~ M12 3l2.7 6 6.3.700-4.7 4.3 1.3 6.5L12 17.3 6.4 20.5l1.3-6.5L3 9.7 9.3 9z",
                 "y M12 3l2.7 6 6.3.700-4.7 4.3 1.3 6.5L12 17.3 6.4 20.5l1.3-6.5L3 9.7 9.3 9z"}},
    {"isotopes", {"k M4 20V4 M4 20h16", "b+ M6.5 14.5h4v4h-4z", "g+ M11 10h4v4h-4z", "r+ M15.5 5.5h4v4h-4z"}},

    // calculators
    {"calculator", {"k M5 3h14v18H5z", "b~ M8 6h8v3.5H8z", "b M8 6h8v3.5H8z", "k+ O 8.7 13 1.1 O 12 13 1.1 O 15.3 13 1.1 O 8.7 17 1.1 O 12 17 1.1 O 15.3 17 1.1"}},
    {"atom", {"r+ O 12 12 2", "k M3 12C3 8 21 8 21 12 21 16 3 16 3 12z", "k M16.5 4.2C13 2.2 4 17.8 7.5 19.8 11 21.8 20 6.2 16.5 4.2z",
              "k M7.5 4.2C11 2.2 20 17.8 16.5 19.8 13 21.8 4 6.2 7.5 4.2z"}},
    {"kinematics", {"k M2 12h8", "b M10 12L20 5", "r M10 12l8 8", "k P 10 12 6 -45 80", "b+ O 20.5 4.5 1.8", "r+ O 18.5 20.5 1.5", "k+ O 10 12 1.8"}},
    {"evaporation", {"b~ O 9.5 14.5 6", "b O 9.5 14.5 6", "r+ O 16.5 7.5 1.7", "g+ O 20 11.5 1.5", "r+ O 12.5 4 1.5"}},
    {"units", {"k M4 8h15 M15 4l4 4-4 4", "b M20 16H5 M9 12l-4 4 4 4"}},
    {"radiation", {"y~ O 12 12 9.5", "k+ O 12 12 1.8", "k+ M12 12m1.6-2.8l3.2-5.5C13.8 2 10.2 2 7.2 3.7l3.2 5.5C11.3 8.7 12.7 8.7 13.6 9.2z",
                   "k+ M15.2 12h6.4C21.6 15.4 19.7 18.6 16.8 20.3l-3.2-5.5C14.6 14.2 15.2 13.1 15.2 12z",
                   "k+ M8.8 12H2.4C2.4 15.4 4.3 18.6 7.2 20.3l3.2-5.5C9.4 14.2 8.8 13.1 8.8 12z"}},
    {"matrix", {"k M7 3H4v18h3 M17 3h3v18h-3", "b+ O 9 8 1.3 O 15 16 1.3 O 12 12 1.3", "k+ O 15 8 0.9 O 9 16 0.9"}},

    // outside programs
    {"pace", {"k M3 4h18v16H3z", "b T 12 12 10 P4"}},
    {"orvand", {"k M3 4h18v16H3z", "b T 12 12 10 Sp"}},
    {"charge", {"k M3 4h18v16H3z", "b T 12 12 10 Ch"}},
    {"global", {"k M3 4h18v16H3z", "b T 12 12 10 Gl"}},
    {"etacha", {"k M3 4h18v16H3z", "b T 12 12 10 E4"}},

    // transmission
    {"envelope", {"k M3 20V4 M3 20h18", "b M5 10C9 4 12 13 20 8", "r M5 14C9 19 12 11 20 16"}},
    {"one", {"k M4 4h16v16H4z M4 12h16 M12 4v16", "r+ M12.8 4.8h6.4v6.4h-6.4z"}},
    {"area", {"k M3 3h18v18H3z M9 3v18 M15 3v18 M3 9h18 M3 15h18", "b+ M9.7 3.7h10.6v10.6H9.7z"}},
    {"all", {"b+ M3.5 3.5h4.8v4.8H3.5z M9.6 3.5h4.8v4.8H9.6z M15.7 3.5h4.8v4.8h-4.8z M3.5 9.6h4.8v4.8H3.5z M9.6 9.6h4.8v4.8H9.6z M15.7 9.6h4.8v4.8h-4.8z M3.5 15.7h4.8v4.8H3.5z M9.6 15.7h4.8v4.8H9.6z M15.7 15.7h4.8v4.8h-4.8z"}},
    {"again", {"b~ M10 10h8v8h-8z", "k M10 10h8v8h-8z", "r P 12 12 9 60 250", "r M11.5 2.5l5 1.7-1.7 5"}},
    {"erase", {"k M5 7h14 M9 7V4h6v3 M7 7l1 13h8l1-13", "r M10.5 10.5v6 M13.5 10.5v6"}},

    // plots
    {"selection", {"k M3 20h18", "b~ M4 20C9 20 9 5 12 5 15 5 15 20 20 20z", "b M4 20C9 20 9 5 12 5 15 5 15 20 20 20", "r M8.5 3v17 M15.5 3v17"}},
    {"angular", {"k M3 18h18", "b M3 18L19 6", "r P 3 18 11 0 37"}},
    {"horizontal", {"k M3 20h18 M3 12h18 M7 8l-4 4 4 4 M17 8l4 4-4 4", "r T 12 5.5 9 X"}},
    {"vertical", {"k M12 3v18 M8 7l4-4 4 4 M8 17l4 4 4-4", "r T 19 12 9 Y"}},
    {"energy", {"k M3 4v16h18", "b M5 17C9 17 10 7 13 7 16 7 16 17 20 17", "r T 18 6.5 9 E"}},
    {"chargestate", {"k M3 20h18", "b+ M5 14h2.6v6H5z M9 9h2.6v11H9z M13 6h2.6v14H13z M17 12h2.6v8H17z"}},
    {"brho", {"k M3 20h18", "b M4 18C9 18 10 10 13 10 16 10 16 18 20 18", "r T 8.5 4.5 8 Bρ"}},
    {"wedge", {"b~ M5 20V14L19 4v16z", "b M5 20V14L19 4v16z", "k M1.5 17H5 M19 17h3.5"}},
    {"plot", {"k M4 3v17h17", "b M6 17l4-6 4 3 6-9"}},
    {"plotoptions", {"k M4 3v17h9", "b M6 15l4-5 4 2 6-8", "r O 18.5 18 2.8", "r M18.5 13.5v1.7 M18.5 20.8v1.7 M14 18h1.7 M21.3 18H23"}},
    {"plot2d", {"k M4 3v17h17", "b+ O 9 15 1.6", "r+ O 13 11 1.6", "g+ O 17 7 1.6", "b+ O 10 8 1.2", "r+ O 17 15 1.2"}},
    {"montecarlo", {"k M4 4h16v16H4z", "r+ O 8.5 8.5 1.5 O 15.5 15.5 1.5 O 12 12 1.5 O 15.5 8.5 1.5 O 8.5 15.5 1.5"}},
    {"web", {"b O 12 12 9", "b M3 12h18 M12 3C7.5 8 7.5 16 12 21 16.5 16 16.5 8 12 3z"}},

    // tools of the plot window
    {"printhalf", {"k M5 2.5h14v19H5z", "b~ M7.5 5h9v7h-9z", "b M7.5 11l3-4 2.5 2.5 3.5-4"}},
    {"invertx", {"b M3 18h18 M6.5 14.5L3 18l3.5 3.5 M17.5 14.5L21 18l-3.5 3.5", "k T 12 8 13 X"}},
    {"axes", {"k M6 3v15h15 M3 6l3-3 3 3 M18 15l3 3-3 3", "b M11 13l6-6 M13 7h4v4"}},
    {"logscale", {"k M4 3v18h17 M4 6h2.5 M4 9h2.5 M4 14h2.5", "b T 14.5 11 11 Ln"}},
    {"methods", {"b M3 18C8 18 8 6 12 6 16 6 16 14 21 14", "r+ O 4 18 2 O 12 6 2 O 20 14 2"}},
    {"legend", {"k M3 5h18v14H3z M12.5 9.5H18 M12.5 14.5H18", "r M6 9.5h4", "b M6 14.5h4"}},
    {"statistics", {"b M3 20C9 20 9 7 12 7 15 7 15 20 21 20", "r M12 3v17 M8 14h8"}},
    {"circles", {"b+ O 8 9 5", "r O 16 16 4.5"}},
    {"identification", {"b~ M2 12C2 4 22 4 22 12 22 20 2 20 2 12z", "b M2 12C2 4 22 4 22 12 22 20 2 20 2 12z", "k T 12 12 9 Ca"}},
    {"swapaxes", {"k M4 3v17h17", "b M9 7C15 7 17 9 17 15 M12 4L9 7l3 3 M14 12l3 3 3-3"}},
    {"sigmas", {"r+ O 12 12 2.5", "g O 12 12 6", "b O 12 12 9.5"}},
    {"contour", {"r M4 9l7-5 9 4-2 11-11 1z", "k+ O 4 9 1.6 O 11 4 1.6 O 20 8 1.6 O 18 19 1.6 O 7 20 1.6", "b+ O 12 12 2"}},
    {"projection", {"k M3 21h18", "b M4 21C9 21 9 13 12 13 15 13 15 21 20 21", "r M12 2v7.5 M9 6.5l3 3 3-3"}},
    {"savespectrum", {"k M5 3h10l4 4v14H5z", "b+ M8 14h4v4H8z", "r+ M12 10h4v4h-4z", "g+ M8 6h4v4H8z"}},
    {"raypercent", {"k T 12 6.5 10 MC", "b T 12 17 13 %"}},
    {"gamma", {"b+ O 7 16 4.5", "r M11.5 12C11.5 8 16 12 16 8 16 4 20.5 8 20.5 3.5"}},
    {"zscale", {"r+ M4 3h8v6H4z", "g+ M4 9h8v6H4z", "b+ M4 15h8v6H4z", "k M18 4v16 M15 7l3-3 3 3 M15 17l3 3 3-3"}},
    {"sizedcells", {"r+ M3 3h9v9H3z", "y+ M15 4.5h6v6h-6z", "g+ M5 15h5v5H5z", "b+ M16.5 16h3v3h-3z"}},
    {"pen", {"y~ M4 20l1.5-5.5L16 4l4 4L9.5 18.5z", "k M4 20l1.5-5.5L16 4l4 4L9.5 18.5z M13.5 6.5l4 4"}},
    {"unzoom", {"k O 10 10 6.5 M15 15l6 6", "r M7.5 7.5l5 5 M12.5 7.5l-5 5"}},
    {"largertext", {"k T 8.5 13 17 A", "b M15.5 7.5h7 M19 4v7"}},
    {"smallertext", {"k T 9 14 13 A", "b M15 8h6.5"}},

    // blocks of the beam line
    {"slits", {"k+ M10 3h4v6h-4z M10 15h4v6h-4z", "b M2 12h20"}},
    {"calibration", {"k M3 4v16h18", "b M5 18L19 6", "r+ O 8 15.5 1.5 O 13 11 1.5 O 17.5 7.2 1.5"}},
    {"target", {"b~ M10 4h4v16h-4z", "b M10 4h4v16h-4z", "k M2 12h8", "r M14 12l7-4 M14 12h8 M14 12l7 4"}},
    {"stripper", {"b M12 3v18", "k M2 12h10", "r M12 12h10 M18 8l4 4-4 4"}},
    {"material", {"b~ M7 4h10v16H7z", "b M7 4h10v16H7z", "k M2 12h5 M17 12h5"}},
    {"faradaycup", {"k M2 12h8", "b M10 5h10v14H10 M10 5v3 M10 19v-3", "r+ O 15 12 1.8"}},
    {"dipole", {"b~ M3 8C10 8 15 13 15 20h6C21 10 14 3 3 3z", "b M3 8C10 8 15 13 15 20h6C21 10 14 3 3 3z", "r M3 5.5C12 5.5 18 11 18 20"}},
    {"electricdipole", {"b M4 5C12 5 18 10 19 19 M4 11C9 11 12.5 13.5 13 19", "r T 7.5 18 8 +", "r T 19 7 9 −"}},
    {"drift", {"k M2 12h18 M16 8l4 4-4 4"}},
    {"quadrupole", {"b~ M7 4h10v16H7z", "b M7 4C10 9 10 15 7 20h10C14 15 14 9 17 4z", "k M2 12h20"}},
    {"rotation", {"k O 12 12 2", "b P 12 12 8 30 300", "b M19.5 4v4.5H15"}},
    {"shift", {"k M3 17h7V7h11 M17 3l4 4-4 4"}},
    {"wien", {"b M4 4h16 M4 20h16", "k M2 15h20", "r T 12 9 9 E×B"}},
    {"gasfilled", {"b M3 9C10 9 14 13 14 20h7C21 10 14 3 3 3z", "b+ O 8 6 1 O 13 8.5 1 O 16.5 12 1 O 17.5 16.5 1"}},
    {"solenoid", {"b M6 5C2 8 2 16 6 19 M11 5C7 8 7 16 11 19 M16 5C12 8 12 16 16 19 M21 5C17 8 17 16 21 19", "k M1 12h22"}},
    {"rf", {"k M2 12h3 M19 12h3", "b M5 12C7 2 10 2 12 12 14 22 17 22 19 12"}},
    {"delay", {"k O 12 13 8 M12 8v5l3.5 2 M9 2.5h6"}},
    {"fit", {"k M3 20h18 M3 20V4", "r+ O 7 15 1.3 O 11 12 1.3 O 15 8.5 1.3 O 19 7 1.3", "b M5 17L20 5"}},

    {"kova", {"b+ M2 2h20v20H2z", "w M5.5 7C13 7 17 12 17 19 M5.5 11C10.5 11 13 14 13 19", "y+ O 7 9 2"}},
};

// ---------------------------------------------------------------- reading the paths

namespace {

// A cursor over one layer: each read starts at "at" and leaves it behind what was consumed, so the
// calls must come in the order of the numbers in the text.
struct Scanner {
    QByteArray text;
    int at = 0;
    void SkipBlanks()
    {
        while (at < text.size() && (text[at] == ' ' || text[at] == ',')) ++at;
    }
    // Tells whether the last letter goes on with more numbers. It moves the cursor over blanks
    // even when the answer is no.
    bool AtNumber()
    {
        SkipBlanks();
        return at < text.size() && std::strchr("0123456789.-", text[at]);
    }
    // The numbers of a path may follow each other without a blank: "-4.5.700" is no such case, "l-4-4" is.
    double Number()
    {
        SkipBlanks();
        int end = at + (text[at] == '-');
        // Set by the first decimal point; a second one ends the number, and so does a minus behind
        // the first place. "6.3.700-4.7" thus reads as 6.3, .700 and -4.7.
        bool point = false;
        while (end < text.size() && (std::isdigit(text[end]) || (text[end] == '.' && !std::exchange(point, true)))) ++end;
        // QByteArray expects a decimal point whatever the locale, and gives 0 for a lone minus.
        // Where AtNumber() said yes, the cursor moves on by at least one character.
        const double number = text.mid(at, end - at).toDouble();
        at = end;
        return number;
    }
    QPointF Point()
    {
        const double x = Number();
        return {x, Number()};
    }
};

// Builds the shape of one layer in units of the field. The outer loop takes a letter, the inner
// one repeats it as long as numbers follow: in "M17 8l4 4-4 4" the l draws to 21,12 and then to
// 17,16. A repeated M moves again, where SVG would draw lines.
QPainterPath ReadPath(const QByteArray& text)
{
    QPainterPath path;
    Scanner scan{text};
    for (scan.SkipBlanks(); scan.at < text.size(); scan.SkipBlanks()) {
        const char letter = text[scan.at++];
        do {
            // Renewed in each round: small letters count from where the previous piece ended,
            // capitals from 0,0. All points of one curve count from its start.
            const QPointF here = path.currentPosition(), from = std::islower(letter) ? here : QPointF();
            switch (std::toupper(letter)) {
                case 'M': path.moveTo(from + scan.Point()); break;
                case 'L': path.lineTo(from + scan.Point()); break;
                case 'H': path.lineTo(from.x() + scan.Number(), here.y()); break;
                case 'V': path.lineTo(here.x(), from.y() + scan.Number()); break;
                // Control points get names first because C++ leaves open in which order arguments
                // are evaluated, and each Point() moves the cursor.
                case 'Q': { const QPointF a = from + scan.Point(); path.quadTo(a, from + scan.Point()); break; }
                case 'C': {
                    const QPointF a = from + scan.Point(), b = from + scan.Point();
                    path.cubicTo(a, b, from + scan.Point());
                    break;
                }
                // Z reads no number, so a letter or the end of the text has to follow it: the
                // inner loop is left only when no number is waiting.
                case 'Z': path.closeSubpath(); break;
                case 'O': { const QPointF centre = scan.Point(); const double r = scan.Number(); path.addEllipse(centre, r, r); break; }
                case 'P': {
                    const QPointF centre = scan.Point();
                    const double r = scan.Number(), start = scan.Number();
                    // Qt wants the square around the circle. "P 3 18 11 0 37" gives the corner
                    // -8,7 and the side 22, so the arc starts at 14,18 and rises through 37
                    // degrees.
                    const QRectF circle(centre.x() - r, centre.y() - r, 2 * r, 2 * r);
                    // Without this move arcTo() would join the arc to the present point with a
                    // line.
                    path.arcMoveTo(circle, start);
                    path.arcTo(circle, start, scan.Number());
                    break;
                }
                // An unknown letter ends the reading; what was built before it is still drawn.
                default: return path;
            }
        } while (scan.AtNumber());
    }
    return path;
}

// Lets QIcon draw a table entry on demand. QIcon owns the engine and deletes it, but the layers
// are only referred to, by clones too: they must outlive every icon, as the static table does.
class DrawnIcon : public QIconEngine {
public:
    explicit DrawnIcon(const std::vector<const char*>& layers) : layers(layers) {}
    QIconEngine* clone() const override { return new DrawnIcon(layers); }
    QPixmap pixmap(const QSize& size, QIcon::Mode mode, QIcon::State state) override
    {
        QPixmap image(size);
        // A new QPixmap holds undefined pixels, and the background has to show through between the
        // layers.
        image.fill(Qt::transparent);
        QPainter painter(&image);
        paint(&painter, QRect({}, size), mode, state);
        return image;
    }
    void paint(QPainter* painter, const QRect& place, QIcon::Mode mode, QIcon::State) override
    {
        // Asked for at each painting, so a change of the desktop's colours reaches icons that were
        // made before it.
        const QPalette palette = QGuiApplication::palette();
        Draw(*painter, place, palette.color(mode == QIcon::Selected ? QPalette::HighlightedText : QPalette::ButtonText),
             mode == QIcon::Disabled);
    }
    // Fits the square field into the place by the shorter side and centres it: in 48 x 32 the
    // scale is 32 / 24 = 1.33, and 8 pixels stay free at the left and right. Later layers cover
    // earlier ones.
    void Draw(QPainter& painter, QRectF place, QColor text, bool grey) const
    {
        // Scale, opacity, font and pen change below, while callers go on with the same painter, as
        // TMyGlyphButton does for its text.
        painter.save();
        painter.setRenderHint(QPainter::Antialiasing);
        const double scale = std::min(place.width(), place.height()) / 24.0;
        // Qt applies the last of these steps to a point first: 12,12 goes to 0,0, is scaled there
        // and lands in the middle of the place.
        painter.translate(place.center());
        painter.scale(scale, scale);
        painter.translate(-12, -12);
        // Multiplies with the alpha of a layer: a "~" fill ends up at 0.35 x 0.25, about 0.09.
        if (grey) painter.setOpacity(0.35);
        for (const char* layer : layers) PaintLayer(painter, layer, text, grey);
        painter.restore();
    }

private:
    // Grey wins over every key, white included. Keys without a case, k among them, take the text
    // colour and so follow the palette or the caller's ink.
    static QColor Colour(char key, QColor text, bool grey)
    {
        if (grey) return text;
        // Light text implies a dark ground. 135 brightens by 35 percent, 100 changes nothing;
        // amber and white do without it.
        const int light = text.lightness() > 128 ? 135 : 100;    // on the grey buttons of a dark desktop
        switch (key) {
            case 'b': return QColor(47, 128, 213).lighter(light);
            case 'r': return QColor(222, 74, 62).lighter(light);
            case 'g': return QColor(46, 158, 92).lighter(light);
            case 'y': return {222, 150, 22};
            case 'w': return Qt::white;
            default: return text;
        }
    }
    // Draws one layer such as "b+ O 12 16 4": the colour comes first, a mark may follow directly,
    // the rest is a path or a text. The colour letter must not be missing, as reading goes on
    // behind it.
    static void PaintLayer(QPainter& painter, const char* layer, QColor textColour, bool grey)
    {
        QColor colour = Colour(*layer, textColour, grey);
        const char* shape = layer + 1;
        // ReadPath() knows no T. A layer with "T " in it is text alone, so a shape beside the text
        // needs its own layer.
        if (const char* text = std::strstr(shape, "T ")) {
            Scanner scan{text + 2};
            const QPointF centre = scan.Point();
            QFont font;
            // In units of the field, without fractions; the painter's scale turns 10 into 20
            // pixels in an icon of 48.
            font.setPixelSize(static_cast<int>(scan.Number()));
            font.setBold(true);
            painter.setFont(font);
            painter.setPen(colour);
            // The box has its middle on the given point, so AlignCenter centres the text there.
            // The + 1 drops the one blank behind the size: of "12 12 10 P4" just "P4" remains.
            painter.drawText(QRectF(centre.x() - 12, centre.y() - 12, 24, 24), Qt::AlignCenter,
                             QString::fromUtf8(scan.text.mid(scan.at + 1)));
            return;
        }
        const bool filled = *shape == '+' || *shape == '~';
        if (*shape == '~') colour.setAlphaF(0.25f);
        // "filled" counts as 1 here and steps over the mark; without one, ReadPath() skips the
        // blank itself. The pen's width below is in field units too: 1.7 becomes 3.4 pixels in an
        // icon of 48.
        const QPainterPath path = ReadPath(shape + filled);
        if (filled)
            painter.fillPath(path, colour);
        else
            painter.strokePath(path, QPen(colour, 1.7, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    }
    const std::vector<const char*>& layers;
};

}    // namespace

// Names are compared exactly, capitals included, and the first hit counts. An unknown name gives a
// null icon; a null pointer is not allowed, as strcmp() would read through it.
QIcon Icon(const char* name)
{
    for (const auto& [known, layers] : Drawings)
        if (!std::strcmp(known, name)) return QIcon(new DrawnIcon(layers));
    return {};
}

// Paints in the caller's colour instead of the palette's, with an engine that lives for this call
// alone. An unknown name draws nothing. The search goes on after a hit, so names in the table must
// be unique: a second entry would be painted over the first.
void DrawIcon(QPainter& painter, QRectF place, const char* name, QColor text, bool grey)
{
    for (const auto& [known, layers] : Drawings)
        if (!std::strcmp(known, name)) DrawnIcon(layers).Draw(painter, place, text, grey);
}

// The names come in the order of the table, so a new entry there shows up here by itself.
QStringList IconNames()
{
    QStringList names;
    for (const auto& drawing : Drawings) names << drawing.name;
    return names;
}
