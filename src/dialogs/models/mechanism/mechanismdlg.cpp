/*
 * Edits two groups of settings that live by different rules. The main mechanism and the set of
 * additional ones go straight into Options(), with their old values remembered for Cancel; the
 * other cells write to a draft or to members, and StoreOptions and StoreDatabases carry these over
 * on OK. The page builders run once and bind each cell to its variable. After that, Recalculate
 * derives from these variables which cells are grey, which sketch is visible and which file names
 * are shown. Finish comes last and picks the commands that refresh the views.
 */
#include "dialogs/models/mechanism/mechanismdlg.h"

#include "beamline/blocks/block_compound.h"
#include "dialogs/models/evaporation/apfdlg.h"
#include "dialogs/models/fission/abrasionfissiondlg.h"
#include "dialogs/models/fission/mechanismcoulombfissiondlg.h"
#include "dialogs/models/fragmentation/fragmentationdlg.h"
#include "dialogs/models/fusion/mechanismfusiondlg.h"
#include "dialogs/models/mechanism/mechanismpicture.h"
#include "dialogs/models/suppressiondlg.h"
#include "experiment/optionsfile.h"
#include "nucdata/matter/chargestates.h"
#include "nucdata/matter/stopping.h"
#include "nucdata/proj.h"
#include "nucdata/tables/databasefiles.h"
#include "nucdata/tables/mass.h"
#include "nucdata/tables/nuclidedatabase.h"
#include "platform/files.h"
#include "platform/mechanismset.h"
#include "platform/paths.h"
#include "reactions/reactionline.h"
#include "transport/registry.h"

#include <QtWidgets>

using namespace Mechanism;

// Those that can be calculated beside another one; the low region stands for all of abrasion-fission.
static constexpr int FurtherMechanisms[] = {Fragmentation,  FusionResidue,      FusionFission,
                                            CoulombFission, AbrasionFissionLow, TwoBody};

// The three abrasion-fission regions have codes of their own but share one radio button, so a
// mechanism of AbrasionFissionLow + 2 is folded back to AbrasionFissionLow before it is compared
// with the code of a button.
static int GetChosenButton()
{
    return IsAbrasionFission(Options().mechanism) ? AbrasionFissionLow : Options().mechanism;
}

// Turns the first count names of a table into the lines of a list. N is deduced from the array,
// and count must not exceed it, or the copy would read past the end.
template <size_t N> static std::vector<std::string> ListOf(const char* const (&names)[N], size_t count = N)
{
    return {names, names + count};
}

TMechanismDlg::TMechanismDlg(Host host)
    : ModelDialog(6, host, "Production Mechanism"), firstMechanism(Options().mechanism), draft(Options()),
      massMethod(Masses().GetMassMethod()), massDatabase(Masses().GetMassDataBase()),
      massFormula(Masses().GetMassFormula()), massFile(Paths().massExcessFile), isomerFile(Paths().isomerDatabaseFile),
      userDatabase(Paths().userDatabaseFile)
{
    // Tells other code that the dialog is open, and with which mechanism it began. The OK step,
    // Finish and the destructor each reset it.
    MechanismDialogOpen() = firstMechanism;
    // Both values are remembered before UpdateAdditionalMechanisms runs below, since that call
    // already writes to the set of mechanisms. Taken later, they would make Cancel return to the
    // altered set.
    edited.Remember(Options().mechanism);
    edited.Remember(Options().MechanismMask);
    // Runs from the highest bit down, so the lowest region that is set wins: with HML_show = 6 the
    // region becomes 2, then 1, and stays 1. With no bit set it stays 0. If abrasion-fission is
    // the main mechanism, its own region then takes precedence.
    for (int region : {2, 1, 0})
        if (draft.HML_show >> region & 1) abrasionFissionRegion = region;
    if (IsAbrasionFission(firstMechanism)) abrasionFissionRegion = firstMechanism - AbrasionFissionLow;

    Arrange({{Heading(Label(ReactionLine, GetReactionLine().c_str()))},
             {Pages(Tabs, {{"Reactions", ReactionPage()},
                           {"Energy Loss, Straggling", EnergyLossPage()},
                           {"Charge states", ChargeStatePage()},
                           {"Databases: Masses, Isomers", DatabasePage()}})}});
    // The manual page behind Help is about reactions, so the button is visible on the first tab
    // only.
    On(Tabs, [this] { Show(Help, Chosen(Tabs) == 0); });
    OnManualPage(Help, "paper/2006_june_reactions_kova.pdf#page=16");
    Store([this] {
        MechanismDialogOpen().reset();
        StoreOptions();
        StoreDatabases();
    });
    connect(this, &QDialog::finished, this, &TMechanismDlg::Finish);
    // Has to follow Arrange, because it ticks and greys boxes that the pages have just created.
    UpdateAdditionalMechanisms();
    Recalculate();
}

