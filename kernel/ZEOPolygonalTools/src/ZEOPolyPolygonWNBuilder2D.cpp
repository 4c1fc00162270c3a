/*
 * Turns a set of weighted bars into the faces that a winding rule selects. Run arranges the bars
 * and builds regions, marks rejected regions as holes, and then removes the bars that separate
 * nothing worth separating. Regions united by this are tracked by rank in a union-find structure,
 * which supplies the new bar weights and tells the arrangement which faces to join.
 */
#include "ZEOPolygonalTools/ZEOPolyPolygonWNBuilder2D.h"

#include <numeric>
#include <vector>

#include "ObserverScope.h"
#include "ZEOPolygonalTools/ZEOPolyArrangement2D.h"

ZEOPolyPolygonWNBuilder2D::WindingRule::~WindingRule() = default;
unsigned char ZEOPolyPolygonWNBuilder2D::WindingRule::Keep(ZEOPolyFace2D*, int windingNumber) {
  return windingNumber != 0;
}
unsigned char ZEOPolyPolygonWNBuilder2D::WindingRule::KeepOutside(const ZEOPolyBar2D*) { return 0; }

HRESULT ZEOPolyPolygonWNBuilder2D::AddBar(ZEOPolyVertex2D* start, ZEOPolyVertex2D* end, ZEOPolyBar2D*& bar,
                                          int weight) {
  const HRESULT result = _polygon.AddBar(start, end, bar);
  // Run replaces this weight by the difference of the winding numbers on the two sides.
  if (bar) bar->weight = weight;
  return result;
}

namespace {

// Finds out which regions are united when bars between them are removed. Regions are given by their rank in the
// polygon.
class Regions {
 public:
  explicit Regions(ZEOPolyPolygon2D& polygon) : _mergedInto(polygon.GetFaces().GetNbRanks()) {
    std::iota(_mergedInto.begin(), _mergedInto.end(), 0);
  }

  void MergeAcross(const ZEOPolyBar2D& bar) {
    const int left = Find(bar.half[0].loop->face->rank), right = Find(bar.half[1].loop->face->rank);
    // The lowest rank represents the united regions, so the result doesn't depend on the order in
    // which bars are merged.
    _mergedInto[std::max(left, right)] = std::min(left, right);
  }
  std::vector<int> GetFirsts() {
    for (int region = 0; region < std::ssize(_mergedInto); ++region) _mergedInto[region] = Find(region);
    return std::move(_mergedInto);
  }

 private:
  // Shortens the chains on the way by letting entries skip to the entry after next.
  int Find(int region) {
    while (_mergedInto[region] != region) region = _mergedInto[region] = _mergedInto[_mergedInto[region]];
    return region;
  }

  std::vector<int> _mergedInto;
};

// Returns whether the region on the left of the half-bar is kept.
bool IsKept(const ZEOPolyHalfBar2D& half) { return !half.loop->face->isHole; }

HRESULT RemoveVerticesWithoutBars(ZEOPolyPolygon2D& polygon) {
  for (ZEOPolyVertex2D& vertex : polygon.GetVertices()) {
    if (vertex.first) continue;
    if (const HRESULT result = polygon.RemoveVertex(vertex); result < 0) return result;
  }
  return S_OK;
}

}  // namespace

HRESULT ZEOPolyPolygonWNBuilder2D::Run(WindingRule& rule) {
  const Planar::ObserverScope scope(_polygon, _observer);
  const ZEOPolyArrangement2D arrangement(_options);
  if (const HRESULT result = arrangement.Run(_polygon); result < 0) return result;
  // Unlike in the other steps, a positive code is a failure here, too.
  if (arrangement.BuildFaces(_polygon) != S_OK) return E_FAIL;

  for (ZEOPolyFace2D& region : _polygon.GetFaces()) {
    if (region.isHole || rule.Keep(&region, region.windingNumber)) continue;
    // Marks the region before any bar is examined, since IsKept reads only this flag.
    region.isHole = true;
    region.windingNumber = 0;
  }
  Regions regions(_polygon);
  std::vector<ZEOPolyBar2D*> hidden;
  for (ZEOPolyBar2D& bar : _polygon.GetBars()) {
    const bool isInside = IsKept(bar.half[0]);
    // A bar between a kept and a rejected region always stays. Between two kept regions it stays
    // only in mode 3, between two rejected ones only if the rule wants it.
    if (isInside != IsKept(bar.half[1]) || (isInside ? _mode == 3 : rule.KeepOutside(&bar))) continue;
    regions.MergeAcross(bar);
    hidden.push_back(&bar);
  }
  const std::vector<int> firstOf = regions.GetFirsts();
  std::vector<int> numberOf;
  // United regions all take the number of their lowest rank. If ranks 1 and 2 with numbers 1 and 2
  // are united, both get 1.
  for (const int region : firstOf) numberOf.push_back(_polygon.GetFaces()[region].windingNumber);
  const auto getNumber = [&](const ZEOPolyHalfBar2D& half) { return numberOf[half.loop->face->rank]; };
  for (ZEOPolyBar2D* bar : hidden) {
    if (const HRESULT result = _polygon.RemoveBar(*bar); result < 0) return result;
  }
  // Must come before JoinFaces, as numberOf is indexed by the ranks of the regions before they are
  // joined.
  for (ZEOPolyBar2D& bar : _polygon.GetBars()) bar.weight = getNumber(bar.half[0]) - getNumber(bar.half[1]);
  if (const HRESULT result = RemoveVerticesWithoutBars(_polygon); result < 0) return result;

  arrangement.JoinFaces(_polygon, firstOf);
  if (_polygon.GetKeepHoles()) return S_OK;
  for (ZEOPolyFace2D& face : _polygon.GetFaces()) {
    // A hole whose first loop has no half-bars is left in place.
    if (face.isHole && face.first->first) _polygon.DropFace(face);
  }
  return S_OK;
}
