#pragma once

#include <string>
#include <vector>

#include "platform/date.h"

// What the user may choose: models, accuracy, display. Plain values with their defaults; the options file, the
// application settings and the documents store them under the same names. Switches are the ints 0 and 1.
//
//     Options().energyLossMethod        the options that every calculation reads
//     Settings().evaporation            the records that belong to one subject
//     Settings() = {};                  all defaults again

// Codes of the reaction mechanism.
namespace Mechanism {
constexpr int Fragmentation = 0, FusionResidue = 1, FusionFission = 2, CoulombFission = 3, AbrasionFissionLow = 4,
              AbrasionFissionMiddle = 5, AbrasionFissionHigh = 6, TwoBody = 7, Isol = 8;
constexpr bool IsAbrasionFission(int code) { return code >= AbrasionFissionLow && code <= AbrasionFissionHigh; }
// Fission and two-body reactions throw their fragments onto a sphere.
constexpr bool HasKinematics(int code) { return code >= FusionFission && code <= TwoBody; }
// With one nucleus of the target, whose nucleons go into the products: up to the compound nucleus.
constexpr bool SharesTargetNucleons(int code) { return code == FusionResidue || code == FusionFission || code == TwoBody; }
}

struct Colour {
    int red = 0, green = 0, blue = 0;
    bool operator==(const Colour&) const = default;
};

// major.minor.patch; missing parts are 0, all are -1 before a text was read.
struct VersionNumber {
    int major = -1, minor = -1, patch = -1;

    static VersionNumber Parse(const std::string& text);
    int GetMajor() const { return major; }
    int ToInt() const { return major * 100000 + minor * 1000 + patch; }    // for comparisons
};

// The version of this program, "10.0.6".
extern const char* const ProgramVersion;

struct FusionOptions {
    int BarrierShape = 1;        // 0 classical, 1 quantum-mechanical
    double H_omega = 3;          // curvature of the barrier, MeV
    int Probabilty_CN = 0;       // use the formation probability of the compound nucleus
    int UseVanishing = 1;        // the fission barrier vanishes with L
    int VanishMode = 0;          // 0 Barfit, 1 FisRot
    int NuclPotential = 0;       // 0 Bass, 1 Woods-Saxon
    double WS_V0 = 105;          // Woods-Saxon depth, MeV
    double WS_R0 = 1.12;         // radius parameter, fm
    double WS_a = 0.75;          // diffuseness, fm
    double FusDiffuseness = 2;   // diffuseness in L

    bool operator==(const FusionOptions&) const = default;
};

struct BreakupOptions {
    double BreakupTemperature050 = 8.0;    // limiting temperature at A = 50, MeV
    double BreakupTemperature150 = 5.9;
    double BreakupTemperature250 = 4.7;
    double BreakupDiffuseness = 0.05;
    int DissipationKramers = 0;
    int DissipationStepFunction = 1;
    double DissipationBeta = 2.0;          // 1e21 / s

    bool operator==(const BreakupOptions&) const = default;
};

// Shell in the potential of a fissioning nucleus.
struct FissionShell {
    int N;
    double dU, C, cpol, width;

    bool operator==(const FissionShell&) const = default;
};

struct OptionRecord : FusionOptions, BreakupOptions {
    // reaction
    int mechanism = Mechanism::Fragmentation;
    int MechanismMask = 1;             // all enabled mechanisms, a bit each; not stored
    int primaryBeamScattering = 0;     // Rutherford scattering of the beam in the target (Monte Carlo)
    int crossSectionMethod = 2;        // 0 abrasion-ablation, 1 EPAX 1.00, 2 EPAX 2.15, 3 the same with user
                                       // coefficients, 4 EPAX 3.1a
    int CrossSection_FitFile = 0;      // 0 models, 1 the user's list
    int AA_fast = 0;                   // fast mode of abrasion-ablation
    double EPAX_p_Norm = 1.0, EPAX_p_Un = 1.65, EPAX_p_Up0 = 1.788, EPAX_p_Up1 = 0.004721, EPAX_p_Up2 = -1.303e-05;
    int EPAX_p_H = 1;                  // corrections for H, He and Li

