#include "Crossings.h"
#include "Regions.h"

namespace Arrangement {

namespace {

// A bar to be collapsed: the newer end is merged into the older one.
struct ShortBar {
  double square;
  int newer, older;
  friend auto operator<=>(const ShortBar&, const ShortBar&) = default;
};

// Returns whether no operand has the vertex at this position.
bool IsNew(const Band& band, int vertex) {
  return vertex >= static_cast<int>(band.source.size()) || band.source[vertex] < 0;
}

RawVector<ShortBar> FindShortBars(const Band& band, double length) {
  auto all = Collect<ShortBar>(band.element.size(), 4 * ShortBlock, [&](int i, std::vector<ShortBar>& bars) {
    const Element& element = band.element[i];
    for (int k = 0; k < element.GetNbCorners(); ++k) {
      int older = element.vertex[k], newer = element.vertex[(k + 1) % 3];
      if (newer < 0) continue;
      if (std::pair(IsNew(band, older), older) > std::pair(IsNew(band, newer), newer)) std::swap(older, newer);
      if (!IsNew(band, newer)) continue;
      const Real3 gap = band.GetPlace(newer) - band.GetPlace(older);
      if (const double square = Dot(gap, gap); square < length * length) bars.push_back({square, newer, older});
    }
  });
  SortByKey(all, [](const ShortBar& bar) { return std::bit_cast<std::uint64_t>(bar.square); });
  RemoveRepeats(all);
  return all;
}

// Makes patches for elements that were merged.
class PatchMerger {
 public:
  explicit PatchMerger(Regions& regions) : _regions(regions) {}

  // Whether the merged sheet still separates regions. Several walls that coincide would need a triangle each: with a
  // single one, the layers between them would be closed on one side only.
  enum Outcome { Nothing, Wall, SeveralWalls };
  Outcome Join(const std::vector<SheetSide>& sides, int& sheet) {
    Patch joined;
    for (const SheetSide& side : sides) {
      const int number = _regions.patchOf[side.sheet];
      const Patch& patch = _regions.patch[number];
      if (patch.parts.empty()) joined.parts.push_back({number, side.sign});
      for (const Patch::Part& part : patch.parts) joined.parts.push_back({part.patch, part.sign * side.sign});
    }
    std::vector<int> front, behind;
    for (const Patch::Part& part : joined.parts) {
      front.push_back(_regions.GetRegion(part, 0));
      behind.push_back(_regions.GetRegion(part, 1));
    }
    Cancel(front, behind);
    sheet = static_cast<int>(_regions.patchOf.size());
    _regions.patchOf.push_back(static_cast<int>(_regions.patch.size()));
    _regions.patch.push_back(joined);
    return front.empty() ? Nothing : front.size() == 1 ? Wall : SeveralWalls;
  }

 private:
  Regions& _regions;
};

// Collapses short bars. If that does harm somewhere, starts again and lets the vertices there move less far.
class Shortener {
 public:
  Shortener(Mesh& mesh, Regions& regions, RawVector<ShortBar> bars, double length, double resolution)
      : _mesh(mesh),
        _band(mesh.band),
        _regions(regions),
        _bars(std::move(bars)),
        _length(length),
        _resolution(resolution),
        _harmless(Limits::HarmlessMove * resolution / _band.grid.GetStep()),
        _reach(_band.GetNbVertices(), Limits::FarthestMove * length),
        _target(GetTargets()) {
    CountPatches();
  }

  void Run() {
    const RawVector<Element> elements = Copy(_band.element);
    const std::vector<int> mergedInto = _band.mergedInto;
    const std::size_t nbPatches = _regions.patch.size(), nbSheets = _regions.patchOf.size();
    for (;;) {
      JoinEnds();
      MergeElements();
      AvoidCrossings();
      if (!ReduceReach()) return MarkBent();
      _band.element = elements;
      _band.mergedInto = mergedInto;
      _regions.patch.resize(nbPatches);
      _regions.patchOf.resize(nbSheets);
    }
  }

