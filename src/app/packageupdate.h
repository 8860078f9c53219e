#pragma once

class User;

// Copies the files of the package into the user's directory; he says whether over those that he has.
void AskUpdatePackageFiles(User& user);
