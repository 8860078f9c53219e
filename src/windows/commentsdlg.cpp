#include "windows/commentsdlg.h"

#include <QtWidgets>

static constexpr int Longest = 999;

// Enter closes the dialog as everywhere; a new line takes Ctrl.
struct CommentPage : QPlainTextEdit {
    void keyPressEvent(QKeyEvent* event) override
    {
        const bool enter = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
        if (enter && event->modifiers() & Qt::ControlModifier)
            insertPlainText("\n");
        else if (enter)
            event->ignore();
        else
            QPlainTextEdit::keyPressEvent(event);
    }
};

TCommentsDlg::TCommentsDlg(Host host, std::string& text, Form form) : Dialog(host, "Comments")
{
    const int width = 60 * fontMetrics().averageCharWidth();
    if (form == OneLine) {
        Edit(Comment, Anything, Longest)->setMinimumWidth(width);
        Arrange({{Control(Comment)}});
    } else {
        Add(Comment, new CommentPage)->setMinimumSize(width, 10 * fontMetrics().height());
        Arrange({{Control(Comment)}, {"<Ctrl><Enter> to begin a new line"}});
    }
    SetText(Comment, text);
    Store([this, &text] { text = Text(Comment); });
}
