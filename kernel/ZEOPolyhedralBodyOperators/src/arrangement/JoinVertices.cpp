#include <algorithm>
#include <atomic>

#include "Band.h"

namespace Arrangement {

namespace {

// Hash grid over the vertices of the band, with cells a few tolerances wide. Unlike ZEOPointGrid, it is built on all
// threads at once, has whole numbers as coordinates, and lets the caller test which vertices count.
class VertexGrid {
 public:
  VertexGrid(const Band& band, double tolerance)
      : _band(band),
        _reach(std::min(tolerance, 0x1p41)),
        _shift(std::bit_width(static_cast<std::uint64_t>(8 * _reach))) {
    _first = Repeat(std::bit_ceil(2 * band.place.size()), -1);
    _next.resize(band.place.size());
    ForEach(band.place.size(), 4 * ShortBlock, [&](int i) {
      GridPoint cell;
      for (int axis = 0; axis < 3; ++axis) cell[axis] = band.place[i][axis] >> _shift;
      _next[i] = std::atomic_ref(_first[GetSlot(cell)]).exchange(i);
    });
  }

  // Returns the nearest vertex with a lower number that passes the test, or -1. Of equally near ones, returns the
  // lowest.
  template <class Test>
  int FindNearest(int vertex, Test&& test) const {
    const auto reach = static_cast<std::int64_t>(_reach);
    GridPoint from, to, cell;
    for (int axis = 0; axis < 3; ++axis) {
      from[axis] = (_band.place[vertex][axis] - reach) >> _shift;
      to[axis] = (_band.place[vertex][axis] + reach) >> _shift;
    }
    int nearest = -1;
    double least = _reach * _reach;
    for (cell[0] = from[0]; cell[0] <= to[0]; ++cell[0])
      for (cell[1] = from[1]; cell[1] <= to[1]; ++cell[1])
        for (cell[2] = from[2]; cell[2] <= to[2]; ++cell[2])
          for (int other = _first[GetSlot(cell)]; other >= 0; other = _next[other]) {
            if (other >= vertex) continue;
            const Real3 gap = ToReal(_band.place[other] - _band.place[vertex]);
            const double square = Dot(gap, gap);
            if (square > least || (square == least && nearest >= 0 && other > nearest)) continue;
            if (!test(other, square)) continue;
            least = square;
            nearest = other;
          }
    return nearest;
  }

 private:
  std::size_t GetSlot(const GridPoint& cell) const { return Mix(cell) & (_first.size() - 1); }

  const Band& _band;
  double _reach;
  int _shift;  // number of bits by which a coordinate is shifted to get its cell
  RawVector<int> _first, _next;
};

const Operand& GetOperand(std::span<const Operand> operands, int group) {
  return *std::prev(std::ranges::upper_bound(operands, group, {}, &Operand::firstGroup));
}

// Returns the bars of operands that may meet themselves, sorted. The ends of such a bar are merged only if they
// coincide.
std::vector<Bar> GetOwnBars(const Band& band, std::span<const Operand> operands) {
  std::vector<Bar> bars;
  if (std::ranges::none_of(operands, &Operand::mayMeetItself)) return bars;
  for (const Element& element : band.element) {
    if (!operands[band.sources[element.sources][0].operand].mayMeetItself) continue;
    for (int k = 0; k < element.GetNbCorners(); ++k)
      if (const int next = element.vertex[(k + 1) % 3]; next >= 0) bars.emplace_back(element.vertex[k], next);
  }
  SortBars(bars);
  bars.erase(std::unique(bars.begin(), bars.end()), bars.end());
  return bars;
}

}  // namespace

void JoinVertices(Band& band, std::span<const Operand> operands, double tolerance) {
  const int count = static_cast<int>(band.place.size());
  const std::vector<Bar> ownBars = tolerance > 0 ? GetOwnBars(band, operands) : std::vector<Bar>();
  const VertexGrid grid(band, tolerance);
  const RawVector<int> target = Tabulate(count, ShortBlock, [&](int vertex) {
    if (band.mergedInto[vertex] != vertex) return -1;
    const Operand& operand = GetOperand(operands, band.group[vertex]);
    return grid.FindNearest(vertex, [&](int other, double square) {
      if (band.mergedInto[other] != other) return false;
      if (square == 0 || band.group[other] < operand.firstGroup) return true;
      if (operand.keepsCorners) return false;
      if (operand.mayMeetItself) return !std::binary_search(ownBars.begin(), ownBars.end(), Bar(other, vertex));
      const double reach = operand.GetOwnReach() * tolerance;
      return band.group[other] < band.group[vertex] && square <= reach * reach;
    });
  });
  for (int vertex = 0; vertex < count; ++vertex) {
    if (target[vertex] < 0) continue;
    const int place = band.Find(target[vertex]);
    const Real3 move = ToReal(band.place[place] - band.place[vertex]);
    if (Dot(move, move) > std::pow(Limits::FarthestMove * tolerance, 2)) continue;
    band.mergedInto[vertex] = place;
    band.shared[vertex] = band.shared[place] = 1;
  }
  RenameVertices(band);
}

}  // namespace Arrangement
