#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <functional>
#include <span>
#include <utility>
#include <vector>

#include "BoxTree.h"
#include "GridGeometry.h"
#include "Limits.h"
#include "Parallel.h"

// The band is the part of the operands that may meet others. It lies on a grid of whole numbers, and the steps below
// make it conforming: snap, then cut.
namespace Arrangement {

// An operand as flat arrays. A wire has bars {a, b, -1} in place of triangles, a set of points {a, -1, -1}; they come
// after the triangles.
struct Operand {
  // A cell of the body: triangles, bars or points with consecutive numbers.
  struct Cell {
    int begin;
    // Numbers of the volumes in front and behind, as the body counts them; 0 if there is none. A solid without volumes
    // counts as one.
    std::array<int, 2> volume{0, 0};
    int lump = 0;  // faces of a lump are connected over edges

    // Returns 1 if matter lies behind the triangles, -1 if it lies in front, 0 if it lies on no side or on both.
    int GetStep() const { return (volume[1] != 0) - (volume[0] != 0); }
  };

  const ZEOMathPoint* position = nullptr;      // by vertex number, 0 … nbVertices - 1
  const std::array<int, 3>* corner = nullptr;  // by triangle number, 0 … nbTriangles - 1
  // A node is a vertex as one cell has it: a vertex that several cells share has one in each. Triangles of a cell are
  // connected where they have nodes in common. Null if cells share no vertices: the vertices are the nodes then.
  const std::array<int, 3>* node = nullptr;  // by triangle
  const int* nodeOf = nullptr;  // by vertex; one on an edge has a node of its own here, which no triangle has
  int nbVertices = 0, nbTriangles = 0, nbNodes = 0;
  int nbLumps = 1, firstGroup = 0;  // for groups see Band
  bool doLumpsMeet = false;         // lumps meet wherever they are near, not only if some touch or cross
  // Lumps meet only where other operands are near: nothing depends on the rest. If this is set for all operands, they
  // meet only where the first one is near.
  bool doOnlyNear = false;
  bool isSurface = false;  // its lumps meet if they cross, and where something else is near
  bool isTool = false;     // only determines where others end
  int firstVertex = 0;     // the positions before it are empty
  double rounding = 0;     // in tolerances: how far its coordinates may be off
  bool mayMeetItself = false;
  bool isCutByItself = false;   // is cut where it passes through itself; with `mayMeetItself` it also snaps to itself
  bool keepsCorners = false;    // its vertices are not merged with each other, however near they are
  bool isPart = false;          // volumes continue where faces are missing, see ZEOPolyBody::SetPart
  std::vector<Cell> cell{{0}};  // the first one begins at 0
  std::vector<std::span<const int>> edge;  // by edge on which cells end: its vertices

  bool IsWire() const { return nbTriangles > 0 && corner[0][2] < 0; }
  // Lets wires meet themselves. Otherwise, the faces below a wire that comes near itself would get other bars than the
  // wire has, and would be connected there.
  void LetWireMeetItself() {
    if (IsWire()) mayMeetItself = keepsCorners = true;
  }
  int GetCell(int triangle) const {
    if (cell.size() == 1) return 0;
    const auto next =
        std::upper_bound(cell.begin(), cell.end(), triangle, [](int t, const Cell& c) { return t < c.begin; });
    return static_cast<int>(next - cell.begin()) - 1;
  }
  int GetLump(int triangle) const { return cell[GetCell(triangle)].lump; }
  // Returns, in tolerances, how near its own parts have to be to meet. An operand that is cut keeps gaps and
  // overlaps that are wider than the resolution.
  double GetOwnReach() const { return isTool || mayMeetItself ? 1 : std::max(Limits::SamePlace, rounding); }
};

// A triangle of an operand on which a triangle of the arrangement lies. `sign` is -1 if they face opposite ways.
struct SourceTriangle {
  int operand, triangle, sign;
  friend auto operator<=>(const SourceTriangle&, const SourceTriangle&) = default;
};

// Numbered lists of sources. A list never changes.
class SourceLists {
 public:
  int Add(std::span<const SourceTriangle> list) {
    _source.insert(_source.end(), list.begin(), list.end());
    _begin.push_back(static_cast<int>(_source.size()));
    return static_cast<int>(_begin.size()) - 2;
  }
  std::span<const SourceTriangle> operator[](int list) const {
    return {_source.data() + _begin[list], _source.data() + _begin[list + 1]};
  }
  // Replaces all lists by one for each of the sources.
  void Assign(RawVector<SourceTriangle> sources) {
    _source = std::move(sources);
    _begin = CountUpTo(_source.size() + 1);
  }
  int GetCount() const { return static_cast<int>(_begin.size()) - 1; }

