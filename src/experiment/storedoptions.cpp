#include "experiment/storedoptions.h"

#include "experiment/keyvalues.h"
#include "nucdata/collision/csfile.h"
#include "nucdata/tables/mass.h"
#include "platform/files.h"
#include "platform/novalue.h"
#include "platform/text.h"

#include <algorithm>

// The field of a StoredOptions record. Captureless, so it is a plain function pointer.
#define AT(member) [](StoredOptions& o) -> auto& { return o.member; }

namespace {

constexpr const char* Same = "";
constexpr const char* NotInDocuments = nullptr;
constexpr double None = std::numeric_limits<double>::infinity();

// Numbers of points: anything else would be an array without sense.
constexpr double LeastPoints = 4, MostPoints = 4096;

using Keys = std::vector<OptionKey>;

Keys MechanismKeys()
{
    return {
        {"Reaction", Same, AT(options.mechanism), "", 0, 8},
        {"Scattering", "Prim.beam scatter", AT(options.primaryBeamScattering), "", 0, 1},
        {"ChargeState", "Charge method", AT(options.chargeModel)},
        {"EnergyLoss", "Energy Loss", AT(options.energyLossMethod), "", 0, 3},
        {"EnergyStraggling", "Energy straggling", AT(options.energyStragglingMethod), "", 0, 2},
        {"AngularStraggling", "Anglular straggling", AT(options.angularStragglingMethod), "", 0, 3},
        {"EnerStrag_method", "EnergyStragMethod", AT(options.EnergyStragMethod), "", 0, 1},
        {"EnerStrag_shape", "EnergyStragShape", AT(options.EnergyStragShape), "", 0, 1},
        {"equil_thickness", "EquilThickness", AT(options.EquilThickness)},
        {"CoefStraggK1", "StragglingCoef1", AT(options.CoefStraggK1), "%.3f"},
        {"CoefStraggK2", "StragglingCoef2", AT(options.CoefStraggK2), "%.3f"},
        {"G_LeonD", "Width Coef", AT(options.G_LeonD)},
        {"G_LeonA", "gZt Correction", AT(options.G_LeonA)},
        {"G_LeonP", "PowerCoefLeon", AT(options.G_LeonP)},
        {"ChargeStateOptimimzation", "ChargeStateOptim", AT(options.ChargeStateOptim), "", 0, 1},
        {"ZmQ_AfterReaction", "ZmQ_AfterReactn", AT(options.ZmQ_AfterReactn), "", 0, 200},
        {"MassFormula", "Mass formula", AT(massFormula), "", 0, 2},
        {"MassDataBase", Same, AT(massDataBase), "", 0, 1},
        {"MassMethod", Same, AT(massMethod), "", 0, 1},
        {"UseChargeForEnergy", Same, AT(options.UseChargeForEnergy), "", 0, 2},
        {"EnergyValueForChargeAuto", "EnergyValueAuto", AT(options.EnergyValueAuto)},
        {"EquilibriumMode", Same, AT(options.globalEquilibriumMode), "", 0, 1},
        {"UB_Global", Same, AT(options.UB_Global)},
        {"MinZ_Global", Same, AT(options.minZGlobal)},
    };
}

Keys CrossSectionKeys()
{
    return {
        {"CrossSection", "EPAX Cross Section", AT(options.crossSectionMethod), "", 0, 4},
        {"AA_fast", Same, AT(options.AA_fast), "", 0, 1},
        {"EPAX_p_Norm", Same, AT(options.EPAX_p_Norm), "", 0},
        {"EPAX_p_Un", Same, AT(options.EPAX_p_Un)},
        {"EPAX_p_Up0", Same, AT(options.EPAX_p_Up0)},
        {"EPAX_p_Up1", Same, AT(options.EPAX_p_Up1)},
        {"EPAX_p_Up2", Same, AT(options.EPAX_p_Up2)},
        {"EPAX_p_H", Same, AT(options.EPAX_p_H), "", 0, 1},
    };
}

Keys VelocityKeys()
{
    return {
        {"Method", "V calculation", AT(options.velocityMethod), "", 0, 5},
        {"V0", Same, AT(options.V0)},
        {"VelocityExceed", Same, AT(options.VelocityExceed), "", 0, 1},
        {"ShiftVV0", Same, AT(options.ShiftVV0)},
        {"BindingEnergyVV0", Same, AT(options.BindingEnergyVV0)},
        {"RamiPrefragment", "Prefragment_Rami", AT(options.Prefragment_Rami), "", 0, 1, true},
        {"K_Morr", Same, AT(options.K_Morr), "", -None, None, true},
        {"K_Morr_Half", "K_MorHalf", AT(options.K_MorHalf), "", -None, None, true},
        {"Symmetry", "Symmetry around half_Ab", AT(options.symmetryHalfBeam), "", 0, 1, true},
        {"Pfaff", "Pfaff pickup correction", AT(options.pfaffPickup), "", 0, 1, true},
        {"ChargeExchange_Pfaff", "ChargeExchangePfaff", AT(options.ChargeExchangePfaff), "", 0, 1, true},
    };
}

Keys MomentumKeys()
{
    return {
        {"Method", "Method v-sigma", AT(options.widthMethod), "", 0, 3},
        {"Asymmetry", Same, AT(options.Asymmetry), "", -100, 100},
        {"Sigma0", Same, AT(options.Sigma0)},
        {"SigmaM", Same, AT(options.SigmaM)},
        {"SigmaD", Same, AT(options.SigmaD)},
        {"sigma_corr0", "Sigma corr 0", AT(options.sigmaCorr[0]), "", 0, 1, true},
        {"sigma_corr1", "Sigma corr 1", AT(options.sigmaCorr[1]), "", 0, 1, true},
    };
}

Keys FriedmanKeys()
{
    return {
        {"Mode", "Friedman mode", AT(options.friedmanMode), "", 0, 2},
        {"Apf", "Prefragment_Fri", AT(options.Prefragment_Fri), "", 0, 1},
        {"Coulomb", "Coulomb_Friedman", AT(options.Coulomb_Friedman), "", 0, 1},
    };
}

Keys ConvolutionKeys()
{
    return {
        {"Method", "Convolution mode", AT(options.convolutionMode), "", 0, 2},
        {"SigmaConvol", Same, AT(options.SigmaConvol), "", 0.1},
        {"Coef0", "CoefConv_0", AT(options.CoefConv[0]), "", 0.01, 100},
        {"Coef1", "CoefConv_1", AT(options.CoefConv[1]), "", 0.01, 100},
        {"Coef2", "CoefConv_2", AT(options.CoefConv[2]), "", 0.01, 100},
        {"Shift0", "ShiftConv_0", AT(options.ShiftConv[0]), "", -1, 100},
        {"Shift1", "ShiftConv_1", AT(options.ShiftConv[1]), "", -1, 100},
        {"Shift2", "ShiftConv_2", AT(options.ShiftConv[2]), "", -1, 100},
    };
}

Keys FusionKeys()
{
    return {
        {"BarrierShape", Same, AT(options.BarrierShape), "", 0, 1},
        {"H_omega", Same, AT(options.H_omega), "", 0.01},
        {"P_CN", "Probabilty_CN", AT(options.Probabilty_CN), "", 0, 1},
        {"UseVanishing", Same, AT(options.UseVanishing), "", 0, 1},
        {"VanishMode", Same, AT(options.VanishMode), "", 0, 1},
        {"Potential", "NuclPotential", AT(options.NuclPotential), "", 0, 1},
        {"WS_V0", Same, AT(options.WS_V0)},
        {"WS_R0", Same, AT(options.WS_R0), "", 0.01},
        {"WS_a", Same, AT(options.WS_a), "", 0.01},
        {"Diffuseness", "FusDiffuseness", AT(options.FusDiffuseness), "", 0.01},
    };
}

Keys FissionKeys()
{
    return {
        {"FisAngDistShape", Same, AT(options.FisAngDistShape), "", 0, 1},
        {"FisMomCutForAngDist", Same, AT(options.FisMomCutForAngDist), "", 0, 2},
        {"FisOddEvenCorrections", "OddEvenCorrections", AT(options.OddEvenCorrections), "", 0, 1},
        {"FisPostScissionEvaporation", "PostScissionEvaporation", AT(options.PostScissionEvaporation), "", 0, 1},
        {"FisTXEmethod", Same, AT(options.FisTXEmethod), "", 0, 1},
        {"Fis_f", Same, AT(options.Fis_f), "%.5f", 1e-5, 0.2},
        {"FisEXsigma", Same, AT(options.FisEXsigma), "%.4f"},
        {"N0", Same, AT(options.shellSet[0].N)},
        {"dU0", Same, AT(options.shellSet[0].dU), "%.4f"},
        {"C0", Same, AT(options.shellSet[0].C), "%.4f"},
        {"cpol0", Same, AT(options.shellSet[0].cpol), "%.4f"},
        {"width0", Same, AT(options.shellSet[0].width), "%.4f"},
        {"N1", Same, AT(options.shellSet[1].N)},
        {"dU1", Same, AT(options.shellSet[1].dU), "%.4f"},
        {"C1", Same, AT(options.shellSet[1].C), "%.4f"},
        {"cpol1", Same, AT(options.shellSet[1].cpol), "%.4f"},
        {"width1", Same, AT(options.shellSet[1].width), "%.4f"},
    };
}

Keys EvaporationKeys()
{
    return {
        {"NPevaporation", Same, AT(evaporation.NPevaporation), "", LeastPoints, MostPoints},
        {"MethodSearchApf", Same, AT(evaporation.searchMethod), "", 0, 1},
        {"Make a full version of CS file", NotInDocuments, AT(evaporation.fullCsFile), "", 0, 1},
        {"State density mode", Same, AT(evaporation.stateDensityMode), "", 0, 2},
        {"TakeAccountUnstable", Same, AT(evaporation.takeAccountUnstable), "", 0, 1},
        {"Tunnelling", Same, AT(evaporation.tunnelling), "", 0, 1},
        {"AvoidUnboundCS", Same, AT(evaporation.avoidUnboundCS), "", 0, 1},
        {"ProtectedChannels", Same, AT(evaporation.protectedChannels), "", 0, 1},
        {"R_Evaporation", Same, AT(evaporation.R_Evaporation)},
        {"Mode_manual", Same, AT(evaporation.modeManual), "", 0, 1},
        {"EvaporationVelocity", "EvapMethod", AT(evaporation.daughterExcitation), "", 0, 1},
        {"DeltaOddEven", "DeltaOddEvenEvap", AT(evaporation.deltaOddEven)},
        {"DeltaOddEvenFission", Same, AT(evaporation.deltaOddEvenFission)},
        // Written for the record; every load begins with a calculation and without reference files.
        {"Calculate ablation", NotInDocuments, AT(evaporation.calculateAblation), "", None, None},
        {"Create CS references file", NotInDocuments, AT(evaporation.createCsReference), "", None, None},
        {"Create PD references file", NotInDocuments, AT(evaporation.createPdReference), "", None, None},
        {"1n", Same, AT(evaporation.channel[0]), "", 0, 1},
        {"2n", Same, AT(evaporation.channel[1]), "", 0, 1},
        {"1p", Same, AT(evaporation.channel[2]), "", 0, 1},
        {"2p", Same, AT(evaporation.channel[3]), "", 0, 1},
        {"a", Same, AT(evaporation.channel[4]), "", 0, 1},
        {"d", Same, AT(evaporation.channel[5]), "", 0, 1},
        {"t", Same, AT(evaporation.channel[6]), "", 0, 1},
        {"3he", Same, AT(evaporation.channel[7]), "", 0, 1},
        {"Fis", Same, AT(evaporation.channel[8]), "", 0, 1},
        {"Brkup", Same, AT(evaporation.channel[9]), "", 0, 1},
        {"Gamma", Same, AT(evaporation.channel[10]), "", 0, 1},
        {"BreakupTemperature050", Same, AT(options.BreakupTemperature050), "", 0.01},
        {"BreakupTemperature150", Same, AT(options.BreakupTemperature150), "", 0.01},
        {"BreakupTemperature250", Same, AT(options.BreakupTemperature250), "", 0.01},
        {"BreakupDiffuseness", Same, AT(options.BreakupDiffuseness), "", 0.001},
        {"DissipationKramers", Same, AT(options.DissipationKramers), "", 0, 1},
        {"DissipationStepFunction", Same, AT(options.DissipationStepFunction), "", 0, 1},
        {"DissipationBeta", Same, AT(options.DissipationBeta)},
    };
}

// Of the same section, but edited together with the excitation energy.
Keys AbrasionGeometryKeys()
{
    return {
        {"Gamma_Surface", "G_Surface", AT(evaporation.Gamma_Surface), "%.3f"},
        {"GeomAA_Correction", Same, AT(evaporation.geomAACorrection), "", 0, 1},
    };
}

Keys EvapAutoKeys()
{
    return {
        {"tunneling_Auto_a0", Same, AT(evaporation.autoA[0]), "%.5f"},
        {"tunneling_Auto_a1", Same, AT(evaporation.autoA[1]), "%.5f"},
        {"tunneling_Auto_a2", Same, AT(evaporation.autoA[2]), "%.5f"},
        {"Auto_A_Bound", Same, AT(evaporation.autoABound)},
        {"Auto_A_Pairing", Same, AT(evaporation.autoAPairing)},
    };
}

Keys ExcitationKeys()
{
    return {
        {"Method", Same, AT(evaporation.excitationMethod), "", 0, 3},
        {"Thermalization", Same, AT(evaporation.thermalization), "", 0, 1},
        {"ThermaTimeCoef", Same, AT(evaporation.thermaTimeCoef), "%e"},
        {"SigmaCoef_A", "Ev_A_SigmaCoef", AT(evaporation.sigmaCoefA)},
        {"FactorCoef1", "G_FactorCoef1", AT(evaporation.factorCoef[0])},
        {"FactorCoef2", "G_FactorCoef2", AT(evaporation.factorCoef[1])},
        {"Friction", Same, AT(evaporation.friction), "", 0, 1},
        {"FrictionCoef1", "G_FrictionCoef1", AT(evaporation.frictionCoef[0])},
        {"FrictionCoef2", "G_FrictionCoef2", AT(evaporation.frictionCoef[1])},
        {"Hole Depth", "DepthHole", AT(evaporation.holeDepth)},
        {"MeanTemperature", Same, AT(evaporation.meanTemperature)},
        {"EE_C_mode", Same, AT(evaporation.excitation.words[0])},
        {"EE_C_word1", Same, AT(evaporation.excitation.words[1])},
        {"EE_C_word2", Same, AT(evaporation.excitation.words[2])},
        {"EnergyCoef_CA0", Same, AT(evaporation.excitation.sets[0][0])},
        {"EnergyCoef_CA1", Same, AT(evaporation.excitation.sets[0][1])},
        {"EnergyCoef_CA2", Same, AT(evaporation.excitation.sets[0][2])},
        {"SigmaCoef_CA0", Same, AT(evaporation.excitation.sets[1][0])},
        {"SigmaCoef_CA1", Same, AT(evaporation.excitation.sets[1][1])},
        {"SigmaCoef_CA2", Same, AT(evaporation.excitation.sets[1][2])},
        {"EnergyCoef_CB0", Same, AT(evaporation.excitation.sets[2][0])},
        {"EnergyCoef_CB1", Same, AT(evaporation.excitation.sets[2][1])},
        {"EnergyCoef_CB2", Same, AT(evaporation.excitation.sets[2][2])},
        {"SigmaCoef_CB0", Same, AT(evaporation.excitation.sets[3][0])},
        {"SigmaCoef_CB1", Same, AT(evaporation.excitation.sets[3][1])},
        {"SigmaCoef_CB2", Same, AT(evaporation.excitation.sets[3][2])},
    };
}

Keys SecReactionKeys()
{
    return {
        {"SecondaryReactions", "Secondary reactions", AT(options.SecondaryReactions), "", 0, 1},
        {"NPsecondary_reactions", Same, AT(options.NPsecondary_reactions), "", LeastPoints, MostPoints},
        {"CrossSectionSR", "SR Cross Section", AT(options.secondaryCrossSection), "", 0, 2},
        {"frag_ellipse", Same, AT(secReactions.fragmentation.ellipse)},
        {"frag_NdeltaTop", Same, AT(secReactions.fragmentation.NdeltaTop)},
        {"frag_ZdeltaTop", Same, AT(secReactions.fragmentation.ZdeltaTop)},
        {"frag_NdeltaBot", Same, AT(secReactions.fragmentation.NdeltaBot)},
        {"frag_ZdeltaBot", Same, AT(secReactions.fragmentation.ZdeltaBot)},
        {"frag_FilterUse0", Same, AT(secReactions.fragmentation.FilterUse0), "", 0, 3},
        {"frag_FilterUse1", Same, AT(secReactions.fragmentation.FilterUse1), "", 0, 3},
        {"frag_FilterUse2", Same, AT(secReactions.fragmentation.FilterUse2), "", 0, 3},
        {"fiss_ellipse", Same, AT(secReactions.fission.ellipse)},
        {"fiss_NdeltaTop", Same, AT(secReactions.fission.NdeltaTop)},
        {"fiss_ZdeltaTop", Same, AT(secReactions.fission.ZdeltaTop)},
        {"fiss_NdeltaBot", Same, AT(secReactions.fission.NdeltaBot)},
        {"fiss_ZdeltaBot", Same, AT(secReactions.fission.ZdeltaBot)},
        {"fiss_FilterUse0", Same, AT(secReactions.fission.FilterUse0), "", 0, 3},
        {"fiss_FilterUse1", Same, AT(secReactions.fission.FilterUse1), "", 0, 3},
        {"fiss_FilterUse2", Same, AT(secReactions.fission.FilterUse2), "", 0, 3},
    };
}

Keys DisplayKeys()
{
    return {
        {"threshold", "RateThreshold", AT(options.rateThreshold), "", 1e-30},
        {"ChargeState", "Charge states", AT(options.chargeStatesOn), "", 0, 1},
        {"CrossSection_FitFile", Same, AT(options.CrossSection_FitFile), "", 0, 1},
        {"display1", NotInDocuments, AT(options.display1), "", 0, 100000},
        {"display2", NotInDocuments, AT(options.display2), "", 0, 100000},
        {"ShowTime", NotInDocuments, AT(options.showTime), "", 0, 1},
        {"CheckCfgFiles", NotInDocuments, AT(options.checkCfgFiles), "", 0, 1},
        {"CheckOptFiles", NotInDocuments, AT(options.checkOptFiles), "", 0, 1},
        {"AngleTargetStripper", NotInDocuments, AT(options.holdAngles), "", 0, 1},
        {"BrhoMaxMean", "BrhoMeanMax", AT(options.BrhoMeanMax), "", 0, 1, true},
        {"BrhoMaxMeanLeftRight", "BrhoMeMaLeRi", AT(options.BrhoMeMaLeRi), "", 0, 3, true},
        {"CutEdgeEffect", Same, AT(options.CutEdgeEffect), "", 0, 1, true},
        {"GoodiesAfter", NotInDocuments, AT(options.goodiesAfter), "", 0, 1000000},
    };
}

Keys PlotsKeys()
{
    return {
        {"ChargeStates", NotInDocuments, AT(options.plotChargeMode), "", 0, 2},
        {"Reaction", NotInDocuments, AT(options.plotReactionMode), "", 0, 2},
        {"N_distributions", NotInDocuments, AT(options.nDistributions), "%2.0f", 1, 1000},
        {"threshold", NotInDocuments, AT(plots.threshold), "%6.1e"},
        {"dE-detector", Same, AT(plots.dE)},
        {"dE2-detector", Same, AT(plots.dE2)},
        {"TOF start", Same, AT(plots.tofStart)},
        {"TOF stop", Same, AT(plots.tofStop)},
        {"Brho plot", Same, AT(plots.brhoPlot)},
        {"Wedge plot", Same, AT(plots.wedgePlot)},
        {"X-detector", Same, AT(plots.x)},
        {"X2-detector", Same, AT(plots.x2)},
        {"Y-detector", Same, AT(plots.y)},
        {"TKE-detector", Same, AT(plots.tke)},
        {"ConditionBlock", Same, AT(plots.yieldGate)},
        {"UseCondition", Same, AT(plots.useYieldGate), "", 0, 1},
        {"Acquisition start", Same, AT(plots.acquisitionStart), "", 0, 1},
        {"HF diviser", Same, AT(plots.rfDivider), "", 1, 1000},
        {"ident", NotInDocuments, AT(plots.ident), "", 0, 1},
        {"MCtransform", NotInDocuments, AT(options.MCtransform), "", 1, 16},
        {"MCpixel", NotInDocuments, AT(options.MCpixel), "", 1, 30},
        {"MCpixelTrans", NotInDocuments, AT(options.MCpixelTrans), "", 1, 30},
        {"Turn Y-title", NotInDocuments, AT(options.turnYTitlePrint), "", 0, 1},
        {"Turn SCREEN Y-title", NotInDocuments, AT(options.turnYTitleScreen), "", 0, 1},
        {"Print Output for elements", NotInDocuments, AT(options.printUpperRate), "", 0, 1},
    };
}

Keys ResolutionKeys()
{
    return {
        {"Material defect procent or micron", NotInDocuments, AT(resolutions.defectMode), "", 0, 1},
        {"Material defect value procent", NotInDocuments, AT(resolutions.defectPercent), "", 0},
        {"Material defect value micron", NotInDocuments, AT(resolutions.defectMicron), "", 0},
        {"Energy procent or MeV", NotInDocuments, AT(resolutions.energyMode), "", 0, 1},
        {"Energy value procent", NotInDocuments, AT(resolutions.energyPercent), "", 0},
        {"Energy value MeV", NotInDocuments, AT(resolutions.energyMeV), "", 0},
        {"Time Resolution", NotInDocuments, AT(resolutions.time), "", 0},
        {"Xspace Resolution", NotInDocuments, AT(resolutions.x), "", 0},
        {"Yspace Resolution", NotInDocuments, AT(resolutions.y), "", 0},
    };
}

Keys MonteCarloKeys()
{
    return {
        {"strag_ang", Same, AT(options.strag_ang), "", 0, 1},
        {"strag_ene", Same, AT(options.strag_ene), "", 0, 1},
        {"strag_lat", Same, AT(options.strag_lat), "", 0, 1},
        {"resolution", "MCresolution", AT(options.resolution), "", 0, 1},
        {"XYresolution", Same, AT(options.XYresolution), "", 0, 1},
        {"MC_RadialSign", Same, AT(options.MC_RadialSign), "", 0, 1},
        {"defect", Same, AT(options.defect), "", 0, 1},
        {"charge", Same, AT(options.charge), "", 0, 1},
        {"loss_reaction", Same, AT(options.loss_reaction), "", 0, 1},
        {"reaction_ang", Same, AT(options.reaction_ang), "", 0, 1},
        {"reaction_mom", Same, AT(options.reaction_mom), "", 0, 1},
        {"ang_acceptance", Same, AT(options.ang_acceptance), "", 0, 1},
        {"HighOrder", Same, AT(options.HighOrder), "", 1, 5},
        {"CS_use", Same, AT(options.CS_use), "", 0, 1},
        {"Envelope_show", "envelope_show", AT(options.Envelope_show), "", 0, 1},
        {"Use_bore", "use_bore", AT(options.Use_bore), "", 0, 1},
        {"XY_orientation", Same, AT(options.XY_orientation), "", 0, 1},
        {"AZQ_Xsigma", Same, AT(options.AZQ_Xsigma), "%.4f", 0.001, 0.5},
        {"AZQ_Ysigma", Same, AT(options.AZQ_Ysigma), "%.4f", 0.001, 0.5},
        {"outside_cikl", Same, AT(options.outside_cikl), "", 0, 1},
        {"outside_sigma", "MC_outside_sigma", AT(options.outside_sigma), "", 0, 1},
    };
}

#define ORDER(i) {"order" #i, NotInDocuments, AT(rayFile.fieldIds[1##i - 100]), "", 0, 32}
#define LOCAT(i) {"locat" #i, NotInDocuments, AT(rayFile.locationIndexes[1##i - 100]), "", 0, 1000000}

Keys RayFileKeys()
{
    Keys keys = {
        {"Header", NotInDocuments, AT(rayFile.header), "", 0, 1},
        {"Nfields", NotInDocuments, AT(rayFile.fieldCount), "", 1, 15},
        {"Nlocations", NotInDocuments, AT(rayFile.locationCount), "", 1, 10},
        {"Nrays", NotInDocuments, AT(rayFile.rayCount), "", 1, 1000000},
        ORDER(00), ORDER(01), ORDER(02), ORDER(03), ORDER(04), ORDER(05), ORDER(06), ORDER(07),
        ORDER(08), ORDER(09), ORDER(10), ORDER(11), ORDER(12), ORDER(13), ORDER(14),
        LOCAT(00), LOCAT(01), LOCAT(02), LOCAT(03), LOCAT(04), LOCAT(05), LOCAT(06), LOCAT(07), LOCAT(08), LOCAT(09),
        {"Separator", NotInDocuments, AT(rayFile.separator), "", 0, 3},
        {"WriteRays", NotInDocuments, AT(rayFile.writeAllRays), "", 0, 1},
        {"X_axis", NotInDocuments, AT(rayFile.plotX), "", 0, 11},
        {"Y_axis", NotInDocuments, AT(rayFile.plotY), "", 0, 11},
        {"Mode", NotInDocuments, AT(rayFile.outputMode), "", 0, 3},
        {"Unit", NotInDocuments, AT(rayFile.spatialUnit), "", 0, 1},
        {"Ncolumn", NotInDocuments, AT(rayFile.eventNumber), "", 0, 1},
    };
    // A new record starts with other values than a file without these keys.
    for (OptionKey& key : keys) {
        if (std::string(key.key) == "Nlocations") key.standard = 3;
        if (std::string(key.key) == "Y_axis") key.standard = 4;
    }
    return keys;
}

#undef ORDER
#undef LOCAT

Keys DataTWKeys()
{
    return {
        {"T_N", NotInDocuments, AT(twOptimization.T_N), "", 1, 1000},
        {"W_N", NotInDocuments, AT(twOptimization.W_N), "", 1, 1000},
        {"W2_N", NotInDocuments, AT(twOptimization.W2_N), "", 1, 1000},
        {"dP", NotInDocuments, AT(twOptimization.dP), "", 0, 200},
        {"dN", NotInDocuments, AT(twOptimization.dN), "", 0, 500},
        {"PrimaryBeam", NotInDocuments, AT(twOptimization.PrimaryBeam), "", 0, 1},
        {"WedgeAngle", NotInDocuments, AT(twOptimization.WedgeAngle), "", 0, 1},
        {"coef0", NotInDocuments, AT(twOptimization.coef[0]), "%.3f"},
        {"coef1", NotInDocuments, AT(twOptimization.coef[1]), "%.3f"},
        {"coef2", NotInDocuments, AT(twOptimization.coef[2]), "%.3f"},
    };
}

Keys DataFitKeys()
{
    return {
        {"Emin", NotInDocuments, AT(aaFit.Emin), "%.3f"},
        {"Emax", NotInDocuments, AT(aaFit.Emax), "%.3f"},
        {"E_N", NotInDocuments, AT(aaFit.E_N), "", 1, 1000},
        {"Smin", NotInDocuments, AT(aaFit.Smin), "%.3f"},
        {"Smax", NotInDocuments, AT(aaFit.Smax), "%.3f"},
        {"S_N", NotInDocuments, AT(aaFit.S_N), "", 1, 1000},
        {"coef0", NotInDocuments, AT(aaFit.coef[0]), "%.3f"},
        {"coef1", NotInDocuments, AT(aaFit.coef[1]), "%.3f"},
        {"coef2", NotInDocuments, AT(aaFit.coef[2]), "%.3f"},
        {"coef3", NotInDocuments, AT(aaFit.coef[3]), "%.3f"},
        {"Divide", NotInDocuments, AT(aaFit.Divide), "", 0, 1},
    };
}

Keys LevmarKeys()
{
    return {
        {"Niter", Same, AT(levmar.iterations), "", 1},
        {"Bounds", Same, AT(levmar.useBounds), "", 0, 1},
        {"Example", Same, AT(levmar.example), "", 0, 15},
        {"opt0", Same, AT(levmar.opts[0]), "%.3e"},
        {"opt1", Same, AT(levmar.opts[1]), "%.3e"},
        {"opt2", Same, AT(levmar.opts[2]), "%.3e"},
        {"opt3", Same, AT(levmar.opts[3]), "%.3e"},
        {"opt4", Same, AT(levmar.opts[4]), "%.3e"},
    };
}

Keys GammaDetectorKeys()
{
    return {
        {"coef0", NotInDocuments, AT(gammaDetector.coef[0]), "%.6f"},
        {"coef1", NotInDocuments, AT(gammaDetector.coef[1]), "%.6f"},
        {"coef2", NotInDocuments, AT(gammaDetector.coef[2]), "%.6f"},
        {"coef3", NotInDocuments, AT(gammaDetector.coef[3]), "%.6f"},
        {"coef4", NotInDocuments, AT(gammaDetector.coef[4]), "%.6f"},
        {"area", NotInDocuments, AT(gammaDetector.area), "%.3f"},
        {"distance", NotInDocuments, AT(gammaDetector.distance), "%.3f"},
        {"geom_eff", NotInDocuments, AT(gammaDetector.geom_eff), "%.3f"},
        {"mode", NotInDocuments, AT(gammaDetector.mode), "", 0, 2},
        {"UseEnergy", NotInDocuments, AT(gammaDetector.UseEnergy), "", 0, 1},
        {"UseGeom", NotInDocuments, AT(gammaDetector.UseGeom), "", 0, 1},
        {"threshold", NotInDocuments, AT(gammaDetector.threshold), "%.3f"},
        {"start", NotInDocuments, AT(gammaDetector.start), "%.3f"},
        {"gate", NotInDocuments, AT(gammaDetector.gate), "%.3f"},
        {"useTOFforZQ0", NotInDocuments, AT(gammaDetector.useTOFforZQ0), "", 0, 1},
        {"EnergyCell", NotInDocuments, AT(gammaDetector.EnergyCell), "%.3f"},
        {"GammaPerFragment", NotInDocuments, AT(gammaDetector.GammaPerFragment), "%.3f"},
    };
}

// A count that is raised to its least value where the file has less.
OptionKey AtLeast(const char* key, Field field, double low, double high)
{
    OptionKey count{key, NotInDocuments, field, "", low, high};
    count.raise = true;
    return count;
}

Keys RadiationKeys()
{
    return {
        {"AbsErr", NotInDocuments, AT(options.AbsErr), "%.3e", 0},
        {"RelErr", NotInDocuments, AT(options.RelErr), "%.3e", 0},
        {"Y_threshold", NotInDocuments, AT(options.Y_threshold), "%.3e", 0},
        {"model", NotInDocuments, AT(options.model), "", 0, 4},
        AtLeast("Nimplant", AT(options.Nimplant), 2, 1000000),
        AtLeast("Nfinal", AT(options.Nfinal), 2, 1000000),
        AtLeast("NdistPlot", AT(options.NdistPlot), 1, 10000),
        {"IsotopesToPlot", NotInDocuments, AT(options.IsotopesToPlot), "", 0, 2},
        {"T12min", NotInDocuments, AT(options.T12min), "%.3e", 0},
        {"T12max", NotInDocuments, AT(options.T12max), "%.3e", 0},
        {"plot2D", NotInDocuments, AT(options.plot2D), "", 0, 2},
        {"Conservation", NotInDocuments, AT(options.Conservation), "", 0, 1},
    };
}

Keys SchemeKeys()
{
    return {
        {"Work", NotInDocuments, AT(scheme.show), "", 0, 1},
        {"Width", NotInDocuments, AT(scheme.width), "", 1, 20},
        {"Height", NotInDocuments, AT(scheme.height), "", 1, 20},
        {"Margin", NotInDocuments, AT(scheme.margin), "", 1, 100},
        {"bckgrnd", NotInDocuments, AT(scheme.background), "", 0, 1},
        {"target", NotInDocuments, AT(scheme.colours[0])},
        {"stripper", NotInDocuments, AT(scheme.colours[1])},
        {"dipole", NotInDocuments, AT(scheme.colours[2])},
        {"e-dipole", NotInDocuments, AT(scheme.colours[3])},
        {"quadrupole", NotInDocuments, AT(scheme.colours[4])},
        {"wedge", NotInDocuments, AT(scheme.colours[5])},
        {"wien", NotInDocuments, AT(scheme.colours[6])},
        {"material", NotInDocuments, AT(scheme.colours[7])},
        {"drift", NotInDocuments, AT(scheme.colours[8])},
        {"slits", NotInDocuments, AT(scheme.colours[9])},
        {"rotation", NotInDocuments, AT(scheme.colours[10])},
        {"shift", NotInDocuments, AT(scheme.colours[11])},
        {"selected", NotInDocuments, AT(scheme.colours[12])},
        {"gas", NotInDocuments, AT(scheme.colours[13])},
        {"compdipole", NotInDocuments, AT(scheme.colours[14])},
        {"faraday", NotInDocuments, AT(scheme.colours[15])},
        {"kicker", NotInDocuments, AT(scheme.colours[16])},
        {"buncher", NotInDocuments, AT(scheme.colours[17])},
        {"solenoid", NotInDocuments, AT(scheme.colours[18])},
        {"delay", NotInDocuments, AT(scheme.colours[19])},
        {"fit", NotInDocuments, AT(scheme.colours[20])},
        {"disable", NotInDocuments, AT(scheme.colours[21])},
    };
}

#define STYLE_KEYS(style)                                                      \
    {"Width", NotInDocuments, AT(identText.style.width), "", -3, 6},           \
        {"Height", NotInDocuments, AT(identText.style.height), "", -3, 6},     \
        {"Italic", NotInDocuments, AT(identText.style.italic), "", 0, 1},      \
        {"Bold", NotInDocuments, AT(identText.style.bold), "", 0, 1},          \
        {"Under", NotInDocuments, AT(identText.style.underline), "", 0, 1},    \
        {"Show", NotInDocuments, AT(identText.style.show), "", 0, 2},          \
        {"Color", NotInDocuments, AT(identText.style.colour), "", 0, 5},       \
        {"VShift", NotInDocuments, AT(identText.style.shift), "", -3, 6}

#define DECAY_KEYS(table)                                                                                               \
    {                                                                                                                   \
        {"Doesntexist", NotInDocuments, AT(table[0])}, {"Stable", NotInDocuments, AT(table[1])},                        \
            {"Betap", NotInDocuments, AT(table[2])}, {"Betam", NotInDocuments, AT(table[3])},                           \
            {"Betap_Betam", NotInDocuments, AT(table[4])}, {"Alpha", NotInDocuments, AT(table[5])},                     \
            {"Alpha_Betap", NotInDocuments, AT(table[6])}, {"Alpha_Betam", NotInDocuments, AT(table[7])},               \
            {"Proton", NotInDocuments, AT(table[8])}, {"Proton_Betap", NotInDocuments, AT(table[9])},                   \
            {"Proton_Alpha", NotInDocuments, AT(table[10])}, {"Spontaneous_fission", NotInDocuments, AT(table[11])},    \
            {"SF_Betap", NotInDocuments, AT(table[12])}, {"SF_Betam", NotInDocuments, AT(table[13])},                   \
            {"SF_Alpha", NotInDocuments, AT(table[14])}, {"Unbound", NotInDocuments, AT(table[15])},                    \
            {"Unknown", NotInDocuments, AT(table[16])}, {"Betam_n", NotInDocuments, AT(table[17])},                     \
            {"Betap_p", NotInDocuments, AT(table[18])},                                                                 \
    }

OptionKey Name(const char* key, Field field, std::string PathTable::*folder)
{
    OptionKey name{key, NotInDocuments, field};
    name.folder = folder;
    return name;
}

// ---- texts of values --------------------------------------------------------------------------------------------

constexpr const char* NoFile = "no file";

}  // namespace

