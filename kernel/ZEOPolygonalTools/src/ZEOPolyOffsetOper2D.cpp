#include "ZEOPolygonalTools/ZEOPolyOffsetOper2D.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <utility>

#include "OffsetCurve.h"
#include "ZEOPolygonalTools/ZEOPolyArrangement2D.h"
#include "ZEOPolygonalTools/ZEOPolyBooleanOper2D.h"
#include "ZEOPolygonalTools/ZEOPolyIterators2D.h"
#include "ZEOPolygonalTools/ZEOPolyPolygonTools2D.h"
#include "ZEOPolyhedralMathematics/ZEOPolyExactArithmetic.h"

HRESULT ZEOPolyOffsetOper2D::RegisterObserver(ZEOPolyOffsetObserver2D* observer) {
  if (!observer) return E_FAIL;
  _observers.push_back(observer);
  return S_OK;
}

HRESULT ZEOPolyOffsetOper2D::UnregisterObserver(ZEOPolyOffsetObserver2D* observer) {
  const auto found = std::find(_observers.begin(), _observers.end(), observer);
  if (found == _observers.end()) return E_FAIL;
  _observers.erase(found);
  return S_OK;
}

namespace {

using Outline = Planar::Outline;
using Outlines = std::vector<Outline>;

Outline GetOutline(const ZEOPolyLoop2D& loop) {
  Outline outline;
  const ZEOPolyHalfBar2D* half = loop.first;
  do {
    outline.push_back({half, half});
    half = half->next;
  } while (half != loop.first);
  return outline;
}

Outlines GetOutlines(const ZEOPolyPolygon2D& polygon) {
  Outlines all;
  ZEOPolyFaceIter2D faces(polygon, 1);
  while (const ZEOPolyFace2D* face = faces.Next()) {
    ZEOPolyFaceLoopIter2D loops(face);
    while (const ZEOPolyLoop2D* loop = loops.Next()) all.push_back(GetOutline(*loop));
  }
  return all;
}

std::vector<ZEOMathPoint2D> GetPlaces(const Outline& outline) {
  std::vector<ZEOMathPoint2D> places;
  for (const Planar::Stretch& stretch : outline) places.push_back(stretch.first->start->position);
  return places;
}

// Returns whether an outline disappears. An outer one does if it is moved inwards by more than half its width, together
// with everything inside. Its curve would intersect itself almost everywhere.
bool IsSwallowed(const Outline& outline, double distance, int outerSense) {
  const std::vector<ZEOMathPoint2D> places = GetPlaces(outline);
  ZEOMathBox2D box;
  for (const ZEOMathPoint2D& place : places) box.Add(place);
  const ZEOMathVector2D size = box.GetHigh() - box.GetLow();
  return std::min(size.GetX(), size.GetY()) < 2 * distance &&
         ZEOPolyPolygonTools2D::ArePointsTurningCCW(places.data(), static_cast<int>(places.size()),
                                                    ZEOPolyExactArithmetic(2)) == outerSense;
}

// Keeps the area around which the curves wind. The first pass only merges what rounding errors separate: merging more
// would move the many thin parts of the raw curves too far. Once the curves are at their final positions, the second
// pass merges what is closer than the resolution.
HRESULT Clean(ZEOPolyPolygon2D& polygon, const ZEOTolerance& tolerance, bool isLast) {
  std::vector<double> reaches = {tolerance.EpsgForLengthTest()};
  if (isLast) reaches.push_back(tolerance.GetResolution());
  for (const double reach : reaches) {
    ZEOPolyPolygonOverlayOptions2D options;
    options.SetOverlayingTolerance(reach);
    if (reach == reaches.front()) {
      const HRESULT result = ZEOPolyArrangement2D(options).RemoveCoveredBars(
          polygon, 2 * reach, ZEOPolyArrangement2D::Cover::Counterclockwise);
      if (result < 0) return result;
    }
    ZEOPolyBooleanOper2D boolean(options);
    boolean.Set(polygon, 0);
    if (const HRESULT result = boolean.Run(3); result < 0) return result;
  }
  return S_OK;
}

// ---- Slivers ----

// Returns whether a loop is a sliver. The bars of an arc lie inside it, so thin holes and pieces may be left between
// arcs. They are nowhere wider than the gap, and no longer than one bar.
bool IsSliver(const ZEOPolyLoop2D& loop, const Planar::OffsetStep& step) {
  const std::vector<ZEOMathPoint2D> places = GetPlaces(GetOutline(loop));
  double length = 0, twiceArea = 0;
  for (std::size_t i = 0; i < places.size(); ++i) {
    const ZEOMathPoint2D &from = places[i], &to = places[(i + 1) % places.size()];
    length += from.DistanceTo(to) / 2;
    twiceArea += (from - places[0]) ^ (to - places[0]);
  }
  return std::abs(twiceArea) < step.gap * length && length * length < 8 * std::abs(step.distance) * step.gap;
}

HRESULT RemoveBars(ZEOPolyPolygon2D& polygon, const std::vector<ZEOPolyBar2D*>& bars) {
  for (ZEOPolyBar2D* bar : bars) {
    ZEOPolyVertex2D* const ends[] = {bar->GetStart(), bar->GetEnd()};
    HRESULT result = polygon.RemoveBar(*bar);
    for (ZEOPolyVertex2D* end : ends) {
      if (result >= 0 && !end->first) result = polygon.RemoveVertex(*end);
    }
    if (result < 0) return result;
  }
  return S_OK;
}

HRESULT RemoveSlivers(ZEOPolyPolygon2D& polygon, const Planar::OffsetStep& step) {
  std::vector<ZEOPolyBar2D*> bars;
  const auto takeBars = [&bars](const ZEOPolyLoop2D& loop) {
    ZEOPolyLoopBarIter2D all(&loop);
    ZEOPolyVertex2D* start;
    while (ZEOPolyBar2D* bar = all.Next(start)) bars.push_back(bar);
  };
  for (ZEOPolyFace2D& face : polygon.GetFaces()) {
    ZEOPolyLoop2D* const outer = face.first;
    if (IsSliver(*outer, step)) {
      takeBars(*outer);
      polygon.DropFace(face);
      continue;
    }
    ZEOPolyLoop2D* hole = std::exchange(outer->next, nullptr);
    face.last = outer;
    while (hole) {
      ZEOPolyLoop2D* const next = std::exchange(hole->next, nullptr);
      if (IsSliver(*hole, step)) {
        takeBars(*hole);
        hole->removed = true;
      } else {
        face.Append(*hole);
      }
      hole = next;
    }
  }
  return RemoveBars(polygon, bars);
}

// ---- Steps ----

// Returns how far the outlines can be offset until there are more than a few crossings per vertex in the raw curve (the
// median of some samples). Around a rough outline, the curve of each vertex crosses those of all vertices within the
// distance. The inward bends count by their angle, since the curves of smooth outlines run side by side. With few bars
// there is no limit, however often their curves cross.
double FindStep(const Outlines& outlines, double outwards) {
  constexpr double NbCrossings = 2;
  constexpr std::size_t NbFewBars = 100;
  constexpr std::size_t NbSamples = 16;
  struct Bar {
    ZEOMathPoint2D start;
    ZEOMathVector2D way;
  };
  std::vector<Bar> bars;
  double bends = 0;
  for (const Outline& outline : outlines) {
    const std::vector<ZEOMathPoint2D> places = GetPlaces(outline);
    ZEOMathVector2D before = places.front() - places.back();
    for (std::size_t i = 0; i < places.size(); ++i) {
      const ZEOMathVector2D way = places[(i + 1) % places.size()] - places[i];
      bends += std::clamp(-outwards * before.GetAngleTo(way), 0.0, 1.0);
      bars.push_back({places[i], way});
      before = way;
    }
  }
  if (bends <= NbCrossings || bars.size() <= NbFewBars) return HUGE_VAL;

  const auto rank = static_cast<std::ptrdiff_t>(NbCrossings / bends * static_cast<double>(bars.size()));
  std::vector<double> squares(bars.size()), steps;
  for (std::size_t k = 0; k < NbSamples; ++k) {
    const ZEOMathPoint2D& place = bars[k * bars.size() / NbSamples].start;
    std::ranges::transform(bars, squares.begin(), [&place](const Bar& bar) {
      const ZEOMathVector2D toPlace = place - bar.start;
      const double length = bar.way.SquareNorm();
      const double share = length > 0 ? std::clamp(toPlace * bar.way / length, 0.0, 1.0) : 0;
      return (toPlace - share * bar.way).SquareNorm();
    });
    std::ranges::nth_element(squares, squares.begin() + rank);
    steps.push_back(std::sqrt(squares[rank]));
  }
  std::ranges::nth_element(steps, steps.begin() + NbSamples / 2);
  return steps[NbSamples / 2];
}

double GetMeanLength(const Outlines& outlines) {
  double length = 0;
  std::size_t nbBars = 0;
  for (const Outline& outline : outlines) {
    for (const auto [first, last] : outline) length += first->start->position.DistanceTo(last->GetEnd()->position);
    nbBars += outline.size();
  }
  return length / static_cast<double>(nbBars);
}

// Returns whether every bar moves along its normal.
bool MoveAlongNormals(const Outlines& outlines, ZEOPolyOffsetRule2D& rule) {
  const auto movesAside = [&rule](const Planar::Stretch& stretch) {
    double value = 0;
    rule.GetBarValue(stretch.first->bar, value);
    return value != 0;
  };
  return rule.HasNoBarValues() ||
         std::ranges::none_of(outlines, [&](auto& outline) { return std::ranges::any_of(outline, movesAside); });
}

// Returns how far all steps together may lead. Steps move bars along their normals. Where offsets vary along an
// outline, the correct direction is slightly different, and the steps must end before this makes a difference of more
// than the gap. Smaller changes of offsets are ignored. Returns 0 if an offset changes so fast that the circle around
// one position contains the circle around another.
double FindReachOfSteps(const Outlines& outlines, const Planar::OffsetStep& step, ZEOPolyOffsetRule2D& rule) {
  if (rule.IsOffsetConstant()) return HUGE_VAL;
  double steepest = 0;
  for (const Outline& outline : outlines) {
    const ZEOPolyVertex2D* last = nullptr;
    double offsetThere = 0;
    for (const Planar::Stretch& stretch : outline) {
      ZEOPolyVertex2D* const vertex = stretch.first->start;
      const double offset = step.GetOffset(*stretch.first, vertex, rule), change = std::abs(offset - offsetThere);
      if (last && change < 2 * step.gap) continue;
      if (last) steepest = std::max(steepest, change / vertex->position.DistanceTo(last->position));
      last = vertex;
      offsetThere = offset;
    }
  }
  if (steepest >= 1) return 0;
  return steepest > 0 ? 2 * step.gap / (steepest * steepest) : HUGE_VAL;
}

// Replaces bays that are much narrower than the remaining distance by a straight line across their mouth. The circles
// around both ends of the mouth reach farther than those around anything in the bay and, except for a small part of the
// gap, as far as those around the points of the mouth.
void BridgeBays(Outlines& outlines, const Planar::OffsetStep& step, double outwards, ZEOPolyOffsetRule2D& rule) {
  const auto isBay = [&](const Planar::Stretch& before, const Planar::Stretch& behind) {
    ZEOPolyVertex2D &start = *before.first->start, &middle = *behind.first->start, &end = *behind.last->GetEnd();
    const ZEOMathVector2D mouth = end.position - start.position, in = middle.position - start.position;
    const double turn = in ^ mouth, square = mouth.SquareNorm();
    if (outwards * turn >= 0 || 2 * square > step.gap * std::abs(step.distance)) return false;
    if (rule.IsJoint(before.last->bar, behind.first->bar)) return false;
    // The position of sharp corners depends on the directions of their bars.
    if (!rule.ApplyRoundOffset(&start) || !rule.ApplyRoundOffset(&end)) return false;
    if (rule.IsOffsetConstant()) return true;
    const auto getOffset = [&](const ZEOPolyHalfBar2D* bar, ZEOPolyVertex2D& vertex) {
      return std::abs(step.GetOffset(*bar, &vertex, rule));
    };
    const double first = getOffset(before.first, start), last = getOffset(behind.last, end);
    const double offset = std::max(getOffset(before.last, middle), getOffset(behind.first, middle));
    const double reach = std::lerp(first, last, std::clamp(in * mouth / square, 0.0, 1.0));
    return 2 * square <= step.gap * std::min(first, last) && offset < reach + std::abs(turn) / std::sqrt(square);
  };
  for (Outline& outline : outlines) {
    Outline kept;
    for (Planar::Stretch stretch : outline) {
      for (; !kept.empty() && isBay(kept.back(), stretch); kept.pop_back()) stretch.first = kept.back().first;
      kept.push_back(stretch);
    }
    outline = std::move(kept);
  }
}

}  // namespace