 private:
  RawVector<int> _begin{0};
  RawVector<SourceTriangle> _source;
};

// Triangle {a, b, c}, bar {a, b, -1} or point {a, -1, -1}.
struct Element {
  std::array<int, 3> vertex;
  int sources;
  int plane;       // triangle before the cut in whose plane it lies
  bool changed;    // its shape is not that of its operand's triangle
  int sheet = -1;  // -1 until sheets are known

  int GetNbCorners() const { return vertex[1] < 0 ? 1 : vertex[2] < 0 ? 2 : 3; }
  // Returns whether corners were merged, so that nothing is left of it.
  bool IsDegenerate() const {
    const auto [a, b, c] = vertex;
    return (b >= 0 && a == b) || (c >= 0 && (a == c || b == c));
  }
};

inline std::array<int, 3> GetSorted(const std::array<int, 3>& v) {
  const int low = std::min(v[0], v[1]), high = std::max(v[0], v[1]);
  return {std::min(low, v[2]), std::clamp(v[2], low, high), std::max(high, v[2])};
}

// Returns whether two elements with the same vertices also have the same orientation. Points have none, so they always
// do.
bool IsSameSense(const std::array<int, 3>& one, const std::array<int, 3>& two);

// A bar by its vertices, the lower number first.
struct Bar {
  int a = -1, b = -1;

  Bar() = default;
  Bar(int first, int second) : a(first < second ? first : second), b(first < second ? second : first) {}
  friend auto operator<=>(const Bar&, const Bar&) = default;
  std::uint64_t GetKey() const { return MakeKey(a, b); }
};

void SortBars(std::vector<Bar>& bars);

inline std::uint64_t Mix(std::uint64_t bits) {
  bits = (bits ^ (bits >> 30)) * 0xbf58476d1ce4e5b9;
  bits = (bits ^ (bits >> 27)) * 0x94d049bb133111eb;
  return bits ^ (bits >> 31);
}
inline std::uint64_t Mix(Bar bar) { return Mix(std::uint64_t(bar.a) << 32 | std::uint32_t(bar.b)); }
inline std::uint64_t Mix(const GridPoint& cell) {
  return Mix(Mix(Mix(std::uint64_t(cell[0])) + std::uint64_t(cell[1])) + std::uint64_t(cell[2]));
}

// A hash table of values by bar. A reference to a value holds until the next bar is added.
template <class T>
class BarMap {
 public:
  explicit BarMap(std::size_t expected = 0) : _slots(Repeat(std::bit_ceil(2 * expected + 2), Slot())) {}

  // Returns null if the bar has no value.
  const T* Find(Bar bar) const {
    const Slot& slot = _slots[GetSlot(bar)];
    return slot.bar == bar ? &slot.value : nullptr;
  }
  T* Find(Bar bar) { return const_cast<T*>(std::as_const(*this).Find(bar)); }
  T& operator[](Bar bar) {
    if (2 * _count >= _slots.size())
      for (const Slot& old : std::exchange(_slots, Repeat(2 * _slots.size(), Slot())))
        if (old.bar != Bar()) _slots[GetSlot(old.bar)] = old;
    Slot& slot = _slots[GetSlot(bar)];
    _count += std::exchange(slot.bar, bar) != bar;
    return slot.value;
  }

 private:
  struct Slot {
    Bar bar;
    T value{};
  };
  std::size_t GetSlot(Bar bar) const {
    std::size_t slot = Mix(bar) & (_slots.size() - 1);
    while (_slots[slot].bar != bar && _slots[slot].bar != Bar()) slot = (slot + 1) & (_slots.size() - 1);
    return slot;
  }

  RawVector<Slot> _slots;  // 2^n slots, at most half of them used
  std::size_t _count = 0;
};

// The points that divide bars, sorted along each bar from a to b.
class BarDivisions {
 public:
  struct Point {
    int vertex;
    double share;  // how far along the bar from a to b, in any unit
  };
  struct Entry {
    Bar bar;
    Point point;
  };
  // Takes entries sorted by bar and share. A bar may have a point only once.
  void Set(std::span<const Entry> entries);

  std::span<const Point> operator[](Bar bar) const;
  // Returns the points of all bars, bar by bar.
  std::span<const Point> GetAll() const { return _point; }
  bool IsEmpty() const { return _point.empty(); }
  // Returns all vertices along the bar between two vertices, both included.
  void GetChain(int from, int to, std::vector<int>& chain) const;

