#pragma once

#include <string>
#include <vector>

#include "support/Triangles.h"

class ZEOTolerance;

// Reads meshes that enclose matter. Throws support::ObjError, which names the file and says what is wrong and where.
support::Triangles ReadSolid(const std::string& path);
// Refuses a mesh that crosses itself by more than the resolution.
void CheckCrossings(const std::string& path, const support::Triangles& solid, const ZEOTolerance& tolerance);

// A thousandth, or a millionth of the largest diagonal when that is smaller: models in metres need it.
double ChooseResolution(const std::vector<support::Triangles>& solids);
