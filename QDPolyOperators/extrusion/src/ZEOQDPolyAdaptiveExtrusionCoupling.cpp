/*
 * Pairs vertices of two edge chains and cuts the chains there, which leaves the result as rank
 * pairs in _Cuts. Given couples go straight to Cut. Otherwise the chains are first cut at their
 * corners, then a March walks both profiles in parallel and collects couples, some with new
 * vertices that Cut has yet to insert. Cut turns vertices into ranks, so it has to run after the
 * chains have their final vertices. Extrapolate comes last, because it appends edges to one chain
 * and rewrites the end of _Cuts.
 */
#include "ZEOQDPolyAdaptiveExtrusionCoupling.h"

#include <algorithm>
#include <cmath>
#include <tuple>

#include "QDPolyBodyServices/ZEOQDPolyCutterSide.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOMathematics/ZEOMathConstants.h"
#include "ZEOMathematics/ZEOMathTransformation.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOTopologicalObjects/ZEOCloneManager.h"
#include "framework/ZEOQDPolyDump.h"

using Coupling = ZEOQDPolyAdaptiveExtrusionCoupling;
using Chain = ZEOQDPolyEdgeChain;
using Profile = ZEOQDPolyAdaptiveExtrusionProfile;
using Couples = std::array<ZEOListPtrZEOVertex, 2>;

// ---------------------------------------------------------------------------------------------------------------------
// Couples that are given

HRESULT Coupling::CoupleExplicitly(const Chains& chains, const Couples& couples) {
  _Chains = chains;
  return Cut(couples);
}

// Sorts the couples along the first profile. From couple to couple, neither rank may decrease, and one has to increase.
HRESULT Coupling::Cut(const Couples& couples) {
  // Cutting replaces the vertices by those of the new chain, so it works on a copy. ReportIgnored
  // still needs the input vertices to name them.
  Couples images = couples;
  for (const int side : {0, 1}) {
    if (couples[side].Size() > 0 &&
        ZEOQDPolyCutChain(_ToolKit, _Factory, _Chains[side], images[side], _Journal, _Made) < 0) {
      return E_FAIL;
    }
  }
  // The profiles have to be built after both cuts, because ranks count the edges of the final
  // chains. Without `onlyCorners`, the rank of a place is also its rank in the chain.
  const Profile profiles[] = {{_Chains[0], _Direction}, {_Chains[1], _Direction}};
  std::vector<std::pair<Ranks, int>> found;
  // Both lists must have the same length, as the first one's size also bounds the access to the
  // second.
  const int count = couples[0].Size();
  for (int k = 1; k <= count; ++k) {
    found.push_back({{profiles[0].Locate(images[0][k]), profiles[1].Locate(images[1][k])}, k});
  }
  // Pairs are ordered by the first rank, then by the second. Ranks (2, 1) and (1, 3) become (1,
  // 3), (2, 1), and the latter is dropped because 1 < 3. A rank of -1, for a vertex off its
  // profile, is below the initial 0 and is dropped by the same test.
  std::ranges::sort(found);
  const Ranks last{profiles[0].GetLast(), profiles[1].GetLast()};
  // The starts are coupled from the outset, so a given couple of both starts is neither added
  // again nor reported.
  _Cuts = {{0, 0}};
  for (const auto& [ranks, couple] : found) {
    const Ranks& before = _Cuts.back();
    if (ranks[0] < before[0] || ranks[1] < before[1] || (ranks == before && ranks != Ranks{0, 0})) {
      ReportIgnored(couple, count, couples, ranks, before);
    } else if (ranks != before) {
      _Cuts.push_back(ranks);
    }
  }
  // This has to be read before the ends are appended. Afterwards the last entry is the pair of
  // ends in either case, and callers couldn't tell whether it was given.
  _ReachesEnds = _Cuts.back() == last;
  if (!_ReachesEnds) _Cuts.push_back(last);
  _StartOfExtension = last;
  return S_OK;
}