 private:
  BarMap<std::pair<int, int>> _range;  // by bar: the first of its points in `_point`, and the end
  RawVector<Point> _point;
};

// Defines a point of the cut by the bars and planes that meet there (an implicit point), so that all elements that meet
// in it find the same one, without rounding.
struct PointName {
  enum Kind { Vertex, BarAndPlane, TwoBars, ThreePlanes } kind = Vertex;
  std::array<int, 4> number{-1, -1, -1, -1};  // vertices of bars (the lower one first), then numbers of planes

  friend auto operator<=>(const PointName&, const PointName&) = default;
  std::uint64_t GetKey() const { return MakeKey(kind, number[0]); }
};

struct Band {
  Grid grid;
  double tolerance = 0;  // in steps of the grid

  // If lumps of an operand touch each other, they meet as different operands do. A group is an operand, or one lump of
  // such an operand. The numbers of groups increase with those of the operands.
  std::vector<unsigned char> hasContacts;  // by operand: its lumps meet each other

  // Vertices: those of the operands, then those that snapping adds, then the points of the cut. `name` and `fine` have
  // only the latter, from vertex `place.size()` on.
  std::vector<GridPoint> place;
  RawVector<PointName> name;
  RawVector<Real3> fine;        // positions in steps of the grid, exact to 2^-11
  std::vector<int> mergedInto;  // by vertex: itself, or the vertex that it was merged into
  // By vertex: whether several operands have it, or it is new or was moved. Elements can become equal only at such
  // vertices.
  std::vector<unsigned char> shared;
  std::vector<int> group;   // by vertex: lowest group that has it; without points of the cut
  std::vector<int> source;  // by vertex: its number among all vertices of all operands, -1 if it is new or was moved

  RawVector<Element> element;
  SourceLists sources;

  // How bars were divided: by snapping, which may take two passes, then by the cut.
  BarDivisions firstSnapped, snapped, cut;
  // By vertex: what it had been merged into when each of these three began. `beforeSecondPass` is empty if there was
  // only one pass.
  std::vector<int> joined, beforeSecondPass, beforeCut;
  RawVector<std::array<int, 3>> plane;  // corners of the triangles before the cut
  // For each two triangles of an operand that were cut as one: the source of the pieces, and the other triangle.
  // Sorted.
  RawVector<std::pair<SourceTriangle, int>> otherHalf;

  int GetNbVertices() const { return static_cast<int>(mergedInto.size()); }
  int GetGroup(const SourceTriangle& source, std::span<const Operand> operands) const {
    const Operand& operand = operands[source.operand];
    return operand.firstGroup + (hasContacts[source.operand] ? operand.GetLump(source.triangle) : 0);
  }
  int GetGroup(const Element& element, std::span<const Operand> operands) const {
    return GetGroup(sources[element.sources][0], operands);
  }
  // Returns the triangle that was cut as one with the source, or -1.
  int GetOtherHalf(const SourceTriangle& source) const {
    const auto getKey = [](const auto& half) { return std::pair(half.first.operand, half.first.triangle); };
    const auto known = std::ranges::lower_bound(otherHalf, std::pair(source.operand, source.triangle), {}, getKey);
    return known != otherHalf.end() && getKey(*known) == std::pair(source.operand, source.triangle) ? known->second
                                                                                                    : -1;
  }
  // Adds a vertex on the grid. Not to be called after the cut.
  int AddVertex(const GridPoint& at, int ofGroup) {
    place.push_back(at);
    group.push_back(ofGroup);
    source.push_back(-1);
    shared.push_back(1);
    mergedInto.push_back(GetNbVertices());
    return mergedInto.back();
  }
  // Reserves memory for `count` more vertices.
  void ReserveVertices(std::size_t count) {
    count += place.size();
    ZEOPolyReserveLargePages(place, count);
    ZEOPolyReserveLargePages(group, count);
    ZEOPolyReserveLargePages(source, count);
    ZEOPolyReserveLargePages(shared, count);
    ZEOPolyReserveLargePages(mergedInto, count);
  }
  bool IsOnGrid(int vertex) const { return vertex < static_cast<int>(place.size()); }
  int Find(int vertex) const {
    while (mergedInto[vertex] != vertex) vertex = mergedInto[vertex];
    return vertex;
  }
  Real3 GetPlace(int vertex) const { return IsOnGrid(vertex) ? ToReal(place[vertex]) : fine[vertex - place.size()]; }
  ExactPoint GetExactPlace(int vertex) const {
    return IsOnGrid(vertex) ? MakeExact(place[vertex]) : MakeExactPlace(name[vertex - place.size()]);
  }
  ExactPoint MakeExactPlace(const PointName& name) const;
  Normal GetNormal(int plane) const;
  // Returns the normal of any triangle, rounded. Its length is twice the area.
  Real3 GetNormal(const std::array<int, 3>& corner) const {
    const Real3 a = GetPlace(corner[0]);
    return Cross(GetPlace(corner[1]) - a, GetPlace(corner[2]) - a);
  }
  // Returns the box of an element on the grid, enlarged by the margin on all sides.
  Box GetBox(const Element& element, double margin) const;
  Checks::Corners GetCorners(const Element& element) const;
  // Makes a tree of all elements, which finds pairs that are no farther apart than the gap.
  BoxTree MakeTree(double gap, const std::function<int(const Element&)>& getGroup) const;

