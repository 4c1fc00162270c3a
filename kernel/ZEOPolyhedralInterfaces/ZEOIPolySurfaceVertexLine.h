#pragma once

#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyCurve.h"

// A curve that runs along the bars of a mesh, from mesh vertex to mesh vertex.
class ZEO_KERNEL_API ZEOIPolySurfaceVertexLine : public ZEOIPolyCurve {
 public:
  // The mesh may still lack the vertex; only numbers below 1 are refused.
  virtual HRESULT Append(int vertex) = 0;
  // Mesh vertex at a rank, 0 for a rank that the line hasn't.
  virtual int GetVertexId(int rank) const = 0;
  // The triangles beside the line: entry j is the one at bar j, 0 for none. Either list may be null.
  virtual HRESULT GetTriangles(ZEORawCollint* left, ZEORawCollint* right) const = 0;

 protected:
  ~ZEOIPolySurfaceVertexLine() override;
};