 private:
  void CountPatches() {
    _nbPatches.resize(_reach.size());
    std::vector<unsigned char> isEnd(_reach.size());
    for (const ShortBar& bar : _bars) isEnd[bar.newer] = isEnd[bar.older] = 1;
    auto patches = Collect<std::pair<int, int>>(_band.element.size(), LongBlock, [&](int i, auto& list) {
      const Element& element = _band.element[i];
      for (int vertex : element.vertex)
        if (element.sheet >= 0 && isEnd[vertex]) list.emplace_back(vertex, _regions.patchOf[element.sheet]);
    });
    SortPairs(patches);
    RemoveRepeats(patches);
    for (const auto& [vertex, patch] : patches) ++_nbPatches[vertex];
  }
  // Returns whether `one` is merged into `two`, not the other way round. Of two new vertices, the one at which more
  // patches meet stays, so that corners and edges keep their positions.
  bool IsMergedInto(int one, int two) const {
    const auto getRank = [&](int vertex) { return std::tuple(IsNew(_band, vertex), -_nbPatches[vertex], vertex); };
    return getRank(one) > getRank(two);
  }

  // Merges the newer end of each bar into the older one, with all vertices that were merged into it before.
  void JoinEnds() {
    _longestMove.assign(_reach.size(), 0);
    _limit = _reach;
    for (const ShortBar& bar : _bars) {
      int older = _band.Find(bar.older), newer = _band.Find(bar.newer);
      if (IsMergedInto(older, newer)) std::swap(older, newer);
      const Real3 step = _band.GetPlace(newer) - _band.GetPlace(older);
      const double length = std::sqrt(Dot(step, step)),
                   farthest = std::max(_longestMove[older], _longestMove[newer] + length);
      const double limit = std::min(_limit[older], _limit[newer]);
      if (older == newer || !IsNew(_band, newer) || length >= _length || farthest >= limit) continue;
      _band.mergedInto[newer] = older;
      _band.shared[older] = 1;
      _longestMove[older] = farthest;
      _limit[older] = limit;
    }
    RenameVertices(_band);
    FindChanges();
  }

  RawVector<int> GetTargets() const {
    return Tabulate(_reach.size(), LongBlock, [this](int vertex) { return _band.Find(vertex); });
  }
  void FindChanges() {
    const RawVector<int> last = std::exchange(_target, GetTargets());
    _isChanged.assign(last.size(), 0);
    for (std::size_t vertex = 0; vertex < last.size(); ++vertex)
      if (_target[vertex] != last[vertex]) _isChanged[_target[vertex]] = _isChanged[last[vertex]] = 1;
  }

  void MergeElements() {
    PatchMerger merger(_regions);
    MergeEqualElements(_band, _mesh.operands,
                       [&](const Element& element, const std::vector<SheetSide>& sides, int& sheet) {
                         const PatchMerger::Outcome outcome = merger.Join(sides, sheet);
                         if (outcome == PatchMerger::SeveralWalls) TakeApart(element);
                         return outcome != PatchMerger::Nothing;
                       });
  }
  // Limits the vertices of a triangle on which several walls coincide. The longest moves are given up first, since the
  // ends of the shortest bars may not have different positions in doubles.
  void TakeApart(const Element& triangle) {
    const auto [a, b, c] = triangle.vertex;
    const double longest = std::max({_longestMove[a], _longestMove[b], _longestMove[c]});
    for (int vertex : triangle.vertex)
      if (_longestMove[vertex] > longest / 16) Limit(vertex, _longestMove[vertex] / 2);
  }
  void Limit(int vertex, double limit) { _limit[vertex] = std::min(_limit[vertex], limit); }

  // Limits the vertices whose elements pass through each other. Elements do so by no more than their corners moved, so
  // short moves are harmless. What was the same in the last attempt was checked then.
  void AvoidCrossings() {
    const auto hasMoved = [&](int vertex) { return vertex >= 0 && _longestMove[vertex] >= _harmless; };
    const auto isChanged = [&](int vertex) { return vertex >= 0 && _isChanged[vertex]; };
    const RawVector<int> changed = Select(_band.element.size(), LongBlock, [&](int i) {
      return std::ranges::any_of(_band.element[i].vertex, isChanged);
    });
    for (int element :
         FindCrossingElements(_mesh, changed, CountUpTo(_band.element.size()), Limits::DeepCrossing * _resolution))
      for (int vertex : _band.element[element].vertex)
        if (hasMoved(vertex)) Limit(vertex, _harmless);
  }

