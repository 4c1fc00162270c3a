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

// The faces of a body, parted by how their triangles face a viewer, and what that makes of the body's edges. All
// numbers count from 0.
//
// First every face is added. Those with several parts get new edges between these; where such an edge ends inside an
// edge of the body, that one is cut. Finish then cuts the edges into pieces, and gives signs and sides to all.
//
// A parting sign is 1 for a face that looks towards the viewer with the side away from the matter, -1 for one that
// looks away from him, 0 for one that he sees edgewise. The parting side of an edge is where he sees the shadow beside
// it.
class ZEOQDPolyPartedFaces {
 public:
  struct Options {
    ZEOMathVector reference;  // The direction towards the viewer, or his place.
    unsigned char conical;
    unsigned char copiesInput;  // No cell of the body goes into the result.
    unsigned char isForWires;   // Nobody needs the parts of faces as faces.
    unsigned char linksToInput;
  };
  static constexpr short Unset = -2, Mixed = 2;  // Signs of edges, beside those of faces.

  // An edge of the body between two cuts, or all of it.
  struct Piece {
    int edge;
    int first = 1, last = 1;  // Points of the edge's curve, from 1 in its direction. Only known beside parted faces.
    ZEOVertex *start = nullptr, *end = nullptr;  // Null where the edge has its own.
    short sign = Unset;                          // That of the faces around it, or Mixed.
    short side = ZEOSideUnknown;
    ZEOEdge* created = nullptr;  // The edge that takes its place; null where the old one stays.
  };
  // Between two parts of a face.
  struct NewEdge {
    ZEOEdge* edge;
    ZEOFace* face;
    int nbBars;
    short side = ZEOSideUnknown;
  };
  // Where the border of a part follows a piece or a new edge.
  struct Stretch {
    bool isNew;
    int number;                 // Of the piece or new edge.
    short direction;            // 1 along it.
    std::vector<int> vertices;  // Of the mesh, along the border.
  };
  // Of the body, alone inside a face.
  struct LoneVertex {
    ZEOVertex* vertex;
    ZEOPolyMeshPointDef place;
  };
  struct Part {
    short sign;
    std::vector<std::vector<int>> borders;  // vertices of the mesh, until Finish
    std::vector<std::vector<Stretch>> loops = {};
    // Not for wires:
    ZEORef<ZEOPolySubMesh> mesh = ZEORef<ZEOPolySubMesh>();
    std::vector<Stretch> inside = {};  // pieces that lie in it, along themselves
    std::vector<LoneVertex> loneVertices = {};
  };
  struct Face {
    ZEOFace* face;
    short orientation;  // 1 when its own normal points out of the matter.
    short onSurface;
    short value;              // How its mesh faces the viewer, when it has one part.
    std::vector<Part> parts;  // Empty when there is but one.
    short GetSign() const { return static_cast<short>(value * onSurface * orientation); }
  };

  // New cells go to the working objects.
  ZEOQDPolyPartedFaces(ZEOGeoPolyFactory& factory, const ZEOQDPolyBasicToolKit& toolKit, const ZEOBody& body,
                       const Options& options, ZEOQDPolyWorkingObjects& working);

  HRESULT PartitionFace(ZEOFace& face, short orientation);
  // E_FAIL when the parts around a new edge contradict each other.
  HRESULT Finish();

  const std::vector<Face>& GetFaces() const { return _faces; }
  const std::vector<NewEdge>& GetNewEdges() const { return _newEdges; }

  int GetNbEdges() const { return _edges.Size(); }
  ZEOEdge& GetEdge(int edge) const { return static_cast<ZEOEdge&>(*_edges[edge + 1]); }
  int GetNumber(const ZEOCell& edge) const { return _numberOf.Get(edge) - 1; }
  bool IsCut(int edge) const { return _firstPieces[edge + 1] - _firstPieces[edge] > 1; }
  // It has a single face.
  bool IsFree(int edge) const { return _nbFacesAt[edge] == 1; }
  const std::vector<Piece>& GetPieces() const { return _pieces; }
  int GetFirstPiece(int edge) const { return _firstPieces[edge]; }  // Its pieces end at that of the next edge.
  ZEOEdge& GetEdgeInResult(const Piece& piece) const { return piece.created ? *piece.created : GetEdge(piece.edge); }
  ZEOEdge& GetEdgeInResult(const Stretch& stretch) const {
    return stretch.isNew ? *_newEdges[stretch.number].edge : GetEdgeInResult(_pieces[stretch.number]);
  }

