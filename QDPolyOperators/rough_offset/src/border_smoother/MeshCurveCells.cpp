/*
 * Cuts a piece of the offset mesh along curves into cells, and gives the cells winding numbers
 * from which the outline of the positive region follows. Cut() must come first: it splits each
 * triangle that the curves touch with a planar arrangement, merges the untouched triangles to
 * larger cells, and records passages between neighbouring cells with the change of the number
 * across them. NumberFromBorder() or NumberFromPlaces() then spreads numbers through these
 * passages. GetOutline() reads the numbers last, and returns the lines between positive and other
 * cells.
 */
#include "MeshCurveCells.h"

#include <algorithm>
#include <climits>
#include <deque>
#include <limits>
#include <queue>
#include <span>
#include <tuple>
#include <utility>

#include "WQ2CLAMP/ZEODisjointSets.h"
#include "ZEOMathematics/ZEOMathPoint2D.h"
#include "ZEOPolygonalTools/ZEOPolyArrangement2D.h"
#include "ZEOPolygonalTools/ZEOPolyPolygon2D.h"
#include "ZEOPolygonalTools/ZEOPolyPolygonObserver2D.h"

namespace {

constexpr int Unknown = INT_MIN;  // winding number of a cell that can't be reached because all passages are too small

// The plane of a triangle, seen from the tip of its normal.
class Chart {
 public:
  // The second axis is the normal crossed with the first one, so the corners run counterclockwise
  // in the chart and the inside is on the left of each side. Corners (0,0,0), (2,0,0), (0,3,0)
  // project to (0,0), (2,0), (0,3).
  explicit Chart(const std::array<ZEOMathPoint, 3>& corners)
      : _Origin(corners[0]),
        _X(corners[1] - corners[0]),
        _Y(((corners[1] - corners[0]) ^ (corners[2] - corners[0])) ^ _X) {}

  ZEOMathPoint2D Project(const ZEOMathPoint& point) const {
    const ZEOMathVector way = point - _Origin;
    return {way * _X, way * _Y};
  }
  // Inverts Project() for points in the plane. This needs axes of unit length at right angles to
  // each other.
  ZEOMathPoint Lift(const ZEOMathPoint2D& point) const { return _Origin + (point.GetX() * _X + point.GetY() * _Y); }

 private:
  ZEOMathPoint _Origin;
  // _Y is computed from _X, so _X must stay declared before it.
  ZEOMathDirection _X, _Y;
};

}  // namespace

// ---------------------------------------------------------------------------------------------------------------------
// One triangle

class MeshCurveCells::Cutter : public ZEOPolyPolygonObserver2D {
 public:
  Cutter(MeshCurveCells& cells, int triangle)
      : _Cells(cells),
        _Triangle(triangle),
        _Chart(cells._Curves.offset.GetTrianglePoints(cells._Bars.GetTriangleId(triangle))) {}

  // The sides go in before the bars, so that the corners get the ranks 0 to 2, on which GetWay()
  // and FindSides() rely. The observer must be registered before the arrangement runs, or merges
  // and splits would be missed and nodes and curve bars would get lost.
  HRESULT Run(std::span<const std::pair<int, MCBar>> bars) {
    AddSides();
    for (const auto& [triangle, bar] : bars) AddBar(bar);
    ZEOPolyPolygonOverlayOptions2D options;
    options.SetOverlayingTolerance(_Cells._Resolution);
    const ZEOPolyArrangement2D arrangement(options);
    _Polygon.RegisterObserver(this);
    if (const HRESULT result = arrangement.Run(_Polygon); result < 0) return result;
    if (const HRESULT result = arrangement.BuildFaces(_Polygon); result < 0) return result;
    TakeLines();
    return S_OK;
  }