void Coupling::ReportIgnored(int couple, int nbCouples, const Couples& couples, const Ranks& ranks,
                             const Ranks& before) const {
  ZEOKVXOutput& out = ZEOKVXOutput::GetOut();
  out << "\n Unexpected couple of vertices to ignore in ZEOQDPolyAdaptiveExtrusionCoupling\n couple number " << couple
      << " among a list of " << nbCouples << " couples defining en explicit coupling\n";
  // A negative rank is tested first, since it would also count as lying before the previous
  // couple. Equal ranks concern the couple as a whole, so that message appears on the second side
  // only.
  for (const int side : {0, 1}) {
    out << (side == 0 ? "Input start " : "Input end ") << ZEOQDPolyNameAndTag{couples[side][couple]}
        << (ranks[side] < 0 ? " not lying on profile : outside coupling situation"
            : ranks[side] < before[side]
                ? " badly located before the previous couple on profile : coupling crossing situation"
            : ranks == before && side == 1
                ? " strictly equivalent to the previous coupling : redondant coupling situation"
                : "")
        << "\n";
  }
}

// ---------------------------------------------------------------------------------------------------------------------
// Couples that are found

// Passes both profiles at the same time, segment by segment, and couples their corners. If a profile is ahead, it is
// cut where it is as far as the corner of the other one.
class Coupling::March {
 public:
  // The walkers keep references to the profiles, which therefore have to outlive the march.
  March(const Profile& start, const Profile& end, const ZEOQDPolyExpertToolKit& kit, double resolution,
        ZEOQDPolyWorkingObjects& made)
      : _Walkers{Walker(start), Walker(end)}, _ToolKit(kit), _Resolution(resolution), _Made(made) {}

  // Also returns whether a profile may be extended at the end.
  HRESULT Run(const std::array<bool, 2>& extrapolates, bool& isExtrapolated);
  const Couples& GetCouples() const { return _Couples; }

 private:
  struct Walker {
    explicit Walker(const Profile& walked)
        : profile(walked), current(walked.GetPlace(0).vertex), coupled(walked.GetPlace(0).position) {}

    const Profile& profile;
    int next = 1;                   // at the end of the current segment
    ZEOVertex* current;             // where this segment begins
    ZEOMathPoint coupled;           // last coupled position
    // Height and length are the base from which PassAlike measures progress. They stay behind when
    // a smooth vertex is passed, so the next comparison covers the whole stretch since then.
    double height = 0, length = 0;  // at that position

    bool IsAtEnd() const { return current == GetNext().vertex; }
    bool IsOnLast() const { return next == profile.GetLast(); }
    const Profile::Place& GetNext() const { return profile.GetPlace(next); }
    const Profile::Place& GetEnd() const { return profile.GetPlace(profile.GetLast()); }
    Profile::Sense GetSense() const { return profile.GetPlace(next - 1).next; }
    // Moves on to the next vertex. If `keepsCoupled` is set, it doesn't count as coupled.
    void Advance(bool keepsCoupled = false) {
      if (!keepsCoupled) {
        height = GetNext().height;
        length = GetNext().length;
      }
      current = GetNext().vertex;
      // On the last segment `next` stays, so `current` equals its vertex and IsAtEnd becomes true,
      // while GetNext and GetSense still have a valid place to read.
      if (!IsOnLast()) ++next;
    }
  };

  void Couple(ZEOVertex* start, ZEOVertex* end) {
    // Both lists grow together, so one index names one couple, as Cut expects. Only the positions
    // are updated here; Advance and CutSegment take care of height and length.
    _Couples[0].Append(start);
    _Couples[1].Append(end);
    start->GetPoint(_Walkers[0].coupled);
    end->GetPoint(_Walkers[1].coupled);
  }
  bool AreCrossed() const;
  void PassPerpendicular();
  void FinishOther(int exhausted, bool isExtrapolated);
  void PassOpposite(const std::array<int, 2>& signs);
  HRESULT PassAlike(bool isRelative);
  HRESULT CutSegment(int side, double share, ZEOVertex*& vertex);

  std::array<Walker, 2> _Walkers;
  const ZEOQDPolyExpertToolKit& _ToolKit;
  const double _Resolution;
  ZEOQDPolyWorkingObjects& _Made;
  Couples _Couples;
};

