/*
 * Supplies the texts for quantities of a ray, for the columns of a ray file and for gates, and
 * lists the blocks where rays can be looked at. One table, indexed by the number of the quantity,
 * serves plots and gates directly. Field names fall back on it, but a range of field numbers has a
 * meaning of its own and must be caught before.
 */
#include "montecarlo/quantities.h"

#include "beamline/blocks/block_compound.h"
#include "beamline/reachedblocks.h"
#include "platform/text.h"

// The rows are found by position, so their order has to stay that of the RayQuantity values. A row
// put in the middle shifts the label, unit and limits of those behind it.
const RayQuantityInfo RayQuantities[RayQuantity::Count] = {
    {"X [mm]", "X", "mm", -1000, 1000},
    {"X'(Theta) [mrad]", "X'", "mrad", -10000, 10000},
    {"Y [mm]", "Y", "mm", -1000, 1000},
    {"Y'(Phi) [mrad]", "Y'", "mrad", -10000, 10000},
    {"dP/P [%]", "dP", "%", -100, 100},
    {"Radial [mm]", "Rad", "mm", -1000, 1000},
    {"Angle [mrad]", "Ang", "mrad", -10000, 10000},
    {"Energy [MeV/u]", "E", "MeV/u", 0, 10000},
    {"TKE [MeV]", "TKE", "MeV", 0, 1e6},
    {"Momentum [MeV/c]", "P", "MeV/c", 0, 1e7},
    {"Brho [T*m]", "Br", "T*m", 0, 100},
    {"Erho [MJ/C]", "Er", "MJ/C", 0, 1e6},
    {"Energy Loss [MeV]", "dE", "MeV", 0, 1e5},
    {"Range [mm]", "Rng", "mm", 0, 1e5},
    {"Length [m]", "L", "m", 0, 1000},
    {"Z [mm]", "Z", "mm", 0, 1e7},
    {"Time of flight [ns]", "ToF", "ns", 0, 10000},
    {"Length [m]", "L", "m", 0, 10000},
    {"Velocity   [cm/ns]", "V", "cm/ns", 0, 10000},
    {"Velocity_Z [cm/ns]", "Vz", "cm/ns", -10000, 10000},
    {"Velocity_X [cm/ns]", "Vx", "cm/ns", -10000, 10000},
    {"Velocity_Y [cm/ns]", "Vy", "cm/ns", -10000, 10000},
    {"Velocity_XY [cm/ns]", "Vxy", "cm/ns", -10000, 10000},
    {"Mass (amu)", "M", " ", 0, 500},
    {"A (mass number)", "A", " ", 0, 500},
    {"Z (atomic number)", "Z", " ", 0, 200},
    {"N (neutron number)", "N", " ", 0, 300},
    {"q (ion charge)", "q", " ", 0, 200},
    {"Z-q", "Z-q", " ", -1, 100},
    {"A/q", "A/q", " ", 0.1, 200},
    {"A-2q", "A-2q", " ", -100, 300},
    {"A-3q", "A-3q", " ", -200, 300}};

// Field numbers 12 to 17 are not the quantities of the same number: 13 is the time from the
// target, while row 13 of the table is the range. The switch therefore has to come before the
// lookup.
std::string GetRayFieldName(int field, bool inCentimetres)
{
    const char* const unit = inCentimetres ? "cm" : "mm";
    switch (field) {
        case RayQuantity::X: return Format("X [%s]", unit);
        case RayQuantity::Y: return Format("Y [%s]", unit);
        case RayQuantity::Radial: return Format("Radial [%s]", unit);
        // In GeV/c here, but in MeV/c in the table, so the two differ by a factor of 1000.
        case RayQuantity::Momentum: return "Momentum [GeV/c]";
        case RayQuantity::N: return "N  (neutron number)";
        case RayField::Length: return "Length from Target [m]";
        case RayField::Time: return "Time from Target [ns]";
        case RayField::EnergyLoss: return "Energy Loss (MeV)";
        case RayField::Range: return Format("Range (%s)", unit);
        case RayField::Reaction: return "Reaction";
        case RayField::CrossSection: return "Cross Section (mb)";
        // The bounds are tested before the table is read, so a number outside it gives the text
        // for an empty field.
        default: return field >= 0 && field < RayQuantity::Count ? RayQuantities[field].label : "0 (empty)";
    }
}

std::vector<BLOCK*> ListRayBlocks() { return ListReachedBlocks(&Blocks().Stripper()); }
std::vector<BLOCK*> ListRayMaterials() { return ListReachedMaterials(&Blocks().Stripper()); }

std::string DescribeGateWindow(const o_gate& gate)
{
    // The texts made by NumberText live until the end of this statement, so their c_str() may be
    // used only within it.
    return Format("\"%s\"      [%s, %s]", gate.logic == o_gate::Inside ? "AND" : "NOT",
                  NumberText("%.4g", gate.lower).c_str(), NumberText("%.4g", gate.upper).c_str());
}

std::string DescribeGateQuantity(const o_gate& gate)
{
    const TransPlot_component& c = gate.component;
    const bool two = RayQuantity::NeedsTwoBlocks(c.quantity);
    // The quantity is used as an index without a test and has to be a valid one. A quantity
    // between two blocks needs start and stop to be set, the others need block.
    return Format("< %s >  %s  ", RayQuantities[c.quantity].label,
                  two ? "between" : RayQuantity::IsTakenInside(c.quantity) ? "into" : "after") +
           (two ? c.start->GetName() + " and " + c.stop->GetName() : c.block->GetName());
}
