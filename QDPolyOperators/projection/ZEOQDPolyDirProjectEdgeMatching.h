#pragma once

#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOMathematics/ZEOMathPoint.h"
#include "ZEOPolyhedralMathematics/ZEOBoxTree.h"

class ZEOEdge;
class ZEOSoftwareConfiguration;
class ZEOTolerance;

enum ZEOQDPolyEdgeMatchingDiag {
  ZEOQDPolyEdgeMatchingUnknown = -1,
  ZEOQDPolyEdgeMatchingNone = 0,     // no point of the image is over or under the source
  ZEOQDPolyEdgeMatchingPartial = 1,  // some points of the image; the source is not covered up to both ends
  ZEOQDPolyEdgeMatchingFull = 2
};

// Compares an edge with its image by a projection along a direction: how far they cover each other, seen along the
// direction, and how far they are apart along it. One object serves one pair of edges.
class ZEO_OPERATORS_API ZEOQDPolyDirProjectEdgeMatching {
 public:
  ZEOQDPolyDirProjectEdgeMatching(ZEOEdge& source, ZEOEdge& image, const ZEOMathDirection& direction,
                                  ZEOSoftwareConfiguration* configuration);

  // E_FAIL for edges without vertices or polyline.
  [[nodiscard]] HRESULT Run();

  // The smallest and largest distance between points over each other; signed ones are above 0 where the image lies
  // farther along the direction. E_FAIL without such points.
  HRESULT GetProjectionDistances(double& min, double& max) const;
  HRESULT GetSignedProjectionDistances(double& min, double& max) const;

  ZEOQDPolyEdgeMatchingDiag GetSourceEdgeMatchingDiag() const { return _SourceDiag; }
  ZEOQDPolyEdgeMatchingDiag GetImageEdgeMatchingDiag() const { return _ImageDiag; }

 private:
  // A place on the source polyline: at a point, or in the bar that begins there. Index 0: none.
  struct Place {
    int index = 0;
    bool isInBar = false;
    double share = 0;
  };

  HRESULT PrepareData();
  HRESULT ComputeMatching();
  void MatchInSense(int sense);
  bool IsNearSource(int rank);
  Place FindPlace(int rank, const Place& former);
  bool IsAtPoint(int rank, int index, bool mayStart, bool mayEnd) const;
  bool PairSourcePoint(int index, int rank);
  void OrientBy(const Place& former, const Place& place);
  void AddDistance(double distance);

  bool Coincide(const ZEOMathPoint& one, const ZEOMathPoint& other) const;
  bool IsOnBar(const ZEOMathPoint& point, const ZEOMathPoint& from, const ZEOMathPoint& to, double& share) const;

  ZEOEdge& _Source;
  ZEOEdge& _Image;
  const ZEOMathDirection _Direction;
  const ZEOTolerance& _Tolerance;

  // The polylines in a frame whose third axis is the direction: the third coordinate is the depth.
  ZEOListValZEOMathPoint _SourcePoints;
  ZEOListValZEOMathPoint _ImagePoints;
  ZEOBoxTree _SourceBars;  // Seen along the direction; made when a point of the image finds no place.
  // The end of the source at which each end of the image lies: 0 its start, 1 its end, -1 none.
  int _EndAtImageStart = -1;
  int _EndAtImageEnd = -1;
  int _Orientation = 0;  // of the image against the source; 0 not known yet

  struct Matching {
    int nbPaired = 0;  // points of the image
    bool coversStart = false, coversEnd = false;
    bool hasDistances = false;
    double signedMin = 0, signedMax = 0;
  } _Matching;
  ZEOQDPolyEdgeMatchingDiag _SourceDiag = ZEOQDPolyEdgeMatchingUnknown;
  ZEOQDPolyEdgeMatchingDiag _ImageDiag = ZEOQDPolyEdgeMatchingUnknown;
};