HRESULT Coupling::March::Run(const std::array<bool, 2>& extrapolates, bool& isExtrapolated) {
  auto& [start, end] = _Walkers;
  const double heights[] = {start.GetEnd().height, end.GetEnd().height};
  // `coupled` still holds the first vertex of each profile here, so these are the distances from
  // start to end.
  const double chords[] = {start.GetEnd().position.DistanceTo(start.coupled),
                           end.GetEnd().position.DistanceTo(end.coupled)};
  if (std::min(chords[0], chords[1]) < _Resolution) return E_FAIL;
  const auto getSign = [&](double height) { return height < -_Resolution ? -1 : height > _Resolution ? 1 : 0; };
  const std::array<int, 2> signs{getSign(heights[0]), getSign(heights[1])};

  // If one profile is shorter by a fifth, only its option counts.
  isExtrapolated = extrapolates[0] && extrapolates[1];
  // The sign makes both values positive, or about zero for a flat profile. With 10 and 7, 0.8 * 10
  // > 7 makes the second one lower; with 10 and 9 neither is. If the tests name both profiles as
  // shorter, the option of the first one wins, since it is assigned last.
  const double ups[] = {signs[0] * heights[0], signs[1] * heights[1]};
  const bool isEndLower = 0.8 * ups[0] > ups[1], isEndShorter = 0.8 * chords[0] > chords[1];
  const bool isStartLower = 0.8 * ups[1] > ups[0], isStartShorter = 0.8 * chords[1] > chords[0];
  if (isEndLower || isEndShorter) isExtrapolated = extrapolates[1];
  if (isStartLower || isStartShorter) isExtrapolated = extrapolates[0];
  // Relative progress makes both profiles reach their ends together. Absolute progress lets the
  // shorter one run out early, which is what CoupleImplicitly looks for before it extends a
  // profile. AreCrossed must be called before the walk, because it takes the starts from
  // `coupled`.
  const bool isRelative = (signs[0] * signs[1] == 1 && !isEndLower && !isStartLower) ||
                          (!isEndShorter && !isStartShorter) || !isExtrapolated || AreCrossed();

  // Each turn advances at least one walker or leaves the loop, so the march ends.
  while (!start.IsAtEnd() || !end.IsAtEnd()) {
    PassPerpendicular();
    if (start.IsAtEnd() || end.IsAtEnd()) {
      FinishOther(end.IsAtEnd() ? 1 : 0, isExtrapolated);
      break;
    }
    const int product = start.GetSense() * end.GetSense();
    if (product < 0) {
      PassOpposite(signs);
    } else if (product == 0) {
      // A perpendicular segment can only be left here if it is the last one of its profile.
      // PassPerpendicular has already coupled its far vertex, so nothing is coupled now.
      start.Advance();
      end.Advance();
    } else if (PassAlike(isRelative) < 0) {
      return E_FAIL;
    }
  }
  return S_OK;
}

// Returns whether the quadrilateral between the ends of both profiles is twisted.
bool Coupling::March::AreCrossed() const {
  const auto& [start, end] = _Walkers;
  // The corners go around: start of the second profile, start of the first, end of the first, end
  // of the second. In a flat convex quadrilateral all normals agree and the products are 1. For
  // the corners (0,0), (1,0), (0,1), (1,1) two sides cross, normals 0 and 2 are opposite, and
  // their product is -1.
  const ZEOMathPoint corners[] = {end.coupled, start.coupled, start.GetEnd().position, end.GetEnd().position};
  ZEOMathVector sides[4], normals[4];
  for (int k = 0; k < 4; ++k) {
    sides[k] = corners[(k + 1) % 4] - corners[k];
    // Without a usable side, for instance if both profiles start at the same point, there is no
    // normal to compare, so the profiles don't count as crossed.
    if (sides[k].Norm() < _Resolution) return false;
    sides[k] = ZEOMathDirection(sides[k]);
  }
  for (int k = 0; k < 4; ++k) {
    normals[k] = sides[k] ^ sides[(k + 1) % 4];
    if (normals[k].Norm() < 1e-6) return false;
    normals[k] = ZEOMathDirection(normals[k]);
  }
  return -(normals[0] * normals[2]) > 1e-4 || -(normals[1] * normals[3]) > 1e-4;
}

