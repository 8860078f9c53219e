#pragma once

#include "ui/dialog.h"

class CSfile;

// The list of user cross sections as a whole: its file, its switches, and model results copied into it. What is done to
// the entries holds at once; Cancel puts back the switches only.
class TCSfileDlg : public Dialog {
public:
    enum {
        FileName = 1644, Browse, View = 5965, Table = 7855, SaveAs = 18651, CountOfReaction, CountOfAll,
        Load = 7850, RemoveAll, Overwrite, Append = 643, Inside = 5971, Attached, ShowInPlots, CopyModel,
        Plot2D = 5864, ChiSquare = 5962, MakeDefault = 5663
    };
    explicit TCSfileDlg(Host host);

private:
    void UpdateControls();
    void ReadSwitches();
    void CmBrowse();
    void CmLoadCS();
    void CmSaveAs();
    void CmCopyModelCS();
    void CmRemoveAll();
    void CmCSDialog();
    bool IsFileChosen() const { return !chosenFile.empty(); }

    CSfile& list;
    bool changed = false;
    std::string comment, savePath;
    std::string chosenFile;    // its path; the list takes the name with the data
};