    // charge states
    int chargeStatesOn = 0;            // calculate them
    int chargeModel = 0;               // 0 Winger, 1 Leon, 2 Shima, 3 GLOBAL with Winger, 4 with Leon, 5 Schiwietz
    int EquilThickness = 1;            // 0 GLOBAL, 1 own estimate from charge-changing cross sections
    double G_LeonD = 1.0;              // Leon: width coefficient
    double G_LeonA = 1.0;              // target coefficient
    double G_LeonP = 0.477;            // velocity exponent
    int ChargeStateOptim = 1;          // skip combinations known to fail
    int ZmQ_AfterReactn = 0;           // Z - Q after the reaction
    int UseChargeForEnergy = 2;        // charge state at all points of the energy: 0 no, 1 yes, 2 below the next value
    double EnergyValueAuto = 30;       // MeV/u
    int globalEquilibriumMode = 0;     // GLOBAL: 0 equilibrium, 1 after the actual thickness
    double UB_Global = 70;             // upper bound of the mixing of GLOBAL, MeV/u
    int minZGlobal = 29;               // lowest Z for GLOBAL
    int chargeSectionCount = 1;        // sections of the line between charge-changing materials; rebuilt from the
    std::vector<int> sectionElectrons{0};    // blocks together with the electrons (Z - Q) in each; not stored
    double FragmentIndivid = 0.001;    // least fraction of one charge state of a fragment
    double FragmentTotal = 1e-5;       // least fraction of a combination
    double BeamIndivid = 1e-9, BeamTotal = 1e-11;    // the same for the beam

    // energy loss and straggling
    int energyLossMethod = 2;          // 0 Hubert, 1 Ziegler, 2 ATIMA with LS, 3 ATIMA without LS
    int energyStragglingMethod = 1;    // 0 own formula, 1 ATIMA, 2 none
    int angularStragglingMethod = 0;   // 0 Anne, 1 Moliere (ATIMA), 2 Particle Data Group, 3 none
    int EnergyStragMethod = 1;         // 0 from the range table, 1 integration by slices
    int EnergyStragShape = 1;          // 0 Gaussian, 1 Landau-like
    double CoefStraggK1 = 0.217;       // own formula: slope
    double CoefStraggK2 = 1.12;        // and free member
    int ionization_energy = 1;         // electron binding energies in ion masses

    // velocity of fragments
    int velocityMethod = 0;            // 0 constant, 1 Borrel, 2 Rami, 3 convolution, 4 two-body, 5 Morrissey
    double V0 = 1.0;                   // constant ratio fragment to beam
    int VelocityExceed = 1;            // 1: not above the two-body velocity
    double ShiftVV0 = 0.0;             // shift of the Borrel ratio
    double BindingEnergyVV0 = 8.0;     // MeV
    int Prefragment_Rami = 1;          // use the prefragment mass
    double K_Morr = 8.0;               // MeV per nucleon at the projectile mass
    double K_MorHalf = 8.0;            // at half of it
    int symmetryHalfBeam = 1;          // velocities symmetric about half the beam mass
    int pfaffPickup = 1;               // velocity shift of pick-up reactions
    int ChargeExchangePfaff = 1;       // 1: no such shift for (p,n), (n,p)

