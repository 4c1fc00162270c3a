#pragma once

#include <tbb/parallel_for.h>

#include <algorithm>
#include <span>
#include <vector>

#include "Band.h"

namespace Arrangement {

// The arrangement as a whole: what the operands have outside the band, and the elements of the band.
// Vertices and triangles are numbered through all operands, then through the band; numbers of triangles that the band
// replaces are not used.
class Mesh {
 public:
  explicit Mesh(std::span<const Operand> operands);

  std::span<const Operand> operands;
  Selection selection;
  Band band;

  int GetNbVertices() const { return selection.vertexOffset.back() + band.GetNbVertices(); }
  bool IsInBand(int triangle) const { return triangle >= _triangleOffset.back(); }
  Element& GetElement(int triangle) { return band.element[triangle - _triangleOffset.back()]; }
  const Element& GetElement(int triangle) const { return band.element[triangle - _triangleOffset.back()]; }
  int GetNumber(const Element& element) const {
    return _triangleOffset.back() + static_cast<int>(&element - band.element.data());
  }
  // Of a triangle outside the band.
  Source GetSource(int triangle) const {
    const int operand = FindOperand(_triangleOffset, triangle);
    return {operand, triangle - _triangleOffset[operand], 1};
  }
  std::span<const Source> GetSources(int triangle, Source& own) const {
    if (IsInBand(triangle)) return band.sources[GetElement(triangle).sources];
    own = GetSource(triangle);
    return {&own, 1};
  }

  // The vertex that stands for one of the band: the operand's own where it did not move.
  int GetBandVertex(int vertex) const {
    vertex = band.Find(vertex);
    const int source = vertex < static_cast<int>(band.source.size()) ? band.source[vertex] : -1;
    return source >= 0 ? source : selection.vertexOffset.back() + vertex;
  }
  int GetOperandVertex(int operand, int vertex) const {
    const int number = selection.vertexOffset[operand] + vertex;
    return _isTouched[number] ? GetBandVertex(selection.bandVertex[number]) : number;
  }
  std::array<int, 3> GetVertices(int triangle) const {
    if (IsInBand(triangle)) return GetVertices(GetElement(triangle));
    const Source source = GetSource(triangle);
    return GetVertices(source.operand, source.triangle);
  }
  std::array<int, 3> GetVertices(const Element& element) const {
    std::array<int, 3> vertex = element.vertex;
    for (int& v : vertex)
      if (v >= 0) v = GetBandVertex(v);
    return vertex;
  }
  std::array<int, 3> GetVertices(int operand, int triangle) const {
    std::array<int, 3> vertex = operands[operand].corner[triangle];
    for (int& v : vertex)
      if (v >= 0) v = GetOperandVertex(operand, v);
    return vertex;
  }

  // For a triangle outside the band: its corners as its own cell knows them, see Operand.
  std::array<int, 3> GetNodes(int triangle) const {
    const Source source = GetSource(triangle);
    const Operand& operand = operands[source.operand];
    std::array<int, 3> node = (operand.node ? operand.node : operand.corner)[source.triangle];
    for (int& n : node) n += selection.vertexOffset[source.operand];
    return node;
  }
  // Whether the band holds a vertex of the operands.
  bool IsTouched(int operand, std::span<const int> vertices) const {
    const unsigned char* isTouched = _isTouched.data() + selection.vertexOffset[operand];
    return std::any_of(vertices.begin(), vertices.end(), [isTouched](int vertex) { return isTouched[vertex]; });
  }
  bool IsTouched(int vertex) const { return vertex < selection.vertexOffset.back() && _isTouched[vertex]; }

  ZEOMathPoint GetPosition(int vertex) const {
    const auto& offset = selection.vertexOffset;
    if (vertex >= offset.back()) return band.grid.GetPlace(band.GetPlace(vertex - offset.back()));
    const int operand = FindOperand(offset, vertex);
    return operands[operand].position[vertex - offset[operand]];
  }
  std::array<ZEOMathPoint, 3> GetCorners(const std::array<int, 3>& vertex) const {
    return {GetPosition(vertex[0]), GetPosition(vertex[1]), GetPosition(vertex[2])};
  }

  // Whether an operand's vertex still has its place, be it as a vertex of another operand.
  bool IsInPlace(int operand, int vertex) const {
    const int number = GetOperandVertex(operand, vertex);
    return number == selection.vertexOffset[operand] + vertex ||
           GetPosition(number) == operands[operand].position[vertex];
  }

  // The vertices along a bar of an operand, both ends included.
  void GetChain(int operand, int from, int to, std::vector<int>& chain) const;

  // Calls `visit(block, triangle, vertices)` for all triangles, on many threads. Blocks follow the numbers.
  template <class Visit>
  void ForAllTriangles(Visit&& visit) const;
  int GetNbBlocks() const;

  // Which triangles and vertices of the operands the band has taken over; to be called once it is selected.
  void SetTouched();

 private:
  static constexpr int BlockSize = 8192;
  static int FindOperand(const std::vector<int>& offset, int number) {
    int operand = 0;
    while (operand < 4 && number >= offset[operand + 1]) ++operand;
    if (operand < 4) return operand;
    return static_cast<int>(std::upper_bound(offset.begin(), offset.end(), number) - offset.begin()) - 1;
  }

  std::vector<int> _triangleOffset{0};
  std::vector<std::vector<unsigned char>> _isReplaced;  // by operand and triangle; empty: none
  std::vector<unsigned char> _isTouched;                // by vertex of the operands
};

template <class Visit>
void Mesh::ForAllTriangles(Visit&& visit) const {
  int firstBlock = 0;
  for (int k = 0; k < static_cast<int>(operands.size()); ++k) {
    const Operand& operand = operands[k];
    const unsigned char* isReplaced = _isReplaced[k].empty() ? nullptr : _isReplaced[k].data();
    const int blocks = (operand.nbTriangles + BlockSize - 1) / BlockSize;
    tbb::parallel_for(0, blocks, [&](int block) {
      const int end = std::min(operand.nbTriangles, (block + 1) * BlockSize);
      for (int i = block * BlockSize; i < end; ++i)
        if (!(isReplaced && isReplaced[i]) && operand.corner[i][2] >= 0)
          visit(firstBlock + block, _triangleOffset[k] + i, GetVertices(k, i));
    });
    firstBlock += blocks;
  }
  const int count = static_cast<int>(band.element.size());
  tbb::parallel_for(0, (count + BlockSize - 1) / BlockSize, [&](int block) {
    for (int i = block * BlockSize; i < std::min(count, (block + 1) * BlockSize); ++i)
      if (band.element[i].vertex[2] >= 0)
        visit(firstBlock + block, _triangleOffset.back() + i, GetVertices(band.element[i]));
  });
}

}  // namespace Arrangement
