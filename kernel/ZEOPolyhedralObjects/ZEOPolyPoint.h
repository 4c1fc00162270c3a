/*
 * Keeps its own copy of a position, independent of any mesh; the constructor is private, so
 * callers create points through `New`.
 */
#pragma once

#include "ZEOMathematics/ZEOMathPoint.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyPoint.h"

// A free point.
class ZEO_KERNEL_API ZEOPolyPoint : public ZEOIPolyPoint {
 public:
  static ZEOPolyPoint* New(const ZEOMathPoint& position);

  HRESULT GetPosition(ZEOMathPoint& position) const override;

 private:
  explicit ZEOPolyPoint(const ZEOMathPoint& position) : _position(position) {}

  ZEOMathPoint _position;
};
