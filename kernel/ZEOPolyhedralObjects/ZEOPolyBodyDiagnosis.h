#pragma once

#include <vector>

#include "ZEOSysTS/ZEOExport.h"

class ZEOPolyCell;

// Topological errors of a polyhedral body. Each record contains one error, since the combined bits of two could match a
// third.
class ZEO_KERNEL_API ZEOPolyBodyDiagnosis {
 public:
  // The lowest bits are the severity: 1 fatal, 2 error, 4 warning.
  enum Error : unsigned int {
    eBadVertex_OnEdge = 0x00010012,
    eBadVertex_OnVertex = 0x00020012,
    eBadVertex_EdgeOrientations = 0x00040012,
    eBadEdge_NonMatchingSurfaceVertexLine = 0x00010022,
    eBadEdge_NonMatchingGeometry = 0x00020022,
    eBadEdge_NoVertexPosition = 0x00040022,
    eBadEdge_InvalidNbVertices = 0x00080022,
    eBadEdge_InvalidSurfaceVertex = 0x00100022,
    eBadEdge_SelfIntersecting = 0x00200022,
    eBadEdge_OnVertex = 0x00400022,
    eBadEdge_OutsideBoundingBox = 0x00000122,
    eBadEdge_FaceOrientations = 0x00800022,
    eBadFace_NonManifoldSurface = 0x00010042,
    eBadFace_NonMatchingSurfaceVertexLine = 0x00020042,
    eBadFace_NonConsistentOrientation = 0x00040042,
    eBadFace_OutsideBoundingBox = 0x00000142,
    eBadFace_NonContiguousSurface = 0x00080042,
    eBadFace_BadTriangles = 0x00100042,
    eBadFace_UnreferencedVertices = 0x00200042,
    eBadFace_DuplicateTriangles = 0x00400042,
    eBadFace_WithoutBoundingEdges = 0x00800044,
    eBadBody_NonWatertight = 0x00010084,
  };

  void Append(unsigned int error, ZEOPolyCell* cell) { _records.push_back({error, cell}); }
  void AddBodyError(unsigned int error) { _bodyErrors |= error; }

  int GetNbErrors() const { return static_cast<int>(_records.size()); }
  // Counted from 1; 0 and null if out of range.
  unsigned int GetErrorAt(int i, ZEOPolyCell*& cell) const;
  // Returns the combined bits of all errors of the body as a whole.
  unsigned int GetError() const { return _bodyErrors; }

 private:
  struct Record {
    unsigned int error;
    ZEOPolyCell* cell;
  };

  std::vector<Record> _records;
  unsigned int _bodyErrors = 0;
};
