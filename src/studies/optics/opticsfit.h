#pragma once

#include "platform/options.h"

#include <array>
#include <string>
#include <vector>

// Varies fields of quadrupoles and sextupoles until matrix elements and beam sizes are what the constraint blocks of
// the line ask for. It refers to the blocks: after a change of the line make a new one.
//
//     OpticsFit fit;
//     if (fit.CanFit()) WriteWholeFile(path, fit.MakeLog(fit.Run(Settings().levmar, monitor), name));

class BLOCK_Drift;
class BLOCK_Fit;
struct RunMonitor;

class OpticsFit {
public:
    struct Parameter {
        BLOCK_Drift* block;
        double* field;          // kG, or kV
        char letter;            // q or s
        int position;           // of the block in the line
        double lower, upper;
        double initial;         // when the fit was made
    };
    struct Constraint {
        BLOCK_Fit* block;
        int position;
        double precision;
        double initial = 0;
        double GetQuantity() const;    // with the present optics
        // What is compared with the desired value: the quantity itself, but for an inequality that holds almost that
        // value.
        double GetAdjusted() const;
    };
    // With e the deviations and r the same over their precisions: the sum of r, and the root of the sum of r e.
    struct Chi {
        double chi1 = 0, chi2 = 0;
    };
    struct Result {
        int iterations = -1;    // -1: the minimiser failed, or had fewer constraints than parameters
        int breakAt = 0;        // evaluations when the user stopped it
        Chi initial, final;
        std::array<double, 10> info = {};
        std::vector<double> covariance;
        LevmarSettings settings;
    };

    OpticsFit();    // collects from the blocks up to the first Faraday cup
    const std::vector<Parameter>& GetParameters() const { return parameters; }
    const std::vector<Constraint>& GetConstraints() const { return constraints; }
    std::vector<std::string> ListParameters() const;
    std::vector<std::string> ListConstraints() const;
    bool CanFit() const { return !parameters.empty() && !constraints.empty(); }
    bool IsDetermined() const { return constraints.size() >= parameters.size(); }
    Chi ComputeChi() const;

    // Both leave the fields in the blocks and the optics calculated; the rates calculated before are wrong then. A fit
    // that was stopped leaves the best point so far.
    Result Run(const LevmarSettings& settings, RunMonitor& monitor);
    void RestorePrevious();
    bool HasChangedFields() const;

    std::string MakeLog(const Result& result, const std::string& fileName) const;
    std::string MakeInitialReport() const;

private:
    struct Search;
    void SetFields(const double* values);

    std::vector<Parameter> parameters;
    std::vector<Constraint> constraints;
};
