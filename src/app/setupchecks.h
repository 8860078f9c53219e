#pragma once

#include "nucdata/compound.h"
#include "nucdata/proj.h"

#include <string>

class User;

// What has to follow when beam, target or reaction have changed, and what the user has to know of it.
class SetupChecks {
public:
    void Run(User& user);
    void CheckDispersion(User& user);       // once the optics have been calculated
    void SaveChangedOptions(User& user);    // those that were made the user's defaults since the last time

private:
    void HoldAngles(User& user);
    void FollowBeamAndTarget(User& user);

    // Beam and target for which the compound nucleus was formed last.
    Cproj beam;
    Compound target;
    bool fusion = false;            // one of the reactions that are switched on

    bool dispersionWrong = false;
    std::string problemToldOf;      // while saving
};
