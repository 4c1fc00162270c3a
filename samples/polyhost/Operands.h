#pragma once

#include <string>

#include "support/Bodies.h"

// A mesh that encloses matter, and the file that it comes from.
struct Operand {
  std::string path;
  support::Triangles mesh;
};

// Every coordinate lies within plus and minus this, whatever the resolution.
constexpr double ModelSize = 1e6;

// A thousandth, or a millionth of the larger diagonal when that is smaller: models in metres need it.
double ChooseResolution(const Operand& first, const Operand& second);

// These two throw support::ObjError, which names the file and says what is wrong and where.
Operand ReadOperand(const std::string& path);
// The body is checked, and carries the label that says so: operators then only look at what they change.
ZEOBody* MakeCheckedBody(ZEOGeoFactory& factory, const Operand& operand);
