#include <algorithm>
#include <map>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"
#include "ZEOPolyhedralObjects/ZEOPolyLine.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyRoughOffsetBorderSmoother.h"

using Smoother = ZEOQDPolyRoughOffsetBorderSmoother;

// Returns the edges of the input below a bar of a mesh curve: one, or those on both sides of a vertex. Where curves
// touch, the common point may belong to another border than the curve, `borderOfCurve`.
ZEOListPtrZEOGeometry Smoother::FindBodyEdgesBetweenMCPoints(int from, int to, int borderOfCurve) const {
  const MCPoint &start = _Curves.points[from], &end = _Curves.points[to];
  const MCPoint& known = start.border == borderOfCurve || end.border < 0 ? start : end;
  if (known.border < 0) return {};
  const InputBorder& border = _Curves.borders[known.border];
  const int nbBars = static_cast<int>(border.vertices.size());
  const auto getEdges = [&](int before, int behind) {
    ZEOListPtrZEOGeometry edges;
    for (const int bar : {before, behind}) {
      if (ZEOEdge* edge = _Input.GetEdge(_Curves.borders[known.border], (bar + nbBars) % nbBars))
        edges.AppendOnce(edge);
    }
    return edges;
  };

  const int bar = border.FindBar(known.along);
  const bool isAtVertex = known.along == border.along[bar];
  if (start.border != end.border) {
    const int beside = isAtVertex && &known == &end ? bar - 1 : bar;  // the curve has the direction of the border
    return getEdges(beside, beside);
  }
  if (start.along == end.along) return getEdges(isAtVertex ? bar - 1 : bar, bar);
  const int middle = border.FindBar(border.GetEndOfWay(start.along, border.GetWay(start.along, end.along) / 2));
  return getEdges(middle, middle);
}

ZEOEdge* Smoother::Input::GetEdge(const InputBorder& border, int bar) const {
  const std::vector<int>& vertices = border.vertices;
  const int a = vertices[bar], b = vertices[(bar + 1) % vertices.size()];
  ZEOEdge* edge = nullptr;
  edges.Locate(std::min(a, b), std::max(a, b), edge);
  return edge;
}

namespace {

// Returns the distance that points must keep from each other. The split merges those within two resolutions.
double GetLeastDistance(const MeshCurves& curves) { return 2 * curves.tolerance.ResolutionForLengthTest(); }

// A part of a mesh curve that becomes an edge.
struct Stretch {
  std::vector<int> points;
  ZEOListPtrZEOGeometry origins;
};

// Divides a curve into stretches: where it changes to another edge of the input, and where curves touch. The ends of a
// stretch are never within the least distance of each other.
class Stretches {
 public:
  Stretches(const MeshCurves& curves, const std::vector<int>& nbUses) : _Curves(curves), _NbUses(nbUses) {}

  void Add(Stretch bar) {
    if (!_All.empty() && Continues(_All.back(), bar)) {
      Append(_All.back(), bar);
    } else {
      _All.push_back(std::move(bar));
    }
  }

  // Returns nothing if the curve is too small for edges.
  std::vector<Stretch> Finish() {
    const bool isClosed = _All.front().points.front() == _All.back().points.back();
    if (isClosed && _All.size() > 1 && Continues(_All.back(), _All.front())) {
      Append(_All.back(), _All.front());
      _All.erase(_All.begin());
    }
    MergeShort(isClosed);
    if (isClosed && _All.size() == 1) Halve();
    if (std::ranges::any_of(_All, [&](const Stretch& stretch) { return IsShort(stretch); })) _All.clear();
    return std::move(_All);
  }

 private:
  bool Continues(const Stretch& stretch, const Stretch& next) const {
    return _NbUses[next.points.front()] == 1 && stretch.origins == next.origins;
  }
  static void Append(Stretch& stretch, const Stretch& next) {
    stretch.points.insert(stretch.points.end(), next.points.begin() + 1, next.points.end());
    for (ZEOGeometry* origin : next.origins) stretch.origins.AppendOnce(origin);
  }
  double GetDistance(int a, int b) const { return _Curves.points[a].position.DistanceTo(_Curves.points[b].position); }
  bool IsShort(const Stretch& stretch) const {
    return GetDistance(stretch.points.front(), stretch.points.back()) < GetLeastDistance(_Curves);
  }

