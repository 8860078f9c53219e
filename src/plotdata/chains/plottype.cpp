#include "plotdata/chains/plottype.h"

#include "nucdata/decay/fissionbarrier.h"
#include "nucdata/tables/mass.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "platform/text.h"

namespace {

std::vector<std::string> ListMassSets()
{
    const std::string database = "Database: ";
    std::vector<std::string> sets = {
        database + MassDataBaseNames[0],
        database + MassDataBaseNames[1] + " (" + ExtractFileName(Paths().massExcessFile) + ")"};
    for (const char* formula : MassFormulaNames) sets.push_back(std::string("Calculation: ") + formula);
    return sets;
}

std::vector<std::string> ListBarrierModels()
{
    const char* const papers[BarrierModelCount] = {
        "A.J.Sierk, PRC 33 (1986) 2039",        "S.Cohen et al., Ann.Phys. 82 (1974) 557",
        "W.D.Myers, W.J.Swiatecki, NP 81 (1966) 1", "W.D.Myers, W.J.Swiatecki, PRC 60 (1999) 014606",
        "R.Capote et al., NDS 110 (2009) 3107", "V.S.Barashenkov et al., NPA 206 (1973) 131",
        "NDS 110 (2009) 3107, PRC 60 (1999) 014606"};
    std::vector<std::string> sets;
    for (int i = 0; i < BarrierModelCount; ++i)
        sets.push_back(Format("%d - %s: %s", i, FissionBarrierModelNames[i], papers[i]));
    return sets;
}

}  // namespace

std::vector<std::string> ListDataSets(DataKind kind, bool secondList)
{
    switch (kind) {
        case DataKind::Masses: return ListMassSets();
        case DataKind::FissionBarriers: return ListBarrierModels();
        case DataKind::HalfLives:
            if (secondList)
                return {"0 - Experimental values", "1 - Min (Beta,Alpha,Proton)",
                        "2 - Compilation of Experiment & Min (Beta,Alpha,Proton)",
                        "3 - Experimental values + notes from the Database"};
            return {"0 - Experimental values", "1 - Beta decay: table of calculated values",
                    "2 - Alpha decay: model of the Alpha decay dialog",
                    "3 - Proton decay: see Proton Radioactivty dialog"};
        case DataKind::AlphaHalfLives:
            return {"0 - Table of calculated values", "1 - B.A.Brown, PRC 46 (1992) 811",
                    "2 - A.H.Wapstra et al., Nuclear Spectroscopy Tables (1959)",
                    "3 - K.A.Keller, H.Munzel, Z.Phys. 255 (1972) 419", "4 - Experimental half-life values"};
        case DataKind::FissionHalfLives:
            return {"formula 1 [NPA759(05)64]", "formula 2 [NPA759(05)64]", "formula 3-1 [NPA759(05)64]",
                    "formula 3-2 [NPA759(05)64]", "max of all above NPA759 formulas",
                    "A.V.Karpov et al., IJMPE 21 (2012) 1250013"};
    }
    return {};
}
