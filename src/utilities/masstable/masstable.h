#pragma once

#include <map>
#include <string_view>

class s_me_table;

// A calculated table of even-even nuclei, in lines "Z N energy protonGap neutronGap"; all in MeV, the energy negative for
// bound nuclei.
class EvenMassTable {
public:
    explicit EvenMassTable(std::string_view text);

    // Mass excesses of these nuclei and of the odd ones between them, which lie higher by a pairing gap.
    void FillMassExcesses(s_me_table& masses) const;

    int dataRows = 0, commentLines = 0, allLines = 0;

private:
    struct Entry {
        double energy, protonGap, neutronGap;
    };
    std::map<std::pair<int, int>, Entry> entries;    // by Z and N
};