    // momentum width of fragments
    int widthMethod = 0;               // 0 Goldhaber, 1 Morrissey, 2 Friedman, 3 convolution
    double Asymmetry = 0.0;            // percent, -100..100
    double Sigma0 = 90.0;              // Goldhaber, MeV/c
    double SigmaM = 87.0;              // Morrissey, MeV/c
    double SigmaD = 200.0;             // orbital deflection, MeV/c
    int sigmaCorr[2] = {0, 0};         // corrections for the Coulomb energy and the particle mass
    int friedmanMode = 2;              // 0 Qgg, 1 surface, 2 both
    int Prefragment_Fri = 1;           // use the prefragment
    int Coulomb_Friedman = 1;          // Coulomb-energy correction
    int convolutionMode = 1;           // 0 Qg, 1 surface, 2 both
    double SigmaConvol = 91.5;         // MeV/c
    double CoefConv[3] = {3.344, 3.0, 2.936};         // friction coefficient for each mode
    double ShiftConv[3] = {0.1581, 0.1487, 0.1526};   // shift for each mode
    double MomentumModelSurfaceG = 0.95;              // MeV/fm2; not stored

    // fission
    int FissionBarrierMode = 0;        // barrier model 0..6
    double FissionBarrierFactor = 1.05;    // with it uranium beams fission as often as measured
    int FisAngDistShape = 0;           // 0 isotropic, 1 anisotropic
    int FisMomCutForAngDist = 2;       // momentum slits cut angles: 0 never, 1 kinematic matrices only, 2 always
    int OddEvenCorrections = 1;
    int PostScissionEvaporation = 1;
    int FisTXEmethod = 0;              // total excitation: 0 dissipated energy, 1 Q value
    double Fis_f = 0.0035;             // dissipated energy at scission
    double FisEXsigma = 5.5;           // MeV
    FissionShell shellSet[2] = {{83, -2.65, 0.7, 0.65, 0.63}, {90, -3.8, 0.15, 0.55, 0.97}};
    int DeexcitFunctionPoints = 0;     // Coulomb fission: 0 average, 1 three points, 2 by hand
    double FisEXmanually = 20;         // MeV
    double FisCSmanually = 1000;       // mb
    int HML_show = 7;                  // abrasion-fission regions: bits 0, 1, 2 for low, middle, high
    int Velocity = 1;                  // velocity of the fissile nucleus from the fragmentation model
    double BoundaryLow = 40;           // MeV
    double BoundaryHigh = 180;         // MeV
    double Zb_coef = 0.8;              // lowest fissile element = coefficient x beam Z
    double FisCS_Global = 1e-9;        // least fraction of the fission cross section
    double FisCS_TKE = 1e-6;           // the same for kinetic-energy plots

    // secondary reactions
    int SecondaryReactions = 0;        // use them in the target
    int NPsecondary_reactions = 16;
    int secondaryCrossSection = 2;     // 0 EPAX 1.00, 1 EPAX 2.15, 2 EPAX 3.1a

    // pick-up reactions
    double E_start = 10, E_pickup = 7, E_abrasion = 11;    // MeV
    double pickupWidth = 0.64;         // relative width
    double pickupLambda = 1e20;        // 1/s
    int pickupMode = 3;                // 1 proton, 2 neutron, 3 both
    int pickupCrossSection = 1;        // 0 geometrical, 1 by hand

    // points of distributions
    int NP = 64;                       // intervals of new distributions; one of the next two, not stored itself
    int NPsimple = 64;                 // without charge states
    int NPcharge_states = 32;          // with charge states
    int NPwedge = 16;                  // degrader grids
    int NPforOptimalTargetPlot = 32;
    int NP_fusion_plot = 32;           // fusion excitation functions
    int optimalTargetSmoothing = 0;    // spline in the optimal-target plot
    int optimalTargetMode = 2;         // 0 one state and reaction, 1 all, 2 and 3 the same with secondary reactions
    int dumpDistributions = 0;         // debugging; not stored
    int debugChargeStateOptim = 0;     // debugging; not stored

    // tuning and rates
    double rateThreshold = 1e-10;      // lowest rate kept, pps
    int BrhoMeanMax = 0;               // tune on 0 the maximum, 1 the mean
    int BrhoMeMaLeRi = 0;              // mechanisms 2 to 7: 0 maximum, 1 mean, 2 left peak, 3 right peak
    int CutEdgeEffect = 1;             // smoothed slit edges
    double TweakPercent = 0.1;         // step of the "tweak" commands, percent

