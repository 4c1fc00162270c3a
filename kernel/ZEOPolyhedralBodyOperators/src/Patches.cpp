/*
 * Divides the triangles of a mesh into sheets, joins these to patches, and gives each patch a
 * triangle from which rays can start. Sheets grow around unmarked vertices through a union-find,
 * in which triangles without such a vertex get nodes of their own behind the vertices. Bars
 * between marked or edge vertices are gathered with their triangles; those that only continue a
 * surface join two sheets, and the others become the border list of the regions. The steps share
 * the vertex states and the union-find, so they depend on the order in Run.
 */
#include <tbb/parallel_sort.h>

#include <cmath>

#include "Pieces.h"
#include "Regions.h"
#include "UnionFind.h"

namespace Arrangement {

namespace {

// Bars by hash, for a question a bar of every triangle.
class BarSet {
 public:
  void Set(const std::vector<Bar>& bars) {
    // A power of two lets Find use a mask as modulo, and at least half of the slots stay empty, so
    // that each search ends. Five bars, for example, get 16 slots.
    std::size_t size = 4;
    while (size < 2 * bars.size()) size *= 2;
    _slot.assign(size, Bar());
    for (const Bar& bar : bars) _slot[Find(bar)] = bar;
  }
  bool Has(Bar bar) const { return _slot[Find(bar)] == bar; }

 private:
  // Probes slot after slot from the hash on, and returns either the slot of the bar or the empty
  // one where it would go. Set and Has both build on this, so a bar given twice takes one slot.
  std::size_t Find(Bar bar) const {
    std::size_t slot = Mix(bar) & (_slot.size() - 1);
    while (_slot[slot].a >= 0 && _slot[slot] != bar) slot = (slot + 1) & (_slot.size() - 1);
    return slot;
  }

  std::vector<Bar> _slot;
};

class PatchFinder {
 public:
  PatchFinder(Mesh& mesh, Regions& regions) : _mesh(mesh), _regions(regions), _nodes(mesh.GetNbVertices()) {}

  // JoinSheets asks for the sheets of triangles and SetTriangles for their patches, so numbering
  // has to come before either.
  void Run() {
    MarkVertices();
    JoinTriangles();
    NumberSheets();
    JoinSheets();
    SetTriangles();
  }

 private:
  enum : unsigned char {
    Marked = 1,  // several operands have the vertex, or it may lie on a fold
    OnEdge = 2,  // of an operand
    Used = 4     // a sheet hangs together there
  };

  void MarkVertices() {
    const Band& band = _mesh.band;
    _state.assign(_mesh.GetNbVertices(), 0);
    // Marks are assigned, not added, so this loop must run before the edge bits are set below, or
    // it would wipe them out.
    for (const Element& element : band.element)
      for (int vertex : element.vertex)
        if (vertex >= 0 && (element.changed || band.shared[vertex])) _state[_mesh.GetBandVertex(vertex)] = Marked;
    _regions.edgeBar = FindEdgeBars(_mesh);
    for (const Bar& bar : _regions.edgeBar)
      for (int vertex : {bar.a, bar.b}) _state[vertex] |= OnEdge;
    _edgeBar.Set(_regions.edgeBar);
    _regions.isSpecial.resize(_state.size());
    // Taken before JoinTriangles sets Used, so special means marked or on an edge and nothing
    // else.
    tbb::parallel_for(std::size_t(0), _state.size(), [&](std::size_t i) { _regions.isSpecial[i] = _state[i] != 0; });
  }

  // The nodes of a triangle around which its sheet hangs together; -1 for the others.
  std::array<int, 3> GetNodes(int triangle, const std::array<int, 3>& vertex) const {
    const bool isInBand = _mesh.IsInBand(triangle);
    std::array<int, 3> node = isInBand ? vertex : _mesh.GetNodes(triangle);
    // The state is asked at the vertex, even where the mesh names another node for it. Vertices on
    // edges separate sheets only in the band; outside it they still hold one together.
    for (int k = 0; k < 3; ++k)
      if (_state[vertex[k]] & (isInBand ? Marked | OnEdge : Marked)) node[k] = -1;
    return node;
  }

