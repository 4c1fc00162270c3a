#pragma once

#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOPolyhedralInterfaces/ZEOPolyRefCounted.h"

class ZEOIPolyMesh;
class ZEOPolyMathSurfaceSupport;

// Geometry of a polyhedral face.
class ZEO_KERNEL_API ZEOIPolySurface : public ZEOPolyRefCounted {
 public:
  // Returns the triangles: a mesh returns itself. Null for a surface without a mesh.
  virtual ZEOIPolyMesh* GetMesh();
  const ZEOIPolyMesh* GetMesh() const { return const_cast<ZEOIPolySurface*>(this)->GetMesh(); }

  // Sets the canonical surface on which the triangles lie; null removes it.
  HRESULT SetMathSupport(ZEOPolyMathSurfaceSupport* support);
  // Returns a new support with the same surface, which the caller may orient differently; 1 and null if there is none.
  HRESULT GetMathSupport(ZEOPolyMathSurfaceSupport*& support) const;

 protected:
  ZEOIPolySurface() = default;
  ~ZEOIPolySurface() override;

 private:
  ZEORef<ZEOPolyRefCounted> _support;  // a `ZEOPolyMathSurfaceSupport`
};
