#include "experiment/blockkeys.h"

#include "beamline/blocks/block_compound.h"
#include "beamline/blocks/block_d.h"
#include "beamline/blocks/block_delay.h"
#include "beamline/blocks/block_drift.h"
#include "beamline/blocks/block_ed.h"
#include "beamline/blocks/block_gfs.h"
#include "beamline/blocks/block_rf.h"
#include "beamline/blocks/block_sol.h"
#include "beamline/blocks/block_wedge.h"
#include "beamline/blocks/block_wien.h"
#include "experiment/documenttext.h"
#include "experiment/materialkeys.h"
#include "experiment/savable.h"
#include "platform/files.h"
#include "platform/novalue.h"
#include "platform/paths.h"
#include "platform/text.h"

#include <algorithm>
#include <cmath>
#include <sstream>

namespace {

constexpr Limits MatrixElement{-1e9, 1e9}, Length_m{0, LongestBlock_m}, Turn_deg{-360, 360}, Rigidity_Tm{0, 1e6};

// ---- optics

void OpticsKeys(KeyExchange& file, BLOCK_Optic& block)
{
    file.Section("Optics");
    int ZmQ = block.GetZmQ();
    file.Int("ZmQ", ZmQ, "", 0, 200);
    ElementMode mode = block.GetSEMethod();
    file.Choice("SE_method", mode, 1);
    if (file.IsReading()) {
        block.SetZmQ(ZmQ);
        block.StoreSEMethod(mode);
    }
    file.Int("Before_Quad", block.quadsBefore, "", 0, 20);
    file.Int("After_Quad", block.quadsAfter, "", 0, 20);
    file.Switch("QB_DontDraw", block.hideQuadsBefore);
    file.Switch("QA_DontDraw", block.hideQuadsAfter);
    file.Number("LengthJustFilter", block.fieldLengthCoefficient);
    file.Choice("CalculateAuto", block.automatic, 2, "0-nothing, 1-keep matrix, 2-keep field");
    file.Switch("RemotePermission", block.remotePermission, "0-no, 1-yes");
    file.Int("ReferenceRow", block.referenceRow, "", 0, 3);

    for (auto [key, fit] : {std::pair("B-fitting", &block.bFit), std::pair("S-fitting", &block.sFit)}) {
        if (file.IsWriting() && fit->use == 0) continue;
        file.Numbers(key, Format("%d %d %.3f %.3f", fit->use, fit->gate, fit->lower, fit->upper),
                     {fit->use, fit->gate, fit->lower, fit->upper});
    }

    std::string calibration = block.GetCalibrationFileName(), cosy = block.GetCosyFileName();
    file.FileName("Calibration file", calibration, Paths().calibrationDir);
    file.FileName("COSY file", cosy, Paths().filesDir);
    if (file.IsReading()) {
        block.SetCalibrationFileName(calibration);
        block.SetCosyFileName(cosy);
    }
}

void AppendNumber(std::string& line, double value) { AppendFormat(line, line.empty() ? "%.9g" : " %.9g", FiniteOrNoValue(value)); }

void MatrixKeys(KeyExchange& file, BLOCK_Optic& block)
{
    file.Section("Matrix");
    OPTICAL_MATRIX matrix = block.matrix;
    matrix.SetUnits(OpticsUnits::Mm);
    for (int row = 0; row < 6; ++row) {
        std::string line;
        std::vector<KeyValue> elements;
        for (int column = 0; column < 6; ++column) {
            AppendNumber(line, matrix(row, column));
            elements.emplace_back(matrix(row, column), MatrixElement);
        }
        file.Numbers(Format("Row%d", row + 1).c_str(), line, elements);
    }
    if (file.IsReading()) block.matrix = matrix;

    bool hasSecondOrder = block.HasSecondOrder();
    file.Switch("SecondOrder", hasSecondOrder);
    if (hasSecondOrder) {
        SecondOrderMap second = block.second;
        second.SetUnits(OpticsUnits::Mm);
        for (int output = 0; output < 6; ++output) {
            std::string line;
            std::vector<KeyValue> elements;
            for (int j = 0; j < 6; ++j) {
                for (int k = 0; k <= j; ++k) {
                    AppendNumber(line, second[output](j, k));
                    elements.emplace_back(second[output](j, k), MatrixElement);
                }
            }
            file.Numbers(Format("T%d", output + 1).c_str(), line, elements);
        }
        if (file.IsReading()) block.second = second;
    }
    if (file.IsReading()) block.SetSecondOrder(hasSecondOrder);

    if (file.IsWriting() && !block.HasHighOrder()) return;
    int count = int(block.higherOrders.size());
    file.Int("ThirdOrder", count, "", 0, 100000);
    if (file.IsWriting()) {
        for (HighOrderElement term : block.higherOrders) {
            term.SetUnits(OpticsUnits::Mm);
            const auto& i = term.index;
            file.WriteRows(Format("%d %d %d %d %d %d %d %d %.9g", term.order, term.output, i[0], i[1], i[2], i[3], i[4],
                                  i[5], term.coefficient));
        }
    } else if (file.IsReading()) {
        block.higherOrders.clear();
        std::istringstream rows{std::string(file.ReadRows("ThirdOrder"))};
        for (std::string row; int(block.higherOrders.size()) < count && std::getline(rows, row);) {
            HighOrderElement term;
            term.Parse(row);
            if (term.order >= 0 && std::abs(term.coefficient) <= Limits::Largest) block.higherOrders.push_back(term);
        }
        const int taken = int(block.higherOrders.size());
        if (taken < count) file.Complain("ThirdOrder", Format("only %d of %d rows are sound", taken, count));
        block.SetHighOrder(!block.higherOrders.empty());
    }
}

// ---- the settings of each kind

// False: the text is no profile, and the present one stays.
template <class Profile>
bool ReadProfile(KeyExchange& file, const std::string& text, const std::string& source, std::unique_ptr<Profile>& profile)
{
    std::istringstream lines(text);
    auto read = std::make_unique<Profile>();
    std::string problem;
    if (read->Read(lines, problem) > 0) return profile = std::move(read), true;
    file.problems += "degrader profile " + source + ", " + problem + "\n";
    return false;
}

template <class Profile>
void ProfileRows(KeyExchange& file, const char* key, bool isInside, std::unique_ptr<Profile>& profile)
{
    bool follows = isInside && profile && profile->HasData();
    file.Switch(key, follows, "1-the profile follows");
    if (file.IsWriting() && follows) {
        std::ostringstream rows;
        profile->Write(rows);
        file.WriteRows(rows.str());
    } else if (file.IsReading() && follows) {
        ReadProfile(file, std::string(file.ReadRows(key)), "inside the document", profile);
    }
}

void Settings(KeyExchange& file, BLOCK_Wedge& block)
{
    file.Section("WedgeSettings");
    WedgeProfile mode = block.GetProfileMode();
    file.Choice("ProfileMode", mode, 3, "0-Wedge,1-Homo,2-Curved,3-Custom");
    file.Choice("PhysProfileDesirable", block.aim, 2, "0-Achrom,1-Monoch,2-user-defined");
    file.Int("Direction", block.plane, "x=0, y=1", 0, 1);
    file.Int("DirectReverse", block.orientation, "0-direct, 1-KOVA reverse, 2-COSY", 0, 2);
    double angle_mrad = block.GetAngle();
    file.Number("Angle", angle_mrad, Limits{-1570, 1570}, "mrad", "wedge slope for the mode (0-Wedge)");
    std::string target = block.GetTargetName();
    file.Text("CalculateForBlock", target, "name of a block further down");
    file.Int("Porder", block.polynomial.order, "polynom order 1-4", 1, 4);
    const char* const units[] = {"mm^(+1)", "mm^(+0)", "mm^(-1)", "mm^(-2)", "mm^(-3)"};
    for (int i = 0; i < 5; ++i) file.Number(Format("coef%d", i).c_str(), block.polynomial.coef[i], units[i]);

    bool profileInside = block.IsProfileReadInternal(), customInside = block.IsCustomReadInternal();
    file.Switch("ExternalInternal", profileInside, "external=0 / internal=1");
    file.Switch("CustExternalInter", customInside, "external=0 / internal=1");
    std::string profileFile = block.GetProfileFileName(), customFile = block.GetCustomFileName();
    file.FileName("ProfileFileName", profileFile, Paths().degraderDir);
    file.FileName("CustomFileName", customFile, Paths().degraderDir);
    if (file.IsReading()) {
        block.SetProfileMode(mode);
        block.SetAngle(angle_mrad);
        block.SetTargetName(target);
        block.SetProfileReadInternal(profileInside);
        block.SetCustomReadInternal(customInside);
        block.SetProfileFileName(profileFile);
        block.SetCustomFileName(customFile);
    }
    ProfileRows(file, "ReadInternal", profileInside, block.profile);
    ProfileRows(file, "CustReadInter", customInside, block.customShape);
}

void Settings(KeyExchange& file, BLOCK_D& block)
{
    file.Section("DipoleSettings");
    double brho_Tm = block.GetBrho();
    file.Number("Brho", brho_Tm, Rigidity_Tm, "Tm", "setting rigidity");
    file.Number("Radius", block.radius_m, "m", "central trajectory");
    file.Number("Angle", block.angle_deg, Turn_deg, "deg", "bending angle");
    file.Number("EntranceCurvature", block.entrance.curvature, "1/m", "1/R of the pole face, TRANSPORT 16.12");
    file.Number("ExitCurvature", block.exit.curvature, "1/m", "1/R of the pole face, TRANSPORT 16.13");
    file.Number("Beta1angle", block.entrance.angle_deg, Turn_deg, "deg", "rotation of the entrance face, TRANSPORT 2.0");
    file.Number("Beta2angle", block.exit.angle_deg, Turn_deg, "deg", "rotation of the exit face, TRANSPORT 2.0");
    file.Switch("Calculate2Order", block.calculateSecondOrder, "compute second-order matrices");
    file.Number("Code4_N", block.n, "", "field index n, TRANSPORT 4");
    file.Number("Code4_B", block.beta, "", "second-order field coefficient beta, TRANSPORT 4");
    file.Number("GapVert", block.halfGap_cm, "cm", "vertical half gap, TRANSPORT 16.5");
    file.Number("K1", block.K1, "", "fringe-field integral, TRANSPORT 16.7");
    file.Number("K2", block.K2, "", "fringe-field integral, TRANSPORT 16.8");
    file.Switch("UseFringeField", block.useEntranceFace, "entrance face in use");
    file.Switch("UseExitFringeF", block.useExitFace, "exit face in use");
    if (file.IsReading()) block.SetBrho(brho_Tm);
}

void Settings(KeyExchange& file, BLOCK_D6& block)
{
    Settings(file, static_cast<BLOCK_D&>(block));
    const double brho_Tm = block.GetBrho();
    file.Section("CompDipSettings");
    file.Number("L1", block.L1_m, "m", "straight legs");
    file.Number("L2", block.L2_m, "m", "straight legs");
    file.Number("InclinationAngle", block.inclination_deg, "deg", "platform inclination");
    file.Number("MinAngle", block.minAngle_deg, "deg", "bounds of the search");
    file.Number("MaxAngle", block.maxAngle_deg, "deg", "bounds of the search");
    file.Int("FaceShape", block.faceShape, "0-rectangle, 1-circle", 0, 1);
    file.Int("ParamToMinimize", block.paramToMinimize, "0 X/X, 1 X/T, 2 X/D, 3 T/D, 4 Y/Y, 5 Y/P, 6 Y/D, 7 P/D", 0, 7);
    std::string target = block.GetTargetName();
    file.Text("CalculateForBlock", target, "name of a block further down");
    if (file.IsReading()) {
        block.SetTargetName(target);
        block.UpdateGeometry();
        block.SetBrho(brho_Tm);
    }
}

void Settings(KeyExchange& file, BLOCK_Wien& block)
{
    file.Section("WienSettings");
    file.Int("SelectionPla", block.plane, "dispersive plane: 0-x, 1-y", 0, 1);
    file.Int("KeepB", block.fieldMode, "a new velocity changes 0-B, 1-E, 2-both", 0, 2);
    file.Int("Bending", block.bending, "0-clockwise, 1-counter-clockwise", 0, 1);
    file.Number("E_F", block.field_kVm, "KV/m", "electric field");
    file.Number("B_F", block.field_G, "G", "magnetic field");
    file.Number("DiC", block.dispersionCoef, "mm/%", "dispersion coefficient");
    file.Number("EB_LenEff", block.lengthRelation, "", "effective length of E over that of B");
}

void Settings(KeyExchange& file, BLOCK_Drift& block)
{
    file.Section("DriftSettings");
    DriftMode mode = block.GetMode();
    file.Choice("Mode", mode, 3, "0-beam-line, 1-standard, 2-multipole, 3-e-quadrupole");
    file.Number("Length_effective", block.effectiveLength_m, "m", "length used for the matrix");
    file.Number("Leff_coef", block.effectiveLengthCoef);
    file.Choice("Leff_mode", block.effectiveLengthMode, 3, "0-keep, 1-manual, 2-calculated, 3-from file");
    file.Number("Radius", block.quadRadius_cm, "cm", "half-aperture of the quadrupole");
    file.Number("MagneticField", block.quadField_kG, "kG", "its pole-tip field");
    file.Number("sextRad", block.sextRadius_cm, "cm", "half-aperture of the sextupole");
    file.Number("sextMagnField", block.sextField_kG, "kG", "its pole-tip field");
    file.Number("Voltage", block.voltage_kV, "kV", "electrostatic quadrupole");
    file.Number("CorrespondBrho", block.matchingBrho_Tm, Rigidity_Tm, "Tm", "rigidity for which the fields hold");
    file.Number("CorrespondErho", block.matchingErho, "J/C", "electric rigidity for which the voltage holds");
    file.Switch("Include 2nd order", block.includeSecondOrder);
    int shown = block.GetShowLength();
    file.Int("ShowLength", shown, "0-length, 1-Brho, 2-B, 3-I", 0, 3);
    if (file.IsReading()) {
        block.StoreMode(mode);
        block.SetShowLength(shown);
    }
}

void Settings(KeyExchange& file, BLOCK_Rotate& block)
{
    file.Section("RotateSettings");
    double angle_deg = block.GetAngle();
    file.Number("Angle", angle_deg, Turn_deg, "deg", "Beam rotation angle (0,90,-90,180)", "%.1f");
    if (file.IsReading()) block.SetAngle(angle_deg);
}

void Settings(KeyExchange& file, BLOCK_Shift& block)
{
    file.Section("ShiftSettings");
    file.Number("ShiftX", block.shift[0], "mm");
    file.Number("AngleX", block.shift[1], "mrad");
    file.Number("ShiftY", block.shift[2], "mm");
    file.Number("AngleY", block.shift[3], "mrad");
}

void Settings(KeyExchange& file, BLOCK_ED& block)
{
    file.Section("ElecDipSettings");
    file.Number("E_F", block.field_kVm, "KV/m", "electric field");
    file.Number("gap", block.gap_m, Positive, "m", "distance between plates");
    file.Number("Radius", block.radius_m, "m", "central trajectory");
    file.Number("Angle", block.angle_deg, Turn_deg, "deg", "bending angle");
    file.Int("Direction", block.direction, "X=0 or Y=1", 0, 1);
    file.Int("BendType", block.bendType, "0-cyl,1-sph,2-tor", 0, 2);
    file.Number("TorRad", block.toroidalRadius_m, "m", "second radius of toroidal plates");
    file.Number("CorrespondErho", block.matrixErho, "J/C", "electric rigidity of the last matrices");
    file.Switch("Calculate2Order", block.calculateSecondOrder, "compute second-order matrices");
    if (file.IsReading()) block.UpdateEnergyMatrix();
}

void Settings(KeyExchange& file, BLOCK_GFS& block)
{
    file.Section("GasFSSettings");
    double brho_Tm = block.GetBrho(), density = block.GetDensity(), pressure_Torr = block.GetPressure();
    file.Number("Brho", brho_Tm, Rigidity_Tm, "Tm", "setting rigidity");
    file.Number("Radius", block.radius_m, "m", "central trajectory");
    file.Number("Angle", block.angle_deg, Turn_deg, "deg", "bending angle");
    file.Number("Length", block.gasLength_m, Length_m, "m", "gas path");
    file.Switch("AutoCalculate", block.lengthFromArc, "1-gas path = arc length, 0-as given");
    file.Switch("OptionSetMean", block.tuneOnMeanCharge, "rigidity for 0-the setting charge, 1-the mean charge");
    file.Number("CoefExchange", block.exchangeCoefficient, "", "charge exchange, for dBrho/Brho");
    file.Number("Density", density, NotNegative, "g/cm3", "at 760 Torr");
    file.Number("Presure", pressure_Torr, NotNegative, "Torr");
    int filled = block.IsGasEnabled();
    file.Int("GasFill", filled, "1-filled, 0-empty", 0, 1);
    if (file.IsReading()) {
        block.SetGasEnabled(filled);
        block.SetDensity(density);
        block.SetPressure(pressure_Torr);
        block.SetBrho(brho_Tm);
        block.UpdateGas();
    }
}

void RFKeys(KeyExchange& file, RFGap& block)
{
    file.Number("PhaseShift", block.phaseShift_deg, "deg", "Phase shift", "%f");
    int mode = block.GetEUMode();
    file.Int("EUmode", mode, "0-ElectrField, 1-Voltage", 0, 1);
    file.Int("RFmode", block.rfMode, "0-beam, 1-manually", 0, 1);
    double frequency_MHz = block.GetRFManual();
    file.Number("RFmanual", frequency_MHz, NotNegative, "MHz", "", "%.3f");
    if (file.IsReading()) {
        block.SetVoltageGiven(mode);
        block.SetRFManual(frequency_MHz);
    }
}

void FieldKeys(KeyExchange& file, RFGap& block)
{
    double field_kVm = block.GetField(), voltage_kV = block.GetVoltage();
    file.Number("ElecField", field_kVm, "KV/m", "", "%.3f");
    file.Number("Voltage", voltage_kV, "KV", "", "%.3f");
    if (file.IsReading()) block.StoreFields(field_kVm, voltage_kV);
}

void Settings(KeyExchange& file, BLOCK_Kicker& block)
{
    file.Section("KickerSettings");
    file.Number("La", block.La_m, Length_m, "m", "distance before electrodes", "%f");
    file.Number("Lelectrode", block.electrodeLength_m, Length_m, "m", "electrodes length", "%f");
    file.Number("Lb", block.Lb_m, Length_m, "m", "distance after electrodes", "%f");
    RFKeys(file, block);
    double gap_mm = block.GetGap();
    file.Number("Gap", gap_mm, Positive, "mm", "gap between electrodes", "%.3f");
    if (file.IsReading()) block.SetGap(gap_mm);
    FieldKeys(file, block);
    file.Int("XYdirection", block.plane, "0 - x, 1 -y", 0, 1);
    file.Int("TuningMode", block.tuningMode, "0 - find Position, 1 - find Phase shift", 0, 1);
    file.Int("TuneOnPosition", block.tuneOnPosition, "0-5", 0, 5);
    file.Switch("AutoSetSlits", block.autoSetSlits, "1-automatically/0-not");
    if (file.IsReading()) block.SetLength();
}

void Settings(KeyExchange& file, BLOCK_Buncher& block)
{
    file.Section("BuncherSettings");
    file.Number("La", block.La_m, Length_m, "m", "drift before the gap", "%f");
    file.Number("Lb", block.Lb_m, Length_m, "m", "drift after the gap", "%f");
    RFKeys(file, block);
    double gap_m = block.GetGap();
    file.Number("Gap", gap_m, Positive, "m", "", "%.3f");
    if (file.IsReading()) block.SetGap(gap_m);
    FieldKeys(file, block);
    file.Int("ttf_mode", block.transitFactorMode, "0-calc, 1-manually", 0, 1);
    double factor = block.GetTTFManual();
    file.Number("ttf_manual", factor, "", "", "%.4f");
    file.Int("tuning_mode", block.tuningMode, "d3 , d3m, d5, d5m", 0, 3);
    if (file.IsReading()) {
        block.SetTTFManual(factor);
        block.SetLength();
    }
}

void Settings(KeyExchange& file, BLOCK_Sol& block)
{
    file.Section("SolenoidSettings");
    o_solenoid& coil = block.solenoid;
    file.Int("Sstate", coil.fieldMode, "0-field given, 1-current given", 0, 1);
    file.Number("BfieldMax", coil.maxField, "T", "field on the axis");
    file.Number("Current", coil.current, "A", "coil current");
    file.Number("CoilLength", coil.coilLength, "m");
    file.Number("EffRadius", coil.effectiveRadius, "m");
    file.Number("LengthDraw", coil.drawnLength, "m", "drawing size");
    file.Number("Bore", coil.bore, "m", "drawing size");
    file.Number("FirstHalf", coil.firstHalf, "m", "cell before the coil centre");
    file.Number("SecondHalf", coil.secondHalf, "m", "cell after the coil centre");
    file.Number("MAconstant", coil.MAconstant, "T/A", "field per ampere");
    file.Int("Direction", block.direction, "+1 or -1", -1, 1);
    if (block.direction == 0) block.direction = 1;
    file.Switch("UseSoftCorrections", block.softCorrections, "edge corrections");
    file.Switch("UseGlobalMatrix", block.useGlobalMatrix, "start from the matrix of the line before");
    file.Int("TuningParameter", block.tuningParameter, "0-5 beam sigma, 6-11 beam ray, 12-27 matrix element", 0, 27);
    file.Int("Drift_mode", block.driftMode, "0-modern, 1-classic", 0, 1);
    std::string target = block.GetTargetName();
    file.Text("CalculateForBlock", target, "name of the block at which it is minimised");
    if (file.IsReading()) {
        block.SetTargetName(target);
        coil.UpdateGeometry();
        block.SetLength();
    }
}

void Settings(KeyExchange& file, BLOCK_Delay& block)
{
    file.Section("DelaySettings");
    struct Table {
        const char *use, *limits, *values, *unit;
        EfficiensyStruct& table;
    };
    const Table tables[] = {{"TimeUse", "TimeLimits", "TimeValues", "s", block.time},
                            {"EffUse", "EffLimits", "EffValues", "%", block.efficiency},
                            {"RateUse", "RateLimits", nullptr, "", block.rateEfficiency}};
    for (const Table& t : tables) {
        EfficiensyRegion(&r)[3] = t.table.regions;
        file.Switch(t.use, t.table.use);
        file.Numbers(t.limits, Format("%d,%d,%d", r[0].limit, r[1].limit, r[2].limit),
                     {r[0].limit, r[1].limit, r[2].limit});
        if (t.values == nullptr) continue;
        file.Numbers(t.values, Format("%.6g,%.6g,%.6g", r[0].value, r[1].value, r[2].value),
                     {{r[0].value, NotNegative}, {r[1].value, NotNegative}, {r[2].value, NotNegative}}, t.unit);
    }
    for (int i = 0; i < 3; ++i) {
        EfficiensyRegionFile& table = block.rateEfficiency.regions[i].file;
        std::string name = table.GetFileName();
        file.FileName(Format("RateFile%d", i).c_str(), name, Paths().efficiencyDir);
        if (file.IsReading() && table.SetFileName(name, true) < 1) file.problems += table.GetError() + "\n";
    }
}

void Settings(KeyExchange& file, BLOCK_Fit& block)
{
    file.Section("FitSettings");
    file.Int("Constraint", block.constraint, "0-35 matrix element, 36-42 beam size, 43 second order", 0, 43);
    file.Int("Operand", block.operand, "0 \"=\", 1 \">\", 2 \"<\"", 0, 2);
    file.Switch("Active", block.active);
    file.Int("SecOrder", block.secondOrderCode, "ijk", 111, 666);
    if (const std::string code = std::to_string(block.secondOrderCode); code.find_first_not_of("123456") != code.npos) {
        if (file.IsReading()) file.Complain("SecOrder", code + " has other digits than 1 to 6");
        block.secondOrderCode = 111;
    }
    file.Number("Value", block.value);
    file.Number("Precision", block.precision);
}

void KindSettings(KeyExchange& file, BLOCK& block)
{
    switch (block.GetKind()) {
        case BlockKind::Wedge: return Settings(file, static_cast<BLOCK_Wedge&>(block));
        case BlockKind::Dipole: return Settings(file, static_cast<BLOCK_D&>(block));
        case BlockKind::Wien: return Settings(file, static_cast<BLOCK_Wien&>(block));
        case BlockKind::Drift: return Settings(file, static_cast<BLOCK_Drift&>(block));
        case BlockKind::Rotate: return Settings(file, static_cast<BLOCK_Rotate&>(block));
        case BlockKind::Shift: return Settings(file, static_cast<BLOCK_Shift&>(block));
        case BlockKind::ElecDip: return Settings(file, static_cast<BLOCK_ED&>(block));
        case BlockKind::GasFS: return Settings(file, static_cast<BLOCK_GFS&>(block));
        case BlockKind::CompDip: return Settings(file, static_cast<BLOCK_D6&>(block));
        case BlockKind::RFsepar: return Settings(file, static_cast<BLOCK_Kicker&>(block));
        case BlockKind::RFbuncher: return Settings(file, static_cast<BLOCK_Buncher&>(block));
        case BlockKind::Solenoid: return Settings(file, static_cast<BLOCK_Sol&>(block));
        case BlockKind::Delay: return Settings(file, static_cast<BLOCK_Delay&>(block));
        case BlockKind::Fit: return Settings(file, static_cast<BLOCK_Fit&>(block));
        case BlockKind::Target:
        case BlockKind::Stripper:
        case BlockKind::Material:
        case BlockKind::FaradayCup: break;    // a material and nothing else
    }
}

// A profile kept in a file follows once the thickness is known. The dialog of the profile writes to that file later, so
// the name stays only with a profile that was read there: the document may be somebody else's, and the file the user's own.
template <class Profile>
void LoadProfile(KeyExchange& file, const Compound& layer, std::unique_ptr<Profile>& profile, bool& isInside, std::string& name)
{
    if (isInside) return;
    if (!name.empty()) {
        const std::optional<std::string> text = ReadTextFile(AbsolutePath(name, Paths().degraderDir));
        if (!text) file.problems += "degrader profile " + name + ": there is no such file\n";
        if (text ? !ReadProfile(file, *text, name, profile) : profile != nullptr) name.clear();
    }
    isInside = name.empty() && profile;    // rows of the document
    // The file may have been written for another thickness.
    if (profile) profile->CalcFromThickness(layer.GetThicknessInUnit(ThicknessUnit::MicronPath));
}

void LoadProfiles(KeyExchange& file, BLOCK_Wedge& block)
{
    bool profileInside = block.IsProfileReadInternal(), customInside = block.IsCustomReadInternal();
    std::string profileFile = block.GetProfileFileName(), customFile = block.GetCustomFileName();
    LoadProfile(file, block.material, block.profile, profileInside, profileFile);
    LoadProfile(file, block.material, block.customShape, customInside, customFile);
    block.SetProfileReadInternal(profileInside);
    block.SetCustomReadInternal(customInside);
    block.SetProfileFileName(profileFile);
    block.SetCustomFileName(customFile);
    block.SetThicknessParams(block.material.GetThickness(), block.material.GetUnit());
}

}  // namespace

