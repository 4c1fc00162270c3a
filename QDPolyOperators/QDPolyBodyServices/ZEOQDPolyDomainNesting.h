#pragma once

#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOPolyhedralOperators/ZEOPolySkinNesting.h"

// Finds which shells, wires and single vertices lie inside which others. A closed shell encloses a positive volume if
// its oriented normals point inwards.
class ZEOQDPolyDomainNesting : public ZEOPolySkinNesting {
 public:
  using ZEOPolySkinNesting::ZEOPolySkinNesting;

  // Return the number of the new skin, from 0.
  int AddDomain(const ZEODomain& domain);
  int AddVolume(const ZEOCell& volume);  // all shells around its matter
  int AddFaces(const ZEOListPtrZEOCell& faces, const ZEORawCollint& orientations);

 private:
  void AddCell(const ZEOCell& cell, int orientation);
};
