#include "dialogs/optics/design/blocklistdlg.h"

#include "beamline/blocks/block_drift.h"
#include "beamline/optics/lineoptics.h"
#include "experiment/savable.h"
#include "nucdata/reglage.h"
#include "platform/options.h"
#include "ui/icons.h"
#include "ui/windowtools.h"
#include "windows/blockdialogs.h"

#include <QtWidgets>
#include <numeric>

TBlockListDlg::TBlockListDlg(Host host, const std::string& title, std::vector<Column> columns)
    : Dialog(host, title), columns(std::move(columns))
{}

void TBlockListDlg::done(int result)
{
    Dialog::done(result);
    RefreshProgram();
}

// ---------------------------------------------------------------- the table

QWidget* TBlockListDlg::BlockTable(int visibleRows)
{
    std::vector<std::string> titles;
    for (const Column& column : columns) titles.push_back(column.title);
    table = Table(List, titles);
    QPalette colours = table->palette();
    colours.setColor(QPalette::Text, QColor(50, 0, 100));
    colours.setColor(QPalette::Base, QColor(220, 230, 249));
    colours.setColor(QPalette::HighlightedText, QColor(50, 0, 100));
    colours.setColor(QPalette::Highlight, QColor(255, 226, 150));    // the blue of the icons stays visible
    table->setPalette(colours);
    const int side = fontMetrics().height() + 3;
    table->setIconSize({side, side});
    table->setMinimumHeight((visibleRows + 2) * side);
    table->header()->setStretchLastSection(false);
    table->header()->setSectionsMovable(false);
    table->header()->setMinimumSectionSize(side);
    for (size_t i = 0; i < columns.size(); ++i)
        if (columns[i].centred) table->headerItem()->setTextAlignment(int(i), Qt::AlignCenter);
    table->viewport()->installEventFilter(this);
    On(List, &TBlockListDlg::ShowSelection);
    OnDoubleClick(List, [this] { EditSelectedBlock(); });
    return table;
}

void TBlockListDlg::ArrangeList(QLayout* all, QDialogButtonBox::StandardButtons buttons)
{
    auto* sheet = new QWidget;
    sheet->setLayout(all);
    sheet->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
    all->setContentsMargins({});
    Arrange({{sheet}}, buttons);
    table->setFocus();
}

BLOCK* TBlockListDlg::GetSelected() const
{
    const int row = Chosen(List);
    return row >= 0 && row < int(blocks.size()) ? blocks[row] : nullptr;
}

std::string TBlockListDlg::GetCell(int row, int column) const
{
    return table->topLevelItem(row)->text(column).toStdString();
}

void TBlockListDlg::FillBlockList(int row)
{
    blocks = FindBlocks();
    const int count = int(blocks.size());
    {
        const QSignalBlocker silent(table);
        while (table->topLevelItemCount() > count) delete table->topLevelItem(count);
        while (table->topLevelItemCount() < count) {
            auto* item = new QTreeWidgetItem;
            for (size_t i = 0; i < columns.size(); ++i)
                if (columns[i].centred) item->setTextAlignment(int(i), Qt::AlignCenter);
            table->addTopLevelItem(item);
        }
    }
    ShowRows();
    Choose(List, std::min(row, count - 1));
    table->scrollToItem(table->currentItem());
    ShowSelection();
}

// In the colours of the table, whatever the theme, and the same in the selected row.
static QIcon RowIcon(const QTreeWidget& table, const char* name)
{
    QPixmap picture(table.iconSize() * table.devicePixelRatioF());
    picture.fill(Qt::transparent);
    {
        QPainter painter(&picture);
        DrawIcon(painter, picture.rect(), name, table.palette().color(QPalette::Text));
    }
    QIcon icon(picture);
    icon.addPixmap(picture, QIcon::Selected);
    return icon;
}

void TBlockListDlg::ShowRows()
{
    const QFontMetrics metrics = table->fontMetrics();
    const int margin = metrics.horizontalAdvance("nn");
    const std::vector<int> before = needed;
    const bool first = needed.empty();
    for (int i = 0; first && i < int(columns.size()); ++i) needed.push_back(table->header()->sectionSizeHint(i));

    std::map<QString, int> widths;    // most texts come again and again
    for (int row = 0; row < int(blocks.size()); ++row) {
        QTreeWidgetItem& item = *table->topLevelItem(row);
        const char* icon = BlockIcon(*blocks[row]);
        if (item.data(0, Qt::UserRole).toByteArray() != icon) {
            item.setData(0, Qt::UserRole, QByteArray(icon));
            item.setIcon(0, RowIcon(*table, icon));
        }
        const std::vector<std::string> texts = DescribeBlock(*blocks[row]);
        for (int i = 0; i < int(texts.size()); ++i) {
            const QString text = QString::fromStdString(texts[i]);
            if (text == item.text(i)) continue;
            item.setText(i, text);
            int& width = widths[text];
            if (!width) width = std::min(metrics.horizontalAdvance(text), 20 * margin) + margin;
            needed[i] = std::max(needed[i], width + (i ? 0 : table->iconSize().width() + margin / 2));
        }
    }
    if (first) {
        const int around = 2 * table->frameWidth() + style()->pixelMetric(QStyle::PM_ScrollBarExtent) + 2 * margin;
        const int whole = std::accumulate(needed.begin(), needed.end(), around);
        table->setMinimumWidth(std::min(whole, screen()->availableSize().width() - 80));
    }
    if (needed != before) FitColumns();
}

