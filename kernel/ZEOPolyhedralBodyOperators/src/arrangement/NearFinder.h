#pragma once

#include "SharePlane.h"

namespace Arrangement {

// Two things that lie near each other: a vertex and a bar, two bars, or a vertex and a triangle. Each pair of elements
// with such things also gets an entry of the kind `Partners`. All shares are in the unit of SharePlane.
struct Near {
  enum Kind { VertexOnBar, BarsPass, VertexInTriangle, Partners } kind;
  int vertex = -1;     // for VertexOnBar and VertexInTriangle
  Bar bar{}, other{};  // for VertexOnBar, and both for BarsPass
  // The triangle that contains the vertex, the elements whose bars pass each other, or the partners.
  int element = -1, partner = -1;
  // On bars, from their lower ends. In a triangle, the barycentric coordinates of its second and third corner.
  double share = 0, otherShare = 0;
  double squareDistance = 0;
};

// Finds what lies near each other in two elements of the band.
class NearFinder {
 public:
  NearFinder(const Band& band, std::span<const Operand> operands, double reach)
      : _band(band), _operands(operands), _reach(reach), _square(reach * reach) {}

  // Searches elements i and j.
  void operator()(int i, int j, std::vector<Near>& list) const;

  int GetOperand(const Element& element) const { return _band.sources[element.sources][0].operand; }

  // Returns whether two elements of one operand have a common vertex. These are always near each other there.
  bool AreNeighbours(const Element& one, const Element& two) const;

  // Finds the bars of an element that the vertex is near, or the inside if it is near none.
  void FindVertex(int vertex, int to, std::vector<Near>& list) const;
  // Finds a triangle that contains a vertex which was made on two bars. Ignores triangles whose bars are near.
  void FindNewVertex(int vertex, int to, std::vector<Near>& list) const;
  // Returns whether the vertex lies near an element.
  bool IsNear(int vertex, int to) const;

 private:
  static bool IsCorner(int vertex, const std::array<int, 3>& corner) {
    return corner[0] == vertex || corner[1] == vertex || corner[2] == vertex;
  }
  static bool DoShareVertex(const std::array<int, 3>& one, const std::array<int, 3>& two) {
    return std::ranges::any_of(one, [&](int vertex) { return vertex >= 0 && IsCorner(vertex, two); });
  }
  bool MayRunOverEachOther(const Element& one, const Element& two) const;
  // Searches two elements, whether they are neighbours or not.
  void FindAll(int i, int j, std::vector<Near>& list) const;
  class Room;
  // Search the corners and bars whose bits are set.
  void FindVertices(int from, unsigned int corners, int to, std::vector<Near>& list) const;
  void FindBars(int numberOne, unsigned int barsOne, int numberTwo, unsigned int barsTwo,
                std::vector<Near>& list) const;
  void FindInside(int vertex, int to, std::vector<Near>& list) const;
  void FindPassing(Bar bar, Bar other, std::vector<Near>& list) const;
  bool IsNearBar(int vertex, Bar bar) const;
  bool IsNearAnyBar(int vertex, const Element& element) const;
  double GetSquareLength(Bar bar) const;

  const Band& _band;
  std::span<const Operand> _operands;
  double _reach, _square;
};

}  // namespace Arrangement
