#pragma once

#include <utility>
#include <vector>

#include "PolyWirePoints.h"
#include "ZEOMathematics/ZEOMathPlane.h"

// Finds superfluous points in an edge's polyline: those of bars without length, and those between colinear bars.
// Distances are measured from the new bars, not from their lines, so the tip of a hairpin stays.
class PolyWirePointReducer {
 public:
  struct Settings {
    double _SquareResForLengthTest;  // points within this distance are the same
    double _SquareDevForLengthTest;  // largest distance of removed points from the new bars
    double squareEpsilon;            // smaller differences between squares are ignored
    double squareInLine;             // points of a straight side are this near to its line
    double _SquareMaxAngleSin;       // for the largest angle by which a bar may turn
    bool hasAngularCriterion;        // whether this angle is checked
    // Finds longer runs at the ends of a group, and doesn't merge removed points.
    bool isCrossingSimplifActive;
  };
  explicit PolyWirePointReducer(const Settings& settings)
      : _Settings(settings), _Points(!settings.isCrossingSimplifActive) {}

  PolyWirePoints& GetPoints() { return _Points; }

  // Both return the number of points whose status has changed. A merged point may be too near to its neighbours, so the
  // first function is called with pass 0, 1, 2 … until it returns 0.
  int ProcessDegenerateBarGroups(int pass);
  int RemoveColinearBars();

  // These return the size of the largest group in all polylines.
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
  int ReplaceRun(int id1, int id2);
  Group FindSide(int id1, int id2) const;
  bool IsAtCorner(int start, int end) const;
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
