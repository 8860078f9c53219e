/*
 * Holds the element data that are looked up by Z: weight, solid and gas density, symbol and name.
 * Entry 0 is the neutron, so Z itself is the index, and the remark behind each row of numbers
 * gives the Z of its first entry. The number tables and the symbols go on past the named elements
 * to Z = 200, while the names stop at 118; ElementName then falls back on ElementSymbol, which has
 * further codes up to 359. Only those further codes are built at run time, at the first call of
 * ElementSymbol, so nothing has to be loaded beforehand.
 */
#include "nucdata/element.h"

// Z = 1 to 100: standard atomic weights (J. Meija et al., Pure Appl. Chem. 88 (2016) 265; the mass number of an
// isotope where there is none) and densities of ICRU Reports 37 (1984) and 49 (1993) and P.A. Zyla et al., Prog. Theor.
// Exp. Phys. 2020, 083C01. Heavier elements: the mass number near the valley of stability. A row holds ten elements.

const double ElementWeights[MaxZ + 1] = {
    1, 1.008, 4.002602, 6.94, 9.0121831, 10.81, 12.011, 14.007, 15.999, 18.998403163,  // 0
    20.1797, 22.98976928, 24.305, 26.9815385, 28.085, 30.973761998, 32.06, 35.45, 39.948, 39.0983,  // 10
    40.078, 44.955908, 47.867, 50.9415, 51.9961, 54.938044, 55.845, 58.933194, 58.6934, 63.546,  // 20
    65.38, 69.723, 72.63, 74.921595, 78.971, 79.904, 83.798, 85.4678, 87.62, 88.90584,  // 30
    91.224, 92.90637, 95.95, 98, 101.07, 102.9055, 106.42, 107.8682, 112.414, 114.818,  // 40
    118.71, 121.76, 127.6, 126.90447, 131.293, 132.90545196, 137.327, 138.90547, 140.116, 140.90766,  // 50
    144.242, 145, 150.36, 151.964, 157.25, 158.92535, 162.5, 164.93033, 167.259, 168.93422,  // 60
    173.054, 174.9668, 178.49, 180.94788, 183.84, 186.207, 190.23, 192.217, 195.084, 196.966569,  // 70
    200.592, 204.38, 207.2, 208.9804, 209, 210, 222, 223, 226, 227,  // 80
    232.0377, 231.03588, 238.02891, 237, 244, 243, 247, 247, 251, 252,  // 90
    257, 256, 254, 257, 260, 262, 265, 267, 270, 272,  // 100
    275, 277, 280, 282, 285, 287, 290, 292, 295, 297,  // 110
    300, 302, 305, 307, 310, 312, 315, 317, 320, 322,  // 120
    325, 332, 335, 337, 340, 342, 345, 347, 350, 352,  // 130
    355, 358, 360, 362, 365, 368, 370, 373, 376, 379,  // 140
    382, 385, 388, 391, 393, 396, 399, 402, 405, 408,  // 150
    411, 413, 416, 419, 422, 425, 428, 431, 434, 437,  // 160
    440, 443, 446, 449, 452, 455, 457, 460, 463, 466,  // 170
    468, 471, 474, 477, 480, 483, 485, 488, 491, 494,  // 180
    497, 500, 503, 505, 507, 510, 513, 516, 519, 522,  // 190
    525,  // 200
};

// Densities in g/cm3. An element that is a gas at room temperature stands here with the density of
// its liquid, such as 0.0708 for hydrogen and 0.807 for nitrogen, and has a value of its own in
// ElementDensityGas. For the others the two tables go together: lithium has 0.534 here and
// 0.000534 there, so a change here needs the same change below. The neutron has 0, which a caller
// must not divide by, and from Z = 101 on each entry is 1.
const double ElementDensitySolid[MaxZ + 1] = {
    0, 0.0708, 0.1249, 0.534, 1.848, 2.37, 2.21, 0.807, 1.141, 1.507,  // 0
    1.204, 0.971, 1.74, 2.699, 2.329, 2.2, 2, 1.574, 1.396, 0.862,  // 10
    1.55, 2.989, 4.54, 6.11, 7.18, 7.44, 7.874, 8.9, 8.902, 8.96,  // 20
    7.133, 5.904, 5.323, 5.73, 4.5, 3.103, 2.418, 1.532, 2.54, 4.469,  // 30
    6.506, 8.57, 10.22, 11.5, 12.41, 12.41, 12.02, 10.5, 8.65, 7.31,  // 40
    7.31, 6.691, 6.24, 4.93, 2.953, 1.873, 3.5, 6.145, 6.77, 6.773,  // 50
    7.008, 7.264, 7.52, 5.244, 7.901, 8.23, 8.551, 8.795, 9.026, 9.321,  // 60
    6.903, 9.841, 13.31, 16.65, 19.3, 21.02, 22.57, 22.42, 21.45, 19.32,  // 70
    13.55, 11.72, 11.35, 9.747, 9.32, 7, 4.4, 1.87, 5, 10.07,  // 80
    11.72, 15.37, 18.95, 20.25, 19.84, 13.67, 13.51, 14.78, 15.1, 8.84,  // 90
    9.7, 1, 1, 1, 1, 1, 1, 1, 1, 1,  // 100
    1, 1, 1, 1, 1, 1, 1, 1, 1, 1,  // 110
    1, 1, 1, 1, 1, 1, 1, 1, 1, 1,  // 120
    1, 1, 1, 1, 1, 1, 1, 1, 1, 1,  // 130
    1, 1, 1, 1, 1, 1, 1, 1, 1, 1,  // 140
    1, 1, 1, 1, 1, 1, 1, 1, 1, 1,  // 150
    1, 1, 1, 1, 1, 1, 1, 1, 1, 1,  // 160
    1, 1, 1, 1, 1, 1, 1, 1, 1, 1,  // 170
    1, 1, 1, 1, 1, 1, 1, 1, 1, 1,  // 180
    1, 1, 1, 1, 1, 1, 1, 1, 1, 1,  // 190
    1,  // 200
};

