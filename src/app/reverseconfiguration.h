#pragma once

// Turns the spectrometer around: the setting fragment, with its energy behind the last magnet, becomes the beam of a set-up
// that leads back through the same elements.

enum class ReverseKind {
    GoForward = 0,     // the optics are mirrored, and the new line is passed forwards
    GoBackwards = 1    // the elements stay, for codes that trace backwards
};

// False when there is no optical block to begin with; then only the part behind a Faraday cup is gone.
bool ReverseConfiguration(ReverseKind kind);
