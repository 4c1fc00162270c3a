#pragma once

#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOSysTS/ZEOExport.h"

// The borders alone tell which cells they hold; the loop may also look into these cells, and at the
// polylines along which they run on the faces.
enum class ZEOFetched { Borders, BordersAndTheirCells, BordersWithCellsAndLines };

// For a loop that goes through a long list of cells and reads their borders: to be called with each rank in turn.
// It changes nothing. A large body doesn't fit into the caches, and such a loop would wait for each piece of it in
// turn; this asks the memory for the borders of many cells at once.
ZEO_KERNEL_API void ZEOFetchAhead(const ZEOListPtrZEOCell& cells, int rank, ZEOFetched fetched);
