/*
 * Narrows the bars of a polygon down to those worth a closer check, without comparing all pairs.
 * Runs cuts the outlines into monotone pieces, whose boxes follow from their ends alone. Trees of
 * boxes select pieces that may be close, which are then halved until single bars remain for the
 * final test. Hits are marked by bar and collected in the order of the polygon. Each search builds
 * its own Runs, which keeps pointers into the polygon, so the polygon must stay unchanged
 * meanwhile.
 */
#include "NearBars.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "CrossingSweep.h"
#include "ZEOPolyhedralInterfaces/ZEOPolyRawVector.h"
#include "ZEOPolyhedralMathematics/ZEOBoxTree.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"

namespace Planar {

namespace {

// The ends of each interval may come in any order, and touching counts: 0 to 3 and 5 to 4 overlap
// with a reach of 1.
bool Overlaps(double a1, double a2, double b1, double b2, double reach) {
  return std::min(a1, a2) <= std::max(b1, b2) + reach && std::min(b1, b2) <= std::max(a1, a2) + reach;
}

// The surroundings of a bar, up to `reach`.
class Strip {
 public:
  // Cross products with _way are distances scaled by the bar's length, so the reach is scaled
  // likewise once instead of dividing each time.
  Strip(const ZEOPolyBar2D& bar, double reach)
      : _start(bar.GetStart()->position),
        _way(bar.GetEnd()->position - _start),
        _reach(reach),
        _width(reach * _way.Norm()) {}

  bool IsMetBy(const ZEOPolyBar2D& bar) const {
    const ZEOMathVector2D from = bar.GetStart()->position - _start, to = bar.GetEnd()->position - _start;
    // Fails if both ends lie beyond the reach on the same side. This alone doesn't prove that the
    // bars are near; see AreNear.
    return IsNear(from, to) && Overlaps(_way ^ from, _way ^ to, 0, 0, _width);
  }
  // Returns whether the box between two opposite corners meets the strip.
  bool IsMetBy(const ZEOMathPoint2D& corner, const ZEOMathPoint2D& opposite) const {
    const ZEOMathVector2D from = corner - _start, to = opposite - _start, half = 0.5 * (to - from);
    // Half the extent of the box across the bar, scaled by its length. For the way (4, 3) and half
    // = (1, 2) this is 8 + 3 = 11, or 2.2 after division by 5. The absolute values make the order
    // of the corners irrelevant.
    const double reach = std::abs(_way.GetX() * half.GetY()) + std::abs(_way.GetY() * half.GetX());
    return IsNear(from, to) && std::abs(_way ^ (from + half)) <= reach + _width;
  }

 private:
  bool IsNear(const ZEOMathVector2D& from, const ZEOMathVector2D& to) const {
    return Overlaps(from.GetX(), to.GetX(), 0, _way.GetX(), _reach) &&
           Overlaps(from.GetY(), to.GetY(), 0, _way.GetY(), _reach);
  }

  ZEOMathPoint2D _start;
  ZEOMathVector2D _way;
  double _reach, _width;
};

ZEOMathBox GetBox(const ZEOMathPoint2D& a, const ZEOMathPoint2D& b) {
  return {{a.GetX(), a.GetY(), 0}, {b.GetX(), b.GetY(), 0}};
}

// The surroundings of many bars.
struct Strips {
  Strips(const Bars& bars, double reach) {
    std::vector<ZEOMathBox> boxes;
    for (const ZEOPolyBar2D* bar : bars) {
      all.emplace_back(*bar, reach);
      // The boxes aren't enlarged, so whoever searches the tree must add the reach.
      boxes.push_back(GetBox(bar->GetStart()->position, bar->GetEnd()->position));
    }
    at = tree.Build(boxes);
  }

  std::vector<Strip> all;
  ZEOBoxTree tree;
  std::vector<int> at;  // by place in the tree: the number of the strip
};

// Splits outlines into runs that are monotone along x and along y. Bars of the same run don't meet each other, and the
// ends of any part of a run give its bounding box.
class Runs {
 public:
  Runs(ZEOPolyPolygon2D& polygon, double reach, const Bars& without = {}) : _reach(reach) {
    const int nbBars = polygon.GetBars().GetNbRanks();
    ZEOPolyReserveLargePages(_bars, nbBars);
    ZEOPolyReserveLargePages(_places, nbBars + nbBars / 8);
    std::vector<char> isLeftOut(nbBars);
    // Flags are indexed by rank, so these bars must belong to this polygon.
    for (const ZEOPolyBar2D* bar : without) isLeftOut[bar->rank] = 1;
    for (ZEOPolyBar2D& bar : polygon.GetBars()) {
      if (!isLeftOut[bar.rank]) Add(bar);
    }
    _isFound.resize(_bars.size());
  }

