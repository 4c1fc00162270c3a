#include "Regions.h"

#include <atomic>
#include <cmath>
#include <functional>

#include "BoxTree.h"
#include "DividedElements.h"
#include "RadialSort.h"
#include "UnionFind.h"

namespace Arrangement {

namespace {

class RegionFinder {
 public:
  RegionFinder(const Mesh& mesh, Regions& regions, double resolution)
      : _mesh(mesh),
        _regions(regions),
        _resolution(resolution),
        _overlap(std::ranges::all_of(mesh.operands, &Operand::isCutByItself) ? 0 : resolution),
        _sides(1 + 2 * static_cast<int>(regions.patch.size())),
        _components(static_cast<int>(regions.patch.size())),
        _placedComponents(1 + static_cast<int>(regions.patch.size())),
        _hasParts(std::ranges::any_of(mesh.operands, &Operand::isPart)) {}

  void Run() {
    if (std::ranges::all_of(_mesh.operands, &Operand::doOnlyNear)) {
      KeepSpaceWhole();
      return;
    }
    LinkSides();
    if (_hasParts) {
      FindUnmet();
      NumberRegions();
      FindVolumes();
      return;
    }
    PlaceComponents();
    NumberRegions();
    CountWindings();
  }

 private:
  int GetPatch(int triangle) const { return _regions.GetPatch(_mesh, triangle); }

  // Makes all space one region. Operands that are arranged only near others may pass through each other elsewhere, and
  // the regions between them would contradict each other.
  void KeepSpaceWhole() {
    for (Patch& patch : _regions.patch) patch.region = {0, 0};
    _regions.covers.resize(_regions.nbRegions);
  }

  // The sides of patches are numbered from 1 on. Side 0 is the unbounded space.
  static int GetFront(int patch) { return 1 + 2 * patch; }
  static int GetBehind(int patch) { return 2 + 2 * patch; }

  // Joins the sides of neighbouring triangles around each bar that face each other: they border the same region.
  void LinkSides() {
    const RawVector<BarUse>& use = _regions.use;
    std::atomic<bool> areLayersTouching = false;
    ForEach(_regions.border.size(), ShortBlock / 2, [&](int i) {
      std::vector<BarUse> uses(use.begin() + _regions.border[i].first, use.begin() + _regions.border[i].second);
      SortAroundBar(_mesh, uses);
      for (std::size_t k = 0; k < uses.size(); ++k) {
        const BarUse &one = uses[k], &two = uses[(k + 1) % uses.size()];
        if (_hasParts && LieOnEachOther(one, two)) areLayersTouching = true;
        if (_hasParts && IsEnd(one, two)) continue;
        const int patch = GetPatch(one.triangle), next = GetPatch(two.triangle);
        _sides.Join(one.isReversed ? GetBehind(patch) : GetFront(patch),
                    two.isReversed ? GetFront(next) : GetBehind(next));
        _components.Join(patch, next);
      }
    });
    _regions.isConsistent &= !areLayersTouching;
  }

  // ---- Parts of bodies ----

  // What a part of a body has beside one of its triangles: the operand, and its volume on the side that is ahead around
  // the bar, or back. No operand if the triangle has several sources, or if its operand is no part.
  struct Sight {
    int operand = -1, volume = 0;
  };
  Sight Look(const BarUse& use, bool isAhead) const {
    SourceTriangle only;
    const std::span<const SourceTriangle> sources = _mesh.GetSources(use.triangle, only);
    if (sources.size() != 1 || !_mesh.operands[sources[0].operand].isPart) return {};
    const Operand& operand = _mesh.operands[sources[0].operand];
    const bool isInFront = (use.isReversed != isAhead) == (sources[0].sign > 0);
    return {sources[0].operand, operand.cell[operand.GetCell(sources[0].triangle)].volume[isInFront ? 0 : 1]};
  }
  // Returns whether a face is missing between two neighbours around a bar: their operand has different volumes on the
  // sides that face each other.
  bool IsEnd(const BarUse& one, const BarUse& two) const {
    const Sight ahead = Look(one, true), back = Look(two, false);
    return ahead.operand >= 0 && ahead.operand == back.operand && ahead.volume != back.volume;
  }