  // Outside the band only edges are of interest, and what the band goes on with.
  bool IsSeam(int triangle, int a, int b) const {
    // In the band, a bar with a plain end lies inside one sheet already, as that end has joined
    // all triangles around it. Only bars between two special ends can separate anything.
    if (!(_state[a] & (Marked | OnEdge)) || !(_state[b] & (Marked | OnEdge))) return false;
    return _mesh.IsInBand(triangle) || (_mesh.IsTouched(a) && _mesh.IsTouched(b)) || _edgeBar.Has(Bar(a, b));
  }

  // Each block fills lists of its own, so threads share only the union-find and the states. The
  // lists are strung together in block order, because GetNode searches the loose triangles by
  // halves and needs them ascending.
  void JoinTriangles() {
    std::vector<std::vector<BarUse>> uses(_mesh.GetNbBlocks());
    std::vector<std::vector<int>> loose(uses.size());
    _mesh.ForAllTriangles([&](int block, int triangle, const std::array<int, 3>& vertex) {
      int last = -1;
      for (int node : GetNodes(triangle, vertex)) {
        if (node < 0) continue;
        if (last >= 0) _nodes.Join(last, node);
        last = node;
      }
      // One node is enough to mark the sheet as used, since all nodes of the triangle have just
      // been joined and lead to the same root.
      if (last >= 0)
        SetUsed(last);
      else
        loose[block].push_back(triangle);
      for (int k = 0; k < 3; ++k)
        if (const int a = vertex[k], b = vertex[(k + 1) % 3]; IsSeam(triangle, a, b))
          uses[block].push_back({Bar(a, b), triangle, a > b});
    });
    for (const auto& list : uses) _regions.use.insert(_regions.use.end(), list.begin(), list.end());
    for (const auto& list : loose) _loose.insert(_loose.end(), list.begin(), list.end());
    // Loose triangle i becomes node GetNbVertices() + i; GetNode and NumberSheets count on this.
    for (std::size_t i = 0; i < _loose.size(); ++i) _nodes.Add();
    SortUses(_regions.use);
  }

  void SetUsed(int node) {
    std::atomic_ref state(_state[node]);
    // All threads that come here would store the same value, as no other bit changes meanwhile, so
    // load and store need not be one step. Reading first spares repeated writes to a vertex with
    // many triangles.
    const unsigned char old = state.load(std::memory_order_relaxed);
    if (!(old & Used)) state.store(old | Used, std::memory_order_relaxed);
  }

  int GetNode(int triangle, const std::array<int, 3>& vertex) const {
    for (int node : GetNodes(triangle, vertex))
      if (node >= 0) return node;
    // With 100 vertices, the loose triangle at place 3 has node 103. The triangle must be in the
    // list, since the search does not check that it found it.
    return _mesh.GetNbVertices() +
           static_cast<int>(std::lower_bound(_loose.begin(), _loose.end(), triangle) - _loose.begin());
  }

  // Sheets hang together over the bars that only continue one surface.
  void JoinSheets() {
    const std::vector<BarUse>& use = _regions.use;
    const int nbSheets = static_cast<int>(_root.size());
    UnionFind patches(nbSheets);
    for (std::size_t i = 0, next; i < use.size(); i = next) {
      for (next = i + 1; next < use.size() && use[next].bar == use[i].bar;) ++next;
      // Plain means exactly two triangles that run through the bar in opposite directions, and so
      // are oriented alike, with equal sources and no operand's edge there. A single use, a fork
      // or a flip in orientation goes to the border as a range of uses.
      const bool isPlain = next == i + 2 && use[i].isReversed != use[i + 1].isReversed &&
                           HaveSameCells(use[i].triangle, use[i + 1].triangle) &&
                           !std::binary_search(_regions.edgeBar.begin(), _regions.edgeBar.end(), use[i].bar);
      if (isPlain)
        patches.Join(_regions.GetSheet(_mesh, use[i].triangle), _regions.GetSheet(_mesh, use[i + 1].triangle));
      else
        _regions.border.emplace_back(static_cast<int>(i), static_cast<int>(next));
    }
    int count = 0;
    _regions.patchOf.resize(nbSheets);
    // Relies on the root of a set being its lowest sheet, whose number is given before the others
    // look it up. If sheets 0 and 2 of three are joined, their patches are 0, 1, 0.
    for (int i = 0; i < nbSheets; ++i)
      _regions.patchOf[i] = patches.Find(i) == i ? count++ : _regions.patchOf[patches.Find(i)];
    _regions.patch.resize(count);
  }

