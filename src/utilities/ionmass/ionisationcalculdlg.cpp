/*
 * Shows an ion beside its neutral atom and its bare nucleus, and lists the charge states of the
 * element from neutral to one electron left. CheckNucleus keeps both parts in step: it refills the
 * list when Z has changed, rewrites the three columns and selects the row of the current charge.
 * In the other direction, a choice in the list goes to SetCharge. Both directions rely on row
 * number and charge being equal, which holds because FillList adds its rows from q = 0 upwards
 * without a gap.
 */
#include "utilities/ionmass/ionisationcalculdlg.h"

#include "nucdata/kinematics.h"
#include "nucdata/tables/ionization.h"
#include "platform/novalue.h"
#include "platform/options.h"
#include "platform/text.h"
#include "transport/temporarily.h"
#include "ui/windowtools.h"
#include "windows/webpages.h"

#include <QtWidgets>

namespace {

constexpr char Notes[] =
    "Data: NIST Atomic Spectra Database, extrapolated for heavy ions (configurations marked with \"?\").\n"
    "The table holds 1 <= Z <= 110; heavier ions get no correction for the binding of their electrons.\n"
    "Total binding energies (TBE) are sums of ionization energies:   Mi(A,Z,Q) = Ma(A,Z) - Q*Me+TBE(0)-TBE(Q)\n"
    "Shl.: the outermost shell.   IsoelSeq: the neutral atom with as many electrons.\n"
    "Ioniz,Energy (keV): to remove the next electron.   Total BE (keV): to remove all that are left.\n"
    "[Ne] = 1s2.2s2.2p6,   [Ar] = [Ne].3s2.3p6,   [Kr] = [Ar].3d10.4s2.4p6,   [Cd] = [Kr].4d10.5s2,\n"
    "[Xe] = [Cd].5p6,   [Hg] = [Xe].4f14.5d10.6s2,   [Rn] = [Hg].6p6";

// The nucleus, and a ring that grows with the outermost shell, 0 to 7.
QIcon DrawShell(int shell)
{
    QPixmap picture(48, 48);
    picture.fill(Qt::transparent);
    QPainter painter(&picture);
    painter.setRenderHint(QPainter::Antialiasing);
    const QPointF centre(24, 24);
    // Shell 7 gives hue 294, still below the 360 at which Qt's hue range ends.
    const QColor colour = QColor::fromHsv(shell * 42, 230, 190);
    painter.setPen(QPen(colour, 4));
    painter.setBrush(QColor(colour.red(), colour.green(), colour.blue(), 60));
    // Shell 7 gives a radius of 22, and the outer half of the pen adds 2: exactly the 24 from
    // centre to edge. A larger shell number would be cut off.
    painter.drawEllipse(centre, 8 + 2 * shell, 8 + 2 * shell);
    painter.setPen(Qt::NoPen);
    painter.setBrush(Qt::black);
    painter.drawEllipse(centre, 3.5, 3.5);
    return picture;
}

}  // namespace

TIonisationCalculDlg::TIonisationCalculDlg(Host host)
    : TCN1Dlg(host, SettingFragment(), "Ion Mass Calculator  /  Ionization Energy Database", ChartButton::InPlace, Derived())
{
    lowestCharge = 0;
    // An element with fewer electrons than the option asks for starts neutral: Z = 2 with 3
    // electrons would otherwise give a charge of -1.
    nucleus.SetQ(std::max(nucleus.GetZ() - Options().sectionElectrons.front(), 0));
    QTreeWidget* list = Table(List, {"Shl.   Z", "Q   ", "IsoelSeq", "  Ground Shells", "Ioniz,Energy", "Total BE"});
    for (int column : {4, 5}) list->headerItem()->setText(column, list->headerItem()->text(column) + " (keV)");
    list->header()->setSectionResizeMode(QHeaderView::ResizeToContents);
    list->header()->setSectionResizeMode(3, QHeaderView::Stretch);
    // Only the shell column may take the spare width; a stretching last section would compete for
    // it.
    list->header()->setStretchLastSection(false);
    Label(Title)->setAlignment(Qt::AlignCenter);
    Arrange({{NucleusBox("Ion"), MassBox()}, {Control(Title)}, {list}, {Notes}}, QDialogButtonBox::Close);
    findChild<QDialogButtonBox*>()->addButton(Button(Link, "Link", "web"), QDialogButtonBox::ActionRole);
    SetText(Cancel, "Quit");
    NoDefaultButton(this);
    Tint(this, {210, 220, 235}, {85, 0, 0});
    TintList(list, {220, 230, 249}, {50, 0, 100});
    On(Link, [this] { OpenSite(user, "AtomicSpectra", "PhysRefData/ASD/ionEnergy.html"); });
    // The row number is used as the charge, so a negative one is passed over.
    On(List, [this] { if (Chosen(List) >= 0) SetCharge(Chosen(List)); });
    ShowNucleus();
}

