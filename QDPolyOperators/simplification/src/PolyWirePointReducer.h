#pragma once

#include <utility>
#include <vector>

#include "PolyWirePoints.h"
#include "ZEOMathematics/ZEOMathPlane.h"

// Finds the points of an edge's polyline that carry no shape: those of bars without length, and those inside runs of
// colinear bars. Distances are taken from the new bars, not from their lines: the tip of a hairpin stays.
class PolyWirePointReducer {
 public:
  struct Settings {
    double _SquareResForLengthTest;  // Points as near as that are one.
    double _SquareDevForLengthTest;  // Removed points are as near as that to the new bars.
    double squareEpsilon;            // Smaller differences of squares are none.
    double _SquareMaxAngleSin;       // By how much a bar may turn, when that counts.
    bool hasAngularCriterion;        // It counts.
    bool isCrossingSimplifActive;    // Longer runs from the ends of a group; removed points are not merged.
  };
  explicit PolyWirePointReducer(const Settings& settings)
      : _Settings(settings), _Points(!settings.isCrossingSimplifActive) {}

  PolyWirePoints& GetPoints() { return _Points; }

  // Both answer how many points changed their status. Where points merge, the new one may be too near to its
  // neighbours: the first is called with pass 0, 1, 2 … until nothing changes.
  int ProcessDegenerateBarGroups(int pass);
  int RemoveColinearBars();

  // Over all polylines.
  int GetLargestDegenGroup() const { return _LargestDegenGroup; }
  int GetLargestColinGroup() const { return _LargestColinGroup; }

 private:
  struct Group {
    int first, last;
  };

  std::vector<Group> RegroupDegenerateBars(int pass) const;
  bool IsDegenerate(int id1, int id2) const;
  int ProcessDegenerateGroup(int id1, int id2);
  int ThinOut(int id1, int id2);

  std::vector<Group> RegroupColinearBars() const;
  int KeepLoop();
  int SimplifyGroup(int id1, int id2);
  int SimplifyEnds(Group& group);
  int SimplifyOneEnd(int id1, int id2, int g1, int g2);
  int SimplifySinglePoint(int id);
  std::pair<int, int> FindBiggestColinearSubGroupsFromExtremities(int id1, int id2) const;
  int FindBiggestColinearSubGroup(int start, int end, int step) const;
  int CheckFarthestPoints(int id1, int id2, int from, int to);
  std::vector<int> FindFarthestPoints(const ZEOMathLine& line, int from, int to) const;

  bool AreAllPointsUnderTol(int id1, int id2) const;
  bool AreEndsRemovable(int before, int id1, int id2, int after) const;
  bool IsPointRemovable(int id) const;
  bool CheckCritereAngulaire(int id1, int id2, int id3, const double* squareDistP1vsP2P3 = nullptr) const;
  ZEOMathLine GetLine(int from, int to) const { return ZEOMathLine(_Points[from], _Points[to] - _Points[from]); }

  const Settings _Settings;
  PolyWirePoints _Points;
  int _LargestDegenGroup = 0;
  int _LargestColinGroup = 0;
};
