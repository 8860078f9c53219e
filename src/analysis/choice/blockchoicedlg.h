#pragma once

#include "ui/dialog.h"

class BLOCK;

// Dialogs that ask for one block of the line.

// An enabled material block from the given one on. With an empty list OK hands back the target.
class MaterialChoiceDlg : public Dialog {
public:
    enum { Material = 509 };

protected:
    // With the identity of the one chosen last the list begins there.
    MaterialChoiceDlg(Host host, const std::string& title, BLOCK* first, BLOCK*& block, unsigned* last = nullptr);
};

class TInputNumberDlg : public MaterialChoiceDlg {    // behind the stripper
public:
    TInputNumberDlg(Host host, BLOCK*& block);
};

class TInputAfterMaterialDlg : public MaterialChoiceDlg {    // from the target on
public:
    TInputAfterMaterialDlg(Host host, BLOCK*& block);
};

// The tuned block that keeps its setting while the target changes (null: none), and what changes.
class TOptimalPlotDlg : public Dialog {
public:
    enum { Keep = 18753, ThicknessVaries = 18754, AngleVaries = 18755 };
    TOptimalPlotDlg(Host host, BLOCK*& keep, bool& angleVaries);
};
