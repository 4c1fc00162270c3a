#pragma once

#include "ZEOSysTS/ZEOExport.h"

class ZEOPolyCell;
class ZEOPolyEdge;
class ZEOPolyFace;
class ZEOPolyVertex;

// Receives what an algorithm on one body made of its cells: first an Unedited… function is called for each unchanged
// cell, then `Image` for every cell.
class ZEO_KERNEL_API ZEOPolyBodyUnaryObserver {
 public:
  virtual ~ZEOPolyBodyUnaryObserver();

  // `orientation` is 1 or -1: that of the image relative to the source.
  virtual void UneditedSurface(ZEOPolyFace& image, ZEOPolyFace& source, int orientation);
  virtual void UneditedCurves(ZEOPolyEdge& image, ZEOPolyEdge& source, int orientation);
  virtual void UneditedPoints(ZEOPolyVertex& image, ZEOPolyVertex& source);

  // `source` is null for a new cell, `image` is null if the source was removed.
  virtual void Image(ZEOPolyCell* image, ZEOPolyCell* source);
};
