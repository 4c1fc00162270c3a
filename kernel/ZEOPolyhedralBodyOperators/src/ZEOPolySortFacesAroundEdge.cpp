#include "ZEOPolyhedralBodyOperators/ZEOPolySortFacesAroundEdge.h"

#include <algorithm>
#include <cmath>
#include <set>
#include <vector>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOMathematics/ZEOTolerance.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolySurfaceVertexLine.h"
#include "ZEOPolyhedralMathematics/ZEOPolyExactArithmetic.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"

namespace {

// Compares half-planes around a line exactly, by their angle from a first half-plane.
class AroundBar {
 public:
  AroundBar(const ZEOMathPoint& start, const ZEOMathPoint& end, const ZEOMathPoint& first)
      : _start(start), _end(end), _first(first) {
    const ZEOMathVector normal = (end - start) ^ (first - start);
    for (int axis = 1; axis < 3; ++axis) {
      if (std::abs(normal.GetCoord(axis)) > std::abs(normal.GetCoord(_axis))) _axis = axis;
    }
  }

  // Returns a value below 0 if `a` comes before `b`, 0 if both lie in one half-plane.
  int Compare(const ZEOMathPoint& a, const ZEOMathPoint& b) const {
    const int quarterOfA = GetQuarter(a), quarterOfB = GetQuarter(b);
    if (quarterOfA != quarterOfB) return quarterOfA - quarterOfB;
    return quarterOfA % 2 == 0 ? 0 : -_arithmetic.Orient3D(_start, _end, a, b);
  }

 private:
  // Returns 0 in the first half-plane, 1 up to half a turn from it, 2 opposite to it, 3 beyond.
  int GetQuarter(const ZEOMathPoint& point) const {
    const int turn = _arithmetic.Orient3D(_start, _end, _first, point);
    if (turn != 0) return turn > 0 ? 1 : 3;
    return GetSideInPlane(point) * GetSideInPlane(_first) < 0 ? 2 : 0;
  }
  int GetSideInPlane(const ZEOMathPoint& point) const {
    return _arithmetic.Orient2D(See(_start), See(_end), See(point));
  }
  ZEOMathPoint2D See(const ZEOMathPoint& p) const { return {p.GetCoord((_axis + 1) % 3), p.GetCoord((_axis + 2) % 3)}; }

