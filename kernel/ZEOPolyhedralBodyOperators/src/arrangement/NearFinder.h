#pragma once

#include "SharePlane.h"

namespace Arrangement {

// A vertex, bars or triangles that lie near each other. All shares are those of SharePlane.
struct Near {
  enum Kind { VertexOnBar, BarsPass, VertexInTriangle, Partners } kind;
  int vertex = -1;                   // of the first and third kind
  Bar bar{}, other{};                // of the first two kinds
  int element = -1, partner = -1;    // that pass, hold the vertex, or are partners
  double share = 0, otherShare = 0;  // on the two bars from their lower ends; of the triangle's second and third corner
  double squareDistance = 0;
};

// Finds them in two elements of the band.
class NearFinder {
 public:
  NearFinder(const Band& band, std::span<const Operand> operands, double reach)
      : _band(band), _operands(operands), _reach(reach), _square(reach * reach) {}

  // Of elements i and j.
  void operator()(int i, int j, std::vector<Near>& list) const;

  int GetOperand(const Element& element) const { return _band.sources[element.sources][0].operand; }

  // Triangles of one operand with a common vertex, which are near each other there.
  bool AreNeighbours(const Element& one, const Element& two) const;

  // A vertex may lie on a bar of an element, else inside it.
  void FindVertex(int vertex, int to, std::vector<Near>& list) const;
  // A vertex new on two bars may lie inside a third triangle.
  void FindNewVertex(int vertex, int to, std::vector<Near>& list) const;
  // Whether the vertex lies near an element.
  bool IsNear(int vertex, int to) const;

 private:
  static bool IsCorner(int vertex, const std::array<int, 3>& corner) {
    return corner[0] == vertex || corner[1] == vertex || corner[2] == vertex;
  }
  static bool DoShareVertex(const std::array<int, 3>& one, const std::array<int, 3>& two) {
    return std::ranges::any_of(one, [&](int vertex) { return vertex >= 0 && IsCorner(vertex, two); });
  }
  bool MayRunOverEachOther(const Element& one, const Element& two) const;
  // Whatever elements they are.
  void FindAll(int i, int j, std::vector<Near>& list) const;
  class Room;
  // Of the corners and bars whose bits are set.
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
