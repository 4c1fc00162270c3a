#pragma once

#include <set>
#include <span>
#include <utility>
#include <vector>

#include "ZEOPolygonalTools/ZEOPolyPolygonWNBuilder2D.h"
#include "ZEOQDPolyPlanarProjectWiresEngine.h"

// Keeps whatever any face covers, and lines beside that. As it sees each region before some are merged, it also finds
// how wide they are.
class ZEOQDPolyPlanarWindingRule : public ZEOPolyPolygonWNBuilder2D::WindingRule {
 public:
  std::set<int> lines;  // numbers of edges

  unsigned char Keep(ZEOPolyFace2D* region, int windingNumber) override;
  unsigned char KeepOutside(const ZEOPolyBar2D* bar) override;

  // Since the last call: the mean width of the widest region that faces cover from behind.
  double TakeWidthFromBehind() { return std::exchange(_WidthFromBehind, 0.0); }

 private:
  double _WidthFromBehind = 0;
};

// Projects the borders of faces and makes wires around the area that the faces cover together.
class ZEOQDPolyPlanarProjectLoopsEngine : public ZEOQDPolyPlanarProjectWiresEngine {
 public:
  using ZEOQDPolyPlanarProjectWiresEngine::ZEOQDPolyPlanarProjectWiresEngine;

  // To be called for each face before the run. The loops must keep its image on their left, or on their right when it
  // is not counter-clockwise. Orientation 0 stands for lines, which show where no face
  // covers them. E_FAIL when the edges are no closed loops; then
  // none of them counts.
  HRESULT AddOperandFace(const ZEOListPtrZEOEdge& edges, const ZEORawCollint& orientations, bool isCounterClockwise);

 protected:
  HRESULT FillPolygon() override;
  HRESULT RunOverlay(ZEOPolyPolygon2D& polygon, const ZEOPolyPolygonOverlayOptions2D& options,
                     ZEOPolyPolygonObserver2D& observer) override;

  // Whether the edge takes part: lines do, and those at which faces end, here where the sum is not 0.
  virtual bool IsBorder(int edge) const { return _Sources.GetMultiplicity(edge) != 0 || _Union.lines.contains(edge); }

  ZEOPolyPolygonWNBuilder2D::WindingRule* _Selection = nullptr;  // Without one, whatever any face covers stays.
  bool _KeepsInnerEdges = false;                                 // between two kept regions and inside them
  bool _IsAnyFaceFolded = true;                                  // One that is may cover a place several times.

 private:
  // Faces that hang together. Their place is that of one of their vertices.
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
  ZEOMapOfPtrToInt _NumberOf;                 // edge -> number of the source
  std::vector<std::pair<int, int>> _Fellows;  // edges of one face
};
