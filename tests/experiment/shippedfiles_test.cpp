#include "experiment/document.h"
#include "experiment/experimentstate.h"
#include "experiment/optionsfile.h"
#include "scripteduser.h"
#include "testexperiment.h"

// The files that a user finds at his first start.
class ShippedFiles : public TestExperiment {
protected:
    ShippedFiles() { CreateDefaultSetup(); }
    ScriptedUser user;
};

TEST_F(ShippedFiles, ReadWithoutAComplaint)
{
    int count = 0;
    for (const char* folder : {"config", "files/examples", "options"}) {
        for (const auto& entry : std::filesystem::recursive_directory_iterator(Paths().programDir + folder)) {
            const std::string path = entry.path().string(), kind = entry.path().extension().string();
            SCOPED_TRACE(path);
            if (kind == ".kopt") {
                EXPECT_TRUE(ReadOptionsFile(path, &user));
            } else if (kind == ".kpp" || kind == ".kcn") {
                const std::optional<DocumentFile> file = OpenDocument(path);
                ASSERT_TRUE(file);
                EXPECT_EQ(ReadDocumentFile(user, *file, kind == ".kpp" ? FilePart::Document : FilePart::Configuration), 0);
            } else {
                continue;
            }
            ++count;
            EXPECT_TRUE(user.heard.empty()) << user.heard.front();
        }
    }
    EXPECT_GE(count, 3);
    EXPECT_TRUE(std::filesystem::exists(Paths().programDir + "config/" + Paths().configurationFile));
    EXPECT_TRUE(std::filesystem::exists(Paths().programDir + "options/" + Paths().optionsFile));
}