  const ZEOPolyExactArithmetic _arithmetic{2};
  const ZEOMathPoint &_start, &_end, &_first;
  int _axis = 0;  // the axis along which the plane of the first half-plane is seen best
};

// One side of a face along the edge.
struct Sheet {
  int position;  // in the caller's lists
  const ZEOFace* face;
  const ZEODomain* shell;
  int side;                          // 1 or -1 as the border of the sheet runs along the edge or against it
  int orientation;                   // of the face in the shell
  std::vector<ZEOMathPoint> apexes;  // of the triangles at its bars, in the order of the edge
};

// Reads the points of the edge and, for each bar, the far corner of the triangle on the requested side, seen along the
// face's normal. Returns false if the face has no triangle at a bar.
bool ReadBars(const ZEOEdge& edge, const ZEOFace& face, int side, bool isInside, std::vector<ZEOMathPoint>& points,
              std::vector<ZEOMathPoint>& apexes) {
  short ofCurve = 1, onSurface = 1;
  const auto* curve = ZEOKVXCast<ZEOGeoPolyCurveOnSurface>(
      edge.GetCurveOnFace(face, isInside ? ZEOOrientationUnknown : static_cast<short>(side), &ofCurve));
  if (!curve || !face.GetPolySurface(&onSurface)) return false;
  const ZEOIPolySurfaceVertexLine& line = *curve->GetVertexLine();
  const ZEOPolyMeshView mesh = curve->GetSurface()->GetMesh()->GetView();
  const bool isOnLeft = side * ofCurve * onSurface > 0;
  ZEORawCollint triangles;
  line.GetTriangles(isOnLeft ? &triangles : nullptr, isOnLeft ? nullptr : &triangles);
  points.clear();
  apexes.clear();
  for (int rank = 1; rank <= line.GetNbVertices(); ++rank) points.push_back(mesh.position[line.GetVertexId(rank)]);
  for (int bar = 1; bar <= triangles.Size(); ++bar) {
    if (triangles[bar] == 0) return false;
    for (const int corner : mesh.GetVertices(triangles[bar])) {
      if (corner != line.GetVertexId(bar) && corner != line.GetVertexId(bar + 1)) {
        apexes.push_back(mesh.position[corner]);
      }
    }
  }
  if (ofCurve == -1) {
    std::reverse(points.begin(), points.end());
    std::reverse(apexes.begin(), apexes.end());
  }
  return !apexes.empty() && apexes.size() + 1 == points.size();
}

// Sheets in the same half-plane.
using Group = std::vector<const Sheet*>;

std::vector<Group> SortAtBar(const std::vector<Sheet>& sheets, const std::vector<ZEOMathPoint>& points, int bar) {
  const AroundBar around(points[bar], points[bar + 1], sheets.front().apexes[bar]);
  const auto compare = [&](const Sheet* a, const Sheet* b) { return around.Compare(a->apexes[bar], b->apexes[bar]); };
  Group sorted;
  for (const Sheet& sheet : sheets) sorted.push_back(&sheet);
  std::stable_sort(sorted.begin(), sorted.end(), [&](const Sheet* a, const Sheet* b) { return compare(a, b) < 0; });
  std::vector<Group> groups;
  for (const Sheet* sheet : sorted) {
    if (groups.empty() || compare(groups.back().back(), sheet) != 0) groups.emplace_back();
    groups.back().push_back(sheet);
  }
  return groups;
}

// Returns how far two sheets separate at a bar, measured where the smaller triangle ends. The direction of a short bar
// is uncertain, the more so the farther an apex lies from it along the bar. So the result is reduced in that
// proportion.
double GetGap(const Sheet& a, const Sheet& b, const std::vector<ZEOMathPoint>& points, int bar) {
  ZEOMathVector along = points[bar + 1] - points[bar];
  const double length = along.Norm();
  if (length == 0) return 0;
  along = 1 / length * along;
  double farthest = length;
  const auto getWayOff = [&](const Sheet& sheet) {
    const ZEOMathVector way = sheet.apexes[bar] - points[bar];
    farthest = std::max(farthest, std::abs(way * along));
    return way - (way * along) * along;
  };
  const ZEOMathVector one = getWayOff(a), two = getWayOff(b);
  const double longer = std::sqrt(std::max(one.SquareNorm(), two.SquareNorm()));
  if (longer == 0) return 0;
  const double gap =
      one * two < 0 ? std::sqrt(std::min(one.SquareNorm(), two.SquareNorm())) : (one ^ two).Norm() / longer;
  return gap * length / farthest;
}

struct SortedSheets {
  int bar = 0;
  std::vector<Group> groups;