 private:
  // The polygon keeps only one of the two vertices, but lines in other triangles may still refer
  // to the node of the merged one. JoinNodes() later makes both the same.
  HRESULT PrepareToMergeVertices(ZEOPolyVertex2D* kept, ZEOPolyVertex2D* merged) override {
    _Cells._Joins.emplace_back(_Nodes[kept->rank], _Nodes[merged->rank]);
    return S_OK;
  }
  // Both parts of a split bar come from the same curve bar.
  HRESULT ReactToSplitBar(ZEOPolyBar2D* bar, ZEOPolyVertex2D*, ZEOPolyBar2D* newBar) override {
    newBar->attribute = bar->attribute;
    return S_OK;
  }
  // If a curve runs along a side, the side may be the bar that is kept. It then takes over the
  // record of the curve, which the outline needs.
  HRESULT PrepareToMergeBars(ZEOPolyBar2D* kept, ZEOPolyBar2D* merged) override {
    if (!kept->attribute) kept->attribute = merged->attribute;
    return S_OK;
  }

  // Adds the sides of the triangle and all points on them. This includes points that only bars in neighbouring
  // triangles reach, so that a side is cut in the same way for both triangles.
  void AddSides() {
    const std::array<int, 3>& corners = _Cells._Bars.GetCorners(_Triangle);
    for (const int corner : corners) AddVertex(_Cells.GetNodeOfVertex(corner));
    for (int k = 0; k < 3; ++k) {
      ZEOPolyBar2D* side = nullptr;
      _Polygon.AddBar(&_Polygon.GetVertices()[k], &_Polygon.GetVertices()[(k + 1) % 3], side);
      // Sides aren't part of a curve, so crossing one mustn't change the winding number.
      side->weight = 0;
      const auto [low, high] = std::minmax({corners[k], corners[(k + 1) % 3]});
      const auto& points = _Cells._PointsOnBars;
      // The points are sorted by low vertex, high vertex and point. A side between vertices 7 and
      // 4 therefore starts its search at {4, 7, 0}, and ends at the first entry with another pair.
      for (auto point = std::ranges::lower_bound(points, std::array{low, high, 0});
           point != points.end() && (*point)[0] == low && (*point)[1] == high; ++point) {
        AddVertex((*point)[2]);
      }
    }
  }

  void AddBar(const MCBar& bar) {
    ZEOPolyBar2D* added = nullptr;
    _Polygon.AddBar(GetVertex(bar.idPt1), GetVertex(bar.idPt2), added);
    added->attribute = &_Records.emplace_back(bar);
  }

  // A curve point at a mesh vertex is replaced by the node of that vertex, so that the bar ends at
  // the corner that AddSides() has added and not at a second vertex in the same place. Bars that
  // share a point also share its vertex.
  ZEOPolyVertex2D* GetVertex(int point) {
    const ZEOPolyMeshPointDef& place = _Cells._Curves.points[point].place;
    const int node = place.GetType() == 1 ? _Cells.GetNodeOfVertex(place.GetVertexId(0)) : point;
    const auto found = _VertexOfNode.find(node);
    return found != _VertexOfNode.end() ? found->second : AddVertex(node);
  }

  ZEOPolyVertex2D* AddVertex(int node) {
    ZEOPolyVertex2D* vertex = nullptr;
    _Polygon.AddVertex(_Chart.Project(_Cells.GetPosition(node)), vertex);
    // The position in _Nodes must equal the rank of the vertex, so each vertex added here needs
    // exactly one entry.
    _Nodes.push_back(node);
    _VertexOfNode[node] = vertex;
    return vertex;
  }

  // Fills _Nodes up to the requested rank without gaps. With 5 known nodes, a request for rank 7
  // creates crossings for the ranks 5, 6 and 7.
  int GetNode(const ZEOPolyVertex2D& vertex) {
    // Vertices without a node were added by the arrangement: they are crossings.
    while (vertex.rank >= static_cast<int>(_Nodes.size())) {
      const ZEOPolyVertex2D& crossing = _Polygon.GetVertices()[static_cast<int>(_Nodes.size())];
      _Nodes.push_back(_Cells.AddCrossing(_Triangle, _Chart.Lift(crossing.position)));
    }
    return _Nodes[vertex.rank];
  }