// Elements that are no gases: a thousandth of the solid density.
const double ElementDensityGas[MaxZ + 1] = {
    0, 8.3748e-05, 0.000166322, 0.000534, 0.001848, 0.00237, 0.00221, 0.0011652, 0.00133151, 0.00158029,  // 0
    0.000838505, 0.000971, 0.00174, 0.002699, 0.002329, 0.0022, 0.002, 0.00299473, 0.00166201, 0.000862,  // 10
    0.00155, 0.002989, 0.00454, 0.00611, 0.00718, 0.00744, 0.007874, 0.0089, 0.008902, 0.00896,  // 20
    0.007133, 0.005904, 0.005323, 0.00573, 0.0045, 0.003103, 0.00347832, 0.001532, 0.00254, 0.004469,  // 30
    0.006506, 0.00857, 0.01022, 0.0115, 0.01241, 0.01241, 0.01202, 0.0105, 0.00865, 0.00731,  // 40
    0.00731, 0.006691, 0.00624, 0.00493, 0.00548536, 0.001873, 0.0035, 0.006145, 0.00677, 0.006773,  // 50
    0.007008, 0.007264, 0.00752, 0.005244, 0.007901, 0.00823, 0.008551, 0.008795, 0.009026, 0.009321,  // 60
    0.006903, 0.009841, 0.01331, 0.01665, 0.0193, 0.02102, 0.02257, 0.02242, 0.02145, 0.01932,  // 70
    0.01355, 0.01172, 0.01135, 0.009747, 0.00932, 0.007, 0.00900662, 0.00187, 0.005, 0.01007,  // 80
    0.01172, 0.01537, 0.01895, 0.02025, 0.01984, 0.01367, 0.01351, 0.01478, 0.0151, 0.00884,  // 90
    0.0097, 0.001, 0.001, 0.001, 0.001, 0.001, 0.001, 0.001, 0.001, 0.001,  // 100
    0.001, 0.001, 0.001, 0.001, 0.001, 0.001, 0.001, 0.001, 0.001, 0.001,  // 110
    0.001, 0.001, 0.001, 0.001, 0.001, 0.001, 0.001, 0.001, 0.001, 0.001,  // 120
    0.001, 0.001, 0.001, 0.001, 0.001, 0.001, 0.001, 0.001, 0.001, 0.001,  // 130
    0.001, 0.001, 0.001, 0.001, 0.001, 0.001, 0.001, 0.001, 0.001, 0.001,  // 140
    0.001, 0.001, 0.001, 0.001, 0.001, 0.001, 0.001, 0.001, 0.001, 0.001,  // 150
    0.001, 0.001, 0.001, 0.001, 0.001, 0.001, 0.001, 0.001, 0.001, 0.001,  // 160
    0.001, 0.001, 0.001, 0.001, 0.001, 0.001, 0.001, 0.001, 0.001, 0.001,  // 170
    0.001, 0.001, 0.001, 0.001, 0.001, 0.001, 0.001, 0.001, 0.001, 0.001,  // 180
    0.001, 0.001, 0.001, 0.001, 0.001, 0.001, 0.001, 0.001, 0.001, 0.001,  // 190
    0.001,  // 200
};

