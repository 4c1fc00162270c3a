#pragma once

#include <vector>

#include "QDPolyBodyServices/ZEOQDPolyBasicToolKit.h"
#include "ZEOGeometricObjects/ZEOObjectNumbers.h"
#include "ZEOMathematics/ZEOMathPoint.h"
#include "ZEOPolyhedralInterfaces/ZEOPolyMeshPointDef.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"
#include "ZEOPolyhedralObjects/ZEOPolySubMesh.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "framework/ZEOQDPolyWorkingObjects.h"

// The faces of a body, divided by how their triangles face a viewer, and the consequences for the edges of the body.
// All numbers count from 0.
//
// First, every face is added. If it has several parts, new edges are created between them. Where such an edge ends
// inside an edge of the body, that edge is cut. `Finish` then divides the edges into pieces, and computes signs and
// sides for everything.
//
// The parting sign of a face is 1 if its outer side faces the viewer, -1 if it faces away, and 0 if the face is seen
// edge-on. The parting side of an edge is the one on which the viewer sees the shadow.
class ZEOQDPolyPartedFaces {
 public:
  struct Options {
    ZEOMathVector reference;  // direction towards the viewer, or the view point
    unsigned char conical;
    unsigned char copiesInput;  // whether no cell of the body may be part of the result
    unsigned char isForWires;   // whether the parts of faces aren't needed as faces
    unsigned char linksToInput;
  };
  static constexpr short Unset = -2, Mixed = 2;  // further signs of edges

  // A part of an edge of the body between two cuts, or the whole edge.
  struct Piece {
    int edge;
    // Points of the edge's curve, from 1 in its direction. Only known for edges of parted faces.
    int first = 1, last = 1;
    ZEOVertex *start = nullptr, *end = nullptr;  // null if it is the vertex of the edge
    short sign = Unset;                          // sign of the faces around it, or Mixed
    short side = ZEOSideUnknown;
    ZEOEdge* created = nullptr;  // the edge that replaces it; null if the old edge is kept
  };
  // An edge between two parts of a face.
  struct NewEdge {
    ZEOEdge* edge;
    ZEOFace* face;
    int nbBars;
    short side = ZEOSideUnknown;
  };
  // A section of the border of a part that follows a single piece or new edge.
  struct Stretch {
    bool isNew;
    int number;                 // of the piece or new edge
    short direction;            // 1 along the piece or edge, -1 against it
    std::vector<int> vertices;  // vertices of the mesh along the border
  };
  // A vertex of the body that lies alone inside a face.
  struct LoneVertex {
    ZEOVertex* vertex;
    ZEOPolyMeshPointDef place;
  };
  struct Part {
    short sign;
    std::vector<std::vector<int>> borders;  // vertices of the mesh; only until `Finish`
    std::vector<std::vector<Stretch>> loops = {};
    // Not set for wires:
    ZEORef<ZEOPolySubMesh> mesh = ZEORef<ZEOPolySubMesh>();
    std::vector<Stretch> inside = {};  // pieces that lie inside the part, in their own direction
    std::vector<LoneVertex> loneVertices = {};
  };
  struct Face {
    ZEOFace* face;
    short orientation;  // 1 if its own normal points out of the matter
    short onSurface;
    short value;              // how its mesh faces the viewer, if it has a single part
    std::vector<Part> parts;  // empty if there is only one
    short GetSign() const { return static_cast<short>(value * onSurface * orientation); }
  };

  // New cells are added to the working objects.
  ZEOQDPolyPartedFaces(ZEOGeoPolyFactory& factory, const ZEOQDPolyBasicToolKit& toolKit, const ZEOBody& body,
                       const Options& options, ZEOQDPolyWorkingObjects& working);

  HRESULT PartitionFace(ZEOFace& face, short orientation);
  // Returns E_FAIL if the parts around a new edge contradict each other.
  HRESULT Finish();

  const std::vector<Face>& GetFaces() const { return _faces; }
  const std::vector<NewEdge>& GetNewEdges() const { return _newEdges; }

  int GetNbEdges() const { return _edges.Size(); }
  ZEOEdge& GetEdge(int edge) const { return static_cast<ZEOEdge&>(*_edges[edge + 1]); }
  int GetNumber(const ZEOCell& edge) const { return _numberOf.Get(edge) - 1; }
  bool IsCut(int edge) const { return _firstPieces[edge + 1] - _firstPieces[edge] > 1; }
  // Returns whether the edge has only one face.
  bool IsFree(int edge) const { return _nbFacesAt[edge] == 1; }
  const std::vector<Piece>& GetPieces() const { return _pieces; }
  int GetFirstPiece(int edge) const { return _firstPieces[edge]; }  // its pieces end where those of the next edge begin
  ZEOEdge& GetEdgeInResult(const Piece& piece) const { return piece.created ? *piece.created : GetEdge(piece.edge); }
  ZEOEdge& GetEdgeInResult(const Stretch& stretch) const {
    return stretch.isNew ? *_newEdges[stretch.number].edge : GetEdgeInResult(_pieces[stretch.number]);
  }

