/*
 * Writes the reports of an optics fit as plain text, one before the fit and one after it. Both
 * join the same lists of fields, quantities and the last constraint's matrix, and a flag selects
 * the titles and columns for the fitted state. The lists read the blocks as they are at that
 * moment, so the log has to be made before the fields are restored. Both reports take the last
 * constraint and so need a fit for which CanFit holds.
 */
#include "beamline/blocks/block_drift.h"
#include "beamline/optics/lineoptics.h"
#include "platform/columns.h"
#include "platform/text.h"
#include "studies/optics/linewalk.h"
#include "studies/optics/opticsfit.h"

#include <algorithm>
#include <cmath>

namespace {

const std::string Separator = "\n" + std::string(83, '-') + "\n\n";

std::string ListFields(const std::vector<OpticsFit::Parameter>& parameters, bool fitted)
{
    std::string text =
        Format("Parameters:         LeftBound      Initial     RightBound  |%s\n", fitted ? "  Final" : "");
    int number = 0;
    for (const OpticsFit::Parameter& p : parameters) {
        std::string line = Format("#%02d-%c: %s", ++number, p.letter, p.block->GetName().c_str());
        PutAtColumn(line, 20, Format("%+.1e  <  %+.3e  <  %+.1e   |", p.lower, p.initial, p.upper));
        // The final value is read through the pointer into the block, whereas the initial one was
        // stored when the fit was made.
        text += line + (fitted ? Format(" %+.3e\n", *p.field) : "\n");
    }
    return text;
}

std::string ListQuantities(const std::vector<OpticsFit::Constraint>& constraints, bool fitted)
{
    std::string text = fitted ? "Constraint values:   Initial       Final       Precision  (Fin-Des)/P |    Desired\n"
                              : "Constraint values:   Initial       Y-value      Precision  (Init-Des)/P|    Desired\n";
    int number = 0;
    for (const OpticsFit::Constraint& c : constraints) {
        std::string line = Format("#%02d: %s", ++number, c.block->GetName().c_str());
        // After a fit the second number is the plain quantity; before it, the adjusted value that
        // the minimiser would compare.
        PutAtColumn(line, 20, fitted ? Format("%+.3e   %+.3e     %.1e", c.initial, c.GetQuantity(), c.precision)
                                     : Format("%+.3e    %+.3e     %.1e", c.initial, c.GetAdjusted(), c.precision));
        // The adjusted value counts in both reports, so an inequality that holds shows nearly
        // nothing: with > 10, a quantity of 12 and precision 0.1 the column reads +1.353e-03.
        const double deviation = std::abs(c.GetAdjusted() - c.block->value) / c.precision;
        PutAtColumn(line, 59, deviation < 1e-8 ? " 0" : Format("%+.3e", deviation));
        // Clamping keeps the index inside the three signs: 0 gives =, 1 gives > and 2 or more
        // gives <.
        PutAtColumn(line, 70, Format("|  %c %g\n", "=><"[std::clamp(c.block->operand, 0, 2)], c.block->value));
        text += line;
    }
    return text;
}

std::string ListMatrix(BLOCK_Fit& block)
{
    std::string text = "==> \"" + block.GetName() +
                       "\" : last fitting block global optical matrix and sigma vector \n\n"
                       "                                                 Format [mm-mrad]\n"
                       "===================== G L O B A L ====  matrix ===================  | Beam(sigma) |\n";
    // Brings the beam to this block with the present optics; the sizes are in the first column of
    // the result. Both forms of a size below take 10 characters, which keeps the right border
    // straight.
    const MATRIX& sizes = block.TransportBeam(OptBeam());
    for (int row = 0; row < 6; ++row)
        text += " " + FormatMatrixRow(block.cumulative, row) + "  |  " +
                (sizes(row, 0) == 0 ? "  0       " : Format(" %9.2e", sizes(row, 0))) + " |\n";
    return text;
}

std::string DescribeEnding(const OpticsFit::Result& result)
{
    constexpr const char* reasons[] = {
        "1 - stopped by small gradient J^T e", "2 - stopped by small Dp", "3 - stopped by itmax",
        "4 - singular matrix. Restart from current p with increased mu",
        "5 - no further error reduction is possible. Restart with increased mu", "6 - stopped by small ||e||_2",
        "7 - stopped by invalid (i.e. NaN or Inf) \"func\" values. This is a user error"};
    constexpr const char* names[] = {
        "||e||_2 at initial p", "||e||_2", "||J^T e||_inf", "||Dp||_2", "mu/max[J^T J]_ii", "# iterations",
        "reason for terminating", "# function evaluations", "# Jacobian evaluations",
        "# linear systems solved, i.e. # attempts for reducing error"};
    const auto& info = result.info;
    std::string text = result.breakAt > 0
        ? Format("Termination reason: USER BREAK after %d evaluations!\n", result.breakAt)
        : Format("Levenberg-Marquardt returned %d in %g iter, reason %g\n", result.iterations, info[5], info[6]);
    // Levmar counts its reasons from 1, hence the shift by one. After a break by the user Run has
    // put 0 here, so no second reason is printed.
    if (info[6] >= 1 && info[6] <= 7) AppendFormat(text, "Termination reason: %s\n", reasons[int(info[6]) - 1]);
    text += "\n\nMinimization info:\n";
    // The first five entries are norms and the damping, printed with exponents; the others are
    // counts and a code held as doubles, which %g prints like integers.
    for (int i = 0; i < 10; ++i)
        AppendFormat(text, i < 5 ? "%d: %.3e \t%s\n" : "%d: %g \t\t%s\n", i, info[i], names[i]);
    return text;
}

}  // namespace