// Passes segments that are perpendicular to the reference direction.
void Coupling::March::PassPerpendicular() {
  bool hasPassed = false;
  for (Walker& walker : _Walkers) {
    // Such segments gain no height, so the other profile has nothing to match along them. The last
    // one isn't passed, as this would bring the walker to its end before Run has handled it.
    while (!walker.IsAtEnd() && walker.GetSense() == Profile::Perpendicular && !walker.IsOnLast()) {
      walker.Advance();
      hasPassed = true;
    }
    hasPassed = hasPassed || (!walker.IsAtEnd() && walker.GetSense() == Profile::Perpendicular);
  }
  if (!hasPassed) return;
  // On a perpendicular last segment, the far vertex is taken although the walker hasn't moved
  // there yet.
  const auto getVertex = [](const Walker& walker) {
    return walker.GetSense() != Profile::Perpendicular ? walker.current : walker.GetNext().vertex;
  };
  Couple(getVertex(_Walkers[0]), getVertex(_Walkers[1]));
}

// Passes the rest of the other profile, and couples its corners with the end of this one.
void Coupling::March::FinishOther(int exhausted, bool isExtrapolated) {
  Walker& other = _Walkers[1 - exhausted];
  // This is decided once, by the first vertex ahead, and holds for the rest. Nothing is coupled if
  // an extension is possible, so the end of the exhausted profile stays in the last couple before
  // the ends.
  const bool couples = !other.GetNext().isSmooth && !isExtrapolated;
  ZEOVertex* const end = _Walkers[exhausted].current;
  while (!other.IsAtEnd()) {
    ZEOVertex* const next = other.GetNext().vertex;
    if (couples) exhausted == 0 ? Couple(end, next) : Couple(next, end);
    other.Advance();
  }
}

// One segment leads up, the other one down. The one that has the overall direction of its profile waits.
void Coupling::March::PassOpposite(const std::array<int, 2>& signs) {
  auto& [start, end] = _Walkers;
  // A positive value means that the segment follows the overall direction. If both profiles rise
  // as a whole, and the first one goes up (1) while the second goes down (-1), then 1 > -1, and
  // the second one's next vertex is coupled with the waiting vertex of the first.
  const int first = signs[0] * start.GetSense(), second = signs[1] * end.GetSense();
  ZEOVertex *const nextStart = start.GetNext().vertex, *const nextEnd = end.GetNext().vertex;
  if (first > second) {
    Couple(start.current, nextEnd);
    end.Advance();
  } else if (first < second) {
    Couple(nextStart, end.current);
    start.Advance();
  } else {
    // On a tie both move on, the descending one first. If both segments are the last ones, the
    // couple of ends is left out, because Cut adds it.
    start.GetSense() >= 0 ? Couple(start.current, nextEnd) : Couple(nextStart, end.current);
    if (!start.IsOnLast() || !end.IsOnLast()) Couple(nextStart, nextEnd);
    start.Advance();
    end.Advance();
  }
}

