#pragma once

#include "nucdata/element.h"
#include "ui/dialog.h"

struct ProductionTarget;

// What the last calculation has found in the materials that make fragments: parents, daughters and their links.
class TSecTarStatDlg : public Dialog {
public:
    enum {
        Parents = 11451, Daughters, ParentRate, LinkedParentRate, DaughterRate, Links = 11460, AsParent, AsDaughter,
        ShowLinks = 11465, ChooseFragment, AllLinks, FragmentName, Matrix, CountLabel, Count, Target
    };
    explicit TSecTarStatDlg(Host host);

private:
    int GetTargetIndex() const { return std::max(Chosen(Target), 0); }
    ProductionTarget& GetLists() const;
    void ShowStatistics();
    void ShowFragment();
    void ShowTable(const std::string& name, const std::string& text);
    void CmShowLinks();
    void CmAllLinks();
    void CmMatrix();

    Celement fragment;
};