    // display
    int display1 = 0, display2 = 4;    // result columns shown in the chart of nuclides
    int showTime = 0;                  // report the elapsed time
    int checkCfgFiles = 0, checkOptFiles = 0;    // check the files named by a document
    int holdAngles = 0;                // target and stripper tilt together
    int goodiesAfter = 2;              // block chosen in "Goodies"
    int sound = 0;
    int navigation = 1;                // overview map
    int animation = 0;
    int ShowFit = 1;                   // show fitting blocks
    int ShowUnbound = 0;               // the chart shows unbound nuclei
    int ShowUnknown = 1;               // and unknown ones
    int DiscoveryHistory = 0;

    // plots
    int plotChargeMode = 1;            // 0 one, 1 all separate, 2 all summed
    int plotReactionMode = 1;          // same codes
    int plotAllIsotopes = 1;           // 1 after every load of options; not stored
    double nDistributions = 30;        // curves per plot
    int MCtransform = 2;               // compression 1, 2, 4, 8, 16
    int MCpixel = 1, MCpixelTrans = 2; // pixels per event
    int turnYTitlePrint = 1, turnYTitleScreen = 0;
    int printUpperRate = 1;            // element names at the curves on paper
    double TofShift = 0;               // ns; in documents only
    int matrixComponents = 2;          // matrix-element plot: 0 X, 1 Y, 2 both
    int matrixLRow = 0;                // add the L row
    int matrixKind = 0;                // 0 global, 1 local, 2 both
    int matrixDimension = 0;           // 0 mm, 1 cm
    int matrixElements = 2;            // 0 diagonal, 1 off-diagonal, 2 all

    // Monte Carlo
    int strag_ang = 1, strag_ene = 1, strag_lat = 0;    // angular, energy, lateral straggling
    int resolution = 1;                // energy and time resolution
    int XYresolution = 1;              // spatial resolution
    int MC_RadialSign = 1;             // radial values take the sign of x
    int defect = 1;                    // thickness defects
    int charge = 0;                    // charge states
    int loss_reaction = 1;             // losses by reactions
    int reaction_ang = 0, reaction_mom = 0;    // reaction at mid-target: angles, momenta
    int ang_acceptance = 1;            // fixed angular acceptances
    int HighOrder = 1;                 // order of the optics, 1..5
    int CS_use = 1;                    // 0: all cross sections equal
    int Envelope_show = 0;             // all trajectories
    int Use_bore = 0;                  // apertures inside blocks
    int XY_orientation = 0;            // 0 laboratory, 1 follows rotations
    double AZQ_Xsigma = 0.1, AZQ_Ysigma = 0.1;
    int outside_cikl = 1;              // read the input-rays file again from its start
    int outside_sigma = 1;             // use its spreads
    int dXsel = 0, dYsel = 2;          // plot quantities 0..19; in documents only, as the next five
    int dAZQ_X = 1, dAZQ_Y = 5;        // ion parameters 0..8
    int dVEL_X = 1, dVEL_Y = 0;        // velocities 0..4
    int dIso_mode = 0;                 // source of the isotopes 0..3

    // decay models
    int alphaModel = 0;                // 0..4
    int spontaneousFissionModel = 4;   // 0..5
    int protonCode = 1;
    double protonRadius = 1.17;        // fm
    int protonL1 = 0, protonL2 = 1;    // 0 shell model, k: L = k - 1; for one and two protons
    int protonUse = 0;                 // 0 both, 1 only 1p, 2 only 2p
    int clusterCode = 1;
    double clusterRadius = 1.02;       // fm
    int clusterZ = 6, clusterA = 12;
    int IncludeUnbound = 1;            // proton emitters in the search
    double HalflifeThresholdUnbound = 1e-9;    // s
    double HalflifeThresholdStable = 1e14;     // s
    double DecayBranchRatio = 5;       // percent

