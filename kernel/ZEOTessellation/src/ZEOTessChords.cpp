#include "ZEOTessChords.h"

#include <algorithm>
#include <cmath>

#include "ZEOGeometricObjects/ZEOCurve.h"
#include "ZEOGeometricObjects/ZEOSurface.h"
#include "ZEOPolyhedralObjects/ZEOPolyLine.h"
#include "ZEOQDModelInterfaces/ZEOCell.h"
#include "ZEOQDModelInterfaces/ZEODomain.h"
#include "ZEOTessellation/ZEOKVXTessBody.h"

namespace {

// More would only fill the memory.
constexpr double MostChords = 1e7;

// How often the part goes into the whole, at least once. What misses a whole number by rounding is that number.
int CountParts(double whole, double part) {
  const double count = std::ceil(whole / part - 1e-6);
  return static_cast<int>(std::clamp(count, 1.0, MostChords));
}

// A triangle on a sphere bulges along both its directions, so each gets half the sag. All bodies with the edge see the
// same faces here.
bool IsOnSphere(const ZEOEdge& edge) {
  for (const ZEOCellUse& use : edge.GetUses()) {
    for (const ZEODomainUse& holder : use.domain->GetHolders()) {
      const auto* face = ZEOKVXCast<ZEOFace>(holder.holder);
      if (face && ZEOKVXCast<ZEOSphere>(face->GetGeometry())) return true;
    }
  }
  return false;
}

int CountChordsOfEdge(const ZEOEdge& edge, const ZEOCurve& curve, double extent,
                      const ZEOKVXTessellateParam& parameters) {
  const ZEOGeometry* basis = curve.GetBaseGeometry();
  if (ZEOKVXCast<ZEOLine>(basis)) return ZEOTessCountChords(extent, parameters);
  const auto* circle = ZEOKVXCast<ZEOCircle>(basis);
  if (!circle) return 0;
  if (!IsOnSphere(edge)) return ZEOTessCountChords(circle->GetRadius(), extent, parameters);
  return ZEOTessCountChords(circle->GetRadius(), extent, parameters.WithSag(0.5 * parameters.GetSag()));
}

}  // namespace

int ZEOTessCountChords(double radius, double angle, const ZEOKVXTessellateParam& parameters) {
  const double turnBySag = 2 * std::acos(std::clamp(1 - parameters.GetSag() / radius, 0.0, 1.0));
  const double turn = std::min({turnBySag, parameters.GetAngle(), ZEOPIBY2});
  return std::max(CountParts(angle, turn), ZEOTessCountChords(radius * angle, parameters));
}

int ZEOTessCountChords(double length, const ZEOKVXTessellateParam& parameters) {
  return CountParts(length, parameters.GetStep());
}

ZEOPolyLine* ZEOTessCreatePolyLine(const ZEOEdge& edge, const ZEOKVXTessellateParam& parameters) {
  const auto* curve = ZEOKVXCast<ZEOCurve>(edge.GetGeometry());
  const ZEOVertex* startVertex = edge.GetStartVertex();
  const ZEOVertex* endVertex = edge.GetEndVertex();
  ZEOCrvParam startParam, endParam;
  ZEOMathPoint startPoint, endPoint;
  if (!curve || !startVertex || !endVertex || edge.GetParams(startParam, endParam) < 0) return nullptr;
  if (startVertex->GetPoint(startPoint) < 0 || endVertex->GetPoint(endPoint) < 0) return nullptr;

  const double start = startParam.GetParam(), extent = endParam.GetParam() - start;
  const int count = CountChordsOfEdge(edge, *curve, std::abs(extent), parameters);
  if (count == 0) return nullptr;

  // The ends are the vertices themselves: so all edges at a vertex meet.
  ZEOPolyLine* line = ZEOPolyLine::New(1, 0, parameters.HasVertexTangents());
  line->AppendVertex(startPoint);
  for (int k = 1; k < count; ++k) line->AppendVertex(curve->PointAt(start + k * (extent / count)));
  line->AppendVertex(endPoint);
  for (int k = 0; parameters.HasVertexTangents() && k <= count; ++k) {
    const ZEOMathVector derivative = curve->DerivativeAt(start + k * (extent / count));
    line->SetVertexTangent(k + 1, ZEOMathDirection(extent < 0 ? -derivative : derivative));
  }
  return line;
}
