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

// The part of the operands that may meet, on one grid, and the steps that make it conforming: snap, cut.
namespace Arrangement {

// One operand as flat arrays. A wire has bars {a, b, -1} in place of triangles, a set of points {a, -1, -1}; they stand
// after the triangles.
struct Operand {
  // Triangles, bars or points that follow each other.
  struct Cell {
    int begin;
    // The volumes in front and behind, by their numbers in the body; 0 none. A solid without volumes counts as one.
    std::array<int, 2> volume{0, 0};
    int lump = 0;  // faces hang together over edges

    // Matter lies behind the triangles: 1, in front: -1, on no side or on both: 0.
    int GetStep() const { return (volume[1] != 0) - (volume[0] != 0); }
  };

  const ZEOMathPoint* position = nullptr;      // by vertex number, 0 … nbVertices - 1
  const std::array<int, 3>* corner = nullptr;  // by triangle number, 0 … nbTriangles - 1
  // Nodes tell how the triangles of one cell hang together: a vertex has one in each cell that shares it. Null: no
  // cells share any, and the vertices are the nodes.
  const std::array<int, 3>* node = nullptr;  // by triangle
  const int* nodeOf = nullptr;               // by vertex; one on an edge has a node for itself, which no triangle holds
  int nbVertices = 0, nbTriangles = 0, nbNodes = 0;
  int nbLumps = 1, firstGroup = 0;         // groups: see Band
  bool doLumpsMeet = false;                // wherever they come near, not only where they touch or cross
  bool doOnlyNear = false;                 // and only where other operands are near: nothing depends on the rest. When
                                           // all are so, operands meet only where the first one is near
  bool isSurface = false;                  // its lumps meet where they cross, or where something else comes near
  bool isTool = false;                     // only tells where others end
  int firstVertex = 0;                     // the places before it are empty
  bool inside = false;                     // may meet itself
  bool isCutByItself = false;              // where it passes through itself; with `inside` it snaps to itself as well
  bool keepsCorners = false;               // however near they are to each other
  bool isPart = false;                     // volumes go on where faces are missing, see ZEOPolyBody::SetPart
  std::vector<Cell> cell{{0}};             // the first one begins at 0
  std::vector<std::span<const int>> edge;  // vertices along each edge on which cells end

  bool IsWire() const { return nbTriangles > 0 && corner[0][2] < 0; }
  // Where a wire comes near to itself, the faces under it would get other bars than it has, and hang together there.
  void LetWireMeetItself() {
    if (IsWire()) inside = keepsCorners = true;
  }
  int GetCell(int triangle) const {
    if (cell.size() == 1) return 0;
    const auto next =
        std::upper_bound(cell.begin(), cell.end(), triangle, [](int t, const Cell& c) { return t < c.begin; });
    return static_cast<int>(next - cell.begin()) - 1;
  }
  int GetLump(int triangle) const { return cell[GetCell(triangle)].lump; }
  // In tolerances: how near its own parts come to meet. What is cut keeps small gaps and overlaps.
  double GetOwnReach() const { return isTool || inside ? 1 : Limits::SamePlace; }
};

// A triangle of an operand under a triangle of the arrangement; sign -1: turned round.
struct SourceTriangle {
  int operand, triangle, sign;
  friend auto operator<=>(const SourceTriangle&, const SourceTriangle&) = default;
};

// Lists of sources by number. A list never changes.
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
  // Begins anew, with a list of its own for each of the sources.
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
  int plane;       // triangle of before the cut, whose plane it lies in
  bool changed;    // its shape is no longer that of its operand's triangle
  int sheet = -1;  // once it is known

  int GetNbCorners() const { return vertex[1] < 0 ? 1 : vertex[2] < 0 ? 2 : 3; }
  // Whether corners were merged, so that nothing is left of it.
  bool IsDegenerate() const {
    const auto [a, b, c] = vertex;
    return (b >= 0 && a == b) || (c >= 0 && (a == c || b == c));
  }
};

inline std::array<int, 3> GetSorted(const std::array<int, 3>& v) {
  const int low = std::min(v[0], v[1]), high = std::max(v[0], v[1]);
  return {std::min(low, v[2]), std::clamp(v[2], low, high), std::max(high, v[2])};
}

