#include <cmath>

#include "DividedElements.h"
#include "Regions.h"
#include "UnionFind.h"
#include "WQ2CLAMP/ZEOSmallVector.h"

namespace Arrangement {

namespace {

class PatchFinder {
 public:
  PatchFinder(Mesh& mesh, Regions& regions) : _mesh(mesh), _regions(regions), _nodes(mesh.GetNbNodes()) {}

  void Run() {
    MarkVertices();
    JoinTriangles();
    NumberSheets();
    if (MarkBranchedSheets()) {
      _nodes = UnionFind(_mesh.GetNbNodes());
      JoinTriangles();
      NumberSheets();
    }
    JoinSheets();
    SetTriangles();
  }

 private:
  enum : unsigned char {
    Marked = 1,  // several operands have the vertex, or there may be a fold
    OnEdge = 2   // on an edge of an operand
  };

  void MarkVertices() {
    const Band& band = _mesh.band;
    _state.assign(_mesh.GetNbVertices(), 0);
    ForEach(band.element.size(), LongBlock, [&](int i) {
      for (int vertex : band.element[i].vertex)
        if (vertex >= 0 && (band.element[i].changed || band.shared[vertex]))
          Store(_state[_mesh.GetBandVertex(vertex)], Marked);
    });
    _regions.edgeBar = FindEdgeBars(_mesh);
    for (const Bar& bar : _regions.edgeBar)
      for (int vertex : {bar.a, bar.b}) _state[vertex] |= OnEdge;
    _edgeBar = BarMap<bool>(_regions.edgeBar.size());
    for (const Bar& bar : _regions.edgeBar) _edgeBar[bar] = true;
    _regions.isSpecial = Copy(_state);
  }

  // Returns whether something else may meet the triangle along this bar. Outside the band, that is only so on edges and
  // where the band continues.
  bool IsSeam(int triangle, int a, int b) const {
    if (!(_state[a] & (Marked | OnEdge)) || !(_state[b] & (Marked | OnEdge))) return false;
    return _mesh.IsInBand(triangle) || (_mesh.IsTouched(a) && _mesh.IsTouched(b)) || IsOnEdge(Bar(a, b));
  }
  bool IsOnEdge(Bar bar) const { return (_state[bar.a] & _state[bar.b] & OnEdge) && _edgeBar.Find(bar); }

  // If a sheet comes back to one of its own bars, it may have to be divided anywhere. So each of its triangles becomes
  // a sheet of its own. Returns false if there is no such sheet.
  bool MarkBranchedSheets() {
    const RawVector<BarUse>& use = _regions.use;
    const auto branched = Collect<int>(_run.size() - 1, 4 * ShortBlock, [&](int k, std::vector<int>& list) {
      // The sheets at the bar, each with its direction there.
      ZEOSmallVector<std::pair<int, bool>, 8> sheets;
      for (int i = _run[k]; i < _run[k + 1]; ++i) sheets.push_back({GetSheet(use[i].triangle), use[i].isReversed});
      std::ranges::sort(sheets);
      for (std::size_t i = 1; i < sheets.size(); ++i)
        if (sheets[i] == sheets[i - 1]) list.push_back(sheets[i].first);
    });
    if (branched.empty()) return false;
    std::vector<unsigned char> isBranched(_regions.patchOf.size());
    for (const int sheet : branched) isBranched[sheet] = 1;
    for (const Element& element : _mesh.band.element)
      if (element.GetNbCorners() == 3 && isBranched[element.sheet])
        for (int vertex : _mesh.GetVertices(element)) _state[vertex] |= Marked;
    _regions.isSpecial = Copy(_state);
    return true;
  }

