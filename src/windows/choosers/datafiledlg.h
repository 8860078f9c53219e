#pragma once

#include "ui/dialog.h"

// Base of the dialogs that choose, show and clear the file from which something takes its data. What they are opened for
// learns of the choice on OK only.
class DataFileDialog : public Dialog {
public:
    enum { OpenFile = 17481, ViewFile = 17482, FileName = 17483, RowCount = 17486, Clear = 17495 };

protected:
    // The name may be relative to the folder; "" for none.
    DataFileDialog(Host host, const std::string& title, const char* filter, const std::string& folder,
                   const std::string& name);

    QLayout* FileButtons();
    // The buttons, the name with what is known of the file, and the format of such files.
    void ArrangeWith(const QList<Row>& facts, const char* note);
    void Refresh();
    void CmOpenFile();
    std::string AskSaveName();            // "": cancelled
    std::string GetStoredName() const;    // relative to the folder where it lies inside

    virtual void Take(const std::string& file) = 0;    // the user's choice, "" for none; sets the path if it is of use
    virtual void ShowFacts() = 0;

    std::string path;    // "" for none
    const char* absent = "--- absent ---";

private:
    const char* const filter;
    const std::string folder;
};
