/*
 * Finds the patches of a mesh, the regions of space between them, and how often each operand
 * covers each region. Every patch has two sides, and sides are united wherever they face the same
 * space: around the bars at which patches meet, and along rays that go up from each connected
 * part. The united sets are the regions, and the windings spread from the unbounded one through
 * the patches. Contradictions, or a part from which no clear ray is found, clear the consistency
 * flag of the result. Each step builds on members filled by the ones before, so the order in Run
 * is fixed.
 */
#include "Regions.h"

#include <tbb/parallel_for.h>
#include <tbb/parallel_sort.h>

#include <algorithm>
#include <cmath>

#include "BoxTree.h"
#include "Pieces.h"
#include "UnionFind.h"

namespace Arrangement {

ZEOMathPoint Mesh::GetPosition(int vertex) const {
  // Band vertices are numbered after those of all operands, and their places come from the grid.
  if (vertex >= GetNbOperandVertices()) return band.grid.GetPlace(band.GetPlace(vertex - GetNbOperandVertices()));
  const auto& offset = selection.vertexOffset;
  // With the offsets 0, 100 and 250, vertex 120 is vertex 20 of operand 1. Searching for the last
  // offset not above the vertex also passes over operands without vertices.
  const int operand = static_cast<int>(std::upper_bound(offset.begin(), offset.end(), vertex) - offset.begin()) - 1;
  return operands[operand].position[vertex - offset[operand]];
}

void Mesh::GetChain(int operand, int from, int to, std::vector<int>& chain) const {
  const int first = selection.bandVertex[selection.vertexOffset[operand] + from];
  const int last = selection.bandVertex[selection.vertexOffset[operand] + to];
  // A bar with an end outside the band is taken as undivided.
  if (first < 0 || last < 0) {
    chain = {GetOperandVertex(operand, from), GetOperandVertex(operand, to)};
    return;
  }
  // A bar is divided twice: first by snapping, then each of its links by the cuts. Snapped
  // vertices may have been merged since, so they are looked up again, and links whose ends fell
  // together are dropped. If all of them do, only the first vertex remains.
  std::vector<int> snapped, cut;
  band.snapped.GetChain(band.joined[first], band.joined[last], snapped);
  chain.assign(1, GetBandVertex(first));
  for (std::size_t i = 1; i < snapped.size(); ++i) {
    const int a = band.Find(snapped[i - 1]), b = band.Find(snapped[i]);
    if (a == b) continue;
    band.cut.GetChain(a, b, cut);
    // Starts at 1 because the first vertex of each link already ends the chain.
    for (std::size_t k = 1; k < cut.size(); ++k) chain.push_back(GetBandVertex(cut[k]));
  }
}

namespace {

constexpr int BlockSize = 8192;

class RegionFinder {
 public:
  explicit RegionFinder(const Mesh& mesh)
      : _mesh(mesh), _operands(mesh.operands), _band(mesh.band), _nodes(mesh.GetNbVertices()) {
    // Operands with 10 and 5 triangles give the offsets 0, 10 and 15, and the elements of the band
    // are numbered from 15 on.
    _triangleOffset.push_back(0);
    for (const Operand& operand : _operands) _triangleOffset.push_back(_triangleOffset.back() + operand.nbTriangles);
  }

  // Can run only once, as the result is moved out.
  Regions Run() {
    MarkVertices();
    JoinVertices();
    GroupBars();
    NumberPatches();
    LinkSides();
    PlaceComponents();
    NumberRegions();
    CountWindings();
    return std::move(_regions);
  }

 private:
  // A triangle along a bar between marked vertices. Triangles are numbered through the operands, then the band.
  struct Use {
    Bar bar;
    int triangle;
    bool isReversed;  // runs from b to a
  };

  // Triangles of one patch that follow each other.
  struct Stretch {
    int patch;
    int first, flattest;  // the latter looks up or down best, of those that were asked
    double area;          // of that one, seen from above
    int length;
  };

  bool IsInBand(int triangle) const { return triangle >= _triangleOffset.back(); }
  int GetOperand(int triangle) const {
    // Only for triangles outside the band, whose numbers would lead past the last operand.
    return static_cast<int>(std::upper_bound(_triangleOffset.begin(), _triangleOffset.end(), triangle) -
                            _triangleOffset.begin()) -
           1;
  }
  const Element& GetElement(int triangle) const { return _band.element[triangle - _triangleOffset.back()]; }