HRESULT Coupling::March::PassAlike(bool isRelative) {
  double progress[2], distances[2];
  bool areUsable = true;
  // If neither profile ends higher or lower than here, their heights are compared as they are.
  const auto getRise = [](const Walker& walker) { return std::fabs(walker.GetEnd().height - walker.height); };
  const bool doRise = std::max(getRise(_Walkers[0]), getRise(_Walkers[1])) > _Resolution;
  for (const int side : {0, 1}) {
    const Walker &own = _Walkers[side], &other = _Walkers[1 - side];
    progress[side] = std::fabs(own.GetNext().height - own.height);
    distances[side] = own.coupled.DistanceTo(own.GetNext().position);
    if (!isRelative) continue;
    // Comparing a * B with b * A is the same as comparing a / A with b / B, but works if a rise is
    // zero. With rises of 10 and 20, steps of 5 and 10 both give 100, so neither profile is ahead.
    if (doRise) progress[side] *= getRise(other);
    const double rest = own.coupled.DistanceTo(own.GetEnd().position);
    // Too close to its end, a profile gives no meaningful fraction of the distance. Then both
    // distances are disregarded and the heights decide alone.
    areUsable = areUsable && rest >= _Resolution;
    if (areUsable) distances[side] /= rest;
  }
  for (const int side : {0, 1}) {
    Walker &own = _Walkers[side], &other = _Walkers[1 - side];
    const bool isSmooth = own.GetNext().isSmooth || other.GetNext().isSmooth;
    // A cut is made more readily next to a smooth vertex, or if this profile would reach its end
    // while the other one still has segments left.
    const double threshold = isSmooth || (own.IsOnLast() && !other.IsOnLast()) ? 0.99 : 0.8;
    if (threshold * progress[side] <= progress[1 - side]) continue;
    double share = progress[1 - side] / progress[side];
    if (areUsable) {
      if (threshold * distances[side] <= distances[1 - side]) continue;
      // Both ratios are below the threshold here, so the cut lies before the next vertex. Progress
      // of 10 against 4 and distances of 1 against 0.6 give (0.4 + 0.6) / 2 = 0.5.
      share = (share + distances[1 - side] / distances[side]) / 2;
    }
    if (other.GetNext().isSmooth) {
      // No cut is made for a smooth vertex. The other walker passes it, and the next turn compares
      // its following vertex with the same one of this profile.
      other.Advance(true);
      return S_OK;
    }
    ZEOVertex* vertex = nullptr;
    if (CutSegment(side, share, vertex) < 0) return E_FAIL;
    ZEOVertex* const corner = other.GetNext().vertex;
    side == 0 ? Couple(vertex, corner) : Couple(corner, vertex);
    other.Advance();
    return S_OK;
  }
  auto& [start, end] = _Walkers;
  const bool areSmooth = start.GetNext().isSmooth && end.GetNext().isSmooth;
  const bool areLast = start.IsOnLast() && end.IsOnLast();
  // The couple of ends is left to Cut. Two smooth vertices are passed without a couple, and
  // progress keeps counting from the last one.
  if (!areSmooth && !areLast) Couple(start.GetNext().vertex, end.GetNext().vertex);
  start.Advance(areSmooth);
  end.Advance(areSmooth);
  return S_OK;
}

// Cuts the profile at this fraction of the distance from the last coupled position to the next vertex.
HRESULT Coupling::March::CutSegment(int side, double share, ZEOVertex*& vertex) {
  Walker& walker = _Walkers[side];
  const Profile::Place& next = walker.GetNext();
  // Height and length move to the cut, while `next` stays, so the rest of the segment is still
  // ahead of the walker.
  walker.height += share * (next.height - walker.height);
  walker.length += share * (next.length - walker.length);
  const Chain& chain = walker.profile.GetChain();
  const auto getEdge = [&chain](int rank) { return static_cast<const ZEOEdge*>(chain.cells[rank]); };
  int rank = 1;
  double rest = walker.length;
  // Finds the edge that contains this length. With edges of 4 and 6 and a length of 7, the rest is
  // 3 on the second edge, so `onEdge` is 0.5. A segment may span several edges if the profile has
  // places at corners only.
  for (; rank < chain.GetNbEdges() && getEdge(rank)->GetLength() < rest; ++rank) rest -= getEdge(rank)->GetLength();
  const ZEOEdge& edge = *getEdge(rank);
  const double onEdge = rest / edge.GetLength();
  ZEOMathPoint point;
  const double ratio = chain.orientations[rank] > 0 ? onEdge : 1 - onEdge;
  short onCurve = 1;
  const ZEOGeoPolyCurve* curve = edge.GetPolyCurve(&onCurve);
  if (!curve) return E_FAIL;
  // The ratio is turned around once if the chain passes the edge backwards, and once more if the
  // edge runs against its curve. A quarter along a reversed edge is 0.75 from its start, and 0.25
  // on a curve that is reversed as well.
  const ZEOCrvParam param = curve->ParamAtLength((onCurve > 0 ? ratio : 1 - ratio) * curve->GetLength());
  if (curve->EvalPoint(param, point) < 0) return E_FAIL;
  // The vertex isn't part of the chain yet. Cut inserts it after the march.
  vertex = walker.current = _Made.Add(_ToolKit.BuildPolyVertexInSpace(point));
  return S_OK;
}

