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

// Makes one face for an importer. Its loops follow the border of its mesh; each stretch from end to end of an edge is
// matched with the edge that runs along it. Faults go to the importer's outcome.
class ZEOQDPolyBodyFaceImporter {
 public:
  ZEOQDPolyBodyFaceImporter(ZEOQDPolyBodyPrivateImporter& importer, ZEOPolyFace& polyFace);

  // Null when there is no usable mesh.
  ZEOFace* Run();

 private:
  // An edge of the face, with its curve there, which runs as the edge's own curve does.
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

  // No when a cell has no place in the face.
  bool AddCells();
  bool AddEdge(ZEOPolyEdge& polyEdge, ZEOPolySurfaceVertexLine& polyLine);
  bool AddLoneVertex(ZEOPolyVertex& polyVertex, int meshVertex);

  // Of a face that goes on beyond what the run saw.
  bool JoinLoopsToRest(const ZEOPolyMeshBars& bars);
  std::vector<std::array<int, 3>> FindTrianglesAtEdges();
  bool BuildLoops(const ZEOPolyMeshBars& bars);
  // A stretch of the border from end to end, given by its mesh vertices.
  void AddStretch(ZEOLoop& loop, std::span<const int> stretch);
  void AddMissingEdge(ZEOLoop& loop, std::span<const int> stretch);
  ZEOVertex& GetOrMakeVertex(int meshVertex);
  void AddInnerEdges();

  // From the polyhedral face's mesh to the face's own.
  int Renumber(int vertex) const { return _NumberOf.IsEmpty() ? vertex : _NumberOf.Get(vertex); }

  ZEOQDPolyBodyPrivateImporter& _Importer;
  ZEOQDPolyBodyPrivateImporter::Outcome& _Outcome;
  ZEOGeoPolyFactory& _Factory;
  ZEOPolyFace& _PolyFace;
  ZEOIPolyMesh& _Source;                     // its mesh
  std::unique_ptr<ZEOQDPolyFaceRest> _Rest;  // null when the polyhedral face is complete

  ZEOFace* _Face = nullptr;
  ZEOGeoPolySurface* _Surface = nullptr;
  // Of the vertices of a source with gaps. Else they keep their numbers.
  ZEOPolyVertexValues<int> _NumberOf;
  ZEOQDPolyBodyPrivateImporter::MeshNumbers _Numbers;  // As far as they are to be kept.
  ZEOSmallVector<EdgeUse, 8> _EdgeUses;
  ZEOMapOfIntIntToInt _UseFrom;  // the first two mesh vertices of a use, seen from either end → its position, from 1
  ZEOMapOfIntToPtr _VertexAt;    // mesh vertex → vertex where edges end
  ZEOPolyVertexValues<char> _IsAtEdge;  // Empty unless only the triangles there are looked at.
};