std::string OpticsFit::MakeLog(const Result& result, const std::string& fileName) const
{
    const size_t m = parameters.size();
    // Run returns early in this case and leaves the covariance empty, so the loop over it further
    // down must not be reached.
    if (!IsDetermined())
        return Format(
            "Number (%zu) of fitting constraint blocks should be the same or larger\nthan number (%zu) of blocks "
            "with varying parameteres\n\nNo fitting process!!!",
            constraints.size(), m);

    std::string log = Format("chi2: Initial  %9g  and Final %9g  KOVA fit reduced values\n"
                             "chi1: Initial  %9g  and Final %9g  KOVA fit reduced values\n\n",
                             result.initial.chi2, result.final.chi2, result.initial.chi1, result.final.chi1);
    log += ListFields(parameters, true) + Separator + ListQuantities(constraints, true) + Separator;
    log += "==>  Results for " + fileName + ":\n" + DescribeEnding(result) + Separator;
    log += ListMatrix(*constraints.back().block) + Separator + "Covariance of the fit :\n";
    // The matrix is stored row by row. With three parameters the line breaks come after k = 2, 5
    // and 8.
    for (size_t k = 0; k < m * m; ++k) AppendFormat(log, "%+e %s", result.covariance[k], k % m == m - 1 ? "\n" : "");

    constexpr const char* options[] = {"mu", "epsilon1  ||J^T e||_inf", "epsilon2  ||Dp||_2", "epsilon3  ||e||_2",
                                       "delta      aprrox.step"};
    log += Separator + "Options info:\n";
    for (int i = 0; i < 5; ++i) AppendFormat(log, "%d: %.3e\t%s\n", i, result.settings.opts[i], options[i]);
    return log;
}

std::string OpticsFit::MakeInitialReport() const
{
    // No Result exists yet, so chi is computed here from the present optics.
    const Chi chi = ComputeChi();
    return Format("chi2: Initial  %9g  KOVA fit reduced values\nchi1: Initial  %9g  KOVA fit reduced values\n\n",
                  chi.chi2, chi.chi1) +
           ListFields(parameters, false) + Separator + ListQuantities(constraints, false) + Separator +
           ListMatrix(*constraints.back().block) + Separator;
}
