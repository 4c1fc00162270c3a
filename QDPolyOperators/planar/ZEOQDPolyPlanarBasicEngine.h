#pragma once

#include "ZEOMathematics/ZEOMathPlane.h"
#include "ZEOMathematics/ZEOMathPoint2D.h"
#include "ZEOPolygonalTools/ZEOPolyPolygon2D.h"
#include "ZEOPolygonalTools/ZEOPolyPolygonObserver2D.h"
#include "framework/ZEOQDPolyBodyBasicEngine.h"
#include "framework/ZEOQDPolyWorkingObjects.h"

class ZEOFace;
class ZEOKVXJournalList;
class ZEOSurface;

// Counts what an overlay did to a polygon. If all counts are 0, the bars only met in common vertices.
struct ZEOQDPolyPlanarEvents {
  int nbSplitBars = 0;
  int nbMergedVertices = 0;
  int nbMergedBars = 0;

  bool AreNone() const { return nbSplitBars == 0 && nbMergedVertices == 0 && nbMergedBars == 0; }
  void operator+=(const ZEOQDPolyPlanarEvents& more) {
    nbSplitBars += more.nbSplitBars;
    nbMergedVertices += more.nbMergedVertices;
    nbMergedBars += more.nbMergedBars;
  }
};

// Counts the events of an overlay.
class ZEO_OPERATORS_API ZEOQDPolyPlanarEngineObserver2D : public ZEOPolyPolygonObserver2D {
 public:
  ~ZEOQDPolyPlanarEngineObserver2D() override;
  const ZEOQDPolyPlanarEvents& GetEvents() const { return _Events; }

  HRESULT PrepareToMergeVertices(ZEOPolyVertex2D* kept, ZEOPolyVertex2D* merged) override;
  HRESULT ReactToSplitBar(ZEOPolyBar2D* bar, ZEOPolyVertex2D* cutter, ZEOPolyBar2D* newBar) override;
  HRESULT PrepareToMergeBars(ZEOPolyBar2D* kept, ZEOPolyBar2D* merged) override;

 private:
  ZEOQDPolyPlanarEvents _Events;
};

// Base of the engines that work in a plane. They convert topology to a polygon, change the polygon, and build topology
// in the plane from the result. Each engine inherits the steps of those above it, except for the steps that are named
// beside it:
//
//   BasicEngine                       progress, tool kit
//    +- BodyBasicEngine               the body
//        +- PlanarBasicEngine         the polygon, the journal, the result
//            +- PartitionEngine       Run: makes faces of the regions between wires in the plane
//            +- PlaneSectionEngine    Run: makes wires where the plane cuts a body
//            +- ProjectEngine         ProjectPoint2D: along a direction, or from a view point
//                +- ProjectPointsEngine         Run: lone vertices
//                +- ProjectWiresEngine          Run: FillPolygon, Overlay, BuildWires
//                    +- ProjectLoopsEngine      FillPolygon, RunOverlay: keep only the outline of what faces cover
//                        +- ProjectFacesEngine  Run: builds the faces in it; IsBorder: chooses regions for Booleans
//
// A silhouette, for example, is the Run of ProjectWiresEngine with the polygon of ProjectLoopsEngine. BuildWires has
// its own source file, ZEOQDPolyPlanarProjectWires.cpp.
class ZEO_OPERATORS_API ZEOQDPolyPlanarBasicEngine : public ZEOQDPolyBodyBasicEngine {
 public:
  ~ZEOQDPolyPlanarBasicEngine() override;

  // These may all be null: the journal in which the run reports, and a face and a surface in the plane to which the
  // result belongs.
  void SetJournal(ZEOKVXJournalList* journal) { _Journal = journal; }
  void SetReferenceFace(ZEOFace* face) { _ReferenceFace = face; }
  void SetReferenceSurface(ZEOSurface* surface) { _ReferenceSurface = surface; }

  [[nodiscard]] virtual HRESULT Run() = 0;

  const ZEOQDPolyPlanarEvents& GetEvents() const { return _Events; }
  // Returns the result, which then belongs to the caller. If it isn't taken, it is removed together with the engine.
  ZEOBody* TakeResult(ZEOListPtrZEODomain* domains = nullptr);

 protected:
  ZEOQDPolyPlanarBasicEngine(ZEOGeoPolyFactory& factory, ZEOBody& body, ZEOSoftwareConfiguration* configuration,
                             const ZEOMathPlane& plane);

  // Computes the image of a point in the plane, here the foot of the perpendicular, and its distance from the plane,
  // which is positive on the side of the normal. Returns false if the point has no image.
  virtual bool ProjectPoint2D(const ZEOMathPoint& point, ZEOMathPoint2D& image, double* depth = nullptr) const;

  // Replaces the former result, which is removed.
  void SetResult(ZEOBody* body);

  const ZEOMathPlane _Plane;
  ZEOKVXJournalList* _Journal = nullptr;
  ZEOFace* _ReferenceFace = nullptr;
  ZEOSurface* _ReferenceSurface = nullptr;

  ZEOPolyPolygon2D _Polygon;
  ZEOQDPolyPlanarEvents _Events;  // of the last overlay
  ZEOBody* _Result = nullptr;
  ZEOListPtrZEODomain _ResultDomains;

 private:
  ZEOQDPolyWorkingObjects _Working;  // the result until it is taken
};
