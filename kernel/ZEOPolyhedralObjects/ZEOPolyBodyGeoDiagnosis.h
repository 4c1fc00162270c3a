#pragma once

#include <vector>

#include "ZEOSysTS/ZEOExport.h"

class ZEOPolyCell;

// Geometric errors of a polyhedral body. Each record contains one error, of one cell or between two.
class ZEO_KERNEL_API ZEOPolyBodyGeoDiagnosis {
 public:
  // The lowest bits are the severity: 1 fatal, 2 error, 4 warning.
  enum Error : unsigned int {
    eBadVertex_OutsideModelSize = 0x00010014,
    eBadEdge_DegenerateBars = 0x00010022,
    eBadEdge_TooSmallBars = 0x00020024,
    eBadEdge_SelfIntersecting = 0x00040022,
    eBadEdge_SelfContact = 0x00080024,
    eBadEdge_OutsideModelSize = 0x00100024,
    eBadFace_DegenerateTriangles = 0x00010042,
    eBadFace_NeedlesAndCaps = 0x00020044,
    eBadFace_SelfIntersecting = 0x00040042,
    eBadFace_SelfContact = 0x00080044,
    eBadFace_NonMatchingVertexNormals = 0x00100042,
    eBadFace_OutsideModelSize = 0x00200044,
    eBadVertexVertexContact = 0x00400104,
    eBadVertexEdgeContact = 0x00800104,
    eBadVertexFaceContact = 0x01000104,
    eBadEdgeEdgeIntersection = 0x00010102,
    eBadEdgeEdgeContact = 0x00020104,
    eBadEdgeFaceIntersection = 0x00100102,
    eBadEdgeFaceContact = 0x00200104,
    eBadFaceFaceIntersection = 0x00040102,
    eBadFaceFaceContact = 0x00080104,
    eBadBody_NonGeometricallyWatertight = 0x10000084,
    eBadBody_WrongOrientation = 0x20000084,
    eBadBody_OutsideModelSize = 0x40000084,
  };

  void Append(unsigned int error, ZEOPolyCell* cell, ZEOPolyCell* other = nullptr) {
    _records.push_back({error, cell, other});
  }
  void AddBodyError(unsigned int error) { _bodyErrors |= error; }

  int GetNbErrors() const { return static_cast<int>(_records.size()); }
  // Counted from 1; 0 and null if out of range.
  unsigned int GetErrorAt(int i, ZEOPolyCell*& cell, ZEOPolyCell*& other) const;
  // Returns the combined bits of all errors of the body as a whole.
  unsigned int GetError() const { return _bodyErrors; }

 private:
  struct Record {
    unsigned int error;
    ZEOPolyCell* cell;
    ZEOPolyCell* other;
  };

  std::vector<Record> _records;
  unsigned int _bodyErrors = 0;
};
