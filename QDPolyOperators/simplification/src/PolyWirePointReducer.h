#pragma once

#include <vector>

#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOGeometricObjects/ZEOCrvParam.h"
#include "ZEOMathematics/ZEOMathPlane.h"

class ZEOGeoPolyCurve;

// Finds the points of an edge's polyline that carry no shape: those of bars without length, and those inside runs of
// colinear bars.
//
// Points count from 1, as on the curve. None is deleted meanwhile: each has a status. The first and the last one keep
// theirs. Those that stay are the pertinent ones.
class PolyWirePointReducer {
 public:
  struct Settings {
    double squareResolution;       // Points as near as that are one.
    double squareDeviation;        // Removed points are as near as that to the new bars.
    double squareEpsilon;          // Smaller differences of squares are none.
    double squareMaxAngleSin;      // By how much a bar may turn, when that counts.
    bool hasAngularCriterion;      // It counts.
    bool isCrossingSimplifActive;  // Longer runs from the ends of a group; merged points keep their status.
  };
  enum Status : short {
    NonEdited = 0,
    Moved = 1,   // Has a new place, and stands for the points merged into it.
    Merged = 2,  // Into the next moved point before it.
    Removed = 3
  };

  explicit PolyWirePointReducer(const Settings& settings);

  void Load(const ZEOGeoPolyCurve& curve);
  // Both answer how many points changed their status.
  int RemoveDegenerateBars();
  int RemoveColinearBars();

  const ZEOGeoPolyCurve& GetCurve() const { return *_CurGeoPolyCurve; }
  int GetNbPoints() const { return _points.Size(); }
  Status GetStatus(int rank) const { return static_cast<Status>(_LCurEdgeStatus[rank]); }
  bool IsPertinent(int rank) const { return _LCurEdgeStatus[rank] <= Moved; }
  const ZEOMathPoint& GetPoint(int rank) const { return _points[rank]; }
  const ZEOCrvParam& GetParam(int rank) const { return _params[rank]; }

  // Over all polylines.
  int GetLargestDegenGroup() const { return _LargestDegenGroup; }
  int GetLargestColinGroup() const { return _LargestColinGroup; }

 private:
  struct Group {
    int first, last;
  };

  std::vector<Group> RegroupDegenerateBars(int pass) const;
  int ProcessDegenerateBarGroups(int pass);
  std::vector<Group> RegroupColinearBars() const;
  int SimplifyGroup(int id1, int id2);
  int FindBiggestColinearSubGroup(int start, int end, int step) const;
  int CheckFarthestPoints(int id1, int id2, int from, int to);

  bool AreAllPointsUnderTol(int id1, int id2) const;
  double GetPlay(const ZEOMathLine& line, int id1, int id2) const;
  bool IsPointRemovable(int id) const;
  bool AreEndsRemovable(int before, int id1, int id2, int after) const;
  bool CheckCritereAngulaire(int id1, int id2, int id3, const double* squareDist = nullptr) const;

  int RemovePointsAndParams(int id1, int id2);
  int InsertPointAndParam(int id1, int id2, int first, int last);

  int GetPertInDirection(int from, int step) const;
  int GetNbPert(int id1, int id2) const;
  ZEOMathLine GetLine(int from, int to) const;

  const Settings _settings;
  const double _runTolerance;  // Of the points of a run from the bar in its place.
  const ZEOGeoPolyCurve* _CurGeoPolyCurve = nullptr;
  ZEOListValZEOMathPoint _points;
  ZEOListValZEOCrvParam _params;
  ZEOListValShort _LCurEdgeStatus;
  bool _hasEndTangents = false;  // Stored with the curve, along it.
  ZEOMathVector _smoothedTangentSTA, _smoothedTangentEND;

  int _LargestDegenGroup = 0;
  int _LargestColinGroup = 0;
};
