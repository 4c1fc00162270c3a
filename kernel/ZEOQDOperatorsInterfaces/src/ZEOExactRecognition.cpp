/*
 * Recognizes lines and circles under edges, casts rays at tessellated bodies, and derives sag
 * values from the model's resolution. Recognition goes down to the basis curve of an edge and then
 * finds the range between its vertices. For picking, bodies are added first, each as a tree of one
 * common set; a run then casts the ray, and its hits are handed over to an iterator.
 */
#include "ZEOQDOperatorsInterfaces/ZEOExactRecognition.h"

#include <algorithm>
#include <memory>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOMathematics/ZEOMathConstants.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyRayCastingOper.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyUtilities/ZEOTessBodyBVHTreeBuilder.h"
#include "ZEOTessellation/ZEOKVXTessBody.h"

namespace {

class EdgeToCanonic : public ZEOIPQDEdgeToCanonic {
 public:
  EdgeToCanonic(ZEOGeoFactory& factory, ZEOEdge& edge) : _Factory(factory), _Edge(edge) {}
  ZEOGeoFactory* GetFactory() const override { return &_Factory; }

  void AskForCircle() override { _AsksForCircle = true; }

  int Run() override {
    // A failed run must not leave the curve of an earlier one, since the getters take a null curve
    // as "not recognized".
    _Curve = nullptr;
    const ZEOGeometry* geometry = _Edge.GetGeometry();
    const auto* exact = ZEOKVXCast<ZEOCurve>(geometry ? geometry->GetBaseGeometry() : nullptr);
    const ZEOGeometry* basis = exact ? exact->GetBaseGeometry() : nullptr;
    const bool isCircle = ZEOKVXCast<ZEOCircle>(basis) != nullptr;
    // A circle is accepted in either mode, a line only if no circle was asked for. A missing
    // geometry arrives here as null and also returns 1.
    if (!isCircle && (_AsksForCircle || !ZEOKVXCast<ZEOLine>(basis))) return 1;
    if (!FindLimits(*static_cast<const ZEOCurve*>(basis), isCircle)) return 1;
    _Curve = const_cast<ZEOCurve*>(static_cast<const ZEOCurve*>(basis));
    return 0;
  }

  ZEOCurve* GetCanonicalCurve(ZEOCrvLimits& limits) const override {
    if (_Curve) limits = ZEOCrvLimits(ZEOCrvParam(_Curve, 1, _Low), ZEOCrvParam(_Curve, 1, _High));
    return _Curve;
  }

  // Returns 0 and leaves the arguments alone if there is no curve or it is a line. The end angle
  // may exceed a full turn, since it is kept above the start angle.
  unsigned char GetCircle(ZEOMathPlane& plane, double& radius, double& startAngle, double& endAngle) const override {
    const auto* circle = ZEOKVXCast<ZEOCircle>(_Curve);
    if (!circle) return 0;
    plane = circle->GetPlane();
    radius = circle->GetRadius();
    startAngle = _Low;
    endAngle = _High;
    return 1;
  }

 private:
  bool FindLimits(const ZEOCurve& curve, bool isCircle) {
    const ZEOVertex* ends[] = {_Edge.GetStartVertex(), _Edge.GetEndVertex()};
    ZEOMathPoint start, end, middle;
    if (!ends[0] || !ends[1] || ends[0]->GetPoint(start) < 0 || ends[1]->GetPoint(end) < 0) return false;
    _Low = curve.FootOf(start, curve.GetStart(), curve.GetEnd());
    _High = curve.FootOf(end, curve.GetStart(), curve.GetEnd());
    if (!isCircle) {
      if (_High < _Low) std::swap(_Low, _High);
      // A line whose ends have the same parameter has no length and is refused.
      return _Low < _High;
    }
    // Of the two arcs between the ends, the edge is the one that contains its middle.
    if (_Edge.GetInnerPoint(middle) < 0) return false;
    constexpr double turn = 2 * ZEOPI;
    // With a single vertex the edge is the full circle, and the range starts at that vertex.
    if (ends[0] == ends[1]) {
      _High = _Low + turn;
      return true;
    }
    // A range across the zero angle is unrolled: 5 to 1 becomes 5 to 7.28.
    if (_High <= _Low) _High += turn;
    const double between = curve.FootOf(middle, _Low, _Low + turn);
    // The middle is sought within one turn from the low end, so beyond the high end it lies on the
    // other arc. For ends 1 and 2 and a middle at 4, the range becomes 2 to 7.28.
    if (between > _High) {
      std::swap(_Low, _High);
      // After the swap, the low end may lie a turn too far. Ends 5 and 1 were unrolled to 5 and
      // 7.28; with the middle at 3 they swap to 7.28 and 5, and this step gives 1 to 5.
      if (_Low >= turn) _Low -= turn;
      if (_High <= _Low) _High += turn;
    }
    return true;
  }