  // Returns whether two neighbours around a bar are layers of one operand that only touch. Their order is random, and
  // so are the regions beside them: the whole body is needed.
  bool LieOnEachOther(const BarUse& one, const BarUse& two) const {
    SourceTriangle only;
    const int operand = _mesh.GetSources(one.triangle, only)[0].operand;
    if (one.triangle == two.triangle || _mesh.GetSources(two.triangle, only)[0].operand != operand) return false;
    const ZEOMathVector first = _mesh.GetHeight(one.triangle, one.bar), second = _mesh.GetHeight(two.triangle, two.bar);
    return first * second > 0 && (first ^ second).Norm() < _resolution * std::min(first.Norm(), second.Norm());
  }

  // Finds the patches that are connected with no other operand. They may lie anywhere in the others, which only the
  // whole bodies show. If they touch another operand at a point, they have a vertex in common with it, and the whole
  // bodies are needed.
  void FindUnmet() {
    constexpr int None = -1, Several = -2;
    const int nbPatches = static_cast<int>(_regions.patch.size());
    std::vector<int> operandOf(nbPatches, None);  // by component
    SourceTriangle only;
    for (int i = 0; i < nbPatches; ++i)
      for (const SourceTriangle& source : _mesh.GetSources(_regions.patch[i].triangle, only)) {
        int& operand = operandOf[_components.Find(i)];
        operand = operand == None || operand == source.operand ? source.operand : Several;
      }
    _isUnmet.resize(nbPatches);
    for (int i = 0; i < nbPatches; ++i) {
      const int operand = operandOf[_components.Find(i)];
      if (operand == Several) continue;
      _isUnmet[i] = 1;
      _regions.isConsistent &= _mesh.operands[operand].isPart;
      for (const SourceTriangle& source : _mesh.GetSources(_regions.patch[i].triangle, only))
        _regions.unmet.emplace_back(operand, _mesh.operands[operand].GetCell(source.triangle));
    }
    const Band& band = _mesh.band;
    _regions.isConsistent &= std::ranges::none_of(band.element, [&](const Element& element) {
      return element.GetNbCorners() == 3 && _isUnmet[_regions.patchOf[element.sheet]] &&
             std::ranges::any_of(element.vertex, [&](int vertex) { return band.shared[vertex] != 0; });
    });
  }

  // Finds the volumes in each region without rays, which would leave the parts. Each face has the volumes of its
  // operand on both sides, and behind faces of other operands these stay the same.
  void FindVolumes() {
    constexpr int Unknown = -1;
    const auto& patch = _regions.patch;
    std::vector<std::vector<int>> patchesOf(_regions.nbRegions);
    for (std::size_t i = 0; i < patch.size(); ++i)
      for (const int region : patch[i].region)
        if (!_isUnmet[i]) patchesOf[region].push_back(static_cast<int>(i));
    _regions.covers.assign(_regions.nbRegions, {});
    for (int k = 0; k < std::ssize(_mesh.operands); ++k) {
      std::vector<int> volumeOf(_regions.nbRegions, Unknown), open;
      const auto know = [&](int region, int volume) {
        if (volumeOf[region] == Unknown) open.push_back(region);
        _regions.isConsistent &= volumeOf[region] == Unknown || volumeOf[region] == volume;
        volumeOf[region] = volume;
      };
      std::vector<unsigned char> isOwn(patch.size());
      SourceTriangle only;
      for (std::size_t i = 0; i < patch.size(); ++i) {
        const auto sources = _mesh.GetSources(patch[i].triangle, only);
        const auto nbOwn = std::ranges::count(sources, k, &SourceTriangle::operand);
        isOwn[i] = nbOwn > 0;
        _regions.isConsistent &= nbOwn < 2;  // merged layers hide what they had between them
        if (nbOwn != 1 || _isUnmet[i]) continue;
        const SourceTriangle& source = *std::ranges::find(sources, k, &SourceTriangle::operand);
        const auto [front, behind] = _mesh.operands[k].cell[_mesh.operands[k].GetCell(source.triangle)].volume;
        know(patch[i].region[source.sign > 0 ? 0 : 1], front);
        know(patch[i].region[source.sign > 0 ? 1 : 0], behind);
      }
      while (!open.empty()) {
        const int region = open.back();
        open.pop_back();
        for (const int number : patchesOf[region])
          if (!isOwn[number]) know(patch[number].region[patch[number].region[0] == region ? 1 : 0], volumeOf[region]);
      }
      for (int region = 1; region < _regions.nbRegions; ++region) {
        _regions.isConsistent &= volumeOf[region] != Unknown || patchesOf[region].empty();
        if (volumeOf[region] <= 0) continue;
        _regions.covers[region].push_back({k, 1});
        _regions.volumesOfParts.push_back({region, k, volumeOf[region]});
      }
    }
  }