std::string PrintCalibration(const Calibration& calibration)
{
    const bool direct = calibration.GetMode() == 1;
    const double slope = direct ? calibration.GetSlope() : calibration.GetInverseSlope();
    const double offset = direct ? calibration.GetOffset() : calibration.GetInverseOffset();
    return Format("%1d,%s,%s,%s", direct, PrintFaithfully("%.4g", slope).c_str(),
                  PrintFaithfully("%.4g", offset).c_str(), calibration.GetName().c_str());
}

std::string ParseCalibration(const std::string& text, Calibration& calibration)
{
    int direct = 1;
    double slope = 1, offset = 0;
    std::string word;
    const char* next = text.c_str();
    for (int i = 0; i < 3 && next; ++i) next = ScanWord(word, next);
    const std::string fault = TakeValues(next ? std::string(text.c_str(), next) : text, {direct, slope, offset});
    if (!fault.empty()) return fault;
    direct == 1 ? calibration.SetDirect(slope, offset) : calibration.SetInverse(slope, offset);
    if (next != nullptr && *next == ',') calibration.SetName(next + 1);    // "MeV of 12C"
    return "";
}

void CalibrationKey(KeyExchange& file, const char* key, Calibration& calibration)
{
    if (const auto text = file.Line(key, DocumentWriter::Protect(PrintCalibration(calibration))))
        file.Complain(key, ParseCalibration(*text, calibration));
}

