#pragma once

#include "reactions/residues/implantlist.h"
#include "ui/dialog.h"

// Chooses the list of implanted isotopes, Paths().radiationCalculatorFile, or writes one.
class TRadCalcFileDlg : public Dialog {
public:
    enum { OpenFile = 17481, ViewFile = 17482, FileName = 17483, RowCount = 17486, Clear = 17495, SaveFile = 17392 };
    TRadCalcFileDlg(Host host, ImplantList detectorIons);

private:
    void Load(const std::string& name);
    void Save();
    std::string GetStart() const;
    void ShowFileState();

    const ImplantList detectorIons;
    std::string name;    // "": none
    size_t rows = 0;
};