std::string OptionKey::Print(StoredOptions& from) const
{
    if (const auto* of = std::get_if<FieldOf<int>>(&field)) return Format(*format ? format : "%d", (*of)(from));
    if (const auto* of = std::get_if<FieldOf<double>>(&field)) {
        return PrintFaithfully(*format ? format : "%.7g", FiniteOrNoValue((*of)(from)));
    }
    if (const auto* of = std::get_if<FieldOf<Colour>>(&field)) {
        const Colour& colour = (*of)(from);
        return Format("%d,%d,%d", colour.red, colour.green, colour.blue);
    }
    if (const auto* of = std::get_if<FieldOf<DateDMY>>(&field)) return (*of)(from).Format();

    std::string text = std::get<FieldOf<std::string>>(field)(from);
    if (folder != nullptr) {
        if (text.empty()) return NoFile;
        MakeRelativePath(text, from.paths.*folder);
        if (text[0] != '/') std::replace(text.begin(), text.end(), '/', '\\');
    }
    return text;
}

// What documents hold goes into the rates; other settings may be times of 1e20 s.
static std::string FindRangeFault(const OptionKey& key, const std::string& text)
{
    const double largest = key.documentKey ? Limits::Largest : 1e99;
    const Limits limits{std::max(key.low, -largest), std::min(key.high, largest)};
    int whole;
    double real;
    return (std::holds_alternative<FieldOf<int>>(key.field) ? KeyValue(whole, limits) : KeyValue(real, limits)).Take(text);
}