  // ---- Positions of connected parts relative to each other ----

  struct Hit {
    double height, error;
    int triangle;
    bool isUp;            // the front is the upper side
    bool isClear = true;  // its order among the others is known
  };

  // Shoots a ray up from each component, to the next one or out of all.
  void PlaceComponents() {
    const auto& patch = _regions.patch;
    const auto component = Tabulate(patch.size(), LongBlock, [&](int i) { return _components.Find(i); });
    RawVector<int> order = CountUpTo(patch.size());
    SortByKey(
        order, [&](int i) { return component[i]; },
        [&](int i, int j) {
          return std::tuple(component[i], -patch[i].area, i) < std::tuple(component[j], -patch[j].area, j);
        });
    const RawVector<int> run = FindRuns(order, [&](int i, int j) { return component[i] == component[j]; });
    std::vector<std::span<const int>> components;
    for (std::size_t k = 1; k < run.size(); ++k)
      components.emplace_back(order.data() + run[k - 1], run[k] - run[k - 1]);
    if (components.size() > 4) BuildTree();
    for (const auto& patches : components) {
      PlaceComponent(patches);
      if (HasToBeCutByItself()) return;
    }
  }

  // Returns whether everything has to be arranged again, with operands that are cut by themselves. If skins of one
  // operand touch, no ray shows their order.
  bool HasToBeCutByItself() const { return _overlap > 0 && !_regions.isConsistent; }

  // Shoots rays until the component is connected with the unbounded space, directly or over others.
  void PlaceComponent(std::span<const int> patches) {
    const auto isPlaced = [&] { return _placedComponents.Find(GetPlace(patches[0])) == 0; };
    for (std::size_t attempt = 0; attempt < 16 && !isPlaced(); ++attempt)
      ShootUp(_regions.patch[patches[attempt / 2 % patches.size()]].triangle, attempt);
    if (isPlaced()) return;
    if (_treeTriangle.empty()) BuildTree();
    const std::vector<int> triangles = GetTriangles(_components.Find(patches[0]));
    for (std::size_t attempt = 0; attempt < 400 && !isPlaced(); ++attempt) {
      _up = static_cast<int>(attempt % 3);  // try all three axes: a ray in the plane of its triangle gives no result
      ShootUp(triangles[Mix(attempt) % triangles.size()], attempt);
    }
    _up = 2;
    if (isPlaced()) return;
    _regions.isConsistent = false;
  }
  int GetPlace(int patch) { return 1 + _components.Find(patch); }

  std::vector<int> GetTriangles(int component) {
    using Entry = std::pair<int, int>;
    if (_componentAndTriangle.empty()) {
      _componentAndTriangle = _mesh.CollectFromTriangles<Entry>([&](int triangle, std::vector<Entry>& list) {
        list.emplace_back(_components.Find(GetPatch(triangle)), triangle);
      });
      SortPairs(_componentAndTriangle);
    }
    std::vector<int> triangles;
    for (const Entry& entry : std::ranges::equal_range(_componentAndTriangle, component, {}, &Entry::first))
      triangles.push_back(entry.second);
    return triangles;
  }

