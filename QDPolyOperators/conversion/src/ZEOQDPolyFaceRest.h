#pragma once

#include <array>
#include <memory>
#include <optional>
#include <vector>

#include "WQ2CLAMP/ZEOKVXUnknown.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"

class ZEOEdge;
class ZEOFace;
class ZEOGeoPolyCurveOnSurface;
class ZEOGeoPolyFactory;
class ZEOGeoPolySurface;
class ZEOPolyFace;
class ZEOPolySurfaceVertexLine;
class ZEOQDPolyFaceExcerpt;
class ZEOQDPolyImportCustomizer;
class ZEOVertex;
struct ZEOCellUse;

// The part of a face that wasn't in a run, because the run got only an excerpt. A face that the run made of the excerpt
// continues there: it takes over the triangles that are connected with it, and the loops among them.
class ZEOQDPolyFaceRest {
 public:
  // Returns 1 and null if the polyhedral face is complete. Fails if several new faces would continue as one.
  static HRESULT Find(const ZEOQDPolyImportCustomizer& customizer, const ZEOPolyFace& polyFace,
                      std::unique_ptr<ZEOQDPolyFaceRest>& rest);

  // Returns the number of bars of the polyhedral face at which it continues.
  int GetNbEnds() const { return _NbEnds; }
  // Returns the triangles of the polyhedral face, with its vertex numbers, and those of the rest.
  ZEORef<ZEOIPolyMesh> MakeWholeMesh();

  // An edge on the border of the new face, with its curve there.
  struct LoopEdge {
    ZEOEdge* edge;
    short orientation;
    ZEOGeoPolyCurveOnSurface* curve;

    const ZEOVertex* GetStart() const;
    const ZEOVertex* GetEnd() const;
  };
  // Adds all loops to the face, which has that mesh. `edges` are the edges that were in the run; others are added.
  // Returns false if the loops don't close.
  bool AddLoops(std::vector<LoopEdge>& edges, ZEOFace& face, ZEOGeoPolySurface& surface,
                ZEOGeoPolyFactory& factory) const;

 private:
  ZEOQDPolyFaceRest(const ZEOFace& source, const ZEOQDPolyFaceExcerpt& excerpt, const ZEOIPolyMesh& mesh,
                    const ZEOIPolyMesh& ofRun);
  struct End;
  bool MatchEnds(std::vector<End> ends);
  bool FindOwnParts(const std::vector<std::array<int, 2>>& otherEnds);
  std::optional<ZEORef<ZEOPolySurfaceVertexLine>> TakeOverLine(const ZEOCellUse& use, ZEOIPolyMesh& mesh) const;
  bool TakeOverLoops(std::vector<LoopEdge>& open, ZEOFace& face, ZEOGeoPolySurface& surface,
                     ZEOGeoPolyFactory& factory) const;

  const ZEOFace& _Source;
  const ZEOQDPolyFaceExcerpt& _Excerpt;
  const ZEOIPolyMesh& _Mesh;   // of the whole source, with triangles oriented as in the run
  const ZEOIPolyMesh& _OfRun;  // the mesh of the polyhedral face
  int _NbEnds = 0;
  std::vector<unsigned char> _IsOwnPart;  // by part outside the excerpt; empty if the face takes all
  std::vector<int> _NumberOf;             // by vertex of `_Mesh`: its number in the whole new mesh, or 0
};
