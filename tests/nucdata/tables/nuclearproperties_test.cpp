/*
 * Compares energies derived from mass differences with published numbers and with those stored in
 * the nuclide database, then goes on to decay modes, reaction balances and fusion. Nuclei are
 * given by Z and N here, not by A and Z as in the mass table. What cannot be calculated must come
 * back as NoValue, together with an undefined error. The reaction tests depend on the projectile
 * kept for the whole program, which must be assigned before the energies are asked for.
 */
#include "nucdata/tables/nuclearproperties.h"

#include "nucdata/collision/basspotential.h"
#include "nucdata/collision/fusioncompound.h"
#include "nucdata/compound.h"
#include "nucdata/proj.h"
#include "nucdata/tables/mass.h"
#include "nucdata/tables/nuclidedatabase.h"
#include "nucdata/targetmaterial.h"
#include "platform/dbase.h"
#include "platform/novalue.h"

#include <gtest/gtest.h>

#include <cmath>

// M. Wang et al., Chin. Phys. C 36 (2012) 1603, in MeV with the errors given there.
TEST(NuclearProperties, PublishedValues)
{
    // The last number is the permitted deviation of the row, not the error that the function has
    // to return.
    struct Case { const char* what; int Z, N, property; double value, error; };
    const Case cases[] = {
        {"deuteron",                1,   1, Property::S1n,        2.22457,  0.00001},
        {"triton, two neutrons",    1,   2, Property::S2n,        8.48180,  0.00001},
        {"alpha particle",          2,   2, Property::S1n,       20.57762,  0.00001},
        {"alpha particle",          2,   2, Property::S1p,       19.81387,  0.00001},
        {"14C",                     6,   8, Property::QBetaMinus, 0.156476, 0.00001},
        {"16O",                     8,   8, Property::S1n,       15.6639,   0.0005},
        {"16O",                     8,   8, Property::S1p,       12.12741,  0.00001},
        {"40K",                    19,  21, Property::QBetaPlus,  1.5044,   0.0005},
        {"60Co",                   27,  33, Property::QBetaMinus, 2.8228,   0.0003},
        {"137Cs",                  55,  82, Property::QBetaMinus, 1.17563,  0.0003},
        {"208Pb",                  82, 126, Property::S1n,        7.36787,  0.00005},
        {"212Po",                  84, 128, Property::QAlpha,     8.95412,  0.0002},
        {"238U",                   92, 146, Property::QAlpha,     4.2697,   0.003},
        {"56Fe per nucleon",       26,  30, Property::BindingPerNucleon, 8.7903, 0.0001},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.what);
        double error = 0;
        EXPECT_NEAR(GetNuclearProperty(Celement(c.Z, c.N), c.property, &error), c.value, c.error);
        EXPECT_GE(error, 0);
    }
}

// The database carries separation and decay energies of its own: those from the masses must be the same.
TEST(NuclearProperties, MassesAgreeWithTheDatabase)
{
    // Counts the comparisons made, because records without a stored value are skipped and a loop
    // that skipped everything would pass unnoticed.
    int compared = 0;
    const DBF& nuclides = NuclideDatabase();
    for (int record = 1; record <= nuclides.count; ++record) {
        // Records count from 1. Field 4 is Z and field 2 is A, so N is their difference: 208 - 82
        // = 126.
        const Celement nucleus(static_cast<int>(d_getnum(nuclides, record, 4)),
                               static_cast<int>(d_getnum(nuclides, record, 2) - d_getnum(nuclides, record, 4)), -1, false);
        // The loop relies on the enumerators from S1n to QBetaPlus being consecutive. A new
        // property put between them is compared as well.
        for (int property = Property::S1n; property <= Property::QBetaPlus; ++property) {
            const double stored = GetDatabaseProperty(nucleus, property);
            if (!HasValue(stored)) continue;
            EXPECT_NEAR(GetNuclearProperty(nucleus, property), stored, 2e-4) << nucleus.GetName() << " " << property;
            ++compared;
        }
    }
    EXPECT_GT(compared, 18000);
}

