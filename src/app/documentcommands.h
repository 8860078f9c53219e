#pragma once

#include <functional>
#include <string>
#include <vector>

class BLOCK;
class Commands;
class TMyRecentFiles;
class User;
enum class ReportPart;

// The three files of a set-up: the document (".kpp", the whole experiment), the configuration (".kcn", the spectrometer
// alone) and the options (".kopt"); and the results that are written beside the document.
//
// A file that cannot be read or written changes nothing: neither the experiment, nor its name, nor the old file.
class DocumentCommands {
public:
    DocumentCommands(User& user, Commands& commands, TMyRecentFiles& recent);

    std::function<void()> refreshCaption = [] {};
    std::function<void()> showExperiment = [] {};          // another one was loaded; its results are valid
    std::function<bool()> editComment = [] { return true; };
    std::function<void(const std::string& file, bool print)> viewFile;    // in a text window

    const std::string& GetDocumentName() const { return documentName; }    // "" while there is none
    bool AskSaveChanges();                                 // asks to save changes; false: the user wants to stay

    void CmFileOpen();
    bool OpenDocumentByName(const std::string& name);      // from the list of recent files
    bool LoadDocument(const std::string& name);            // and puts it at the top of that list
    bool CmFileSave();
    bool CmFileSaveAs(const std::string& proposed = {});
    void CmAppendBlocks();
    struct Appended {
        BLOCK* after = nullptr;       // the block behind which they go; null: cancelled
        std::vector<bool> wanted;     // all when empty
    };
    std::function<Appended(const std::vector<std::string>& blocks)> chooseBlocks;

    void CmConfigurationLoad();
    void LoadDefaultConfiguration();
    bool LoadConfiguration(const std::string& name);
    void CmConfigurationSave();
    void CmOptionsLoad();
    void LoadDefaultOptions();
    void CmOptionsSave();

    bool CmResultsMake(ReportPart part);
    void CmResultsView(ReportPart part, bool print);
    void CmFileView();
    void CmConfigurationView();
    void CmOptionsView();
    void BecomeUnnamed();                                  // the set-up came from elsewhere and was never saved

private:
    bool ReadDocument(const std::string& name);
    bool WriteDocument(const std::string& name);
    enum class AttachedFile { Configuration, Options };
    void CheckAttachedFile(const std::string& directory, std::string& name, AttachedFile kind);
    void OfferRecalculation(int version);

    User& user;
    Commands& commands;
    TMyRecentFiles& recent;
    std::string documentName;
    std::string viewedConfiguration;    // proposed at the next save
};

// The results of a document stand beside it: "exp.1/run" has "exp.1/run.res".
std::string MakeResultsName(const std::string& document);
