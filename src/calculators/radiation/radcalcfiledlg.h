#pragma once

#include "reactions/residues/implantlist.h"
#include "windows/choosers/datafiledlg.h"

// Chooses the list of implanted isotopes, Paths().radiationCalculatorFile, or writes one.
class TRadCalcFileDlg : public DataFileDialog {
public:
    enum { SaveFile = 17392 };
    TRadCalcFileDlg(Host host, ImplantList detectorIons);

private:
    void Take(const std::string& chosen) override;
    void ShowFacts() override;
    void Save();

    const ImplantList detectorIons;
    size_t rows = 0;
};
