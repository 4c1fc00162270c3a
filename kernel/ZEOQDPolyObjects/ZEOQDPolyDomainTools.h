#pragma once

#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOSetOfPtr;

// Free borders of domains, and cells grouped into what could become domains.
class ZEO_KERNEL_API ZEOQDPolyDomainTools {
 public:
  // The free border in the domain's order: edges that one face of a shell uses once, end vertices of an open wire,
  // faces that one volume of a lump uses once. Parallel lists: the cell, the cell that it bounds, its orientation.
  // An edge has 1 when running from its start to its end keeps the shell on the left, seen from the tip of the oriented
  // normal; a vertex 1 at the start and -1 at the end of the wire; a face its orientation in the volume.
  // 0 and empty lists without border.
  static HRESULT GetBoundingCells(ZEODomain& domain, ZEOListPtrZEOCell& cells, ZEOListPtrZEOCell& adjacentCells,
                                  ZEORawCollint& orientations);
  static HRESULT GetBoundingCells(ZEODomain& domain, ZEOListPtrZEOCell& cells);

  // Groups cells of one dimension where exactly two of them share a lower cell; a cell listed twice counts once.
  // Groups stand one after the other in the order of their first listed cell, each with its size. As wires, edges come
  // in walking order. The first listed cell of a group has orientation 1, the others follow it; the list may be null.
  // E_FAIL for a one-sided surface.
  static HRESULT GroupCellsIntoManifoldSets(const ZEOListPtrZEOCell& cells, ZEORawCollint& groupSizes,
                                            ZEOListPtrZEOCell& orderedCells, unsigned char asWires,
                                            ZEORawCollint* orientations);

  // New shells of faces with their orientations, one for all that hang together across edges, however many faces meet
  // there: so the shells of a closed surface close. They are in no body yet.
  static ZEOListPtrZEOShell CreateShells(const ZEOListPtrZEOCell& faces, const ZEORawCollint& orientations);
  // New shells of the parts into which a shell falls at these edges, with its orientations. None when it holds
  // together.
  static ZEOListPtrZEOShell DivideShell(const ZEODomain& shell, const ZEOSetOfPtr& cuts);
};
