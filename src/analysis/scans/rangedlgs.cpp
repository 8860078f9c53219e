#include "analysis/scans/rangedlgs.h"

#include "beamline/blocks/block_compound.h"
#include "nucdata/collision/csfile.h"
#include "nucdata/proj.h"
#include "nucdata/reglage.h"
#include "platform/options.h"
#include "platform/text.h"
#include "platform/user.h"
#include "reactions/mechanismnames.h"
#include "reactions/usercs/dialogopen.h"

static bool IsFusion() { return Options().mechanism == Mechanism::FusionResidue; }

// ---------------------------------------------------------------- what both have

RangeDialog::RangeDialog(Host host, const std::string& headline, int lastZ)
    : Dialog(host, "Choose a range to calculate"), patience(new QTimer(this))
{
    QLabel* const head = Label(Headline, headline.c_str());
    QFont bold = head->font();
    bold.setBold(true);
    head->setFont(bold);
    head->setAlignment(Qt::AlignCenter);
    Radio(AllNuclei, "All nuclei");
    Radio(DownToZ, "down to Z=");
    Edit(LastZ, Positive, 11);
    SetText(LastZ, std::to_string(lastZ));
}

void RangeDialog::Compose(const QList<Row>& choices, const QList<Row>& below)
{
    QList<Row> rows{{Control(Headline)}, {Group("", choices)}};
    Arrange(rows << below, QDialogButtonBox::Cancel);
    findChild<QDialogButtonBox*>()->addButton(Button(Calculate, "Calculate", "ok"), QDialogButtonBox::ActionRole);
    static_cast<QPushButton*>(Control(Cancel))->setAutoDefault(false);
    Check(DownToZ);
    Control(LastZ)->setFocus();

    On(Calculate, [this] { CmCalculate(); });
    connect(static_cast<QLineEdit*>(Control(LastZ)), &QLineEdit::returnPressed, this, [this] { CmCalculate(); });
    for (QAbstractButton* button : findChildren<QAbstractButton*>())
        connect(button, &QAbstractButton::pressed, patience, &QTimer::stop);
    for (QRadioButton* choice : findChildren<QRadioButton*>())
        connect(choice, &QAbstractButton::clicked, this, [this] { SetReadOnly(LastZ, IsChecked(AllNuclei)); });
    for (QLineEdit* cell : findChildren<QLineEdit*>()) connect(cell, &QLineEdit::textEdited, patience, &QTimer::stop);

    patience->setSingleShot(true);
    patience->callOnTimeout([this] {
        Check(AllNuclei);
        CmCalculate();
    });
    patience->start(5000);
}

// A residue may have all the protons of the compound nucleus.
int RangeDialog::GetHighestZ()
{
    return Projectile().GetZ() + (IsFusion() ? Blocks().Target().material.GetMainZ() : 0);
}

int RangeDialog::ReadLastZ()
{
    patience->stop();
    if (IsChecked(AllNuclei)) return 1;
    if (Number(LastZ) >= 1 && Number(LastZ) < GetHighestZ() + 1) return static_cast<int>(Number(LastZ));
    user.Show(Box::Error, "Illegal value has been input!", "Error!");
    return 0;
}

// ---------------------------------------------------------------- abrasion-ablation

static int ProposeLastZ(const Celement& nucleus, int lastZ, int highestZ)
{
    lastZ = std::min(lastZ, nucleus.GetZ());
    if (lastZ < 1 || lastZ > highestZ) lastZ = std::min(CurrentNucleus().GetZ(), nucleus.GetZ());
    return std::clamp(lastZ, 1, highestZ);
}