  bool HaveSameCells(int one, int two) const {
    Source ownOne, ownTwo;
    const auto sourcesOne = _mesh.GetSources(one, ownOne), sourcesTwo = _mesh.GetSources(two, ownTwo);
    // The order of the sources counts, too: the same ones listed differently are taken as
    // different. Cells are compared instead of triangles, so two triangles of one cell count as
    // equal.
    return std::equal(sourcesOne.begin(), sourcesOne.end(), sourcesTwo.begin(), sourcesTwo.end(),
                      [&](const Source& a, const Source& b) {
                        const Operand& operand = _mesh.operands[a.operand];
                        return a.operand == b.operand && a.sign == b.sign &&
                               operand.GetCell(a.triangle) == operand.GetCell(b.triangle);
                      });
  }

  // The sets get numbers in the order of their lowest nodes. A vertex without triangles is none.
  void NumberSheets() {
    constexpr int BlockSize = 1 << 14;
    const int nbVertices = _mesh.GetNbVertices(), count = nbVertices + static_cast<int>(_loose.size());
    std::vector<std::vector<int>> lists((count + BlockSize - 1) / BlockSize);
    tbb::parallel_for(std::size_t(0), lists.size(), [&](std::size_t block) {
      const int begin = static_cast<int>(block) * BlockSize;
      // Neighbouring vertices mostly share a root, so dropping repeats in a run keeps the lists
      // short. Repeats from elsewhere go when the roots are sorted and made unique below.
      for (int i = begin, last = -1; i < std::min(count, begin + BlockSize); ++i)
        if (i >= nbVertices || (_state[i] & Used))
          if (const int root = _nodes.Find(i); root != last) lists[block].push_back(last = root);
    });
    for (const auto& list : lists) _root.insert(_root.end(), list.begin(), list.end());
    std::sort(_root.begin(), _root.end());
    _root.erase(std::unique(_root.begin(), _root.end()), _root.end());

    _regions.label.resize(nbVertices);
    tbb::parallel_for(tbb::blocked_range<int>(0, nbVertices, BlockSize), [&](const tbb::blocked_range<int>& range) {
      int lastRoot = -1, sheet = -1;
      for (int i = range.begin(); i < range.end(); ++i) {
        // Marked vertices belong to no single sheet and get -1, as do vertices without triangles,
        // whose roots are not in the list. The start values fit together, since a root of -1 is
        // never found.
        const int root = _state[i] & Marked ? -1 : _nodes.Find(i);
        if (root != lastRoot) sheet = FindSheet(lastRoot = root);
        _regions.label[i] = sheet;
      }
    });
    // Elements of the band carry their sheet themselves, so only loose triangles outside it need
    // an entry here.
    for (std::size_t i = 0; i < _loose.size(); ++i)
      if (!_mesh.IsInBand(_loose[i]))
        _regions.loose.emplace_back(_loose[i], FindSheet(_nodes.Find(nbVertices + static_cast<int>(i))));
    tbb::parallel_for(std::size_t(0), _mesh.band.element.size(), [&](std::size_t i) {
      Element& element = _mesh.band.element[i];
      if (element.vertex[2] >= 0)
        element.sheet = FindSheet(_nodes.Find(GetNode(_mesh.GetNumber(element), _mesh.GetVertices(element))));
    });
  }

  // The number of the set with this lowest node, -1 for none.
  int FindSheet(int root) const {
    // With the roots 3, 8 and 20, root 8 gives sheet 1, while 9 gives -1.
    const auto found = std::lower_bound(_root.begin(), _root.end(), root);
    return found != _root.end() && *found == root ? static_cast<int>(found - _root.begin()) : -1;
  }

