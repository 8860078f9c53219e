#pragma once

#include "beamline/blocks/block_optic.h"
#include "numerics/distribution/distribution2.h"

#include <optional>

// Efficiency against rate from a file of the folder "calibrations": the number of points and two flags for logarithmic
// columns, then rate and efficiency, a line for each point.
class EfficiensyRegionFile {
public:
    const std::string& GetFileName() const { return fileName; }    // "" for none
    // read: reads it at once and returns the result of Read, otherwise 1.
    int SetFileName(const std::string& name, bool read);
    // 1; -1 the file cannot be opened, -2, -3 the first line is damaged, -4 fewer than two points, -5 too few lines,
    // -6 a line without a number. After a failure the table is as it was, and GetError tells the place.
    int Read();
    const std::string& GetError() const { return error; }

    const distribution2* GetTable() const { return table ? &*table : nullptr; }
    bool HasLogRates() const { return logRates; }
    bool HasLogValues() const { return logValues; }
    double Interpolate(double rate) const;    // 1 without a table or rate

private:
    bool logRates = false, logValues = false;
    std::optional<distribution2> table;
    std::string fileName, error;
};

struct EfficiensyRegion {
    int limit = 500;        // highest mass number
    double value = 100;     // time (s) or efficiency (%)
    EfficiensyRegionFile file;

    double Interpolate(double rate) const { return file.Interpolate(rate); }
};

// Light, medium and heavy fragments.
struct EfficiensyStruct {
    bool use = false;
    EfficiensyRegion regions[3];

    explicit EfficiensyStruct(double value = 100) : regions{{50, value, {}}, {150, value, {}}, {500, value, {}}} {}
    const EfficiensyRegion& GetRegion(int A) const;    // the last one has no upper limit
};

// Fragments are held here for a time, and some are lost for reasons that the optics does not describe.
class BLOCK_Delay : public BLOCK_Optic {
public:
    BLOCK_Delay();

    EfficiensyStruct time{1e-6};         // s
    EfficiensyStruct rateEfficiency;     // by file
    EfficiensyStruct efficiency;         // %

    // Of the present fragment, set by the transmission.
    double survivalFactor = 1;           // against decay
    double efficiencyFactor = 1;
    double rateFactor = 1;

    double GetTransmission(double* row = nullptr) const override;
    void ResetTransmission() override;
    void SetCalculatedMatrix(ElementMode) override {}
};
