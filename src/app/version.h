#pragma once

// When this version of the program was made. Its number is ProgramVersion.
inline constexpr char ProgramDate[] = "19-DEC-2016";