bool OptionKey::Parse(const std::string& text, StoredOptions& to) const
{
    const std::optional<double> number = ReadNumber(text);
    const bool fits = FindRangeFault(*this, text).empty();
    if (const auto* of = std::get_if<FieldOf<int>>(&field)) {
        const std::optional<int> value = ReadInteger(text);
        const bool isRaised = raise && value && *number < low;
        if (!isRaised && (!value || !fits)) return false;
        (*of)(to) = isRaised ? int(low) : *value;
    } else if (const auto* of = std::get_if<FieldOf<double>>(&field)) {
        if (!fits) return false;
        (*of)(to) = *number;
    } else if (const auto* of = std::get_if<FieldOf<Colour>>(&field)) {
        int parts[3] = {-1, -1, -1};
        ScanInt(parts[2], ScanInt(parts[1], ScanInt(parts[0], text.c_str())));
        if (text.find(',') == text.npos && number) {    // one number: red + 256 green + 65536 blue
            const int sum = parts[0];
            for (int i = 0; i < 3; ++i) parts[i] = sum >> 8 * i & 255;
        }
        if (std::any_of(parts, parts + 3, [](int part) { return part < 0 || part > 255; })) return false;
        (*of)(to) = {parts[0], parts[1], parts[2]};
    } else if (const auto* of = std::get_if<FieldOf<DateDMY>>(&field)) {
        (*of)(to) = DateDMY::Parse(text);
    } else {
        std::string& value = std::get<FieldOf<std::string>>(field)(to);
        if (folder == nullptr) {
            value = text;
            return true;
        }
        if (text == NoFile || text.empty()) return false;
        value = text;
        // Written by older versions relative to the folder above.
        if (LowerCase(value).starts_with("bin\\") || value.starts_with("bin/")) value.erase(0, 4);
        const bool isWindowsPath = value.size() > 1 && (value[1] == ':' || value.starts_with("\\\\"));
        if (!isWindowsPath) std::replace(value.begin(), value.end(), '\\', '/');
    }
    return true;
}

