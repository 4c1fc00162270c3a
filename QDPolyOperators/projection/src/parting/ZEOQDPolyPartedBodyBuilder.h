#pragma once

#include <vector>

#include "ZEOQDPolyPartedFaces.h"

class ZEOKVXJournalList;

// Rebuilds a body, with faces and edges replaced by their parts. Whatever doesn't change is shared with the old body.
class ZEOQDPolyPartedBodyBuilder {
 public:
  // The edges have to be created before. `journal` may be null. New cells are added to the working objects.
  ZEOQDPolyPartedBodyBuilder(ZEOGeoPolyFactory& factory, ZEOQDPolyPartedFaces& parted, ZEOKVXJournalList* journal,
                             ZEOQDPolyWorkingObjects& working);

  // Returns the old body if nothing changes, and null on failure.
  ZEOBody* BuildBodyWithPartingEdges(ZEOBody& body);

  // Returns the faces that replace the one at this position, from 0, among the parted faces. There are none if it is
  // kept.
  const ZEOListPtrZEOFace& GetNewFaces(int face) const { return _newFaces[face]; }

 private:
  void ReportFreeEdges(const ZEOBody& body);
  ZEORef<ZEOIPolyMesh> GetMeshWithNormals(ZEOPolySubMesh& part) const;
  ZEOFace* CreateFace(const ZEOQDPolyPartedFaces::Face& face, const ZEOQDPolyPartedFaces::Part& part);
  bool HasCutEdges(const ZEOFace& face) const;
  // Returns null if an edge has no curve on the face.
  ZEOFace* CopyFace(const ZEOFace& face);
  HRESULT AddPieces(ZEOFace& copy, ZEOLoop& loop, const ZEOFace& face, ZEOEdge& edge, short orientation);

  ZEODomain& RebuildDomain(ZEODomain& domain);
  ZEOShell& RebuildShell(ZEOShell& shell);
  ZEOLump& RebuildLump(ZEOLump& lump);

  ZEOGeoPolyFactory& _factory;
  ZEOQDPolyPartedFaces& _parted;
  ZEOKVXJournalList* _journal;
  ZEOQDPolyWorkingObjects& _working;

  std::vector<ZEOListPtrZEOFace> _newFaces;
  ZEOObjectNumbers _changedFaces;  // by face: its position + 1
};