  // Returns -1 outside the triangle. Other faces get the next free cell number when they are first
  // met, and this number is unique across all triangles.
  int GetCell(const ZEOPolyHalfBar2D& half) {
    const ZEOPolyFace2D& face = *half.loop->face;
    if (face.isHole) return -1;
    _CellOfFace.resize(std::max<std::size_t>(_CellOfFace.size(), face.rank + 1), -1);
    int& cell = _CellOfFace[face.rank];
    if (cell < 0) cell = _Cells._NbCells++;
    return cell;
  }

  // Sorts the bars by what lies beside them. With cells on both sides, a line is inside the
  // triangle. With one cell, it lies on a side, and is turned so that the cell is on its left.
  void TakeLines() {
    for (const ZEOPolyBar2D& bar : _Polygon.GetBars()) {
      Line line{.triangle = _Triangle,
                .from = GetNode(*bar.GetStart()),
                .to = GetNode(*bar.GetEnd()),
                .left = GetCell(bar.half[0]),
                .right = GetCell(bar.half[1]),
                .weight = bar.weight};
      if (bar.attribute) line.bar = *static_cast<const MCBar*>(bar.attribute);
      if (line.left >= 0 && line.right >= 0) {
        _Cells._Lines.push_back(line);
      } else if (line.left >= 0 || line.right >= 0) {
        AddLineOnSide(line.left < 0 ? Invert(line) : line, FindSides(bar)[0]);
      } else {
        // Two sides coincide near their common corner. A cell without width lies between them.
        line.left = _Cells._NbCells++;
        const auto [side, other, far] = FindSides(bar);
        const bool isAlong = (bar.GetEnd()->position - bar.GetStart()->position) * GetWay(side) > 0;
        // The two sides run in opposite directions here, so the bar follows one of them and its
        // reverse the other. The whole weight goes to the first line and none to the second: a
        // path through both then counts the curve once.
        AddLineOnSide(line, isAlong ? side : other);
        std::swap(line.from, line.to);
        line.weight = 0;
        AddLineOnSide(line, isAlong ? other : side);
      }
    }
  }

  // The weight is what the number gains from right to left. In the other direction the same step
  // has the opposite sign: 1 becomes -1.
  static Line Invert(Line line) {
    std::swap(line.from, line.to);
    std::swap(line.left, line.right);
    line.weight = -line.weight;
    return line;
  }

  // Side 2 of triangle 4 is the half-bar 14. The index is taken before the line is added, so it
  // refers to this line.
  void AddLineOnSide(Line line, int side) {
    line.half = 3 * _Triangle + side;
    _Cells._Sides.emplace_back(line.half, static_cast<int>(_Cells._Lines.size()));
    _Cells._Lines.push_back(line);
  }

  ZEOMathVector2D GetWay(int side) {
    return _Polygon.GetVertices()[(side + 1) % 3].position - _Polygon.GetVertices()[side].position;
  }

  // Returns the sides of the triangle, the one nearest to the bar first.
  std::array<int, 3> FindSides(const ZEOPolyBar2D& bar) {
    // The middle is compared with the endless lines through the sides. Near a corner two of them
    // are almost equally close, which is why TakeLines() uses the first two when sides coincide.
    const ZEOMathPoint2D middle = 0.5 * bar.GetStart()->position + 0.5 * bar.GetEnd()->position;
    std::array<int, 3> sides = {0, 1, 2};
    std::ranges::sort(sides, {}, [&](int side) {
      return ZEOMathLine2D(_Polygon.GetVertices()[side].position, GetWay(side)).SquareDistanceTo(middle);
    });
    return sides;
  }

  MeshCurveCells& _Cells;
  const int _Triangle;
  const Chart _Chart;
  ZEOPolyPolygon2D _Polygon;
  // A deque keeps its elements in place when it grows at the end. In a vector, the attributes
  // would be left pointing to freed memory.
  std::deque<MCBar> _Records;  // referenced by the attributes of the polygon's bars
  std::vector<int> _Nodes;     // by rank of the polygon's vertex
  std::map<int, ZEOPolyVertex2D*> _VertexOfNode;
  std::vector<int> _CellOfFace;  // by rank of the face
};

