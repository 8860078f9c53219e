#pragma once

#include "beamline/block.h"
#include "ui/commands.h"
#include "ui/picture.h"

#include <string>
#include <vector>

class QCheckBox;
class TMyGlyphButton;

// What the pane of a block says about its settings and slits.
struct BlockSummary {
    struct Line {
        std::string label, value, unit;
    };
    enum Form {
        Heading,    // the label of the first line stands above value and unit of the second
        Table,      // label, value and unit in every line
        Sentences   // labels alone
    };
    struct Slit {
        char plane;    // 'H', 'V'
        std::string left, right;
    };
    Form form = Heading;
    std::vector<Line> lines;
    std::vector<Slit> slits;

    explicit BlockSummary(const BLOCK& block);
};

// One block of the line: a button with its name that opens its dialog, its main settings and its slits. A click on the
// slits, or with the right button, opens "Acceptances & Slits". The pane of a Faraday cup switches the cup.
class TShowBlock : public Picture {
public:
    TShowBlock(Host host, BLOCK& block, bool behindCup);    // behind a Faraday cup all is grey

    bool IsFor(const BLOCK& other, bool otherBehindCup) const
    {
        return &block == &other && kind == other.GetKind() && behindCup == otherBehindCup;
    }
    void ShowBlock();    // as it is now
    const BlockSummary& GetSummary() const { return summary; }
    QRectF GetSlitPlace() const { return MeasureSlits(); }
    QSize sizeHint() const override;
    QSize minimumSizeHint() const override { return sizeHint(); }
    void Paint(QPainter& painter, QRectF area) const override;

    BLOCK& block;
    TMyGlyphButton* button;       // with its name
    QCheckBox* cupSwitch = nullptr;

private:
    void Open(bool slits);
    void LayOut();
    QRectF MeasureSlits() const;
    void PaintSettings(QPainter& painter, QRectF place) const;
    void PaintSlits(QPainter& painter) const;

    void resizeEvent(QResizeEvent*) override { LayOut(); }
    void changeEvent(QEvent*) override;
    void mouseMoveEvent(QMouseEvent*) override;
    void mousePressEvent(QMouseEvent*) override;

    Host host;
    // Painting reads these alone: in the middle of an edit the block may be gone.
    const BlockKind kind;
    const bool behindCup, optical;
    BlockSummary summary;
    QColor ground, headingColour;
    int headingFont = 2;
    bool usable = true;    // enabled
};
