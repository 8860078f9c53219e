#include "app/packageupdate.h"

#include "platform/paths.h"
#include "platform/text.h"
#include "platform/user.h"
#include "platform/userdir.h"

void AskUpdatePackageFiles(User& user)
{
    std::string text =
        "Do you want to replace already existent KOVA++ package files\nin the \"My Documents\" directory?";
    std::string caption = "Overwrite KOVA++ package files?";
    if (Paths().newVersionInstalled) {
        text = "New KOVA++ version has been installed in this computer.\n" + text;
        caption = "New version. " + caption;
    }
    const Answer answer = user.Show(Box::YesNoCancel, text, caption);
    if (answer == Answer::Cancel) return;
    std::string problem;
    const int count = CopyPackageFiles(answer == Answer::Yes ? CopyMode::Replace : CopyMode::Missing, &problem);
    if (!problem.empty()) user.Show(Box::Error, problem, "Not all files could be copied");
    if (count > 0)
        user.Show(Box::Note, Format("%d files have been copied to the directory\n", count) + Paths().userDir,
                  "Request has been completed");
}
