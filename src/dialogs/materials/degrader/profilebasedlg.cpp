#include "dialogs/materials/degrader/profilebasedlg.h"

#include "platform/files.h"
#include "platform/options.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "transport/degrader/degraderplots.h"
#include "windows/commentsdlg.h"
#include "windows/lists/listwin.h"

#include <QtWidgets>

using Kind = CurvedProfileBase::Kind;

static std::string InFolder(const std::string& name) { return AbsolutePath(name, Paths().degraderDir); }

std::string DescribeStorage(bool exists, bool internal, const std::string& fileName)
{
    if (!exists) return "no current profile!";
    if (internal) return "= internal profile =";
    return fileName.empty() ? "no attached file!" : ExtractFileName(fileName, true);
}

TProfileBaseDlg::TProfileBaseDlg(Host host, BLOCK_Wedge_Dlg& data, const char* title, Kind kind, const char* givenMode)
    : TCurvedBaseDlg(host, data, title, Scanning::OnRequest), working(kind), givenMode(givenMode), current(kind)
{
    const bool curved = kind == Kind::CurvedProfile;
    if (curved && wedge.profile) current = *wedge.profile;
    if (!curved && wedge.customShape) current = *wedge.customShape;
    internal = curved ? wedge.IsProfileReadInternal() : wedge.IsCustomReadInternal();
    fileName = curved ? wedge.GetProfileFileName() : wedge.GetCustomFileName();
}

Row TProfileBaseDlg::ProfileBoxes(const QList<Row>& own, const QList<Row>& ownOfCurrent)
{
    const auto button = [this](int id, const char* text, const char* icon) {
        QWidget* made = Button(id, text, icon);
        made->setSizePolicy(QSizePolicy::MinimumExpanding, QSizePolicy::Fixed);
        return made;
    };
    QList<Row> rows = {{"Chose mode", ComboBox(ProfileMode), Gap()},
                       {"X0", Edit(Offset, "0-9.", 20), "mm"},
                       {"L", Edit(Length, "0-9.", 20), "mm"},
                       {"e0", Label(CentralThickness), "micron"}};
    Control(Offset)->setToolTip("From the start of the profile to the axis");
    Control(Length)->setToolTip("Length of the profile");
    static_cast<QComboBox*>(Control(ProfileMode))->setSizeAdjustPolicy(QComboBox::AdjustToContents);
    rows << own
         << Row{Beside({Button(Calculate, "Calculate", "calculator"), Button(PlotProfile, "Plot", "plot"),
                        Button(MakeCurrent, "Make it as Current", "right")})};
    QWidget* method = Group("Method to keep the profile",
                            {{Radio(Attached, "Attached profile file"), button(Browse, "Browse", "open")},
                             {Radio(Internal, "Inside KOVA++ file")}});
    const QList<Row> kept = {
        {Beside({Label(Storage), Gap(), "Wedge angle", Label(CurrentAngle), "mrad"})},
        {method},
        {button(Load, "Load profile from file", "open"), button(Save, "Save current profile", "save")},
        {button(See, " See current profile", "text"), button(Erase, "Erase current profile", "erase")},
        {button(Comments, "Comments", "info"), Gap()}};
    auto* both = new QGridLayout;
    both->setSpacing(10);
    both->addWidget(Group("Calculation of the profile", rows), 0, 0);
    both->addWidget(Group("Current profile", kept + ownOfCurrent), 0, 1);
    return {both};
}

void TProfileBaseDlg::StartProfile(Mode firstMode)
{
    SetNumber(Offset, "%.4f", X0_mm);
    SetNumber(Length, "%.4f", L_mm);
    Check(internal ? Internal : Attached);
    SetMode(current.HasData() ? Current : firstMode);
    PlaneChanged();

    On(Offset, [this] { X0_mm = Number(Offset), changed = true, UpdateProfileView(); });
    On(Length, [this] { L_mm = Number(Length), changed = true, UpdateProfileView(); });
    On(ProfileMode, [this] { SetMode(Mode(Chosen(ProfileMode))); });
    On(Calculate, &TProfileBaseDlg::CmCalculate);
    On(PlotProfile, &TProfileBaseDlg::CmPlot);
    On(MakeCurrent, &TProfileBaseDlg::CmMakeCurrent);
    for (int id : {Load, Browse}) On(id, &TProfileBaseDlg::CmLoad);
    On(Save, [this] {
        if (const std::string path = AskFile(true); !path.empty()) current.Write(user, path);
    });
    On(See, [this] {
        if (const std::string path = InFolder("current_temp"); current.Write(user, path) > 0)
            ShowTextFile(Here(), path);
    });
    On(Erase, &TProfileBaseDlg::CmErase);
    On(Comments, &TProfileBaseDlg::CmComments);
    for (int id : {Attached, Internal}) On(id, &TProfileBaseDlg::StorageChanged);
    Store([this] { StoreInWedge(); });
}

