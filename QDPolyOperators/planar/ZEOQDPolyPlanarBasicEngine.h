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

// What an overlay did to a polygon. Without any of it, the bars met only in common vertices.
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

// Counts them.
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

// Base of the engines that work in a plane: they bring topology into a polygon, change that, and build topology in the
// plane from what it has become. Each engine takes the steps of those above it, but for those that it names:
//
//   BasicEngine                       progress, tool kit
//    +- BodyBasicEngine               the body
//        +- PlanarBasicEngine         the polygon, the journal, the result
//            +- PartitionEngine       Run: wires in the plane become the faces between them
//            +- PlaneSectionEngine    Run: a body becomes the wires in which the plane cuts it
//            +- ProjectEngine         ProjectPoint2D: points travel along a direction, or from a viewer
//                +- ProjectPointsEngine         Run: lone vertices
//                +- ProjectWiresEngine          Run: FillPolygon, Overlay, BuildWires
//                    +- ProjectLoopsEngine      FillPolygon, RunOverlay: only the outline of what faces cover is left
//                        +- ProjectFacesEngine  Run: builds the faces in it; IsBorder: chooses regions for Booleans
//
// A silhouette, for example, is the Run of ProjectWiresEngine with the polygon of ProjectLoopsEngine. BuildWires has a
// source of its own, ZEOQDPolyPlanarProjectWires.cpp.
class ZEO_OPERATORS_API ZEOQDPolyPlanarBasicEngine : public ZEOQDPolyBodyBasicEngine {
 public:
  ~ZEOQDPolyPlanarBasicEngine() override;

  // All of these may be null: the journal in which the run reports, and a face and a surface in the plane, to which the
  // result is to belong.
  void SetJournal(ZEOKVXJournalList* journal) { _Journal = journal; }
  void SetReferenceFace(ZEOFace* face) { _ReferenceFace = face; }
  void SetReferenceSurface(ZEOSurface* surface) { _ReferenceSurface = surface; }

  [[nodiscard]] virtual HRESULT Run() = 0;

  const ZEOQDPolyPlanarEvents& GetEvents() const { return _Events; }
  // The body belongs to the caller from now on; one that nobody takes goes with the engine.
  ZEOBody* TakeResult(ZEOListPtrZEODomain* domains = nullptr);

 protected:
  ZEOQDPolyPlanarBasicEngine(ZEOGeoPolyFactory& factory, ZEOBody& body, ZEOSoftwareConfiguration* configuration,
                             const ZEOMathPlane& plane);

  // The image in the plane, here the foot of the perpendicular, and how far the point is from it: positive on the
  // normal's side. No for a point without image.
  virtual bool ProjectPoint2D(const ZEOMathPoint& point, ZEOMathPoint2D& image, double* depth = nullptr) const;

  // Takes the place of the former one, which is removed.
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
  ZEOQDPolyWorkingObjects _Working;  // the result, until it is taken
};
