#pragma once

#include <string>

class BLOCK;
class Calibration;
class KeyExchange;

// The keys of a block in documents and configurations, for reading and writing.
void BlockKeys(KeyExchange& file, BLOCK& block);    // everything of a block behind the stripper
void SlitKeys(KeyExchange& file, BLOCK& block);     // of any block
void MaterialKeys(KeyExchange& file, BLOCK& block); // of a layer of matter

std::string PrintCalibration(const Calibration& calibration);
std::string ParseCalibration(const std::string& text, Calibration& calibration);    // why it was not taken, or ""
void CalibrationKey(KeyExchange& file, const char* key, Calibration& calibration);
