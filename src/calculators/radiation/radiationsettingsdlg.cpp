/*
 * Shows the options of the residue calculation in radio groups and bounded number cells. Opening
 * fills the cells from the shared option record, and handlers registered with Store write the
 * entries back into it. The values then serve the running program, while the extra box only marks
 * the settings section as changed.
 */
#include "calculators/radiation/radiationsettingsdlg.h"

#include "experiment/changes.h"
#include "platform/options.h"
#include "platform/text.h"
#include "reactions/residues/residuerun.h"

#include <QtWidgets>

constexpr int RadiationSettingsSection = 2;

// The number is printed through double, so one format suits options of different arithmetic types.
// On storing it is clamped, then cast back: 1 typed for N_Implant becomes 2, and an integer option
// loses its decimals. The handler keeps a reference to the value, which must therefore outlive the
// dialog.
template <class T>
QLineEdit* TRadiationSettingsDlg::BoundedCell(int id, const char* format, T& value, double low, double high)
{
    QLineEdit* edit = Edit(id);
    SetText(id, Format(format, double(value)));
    Store([=, this, &value] { value = static_cast<T>(std::clamp(Number(id), low, high)); });
    return edit;
}

TRadiationSettingsDlg::TRadiationSettingsDlg(Host host) : Dialog(host, "Radiation residue calculator settings")
{
    OptionRecord& o = Options();
    QWidget* model = Group("Integrator", Choice(Model,
                                                {"ODE (ordinary differential equation solver)   ISBN: 0716704617",
                                                 "RKF45  (Runge-Kutta-Fehlberg ODE slover) ",
                                                 "Numerical Recipes: ODEINT", "Numerical Recipes: STIFF",
                                                 "Numerical Recipes: STIFBS"},
                                                o.model));
    QWidget* accuracy = Group(
        "Points and accuracy",
        {{Gap(), Gap(), Gap(), "default"},
         {"N_Implant", BoundedCell(ImplantPoints, "%.0f", o.Nimplant, 2, MostResiduePoints), "points", "100"},
         {"N_Decay", BoundedCell(DecayPoints, "%.0f", o.Nfinal, 2, MostResiduePoints), "points", "100"},
         {"AbsError", BoundedCell(AbsoluteError, "%.3e", o.AbsErr, 1e-20, 1000), "atoms", "1e-11"},
         {"RelError", BoundedCell(RelativeError, "%.3e", o.RelErr, 1e-10, 0.1), Gap(), "1e-03"},
         {"Y_thrshld", BoundedCell(Threshold, "%.3e", o.Y_threshold, 1e-50, 1000), "atoms", "1e-10"},
         {" At each step for first two models, the code requires \n"
          "abs( local error ) <= abs ( Y ) * RelErr + AbsErr"}});
    // Infinite bounds leave the two half-lives unclamped, unlike the other cells.
    QWidget* halfLives = Group(
        "Half-lives",
        {{"T1/2_min =", BoundedCell(ShortestHalfLife, "%.1e", o.T12min, -HUGE_VAL, HUGE_VAL), "sec, below: unbound"},
         {"T1/2_max =", BoundedCell(LongestHalfLife, "%.1e", o.T12max, -HUGE_VAL, HUGE_VAL), "sec, above: stable"},
         {"1e-19 < Tmin < Tmax < 1e+20"},
         {SettingBox(Conservation,
                     "\"Isotope conservation law\"\n      (apply primary irradiation rates of \n"
                     "       eluminated nuclei to their daughters)",
                     o.Conservation)}});
    QWidget* plots = Group(
        "Plots",
        {{Beside({Group("Isotopes", Choice(Isotopes,
                                           {"ALL  (Stable && Radioactive)", "only Radioactive", "only Stable"},
                                           o.IsotopesToPlot)),
                  Group("2D", Choice(ChartAxis, {"Z vs. N", "Z vs. N-Z", "Z vs. N-2Z"}, o.plot2D))})},
         {Beside({"Number of none-dimensional distributions", BoundedCell(CurveCount, "%.0f", o.NdistPlot, 1, 1e6)})}});
    Arrange({{model, halfLives}, {accuracy, plots}, {CheckBox(MakeDefault, "Make default")}});
    // The radio ids run on from Model, so offsets 3 and 4 are STIFF and STIFBS, which are listed
    // but cannot be clicked.
    for (const int stiff : {3, 4}) Enable(Model + stiff, false);
    // Without the tick the stored values still apply, but the section is not marked.
    Store([this] { if (IsChecked(MakeDefault)) MarkChanged2(RadiationSettingsSection); });
}
