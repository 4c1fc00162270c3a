#include <array>
#include <vector>

#include "SweepLine.h"
#include "ZEOPolygonalTools/ZEOPolyArrangement2D.h"

namespace {

// Each bar is walked once each way. At a vertex a loop turns into the leftmost bar: the face lies on its left.
void WalkLoops(ZEOPolyPolygon2D& polygon) {
  for (ZEOPolyBar2D& bar : polygon.GetBars()) {
    for (ZEOPolyHalfBar2D& first : bar.half) {
      if (first.loop) continue;
      ZEOPolyLoop2D& loop = polygon.GetLoops().Add();
      loop.first = &first;
      for (ZEOPolyHalfBar2D* half = &first; !half->loop; half = half->next) {
        half->loop = &loop;
        half->next = half->GetTwin()->before;
      }
    }
  }
}

// A sweep meets the outer loop of a face before anything in the face. So a loop that the line meets with its face ahead
// is an outer one; one that it meets with its face behind lies in a face that the line has met before: the one above
// the next bar below. The sign of the area does not tell, for of dangling bars it is rounding.
void MakeFaces(ZEOPolyPolygon2D& polygon, Planar::SweepLine& line) {
  ZEOPolyFace2D& unbounded = polygon.GetFaces().Add();
  unbounded.isHole = true;
  unbounded.Append(polygon.GetLoops().Add());
  for (const ZEOPolyVertex2D* vertex : line.GetVertices()) {
    const auto [below, above, isFirst] = line.Pass(*vertex);
    if (!vertex->first) continue;
    // Behind the vertex lies what its highest bar has on the left.
    ZEOPolyLoop2D* behind = isFirst ? line.GetBar(line.GetBelow(above))->loop : nullptr;
    if (behind && !behind->face) (below ? *line.GetBar(below)->loop->face : unbounded).Append(*behind);
    for (int slot = line.GetAbove(below); slot != above; slot = line.GetAbove(slot)) {
      ZEOPolyLoop2D& ahead = *line.GetBar(slot)->loop;
      if (!ahead.face) polygon.GetFaces().Add().Append(ahead);
    }
  }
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

// From the unbounded face over the bars.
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
  std::vector<std::array<int, 2>> besideBar(polygon.GetBars().GetNbRanks());  // former faces on its left and right
  for (const ZEOPolyBar2D& bar : polygon.GetBars()) {
    for (int side = 0; side < 2; ++side) besideBar[bar.rank][side] = firstOf[bar.half[side].loop->face->rank];
  }
  std::vector<ZEOPolyFace2D*> faceOf(polygon.GetFaces().GetNbRanks());
  const int unbounded = polygon.GetFaces().FindKept(0);
  polygon.DropLoopsAndFaces();
  WalkLoops(polygon);

  const auto getFace = [&](int former) -> ZEOPolyFace2D& {
    if (!faceOf[former]) {
      faceOf[former] = &polygon.GetFaces().Add();
      faceOf[former]->windingNumber = polygon.GetFaces()[former].windingNumber;
      faceOf[former]->isHole = polygon.GetFaces()[former].isHole;
    }
    return *faceOf[former];
  };
  getFace(unbounded).Append(polygon.GetLoops().Add());
  const auto place = [&](const ZEOPolyHalfBar2D& half) {
    if (!half.loop->face) getFace(besideBar[half.bar->rank][&half != half.bar->half]).Append(*half.loop);
  };
  // In the order of MakeFaces.
  for (const ZEOPolyVertex2D* vertex : polygon.GetSweepOrder(false)) {
    const auto isStarting = [&](const ZEOPolyHalfBar2D* half) {
      return Planar::SweepWay().IsBefore(vertex->position, half->GetEnd()->position);
    };
    if (!vertex->first || !isStarting(vertex->first)) continue;
    if (isStarting(vertex->first->before)) place(*vertex->first->before);
    const ZEOPolyHalfBar2D* half = vertex->first;
    do {
      place(*half);
      half = half->after;
    } while (half != vertex->first && isStarting(half));
  }
}

HRESULT ZEOPolyArrangement2D::BuildFaces(ZEOPolyPolygon2D& polygon) const {
  polygon.DropLoopsAndFaces();
  Planar::SweepLine line(polygon, {});  // sorts the bars around the vertices
  WalkLoops(polygon);
  MakeFaces(polygon, line);
  if (!AreWeightsBalanced(polygon)) return S_FALSE;
  GiveWindingNumbers(polygon);
  return S_OK;
}
