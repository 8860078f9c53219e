#pragma once

#include <string>
#include <vector>

class BLOCK;
class BLOCK_Optic;

// A magnetic multipole or an electrostatic quadrupole that has a length.
bool IsMultipole(const BLOCK& block);
bool IsElectricQuadrupole(const BLOCK& block);

// The settings of an optical block for the table of the fast editing, from "Start(m)" to "SE".
std::vector<std::string> DescribeOptics(const BLOCK_Optic& block);