  // Returns the point as seen with the axis of the rays upright.
  ZEOMathPoint See(const ZEOMathPoint& p) const {
    return _up == 2 ? p : ZEOMathPoint(p.GetCoord((_up + 1) % 3), p.GetCoord((_up + 2) % 3), p.GetCoord(_up));
  }
  std::array<ZEOMathPoint, 3> SeeCorners(const std::array<int, 3>& vertex) const {
    return {See(_mesh.GetPosition(vertex[0])), See(_mesh.GetPosition(vertex[1])), See(_mesh.GetPosition(vertex[2]))};
  }

  // Shoots a ray up from a triangle. Neighbours along the ray border the same region, and the last one borders the
  // unbounded space. Does nothing if the ray grazes something.
  void ShootUp(int start, std::size_t attempt) {
    const std::array<int, 3> vertex = _mesh.GetVertices(start);
    const auto corner = _mesh.GetCorners(vertex);
    const double second = 0.2 + 0.3 * double(Mix(attempt) % 997) / 997,
                 third = 0.2 + 0.25 * double(Mix(attempt + 7) % 991) / 991;
    // On the grid, where heights in the band can be compared exactly.
    const ZEOMathPoint place =
        _mesh.band.grid.GetNearest(corner[0] + second * (corner[1] - corner[0]) + third * (corner[2] - corner[0]));
    std::vector<Hit> hits(1);
    if (FindHit(SeeCorners(vertex), See(place), hits[0]) != 1) return;
    hits[0].triangle = start;
    if (!FindHits(See(place), hits)) return;
    SortHits(place, hits);
    for (auto hit = std::ranges::find(hits, start, &Hit::triangle); hit != hits.end(); ++hit) {
      const Hit* next = hit + 1 != hits.end() ? &hit[1] : nullptr;
      if (!hit->isClear || (next && !next->isClear)) continue;
      _sides.Join(GetSide(*hit, true), next ? GetSide(*next, false) : 0);
      _placedComponents.Join(GetPlace(GetPatch(hit->triangle)), next ? GetPlace(GetPatch(next->triangle)) : 0);
    }
  }
  int GetSide(const Hit& hit, bool isUpper) const {
    return hit.isUp == isUpper ? GetFront(GetPatch(hit.triangle)) : GetBehind(GetPatch(hit.triangle));
  }

  // Sorts the hits from below. Hits whose rounded heights are too near to each other are compared exactly, if their
  // order means anything.
  void SortHits(const ZEOMathPoint& place, std::vector<Hit>& hits) const {
    std::ranges::sort(hits, {}, [](const Hit& hit) { return std::pair(hit.height - hit.error, hit.triangle); });
    for (auto first = hits.begin(), last = first; first != hits.end(); first = last) {
      double top = first->height;
      for (; last != hits.end() && last->height - last->error <= top; ++last)
        top = std::max(top, last->height + last->error);
      if (last - first == 1) continue;
      const auto isLower = [&](const Hit& one, const Hit& two) { return IsLower(one.triangle, two.triangle, place); };
      bool isClear = WereCutByEachOther({first, last});
      if (isClear) std::sort(first, last, isLower);
      isClear = isClear && std::adjacent_find(first, last, std::not_fn(isLower)) == last;
      for (Hit& hit : std::span(first, last)) hit.isClear = isClear;
    }
  }

  // Returns whether the triangles were cut where they pass through each other. Otherwise their order may be wrong,
  // since skins of one operand that touch can overlap a little.
  bool WereCutByEachOther(std::span<const Hit> hits) const {
    std::vector<int> operands;
    for (const Hit& hit : hits) {
      if (!_mesh.IsInBand(hit.triangle)) return false;
      for (const SourceTriangle& source : _mesh.band.sources[_mesh.GetElement(hit.triangle).sources])
        if (!_mesh.operands[source.operand].isCutByItself) operands.push_back(source.operand);
    }
    std::ranges::sort(operands);
    return std::ranges::adjacent_find(operands) == operands.end();
  }

