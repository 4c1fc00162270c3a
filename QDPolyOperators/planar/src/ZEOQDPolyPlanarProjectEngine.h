#pragma once

#include <optional>

#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "planar/ZEOQDPolyPlanarBasicEngine.h"

class ZEOVertex;

struct ZEOQDPolyPlanarProjectOptions {
  // How points travel to the plane: on rays from a view point, else along a direction, else along the normal.
  std::optional<ZEOMathPoint> viewPoint;
  std::optional<ZEOMathDirection> direction;

  bool liesOnReferenceFace = false;  // Cells of the result are linked to the reference face.
  int journalType = ZEOKVXJournal::Creation;
  bool computesDistances = false;
  bool hasMaxDistance = false;  // What lies farther from the plane, on its way there, is left out.
  double maxDistance = -1.0;
  std::optional<double> mergeTolerance;  // in place of the resolution

  // For wires and loops only.
  bool optimizes = true;              // Points that carry no shape are removed from the result.
  bool countsEvents = false;          // Events are counted by what they did to the sources.
  bool isNonTolerant = false;         // Near places stay apart.
  std::optional<double> sweepFactor;  // A first overlay joins what is nearer than so many resolutions.
};

// Base of the engines that project a body onto a plane.
class ZEOQDPolyPlanarProjectEngine : public ZEOQDPolyPlanarBasicEngine {
 public:
  // One for each domain of the result, when they were asked for.
  const ZEORawColldouble& GetDistances() const { return _Distances; }

 protected:
  ZEOQDPolyPlanarProjectEngine(ZEOGeoPolyFactory& factory, ZEOBody& body, ZEOSoftwareConfiguration* configuration,
                               const ZEOMathPlane& plane, const ZEOQDPolyPlanarProjectOptions& options)
      : ZEOQDPolyPlanarBasicEngine(factory, body, configuration, plane), _Options(options) {}

  // A point has no image when its ray misses the plane, or when the plane lies behind the viewer. The point is the
  // image plus the depth times the direction.
  bool ProjectPoint2D(const ZEOMathPoint& point, ZEOMathPoint2D& image, double* depth = nullptr) const override;
  // In which the point travels.
  ZEOMathDirection GetProjectionDirection(const ZEOMathPoint& point) const;

  ZEOVertex* CreateResultVertex(const ZEOMathPoint2D& place) const;
  // Modifications by several sources become absorptions; creations come from the reference face, too.
  void Report(ZEOListPtrZEOGeometry sources, ZEOGeometry& image, int type, ZEOKVXJournalInfo* info = nullptr) const;
  int GetJournalType(int nbSources) const {
    const bool isAbsorption = _Options.journalType == ZEOKVXJournal::Modification && nbSources > 1;
    return isAbsorption ? int(ZEOKVXJournal::Absorption) : _Options.journalType;
  }

  const ZEOQDPolyPlanarProjectOptions _Options;
  ZEORawColldouble _Distances;
};

// Projects lone vertices. Those whose images are near each other have one common image, in their middle.
class ZEOQDPolyPlanarProjectPointsEngine : public ZEOQDPolyPlanarProjectEngine {
 public:
  ZEOQDPolyPlanarProjectPointsEngine(ZEOGeoPolyFactory& factory, ZEOBody& body, ZEOSoftwareConfiguration* configuration,
                                     const ZEOMathPlane& plane, const ZEOQDPolyPlanarProjectOptions& options)
      : ZEOQDPolyPlanarProjectEngine(factory, body, configuration, plane, options) {}

  // 0 also when all are too far away; then there is no result.
  HRESULT Run() override;

 private:
  struct Point {
    ZEOVertex* source;
    ZEOMathPoint2D image;
    double depth;
  };
  using Class = std::vector<int>;  // of points, from 0

  HRESULT ReadPoints();
  std::vector<Class> FindClasses();
  // Classes are numbered from 1.
  Class KeepNearPoints(const Class& members, int number) const;
  void AddImage(const Class& members, int number);

  std::vector<Point> _Points;
};