QWidget* TIonisationCalculDlg::MassBox()
{
    const auto row = [this](int id, const char* label, const char* unit) {
        for (int i = 0; i < 3; ++i) Label(id + i)->setMinimumWidth(fontMetrics().horizontalAdvance("[Xe].4f14.5d10.6s"));
        return Row{label, Control(id), Control(id + 1), Control(id + 2), unit};
    };
    return Group("Masses", {{"", "Q=0\natom", Label(IonHeading), "Q=Z\nfull stripped", ""},
                            row(Shells, "Ground shell configuration", ""), row(Binding, "Total binding energy", "keV"),
                            row(Mass, "Mass", "amu"), row(MassInGeV, "", "GeV")});
}

void TIonisationCalculDlg::CheckNucleus(bool refuse)
{
    TCN1Dlg::CheckNucleus(refuse);
    // Held until the method returns, FillList included. It must stay a named variable, as a
    // temporary would end on this very line.
    const Temporarily withBinding(Options().ionization_energy, 1);
    const int Z = nucleus.GetZ();
    // Stores the new Z and compares the old one in a single step. A new charge or mass number
    // alone, such as 10+ to 11+, keeps the rows.
    if (std::exchange(listedZ, Z) != Z) FillList();

    // Above the last Z of the table the shells and binding energies stay blank, while the masses
    // are still shown.
    const bool isIon = GetNucleusState() != -1, inTable = isIon && Z <= s_ionization::HighestZ;
    const s_ionization& table = IonisationEnergies();
    SetText(IonHeading, Format("Q=%d\nion", nucleus.GetQ()));
    int column = 0;
    for (int q : {0, nucleus.GetQ(), Z}) {
        SetText(Shells + column, inTable ? table.GetShellText(Z, q) : "");
        SetText(Binding + column, inTable ? Format("%.3f", 0.001 * table.GetElectronBinding(Z, q)) : "");
        SetText(Mass + column, isIon ? Format("%.5f", nucleus.GetIonMass(q)) : "");
        // The column advances here, so this call must stay the last of the four. A mass of 12 amu
        // gives about 0.001 * 931.494 * 12 = 11.178 GeV.
        SetText(MassInGeV + column++, isIon ? Format("%.6f", 0.001 * MassUnit_MeV * nucleus.GetIonMass(q)) : "");
    }
    // Has to follow the refill, which clears the rows. A bare nucleus, Q = Z, has no row of its
    // own.
    Choose(List, nucleus.GetQ());
}

void TIonisationCalculDlg::FillList()
{
    auto* list = static_cast<QTreeWidget*>(Control(List));
    // Clearing and refilling could otherwise trigger the list's handler, which would set a charge
    // from a half-built list.
    const QSignalBlocker silent(list);
    list->clear();
    const int Z = nucleus.GetZ();
    SetText(Title, Format("\"%s\"      ----      Z = %d      ----      %s", Trim(ElementSymbol(Z)).c_str(), Z,
                          std::string(ElementName(Z)).c_str()));
    // The title is already set, so a heavier element shows its name above an empty list.
    if (Z > s_ionization::HighestZ) return;
    const s_ionization& table = IonisationEnergies();
    // Stops before q = Z, where no electron is left to remove. Carbon gets the rows 0+ to 5+, and
    // its 4+ row names He, since 6 - 4 = 2.
    for (int q = 0; q < Z; ++q) {
        QStringList texts;
        for (const std::string& text : {Format("   %d", Z), Format("%d+", q), Trim(ElementSymbol(Z - q)), table.GetShellText(Z, q),
                                        NumberText("%.4f", 0.001 * table.GetStateIonisationEnergy(Z, q)),
                                        Format("%.3f", 0.001 * table.GetElectronBinding(Z, q))})
            texts << QString::fromStdString(text);
        auto* row = new QTreeWidgetItem(list, texts);
        row->setIcon(0, DrawShell(table.GetShellPicture(Z, q)));
        row->setTextAlignment(1, Qt::AlignRight | Qt::AlignVCenter);
        row->setTextAlignment(2, Qt::AlignCenter);
    }
}