  std::array<int, 3> GetVertices(int operand, int triangle) const {
    std::array<int, 3> vertex = _operands[operand].corner[triangle];
    // A missing corner stays negative, which marks elements with fewer than three corners.
    for (int& v : vertex)
      if (v >= 0) v = _mesh.GetOperandVertex(operand, v);
    return vertex;
  }
  std::array<int, 3> GetVertices(const Element& element) const {
    std::array<int, 3> vertex = element.vertex;
    for (int& v : vertex)
      if (v >= 0) v = _mesh.GetBandVertex(v);
    return vertex;
  }
  std::array<int, 3> GetVertices(int triangle) const {
    if (IsInBand(triangle)) return GetVertices(GetElement(triangle));
    const int operand = GetOperand(triangle);
    return GetVertices(operand, triangle - _triangleOffset[operand]);
  }

  // Calls `visit(block, triangle, vertices)` for all triangles, on many threads; blocks follow the numbers.
  template <class Visit>
  void ForAllTriangles(Visit&& visit) const {
    // Operands are visited one after another, the blocks of each in parallel. Within a block the
    // numbers ascend on one thread, so a visitor may append to a list of its block without a lock,
    // and the lists strung together are in order.
    int firstBlock = 0;
    for (std::size_t k = 0; k <= _operands.size(); ++k) {
      const bool isBand = k == _operands.size();
      const int count = isBand ? static_cast<int>(_band.element.size()) : _operands[k].nbTriangles;
      const int blocks = (count + BlockSize - 1) / BlockSize;
      tbb::parallel_for(0, blocks, [&](int block) {
        for (int i = block * BlockSize; i < std::min(count, (block + 1) * BlockSize); ++i) {
          // Triangles of an operand that went into the band are passed over, since their elements
          // stand for them there. Anything with fewer than three corners is left out as well.
          if (isBand) {
            if (_band.element[i].GetNbCorners() == 3)
              visit(firstBlock + block, _triangleOffset[k] + i, GetVertices(_band.element[i]));
          } else if (_mesh.isInBand[k].empty() || !_mesh.isInBand[k][i]) {
            if (_operands[k].corner[i][2] >= 0)
              visit(firstBlock + block, _triangleOffset[k] + i, GetVertices(static_cast<int>(k), i));
          }
        }
      });
      firstBlock += blocks;
    }
  }
  int GetNbBlocks() const {
    int blocks = 0;
    // Must round up per operand just as ForAllTriangles does, since lists are sized by this and
    // indexed by block. Operands of 9000 and 100 triangles make two blocks and one.
    for (const Operand& operand : _operands) blocks += (operand.nbTriangles + BlockSize - 1) / BlockSize;
    return blocks + (static_cast<int>(_band.element.size()) + BlockSize - 1) / BlockSize;
  }

  // ---- Patches ----

  // Marked: what more than one operand has, what may have been folded, and the operands' own edges.
  void MarkVertices() {
    _isMarked.assign(_mesh.GetNbVertices(), 0);
    for (const Element& element : _band.element)
      for (int vertex : element.vertex)
        if (vertex >= 0 && element.changed) _isMarked[_mesh.GetBandVertex(vertex)] = 1;
    // Only the vertex into which others were merged is asked, as it stands for all of them.
    for (int i = 0; i < _band.GetNbVertices(); ++i)
      if (_band.shared[i] && _band.mergedInto[i] == i) _isMarked[_mesh.GetBandVertex(i)] = 1;
    std::vector<int> chain;
    for (std::size_t k = 0; k < _operands.size(); ++k)
      for (const auto& [a, b] : _operands[k].edgeBars) {
        // The operands' edges are followed along their divided chains, so that the marks and bars
        // fit the triangles as they are now.
        _mesh.GetChain(static_cast<int>(k), a, b, chain);
        for (std::size_t i = 0; i < chain.size(); ++i) {
          _isMarked[chain[i]] = 1;
          if (i > 0) _edgeBars.emplace_back(chain[i - 1], chain[i]);
        }
      }
    // IsPlain searches these by halves.
    tbb::parallel_sort(_edgeBars.begin(), _edgeBars.end());
  }

  // All triangles around an unmarked vertex lie in one patch. Those without such a vertex are joined over bars.
  void JoinVertices() {
    std::vector<std::vector<Use>> uses(GetNbBlocks());
    std::vector<std::vector<int>> loose(uses.size());
    ForAllTriangles([&](int block, int triangle, const std::array<int, 3>& vertex) {
      // Bit k of the mask stands for corner k. With mask 5, corners 0 and 2 are marked, so the bar
      // from 2 to 0 is the only one recorded, and corner 1 is the node. With 7 all three bars are
      // recorded and the triangle is loose.
      int node = -1, marked = 0;
      for (int k = 0; k < 3; ++k) {
        if (_isMarked[vertex[k]]) {
          marked |= 1 << k;
        } else if (node < 0) {
          node = vertex[k];
        } else {
          _nodes.Join(node, vertex[k]);
        }
      }
      if (marked == 7) loose[block].push_back(triangle);
      for (int k = 0; k < 3; ++k) {
        const int next = (k + 1) % 3;
        if ((marked >> k & 1) && (marked >> next & 1))
          uses[block].push_back({Bar(vertex[k], vertex[next]), triangle, vertex[k] > vertex[next]});
      }
    });
    for (const auto& list : uses) _uses.insert(_uses.end(), list.begin(), list.end());
    for (const auto& list : loose) _loose.insert(_loose.end(), list.begin(), list.end());
    // The nodes of the loose triangles follow those of the vertices, in the order of the list.
    for (std::size_t i = 0; i < _loose.size(); ++i) _nodes.Add();
    // Brings the uses of one bar together for GroupBars. The further keys make the order the same
    // however the threads ran.
    tbb::parallel_sort(_uses.begin(), _uses.end(), [](const Use& one, const Use& two) {
      return std::tie(one.bar, one.triangle, one.isReversed) < std::tie(two.bar, two.triangle, two.isReversed);
    });
  }