  // Returns all bars if runs are short or many of them lie side by side: then searching for pairs would cost as much as
  // a sweep.
  Bars FindBarsThatMeet() {
    constexpr std::size_t LongRun = 8, FewSteps = 8;
    // With fewer than 8 bars per run on average, halving would save little.
    if (_bars.size() < LongRun * _runs.size()) return _bars;
    _nbStepsLeft = FewSteps * _bars.size();
    std::vector<ZEOMathBox> boxes;
    for (const Run& run : _runs) boxes.push_back(GetBox(run));
    ZEOBoxTree tree;
    const std::vector<int> runAt = tree.Build(boxes);
    // Once the steps are used up, this condition rejects all further boxes, which ends the search
    // early.
    tree.ForEachOwnPair(
        [&](const ZEOMathBox& a, const ZEOMathBox& b) { return _nbStepsLeft > 0 && a.IsIntersecting(b, _reach); },
        [&](int a, int b) { Compare(_runs[runAt[a]], _runs[runAt[b]]); });
    // Without steps left, some pairs may not have been compared, so the marks are incomplete and
    // can't be used.
    return _nbStepsLeft > 0 ? GetFound() : _bars;
  }

  Bars FindBarsNear(const Bars& bars) {
    const Strips strips(bars, _reach);
    for (const Run& run : _runs) {
      const ZEOMathBox around = GetBox(run);
      // A run of one bar that is already marked has nothing more to gain. Longer runs go on, as
      // other bars in them may still be unmarked.
      const auto isDone = [&] { return run.GetNbBars() == 1 && _isFound[run.first]; };
      strips.tree.ForEach([&](const ZEOMathBox& box) { return !isDone() && around.IsIntersecting(box, _reach); },
                          [&](int place) {
                            const int number = strips.at[place];
                            if (!isDone())
                              ForEachBarIn(strips.all[number], run, [&](int bar) {
                                // The strip only preselects bars by their boxes; AreNear decides.
                                // Marks are kept, so one near bar is enough.
                                if (!_isFound[bar]) _isFound[bar] = AreNear(*_bars[bar], *bars[number]);
                              });
                          });
    }
    return GetFound();
  }

  // Returns those of `others` that aren't near any bar of these runs.
  Bars FindFarBars(const Bars& others) const {
    // The runs must have been built without `others`, or each of these bars would be near itself.
    const Strips strips(others, _reach);
    std::vector<char> isNear(others.size());
    for (const Run& run : _runs) {
      const ZEOMathBox around = GetBox(run);
      strips.tree.ForEach([&](const ZEOMathBox& box) { return around.IsIntersecting(box, _reach); },
                          [&](int place) {
                            const int number = strips.at[place];
                            if (isNear[number]) return;
                            ForEachBarIn(strips.all[number], run, [&](int bar) {
                              isNear[number] = isNear[number] || AreNear(*_bars[bar], *others[number]);
                            });
                          });
    }
    Bars far;
    for (std::size_t k = 0; k < others.size(); ++k) {
      if (!isNear[k]) far.push_back(others[k]);
    }
    return far;
  }

 private:
  // Bar k leads from place k + shift to the next one.
  struct Run {
    // A run has one place more than bars, so the shift grows by one with each run: if the first
    // has bars 0 to 2 and places 0 to 3, the second starts with bar 3 at place 4 and has shift 1.
    // `end` is exclusive.
    int first, end, shift;
    int GetNbBars() const { return end - first; }
  };

