#pragma once

class Creglage;
class User;

// Looks for the combination of charge states that brings most of a fragment to the end of the line, tuning the line to
// each of them. Returns that rate (pps) and gives the fragment its charges; 0 when none arrives, and it keeps its own.
// Line and options are afterwards as they were, the calculated nuclei are cleared. With a user a gauge is shown; Esc is
// left for the caller to ask for.
double OptimizeChargeStates(User* user, Creglage& fragment);

// Sets the tuned blocks for the charges of this fragment, whichever the setting fragment is. Their rigidities stay.
void AcceptChargeStates(const Creglage& fragment);