  int GetNode(int triangle, const std::array<int, 3>& vertex) const {
    for (int v : vertex)
      if (!_isMarked[v]) return v;
    // Any unmarked corner will do, since they are all joined. Without one, the place in the sorted
    // list of loose triangles gives the node.
    return _mesh.GetNbVertices() +
           static_cast<int>(std::lower_bound(_loose.begin(), _loose.end(), triangle) - _loose.begin());
  }

  // A bar that only continues one surface joins its triangles; the others are kept to be linked.
  void GroupBars() {
    // Works through the ranges of equal bars. A bar with one triangle, or with more than two,
    // always becomes a group, as do two triangles that do not continue each other.
    for (std::size_t i = 0, next; i < _uses.size(); i = next) {
      for (next = i + 1; next < _uses.size() && _uses[next].bar == _uses[i].bar;) ++next;
      if (next == i + 2 && IsPlain(_uses[i], _uses[i + 1]))
        _nodes.Join(GetNode(_uses[i].triangle, GetVertices(_uses[i].triangle)),
                    GetNode(_uses[i + 1].triangle, GetVertices(_uses[i + 1].triangle)));
      else
        _groups.emplace_back(i, next);
    }
  }

  bool IsPlain(const Use& one, const Use& two) const {
    // Neighbours that are oriented alike run through their common bar in opposite directions. An
    // edge of an operand separates patches even where the surface seems to go on.
    if (one.isReversed == two.isReversed || std::binary_search(_edgeBars.begin(), _edgeBars.end(), one.bar))
      return false;
    return HaveSameOperands(one.triangle, two.triangle);
  }

  // As operand and how often it covers the space behind the triangle more than that in front; 0 for what bounds
  // nothing.
  using Steps = std::vector<std::pair<int, int>>;
  Steps GetSteps(int triangle) const {
    Steps steps;
    const auto add = [&](int operand, int number, int sign) {
      const Operand& source = _operands[operand];
      // Operands that are not solid and two-sided triangles count as 0, but still get an entry, so
      // that a patch of one operand is not joined with that of another.
      const int step = source.solid && !(source.twoSided && source.twoSided[number]) ? sign : 0;
      // Sources of one operand have to follow each other to be summed up. Two of them with
      // opposite signs leave a step of 0.
      if (steps.empty() || steps.back().first != operand) steps.emplace_back(operand, 0);
      steps.back().second += step;
    };
    if (IsInBand(triangle)) {
      for (const Source& source : _band.sources[GetElement(triangle).sources])
        add(source.operand, source.triangle, source.sign);
    } else {
      const int operand = GetOperand(triangle);
      add(operand, triangle - _triangleOffset[operand], 1);
    }
    return steps;
  }
  bool HaveSameOperands(int one, int two) const { return GetSteps(one) == GetSteps(two); }