  // Reduces the reach of all vertices that were moved too far. Returns whether there were any.
  bool ReduceReach() {
    bool isAny = false;
    for (const ShortBar& bar : _bars)
      for (int vertex : {bar.newer, bar.older})
        if (const int target = _band.Find(vertex); target != vertex || _longestMove[target] > 0)
          if (_longestMove[target] >= _limit[target]) {
            _reach[vertex] = _limit[target];
            isAny = true;
          }
    return isAny;
  }

  void MarkBent() {
    _regions.isBent.resize(_longestMove.size());
    for (std::size_t vertex = 0; vertex < _longestMove.size(); ++vertex)
      if (_longestMove[vertex] > 0) _regions.isBent[vertex] = 1;
  }

  Mesh& _mesh;
  Band& _band;
  Regions& _regions;
  const RawVector<ShortBar> _bars;  // the shortest first
  const double _length, _resolution;
  const double _harmless;       // a move too short for a crossing that counts
  std::vector<int> _nbPatches;  // by vertex at the end of a short bar: number of patches there
  std::vector<double> _reach;   // by vertex: it has to move less far than this
  RawVector<int> _target;       // by vertex: what it was merged into, or itself
  // By vertex: what is merged into it isn't the same as in the last attempt.
  std::vector<unsigned char> _isChanged;
  // By vertex, over all that are merged into it: the longest move, and the least reach.
  std::vector<double> _longestMove, _limit;
};

}  // namespace

void Renew(Mesh& mesh, Regions& regions) {
  for (Patch& patch : regions.patch)
    if (mesh.IsInBand(patch.triangle)) patch.triangle = -1;
  for (const Element& element : mesh.band.element)
    if (element.GetNbCorners() == 3)
      if (int& triangle = regions.patch[regions.patchOf[element.sheet]].triangle; triangle < 0)
        triangle = mesh.GetNumber(element);
  const int nbOld = static_cast<int>(regions.use.size());
  regions.use = Collect<BarUse>(nbOld + mesh.band.element.size(), LongBlock, [&](int i, std::vector<BarUse>& uses) {
    if (i < nbOld) {
      if (!mesh.IsInBand(regions.use[i].triangle)) uses.push_back(regions.use[i]);
      return;
    }
    const Element& element = mesh.band.element[i - nbOld];
    if (element.GetNbCorners() < 3) return;
    const auto vertex = mesh.GetVertices(element);
    for (int k = 0; k < 3; ++k) {
      const int a = vertex[k], b = vertex[(k + 1) % 3];
      if (regions.isSpecial[a] && regions.isSpecial[b]) uses.push_back({Bar(a, b), mesh.GetNumber(element), a > b});
    }
  });
  SortUses(regions.use);
}

void RenameEdgeBars(const Mesh& mesh, Regions& regions) {
  const int first = mesh.selection.vertexOffset.back();
  bool isAny = false;
  for (Bar& bar : regions.edgeBar) {
    if (bar.b < first) continue;
    const auto rename = [&](int vertex) { return vertex < first ? vertex : mesh.GetBandVertex(vertex - first); };
    const Bar renamed(rename(bar.a), rename(bar.b));
    isAny |= renamed != bar;
    bar = renamed;
  }
  if (isAny) SortBars(regions.edgeBar);
}

bool Shorten(Mesh& mesh, Regions& regions, double length, double resolution) {
  length /= mesh.band.grid.GetStep();
  RawVector<ShortBar> bars = FindShortBars(mesh.band, length);
  if (bars.empty()) return false;
  Shortener(mesh, regions, std::move(bars), length, resolution).Run();
  RenameEdgeBars(mesh, regions);
  return true;
}

}  // namespace Arrangement