std::string OptionKey::FindFault(const std::string& text) const
{
    if (std::holds_alternative<FieldOf<std::string>>(field) || text.empty() || low == None) return "";
    if (std::holds_alternative<FieldOf<Colour>>(field)) return text + " is not a colour (red,green,blue)";
    return FindRangeFault(*this, text);
}

void OptionKey::SetDefault(StoredOptions& to) const
{
    static StoredOptions defaults;
    std::visit([&](auto of) { of(to) = of(defaults); }, field);
    if (standard) std::get<FieldOf<int>>(field)(to) = int(*standard);
}

const std::vector<OptionSection>& OptionsFileSections()
{
    // In the order in which they are written. A section may come twice when its keys have different change bits.
    static const std::vector<OptionSection> sections = {
        {"Mechanism", 6, MechanismKeys()},
        {"Mechanism", 7, CrossSectionKeys()},
        {"Velocity", 7, VelocityKeys()},
        {"Momentum", 7, MomentumKeys()},
        {"Friedman", 8, FriedmanKeys()},
        {"Convolution", 9, ConvolutionKeys()},
        {"Fusion", 14, FusionKeys()},
        {"FissionBarrier", 13,
         {{"FissionBarrierMode", Same, AT(options.FissionBarrierMode), "", 0, 6},
          {"FissionBarrierFactor", Same, AT(options.FissionBarrierFactor), "", 0, 100}}},
        {"Fission", 15, FissionKeys()},
        {"CoulombFission", 16,
         {{"FisDeexcitFunctionPoints", "DeexcitFunctionPoints", AT(options.DeexcitFunctionPoints), "", 0, 2},
          {"FisEXmanually", Same, AT(options.FisEXmanually), "%.3f"},
          {"FisCSmanually", Same, AT(options.FisCSmanually), "%.3f"}}},
        {"AbrasionFission", 17,
         {{"HML", "HML_show", AT(options.HML_show), "", 0, 7},
          {"Velocity", Same, AT(options.Velocity), "", 0, 1},
          {"Eboundary1", "BoundaryLow", AT(options.BoundaryLow)},
          {"Eboundary2", "BoundaryHigh", AT(options.BoundaryHigh)},
          {"Zb_coef", Same, AT(options.Zb_coef)}}},
        {"FisCS_suppression", 20,
         {{"Global", "FisCS_Global", AT(options.FisCS_Global), "%.3e", 0, 1},
          {"TKE", "FisCS_TKE", AT(options.FisCS_TKE), "%.3e", 0, 1}}},
        {"Evaporation", 3, EvaporationKeys()},
        {"Evaporation", 5, AbrasionGeometryKeys()},
        {"EvapAuto", 4, EvapAutoKeys()},
        {"Excitation", 5, ExcitationKeys()},
        {"SecReactions", 22, SecReactionKeys()},
        {"SecTarget", 27,
         {{"NPforST", "NP2", AT(secTarget.NP2), "", LeastPoints, MostPoints},
          {"tertiary", Same, AT(secTarget.tertiary), "", 0, 1},
          {"method", Same, AT(secTarget.method), "", 0, 2},
          {"threshold", Same, AT(secTarget.threshold), "%.4g", 0}}},
        {"CSfile", 18,
         {{"AppendOverwrite", Same, AT(csAppendOverwrite), "", 0, 1},
          {"AttachedInside", Same, AT(csAttachedInside), "", 0, 1},
          {"ShowCSinPlot", Same, AT(csShowInPlot), "", 0, 1},
          {"Chi2", Same, AT(csChi2), "", 0, 1}}},
        {"ChargeSuppression", 19,
         {{"FragmentIndivid", Same, AT(options.FragmentIndivid), "%.3e", 0, 1},
          {"FragmentTotal", Same, AT(options.FragmentTotal), "%.3e", 0, 1},
          {"BeamIndivid", Same, AT(options.BeamIndivid), "%.3e", 0, 1},
          {"BeamTotal", Same, AT(options.BeamTotal), "%.3e", 0, 1}}},
        {"Distribution", 0,
         {{"NPsimple", NotInDocuments, AT(options.NPsimple), "", LeastPoints, MostPoints},
          {"NPcharge_states", NotInDocuments, AT(options.NPcharge_states), "", LeastPoints, MostPoints},
          {"NPwedge", NotInDocuments, AT(options.NPwedge), "", LeastPoints, MostPoints}}},
        {"Display", 2, DisplayKeys()},
        {"Plots", 1, PlotsKeys()},
        {"Resolution", 1, ResolutionKeys()},
        {"MC_options", 28, MonteCarloKeys()},
        {"RayFile", 30, RayFileKeys()},
        {"TargetOptimization", 24,
         {{"NPforOptimalTargetPlot", NotInDocuments, AT(options.NPforOptimalTargetPlot), "", LeastPoints, 2000},
          {"Spline for Optimal Target plot", NotInDocuments, AT(options.optimalTargetSmoothing), "", 0, 1},
          {"Mode", NotInDocuments, AT(options.optimalTargetMode), "", 0, 3}}},
        {"DataTW", 25, DataTWKeys()},
        {"DataFit", 23, DataFitKeys()},
        {"Levmar", 32, LevmarKeys()},
        {"GammaDetector", 26, GammaDetectorKeys()},
        {"RadiationRes", 33,
         {{"IrrRate", NotInDocuments, AT(options.IrrRate), "%.4e", 0},
          {"IrrTime", NotInDocuments, AT(options.IrrTime), "%.4e", 0},
          {"DecayTime", NotInDocuments, AT(options.DecayTime), "%.4e", 0}}},
        {"RadiationRes", 34, RadiationKeys()},
        {"ProtonPickup", 29,
         {{"Estart", NotInDocuments, AT(options.E_start), "%.3g"},
          {"Epickup", NotInDocuments, AT(options.E_pickup), "%.3g"},
          {"Eabrasion", NotInDocuments, AT(options.E_abrasion), "%.3g"},
          {"Width", NotInDocuments, AT(options.pickupWidth), "%.3g"},
          {"Lambda", NotInDocuments, AT(options.pickupLambda), "%.3g"},
          {"mode", NotInDocuments, AT(options.pickupMode), "", 1, 3},
          {"CS", NotInDocuments, AT(options.pickupCrossSection), "", 0, 1}}},
        // The gas of the detector has keys of its own form in this section.
        {"MSP144", 11,
         {{"det_a", NotInDocuments, AT(mspFocalScale.a), "%.4f"},
          {"det_b", NotInDocuments, AT(mspFocalScale.b), "%.4f"},
          {"det_x1", NotInDocuments, AT(mspFocalScale.x1), "%.4f"},
          {"det_x2", NotInDocuments, AT(mspFocalScale.x2), "%.4f"},
          {"det_xm", NotInDocuments, AT(mspFocalScale.xm), "%.4f"}}},
        {"Scheme", 12, SchemeKeys()},
        {"Internet", 10,
         {{"KOVA web-site", NotInDocuments, AT(options.ManualSiteIndex), "", 0, 2},
          {"KOVA version web-site", NotInDocuments, AT(options.VersionServerIndex), "", 0, 2},
          {"KOVA ftp-site", NotInDocuments, AT(options.DownloadSiteIndex), "", 0, 0},
          {"periodicity", NotInDocuments, AT(options.CheckPeriodicity), "", 0, 7},
          {"CheckingDate", NotInDocuments, AT(options.NextCheckingDate)}}},
    };
    return sections;
}

