/*
 * Gathers the active constraint blocks and the adjustable fields along the line, then lets
 * levmar's bounded minimiser vary the fields. The parameters point into the drift blocks, so a
 * trial set is written straight into the line, the optics are recalculated and the constraints
 * read the outcome. The constructor keeps the starting values, which RestorePrevious writes back.
 */
#include "studies/optics/opticsfit.h"

#include "beamline/blocks/block_drift.h"
#include "beamline/optics/lineoptics.h"
#include "numerics/fit/levmar.h"
#include "platform/text.h"
#include "platform/user.h"
#include "studies/optics/linewalk.h"

#include <algorithm>
#include <cmath>

// ---------------------------------------------------------------- constraints

double OpticsFit::Constraint::GetQuantity() const
{
    // Codes below FirstSize number the elements of the cumulative matrix row by row: code 8 is row
    // 1, column 2. The next six pick a component of the beam at the block, and those from there up
    // to FirstSecondOrder give its radius.
    const int code = block->constraint;
    if (code < BLOCK_Fit::FirstSize) return block->cumulative(code / 6, code % 6);
    if (code >= BLOCK_Fit::FirstSecondOrder) return block->GetConstraintValue(OpticsUnits::Mm);
    block->TransportBeam(OptBeam());
    return code < BLOCK_Fit::FirstSize + 6 ? block->beamAtBlock[code - BLOCK_Fit::FirstSize] : block->beamRadius_mm;
}

double OpticsFit::Constraint::GetAdjusted() const
{
    const double quantity = GetQuantity(), desired = block->value;
    // With a desired value of 10 and operand 1, a quantity of 12 has margin 2 and yields 10 -
    // 0.001 * exp(-2) = 9.99986, while 9 has margin 0 and yields 8.999. Both branches meet at the
    // bound, so the minimiser sees no jump there.
    if (block->operand == 0) return quantity;
    // A slight slope remains on the allowed side, and pushes away from the bound.
    const double side = block->operand == 1 ? 1 : -1, margin = std::max(side * (quantity - desired), 0.0);
    return (margin > 0 ? desired : quantity) - side * 0.001 * std::exp(-margin);
}

OpticsFit::Chi OpticsFit::ComputeChi() const
{
    Chi chi;
    for (const Constraint& c : constraints) {
        const double deviation = std::abs(c.block->value - c.GetAdjusted());
        chi.chi1 += deviation / c.precision;
        chi.chi2 += deviation * deviation / c.precision;
    }
    chi.chi2 = std::sqrt(chi.chi2);
    return chi;
}

// ---------------------------------------------------------------- the lists

OpticsFit::OpticsFit()
{
    int position = 1;    // of the target
    for (BLOCK* block : WalkLine(WalkEnd::FaradayCup)) {
        // Counting up comes first, so the stripper has position 2.
        ++position;
        if (auto* wish = dynamic_cast<BLOCK_Fit*>(block); wish && wish->active) {
            // The floor of 1e-10 keeps the divisions by the precision finite when a block asks for
            // 0.
            Constraint& c = constraints.emplace_back(Constraint{wish, position, std::max(wish->precision, 1e-10)});
            c.initial = c.GetQuantity();
        }
        auto* const drift = dynamic_cast<BLOCK_Drift*>(block);
        if (!drift || drift->GetMode() < DriftMode::Multipole) continue;
        const auto add = [&](double& field, char letter, const FieldFitSettings& fit) {
            // Without the gate, bounds of 1e99 leave the field practically free. The last member
            // is the value to go back to.
            parameters.push_back(
                {drift, &field, letter, position, fit.gate ? fit.lower : -1e99, fit.gate ? fit.upper : 1e99, field});
        };
        const bool magnetic = drift->GetMode() == DriftMode::Multipole;
        if (drift->GetFieldParam(0)) add(magnetic ? drift->quadField_kG : drift->voltage_kV, 'q', drift->bFit);
        if (drift->GetFieldParam(1) && magnetic) add(drift->sextField_kG, 's', drift->sFit);
    }
}

std::vector<std::string> OpticsFit::ListParameters() const
{
    std::vector<std::string> lines;
    for (const Parameter& p : parameters)
        lines.push_back(Format("#%02zu-%c  Position@%03d:   %s", lines.size() + 1, p.letter, p.position,
                               p.block->GetName().c_str()));
    return lines;
}