  // Returns whether the ray through a point meets the plane of one triangle of the band before that of the other.
  // Exact.
  bool IsLower(int one, int two, const ZEOMathPoint& place) const {
    const Band& band = _mesh.band;
    const auto getHeight = [&](int triangle) {  // as a fraction
      const int plane = _mesh.GetElement(triangle).plane;
      const Normal normal = band.GetNormal(plane);
      const Int128 distance = Dot(normal, band.place[band.plane[plane][0]] - band.grid.Round(place));
      return normal[_up] > 0 ? std::pair(distance, normal[_up]) : std::pair(-distance, -normal[_up]);
    };
    const auto [a, b] = getHeight(one);
    const auto [c, d] = getHeight(two);
    return SignOfSum({{{a, d}, {-c, b}, {0, 0}}}) < 0;
  }

  // Returns 1 if the vertical line through the point meets the triangle, 0 if it passes by, -1 if that is in doubt.
  int FindHit(const std::array<ZEOMathPoint, 3>& corner, const ZEOMathPoint& point, Hit& hit) const {
    const double rounding =
        Limits::InDoubt * _mesh.band.grid.GetStep() + 1e-15 * (std::fabs(point.GetX()) + std::fabs(point.GetY()));
    double side[3], sum = 0;
    int doubts = 0, signs = 0;
    for (int k = 0; k < 3; ++k) {
      const ZEOMathPoint &a = corner[k], &b = corner[(k + 1) % 3];
      const double x = b.GetX() - a.GetX(), y = b.GetY() - a.GetY();
      side[k] = x * (point.GetY() - a.GetY()) - y * (point.GetX() - a.GetX());
      const bool isClear = std::fabs(side[k]) > rounding * (std::fabs(x) + std::fabs(y));
      doubts += !isClear;
      if (isClear) signs |= side[k] > 0 ? 1 : 2;
      sum += side[k];
    }
    if (signs == 3) return 0;
    if (doubts > 0) return -1;
    const ZEOMathVector normal = (corner[1] - corner[0]) ^ (corner[2] - corner[0]);
    hit.height = (side[1] * corner[0].GetZ() + side[2] * corner[1].GetZ() + side[0] * corner[2].GetZ()) / sum;
    hit.error = (rounding + _overlap + 1e-15 * std::fabs(hit.height)) * normal.Norm() / std::fabs(normal.GetZ());
    hit.isUp = sum > 0;
    return 1;
  }

  // Adds the hits above the first one. Returns false if any is in doubt.
  bool FindHits(const ZEOMathPoint& point, std::vector<Hit>& hits) const {
    const Hit start = hits[0];
    const auto test = [&](int triangle, const std::array<ZEOMathPoint, 3>& corner, std::vector<Hit>& list) {
      const double top = std::max({corner[0].GetZ(), corner[1].GetZ(), corner[2].GetZ()});
      if (triangle == start.triangle || top < start.height - start.error) return true;
      Hit hit;
      const int found = FindHit(corner, point, hit);
      if (found == 1 && hit.height + hit.error > start.height - start.error) {
        hit.triangle = triangle;
        list.push_back(hit);
      }
      return found >= 0;
    };
    if (!_treeTriangle.empty()) {
      Box line;
      line.Add((_up + 1) % 3, point.GetX(), point.GetX());
      line.Add((_up + 2) % 3, point.GetY(), point.GetY());
      line.Add(_up, start.height - start.error, INFINITY);
      return !_tree.Find(
          line, [&](int i) { return !test(_treeTriangle[i], SeeCorners(_mesh.GetVertices(_treeTriangle[i])), hits); });
    }
    // Most triangles are ruled out by the quarters in which their vertices lie, as seen from above.
    const auto quarter = Tabulate(_mesh.GetNbVertices(), LongBlock, [&](int i) -> unsigned char {
      const ZEOMathPoint place = See(_mesh.GetPosition(i));
      return (place.GetX() < point.GetX() ? 1 : 2) | (place.GetY() < point.GetY() ? 4 : 8);
    });
    std::atomic<bool> isClear = true;
    const auto found = _mesh.CollectFromTriangles<Hit>([&](int triangle, std::vector<Hit>& list) {
      const auto [a, b, c] = _mesh.GetVertices(triangle);
      if ((quarter[a] | quarter[b] | quarter[c]) == 15 && !test(triangle, SeeCorners({a, b, c}), list)) isClear = false;
    });
    hits.insert(hits.end(), found.begin(), found.end());
    return isClear;
  }

