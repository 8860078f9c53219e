#include "utilities/commands.h"

#include "nucdata/tables/ionization.h"
#include "platform/files.h"
#include "platform/text.h"
#include "platform/user.h"
#include "ui/openonce.h"
#include "utilities/calc.h"
#include "utilities/calibration/aokdlg.h"
#include "utilities/calibration/calibratdlg.h"
#include "utilities/fortran/fortrantoc.h"
#include "utilities/ionmass/ionisationcalculdlg.h"
#include "utilities/masstable/vedomassdlg.h"
#include "utilities/meanerror/errormeandlg.h"
#include "utilities/physical/calculdlg.h"
#include "utilities/physical/physcalculdlg.h"
#include "utilities/physical/radlengthdlg.h"
#include "utilities/setuptools.h"
#include "utilities/unitsdlg.h"
#include "windows/lists/listwin.h"

#include <QPointer>

// Asks for the source and for the new file, and shows that.
static void ConvertFortran(Host host)
{
    const std::string name =
        host.user.OpenName("FORTRAN files (*.for;*.f;*.f77)|*.for;*.f;*.f77|All files (*.*)|*.*", "");
    if (name.empty()) return;
    const auto source = ReadTextFile(name);
    if (!source) {
        host.user.Show(Box::Error, "Can't open file!", name);
        return;
    }
    std::string proposed = name;
    RemoveExtension(proposed);
    const std::string target = host.user.SaveName("C files (*.c)|*.c", proposed + ".c");
    if (target.empty()) return;
    const TranslatedProgram program = FortranToC(*source);
    if (!WriteWholeFile(target, program.text)) {
        host.user.Show(Box::Error, "Writing Error!", target);
        return;
    }
    ShowTextFile(host, target);
    if (program.byHand > 0)
        host.user.Show(Box::Note,
                       Format("%d statements have no counterpart in C.\nThey stand in comments marked \"by hand\".",
                              program.byHand),
                       ExtractFileName(target, true));
}

void BindUtilities(Host host)
{
    Commands& commands = host.commands;
    BindSetupTools(host);
    commands.On(19007, [=] { ConvertFortran(host); });
    commands.On(93, [=] { (new TCalc(host))->Stay(); });
    commands.On(21479, [=] { (new TUnitsDlg(host))->Stay(); });
    commands.On(18876, OpenOnce<TPhysCalculDlg>(host));
    commands.On(18859, [=] { (new TCalculDlg(host))->Stay(); });
    commands.On(29914, [=] {
        if (IonisationEnergies().GetStatus() < 0) host.user.Show(Box::Error, "Ionisation Database is not opened!", "Error!");
        else (new TIonisationCalculDlg(host))->Stay();
    });
    commands.On(24183, [=] { (new TErrorMeanDlg(host))->Stay(); });
    commands.On(18862, [=] { TCalibratDlg(host).exec(); });
    commands.On(28848, [=] { TRadLengthDlg(host).exec(); });
    commands.On(16220, [=] { T_AOK_DLG(host).exec(); });
    commands.On(19978, [=] { T_VEDOmassDlg(host).exec(); });
}