  void Add(ZEOPolyBar2D& bar) {
    const ZEOMathPoint2D &from = bar.GetStart()->position, &to = bar.GetEnd()->position;
    // A horizontal or vertical bar sets both bits of the other axis and so fits either direction.
    // Bars along (2, 0), (1, 1) and (1, -1) give 13, 5 and 9: the first two share 5, but the third
    // leaves no common direction along y and starts a new run.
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

  const ZEOMathPoint2D& GetStart(const Run& run) const { return _places[run.first + run.shift]; }
  const ZEOMathPoint2D& GetEnd(const Run& run) const { return _places[run.end + run.shift]; }
  ZEOMathBox GetBox(const Run& run) const { return Planar::GetBox(GetStart(run), GetEnd(run)); }
  static std::array<Run, 2> Halve(const Run& run) {
    // Both halves share the middle place and keep the shift, so nothing is copied. The run needs
    // at least two bars, or one half would be empty.
    const int middle = run.first + run.GetNbBars() / 2;
    return {{{run.first, middle, run.shift}, {middle, run.end, run.shift}}};
  }

  // Halves the longer run until single bars are left.
  void Compare(const Run& a, const Run& b) {
    if (a.GetNbBars() < b.GetNbBars()) return Compare(b, a);
    if (_nbStepsLeft == 0) return;
    // Counts each pair of partial runs, but not the search within a run for a single bar.
    --_nbStepsLeft;
    if (b.GetNbBars() == 1) {
      ForEachBarIn(Strip(*_bars[b.first], _reach), a, [&](int bar) {
        if (AreMeeting(*_bars[bar], *_bars[b.first])) _isFound[bar] = _isFound[b.first] = 1;
      });
    } else if (Overlaps(GetStart(a).GetX(), GetEnd(a).GetX(), GetStart(b).GetX(), GetEnd(b).GetX(), _reach) &&
               Overlaps(GetStart(a).GetY(), GetEnd(a).GetY(), GetStart(b).GetY(), GetEnd(b).GetY(), _reach)) {
      for (const Run& half : Halve(a)) Compare(half, b);
    }
  }

  // Calls `visit(bar)` for the bars of a run that may meet the strip.
  template <class Visit>
  void ForEachBarIn(const Strip& strip, const Run& run, const Visit& visit) const {
    // The ends of a partial run are opposite corners of its box, so a miss here rules out all of
    // its bars at once.
    if (!strip.IsMetBy(GetStart(run), GetEnd(run))) return;
    if (run.GetNbBars() == 1) return visit(run.first);
    for (const Run& half : Halve(run)) ForEachBarIn(strip, half, visit);
  }

  // Both directions are needed. With a reach of 1, the bar from (3, -3) to (9, 3) meets the strip
  // of the one from (0, 0) to (4, 0), since it crosses its line at x = 6. Only the opposite test
  // shows that they are about 1.41 apart.
  bool AreNear(const ZEOPolyBar2D& a, const ZEOPolyBar2D& b) const {
    return Strip(a, _reach).IsMetBy(b) && Strip(b, _reach).IsMetBy(a);
  }

  // Returns whether the bars have more in common than a vertex.
  bool AreMeeting(ZEOPolyBar2D& a, ZEOPolyBar2D& b) const {
    // Looks for a common vertex and takes the half-bars that start there. Such bars always touch,
    // so AreNear would accept them all; what counts is whether the end of one comes close to the
    // other, or whether both ends are shared.
    const ZEOPolyHalfBar2D *ofA = a.GetHalfFrom(b.GetStart()), *ofB = &b.half[0];
    if (!ofA) ofA = a.GetHalfFrom((ofB = &b.half[1])->start);
    if (!ofA) return AreNear(a, b);
    ZEOPolyVertex2D &endOfA = *ofA->GetEnd(), &endOfB = *ofB->GetEnd();
    return &endOfA == &endOfB || CrossingSweep::IsNear(*ofA, endOfB, _reach) ||
           CrossingSweep::IsNear(*ofB, endOfA, _reach);
  }

  Bars GetFound() const {
    Bars found;
    for (std::size_t k = 0; k < _bars.size(); ++k) {
      if (_isFound[k]) found.push_back(_bars[k]);
    }
    return found;
  }

  const double _reach;
  Bars _bars;
  std::vector<ZEOMathPoint2D> _places;
  std::vector<Run> _runs;
  std::vector<char> _isFound;  // by bar
  std::size_t _nbStepsLeft = 0;
  int _ways = 0;  // directions shared by all bars of the last run, as bits: right, left, up, down
};

}  // namespace

Bars FindBarsThatMeet(ZEOPolyPolygon2D& polygon, double tolerance) {
  return Runs(polygon, 2 * tolerance).FindBarsThatMeet();
}

Bars FindBarsNear(ZEOPolyPolygon2D& polygon, const Bars& bars, double reach) {
  return Runs(polygon, reach).FindBarsNear(bars);
}

Bars FindFarBars(ZEOPolyPolygon2D& polygon, const Bars& bars, double reach) {
  // Spares building the runs when there is nothing to test.
  if (bars.empty()) return {};
  return Runs(polygon, reach, bars).FindFarBars(bars);
}

void CopyBars(const Bars& bars, ZEOPolyPolygon2D& copy) {
  // Maps each vertex to its copy, so that bars with a common vertex stay connected in the copy.
  ZEOMapOfPtrToPtr copyOf;
  const auto getCopy = [&](ZEOPolyVertex2D* vertex) {
    ZEOPolyVertex2D* copied = nullptr;
    if (copyOf.Locate(vertex, copied)) return copied;
    copy.AddVertex(vertex->position, copied);
    // Points back to the original, which must outlive any use of this attribute.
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
