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

// A polyline. Its vertices have the ranks 1 to n; bar k connects vertices k and k + 1. Vertices can only be appended.
class ZEO_KERNEL_API ZEOIPolyCurve : public ZEOPolyRefCounted {
 public:
  virtual int GetNbVertices() const = 0;
  virtual HRESULT GetVertexPosition(int rank, ZEOMathPoint& position) const = 0;
  // Returns the length of the curve from its first vertex to this one; 0 if the rank is out of range.
  double GetVertexLength(int rank) const;

  virtual unsigned char HasVertexTangents() const;
  virtual HRESULT GetVertexTangent(int rank, ZEOMathVector& tangent) const;

  // Returns the mesh on which the curve lies, or null for a free polyline.
  virtual ZEOIPolyMesh* GetMesh() const;

  // Sets the canonical curve on which the vertices lie; null removes it.
  HRESULT SetMathSupport(ZEOPolyMathCurveSupport* support);
  // Returns a support with the same curve and a reference for the caller; 1 and null if there is none.
  HRESULT GetMathSupport(ZEOPolyMathCurveSupport*& support) const;

  // Return the curve itself, or null if it is of another kind.
  virtual ZEOPolySurfaceVertexLine* CastToSurfaceVertexLine();
  virtual ZEOPolyMeshCurve* CastToMeshCurve();

 protected:
  ZEOIPolyCurve() = default;
  ~ZEOIPolyCurve() override;

  // To be called after each appended vertex.
  void LengthsChanged() { _lengths.Reset(); }

 private:
  ZEOPolyLazy<std::vector<double>> _lengths;  // by rank - 1
  ZEORef<ZEOPolyRefCounted> _support;         // a `ZEOPolyMathCurveSupport`
};