  // An edge for the piece, between copies of the body's vertices when these may not go into the result.
  ZEOEdge& CreateEdge(const Piece& piece);
  // Gives edges to the pieces of those that were cut, and to free ones when these have to be copied.
  void CreateEdges(bool copiesFreeEdges);
  // The cell of the body that a new cell comes from; null for any other cell.
  ZEOCell* GetSource(const ZEOCell& cell) const { return static_cast<ZEOCell*>(_sourceOf.Get(&cell)); }

 private:
  // A bar of a mesh on an edge of the body or on a new edge.
  struct Bar {
    bool isNew;
    int edge;
    int rank;         // Counted from 1 along the edge.
    short direction;  // 1 when the border runs along the edge.
  };
  // A vertex of the body, or a place inside an edge.
  struct Place {
    ZEOVertex* vertex;
    int edge = 0, rank = 0;
  };
  // The border of a face with several parts, with the new edges inside.
  struct Border {
    int face;
    std::vector<Bar> bars;
    ZEOMapOfIntIntToInt barFrom;  // Both mesh vertices, in the sense of the border → position in bars.
    std::vector<Place> places;
    ZEOMapOfIntToInt placeAt;      // Mesh vertex → position in places.
    ZEOMapOfIntToInt nbChainEnds;  // Mesh vertex → how often lines between parts begin or end there.
    // Edges that lie in the face. Where parts meet along one, it takes the place of a new edge.
    struct InnerEdge {
      int edge;
      std::vector<int> vertices;  // of the mesh
    };
    std::vector<InnerEdge> innerEdges;
    std::vector<Bar> innerBars;
    ZEOMapOfIntIntToInt innerBarFrom;  // Both mesh vertices, in either sense → position in innerBars.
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
  void PutInnerEdges(const Border& border, Face& face) const;
  static void PutLoneVertices(const Border& border, Face& face);
  HRESULT ProcessSubMeshBorder(Border& border, Part& part, short value);
  HRESULT SignStretch(const Stretch& stretch, short sign, short value);
  int FindPiece(int edge, int rank) const;
  static void Sign(Piece& piece, short sign, short side);

  ZEOGeoPolyFactory& _factory;
  const ZEOQDPolyBasicToolKit& _toolKit;
  const Options _options;
  ZEOQDPolyWorkingObjects& _working;

  ZEOListPtrZEOCell _edges;
  ZEOObjectNumbers _numberOf;   // Edge → number + 1.
  std::vector<int> _nbFacesAt;  // Of each edge, as often as borders pass it.
  std::vector<int> _nbPoints;   // Of each edge beside a parted face.
  std::vector<Face> _faces;
  std::vector<Border> _borders;
  std::vector<NewEdge> _newEdges;

  struct Cut {
    int edge, rank;
    ZEOVertex* vertex;
  };
  std::vector<Cut> _cuts;
  ZEOMapOfIntIntToPtr _cutAt;  // Edge and rank → vertex.
  std::vector<Piece> _pieces;
  std::vector<int> _firstPieces;  // One more at the end.

  ZEOMapOfPtrToPtr _copyOf;  // Vertex of the body → its copy.
  ZEOMapOfPtrToPtr _sourceOf;
};

// The vertices of the face's mesh along the edge, which lies in a loop with that orientation. None when the edge has no
// curve on the mesh.
std::vector<int> ZEOQDPolyGetMeshVerticesOnFace(const ZEOEdge& edge, const ZEOFace& face, short orientation);
