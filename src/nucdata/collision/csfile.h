#pragma once

#include <array>
#include <memory>
#include <string>
#include <vector>

#include "nucdata/element.h"

class distribution;
class distribution2;

// User cross sections: text files "Z N value [error] [R digit]" in the folder "CrossSections" of the user, and angular
// distributions of two-body reactions that can be attached to a nucleus.

// Differential cross section in the centre-of-mass frame.
class DifCcross {
public:
    DifCcross();
    DifCcross(const DifCcross& other);
    DifCcross& operator=(const DifCcross& other);
    ~DifCcross();
    void CopyFrom(const DifCcross& other) { *this = other; }

    struct Statistics {
        int rows = -1, comments = -1, lines = -1;
        std::string leftOut = {};    // rows that were not taken, and why
    };

    // Reads angle (degrees) and dSigma/dOmega (mb/sr). Number of points, 0 without any, -1 without a path, -2 when the
    // file cannot be opened; a failed read leaves the object empty.
    int ReadFile(const std::string& path, Statistics* statistics = nullptr);
    void Clear();

    double Integrate();    // mb; fills dSigma/dTheta
    double GetIntegral() const { return integral_mb; }
    const distribution2* GetOmegaDistribution() const { return perOmega.get(); }    // mb/sr over 0 to 180 degrees
    const distribution2* GetMaxPoints() const { return perOmega.get(); }
    const distribution* GetThetaDistribution();                                     // mb/rad; none without data

    bool HasFileName() const { return !fileName.empty(); }
    const std::string& GetFileName() const { return fileName; }
    std::string GetFullPath(bool absolute) const;
    const std::string& GetComment() const { return comment; }
    void SetOmegaDistribution(const distribution2& values, const std::string& name, const std::string& firstComment);

    double fragmentExcitation_MeV = 0, residueExcitation_MeV = 0;

private:
    std::unique_ptr<distribution2> perOmega;
    std::unique_ptr<distribution> perTheta;
    double integral_mb = 0;
    std::string fileName, comment;
};

// A nucleus with its cross section, or with another value of which there is one per nucleus.
struct Ccross {
    Celement nucleus;
    double value = 0;    // mb
    double error = 0;
    int reaction = 0;    // production mechanism 0 to 8
    std::array<double, 4> extra{};    // the first two: excitation energies of an initial set
    std::shared_ptr<const DifCcross> differential;
};

enum class CSfileMode { CrossSections = 1, WithExcitation = 2 };

class CSfile {
public:
    static constexpr int MaxEntries = 9999;
    static constexpr int Absent = -777;

    // Switches of the options file.
    int AppendOverwrite = 0;    // 1: an entry read again goes to the end of the list, 0: it changes in its place
    int AttachedInside = 1;     // the list is stored inside the document
    int ShowCSinPlot = 1;
    int Chi2 = 0;

    void SetFileName(const std::string& name, const std::string& comment = "");
    const std::string& GetFileName() const { return fileName; }
    std::string GetFullPath(bool absolute) const;    // against the folder "CrossSections"
    const std::string& GetComment() const { return comment; }    // the "!" lines, each ended by CR LF
    void SetComment(const std::string& text) { comment = text; }

    // 1, -1 without a file name, -2 when the file cannot be opened. GetReport tells what was left out and why.
    int Read(CSfileMode mode = CSfileMode::CrossSections);
    int ReadText(const std::string& text, CSfileMode mode = CSfileMode::CrossSections);
    const std::string& GetReport() const { return report; }
    // 1, -1 without a name, -2 when the file cannot be written; the old file then stays as it was.
    int Write(const std::string& name = "", const std::string& comment = "");
    std::string WriteText(const std::string& comment) const;

    // Entries of a reaction (-1: of all). Type 1: without differential cross section, 2: with one, 0: both.
    int CountEntries(int reaction = -1, int type = 0) const;
    // Index of the entry, Absent when there is none. Any reaction when negative.
    int FindEntry(const Celement& nucleus, int reaction) const;
    int FindEntryOtherReaction(const Celement& nucleus, int reaction) const;
    double GetCrossSection(const Celement& nucleus, int reaction) const;    // NoValue when absent
    double GetError(const Celement& nucleus, int reaction) const;

    // Index of the entry, -2 when the list is full, -1 without a differential cross section.
    int SetEntry(const Celement& nucleus, double value, double error, int reaction, std::array<double, 4> extra = {});
    int SetDifEntry(const Celement& nucleus, int reaction, const DifCcross* differential);
    void RemoveEntry(const Celement& nucleus, int reaction);    // all of the nucleus when negative
    void Clear() { entries.clear(); }

    const std::vector<Ccross>& GetEntries() const { return entries; }
    int GetEntryZ(int i) const;    // 0 beyond the list
    int GetEntryN(int i) const;
    double GetCrossSectionAt(int i) const;    // NoValue beyond the list
    double GetCrossSectionByIndex(int i) const { return GetCrossSectionAt(i); }
    int GetReactionAt(int i) const;           // -1 beyond the list
    int GetEntryType(int i) const;            // 2 with a differential cross section, 1 without, -1 beyond the list
    double GetEntryMeanExcitation(int i) const;
    const DifCcross* GetDifCcross(int i) const;

private:
    const Ccross* At(int i) const;
    std::vector<Ccross> entries;
    std::string fileName, comment, report;
};

// The list of user cross sections of the program.
CSfile& UserCrossSections();