TMechanismDlg::~TMechanismDlg() { MechanismDialogOpen().reset(); }

// ---------------------------------------------------------------- pages

QList<Row> TMechanismDlg::ReactionPage()
{
    // The first six rows must keep the order of FurtherMechanisms: the row number forms the ids of
    // the check box and the sketch here, while the other methods find the same ids through the
    // index in that array. Two-body reactions, for instance, are number 5 in both. ISOL comes last
    // because it has neither.
    static constexpr struct { int code; const char* name; } mechanisms[] = {
        {Fragmentation, "Projectile Fragmentation"}, {FusionResidue, "Fusion -> Residual"},
        {FusionFission, "Fusion -> Fission"},        {CoulombFission, "Coulomb fission"},
        {AbrasionFissionLow, "Abrasion-Fission"},    {TwoBody, "Two Body Reactions"},
        {Isol, "ISOL mode"}};
    QList<Row> rows = {{"", "", "additionally calculate yields\nfor the next reactions"}};
    auto* sketches = new QHBoxLayout;
    for (int i = 0; i < std::ssize(mechanisms); ++i) {
        const int code = mechanisms[i].code;
        Row row{Radio(MainMechanism + code, mechanisms[i].name)};
        Check(MainMechanism + code, code == GetChosenButton());
        On(MainMechanism + code, [=, this] { CmReaction(code); });
        // Codes above AbrasionFissionLow have no settings dialog. The gap fills the second column,
        // so that the check box still lands in the third, under its heading.
        if (code > AbrasionFissionLow) row << Gap();
        else row << ActionButton(MechanismSettings + code, "Settings", "settings", [=, this] { CmSettings(code); });
        if (code != Isol) {
            row << CheckBox(FurtherMechanism + i, "");
            // The box has no text of its own, so a screen reader needs the name of the mechanism
            // from here.
            Control(FurtherMechanism + i)->setAccessibleName(mechanisms[i].name);
            On(FurtherMechanism + i, &TMechanismDlg::ApplyAdditionalMechanisms);
            // The six sketches share one layout, and Recalculate leaves at most one of them
            // visible.
            sketches->addWidget(Add(MechanismSketch + i, new MechanismPicture(code)));
        }
        rows << row;
    }
    return {{Group("Reactions", rows)}, {sketches}};
}

QList<Row> TMechanismDlg::EnergyLossPage()
{
    const MatterMethodNames& names = EnergyLossMethodNames;
    QWidget* shape = Group("Shape", LiveChoice({{GaussianShape, "Gaussian"},
                                                {MoyalShape, "Moyal approximation of\nthe Landau distribution"}},
                                               draft.EnergyStragShape));
    // LiveChoice stores the place of a button in this list, so interpolation is 0 and integration
    // is 1.
    QList<Row> methods = LiveChoice({{Interpolation, "interpolation from table"}, {Integration, "integration"}},
                                    draft.EnergyStragMethod);
    // Swaps only the finished rows, to show integration first. Swapping the entries above instead
    // would reverse the meaning of the stored values.
    methods.swapItemsAt(0, 1);
    // The coefficients belong to straggling method 0 alone, hence its name in the title;
    // Recalculate greys them for the other methods.
    QWidget* coefficients = Group(
        QString("Coefficients of the energy straggling \"%1\"").arg(names.energyStraggling[0]),
        {{"Slope", LiveNumber(StragglingSlope, Real, "%.3f", draft.CoefStraggK1), Reference("(default 0.217)")},
         {"Free member", LiveNumber(StragglingFreeMember, Real, "%.3f", draft.CoefStraggK2),
          Reference("(default 1.12)")}});
    QPushButton* evaporation = ActionButton(EvaporationOptions, "Prefragment and Evaporation options", "evaporation",
                                            [this] { TApfDlg(Here(), CurrentNucleus(), TApfDlg::Full).exec(); });
    // In these lists the stored setting is the line number, so the order of the names is part of
    // the meaning of the options. Of the stopping methods only the first four are offered.
    return {{"Energy Losses", LiveList(EnergyLoss, ListOf(names.stopping, 4), draft.energyLossMethod)},
            {"Energy Straggling",
             LiveList(EnergyStraggling, ListOf(names.energyStraggling), draft.energyStragglingMethod)},
            {"", Beside({shape, Group("Calculation method", methods)})},
            {"", coefficients},
            {"Angular Straggling",
             LiveList(AngularStraggling, ListOf(names.angularStraggling), draft.angularStragglingMethod)},
            {Beside({evaporation})}};
}

