#include "utilities/masstable/vedomassdlg.h"

#include "nucdata/tables/mass.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "ui/windowtools.h"
#include "utilities/masstable/masstable.h"
#include "windows/webpages.h"

#include <QtWidgets>

namespace {

constexpr char Note[] =
    "The table is ASCII text. Comment lines begin with \"!\" or \";\", and a comment may follow the data of a line.\n"
    "A space, a comma or a tab separates the five columns:\n"
    "    Z, N:  the numbers of protons and neutrons\n"
    "    HFB_Energy_LN:  the binding energy (MeV), negative for bound nuclei\n"
    "    Pairing_gap_P, Pairing_gap_N:  the pairing gaps of protons and neutrons (MeV)\n"
    "There are only even-even isotopes. KOVA++ calculates odd values";

}  // namespace

T_VEDOmassDlg::T_VEDOmassDlg(Host host)
    : DataFileDialog(host, "VEDO mass table converter to KOVA++ kme file",
                     "VEDO mass table (*.vmass)|*.vmass|VEDO mass table (*.dat)|*.dat|"
                     "VEDO mass table (*.txt)|*.txt|All files (*.*)|*.*",
                     Paths().filesDir, Paths().massTableConversionFile)
{
    Arrange({{Beside({FileButtons(), Button(Link, "VEDO mass link", "web")})},
             {Label(FileName)},
             {Group("Number of rows", {{"Data", "Comments", "Total"}, {Label(DataRows), Label(CommentLines), Label(AllLines)}})},
             {Group("Note", {{Note}})}});
    SetText(Ok, "Convert");
    Tint(this, {195, 198, 198}, {50, 0, 50});
    On(Link, [this] { OpenSite(user, "MassTables", ""); });
    Store([this] { Convert(); });

    Refresh();
}

void T_VEDOmassDlg::Take(const std::string& chosen)
{
    path = chosen;
    loaded = EvenMassTable(ReadTextFile(path).value_or("")).dataRows > 0;
}

void T_VEDOmassDlg::ShowFacts()
{
    const EvenMassTable table(ReadTextFile(path).value_or(""));
    int id = DataRows;
    for (int count : {table.dataRows, table.commentLines, table.allLines})
        SetText(id++, loaded ? std::to_string(count) : " ");
    for (int button : {int(ViewFile), int(Clear), int(Ok)}) Enable(button, loaded);
}

void T_VEDOmassDlg::Convert()
{
    Paths().massTableConversionFile = path;
    std::string output = path;
    RemoveExtension(output);
    output += ".kme";
    const EvenMassTable table(ReadTextFile(path).value_or(""));
    s_me_table masses;
    table.FillMassExcesses(masses);
    const bool made = table.dataRows > 0 && !SameText(output, path) && masses.Write(output);
    user.Show(made ? Box::Note : Box::Error,
              Format("KOVA++ mass excess file (kme) has %s created from the VEDO mass table!",
                     made ? "been succussefully" : "NOT been"),
              ExtractFileName(output, true));
}
