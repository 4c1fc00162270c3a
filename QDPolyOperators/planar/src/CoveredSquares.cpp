#include "CoveredSquares.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <random>
#include <utility>

#include "ZEOPolyhedralMathematics/ZEOPolyExactArithmetic.h"

namespace {

const ZEOPolyExactArithmetic exact(2);

}  // namespace

// ---------------------------------------------------------------------------------------------------------------------
// Finding

// Divides squares into quarters until they are covered or contain few bars, beginning with the largest. Where bars
// overlap, this would never end, so it is stopped when it costs as much as the crossings.
CoveredSquares::CoveredSquares(ZEOPolyPolygon2D& polygon, double smallest) : _Polygon(polygon) {
  for (ZEOPolyBar2D& bar : polygon.GetBars()) {
    _Bars.push_back({&bar, bar.GetStart()->position, bar.GetEnd()->position});
  }
  constexpr std::size_t FewCrossings = 20, FewBars = 8;
  const std::size_t nbCrossings = CountCrossings();
  if (nbCrossings < FewCrossings) return;
  std::vector<Square> squares{MakeRoot()};
  std::size_t effort = 0;
  for (std::size_t k = 0; k < squares.size() && effort < nbCrossings * _Bars.size(); ++k) {
    Square square = std::move(squares[k]);
    effort += square.bars.size();
    int weight = 0;
    for (const int number : square.bars) weight += std::abs(_Bars[number].bar->weight);
    if (std::abs(square.windingNumber) > weight) {
      if (weight > 0) _Squares.push_back(std::move(square));
    } else if (square.bars.size() > FewBars && square.reach > smallest) {
      AddQuarters(square, squares);
    }
  }
}

// Estimates how many others a bar crosses on average, by counting the crossings in one random pair for each bar.
std::size_t CoveredSquares::CountCrossings() const {
  std::minstd_rand random;
  std::size_t nbCrossings = 0;
  for (const auto& [bar, a, b] : _Bars) {
    const auto& [other, c, d] = _Bars[random() % _Bars.size()];
    nbCrossings +=
        exact.Orient2D(a, b, c) * exact.Orient2D(a, b, d) < 0 && exact.Orient2D(c, d, a) * exact.Orient2D(c, d, b) < 0;
  }
  return nbCrossings;
}

CoveredSquares::Square CoveredSquares::MakeRoot() const {
  ZEOMathBox2D box;
  for (const Bar& bar : _Bars) {
    box.Add(bar.start);
    box.Add(bar.end);
  }
  const ZEOMathVector2D size = box.GetHigh() - box.GetLow();
  Square root{box.GetLow() + 0.5 * size, std::max(size.GetX(), size.GetY()) / 2};
  root.bars.resize(_Bars.size());
  std::iota(root.bars.begin(), root.bars.end(), 0);
  const ZEOMathPoint2D outside = root.middle - 2 * ZEOMathVector2D(root.reach, root.reach);
  root.windingNumber = GetChange(root.bars, outside, root.middle);
  return root;
}

void CoveredSquares::AddQuarters(const Square& square, std::vector<Square>& squares) const {
  const double reach = square.reach / 2;
  for (const double x : {-reach, reach}) {
    for (const double y : {-reach, reach}) {
      Square& quarter = squares.emplace_back(Square{square.middle + ZEOMathVector2D(x, y), reach});
      quarter.windingNumber = square.windingNumber + GetChange(square.bars, square.middle, quarter.middle);
      for (const int number : square.bars) {
        if (IsNear(_Bars[number], quarter)) quarter.bars.push_back(number);
      }
    }
  }
}

// Includes a margin, so that no side of a covered square comes close to a visible part of the union.
bool CoveredSquares::IsNear(const Bar& bar, const Square& square) {
  const double reach = 1.25 * square.reach;
  const ZEOMathVector2D half = 0.5 * (bar.end - bar.start), toBar = bar.start + half - square.middle;
  const double width = std::abs(half.GetX()), height = std::abs(half.GetY());
  return std::abs(toBar.GetX()) <= reach + width && std::abs(toBar.GetY()) <= reach + height &&
         std::abs(half ^ toBar) <= reach * (width + height);
}

// Returns the change of the winding number on a path that leads first along x, then along y. All positions are treated
// as if moved a little to the right, and even less upwards. So none lies on a bar or at the height of its end, and all
// paths to a position give the same result.
int CoveredSquares::GetChange(const std::vector<int>& bars, const ZEOMathPoint2D& from,
                              const ZEOMathPoint2D& to) const {
  const ZEOMathPoint2D turn(to.GetX(), from.GetY());
  int change = 0;
  for (const int number : bars) {
    const auto& [bar, start, end] = _Bars[number];
    const auto isLeft = [&](const ZEOMathPoint2D& place) {
      const int side = exact.Orient2D(start, end, place);
      if (side != 0) return side > 0;
      return start.GetY() == end.GetY() ? start.GetX() < end.GetX() : start.GetY() > end.GetY();
    };
    if ((start.GetY() > from.GetY()) != (end.GetY() > from.GetY())) {
      change += bar->weight * (isLeft(turn) - isLeft(from));
    }
    if ((start.GetX() > to.GetX()) != (end.GetX() > to.GetX())) change += bar->weight * (isLeft(to) - isLeft(turn));
  }
  return change;
}

