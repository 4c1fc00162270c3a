#pragma once

#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"

// A view of another surface's triangles with the same numbers, either in the same orientation or reversed. It keeps the
// surface alive and has its own math support.
class ZEO_KERNEL_API ZEOPolyProxyMesh : public ZEOIPolyMesh {
 public:
  // Returns null for a surface without a mesh. The source of a proxy of a proxy is the innermost mesh.
  static ZEOPolyProxyMesh* New(ZEOIPolySurface* surface);

  // Reverses triangles and normals relative to the surface given to `New`.
  void SetFlipped(unsigned char triangles, unsigned char normals);
  // Returns whether they are reversed relative to the source.
  void GetFlipped(unsigned char& triangles, unsigned char& normals) const;

  const ZEOIPolyMesh* GetProxySource() const override { return _source.Get(); }

 private:
  ZEOPolyProxyMesh(const ZEOIPolyMesh* source, unsigned char triangles, unsigned char normals);

  ZEORef<const ZEOIPolyMesh> _source;
  unsigned char _given[2];    // orientation of the surface given to `New` relative to the source: triangles, normals
  unsigned char _flipped[2];  // orientation of this mesh relative to the source
};
