/*
 * Makes the file with excited nuclei that the evaporation calculator can load as its initial
 * conditions. accept computes nuclei and text in memory; CmSave writes the text and puts the path
 * into Paths().evaporationInitialFile, and only then can the file be viewed and plotted. Inputs go
 * straight into Options() or total_mb, and an edit calls Invalidate. Empty text means not
 * calculated, and saved tells whether the current text has been written; Refresh sets buttons and
 * labels from these.
 */
#include "calculators/evaporation/pickupdlg.h"

#include "calculators/figures.h"
#include "dialogs/models/crosssections/plotcsfile.h"
#include "dialogs/models/evaporation/evapcalcfiledlg.h"
#include "dialogs/models/modeldialog.h"
#include "evaporation/initialsetstatistics.h"
#include "evaporation/pickupmodel.h"
#include "experiment/changes.h"
#include "platform/files.h"
#include "platform/options.h"
#include "platform/paths.h"
#include "ui/windowtools.h"
#include "windows/followsetup.h"
#include "windows/lists/listwin.h"

#include <QtWidgets>

TPickupDlg::TPickupDlg(Host host)
    : Dialog(host, "File with initial settings for the Evaporation calculator  (CSEV)"),
      written(Paths().evaporationInitialFile != PathTable().evaporationInitialFile)
{
    OptionRecord& options = Options();
    // Buttons in one frame exclude each other.
    const auto choice = [this](int id, const char* name, int& option, int value) {
        QRadioButton* button = Radio(id, name);
        // Set before the handler is attached, so that the preset cannot reach Invalidate, whose
        // Refresh uses controls that are made further down.
        button->setChecked(option == value);
        On(id, [this, value, &option] { option = value, Invalidate(); });
        return button;
    };
    QLayout* modes = Beside({choice(FirstMode, "proton", options.pickupMode, 1),
                             choice(FirstMode + 1, "neutron", options.pickupMode, 2),
                             choice(FirstMode + 2, "proton && neutron", options.pickupMode, 3)});
    Arrange({{Group("Excitation energy", {{"for Abrasion =", NumberCell(Abrasion, options.E_abrasion), "MeV/dA"},
                                          {"for Pick-up =", NumberCell(Pickup, options.E_pickup), "MeV/dA"},
                                          {"Start =", NumberCell(Start, options.E_start), "MeV"},
                                          {"Sigma / Mean =", NumberCell(Width, options.pickupWidth), Gap()},
                                          {"ExEnergy = Start + \nEabrasion*dA(abraded) +\nEpickup*dA(pickup)"}}),
              Rows({{Group("Pick-up Mode", {{modes},
                                            {Beside({"Lambda =", NumberCell(Lambda, options.pickupLambda), "1/s"})}})},
                    {Group("Cross sections",
                           {{choice(Geometrical, "Geometrical overlapping (from AA)", options.pickupCrossSection, 0)},
                            {choice(Manual, "Manually :", options.pickupCrossSection, 1)},
                            {Beside({Label(TotalLabel, "Total pick-up cross section (mb) ="),
                                     NumberCell(Total, total_mb)})}})}})},
             {Group("File with initial set of excited nuclei",
                    {{Beside({Button(Save, "Save", "save"), Button(View, "View", "text"), Label(FileName)})},
                     {Beside({"Number of initial excitied nuclei =", Figure(Label(Count), 6), "Sum of CS =",
                              Figure(Label(Sum), 6), "mb"})},
                     {Beside({Button(PlotCrossSections, "2D-Plot of initial CS of excited nuclei", "plot2d"),
                              Button(PlotEnergies, "2D-Plot of excitation energiy", "plot2d")})}})},
             {CheckBox(MakeDefault, "Make default")}},
            QDialogButtonBox::Ok | QDialogButtonBox::Close);
    SetText(Calculate, "Calculate ");
    SetText(Cancel, "Quit");
    NoDefaultButton(this);
    static_cast<QPushButton*>(Control(Calculate))->setDefault(true);
    Enable(Geometrical, false);
    Tint(this, {195, 195, 200}, {40, 0, 0});

    On(Save, &TPickupDlg::CmSave);
    On(View, [this] { ShowTextFile(Here(), GetInitialSetPath()); });
    for (int id : {PlotCrossSections, PlotEnergies})
        On(id, [=, this] {
            PlotInitialSet(Here(), GetInitialSetPath(),
                           id == PlotEnergies ? CSfileMode::WithExcitation : CSfileMode::CrossSections,
                           ProjectileMark::On);
        });
    // The edits are already in Options(); on closing, the box decides only whether MarkChanged is
    // called for them.
    connect(this, &QDialog::finished, this, [this] {
        if (IsChecked(MakeDefault)) MarkChanged(29);
    });
    // Another beam or target gives another set.
    FollowSetup(this, [this] {
        // The set is computed again and compared as text, so a change of the setup that gives the
        // same file keeps the results. Nothing is computed while text is empty.
        if (!text.empty() && text != MakePickupFileText(GetPickupSet(PickupModel(total_mb)), total_mb)) Invalidate();
    });
    Refresh();
}

QWidget* TPickupDlg::NumberCell(int id, double& value)
{
    QWidget* cell = Edit(id);
    SetNumber(id, "%.4g", value);
    On(id, [this, id, &value] {
        // An entry without a value leaves the old number in place, but the results are dropped all
        // the same.
        if (HasValue(Value(id))) value = Value(id);
        Invalidate();
    });
    return cell;
}

void TPickupDlg::Invalidate()
{
    nuclei.clear();
    text.clear();
    saved = false;
    Refresh();
}

void TPickupDlg::accept()
{
    // The base accept is not called, so the window stays open. The new text is not in a file yet,
    // so View and the plots stay disabled until CmSave.
    if (!PassChecks()) return;
    nuclei = GetPickupSet(PickupModel(total_mb));
    text = MakePickupFileText(nuclei, total_mb);
    saved = false;
    Refresh();
}

void TPickupDlg::Refresh()
{
    const bool calculated = !text.empty();
    for (int id : {Total, TotalLabel}) Enable(id, IsChecked(Manual));
    for (int id : {View, PlotCrossSections, PlotEnergies}) Enable(id, saved);
    Enable(Calculate, !calculated);
    Enable(Save, calculated);
    const InitialSetStatistics statistics(nuclei);
    SetText(Count, std::to_string(statistics.count));
    SetNumber(Sum, "%.4g", statistics.sum_mb);
    // An unsaved result asks to be written, even if written is true, because the earlier file
    // holds another state. A saved result, or a path without a current result, shows the file
    // name; otherwise the label is blank.
    SetText(FileName, calculated && !saved     ? "it is necessary to write results to file!"
                      : calculated || written ? ExtractFileName(Paths().evaporationInitialFile, true)
                                              : " ");
}

void TPickupDlg::CmSave()
{
    const std::string& directory = Paths().crossSectionDir;
    const std::string path = user.SaveName("EvapCS files (*.csev)|*.csev", written ? GetInitialSetPath() : directory);
    if (path.empty()) {
        written = false;
    } else if (WriteWholeFile(path, text)) {
        // The path is stored only after a successful write, relative to the cross-section
        // directory; a failed write leaves path, written and saved as they were.
        Paths().evaporationInitialFile = RelativePath(path, directory);
        written = saved = true;
    } else {
        TellProblem(user, TellWriteFailure(path));
    }
    Refresh();
}