  // Quick tests for elements on the grid. If they return true, it is so; false leaves it open.
  bool AreApart(const Element& one, const Element& two, double gap) const;
  // Returns whether two triangles with a common vertex are apart elsewhere. Since they are always near at that vertex,
  // the bar opposite to it in each is compared with the whole other triangle.
  bool AreApartBesideCommon(const Element& one, const Element& two, double gap) const;
  // Returns true if two triangles surely have nothing in common but a vertex.
  bool DoOnlyShareVertex(const Element& one, const Element& two) const;

  // Compares the coordinates of two points along an axis, exactly.
  int Compare(int a, int b, int axis) const;
  // Returns the orientation of three points in a plane: 1 counter-clockwise, -1 clockwise, 0 in line. Exact.
  int GetTurn(const Projection& on, int a, int b, int c) const;
  // The floating-point filter of `GetTurn`, for rounded points. Returns 0 if only exact arithmetic can decide.
  static int GetClearTurn(const std::array<double, 2>& a, const std::array<double, 2>& b,
                          const std::array<double, 2>& c) {
    const double ux = b[0] - a[0], uy = b[1] - a[1], vx = c[0] - a[0], vy = c[1] - a[1];
    const double one = ux * vy, two = uy * vx;
    const double sum = std::fabs(ux) + std::fabs(vy) + std::fabs(uy) + std::fabs(vx);
    const double bound = 0x1p-9 * sum + 0x1p-17 + 1e-15 * (std::fabs(one) + std::fabs(two));
    return std::fabs(one - two) <= bound ? 0 : one > two ? 1 : -1;
  }
};

// The elements at each vertex of the band, in order, as they were when this was made; all elements, or those of a list.
class ElementsAtVertices {
 public:
  ElementsAtVertices() = default;
  explicit ElementsAtVertices(const Band& band) : ElementsAtVertices(band, CountUpTo(band.element.size())) {}
  ElementsAtVertices(const Band& band, std::span<const int> elements);
  std::span<const int> operator[](int vertex) const {
    return {_element.data() + _begin[vertex], _element.data() + _begin[vertex + 1]};
  }

 private:
  RawVector<int> _begin, _element;
};

// The parts of the operands that the band has.
struct Selection {
  std::vector<RawVector<int>> triangles;  // by operand, sorted
  std::vector<int> vertexOffset;          // by operand: its first vertex among all vertices; one more entry for the end
  RawVector<int> bandVertex;              // by number among all vertices: the vertex of the band, or -1
};

// Step 1: selects the triangles near other operands, and all triangles of operands that are cut by themselves.
void SelectBand(std::span<const Operand> operands, double tolerance, Band& band, Selection& selection);
// Copies the selected triangles into the band.
void FillBand(std::span<const Operand> operands, double tolerance, Band& band, Selection& selection);
// Step 2: makes common whatever is nearer than the tolerance.
void Snap(Band& band, std::span<const Operand> operands);
// Merges each vertex into the nearest one of a lower group, if that is within the tolerance. Vertices with the same
// position are always merged.
void JoinVertices(Band& band, std::span<const Operand> operands, double tolerance);
// Gives flat fans of needles rounder triangles, if other operands meet them.
void DivideFans(Band& band, std::span<const Operand> operands);
// Step 3: divides all elements where they still meet. Exact: nothing is left uncut.
void Cut(Band& band, std::span<const Operand> operands);

// A sheet of one of several elements that are merged.
struct SheetSide {
  int sheet, sign;  // sign -1: it faces against the merged element
};
// Makes one sheet of those of merged elements. Returns whether the merged element still separates two regions.
using SheetJoiner = std::function<bool(const Element&, const std::vector<SheetSide>&, int& sheet)>;
// Merges elements with the same vertices into one with the sources of all. Removes degenerate elements, and those of
// solids whose sources cancel. Once sheets are known, `joinSheets` is called for each merged triangle.
void MergeEqualElements(Band& band, std::span<const Operand> operands, const SheetJoiner& joinSheets = nullptr);

// Divides the bars of wires.
void DivideWires(Band& band, const BarDivisions& divisions);
// Replaces merged vertices by those that they were merged into, in all elements.
void RenameVertices(Band& band);

}  // namespace Arrangement