void SlitKeys(KeyExchange& file, BLOCK& block)
{
    const char* const names[2][2] = {{"X_action", "X_size"}, {"Y_action", "Y_size"}};
    const char* const comments[2] = {"joint,Left,L-limit,Right,R-limit", "joint,Bottom,B-limit,Top,T-limit"};
    for (int plane = 0; plane < 2; ++plane) {
        SlitLimits& slits = block.planes[plane].slits;
        int use = slits.IsUsed(), show = slits.IsShown(), aperture = slits.IsApertureUsed(), joint = slits.IsSymmetric();
        double left = slits.GetLeft(), leftLimit = slits.GetLeftBound();
        double right = slits.GetRight(), rightLimit = slits.GetRightBound();
        file.Numbers(names[plane][0], Format("%d,%d,%d", use, show, aperture), {use, show, aperture}, "",
                     "Use 1/0, Show 1/0, UseApp 1/0");
        file.Numbers(names[plane][1], Format("%d,%.4f,%.4f,%.4f,%.4f", joint, left, leftLimit, right, rightLimit),
                     {joint, left, leftLimit, right, rightLimit}, "mm", comments[plane]);
        if (file.IsReading()) {
            slits = SlitLimits();
            slits.SetLeftBound(leftLimit, CrossingRule::AsGiven);
            slits.SetRightBound(rightLimit, CrossingRule::AsGiven);
            slits.SetSlits(left, right, joint != 0, CrossingRule::AsGiven);
            slits.SetUsed(use != 0);
            slits.SetShown(show != 0);
            slits.SetApertureUsed(aperture != 0);
        }
    }
    file.Int("SlitsShape", block.slitShape, "0-slits, 1-ellipse", 0, 1);
    file.Int("ApertureShape", block.apertureShape, "0-slits, 1-ellipse", 0, 1);
    if (block.IsOptical()) {
        file.Switch("X-Use", block.planes[0].useAngularAcceptance);
        file.Switch("Y-Use", block.planes[1].useAngularAcceptance);
        file.Number("X-Value", block.planes[0].angularAcceptance_mrad, NotNegative, "mrad");
        file.Number("Y-Value", block.planes[1].angularAcceptance_mrad, NotNegative, "mrad");
        file.Int("AcceptanceShape", static_cast<BLOCK_Optic&>(block).acceptanceShape, "0-rectangle, 1-ellipse", 0, 1);
    }
    if (file.IsReading()) block.ResetDistributions();
}

