#pragma once

#include <vector>

#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOMapOfPtrToPtr;

// What one edge or vertex of a body or domain bounds there. Built for all of them in one pass.
class ZEO_OPERATORS_API ZEOQDPolyBodyCellNeighborhood {
 public:
  virtual ~ZEOQDPolyBodyCellNeighborhood() = default;

  // The cell is free, so that it stands for itself in journals and reports.
  virtual unsigned char IsCandidateForReporting() const = 0;
  // The cells that tell where a problem at this one is: itself or what it bounds.
  virtual void GetParentsForReporting(ZEOListPtrZEOGeometry& parents) const = 0;
  virtual ZEOCell* GetCell() const = 0;
  virtual int GetValence() const = 0;
  // With the side of each use of an edge, or the end of the edge at which a vertex stands (1 start, -1 end).
  virtual void GetBoundedCells(ZEOListPtrZEOCell& cells, ZEORawCollint* orientations) const = 0;

  // The volume in whose matter the cell lies, as part of a wire or alone; null for all others.
  ZEOVolume* GetVolumeWithFullCell() const { return _VolumeWithFullCell; }
  void SetVolumeWithFullCell(ZEOVolume* volume) { _VolumeWithFullCell = volume; }

  // Lists the cells of all domains of a body or domain, the shells of its volumes included, each with its orientation
  // there, and makes the neighbourhoods of all vertices and edges. They belong to the caller, who gives them back with
  // RemoveBodyCellNeigborhoods. The maps, which may be null, lead from a cell to its neighbourhood.
  // E_FAIL and nothing for a topology without domains.
  static HRESULT BuildBodyCellNeighborhoods(ZEOTopology& topology, ZEOListPtrZEOCell& cells,
                                            ZEORawCollint& orientations, ZEORawCollPV& vertexNeighborhoods,
                                            ZEORawCollPV& edgeNeighborhoods, ZEOMapOfPtrToPtr* vertexMap = nullptr,
                                            ZEOMapOfPtrToPtr* edgeMap = nullptr);
  static HRESULT BuildBodyCellNeighborhoods(ZEOTopology& topology, ZEOListPtrZEOCell& cells,
                                            ZEORawCollPV& vertexNeighborhoods, ZEORawCollPV& edgeNeighborhoods,
                                            ZEOMapOfPtrToPtr* vertexMap = nullptr, ZEOMapOfPtrToPtr* edgeMap = nullptr);
  static void RemoveBodyCellNeigborhoods(ZEORawCollPV& neighborhoods, ZEOMapOfPtrToPtr* map = nullptr);

  // An edge where more than two sides of faces meet: a face that holds the edge inside counts twice.
  struct NonManifoldEdge {
    struct Side {
      ZEOFace* face;
      ZEODomain* shell;
      int relativeOrientation;  // 1 when the border of the oriented face runs through the edge in its sense, else -1
    };
    ZEOEdge* edge;
    std::vector<Side> sides;
  };
  static HRESULT RetrieveNonManifoldEdgesInTopo(ZEOTopology& topology, std::vector<NonManifoldEdge>& edges);

 private:
  ZEOVolume* _VolumeWithFullCell = nullptr;
};

class ZEO_OPERATORS_API ZEOQDPolyBodyEdgeNeighborhood : public ZEOQDPolyBodyCellNeighborhood {
 public:
  // With room for the two faces of most edges.
  explicit ZEOQDPolyBodyEdgeNeighborhood(ZEOEdge& edge) : _Edge(edge) { _Uses.reserve(2); }

  // One entry for each use of the edge by a loop. Side: 1 or -1 as the loop runs through the edge, 0 when the edge lies
  // inside the face. Orientation: that of the face in its shell.
  void AddBoundedShellFace(ZEOFace& face, short side, ZEODomain& shell, short orientation);
  // The faces, with parallel lists where asked for.
  ZEOListPtrZEOFace GetBoundedFaces(ZEORawCollint* sides = nullptr, ZEOListPtrZEODomain* shells = nullptr,
                                    ZEORawCollint* orientations = nullptr) const;
  ZEOEdge* GetEdge() const { return &_Edge; }

  unsigned char IsCandidateForReporting() const override { return _Uses.size() < 2; }
  void GetParentsForReporting(ZEOListPtrZEOGeometry& parents) const override;
  ZEOCell* GetCell() const override;
  int GetValence() const override { return static_cast<int>(_Uses.size()); }
  void GetBoundedCells(ZEOListPtrZEOCell& cells, ZEORawCollint* orientations) const override;

 private:
  struct Use {
    ZEOFace* face;
    ZEODomain* shell;
    short side;
    short orientation;
  };

  ZEOEdge& _Edge;
  std::vector<Use> _Uses;
};

class ZEO_OPERATORS_API ZEOQDPolyBodyVertexNeighborhood : public ZEOQDPolyBodyCellNeighborhood {
 public:
  // With room for four edges between four faces.
  explicit ZEOQDPolyBodyVertexNeighborhood(ZEOVertex& vertex) : _Vertex(vertex) { _Uses.reserve(8); }

  // An end of an edge here, as part of a face or, with null, of a wire.
  void AddBoundedEdge(ZEOEdge& edge, ZEOFace* face) { _Uses.push_back({&edge, face}); }
  // The vertex lies isolated in the face.
  void AddVertexInFace(ZEOFace& face) { _Uses.push_back({nullptr, &face}); }
  // The edges, and in parallel the face in which each was met. Null for what a use lacks.
  ZEOListPtrZEOEdge GetBoundedEdgesInContext(ZEOListPtrZEOFace& faces) const;
  ZEOVertex* GetVertex() const { return &_Vertex; }

  unsigned char IsCandidateForReporting() const override;
  void GetParentsForReporting(ZEOListPtrZEOGeometry& parents) const override;
  ZEOCell* GetCell() const override;
  int GetValence() const override;
  // An edge of faces comes once; a face in which the vertex lies isolated gives null.
  void GetBoundedCells(ZEOListPtrZEOCell& cells, ZEORawCollint* orientations) const override;

 private:
  struct Use {
    ZEOEdge* edge;  // null for an isolated vertex
    ZEOFace* face;  // null on a wire
  };

  ZEOVertex& _Vertex;
  std::vector<Use> _Uses;
};
