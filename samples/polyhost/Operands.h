#pragma once

#include <string>

#include "support/Bodies.h"

// A mesh that encloses matter, and the file from which it was read.
struct Operand {
  std::string path;
  support::Triangles mesh;
};

// Largest absolute value of a coordinate, independent of the resolution.
constexpr double ModelSize = 1e6;

// Returns 0.001, or a hundred thousandth of the larger diagonal if that is smaller, as for models in metres. Files with
// six digits aren't more precise.
double ChooseResolution(const Operand& first, const Operand& second);

// Reads a file, and checks that its mesh is closed. Like the next function, it throws support::ObjError, which names
// the file, the problem and its position.
Operand ReadOperand(const std::string& path);
// Makes a body and checks it. The body is then marked as checked, so that operators only check what they change.
ZEOBody* MakeCheckedBody(ZEOGeoFactory& factory, const Operand& operand);
