#include "windows/commentsdlg.h"

#include <QtWidgets>

namespace {

// Enter closes the dialog as everywhere; a new line takes Ctrl, where the comment may have several.
struct CommentPage : QPlainTextEdit {
    explicit CommentPage(bool hasLines) : hasLines(hasLines) { setTabChangesFocus(true); }

    void keyPressEvent(QKeyEvent* event) override
    {
        const bool enter = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
        if (enter && hasLines && event->modifiers() & Qt::ControlModifier)
            insertPlainText("\n");
        else if (enter)
            event->ignore();
        else
            QPlainTextEdit::keyPressEvent(event);
    }

    QSize sizeHint() const override
    {
        return {70 * fontMetrics().averageCharWidth(), (hasLines ? 11 : 7) * fontMetrics().height()};
    }

    const bool hasLines;
};

}    // namespace

TCommentsDlg::TCommentsDlg(Host host, std::string& text, Form form) : Dialog(host, "Comments")
{
    // One line may be some sentences long, so it is shown folded.
    QPlainTextEdit* const page = Add(Comment, new CommentPage(form == LongText));
    QList<Row> rows = {{page}};
    if (form == LongText) rows << Row{"<Ctrl><Enter> to begin a new line"};
    Arrange(rows);
    SetText(Cancel, "Quit");
    SetText(Comment, text);
    page->moveCursor(QTextCursor::End);
    if (text == "***") page->selectAll();    // stands for no comment
    Store([=, &text] {
        constexpr int LongestLine = 999;
        const QString typed = page->toPlainText();
        text = (form == LongText ? typed : typed.left(LongestLine).replace('\n', ' ')).toStdString();
    });
}
