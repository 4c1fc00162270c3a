#include "ZEOQDPolyPlanarProjectLoopsEngine.h"

#include <algorithm>
#include <cstdlib>
#include <ranges>

#include "CoveredSquares.h"
#include "WQ2CLAMP/ZEODisjointSets.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOPolygonalTools/ZEOPolyArrangement2D.h"
#include "ZEOPolygonalTools/ZEOPolyIterators2D.h"
#include "ZEOPolygonalTools/ZEOPolyPolygonTools2D.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"

unsigned char ZEOQDPolyPlanarWindingRule::Keep(ZEOPolyFace2D* region, int windingNumber) {
  if (windingNumber < 0) {
    double border = 0;
    ZEOPolyFaceLoopIter2D loops(region);
    while (const ZEOPolyLoop2D* loop = loops.Next()) {
      ZEOPolyLoopBarIter2D bars(loop);
      ZEOPolyVertex2D* start;
      while (const ZEOPolyBar2D* bar = bars.Next(start)) {
        border += bar->GetStart()->position.DistanceTo(bar->GetEnd()->position);
      }
    }
    _WidthFromBehind = std::max(_WidthFromBehind, 2 * ZEOPolyPolygonTools2D::GetArea(region) / border);
  }
  return windingNumber != 0;
}

unsigned char ZEOQDPolyPlanarWindingRule::KeepOutside(const ZEOPolyBar2D* bar) {
  const auto* sources = ZEOQDPolyPlanarSources::GetSet(bar);
  return sources && std::any_of(sources->begin(), sources->end(),
                                [&](const auto& source) { return lines.contains(source.member); });
}

// Only the sum of the orientations of each edge counts: an edge between two faces that lie on different sides of it
// isn't a border.
HRESULT ZEOQDPolyPlanarProjectLoopsEngine::AddOperandFace(const ZEOListPtrZEOEdge& edges,
                                                          const ZEORawCollint& orientations, bool isCounterClockwise) {
  if (orientations.Size() != edges.Size()) return E_FAIL;
  std::vector<std::pair<const ZEOVertex*, int>> ends;  // as many edges start at a vertex as end there
  ends.reserve(2 * edges.Size());
  for (int i = 1; i <= edges.Size(); ++i) {
    const ZEOEdge* edge = edges[i];
    if (!edge || !edge->GetStartVertex() || !edge->GetEndVertex()) return E_FAIL;
    ends.emplace_back(edge->GetStartVertex(), orientations[i]);
    ends.emplace_back(edge->GetEndVertex(), -orientations[i]);
  }
  std::ranges::sort(ends);
  int balance = 0;
  for (std::size_t k = 0; k < ends.size(); ++k) {
    balance += ends[k].second;
    const bool isLast = k + 1 == ends.size() || ends[k + 1].first != ends[k].first;
    if (isLast && balance != 0) return E_FAIL;
  }

  int first = 0;
  for (int i = 1; i <= edges.Size(); ++i) {
    int number = _NumberOf.Get(edges[i]);
    if (number == 0) {
      number = _Sources.Add(*edges[i], 0);
      _NumberOf.Insert(edges[i], number);
    }
    _Sources.GetMultiplicity(number) += isCounterClockwise ? orientations[i] : -orientations[i];
    if (orientations[i] == 0) _Union.lines.insert(number);
    if (i == 1) first = number;
    if (i > 1) _Fellows.emplace_back(first, number);
  }
  return S_OK;
}

// ---------------------------------------------------------------------------------------------------------------------
// The polygon

namespace {

constexpr int FewBars = 300;  // the overlay is fast with so few

}  // namespace

// The cost of the overlay depends on the number of crossings, including hidden ones. So if there are many bars,
// adjacent faces are united first, and only their outlines are intersected with all others.
HRESULT ZEOQDPolyPlanarProjectLoopsEngine::FillPolygon() {
  constexpr int ManyBars = 1000;
  int nbBars = 0;
  const std::vector<int> borders = FindBorders(nbBars);
  if (nbBars <= FewBars || _Selection || _KeepsInnerEdges) return AddEdges(_Polygon, borders);
  std::vector<Group> groups = FindGroups(borders);
  if (nbBars < ManyBars && groups.size() > 1) return AddEdges(_Polygon, borders);
  return UniteGroups(_Polygon, groups);
}