  void NumberPatches() {
    _regions.patchOf.resize(_operands.size());
    // Triangles that are not visited, such as those that went into the band, keep -1.
    for (std::size_t k = 0; k < _operands.size(); ++k) _regions.patchOf[k].assign(_operands[k].nbTriangles, -1);
    _regions.patchOfElement.assign(_band.element.size(), -1);
    std::vector<std::vector<Stretch>> runs(GetNbBlocks());
    ForAllTriangles([&](int block, int triangle, const std::array<int, 3>& vertex) {
      const int root = _nodes.Find(GetNode(triangle, vertex));
      // Holds the root of the set for now; the last pass replaces it by the number of the patch.
      GetPatchOf(triangle) = root;
      if (runs[block].empty() || runs[block].back().patch != root)
        runs[block].push_back({root, triangle, triangle, 0, 0});
      Stretch& run = runs[block].back();
      // The first 32 triangles of a stretch are all asked, later ones only if their number is a
      // multiple of 32, which saves time on large patches.
      if (++run.length > 32 && triangle % 32 != 0) return;
      const ZEOMathVector normal = GetNormal(GetCorners(vertex));
      // Length of the normal times the squared cosine of its slope: a level triangle counts fully,
      // one tilted by 60 degrees a quarter. The tiny addend avoids dividing zero by zero.
      const double area = std::fabs(normal.GetZ()) * std::fabs(normal.GetZ()) / (normal.Norm() + 1e-300);
      if (area <= run.area) return;
      run.area = area;
      run.flattest = triangle;
    });
    for (const auto& list : runs) _runs.insert(_runs.end(), list.begin(), list.end());
    // Brings the stretches of a patch together with its lowest triangle in front, which then
    // represents the patch.
    std::sort(_runs.begin(), _runs.end(), [](const Stretch& one, const Stretch& two) {
      return std::pair(one.patch, one.first) < std::pair(two.patch, two.first);
    });
    std::vector<int> roots;
    for (Stretch& run : _runs) {
      if (roots.empty() || roots.back() != run.patch) {
        roots.push_back(run.patch);
        const int operand = IsInBand(run.first) ? -1 : GetOperand(run.first);
        _regions.patch.push_back(
            {{0, 0}, operand, run.first - _triangleOffset[operand < 0 ? _operands.size() : operand]});
        _firstTriangle.push_back(run.first);
      }
      // From here on the stretch names the patch by number and no longer by root.
      run.patch = static_cast<int>(roots.size()) - 1;
    }
    ForAllTriangles([&](int, int triangle, const std::array<int, 3>&) {
      int& patch = GetPatchOf(triangle);
      // The roots ascend, so the place of a root among them is the patch number: of 4, 9 and 30,
      // root 9 becomes patch 1.
      patch = static_cast<int>(std::lower_bound(roots.begin(), roots.end(), patch) - roots.begin());
    });
  }

  int& GetPatchOf(int triangle) {
    if (IsInBand(triangle)) return _regions.patchOfElement[triangle - _triangleOffset.back()];
    const int operand = GetOperand(triangle);
    return _regions.patchOf[operand][triangle - _triangleOffset[operand]];
  }

  // ---- Links between the sides of patches ----

  // Side 0 is the unbounded space.
  static int GetFront(int patch) { return 1 + 2 * patch; }
  // Patch 3 has the sides 7 in front and 8 behind.
  static int GetBehind(int patch) { return 2 + 2 * patch; }

  void LinkSides() {
    const int count = static_cast<int>(_regions.patch.size());
    _sides = UnionFind(1 + 2 * count);
    _components = UnionFind(count);
    tbb::parallel_for(std::size_t(0), _groups.size(), [&](std::size_t i) {
      std::vector<Use> uses(_uses.begin() + _groups[i].first, _uses.begin() + _groups[i].second);
      // Two triangles need no sorting, as either order gives the same two pairs.
      if (uses.size() > 2) SortAroundBar(uses);
      // Each triangle is linked with the next around the bar, the last with the first. A single
      // triangle is its own neighbour, which unites its front with its back: space goes round a
      // free edge.
      for (std::size_t k = 0; k < uses.size(); ++k) {
        const Use &one = uses[k], &two = uses[(k + 1) % uses.size()];
        const int patch = GetPatchOf(one.triangle), next = GetPatchOf(two.triangle);
        // The normal of a triangle that runs along the bar points counter-clockwise, so the space
        // up to the next triangle touches the front of this one and the back of that one. A
        // reversed triangle has its sides exchanged.
        _sides.Join(one.isReversed ? GetBehind(patch) : GetFront(patch),
                    two.isReversed ? GetFront(next) : GetBehind(next));
        _components.Join(patch, next);
      }
    });
  }

  // The triangles around a bar as if all ran from its lower to its higher end. Their normals are square to the bar, so
  // the cross products of these run along it.
  struct Fan {
    std::vector<Normal> normal;
    int axis = 0;   // along which these cross products are longest
    int sense = 1;  // in which the bar runs along it

    // 1 when a turn of less than a half, counter-clockwise seen from the end of the bar, leads from i to j.
    int Turn(int i, int j) const {
      // Only the component of the cross product along the axis is computed, since the whole vector
      // runs along the bar. With axis 2 and sense 1, the normals (1, 0, 0) and (0, 1, 0) give 1.
      const int u = (axis + 1) % 3, v = (axis + 2) % 3;
      const Normal &m = normal[i], &n = normal[j];
      return sense * SignOfSum({{{m[u], n[v]}, {-m[v], n[u]}, {0, 0}}});
    }
    // Tells the same direction from the opposite one, which Turn cannot, as it gives 0 for both.
    bool IsAlike(int i, int j) const {
      const Normal &m = normal[i], &n = normal[j];
      return SignOfSum({{{m[0], n[0]}, {m[1], n[1]}, {m[2], n[2]}}}) > 0;
    }
  };

