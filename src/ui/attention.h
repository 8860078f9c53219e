#pragma once

// The caption of most of the program's warnings and questions.
inline constexpr char Attention[] = "\"KOVA++\" -  Attention!";
