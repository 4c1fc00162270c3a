#pragma once

#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"

// Shows another surface's triangles, kept or turned round, with the same numbers and without a copy. It keeps them
// alive and has a math support of its own.
class ZEO_KERNEL_API ZEOPolyProxyMesh : public ZEOIPolyMesh {
 public:
  // Null for a surface without mesh. A proxy of a proxy has the innermost mesh as its source.
  static ZEOPolyProxyMesh* New(ZEOIPolySurface* surface);

  // Turns triangles and normals round against the surface given to New.
  void SetFlipped(unsigned char triangles, unsigned char normals);
  // Are they turned round against the source?
  void GetFlipped(unsigned char& triangles, unsigned char& normals) const;

  const ZEOIPolyMesh* GetProxySource() const override { return _source.Get(); }

 private:
  ZEOPolyProxyMesh(const ZEOIPolyMesh* source, unsigned char triangles, unsigned char normals);

  ZEORef<const ZEOIPolyMesh> _source;
  unsigned char _given[2];    // Sense of the surface given to New against the source: triangles, normals.
  unsigned char _flipped[2];  // Sense of this mesh against the source.
};