QList<Row> TMechanismDlg::ChargeStatePage()
{
    std::vector<std::string> models;
    // The titles keep the order of ChargeModels, because Recalculate uses the chosen line as an
    // index into that table.
    for (const ChargeModelRow& model : ChargeModels) models.push_back(model.title);

    // The buttons store 0, 1 and 2 from left to right. Only 2, "Auto", needs the energy limit, and
    // its cell is grey for the others.
    QWidget* points = Group(
        "Calculate a charge state value for ALL points of energy distribution",
        {{Beside({InLine(LiveChoice({{ChargeAtAllPoints, "No (only for middle point)"}, {ChargeAtAllPoints + 1, "Yes"},
                                     {ChargeAtAllPoints + 2, "Auto"}}, draft.UseChargeForEnergy)),
                  "Calculate if\nEnergy below", LiveNumber(ChargeEnergyLimit, Positive, "%.3f", draft.EnergyValueAuto),
                  "MeV/u", Button(ChargeEnergyHelp, "Help", "help")})}});
    OnManualPage(ChargeEnergyHelp, "4_6/kova_4_6.html#g2");

    QWidget* leon = Group(
        "Coefficients for the Leon's charge state distribution",
        {{"Width (dn)", LiveNumber(LeonWidth, Positive, "%.3f", draft.G_LeonD), Reference("(default 1)")},
         {"Correction\nfactor (gzt)", LiveNumber(LeonFactor, Positive, "%.3f", draft.G_LeonA),
          Reference("(default 1)")},
         {"Zp power factor =", LiveNumber(LeonPower, Positive, "%.6f", draft.G_LeonP)},
         {Beside({Reference("(default:Leon:0.477,Baron 0.447)"), Button(LeonHelp, "Help", "help")})}});
    OnManualPage(LeonHelp, "9_4/9_4_14.pdf");
    // The three cells are greyed together, so the state of the first answers for all, and unused
    // coefficients cannot block OK. The lower bounds are exclusive and the upper one is inclusive:
    // a width of 0.1 is refused, 10 is accepted. Text that is no number counts as 0 in the draft
    // and fails as well.
    Require([this] {
        const auto isWithin = [](double value, double low) { return value > low && value <= 10; };
        if (!Control(LeonWidth)->isEnabled()) return true;
        return isWithin(draft.G_LeonD, 0.1) && isWithin(draft.G_LeonA, 0.1) && isWithin(draft.G_LeonP, 0.00001);
    }, "Coefficients for Leon's distribution are wrong!", Attention);

    QList<Row> global = LiveChoice({{Equilibrium, "Always assume Equilibrium distributions"},
                                    {NonEquilibrium, "NonEquilibrium mode for thin materials"}},
                                   draft.globalEquilibriumMode);
    global << Row{Beside({"UB = ", LiveNumber(GlobalBoundary, Positive, "%.3f", draft.UB_Global), "MeV/u"})}
           << Row{Reference("Upper boundary of \"mixed\" region (default 70 MeV/u)")}
           << Row{Beside(Row{"Use \"Global\" starting from"}
                         << WholeRow(GlobalLowestZ, "Zfrag >=", "(default 29)", draft.minZGlobal, 2, 200))};
    Limit(GlobalBoundary, 35, 200, "Value is not in the range 35 to 200.");

    // The number of electrons left on the ion stays below the Z of the projectile: for Z = 36 the
    // range is 0 to 35. The limit is taken once, when the page is built.
    const Row electrons = WholeRow(ElectronsAfterReaction, "Z - Q = ", "(default 0)", draft.ZmQ_AfterReactn, 0,
                                   Projectile().GetZ() - 1);
    QWidget* thickness = LiveList(EquilibriumThickness, ListOf(EnergyLossMethodNames.equilibriumThickness),
                                  draft.EquilThickness);
    return {{LiveList(ChargeModel, models, draft.chargeModel)},
            {Beside({LiveBox(ChargeOptimization,
                             "Optimization of \"charge state\" transmission calculations\n(efficient if there are two "
                             "or more 'Material && Dispersive block' combinations)", draft.ChargeStateOptim),
                     ActionButton(ChargeSuppression, "Charge state\nsuppression values", "",
                                  [this] { TChargeStatesSuppressionDlg(Here()).exec(); })})},
            {points},
            {leon, Group("\"GLOBAL\" options", global)},
            {Group("Charge state after reaction", {electrons}),
             Group("Calculation method of Equilibrium thickness for \"Physical Calculator\"", {{thickness}})}};
}