    // radiation residue
    double IrrRate = 1e10, IrrTime = 1, DecayTime = 100;    // pps, s, s
    double AbsErr = 1e-11, RelErr = 1e-3, Y_threshold = 1e-10;
    int model = 0;                     // 0 ODE, 1 RKF45, 2 ODEINT, 3 STIFF, 4 STIFBS
    int Nimplant = 100, Nfinal = 100, NdistPlot = 20;       // output points, curves
    int IsotopesToPlot = 0;            // 0 all, 1 radioactive, 2 stable
    double T12min = 1e-6, T12max = 1e20;    // half-lives taken as unbound and as stable, s
    int plot2D = 0;                    // 0 N, 1 N - Z, 2 N - 2Z
    int Conservation = 1;              // pass rates of unbound nuclides on

    // user's files and servers
    int WorkInROOT = 0;                // 1: the user's files live in the program directory, from the next start on
    int ManualSiteIndex = 0, VersionServerIndex = 0, DownloadSiteIndex = 0;
    int CheckPeriodicity = 0;          // 0 never, 1 daily, 2 weekly, 3 two weeks, 4 monthly, 5 two months, 6 half-year,
                                       // 7 yearly
    DateDMY NextCheckingDate;
};

// Labels of blocks ("M7") that plots take their quantities from; "??" for none. They belong to the line.
struct PlotBlocks {
    std::string dE = "M7", dE2 = "M13";
    std::string tofStart = "T1", tofStop = "M7";
    std::string brhoPlot = "D1", wedgePlot = "S4";
    std::string x = "M4", x2 = "M5", y = "M4", tke = "M7";
    std::string roTilting = "??", roStopper = "??", roWedge = "??";    // range optimiser: degrader, stopper, wedge
    std::string yieldGate = "A10";     // "A" and a position in the list of enabled blocks after the stripper
    int useYieldGate = 0;
};

struct PlotSettings : PlotBlocks {
    int acquisitionStart = 0;          // 0 detector, 1 RF
    int rfDivider = 1;                 // fraction of the RF trigger
    int ident = 0;                     // 0: cursor readout box
    double threshold = 1e-20;          // two-dimensional plots, pps
};

// Detector properties that new materials take.
struct DefaultResolutions {
    int defectMode = 1;                // 0 percent, 1 micron
    double defectPercent = 0.1, defectMicron = 0.5;
    int energyMode = 1;                // 0 percent, 1 MeV
    double energyPercent = 0.1, energyMeV = 0.2;
    double time = 0.1;                 // ns
    double x = 0.3, y = 0.3;           // mm
};

// Parametrised excitation energy of the prefragment: polynomials in the number of removed nucleons.
struct ExcitationSettings {
    int words[3] = {0, 0, 0};          // the first is the mode
    double sets[4][3] = {{0, 13.3, 0}, {0, 9.6, 0}, {0, 13.3, 0}, {0, 9.6, 0}};    // the last two: mean and width, MeV

    bool operator==(const ExcitationSettings&) const = default;
};

struct EvaporationSettings {
    int NPevaporation = 32;            // points of the distributions
    int searchMethod = 0;              // prefragment search 0 A, 1 B
    int fullCsFile = 0;                // cross-section file 0 brief, 1 detailed
    int stateDensityMode = 2;          // 0 A, 1 B, 2 C
    int takeAccountUnstable = 1;       // unbound nuclei
    int tunnelling = 1;
    int avoidUnboundCS = 1;            // no residues below 1 ns
    int protectedChannels = 1;
    double R_Evaporation = 5.7;        // barrier correction, fm
    int modeManual = 0;                // 0 auto, 1 manual
    int daughterExcitation = 0;        // 0 energy distribution, 1 average energy
    double deltaOddEven = 12.0, deltaOddEvenFission = 14.0;
    int calculateAblation = 1, createCsReference = 0, createPdReference = 0;    // so after every load
    int channel[11] = {1, 0, 1, 0, 1, 0, 0, 0, 1, 1, 0};    // 1n 2n 1p 2p a d t 3he fission breakup gamma
    double autoA[3] = {-0.61392, 0.44559, 0.12008};         // coefficients of the barrier correction, fm
    int autoABound = 300;              // unbound nuclei taken into account below this A
    int autoAPairing = 1;              // pairing and shell corrections above this A

