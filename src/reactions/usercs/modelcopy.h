#pragma once

class CSfile;

// The results that the program keeps of the model of the present mechanism, as user cross sections.

bool HasModelResults();    // that are up to date

// Entries of the same nucleus and mechanism get the new values. Returns how many found no room in the list.
int CopyModelResults(CSfile& list);
