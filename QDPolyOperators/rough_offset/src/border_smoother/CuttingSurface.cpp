#include "CuttingSurface.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <numeric>

#include "ZEOPolyhedralObjects/ZEOPolySurfaceBorderLoopsExtractor.h"

namespace {

// A bar of a border, and the direction from there to the offset.
struct BorderBar {
  ZEOMathDirection along, up;
  const void* face = nullptr;  // the face of the input body, if known
};

// A direction from a border vertex to the offset. It may be longer than 1, so that it ends on a plane of the offset.
using Ruling = ZEOMathVector;

HRESULT FindBorders(MeshCurves& curves) {
  ZEOPolySurfaceBorderLoopsExtractor extractor(&curves.input.GetMesh());
  extractor.ForceManifoldLoops();
  if (extractor.Run() < 0) return E_FAIL;
  for (ZEOPolySurfaceBorderLoopsExtractor::LoopIterator loop(extractor); !loop.End(); ++loop) {
    InputBorder& border = curves.borders.emplace_back();
    for (ZEOPolySurfaceBorderLoopsExtractor::LoopVertexIterator vertex(loop); !vertex.End(); ++vertex) {
      border.vertices.push_back(vertex.GetVertexId());
    }
    double length = 0;
    for (std::size_t k = 0; k < border.vertices.size(); ++k) {
      border.along.push_back(length);
      const int next = border.vertices[(k + 1) % border.vertices.size()];
      length += curves.input.GetPosition(border.vertices[k]).DistanceTo(curves.input.GetPosition(next));
    }
    border.along.push_back(length);
  }
  return S_OK;
}

class QuadMaker {
 public:
  QuadMaker(const MeshCurves& curves, double voxelSize, const FaceOfBar& getFace)
      : _Curves(curves),
        _GetFace(getFace),
        _Distance(std::abs(curves.offsetValue)),
        _Sign(curves.offsetValue < 0 ? -1 : 1),
        _VoxelSize(voxelSize),
        _Reach(std::min(1.5 * voxelSize, 0.75 * _Distance)) {}

  void Run(std::vector<InputBorder>& borders);

 private:
  std::vector<BorderBar> GetBars(const InputBorder& border) const;
  BorderBar GetBar(const InputBorder& border, std::size_t k) const;
  void SmoothDirections(const InputBorder& border, std::vector<BorderBar>& bars) const;
  std::vector<Ruling> GetRulings(const BorderBar& before, const BorderBar& behind) const;
  std::vector<Ruling> GetFan(const ZEOMathVector& from, const ZEOMathVector& to, const ZEOMathVector& outwards) const;
  void FindJunctions(const std::vector<InputBorder>& borders, const std::vector<std::vector<BorderBar>>& bars);
  void MakeQuads(InputBorder& border, const std::vector<BorderBar>& bars);
  ZEOQDPolyRoughOffsetQuadBox::End MakeEnd(const ZEOMathPoint& onBorder, double along, const Ruling& ruling,
                                           double highest = 1);

