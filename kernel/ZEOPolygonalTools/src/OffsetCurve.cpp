#include "OffsetCurve.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "ZEOMathematics/ZEOMathConstants.h"
#include "ZEOPolygonalTools/ZEOPolyBooleanOper2D.h"

namespace Planar {

namespace {

ZEOMathVector2D Turned(const ZEOMathVector2D& vector, double angle) { return ZEOMath2x2Matrix(angle) * vector; }

}  // namespace

template <class... Arguments>
HRESULT OffsetCurve::Notify(HRESULT (ZEOPolyOffsetObserver2D::*event)(Arguments...), Arguments... arguments) const {
  for (ZEOPolyOffsetObserver2D* observer : _observers) {
    if (const HRESULT result = (observer->*event)(arguments...); result < 0) return result;
  }
  return S_OK;
}

HRESULT OffsetCurve::AddOutlines(const std::vector<Outline>& outlines, bool isMirrored) {
  for (const Outline& outline : outlines) {
    ReadSides(outline, isMirrored);
    _returnsToSource = _step.isInPieces || MustReturnToSource();
    const HRESULT result = _step.isInPieces || CrossesItselfOften() ? AddPieces() : AddOutline();
    if (result < 0) return result;
  }
  return S_OK;
}

HRESULT OffsetCurve::AddOutline() {
  std::vector<Ends> corners;
  const HRESULT result = AddCorners(0, _sides.size(), corners);
  if (result < 0) return result;
  corners.push_back(corners.front());
  return AddMovedBars(0, corners);
}

HRESULT OffsetCurve::AddCorners(std::size_t first, std::size_t end, std::vector<Ends>& corners) {
  const std::size_t count = _sides.size();
  corners.reserve(end - first + 1);
  Corner corner;
  for (std::size_t i = first; i < end; ++i) {
    const Side &before = _sides[(i + count - 1) % count], &side = _sides[i % count];
    ShapeCorner(before, side, corner);
    AddElements(corner);
    const HRESULT result =
        corner.kind == Corner::Inner ? ReportInnerCorner(side, corner) : ReportOuterCorner(before, side, corner);
    if (result < 0) return result;
    corners.emplace_back(corner.vertices.front(), corner.vertices.back());
  }
  return S_OK;
}

HRESULT OffsetCurve::AddMovedBars(std::size_t first, const std::vector<Ends>& corners) {
  for (std::size_t k = 0; k + 1 < corners.size(); ++k) {
    ZEOPolyBar2D* bar;
    _target->AddBar(corners[k].second, corners[k + 1].first, bar);
    const HRESULT result = Notify(&ZEOPolyOffsetObserver2D::ReactToAddBarFromBar, _sides[first + k].bar, bar);
    if (result < 0) return result;
  }
  return S_OK;
}

// ---- Pieces ----

HRESULT OffsetCurve::AddPieces() {
  ZEOPolyPolygon2D area, &result = *_target;
  HRESULT code = Unite(0, _sides.size(), area);
  _target = &result;
  Ends ends;
  if (code >= 0) code = AddSource(0, _sides.size(), 1, ends);
  return code >= 0 ? AddCopy(area) : code;
}

// Computes the area that the sides sweep over. With a negative distance, its winding numbers are negative.
HRESULT OffsetCurve::Unite(std::size_t first, std::size_t end, ZEOPolyPolygon2D& area) {
  constexpr std::size_t NbFewSides = 16;
  HRESULT result = S_OK;
  if (end - first <= NbFewSides) {
    _target = &area;
    result = AddPiece(first, end);
  } else {
    // Don't split at a sharp corner: moved bars that meet far beyond it would count.
    std::size_t middle = (first + end) / 2;
    unsigned char isSmooth = 0;
    if (_rule.ApplySharpOffset(_sides[middle].vertex, isSmooth) && !isSmooth) ++middle;
    ZEOPolyPolygon2D other;
    result = Unite(first, middle, area);
    if (result >= 0) result = Unite(middle, end, other);
    _target = &area;
    if (result >= 0) result = AddCopy(other);
  }
  if (result < 0) return result;
  for (ZEOPolyOffsetObserver2D* observer : _observers) area.RegisterObserver(observer);
  ZEOPolyPolygonOverlayOptions2D options;
  options.SetOverlayingTolerance(_tolerance.EpsgForLengthTest());
  ZEOPolyBooleanOper2D boolean(options);
  boolean.Set(area, 0);
  boolean.SetOrientation(0, _distance < 0 ? -1 : 1);
  result = boolean.Run(3);
  for (ZEOPolyOffsetObserver2D* observer : _observers) area.UnregisterObserver(observer);
  return result;
}

// Adds the moved bars with the corners at both ends, and closes the curve along the source.
HRESULT OffsetCurve::AddPiece(std::size_t first, std::size_t end) {
  std::vector<Ends> corners;
  Ends source;
  HRESULT result = AddCorners(first, end + 1, corners);
  if (result >= 0) result = AddMovedBars(first, corners);
  if (result >= 0) result = AddSource(first, end, -1, source);
  if (result < 0) return result;
  ZEOPolyBar2D *there, *back;
  _target->AddBar(source.first, corners.front().first, there);
  _target->AddBar(corners.back().second, source.second, back);
  result = Notify(&ZEOPolyOffsetObserver2D::ReactToAddBarFromVertex, _sides[first].vertex, there);
  if (result < 0) return result;
  return Notify(&ZEOPolyOffsetObserver2D::ReactToAddBarFromVertex, _sides[end % _sides.size()].vertex, back);
}

HRESULT OffsetCurve::AddSource(std::size_t first, std::size_t end, int weight, Ends& ends) {
  for (std::size_t i = first; i <= end; ++i) {
    const Side& side = _sides[i % _sides.size()];
    ZEOPolyVertex2D* vertex;
    _target->AddVertex(side.place, vertex);
    HRESULT result = Notify(&ZEOPolyOffsetObserver2D::ReactToAddVertexFromVertex, side.vertex, vertex);
    if (i > first && result >= 0) {
      ZEOPolyBar2D* bar;
      _target->AddBar(ends.second, vertex, bar);
      bar->weight = weight;
      result = Notify(&ZEOPolyOffsetObserver2D::ReactToAddBarFromBar, _sides[i - 1].bar, bar);
    }
    if (result < 0) return result;
    if (i == first) ends.first = vertex;
    ends.second = vertex;
  }
  return S_OK;
}

HRESULT OffsetCurve::AddCopy(ZEOPolyPolygon2D& area) {
  std::vector<ZEOPolyVertex2D*> copies(area.GetVertices().GetNbRanks());
  for (ZEOPolyVertex2D& vertex : area.GetVertices()) {
    _target->AddVertex(vertex.position, copies[vertex.rank]);
    const HRESULT result = Notify(&ZEOPolyOffsetObserver2D::ReactToAddVertexFromVertex, &vertex, copies[vertex.rank]);
    if (result < 0) return result;
  }
  for (ZEOPolyBar2D& bar : area.GetBars()) {
    ZEOPolyBar2D* copy;
    _target->AddBar(copies[bar.GetStart()->rank], copies[bar.GetEnd()->rank], copy);
    copy->weight = bar.weight;
    const HRESULT result = Notify(&ZEOPolyOffsetObserver2D::ReactToAddBarFromBar, &bar, copy);
    if (result < 0) return result;
  }
  return S_OK;
}

// ---- Moving the bars ----

void OffsetCurve::ReadSides(const Outline& outline, bool isMirrored) {
  _sides.clear();
  _sides.reserve(outline.size());
  const ZEOPolyHalfBar2D* before = outline.back().last;
  for (const auto [half, last] : outline) {
    Side side{};
    side.bar = half->bar;
    side.vertex = half->start;
    side.place = isMirrored ? Mirrored(half->start->position) : half->start->position;
    side.offset = _step.GetOffset(*half, half->start, _rule);
    if (_step.done > 0) {
      // Where bars with different offsets met, a bar without length leads from one offset to the other.
      const double offsetBefore = _step.GetOffset(*before, half->start, _rule);
      if (std::abs(offsetBefore - side.offset) > _tolerance.GetResolution()) {
        _sides.push_back(side);
        _sides.back().bar = before->bar;
        _sides.back().offset = offsetBefore;
      }
    }
    _sides.push_back(side);
    before = last;
  }

  const int count = static_cast<int>(_sides.size());
  for (int i = 0; i < count; ++i) {
    const ZEOMathVector2D way = _sides[(i + 1) % count].place - _sides[i].place;
    const double length = way.Norm();
    const bool hasLength = length > _tolerance.EpsilonForLengthTest();
    _sides[i].length = hasLength ? length : 0;
    if (hasLength) _sides[i].way = way / length;
  }
  for (int i = 0; i < count; ++i) {
    if (_sides[i].length == 0) _sides[i].way = FindWay(i);
  }
  for (int i = 0; i < count; ++i) MoveSide(_sides[i], _sides[(i + 1) % count], isMirrored);
}

// Returns the direction of a bar without length: that of the previous bar, or of the next one if the offset decreases.
// Thus the curve turns around the larger offset.
ZEOMathVector2D OffsetCurve::FindWay(int i) const {
  const int count = static_cast<int>(_sides.size());
  const bool isShrinking = std::abs(_sides[(i + 1) % count].offset) < std::abs(_sides[i].offset);
  const int step = isShrinking ? 1 : count - 1;
  for (int k = (i + step) % count; k != i; k = (k + step) % count) {
    if (_sides[k].length > 0) return _sides[k].way;
  }
  return {1, 0};
}

// If bars have no values, the moved bar is the common tangent of the circles around its ends, whose radii are the
// offsets. If one circle contains the other, both ends move along the bar.
void OffsetCurve::MoveSide(Side& side, const Side& next, bool isMirrored) {
  if (_rule.HasNoBarValues() || _step.UsesTangents()) {
    const double difference = side.offset - next.offset;
    if (difference == 0) {
      side.tilt = 0;
    } else {
      side.tilt = std::abs(difference) < side.length ? std::asin(difference / side.length)
                                                     : std::copysign(ZEOPIBY2, difference);
    }
  } else {
    double value = 0;
    _rule.GetBarValue(side.bar, value);
    side.tilt = isMirrored ? -value : value;
  }
  side.move = Turned(-side.way.GetLeftNormal(), side.tilt);
  side.from = side.place + side.offset * side.move;
  side.to = next.place + next.offset * side.move;
}

// Returns whether the curve has to return to the source vertex at inner corners. If the whole loop has one offset,
// moved bars can also be connected directly. The winding number of a position then counts the parts of the source
// within the offset distance, minus the loops that lie there completely, which would wrongly leave a hole. Therefore a
// loop has to return if it fits into a circle of that radius; when moved inwards, already if it is narrower than the
// circle. So does a loop that doesn't turn exactly once, since it intersects itself.
bool OffsetCurve::MustReturnToSource() const {
  ZEOMathBox2D box;
  double turn = 0;
  const Side* before = &_sides.back();
  for (const Side& side : _sides) {
    if (side.tilt != 0 || side.offset != before->offset) return true;
    turn += GetTurn(*before, side);
    box.Add(side.place);
    before = &side;
  }
  const double outwards = std::copysign(1.0, before->offset) * turn;
  if (std::abs(std::abs(outwards) - 2 * ZEOPI) > 1) return true;
  const ZEOMathVector2D size = box.GetHigh() - box.GetLow();
  const double reached = outwards < 0 ? std::min(size.GetX(), size.GetY()) : std::max(size.GetX(), size.GetY());
  return reached < 2 * std::abs(before->offset);
}

// Returns whether the lines back to the source cross each other more often than there are bars, estimated from some of
// them.
bool OffsetCurve::CrossesItselfOften() const {
  constexpr std::size_t NbSamples = 100;
  if (!_returnsToSource || !_step.isLast) return false;
  std::vector<const Side*> ways;
  const Side* before = &_sides.back();
  for (const Side& side : _sides) {
    if (_distance * GetTurn(*before, side) < 0) ways.push_back(&side);
    before = &side;
  }
  if (ways.size() <= NbSamples) return false;
  const auto areApart = [](const Side& side, const Side& other) {
    const ZEOMathVector2D along = side.from - side.place, toOther = other.place - side.place;
    return (along ^ toOther) * (along ^ (toOther + 1.1 * (other.from - other.place))) >= 0;
  };
  std::size_t nbCrossings = 0;
  for (std::size_t k = 0; k < NbSamples; ++k) {
    const Side& sample = *ways[k * ways.size() / NbSamples];
    nbCrossings +=
        std::ranges::count_if(ways, [&](auto* side) { return !areApart(sample, *side) && !areApart(*side, sample); });
  }
  return nbCrossings * ways.size() > NbSamples * _sides.size();
}

// ---- Corners ----

// Returns the angle by which the curve turns around the vertex, counter-clockwise, up to a full turn. If the loop
// returns along the same line, this is a turn on the outside.
double OffsetCurve::GetTurn(const Side& before, const Side& side) const {
  double turn = before.way.GetAngleTo(side.way);
  if (std::abs(turn) > ZEOPI - _tolerance.EpsgForAngleTest()) turn = std::copysign(ZEOPI, _distance);
  return turn + side.tilt - before.tilt;
}

std::vector<ZEOMathPoint2D> OffsetCurve::GetArc(const Side& before, const Side& side, double turn) const {
  const double radius = std::abs(side.offset), gap = std::max(_step.gap, _tolerance.EpsgForLengthTest());
  const double step = gap < radius ? 2 * std::acos(1 - gap / radius) : ZEOPI;
  int nbBars = std::max(static_cast<int>(std::ceil(std::abs(turn) / step)), 1);
  if (_rule.AuthorizeEvenNumberOfBars(side.vertex)) nbBars += nbBars % 2;
  std::vector<ZEOMathPoint2D> arc(1, before.to);
  for (int k = 1; k < nbBars; ++k) arc.push_back(side.place + side.offset * Turned(before.move, k * turn / nbBars));
  arc.push_back(side.from);
  return arc;
}

// Approximates an arc in all steps except the last. The bars touch the arc from outside, and the first and the last are
// collinear with the moved bars. So nothing that comes from the other side of a thin wire sticks out.
std::vector<ZEOMathPoint2D> OffsetCurve::GetArcFromOutside(const Side& before, const Side& side, double turn) const {
  const double radius = std::abs(side.offset);
  int nbVertices =
      std::max(static_cast<int>(std::ceil(std::abs(turn) / (2 * std::acos(radius / (radius + _step.gap))))), 1);
  const bool isJoint = _rule.IsJoint(before.bar, side.bar);
  if (isJoint) nbVertices += 1 - nbVertices % 2;
  const double half = turn / (2 * nbVertices);
  std::vector<ZEOMathPoint2D> arc;
  if (isJoint) arc.push_back(before.to);
  for (int k = 0; k < nbVertices; ++k) {
    arc.push_back(side.place + side.offset / std::cos(half) * Turned(before.move, (2 * k + 1) * half));
  }
  if (isJoint) arc.push_back(side.from);
  return arc;
}

// Returns the intersection of the moved bars, if at least half of each bar remains, and if it isn't far away because
// they are almost parallel. Otherwise returns the point on the bisector: also beside a bar without length, at a smooth
// corner, and if bars have no values.
ZEOMathPoint2D OffsetCurve::GetSharpCorner(const Side& before, const Side& side, bool isSmooth) const {
  const ZEOMathVector2D onBisector = side.offset / (1 + before.move * side.move) * (before.move + side.move);
  if (!isSmooth && !_rule.HasNoBarValues() && before.length > 0 && side.length > 0) {
    const ZEOMathVector2D way = before.to - before.from, wayOfSide = side.to - side.from;
    double along, alongSide;
    const int nbPlaces = ZEOMathLine2D(before.to, way)
                             .Intersect({side.from, wayOfSide}, along, alongSide, _tolerance.LargeEpsgForAngleTest());
    if (nbPlaces == 1 && along >= -0.5 && alongSide <= 0.5) {
      const ZEOMathPoint2D place = before.to + along * way;
      if (place.DistanceTo(side.place) <= 2 * onBisector.Norm()) return place;
    }
  }
  return side.place + onBisector;
}

// Moved bars end at their intersection if they are long enough, or if the corner is so flat that it makes no
// difference. Otherwise the curve returns to the vertex, since a direct connection could run back along the curve. In
// bends of many short bars it doesn't return, as all these lines would cross each other.
std::vector<ZEOMathPoint2D> OffsetCurve::GetInnerCorner(const Side& before, const Side& side, double turn) const {
  const double overlap = std::abs(side.offset * std::tan(turn / 2));
  const bool isFlat = overlap * std::abs(turn) < _tolerance.GetResolution() / 4;
  const bool areTooShort = !isFlat && 2 * overlap > std::min(before.length, side.length);
  if (_returnsToSource || (areTooShort && std::abs(turn) > 0.1)) return {before.to, side.place, side.from};
  if (areTooShort) return {before.to, side.from};
  return {side.place + side.offset / (1 + before.move * side.move) * (before.move + side.move)};
}

// Returns whether the vertex lies on an arc of an earlier step. It remains a single vertex then, as long as this moves
// the arc by no more than the gap.
bool OffsetCurve::IsOnArc(const Side& before, const Side& side, double turn) const {
  const double radius = std::abs(side.offset);
  return _step.done > 0 && _step.isLast && radius < (radius + _step.gap) * std::cos(turn / 2) &&
         !_rule.IsJoint(before.bar, side.bar);
}

void OffsetCurve::ShapeCorner(const Side& before, const Side& side, Corner& corner) const {
  const double turn = GetTurn(before, side), outwards = _distance < 0 ? -turn : turn;
  if (outwards < -1e-9) {
    corner.kind = Corner::Inner;
    corner.places = GetInnerCorner(before, side, turn);
  } else if (std::abs(turn * side.offset) < _tolerance.GetResolution()) {
    corner.kind = Corner::Sharp;
    corner.places = {side.place + side.offset * Turned(before.move, turn / 2)};
  } else if (IsOnArc(before, side, turn)) {
    corner.kind = Corner::Sharp;
    corner.places = {side.place + side.offset / std::cos(turn / 2) * Turned(before.move, turn / 2)};
  } else {
    // A vertex that isn't a true corner but turns sharply nevertheless belongs to a rough outline; there, the point on
    // the bisector would be far away. The limit is slightly above a right angle, to allow for rounding errors.
    constexpr double MostSmoothTurn = ZEOPIBY2 + 0.1;
    unsigned char isSmooth = 0;
    const bool isSharp = _rule.ApplySharpOffset(side.vertex, isSmooth);
    const double mostSharpTurn = isSmooth ? MostSmoothTurn : ZEOPI - _tolerance.LargeEpsgForAngleTest();
    if (isSharp && outwards <= mostSharpTurn) {
      corner.kind = Corner::Sharp;
      corner.places = {GetSharpCorner(before, side, isSmooth)};
      // A bar without length leads from one offset to another, straight towards the vertex.
      if (before.length == 0 && before.offset != side.offset) corner.places.insert(corner.places.begin(), before.to);
      if (side.length == 0) corner.places.push_back(side.from);
    } else {
      corner.kind = Corner::Round;
      corner.places = _step.isLast ? GetArc(before, side, turn) : GetArcFromOutside(before, side, turn);
    }
  }
}

void OffsetCurve::AddElements(Corner& corner) {
  corner.vertices.clear();
  corner.bars.clear();
  for (const ZEOMathPoint2D& place : corner.places) {
    ZEOPolyVertex2D* vertex;
    _target->AddVertex(place, vertex);
    if (!corner.vertices.empty()) _target->AddBar(corner.vertices.back(), vertex, corner.bars.emplace_back());
    corner.vertices.push_back(vertex);
  }
}

HRESULT OffsetCurve::ReportInnerCorner(const Side& side, const Corner& corner) const {
  for (ZEOPolyVertex2D* vertex : corner.vertices) {
    const HRESULT result = Notify(&ZEOPolyOffsetObserver2D::ReactToAddVertexFromVertex, side.vertex, vertex);
    if (result < 0) return result;
  }
  for (ZEOPolyBar2D* bar : corner.bars) {
    const HRESULT result = Notify(&ZEOPolyOffsetObserver2D::ReactToAddBarFromVertex, side.vertex, bar);
    if (result < 0) return result;
  }
  return S_OK;
}

HRESULT OffsetCurve::ReportOuterCorner(const Side& before, const Side& side, const Corner& corner) const {
  ZEORawCollPV cells = {corner.vertices.front()};
  for (std::size_t k = 0; k < corner.bars.size(); ++k) {
    cells.Append(corner.bars[k]);
    cells.Append(corner.vertices[k + 1]);
  }
  unsigned char flag = 0;
  const HRESULT result = Notify<ZEOPolyVertex2D*, ZEOPolyBar2D*, ZEOPolyBar2D*, const ZEORawCollPV&, unsigned char*>(
      &ZEOPolyOffsetObserver2D::ReactToCornerOffset, side.vertex, before.bar, side.bar, cells, &flag);
  if (result < 0 || corner.kind != Corner::Round) return result;
  return Notify(&ZEOPolyOffsetObserver2D::ReactToRoundOffsetVertex, side.vertex);
}

}  // namespace Planar
