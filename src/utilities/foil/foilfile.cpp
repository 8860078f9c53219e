/*
 * Stores a foil setup as sections of keys and reads it back. KeysOf builds one table that ties
 * each key to a variable of a setup, and both directions use it, so they cannot drift apart.
 */
#include "utilities/foil/foilfile.h"

#include "experiment/toolfiles/keytable.h"
#include "utilities/foil/foilmodel.h"

static KeyTable KeysOf(FoilSetup& setup)
{
    FoilSettings& s = setup.settings;
    KeyTable keys;
    // Four significant digits are kept: 12345.6 is written as 1.235e+04.
    const auto add = [&](const char* key, double& value) { keys.Number(key, value, "%.4g"); };
    keys.Section("Projectile").Ion(setup.projectile, IntensityUnit::pnA);
    keys.Section("Target").Material(setup.foil);
    keys.Section("BeamVector").Vector(setup.beam);

    // The limits match the enum and the radio buttons; a further flux structure needs a higher one
    // here too.
    keys.Section("BeamOptions").Whole("Select", s.FluxStructure, 0, 3);
    add("PulseDuration", s.PulseDuration);
    add("RepetitionFrequency", s.RepetitionFrequency);
    add("RotationTargetRadius", s.RotationTargetRadius);
    add("RotationTargetFrequency", s.RotationTargetFrequency);
    keys.Section("BeamShapes").Whole("Select", s.BeamShape, 0, 2).Number("procent", s.procent, "%.4f");

    keys.Section("MaterialProperties").Whole("Select", s.HeatCapacityMode, 0, 1).Flag("SelectK1", s.SelectK1);
    add("epsilon", s.epsilon);
    add("DisplacementEnergy", s.DisplacementEnergy);
    add("foil_k1", s.foil_k1);
    add("foil_k2", s.foil_k2);
    add("foil_k10", s.foil_k10);
    add("foil_k11", s.foil_k11);
    add("CapacityConstant", s.CapacityConstant);
    add("InitialTemperature", s.InitialTemperature);

    keys.Section("Sublimation1").Whole("Select", s.PlotMode, 0, 4);
    add("alpha", s.Alpha1);
    // The key "alpha" occurs twice, and only the section tells Alpha1 from Alpha2.
    keys.Section("Sublimation2");
    add("alpha", s.Alpha2);
    add("KOVAcoef", s.KOVAcoef);
    return keys;
}

std::string ReadFoilFile(const std::string& path, FoilSetup& setup)
{
    // Reads into a copy, so a file that fails halfway cannot leave a mixed setup.
    FoilSetup read = setup;
    const std::string fault = KeysOf(read).Read(path);
    if (fault.empty()) setup = read;
    return fault;
}

// Takes a copy because KeysOf needs a setup it can change.
bool WriteFoilFile(const std::string& path, FoilSetup setup) { return KeysOf(setup).Write(path); }
