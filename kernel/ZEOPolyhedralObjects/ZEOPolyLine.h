#pragma once

#include <vector>

#include "WQ2CLAMP/ZEOColl.h"
#include "WQ2CLAMP/ZEOSmallVector.h"
#include "ZEOMathematics/ZEOMathPoint.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyCurve.h"

class ZEOMathTransformation;

// A free polyline.
class ZEO_KERNEL_API ZEOPolyLine : public ZEOIPolyCurve {
 public:
  static ZEOPolyLine* New(int precision, int, unsigned char withTangents);

  HRESULT AppendVertex(const ZEOMathPoint& position);
  // E_FAIL without tangents.
  HRESULT SetVertexTangent(int rank, const ZEOMathVector& tangent);

  int GetNbVertices() const override { return static_cast<int>(_positions.size()); }
  HRESULT GetVertexPosition(int rank, ZEOMathPoint& position) const override;
  unsigned char HasVertexTangents() const override { return _withTangents; }
  HRESULT GetVertexTangent(int rank, ZEOMathVector& tangent) const override;

 private:
  explicit ZEOPolyLine(unsigned char withTangents) : _withTangents(withTangents) {}

  ZEOSmallVector<ZEOMathPoint, 2> _positions;
  std::vector<ZEOMathVector> _tangents;  // As many as positions, or none.
  unsigned char _withTangents;
};

// A polyline through exactly these points, in order and with their repetitions. Null for fewer than 2.
ZEO_KERNEL_API ZEOPolyLine* ZEOPolyCreatePolyLine(const ZEOListValZEOMathPoint& points);
// With the points of another curve, and its tangents if it has any; these keep their length.
ZEO_KERNEL_API ZEOPolyLine* ZEOPolyCreatePolyLine(const ZEOIPolyCurve& curve,
                                                  const ZEOMathTransformation* transformation = nullptr);