  // Each patch gets a triangle, of those asked the one that looks up or down best: rays start there. A few are enough,
  // unless a patch has none among them.
  void SetTriangles() {
    // The first pass asks every 64th triangle and the whole band; the second asks all, and is
    // needed only if some patch is still without a triangle.
    for (const int step : {64, 1}) {
      const auto isAsked = [&](int triangle) { return triangle % step == 0 || _mesh.IsInBand(triangle); };
      struct Found {
        int patch, triangle;
        double area;
      };
      std::vector<std::vector<Found>> lists(_mesh.GetNbBlocks());
      _mesh.ForAllTriangles([&](int block, int triangle, const std::array<int, 3>& vertex) {
        if (!isAsked(triangle)) return;
        const int patch = _regions.GetPatch(_mesh, triangle);
        const auto corner = _mesh.GetCorners(vertex);
        const ZEOMathVector normal = (corner[1] - corner[0]) ^ (corner[2] - corner[0]);
        // Length of the normal times the squared cosine of its slope, so large and level triangles
        // win: (0, 3, 4) gives 16 / 5 = 3.2. Degenerate triangles give 0 instead of a division by
        // zero.
        const double norm = normal.Norm(), area = norm > 0 ? normal.GetZ() * normal.GetZ() / norm : 0;
        auto& list = lists[block];
        if (list.empty() || list.back().patch != patch)
          list.push_back({patch, triangle, area});
        else if (area > list.back().area)
          list.back() = {patch, triangle, area};
      });
      for (const auto& list : lists)
        for (const Found& found : list) {
          Patch& patch = _regions.patch[found.patch];
          // Of equal areas the first in block order stays, which makes the choice independent of
          // how the threads ran.
          if (found.area <= patch.area) continue;
          patch.triangle = found.triangle;
          patch.area = found.area;
        }
      if (std::all_of(_regions.patch.begin(), _regions.patch.end(),
                      [](const Patch& patch) { return patch.triangle >= 0; }))
        return;
    }
  }

  Mesh& _mesh;
  Regions& _regions;
  UnionFind _nodes;                   // vertices, then loose triangles
  std::vector<unsigned char> _state;  // by vertex
  BarSet _edgeBar;
  std::vector<int> _loose;  // triangles between marked vertices
  std::vector<int> _root;   // lowest node of each sheet
};

}  // namespace

std::vector<Bar> FindEdgeBars(const Mesh& mesh) {
  std::vector<Bar> bars;
  std::vector<int> chain;
  for (int k = 0; k < static_cast<int>(mesh.operands.size()); ++k)
    for (const std::span<const int> vertex : mesh.operands[k].edge) {
      // An edge that the band does not touch is represented by its first bar alone. Every edge
      // therefore needs at least two vertices.
      const std::size_t count = mesh.IsTouched(k, vertex) ? vertex.size() : 2;
      for (std::size_t j = 1; j < count; ++j) {
        mesh.GetChain(k, vertex[j - 1], vertex[j], chain);
        // A chain of three vertices gives two bars, and one that shrank to a single vertex gives
        // none.
        for (std::size_t i = 1; i < chain.size(); ++i) bars.emplace_back(chain[i - 1], chain[i]);
      }
    }
  // JoinSheets searches these by halves, so they must stay sorted.
  tbb::parallel_sort(bars.begin(), bars.end());
  return bars;
}

void SortUses(std::vector<BarUse>& uses) {
  // Puts the uses of one bar side by side. Triangle and direction settle ties, so the result does
  // not depend on the order of the input.
  tbb::parallel_sort(uses.begin(), uses.end(), [](const BarUse& one, const BarUse& two) {
    return std::tie(one.bar, one.triangle, one.isReversed) < std::tie(two.bar, two.triangle, two.isReversed);
  });
}

void FindPatches(Mesh& mesh, Regions& regions) { PatchFinder(mesh, regions).Run(); }

}  // namespace Arrangement
