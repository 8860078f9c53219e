#pragma once

#include "beamline/blocks/calibrationtable.h"
#include "windows/choosers/datafiledlg.h"

class BLOCK_Optic;

// Chooses the ".cal" file of a block.
class TBlockCalibrationDlg : public DataFileDialog {
public:
    enum { ColumnCount = 17485 };
    TBlockCalibrationDlg(Host host, BLOCK_Optic& block);

private:
    void Take(const std::string& chosen) override;
    void ShowFacts() override;

    CalibrationTable table;
};

// The table of a block; it is empty without a file, and after a message for one that is missing or damaged.
void ReadBlockCalibration(User& user, const BLOCK_Optic& block, CalibrationTable& table,
                          std::initializer_list<CalibrationTable::Column> searched);
