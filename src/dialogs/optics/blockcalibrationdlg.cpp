#include "dialogs/optics/blockcalibrationdlg.h"

#include "beamline/blocks/block_optic.h"
#include "platform/files.h"
#include "platform/paths.h"

#include <QtWidgets>

TBlockCalibrationDlg::TBlockCalibrationDlg(Host host, BLOCK_Optic& block)
    : DataFileDialog(host, "Calibration file", "Calibration files (*.cal)|*.cal", Paths().calibrationDir,
                     block.GetCalibrationFileName())
{
    absent = "absent";
    ArrangeWith({{"Columns =", Label(ColumnCount)}, {"Rows =", Label(RowCount)}},
                "The calibration file is in ASCII format. The first line contains 2 integer values\n"
                "describing the structure of the file :\n"
                " 1. Number of columns (either 2 or 3)\n 2. Number of rows  (calibrated points)\n\n"
                "The next lines are the calibration data.\n"
                "The Columns can be separated by a Space, a Comma or a Tabulation.\n"
                "User can put comments  after the data.\n\n"
                "1st column: the Current (I) - required\n2nd : Magnetic field (B read) from NMR - required\n"
                "3rd :  set Magnetic filed (B set) - optional");
    Store([this, &block, opened = path] {
        if (path != opened) block.SetCalibrationFileName(GetStoredName());
    });
    Take(path);
    Refresh();
}

// A damaged file stays chosen, so that the user can look at it.
void TBlockCalibrationDlg::Take(const std::string& chosen)
{
    path = chosen;
    table.Clear();
    const std::string problem = path.empty() ? "" : table.Read(path);
    if (problem.empty()) return;
    const bool missing = problem == CalibrationTable::Absent;
    user.Show(Box::Error, missing ? "File is absent!" : problem, path);
    if (!missing) return;
    path.clear();
    CmOpenFile();
}

void TBlockCalibrationDlg::ShowFacts()
{
    SetText(ColumnCount, table.IsEmpty() ? " " : std::to_string(table.GetColumns()));
    SetText(RowCount, table.IsEmpty() ? " " : std::to_string(table.GetRows()));
}

void ReadBlockCalibration(User& user, const BLOCK_Optic& block, CalibrationTable& table,
                          std::initializer_list<CalibrationTable::Column> searched)
{
    table.Clear();
    const std::string& name = block.GetCalibrationFileName();
    const std::string problem = name.empty() ? "" : table.Read(name, searched);
    if (!problem.empty()) user.Show(Box::Error, problem, AbsolutePath(name, Paths().calibrationDir));
}
