#pragma once

#include "ZEOPolyhedralInterfaces/ZEOIPolyCurve.h"

class ZEOPolyMeshPointDef;

// A curve across a mesh, through any positions on it.
class ZEO_KERNEL_API ZEOIPolyMeshCurve : public ZEOIPolyCurve {
 public:
  virtual HRESULT Append(const ZEOPolyMeshPointDef& place) = 0;
  virtual HRESULT GetMeshPoint(int rank, ZEOPolyMeshPointDef& place) const = 0;

 protected:
  ~ZEOIPolyMeshCurve() override;
};
