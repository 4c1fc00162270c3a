#pragma once

#include <array>
#include <memory>
#include <span>
#include <vector>

#include "WQ2CLAMP/ZEOSmallVector.h"
#include "ZEOPolyhedralInterfaces/ZEOPolyVertexValues.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"
#include "ZEOQDPolyFaceRest.h"
#include "conversion/ZEOQDPolyBodyPrivateImporter.h"

class ZEOGeoPolyCurveOnSurface;
class ZEOGeoPolySurface;
class ZEOLoop;
class ZEOPolyMeshBars;
class ZEOPolySurfaceVertex;
class ZEOPolySurfaceVertexLine;

// Creates one face for an importer. Its loops follow the border of its mesh. Each stretch of the border between ends of
// edges is matched with the edge that runs along it. Errors are added to the importer's outcome.
class ZEOQDPolyBodyFaceImporter {
 public:
  ZEOQDPolyBodyFaceImporter(ZEOQDPolyBodyPrivateImporter& importer, ZEOPolyFace& polyFace);

  // Returns null if there is no usable mesh.
  ZEOFace* Run();

 private:
  // An edge of the face, with its curve there, which has the direction of the edge's own curve.
  struct EdgeUse {
    ZEOPolyEdge* polyEdge;
    ZEOEdge* edge;
    ZEOGeoPolyCurveOnSurface* curve;
    short edgeVsCurve;
    bool isInLoop;
  };

  bool CreateSurface();
  bool IsManifold(const ZEOPolyMeshBars& bars);
  void KeepNumbers();
  ZEOSurface* GetReferenceSurface(const ZEOIPolyMesh& mesh, short& orientation) const;

  // Returns false if a cell doesn't fit into the face.
  bool AddCells();
  bool AddEdge(ZEOPolyEdge& polyEdge, ZEOPolySurfaceVertexLine& polyLine);
  bool AddLoneVertex(ZEOPolyVertex& polyVertex, int meshVertex);

  // For a face that continues outside the part that was in the run.
  bool JoinLoopsToRest(const ZEOPolyMeshBars& bars);
  std::vector<std::array<int, 3>> FindTrianglesAtEdges();
  bool BuildLoops(const ZEOPolyMeshBars& bars);
  // Adds a stretch of the border between two ends of edges, given by its mesh vertices.
  void AddStretch(ZEOLoop& loop, std::span<const int> stretch);
  void AddMissingEdge(ZEOLoop& loop, std::span<const int> stretch);
  ZEOVertex& GetOrMakeVertex(int meshVertex);
  void AddInnerEdges();

  // Converts a vertex number of the polyhedral face's mesh to one of the new face's mesh.
  int Renumber(int vertex) const { return _NumberOf.IsEmpty() ? vertex : _NumberOf.Get(vertex); }

  ZEOQDPolyBodyPrivateImporter& _Importer;
  ZEOQDPolyBodyPrivateImporter::Outcome& _Outcome;
  ZEOGeoPolyFactory& _Factory;
  ZEOPolyFace& _PolyFace;
  ZEOIPolyMesh& _Source;                     // its mesh
  std::unique_ptr<ZEOQDPolyFaceRest> _Rest;  // null if the polyhedral face is complete

  ZEOFace* _Face = nullptr;
  ZEOGeoPolySurface* _Surface = nullptr;
  // New numbers of the vertices, if those of the source have gaps. Otherwise they keep their numbers.
  ZEOPolyVertexValues<int> _NumberOf;
  ZEOQDPolyBodyPrivateImporter::MeshNumbers _Numbers;  // as far as they are to be kept
  ZEOSmallVector<EdgeUse, 8> _EdgeUses;
  ZEOMapOfIntIntToInt _UseFrom;  // the first two mesh vertices of a use, seen from either end → its position, from 1
  ZEOMapOfIntToPtr _VertexAt;    // mesh vertex → vertex where edges end
  ZEOPolyVertexValues<char> _IsAtEdge;  // empty unless only the triangles there are examined
};
