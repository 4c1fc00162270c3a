#pragma once

#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOSetOfPtr;

// Finds free borders of domains, and groups cells that could become domains.
class ZEO_KERNEL_API ZEOQDPolyDomainTools {
 public:
  // Returns the free border in the domain's order: edges that are used once by one face of a shell, end vertices of an
  // open wire, or faces that are used once by one volume of a lump. The lists are parallel: the cell, the cell that it
  // bounds, and its orientation. An edge has 1 if the shell lies to its left, seen from the tip of the oriented normal.
  // A vertex has 1 at the start of the wire, and -1 at its end. A face has its orientation in the volume. Without a
  // border, returns 0 and empty lists.
  static HRESULT GetBoundingCells(ZEODomain& domain, ZEOListPtrZEOCell& cells, ZEOListPtrZEOCell& adjacentCells,
                                  ZEORawCollint& orientations);
  static HRESULT GetBoundingCells(ZEODomain& domain, ZEOListPtrZEOCell& cells);

  // Groups cells of one dimension, which are connected where exactly two of them share a lower cell. A cell that is
  // listed twice counts once. The groups follow each other in the order of their first listed cells, each with its
  // size. With `asWires`, edges are sorted along the wire. The first listed cell of a group has orientation 1, and the
  // others are oriented like it. `orientations` may be null. Returns E_FAIL for a one-sided surface.
  static HRESULT GroupCellsIntoManifoldSets(const ZEOListPtrZEOCell& cells, ZEORawCollint& groupSizes,
                                            ZEOListPtrZEOCell& orderedCells, unsigned char asWires,
                                            ZEORawCollint* orientations);

  // Creates shells of faces with their orientations: one for all faces that are connected across edges, however many
  // faces meet there. So the shells of a closed surface are closed. They aren't in any body yet.
  static ZEOListPtrZEOShell CreateShells(const ZEOListPtrZEOCell& faces, const ZEORawCollint& orientations);
  // Creates shells of the parts into which these edges divide a shell, with its orientations. Creates none if the shell
  // stays connected.
  static ZEOListPtrZEOShell DivideShell(const ZEODomain& shell, const ZEOSetOfPtr& cuts);
};
