#pragma once

#include <functional>

class Compound;

// The material of the production target. The block that owns it lives in a later folder; the experiment connects it
// here. Without a connection it is a beryllium foil.
extern std::function<const Compound&()> TargetMaterial;