// ---------------------------------------------------------------- modes

double TProfileBaseDlg::GetCentralThickness() const
{
    return wedge.material.GetThicknessInUnit(ThicknessUnit::MicronPath);
}

void TProfileBaseDlg::SetMode(Mode chosen)
{
    changed = true;
    if (chosen == Current) return SelectCurrent();
    mode = chosen;
    UpdateProfileView();
}

void TProfileBaseDlg::SelectCurrent()
{
    mode = Current;
    working = current;
    working.CalcFromThickness(GetCentralThickness());
    currentAngle_mrad = working.angle_mrad;
    SetNumber(Offset, "%.4f", X0_mm = working.X0_mm);
    SetNumber(Length, "%.4f", L_mm = working.L_mm);
    UpdateProfileView();
}

void TProfileBaseDlg::UpdateProfileView()
{
    const bool exists = current.HasData();
    if (static_cast<QComboBox*>(Control(ProfileMode))->count() != 3 + exists) {
        std::vector<std::string> modes = {"Achromatic", "Monochromatic", givenMode};
        if (exists) modes.push_back("Current profile");
        SetLines(ProfileMode, modes);
    }
    Choose(ProfileMode, mode);
    for (int id : {Offset, Length}) SetReadOnly(id, mode == Current);
    const bool calculated = mode == Current || !changed;
    Enable(Calculate, !calculated);
    Enable(PlotProfile, calculated);
    Enable(MakeCurrent, mode != Current && calculated && working.e0_um > 0);
    for (int id : {See, Erase, Comments}) Enable(id, exists);
    Enable(Load, internal);
    Enable(Save, internal && exists);
    Enable(Browse, !internal);
    SetText(CurrentAngle, HasValue(currentAngle_mrad) ? NumberText("%.4f", currentAngle_mrad) : " ");
    SetText(Storage, DescribeStorage(exists || !internal, internal, fileName));
}

bool TProfileBaseDlg::BuildWorkingGrid()
{
    if (!(L_mm > 0 && X0_mm <= L_mm)) {    // the axis must cross the profile
        user.Show(Box::Error, "Check cells!", "Error!");
        return false;
    }
    working.Build(Options().NPwedge, X0_mm, L_mm);
    changed = true;
    return true;
}

// ---------------------------------------------------------------- the current profile and its file

// The main window asks for the files of degraders.
std::string TProfileBaseDlg::AskFile(bool save)
{
    const bool curved = current.kind == Kind::CurvedProfile;
    PathTable& paths = Paths();
    bool& chosen = curved ? paths.wedgeProfileChosen : paths.customShapeChosen;
    chosen = false;
    commands.Run((curved ? 19025 : 19037) + save);
    return chosen ? InFolder(curved ? paths.wedgeProfileFile : paths.customShapeFile) : "";
}

void TProfileBaseDlg::CmMakeCurrent()
{
    WriteProfileHeader(working, data, Text(ProfileMode), working.angle_mrad);
    if (!internal) {
        const std::string path = AskFile(true);
        if (path.empty() || working.Write(user, path) < 0) return;
        fileName = RelativePath(path, Paths().degraderDir);
    }
    wedge.aim = ProfileAim(mode);
    current = working;
    SelectCurrent();
}

void TProfileBaseDlg::CmLoad()
{
    const std::string path = AskFile(false);
    if (path.empty() || current.Read(user, path) < 0) return;
    current.CalcFromThickness(GetCentralThickness());
    if (!internal) fileName = RelativePath(path, Paths().degraderDir);
    SetMode(Current);
}

void TProfileBaseDlg::CmErase()
{
    current.Clear();
    fileName.clear();
    currentAngle_mrad = NoValue;
    SetMode(mode == Current ? Achromatic : mode);
}

void TProfileBaseDlg::CmComments()
{
    CurvedProfileBase commented = current;
    if (!TCommentsDlg(Here(), commented.texts[6]).exec()) return;
    if (internal || fileName.empty() || commented.Write(user, InFolder(fileName)) > 0) current = commented;
}

void TProfileBaseDlg::StorageChanged()
{
    if (internal == IsChecked(Internal)) return;
    internal = !internal;
    CmErase();
    if (!internal) CmLoad();
}

template <class Profile>
static void Replace(OwnedProfile<Profile>& kept, const CurvedProfileBase& profile)
{
    if (!profile.HasData()) return kept.reset();
    if (!kept) kept = std::make_unique<Profile>();
    kept->CopyFrom(profile);
}

void TProfileBaseDlg::StoreInWedge()
{
    const std::string name = internal ? "" : fileName;
    if (current.kind == Kind::CurvedProfile) {
        Replace(wedge.profile, current);
        wedge.SetProfileReadInternal(internal);
        wedge.SetProfileFileName(name);
    } else {
        Replace(wedge.customShape, current);
        wedge.SetCustomReadInternal(internal);
        wedge.SetCustomFileName(name);
    }
}
