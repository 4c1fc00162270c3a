#pragma once

#include <functional>
#include <optional>
#include <vector>

#include "QDPolyAdvancedBool/ZEOQDPolyTrimVolumeMinimization.h"
#include "WireDatasForStopMinim.h"
#include "ZEOMathematics/ZEOMathBox.h"
#include "ZEOMathematics/ZEOMathPlane.h"

class ZEODomain;
class ZEOWire;

// Creates the bodies along the draft direction that divide a lump into needed and unneeded parts. They are deleted with
// this object.
//
// The bodies stand where the border of the faces to minimise leaves the faces to keep (…RunEnds.cpp), where it
// overhangs between them (…Overhangs.cpp) or, with stoppers, where it passes one (…Stoppers.cpp).
class ZEOQDPolyTrimVolumeCutters : public ZEOQDPolyBodyBasicEngine {
 public:
  using Owner = ZEOQDPolyTrimVolumeMinimization;
  ZEOQDPolyTrimVolumeCutters(const Owner& owner, ZEOGeoPolyFactory& factory, ZEOSoftwareConfiguration* configuration);

  // A plane, or two that meet.
  struct CuttingBody {
    ZEOBody* body = nullptr;
    bool isReentrant = false;  // a border wire also passes it in the opposite direction
  };
  // Returns nothing if the lump, which must be alone in its body, stays as it is.
  std::vector<CuttingBody> AnalyzeLumpToMinimize(const ZEOBody& lump);
  // Returns the number of border wires of the faces to minimise that touch no face to keep.
  int GetNbWiresWithoutRun() const { return _NbWiresWithoutRun; }

 private:
  using Wire = WireDatasForStopMinim;
  using Run = WireDatasForStopMinim::Run;
  using Station = WireDatasForStopMinim::Station;

  HRESULT CreatePlanarBodiesCuttingShell(ZEOBody& shells, ZEODomain& shell);
  HRESULT PrepareBoundaryToAnalyze(const ZEOWire& wire, Wire& datas) const;
  HRESULT PrepareEdge(ZEOEdge& edge, Wire::Edge& datas) const;

  // Returns the plane through the point and along the draft direction, tilted by the angle. Its normal is the first
  // direction x the draft direction, times the draft side and the sense in which the wire is followed.
  ZEOMathPlane MakeDraftPlane(const ZEOMathPoint& origin, const ZEOMathDirection& first, int sense, double angle) const;
  // Creates the part of such a plane that is as high as the lump, between two positions along the plane's first
  // direction.
  ZEOBody* CreateWall(const ZEOMathPlane& plane, double from, double to);
  // Ignores null.
  void AddCuttingBody(ZEOBody* body, bool isReentrant = false);
  // Returns the position of the farther point along the plane's first direction.
  static double GetReach(const ZEOMathPlane& plane, const ZEOMathPoint& first, const ZEOMathPoint& second);
  double GetHeight(const ZEOMathPoint& point) const { return ZEOMathVector(point) * _Options.draftDirection; }
  // Returns the part of the vector that is perpendicular to the draft direction.
  ZEOMathVector GetLevelPart(const ZEOMathVector& vector) const;
  // Returns by how much walls are larger than necessary.
  double GetMargin() const;

  // Run ends
  struct RunEndPlane : CuttingBody {
    ZEOMathPlane plane;
  };
  struct RunEndPass;
  void CreatePlanarBodiesCuttingShellBoundaryFromRef(const Wire& wire);
  std::vector<RunEndPlane> CreateCuttingBodiesFromVertices(const Wire& wire, const std::vector<Run>& runs, int sense);
  ZEOMathVector GetRunDirection(const Wire& wire, const Run& run, int sense) const;
  double MeasureRunEnd(const Wire& wire, const std::vector<Run>& runs, int run, const ZEOMathPlane& plane,
                       RunEndPass& pass) const;
  void CloseGap(const RunEndPlane& before, const RunEndPlane& behind);
  bool IsOnPlane(const ZEOBody& wall, const ZEOMathPlane& plane) const;

  // Overhangs

  // The state of a walk along faces to minimise.
  struct OverhangWalk {
    OverhangWalk(int sense, int sign) : sense(sense), sign(sign) {}

    const int sense;
    int sign;                           // turns the normals of the face into the matter; 0 as long as it is unknown
    ZEOMathVector away;                 // direction away from the faces to keep
    const ZEOFace* face = nullptr;      // the face beside the path
    std::optional<ZEOMathPlane> plane;  // across the path and upright on that face
    double steepness = 0;               // of that face at the end of its edge
  };
  void CreateAdditionalCuttingBodies(const Wire& wire, const std::vector<Run>& runs);
  void CutOverhangs(const std::vector<Station>& path, int sense, const ZEOMathVector& runDirection,
                    const ReferenceWire& reference);
  bool MovePlane(OverhangWalk& walk, const Station& station) const;
  int GetTurn(const ZEOMathPlane& plane, const std::vector<Station>& path, std::size_t i) const;
  ZEOMathVector GetDirectionFrom(const ReferenceWire& reference, const ZEOMathPoint& point,
                                 const ZEOMathVector& otherwise) const;

  // Stoppers
  void CreatePlanarBodiesStoppingShellBoundary2(const std::vector<Wire>& wires);
  void CreatePlanarBodiesStoppingShellBoundary(const std::vector<Wire>& wires);
  double GetLengthBehindStoppers() const { return 1.2 * _Box.GetLow().DistanceTo(_Box.GetHigh()); }
  std::vector<int> TypeStopperEdges(const Wire& wire, const ReferenceWire& reference) const;
  int TypeStopperEdge(const ReferenceWire::Projection& start, const ReferenceWire::Projection& end, double along) const;
  void StopBehind(const Wire& wire, const Run& run, const std::vector<int>& typing, const ReferenceWire& reference);
  void CreatePlanarBody(const Wire& wire, int vertex, int sense, const ReferenceWire& reference);
  std::optional<ZEOMathPoint> CreateTranslatePtOnWire(const Wire& wire, int vertex, int sense,
                                                      const ZEOMathPlane& plane, double anchoringLength) const;

  // For developers who name a folder: saves bodies with a name and a colour, whose components range from 0 to 15.
  static bool IsCapturing();
  void Capture(ZEOBody* body, const char* name, int red, int green, int blue);
  void CaptureEdges(const Wire& wire, const char* name, int red, int green, int blue,
                    const std::function<bool(int)>& isMeant);

  const Owner::Options& _Options;
  const ZEOMapOfPtrToInt& _CategoryOfFace;
  const ZEOMathVector _Up;  // the draft direction on the draft side
  ZEOMapOfPtrToInt _PositionOfStopperFace;
  ZEOMapOfPtrToInt _OrientationInLump;  // of the faces to minimise
  ZEOMathBox _Box;                      // of the lump, with z along the draft direction
  int _NbWiresWithoutRun = 0;
  std::vector<CuttingBody> _CuttingBodies;
  ZEOListPtrZEOIKVXObject _DebugObjects;
  ZEOQDPolyWorkingObjects _CreatedBodies;
};
