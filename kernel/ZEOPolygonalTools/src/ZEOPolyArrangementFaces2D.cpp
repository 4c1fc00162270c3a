#include <algorithm>
#include <array>
#include <optional>
#include <vector>

#include "SweepLine.h"
#include "ZEOPolygonalTools/ZEOPolyArrangement2D.h"

namespace {

constexpr Planar::SweepWay AlongX;

// Creates the loops: each bar is used once in each direction. At a vertex, a loop turns into the leftmost bar, so that
// its face lies on its left. Returns the vertices where a sweep first reaches loops, in the order of the sweep.
std::vector<ZEOPolyVertex2D*> WalkLoops(ZEOPolyPolygon2D& polygon) {
  std::vector<ZEOPolyVertex2D*> firsts;
  const auto comesFirst = [](const ZEOPolyVertex2D* a, const ZEOPolyVertex2D* b) {
    return AlongX.IsBefore(a->position, b->position);
  };
  for (ZEOPolyBar2D& bar : polygon.GetBars()) {
    for (ZEOPolyHalfBar2D& first : bar.half) {
      if (first.loop) continue;
      ZEOPolyLoop2D& loop = polygon.GetLoops().Add();
      loop.first = &first;
      firsts.push_back(first.start);
      for (ZEOPolyHalfBar2D* half = &first; !half->loop; half = half->next) {
        half->loop = &loop;
        half->next = half->GetTwin()->before;
        if (comesFirst(half->start, firsts.back())) firsts.back() = half->start;
      }
    }
  }
  std::ranges::sort(firsts, comesFirst);
  firsts.erase(std::ranges::unique(firsts).begin(), firsts.end());
  return firsts;
}

// Calls `place(half, isAhead)` for at least one half-bar of each loop, where a sweep first reaches it. If the face of
// the loop lies ahead there, the loop is its outer one; if it lies behind, the loop is inside the face. The sign of the
// loop's area isn't reliable: for dangling bars it consists of rounding errors.
template <class Place>
void PlaceLoops(const std::vector<ZEOPolyVertex2D*>& firsts, const Place& place) {
  for (const ZEOPolyVertex2D* vertex : firsts) {
    const auto isStarting = [&](const ZEOPolyHalfBar2D* half) {
      return AlongX.IsBefore(vertex->position, half->GetEnd()->position);
    };
    // The face behind the vertex is on the left of its highest bar.
    if (isStarting(vertex->first->before)) place(*vertex->first->before, false);
    const ZEOPolyHalfBar2D* half = vertex->first;
    do {
      place(*half, true);
      half = half->after;
    } while (half != vertex->first && isStarting(half));
  }
}

// Finds the face below a vertex, which is the face above the next bar. The sweep only advances as far as needed.
class FaceBelow {
 public:
  explicit FaceBelow(ZEOPolyPolygon2D& polygon) : _line(polygon, AlongX) {}

  // Returns null for the unbounded face. Vertices must be passed in the order of the sweep.
  ZEOPolyFace2D* Find(const ZEOPolyVertex2D& vertex) {
    for (;;) {
      const ZEOPolyVertex2D& next = *_line.GetVertices()[_nbPassed++];
      const int below = _line.Pass(next).below;
      if (&next == &vertex) return below ? _line.GetBar(below)->loop->face : nullptr;
    }
  }

