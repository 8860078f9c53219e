// What holds for the dialogs of all optical blocks.

#include "dialogs/optics/blocks/blockdialogs.h"

#include "beamline/blocks/block_d.h"
#include "dialogs/optics/delay/delaydlg.h"
#include "dialogs/optics/drifts/driftdlg.h"
#include "dialogs/optics/drifts/equaddlg.h"
#include "dialogs/optics/drifts/multipoledlg.h"
#include "dialogs/optics/drifts/rotatedlg.h"
#include "dialogs/optics/drifts/shiftdlg.h"
#include "dialogs/optics/electric/elecdipoledlg.h"
#include "dialogs/optics/electric/wiendlg.h"
#include "dialogs/optics/magnets/d6dlg.h"
#include "dialogs/optics/magnets/dipoletransportdlg.h"
#include "dialogs/optics/magnets/gnsdlg.h"
#include "dialogs/optics/magnets/soldlg.h"
#include "dialogs/optics/matrix/blockopticmatrixdlg.h"
#include "dialogs/optics/rf/buncherdlg.h"
#include "dialogs/optics/rf/kickerdlg.h"
#include "platform/text.h"
#include "windows/blockdialogs/accdlg.h"
#include "windows/blockdialogs/blockoptiondlg.h"

#include <gmock/gmock.h>