void MaterialKeys(KeyExchange& file, BLOCK& block)
{
    const bool isGas = block.IsGasFilledSeparator();
    Compound& material = isGas ? static_cast<BLOCK_GFS&>(block).gas : static_cast<BLOCK_Compound&>(block).material;

    // What the layer is made of.
    const MaterialTexts texts = PrintMaterial(material);
    const auto layer = file.Line("detector", texts.layer, "", LayerComment);
    std::array<std::optional<std::string>, 5> ingredients;
    for (int i = 0; i < Compound::MaxIngredients; ++i) {
        if (file.IsWriting() && i >= int(texts.ingredients.size())) break;
        const std::string& present = i < int(texts.ingredients.size()) ? texts.ingredients[i] : "";
        ingredients[i] = file.Line(Format("ingradient%d", i + 1).c_str(), present, "", IngredientComment);
    }
    int main = 0;    // among those in use
    for (int i = 0; i < material.GetMainIngredient(); ++i) main += material.IsIngredientUsed(i);
    file.Int("MainIngradient", main, "", 0, 4);

    // Its unevenness and its resolution as a detector.
    int defectMode = material.IsDefectInMicrons(), energyMode = material.GetResolutionMode();
    double percent = material.GetLimit(0), micron = material.GetLimit(1);
    double energyPercent = material.GetEntry(0), energy_MeV = material.GetEntry(1);
    double time_ns = material.GetResolutionCoef0(), x_mm = material.GetResolutionCoef1(), y_mm = material.GetResolutionCoef2();
    if (file.IsWriting()) {
        // The value not in use follows from the other one as it is written, so that a second save gives the same text.
        Compound written = material;
        const auto asPrinted = [](double value) { return *ReadNumber(Format("%.6g", value)); };
        written.SetStoredDefect(asPrinted(percent), asPrinted(micron), defectMode == 1);
        percent = written.GetLimit(0);
        micron = written.GetLimit(1);
    }
    file.Numbers("Defect", Format("%d,%.6g,%.6g", defectMode, percent, micron),
                 {{defectMode, {0, 1}}, {percent, NotNegative}, {micron, NotNegative}},
                 "", "0-%, 1-micron; percent, micron");
    file.Numbers("ResolutionE", Format("%d,%.6g,%.6g", energyMode, energyPercent, energy_MeV),
                 {{energyMode, {0, 1}}, {energyPercent, NotNegative}, {energy_MeV, NotNegative}},
                 "", "0-%, 1-MeV; percent, MeV");
    file.Numbers("Resolution2", Format("%.6g,%.6g,%.6g", time_ns, x_mm, y_mm),
                 {{time_ns, NotNegative}, {x_mm, NotNegative}, {y_mm, NotNegative}}, "", "ns,mm,mm");

    const bool mayBeReversed = block.GetKind() == BlockKind::Wedge || block.GetKind() == BlockKind::Material;
    if (file.IsWriting()) file.problems += FindUnsavable(material, mayBeReversed);
    if (file.IsReading()) {
        const auto complain = [&](const std::string& key, const std::string& fault) { file.Complain(key.c_str(), fault); };
        if (layer) SetMaterial(material, *layer, ingredients, mayBeReversed, complain);
        material.SetMainIngredient(main);
        material.SetStoredDefect(std::max(percent, 0.0), std::max(micron, 0.0), defectMode == 1);
        material.SetResolutionMode(energyMode);
        material.SetEntry(0, energyPercent);
        material.SetEntry(1, energy_MeV);
        material.SetResolutionCoef0(time_ns);
        material.SetResolutionCoef1(x_mm);
        material.SetResolutionCoef2(y_mm);
    }
    if (isGas) return;

    auto& layerBlock = static_cast<BLOCK_Compound&>(block);
    bool forChargeStates = layerBlock.GetUseForChargeStates();
    const char* const key = block.GetKind() == BlockKind::Target ? "Targ use for Q-states" : "Use for Q-states";
    file.Switch(key, forChargeStates, "Use 1/0");
    if (file.IsReading()) layerBlock.SetUseForChargeStates(forChargeStates);
    if (!block.IsFaradayCup()) {
        auto& target = static_cast<BLOCK_Compound_CS&>(block);
        bool isTarget = target.IsProductionTarget();
        file.Switch("ProdTarget", isTarget, "1 - Yes / 0 - No");
        if (file.IsReading()) target.SetProductionTarget(isTarget);
    }
    if (block.GetKind() == BlockKind::Material || block.IsFaradayCup()) {
        auto& detector = static_cast<BLOCK_M&>(block);
        CalibrationKey(file, "CalibrTime", detector.calibrTime);
        CalibrationKey(file, "CalibrEnergy", detector.calibrEnergy);
        CalibrationKey(file, "CalibrX", detector.calibrX);
        CalibrationKey(file, "CalibrY", detector.calibrY);
    }
}

