#pragma once

#include <vector>

#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOMapOfPtrToPtr;

// The cells of a body or domain that are bounded by one edge or vertex. Built for all edges and vertices in one pass.
class ZEO_OPERATORS_API ZEOQDPolyBodyCellNeighborhood {
 public:
  virtual ~ZEOQDPolyBodyCellNeighborhood() = default;

  // Returns whether the cell is free. Then journals and reports name the cell itself.
  virtual unsigned char IsCandidateForReporting() const = 0;
  // Gets the cells that show where a problem at this cell is: the cell itself, or what it bounds.
  virtual void GetParentsForReporting(ZEOListPtrZEOGeometry& parents) const = 0;
  virtual ZEOCell* GetCell() const = 0;
  virtual int GetValence() const = 0;
  // `orientations` receives the side for each use of an edge, and for a vertex the end of each edge at which it is (1
  // start, -1 end).
  virtual void GetBoundedCells(ZEOListPtrZEOCell& cells, ZEORawCollint* orientations) const = 0;

  // Returns the volume in whose matter the cell lies, alone or as part of a wire. Returns null for all other cells.
  ZEOVolume* GetVolumeWithFullCell() const { return _VolumeWithFullCell; }
  void SetVolumeWithFullCell(ZEOVolume* volume) { _VolumeWithFullCell = volume; }

  // Lists the cells of all domains of a body or domain, including the shells of its volumes, with their orientations
  // there, and creates the neighbourhoods of all vertices and edges. The caller owns these, and removes them with
  // `RemoveBodyCellNeigborhoods`. The maps, which may be null, lead from a cell to its neighbourhood. Returns E_FAIL if
  // there are no domains.
  static HRESULT BuildBodyCellNeighborhoods(ZEOTopology& topology, ZEOListPtrZEOCell& cells,
                                            ZEORawCollint& orientations, ZEORawCollPV& vertexNeighborhoods,
                                            ZEORawCollPV& edgeNeighborhoods, ZEOMapOfPtrToPtr* vertexMap = nullptr,
                                            ZEOMapOfPtrToPtr* edgeMap = nullptr);
  static HRESULT BuildBodyCellNeighborhoods(ZEOTopology& topology, ZEOListPtrZEOCell& cells,
                                            ZEORawCollPV& vertexNeighborhoods, ZEORawCollPV& edgeNeighborhoods,
                                            ZEOMapOfPtrToPtr* vertexMap = nullptr, ZEOMapOfPtrToPtr* edgeMap = nullptr);
  static void RemoveBodyCellNeigborhoods(ZEORawCollPV& neighborhoods, ZEOMapOfPtrToPtr* map = nullptr);

  // An edge where more than two sides of faces meet. A face that has the edge in its inside counts twice.
  struct NonManifoldEdge {
    struct Side {
      ZEOFace* face;
      ZEODomain* shell;
      int relativeOrientation;  // 1 if the border of the oriented face runs in the direction of the edge, otherwise -1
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
  // Reserves memory for two faces, as most edges have.
  explicit ZEOQDPolyBodyEdgeNeighborhood(ZEOEdge& edge) : _Edge(edge) { _Uses.reserve(2); }

  // Adds one use of the edge by a loop. `side` is 1 or -1 as the loop runs along or against the edge, and 0 if the edge
  // lies inside the face. `orientation` is that of the face in its shell.
  void AddBoundedShellFace(ZEOFace& face, short side, ZEODomain& shell, short orientation);
  // Returns the faces, and fills the parallel lists that aren't null.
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
  // Reserves memory for four edges between four faces.
  explicit ZEOQDPolyBodyVertexNeighborhood(ZEOVertex& vertex) : _Vertex(vertex) { _Uses.reserve(8); }

  // Adds an end of an edge, as part of a face, or of a wire if `face` is null.
  void AddBoundedEdge(ZEOEdge& edge, ZEOFace* face) { _Uses.push_back({&edge, face}); }
  // Adds a face in which the vertex lies isolated.
  void AddVertexInFace(ZEOFace& face) { _Uses.push_back({nullptr, &face}); }
  // Returns the edges, and the face of each in a parallel list. Either is null if the use has none.
  ZEOListPtrZEOEdge GetBoundedEdgesInContext(ZEOListPtrZEOFace& faces) const;
  ZEOVertex* GetVertex() const { return &_Vertex; }

  unsigned char IsCandidateForReporting() const override;
  void GetParentsForReporting(ZEOListPtrZEOGeometry& parents) const override;
  ZEOCell* GetCell() const override;
  int GetValence() const override;
  // An edge of faces is listed once. A face in which the vertex lies isolated adds null.
  void GetBoundedCells(ZEOListPtrZEOCell& cells, ZEORawCollint* orientations) const override;

 private:
  struct Use {
    ZEOEdge* edge;  // null for an isolated vertex
    ZEOFace* face;  // null on a wire
  };

  ZEOVertex& _Vertex;
  std::vector<Use> _Uses;
};
