/*
 * Turns quantities held by a reaction or a nucleus into rows for display; the symmetric split
 * barrier is the one figure fetched by a call. Three functions build three tables: figures that
 * need no energy, figures at the energy set, and figures of one participant. Rows keep only
 * pointers to their texts, so these must be literals or otherwise outlive the table.
 */
#include "calculators/reactions/characteristics.h"

#include "reactions/reactionnew.h"

static constexpr const char* Wilcke = "ADNDT 25 (1980) 389";
static constexpr const char* Blocki = "Ann.Phys. 105 (1977) 427";

// Rows are filled by position. Unit, definition, reference and formula are all const char*, so two
// swapped columns still compile. Without a seventh entry the format stays "%.2f".
std::vector<Characteristic> GetReactionCharacteristics(const ReactionNew& r)
{
    // Shared by three estimates of the same energy. By the printed formulas Z = 92 and A = 236
    // give about 169 MeV for the first and 170 MeV for the second.
    constexpr const char* tke = "fission TKE for sim.fiss.";
    return {
        {"Q", r.q, "MeV", "mass excess", "", "Qp + Qt - Qc"},
        {"Rt+Rp", r.sharpRadii, "fm", "Sum of eq.sharp.radii", Wilcke, "Rp+Rt"},
        {"Cp+Ct", r.halfDensityRadii, "fm", "Sun of m.half-den.radii", Wilcke, "Cp+Ct"},
        {"Rint", r.rInt, "fm", "interaction radius", Wilcke, "Ct+Cp+4.49-(Ct+Cp)/6.35"},
        {"R0", r.r0, "fm", "R0", Wilcke, "Rint/(Ap^(1/3)+At^(1/3))"},
        {"Rint2", r.rInt2, "fm", "interaction radius", "", "Ct+Cp+3.2"},
        {"RintB", r.rIntBass, "fm", "interaction radius", "Bass", "Rat+Rap+3.2"},
        {"Rbar", r.rBar, "fm", "fusion barrier for s-wav.", Wilcke, "Rint-0.3117(Zp*Zt)^0.2122"},
        {"Rc", r.rCoulomb, "fm", "Coulomb radius", "", "0.5+1.36(Ap^(1/3)+At^(1/3))"},
        {"VC", r.vInt, "MeV", "Coulomb pot. at r=Rint", Wilcke, "1.438*Zp*Zt/Rint"},
        {"VC_Rbar", r.vBar, "MeV", "Coulomb pot. at r=Rbar", Wilcke, "1.438*Zp*Zt/Rbar"},
        {"VC_Rc", r.vCoulomb, "MeV", "Coulomb pot. at r=Rc", "", "1.438*Zp*Zt/Rc"},
        {"Bint", r.interactionBarrier, "MeV", "Interaction barrier", "Bass", "1.438*Zp*Zt/RintB-Rat*Rbt/(Rat+Rbt)"},
        {"Xf", r.fissility, "", "Saddle point (fissility parameter)", "Ann.Phys. 82 (1974) 557",
         "(Z^2/A) / (50.88 (1 - 1.7826 I^2)), I = (N - Z)/A"},
        {"TKE fission 1", r.tkeFission1, "MeV", tke, "Viola66", "0.1071 Z^2 /A^(1/3)+22.3", "%.1f"},
        {"TKE fission 2", r.tkeFission2, "MeV", tke, "Viola85", "0.1189 Z^2 /A^(1/3)+7.3", "%.1f"},
        {"TKE fission 3", r.SymmetricSplitBarrier(), "MeV", tke, "PRC 14 (1976) 1832", "Zf1 Zf2 e^2  / D", "%.1f"}};
}