// A rough outline is offset in several steps: together they lead as far as a single one, and each leaves fewer vertices
// for the next. If the spikes of the outline are much longer than such a step, their curves still cross often; then a
// longer step is built from pieces.
HRESULT ZEOPolyOffsetOper2D::Run(double distance, ZEOPolyOffsetRule2D& rule, ZEOPolyPolygon2D*& offset) {
  offset = nullptr;
  const double outwards = (_polygon.GetOrientationMark() == 1) == (distance > 0) ? 1 : -1;
  Outlines outlines = GetOutlines(_polygon);
  Planar::OffsetStep step{distance, rule.GetGap()};
  std::unique_ptr<ZEOPolyPolygon2D> moved;  // result of the previous step, to which the outlines refer
  const double least = 4 * _tolerance.GetResolution();
  double reach = 0;
  while (3 * FindStep(outlines, outwards) < std::abs(step.distance) && MoveAlongNormals(outlines, rule)) {
    if (!moved) reach = FindReachOfSteps(outlines, step, rule);
    if (reach - step.done < least) break;
    BridgeBays(outlines, step, outwards, rule);
    double length = std::min(std::max({FindStep(outlines, outwards), step.done / 2, least}), reach - step.done);
    if (3 * length >= std::abs(step.distance)) break;
    const bool isInPieces = rule.IsOffsetConstant() && GetMeanLength(outlines) > 8 * length;
    if (isInPieces) length = std::abs(step.distance) / 3;
    const Planar::OffsetStep part{std::copysign(length, distance), std::min(length / 10, rule.GetGap() / 8), step.done,
                                  false, isInPieces};
    const HRESULT result = Move(outlines, part, rule, offset);
    if (result < 0) return result;
    outlines = GetOutlines(*offset);
    moved.reset(std::exchange(offset, nullptr));
    step.distance -= part.distance;
    step.done += length;
  }
  return Move(outlines, step, rule, offset);
}

