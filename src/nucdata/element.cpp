#include "nucdata/element.h"

#include "nucdata/compound.h"
#include "nucdata/nucleustext.h"
#include "nucdata/proj.h"

#include <algorithm>
#include <cstdio>

namespace {

const char* const ReactionNames[] = {"ProjFrag", "FusRes", "FusFis",  "CoulFis",  "AFlow",    "AFmid",
                                     "AFhigh",   "TwoBody", "ISOL",   "SecTarg1", "SecTarg2", "SecTarg3"};
const char* const ReactionShortNames[] = {"FA", "FR", "FF", "CF", "AL", "AM", "AH", "TB", "IS", "T1", "T2", "T3"};

// Mass number nearest to the mass of the element; exactly one half goes down.
int StandardN(int Z, double& mass)
{
    if (!(mass - Z > 0)) {
        mass = Z;
        return 0;
    }
    mass = std::min<double>(mass, Z + MaxN);
    const int N = static_cast<int>(mass - Z);
    return mass - Z - N > 0.5 ? N + 1 : N;
}

}  // namespace

void Celement::Set(int Z, int N, int Q)
{
    z = std::max(Z, strict ? 1 : 0);
    // Beyond the tables the elements go on as they do before their end.
    elementMass = z <= MaxZ ? ElementWeights[z] : ElementWeights[MaxZ] + 2.9 * (z - MaxZ);
    const int standardN = StandardN(z, elementMass);
    n = N >= 0 ? N : strict ? standardN : 0;
    q = Q > 0 ? Q : z;
}

void Celement::SetFromMaterial(const Compound& material)
{
    strict = true;
    const Celement& main = material.GetIngredient(material.GetMainIngredient());
    Set(main.GetZ(), main.GetN());
}

void Celement::SetElementMass(double mass_u)
{
    elementMass = mass_u;
    n = StandardN(z, elementMass);
}

void Celement::Parse(std::string_view text)
{
    strict = true;
    NucleusText rest(text);
    int A;
    const int Z = rest.TakeNucleus(A);
    if (Z == 0) {
        Set(1, A - 1, 1);
        return;
    }
    int charge = Z;
    if (rest.SkipBelow('0')) {
        const int given = rest.TakeNumber();
        if (given > 0 && given <= Z) charge = given;
    }
    Set(Z, A < Z ? -1 : A - Z, charge);
}

bool Celement::IsBeam() const
{
    return IsSameNucleus(Projectile());
}

std::string Celement::GetName(int format, bool keepBlank, int suffix) const
{
    if (IsGamma()) return "gamma";

    std::string_view symbol = ElementSymbol(z);
    if (!keepBlank && symbol[1] == ' ') symbol = symbol.substr(0, 1);
    if (format % 10 == 7) return std::string(symbol);

    const char* const raise = format >= 10 ? "$" : "";
    char text[64];
    int length = std::snprintf(text, sizeof text, "%s%2d%s%.*s", raise, GetA(), raise, static_cast<int>(symbol.size()),
                               symbol.data());
    if (format % 10 > 0) {
        length += std::snprintf(text + length, sizeof text - length, "%s%d+%s", raise, q, raise);
    }
    std::string name(text, length);
    if (suffix >= 0 && suffix < 12) {
        name.append("_").append(ReactionNames[suffix]);
    } else if (suffix == 777) {
        name += "[beam]";
    } else if (suffix >= 100 && suffix % 100 < 12) {
        name.append("$").append(ReactionShortNames[suffix % 100]).append("$");
    }
    return name;
}