  // Returns the distance of each sheet from the next one.
  std::vector<double> GetGaps(const std::vector<ZEOMathPoint>& points) const {
    Group sheets;
    for (const Group& group : groups) sheets.insert(sheets.end(), group.begin(), group.end());
    std::vector<double> gaps;
    for (std::size_t k = 0; k < sheets.size(); ++k)
      gaps.push_back(GetGap(*sheets[k], *sheets[(k + 1) % sheets.size()], points, bar));
    return gaps;
  }
};

// Sheets that touch at one bar of the edge may separate at another. Uses the bar at which most sheets can be
// distinguished, and of these the one with the largest gaps.
SortedSheets SortAtBestBar(const std::vector<Sheet>& sheets, const std::vector<ZEOMathPoint>& points, double clearGap) {
  std::set<std::pair<const ZEOFace*, int>> different;
  for (const Sheet& sheet : sheets) different.emplace(sheet.face, sheet.side);
  SortedSheets best;
  double bestGap = -1;
  const int nbBars = static_cast<int>(points.size()) - 1;
  for (int k = 0; k < nbBars && (best.groups.size() < different.size() || bestGap <= clearGap); ++k) {
    const int bar = (nbBars / 2 + k) % nbBars;
    SortedSheets sorted{bar, SortAtBar(sheets, points, bar)};
    const double gap = std::ranges::min(sorted.GetGaps(points));
    if (std::pair(sorted.groups.size(), gap) <= std::pair(best.groups.size(), bestGap)) continue;
    best = std::move(sorted);
    bestGap = gap;
  }
  return best;
}

// Move a sheet of the given shell to the front or the back. Return false if there is none.
bool MoveToFront(Group& group, const ZEODomain* shell) {
  const auto found =
      std::find_if(group.begin(), group.end(), [&](const Sheet* sheet) { return sheet->shell == shell; });
  if (found == group.end()) return false;
  std::rotate(group.begin(), found, found + 1);
  return true;
}
bool MoveToBack(Group& group, const ZEODomain* shell) {
  std::reverse(group.begin(), group.end());
  const bool isFound = MoveToFront(group, shell);
  std::reverse(group.begin(), group.end());
  return isFound;
}

// Arranges coinciding sheets so that no shell gets between two sheets of another one that could be neighbours.
void ArrangeGroups(std::vector<Group>& groups) {
  const auto single = std::find_if(groups.begin(), groups.end(), [](const Group& group) { return group.size() == 1; });
  if (single != groups.end()) std::rotate(groups.begin(), single, groups.end());
  for (std::size_t k = 1; k < groups.size(); ++k) {
    if (groups[k].size() == 1 || MoveToFront(groups[k], groups[k - 1].back()->shell)) continue;
    MoveToBack(groups[k], groups[(k + 1) % groups.size()].front()->shell);
  }
}

}  // namespace

HRESULT ZEOPolySortAroundBar(const ZEOMathPoint& start, const ZEOMathPoint& end, const ZEOListValZEOMathPoint& apexes,
                             ZEORawCollint& order) {
  order.RemoveAll();
  if (apexes.Size() == 0) return S_OK;
  const AroundBar around(start, end, apexes[1]);
  for (int position = 1; position <= apexes.Size(); ++position) order.Append(position);
  order.Sort([&](int a, int b) { return around.Compare(apexes[a], apexes[b]); });
  for (int k = 1; k < order.Size(); ++k) {
    if (around.Compare(apexes[order[k]], apexes[order[k + 1]]) == 0) return S_FALSE;
  }
  return S_OK;
}

HRESULT ZEOPolySortFacesAroundEdge(const ZEOEdge& edge, const ZEOListPtrZEOFace& faces, const ZEORawCollint& sides,
                                   const ZEOListPtrZEODomain& shells, const ZEORawCollint& orientations,
                                   ZEORawCollint& order, ZEORawCollint& firstSides, ZEORawCollint* areClear) {
  order.RemoveAll();
  firstSides.RemoveAll();
  if (areClear) areClear->RemoveAll();
  std::vector<Sheet> sheets;
  for (int position = 1; position <= faces.Size(); ++position) {
    for (const int side : {1, -1}) {
      if (sides[position] != 0 && sides[position] != side) continue;
      sheets.push_back({position, faces[position], shells[position], side, orientations[position], {}});
    }
  }
  // Operators may have moved each of two sheets by a little more than the resolution.
  const double clearGap = 3 * edge.GetContainer()->GetTolerance().GetResolution();
  SortedSheets sorted;
  std::vector<double> gaps(2, HUGE_VAL);
  if (sheets.size() < 3) {  // any order is right
    for (const Sheet& sheet : sheets) sorted.groups.push_back({&sheet});
  } else {
    std::vector<ZEOMathPoint> points;
    for (Sheet& sheet : sheets) {
      if (!ReadBars(edge, *sheet.face, sheet.side, sides[sheet.position] == 0, points, sheet.apexes)) return E_FAIL;
      if (sheet.apexes.size() != sheets.front().apexes.size()) return E_FAIL;
    }
    sorted = SortAtBestBar(sheets, points, clearGap);
    ArrangeGroups(sorted.groups);
    gaps = sorted.GetGaps(points);
  }
  for (const Group& group : sorted.groups) {
    for (const Sheet* sheet : group) {
      if (areClear) areClear->Append(gaps[order.Size()] > clearGap);
      order.Append(sheet->position);
      firstSides.Append(sheet->side * sheet->orientation == 1 ? 0 : 1);
    }
  }
  return S_OK;
}