namespace {

using enum BlockKind;
using Drive = std::function<void(Dialog&)>;

void Tune(Dialog& d) { Press(d, TDOB::FromPrevious); }

void CalculateDipole(Dialog& d)
{
    using T = TDipoleTransportDlg;
    DoBehind(d, TBrhoDlg::MatrixCalculations, {{T::FieldIndex, "0.5"}, {T::Calculate}});
}

void CalculateElement(Dialog& d, int settings, const char* field)
{
    NextDialog<Dialog>([=](Dialog& element) {
        Do(element, {{TQuadrupoleDlg::Length, "0.3"}, {TQuadrupoleDlg::Field, field}});
        DoBehind(element, TQuadrupoleDlg::Calculate, {});
        Press(element, Dialog::Ok);
    });
    Press(d, settings);
}

struct Kind {
    const char* name;
    BlockKind kind;
    Drive set;    // to something that lets 42S pass, and tunes it
    DriftMode mode = DriftMode::Standard;
};

const Kind Kinds[] = {
    {"Dipole", Dipole,
     [](Dialog& d) {
         Do(d, {{TDOB::ElementModeButton}, {TBrhoDlg::Angle, "12.3456789"}, {TDOB::FromPrevious}});
         CalculateDipole(d);
     }},
    {"Wien", Wien,
     [](Dialog& d) {
         Do(d, {{TDOB::ElementModeButton},
                {TWienDlg::FilterLength, "2"},
                {TDOB::Value, "2000.123456"},
                {TDOB::FromPrevious}});
         DoBehind(d, TWienDlg::CalculateMatrix, {});
     }},
    {"BeamLine", Drift, [](Dialog& d) { Press(d, TDriftDlg::ShowBrho); }, DriftMode::BeamLine},
    {"Drift", Drift, [](Dialog& d) { DoBehind(d, TDriftDlg::CalculateMatrix, {}); }},
    {"Multipole", Drift, [](Dialog& d) { CalculateElement(d, TDriftDlg::MultipoleSettings, "3.1234567"); },
     DriftMode::Multipole},
    {"EQuad", Drift, [](Dialog& d) { CalculateElement(d, TDriftDlg::EQuadSettings, "50.1234567"); },
     DriftMode::ElectricQuadrupole},
    {"Rotation", Rotate, [](Dialog& d) { Pick(d, TRotateDlg::Angle, 2); }},
    {"Shift", Shift,
     [](Dialog& d) {
         Do(d, {{TShiftDlg::Centimetres}, {TShiftDlg::X, "0.123456"}});
     }},
    {"Deflector", ElecDip,
     [](Dialog& d) {
         Do(d, {{TDOB::ElementModeButton}, {TElecDipoleDlg::Angle, "5.123456"}, {TDOB::FromPrevious},
                {TElecDipoleDlg::MatrixCalculations}});
     }},
    {"GasFilled", GasFS,
     [](Dialog& d) {
         Do(d, {{TGNSDlg::Pressure, "1.23456"}, {TDOB::FromPrevious}});
     }},
    {"Compensating", CompDip,
     [](Dialog& d) {
         Do(d, {{TD6Dlg::Inclination, "7.123456"}, {TDOB::FromPrevious}, {TD6Dlg::FindMinimum}});
         CalculateDipole(d);
     }},
    {"Separator", RFsepar,
     [](Dialog& d) {
         Do(d, {{TKickerDlg::FirstPosition + 3}, {TDOB::FromPrevious}});
     }},
    {"Buncher", RFbuncher,
     [](Dialog& d) {
         Do(d, {{TDOB::Value + 1, "1500"}, {TDOB::FromPrevious}});
     }},
    {"Solenoid", Solenoid,
     [](Dialog& d) {
         Do(d, {{TSolDlg::CoilLength, "1.234567"}, {TDOB::FromPrevious}});
     }},
    {"Delay", Delay, [](Dialog& d) {
         Do(d, {{TDelayDlg::TimeSection}, {TDelayDlg::TimeSection + TDelayDlg::RegionValue, "0.123456"}});
     }}};

struct EveryKind : BlockDialogs, testing::WithParamInterface<Kind> {
    BLOCK_Optic& AppendAndSet()
    {
        AppendDrift(1);
        BLOCK_Optic& block = GetParam().kind == Drift ? AppendDrift(0.5, GetParam().mode) : Append(GetParam().kind);
        user.answers.assign(20, Answer::Yes);
        EXPECT_TRUE(Edit(block, [](Dialog& d) {
            GetParam().set(d);
            Press(d, Dialog::Ok);
        })) << testing::PrintToString(user.heard);
        return block;
    }
};

// Every cell gets another number, every switch is thrown and every list turned on; twice, for those that wake up.
void ChangeEverything(Dialog& dialog)
{
    for (int pass = 0; pass < 2; ++pass)
        for (QWidget* control : dialog.findChildren<QWidget*>()) {
            if (control->window() != &dialog || !control->isEnabled() || !control->isVisible()) continue;
            if (auto* cell = qobject_cast<QLineEdit*>(control); cell && !cell->isReadOnly()) {
                const double value = cell->text().toDouble();
                const bool whole = cell->maxLength() < 5;
                cell->selectAll();
                for (const QChar c : QString::number(whole ? value + 1 : 0.9 * value + 0.2, 'f', whole ? 0 : 4))
                    SendKey(cell, c.unicode(), c);
            }
            if (auto* list = qobject_cast<QComboBox*>(control)) {
                list->setCurrentIndex((list->currentIndex() + 1) % list->count());
                Q_EMIT list->activated(list->currentIndex());
            }
            if (auto* button = qobject_cast<QAbstractButton*>(control); button && button->isCheckable())
                if (pass == 0 || !button->isChecked()) button->click();
        }
}

TEST_P(EveryKind, SetByMouseSavedAndOpenedAgainItGivesTheSameRate)
{
    const double before = FreshRate();
    AppendAndSet();
    const double rate = FreshRate();
    EXPECT_GT(rate, 0.1 * before);
    EXPECT_LT(rate, 1.01 * before);
    ASSERT_EQ(WriteDocumentFile(folder + "/line.kpp", FilePart::Document), "");
    OpenSetup(folder + "/line.kpp");
    EXPECT_NEAR(FreshRate(), rate, 1e-4 * rate);
}

TEST_P(EveryKind, CancelAndAnIdleOkLeaveTheDocumentAsItWas)
{
    Options().chargeStatesOn = true;
    BLOCK_Optic& block = AppendAndSet();
    TuneBlockForFragment(Append(Dipole));
    for (const bool enabled : {true, false}) {
        SCOPED_TRACE(enabled ? "enabled" : "disabled");
        block.SetEnabled(enabled);
        Refresh();
        const std::string before = SavedText();
        Edit(block, [&](Dialog& d) {
            user.answers.assign(20, Answer::No);
            ChangeEverything(d);
            EXPECT_NE(SavedText(), before);
            if (d.Has(TDOB::FromPrevious) && GetParam().kind != Drift) Tune(d);
            if (d.Has(TDOB::FromNext)) Press(d, TDOB::FromNext);
            user.answers.assign(20, Answer::Yes);
            switch (GetParam().kind) {
                case CompDip: Press(d, TD6Dlg::FindMinimum); [[fallthrough]];
                case Dipole: CalculateDipole(d); break;
                case ElecDip: Press(d, TElecDipoleDlg::MatrixCalculations); break;
                case Wien: DoBehind(d, TWienDlg::CalculateMatrix, {}); break;
                case Drift:    // as the other kind of element
                    if (GetParam().mode != DriftMode::Multipole) {
                        Press(d, TDriftDlg::Multipole);
                        CalculateElement(d, TDriftDlg::MultipoleSettings, "2");
                    } else CalculateElement(d, TDriftDlg::EQuadSettings, "20");
                    break;
                default: break;
            }
            Press(d, Dialog::Cancel);
        });
        EXPECT_EQ(SavedText(), before);

        const auto idle = [](Dialog& d) { Press(d, Dialog::Ok); };
        const int refreshed = refreshes;
        EXPECT_TRUE(Edit(block, idle));
        EXPECT_EQ(refreshes, refreshed + 1) << "a warning would come twice";
        EXPECT_EQ(SavedText(), before);

        if (GetParam().mode < DriftMode::Multipole) continue;
        const auto run = [&](Drive drive) {
            NextDialog<Dialog>(std::move(drive));
            auto& drift = static_cast<BLOCK_Drift&>(block);
            GetParam().mode == DriftMode::Multipole ? TMultipoleDlg(host, drift).exec() : TEQuadDlg(host, drift).exec();
            EXPECT_EQ(SavedText(), before);
        };
        run([](Dialog& d) {
            ChangeEverything(d);
            DoBehind(d, TQuadrupoleDlg::Calculate, {});
            Press(d, Dialog::Cancel);
        });
        EXPECT_THAT(user.heard.back(), testing::EndsWith("| Check the matrix!"));
        run(idle);
    }
}

TEST_P(EveryKind, WhateverOkTakesComesBackFromTheFile)
{
    BLOCK_Optic& block = AppendAndSet();
    const std::string path = folder + "/line.kpp";
    const auto typedCells = [](Dialog& d) {
        QList<QLineEdit*> cells = d.findChildren<QLineEdit*>();
        cells.removeIf([](QLineEdit* cell) { return !cell->isVisible() || !cell->isEnabled() || cell->isReadOnly(); });
        return cells;
    };
    int count = 0;
    Edit(block, [&](Dialog& d) { count = int(typedCells(d).size()); });
    ASSERT_EQ(WriteDocumentFile(folder + "/start.kpp", FilePart::Document), "");

    for (int i = 0; i < count; ++i)
        for (const char* text : {"-1.5", "0.0004", "400", "20000000"}) {
            SCOPED_TRACE(Format("cell %d: %s", i, text));
            OpenSetup(folder + "/start.kpp");
            user.answers.assign(20, Answer::Yes);
            if (!Edit(*Blocks().Last(), [&](Dialog& d) {
                    typedCells(d)[i]->selectAll();
                    typedCells(d)[i]->insert(text);
                    Press(d, Dialog::Ok);
                }))
                continue;
            ASSERT_EQ(WriteDocumentFile(path, FilePart::Document), "");
            OpenSetup(path);    // without a complaint
        }
}

INSTANTIATE_TEST_SUITE_P(, EveryKind, testing::ValuesIn(Kinds), [](const auto& info) { return info.param.name; });

TEST_F(BlockDialogs, OkRefusesImpossibleValues)
{
    constexpr int time = TDelayDlg::TimeSection, efficiency = TDelayDlg::EfficiencySection,
                  value = TDelayDlg::RegionValue;
    const struct { const char* what; BlockKind kind; int press; Step bad; } cases[] = {
        {"no number", Dipole, 0, {TDOB::Value + 1, "1.2.3"}},
        {"empty", Shift, 0, {TShiftDlg::AngleY, ""}},
        {"pressure", GasFS, 0, {TGNSDlg::Pressure, "0"}},
        {"density", GasFS, 0, {TGNSDlg::Density, "0"}},
        {"gap of plates", ElecDip, 0, {TElecDipoleDlg::PlateGap, "0"}},
        {"gap of electrodes", RFsepar, 0, {TKickerDlg::ElectrodeGap, "-4"}},
        {"gap of a cavity", RFbuncher, 0, {TBuncherDlg::FieldLength, "0"}},
        {"delay", Delay, time, {time + value, "-1"}},
        {"efficiency", Delay, efficiency, {efficiency + value + 2, "100.1"}},
        {"negative field", Dipole, 0, {TDOB::Value + 1, "-1.5"}},
        {"platform beyond its range", CompDip, 0, {TD6Dlg::Inclination, "26"}}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        BLOCK& block = Append(c.kind);
        const std::string before = SavedText();
        user.heard.clear();
        EXPECT_FALSE(Edit(block, [&](Dialog& d) {
            if (c.press) Press(d, c.press);
            Do(d, {c.bad, {Dialog::Ok}});
            EXPECT_EQ(user.heard.size(), 1u);
        }));
        EXPECT_EQ(SavedText(), before);
        DeleteBlock(&block);
    }
}

TEST_F(BlockDialogs, WhatWasConfirmedInItsOwnDialogOutlastsCancel)
{
    auto& dipole = static_cast<BLOCK_D&>(*FindBlockByLabel("D2"));
    const double brho = dipole.GetBrho();
    user.names = {WriteTable("new.cal", "2 2\n0 0\n100 2\n")};
    Edit(dipole, [](Dialog& d) {
        using O = TBlockOptionDlg;
        Type(d, TDOB::Value + 1, "0.7");
        DoBehind(d, TDOB::GeneralSettings, {{O::AutomaticName}, {O::BlockName, "second"}, {O::BlockLength, "0.5"},
                                            {O::BlockLength, "9.5"}});
        EXPECT_EQ(d.windowTitle(), "second");
        DoBehind(d, TDOB::Acceptances, {{TAccDlg::XUse}});
        DoBehind(d, TDOB::OpticalMatrix, {{TBlockOpticMatrixDlg::FirstCell, "-3.5"}});
        DoBehind(d, TDOB::CalibrationFile, {{17481}});
        EXPECT_EQ(d.Text(TDOB::Value + 3), "35");
        Press(d, Dialog::Cancel);
    });
    EXPECT_EQ(dipole.GetBrho(), brho);
    EXPECT_EQ(dipole.GetName(), "second");
    EXPECT_EQ(dipole.GetLength(), 9.5);
    EXPECT_GT(dipole.quadsAfter, 0);    // though the length has passed through 0
    EXPECT_FALSE(dipole.planes[0].slits.IsUsed());
    EXPECT_EQ(dipole.matrix(0, 0), -3.5);
    EXPECT_EQ(dipole.GetCalibrationFileName(), "new.cal");
    EXPECT_EQ(refreshes, 2);    // by the slits, and by Cancel

    BLOCK_Drift& quadrupole = AppendDrift(1, DriftMode::Multipole);
    Edit(quadrupole, [](Dialog& d) {
        Press(d, TDriftDlg::ShowField);
        CalculateElement(d, TDriftDlg::MultipoleSettings, "4");
        Press(d, Dialog::Cancel);
    });
    EXPECT_EQ(quadrupole.quadField_kG, 4);
    EXPECT_LT(quadrupole.matrix(1, 0), 0);
    EXPECT_EQ(quadrupole.GetShowLength(), 0);
}

}    // namespace
