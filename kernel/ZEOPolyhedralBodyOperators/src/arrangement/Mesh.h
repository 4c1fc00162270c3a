#pragma once

#include <algorithm>
#include <span>
#include <vector>

#include "Band.h"

namespace Arrangement {

// The whole arrangement: the triangles that the operands have outside the band, and the elements of the band.
// Vertices and triangles are numbered through all operands, then through the band. The numbers of triangles that the
// band replaces aren't used.
class Mesh {
 public:
  explicit Mesh(std::span<const Operand> operands);

  std::span<const Operand> operands;
  Selection selection;
  Band band;

  int GetNbVertices() const { return selection.vertexOffset.back() + band.GetNbVertices(); }
  int GetNbOperandTriangles() const { return _triangleOffset.back(); }
  int GetNbTriangles() const { return GetNbOperandTriangles() + static_cast<int>(band.element.size()); }
  bool IsInBand(int triangle) const { return triangle >= _triangleOffset.back(); }
  Element& GetElement(int triangle) { return band.element[triangle - _triangleOffset.back()]; }
  const Element& GetElement(int triangle) const { return band.element[triangle - _triangleOffset.back()]; }
  int GetNumber(const Element& element) const {
    return _triangleOffset.back() + static_cast<int>(&element - band.element.data());
  }
  // Returns the source of a triangle outside the band.
  SourceTriangle GetSource(int triangle) const {
    const int operand = FindOperand(_triangleOffset, triangle);
    return {operand, triangle - _triangleOffset[operand], 1};
  }
  // Returns the sources of any triangle. `only` stores that of a triangle outside the band, so it has to outlive the
  // result.
  std::span<const SourceTriangle> GetSources(int triangle, SourceTriangle& only) const {
    if (IsInBand(triangle)) return band.sources[GetElement(triangle).sources];
    only = GetSource(triangle);
    return {&only, 1};
  }

  // Returns the number in the mesh of a vertex of the band. If the vertex hasn't moved, that is the number of the
  // operand's vertex.
  int GetBandVertex(int vertex) const {
    vertex = band.Find(vertex);
    const int source = vertex < static_cast<int>(band.source.size()) ? band.source[vertex] : -1;
    return source >= 0 ? source : selection.vertexOffset.back() + vertex;
  }
  // Returns the number in the band of a vertex of the mesh, or -1 if it isn't in the band.
  int FindInBand(int vertex) const {
    const int first = selection.vertexOffset.back();
    return vertex < first ? selection.bandVertex[vertex] : vertex - first;
  }
  int GetOperandVertex(int operand, int vertex) const {
    const int number = selection.vertexOffset[operand] + vertex;
    return _isTouched[number] ? GetBandVertex(selection.bandVertex[number]) : number;
  }
  // Returns the vertices of a triangle, which must not be a bar or a point.
  std::array<int, 3> GetVertices(int triangle) const {
    if (IsInBand(triangle)) return GetVertices(GetElement(triangle));
    const SourceTriangle source = GetSource(triangle);
    const auto [a, b, c] = operands[source.operand].corner[source.triangle];
    const int offset = selection.vertexOffset[source.operand];
    if (!(_isTouched[offset + a] | _isTouched[offset + b] | _isTouched[offset + c]))
      return {offset + a, offset + b, offset + c};
    return GetVertices(source.operand, source.triangle);
  }
  std::array<int, 3> GetVertices(const Element& element) const {
    const auto [a, b, c] = element.vertex;
    return {GetBandVertex(a), b < 0 ? b : GetBandVertex(b), c < 0 ? c : GetBandVertex(c)};
  }
  std::array<int, 3> GetVertices(int operand, int triangle) const {
    const auto [a, b, c] = operands[operand].corner[triangle];
    return {GetOperandVertex(operand, a), b < 0 ? b : GetOperandVertex(operand, b),
            c < 0 ? c : GetOperandVertex(operand, c)};
  }

  // Nodes are explained at Operand. They are numbered like the vertices: through all operands, then through the band.
  int GetNbNodes() const { return _nodeOffset.back() + band.GetNbVertices(); }
  int GetNode(int vertex) const {
    const auto& offset = selection.vertexOffset;
    if (vertex >= offset.back()) return _nodeOffset.back() + vertex - offset.back();
    const int k = FindOperand(offset, vertex), number = vertex - offset[k];
    return _nodeOffset[k] + (operands[k].nodeOf ? operands[k].nodeOf[number] : number);
  }
  // Returns the nodes of a triangle outside the band.
  std::array<int, 3> GetNodes(int triangle) const {
    const SourceTriangle source = GetSource(triangle);
    const Operand& operand = operands[source.operand];
    const auto [a, b, c] = (operand.node ? operand.node : operand.corner)[source.triangle];
    const int offset = _nodeOffset[source.operand];
    return {a + offset, b + offset, c + offset};
  }
  // Returns whether the band contains any of these vertices of an operand.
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

  // Returns the height vector of a triangle over one of its bars.
  ZEOMathVector GetHeight(int triangle, Bar bar) const;

  // Returns whether an operand's vertex still has its position, even if it was merged into a vertex of another operand.
  bool IsInPlace(int operand, int vertex) const {
    const int number = GetOperandVertex(operand, vertex);
    return number == selection.vertexOffset[operand] + vertex ||
           GetPosition(number) == operands[operand].position[vertex];
  }

  // Sets `chain` to the vertices along a bar of an operand, both ends included.
  void GetChain(int operand, int from, int to, std::vector<int>& chain) const;

  // Calls `visit(triangle)` for all triangles, on many threads.
  template <class Visit>
  void ForAllTriangles(Visit&& visit) const {
    ForBlocks(GetNbTriangles(), LongBlock, [&](int, int begin, int end) { ForTriangles(begin, end, visit); });
  }
  // Returns all that `add(triangle, list)` appends, in the order of the triangles. Each block of triangles starts with
  // an empty list.
  template <class T, class Add>
  RawVector<T> CollectFromTriangles(Add&& add) const {
    return CollectBlocks<T>(GetNbTriangles(), LongBlock, [&](int begin, int end, std::vector<T>& list) {
      ForTriangles(begin, end, [&](int triangle) { add(triangle, list); });
    });
  }

  // Notes which triangles and vertices of the operands are in the band. Has to be called once the band is selected.
  void SetTouched();
  // Leaves out triangles outside the band if two of their corners were merged.
  void LeaveOutDegenerate();

 private:
  template <class Visit>
  [[gnu::flatten]] void ForTriangles(int begin, int end, Visit&& visit) const {
    const int first = GetNbOperandTriangles();
    const unsigned char* isLeftOut = _isLeftOut.data();
    for (int i = begin; i < end; ++i)
      if (i < first ? !isLeftOut[i] : band.element[i - first].vertex[2] >= 0) visit(i);
  }
  static int FindOperand(const std::vector<int>& offset, int number) {
    int operand = 0;
    while (operand < 4 && number >= offset[operand + 1]) ++operand;
    if (operand < 4) return operand;
    return static_cast<int>(std::upper_bound(offset.begin(), offset.end(), number) - offset.begin()) - 1;
  }

  std::vector<int> _triangleOffset{0}, _nodeOffset{0};
  RawVector<unsigned char> _isLeftOut;  // by triangle of the operands: in the band, degenerate, a bar or a point
  RawVector<unsigned char> _isTouched;  // by vertex of the operands: in the band
};

}  // namespace Arrangement
