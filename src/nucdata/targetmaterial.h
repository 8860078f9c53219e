#pragma once

class Compound;

// The material of the production target. The block that owns it lives in a later folder, which names the function that
// finds it; before that it is a foil of beryllium.
const Compound& TargetMaterial();
void ConnectTargetMaterial(const Compound& (*find)());
