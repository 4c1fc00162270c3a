#include "ZEOTessChords.h"

#include <algorithm>
#include <cmath>

#include "ZEOGeometricObjects/ZEOCurve.h"
#include "ZEOPolyhedralObjects/ZEOPolyLine.h"
#include "ZEOQDModelInterfaces/ZEOCell.h"
#include "ZEOTessellation/ZEOKVXTessBody.h"

namespace {

// More chords would only fill the memory.
constexpr double MostChords = 1e7;

// Returns how many parts fit into the whole, rounded up, but at least 1. A count that exceeds an integer by a rounding
// error is that integer. A part that isn't positive sets no limit.
int CountParts(double whole, double part) {
  const double count = part > 0 ? std::ceil(whole / part - 1e-6) : 1.0;
  return static_cast<int>(std::clamp(count, 1.0, MostChords));
}

}  // namespace

int ZEOTessCountChords(double radius, double angle, const ZEOKVXTessellateParam& parameters) {
  const double turnBySag = 2 * std::acos(std::clamp(1 - parameters.GetSag() / radius, 0.0, 1.0));
  return std::max({CountParts(angle, turnBySag), CountParts(angle, parameters.GetAngle()), CountParts(angle, ZEOPIBY2),
                   ZEOTessCountChords(radius * angle, parameters)});
}

int ZEOTessCountChords(double length, const ZEOKVXTessellateParam& parameters) {
  return CountParts(length, parameters.GetStep());
}

std::optional<ZEOTessStretch> ZEOTessStretch::Of(const ZEOEdge& edge) {
  const auto* curve = ZEOKVXCast<ZEOCurve>(edge.GetGeometry());
  const ZEOVertex *startVertex = edge.GetStartVertex(), *endVertex = edge.GetEndVertex();
  ZEOCrvParam start, end;
  ZEOMathPoint startPoint, endPoint;
  if (!curve || !startVertex || !endVertex || edge.GetParams(start, end) < 0) return {};
  if (startVertex->GetPoint(startPoint) < 0 || endVertex->GetPoint(endPoint) < 0) return {};
  const auto* circle = ZEOKVXCast<ZEOCircle>(curve->GetBaseGeometry());
  if (!circle && !ZEOKVXCast<ZEOLine>(curve->GetBaseGeometry())) return {};
  return {{&edge, curve, circle, start.GetParam(), end.GetParam() - start.GetParam(), startPoint, endPoint}};
}

// At its ends it returns the positions of the vertices, so that all edges of a vertex meet.
ZEOMathPoint ZEOTessStretch::PointAt(double ratio) const {
  return ratio == 0 ? startPoint : ratio == 1 ? endPoint : curve->PointAt(start + ratio * extent);
}

int ZEOTessStretch::CountChords(const ZEOKVXTessellateParam& parameters) const {
  return circle ? ZEOTessCountChords(circle->GetRadius(), std::abs(extent), parameters)
                : ZEOTessCountChords(std::abs(extent), parameters);
}

ZEOPolyLine* ZEOTessStretch::CreatePolyLine(int nbChords, bool withTangents) const {
  ZEOPolyLine* line = ZEOPolyLine::New(1, 0, withTangents);
  for (int k = 0; k <= nbChords; ++k) {
    const double ratio = static_cast<double>(k) / nbChords;
    line->AppendVertex(PointAt(ratio));
    if (!withTangents) continue;
    const ZEOMathVector derivative = curve->DerivativeAt(start + ratio * extent);
    line->SetVertexTangent(k + 1, ZEOMathDirection(extent < 0 ? -derivative : derivative));
  }
  return line;
}
