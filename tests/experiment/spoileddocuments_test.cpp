// The example with one value spoiled, as a hand that edits it may do.

#include "beamline/calcblock.h"
#include "examplesetup.h"
#include "platform/options.h"
#include "testexperiment.h"

#include <cmath>

namespace {

// Works on the text of a document in memory; the example on disk stays as it is.
class SpoiledDocuments : public TestExperiment {
protected:
    // The first such key from this section on gets another value.
    static void Spoil(std::string& text, const std::string& section, const std::string& key, const std::string& value)
    {
        // The key must start a line and be followed by a blank, so "Intensity" does not find
        // "IntensityUnit". The search starts at the section header, as the same key may occur in
        // earlier sections.
        const size_t line = text.find("\n" + key + " ", text.find("[" + section + "]"));
        ASSERT_NE(line, text.npos) << key;
        const size_t start = text.find('=', line) + 1;
        // Replaces what stands between the equals sign and a semicolon or the end of the line, so
        // a note behind the value is kept. At the end of the text the count is too large, and
        // replace cuts it to what is left.
        text.replace(start, text.find_first_of(";\r\n", start) - start, " " + value + " ");
    }
};

}  // namespace

TEST_F(SpoiledDocuments, NameTheKeyAndCalculateWithoutIt)
{
    // Typical slips stand next to absurd numbers: the letter O for a zero in "1OO", a decimal
    // comma in "100,5". In the detector a comma splits 700,5 into two fields, which makes seven
    // instead of six.
    const struct {
        const char *section, *key;
        std::vector<const char*> values;
    } cases[] = {
        {"projectile", "Projectile", {"Kr86", "86Xx36+", "48Ca25+", "48Cal", ""}},
        {"projectile", "Energy", {"0", "-100", "1OO", "100,5", "1e300", ""}},
        {"projectile", "Intensity", {"-1", "1e300", "inf"}},
        {"projectile", "IntensityUnit", {"4", "1.5"}},
        {"fragment", "Reglage", {"44Xx", "42S 16+ 17+"}},
        {"fragment", "Highest", {"Ca"}},
        {"beam_optics", "BT", {"-1", "1e30"}},
        {"beam_optics", "AngleX", {"1e30"}},
        {"target", "detector", {"1,1,abc,1.848,0,0", "1,1,nan,1.848,0,0", "1,1,-100,1.848,0,0", "1,1,1e300,1.848,0,0",
                                "1,1,700,5,1.848,0,0", "1,9,700,1.848,0,0", "1,1,700,0,0,0", "1,1,700,1.848,90,0"}},
        {"target", "ingradient1", {"4,1,1e6", "4,1,1e30", "4,1,1e300", "4,1,2", "400,1,9", "4,0,9"}},
        {"target", "Defect", {"0,-1,0"}},
        {"fragmentation", "Sigma0", {"9O", "1e300"}},
        {"abrasion_fission", "AF_nucleus0", {"237Xx,200,20,5,0", "237U,200,1e30,5,0"}},
        {"fission_barrier", "FissionBarrierFactor", {"9e11", "-1"}},
        {"plots", "TKE calibration", {"1,one,0,MeV"}},
        {"monte_carlo", "G1_gate", {"1 7 0 1"}},
        {"D1_Block", "Length", {"1e300", "-1"}},
        {"D1_Slits", "X_size", {"1,-3O,-50,30,50"}},
        {"D1_Slits", "X-Value", {"-20"}},
        {"D1_DipoleSettings", "Brho", {"-4", "4.1.7"}},
        {"D1_DipoleSettings", "Angle", {"1e30"}},
        {"D1_Matrix", "Row1", {"-1 0 0 0 0 1e30", "-1 x 0 0 0 30"}},
        {"W1_Material", "ingradient1", {"13,1,1e300"}},
        {"W1_WedgeSettings", "Angle", {"1e30"}},
    };
    const DocumentFile example = OpenDocument(SourceFolder() + "examples/ca48_wedge.kpp").value();
    for (const auto& c : cases)
        for (const char* value : c.values) {
            SCOPED_TRACE(std::string(c.key) + " = " + value);
            // A new copy for each value, so that the damage does not add up.
            DocumentFile spoiled = example;
            Spoil(spoiled.text, c.section, c.key, value);
            // Drops what the previous case has left in the global setup.
            CreateDefaultSetup();
            ScriptedUser user;
            // One bad value must not make the reader refuse the document: 0 is expected here as
            // for a sound one.
            ASSERT_EQ(ReadDocumentFile(user, spoiled, FilePart::Document), 0);
            const std::string heard = user.heard.empty() ? "" : user.heard[0];
            // The message has to lead to the place, for example "[target] Defect: ".
            EXPECT_NE(heard.find("[" + std::string(c.section) + "] " + c.key + ": "), heard.npos) << heard;
            RecalculateOptics();
            // The calculation goes on with whatever was kept in place of the bad value, and its
            // rate must be neither infinite nor nan.
            EXPECT_TRUE(std::isfinite(FreshRate()));
        }
}

// What is still taken may be far from sense, but its rate is a number.
TEST_F(SpoiledDocuments, LargestValuesGiveNumbers)
{
    // Counterparts to the refused values above: an energy of 1e300 is refused there, 1e6 is taken
    // here. Raising or lowering a limit of the reader may move a case from one table to the other.
    const struct {
        const char *section, *key, *value;
    } cases[] = {
        {"projectile", "Energy", "1e6"},           {"projectile", "Energy", "1e-300"},
        {"projectile", "Intensity", "1e24"},       {"beam_optics", "BT", "1e5"},
        {"beam_optics", "BD", "1e5"},              {"target", "detector", "1,1,1e12,1.848,0,0"},
        {"target", "ingradient1", "100,1,350"},    {"fragmentation", "Sigma0", "1e12"},
        {"D1_Matrix", "Row1", "1e9 1e9 1e9 1e9 0 1e9"}, {"W1_WedgeSettings", "Angle", "1570"},
    };
    const DocumentFile example = OpenDocument(SourceFolder() + "examples/ca48_wedge.kpp").value();
    for (const auto& c : cases) {
        SCOPED_TRACE(std::string(c.key) + " = " + c.value);
        DocumentFile spoiled = example;
        Spoil(spoiled.text, c.section, c.key, c.value);
        CreateDefaultSetup();
        ScriptedUser user;
        ASSERT_EQ(ReadDocumentFile(user, spoiled, FilePart::Document), 0);
        // No message at all is expected, which shows that the value itself was taken and not
        // replaced with a complaint.
        EXPECT_EQ(user.heard, std::vector<std::string>());
        RecalculateOptics();
        EXPECT_TRUE(std::isfinite(FreshRate()));
    }
}
