#pragma once

class Celement;
class Compound;

// The way into a target and out of it. Energies in MeV/u; photons and neutrons lose none.

enum class ReactionPlace { Entrance = 0, Middle = 1, Exit = 2 };

// Of the beam where it reacts; 0 when it has stopped before.
double GetEnergyAtPlace(const Celement& beam, double energy, const Compound& target, ReactionPlace place);

// Of a product behind the target. Beyond 90 degrees it leaves through the entrance face, at 90 degrees never.
double GetEnergyAtDetector(const Celement& product, double energy, double angle_deg, const Compound& target,
                           ReactionPlace place);
