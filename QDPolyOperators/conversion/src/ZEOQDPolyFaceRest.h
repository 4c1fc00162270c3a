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

// What a run did not see of a face, because it got an excerpt. A face that it made of this goes on there: it takes over
// the triangles that hang together with it, and the loops that lie among them.
class ZEOQDPolyFaceRest {
 public:
  // 1 and null when the polyhedral face is complete. Fails when several new faces would go on as one.
  static HRESULT Find(const ZEOQDPolyImportCustomizer& customizer, const ZEOPolyFace& polyFace,
                      std::unique_ptr<ZEOQDPolyFaceRest>& rest);

  // Bars of the polyhedral face at which it goes on.
  int GetNbEnds() const { return _NbEnds; }
  // The triangles of the polyhedral face, with its numbers, and those of the rest.
  ZEORef<ZEOIPolyMesh> MakeWholeMesh();

  // An edge on the border of the new face, with its curve there.
  struct LoopEdge {
    ZEOEdge* edge;
    short orientation;
    ZEOGeoPolyCurveOnSurface* curve;

    const ZEOVertex* GetStart() const;
    const ZEOVertex* GetEnd() const;
  };
  // Gives the face, which has that mesh, all loops: the edges are those that the run knows, and others are added. No
  // when they don't close.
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
  const ZEOIPolyMesh& _Mesh;   // of all of the source, its triangles turned as those of the run
  const ZEOIPolyMesh& _OfRun;  // the mesh of the polyhedral face
  int _NbEnds = 0;
  std::vector<unsigned char> _IsOwnPart;  // of the parts beyond the excerpt; empty: all are
  std::vector<int> _NumberOf;  // by vertex of the first mesh: its number in the whole new one, 0 where it isn't there
};