// Also makes vertices of the corners inside edges.
HRESULT Coupling::CutAtCorners(Chain& chain) {
  const ZEOListValZEOMathPoint points = ZEOQDPolyGetPointsAlong(chain.cells, chain.orientations);
  ZEOListPtrZEOVertex corners;
  // The list counts from 1, and the first and last points have no angle, so five points are tested
  // from 2 to 4.
  for (int k = 2; k < points.Size(); ++k) {
    const ZEOMathVector before = points[k] - points[k - 1], behind = points[k + 1] - points[k];
    if (before.GetAngleTo(behind) <= ZEOMathSharpAngleInEdge) continue;
    corners.Append(_Made.Add(_ToolKit.BuildPolyVertexInSpace(points[k])));
  }
  return corners.Size() == 0 ? S_OK : ZEOQDPolyCutChain(_ToolKit, _Factory, chain, corners, _Journal, _Made);
}

// Returns whether an edge isn't straight.
bool Coupling::IsCurved(const Chain& chain) const {
  const double resolution = _Factory.GetTolerance().ResolutionForLengthTest();
  for (int rank = 1; rank <= chain.GetNbEdges(); ++rank) {
    ZEOMathPoint start, end;
    chain.GetVertex(rank - 1)->GetPoint(start);
    chain.GetVertex(rank)->GetPoint(end);
    // An arc is longer than its chord, so the lengths reveal it without looking at the curve.
    if (static_cast<const ZEOEdge*>(chain.cells[rank])->GetLength() > start.DistanceTo(end) + resolution) return true;
  }
  return false;
}

// Returns whether both profiles have the same number of edges, and each edge has as many points as the other one.
static bool AreDrawnAlike(const Chain& first, const Chain& second) {
  const auto getNbPoints = [](const ZEOCell* edge) {
    return static_cast<const ZEOEdge*>(edge)->GetPolyPoints(1).Size();
  };
  // Only the numbers of points are compared, not their positions.
  return std::ranges::equal(first.cells, second.cells, {}, getNbPoints, getNbPoints);
}

HRESULT Coupling::CoupleImplicitly(const Chains& chains, const std::array<bool, 2>& extrapolates) {
  _Chains = chains;
  if (CutAtCorners(_Chains[0]) < 0 || CutAtCorners(_Chains[1]) < 0) return E_FAIL;
  // Unless both profiles are drawn alike, vertices of one may lie inside curved edges of the other one.
  const bool onlyCorners = !AreDrawnAlike(_Chains[0], _Chains[1]) && (IsCurved(_Chains[0]) || IsCurved(_Chains[1]));
  // With `onlyCorners`, ranks in these profiles differ from those in the chains. This does no
  // harm, because the march hands over vertices, and Cut locates them in profiles of its own.
  const Profile start(_Chains[0], _Direction, onlyCorners), end(_Chains[1], _Direction, onlyCorners);
  March march(start, end, _ToolKit, _Factory.GetTolerance().ResolutionForLengthTest(), _Made);
  bool isExtrapolated = false;
  if (march.Run(extrapolates, isExtrapolated) < 0) return E_FAIL;
  if (Cut(march.GetCouples()) < 0) return E_FAIL;

  // Finds out whether one of the profiles ended at the last couple before the ends.
  if (!isExtrapolated || _Cuts.size() < 3) return S_OK;
  // With 2 and 5 edges and the cuts (0, 0), (1, 1), (2, 3), (2, 5), `last` is (2, 3). The first
  // profile has ended there, and edges 4 and 5 of the other one are copied to it.
  const Ranks last = _Cuts[_Cuts.size() - 2], before = _Cuts[_Cuts.size() - 3];
  for (const int side : {0, 1}) {
    const bool isAtEnd = last[side] == _Chains[side].GetNbEdges(),
               isOtherAtEnd = last[1 - side] == _Chains[1 - side].GetNbEdges();
    if (isAtEnd && !isOtherAtEnd && extrapolates[side]) return Extrapolate(side, last, before);
  }
  return S_OK;
}

