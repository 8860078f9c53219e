#pragma once

#include "ui/dialog.h"

// Base of the dialogs that choose, show and clear a table in the folder "calibrations".
class TTableFileDlg : public Dialog {
public:
    enum { OpenFile = 17481, ViewFile = 17482, FileName = 17483, RowCount = 17486, ClearFile = 17495 };

protected:
    TTableFileDlg(Host host, const std::string& title, const char* filter, const char* absent, const std::string& name);
    void ArrangeWith(const QList<Row>& facts, const char* note);    // what is known of the file, and its format
    void CmOpenFile();
    void Refresh();
    virtual void Load() = 0;         // the file has changed; may clear its name
    virtual void ShowFacts() = 0;
    std::string GetStoredName() const;    // relative to the folder where it lies inside

    std::string path;    // "" for none

private:
    const char *const filter, *const absent;
};

std::string CalibrationsFolder();