const std::vector<OptionSection>& AppIniSections()
{
    static const std::vector<OptionSection> sections = {
        {"DefaultFiles", 0,
         {Name("Configuration", AT(paths.configurationFile), &PathTable::configDir),
          Name("OptionFile", AT(paths.optionsFile), &PathTable::optionsDir),
          Name("TableIso25File", AT(paths.isotopeMapFile), &PathTable::userBinDir),
          Name("TableIso25ListFile", AT(paths.decayModeListFile), &PathTable::userBinDir),
          Name("TwinsolFile", AT(paths.twinsolFile), &PathTable::filesDir),
          Name("IsolCatcherFile", AT(paths.catcherFile), &PathTable::filesDir),
          Name("UserDBFFile", AT(paths.userDatabaseFile), &PathTable::userDir),
          Name("CsevFile", AT(paths.evaporationInitialFile), &PathTable::crossSectionDir)}},
        {"Mechanism", 0,
         {Name("MassExcessFile", AT(paths.massExcessFile), &PathTable::userBinDir),
          Name("IsomerDatabaseFile", AT(paths.isomerDatabaseFile), &PathTable::programBinDir),
          {"ionization_energy", NotInDocuments, AT(options.ionization_energy), "", 0, 1}}},
        {"Display", 0,
         {{"sound", NotInDocuments, AT(options.sound), "", 0, 1},
          {"navigation", NotInDocuments, AT(options.navigation), "", 0, 1},
          {"3d-animation", NotInDocuments, AT(options.animation), "", 0, 1},
          {"ShowFit", NotInDocuments, AT(options.ShowFit), "", 0, 1},
          {"ShowUnbound", NotInDocuments, AT(options.ShowUnbound), "", 0, 1},
          {"ShowUnknown", NotInDocuments, AT(options.ShowUnknown), "", 0, 1},
          {"DiscoveryHistory", NotInDocuments, AT(options.DiscoveryHistory), "", 0, 1},
          {"IncludeUnbound", NotInDocuments, AT(options.IncludeUnbound), "", 0, 1},
          {"HalflifeThresholdUnbound", NotInDocuments, AT(options.HalflifeThresholdUnbound), "", 1e-20},
          {"HalflifeThresholdStable", NotInDocuments, AT(options.HalflifeThresholdStable)},
          {"DecayBranchRatio", NotInDocuments, AT(options.DecayBranchRatio)},
          {"TOI_background", NotInDocuments, AT(chartBackground)}}},
        {"Calculation", 0, {{"Tweak", NotInDocuments, AT(options.TweakPercent), "%.3f"}}},
        {"Internet", 0,
         {{"ManualSite0", NotInDocuments, AT(paths.ManualSite[0])},
          {"ManualSite1", NotInDocuments, AT(paths.ManualSite[1])},
          {"ManualSite2", NotInDocuments, AT(paths.ManualSite[2])},
          {"VersionServer0", NotInDocuments, AT(paths.VersionServer[0])},
          {"VersionServer1", NotInDocuments, AT(paths.VersionServer[1])},
          {"VersionServer2", NotInDocuments, AT(paths.VersionServer[2])},
          {"DownloadSite0", NotInDocuments, AT(paths.DownloadSite[0])}}},
        {"Plot", 0, {{"NP_fusion_plot", NotInDocuments, AT(options.NP_fusion_plot), "", LeastPoints, MostPoints}}},
        {"MatrixEnvelope", 0,
         {{"XY", NotInDocuments, AT(options.matrixComponents), "%1d", 0, 2},
          {"L", NotInDocuments, AT(options.matrixLRow), "%1d", 0, 1},
          {"Matrix", NotInDocuments, AT(options.matrixKind), "%1d", 0, 2},
          {"Dimension", NotInDocuments, AT(options.matrixDimension), "%1d", 0, 1},
          {"Diagonal", NotInDocuments, AT(options.matrixElements), "%1d", 0, 2}}},
        {"AlphaDecay", 0, {{"Model", NotInDocuments, AT(options.alphaModel), "", 0, 4}}},
        {"SpontaneousFission", 0, {{"Model", NotInDocuments, AT(options.spontaneousFissionModel), "", 0, 5}}},
        {"ProtonDecay", 0,
         {{"Code", NotInDocuments, AT(options.protonCode), "", 0, 1},
          {"Radius", NotInDocuments, AT(options.protonRadius)},
          {"L_1p", NotInDocuments, AT(options.protonL1), "", 0, 100},
          {"L_2p", NotInDocuments, AT(options.protonL2), "", 0, 100},
          {"Use", NotInDocuments, AT(options.protonUse), "", 0, 2}}},
        {"ClusterEmission", 0,
         {{"Code", NotInDocuments, AT(options.clusterCode), "", 0, 1},
          {"Radius", NotInDocuments, AT(options.clusterRadius)},
          {"Z_cluster", NotInDocuments, AT(options.clusterZ), "", 1, 200},
          {"A_cluster", NotInDocuments, AT(options.clusterA), "", 1, 700}}},
        {"RDG_Ident", 0, {STYLE_KEYS(labelStyle)}},
        {"RDG_Value", 0,
         {STYLE_KEYS(valueStyle),
          {"Dim", NotInDocuments, AT(identText.showDimension), "", 0, 1},
          {"Sec", NotInDocuments, AT(identText.halfLifeUnits), "", 0, 1},
          {"SecS", NotInDocuments, AT(identText.secondAs), "", 0, 1},
          {"CellBorder", NotInDocuments, AT(identText.cellBorders), "", 0, 1},
          {"Grid", NotInDocuments, AT(identText.grids), "", 0, 1},
          {"Slits", NotInDocuments, AT(identText.projectileLines), "", 0, 1},
          {"BorderColor", NotInDocuments, AT(identText.borderColour)}}},
        {"Decay_Background", 0, DECAY_KEYS(decayBackground)},
        {"Decay_Font", 0, DECAY_KEYS(decayFont)},
        {"Decay_Label", 0, DECAY_KEYS(decayLabel)},
    };
    return sections;
}