HRESULT ZEOPolyOffsetOper2D::Move(std::vector<Planar::Outline>& outlines, const Planar::OffsetStep& step,
                                  ZEOPolyOffsetRule2D& rule, ZEOPolyPolygon2D*& offset) const {
  offset = new ZEOPolyPolygon2D;
  const int mark = _polygon.GetOrientationMark();
  const bool isMirrored = mark != 1;
  if (step.distance < 0 && rule.IsOffsetConstant() && rule.HasNoBarValues()) {
    std::erase_if(outlines, [&](auto& one) { return IsSwallowed(one, -step.distance, isMirrored ? -1 : 1); });
  }
  HRESULT result = Planar::OffsetCurve(step, _tolerance, rule, _observers, *offset).AddOutlines(outlines, isMirrored);
  if (result < 0) return result;

  for (ZEOPolyOffsetObserver2D* observer : _observers) offset->RegisterObserver(observer);
  result = Clean(*offset, _tolerance, step.isLast);
  if (result >= 0 && step.isLast) result = RemoveSlivers(*offset, step);
  for (ZEOPolyOffsetObserver2D* observer : _observers) offset->UnregisterObserver(observer);
  if (result < 0) return result;

  if (isMirrored) {
    for (ZEOPolyVertex2D& vertex : offset->GetVertices()) vertex.position = Planar::Mirrored(vertex.position);
  }
  offset->SetOrientationMark(mark);
  return S_OK;
}
