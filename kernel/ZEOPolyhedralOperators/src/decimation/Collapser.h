#pragma once

#include <cmath>
#include <utility>
#include <vector>

#include "SharedState.h"

namespace Decimation {

// Collapses the points of one part, or, with part -1, of the whole mesh.
class Collapser {
 public:
  Collapser(SharedState& shared, int part, double maxTurn, History& history)
      : _shared(shared), _mesh(shared.mesh), _history(history), _part(part), _leastCosine(std::cos(maxTurn)) {}
  void Run(std::vector<int> active);

 private:
  struct Candidate {
    double cost;
    int from, to;
    bool operator<(const Candidate& other) const { return cost != other.cost ? cost < other.cost : from < other.from; }
  };
  // A triangle around a point, with its other two corners in the order of the triangle.
  struct Wing {
    int triangle;
    int vertex;     // At the point.
    int others[2];  // Vertices.
    int points[2];
    // Of the triangle as it will be: the sides from the new corner, and the normal.
    ZEOMathVector sides[2], normal;
  };
  // An old vertex that gets another triangle, by the number of its wing.
  struct Move {
    int vertex, wing;
    float distance;
  };

  const ZEOMathPoint& PlaceOf(int vertex) const { return _shared.PlaceOf(vertex); }
  bool IsInPart(int point) const { return _part < 0 || _shared.partOf[point] == _part; }

  void GatherWings(int point, std::vector<Wing>& wings);
  // No for a point beside another part.
  bool FindCandidates(int point);
  bool TryToCollapse(int point);
  bool Collapse(int from, int to);
  bool KeepsManifold(int from, int to);
  bool SortWings(int to);
  bool MeetsOnlyAtTips(int from, int to);
  double GetLeastSquareHeight() const;
  bool KeepsShape(int to);
  bool KeepsDistance(int to);
  bool FindNearest(int vertex, int face, const ZEOMathPoint& target, Move& move) const;
  bool KeepsOldBars(const ZEOMathPoint& target);
  bool HasBar(int vertex, int other) const;
  // Near a triangle as it will be, or as it is? With the square of the limit.
  bool IsNear(const ZEOMathPoint& place, const Wing& wing, const ZEOMathPoint& target, double limit) const;
  bool IsNear(const ZEOMathPoint& place, int triangle, double limit) const;
  bool IsNearNew(const ZEOMathPoint& place, int face, const ZEOMathPoint& target, double limit) const;
  bool IsNearOld(const ZEOMathPoint& place, int triangle, double limit) const;
  void Commit(int from, int to);

  SharedState& _shared;
  ZEOPolyMeshComplex& _mesh;
  History& _history;
  const int _part;
  const double _leastCosine;  // Of the angle by which a triangle may turn.

  bool _isSettled = false;  // Whether the point last refused will be refused again while nothing changes beside it.

  // Of the collapse that is tried.
  std::vector<Candidate> _candidates;
  std::vector<Wing> _wings, _others;
  std::vector<int> _staying;                   // Wings that stay, by number.
  std::vector<std::pair<int, int>> _vertexTo;  // Vertices at the point, with those to which they go.
  std::vector<Move> _moves;
  int _stamp = 0;
  int _neighbour = 0, _tip = 0;  // The stamps of the points around, and of those between point and neighbour.
};

}  // namespace Decimation
