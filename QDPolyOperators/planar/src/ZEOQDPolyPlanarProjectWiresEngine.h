#pragma once

#include <utility>
#include <vector>

#include "ZEOPolygonalTools/ZEOPolyPolygonOverlayOptions2D.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"
#include "ZEOQDPolyPlanarProjectEngine.h"
#include "ZEOQDPolyPlanarProjectObserver2D.h"

class ZEOGeoPolyCurve;
class ZEOQDPolyBarChain2D;
class ZEOWire;

// Where the edges of a projection come from.
struct ZEOQDPolyPlanarImages {
  struct Image {
    ZEOListPtrZEOEdge sources;   // those in front first, then those in contact, then the hidden ones
    ZEORawCollint orientations;  // of each source against the image: 1, -1, or 2 when it runs both ways
    int nbInFront = 0;           // So many sources are seen; 0 when nobody asked for distances.
  };
  std::vector<Image> all;
  ZEOMapOfPtrToInt rankOf;  // edge -> rank from 1

  const Image* Find(const ZEOEdge* edge) const {
    const int rank = rankOf.Get(edge);
    return rank > 0 ? &all[rank - 1] : nullptr;
  }
};

// The regions between the wires of a projection. Faces count from 1, 0 is the outside; loops count from 0, the outer
// loop of the face.
struct ZEOQDPolyPlanarRegions {
  int nbFaces = 0;
  int nbOutsideLoops = 0;                                      // Those that border the outside.
  ZEORawCollint leftFaces, rightFaces, leftLoops, rightLoops;  // one entry for each domain of the result
};

// Projects wires onto a plane and makes a clean planar graph of their images: wires are cut where they cross, and are
// one where they overlap.
class ZEOQDPolyPlanarProjectWiresEngine : public ZEOQDPolyPlanarProjectEngine {
 public:
  ZEOQDPolyPlanarProjectWiresEngine(ZEOGeoPolyFactory& factory, ZEOBody& body, ZEOSoftwareConfiguration* configuration,
                                    const ZEOMathPlane& plane, const ZEOQDPolyPlanarProjectOptions& options)
      : ZEOQDPolyPlanarProjectEngine(factory, body, configuration, plane, options) {}

  // 0 also when all edges are too far away; then there is no result.
  HRESULT Run() override;

  // After the run.
  ZEOQDPolyPlanarImages images;
  ZEOQDPolyPlanarRegions GetRegions() const;

 protected:
  // An edge of the result. Bar i runs between vertex i and the next one, along the edge or against it.
  struct ResultEdge {
    ZEOEdge* edge;
    std::vector<ZEOPolyBar2D*> bars;
    std::vector<ZEOPolyVertex2D*> vertices;
    double distance = 0;    // the largest of its sources
    short orientation = 1;  // in its wire

    bool RunsAlong(std::size_t bar) const { return bars[bar]->GetStart() == vertices[bar]; }
  };

  // Brings the sources into the polygon.
  virtual HRESULT FillPolygon();
  // Makes a polygon a planar graph with faces.
  virtual HRESULT RunOverlay(ZEOPolyPolygon2D& polygon, const ZEOPolyPolygonOverlayOptions2D& options,
                             ZEOPolyPolygonObserver2D& observer);

  ZEOPolyPolygonOverlayOptions2D MakeOverlayOptions(bool isSweep) const;
  // Runs all overlays that the options ask for, and counts what they do.
  HRESULT Overlay(ZEOPolyPolygon2D& polygon);
  HRESULT AddVertex(ZEOPolyPolygon2D& polygon, const ZEOMathPoint& point, int source, ZEOPolyVertex2D*& vertex);
  // Between two vertices, along the edge or (direction -1) against it.
  HRESULT AddBars(ZEOPolyPolygon2D& polygon, int edge, int direction, ZEOPolyVertex2D* from, ZEOPolyVertex2D* to,
                  int weight);

  // Makes edges of what the polygon has become, and wires of these.
  void BuildEdges();
  void BuildWires();

  ZEOQDPolyPlanarSources _Sources;
  std::vector<ResultEdge> _Edges;
  ZEOMapOfPtrToInt _RankOfEdge;  // in this list, from 1
  bool _OrientsWires = true;     // as their sources run
  bool _IsAnyTooFar = false;     // so that it was left out

 private:
  using Set = ZEOQDPolyCompactIntCountSet;

  HRESULT ApplyMaxDistanceFilterOnInput(ZEOSetOfPtr& farEdges) const;
  HRESULT IsTooFar(const ZEOGeoPolyCurve& curve, bool& isTooFar) const;

  // Wires
  void BuildChain(ZEOQDPolyBarChain2D& chain);
  void BuildEdge(const ZEOQDPolyBarChain2D& chain, int first, int last);
  ZEOVertex& GetResultVertex(ZEOPolyVertex2D* vertex);
  short OrientChain(const ZEOQDPolyBarChain2D& chain, std::size_t firstEdge) const;
  short VoteOrientation(std::size_t firstEdge) const;
  ZEOEdge* FindTopSource(const ResultEdge& image, const ZEOMathPoint& point, ZEOCrvParam& param) const;

  // Edges
  void SetGeometry(const ResultEdge& image);
  bool ComputeTangent(const ZEOPolyVertex2D* vertex, const ZEOPolyBar2D* bar, int side, ZEOMathVector& tangent) const;
  void AddImage(const ResultEdge& image);
  std::vector<int> RankSources(const ResultEdge& image) const;

  // After all wires are made
  void ComputeDistances();
  void FillJournal() const;
  ZEOListPtrZEOGeometry GetSourceCells(const ZEOPolyVertex2D* vertex) const;
  void RefineEvents();
  HRESULT OptimizeResult();

  ZEOMapOfPtrToPtr _ResultVertexOf;   // by polygon vertex
  ZEOMapOfPtrToPtr _PolygonVertexOf;  // by result vertex
};