TLastZDlg::TLastZDlg(Host host, const Celement& nucleus, AblationRange& range)
    : RangeDialog(host, IsFusion() ? ReactionMechanismNames[Mechanism::FusionResidue] : "Abrasion-Ablation",
                  ProposeLastZ(nucleus, range.lastZ, GetHighestZ())),
      nucleus(nucleus), range(range)
{
    QLineEdit* const value = Edit(CrossSection, Real, 11);
    Compose(
        {{Control(AllNuclei)}, {Control(DownToZ), Control(LastZ)}},
        {{Group("or the cross section of this nucleus alone", {{Label(Nucleus, Trim(nucleus.GetName()).c_str()), value,
                                                                "mb", Button(InputValue, "Input  value")}})}});
    for (int id : {CrossSection, InputValue}) Enable(id, UserCSDialogOpen() == 0);
    On(InputValue, &TLastZDlg::CmInputValue);
    connect(value, &QLineEdit::returnPressed, this, &TLastZDlg::CmInputValue);
}

void TLastZDlg::CmCalculate()
{
    const int lowestZ = ReadLastZ();
    if (lowestZ < 1) return;
    range.minimumZ = lowestZ;
    if (IsChecked(DownToZ)) range.lastZ = lowestZ;
    answer = AblationRange::Answer::Calculate;
    QDialog::accept();    // the cell that was not used may be empty
}

void TLastZDlg::CmInputValue()
{
    Patience().stop();
    if (!(Value(CrossSection) > 0) ||
        UserCrossSections().SetEntry(nucleus, Value(CrossSection), 0, Options().mechanism) < 0) {
        user.Show(Box::Note, "Cross section\ninput value\nis invalid", "Attention!");
        return;
    }
    Options().CrossSection_FitFile = 1;
    commands.Post(CheckRates);    // the whole list counts from now on
    commands.Post(RefreshMechanism);
    answer = AblationRange::Answer::ValueTyped;
    QDialog::accept();
}

void ConnectAblationQuestion(Host host)
{
    // A refusal holds for the calculation that asked: timers wait until that is over.
    auto* refusal = new QTimer(&host.commands);
    refusal->setSingleShot(true);
    AblationRangeSettings().question = [=](User&, const Celement& nucleus, AblationRange& range) {
        if (range.escapeRequested && refusal->isActive()) return AblationRange::Answer::Cancel;
        TLastZDlg dialog(host, nucleus, range);
        dialog.exec();
        if (dialog.GetAnswer() != AblationRange::Answer::Calculate) refusal->start(0);
        return dialog.GetAnswer();
    };
    QObject::connect(refusal, &QObject::destroyed, [] { AblationRangeSettings().question = nullptr; });
}

// ---------------------------------------------------------------- secondary reactions

static Celement LimitToBeam(const Celement& nucleus)
{
    return {std::min(nucleus.GetZ(), Projectile().GetZ()), std::min(nucleus.GetN(), Projectile().GetN())};
}

TLastZ_SR_Dlg::TLastZ_SR_Dlg(Host host, Celement& lowest)
    : RangeDialog(host, "Secondary reactions", LimitToBeam(lowest).GetZ()), lowest(lowest)
{
    Compose({{Control(AllNuclei)},
             {Control(DownToZ), Beside({Control(LastZ), "N=", Label(LastN)})},
             {Radio(LeftmostIsotope, "Z as previous, but N corresponds to\nthe left most isotope")}});
    SetText(LastN, std::to_string(LimitToBeam(lowest).GetN()));
}

void TLastZ_SR_Dlg::CmCalculate()
{
    const int Z = ReadLastZ();
    if (Z < 1) return;
    lowest.Set(Z, IsChecked(DownToZ) ? LimitToBeam(lowest).GetN() : 0);
    QDialog::accept();
}

bool ChooseSecondaryReactionRange(Host host, Celement& lowest)
{
    int& prompt = AblationRangeSettings().promptMode;
    if (prompt == AblationRange::Calculate || prompt == AblationRange::Refused) {
        lowest = LimitToBeam(lowest);
        return true;
    }
    const bool accepted = TLastZ_SR_Dlg(host, lowest).exec();
    if (prompt == AblationRange::AskOnce) prompt = accepted ? AblationRange::Calculate : AblationRange::Refused;
    return accepted;
}

AreaHooks AskingForRange(Host host)
{
    return {.chooseRange = [host](Celement& lowest) { return ChooseSecondaryReactionRange(host, lowest); }};
}
