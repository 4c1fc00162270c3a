#pragma once

#include "ZEOSysTS/ZEOExport.h"

class ZEOPolyCell;
class ZEOPolyEdge;
class ZEOPolyFace;
class ZEOPolyVertex;

// Learns from an algorithm on one body what became of its cells: first Unedited… for the unchanged ones, then Image for
// every cell.
class ZEO_KERNEL_API ZEOPolyBodyUnaryObserver {
 public:
  virtual ~ZEOPolyBodyUnaryObserver();

  // Orientation 1 or -1: image against source.
  virtual void UneditedSurface(ZEOPolyFace& image, ZEOPolyFace& source, int orientation);
  virtual void UneditedCurves(ZEOPolyEdge& image, ZEOPolyEdge& source, int orientation);
  virtual void UneditedPoints(ZEOPolyVertex& image, ZEOPolyVertex& source);

  // Without source the image is new, without image the source is gone.
  virtual void Image(ZEOPolyCell* image, ZEOPolyCell* source);
};
