#pragma once

#include "montecarlo/catcher/isolcatcher.h"
#include "utilities/tooldialog.h"
#include "windows/choosers/datafiledlg.h"

// "CATCHER utility": where the products of a reaction are made and where they stop. It opens on Paths().catcherFile.
class TIsolCatcherDlg : public ToolDialog {
public:
    enum {
        Target = 18314, Catcher = 18315, Product = 18325, ProductText = 18326, ChooseProjectile = 18340,
        ProjectileText = 18341, FileName = 18361, SaveAs = 18362, Load = 18363, Calculate = 18371,
        SourceDistance = 18380, CatcherDistance = 18381, TargetRadius = 18382, Radius1 = 18385, Radius2 = 18386,
        SaveAndExit = 18396, MinimumSize = 18397, Scheme = 18450, ExcitationFile = 18523, Manual = 18524,
        View = 18421, Place = 18453, Reaction = 18511, CrossSection = 18521,    // + the choice
        UseMaterial = 18541, Material = 18551                                   // + material
    };
    explicit TIsolCatcherDlg(Host host);

private:
    QLayout* ReactionColumn();
    QLayout* LayerColumn();
    QLayout* PlotColumn();
    QWidget* MaterialsBox(const char* title, int first);
    QPushButton* LayerButton(int id, Compound& layer, const std::string& caption);
    Row Length(const char* label, int id, double& value_mm);
    void ShowTexts();

    SettingsFile GetFile();
    void CmFragment();
    void CmCalculate();

    o_isol_catcher setup;
};

// Picks, shows or clears the excitation function of a set-up, which changes on OK only.
class TExcitationFileDlg : public DataFileDialog {
public:
    TExcitationFileDlg(Host host, o_isol_catcher& setup);

private:
    void Take(const std::string& chosen) override;
    void ShowFacts() override;

    o_isol_catcher work;
};
