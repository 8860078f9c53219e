#pragma once

class Celement;
class FissionCS;
class User;

// Cross sections (mb) from the model runs that the program keeps: abrasion-ablation, fusion-evaporation and fission. A run
// is made when it is first asked for and again when its settings have changed.

double AbrasionAblationCrossSection(User* owner, int z, int a);
double FusionResidueCrossSection(User* owner, int z, int a);

// Fragments of fission; initial: before they evaporate.
double FissionCrossSectionFusion(User* owner, int a, int z, bool initial = false);
double FissionCrossSectionCoulomb(User* owner, int a, int z, bool initial = false);
double FissionCrossSectionAbrasion(User* owner, int a, int z, int region, bool initial = false);    // 0 low, 1 middle, 2 high
