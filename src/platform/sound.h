#pragma once

#include <string>

// Plays "bin/<file>" of the program when sounds are switched on; returns whether it plays.
enum class Playback { Wait = 0, Background = 1 };
bool PlaySoundFile(const std::string& file, Playback playback);
