#pragma once

#include "transport/calculatednucleus.h"
#include "windows/choosers/datafiledlg.h"

#include <optional>

// Chooses a file from which a Monte Carlo run takes its ions. The program's name of it changes on OK only.
class SourceFileDialog : public DataFileDialog {
protected:
    SourceFileDialog(Host host, const char* title, const char* filter, std::string& programName);
    void Take(const std::string& chosen) override { if (chosen.empty() || Read(chosen)) path = chosen; }
    virtual bool Read(const std::string& path) = 0;    // false: the file is of no use, and the user was told
};

// The list of isotopes. OK makes it the previous area.
class TMC_ListFileDlg : public SourceFileDialog {
public:
    enum { SaveCalculated = 17392 };
    explicit TMC_ListFileDlg(Host host);

private:
    bool Read(const std::string& path) override;
    void ShowFacts() override;
    void Save();

    std::vector<Ccalc> nuclei;
};

class TMC_OutsideFileDlg : public SourceFileDialog {
public:
    enum { Lines = 17393, Comments = 17394 };
    explicit TMC_OutsideFileDlg(Host host);

private:
    bool Read(const std::string& path) override;
    void ShowFacts() override;

    int rays = 0, comments = 0, lines = 0;
};
