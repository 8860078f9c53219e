#pragma once

#include "beamline/block.h"
#include "beamline/targetnames.h"
#include "ui/dialog.h"

// Base of the dialogs that show blocks of the line in a table and the selected one in detail. Blocks are changed at
// once and nothing is taken back. Maps, charge sections and names follow every change; the rest of the program follows
// before a block's own dialog opens, and at the end.
class TBlockListDlg : public Dialog {
public:
    enum {
        KindName = 105, Name = 106, Length = 107, ExitPosition = 110, Charge = 113, ChargeLabel = 114, EditButton = 142,
        List = 150, AutoName = 154
    };
    BLOCK* GetSelected() const;    // null when the list is empty
    std::string GetCell(int row, int column) const;
    void done(int result) override;

protected:
    struct Column {
        const char* title;
        int share;    // of the free width
        bool centred;
    };
    TBlockListDlg(Host host, const std::string& title, std::vector<Column> columns);

    virtual std::vector<BLOCK*> FindBlocks() const = 0;
    virtual std::vector<std::string> DescribeBlock(BLOCK& block) const = 0;    // a text for each column
    virtual void ShowSelectedBlock(BLOCK* block) = 0;
    virtual bool HasDialog(BlockKind) const { return true; }

    QWidget* BlockTable(int visibleRows);
    void ArrangeList(QLayout* all, QDialogButtonBox::StandardButtons buttons);    // the table grows with the window
    void FillBlockList(int row);    // and selects this one, or the last
    void ShowRows();                // the same blocks as they are now
    void ShowSelection() { ShowSelectedBlock(GetSelected()); }

    // The cells for name, length and Z - Q of the selected block.
    QList<Row> BlockRows(const char* autoName, const char* lengthFormat);
    void ShowBlockRows(BLOCK* block);
    virtual void ShowPositions(const BLOCK& block) = 0;

    void FollowChange();    // of any block, or of their order
    void RefreshProgram();
    void RunBlockDialog(const std::function<bool(BLOCK&)>& run);    // for the selected block
    void EditSelectedBlock();

    static std::string GetRowLabel(const BLOCK& block);

    bool refreshPending = false;

private:
    void ApplyAutoName(BLOCK& block);
    void FitColumns();
    bool eventFilter(QObject* receiver, QEvent* event) override;

    const std::vector<Column> columns;
    QTreeWidget* table = nullptr;
    std::vector<BLOCK*> blocks;    // of the rows
    std::vector<int> needed;       // widths of the columns
    const char* lengthFormat = "";
    TargetNames targetNames;
};