  // By angle, counter-clockwise seen from the end of the bar.
  void SortAroundBar(std::vector<Use>& uses) const {
    const Fan fan = GetFan(uses);
    // Turn alone cannot order a full circle, as it only knows the shorter way. Seen from the first
    // normal, those at 0, 90, 180 and 270 degrees get the places 0, 1, 2 and 3, and within one
    // place Turn decides consistently. Triangles that coincide keep the order of their numbers.
    std::vector<std::pair<int, int>> order;  // place as seen from the first: same way, left, opposite, right
    for (int i = 0; i < static_cast<int>(uses.size()); ++i) {
      const int turn = fan.Turn(0, i);
      order.emplace_back(turn > 0 ? 1 : turn < 0 ? 3 : fan.IsAlike(0, i) ? 0 : 2, i);
    }
    std::sort(order.begin(), order.end(), [&](const auto& one, const auto& two) {
      if (one.first != two.first) return one.first < two.first;
      const int turn = one.second == two.second ? 0 : fan.Turn(one.second, two.second);
      return turn != 0 ? turn > 0 : one.second < two.second;
    });
    std::vector<Use> sorted;
    for (const auto& entry : order) sorted.push_back(uses[entry.second]);
    uses = std::move(sorted);
  }

  Fan GetFan(const std::vector<Use>& uses) const {
    Fan fan;
    // In the band the normals of the planes are available; a single triangle from outside means
    // that all are computed from positions, so that they stay comparable.
    const bool areInBand =
        std::all_of(uses.begin(), uses.end(), [&](const Use& use) { return IsInBand(use.triangle); });
    if (areInBand)
      for (const Use& use : uses) fan.normal.push_back(_band.GetNormal(GetElement(use.triangle).plane));
    else
      fan.normal = GetNormalsByPlace(uses);
    // Turns the normals of reversed triangles, so that all are as if they ran from the lower to
    // the higher end.
    for (std::size_t i = 0; i < uses.size(); ++i)
      if (uses[i].isReversed)
        for (Int128& x : fan.normal[i]) x = -x;
    fan.axis = GetAxis(fan.normal);
    fan.sense =
        areInBand ? GetSenseInBand(uses[0], fan.axis)
        : _mesh.GetPosition(uses[0].bar.b).GetCoord(fan.axis) > _mesh.GetPosition(uses[0].bar.a).GetCoord(fan.axis)
            ? 1
            : -1;
    return fan;
  }

  // Outside the band on a grid of their own.
  std::vector<Normal> GetNormalsByPlace(const std::vector<Use>& uses) const {
    const ZEOMathPoint middle = _mesh.GetPosition(uses[0].bar.a);
    std::vector<std::array<ZEOMathPoint, 3>> corners;
    // Starts above zero so that the grid has a size even if all corners coincide.
    double extent = 1e-300;
    for (const Use& use : uses) {
      corners.push_back(GetCorners(GetVertices(use.triangle)));
      for (const ZEOMathPoint& corner : corners.back())
        for (int i = 0; i < 3; ++i) extent = std::max(extent, std::fabs(corner.GetCoord(i) - middle.GetCoord(i)));
    }
    // One grid around the lower end of the bar serves all triangles, scaled to the farthest
    // corner, so the normals become integers that can be compared exactly.
    const Grid grid(middle, extent);
    std::vector<Normal> normals;
    for (const auto& corner : corners) {
      const GridPoint origin = grid.Round(corner[0]);
      normals.push_back(Cross(grid.Round(corner[1]) - origin, grid.Round(corner[2]) - origin));
    }
    return normals;
  }

  // The ends of a bar may round to one place, so they are compared exactly.
  int GetSenseInBand(const Use& use, int axis) const {
    const auto& vertex = GetElement(use.triangle).vertex;
    for (int k = 0; k < 3; ++k) {
      const int next = vertex[(k + 1) % 3], from = _mesh.GetBandVertex(vertex[k]), to = _mesh.GetBandVertex(next);
      if (Bar(from, to) != use.bar) continue;
      // Either way the end with the higher number comes first in the comparison, so the result
      // tells which way the bar runs along the axis.
      return from < to ? _band.Compare(next, vertex[k], axis) : _band.Compare(vertex[k], next, axis);
    }
    return 1;
  }

  static int GetAxis(const std::vector<Normal>& normals) {
    const auto real = [](const Normal& n) { return Real3{double(n[0]), double(n[1]), double(n[2])}; };
    // Doubles are enough here, as they only choose the axis and decide no turn. If no cross
    // product differs from zero, the axis stays 0.
    Real3 longest{};
    for (const Normal& normal : normals) {
      const Real3 cross = Cross(real(normals[0]), real(normal));
      if (Dot(cross, cross) > Dot(longest, longest)) longest = cross;
    }
    int axis = 0;
    for (int i = 1; i < 3; ++i)
      if (std::fabs(longest[i]) > std::fabs(longest[axis])) axis = i;
    return axis;
  }

