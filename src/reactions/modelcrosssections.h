#pragma once

#include <functional>

class Celement;
class User;
struct RunMonitor;

// All that models have left behind is made again when it is next asked for.
void ForgetModelRuns();

// Cross sections (mb) from the model runs that the program keeps. A run is made when it is first asked for and again
// when its settings have changed. Those of Coulomb and abrasion fission are in evaporation/fissioncompare.h.
// All are means over the atoms of the target, as the rates count them: in PbS half of the atoms make no nobelium.

double AbrasionAblationCrossSection(User* owner, int z, int a);
double FusionResidueCrossSection(User* owner, int z, int a);
// Initial: before the fission fragments evaporate.
double FissionCrossSectionFusion(int a, int z, bool initial = false, User* owner = nullptr);

// Lets the compound nuclei from the front, the middle and the back of the target decay, into FusionDepthTable(). False
// when stopped.
bool DecayCompoundAtTargetDepths(RunMonitor* monitor);

// A run down to the lightest nuclei may take long, so the user can be asked down to which element it shall go.
struct AblationRange {
    enum Prompt { Refused = 0, Ask = 1, AskOnce = 2, Calculate = 3 };
    int promptMode = Ask;            // after the answer AskOnce becomes Calculate or Refused
    int lastZ = 1;                   // proposed in the question
    int minimumZ = 0;                // as answered; 0 and 1: all nuclei
    bool unattended = false;         // never ask, go down to lastZ
    bool escapeRequested = false;    // the user refused or stopped the run; whoever started the loop clears it

    // The question itself, connected by the windows. Without one all nuclei are calculated.
    enum class Answer { Calculate, Cancel, ValueTyped };    // typed: into the list of user cross sections
    std::function<Answer(User&, const Celement&, AblationRange&)> question;
};
AblationRange& AblationRangeSettings();
