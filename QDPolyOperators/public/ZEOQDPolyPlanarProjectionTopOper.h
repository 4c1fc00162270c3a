#pragma once

#include "public/ZEOPolyhedralPlanarProjection.h"

class ZEOQDPolyPlanarProjectionTopExt;

// Adds what other operators need of a projection: events, distances, the regions between the wires, and borders of
// faces in place of whole wires.
class ZEO_OPERATORS_API ZEOQDPolyPlanarProjectionTopOper : public ZEOPolyhedralPlanarProjection {
  ZEO_POLY_OPERATOR(ZEOQDPolyPlanarProjectionTopOper, ZEOPolyhedralPlanarProjection, ZEOQDPolyPlanarProjectionTopExt)

  void SetProjectionDirection(const ZEOMathDirection& direction) override;
  void SetConicalProjection(const ZEOMathPoint& viewPoint) override;
  void SetOptimizerMode(unsigned char on) override;
  void SetMergeToleranceValue(double tolerance) override;
  void EnableModificationJournalType() override;
  void EnablePlanarModeling() override;
  void SetLyingOnMode(unsigned char on) override;

  // Returns the number of the body, from 1, or 0 if it is missing or not polyhedral.
  int AddBody(ZEOBody* body);
  // Adds the borders of a face of this body, which are projected in place of the wires of the body. The result is the
  // outline of the area that all such faces cover together. The loops keep the image of the face on their left or, if
  // `isCounterClockwise` isn't set, on their right. `loopStarts` has the position of the first edge of each loop. Faces
  // whose loops don't close are left out. Edges with orientation 0 are lines, which are visible where no face covers
  // them.
  int DefineFaceLoopsToProject(int body, unsigned char isCounterClockwise, const ZEOListPtrZEOEdge& edges,
                               const ZEORawCollint& orientations, const ZEORawCollint& loopStarts);

  // Measures distances, for `GetResultDomainsAndDistances`, and to list visible sources first.
  void SetDistComputation(unsigned char on);
  // Leaves out what lies farther from the plane than this, measured along the projection. An edge is left out as a
  // whole if any part of it is farther. Also computes distances.
  void SetMaxDistanceValue(double distance);
  // Starts with a fast overlay that merges what is closer than `factor` resolutions.
  void EnableBentleyOttmannMode(double factor);
  void DisableBentleyOttmannMode();
  // Required for the functions that count events.
  void EnableEventsCounter();
  // Required for `GetFullPartitionFromResultWires`.
  void EnablePartitionMode();
  // Cuts and merges wires only where they really meet, without a tolerance.
  void SetNonTolerantMode(unsigned char on);

  // After a run with the events counter, these return how many edges were split, and how many vertices and edges were
  // merged. If all are 0, the wires only met in common vertices.
  int GetNbSplitEdges() const;
  int GetNbMergedVertices() const;
  int GetNbMergedEdges() const;
  // Returns a distance for each domain of the result.
  void GetResultDomainsAndDistances(ZEOListPtrZEODomain& domains, ZEORawColldouble& distances) const;
  // Returns the regions that the wires of the result bound. Faces are numbered from 1, and 0 is the outside; loops are
  // numbered from 0, which is the outer loop of the face. Returns E_FAIL without partition mode, and 1 without a
  // result.
  HRESULT GetFullPartitionFromResultWires(int& nbFaces, int& nbOutsideLoops, ZEOListPtrZEODomain& wires,
                                          ZEORawCollint& leftFaces, ZEORawCollint& rightFaces,
                                          ZEORawCollint* leftLoops = nullptr,
                                          ZEORawCollint* rightLoops = nullptr) const;
  // The visible sources come first. `nbInFront` is their number, or 0 if distances weren't computed.
  void RetrieveSourceEdgesFromImage(ZEOEdge* image, ZEOListPtrZEOEdge& sources, ZEORawCollint& orientations,
                                    int* nbInFront = nullptr) const;
};

ZEO_OPERATORS_API ZEOQDPolyPlanarProjectionTopOper* ZEOCreatePolyPlanarProjectionTopOper(
    ZEOGeoFactory* factory, ZEOTopData* topData, const ZEOListPtrZEOBody& bodies, ZEOMathPlane& plane);
ZEO_OPERATORS_API ZEOQDPolyPlanarProjectionTopOper* ZEOCreatePolyPlanarProjectionTopOper(
    ZEOGeoFactory* factory, ZEOTopData* topData, const ZEOListPtrZEOBody& bodies, ZEOBody* screen);
ZEO_OPERATORS_API ZEOQDPolyPlanarProjectionTopOper* ZEOCreatePolyPlanarProjectionTopOper(
    ZEOGeoFactory* factory, ZEOTopData* topData, const ZEOListPtrZEOBody& bodies, ZEOPlane* plane);
ZEO_OPERATORS_API ZEOQDPolyPlanarProjectionTopOper* ZEOCreatePolyPlanarProjectionTopOper(ZEOGeoFactory* factory,
                                                                                         ZEOTopData* topData,
                                                                                         ZEOBody* body,
                                                                                         ZEOMathPlane& plane);
