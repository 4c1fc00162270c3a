#pragma once

#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOSysTS/ZEOExport.h"

// What a loop over cells reads: only their borders, also the cells that these hold, or also the polylines along which
// these run on the faces.
enum class ZEOFetched { Borders, BordersAndTheirCells, BordersWithCellsAndLines };

// Speeds up a loop that reads the borders of many cells: call it with each rank in turn. It prefetches the borders of
// many cells at once. Otherwise, as a large body doesn't fit into the caches, the loop would wait for each part of it
// separately. Has no other effect.
ZEO_KERNEL_API void ZEOFetchAhead(const ZEOListPtrZEOCell& cells, int rank, ZEOFetched fetched);
