#include "NearBars.h"

#include <algorithm>

#include "CrossingSweep.h"
#include "ZEOPolyhedralMathematics/ZEOBoxTree.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"

namespace Planar {

namespace {

bool Overlaps(double a1, double a2, double b1, double b2, double reach) {
  return std::min(a1, a2) <= std::max(b1, b2) + reach && std::min(b1, b2) <= std::max(a1, a2) + reach;
}

// Around a bar.
class Strip {
 public:
  Strip(const ZEOPolyBar2D& bar, double reach)
      : _start(bar.GetStart()->position),
        _way(bar.GetEnd()->position - _start),
        _reach(reach),
        _width(reach * _way.Norm()) {}

  bool IsMetBy(const ZEOPolyBar2D& bar) const {
    const ZEOMathVector2D from = bar.GetStart()->position - _start, to = bar.GetEnd()->position - _start;
    return Overlaps(from.GetX(), to.GetX(), 0, _way.GetX(), _reach) &&
           Overlaps(from.GetY(), to.GetY(), 0, _way.GetY(), _reach) && Overlaps(_way ^ from, _way ^ to, 0, 0, _width);
  }

 private:
  ZEOMathPoint2D _start;
  ZEOMathVector2D _way;
  double _reach, _width;
};

ZEOMathBox GetBox(const ZEOMathPoint2D& a, const ZEOMathPoint2D& b) {
  return {{a.GetX(), a.GetY(), 0}, {b.GetX(), b.GetY(), 0}};
}
ZEOMathBox GetBox(const ZEOPolyBar2D& bar) { return GetBox(bar.GetStart()->position, bar.GetEnd()->position); }

// Cuts outlines into runs that turn neither back along x nor along y. No bars of one run meet, and its ends tell the
// box of any part of it.
class RunFinder {
 public:
  RunFinder(ZEOPolyPolygon2D& polygon, double reach) : _reach(reach) {
    const int nbBars = polygon.GetBars().GetNbRanks();
    _bars.reserve(nbBars);
    _places.reserve(nbBars + nbBars / 8);
    for (ZEOPolyBar2D& bar : polygon.GetBars()) Add(bar);
  }

  // All, when runs are short: then a search for pairs costs as much as a sweep.
  Bars FindBarsThatMeet() {
    constexpr std::size_t LongRun = 8;
    if (_bars.size() < LongRun * _runs.size()) return _bars;
    std::vector<ZEOMathBox> boxes;
    for (const Run& run : _runs) boxes.push_back(GetBox(GetPlace(run, run.first), GetPlace(run, run.end)));
    ZEOBoxTree tree;
    const std::vector<int> runAt = tree.Build(boxes);
    _isMeeting.resize(_bars.size());
    tree.ForEachOwnPair([&](const ZEOMathBox& a, const ZEOMathBox& b) { return a.IsIntersecting(b, _reach); },
                        [&](int a, int b) { Compare(_runs[runAt[a]], _runs[runAt[b]]); });
    Bars found;
    for (std::size_t k = 0; k < _bars.size(); ++k) {
      if (_isMeeting[k]) found.push_back(_bars[k]);
    }
    return found;
  }

 private:
  // Bar k leads from place k + shift to the next one.
  struct Run {
    int first, end, shift;
  };

  void Add(ZEOPolyBar2D& bar) {
    const ZEOMathPoint2D &from = bar.GetStart()->position, &to = bar.GetEnd()->position;
    const int ways = (from.GetX() <= to.GetX()) | (from.GetX() >= to.GetX()) << 1 | (from.GetY() <= to.GetY()) << 2 |
                     (from.GetY() >= to.GetY()) << 3;
    _ways &= ways;
    const int number = static_cast<int>(_bars.size());
    if (number == 0 || _bars.back()->GetEnd() != bar.GetStart() || !(_ways & 3) || !(_ways & 12)) {
      _ways = ways;
      _runs.push_back({number, number, static_cast<int>(_places.size()) - number});
      _places.push_back(from);
    }
    _places.push_back(to);
    _bars.push_back(&bar);
    ++_runs.back().end;
  }

  const ZEOMathPoint2D& GetPlace(const Run& run, int number) const { return _places[number + run.shift]; }

