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
  ZEOQDPolyEdgeMatchingPartial = 1,  // some points do; the source isn't covered up to both ends
  ZEOQDPolyEdgeMatchingFull = 2
};

// Compares an edge with its image by a projection along a direction: how much of each other they cover, as seen along
// the direction, and how far apart they are along it. One object is used for one pair of edges.
class ZEO_OPERATORS_API ZEOQDPolyDirProjectEdgeMatching {
 public:
  ZEOQDPolyDirProjectEdgeMatching(ZEOEdge& source, ZEOEdge& image, const ZEOMathDirection& direction,
                                  ZEOSoftwareConfiguration* configuration);

  // Returns E_FAIL if an edge has no vertices or no polyline.
  [[nodiscard]] HRESULT Run();

  // Return the smallest and the largest distance between points that lie over each other. Signed distances are positive
  // where the image lies farther along the direction. They return E_FAIL if there are no such points.
  HRESULT GetProjectionDistances(double& min, double& max) const;
  HRESULT GetSignedProjectionDistances(double& min, double& max) const;

  ZEOQDPolyEdgeMatchingDiag GetSourceEdgeMatchingDiag() const { return _SourceDiag; }
  ZEOQDPolyEdgeMatchingDiag GetImageEdgeMatchingDiag() const { return _ImageDiag; }

 private:
  // A position on the source polyline: at the point with this index, or inside the bar that begins there. Index 0 means
  // none.
  struct Place {
    int index = 0;
    bool isInBar = false;
    double share = 0;
  };

  HRESULT PrepareData();
  HRESULT ComputeMatching();
  void MatchWithOrientation(int orientation);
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

  // The polylines in a frame whose third axis is the direction, so that the third coordinate is the depth.
  ZEOListValZEOMathPoint _SourcePoints;
  ZEOListValZEOMathPoint _ImagePoints;
  // The bars of the source, as seen along the direction. Built when a point of the image is first found to lie off the
  // source.
  ZEOBoxTree _SourceBars;
  // The end of the source at which each end of the image lies: 0 for its start, 1 for its end, -1 for none.
  int _EndAtImageStart = -1;
  int _EndAtImageEnd = -1;
  int _Orientation = 0;  // of the image relative to the source; 0 while unknown

  struct Matching {
    int nbPaired = 0;  // number of points of the image that lie over or under the source
    bool coversStart = false, coversEnd = false;
    bool hasDistances = false;
    double signedMin = 0, signedMax = 0;
  } _Matching;
  ZEOQDPolyEdgeMatchingDiag _SourceDiag = ZEOQDPolyEdgeMatchingUnknown;
  ZEOQDPolyEdgeMatchingDiag _ImageDiag = ZEOQDPolyEdgeMatchingUnknown;
};
