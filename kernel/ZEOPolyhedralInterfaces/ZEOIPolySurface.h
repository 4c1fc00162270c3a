#pragma once

#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOPolyhedralInterfaces/ZEOPolyRefCounted.h"

class ZEOIPolyMesh;
class ZEOPolyMathSurfaceSupport;

// Geometry of a polyhedral face.
class ZEO_KERNEL_API ZEOIPolySurface : public ZEOPolyRefCounted {
 public:
  // The triangles; a mesh answers itself. Null for a surface without any.
  virtual ZEOIPolyMesh* GetMesh();
  const ZEOIPolyMesh* GetMesh() const { return const_cast<ZEOIPolySurface*>(this)->GetMesh(); }

  // The canonical surface on which the triangles lie. Null takes it away.
  HRESULT SetMathSupport(ZEOPolyMathSurfaceSupport* support);
  // A support of the caller's own on the same surface, so that he can orient it; 1 and null when there is none.
  HRESULT GetMathSupport(ZEOPolyMathSurfaceSupport*& support) const;

 protected:
  ZEOIPolySurface() = default;
  ~ZEOIPolySurface() override;

 private:
  ZEORef<ZEOPolyRefCounted> _support;  // A ZEOPolyMathSurfaceSupport.
};