  // Halves the longer one until single bars are left.
  void Compare(const Run& a, const Run& b) {
    const ZEOMathPoint2D &a1 = GetPlace(a, a.first), &a2 = GetPlace(a, a.end);
    const ZEOMathPoint2D &b1 = GetPlace(b, b.first), &b2 = GetPlace(b, b.end);
    if (!Overlaps(a1.GetX(), a2.GetX(), b1.GetX(), b2.GetX(), _reach) ||
        !Overlaps(a1.GetY(), a2.GetY(), b1.GetY(), b2.GetY(), _reach)) {
      return;
    }
    const int nbOfA = a.end - a.first, nbOfB = b.end - b.first;
    if (nbOfA < nbOfB) return Compare(b, a);
    if (nbOfA > 1) {
      const int middle = a.first + nbOfA / 2;
      Compare({a.first, middle, a.shift}, b);
      Compare({middle, a.end, a.shift}, b);
    } else if (AreMeeting(*_bars[a.first], *_bars[b.first])) {
      _isMeeting[a.first] = _isMeeting[b.first] = 1;
    }
  }

  bool AreMeeting(ZEOPolyBar2D& a, ZEOPolyBar2D& b) const {
    const ZEOPolyHalfBar2D *ofA = a.GetHalfFrom(b.GetStart()), *ofB = &b.half[0];
    if (!ofA) ofA = a.GetHalfFrom((ofB = &b.half[1])->start);
    if (!ofA) return Strip(a, _reach).IsMetBy(b) && Strip(b, _reach).IsMetBy(a);
    ZEOPolyVertex2D &endOfA = *ofA->GetEnd(), &endOfB = *ofB->GetEnd();
    return &endOfA == &endOfB || CrossingSweep::IsNear(*ofA, endOfB, _reach) ||
           CrossingSweep::IsNear(*ofB, endOfA, _reach);
  }

  const double _reach;
  Bars _bars;
  std::vector<ZEOMathPoint2D> _places;
  std::vector<Run> _runs;
  std::vector<char> _isMeeting;  // by bar
  int _ways = 0;                 // of all bars in the last run: right, left, up, down
};

}  // namespace

Bars FindBarsThatMeet(ZEOPolyPolygon2D& polygon, double tolerance) {
  return RunFinder(polygon, 2 * tolerance).FindBarsThatMeet();
}

Bars FindBarsNear(ZEOPolyPolygon2D& polygon, const Bars& bars, double reach) {
  std::vector<Strip> strips;
  std::vector<ZEOMathBox> boxes;
  for (const ZEOPolyBar2D* bar : bars) {
    strips.emplace_back(*bar, reach);
    boxes.push_back(GetBox(*bar));
  }
  ZEOBoxTree tree;
  const std::vector<int> stripAt = tree.Build(boxes);
  Bars found;
  for (ZEOPolyBar2D& bar : polygon.GetBars()) {
    bool isNear = false;
    const ZEOMathBox box = GetBox(bar);
    tree.ForEach([&](const ZEOMathBox& other) { return !isNear && box.IsIntersecting(other, reach); },
                 [&](int place) {
                   const int strip = stripAt[place];
                   isNear = isNear || (strips[strip].IsMetBy(bar) && Strip(bar, reach).IsMetBy(*bars[strip]));
                 });
    if (isNear) found.push_back(&bar);
  }
  return found;
}

void CopyBars(const Bars& bars, ZEOPolyPolygon2D& copy) {
  ZEOMapOfPtrToPtr copyOf;
  const auto getCopy = [&](ZEOPolyVertex2D* vertex) {
    ZEOPolyVertex2D* copied = nullptr;
    if (copyOf.Locate(vertex, copied)) return copied;
    copy.AddVertex(vertex->position, copied);
    copied->attribute = vertex;
    copyOf.Insert(vertex, copied);
    return copied;
  };
  for (ZEOPolyBar2D* bar : bars) {
    if (bar->removed) continue;
    ZEOPolyBar2D* copied = nullptr;
    copy.AddBar(getCopy(bar->GetStart()), getCopy(bar->GetEnd()), copied);
    copied->attribute = bar;
  }
}

}  // namespace Planar
