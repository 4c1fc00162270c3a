#pragma once

#include <vector>

#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOGeometricObjects/ZEOCrvParam.h"
#include "ZEOMathematics/ZEOMathPoint.h"
#include "ZEOQDPolyObjects/ZEOQDPolyTrace.h"
#include "ZEOQDPolyObjects/ZEOQDPolyVars.h"

class ZEOGeoPolyCurve;

// Traces for each point. If they are off, they only cost a comparison.
#define POLY_WIRE_TRACE(...) (ZEOQDPolyVars::qdpolytracesactive > 0 ? QDPOLYTRA(__VA_ARGS__) : void())

// The polyline of an edge while it loses points.
//
// Points are numbered from 1, as on the curve. None is deleted, but each has a status. The first and the last point
// keep theirs. Points that stay are called pertinent.
class PolyWirePoints {
 public:
  enum Status : short {
    NonEdited = 0,
    Moved = 1,   // at a new position; stands for the points merged into it
    Merged = 2,  // into the last moved point before it
    Removed = 3
  };

  // If `doRemovedPointsMerge` is set, merges include points that were removed before, as in former versions.
  explicit PolyWirePoints(bool doRemovedPointsMerge) : _DoRemovedPointsMerge(doRemovedPointsMerge) {}
  void Load(const ZEOGeoPolyCurve& curve);

  int Size() const { return _Points.Size(); }
  const ZEOMathPoint& operator[](int id) const { return _Points[id]; }
  const ZEOCrvParam& GetParam(int id) const { return _Params[id]; }
  Status GetStatus(int id) const { return static_cast<Status>(_LCurEdgeStatus[id]); }
  bool IsPertinent(int id) const { return _LCurEdgeStatus[id] <= Moved; }
  // Returns the next pertinent point, upwards (1) or downwards (-1). There always is one, as both ends are pertinent.
  int GetPertInDirection(int from, int step) const;
  // Returns the number of pertinent points between two points, without these.
  int GetNbPert(int id1, int id2) const;

  // Returns the tangent that is stored with the curve at this point, or null if there is none. Only the ends can have
  // one.
  const ZEOMathDirection* GetStoredTangent(int id) const;

  // Returns whether the pertinent points from `id1` to `id2` are all near to the bar between `start` and `end`.
  bool AreNearTo(int id1, int id2, int start, int end, double squareTolerance) const;

  // Both return the number of points whose status has changed. The second function merges the points from `id1` to
  // `id2` into one, in the middle of the curve between `first` and `last`.
  int RemovePointsAndParams(int id1, int id2);
  int InsertPointAndParam(int id1, int id2, int first, int last);
  // Restores a removed point at its current position.
  void RestorePoint(int id) { _LCurEdgeStatus[id] = Moved; }

 private:
  // Encloses the pertinent points of a block: 2^level points that follow a multiple of that number. Capsules are made
  // when needed. They save time, as a long run is checked again with each point that is added to it.
  struct Capsule {
    ZEOMathPoint ends[2];
    double radius = -1.0;  // negative until the capsule is made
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
  ZEOMathDirection _smoothedTangentSTA, _smoothedTangentEND;  // along the curve
  int _computedTangentSTA = 1, _computedTangentEND = 1;       // computed from the bars; otherwise stored with the curve
  mutable std::vector<Capsule> _Capsules;                     // by the middles of their blocks, in units of 8 points
};
