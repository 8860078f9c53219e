#include "app/debuginformation.h"

#include "beamline/blocks/block_compound.h"
#include "platform/text.h"

static constexpr char Columns[] =
    "|  Block name  |sPd(MeVc)|sPu(MeVc)| sX(mm)| sY(mm)| P-min | P-max | x-min | x-max | y-min | y-max |   dX/dP  |   dY/dP  "
    "|-deltaX(P)|+deltaX(P)|-deltaY(P)|+deltaY(P)|";

static std::string MakeRow(const BLOCK& block)
{
    constexpr size_t nameWidth = 14;
    std::string name = "  " + block.GetName().substr(0, nameWidth - 2);
    name.resize(nameWidth, ' ');
    const MomentumCorrelation& c = block.correlation;
    const BLOCK_Component &x = block.planes[0], &y = block.planes[1];
    return "|" + name
         + Format("|%8.2f |%8.2f |%6.2f |%6.2f |%6.0f |%6.0f |%6.1f |%6.1f |%6.2f |%6.2f |%9.2e |%9.2e |%9.2f |%9.2f |%9.2f |%9.2f |",
                  block.momentumWidth.low, block.momentumWidth.high, x.positionWidth_mm, y.positionWidth_mm, c.firstP, c.lastP,
                  c.firstX, c.lastX, c.firstY, c.lastY, c.dXdP, c.dYdP, x.range.low, x.range.high, y.range.low, y.range.high);
}

std::vector<std::string> MakeDebugInformation()
{
    const std::string rule(sizeof Columns - 1, '-');
    std::string gap = Columns;
    for (char& c : gap)
        if (c != '|') c = ' ';
    std::vector<std::string> rows = {" Debug distribution characteristics", "  (the data are shown after blocks)", " ",
                                     rule, gap, Columns, gap, rule};
    for (const BLOCK* block = &Blocks().Stripper(); block; block = block->GetNextEnabled()) {
        rows.push_back(gap);
        rows.push_back(MakeRow(*block));
    }
    rows.push_back(gap);
    rows.push_back(rule);
    return rows;
}