// Whether two elements with the same vertices also turn alike; bars run, points don't.
bool IsSameSense(const std::array<int, 3>& one, const std::array<int, 3>& two);

// A bar by its ends, the lower number first.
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

// Values by bar, in a hash table. A reference to one holds until the next bar is added.
template <class T>
class BarMap {
 public:
  explicit BarMap(std::size_t expected = 0) : _slots(Repeat(std::bit_ceil(2 * expected + 2), Slot())) {}

  // Null for a bar that has none.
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

  RawVector<Slot> _slots;  // 2^n, at most half of them used
  std::size_t _count = 0;
};

// Points that divide bars, in order from the lower end of each.
class BarDivisions {
 public:
  struct Point {
    int vertex;
    double share;  // of the bar's way from a to b, in any unit
  };
  struct Entry {
    Bar bar;
    Point point;
  };
  // Takes entries sorted by bar and share, each point once a bar.
  void Set(std::span<const Entry> entries);

  std::span<const Point> operator[](Bar bar) const;
  // One bar after the other.
  std::span<const Point> GetAll() const { return _point; }
  bool IsEmpty() const { return _point.empty(); }
  // The whole way from one end to the other, both included.
  void GetChain(int from, int to, std::vector<int>& chain) const;

 private:
  BarMap<std::pair<int, int>> _range;  // from and to
  RawVector<Point> _point;
};

// How a point that the cut makes is defined. All who meet it name it alike.
struct PointName {
  enum Kind { Vertex, BarAndPlane, TwoBars, ThreePlanes } kind = Vertex;
  std::array<int, 4> number{-1, -1, -1, -1};  // vertices of bars (the lower one first), then numbers of planes

  friend auto operator<=>(const PointName&, const PointName&) = default;
  std::uint64_t GetKey() const { return MakeKey(kind, number[0]); }
};

struct Band {
  Grid grid;
  double tolerance = 0;  // in steps of the grid

  // Lumps that lie on each other meet as different operands do. A group is an operand, or one lump of such an operand;
  // their numbers rise with those of the operands.
  std::vector<unsigned char> hasContacts;  // by operand: between its own lumps

  // Vertices: those of the operands, then those of the snapping, then points of the cut, whose numbers in `name` and
  // `fine` count from `place.size()`.
  std::vector<GridPoint> place;
  RawVector<PointName> name;
  RawVector<Real3> fine;              // rounded places in steps of the grid, right to 2^-11
  std::vector<int> mergedInto;        // of all vertices: itself, or the vertex that took its place
  std::vector<unsigned char> shared;  // of all vertices: of several operands, or made, or moved. Only at such can
                                      // elements become equal
  std::vector<int> group;             // lowest one that has the vertex; without those of the cut
  std::vector<int> source;            // number among all vertices of all operands, -1 for a new or moved one

  RawVector<Element> element;
  SourceLists sources;

  // How bars were divided, first by snapping, which may take two passes, then by the cut.
  BarDivisions firstSnapped, snapped, cut;
  // What vertices had become when each of them began. Empty for the second pass where there was one only.
  std::vector<int> joined, beforeSecondPass, beforeCut;
  RawVector<std::array<int, 3>> plane;  // the triangles of before the cut
  // Where two triangles of an operand were cut as one: the source of the pieces, and the other triangle. Sorted.
  RawVector<std::pair<SourceTriangle, int>> otherHalf;

