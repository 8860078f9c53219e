#pragma once

#include "spectra/files/spectrumfile.h"
#include "spectra/search/peaksearch.h"
#include "ui/dialog.h"

#include <set>

// The search for peaks in a one- or two-dimensional spectrum file.
class TBiDlg : public Dialog {
public:
    enum {
        AreaLabel = 14511,
        InputName = 16101,
        XSize,
        XLowest,
        XHighest,
        XPerUnit,
        YSize,
        YLowest,
        YHighest,
        YPerUnit,
        CreateOutput,
        BrowseOutput = 16112,
        ResultName = 16114,
        BrowseResult,
        OutputName,
        PlotInput,
        Xmin,
        Xmax,
        Xsigma,
        Level,
        Search,
        Sigave,
        Piklev,
        Ymin,
        Ymax,
        Ysigma,
        PlotResults,
        ShowResults,
        LineCounter = 16131,
        BiStep = 16133,
        Siglevel,
        Stepave,
        Coefsi,
        LinePeakCounter,
        OriginCounter,
        NewPeakCounter = 16140,
        SeparateCounter = 16142,
        FinalCounter,
        NewPeakLabel,
        Minbipeak,
        BrowseInput,
        KindName = 16160,
        Wait = 16846,
        Picture2D,
        Subtract,
        Picture1D = 16852,
        OneDimension = 16891,
        TwoDimensions
    };
    explicit TBiDlg(Host host);
    void accept() override {}    // Enter in a cell does not close it
    void done(int result) override;

private:
    QLabel* NameLabel(int id);
    QWidget* InputGroup();
    QWidget* SettingGroups();
    QWidget* WorkGroup();
    QLineEdit* SettingCell(int id, const char* characters, double value);

    void SetDimension(int dimension);
    void CmOpenInput();
    void CmChooseFile(std::string& name, const char* filter);
    void CmSearch();
    void CmPlotResults();

    bool ReadCells();
    void ShowWindowLimits();
    void ShowProgress(const SearchCounters& counters);
    void Changed();    // what was found no longer belongs to the dialog
    void UpdateControls();
    bool MayWrite(const std::string& name);
    bool MayWriteModel();
    void WriteModel(const PeakSearchResult& result);
    void Tell(Box box, const std::string& text);

    PeakSearchSettings settings = PeakSearchSettings::Read();
    G_spectre input;
    std::optional<Spectrum> spectrum;
    std::string outputName, resultName;
    std::set<std::string> replaceable;    // files that the user chose, or this dialog wrote
    std::optional<PeakSearchResult> found;
};