// ---------------------------------------------------------------------------------------------------------------------
// All triangles

MeshCurveCells::MeshCurveCells(const MeshCurves& curves, const OffsetSubMesh& piece)
    : _Curves(curves),
      _Resolution(curves.tolerance.ResolutionForLengthTest()),
      _NbPoints(static_cast<int>(curves.points.size())),
      _Bars(*piece.mesh) {}

// Added nodes are numbered after the points of the curves: with 100 points, the third added node
// is 102. The weights place the crossing on the offset mesh relative to the triangle's corners.
int MeshCurveCells::AddCrossing(int triangle, const ZEOMathPoint& position) {
  const int triangleId = _Bars.GetTriangleId(triangle);
  const std::array<ZEOMathPoint, 3> corners = _Curves.offset.GetTrianglePoints(triangleId);
  double weights[3] = {1, 0, 0};
  ZEOMathGetBarycentricWeights(position, corners.data(), 3, weights);
  MCPoint& node = _Added.emplace_back();
  node.position = position;
  node.place.SetTriangle(triangleId, _Curves.offset.GetVertices(triangleId).data(), weights);
  return _NbPoints + static_cast<int>(_Added.size()) - 1;
}

// The order of the steps matters. Triangles are cut in ascending order, so _Lines stays sorted by
// triangle, as FindCell() needs. Whole triangles can be joined only when all cut ones are marked
// with -1, nodes only when all of them exist, and passages need the cells of both kinds of
// triangles.
HRESULT MeshCurveCells::Cut(const std::vector<int>& curves) {
  std::vector<std::pair<int, MCBar>> bars;
  if (CollectBars(curves, bars) < 0) return E_FAIL;
  _CellOfTriangle.assign(_Bars.GetNbTriangles(), 0);
  for (auto bar = bars.begin(); bar != bars.end();) {
    const auto first = bar;
    while (bar != bars.end() && bar->first == first->first) ++bar;
    if (Cutter(*this, first->first).Run({first, bar}) < 0) return E_FAIL;
    _CellOfTriangle[first->first] = -1;
  }
  JoinWholeTriangles();
  JoinNodes();
  FindPassages();
  return S_OK;
}

// Assigns each bar to a triangle that contains both its ends, and collects the points on mesh bars
// for AddSides(). Fails if the ends share no triangle, or if that triangle isn't in this piece.
HRESULT MeshCurveCells::CollectBars(const std::vector<int>& curves, std::vector<std::pair<int, MCBar>>& bars) {
  for (const int curve : curves) {
    const MeshCurve& points = _Curves.curves[curve];
    for (std::size_t k = 0; k < points.size(); ++k) {
      const ZEOPolyMeshPointDef& place = _Curves.points[points[k]].place;
      if (place.GetType() == 1) _Joins.emplace_back(points[k], GetNodeOfVertex(place.GetVertexId(0)));
      if (place.GetType() == 2) {
        const auto [low, high] = std::minmax({place.GetVertexId(0), place.GetVertexId(1)});
        _PointsOnBars.push_back({low, high, points[k]});
      }
      if (k == 0) continue;
      // If the bar follows a side, the first triangle gets it.
      const auto around = _Curves.offset.GetCommonTriangles(_Curves.points[points[k - 1]].place, place);
      const int triangle = around.empty() ? -1 : FindTriangle(around.front());
      if (triangle < 0) return E_FAIL;
      bars.push_back({triangle, {curve, static_cast<int>(k) - 1, points[k - 1], points[k]}});
    }
  }
  // Cut() takes the bars of a triangle as one contiguous run.
  std::ranges::stable_sort(bars, {}, &std::pair<int, MCBar>::first);
  std::ranges::sort(_PointsOnBars);
  // A closed curve has its first point again at the end, which would put two vertices at one
  // place.
  _PointsOnBars.erase(std::ranges::unique(_PointsOnBars).begin(), _PointsOnBars.end());
  return S_OK;
}

