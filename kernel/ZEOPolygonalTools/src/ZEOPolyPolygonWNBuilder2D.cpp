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
  if (bar) bar->weight = weight;
  return result;
}

namespace {

// The regions that a rule chose, by their rank in the polygon.
class Choice {
 public:
  Choice(ZEOPolyPolygon2D& polygon, ZEOPolyPolygonWNBuilder2D::WindingRule& rule)
      : _isKept(polygon.GetFaces().GetNbRanks()),
        _number(polygon.GetFaces().GetNbRanks()),
        _mergedInto(polygon.GetFaces().GetNbRanks()) {
    std::iota(_mergedInto.begin(), _mergedInto.end(), 0);
    for (ZEOPolyFace2D& region : polygon.GetFaces()) {
      if (region.isHole) continue;
      _isKept[region.rank] = rule.Keep(&region, region.windingNumber);
      _number[region.rank] = _isKept[region.rank] ? region.windingNumber : 0;
    }
  }

  void MergeKeptNeighbours(ZEOPolyPolygon2D& polygon) {
    for (const ZEOPolyBar2D& bar : polygon.GetBars()) {
      if (!IsKept(bar.half[0]) || !IsKept(bar.half[1])) continue;
      const int left = Find(bar.half[0].loop->face->rank), right = Find(bar.half[1].loop->face->rank);
      _mergedInto[std::max(left, right)] = std::min(left, right);
    }
  }

  // Of the region on the left of the half.
  bool IsKept(const ZEOPolyHalfBar2D& half) const { return _isKept[half.loop->face->rank]; }
  int GetNumber(const ZEOPolyHalfBar2D& half) { return _number[Find(half.loop->face->rank)]; }

 private:
  int Find(int region) {
    while (_mergedInto[region] != region) region = _mergedInto[region] = _mergedInto[_mergedInto[region]];
    return region;
  }

  std::vector<char> _isKept;
  std::vector<int> _number, _mergedInto;
};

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
  if (arrangement.BuildFaces(_polygon) != S_OK) return E_FAIL;

  Choice choice(_polygon, rule);
  if (_mode == 0) choice.MergeKeptNeighbours(_polygon);
  std::vector<ZEOPolyHalfBar2D*> borders;  // with a kept region on their left
  for (ZEOPolyBar2D& bar : _polygon.GetBars()) {
    const bool left = choice.IsKept(bar.half[0]), right = choice.IsKept(bar.half[1]);
    if (left == right && !(left ? _mode == 3 : rule.KeepOutside(&bar))) {
      if (const HRESULT result = _polygon.RemoveBar(bar); result < 0) return result;
      continue;
    }
    bar.weight = choice.GetNumber(bar.half[0]) - choice.GetNumber(bar.half[1]);
    for (ZEOPolyHalfBar2D& half : bar.half) {
      if (choice.IsKept(half)) borders.push_back(&half);
    }
  }
  if (const HRESULT result = RemoveVerticesWithoutBars(_polygon); result < 0) return result;

  arrangement.BuildFaces(_polygon);
  for (ZEOPolyFace2D& face : _polygon.GetFaces()) face.isHole = true;
  for (const ZEOPolyHalfBar2D* half : borders) half->loop->face->isHole = false;
  if (_polygon.GetKeepHoles()) return S_OK;
  for (ZEOPolyFace2D& face : _polygon.GetFaces()) {
    if (face.isHole && face.first->first) _polygon.DropFace(face);
  }
  return S_OK;
}
