#pragma once

#include "windows/choosers/cnsdlg.h"

// Base of the dialogs that show the decay mode which the map of isotopes has for the current nucleus, and change it.
class IsotopeMapDialog : public TCNSDlg {
public:
    enum { Mode = 2665, ChangeMode, ElementTitle = 2677 };

protected:
    IsotopeMapDialog(Host host, const std::string& title);

    QWidget* ModeBox(const QList<Row>& more = {});
    void OnNucleusValid() override;
    void MakeCurrent() { CurrentNucleus().SetBare(nucleus); }

    static std::vector<std::string> GetModeNames();

private:
    void CmChangeCode();
};
