#include "dialogs/models/crosssections/csdlg.h"

#include "dialogs/models/crosssections/difcsfiledlg.h"
#include "dialogs/models/modeldialog.h"
#include "nucdata/compound.h"
#include "nucdata/proj.h"
#include "nucdata/targetmaterial.h"
#include "platform/options.h"
#include "platform/text.h"
#include "reactions/epax.h"
#include "reactions/mechanismnames.h"
#include "reactions/reactionline.h"
#include "reactions/usercs/dialogopen.h"
#include "transport/temporarily.h"
#include "ui/windowtools.h"
#include "windows/followsetup.h"

void TellListIsFull(User& user, int leftOut)
{
    user.Show(Box::Note,
              Format("The list is full with %d cross sections:\n%d did not fit.", CSfile::MaxEntries, leftOut),
              "KOVA++ attention");
}

static std::vector<std::string> ListModels(int mechanism)
{
    switch (mechanism) {
    case Mechanism::Fragmentation: return {std::begin(CrossSectionMethodNames), std::end(CrossSectionMethodNames)};
    case Mechanism::FusionResidue: return {FusionMethodName};
    case Mechanism::FusionFission:
    case Mechanism::TwoBody: return {};
    case Mechanism::Isol: return {"Coefficient"};
    default: return {ReactionMechanismNames[mechanism]};
    }
}

TCSDlg::TCSDlg(Host host) : TCNSDlg(host, CurrentNucleus(), "Cross sections", ChartButton::InPlace, Derived())
{
    ++UserCSDialogOpen();
    ComboBox(Reaction, {ReactionMechanismNames, ReactionMechanismNames + Mechanism::Isol + 1});
    Arrange({{Rows({{NucleusBox()}, {CountBox()}}),
              Rows({{Beside({Heading(Label(Collision)), Control(Reaction)})}, {ModelBox()}, {EntryBox()}})},
             {Beside({"Preferences: cross sections from \n(set in the \"Preference\" dialog)",
                      Heading(Label(Preference))})}},
            QDialogButtonBox::Close);
    SetText(Cancel, "Quit");
    NoDefaultButton(this);

    On(Reaction, [this] { ShowExperiment(); });
    On(InputIntegral, &TCSDlg::CmInputIntCS);
    On(InputDifferential, &TCSDlg::CmDiffCS);
    On(DeleteCurrent, [this] {
        UserCrossSections().RemoveEntry(nucleus, Chosen(Reaction));
        ListChanged();
    });
    On(DeleteAll, &TCSDlg::CmDeleteAll);

    ShowExperiment();
    ShowNucleus();
    FollowSetup(this, [this] { ShowExperiment(); });
}

TCSDlg::~TCSDlg() { --UserCSDialogOpen(); }

QWidget* TCSDlg::ModelBox()
{
    QList<Row> rows;
    for (int k = 0; k < MostModelLines; ++k) {
        rows << Row{Label(ModelName + k), Heading(Label(ModelValue + k)), Label(ModelUnit + k, "mb")};
        for (int id : {ModelName, ModelValue, ModelUnit}) KeepPlaceWhenHidden(Control(id + k));
    }
    Control(ModelName)->setMinimumWidth(fontMetrics().horizontalAdvance(CrossSectionMethodNames[EPAX_215_user]));
    Control(ModelValue)->setMinimumWidth(fontMetrics().horizontalAdvance("0.00e+000"));
    return Group("Calculated", rows);
}

QWidget* TCSDlg::EntryBox()
{
    return Group("User cross section",
                 {{Button(InputIntegral, "Input new Int CS"),
                   Beside({Edit(CrossSection, Real, 15), Label(Unit, "mb")})},
                  {Button(InputDifferential, "Input (View) Diff CS"), Label(DifferentialFile)},
                  {Button(DeleteCurrent, "Delete Current CS", "minus"),
                   Button(DeleteAll, "Delete All user cross sections", "erase")}});
}

QWidget* TCSDlg::CountBox()
{
    QList<Row> rows = {{"", "All\nreactions", "This\nreaction"}};
    const char* const kinds[] = {"All", "Integral", "Differential"};
    for (int type = 0; type < 3; ++type)
        rows << Row{kinds[type], Label(CountOfAll + type), Label(CountOfReaction + type)};
    return Group("Number of saved cross sections", rows);
}

void TCSDlg::ShowExperiment()
{
    const int mechanism = Options().mechanism;
    if (std::exchange(mainMechanism, mechanism) != mechanism) {
        Choose(Reaction, mechanism);
        promptMode = mechanism == Mechanism::Isol ? AblationRange::Refused : AblationRange::AskOnce;
    }
    setWindowTitle(QString(mechanism == Mechanism::Isol ? "Coefficients: " : "Cross sections: ") +
                   ReactionMechanismNames[mechanism]);
    SetText(Collision, GetCollisionText());
    SetText(Preference, Options().CrossSection_FitFile ? "FILE" : "FIT");
    UpdateModelLines();
    if (isotopeCode >= 0) OnNucleusValid();
}

