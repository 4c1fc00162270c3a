#pragma once

#include "public/ZEOPolyhedralPlanarProjection.h"

class ZEOQDPolyPlanarProjectionTopExt;

// Adds what other operators ask of a projection: events, distances, the regions between the wires, and borders of faces
// in place of whole wires.
class ZEO_OPERATORS_API ZEOQDPolyPlanarProjectionTopOper : public ZEOPolyhedralPlanarProjection {
  ZEO_POLY_OPERATOR(ZEOQDPolyPlanarProjectionTopOper, ZEOPolyhedralPlanarProjection, ZEOQDPolyPlanarProjectionTopExt)

  void SetProjectionDirection(const ZEOMathDirection& direction) override;
  void SetConicalProjection(const ZEOMathPoint& viewPoint) override;
  void SetOptimizerMode(unsigned char on) override;
  void SetMergeToleranceValue(double tolerance) override;
  void EnableModificationJournalType() override;
  void EnablePlanarModeling() override;
  void SetLyingOnMode(unsigned char on) override;

  // Answers its number, from 1; 0 for a body that is missing or not polyhedral.
  int AddBody(ZEOBody* body);
  // Borders of a face of that body, to be projected in place of its wires: the result is the outline of the area that
  // all such faces cover together. The loops keep the image of the face on their left, or on their right when it is not
  // counter-clockwise. Each loop starts at a position in the lists. Faces whose loops don't close are left out. With
  // orientation 0 edges are lines, which show where no face covers them.
  int DefineFaceLoopsToProject(int body, unsigned char isCounterClockwise, const ZEOListPtrZEOEdge& edges,
                               const ZEORawCollint& orientations, const ZEORawCollint& loopStarts);

  void SetDistComputation(unsigned char on);
  // What lies farther from the plane, on its way there, is left out; an edge that reaches farther anywhere is left out
  // whole. Distances are computed, too.
  void SetMaxDistanceValue(double distance);
  // A first, quick overlay joins what is nearer than so many resolutions.
  void EnableBentleyOttmannMode(double factor);
  void DisableBentleyOttmannMode();
  void EnableEventsCounter();
  void EnablePartitionMode();
  // Wires are cut and merged only where they really meet.
  void SetNonTolerantMode(unsigned char on);

  // After a run. The events of its overlay: without any, the wires met only in common vertices.
  int GetNbSplitEdges() const;
  int GetNbMergedVertices() const;
  int GetNbMergedEdges() const;
  // One distance for each domain of the result.
  void GetResultDomainsAndDistances(ZEOListPtrZEODomain& domains, ZEORawColldouble& distances) const;
  // The regions that the wires of the result bound: faces count from 1, 0 is the outside; loops count from 0, the outer
  // loop of the face. E_FAIL without partition mode, 1 without result.
  HRESULT GetFullPartitionFromResultWires(int& nbFaces, int& nbOutsideLoops, ZEOListPtrZEODomain& wires,
                                          ZEORawCollint& leftFaces, ZEORawCollint& rightFaces,
                                          ZEORawCollint* leftLoops = nullptr,
                                          ZEORawCollint* rightLoops = nullptr) const;
  // The first sources are those that are seen; their number is 0 when distances were not computed.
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