std::vector<int> ZEOQDPolyPlanarProjectLoopsEngine::FindBorders(int& nbBars) const {
  std::vector<int> borders;
  for (int number = 1; number <= _NumberOf.Size(); ++number) {
    const ZEOGeoPolyCurve* curve = _Sources.GetEdge(number)->GetPolyCurve();
    if (!curve || !(IsBorder(number) || _KeepsInnerEdges)) continue;
    borders.push_back(number);
    nbBars += curve->GetNbPoints() - 1;
  }
  return borders;
}

// Faces with common edges or vertices form a group.
std::vector<ZEOQDPolyPlanarProjectLoopsEngine::Group> ZEOQDPolyPlanarProjectLoopsEngine::FindGroups(
    const std::vector<int>& borders) const {
  ZEODisjointSets sets(_NumberOf.Size() + 1);
  for (const auto& [edge, fellow] : _Fellows) sets.Join(edge, fellow);
  ZEOMapOfPtrToInt edgeAt;
  for (int number = 1; number <= _NumberOf.Size(); ++number) {
    const ZEOEdge& edge = *_Sources.GetEdge(number);
    for (const ZEOVertex* vertex : {edge.GetStartVertex(), edge.GetEndVertex()}) {
      const int other = edgeAt.Get(vertex);
      if (other > 0) sets.Join(other, number);
      if (other == 0) edgeAt.Insert(vertex, number);
    }
  }

  std::vector<Group> groups;
  std::vector<int> rankOf(_NumberOf.Size() + 1, -1);
  for (const int number : borders) {
    const ZEOEdge& edge = *_Sources.GetEdge(number);
    int& rank = rankOf[sets.Find(number)];
    if (rank < 0) {
      rank = static_cast<int>(groups.size());
      ZEOMathPoint place;
      edge.GetStartVertex()->GetPoint(place);
      ProjectPoint2D(place, groups.emplace_back().place);
    }
    groups[rank].edges.push_back(number);
    groups[rank].nbBars += edge.GetPolyCurve()->GetNbPoints() - 1;
  }
  return groups;
}

// Adds each edge once, with the orientation and the weight of its sum.
HRESULT ZEOQDPolyPlanarProjectLoopsEngine::AddEdges(ZEOPolyPolygon2D& polygon, const std::vector<int>& edges) {
  ZEOMapOfPtrToPtr vertexOf;
  const auto getVertex = [&](ZEOVertex& source, ZEOPolyVertex2D*& vertex) -> HRESULT {
    if (vertexOf.Locate(&source, vertex)) return S_OK;
    ZEOMathPoint point;
    source.GetPoint(point);
    if (AddVertex(polygon, point, _Sources.Add(source, 0), vertex) < 0) return E_FAIL;
    return vertexOf.Insert(&source, vertex);
  };
  for (const int number : edges) {
    const int sum = _Sources.GetMultiplicity(number);
    const ZEOEdge& edge = *_Sources.GetEdge(number);
    ZEOPolyVertex2D *start = nullptr, *end = nullptr;
    if (getVertex(*edge.GetStartVertex(), start) < 0 || getVertex(*edge.GetEndVertex(), end) < 0) return E_FAIL;
    if (sum < 0) std::swap(start, end);
    if (AddBars(polygon, number, sum < 0 ? -1 : 1, start, end, std::abs(sum)) < 0) return E_FAIL;
  }
  return S_OK;
}

HRESULT ZEOQDPolyPlanarProjectLoopsEngine::AddGroups(ZEOPolyPolygon2D& polygon, std::span<const Group> groups) {
  for (const Group& group : groups) {
    if (AddEdges(polygon, group.edges) < 0) return E_FAIL;
  }
  return S_OK;
}