  // Joins the nodes of each triangle. Until the sheets have numbers, each triangle has one of its nodes in place of its
  // sheet.
  void JoinTriangles() {
    _regions.sheet.resize(_mesh.GetNbOperandTriangles());
    _regions.use = _mesh.CollectFromTriangles<BarUse>([&](int triangle, std::vector<BarUse>& uses) {
      const auto [a, b, c] = _mesh.GetVertices(triangle);
      const bool isInBand = _mesh.IsInBand(triangle);
      const std::array<int, 3> node =
          isInBand ? std::array{_mesh.GetNode(a), _mesh.GetNode(b), _mesh.GetNode(c)} : _mesh.GetNodes(triangle);
      if (!(_state[a] | _state[b] | _state[c])) {  // nearly all
        _nodes.Join(node[0], node[1]);
        _nodes.Join(node[1], node[2]);
        GetSheet(triangle) = node[2];
        return;
      }
      int last = -1;
      const auto addCorner = [&](int vertex, int next, int ownNode) {
        if (IsSeam(triangle, vertex, next)) uses.push_back({Bar(vertex, next), triangle, vertex > next});
        if (_state[vertex] & (isInBand ? Marked | OnEdge : Marked)) return;
        if (last >= 0) _nodes.Join(last, ownNode);
        last = ownNode;
      };
      addCorner(a, b, node[0]);
      addCorner(b, c, node[1]);
      addCorner(c, a, node[2]);
      GetSheet(triangle) = last;
    });
    SortUses(_regions.use);
    _run = FindRuns(_regions.use, [](const BarUse& one, const BarUse& two) { return one.bar == two.bar; });
  }

  int& GetSheet(int triangle) {
    return _mesh.IsInBand(triangle) ? _mesh.GetElement(triangle).sheet : _regions.sheet[triangle];
  }
  // Stores a value in a loop on many threads, which all store the same one.
  static void Store(unsigned char& place, unsigned char value) {
    const std::atomic_ref shared(place);
    if (shared.load(std::memory_order_relaxed) != value) shared.store(value, std::memory_order_relaxed);
  }

  // Joins sheets into patches, over bars where one surface only continues.
  void JoinSheets() {
    const RawVector<BarUse>& use = _regions.use;
    const int nbSheets = static_cast<int>(_regions.patchOf.size());
    UnionFind patches(nbSheets);
    _regions.border = Collect<std::pair<int, int>>(_run.size() - 1, 4 * ShortBlock, [&](int k, auto& borders) {
      const int i = _run[k], next = _run[k + 1];
      const bool isPlain = next == i + 2 && use[i].isReversed != use[i + 1].isReversed && !IsOnEdge(use[i].bar) &&
                           HaveSameCells(use[i].triangle, use[i + 1].triangle);
      if (isPlain)
        patches.Join(GetSheet(use[i].triangle), GetSheet(use[i + 1].triangle));
      else
        borders.emplace_back(i, next);
    });
    int count = 0;
    for (int i = 0; i < nbSheets; ++i)
      _regions.patchOf[i] = patches.Find(i) == i ? count++ : _regions.patchOf[patches.Find(i)];
    _regions.patch.resize(count);
  }

  bool HaveSameCells(int one, int two) const {
    SourceTriangle ownOne, ownTwo;
    const auto sourcesOne = _mesh.GetSources(one, ownOne), sourcesTwo = _mesh.GetSources(two, ownTwo);
    return std::equal(sourcesOne.begin(), sourcesOne.end(), sourcesTwo.begin(), sourcesTwo.end(),
                      [&](const SourceTriangle& a, const SourceTriangle& b) {
                        const Operand& operand = _mesh.operands[a.operand];
                        return a.operand == b.operand && a.sign == b.sign &&
                               operand.GetCell(a.triangle) == operand.GetCell(b.triangle);
                      });
  }

  // Numbers the sheets in the order of their lowest nodes. A vertex without triangles is no sheet. Triangles whose
  // corners are all marked come last, each as a sheet of its own.
  void NumberSheets() {
    const int nbNodes = _mesh.GetNbNodes();
    RawVector<int> number = Repeat(nbNodes, -1);  // by lowest node
    RawVector<unsigned char> isLowest = Repeat<unsigned char>(nbNodes, 0);
    const RawVector<int> loose = _mesh.CollectFromTriangles<int>([&](int triangle, std::vector<int>& list) {
      int& node = GetSheet(triangle);
      if (node < 0) return list.push_back(triangle);
      node = _nodes.Find(node);
      Store(isLowest[node], 1);
    });
    int count = 0;
    for (int node : Select(nbNodes, LongBlock, [&](int i) { return isLowest[i]; })) number[node] = count++;
    _regions.label = Tabulate(nbNodes, LongBlock, [&](int i) { return number[_nodes.Find(i)]; });
    _mesh.ForAllTriangles([&](int triangle) {
      if (int& sheet = GetSheet(triangle); sheet >= 0) sheet = number[sheet];
    });
    ForEach(loose.size(), LongBlock, [&](int i) { GetSheet(loose[i]) = count + i; });
    _regions.patchOf.resize(count + loose.size());
  }

