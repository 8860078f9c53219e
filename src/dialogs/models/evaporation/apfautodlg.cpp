#include "dialogs/models/evaporation/apfautodlg.h"

#include "evaporation/leveldensity.h"
#include "platform/text.h"

TApfAutoDlg::TApfAutoDlg(Host host, double partnersMass)
    : ModelDialog(4, host, "Settings of AUTO mode"), partnersMass(partnersMass)
{
    EvaporationSettings& settings = Settings().evaporation;
    Arrange({{Group("Effictive Coulomb Barrier",
                    {{Formula("dR = a<sub>0</sub> + a<sub>1</sub> A<sub>x</sub><sup>1/3</sup> + a<sub>2</sub> "
                              "A<sub>x</sub><sup>2/3</sup>,&nbsp; &nbsp; where Ax = A1 + A2")},
                     {Formula("a<sub>2</sub> ="), LiveNumber(A2, Real, "%.5f", settings.autoA[2]), "fm"},
                     {Formula("a<sub>1</sub> ="), LiveNumber(A1, Real, "%.5f", settings.autoA[1]), "fm"},
                     {Formula("a<sub>0</sub> ="), LiveNumber(A0, Real, "%.5f", settings.autoA[0]), "fm"},
                     {"dR =", Heading(Label(Correction)), Format("fm  at Ax = %g", partnersMass).c_str()}})},
             {Group("Unbound nuclei",
                    {{"Take into account unbound nuclei with A < ", MassLimit(UnboundLimit, settings.autoABound)}})},
             {Group("State density", {{"Include pairing and shell corrections for nuclei with A >",
                                       MassLimit(PairingLimit, settings.autoAPairing)}})}},
            {});
    Recalculate();
}

QLineEdit* TApfAutoDlg::MassLimit(int id, int& value)
{
    QLineEdit* edit = Edit(id, Signed, 8);
    SetText(id, std::to_string(value));
    edited.Remember(value);
    Store([=, this, &value] { value = static_cast<int>(Number(id)); });
    return edit;
}

void TApfAutoDlg::Recalculate() { ShowResult(Correction, "%.2f", CubeRootPolynomial(partnersMass)); }