namespace {

// Moves the bars to another polygon, together with their sources.
void MoveBars(ZEOPolyPolygon2D& from, ZEOPolyPolygon2D& polygon) {
  std::vector<ZEOPolyVertex2D*> vertexOf(from.GetVertices().GetNbRanks());
  for (const ZEOPolyVertex2D& vertex : from.GetVertices()) {
    polygon.AddVertex(vertex.position, vertexOf[vertex.rank]);
    Poly::SetAttribute(vertexOf[vertex.rank], vertex.attribute);
  }
  for (const ZEOPolyBar2D& bar : from.GetBars()) {
    ZEOPolyBar2D* moved = nullptr;
    polygon.AddBar(vertexOf[bar.GetStart()->rank], vertexOf[bar.GetEnd()->rank], moved);
    Poly::SetAttribute(moved, bar.attribute);
    Poly::SetWeight(moved, bar.weight);
  }
}

// Sorts the groups along the longer side of their common box.
template <class Groups>
void SortByPlace(Groups& groups) {
  const auto getX = [](const auto& group) { return group.place.GetX(); };
  const auto getY = [](const auto& group) { return group.place.GetY(); };
  const auto [left, right] = std::ranges::minmax(groups | std::views::transform(getX));
  const auto [low, high] = std::ranges::minmax(groups | std::views::transform(getY));
  if (right - left > high - low) {
    std::ranges::stable_sort(groups, {}, getX);
  } else {
    std::ranges::stable_sort(groups, {}, getY);
  }
}

}  // namespace

// Fills the polygon with the outlines of two halves of the groups, each of which is computed in the same way. Faces
// that are seen from behind subtract from what others cover, so that a half with such faces is added without being
// united.
HRESULT ZEOQDPolyPlanarProjectLoopsEngine::UniteGroups(ZEOPolyPolygon2D& polygon, std::span<Group> groups) {
  int nbBars = 0;
  for (const Group& group : groups) nbBars += group.nbBars;
  if (nbBars <= FewBars || (groups.size() == 1 && !_IsAnyFaceFolded)) return AddGroups(polygon, groups);
  if (groups.size() == 1) {
    ZEOPolyPolygon2D contours;
    if (AddGroups(contours, groups) < 0 || ClearCoveredPlaces(contours) < 0) return E_FAIL;
    MoveBars(contours, polygon);
    return S_OK;
  }

  const std::size_t middle = groups.size() / 2;
  SortByPlace(groups);
  for (const std::span<Group> half : {groups.first(middle), groups.subspan(middle)}) {
    if (half.size() == 1 && !_IsAnyFaceFolded) {
      if (AddGroups(polygon, half) < 0) return E_FAIL;
      continue;
    }
    ZEOPolyPolygon2D outline;
    if (UniteGroups(outline, half) < 0 || Overlay(outline) < 0) return E_FAIL;
    if (_Union.TakeWidthFromBehind() <= _Tolerance.ResolutionForLengthTest()) {
      MoveBars(outline, polygon);
    } else if (AddGroups(polygon, half) < 0) {
      return E_FAIL;
    }
  }
  return S_OK;
}

// Connected faces may hide each other, like the teeth of a comb.
HRESULT ZEOQDPolyPlanarProjectLoopsEngine::ClearCoveredPlaces(ZEOPolyPolygon2D& polygon) {
  constexpr double Smallest = 4.0;
  ZEOQDPolyPlanarProjectObserver2D observer(_Sources);
  polygon.RegisterObserver(&observer);
  const double resolution = _Tolerance.ResolutionForLengthTest();
  HRESULT result = CoveredSquares(polygon, Smallest * resolution).ClearPolygon();
  if (result >= 0) {
    const ZEOPolyArrangement2D arrangement(MakeOverlayOptions(_Options.sweepFactor.has_value()));
    result = arrangement.RemoveCoveredBars(polygon, 2 * resolution);
  }
  polygon.UnregisterObserver(&observer);
  return result;
}

HRESULT ZEOQDPolyPlanarProjectLoopsEngine::RunOverlay(ZEOPolyPolygon2D& polygon,
                                                      const ZEOPolyPolygonOverlayOptions2D& options,
                                                      ZEOPolyPolygonObserver2D& observer) {
  polygon.SetKeepHoles(1);  // holes are needed as regions beside the wires
  return ZEOPolyPolygonWNBuilder2D(options, &polygon, &observer, _KeepsInnerEdges ? 3 : 0)
      .Run(_Selection ? *_Selection : _Union);
}