  const MeshCurves& _Curves;
  const FaceOfBar& _GetFace;
  const double _Distance, _Sign, _VoxelSize;
  int _NbCorners = 0;
  std::map<int, ZEOQDPolyRoughOffsetQuadBox::End> _Junctions;  // by vertex, if several borders pass it
  // How far the quads extend beyond the offset distance on both sides. The offset mesh lies within 1.07 voxels of its
  // exact position. Quads that extended several voxels farther would also cut parts beyond small holes and thin steps.
  const double _Reach;
};

void QuadMaker::Run(std::vector<InputBorder>& borders) {
  std::vector<std::vector<BorderBar>> bars;
  for (const InputBorder& border : borders) bars.push_back(GetBars(border));
  FindJunctions(borders, bars);
  for (std::size_t k = 0; k < borders.size(); ++k) MakeQuads(borders[k], bars[k]);
}

std::vector<BorderBar> QuadMaker::GetBars(const InputBorder& border) const {
  std::vector<BorderBar> bars;
  for (std::size_t k = 0; k < border.vertices.size(); ++k) bars.push_back(GetBar(border, k));
  SmoothDirections(border, bars);
  return bars;
}

BorderBar QuadMaker::GetBar(const InputBorder& border, std::size_t k) const {
  const int start = border.vertices[k], end = border.vertices[(k + 1) % border.vertices.size()];
  BorderBar bar;
  if (_GetFace) bar.face = _GetFace(start, end);
  bar.along = ZEOMathDirection(_Curves.input.GetPosition(end) - _Curves.input.GetPosition(start));
  const std::vector<int> triangles = _Curves.input.GetTrianglesAroundBar(start, end);
  if (triangles.empty()) return bar;
  const auto [a, b, c] = _Curves.input.GetTrianglePoints(triangles.front());
  bar.up = ZEOMathDirection(_Sign * ((b - a) ^ (c - a)));
  return bar;
}

// On a rough surface, triangles smaller than a few voxels may face in any direction. So where the directions of the
// bars go back and forth, each bar gets the mean of those around it. Corners and round parts, where the directions turn
// steadily, stay as they are.
void QuadMaker::SmoothDirections(const InputBorder& border, std::vector<BorderBar>& bars) const {
  // Three rounds along the border, so that the surroundings of each bar in the middle round are one range. `sums` and
  // `turns` contain the totals before each bar.
  const std::size_t count = bars.size();
  const double length = border.along.back();
  const double reach = std::min(std::max(3 * _VoxelSize, _Distance * 0.75), length / 4);
  std::vector<double> middles, turns = {0};
  std::vector<ZEOMathVector> sums = {{}};
  for (std::size_t k = 0; k < 3 * count; ++k) {
    const std::size_t bar = k % count;
    const double size = border.along[bar + 1] - border.along[bar];
    middles.push_back(border.along[bar] + size / 2 + static_cast<double>(k / count) * length);
    sums.push_back(sums.back() + size * bars[bar].up);
    turns.push_back(turns.back() + (bars[(bar + 1) % count].up - bars[bar].up).Norm());
  }
  const auto findFirst = [&](double along) { return std::ranges::lower_bound(middles, along) - middles.begin(); };
  std::vector<BorderBar> smooth = bars;
  for (std::size_t k = 0; k < count; ++k) {
    const double middle = middles[k + count];
    const auto first = findFirst(middle - reach), last = findFirst(middle + reach) - 1;
    const ZEOMathVector turn = bars[last % count].up - bars[first % count].up;
    if (last - first >= 2 && turn.Norm() < 0.5 * (turns[last] - turns[first])) {
      smooth[k].up = ZEOMathDirection(sums[last + 1] - sums[first]);
    }
  }
  bars = std::move(smooth);
}

// Borders that touch in a vertex have to touch above it, too: all their quads end in a common line there.
void QuadMaker::FindJunctions(const std::vector<InputBorder>& borders,
                              const std::vector<std::vector<BorderBar>>& bars) {
  std::map<int, std::vector<ZEOMathVector>> directions;
  for (std::size_t border = 0; border < borders.size(); ++border) {
    const std::size_t count = bars[border].size();
    for (std::size_t k = 0; k < count; ++k) {
      std::vector<ZEOMathVector>& atVertex = directions[borders[border].vertices[k]];
      atVertex.push_back(bars[border][(k + count - 1) % count].up);
      atVertex.push_back(bars[border][k].up);
    }
  }
  for (const auto& [vertex, ups] : directions) {
    if (ups.size() == 2) continue;
    const ZEOMathDirection up(std::accumulate(ups.begin(), ups.end(), ZEOMathVector()));
    // Above a concave vertex the offset lies higher; without limit, if triangles almost coincide.
    constexpr double MaxHeight = 3;
    double highest = 1;
    for (const ZEOMathVector& other : ups) highest = std::max(highest, 1 / std::max(other * up, 1 / MaxHeight));
    _Junctions[vertex] = MakeEnd(_Curves.input.GetPosition(vertex), 0, up, highest);
  }
}

void QuadMaker::MakeQuads(InputBorder& border, const std::vector<BorderBar>& bars) {
  const std::size_t count = border.vertices.size();
  std::vector<ZEOQDPolyRoughOffsetQuadBox::End> ends;
  for (std::size_t k = 0; k < count; ++k) {
    const auto junction = _Junctions.find(border.vertices[k]);
    if (junction != _Junctions.end()) {
      ends.push_back(junction->second);
      ends.back().along = border.along[k];
      continue;
    }
    for (const Ruling& ruling : GetRulings(bars[(k + count - 1) % count], bars[k])) {
      ends.push_back(MakeEnd(_Curves.input.GetPosition(border.vertices[k]), border.along[k], ruling));
    }
  }
  for (std::size_t k = 0; k + 1 < ends.size(); ++k) border.quads.emplace_back(ends[k], ends[k + 1]);
  ends.front().along = border.along.back();
  border.quads.emplace_back(ends.back(), ends.front());
}

// Returns the directions at the vertex between two bars: where the quad of the first bar ends, where that of the second
// one begins, and any between them.
std::vector<Ruling> QuadMaker::GetRulings(const BorderBar& before, const BorderBar& behind) const {
  ZEOMathVector a = before.up, b = behind.up;
  // Where a smooth surface turns about its border, the quads turn with it. Between faces there may be a corner. Tubes
  // with as few as twelve sides still count as smooth.
  constexpr double CosOfCorner = 0.85;
  if (a * b > CosOfCorner && before.face == behind.face) {
    const ZEOMathDirection across((static_cast<const ZEOMathVector&>(before.along) + behind.along) ^ (a + b));
    const double half = 0.5 * ((b - a) * across);
    a = ZEOMathDirection(a + half * across);
    b = ZEOMathDirection(b - half * across);
  }
  if (_Distance * (a - b).Norm() <= _VoxelSize) return {ZEOMathDirection(a + b)};
  const double rise = a * behind.along, fall = b * before.along;
  if (rise - fall <= 0) return GetFan(a, b, static_cast<const ZEOMathVector&>(before.along) - behind.along);
  // In a concave corner, the quad of each bar ends where the offset of the other bar's triangle begins. The limit only
  // matters between triangles that almost coincide, less than 23 degrees apart.
  constexpr double MaxSlant = 5;
  const auto slant = [&](double slope) { return std::clamp((1 - a * b) / slope, -MaxSlant, MaxSlant); };
  return {fall < 0 ? a + slant(fall) * before.along : a, rise > 0 ? b + slant(rise) * behind.along : b};
}

// Returns directions from one to another around a convex corner, dense enough for the quads to follow the round offset.
std::vector<Ruling> QuadMaker::GetFan(const ZEOMathVector& from, const ZEOMathVector& to,
                                      const ZEOMathVector& outwards) const {
  const double angle = from.GetAngleTo(to);
  // The directions lie in the plane of both. If the two are opposite, they lie in the plane that contains the direction
  // out of the corner.
  ZEOMathVector side = to - (to * from) * from;
  if (side.Norm() < 1e-3) side = outwards - (outwards * from) * from;
  side.Normalize();
  const int count = std::max(1, static_cast<int>(std::ceil(angle * std::sqrt(_Distance / _VoxelSize))));
  std::vector<Ruling> rulings = {from};
  for (int k = 1; k < count; ++k) {
    const double turned = angle * k / count;
    rulings.push_back(std::cos(turned) * from + std::sin(turned) * side);
  }
  rulings.push_back(to);
  return rulings;
}

// Moves the corners slightly, each in another direction, so that no quad touches the offset mesh or lies in it.
ZEOQDPolyRoughOffsetQuadBox::End QuadMaker::MakeEnd(const ZEOMathPoint& onBorder, double along, const Ruling& ruling,
                                                    double highest) {
  const double hair = _Curves.tolerance.EpsilonForLengthTest();
  const auto move = [&](const ZEOMathPoint& corner) {
    ++_NbCorners;
    return corner + hair * ZEOMathVector(std::sin(_NbCorners), std::sin(1.7 * _NbCorners), std::sin(2.9 * _NbCorners));
  };
  const ZEOMathPoint low = move(onBorder + (_Distance - _Reach) * ruling);
  return {low, move(onBorder + (highest * _Distance + _Reach) * ruling), along};
}

}  // namespace

HRESULT ComputeCuttingSurface(MeshCurves& curves, double voxelSize, const FaceOfBar& getFace) {
  curves.voxelSize = voxelSize;
  curves.borders.clear();
  if (FindBorders(curves) < 0) return E_FAIL;
  QuadMaker(curves, voxelSize, getFace).Run(curves.borders);
  return S_OK;
}
