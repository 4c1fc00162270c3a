#pragma once

#include <vector>

#include "ZEOQDPolyPartedFaces.h"

class ZEOKVXJournalList;

// Makes a body anew with the parts of its faces in their place, and the pieces of its edges in theirs. What nothing
// changed is shared with the old body.
class ZEOQDPolyPartedBodyBuilder {
 public:
  // The edges have been created. The journal may be null. New cells go to the working objects.
  ZEOQDPolyPartedBodyBuilder(ZEOGeoPolyFactory& factory, ZEOQDPolyPartedFaces& parted, ZEOKVXJournalList* journal,
                             ZEOQDPolyWorkingObjects& working);

  // The old body when nothing changes, null on failure.
  ZEOBody* BuildBodyWithPartingEdges(ZEOBody& body);

  // In place of a face, by its position among the parted faces from 0: none when it stays.
  const ZEOListPtrZEOFace& GetNewFaces(int face) const { return _newFaces[face]; }

 private:
  void ReportFreeEdges(const ZEOBody& body);
  ZEORef<ZEOIPolyMesh> GetMeshWithNormals(ZEOPolySubMesh& part) const;
  ZEOFace* CreateFace(const ZEOQDPolyPartedFaces::Face& face, const ZEOQDPolyPartedFaces::Part& part);
  bool HasCutEdges(const ZEOFace& face) const;
  // Null when an edge has no curve on the face.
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
  ZEOObjectNumbers _changedFaces;  // Face → position + 1.
};
