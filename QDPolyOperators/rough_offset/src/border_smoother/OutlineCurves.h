#pragma once

#include <map>
#include <set>
#include <vector>

#include "MeshCurveCells.h"

// Chains the outline of cells to mesh curves. Each follows the curve from which its sections come as long as possible,
// and passes no node twice.
class OutlineCurves {
 public:
  // Adds the points to `curves` in which a chain changes from one curve to another.
  OutlineCurves(const MeshCurveCells& cells, MeshCurves& curves)
      : _Cells(cells),
        _Curves(curves),
        _NbPoints(static_cast<int>(curves.points.size())),
        _Sections(cells.GetOutline()) {}

  std::vector<MeshCurve> Build();

 private:
  using Chain = std::vector<int>;  // sections; each begins where the previous one ends
  struct Made {
    MeshCurve curve;
    std::set<int> sources = {};
    double length = 0;
    bool isKnot = false;
  };

  void Measure(Made& made) const;
  static void RemoveKnots(std::vector<Made>& made);
  void LinkSections();
  Chain TakeChain(int section);
  std::vector<Chain> CutAtRepeatedNodes(const Chain& chain) const;
  MeshCurve MakeCurve(const Chain& chain);
  bool AppendPointsBetween(int before, int after, MeshCurve& curve) const;
  int GetPoint(int before, int after);

  const MeshCurveCells& _Cells;
  MeshCurves& _Curves;
  const int _NbPoints;
  const std::vector<MeshCurveCells::Section> _Sections;
  std::map<int, int> _NbStarts;       // by node: number of sections that begin there
  std::vector<int> _Next, _Previous;  // -1 where the outline ends
  std::vector<char> _IsTaken;
  std::map<int, int> _PointOfNode;  // only nodes for which a point was added
};
