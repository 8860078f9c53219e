#pragma once

#include "ui/dialog.h"

// Edits a comment in place: a line, or with LongText several (Ctrl+Enter begins a new one).
class TCommentsDlg : public Dialog {
public:
    enum { Comment = 1012 };
    enum Form { OneLine, LongText };
    TCommentsDlg(Host host, std::string& text, Form form = OneLine);
};