  void BuildTree() {
    _treeTriangle =
        _mesh.CollectFromTriangles<int>([](int triangle, std::vector<int>& list) { list.push_back(triangle); });
    _tree.Build(_treeTriangle.size(), [&](int i) {
      BoxTree::Item item;
      for (const ZEOMathPoint& corner : _mesh.GetCorners(_mesh.GetVertices(_treeTriangle[i])))
        for (int axis = 0; axis < 3; ++axis) item.box.Add(axis, corner.GetCoord(axis), corner.GetCoord(axis));
      return item;
    });
  }

  // ---- Regions ----

  void NumberRegions() {
    std::vector<int> number(1 + 2 * _regions.patch.size(), -1);
    number[0] = 0;  // its set has the lowest number
    int count = 1;
    for (std::size_t i = 0; i < _regions.patch.size(); ++i)
      for (int side = 0; side < 2; ++side) {
        int& region = number[_sides.Find(side == 0 ? GetFront(static_cast<int>(i)) : GetBehind(static_cast<int>(i)))];
        if (region < 0) region = count++;
        _regions.patch[i].region[side] = region;
      }
    _regions.nbRegions = count;
  }

  using Covers = std::vector<Regions::Cover>;

  // Finds the winding numbers. Passing through a patch from its front to its back changes those of the operands whose
  // matter the patch bounds.
  void CountWindings() {
    _regions.covers.assign(_regions.nbRegions, {});
    _regions.isConsistent &=
        SpreadOverRegions(_regions, _regions.covers, [this](const Patch& patch, int side, Covers& covers) {
          SourceTriangle only;
          for (const SourceTriangle& source : _mesh.GetSources(patch.triangle, only)) {
            const Operand& operand = _mesh.operands[source.operand];
            const int step = source.sign * operand.cell[operand.GetCell(source.triangle)].GetStep();
            Add(side == 1 ? step : -step, source.operand, covers);
          }
        });
  }

  static void Add(int times, int operand, Covers& covers) {
    if (times == 0) return;
    const auto cover = std::ranges::lower_bound(covers, operand, {}, &Regions::Cover::operand);
    if (cover == covers.end() || cover->operand != operand)
      covers.insert(cover, {operand, times});
    else if ((cover->times += times) == 0)
      covers.erase(cover);
  }

  const Mesh& _mesh;
  Regions& _regions;
  const double _resolution;
  const double _overlap;  // how far the triangles of one operand may pass through each other unnoticed
  UnionFind _sides, _components;
  UnionFind _placedComponents;  // 0 is the unbounded space, then come the components; joined if rays connect them
  const bool _hasParts;
  std::vector<unsigned char> _isUnmet;  // by patch, if there are parts: connected with no other operand
  BoxTree _tree;
  RawVector<int> _treeTriangle;
  RawVector<std::pair<int, int>> _componentAndTriangle;  // sorted; made on first use
  int _up = 2;                                           // axis along which rays run
};

}  // namespace

void FindRegions(Mesh& mesh, Regions& regions, double resolution) {
  regions = {};
  FindPatches(mesh, regions);
  RegionFinder(mesh, regions, resolution).Run();
}

}  // namespace Arrangement
