#pragma once

#include "beamline/blocks/block_compound.h"
#include "experiment/changes.h"
#include "nucdata/collision/fusioncompound.h"
#include "nucdata/proj.h"
#include "nucdata/tables/mass.h"

#include "drive.h"
#include "examplesetup.h"
#include "testexperiment.h"

// 42S from 48Ca at 140 MeV/u on beryllium, and a main window that only notes what it is asked for.
struct ModelSetup : TestExperiment {
    ModelSetup()
    {
        Reset();
        for (int id : {26202, 26203, 26208, 19057, 18877, int(CheckModels)}) commands.On(id, [=, this] { sent.push_back(id); });
    }
    ~ModelSetup() override
    {
        Masses().SetMethod(0, 0, 2);
        Masses().ApplyMethod();
    }

    static void Reset()
    {
        OpenExample();
        Settings() = {};
        ChangedOptions() = {};
        CurrentNucleus() = SettingFragment();
    }
    static void SetReaction(int Z, int A, double energy_MeVu, int targetZ, int targetA, double thickness_mgcm2 = 0.1)
    {
        Projectile() = Cproj(Z, A - Z, Z, energy_MeVu, 1, IntensityUnit::pnA);
        Compound& target = Blocks().Target().material;
        target = Compound(targetZ, thickness_mgcm2, ThicknessUnit::MgCm2);
        target.SetIngredientMass(0, targetA);
        FusionCompound().Set(Projectile(), target);
    }

    // Turns to the page of a control, then types the text, chooses the line of that number, or clicks.
    static void Use(const Dialog& dialog, int id, const char* text = "")
    {
        QWidget* control = dialog.Control(id);
        if (auto* tabs = dialog.findChild<QTabWidget*>())
            for (int page = 0; page < tabs->count(); ++page)
                if (tabs->widget(page)->isAncestorOf(control)) tabs->setCurrentIndex(page);
        if (qobject_cast<QLineEdit*>(control)) Type(dialog, id, text);
        else if (qobject_cast<QComboBox*>(control)) Pick(dialog, id, std::atoi(text));
        else Press(dialog, id);
    }
    bool WasSent(int command) const { return std::ranges::count(sent, command) > 0; }

    ScriptedUser user;
    Commands commands;
    Host host{nullptr, user, commands};
    std::vector<int> sent;
};