  // Merges short stretches with the previous one; with the next one at the start of an open curve, and if only the
  // stretch's start is common with other curves.
  void MergeShort(bool isClosed) {
    const auto isCommon = [&](int point) { return _NbUses[point] > 1; };
    for (std::size_t k = 0; k < _All.size() && _All.size() > 1;) {
      const Stretch& stretch = _All[k];
      if (!IsShort(stretch)) {
        ++k;
        continue;
      }
      const bool isStart = !isClosed && k == 0, isEnd = !isClosed && k + 1 == _All.size();
      const bool keepsStart = isCommon(stretch.points.front()) && !isCommon(stretch.points.back());
      const std::size_t first = isEnd || (!isStart && !keepsStart) ? (k + _All.size() - 1) % _All.size() : k;
      const std::size_t next = (first + 1) % _All.size();
      Append(_All[first], _All[next]);
      _All.erase(_All.begin() + static_cast<std::ptrdiff_t>(next));
      if (next < k) --k;
    }
  }

  // Divides the stretch at the point that is farthest from its ends.
  void Halve() {
    const Stretch whole = std::move(_All[0]);
    const auto middle =
        std::ranges::max_element(whole.points, {}, [&](int point) { return GetDistance(whole.points.front(), point); });
    _All = {{{whole.points.begin(), middle + 1}, whole.origins}, {{middle, whole.points.end()}, whole.origins}};
  }

  const MeshCurves& _Curves;
  const std::vector<int>& _NbUses;  // by point: number of curves that pass it
  std::vector<Stretch> _All;
};

ZEOListValZEOMathPoint GetPositions(const MeshCurves& curves, const Stretch& stretch) {
  const double least = GetLeastDistance(curves);
  const ZEOMathPoint& end = curves.points[stretch.points.back()].position;
  ZEOListValZEOMathPoint positions = {curves.points[stretch.points.front()].position};
  for (const int point : stretch.points) {
    const ZEOMathPoint& position = curves.points[point].position;
    if (position.DistanceTo(positions.Last()) >= least && position.DistanceTo(end) >= least) {
      positions.Append(position);
    }
  }
  positions.Append(end);
  return positions;
}

}  // namespace

HRESULT Smoother::CreateWireForSplit(ZEOBody& wires) {
  std::vector<int> nbUses(_Curves.points.size(), 0);
  for (const MeshCurve& curve : _Curves.curves) {
    const bool isClosed = curve.front() == curve.back();
    for (std::size_t k = isClosed ? 1 : 0; k < curve.size(); ++k) ++nbUses[curve[k]];
  }
  std::map<int, ZEOVertex*> vertexOfPoint;  // shared by curves that touch
  const auto getVertex = [&](int point) -> ZEOVertex& {
    ZEOVertex*& vertex = vertexOfPoint[point];
    if (!vertex) vertex = _ToolKit.BuildPolyVertexInSpace(_Curves.points[point].position);
    return *vertex;
  };

  for (const MeshCurve& curve : _Curves.curves) {
    const int border = _Curves.FindBorderBelow(curve);
    Stretches stretches(_Curves, nbUses);
    for (std::size_t k = 0; k + 1 < curve.size(); ++k) {
      stretches.Add({{curve[k], curve[k + 1]}, FindBodyEdgesBetweenMCPoints(curve[k], curve[k + 1], border)});
    }
    ZEOWire* wire = nullptr;
    for (const Stretch& stretch : stretches.Finish()) {
      const ZEORef<ZEOPolyLine> line(ZEOPolyCreatePolyLine(GetPositions(_Curves, stretch)));
      ZEOEdge* edge = _ToolKit.CreateEdge(getVertex(stretch.points.front()), getVertex(stretch.points.back()),
                                          *_PolyFactory.CreateCurve(*line), 1);
      if (!wire) wire = _PolyFactory.CreateWire();
      wire->AddCell(*edge, 1);
      _WireEdges[edge] = {stretch.origins, border};
    }
    if (wire) wires.AddDomain(*wire);
  }
  return wires.GetNbDomains() > 0 ? S_OK : E_FAIL;
}

int Smoother::FindBorderBelow(const ZEOEdge& edge) const {
  for (const ZEOGeometry* wireEdge : _JournalOfSplit->GetFirsts(edge)) {
    if (const auto found = _WireEdges.find(wireEdge); found != _WireEdges.end()) return found->second.border;
  }
  return -1;
}