// Each mesh vertex gets one node, shared by all triangles around it. The number passed to
// try_emplace is the one that the next added node will have, so the node must be added right here
// if the entry is new.
int MeshCurveCells::GetNodeOfVertex(int vertex) {
  const auto [found, isNew] = _NodeOfVertex.try_emplace(vertex, _NbPoints + static_cast<int>(_Added.size()));
  if (isNew) {
    MCPoint& node = _Added.emplace_back();
    node.position = _Curves.offset.GetPosition(vertex);
    node.place.SetVertex(vertex);
    node.place.SetTriangleId(_Curves.offset.GetTrianglesAroundElement(node.place).front());
  }
  return found->second;
}

// Converts a triangle id of the offset mesh to its index in this piece, or -1. The ids must be
// ascending: in {3, 8, 12}, 8 gives 1, while 9 stops at 12 and gives -1.
int MeshCurveCells::FindTriangle(int triangleId) const {
  int low = 0, high = _Bars.GetNbTriangles();
  while (low < high) {
    const int middle = (low + high) / 2;
    if (_Bars.GetTriangleId(middle) < triangleId) {
      low = middle + 1;
    } else {
      high = middle;
    }
  }
  return low < _Bars.GetNbTriangles() && _Bars.GetTriangleId(low) == triangleId ? low : -1;
}

void MeshCurveCells::JoinWholeTriangles() {
  ZEODisjointSets cells(_Bars.GetNbTriangles());
  for (int half = 0; half < _Bars.GetNbHalves(); ++half) {
    const int opposite = _Bars.GetOpposite(half);
    // The first test skips borders, where the opposite is negative, and the second visit to each
    // pair. Cut triangles are left out, as their cells are connected by passages instead.
    if (opposite < half || IsCut(half) || IsCut(opposite)) continue;
    cells.Join(ZEOPolyMeshBars::TriangleOf(half), ZEOPolyMeshBars::TriangleOf(opposite));
  }
  for (int triangle = 0; triangle < _Bars.GetNbTriangles(); ++triangle) {
    if (_CellOfTriangle[triangle] < 0) continue;
    const int first = cells.Find(triangle);
    // The representative must be the smallest triangle of its set, so that it already has its cell
    // when the others copy it.
    _CellOfTriangle[triangle] = first == triangle ? _NbCells++ : _CellOfTriangle[first];
  }
}

// Replaces joined nodes by one representative, so that lines from different triangles meet in
// equal numbers. A short line may get the same node at both ends; GetOutline() leaves it out.
void MeshCurveCells::JoinNodes() {
  const int nbNodes = _NbPoints + static_cast<int>(_Added.size());
  ZEODisjointSets sets(nbNodes);
  for (const auto& [a, b] : _Joins) sets.Join(a, b);
  for (int node = 0; node < nbNodes; ++node) _Joined.push_back(sets.Find(node));
  for (Line& line : _Lines) {
    line.from = _Joined[line.from];
    line.to = _Joined[line.to];
  }
}

void MeshCurveCells::FindPassages() {
  // GetStretches() finds the lines of a half-bar by binary search.
  std::ranges::sort(_Sides);
  for (const Line& line : _Lines) {
    // Without a cell on the right, the line lies on a side. The loop below connects it to the
    // neighbouring triangle.
    if (line.right < 0) continue;
    _Passages.push_back({line.right, line.left, line.weight, GetPosition(line.from).DistanceTo(GetPosition(line.to))});
  }
  int last = -1;
  for (const auto& [half, line] : _Sides) {
    const int opposite = _Bars.GetOpposite(half);
    // Each half-bar is handled once, although it may have many lines. If both triangles are cut,
    // only the smaller half-bar of the pair does the work; if the opposite one is whole, this is
    // the only chance to connect them.
    if (std::exchange(last, half) == half || opposite < 0 || (IsCut(opposite) && opposite < half)) continue;
    const std::vector<Stretch> here = GetStretches(half, half), there = GetStretches(opposite, half);
    // Walks along both subdivisions of the side together. Stretches 0-2 and 2-5 here, with 0-3 and
    // 3-5 there, give passages of width 2, 1 and 2.
    for (auto a = here.begin(), b = there.begin(); a != here.end() && b != there.end();) {
      const double width = std::min(a->to, b->to) - std::max(a->from, b->from);
      // Each growth is the step from the side itself into the cell, so the first is undone and the
      // second added. If a curve on the side is stored here with weight 1, and there is nothing
      // there, the number falls by 1.
      if (width > 0) _Passages.push_back({a->cell, b->cell, b->growth - a->growth, width});
      ++(a->to < b->to ? a : b);
    }
  }
}

