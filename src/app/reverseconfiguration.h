#pragma once

#include <string>

// Turns the spectrometer around: the setting fragment, with its energy behind the last magnet, becomes the beam of a set-up
// that leads back through the same elements.

enum class ReverseKind {
    GoForward = 0,     // the optics are mirrored, and the new line is passed forwards
    GoBackwards = 1    // the elements stay, for codes that trace backwards
};

// Returns "" or why the line cannot be reversed; then it stays as it was.
std::string ReverseConfiguration(ReverseKind kind);