QList<Row> TMechanismDlg::DatabasePage()
{
    // The button's action keeps a reference to file but copies the directory. The file must
    // therefore be a member of the dialog, not a local variable of this method. The directory has
    // to be the one that StoreDatabases uses for the same file, since the stored name is relative
    // to it.
    const auto browse = [this](int id, std::string& file, const std::string& directory, const char* filter,
                               std::string (*findFault)(const std::string&)) {
        return ActionButton(id, "Browse", "open", [=, this, &file] { Browse(file, directory, filter, findFault); });
    };
    const PathTable& paths = Paths();
    QList<Row> masses = LiveChoice({{DatabaseAndFormula, "Database + Calculations "},
                                    {OnlyFormula, "only Calculations"}},
                                   massMethod);
    masses << Row{"DataBase", LiveList(MassDatabase, ListOf(MassDataBaseNames), massDatabase)}
           << Row{"Formula", LiveList(MassFormula, ListOf(MassFormulaNames), massFormula)}
           << Row{"User's MassExcess File",
                  Beside({browse(BrowseMassFile, massFile, paths.userBinDir, "User's MassExcess File (*.kme)|*.kme",
                                 FindMassFileFault),
                          Label(MassFile)})};
    return {{Group("Masses", masses)},
            {Group("Ion mass", {{LiveBox(ElectronBinding, "Take into account electron binding energies for ion mass "
                                                          "calculations  (Recommended)", draft.ionization_energy)}})},
            {Group("Isomer database", {{browse(BrowseIsomerFile, isomerFile, paths.programBinDir,
                                               "Isomer database file (*.dbf)|*.dbf", FindIsomerDatabaseFault),
                                        Label(IsomerFile)}})},
            {Group("USER database", {{browse(BrowseUserDatabase, userDatabase, paths.userDir,
                                             "User database file (*.dbf)|*.dbf", nullptr),
                                      Label(UserDatabase)}})}};
}

// ---------------------------------------------------------------- what the user does

void TMechanismDlg::Recalculate()
{
    const int chosen = GetChosenButton();
    // Relies on the codes from Fragmentation to AbrasionFissionLow being consecutive. With
    // two-body reactions or ISOL chosen, none of them matches and all the Settings buttons are
    // grey.
    for (int code = Fragmentation; code <= AbrasionFissionLow; ++code) Enable(MechanismSettings + code, code == chosen);
    for (int i = 0; i < std::ssize(FurtherMechanisms); ++i) Show(MechanismSketch + i, FurtherMechanisms[i] == chosen);

    const int model = draft.chargeModel;
    // A model may also hand its slow ions over to Leon's distribution; the coefficients then
    // matter although another model is chosen.
    EnableAll({LeonWidth, LeonFactor, LeonPower}, model == LeonCharges || ChargeModels[model].slowIons == LeonCharges);
    EnableAll({Equilibrium, NonEquilibrium, GlobalBoundary, GlobalLowestZ}, UsesGlobal(model));
    EnableAll({StragglingSlope, StragglingFreeMember}, draft.energyStragglingMethod == 0);
    Enable(ChargeEnergyLimit, draft.UseChargeForEnergy == 2);
    // Method 0 combines the database with the formula. With calculations only, the choice of a
    // database has no effect, so its list is grey.
    Enable(MassDatabase, massMethod == 0);

    const PathTable& paths = Paths();
    // The mass and isomer files are kept relative to their binary directories but shown relative
    // to the wider user or program directory, so the name is made absolute first and then
    // shortened again.
    SetText(MassFile, RelativePath(AbsolutePath(massFile, paths.userBinDir), paths.userDir));
    SetText(IsomerFile, RelativePath(AbsolutePath(isomerFile, paths.programBinDir), paths.programDir));
    SetText(UserDatabase, userDatabase.empty() ? "no file" : userDatabase);
}

