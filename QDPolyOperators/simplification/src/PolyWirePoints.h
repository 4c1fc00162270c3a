#pragma once

#include <vector>

#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOGeometricObjects/ZEOCrvParam.h"
#include "ZEOMathematics/ZEOMathPoint.h"
#include "ZEOQDPolyObjects/ZEOQDPolyTrace.h"
#include "ZEOQDPolyObjects/ZEOQDPolyVars.h"

class ZEOGeoPolyCurve;

// Traces for each point: when they are off, they cost one comparison.
#define POLY_WIRE_TRACE(...) (ZEOQDPolyVars::qdpolytracesactive > 0 ? QDPOLYTRA(__VA_ARGS__) : void())

// The polyline of an edge while it loses points.
//
// Points count from 1, as on the curve. None is deleted: each has a status. The first and the last one keep theirs.
// Those that stay are the pertinent ones.
class PolyWirePoints {
 public:
  enum Status : short {
    NonEdited = 0,
    Moved = 1,   // Has a new place, and stands for the points merged into it.
    Merged = 2,  // Into the next moved point before it.
    Removed = 3
  };

  // Formerly a merge took in the points that were removed before, too.
  explicit PolyWirePoints(bool doRemovedPointsMerge) : _DoRemovedPointsMerge(doRemovedPointsMerge) {}
  void Load(const ZEOGeoPolyCurve& curve);

  int Size() const { return _Points.Size(); }
  const ZEOMathPoint& operator[](int id) const { return _Points[id]; }
  const ZEOCrvParam& GetParam(int id) const { return _Params[id]; }
  Status GetStatus(int id) const { return static_cast<Status>(_LCurEdgeStatus[id]); }
  bool IsPertinent(int id) const { return _LCurEdgeStatus[id] <= Moved; }
  // The next pertinent point, upwards (1) or downwards (-1). There is one, for both ends are.
  int GetPertInDirection(int from, int step) const;
  // Strictly between the two.
  int GetNbPert(int id1, int id2) const;

  // The tangent that is stored with the curve at this point; null inside, and where it follows from the bars.
  const ZEOMathDirection* GetStoredTangent(int id) const;

  // Are the pertinent points from id1 to id2 all as near as that to the bar between two others?
  bool AreNearTo(int id1, int id2, int start, int end, double squareTolerance) const;

  // Both answer how many points changed their status. The second makes the points from id1 to id2 one, in the middle of
  // the curve between two of them.
  int RemovePointsAndParams(int id1, int id2);
  int InsertPointAndParam(int id1, int id2, int first, int last);
  // Where it is now.
  void RestorePoint(int id) { _LCurEdgeStatus[id] = Moved; }

 private:
  // Holds the pertinent points of a block: 2^level points that follow a multiple of that number. Made on demand, for a
  // long run is asked about again with each point that it gains.
  struct Capsule {
    ZEOMathPoint ends[2];
    double radius = -1.0;  // Negative until it is made.
  };
  struct Bar;

  void RetrieveTangentInformation();
  bool IsBlockNearTo(int first, int level, const Bar& bar) const;
  bool ArePointsNearTo(int id1, int id2, const Bar& bar) const;
  const Capsule& GetCapsule(int first, int level) const;
  ZEOMathPoint GetMean(int first, int count) const;

  const bool _DoRemovedPointsMerge;
  const ZEOGeoPolyCurve* _CurGeoPolyCurve = nullptr;
  ZEOListValZEOMathPoint _Points;
  ZEOListValZEOCrvParam _Params;
  ZEOListValShort _LCurEdgeStatus;
  ZEOMathDirection _smoothedTangentSTA, _smoothedTangentEND;  // Along the curve.
  int _computedTangentSTA = 1, _computedTangentEND = 1;       // From the bars; else they are stored with the curve.
  mutable std::vector<Capsule> _Capsules;                     // At the middles of their blocks, in units of 8 points.
};