  static int SignOfSum(const std::array<std::pair<Int128, Int128>, 3>& products) {
    double sum = 0, size = 0;
    for (const auto& [x, y] : products) {
      const double product = double(x) * double(y);
      sum += product;
      size += std::fabs(product);
    }
    // Each rounding errs by about 1.1e-16 of a product, so a sum above this bound has the right
    // sign. Only sums closer to zero need the slower exact arithmetic, which also recognizes a
    // true zero.
    if (std::fabs(sum) > 1e-15 * size) return sum > 0 ? 1 : -1;
    FixedInteger<4> exact;
    for (const auto& [x, y] : products) exact += FixedInteger<2>(x) * FixedInteger<2>(y);
    return exact.Sign();
  }
  // ---- Where connected parts lie to each other ----

  struct Hit {
    double height, error;
    int triangle;
    bool isUp;  // the front is its upper side
  };

  // From one place of each part a ray goes up to the next part, or out of all.
  void PlaceComponents() {
    // Replaces the patch of a stretch by its connected part, so the patches have to be asked
    // through GetPatchOf from here on.
    for (Stretch& run : _runs) run.patch = _components.Find(run.patch);
    std::sort(_runs.begin(), _runs.end(), [](const Stretch& one, const Stretch& two) {
      // The largest area comes first, so that the attempts begin with the triangles that face up
      // or down best.
      return std::tuple(one.patch, -one.area, one.first) < std::tuple(two.patch, -two.area, two.first);
    });
    std::vector<std::span<const Stretch>> components;
    for (std::size_t i = 0, next; i < _runs.size(); i = next) {
      for (next = i + 1; next < _runs.size() && _runs[next].patch == _runs[i].patch;) ++next;
      // The spans point into the stretches, which therefore must not change until all parts are
      // placed.
      components.emplace_back(_runs.data() + i, next - i);
    }
    // For a few parts it is cheaper to go through all triangles per ray than to build the tree.
    if (components.size() > 4) BuildTree();
    for (const auto& runs : components) PlaceComponent(runs);
  }

  void PlaceComponent(std::span<const Stretch> runs) {
    constexpr std::size_t attempts = 200;
    // Takes turns among at most 50 of the best triangles, and each attempt uses another point.
    // With three stretches, attempt 4 starts from the second one again.
    for (std::size_t i = 0; i < attempts; ++i)
      if (ShootUp(runs[i % std::min(runs.size(), attempts / 4)].flattest, static_cast<int>(i))) return;
    _regions.isConsistent = false;
  }

  std::array<ZEOMathPoint, 3> GetCorners(const std::array<int, 3>& vertex) const {
    return {_mesh.GetPosition(vertex[0]), _mesh.GetPosition(vertex[1]), _mesh.GetPosition(vertex[2])};
  }

  static ZEOMathVector GetNormal(const std::array<ZEOMathPoint, 3>& corner) {
    return (corner[1] - corner[0]) ^ (corner[2] - corner[0]);
  }

  // False when the ray grazes something.
  bool ShootUp(int start, int attempt) {
    const auto corner = GetCorners(GetVertices(start));
    // The factors stay below 0.5 and 0.45, so their sum is less than 1 and the point lies inside
    // the triangle, away from its sides. They depend on the attempt alone, which makes runs
    // repeatable.
    const double second = 0.2 + 0.3 * double(Mix(attempt) % 997) / 997,
                 third = 0.2 + 0.25 * double(Mix(attempt + 7) % 991) / 991;
    const ZEOMathPoint origin = corner[0] + second * (corner[1] - corner[0]) + third * (corner[2] - corner[0]);
    Hit own;
    // Also yields the height and error of the start. A triangle that is upright or too thin seen
    // from above is in doubt and cannot start a ray.
    if (FindHit(corner, origin, own) != 1) return false;
    own.triangle = start;
    std::vector<Hit> hits;
    if (!FindHits(origin, own, hits)) return false;
    std::sort(hits.begin(), hits.end(), [](const Hit& one, const Hit& two) {
      return std::pair(one.height, one.triangle) < std::pair(two.height, two.triangle);
    });
    hits.insert(hits.begin(), own);
    const int component = _components.Find(GetPatchOf(start));
    // Finds the first hit on another part. Hits on the own part before it are passed through and
    // linked, too.
    std::size_t last = 1;
    while (last < hits.size() && _components.Find(GetPatchOf(hits[last].triangle)) == component) ++last;
    // The order of hits is only certain if their heights differ by more than both errors. The pair
    // behind the last one needed is checked as well, since that neighbour might really come first.
    for (std::size_t i = 1; i < std::min(last + 2, hits.size()); ++i)
      if (hits[i].height - hits[i - 1].height <= hits[i].error + hits[i - 1].error) return false;
    for (std::size_t i = 1; i <= last; ++i) {
      const int below = GetPatchOf(hits[i - 1].triangle);
      // The space between two hits touches the upper side of the lower triangle and the lower side
      // of the upper one. Above the last hit lies the unbounded space.
      const int upper = hits[i - 1].isUp ? GetFront(below) : GetBehind(below);
      if (i == hits.size()) {
        _sides.Join(upper, 0);
        break;
      }
      const int above = GetPatchOf(hits[i].triangle);
      _sides.Join(upper, hits[i].isUp ? GetBehind(above) : GetFront(above));
    }
    return true;
  }

