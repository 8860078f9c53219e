#pragma once

#include "calculators/evaporation/resultplots.h"
#include "windows/choosers/cnsdlg.h"

// The evaporation calculator: one run for an excited nucleus, the fragmentation of the beam or a set from a file. Its
// nucleus is the final one, whose results are shown; the user steps through the run with it.
class TEvaporationDlg : public TCNSDlg {
public:
    enum Mode { Excited, Fragmentation, FromFile };
    enum Output { CrossSections, References, FissionFile, OutputCount };
    enum {
        Calculate = Ok, FirstMode = 22010, FirstShape = 22015,
        ChooseInitial = 22020, InitialName, Lower, Upper, CrossSection, LastZ, EvaporationOptions, MoreHelp,
        WriteFile = 22030, FileName = 22035, Browse = 22040, ShowFile = 22045,    // + Output
        FirstMap = 22050,                                                         // + EvaporationMap
        ExcitationPlot = 22056, PrefragmentPlot, ChannelAnalysis,
        ChannelLabel = 22060, FirstResult = 22100,
        ParentRow = FirstResult, DaughterRow = 22120, SumRow = 22140,             // + DecayChannel
        ParentSum = 22160, DaughterSum, MainParent, MainDaughter, TotalResidues, TotalInitial, NucleusCount,
        Epax, InitialOfFinal, FinalCrossSection, MeanExcitation, Temperature, FissionExcitation,
        Threshold, FissionBarrierAt0, Separation, EndOfResults, Warning
    };

    explicit TEvaporationDlg(Host host);
    void accept() override;    // calculates

private:
    // evaporationlayout.cpp
    QWidget* ModeBox();
    QWidget* OutputBox();
    QWidget* ResultBox();
    QWidget* ChannelBox();
    QWidget* PlotBox();
    void ShowMode();
    void ShowButtons();
    void ShowResults();
    void ShowNucleusResult(const AbraAbla& result);

    void ProposeStart();
    void ProposeOutputNames(const std::string& setName = "");
    void SetOutputName(int output, const std::string& path);
    void Invalidate();
    bool IsOutdated() const;
    void Refresh();
    void OnNucleusValid() override { Refresh(); }
    void OnNucleusInvalid() override { Refresh(); }

    AblationTask MakeTask() const;
    bool ReadInitialSetFile(std::vector<ExcitedNucleus>& set);
    void CmCalculate();
    void CmMode(int chosen);
    void AskAside(const std::function<bool()>& ask);
    void CmChooseInitial();
    void CmSettings();
    void CmBrowse(int output);
    void CmPlotMap(EvaporationMap map);
    void CmPlotExcitation();
    void CmPlotPrefragments();
    void CmChannelAnalysis();
    Host Outside() { return {parentWidget(), user, commands}; }    // for windows that do not depend on this one

    struct Run {
        ManagementAbrationAblation results;
        EvaporationCaption caption;
        Celement kept;
        AASettingsSnapshot experiment;
        std::optional<FusionOptions> fusion;    // none: the nuclei do not turn
    };

    int mode, shape = 0;
    Celement initial;
    Celement target;    // for which the output files of a fragmentation are named
    double lower_MeV = 0, upper_MeV = 0, crossSection_mb = 0;
    std::string outputNames[OutputCount];
    InitialSetStatistics statistics;
    std::optional<Run> run;    // none: not calculated
};
