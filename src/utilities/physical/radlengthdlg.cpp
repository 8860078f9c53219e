#include "utilities/physical/radlengthdlg.h"

#include "dialogs/materials/thicknessdlg.h"
#include "nucdata/matter/radiationlength.h"
#include "nucdata/targetmaterial.h"
#include "platform/text.h"

#include <QtWidgets>

TRadLengthDlg::TRadLengthDlg(Host host) : Dialog(host, "Radiation length"), material(TargetMaterial())
{
    Arrange({{Group("Radiation length   (pdg.lbl.gov)",
                    {{Beside({Button(MaterialButton, "Material", "material"), Label(Material)})},
                     {"Y.S.Tsai, Rev. Mod. Phys. 46 (1974) 815", Label(Tsai), "g/cm2"},
                     {"O.I.Dahl, in Phys. Rev. D 66 (2002) 010001", Label(CompactFit), "g/cm2"}})}},
            QDialogButtonBox::Close);
    SetText(Cancel, "Quit");
    On(MaterialButton, [this] {
        TThicknessDlg(Here(), material, "Material", TThicknessDlg::MaterialOnly).exec();
        ShowResults();
    });
    ShowResults();
}

void TRadLengthDlg::ShowResults()
{
    SetText(Material, material.GetTitle(-1));
    for (int mode : {0, 1}) SetText(Tsai + mode, Format("%.2f", 0.001 * RadiationLength(material, mode)));
}
