#pragma once

#include <vector>

#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOPolyhedralInterfaces/ZEOPolyLazy.h"
#include "ZEOPolyhedralInterfaces/ZEOPolyRefCounted.h"

class ZEOMathPoint;
class ZEOMathVector;
class ZEOIPolyMesh;
class ZEOPolyMathCurveSupport;
class ZEOPolyMeshCurve;
class ZEOPolySurfaceVertexLine;

// A polyline with vertices ranked 1 to n; bar k joins vertices k and k + 1. Vertices are only ever appended.
class ZEO_KERNEL_API ZEOIPolyCurve : public ZEOPolyRefCounted {
 public:
  virtual int GetNbVertices() const = 0;
  virtual HRESULT GetVertexPosition(int rank, ZEOMathPoint& position) const = 0;
  // Length of the curve from its first vertex to this one; 0 for a rank that it hasn't.
  double GetVertexLength(int rank) const;

  virtual unsigned char HasVertexTangents() const;
  virtual HRESULT GetVertexTangent(int rank, ZEOMathVector& tangent) const;

  // The mesh on which the curve lies, null for a free polyline.
  virtual ZEOIPolyMesh* GetMesh() const;

  // The canonical curve on which the vertices lie. Null takes it away.
  HRESULT SetMathSupport(ZEOPolyMathCurveSupport* support);
  // A support of the caller's own on the same curve; 1 and null when there is none.
  HRESULT GetMathSupport(ZEOPolyMathCurveSupport*& support) const;

  // Itself or null.
  virtual ZEOPolySurfaceVertexLine* CastToSurfaceVertexLine();
  virtual ZEOPolyMeshCurve* CastToMeshCurve();

 protected:
  ZEOIPolyCurve() = default;
  ~ZEOIPolyCurve() override;

  // Whoever appends a vertex says so.
  void LengthsChanged() { _lengths.Reset(); }

 private:
  ZEOPolyLazy<std::vector<double>> _lengths;  // Of vertex k + 1 at k.
  ZEORef<ZEOPolyRefCounted> _support;         // A ZEOPolyMathCurveSupport.
};
