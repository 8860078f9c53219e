#include "ui/manual.h"

#include "platform/files.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "ui/icons.h"
#include "ui/windowtools.h"

#include <QtWidgets>

static std::string ManualFolder() { return Paths().programDir + "manual/"; }

std::string FindManualPlace(const std::string& page)
{
    const int number = page.starts_with("help/") ? ReadInteger(page.substr(5)).value_or(-1) : -1;
    const QString name = QString::fromStdString(page);
    const std::string table = ReadTextFile(ManualFolder() + "links.tsv").value_or("");
    // A line is a place and what leads there: names, numbers and ranges of numbers.
    for (LineReader lines(table); lines.Next();) {
        if (lines.line.starts_with('#')) continue;
        const QStringList words = QString::fromStdString(lines.line).simplified().split(' ');
        for (const QString& word : words.mid(1)) {
            bool isNumber = false;
            const int first = word.section('-', 0, 0).toInt(&isNumber), last = word.section('-', -1).toInt();
            if (isNumber ? number >= first && number <= last : word == name) return words[0].toStdString();
        }
    }
    return "";
}

QString HeadingAnchor(const QString& heading)
{
    return heading.toLower().remove(QRegularExpression("[^a-z0-9 -]")).replace(' ', '-');
}

ManualWindow* ManualWindow::Open(const QString& place)
{
    // Above the main window, which would cover it at the next click on a dialog.
    QWidget* owner = QApplication::activeModalWidget();
    if (!owner)
        for (QWidget* above = QApplication::activeWindow(); above; above = above->parentWidget()) owner = above;
    ManualWindow* window = nullptr;
    for (QWidget* other : QApplication::topLevelWidgets())
        if (auto* manual = dynamic_cast<ManualWindow*>(other); manual && manual->isVisible() && manual->parentWidget() == owner)
            window = manual;
    if (!window) window = new ManualWindow(owner);
    window->show();
    window->GoTo(place);
    window->raise();
    window->activateWindow();
    return window;
}

ManualWindow::ManualWindow(QWidget* parent) : QDialog(parent), text(new QTextBrowser)
{
    setAttribute(Qt::WA_DeleteOnClose);
    setAttribute(Qt::WA_QuitOnClose, false);
    setWindowTitle("KOVA++ manual");
    text->setOpenLinks(false);
    text->setSearchPaths({QString::fromStdString(ManualFolder())});
    text->document()->setDocumentMargin(fontMetrics().height());

    auto* buttons = new QDialogButtonBox(QDialogButtonBox::Close);
    QPushButton* back = buttons->addButton("Back", QDialogButtonBox::ResetRole);
    QPushButton* contents = buttons->addButton("Contents", QDialogButtonBox::ResetRole);
    back->setIcon(Icon("left"));
    contents->setIcon(Icon("text"));
    auto* rows = new QVBoxLayout(this);
    rows->addWidget(text);
    rows->addWidget(buttons);
    NoDefaultButton(this);
    resize(QSize(56 * fontMetrics().height(), 50 * fontMetrics().height()).boundedTo(screen()->availableSize() * 0.9));

    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
    connect(contents, &QPushButton::clicked, this, [this] { GoTo("index.md"); });
    connect(back, &QPushButton::clicked, this, [this] {
        if (history.size() < 2) return;
        history.removeLast();
        GoTo(history.takeLast());
    });
    connect(text, &QTextBrowser::anchorClicked, this, [this](const QUrl& link) {
        GoTo((link.path().isEmpty() ? history.last().section('#', 0, 0) : "") + link.toString());
    });
}

// A modal dialog locks all windows but those that belong to it, so the manual joins the one on top. A message that came while
// the manual was being read belongs to the manual, and two windows that own each other hang the program.
bool ManualWindow::event(QEvent* event)
{
    QWindow* const top = QGuiApplication::modalWindow();
    if (event->type() == QEvent::WindowBlocked && top && !windowHandle()->isAncestorOf(top))
        windowHandle()->setTransientParent(top);
    return QDialog::event(event);
}

void ManualWindow::GoTo(const QString& place)
{
    const std::string path = ManualFolder() + place.section('#', 0, 0).toStdString();
    history << place;
    text->setMarkdown(QString::fromStdString(ReadTextFile(path).value_or("This page of the manual is missing: `" + path + "`")));
    Typeset();
    for (QTextBlock block = text->document()->begin(); block.isValid(); block = block.next())
        if (block.blockFormat().headingLevel() > 1 && HeadingAnchor(block.text()) == place.section('#', 1)) {
            QTextDocument* const page = text->document();
            const double height = page->size().height();    // lays the whole page out, so that it can be scrolled
            const double top = page->documentLayout()->blockBoundingRect(block).top();
            // A late section stands on top as well, with room under the text.
            if (const double missing = top + text->viewport()->height() - height; missing > 0) {
                QTextFrameFormat format = page->rootFrame()->frameFormat();
                format.setBottomMargin(format.bottomMargin() + missing);
                page->rootFrame()->setFrameFormat(format);
                page->size();
            }
            text->verticalScrollBar()->setValue(int(top));
            break;
        }
}

// Air around headings and in tables, and no picture wider than the window.
void ManualWindow::Typeset()
{
    QTextDocument* const page = text->document();
    const int line = fontMetrics().height();
    for (QTextBlock block = page->begin(); block.isValid(); block = block.next()) {
        QTextCursor cursor(block);
        if (QTextBlockFormat format = block.blockFormat(); format.headingLevel() > 0) {
            format.setTopMargin(line);
            format.setBottomMargin(line / 2);
            cursor.setBlockFormat(format);
        }
        for (const QTextLayout::FormatRange& part : block.textFormats()) {
            if (!part.format.isImageFormat()) continue;
            QTextImageFormat picture = part.format.toImageFormat();
            const QImage image(QString::fromStdString(ManualFolder()) + picture.name());
            const int room = text->viewport()->width() - 4 * line;
            if (image.width() > room)
                page->addResource(QTextDocument::ImageResource, picture.name(), image.scaledToWidth(room, Qt::SmoothTransformation));
        }
    }
    for (QTextFrame* frame : page->rootFrame()->childFrames())
        if (auto* table = qobject_cast<QTextTable*>(frame)) {
            QTextTableFormat format = table->format();
            format.setCellPadding(line / 4);
            format.setCellSpacing(0);
            format.setBorderCollapse(true);
            table->setFormat(format);
        }
    page->markContentsDirty(0, page->characterCount());
}
