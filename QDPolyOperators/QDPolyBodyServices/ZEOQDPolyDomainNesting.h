#pragma once

#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOPolyhedralOperators/ZEOPolySkinNesting.h"

// Tells which shells, wires and single vertices lie inside which. What a closed shell encloses has a positive volume
// when its oriented normals point there.
class ZEOQDPolyDomainNesting : public ZEOPolySkinNesting {
 public:
  using ZEOPolySkinNesting::ZEOPolySkinNesting;

  // They answer the number of the new skin, from 0.
  int AddDomain(const ZEODomain& domain);
  int AddVolume(const ZEOCell& volume);  // all shells around its matter
  int AddFaces(const ZEOListPtrZEOCell& faces, const ZEORawCollint& orientations);

 private:
  void AddCell(const ZEOCell& cell, int orientation);
};