  // Gives each patch a triangle from which rays start: of some that are tried, the one that faces up or down best. A
  // few are enough.
  void SetTriangles() {
    struct Found {
      int patch, triangle;
      double area;
    };
    const auto all = _mesh.CollectFromTriangles<Found>([&](int triangle, std::vector<Found>& list) {
      const int patch = _regions.GetPatch(_mesh, triangle);
      const bool isFirst = list.empty() || list.back().patch != patch;
      if (!isFirst && triangle % 64 != 0 && !_mesh.IsInBand(triangle)) return;
      const auto corner = _mesh.GetCorners(_mesh.GetVertices(triangle));
      const ZEOMathVector normal = (corner[1] - corner[0]) ^ (corner[2] - corner[0]);
      const double norm = normal.Norm(), area = norm > 0 ? normal.GetZ() * normal.GetZ() / norm : 0;
      if (isFirst)
        list.push_back({patch, triangle, area});
      else if (area > list.back().area)
        list.back() = {patch, triangle, area};
    });
    for (const Found& found : all) {
      Patch& patch = _regions.patch[found.patch];
      if (found.area <= patch.area) continue;
      patch.triangle = found.triangle;
      patch.area = found.area;
    }
  }

  Mesh& _mesh;
  Regions& _regions;
  UnionFind _nodes;
  RawVector<int> _run;              // by bar: where its uses begin; one more entry for the end
  RawVector<unsigned char> _state;  // by vertex
  BarMap<bool> _edgeBar;
};

}  // namespace

namespace {

// Adds short cuts of wires to `bars`, which ends with the bars of the wires. A wire may make a tiny detour that the
// surface below it doesn't make. Then the surface is divided along the short cut, past one or two vertices that are
// very near the next one.
void AddShortCuts(const Mesh& mesh, std::size_t firstOfWire, std::vector<Bar>& bars) {
  const double length = Limits::WireDetour * mesh.band.tolerance * mesh.band.grid.GetStep();
  std::vector<std::pair<int, int>> ways;  // from, to
  for (int nbPassed = 1; nbPassed <= 2; ++nbPassed) {
    ways.clear();
    for (const Bar& bar : std::span(bars).subspan(firstOfWire)) {
      ways.emplace_back(bar.a, bar.b);
      ways.emplace_back(bar.b, bar.a);
    }
    std::ranges::sort(ways);
    ways.erase(std::ranges::unique(ways).begin(), ways.end());
    for (const auto& [vertex, near] : ways) {
      if (mesh.GetPosition(vertex).DistanceTo(mesh.GetPosition(near)) >= length) continue;
      for (const auto& [from, far] : std::ranges::equal_range(ways, vertex, {}, &std::pair<int, int>::first))
        if (far != near) bars.emplace_back(near, far);
    }
  }
}

}  // namespace

std::vector<Bar> FindEdgeBars(const Mesh& mesh) {
  std::vector<Bar> bars;
  for (int k = 0; k < static_cast<int>(mesh.operands.size()); ++k) {
    const std::size_t first = bars.size();
    const auto& edges = mesh.operands[k].edge;
    const auto found =
        CollectBlocks<Bar>(edges.size(), ShortBlock / 8, [&](int begin, int end, std::vector<Bar>& list) {
          std::vector<int> chain;
          for (const std::span<const int> vertex : std::span(edges).subspan(begin, end - begin)) {
            const std::size_t count = mesh.IsTouched(k, vertex) ? vertex.size() : 2;
            for (std::size_t j = 1; j < count; ++j) {
              mesh.GetChain(k, vertex[j - 1], vertex[j], chain);
              for (std::size_t i = 1; i < chain.size(); ++i) list.emplace_back(chain[i - 1], chain[i]);
            }
          }
        });
    bars.insert(bars.end(), found.begin(), found.end());
    if (mesh.operands[k].IsWire()) AddShortCuts(mesh, first, bars);
  }
  SortBars(bars);
  return bars;
}

void SortUses(RawVector<BarUse>& uses) {
  const auto getKey = [](const BarUse& use) { return use.bar.GetKey(); };
  SortByKey(uses, getKey, [getKey](const BarUse& one, const BarUse& two) {
    return std::tuple(getKey(one), one.triangle, one.isReversed) <
           std::tuple(getKey(two), two.triangle, two.isReversed);
  });
}

void FindPatches(Mesh& mesh, Regions& regions) { PatchFinder(mesh, regions).Run(); }

}  // namespace Arrangement
