// Makes the lists of rates in bin/rates, with their maps of primary beams and their colours. No facility has published
// these figures: they come from our own models, for a few beams, one kind of target and a fixed transmission.
//
//     ratefiles <program folder>

#include "evaporation/abrasionfission.h"
#include "evaporation/fissioncompare.h"
#include "nucdata/compound.h"
#include "nucdata/decay/halflife.h"
#include "nucdata/matter/range.h"
#include "nucdata/proj.h"
#include "nucdata/tables/isotopemap.h"
#include "nucdata/targetmaterial.h"
#include "platform/paths.h"
#include "reactions/epax.h"
#include "tools/table.h"

#include <filesystem>
#include <map>

namespace {

// Rates below this are left out of the lists; 1e-8 per second is about one nucleus in three years.
constexpr double LowestRate_pps = 1e-8;

// The place of a beam in this table, counted from one, is its number in the map of beams, and the
// colour lines are written in the same order.
const struct {
    int Z, A;
    int red, green, blue;
} Beams[] = {{8, 18, 230, 60, 60},    {18, 40, 250, 160, 50},  {20, 48, 240, 225, 70},  {28, 58, 130, 205, 90},
             {36, 78, 50, 170, 150},  {36, 86, 110, 200, 240}, {54, 124, 80, 120, 230}, {54, 136, 170, 130, 230},
             {82, 208, 235, 130, 200}, {92, 238, 185, 150, 110}};

// MakeInFlightList changes the thickness for each beam, and main connects this same object by
// reference as the target material.
Compound target(4);

// Red is the lowest byte, so each part must stay within 0 to 255 or it spills into the next one:
// 230, 60, 60 gives 230 + 15360 + 3932160 = 3947750.
int ColourNumber(int red, int green, int blue) { return red + 256 * green + 65536 * blue; }

// The best rate of each bound nucleus, and the beam that gives it.
struct RateList {
    // The key 1000 * Z + N sorts the list by Z, then N, and lets Write split 92146 back into 92
    // and 146.
    std::map<int, double> rates;
    IsotopeMap beams;

    // Called once for each beam, with limits of Z and N beyond which nothing is tried. A later
    // beam takes a nucleus over only with a higher rate; at equal rates the earlier one stays.
    template <class Rate> void Offer(const Celement& heaviest, int beam, Rate rateOf)
    {
        for (int Z = 1; Z <= heaviest.GetZ(); ++Z)
            for (int N = 0; N <= heaviest.GetN(); ++N) {
                const int code = GetIsotopeCodeZN(Z, N);
                if (code == IsotopeCode::None || code == IsotopeCode::Unbound) continue;
                const double rate_pps = rateOf(Z, N);
                // The lower limit is tested first, so the lookup adds an entry only for a rate
                // that is stored right after it, and no zeros reach the list.
                if (rate_pps < LowestRate_pps || rate_pps <= rates[1000 * Z + N]) continue;
                rates[1000 * Z + N] = rate_pps;
                beams.Set(Z, N, beam + 1);
            }
    }

