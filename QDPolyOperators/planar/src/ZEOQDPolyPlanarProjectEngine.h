#pragma once

#include <optional>

#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "planar/ZEOQDPolyPlanarBasicEngine.h"

class ZEOVertex;

struct ZEOQDPolyPlanarProjectOptions {
  // How points are projected: on rays from the view point, or else along the direction, or else along the normal.
  std::optional<ZEOMathPoint> viewPoint;
  std::optional<ZEOMathDirection> direction;

  bool liesOnReferenceFace = false;  // whether cells of the result refer to the reference face
  int journalType = ZEOKVXJournal::Creation;
  bool computesDistances = false;
  bool hasMaxDistance = false;  // whether parts farther from the plane than `maxDistance` are left out
  double maxDistance = -1.0;
  std::optional<double> mergeTolerance;  // in place of the resolution

  // For wires and loops only.
  bool optimizes = true;              // whether points that carry no shape are removed from the result
  bool countsEvents = false;          // whether events are counted by their effect on the sources
  bool isNonTolerant = false;         // whether close positions stay separate
  std::optional<double> sweepFactor;  // a first overlay merges what is closer than this many resolutions
};

// Base of the engines that project a body onto a plane.
class ZEOQDPolyPlanarProjectEngine : public ZEOQDPolyPlanarBasicEngine {
 public:
  // Returns the distance of each domain of the result, if distances were requested.
  const ZEORawColldouble& GetDistances() const { return _Distances; }

 protected:
  ZEOQDPolyPlanarProjectEngine(ZEOGeoPolyFactory& factory, ZEOBody& body, ZEOSoftwareConfiguration* configuration,
                               const ZEOMathPlane& plane, const ZEOQDPolyPlanarProjectOptions& options)
      : ZEOQDPolyPlanarBasicEngine(factory, body, configuration, plane), _Options(options) {}

  // A point has no image if its ray misses the plane, or if the plane lies behind the viewer. The point is its image
  // plus `depth` times the direction.
  bool ProjectPoint2D(const ZEOMathPoint& point, ZEOMathPoint2D& image, double* depth = nullptr) const override;
  // Returns the direction in which the point is projected.
  ZEOMathDirection GetProjectionDirection(const ZEOMathPoint& point) const;

  ZEOVertex* CreateResultVertex(const ZEOMathPoint2D& place) const;
  // Modifications with several sources are reported as absorptions. Creations also have the reference face as a source.
  void Report(ZEOListPtrZEOGeometry sources, ZEOGeometry& image, int type, ZEOKVXJournalInfo* info = nullptr) const;
  int GetJournalType(int nbSources) const {
    const bool isAbsorption = _Options.journalType == ZEOKVXJournal::Modification && nbSources > 1;
    return isAbsorption ? int(ZEOKVXJournal::Absorption) : _Options.journalType;
  }

  const ZEOQDPolyPlanarProjectOptions _Options;
  ZEORawColldouble _Distances;
};

// Projects lone vertices. If several images are close to each other, they are replaced by one in their middle.
class ZEOQDPolyPlanarProjectPointsEngine : public ZEOQDPolyPlanarProjectEngine {
 public:
  ZEOQDPolyPlanarProjectPointsEngine(ZEOGeoPolyFactory& factory, ZEOBody& body, ZEOSoftwareConfiguration* configuration,
                                     const ZEOMathPlane& plane, const ZEOQDPolyPlanarProjectOptions& options)
      : ZEOQDPolyPlanarProjectEngine(factory, body, configuration, plane, options) {}

  // Returns 0, without a result, if all points are too far away.
  HRESULT Run() override;

 private:
  struct Point {
    ZEOVertex* source;
    ZEOMathPoint2D image;
    double depth;
  };
  using Class = std::vector<int>;  // numbers of points, from 0

  HRESULT ReadPoints();
  std::vector<Class> FindClasses();
  // Classes are numbered from 1.
  Class KeepNearPoints(const Class& members, int number) const;
  void AddImage(const Class& members, int number);

  std::vector<Point> _Points;
};