StoredOptions CollectStoredOptions()
{
    StoredOptions stored;
    static_cast<SettingsRecord&>(stored) = Settings();
    static_cast<WindowSettings&>(stored) = WindowOptions();
    stored.paths = Paths();
    stored.massFormula = Masses().GetMassFormula();
    stored.massDataBase = Masses().GetMassDataBase();
    stored.massMethod = Masses().GetMassMethod();
    const CSfile& crossSections = UserCrossSections();
    stored.csAppendOverwrite = crossSections.AppendOverwrite;
    stored.csAttachedInside = crossSections.AttachedInside;
    stored.csShowInPlot = crossSections.ShowCSinPlot;
    stored.csChi2 = crossSections.Chi2;
    return stored;
}

void ApplyStoredOptions(const StoredOptions& stored)
{
    Settings() = stored;
    WindowOptions() = stored;
    Paths() = stored.paths;
    Masses().SetMethod(stored.massMethod, stored.massDataBase, stored.massFormula);
    Masses().ApplyMethod();
    CSfile& crossSections = UserCrossSections();
    crossSections.AppendOverwrite = stored.csAppendOverwrite;
    crossSections.AttachedInside = stored.csAttachedInside;
    crossSections.ShowCSinPlot = stored.csShowInPlot;
    crossSections.Chi2 = stored.csChi2;
}