    // excitation energy of the prefragment
    int excitationMethod = 2;          // 0 geometrical, 1 hole-depth convolution, 2 parametrised Gaussian, 3 exponential
    int thermalization = 0;
    double thermaTimeCoef = 3e-22;     // MeV s
    double sigmaCoefA = 9.6;           // width of the geometrical model, MeV
    double Gamma_Surface = 0.95;       // MeV/fm2
    int geomAACorrection = 1;          // corrections of the geometrical model
    double factorCoef[2] = {1.5, 2.5}; // distortion
    int friction = 1;
    double frictionCoef[2] = {6.5, 0};
    double holeDepth = 40;             // MeV
    double meanTemperature = 13;       // MeV
    ExcitationSettings excitation;

    bool operator==(const EvaporationSettings&) const = default;
};

// Which parents count in secondary reactions. Filters: 0 none, 1 corner rectangle, 2 diagonal, 3 either.
struct SecReactionFilter {
    int ellipse, NdeltaTop, ZdeltaTop, NdeltaBot, ZdeltaBot, FilterUse0, FilterUse1, FilterUse2;
};

struct SecReactionSettings {
    SecReactionFilter fragmentation{4, 5, 5, 6, 6, 3, 3, 3};    // projectile fragmentation
    SecReactionFilter fission{5, 0, 0, 25, 20, 1, 1, 1};        // all other mechanisms
};

// Two corners in any order; both belong to the rectangle.
struct FragmentRect {
    int z0 = 1, z1 = 100, n0 = 0, n1 = 200;

    FragmentRect() = default;
    bool operator==(const FragmentRect&) const = default;
    FragmentRect(int firstZ, int firstN, int secondZ, int secondN);
    int GetZMin() const { return z0 < z1 ? z0 : z1; }
    int GetZMax() const { return z0 < z1 ? z1 : z0; }
    int GetNMin() const { return n0 < n1 ? n0 : n1; }
    int GetNMax() const { return n0 < n1 ? n1 : n0; }
    bool Contains(int Z, int N) const { return Z >= GetZMin() && Z <= GetZMax() && N >= GetNMin() && N <= GetNMax(); }
};

// How products made behind the target keep the coordinates of their parents.
enum SecondaryMethod { DistributionMethod = 0, GaussianMethod = 1, DispersionMethod = 2 };

// Production of fragments in materials behind the target.
struct SecTargetOptions {
    int NP2 = 16;                      // points: 16 accurate, 8 fast
    int tertiary = 1;                  // products react again in later materials
    int method = DistributionMethod;
    double threshold = 1e-5;           // weakest link, pps
    FragmentRect parents, daughters;
};

// The plan view of the spectrometer.
struct SchemeOptions {
    int show = 1;
    double initialAngle = 0;           // deg
    int width = 6, height = 2;         // cells of the chart of nuclides
    int margin = 20;                   // points
    int background = 0;                // 0 grey, 1 black
    Colour colours[22] = {{255, 128, 64}, {255, 192, 96},  {64, 96, 224},  {64, 176, 224}, {224, 64, 64},  {160, 96, 32},
                          {128, 64, 192}, {160, 160, 96},  {128, 128, 128}, {0, 0, 0},     {96, 192, 192}, {96, 160, 128},
                          {255, 255, 0},  {128, 224, 255}, {96, 96, 192},  {96, 64, 32},   {224, 96, 192}, {192, 96, 224},
                          {64, 160, 64},  {192, 160, 224}, {32, 192, 96},  {200, 200, 200}};
};

