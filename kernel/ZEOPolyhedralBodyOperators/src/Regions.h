#pragma once

#include <span>
#include <vector>

#include "Band.h"

// Step 4: into which regions the conforming triangles divide space, and how often each operand covers them.
namespace Arrangement {

// The arrangement as a whole. Its vertices are those of the operands, numbered through (see Selection), then those of
// the band; its triangles are the operands' outside the band, and the elements of the band.
struct Mesh {
  std::span<const Operand> operands;
  Selection selection;
  Band band;
  std::vector<std::vector<unsigned char>> isInBand;  // by operand and triangle; empty: none

  int GetNbOperandVertices() const { return selection.vertexOffset.back(); }
  int GetNbVertices() const { return GetNbOperandVertices() + band.GetNbVertices(); }

  // The vertex that stands for one of the band: the operand's own where it did not move.
  int GetBandVertex(int vertex) const {
    vertex = band.Find(vertex);
    const int source = vertex < static_cast<int>(band.source.size()) ? band.source[vertex] : -1;
    return source >= 0 ? source : GetNbOperandVertices() + vertex;
  }
  int GetOperandVertex(int operand, int vertex) const {
    const int number = selection.vertexOffset[operand] + vertex;
    return selection.bandVertex[number] < 0 ? number : GetBandVertex(selection.bandVertex[number]);
  }
  ZEOMathPoint GetPosition(int vertex) const;
  // The vertices along a bar of an operand, both ends included.
  void GetChain(int operand, int from, int to, std::vector<int>& chain) const;
};

struct Regions {
  struct Patch {
    int region[2] = {0, 0};         // in front, where the normals point, and behind
    int operand = 0, triangle = 0;  // the first one; operand -1: element of the band
  };
  std::vector<Patch> patch;
  std::vector<std::vector<int>> patchOf;  // by operand and triangle; -1 in the band
  std::vector<int> patchOfElement;        // -1 for bars and points
  int nbRegions = 1;                      // region 0 is the unbounded one
  std::vector<int> winding;               // by region * operands + operand
  bool isConsistent = true;               // false: an operand crosses itself, and may have to be arranged with itself
};

Regions FindRegions(const Mesh& mesh);

}  // namespace Arrangement
