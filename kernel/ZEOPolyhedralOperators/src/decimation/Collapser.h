#pragma once

#include <cmath>
#include <utility>
#include <vector>

#include "SharedState.h"

namespace Decimation {

// Collapses the points of one part, or of the whole mesh if `part` is -1.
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
    int vertex;     // at the point
    int others[2];  // vertices
    int points[2];
    // Of the triangle after the collapse: the sides from its new corner, and the normal.
    ZEOMathVector sides[2], normal;
  };
  // An old vertex that is assigned to another triangle, given by the number of its wing.
  struct Move {
    int vertex, wing;
    float distance;
  };

  const ZEOMathPoint& PlaceOf(int vertex) const { return _shared.PlaceOf(vertex); }
  bool IsInPart(int point) const { return _part < 0 || _shared.partOf[point] == _part; }

  void GatherWings(int point, std::vector<Wing>& wings);
  // Returns false for a point next to another part.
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
  // Return whether the place is near a triangle, as it will be or as it is. `limit` is the squared distance.
  bool IsNear(const ZEOMathPoint& place, const Wing& wing, const ZEOMathPoint& target, double limit) const;
  bool IsNear(const ZEOMathPoint& place, int triangle, double limit) const;
  bool IsNearNew(const ZEOMathPoint& place, int face, const ZEOMathPoint& target, double limit) const;
  bool IsNearOld(const ZEOMathPoint& place, int triangle, double limit) const;
  void Commit(int from, int to);

  SharedState& _shared;
  ZEOPolyMeshComplex& _mesh;
  History& _history;
  const int _part;
  // Cosine of the largest angle by which a triangle may turn.
  const double _leastCosine;

  // Whether the point rejected last will be rejected again as long as its neighbours don't change.
  bool _isSettled = false;

  // Data of the collapse that is being tried.
  std::vector<Candidate> _candidates;
  std::vector<Wing> _wings, _others;
  std::vector<int> _staying;                   // numbers of the wings that stay
  std::vector<std::pair<int, int>> _vertexTo;  // vertices at the point, each with the one into which it is merged
  std::vector<Move> _moves;
  int _stamp = 0;
  // Stamps of the points around the point, and of the tips of triangles between the point and its neighbour.
  int _neighbour = 0, _tip = 0;
};

}  // namespace Decimation