// The one button for abrasion-fission leads back to the region used last: with region 1 the
// mechanism becomes AbrasionFissionLow + 1. The option has to be written first, because both calls
// that follow read it through GetChosenButton.
void TMechanismDlg::CmReaction(int code)
{
    Options().mechanism = code == AbrasionFissionLow ? code + abrasionFissionRegion : code;
    UpdateAdditionalMechanisms();
    Recalculate();
}

void TMechanismDlg::CmSettings(int code)
{
    switch (code) {
    case Fragmentation: TFragmentationDlg(Here()).exec(); break;
    case FusionResidue: TMechanismFusionDlg(Here(), FusionMode::Residue).exec(); break;
    case FusionFission: TMechanismFusionDlg(Here(), FusionMode::Fission).exec(); break;
    case CoulombFission: TMechanismCoulombFissionDlg(Here()).exec(); break;
    default:
        // The main region belongs to the choice of regions, which stays when this dialog is cancelled.
        if (TAbrasionFissionDlg(Here()).exec() && IsAbrasionFission(firstMechanism))
            edited.Remember(Options().mechanism);
        // Done after Cancel too. The Settings button works only while abrasion-fission is the main
        // mechanism, so the difference is a region and not the distance to some other code.
        abrasionFissionRegion = Options().mechanism - AbrasionFissionLow;
        // Applies the ticks once more, so that the set of mechanisms agrees with the regions after
        // the settings dialog.
        ApplyAdditionalMechanisms();
    }
}

// Brings the boxes in line with the set, then writes them back. The main mechanism is enabled
// first, so its box appears ticked, and it is grey because it cannot be dropped. With ISOL as the
// main mechanism all six boxes are grey.
void TMechanismDlg::UpdateAdditionalMechanisms()
{
    EnsureMainMechanismEnabled();
    const int chosen = GetChosenButton();
    for (int i = 0; i < std::ssize(FurtherMechanisms); ++i) {
        const int code = FurtherMechanisms[i];
        Enable(FurtherMechanism + i, code != chosen && chosen != Isol);
        Check(FurtherMechanism + i, code == AbrasionFissionLow ? IsAbrasionFissionEnabled() : IsMechanismEnabled(code));
    }
    ApplyAdditionalMechanisms();
}

// Reads grey boxes as well. The box of the main mechanism must therefore be ticked before this
// runs, or the main mechanism would be taken out of the set; UpdateAdditionalMechanisms sees to
// that.
void TMechanismDlg::ApplyAdditionalMechanisms()
{
    for (int i = 0; i < std::ssize(FurtherMechanisms); ++i) {
        const int code = FurtherMechanisms[i];
        const bool wanted = IsChecked(FurtherMechanism + i);
        if (code == AbrasionFissionLow) EnableAbrasionFission(wanted);
        else if (wanted) EnableMechanism(code);
        else DisableMechanism(code);
    }
}

void TMechanismDlg::Browse(std::string& file, const std::string& directory, const char* filter,
                           std::string (*findFault)(const std::string&))
{
    // The file dialog starts at the present file, or in the directory when there is none. An empty
    // answer means that the user has cancelled, and nothing changes.
    const std::string chosen = user.OpenName(filter, file.empty() ? directory : AbsolutePath(file, directory));
    if (chosen.empty()) return;
    // Without a findFault function the file is accepted unchecked. Otherwise an empty text means
    // that it is usable.
    if (const std::string fault = findFault ? findFault(chosen) : ""; !fault.empty()) {
        user.Show(Box::Error, fault + "\nThe former file stays in use.", "Error!");
        return;
    }
    // Changes only the member of this dialog. Paths() learns of the file on OK.
    file = RelativePath(chosen, directory);
    Recalculate();
}