// Returns what lies along the half-bar `half`, with lengths measured along the half-bar `axis`.
std::vector<MeshCurveCells::Stretch> MeshCurveCells::GetStretches(int half, int axis) const {
  const ZEOMathPoint& start = _Curves.offset.GetPosition(_Bars.GetStart(axis));
  const ZEOMathVector way = _Curves.offset.GetPosition(_Bars.GetEnd(axis)) - start;
  const double length = way.Norm();
  if (const int cell = _CellOfTriangle[ZEOPolyMeshBars::TriangleOf(half)]; cell >= 0) return {{0, length, cell, 0}};
  std::vector<Stretch> stretches;
  for (auto side = std::ranges::lower_bound(_Sides, std::pair(half, 0)); side != _Sides.end() && side->first == half;
       ++side) {
    const Line& line = _Lines[side->second];
    // The opposite half-bar runs against the axis, so its ends come in reverse order and are
    // swapped.
    const auto [from, to] =
        std::minmax({(GetPosition(line.from) - start) * way / length, (GetPosition(line.to) - start) * way / length});
    stretches.push_back({from, to, line.left, line.weight});
  }
  std::ranges::sort(stretches, {}, &Stretch::from);
  return stretches;
}

// ---------------------------------------------------------------------------------------------------------------------
// Winding numbers

HRESULT MeshCurveCells::NumberFromBorder() {
  // The cells along the border of the piece are taken to be outside the curves. Fails if that
  // contradicts the weights on the way between them.
  std::vector<int> cells;
  for (int half = 0; half < _Bars.GetNbHalves(); ++half) {
    if (!_Bars.IsBorder(half)) continue;
    for (const Stretch& stretch : GetStretches(half, half)) cells.push_back(stretch.cell);
  }
  return Number(cells);
}

// Gives these cells the number 0, and continues from cell to cell through the widest passages first, so that rounding
// at narrow ones has no effect.
HRESULT MeshCurveCells::Number(const std::vector<int>& cells) {
  std::vector<std::vector<int>> passages(_NbCells);
  for (int k = 0; k < std::ssize(_Passages); ++k) {
    passages[_Passages[k].from].push_back(k);
    passages[_Passages[k].to].push_back(k);
  }
  _Number.assign(_NbCells, Unknown);
  std::priority_queue<std::pair<double, int>> open;
  const auto enter = [&](int cell, int number) {
    // The first number stays. As the widest open passage is always taken first, it is also the
    // most reliable one.
    if (_Number[cell] != Unknown) return;
    _Number[cell] = number;
    // The negative index makes the lower one win between equal widths, so the result doesn't
    // depend on the order of insertion.
    for (const int k : passages[cell]) open.emplace(_Passages[k].width, -k);
  };
  for (const int cell : cells) enter(cell, 0);
  while (!open.empty()) {
    const Passage& passage = _Passages[-open.top().second];
    open.pop();
    // One end is known, since only numbered cells add their passages. With growth -1, a known 1 at
    // `from` gives 0 at `to`, and a known 0 at `to` gives 1 at `from`.
    const bool isForward = _Number[passage.from] != Unknown;
    enter(isForward ? passage.to : passage.from,
          isForward ? _Number[passage.from] + passage.growth : _Number[passage.to] - passage.growth);
  }
  const auto contradicts = [&](const Passage& passage) {
    // Narrow passages may disagree because of rounding. At a wide one, a disagreement means that
    // the numbers don't fit together at all.
    return passage.width > 4 * _Resolution && _Number[passage.to] != _Number[passage.from] + passage.growth;
  };
  return std::ranges::any_of(_Passages, contradicts) ? E_FAIL : S_OK;
}