  ZEOGeoFactory& _Factory;
  ZEOEdge& _Edge;
  bool _AsksForCircle = false;
  ZEOCurve* _Curve = nullptr;
  double _Low = 0, _High = 0;
};

// Owns the hits, so it stays valid when the operator casts another ray.
class PickedPlaces : public ZEOKVXPickOperatorResultIterator {
 public:
  explicit PickedPlaces(std::unique_ptr<ZEOPolyBodyRayCastingIntersection> hits) : _Hits(std::move(hits)) {}
  unsigned char IsAtEnd() const override { return _Hits->End(); }

 private:
  const std::unique_ptr<ZEOPolyBodyRayCastingIntersection> _Hits;
};

class PickOperator : public ZEOIPQDPickOperator {
 public:
  explicit PickOperator(ZEOSoftwareConfiguration& configuration) : _Configuration(configuration) {}

  HRESULT AddBody(ZEOBody* body, const ZEOMathTransformation& transformation, unsigned char, double, double,
                  double) override {
    if (!body) return E_FAIL;
    // The ray is cast with the tolerance of the body added last.
    _Tolerance = body->GetContainer()->GetTolerance();
    const ZEOKVXTessellateParam parameters(_Tolerance.LargeResolutionForLengthTest());
    const ZEORef tessellation(ZEOKVXCreateTessBody(body, &_Configuration, parameters, 1, 1));
    ZEORef<ZEOBVHTree> tree;
    if (ZEOTessBodyBVHTreeBuilder(1, 4).Run(tessellation.Get(), 0, tree.Out()) < 0) return E_FAIL;
    // Trees are numbered from 1 in the order in which the bodies are added.
    return _Trees.AddTree(_Trees.GetNbTrees() + 1, tree.Get(), &transformation);
  }

  int Run(const ZEOMathPoint& origin, const ZEOMathDirection& direction) override {
    ZEOPolyBodyRayCastingIntersection* hits = nullptr;
    const HRESULT code = ZEOPolyBodyRayCastingOper(&_Trees, 1, _Tolerance).CastRay(origin, direction, hits, -1.0);
    // Hits of an earlier ray that nobody fetched are released here, even if this cast failed.
    _Hits.reset(hits);
    // Zero says that the cast did not fail, not that the ray hit something. The iterator tells
    // that.
    return code < 0 ? 1 : 0;
  }

  // The hits move into the iterator, so a second call without another run returns S_FALSE and
  // null.
  HRESULT GetResult(ZEOKVXPickOperatorResultIterator*& result) override {
    result = _Hits ? new PickedPlaces(std::move(_Hits)) : nullptr;
    return result ? S_OK : S_FALSE;
  }

 private:
  ZEOSoftwareConfiguration& _Configuration;
  ZEOTolerance _Tolerance;
  ZEOBVHTreeSet _Trees{1, 2};
  std::unique_ptr<ZEOPolyBodyRayCastingIntersection> _Hits;
};

}  // namespace

ZEOIPQDEdgeToCanonic* ZEOPQDCreateEdgeToCanonic(ZEOGeoFactory* factory, ZEOSoftwareConfiguration*, ZEOEdge* edge, int) {
  return factory && edge ? new EdgeToCanonic(*factory, *edge) : nullptr;
}

HRESULT ZEOPQDTessParamAccess::GetSagValue(ZEOQDTessAccuracyLevel level, double& sag) const {
  constexpr double resolutions[] = {10, 50, 200};
  if (level < 0 || level > 2) return E_FAIL;
  // With a resolution of 0.001, levels 0, 1 and 2 give 0.01, 0.05 and 0.2. For other levels the
  // argument stays unchanged.
  sag = resolutions[level] * _Resolution;
  return S_OK;
}

double ZEOPQDTessParamAccess::GetOptimizedSagValue() const {
  double sag = 0;
  // Level 1 is within the table, so the returned code needs no test.
  GetSagValue(1, sag);
  return sag;
}

HRESULT ZEOPQDTessParamAccess::GetSagRange(double& minimum, double& maximum) const {
  minimum = _Resolution;
  maximum = 1e6 * _Resolution;
  return S_OK;
}

ZEOPQDTessParamAccess* ZEOPQDCreateTessParamAccess(ZEOGeoFactory* factory, ZEOSoftwareConfiguration*) {
  return factory ? new ZEOPQDTessParamAccess(factory->GetTolerance().ResolutionForLengthTest()) : nullptr;
}

ZEOIPQDPickOperator* ZEOPQDCreatePickOperator(ZEOSoftwareConfiguration* configuration) {
  return configuration ? new PickOperator(*configuration) : nullptr;
}
