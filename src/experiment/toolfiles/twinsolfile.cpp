/*
 * Reads and writes the settings of a system of three solenoids with its beam, absorber and plot
 * options. KeysOf builds one table of keys over a settings object and both directions use it, so a
 * new key is added in one place. The table refers to the object it is given, so that object must
 * outlive it. Reading works on a copy, and the caller's settings change only after the whole table
 * has been accepted.
 */
#include "experiment/toolfiles/twinsolfile.h"

#include "experiment/toolfiles/keytable.h"

TwinsolSettings::TwinsolSettings()
{
    system.sigmas = BEAM(1, 20, 1, 20, 0, 0);
    system.ray = BEAM(5, 20, -5, 25, 0, 0);
}

// Fills two sections for each solenoid, such as solenoid_1 and solenoid_1_electrode.
static void AddSolenoid(KeyTable& keys, const std::string& section, o_solenoid& s)
{
    keys.Section(section).Flag("UseSolenoid", s.enabled).Whole("Direct", s.direction);
    keys.Number("Current", s.current, "%.4f").Number("BfieldMax", s.maxField, "%.4f");
    keys.Whole("state", s.fieldMode).Flag("UseGas", s.gasFilled).Number("Bore", s.bore, "%.4f");
    keys.Number("CoilLength", s.coilLength, "%.4f").Number("EffRadius", s.effectiveRadius, "%.4f", 0);
    keys.Number("FirstHalf", s.firstHalf, "%.4f", 0).Number("SecondHalf", s.secondHalf, "%.4f", 0);
    keys.Number("LengthDraw", s.drawnLength, "%.3f").Number("MAconstant", s.MAconstant, "%.4g");

    SolElectrode& e = s.electrode;
    keys.Section(section + "_electrode").Flag("Use", e.enabled);
    keys.Number("Radius_in", e.innerRadius, "%.4f").Number("Radius_out", e.outerRadius, "%.4f");
    keys.Number("Voltage_in", e.innerPotential, "%.4f").Number("Voltage_out", e.outerPotential, "%.4f");
    keys.Number("El_length", e.length, "%.4f").Number("Center", e.center, "%.4f");
}

static KeyTable KeysOf(TwinsolSettings& settings)
{
    G_twinsol& system = settings.system;
    TwinsolPlotOptions& plot = settings.plot;
    KeyTable keys;
    keys.Section("twinsol").Flag("MiddleAbsorber", system.useAbsorber).Flag("EdgeCorrection", system.softCorrections);
    keys.Number("MaxDistance", system.maxDistance, "%.3f").PositiveNumber("Step", system.step, "%.3g");
    for (int i = 0; i < 3; ++i) AddSolenoid(keys, "solenoid_" + std::to_string(i + 1), system.solenoids[i]);
    keys.Section("projectile").Ion(system.ion, IntensityUnit::pps);
    keys.Section("beam_sigma").Vector(system.sigmas);
    keys.Section("beam_ray").Vector(system.ray);
    keys.Section("plot_options").Flag("TransportBeamSigma", plot.sets[0]).Flag("TransportBeamRay", plot.sets[1]);
    keys.Flag("RayTrace", plot.sets[2]).Flag("ScratchFileData", plot.scratchFileData);
    keys.Whole("ComboSelectPos", plot.coordinate, 0, 5);
    keys.Section("absorber").Number("Distance", system.absorberPosition, "%.4f").Whole("ZmQ", system.ZmQ);
    keys.Material(system.absorber);
    return keys;
}

std::string ReadTwinsolSettings(const std::string& path, TwinsolSettings& settings)
{
    TwinsolSettings read = settings;
    // Plot options missing from the file fall back to their defaults, while other missing keys
    // keep the caller's values.
    read.plot = {};
    const std::string fault = KeysOf(read).Read(path);
    if (!fault.empty()) return fault;
    // The key "state" accepts a wide range of numbers, so whatever is not CurrentGiven is brought
    // to FieldGiven.
    for (o_solenoid& solenoid : read.system.solenoids)
        if (solenoid.fieldMode != o_solenoid::CurrentGiven) solenoid.fieldMode = o_solenoid::FieldGiven;
    read.system.UpdateOffsets();
    settings = read;
    return "";
}

// Taken by value because KeysOf binds its keys to an object that it may change.
bool WriteTwinsolSettings(const std::string& path, TwinsolSettings settings) { return KeysOf(settings).Write(path); }
