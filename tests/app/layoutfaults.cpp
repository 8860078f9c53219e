/*
 * Finds texts and numbers that a window cuts off, controls that cover each other and figures that
 * are no numbers, and returns a line for each different fault. FindLayoutFaults has ForEachPage
 * turn the tab pages and runs the three checks on the visible widgets each time. The checks add to
 * one shared list, where a widget outside the pages turns up again with every page, so repeated
 * lines are removed at the end. The window has to be shown before, since hidden widgets are passed
 * over.
 */
#include "app/layoutfaults.h"

#include <QtWidgets>

namespace {

// Takes the first of these properties that is not empty, cut to 60 characters. A property that the
// widget lacks gives an empty text, so a widget without a caption is named by its class.
QString Caption(const QWidget& widget)
{
    for (const char* name : {"text", "title", "currentText"})
        if (const QString text = widget.property(name).toString(); !text.isEmpty())
            return '"' + text.simplified().left(60) + '"';
    return widget.metaObject()->className();
}

bool IsNumber(const QString& text)
{
    bool number = false;
    text.toDouble(&number);
    return number;
}

// The room that the present text of a control takes. Names and paths in cells may scroll, numbers may not.
QSize NeededSize(const QWidget& widget)
{
    // A label that wraps can always break its lines, so only its height at the present width
    // counts; the 0 keeps the width out of the check.
    if (auto* label = qobject_cast<const QLabel*>(&widget); label && !label->text().isEmpty())
        return label->wordWrap() ? QSize(0, label->heightForWidth(label->width())) : label->sizeHint();
    if (auto* button = qobject_cast<const QAbstractButton*>(&widget); button && !button->text().isEmpty())
        return button->sizeHint();
    if (auto* edit = qobject_cast<const QLineEdit*>(&widget); edit && IsNumber(edit->text()))
        return {edit->fontMetrics().horizontalAdvance(edit->text()) + 6, edit->fontMetrics().height()};
    if (auto* combo = qobject_cast<const QComboBox*>(&widget); combo && !combo->isEditable())
        return {combo->fontMetrics().horizontalAdvance(combo->currentText()) + 24, combo->fontMetrics().height()};
    // TextShowMnemonic keeps the ampersand of a shortcut from being measured as a letter.
    if (auto* group = qobject_cast<const QGroupBox*>(&widget))
        return {group->fontMetrics().size(Qt::TextShowMnemonic, group->title()).width(), 0};
    // An empty QSize is -1 x -1 and so never exceeds the widget.
    return {};
}

void CheckTable(const QAbstractItemView& table, const QHeaderView& header, QStringList& faults)
{
    const QAbstractItemModel& model = *table.model();
    for (int column = 0; column < header.count(); ++column) {
        if (header.isSectionHidden(column)) continue;
        const int room = header.sectionSize(column);
        const QString title = model.headerData(column, Qt::Horizontal).toString();
        // size() measures the widest line of a title with line breaks. If the header is hidden,
        // the numbers below are still checked.
        if (header.isVisible() && header.fontMetrics().size(0, title).width() + 4 > room)
            faults << "cut column title \"" + title + '"';
        // Looks at the first 100 rows at most, in a tree only at those of the top level, and
        // reports one cut number for each column.
        for (int row = 0; row < std::min(model.rowCount(), 100); ++row)
            if (const QString text = model.index(row, column).data().toString();
                IsNumber(text) && table.fontMetrics().horizontalAdvance(text) + 4 > room) {
                faults << "cut number " + text + " in column \"" + title + '"';
                break;
            }
    }
}

void CheckRoom(const QWidget& widget, QStringList& faults)
{
    const QSize needed = NeededSize(widget);
    // One pixel too few is let pass: a text of 101 fits into 100, one of 102 does not.
    if (needed.width() > widget.width() + 1 || needed.height() > widget.height() + 1)
        faults << QString("cut %1: %2 x %3 of %4 x %5").arg(Caption(widget)).arg(widget.width()).arg(widget.height())
                      .arg(needed.width()).arg(needed.height());
    if (auto* tree = qobject_cast<const QTreeView*>(&widget)) CheckTable(*tree, *tree->header(), faults);
    if (auto* grid = qobject_cast<const QTableView*>(&widget)) CheckTable(*grid, *grid->horizontalHeader(), faults);
}

void CheckOverlaps(const QWidget& parent, QStringList& faults)
{
    if (!parent.layout()) return;    // what Qt's own controls are made of may overlap
    QList<QWidget*> children = parent.findChildren<QWidget*>(Qt::FindDirectChildrenOnly);
    // Siblings share one coordinate system; a child that is a window of its own is placed on the
    // screen and cannot be compared with them.
    children.removeIf([](const QWidget* child) { return child->isWindow() || !child->isVisible(); });
    for (int i = 0; i < children.size(); ++i)
        for (int k = 0; k < i; ++k)
            if (children[i]->geometry().intersects(children[k]->geometry()))
                faults << Caption(*children[i]) + " covers " + Caption(*children[k]);
}

void CheckFigures(const QWidget& widget, QStringList& faults)
{
    // The word boundaries let "information" pass, while "inf" alone or a run of twenty digits is a
    // fault.
    static const QRegularExpression noNumber(R"(\b(nan|inf)\b|\d{20})");
    if (noNumber.match(widget.property("text").toString()).hasMatch()) faults << "no number: " + Caption(widget);
}

}  // namespace

// Looks at the window as it stands, then at each other page, and turns back to the first. Tab
// widgets are turned one after another and not in all combinations: three and two pages give 1 + 2
// + 1 = 4 looks. Their signals are blocked meanwhile, so that nothing connected to them takes this
// for a choice of the user.
void ForEachPage(QWidget& window, const std::function<void()>& look)
{
    look();
    for (QTabWidget* pages : window.findChildren<QTabWidget*>()) {
        if (pages->window() != &window || !pages->isVisible()) continue;
        const QSignalBlocker silent(pages);
        const int first = pages->currentIndex();
        for (int page = 0; page < pages->count(); ++page)
            if (page != first) pages->setCurrentIndex(page), look();
        pages->setCurrentIndex(first);
    }
}

std::vector<std::string> FindLayoutFaults(QWidget& window)
{
    QStringList faults;
    ForEachPage(window, [&] {
        // A new text asks for room from one frame to the next outer one.
        for (int depth = 0; depth < 8; ++depth) QCoreApplication::sendPostedEvents(nullptr, QEvent::LayoutRequest);
        for (const QWidget* widget : QList<QWidget*>{&window} + window.findChildren<QWidget*>()) {
            // findChildren() also gives the contents of dialogs that belong to this window; those
            // are left out here.
            if (widget->window() != &window || !widget->isVisible()) continue;
            CheckRoom(*widget, faults);
            CheckOverlaps(*widget, faults);
            CheckFigures(*widget, faults);
        }
    });
    faults.removeDuplicates();
    std::vector<std::string> lines;
    for (const QString& fault : faults) lines.push_back((window.windowTitle() + ": " + fault).toStdString());
    return lines;
}