// Each column as wide as its texts; what is left is shared out.
void TBlockListDlg::FitColumns()
{
    const int free = std::max(table->viewport()->width() - std::accumulate(needed.begin(), needed.end(), 0), 0);
    int shares = 0;
    for (const Column& column : columns) shares += column.share;
    for (size_t i = 0; i < needed.size(); ++i)
        table->setColumnWidth(int(i), needed[i] + free * columns[i].share / shares);
}

bool TBlockListDlg::eventFilter(QObject* receiver, QEvent* event)
{
    if (event->type() == QEvent::Resize && receiver == table->viewport()) FitColumns();
    return Dialog::eventFilter(receiver, event);
}

std::string TBlockListDlg::GetRowLabel(const BLOCK& block)
{
    static const char* const drifts[] = {"beamline", "drift", "<Quad>", "<eQuad>"};
    switch (block.GetKind()) {
        case BlockKind::Dipole: return "= Dipole";
        case BlockKind::ElecDip: return "=ElecDip";
        case BlockKind::Wien: return "> Wien";
        case BlockKind::Drift:
            return block.GetLength() == 0 ? "_slits_" : drifts[int(static_cast<const BLOCK_Drift&>(block).GetMode())];
        default: return block.GetKindName();
    }
}

// ---------------------------------------------------------------- the selected block

QList<Row> TBlockListDlg::BlockRows(const char* autoName, const char* format)
{
    lengthFormat = format;
    QList<Row> rows = {{"Block name =", Edit(Name, Anything, 99), CheckBox(AutoName, autoName)},
                             {"Block Length [m]", Edit(Length, Positive, 14), Gap()},
                             {"Length after this block [m]", Label(ExitPosition)},
                             {Label(ChargeLabel, "Charge State (Z-Q) = "), Edit(Charge, Digits, 3)}};
    for (int id : {ChargeLabel, Charge}) KeepPlaceWhenHidden(Control(id));
    const auto onChange = [this](int id, std::function<void(BLOCK&)> change) {
        On(id, [=, this] {
            BLOCK* block = GetSelected();
            if (!block) return;
            change(*block);
            FollowChange();
            ShowRows();
            ShowPositions(*block);
        });
    };
    onChange(Name, [this](BLOCK& block) { block.SetName(Text(Name)); });
    onChange(AutoName, [this](BLOCK& block) { ApplyAutoName(block); });
    onChange(Length, [this](BLOCK& block) {
        if (Number(Length) <= LongestBlock_m) block.SetLength(Number(Length));
    });
    onChange(Charge, [this](BLOCK& block) {
        const int electrons = std::min(int(Number(Charge)), SettingFragment().GetZ() - 1);
        static_cast<BLOCK_Optic&>(block).SetZmQ(electrons);
        if (electrons != Number(Charge)) SetText(Charge, std::to_string(electrons));
    });
    Require([this] { return Number(Length) <= LongestBlock_m; });
    Require([this] { return Control(Charge)->isHidden() || !Text(Charge).empty(); });
    return rows;
}

void TBlockListDlg::ApplyAutoName(BLOCK& block)
{
    block.SetName(IsChecked(AutoName) ? "" : Text(Name));
    SetText(Name, block.GetName());
    SetReadOnly(Name, IsChecked(AutoName));
}

void TBlockListDlg::ShowBlockRows(BLOCK* block)
{
    const auto* optic = block && block->IsOptical() ? static_cast<const BLOCK_Optic*>(block) : nullptr;
    const bool tuned = block && block->IsTuned();
    for (int id : {Name, AutoName, Length}) Enable(id, block);
    for (int id : {ChargeLabel, Charge}) Show(id, tuned);
    if (!block) return;

    SetText(KindName, block->GetKindLongName());
    SetText(Name, block->GetName());
    Check(AutoName, !block->IsNameGiven());
    SetReadOnly(Name, !block->IsNameGiven());
    SetNumber(Length, lengthFormat, block->GetLength());
    SetReadOnly(Length, !optic || !optic->HasOwnOptics());
    if (tuned) SetText(Charge, std::to_string(optic->GetZmQ()));
    SetReadOnly(Charge, !Options().chargeStatesOn);
    ShowPositions(*block);
}

// ---------------------------------------------------------------- changes

void TBlockListDlg::FollowChange()
{
    targetNames.Follow();
    AssignChargeSections();
    SettingFragment().SetChargesFromStrippers();
    RecalculateOptics();
    refreshPending = true;
}

void TBlockListDlg::RefreshProgram()
{
    if (std::exchange(refreshPending, false)) commands.Run(RefreshAll);
}

void TBlockListDlg::RunBlockDialog(const std::function<bool(BLOCK&)>& run)
{
    BLOCK* block = GetSelected();
    if (!block) return;
    RefreshProgram();
    if (run(*block)) FollowChange();
    targetNames.Follow();    // a name may stay after Cancel
    FillBlockList(Chosen(List));
    table->setFocus();
}

void TBlockListDlg::EditSelectedBlock()
{
    if (GetSelected() && HasDialog(GetSelected()->GetKind()))
        RunBlockDialog([this](BLOCK& block) { return EditBlock(Here(), block); });
}