 private:
  Planar::SweepLine _line;
  std::size_t _nbPassed = 0;
};

void MakeFaces(ZEOPolyPolygon2D& polygon, const std::vector<ZEOPolyVertex2D*>& firsts) {
  ZEOPolyFace2D& unbounded = polygon.GetFaces().Add();
  unbounded.isHole = true;
  unbounded.Append(polygon.GetLoops().Add());
  // Most graphs are connected. Then only the first loop has its face behind it, and no sweep is needed.
  std::optional<FaceBelow> below;
  PlaceLoops(firsts, [&](const ZEOPolyHalfBar2D& half, bool isAhead) {
    if (half.loop->face) return;
    ZEOPolyFace2D* face = nullptr;
    if (isAhead) {
      face = &polygon.GetFaces().Add();
    } else if (half.start != firsts.front()) {
      if (!below) below.emplace(polygon);
      face = below->Find(*half.start);
    }
    (face ? *face : unbounded).Append(*half.loop);
  });
}

bool AreWeightsBalanced(ZEOPolyPolygon2D& polygon) {
  std::vector<int> sums(polygon.GetVertices().GetNbRanks());
  for (const ZEOPolyBar2D& bar : polygon.GetBars()) {
    sums[bar.GetStart()->rank] += bar.weight;
    sums[bar.GetEnd()->rank] -= bar.weight;
  }
  for (const int sum : sums) {
    if (sum != 0) return false;
  }
  return true;
}

// Propagates winding numbers from the unbounded face across the bars.
void GiveWindingNumbers(ZEOPolyPolygon2D& polygon) {
  std::vector<char> isSeen(polygon.GetFaces().GetNbRanks());
  std::vector<ZEOPolyFace2D*> open(1, &*polygon.GetFaces().begin());
  isSeen[open.back()->rank] = 1;
  while (!open.empty()) {
    const ZEOPolyFace2D& face = *open.back();
    open.pop_back();
    for (const ZEOPolyLoop2D* loop = face.first; loop; loop = loop->next) {
      const ZEOPolyHalfBar2D* half = loop->first;
      if (!half) continue;
      do {
        ZEOPolyFace2D& beyond = *half->GetTwin()->loop->face;
        if (!isSeen[beyond.rank]) {
          isSeen[beyond.rank] = 1;
          beyond.windingNumber = face.windingNumber - half->GetWeight();
          open.push_back(&beyond);
        }
        half = half->next;
      } while (half != loop->first);
    }
  }
}

}  // namespace

void ZEOPolyArrangement2D::JoinFaces(ZEOPolyPolygon2D& polygon, const std::vector<int>& firstOf) const {
  // By bar: former faces on its left and right.
  std::vector<std::array<int, 2>> besideBar(polygon.GetBars().GetNbRanks());
  for (const ZEOPolyBar2D& bar : polygon.GetBars()) {
    for (int side = 0; side < 2; ++side) besideBar[bar.rank][side] = firstOf[bar.half[side].loop->face->rank];
  }
  std::vector<ZEOPolyFace2D*> faceOf(polygon.GetFaces().GetNbRanks());
  const int unbounded = polygon.GetFaces().FindKept(0);
  polygon.DropLoopsAndFaces();
  const std::vector<ZEOPolyVertex2D*> firsts = WalkLoops(polygon);

  const auto getFace = [&](int former) -> ZEOPolyFace2D& {
    if (!faceOf[former]) {
      faceOf[former] = &polygon.GetFaces().Add();
      faceOf[former]->windingNumber = polygon.GetFaces()[former].windingNumber;
      faceOf[former]->isHole = polygon.GetFaces()[former].isHole;
    }
    return *faceOf[former];
  };
  getFace(unbounded).Append(polygon.GetLoops().Add());
  PlaceLoops(firsts, [&](const ZEOPolyHalfBar2D& half, bool) {
    if (!half.loop->face) getFace(besideBar[half.bar->rank][&half != half.bar->half]).Append(*half.loop);
  });
}

HRESULT ZEOPolyArrangement2D::BuildFaces(ZEOPolyPolygon2D& polygon) const {
  polygon.DropLoopsAndFaces();
  Planar::SweepLine::SortBars(polygon, AlongX);
  MakeFaces(polygon, WalkLoops(polygon));
  if (!AreWeightsBalanced(polygon)) return S_FALSE;
  GiveWindingNumbers(polygon);
  return S_OK;
}
