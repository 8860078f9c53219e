#include "app/appenddlg.h"

#include "beamline/blocks/block_compound.h"

#include <QtWidgets>

TAppendDlg::TAppendDlg(Host host, const std::vector<std::string>& offered, DocumentCommands::Appended& choice)
    : Dialog(host, "Append blocks from a file")
{
    std::vector<BLOCK*> blocks;
    std::vector<std::string> names;
    for (BLOCK* b = &Blocks().Stripper(); b; b = b->GetNext()) {
        blocks.push_back(b);
        names.push_back(b->GetName());
    }
    QListWidget* wanted = ListBox(Wanted, offered);
    for (int i = 0; i < wanted->count(); ++i) wanted->item(i)->setCheckState(Qt::Checked);
    Arrange({{"Blocks of the file", "Insert them after"}, {wanted, ListBox(Place, names)}});
    Choose(Place, static_cast<int>(blocks.size()) - 1);
    OnDoubleClick(Place, [this] { accept(); });
    Require([this] { return Chosen(Place) >= 0; });
    Store([this, blocks, wanted, &choice] {
        choice.after = blocks[Chosen(Place)];
        for (int i = 0; i < wanted->count(); ++i) choice.wanted.push_back(wanted->item(i)->checkState() == Qt::Checked);
    });
}