namespace {

// Two characters for each Z from 0 to 200 without separators, twenty elements to a row, so the
// symbol of Z starts at 2 Z: calcium, Z = 20, at 40. One-letter symbols are filled up with a
// blank, which NucleusText relies on to tell them from longer ones. A character too many or too
// few would shift the symbols of all elements behind it. From 119 on the letter counts the tens,
// with A for 10, and the digit the units: B9 is 119 and K0 is 200.
const char Symbols[] =
    "n H HeLiBeB C N O F NeNaMgAlSiP S ClArK "
    "CaScTiV CrMnFeCoNiCuZnGaGeAsSeBrKrRbSrY "
    "ZrNbMoTcRuRhPdAgCdInSnSbTeI XeCsBaLaCePr"
    "NdPmSmEuGdTbDyHoErTmYbLuHfTaW ReOsIrPtAu"
    "HgTlPbBiPoAtRnFrRaAcThPaU NpPuAmCmBkCfEs"
    "FmMdNoLrRfDbSgBhHsMtDsRgCnNhFlMcLvTsOgB9"
    "C0C1C2C3C4C5C6C7C8C9D0D1D2D3D4D5D6D7D8D9"
    "E0E1E2E3E4E5E6E7E8E9F0F1F2F3F4F5F6F7F8F9"
    "G0G1G2G3G4G5G6G7G8G9H0H1H2H3H4H5H6H7H8H9"
    "I0I1I2I3I4I5I6I7I8I9J0J1J2J3J4J5J6J7J8J9"
    "K0";

// Z = 0 to 118, in order without a gap. The bound 119 in ElementName is the length of this list,
// so both must change together.
const char* const Names[] = {
    "Neutron", "Hydrogen", "Helium", "Lithium", "Beryllium", "Boron", "Carbon", "Nitrogen", "Oxygen", "Fluorine",
    "Neon", "Sodium", "Magnesium", "Aluminium", "Silicon", "Phosphorus", "Sulfur", "Chlorine", "Argon", "Potassium",
    "Calcium", "Scandium", "Titanium", "Vanadium", "Chromium", "Manganese", "Iron", "Cobalt", "Nickel", "Copper",
    "Zinc", "Gallium", "Germanium", "Arsenic", "Selenium", "Bromine", "Krypton", "Rubidium", "Strontium", "Yttrium",
    "Zirconium", "Niobium", "Molybdenum", "Technetium", "Ruthenium", "Rhodium", "Palladium", "Silver", "Cadmium",
    "Indium", "Tin", "Antimony", "Tellurium", "Iodine", "Xenon", "Caesium", "Barium", "Lanthanum", "Cerium",
    "Praseodymium", "Neodymium", "Promethium", "Samarium", "Europium", "Gadolinium", "Terbium", "Dysprosium",
    "Holmium", "Erbium", "Thulium", "Ytterbium", "Lutetium", "Hafnium", "Tantalum", "Tungsten", "Rhenium", "Osmium",
    "Iridium", "Platinum", "Gold", "Mercury", "Thallium", "Lead", "Bismuth", "Polonium", "Astatine", "Radon",
    "Francium", "Radium", "Actinium", "Thorium", "Protactinium", "Uranium", "Neptunium", "Plutonium", "Americium",
    "Curium", "Berkelium", "Californium", "Einsteinium", "Fermium", "Mendelevium", "Nobelium", "Lawrencium",
    "Rutherfordium", "Dubnium", "Seaborgium", "Bohrium", "Hassium", "Meitnerium", "Darmstadtium", "Roentgenium",
    "Copernicium", "Nihonium", "Flerovium", "Moscovium", "Livermorium", "Tennessine", "Oganesson",
};

}  // namespace

// Returns a view of two characters, blank included, and not a string that ends in a null: a caller
// must use its length. The views point into static storage and stay valid while the program runs.
std::string_view ElementSymbol(int Z)
{
    // Beyond the table the codes go on in the same way, up to the end of the alphabet.
    static const std::string beyond = [] {
        // Built once, at the first call, and not changed afterwards; a later change could move the
        // characters and leave earlier views dangling.
        std::string codes;
        for (int z = MaxZ + 1; z < 360; ++z) {
            // Z = 205 gives 'A' + 20 - 10 = 'K' and '5', which carries on from K0 in the table.
            // The last one, 359, is Z9; 360 would need a letter after Z.
            codes += {static_cast<char>('A' + z / 10 - 10), static_cast<char>('0' + z % 10)};
        }
        return codes;
    }();
    // A negative Z is treated as 0 and gives the symbol of the neutron.
    if (Z <= MaxZ) return {Symbols + 2 * (Z < 0 ? 0 : Z), 2};
    // The string starts with MaxZ + 1, so that much is taken off first: with MaxZ = 200, Z = 250
    // is at 2 * 49 = 98 and reads P0. Higher numbers have no code and give two question marks.
    return Z < 360 ? std::string_view(beyond).substr(2 * (Z - MaxZ - 1), 2) : "??";
}

std::string_view ElementName(int Z)
{
    // Numbers without a name show their symbol instead: 119 gives B9 and 400 the question marks. A
    // negative Z must not reach the list, and gets the symbol of the neutron with its blank.
    return Z >= 0 && Z < 119 ? Names[Z] : ElementSymbol(Z);
}
