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
  // Returns E_FAIL if the polyline has no tangents.
  HRESULT SetVertexTangent(int rank, const ZEOMathVector& tangent);

  int GetNbVertices() const override { return static_cast<int>(_positions.size()); }
  HRESULT GetVertexPosition(int rank, ZEOMathPoint& position) const override;
  unsigned char HasVertexTangents() const override { return _withTangents; }
  HRESULT GetVertexTangent(int rank, ZEOMathVector& tangent) const override;

 private:
  explicit ZEOPolyLine(unsigned char withTangents) : _withTangents(withTangents) {}

  ZEOSmallVector<ZEOMathPoint, 2> _positions;
  std::vector<ZEOMathVector> _tangents;  // as many as positions, or none
  unsigned char _withTangents;
};

// Creates a polyline through exactly these points, in order and including repetitions. Returns null for fewer than 2.
ZEO_KERNEL_API ZEOPolyLine* ZEOPolyCreatePolyLine(const ZEOListValZEOMathPoint& points);
// Creates a polyline with the points of another curve, and with its tangents if it has any; these keep their length.
ZEO_KERNEL_API ZEOPolyLine* ZEOPolyCreatePolyLine(const ZEOIPolyCurve& curve,
                                                  const ZEOMathTransformation* transformation = nullptr);