void TCSDlg::UpdateModelLines()
{
    const std::vector<std::string> models = ListModels(Chosen(Reaction));
    const bool withUnits = mainMechanism != Mechanism::Isol;
    for (int k = 0; k < MostModelLines; ++k) {
        const bool shown = k < std::ssize(models);
        if (shown) SetText(ModelName + k, models[k]);
        Show(ModelName + k, shown);
        Show(ModelValue + k, shown);
        Show(ModelUnit + k, shown && withUnits);
    }
    Show(Unit, withUnits);
}

// The range of a model run is asked for once; a run that was refused or stopped is not offered at every nucleus, and none
// for a nucleus that does not exist, say Li with the mass number of Rb after the "3" of 37.
double TCSDlg::GetModelValue(int method)
{
    AblationRange& range = AblationRangeSettings();
    const Temporarily<int> selected(Options().mechanism, Chosen(Reaction));
    const Temporarily<int> prompt(range.promptMode, isotopeCode == 0 ? AblationRange::Refused : promptMode);
    const Temporarily<bool> escape(range.escapeRequested, false);
    const double value_mb = CrossSections().CrossSectionOfNucleus(nucleus, method);
    if (isotopeCode != 0) promptMode = range.escapeRequested ? AblationRange::Refused : range.promptMode;
    return value_mb;
}

void TCSDlg::OnNucleusValid()
{
    const int lines = static_cast<int>(ListModels(Chosen(Reaction)).size());
    for (int k = 0; k < lines; ++k) {
        const double value_mb = nucleus.IsBeam() ? 0 : GetModelValue(k);
        SetText(ModelValue + k, nucleus.IsBeam() ? "beam" : value_mb > 1e-98 ? Format("%.2e", value_mb) : "---");
    }
    UpdateCounters();
}

// No entry may go to a nucleus that the cells do not show.
void TCSDlg::OnNucleusInvalid()
{
    for (int id : {InputIntegral, InputDifferential, DeleteCurrent}) Enable(id, false);
}

void TCSDlg::UpdateCounters()
{
    const CSfile& list = UserCrossSections();
    const int reaction = Chosen(Reaction);
    for (int type = 0; type < 3; ++type) {
        SetText(CountOfAll + type, std::to_string(list.CountEntries(-1, type)));
        SetText(CountOfReaction + type, std::to_string(list.CountEntries(reaction, type)));
    }
    if (isotopeCode < 0) return;

    const int i = list.FindEntry(nucleus, reaction);
    const DifCcross* differential = list.GetDifCcross(i);
    SetText(DifferentialFile, !differential ? " -- " : differential->HasFileName() ? differential->GetFullPath(false)
                                                                                  : "absent");
    Enable(DeleteCurrent, i >= 0);
    Enable(InputIntegral, !differential);
    Enable(InputDifferential, reaction == Mechanism::TwoBody && (differential || i < 0));

    // What the user is typing stays while the entry does.
    const std::string value = i >= 0 ? Format("%.2e", list.GetCrossSectionAt(i)) : "absent";
    const std::string entry = Format("%d %d ", nucleus.GetCode(), reaction) + value;
    if (std::exchange(shownEntry, entry) != entry) SetText(CrossSection, value);
}

void TCSDlg::ListChanged()
{
    shownEntry.clear();
    UpdateCounters();
    commands.Run(RecentreChart);
    commands.Run(CheckRates);
}

void TCSDlg::CmInputIntCS()
{
    const double value_mb = Value(CrossSection);
    if (!(value_mb >= 0 && std::isfinite(value_mb))) {
        user.Show(Box::Error, "The cross section should be a number of 0 or more!", "Check cells!");
        return;
    }
    if (UserCrossSections().SetEntry(nucleus, value_mb, 0, Chosen(Reaction)) < 0) return TellListIsFull(user, 1);
    ListChanged();
}

void TCSDlg::CmDiffCS()
{
    CSfile& list = UserCrossSections();
    const int reaction = Chosen(Reaction);
    DifCcross working;
    if (const DifCcross* stored = list.GetDifCcross(list.FindEntry(nucleus, reaction))) working = *stored;

    const Cproj& beam = Projectile();
    const Celement target(TargetMaterial());
    const int Z = target.GetZ() + beam.GetZ() - nucleus.GetZ(), N = target.GetN() + beam.GetN() - nucleus.GetN();
    if (Z < 0 || Z > 200 || N < 0 || N > 500) return;
    const ReactionCinematiqueDistribution kinematics(beam.energy_MeVu, beam, target, nucleus, Celement(Z, N, -1, false),
                                                     0, 0, working.fragmentExcitation_MeV,
                                                     working.residueExcitation_MeV, false);
    if (!T_DifCSFileDlg(Here(), kinematics, &working).exec()) return;
    if (!working.HasFileName()) list.RemoveEntry(nucleus, reaction);
    else if (list.SetDifEntry(nucleus, reaction, &working) < 0) TellListIsFull(user, 1);
    ListChanged();
}

void TCSDlg::CmDeleteAll()
{
    const char* question = "Do you want really to delete\nall cross sections?";
    if (user.Show(Box::YesNoCancel, question, "KOVA++ attention") != Answer::Yes) return;
    UserCrossSections().Clear();
    ListChanged();
}