  // 1 when the vertical line through the point meets the triangle, 0 when it passes it, -1 in doubt.
  int FindHit(const std::array<ZEOMathPoint, 3>& corner, const ZEOMathPoint& point, Hit& hit) const {
    // Distances from the sides count as clear only beyond this, which covers the step of the grid
    // and the rounding of the coordinates.
    const double rounding = 4 * _band.grid.GetStep() + 1e-15 * (std::fabs(point.GetX()) + std::fabs(point.GetY()));
    double side[3], sum = 0;
    int doubts = 0, signs = 0;
    for (int k = 0; k < 3; ++k) {
      const ZEOMathPoint &a = corner[k], &b = corner[(k + 1) % 3];
      const double x = b.GetX() - a.GetX(), y = b.GetY() - a.GetY();
      side[k] = x * (point.GetY() - a.GetY()) - y * (point.GetX() - a.GetX());
      const bool isClear = std::fabs(side[k]) > rounding * (std::fabs(x) + std::fabs(y));
      doubts += !isClear;
      // Bit 1 stands for a point clearly left of a side, bit 2 for one clearly right of it.
      if (isClear) signs |= side[k] > 0 ? 1 : 2;
      sum += side[k];
    }
    // Clearly on different sides of two bars means outside, even if the third is in doubt, so this
    // has to be asked before the doubts.
    if (signs == 3) return 0;
    if (doubts > 0) return -1;
    const ZEOMathVector normal = GetNormal(corner);
    // Each corner is weighted by the side opposite to it. With sides of 1, 1 and 2 and corner
    // heights 0, 0 and 4, the height is 2 * 4 / 4 = 2.
    hit.height = (side[1] * corner[0].GetZ() + side[2] * corner[1].GetZ() + side[0] * corner[2].GetZ()) / sum;
    // An error in the plane grows with the slope when it is carried over to the height; at 45
    // degrees by the root of 2.
    hit.error = (rounding + 1e-15 * std::fabs(hit.height)) * normal.Norm() / std::fabs(normal.GetZ());
    // The corners run counter-clockwise seen from above, so the front looks up.
    hit.isUp = sum > 0;
    return 1;
  }

  // All triangles above the point; false in doubt.
  bool FindHits(const ZEOMathPoint& point, const Hit& own, std::vector<Hit>& hits) const {
    const auto test = [&](int triangle, const std::array<ZEOMathPoint, 3>& corner, std::vector<Hit>& list) {
      if (triangle == own.triangle) return true;
      const double top = std::max({corner[0].GetZ(), corner[1].GetZ(), corner[2].GetZ()});
      // What lies wholly below the start is no concern of the ray, not even if it would be in
      // doubt.
      if (top < own.height - own.error) return true;
      Hit hit;
      const int found = FindHit(corner, point, hit);
      if (found == 1 && hit.height > own.height - own.error) {
        hit.triangle = triangle;
        list.push_back(hit);
      }
      return found >= 0;
    };
    if (!_treeTriangles.empty()) {
      Box line;
      line.Add(0, point.GetX(), point.GetX());
      line.Add(1, point.GetY(), point.GetY());
      line.Add(2, own.height, INFINITY);
      // The inner function reports a doubt, not a hit, so the search gives true for an unclear ray
      // and is negated twice.
      return !_tree.Find(
          line, [&](int i) { return !test(_treeTriangles[i], GetCorners(GetVertices(_treeTriangles[i])), hits); });
    }
    std::vector<std::vector<Hit>> lists(GetNbBlocks());
    std::atomic<bool> isClear = true;
    ForAllTriangles([&](int block, int triangle, const std::array<int, 3>& vertex) {
      const auto corner = GetCorners(vertex);
      for (int axis = 0; axis < 2; ++axis) {
        const double x = point.GetCoord(axis), a = corner[0].GetCoord(axis), b = corner[1].GetCoord(axis),
                     c = corner[2].GetCoord(axis);
        // Passes over triangles that lie entirely to one side of the line, which spares most of
        // them the costlier test.
        if ((a < x && b < x && c < x) || (a > x && b > x && c > x)) return;
      }
      if (!test(triangle, corner, lists[block])) isClear = false;
    });
    // Hits are gathered per block and need no order here, as ShootUp sorts them by height.
    for (const auto& list : lists) hits.insert(hits.end(), list.begin(), list.end());
    return isClear;
  }