  // Creates an edge for the piece. It ends at copies of the body's vertices if these may not be part of the result.
  ZEOEdge& CreateEdge(const Piece& piece);
  // Creates edges for the pieces of edges that were cut and, with `copiesFreeEdges`, of free edges.
  void CreateEdges(bool copiesFreeEdges);
  // Returns the cell of the body from which a new cell comes, or null for any other cell.
  ZEOCell* GetSource(const ZEOCell& cell) const { return static_cast<ZEOCell*>(_sourceOf.Get(&cell)); }

 private:
  // A bar of the mesh that lies on an edge of the body or on a new edge.
  struct Bar {
    bool isNew;
    int edge;
    int rank;         // counted from 1 along the edge
    short direction;  // 1 if the border has the direction of the edge
  };
  // A vertex of the body, or a position inside an edge.
  struct Place {
    ZEOVertex* vertex;
    int edge = 0, rank = 0;
  };
  // The border of a face with several parts, and the new edges inside it.
  struct Border {
    int face;
    std::vector<Bar> bars;
    ZEOMapOfIntIntToInt barFrom;  // by both mesh vertices, in the direction of the border: position in `bars`
    std::vector<Place> places;
    ZEOMapOfIntToInt placeAt;      // by mesh vertex: position in `places`
    ZEOMapOfIntToInt nbChainEnds;  // by mesh vertex: how often lines between parts begin or end there
    // An edge that lies inside the face. Where parts meet along it, it is used in place of a new edge.
    struct InnerEdge {
      int edge;
      std::vector<int> vertices;  // of the mesh
    };
    std::vector<InnerEdge> innerEdges;
    std::vector<Bar> innerBars;
    ZEOMapOfIntIntToInt innerBarFrom;  // by both mesh vertices, in either direction: position in `innerBars`
    std::vector<LoneVertex> loneVertices;
  };

  short GetValueOfWhole(const ZEOPolyMeshView& mesh) const;
  void BuildFaceBorderMaps(Border& border);
  void AddPlaces(Border& border, const ZEOEdge& edge, int number, const std::vector<int>& line);
  void AddInnerEdge(Border& border, const ZEOEdge& edge, short orientation);
  static void AddLoneVertices(Border& border, const ZEOFace& face, const ZEODomain& domain);
  std::vector<ZEORawCollint> DivideAtInnerCells(const Border& border, const ZEORawCollint& chain) const;
  void AddBar(Border& border, int from, int to, const Bar& bar) const;
  void CreateSplitEdges(Border& border, const ZEORawCollint& chain);
  void AddNewEdge(Border& border, const std::vector<int>& vertices);
  ZEOVertex& GetVertexAt(Border& border, int meshVertex);
  ZEOVertex& CreateVertex(const ZEOMathPoint& position, ZEOCell& source, ZEOGeometry* place);
  ZEOVertex& GetCopy(ZEOVertex& vertex);

  void CutEdges();
  void AssignInnerEdges(const Border& border, Face& face) const;
  static void AssignLoneVertices(const Border& border, Face& face);
  HRESULT ProcessSubMeshBorder(Border& border, Part& part, short value);
  HRESULT SignStretch(const Stretch& stretch, short sign, short value);
  int FindPiece(int edge, int rank) const;
  static void Sign(Piece& piece, short sign, short side);

  ZEOGeoPolyFactory& _factory;
  const ZEOQDPolyBasicToolKit& _toolKit;
  const Options _options;
  ZEOQDPolyWorkingObjects& _working;

  ZEOListPtrZEOCell _edges;
  ZEOObjectNumbers _numberOf;   // by edge: its number + 1
  std::vector<int> _nbFacesAt;  // by edge: how often borders of faces use it
  std::vector<int> _nbPoints;   // by edge: only known for edges of parted faces
  std::vector<Face> _faces;
  std::vector<Border> _borders;
  std::vector<NewEdge> _newEdges;

  struct Cut {
    int edge, rank;
    ZEOVertex* vertex;
  };
  std::vector<Cut> _cuts;
  ZEOMapOfIntIntToPtr _cutAt;  // by edge and rank: the vertex
  std::vector<Piece> _pieces;
  std::vector<int> _firstPieces;  // with one more entry at the end

  ZEOMapOfPtrToPtr _copyOf;  // by vertex of the body: its copy
  ZEOMapOfPtrToPtr _sourceOf;
};

// Returns the vertices of the face's mesh along the edge, which belongs to a loop with this orientation. There are none
// if the edge has no curve on the mesh.
std::vector<int> ZEOQDPolyGetMeshVerticesOnFace(const ZEOEdge& edge, const ZEOFace& face, short orientation);
