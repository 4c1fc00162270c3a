#pragma once

#include <set>
#include <span>
#include <utility>
#include <vector>

#include "ZEOPolygonalTools/ZEOPolyPolygonWNBuilder2D.h"
#include "ZEOQDPolyPlanarProjectWiresEngine.h"

// Keeps the regions that any face covers, and lines outside them. Since it sees each region before some are merged, it
// also computes their widths.
class ZEOQDPolyPlanarWindingRule : public ZEOPolyPolygonWNBuilder2D::WindingRule {
 public:
  std::set<int> lines;  // numbers of edges

  unsigned char Keep(ZEOPolyFace2D* region, int windingNumber) override;
  unsigned char KeepOutside(const ZEOPolyBar2D* bar) override;

  // Returns the mean width of the widest region since the last call that faces cover from behind.
  double TakeWidthFromBehind() { return std::exchange(_WidthFromBehind, 0.0); }

 private:
  double _WidthFromBehind = 0;
};

// Projects the borders of faces and makes wires around the area that the faces cover together.
class ZEOQDPolyPlanarProjectLoopsEngine : public ZEOQDPolyPlanarProjectWiresEngine {
 public:
  using ZEOQDPolyPlanarProjectWiresEngine::ZEOQDPolyPlanarProjectWiresEngine;

  // Adds the borders of a face; to be called for each face before the run. The loops must have the image of the face on
  // their left or, if `isCounterClockwise` isn't set, on their right. Edges with orientation 0 are lines, which are
  // visible where no face covers them. Returns E_FAIL, and adds nothing, if the edges aren't closed loops.
  HRESULT AddOperandFace(const ZEOListPtrZEOEdge& edges, const ZEORawCollint& orientations, bool isCounterClockwise);

 protected:
  HRESULT FillPolygon() override;
  HRESULT RunOverlay(ZEOPolyPolygon2D& polygon, const ZEOPolyPolygonOverlayOptions2D& options,
                     ZEOPolyPolygonObserver2D& observer) override;

  // Returns whether the edge is used: lines are, and edges at which faces end, which here means that their sum isn't 0.
  virtual bool IsBorder(int edge) const { return _Sources.GetMultiplicity(edge) != 0 || _Union.lines.contains(edge); }

  ZEOPolyPolygonWNBuilder2D::WindingRule* _Selection = nullptr;  // if null, everything that any face covers is kept
  bool _KeepsInnerEdges = false;                                 // between two kept regions and inside them
  bool _IsAnyFaceFolded = true;                                  // a folded face may cover a position several times

 private:
  // Connected faces. `place` is the position of one of their vertices.
  struct Group {
    std::vector<int> edges;
    int nbBars = 0;
    ZEOMathPoint2D place;
  };

  std::vector<int> FindBorders(int& nbBars) const;
  std::vector<Group> FindGroups(const std::vector<int>& borders) const;
  HRESULT AddEdges(ZEOPolyPolygon2D& polygon, const std::vector<int>& edges);
  HRESULT AddGroups(ZEOPolyPolygon2D& polygon, std::span<const Group> groups);
  HRESULT UniteGroups(ZEOPolyPolygon2D& polygon, std::span<Group> groups);
  HRESULT ClearCoveredPlaces(ZEOPolyPolygon2D& polygon);

  ZEOQDPolyPlanarWindingRule _Union;
  ZEOMapOfPtrToInt _NumberOf;                 // by edge: number of the source
  std::vector<std::pair<int, int>> _Fellows;  // pairs of edges of the same face
};
