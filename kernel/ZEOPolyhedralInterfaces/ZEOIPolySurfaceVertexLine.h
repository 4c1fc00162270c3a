#pragma once

#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyCurve.h"

// A curve along the bars of a mesh, from mesh vertex to mesh vertex.
class ZEO_KERNEL_API ZEOIPolySurfaceVertexLine : public ZEOIPolyCurve {
 public:
  // The mesh may not have the vertex yet; only numbers below 1 are refused.
  virtual HRESULT Append(int vertex) = 0;
  // Returns the mesh vertex at this rank, or 0 if the rank is out of range.
  virtual int GetVertexId(int rank) const = 0;
  // Returns the triangles on both sides of the line: entry j is the one at bar j, or 0 if there is none. Either list
  // may be null.
  virtual HRESULT GetTriangles(ZEORawCollint* left, ZEORawCollint* right) const = 0;

 protected:
  ~ZEOIPolySurfaceVertexLine() override;
};