// ---------------------------------------------------------------- OK

// Only what the pages edit: the dialogs opened from here have changed other options meanwhile.
void TMechanismDlg::StoreOptions()
{
    using O = OptionRecord;
    OptionRecord& options = Options();
    // A cell bound to the draft takes effect only if its field stands in one of these two lists. A
    // new int or double setting has to be added here, or OK drops it without a word.
    for (int O::*option : {&O::energyLossMethod, &O::energyStragglingMethod, &O::EnergyStragShape,
                           &O::EnergyStragMethod,
                           &O::angularStragglingMethod, &O::chargeModel, &O::ChargeStateOptim, &O::UseChargeForEnergy,
                           &O::globalEquilibriumMode, &O::minZGlobal, &O::EquilThickness, &O::ZmQ_AfterReactn,
                           &O::ionization_energy})
        options.*option = draft.*option;
    for (double O::*option : {&O::CoefStraggK1, &O::CoefStraggK2, &O::EnergyValueAuto, &O::G_LeonD, &O::G_LeonA,
                              &O::G_LeonP, &O::UB_Global})
        options.*option = draft.*option;
    // Charge states calculated with the former models must not be used again. The cache is emptied
    // on each OK, whether or not a model has changed.
    ChargeStateCache().Clear();

    // An ion source has no target.
    if (options.mechanism != Isol) return;
    // The former thicknesses are overwritten and not kept here, so going back to another mechanism
    // later does not bring them back.
    Blocks().Target().material.SetThicknessValue(0);
    Blocks().Stripper().material.SetThicknessValue(0);
}

void TMechanismDlg::StoreDatabases()
{
    PathTable& paths = Paths();
    const auto tell = [this](const std::string& problem) {
        if (!problem.empty()) user.Show(Box::Note, problem, Attention);
    };
    // Compares absolute paths, so the same file written in two ways is no change. The result tells
    // the caller whether the data must be read again.
    const auto replace = [](std::string& stored, const std::string& file, const std::string& directory) {
        if (AbsolutePath(stored, directory) == AbsolutePath(file, directory)) return false;
        stored = file;
        return true;
    };

    const bool newMasses = replace(paths.massExcessFile, massFile, paths.userBinDir);
    if (newMasses) {
        tell(Masses().SetParts(massMethod, massDatabase, massFormula));
    } else {
        // With the same file, only the method, the database and the formula are set and applied.
        Masses().SetMethod(massMethod, massDatabase, massFormula);
        Masses().ApplyMethod();
    }
    const bool newIsomers = replace(paths.isomerDatabaseFile, isomerFile, paths.programBinDir);
    if (newIsomers) {
        // A failure is only reported: the new path stays stored, and the list of isomers is
        // rebuilt all the same. The path must be in Paths() by now, as the call is given none.
        if (ReopenIsomerDatabase() != 0) tell(isomerFile + " cannot be read any more.");
        RebuildIsomerList();
    }
    const bool newUserDatabase = replace(paths.userDatabaseFile, userDatabase, paths.userDir);
    // The ini file is written only when one of the three paths has changed; a new mass method
    // alone does not cause it.
    if (newMasses || newIsomers || newUserDatabase) tell(WriteAppIni());
}

void TMechanismDlg::Finish(int result)
{
    constexpr int RefreshSummary = 26202;
    MechanismDialogOpen().reset();
    if (result != Accepted) {
        // The set is the old one again, but the regions may be others.
        EnableAbrasionFission(IsAbrasionFissionEnabled());
        commands.Run(RefreshSummary);
        commands.Run(CheckRates);
        return;
    }
    const int mechanism = Options().mechanism;
    // Moving between regions of abrasion-fission counts as the same mechanism: from
    // AbrasionFissionLow to AbrasionFissionLow + 2 only the summary is refreshed. A real change of
    // mechanism refreshes the whole setup.
    const bool same =
        mechanism == firstMechanism || (IsAbrasionFission(mechanism) && IsAbrasionFission(firstMechanism));
    commands.Run(same ? RefreshSummary : int(RefreshSetup));
}