// ---------------------------------------------------------------------------------------------------------------------
// Clearing

// If a bar passes through several adjacent squares, it is replaced by a single path between their middles.
HRESULT CoveredSquares::ClearPolygon() {
  if (_Squares.empty()) return S_OK;
  for (Square& square : _Squares) _Polygon.AddVertex(square.middle, square.vertex);
  const std::vector<Passage> passages = FindPassages();
  ZEOPolyBar2D* rest = nullptr;     // the remaining part of the bar, from the last square on
  ZEOPolyVertex2D* last = nullptr;  // the last vertex of the path
  for (std::size_t k = 0; k < passages.size(); ++k) {
    const auto& [number, square, from, to] = passages[k];
    const Bar& bar = _Bars[number];
    if (k == 0 || passages[k - 1].bar != number) rest = bar.bar;
    if (k == 0 || !AreBeside(passages[k - 1], passages[k])) {
      if (from > 0 && Divide(bar, from, rest) < 0) return E_FAIL;
      last = rest->GetStart();
    }
    AddLink(*last, *_Squares[square].vertex, bar.bar->weight);
    last = _Squares[square].vertex;
    if (k + 1 < passages.size() && AreBeside(passages[k], passages[k + 1])) continue;
    ZEOPolyBar2D& hidden = *rest;
    if (to < 1 && Divide(bar, to, rest) < 0) return E_FAIL;
    AddLink(*last, *hidden.GetEnd(), bar.bar->weight);
    if (_Polygon.RemoveBar(hidden) < 0) return E_FAIL;
  }
  if (MakeLinks() < 0) return E_FAIL;
  for (ZEOPolyVertex2D& vertex : _Polygon.GetVertices()) {
    if (!vertex.first && _Polygon.RemoveVertex(vertex) < 0) return E_FAIL;
  }
  return S_OK;
}

// Returns the passages of each bar in order.
std::vector<CoveredSquares::Passage> CoveredSquares::FindPassages() const {
  std::vector<Passage> passages;
  for (int square = 0; square < std::ssize(_Squares); ++square) {
    const auto& [middle, reach, windingNumber, bars, vertex] = _Squares[square];
    for (const int bar : bars) {
      double from = 0, to = 1;
      for (int axis = 0; axis < 2; ++axis) {
        const double difference = _Bars[bar].end.GetCoord(axis) - _Bars[bar].start.GetCoord(axis);
        const double toMiddle = middle.GetCoord(axis) - _Bars[bar].start.GetCoord(axis);
        if (difference != 0) {
          from = std::max(from, toMiddle / difference - reach / std::abs(difference));
          to = std::min(to, toMiddle / difference + reach / std::abs(difference));
        } else if (std::abs(toMiddle) > reach) {
          to = 0;
        }
      }
      if (from < to) passages.push_back({bar, square, from, to});
    }
  }
  std::ranges::sort(passages, {}, [](const Passage& passage) { return std::pair(passage.bar, passage.from); });
  return passages;
}

// Returns whether a bar passes from one square to the next through a common side. The line between their middles then
// does, too.
bool CoveredSquares::AreBeside(const Passage& passage, const Passage& next) const {
  if (passage.bar != next.bar) return false;
  const Square &square = _Squares[passage.square], &other = _Squares[next.square];
  const ZEOMathVector2D way = other.middle - square.middle;
  const auto [shorter, longer] = std::minmax({std::abs(way.GetX()), std::abs(way.GetY())});
  const double reach = square.reach + other.reach, rounding = 1e-6 * std::min(square.reach, other.reach);
  return shorter < reach - rounding && longer < reach + rounding;
}

// Divides the bar at a fraction of its length. `rest` becomes the second part.
HRESULT CoveredSquares::Divide(const Bar& bar, double share, ZEOPolyBar2D*& rest) {
  ZEOPolyVertex2D* vertex = nullptr;
  _Polygon.AddVertex(bar.start + share * (bar.end - bar.start), vertex);
  return _Polygon.SplitBar(*rest, *vertex, rest);
}

void CoveredSquares::AddLink(const ZEOPolyVertex2D& start, const ZEOPolyVertex2D& end, int weight) {
  if (start.rank < end.rank) {
    _Links.push_back({start.rank, end.rank, weight});
  } else {
    _Links.push_back({end.rank, start.rank, -weight});
  }
}

// Adds a single bar for all links between two vertices, and none if they cancel each other.
HRESULT CoveredSquares::MakeLinks() {
  const auto getEnds = [](const Link& link) { return std::pair(link.start, link.end); };
  std::ranges::sort(_Links, {}, getEnds);
  for (auto link = _Links.begin(); link != _Links.end();) {
    const auto [start, end] = getEnds(*link);
    int weight = 0;
    for (; link != _Links.end() && getEnds(*link) == std::pair(start, end); ++link) weight += link->weight;
    if (weight == 0) continue;
    ZEOPolyBar2D* bar = nullptr;
    if (_Polygon.AddBar(&_Polygon.GetVertices()[start], &_Polygon.GetVertices()[end], bar) < 0) return E_FAIL;
    bar->weight = weight;
  }
  return S_OK;
}