// Copies the rest of the other profile to the end of this one, in the direction in which this one ends.
HRESULT Coupling::Extrapolate(int side, const Ranks& last, const Ranks& before) {
  Chain &own = _Chains[side], &other = _Chains[1 - side];
  const auto getPoint = [](const Chain& chain, int rank) {
    ZEOMathPoint point;
    chain.GetVertex(rank)->GetPoint(point);
    return point;
  };
  const int nbOther = other.GetNbEdges(), cut = last[1 - side];
  ZEOMathPoint from[] = {getPoint(other, cut), getPoint(other, nbOther)};
  ZEOMathPoint to[] = {getPoint(own, last[side]), {}};
  to[1] = to[0] + (from[1] - from[0]);
  // If both profiles have moved since the previous couple, the copy is also turned, from the other
  // one's direction between these couples to this one's. Otherwise a direction would have no
  // length, and the copy is just shifted. Both pairs of points are equally far apart, so no
  // scaling arises.
  if (before[side] != last[side] && before[1 - side] != cut) {
    const ZEOMathVector way = from[0] - getPoint(other, before[1 - side]);
    from[1] = from[0] + way;
    to[1] = to[0] + way.Norm() * ZEOMathDirection(to[0] - getPoint(own, before[side]));
  }
  ZEOMathTransformation transformation;
  // The reference direction is tried as an additional condition first, and dropped if no
  // transformation can be found with it.
  if (_ToolKit.ComputeTransfoMatrix(from, to, transformation, &_Direction) < 0 &&
      _ToolKit.ComputeTransfoMatrix(from, to, transformation) < 0) {
    return E_FAIL;
  }
  const Chain tail = other.GetPart(cut, nbOther);
  ZEOBody* body = _Made.Add(_Factory.CreateBody());
  ZEOWire* wire = _Factory.CreateWire();
  for (int k = 1; k <= tail.GetNbEdges(); ++k) wire->AddCell(*tail.cells[k], static_cast<short>(tail.orientations[k]));
  body->AddDomain(*wire);
  ZEOTransfoManager copier(transformation, &_Factory, 10, nullptr);
  copier.Add(body);
  if (copier.Run() != 0) return E_FAIL;
  ZEOBody* copy = _Made.Add(ZEOKVXCast<ZEOBody>(copier.ReadImage(body)));
  // The copy has to begin with the very end vertex of this profile, or the appended edges wouldn't
  // be connected to it.
  ZEOVertex* const ends[] = {own.GetVertex(own.GetNbEdges()), nullptr};
  ZEOBody* extension = copy ? _Made.Add(_ToolKit.ClonePolyWireBodyWithSpecVertices(*copy, ends)) : nullptr;
  const auto* extensionWire = extension ? ZEOKVXCast<ZEOWire>(extension->GetDomains()[1]) : nullptr;
  if (!extensionWire) return E_FAIL;

  const Chain added = Chain::FromWire(*extensionWire, 1);
  // Edge k of the extension is reported as created from edge k of the tail, which relies on the
  // copy keeping their order. Without a journal the loop ends at once.
  for (int k = 1; _Journal && k <= added.GetNbEdges(); ++k) _Journal->ReportCreation({tail.cells[k]}, added.cells[k]);
  // Must come before Append, while the number of edges is still the rank of the old end.
  _StartOfExtension[side] = own.GetNbEdges();
  own.Append(added);

  // The corners of the copy are coupled with those of the original.
  const Profile profile(other, _Direction);
  // The old end of this profile is no longer its last vertex, so the couple of ends is replaced.
  // From (2, 3) with a tail of two edges, it becomes (3, 4), unless that vertex is smooth, and (4,
  // 5), which is added in any case.
  _Cuts.pop_back();
  for (int k = 1; k <= tail.GetNbEdges(); ++k) {
    if (k == tail.GetNbEdges() || !profile.GetPlace(cut + k).isSmooth) {
      Ranks ranks = last;
      ranks[side] += k;
      ranks[1 - side] += k;
      _Cuts.push_back(ranks);
    }
  }
  return S_OK;
}
