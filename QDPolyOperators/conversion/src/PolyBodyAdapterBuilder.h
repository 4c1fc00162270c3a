#pragma once

#include <unordered_map>
#include <vector>

#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOQDModelInterfaces/ZEOTopologyUses.h"
#include "ZEOQDPolyNonManifoldEdgeData.h"
#include "conversion/ZEOQDPolyBodyPrivateAdapter.h"

class ZEOGeoPolySurface;
class ZEOIPolyCurve;
class ZEOIPolyPoint;
class ZEOLoop;
class ZEOPolyLine;
class ZEOPolySurfaceVertexLine;
class ZEOQDPolyFaceExcerpt;

// Builds the image of a body, from single vertices up to volumes. A cell gets one image, unless free domains share it.
class PolyBodyAdapterBuilder {
 public:
  using Adapter = ZEOQDPolyBodyPrivateAdapter;

  PolyBodyAdapterBuilder(const Adapter::Options& options, const ZEOQDPolyCanonicalToolKit& toolKit,
                         Adapter::Cells& cells, ZEOPolyBody& body)
      : _Options(options), _ToolKit(toolKit), _Cells(cells), _Body(body) {}

  HRESULT Run(const Adapter::Domains& domains, ZEOTopology& source);

 private:
  // A face and its image while its border is being built.
  struct Face {
    ZEOFace& source;
    const ZEODomain& shell;
    ZEOPolyFace* image;
    ZEORef<ZEOIPolyMesh> mesh;
    ZEOMapOfIntToInt numbers;             // from the source's mesh to its copy; empty if there is none
    const ZEOQDPolyFaceExcerpt* excerpt;  // null if the image shows the whole face
  };

  void RetrieveNonManifoldEdges(ZEOTopology& source);
  Adapter::Domains SeparateDomains(const ZEOBody* body, const Adapter::Domains& domains);
  void FindTornEdges(const ZEOListPtrZEODomain& shells);
  HRESULT CreateDomainsApart();

  // If `volume` isn't null, the cells lie in its matter and are added to its image.
  HRESULT CreatePolyVerticesInSpace(const ZEOListPtrZEODomain& domains, ZEOPolyVolume* volume);
  HRESULT CreatePolyEdgesFromWires(const ZEOListPtrZEODomain& wires, ZEOPolyVolume* volume);
  HRESULT CreatePolyEdge(ZEOEdge& edge, short inWire, ZEOPolyVolume* volume);
  ZEORef<ZEOPolyLine> MakePolyLine(const ZEOIPolyCurve& curve, bool forward) const;

  std::vector<ZEOOriented<ZEOFace>> GetFaces(const ZEODomain& shell) const;
  // `meshOrientation` is that of the triangles relative to the oriented normals.
  HRESULT CreatePolyFacesFromShells(const ZEOListPtrZEODomain& shells, short meshOrientation);
  HRESULT CreatePolyFace(ZEOFace& source, const ZEODomain& shell, short inShell, short meshOrientation);
  // Shows the triangles of the source, or copies them if the image needs its own mesh.
  ZEORef<ZEOIPolyMesh> MakeMesh(const ZEOGeoPolySurface& surface, bool turned, ZEOMapOfIntToInt& numbers) const;
  void TransferSupport(const ZEOGeoPolySurface& from, bool turned, ZEOIPolyMesh& to) const;
  HRESULT AddLoop(const Face& face, const ZEOLoop& loop, bool isInside);
  HRESULT AddEdge(const Face& face, ZEOEdge& edge, short inLoop, bool isInside);
  short GetSenseOfImages(const ZEOEdge& edge, short inFirst) const;
  ZEORef<ZEOPolySurfaceVertexLine> MakeVertexLine(const Face& face, const ZEOGeometry& curve, bool forward) const;
  HRESULT AddIsolatedVertex(const Face& face, const ZEODomain& domain);
  HRESULT AddEndsOfExcerpt(const Face& face);

  HRESULT CreatePolyVolumes(const ZEOListPtrZEOVolume& volumes);
  HRESULT AddShell(ZEOPolyVolume* volume, const ZEODomain& shell, short side);

  ZEOPolyVertex* GetOrMakeVertex(ZEOVertex* vertex, ZEOIPolyPoint* point = nullptr);
  ZEOPolyEdge* MakeEdge(ZEOEdge& edge, short sense, ZEOIPolyCurve* curve);

  bool TransfersCanonicity() const { return _Options.transferCanonicity && !_Options.position; }
  bool CopiesMeshes() const { return _Options.duplicateMeshes || _Options.position; }
  HRESULT Refuse(const char* call, const ZEOCell& cell) const;

  const Adapter::Options& _Options;
  const ZEOQDPolyCanonicalToolKit& _ToolKit;
  Adapter::Cells& _Cells;
  ZEOPolyBody& _Body;
  ZEOMapOfPtrToInt _OrientationsInWires;  // edge → its orientation in the first wire that has it
  std::unordered_map<const ZEOEdge*, ZEOQDPolyNonManifoldEdgeData> _NonManifoldEdges;
  ZEOListPtrZEODomain _DomainsApart;  // domains that share cells with others, or touch them
  ZEOObjectNumbers _RankOfFormer;     // like `rankOf`, for cells from before the current domain
  ZEOSetOfPtr _TornEdges;             // of the current shells
};