  void BuildTree() {
    std::vector<std::vector<int>> lists(GetNbBlocks());
    ForAllTriangles([&](int block, int triangle, const std::array<int, 3>&) { lists[block].push_back(triangle); });
    for (const auto& list : lists) _treeTriangles.insert(_treeTriangles.end(), list.begin(), list.end());
    std::vector<Box> boxes(_treeTriangles.size());
    // Box i belongs to the triangle at place i of the list, through which FindHits translates what
    // the tree reports.
    tbb::parallel_for(std::size_t(0), boxes.size(), [&](std::size_t i) {
      for (const ZEOMathPoint& corner : GetCorners(GetVertices(_treeTriangles[i])))
        for (int axis = 0; axis < 3; ++axis) boxes[i].Add(axis, corner.GetCoord(axis), corner.GetCoord(axis));
    });
    _tree.Build(boxes, {});
  }

  // ---- Regions ----

  void NumberRegions() {
    std::vector<int> number(1 + 2 * _regions.patch.size(), -1);
    number[0] = 0;  // its set has the lowest number
    // Region 0 exists even if no patch borders on it. For a single closed body with its fronts
    // outside, the front gets region 0, the back region 1, and the count is 2.
    int count = 1;
    for (int i = 0; i < static_cast<int>(_regions.patch.size()); ++i)
      for (int side = 0; side < 2; ++side) {
        int& region = number[_sides.Find(side == 0 ? GetFront(i) : GetBehind(i))];
        if (region < 0) region = count++;
        _regions.patch[i].region[side] = region;
      }
    _regions.nbRegions = count;
  }

  // Going through a patch from its front changes the numbers of the operands that it belongs to.
  void CountWindings() {
    const std::size_t count = _operands.size();
    // One row per region with a number for each operand, all zero in the unbounded space.
    _regions.winding.assign(count * _regions.nbRegions, 0);
    std::vector<std::vector<int>> patchesOf(_regions.nbRegions);
    std::vector<Steps> steps;
    for (std::size_t i = 0; i < _regions.patch.size(); ++i) {
      steps.push_back(GetSteps(_firstTriangle[i]));
      for (const int region : _regions.patch[i].region) patchesOf[region].push_back(static_cast<int>(i));
    }
    std::vector<unsigned char> isKnown(_regions.nbRegions);
    std::vector<int> open{0};
    isKnown[0] = 1;
    std::vector<int> winding(count);
    // Spreads from region 0 through the patches; each region enters the list once, when its
    // numbers are first found.
    while (!open.empty()) {
      const int region = open.back();
      open.pop_back();
      for (const int patch : patchesOf[region]) {
        const auto& sides = _regions.patch[patch].region;
        // Going in from the front adds the steps of the patch, coming out from behind subtracts
        // them.
        const int sign = sides[0] == region ? 1 : -1, other = sides[0] == region ? sides[1] : sides[0];
        std::copy_n(_regions.winding.begin() + region * count, count, winding.begin());
        for (const auto& [operand, step] : steps[patch]) winding[operand] += sign * step;
        const auto known = _regions.winding.begin() + other * count;
        if (isKnown[other]) {
          // A region reached again must give the same numbers. This also catches a patch with one
          // region on both sides, whose steps then have to be 0.
          _regions.isConsistent &= std::equal(winding.begin(), winding.end(), known);
          continue;
        }
        std::copy(winding.begin(), winding.end(), known);
        isKnown[other] = 1;
        open.push_back(other);
      }
    }
    // A region that cannot be reached from outside has no known numbers, so the result is not
    // consistent, either.
    _regions.isConsistent &= std::find(isKnown.begin(), isKnown.end(), 0) == isKnown.end();
  }

  const Mesh& _mesh;
  std::span<const Operand> _operands;
  const Band& _band;
  std::vector<int> _triangleOffset;
  std::vector<unsigned char> _isMarked;  // by vertex
  std::vector<Bar> _edgeBars;
  UnionFind _nodes;                                          // vertices, then loose triangles
  std::vector<int> _loose;                                   // triangles without unmarked vertex
  std::vector<Use> _uses;                                    // by bar
  std::vector<std::pair<std::size_t, std::size_t>> _groups;  // of uses around the bars that bound patches
  std::vector<Stretch> _runs;
  std::vector<int> _firstTriangle;  // by patch
  UnionFind _sides{1}, _components{1};
  BoxTree _tree;
  // Empty as long as no tree was built, by which FindHits chooses its way.
  std::vector<int> _treeTriangles;
  Regions _regions;
};

}  // namespace

Regions FindRegions(const Mesh& mesh) { return RegionFinder(mesh).Run(); }

}  // namespace Arrangement