TEST(NuclearProperties, WithoutAValue)
{
    struct Case { const char* what; int Z, N, property; };
    // The rows marked parity ask for a quantity on the wrong kind of nucleus: the one for even N
    // with N = 71, the one for odd N with N = 70. Z = 201 is one step beyond the chart.
    const Case cases[] = {
        {"no neutron in hydrogen",   1,  0, Property::S1n},
        {"parity",                  50, 71, Property::NeutronStaggeringEven},
        {"parity",                  50, 70, Property::NeutronStaggeringOdd},
        {"parity",                  51, 70, Property::StaggeringDifferenceSum},
        {"no such property",        50, 70, 40},
        {"outside the chart",      201, 70, Property::S1n},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.what);
        double error = 0;
        EXPECT_EQ(GetNuclearProperty(Celement(c.Z, c.N), c.property, &error), NoValue);
        EXPECT_EQ(error, NoValue);
    }
    // Taking an alpha particle out of 4He leaves nothing, so the energy is zero. That is a value
    // and must not be confused with NoValue.
    EXPECT_NEAR(GetNuclearProperty(Celement(2, 2), Property::QAlpha), 0, 1e-6);
    // A nucleus that nobody measured has an estimate, but no value in the database.
    const Celement unmeasured(50, 100);
    EXPECT_TRUE(HasValue(GetNuclearProperty(unmeasured, Property::S1n)));
    // The last argument restricts the answer to what the database holds, so no estimate may step
    // in.
    EXPECT_FALSE(HasValue(GetNuclearProperty(unmeasured, Property::Sd, nullptr, 0, true)));
}

TEST(NuclearProperties, PairingShowsInTinIsotopes)
{
    // Experimental gap of 120Sn, 1.3 to 1.4 MeV (A. Bohr, B. Mottelson, Nuclear Structure I, 1969)
    EXPECT_NEAR(GetNuclearProperty(Celement(50, 70), Property::NeutronPairingGap), 1.35, 0.1);
    // The gap calculated from masses has to fall into the same window, 1.25 to 1.45 MeV, as the
    // one calculated the other way.
    EXPECT_NEAR(GetNuclearProperty(Celement(50, 70), Property::NeutronPairingGapFromMasses), 1.35, 0.1);
    EXPECT_GT(GetNuclearProperty(Celement(50, 70), Property::NeutronStaggering), 2);
    // Both neighbours, with even and with odd N, must give a positive number: the alternating sign
    // of the staggering is already taken out.
    EXPECT_GT(GetNuclearProperty(Celement(50, 71), Property::NeutronStaggering), 2);
}

TEST(DecayMode, KnownDecays)
{
    struct Case { int Z, N, mode; const char* text; };
    // Two decays share one number: the first times 100 plus the second. Alpha is 8, Beta- is 9 and
    // Beta+ is 10, so 810 reads Alpha, Beta+ and 809 reads Alpha, Beta-. The texts are compared
    // exactly, including the double space before "unbound".
    const Case cases[] = {
        {26, 30, 0, "stable"},           {2, 3, 1, "1n  unbound"},      {8, 18, 2, "2n  unbound"},
        {6, 8, 9, "Decays: Beta-"},      {11, 11, 10, "Decays: Beta+"}, {92, 146, 8, "Decays: Alpha"},
        {85, 126, 810, "Decays: Alpha, Beta+"}, {83, 129, 809, "Decays: Alpha, Beta-"},
        {71, 80, 5, "1p  unbound"},      {1, 1, 0, "stable"},
    };
    for (const Case& c : cases) {
        const Celement nucleus(c.Z, c.N);
        SCOPED_TRACE(nucleus.GetName());
        const DecayData decay = GetDecayMode(nucleus);
        EXPECT_EQ(decay.mode, c.mode);
        EXPECT_EQ(decay.GetText(), c.text);
    }
    // In 5He the neutron leaves at once. The mode alone does not decide this question, since 151Lu
    // has a mode of proton emission too.
    EXPECT_TRUE(IsParticleUnbound(Celement(2, 3)));
    EXPECT_FALSE(IsParticleUnbound(Celement(71, 80))) << "151Lu: its proton is held by the barrier";
}

