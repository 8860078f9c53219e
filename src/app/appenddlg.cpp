#include "app/appenddlg.h"

#include "beamline/block_compound.h"

#include <QtWidgets>

TAppendDlg::TAppendDlg(Host host, BLOCK*& after) : Dialog(host, "Append blocks from a file")
{
    std::vector<BLOCK*> blocks;
    std::vector<std::string> names;
    for (BLOCK* b = &Blocks().Stripper(); b; b = b->GetNext()) {
        blocks.push_back(b);
        names.push_back(b->GetName());
    }
    Arrange({{"Insert the blocks of the file after"}, {ListBox(Place, names)}});
    Choose(Place, static_cast<int>(blocks.size()) - 1);
    OnDoubleClick(Place, [this] { accept(); });
    Require([this] { return Chosen(Place) >= 0; });
    Store([this, blocks, &after] { after = blocks[Chosen(Place)]; });
}
