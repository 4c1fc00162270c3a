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

// The source edges of each edge of a projection.
struct ZEOQDPolyPlanarImages {
  struct Image {
    ZEOListPtrZEOEdge sources;   // those in front first, then those in contact, then the hidden ones
    ZEORawCollint orientations;  // of each source relative to the image: 1, -1, or 2 if it runs both ways
    int nbInFront = 0;           // number of visible sources; 0 if distances weren't requested
  };
  std::vector<Image> all;
  ZEOMapOfPtrToInt rankOf;  // position in `all`, from 1, by edge

  const Image* Find(const ZEOEdge* edge) const {
    const int rank = rankOf.Get(edge);
    return rank > 0 ? &all[rank - 1] : nullptr;
  }
};

// The regions between the wires of a projection: the faces and loops on both sides of each wire. Faces are numbered
// from 1; 0 is the outside. Loops are numbered from 0, which is the outer loop of the face.
struct ZEOQDPolyPlanarRegions {
  int nbFaces = 0;
  int nbOutsideLoops = 0;                                      // number of loops that border the outside
  ZEORawCollint leftFaces, rightFaces, leftLoops, rightLoops;  // one entry for each domain of the result
};

// Projects wires onto a plane, and turns their images into a clean planar graph: wires are split where they cross, and
// merged where they overlap.
class ZEOQDPolyPlanarProjectWiresEngine : public ZEOQDPolyPlanarProjectEngine {
 public:
  ZEOQDPolyPlanarProjectWiresEngine(ZEOGeoPolyFactory& factory, ZEOBody& body, ZEOSoftwareConfiguration* configuration,
                                    const ZEOMathPlane& plane, const ZEOQDPolyPlanarProjectOptions& options)
      : ZEOQDPolyPlanarProjectEngine(factory, body, configuration, plane, options) {}

  // Returns 0, without a result, if all edges are too far away.
  HRESULT Run() override;

  // Valid after the run.
  ZEOQDPolyPlanarImages images;
  ZEOQDPolyPlanarRegions GetRegions() const;

 protected:
  // An edge of the result. Bar i connects the vertices i and i + 1, along the edge or against it.
  struct ResultEdge {
    ZEOEdge* edge;
    std::vector<ZEOPolyBar2D*> bars;
    std::vector<ZEOPolyVertex2D*> vertices;
    double distance = 0;    // the largest of its sources
    short orientation = 1;  // in its wire

    bool RunsAlong(std::size_t bar) const { return bars[bar]->GetStart() == vertices[bar]; }
  };

  // Adds the sources to the polygon.
  virtual HRESULT FillPolygon();
  // Turns the polygon into a planar graph with faces.
  virtual HRESULT RunOverlay(ZEOPolyPolygon2D& polygon, const ZEOPolyPolygonOverlayOptions2D& options,
                             ZEOPolyPolygonObserver2D& observer);

  ZEOPolyPolygonOverlayOptions2D MakeOverlayOptions(bool isSweep) const;
  // Runs all overlays that the options request, and counts their events.
  HRESULT Overlay(ZEOPolyPolygon2D& polygon);
  HRESULT AddVertex(ZEOPolyPolygon2D& polygon, const ZEOMathPoint& point, int source, ZEOPolyVertex2D*& vertex);
  // Adds the bars between two vertices, along the edge or, with direction -1, against it.
  HRESULT AddBars(ZEOPolyPolygon2D& polygon, int edge, int direction, ZEOPolyVertex2D* from, ZEOPolyVertex2D* to,
                  int weight);

  // Create the edges of the result from the overlaid polygon, and wires from these.
  void BuildEdges();
  void BuildWires();

  ZEOQDPolyPlanarSources _Sources;
  std::vector<ResultEdge> _Edges;
  ZEOMapOfPtrToInt _RankOfEdge;  // position in `_Edges`, from 1
  bool _OrientsWires = true;     // whether wires run like their sources
  bool _IsAnyTooFar = false;     // whether edges were left out for that reason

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