TEST(ReactionEnergies, BalanceOfMasses)
{
    // Only the beam is set here. The target 9Be used in the balances below is the one in force
    // without being assigned.
    Projectile() = Cproj(20, 28, 20, 140, 1, IntensityUnit::pnA);
    // 48Ca + 9Be -> 47K + 10B, masses of AME2012 (keV): -44224.6, 11348.4, -35712, 12050.7
    double error = 0;
    // Mass excesses before minus those after: -44.2246 + 11.3484 + 35.7120 - 12.0507 = -9.2149
    // MeV. The partner 10B follows from the nucleons left over, 57 - 47 = 10 with Z = 24 - 19 = 5.
    EXPECT_NEAR(GetReactionQValue(Celement(19, 28), &error), -44.2246 + 11.3484 + 35.7120 - 12.0507, 0.01);
    EXPECT_GT(error, 0);
    // Beam and target have 24 protons together, so a fragment with 30 leaves no possible partner.
    EXPECT_EQ(GetReactionQValue(Celement(30, 30)), NoValue);
    // 48Ca + 9Be -> 55Cr + 2n, -55107 and 8071.3 keV, and 57Cr with nothing left, -52524 keV
    EXPECT_NEAR(GetReactionQValue(Celement(24, 31)), -44.2246 + 11.3484 + 55.107 - 2 * 8.0713, 0.01);
    // The fragment takes all 24 protons and 33 neutrons. The rest is empty and must count as zero
    // mass, not as an undefined one.
    EXPECT_NEAR(GetReactionQValue(Celement(24, 33)), -44.2246 + 11.3484 + 52.524, 0.01);
    // The target plays no part here: only beam and fragment enter, which gives 8.5126 MeV. The
    // next function takes the same difference with the opposite sign.
    EXPECT_NEAR(GetFragmentQValue(Celement(19, 28)), -35.7120 + 44.2246, 0.01);
    EXPECT_NEAR(GetBeamMassDifference(Celement(19, 28)), -44.2246 + 35.7120, 0.01);
}

TEST(FusionCompound, CalciumOnLead)
{
    Compound lead(82, 1);
    // Fixes the target to the isotope 208Pb, from which 48 + 208 = 256 and 20 + 82 = 102 give the
    // name below.
    lead.SetIngredientMass(0, 208);
    const Cproj beam(20, 28, 20, 140, 1, IntensityUnit::pnA);
    C_fusion_compound nobelium(beam, lead);
    EXPECT_EQ(nobelium.GetName(), "256No");
    // The beam carries 48 x 140 = 6720 MeV, of which the share 208/256 is available, 5460 MeV.
    // This is the classical formula, without a relativistic term.
    EXPECT_NEAR(nobelium.GetECM(), 48 * 140 * 208 / 256.0, 10);
    EXPECT_NEAR(nobelium.GetExcitationEnergy(), nobelium.GetECM() + nobelium.GetQValue(), 1e-9);
    EXPECT_NEAR(nobelium.GetQValue(), -153.8, 0.5);    // Yu.Ts. Oganessian et al., Phys. Rev. C 64 (2001) 054606

    nobelium.Set(beam, Compound(13, 1));
    EXPECT_EQ(nobelium.GetZ(), 33);
    // Without a second argument the aluminium target of the call before is kept: Z = 18 + 13 = 31
    // and A = 40 + 27 = 67.
    nobelium.Set(Cproj(18, 22, 18, 5, 1, IntensityUnit::pnA));
    EXPECT_EQ(nobelium.GetName(), "67Ga");
}