std::vector<std::string> OpticsFit::ListConstraints() const
{
    std::vector<std::string> lines;
    for (const Constraint& c : constraints) {
        const std::string head =
            Format("#%02zu    @%03d:     %s", lines.size() + 1, c.position, c.block->FormatConstraint().c_str());
        lines.push_back(Format("%-32s %s", head.c_str(), c.block->GetName().c_str()));
    }
    return lines;
}

// ---------------------------------------------------------------- the fit

void OpticsFit::SetFields(const double* values)
{
    // The values must come in the order of the parameters. One recalculation after the loop is
    // enough, since it needs the matrices of all changed blocks.
    for (const Parameter& p : parameters) {
        *p.field = *values++;
        p.block->UpdateMatrix(true);
    }
    RecalculateOptics();
}

struct OpticsFit::Search {
    static constexpr int EvaluationsPerLook = 50;

    static void Objective(double* p, double* hx, int, int n, void* data)
    {
        Search& search = *static_cast<Search*>(data);
        if (search.breakAt > 0) {    // no step from here is good, which ends the search at the best point so far
            std::fill_n(hx, n, NAN);
            return;
        }
        search.fit.SetFields(p);
        // Calculated and desired values are both divided by the precision, so a tight constraint
        // weighs more.
        for (const Constraint& c : search.fit.constraints) *hx++ = c.GetAdjusted() / c.precision;
        if (!search.monitor || ++search.evaluations % EvaluationsPerLook != 0) return;
        // Fifty evaluations count as one iteration here: 500 of them with a limit of 100
        // iterations show as 10 %.
        search.monitor->Report(100.0 * search.evaluations / EvaluationsPerLook / search.mostIterations,
                               Format("Number of evaluations %d", search.evaluations));
        if (search.monitor->StopRequested()) search.breakAt = search.evaluations;
    }

    int Minimise(std::vector<double>& p, double* options, double* info, double* covariance)
    {
        std::vector<double> lower, upper, desired;
        for (const Parameter& parameter : fit.parameters)
            lower.push_back(parameter.lower), upper.push_back(parameter.upper);
        for (const Constraint& c : fit.constraints) desired.push_back(c.block->value / c.precision);
        // The instance travels through levmar as the user data and comes back in Objective. The
        // solution overwrites p.
        return dlevmar_bc_dif(Objective, p.data(), desired.data(), int(p.size()), int(desired.size()), lower.data(),
                              upper.data(), nullptr, mostIterations, options, info, nullptr, covariance, this);
    }

    OpticsFit& fit;
    RunMonitor* monitor;
    int mostIterations;
    int evaluations = 0, breakAt = 0;
};

OpticsFit::Result OpticsFit::Run(const LevmarSettings& settings, RunMonitor& monitor)
{
    Result result;
    result.settings = settings;
    // Set before the checks, so a fit that cannot run reports equal chi values at both ends.
    result.initial = result.final = ComputeChi();
    if (!CanFit() || !IsDetermined()) return result;

    std::vector<double> p;
    for (const Parameter& parameter : parameters) p.push_back(*parameter.field);
    result.covariance.resize(p.size() * p.size());
    Search search{*this, &monitor, std::max(settings.iterations, 1)};
    result.iterations = search.Minimise(p, result.settings.opts, result.info.data(), result.covariance.data());
    result.breakAt = search.breakAt;
    if (result.breakAt > 0) {
        // The NaN values make levmar return its error code, so the count is taken from the info
        // array instead.
        result.iterations = int(result.info[5]);
        result.info[6] = 0;    // none of the minimiser's own reasons
        result.info[7] = result.breakAt;
        // A fresh Search has breakAt 0 and thus computes real values again; the null monitor keeps
        // it silent.
        Search{*this, nullptr, 0}.Minimise(p, result.settings.opts, nullptr, result.covariance.data());
    }
    // The last evaluation may have been a rejected trial or a step for a derivative, so the fields
    // are set to the solution before chi is taken.
    SetFields(p.data());
    result.final = ComputeChi();
    return result;
}

void OpticsFit::RestorePrevious()
{
    std::vector<double> p;
    for (const Parameter& parameter : parameters) p.push_back(parameter.initial);
    SetFields(p.data());
}

bool OpticsFit::HasChangedFields() const
{
    // Exact comparison works because RestorePrevious writes back the very same numbers.
    return std::ranges::any_of(parameters, [](const Parameter& p) { return *p.field != p.initial; });
}