  int GetNbVertices() const { return static_cast<int>(mergedInto.size()); }
  int GetGroup(const SourceTriangle& source, std::span<const Operand> operands) const {
    const Operand& own = operands[source.operand];
    return own.firstGroup + (hasContacts[source.operand] ? own.GetLump(source.triangle) : 0);
  }
  int GetGroup(const Element& element, std::span<const Operand> operands) const {
    return GetGroup(sources[element.sources][0], operands);
  }
  // -1 for none.
  int GetOtherHalf(const SourceTriangle& source) const {
    const auto getKey = [](const auto& half) { return std::pair(half.first.operand, half.first.triangle); };
    const auto known = std::ranges::lower_bound(otherHalf, std::pair(source.operand, source.triangle), {}, getKey);
    return known != otherHalf.end() && getKey(*known) == std::pair(source.operand, source.triangle) ? known->second
                                                                                                    : -1;
  }
  // Before the cut.
  int AddVertex(const GridPoint& at, int ofGroup) {
    place.push_back(at);
    group.push_back(ofGroup);
    source.push_back(-1);
    shared.push_back(1);
    mergedInto.push_back(GetNbVertices());
    return mergedInto.back();
  }
  // For so many more.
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
  // Of any triangle, rounded; as long as twice the area.
  Real3 GetNormal(const std::array<int, 3>& corner) const {
    const Real3 a = GetPlace(corner[0]);
    return Cross(GetPlace(corner[1]) - a, GetPlace(corner[2]) - a);
  }
  // Of an element on the grid, wider by the margin on all sides.
  Box GetBox(const Element& element, double margin) const;
  Checks::Corners GetCorners(const Element& element) const;
  // Over all elements, for the pairs that come as near as the gap.
  BoxTree MakeTree(double gap, const std::function<int(const Element&)>& getGroup) const;

  // Quick tests for elements on the grid, which now and then miss a yes.
  bool AreApart(const Element& one, const Element& two, double gap) const;
  // Triangles with a common vertex are always near there: of each only the bar opposite counts, against all of the
  // other.
  bool AreApartBesideCommon(const Element& one, const Element& two, double gap) const;
  bool DoOnlyShareVertex(const Element& one, const Element& two) const;

  // Exact: how the coordinates of two points compare along an axis.
  int Compare(int a, int b, int axis) const;
  // Exact: how three points of a plane turn.
  int GetTurn(const Projection& on, int a, int b, int c) const;
  // The same by their rounded places; 0 when only long numbers tell.
  static int GetClearTurn(const std::array<double, 2>& a, const std::array<double, 2>& b,
                          const std::array<double, 2>& c) {
    const double ux = b[0] - a[0], uy = b[1] - a[1], vx = c[0] - a[0], vy = c[1] - a[1];
    const double one = ux * vy, two = uy * vx;
    const double sum = std::fabs(ux) + std::fabs(vy) + std::fabs(uy) + std::fabs(vx);
    const double bound = 0x1p-9 * sum + 0x1p-17 + 1e-15 * (std::fabs(one) + std::fabs(two));
    return std::fabs(one - two) <= bound ? 0 : one > two ? 1 : -1;
  }
};

// The elements around each vertex of the band, as they are now, in order; or only those of a list.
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

// Which parts of the operands the band holds.
struct Selection {
  std::vector<RawVector<int>> triangles;  // by operand, in order
  std::vector<int> vertexOffset;          // of each operand among all vertices; one more entry for the end
  RawVector<int> bandVertex;              // by number among all vertices, -1 outside the band
};

// Step 1: what lies near something of another operand, and all of the operands that may meet themselves.
void SelectBand(std::span<const Operand> operands, double tolerance, Band& band, Selection& selection);
// Takes the triangles of the selection into the band.
void FillBand(std::span<const Operand> operands, double tolerance, Band& band, Selection& selection);
// Step 2: makes common what lies nearer than the tolerance.
void Snap(Band& band, std::span<const Operand> operands);
// Each vertex goes to the nearest one of a lower group. Vertices in one place always become one.
void JoinVertices(Band& band, std::span<const Operand> operands, double tolerance);
// Gives flat fans that other operands meet rounder triangles.
void DivideFans(Band& band, std::span<const Operand> operands);
// Step 3: divides all elements where they still meet. Exact: nothing stays uncut.
void Cut(Band& band, std::span<const Operand> operands);

// Turns elements that have become equal into one with the sources of all, and drops those without area and those of
// solids whose sources cancel.
// Once sheets are known, `joinSheets` makes one for each element merged from several. It answers whether that still
// keeps two regions apart.
struct SheetSide {
  int sheet, sign;  // sign -1: turned round against the merged element
};
using SheetJoiner = std::function<bool(const Element&, const std::vector<SheetSide>&, int& sheet)>;
void MergeEqualElements(Band& band, std::span<const Operand> operands, const SheetJoiner& joinSheets = nullptr);

// Puts the vertices that took the places of others into the elements.
void RenameVertices(Band& band);

}  // namespace Arrangement