    void Write(const std::string& path, std::string text) const
    {
        text += "! Z\tN\trate (pps)\n";
        for (auto [code, rate_pps] : rates) AppendFormat(text, "%d\t%d\t%.2e\n", code / 1000, code % 1000, rate_pps);
        WriteFile(path + ".cs", text);
    }
};

void MakeInFlightList(const std::string& path, double power_kW, double energy_MeVu, CrossSectionMethod method,
                      double fragmentShare, double fissionShare)
{
    RateList list;
    std::string names, colours;
    for (int i = 0; const auto& beam : Beams) {
        const Cproj& projectile = Projectile() = Cproj(beam.Z, beam.A - beam.Z, beam.Z, energy_MeVu, power_kW, IntensityUnit::kW);
        // The range differs from beam to beam, so the thickness has to be set before the atoms of
        // the target are counted below.
        target.SetThickness(GetRange(projectile, energy_MeVu, target) / 4, ThicknessUnit::MgCm2);
        // Ions per second times target atoms, for a cross section of 1 mb. At 1 kW an ion of 18O
        // with 140 MeV/u carries 2520 MeV, which makes about 2.5e12 ions per second.
        const double perMillibarn = projectile.GetIntensity(IntensityUnit::pps) * target.GetAtomsPerMillibarn();
        const EpaxTable fragments(method, beam.Z, beam.A, target.GetIngredientA(0));
        const bool fissions = beam.Z == 92;
        // Only uranium needs this run. It must come before Offer, whose rate function reads the
        // results of the three regions.
        if (AF_FissileRegion& regions = AbrasionFissionRegions(); fissions) {
            regions.SetDefaults();
            RunAbrasionFission(regions);
            for (int region = 0; region < 3; ++region) regions.TakeResultsFrom(region);
        }
        list.Offer(projectile, i++, [&](int Z, int N) {
            // The formula of fragmentation does not know that the heavy fragments of uranium fission.
            double arriving_mb = fissions && Z < 80 ? 0 : fragmentShare * fragments.Get(Z, Z + N);
            // The regions add up: 1 mb in each of them at a fission share of 0.02 brings 0.06 mb
            // to the end. From Z = 80 on this comes on top of the fragmentation.
            for (int region = 0; fissions && region < 3; ++region)
                arriving_mb += fissionShare * FissionCrossSectionAbrasion(Z + N, Z, region);
            return perMillibarn * arriving_mb;
        });
        names += " " + projectile.GetName(10);
        AppendFormat(colours, "\"%s\" %d\n", Trim(projectile.GetName()).c_str(), ColourNumber(beam.red, beam.green, beam.blue));
    }
    // Any method other than EPAX_215 is printed as 3.1a, so a further one needs its own name here.
    list.Write(path, Format("! Not published rates: calculated with KOVA++ by EPAX %s and, for uranium, abrasion-fission\n"
                            "! %g kW at %g MeV/u on Be of a quarter of the range; transmission %g %%, of fission fragments %g %%\n"
                            "! The best of the beams%s\n",
                            method == EPAX_215 ? "2.15" : "3.1a", power_kW, energy_MeVu, 100 * fragmentShare,
                            100 * fissionShare, names.c_str()));
    if (!list.beams.Write(path + ".iso")) Fail("cannot write " + path + ".iso");
    WriteFile(path + ".isolist", colours);
}

// Protons of 70 MeV knock a few nucleons out before the uranium fissions, with about 1.4 b all the way down to 20 MeV:
// Prokofiev, Nucl. Instr. Meth. A463 (2001) 557.
void MakeIsolList(const std::string& path)
{
    // The current of 1 mA divided by the elementary charge, 1.602e-19 C, gives the protons per
    // second.
    constexpr double extraction_s = 0.01, efficiency = 0.05, protons_pps = 6.2415e15;    // 1 mA
    FissionCS yields(Celement(92, 144), Mechanism::AbrasionFissionLow);
    yields.SetExcitationEnergy(30);
    yields.SetCrossSection(1400);
    // 8000 mg/cm2 of uranium hold about 2e22 atoms per cm2, or 2e-5 per millibarn, so 1 mb makes
    // about 1.3e11 nuclei per second.
    const double perMillibarn = protons_pps * Compound(92, 8000, ThicknessUnit::MgCm2).GetAtomsPerMillibarn();
    RateList list;
    list.Offer(yields.GetFissileNucleus(), 0, [&](int Z, int N) {
        // The half-life is looked up only where fission makes something, and a nucleus without a
        // positive one gets no rate, which also keeps the division below from a zero.
        const double made_mb = yields.GetYield(Z, N), halfLife_s = made_mb > 0 ? GetHalfLife(Celement(Z, N), 2) : 0;
        // Decay during extraction: a half-life of 10 ms leaves one half, 1 ms only 2^-10, about
        // 0.1 %.
        return halfLife_s > 0 ? perMillibarn * made_mb * efficiency * std::exp2(-extraction_s / halfLife_s) : 0;
    });
    list.Write(path, "! Not published rates: calculated with KOVA++ from the fission of the target\n"
                     "! p (70 MeV, 1 mA) + $238$U (8 g/cm$2$), with 10 ms extraction and 5 % efficiency\n"
                     "! The nucleus that fissions is taken as $236$U at 30 MeV, with 1.4 b\n");
}

// The decay modes up to the unknown nuclei, then those of them that are within reach.
void MakeReachableColours(const std::string& modesFile, const std::string& path)
{
    const auto modes = ReadTextFile(modesFile);
    if (!modes) Fail("cannot read " + modesFile);
    std::string text;
    // The copy stops before the line numbered Reachable, so that the colour added below takes that
    // place. The modes file must therefore have all the lines before it.
    for (LineReader lines(*modes); lines.Next() && lines.number < IsotopeCode::Reachable;) text += lines.line + "\n";
    WriteFile(path, text + Format("\"New isotopes\" %d\n", ColourNumber(0, 190, 60)));
}

}  // namespace

int main(int argc, char** argv)
{
    if (argc != 2) Fail("ratefiles <program folder>");
    const std::string program = std::string(argv[1]) + "/", folder = program + "bin/rates/";
    // Directories, output folder and target are set up before the first list is calculated.
    SetDirectories(Paths(), program, program);
    std::filesystem::create_directories(folder);
    ConnectTargetMaterial([]() -> const Compound& { return target; });

    MakeInFlightList(folder + "ZARL_rate", 1, 140, EPAX_215, 0.3, 0.02);
    MakeInFlightList(folder + "VEDO_rate", 400, 200, EPAX_31a, 0.5, 0.1);
    MakeIsolList(folder + "ISOL_rate");
    MakeReachableColours(program + "bin/decay_mode2012.isolist", folder + "VEDO_decay.isolist");
}