// Numbers the cells relative to cell 0, then shifts them so that the number found at most of the
// places becomes 1. If that is 3, cells with 3 get 1 and cells with 2 get 0. Places outside the
// piece don't count, and without any other the call fails.
HRESULT MeshCurveCells::NumberFromPlaces(const std::vector<MCPoint>& places) {
  if (Number({0}) < 0) return E_FAIL;
  std::map<int, int> count;
  for (const MCPoint& place : places) {
    const int cell = FindCell(FindTriangle(place.place.GetTriangleId()), place.position);
    if (cell >= 0) ++count[_Number[cell]];
  }
  if (count.empty()) return E_FAIL;
  const auto isLess = [](const auto& a, const auto& b) { return a.second < b.second; };
  const int usual = std::ranges::max_element(count, isLess)->first;
  for (int& number : _Number) number += 1 - usual;
  return S_OK;
}

// In a cut triangle, returns the cell above the nearest line below the position, seen in the plane of the triangle.
int MeshCurveCells::FindCell(int triangle, const ZEOMathPoint& position) const {
  if (triangle < 0 || _CellOfTriangle[triangle] >= 0) return triangle < 0 ? -1 : _CellOfTriangle[triangle];
  const Chart chart(_Curves.offset.GetTrianglePoints(_Bars.GetTriangleId(triangle)));
  const ZEOMathPoint2D place = chart.Project(position);
  const auto isBefore = [](const Line& line, int other) { return line.triangle < other; };
  int cell = -1;
  double highest = -std::numeric_limits<double>::max();
  for (auto line = std::lower_bound(_Lines.begin(), _Lines.end(), triangle, isBefore);
       line != _Lines.end() && line->triangle == triangle; ++line) {
    const ZEOMathPoint2D from = chart.Project(GetPosition(line->from)), to = chart.Project(GetPosition(line->to));
    const bool isForward = from.GetX() <= place.GetX();
    // An end exactly at the position's X counts as left of it. So where two lines meet there, they
    // aren't both missed, and vertical lines are skipped before the division.
    if (isForward == (to.GetX() <= place.GetX())) continue;
    const double part = (place.GetX() - from.GetX()) / (to.GetX() - from.GetX());
    const double height = from.GetY() + part * (to.GetY() - from.GetY());
    if (height > place.GetY() || height < highest) continue;
    highest = height;
    // The left of a line that runs towards greater X is above it; for the opposite direction it is
    // the right.
    cell = isForward ? line->left : line->right;
  }
  return cell;
}

// Returns the lines where the number changes between positive and not positive, directed with the
// positive region on their left. With weight 1, a left number of 1 gives 0 on the right and
// belongs to the outline; 2 gives 1 and doesn't. The cells must have been numbered before.
std::vector<MeshCurveCells::Section> MeshCurveCells::GetOutline() const {
  std::vector<Section> outline;
  for (const Line& line : _Lines) {
    if (line.weight == 0 || line.from == line.to || _Number[line.left] == Unknown) continue;
    const int left = _Number[line.left], right = left - line.weight;  // also known beyond a side
    if ((left > 0) == (right > 0)) continue;
    const ZEOMathPoint& start = _Curves.points[line.bar.idPt1].position;
    // The nearer end tells how far along its curve bar a section begins, in whichever direction
    // the line runs. This puts the sections of one bar in order.
    const double along = std::min(start.DistanceTo(GetPosition(line.from)), start.DistanceTo(GetPosition(line.to)));
    outline.push_back({line.bar, left > 0 ? line.from : line.to, left > 0 ? line.to : line.from, along});
  }
  std::ranges::sort(outline, {}, [](const Section& section) {
    return std::tuple(section.bar.idMC, section.bar.idBar, section.along);
  });
  return outline;
}