void BlockKeys(KeyExchange& file, BLOCK& block)
{
    file.Section("Block");
    std::string name = block.IsNameGiven() ? block.GetName() : "";
    bool isEnabled = block.IsEnabled();
    double length_m = block.GetLength(true);
    file.Text("Name", name);
    file.Switch("Available", isEnabled);
    if (block.IsOptical()) file.Number("Length", length_m, Length_m, "m");
    if (file.IsReading()) {
        if (!name.empty()) block.SetName(name);
        block.SetEnabled(isEnabled);
        if (block.IsOptical()) block.SetLength(length_m, true);
    }

    file.Section("Slits");
    SlitKeys(file, block);
    if (block.IsMaterialBlock() || block.IsGasFilledSeparator()) {
        file.Section("Material");
        MaterialKeys(file, block);
    }
    if (block.IsOptical()) OpticsKeys(file, static_cast<BLOCK_Optic&>(block));
    KindSettings(file, block);
    if (block.IsOptical()) MatrixKeys(file, static_cast<BLOCK_Optic&>(block));
    if (file.IsReading() && block.GetKind() == BlockKind::Wedge) LoadProfiles(file, static_cast<BLOCK_Wedge&>(block));
}

std::string FindUnsavable(BLOCK& block)
{
    DocumentWriter writer;
    KeyExchange file(writer, "");
    BlockKeys(file, block);
    return file.problems;
}
