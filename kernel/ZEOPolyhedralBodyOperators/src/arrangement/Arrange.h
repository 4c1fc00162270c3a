#pragma once

#include <span>
#include <vector>

#include "Regions.h"

// The arrangement of flat meshes, from operands to regions.
namespace Arrangement {

// Makes the operands conforming. What lies nearer than the tolerance becomes common.
void Arrange(Mesh& mesh, double tolerance);

// A bar on the border of a surface. Its ends are numbers among all vertices of all operands.
struct BorderBar {
  int from, to;
  int group;  // those of one never meet
};
// Gives the borders of a surface that may meet itself groups of their own, from the given one on: they end where they
// turn sharply. The surface's first vertex has the number `offset`.
void DivideAtCorners(std::span<BorderBar> bars, const ZEOMathPoint* position, int offset);
// Makes only the borders common, where bars of different groups lie nearer than the tolerance. Triangles beside them
// follow; elsewhere the operands may pass through each other.
void JoinBorders(Mesh& mesh, const std::vector<BorderBar>& bars, double tolerance);

}  // namespace Arrangement