struct LevmarSettings {
    int iterations = 1000;
    int useBounds = 1;
    int example = 4;                   // sample problem 0..15
    double opts[5] = {1e-3, 1e-15, 1e-15, 1e-20, 1e-6};    // tau, epsilon 1 to 3, delta
};

struct GammaDetector {
    double coef[5] = {1.39905, 0.69523, -5.9211988, 1, 0.269};    // efficiency curve
    double area = 38.81;               // cm2
    double distance = 20.4;            // cm
    double geom_eff = 1;               // percent
    int mode = 2;                      // computed from the two others: 0 area, 1 distance, 2 efficiency
    int UseEnergy = 1, UseGeom = 0;    // use the curve, use the geometry
    double threshold = 100;            // keV
    double start = 0, gate = 20;       // delay and length of the acquisition, microseconds
    int useTOFforZQ0 = 0;
    double EnergyCell = 1330;          // keV
    double GammaPerFragment = 1;
};

// Layout of the ray file that a Monte Carlo run may write.
struct s_RayFileData {
    int header = 1;                    // header lines
    int fieldCount = 6;                // fields per location
    int locationCount = 2;
    int rayCount = 100;
    int fieldIds[15] = {0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14};
    int locationIndexes[10] = {};      // in the list of blocks, 0 is the stripper
    int separator = 0;                 // 0 tab, 1 ";", 2 ",", 3 blank
    int writeAllRays = 0;              // 0: only rays that reach the last block
    int plotX = 0, plotY = 1;          // plot quantities 0..11
    int outputMode = 0;                // 0 user; fixed layouts: 1 as they are, 2 X and Y' negated, 3 X' and Y' negated
    int spatialUnit = 0;               // 0 mm, 1 cm
    int eventNumber = 1;               // a column with the event number
};

// Grid and weights of the fit of abrasion-ablation to measured cross sections.
struct AAFitSettings {
    double Emin = 8.0, Emax = 16.0;    // excitation energy, MeV
    int E_N = 9;
    double Smin = 4.0, Smax = 10.0;    // width, MeV
    int S_N = 13;
    double coef[4] = {3.0, 2.0, 0.5, 1.0};    // local chi2, local log difference, total chi2, total log difference
    int Divide = 1;                    // correction switch
};

// Scans over two parameters: target and wedge thickness (mg/cm2), or phase and slits of an RF separator (deg, mm).
struct TWOptimizationSettings {
    double firstMin = 0, firstMax = 0; // target, phase shift or slit centre
    int T_N = 20;
    double widthMin = 0, widthMax = 0; // first wedge, or slit opening
    int W_N = 15;
    double secondMin = 0, secondMax = 0;    // second wedge
    int W2_N = 15;
    int dP = 3, dN = 3;                // rectangle around the setting fragment
    double coef[3] = {1.0, 1.0, 0.1};  // weights of intensity, purity and their product
    int mode = 0;                      // 0 target and wedge, 1 wedge and wedge
    int keepValue = 0;                 // 0 none, k: keep the setting of the k-th tuned block
    int firstWedge = 0, secondWedge = 0;    // among the enabled wedges, -1 for none
    int PrimaryBeam = 1;               // also transmit the beam
    int WedgeAngle = 1;                // wedge shape: 0 calculate, 1 scale
};
using ScanOptimizationSettings = TWOptimizationSettings;

// All of them; a copy can be put aside and brought back.
struct SettingsRecord {
    OptionRecord options;
    PlotSettings plots;
    DefaultResolutions resolutions;
    EvaporationSettings evaporation;
    SecReactionSettings secReactions;
    SecTargetOptions secTarget;
    SchemeOptions scheme;
    LevmarSettings levmar;
    GammaDetector gammaDetector;
    s_RayFileData rayFile;
    AAFitSettings aaFit;
    TWOptimizationSettings twOptimization;
};

SettingsRecord& Settings();
OptionRecord& Options();    // Settings().options

// Files tell the main mechanism alone. One that is not among the enabled ones takes their place.
void EnsureMainMechanismEnabled();