// The energy has to be set in the reaction before the call, since the figures are copied out as
// they stand and do not follow a later change.
std::vector<Characteristic> GetEnergyCharacteristics(const ReactionNew& r)
{
    // For Ap = 48, At = 192 and Elab = 480 MeV, Elab/A is 10 MeV/A and Ecm is 480 * 192 / 240 =
    // 384 MeV. With k in 1/fm the printed cross-section formulas give fm^2, and 1 fm^2 equals 10
    // mb.
    return {
        {"Elab", r.eLab, "MeV", "Energy", "", "", "%.1f"},
        {"Elab/A", r.energy_MeVu, "MeV / A", "Energy per nucleon", "", "Elab / Ap"},
        {"Ecm", r.eCm, "MeV", "Energy in CMS", "", "Elab * At / (At+Ap)", "%.1f"},
        {"Ecm+Qgg", r.excitation, "MeV", "Excitation Energy", "", "Ecm + Qgg", "%.1f"},
        {"ETA", r.eta, "", "Coulomb parameter", Wilcke, "Zp*Zt*e*e/h/v"},
        {"k", r.waveNumber, "1/fm", "asym.wave number", Wilcke, "sqrt(2mu*amu*Ecm/h/h)"},
        {"a", r.a, "fm", "parameter", "", "Zp*Zt*e*e/ 2 / Ecm"},
        {"QP_CM", r.quarterPointAngle, "deg", "quaterpoint angle in CMS", Wilcke, "2 asin(ETA/(k*Rint - ETA))"},
        {"Theta_gr", r.grazingAngle, "deg", "grazing angle in CMS", "", "2 atan(ETA/Lmax)"},
        {"LCg", r.lInteraction, "h/2/pi", "crit.gangle for collisions", "", "k*(Rt+Rp)*sqrt(1-2a/(Rt+Rp))-0.5", "%.1f"},
        {"Lmax", r.lGrazing, "h/2/pi", "graz.ang.mom.by QP_CM", Wilcke, "ETA*cot(QP_CM/2)", "%.1f"},
        {"CSmax", r.csGrazing, "mb", "CS derived from Lmax", Wilcke, "pi/k/k*(Lmax+0.5)^2", "%.1f"},
        {"CS LCg", r.csInteraction, "mb", "based on LCg", "", "pi/k/k*(LCg+0.5)^2", "%.1f"},
        {"CStotal", r.csKox, "mb", "total reaction CS", "Kox", "pi*Rk^2*(1-VC_Rc/Ecm), at most CSmax", "%.1f"},
        {"Dgr", r.grazingDistance, "fm", "dist.of appr. in graz.angle", "", "a*(1+cosec(QP_CM/2))"},
        {"AngleDifr", r.diffractionAngle, "deg", "1st difraction minimum", "", "2asin(pi*WaveLength/2/Rt)"},
        {"FBarier", r.fusion.barrier_MeV, "MeV", "fusion barrier height", "Bass", ""},
        {"FRadius", r.fusion.fusionRadius_fm, "fm", "fusion radius", "Bass", ""},
        {"FCS", r.fusion.crossSection_mb, "mb", "fusion cross section", "Bass", "", "%.1f"},
        {"CStotal", r.csBassTotal, "mb", "total reaction CS", "Bass", "", "%.1f"}};
}

std::vector<Characteristic> GetParticipantCharacteristics(const Participant& n)
{
    // With A = 64 the cube root is 4, so R = 5.12 - 0.76 + 0.2 = 4.56 fm and C = 4.56 - 1 / 4.56 =
    // 4.34 fm.
    return {{"Q", n.massExcess_MeV, "MeV", "mass excess", "", ""},
            {"R", n.r, "fm", "equivalent sharp radius", Blocki, "1.28*A^(1/3)-0.76+0.8/A^(1/3)"},
            {"R1", n.r1, "fm", "equivalent sharp radius", "", "(1.13+0.0002A)A^(1/3)"},
            {"C", n.c, "fm", "matter half-density rad.", Blocki, "R(1-(1/R)^2)"},
            {"C1", n.c1, "fm", "matter half-density rad.", "", "R1(1-(1/R1)^2)"},
            {"Rcharge", n.rCharge, "fm", "charge radius", "", "1.12*A^(1/3)+2.009/A^(1/3)-1.513/A"},
            {"Ra", n.ra, "fm", "half-density radius", "Bass", "1.12*A^(1/3)-0.94/A^(1/3)"}};
}
