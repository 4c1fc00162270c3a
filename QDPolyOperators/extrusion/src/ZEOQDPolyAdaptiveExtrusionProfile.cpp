/*
 * Handles chains of oriented edges, cuts them at vertices, and derives from them the places that
 * the coupling compares. Cutting wraps a chain in a temporary wire body, lets the toolkit split
 * it, and reads the chain back in its former direction. A profile then stores a copy of the chain
 * with height, length and direction for its vertices. Since vertices are compared by pointer, a
 * profile has to be built after the last cut of its chain.
 */
#include "ZEOQDPolyAdaptiveExtrusionProfile.h"

#include <algorithm>
#include <numbers>

#include "QDPolyBodyServices/ZEOQDPolyCutterSide.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "framework/ZEOQDPolyDump.h"

using Chain = ZEOQDPolyEdgeChain;
using Profile = ZEOQDPolyAdaptiveExtrusionProfile;

// ---------------------------------------------------------------------------------------------------------------------
// Chains

Chain Chain::FromWire(const ZEOWire& wire, short orientation) {
  Chain chain;
  chain.Append(wire);
  return orientation == 1 ? chain : chain.GetReversed();
}

Chain Chain::GetPart(int from, int to) const {
  Chain part;
  // Ranks name vertices, so the part from 2 to 5 consists of edges 3, 4 and 5. Equal ranks give an
  // empty chain.
  for (int k = from + 1; k <= to; ++k) part.Append(*cells[k], orientations[k]);
  return part;
}

Chain Chain::GetReversed() const {
  Chain reversed = *this;
  reversed.cells.Reverse();
  reversed.orientations.Reverse();
  // Passing the chain backwards also passes each edge the other way: a+, b- becomes b+, a-.
  for (int& orientation : reversed.orientations) orientation = -orientation;
  return reversed;
}

ZEOVertex* Chain::GetVertex(int rank) const {
  // Rank 0 has no edge before it, so it is read from the beginning of edge 1.
  const int k = std::max(rank, 1);
  const auto* edge = static_cast<const ZEOEdge*>(cells[k]);
  // A reversed edge is left at its start vertex. For rank 2 and orientation -1 both comparisons
  // are false, hence equal, and the start vertex is returned.
  return (rank == 0) == (orientations[k] > 0) ? edge->GetStartVertex() : edge->GetEndVertex();
}

void Chain::Dump(ZEOKVXOutput& out) const {
  if (GetNbEdges() == 0) {
    out << "   - No edge\n";
    return;
  }
  out << "   - " << GetNbEdges() << " edges, Tags = { ";
  for (int k = 1; k <= GetNbEdges(); ++k) {
    out << (k > 1 ? ", " : "") << (orientations[k] == 1 ? " + " : " - ") << cells[k]->GetTag();
  }
  out << " }\n";
}

void ZEOQDPolyDumpCouples(ZEOKVXOutput& out, const std::array<ZEOListPtrZEOVertex, 2>& couples,
                          const std::array<const char*, 2>& names) {
  const auto& [firsts, seconds] = couples;
  // The loop below reads both lists with one index, so lists of different lengths are only
  // counted.
  if (firsts.Size() != seconds.Size()) {
    out << " with unexpected coupling between " << firsts.Size() << names[0] << seconds.Size() << names[1] << "\n";
    return;
  }
  out << " with explicit coupling between " << firsts.Size() << " couples of previous/next vertices\n";
  const auto dumpVertex = [&](const ZEOVertex* vertex) {
    if (vertex) {
      out << ZEOQDPolyNameAndTag{vertex};
    } else {
      out << " NULL pointer of ZEOVertex";
    }
  };
  for (int k = 1; k <= firsts.Size(); ++k) {
    out << "                   couple [" << kvxsetw(2) << k << "] of previous and next vertices = { ";
    dumpVertex(firsts[k]);
    out << ", ";
    dumpVertex(seconds[k]);
    out << " }\n";
  }
}

HRESULT ZEOQDPolyCutChain(const ZEOQDPolyExpertToolKit& kit, ZEOGeoPolyFactory& factory, Chain& chain,
                          ZEOListPtrZEOVertex& vertices, ZEOKVXJournalList* journal, ZEOQDPolyWorkingObjects& made) {
  ZEOBody* body = made.Add(factory.CreateBody());
  ZEOWire* wire = factory.CreateWire();
  for (int k = 1; k <= chain.GetNbEdges(); ++k) {
    wire->AddCell(*chain.cells[k], static_cast<short>(chain.orientations[k]));
  }
  body->AddDomain(*wire);
  ZEOBody* cut = nullptr;
  ZEOListPtrZEOVertex images;
  if (kit.DisconnectPolyWireBodyByVertices(*body, vertices, cut, journal, &images) < 0) {
    // The toolkit may hand back the input body itself, which has already been added to `made`.
    if (cut && cut != body) made.Add(cut);
    return E_FAIL;
  }
  if (cut != body) made.Add(cut);
  // Callers match the new vertices to the old ones by index, so there must be one image for each.
  // A single domain means that the chain is still in one piece.
  if (images.Size() != vertices.Size() || cut->GetDomains().Size() != 1) return E_FAIL;
  vertices = images;
  const auto* newWire = ZEOKVXCast<ZEOWire>(cut->GetDomains()[1]);
  if (!newWire) return E_FAIL;
  // Has to be read before the chain is replaced. If the new wire doesn't begin at this vertex, it
  // runs the other way and is reversed, so that rank 0 remains the start.
  const ZEOVertex* first = chain.GetVertex(0);
  chain = Chain::FromWire(*newWire, 1);
  if (chain.GetVertex(0) != first) chain = chain.GetReversed();
  return S_OK;
}

// ---------------------------------------------------------------------------------------------------------------------
// Profiles

namespace {

constexpr double AngularTolerance = ZEOMathSharpAngle;

Profile::Sense GetSense(const ZEOMathVector& segment, const ZEOMathDirection& direction) {
  // Angles of 0, 45, 90, 135 and 180 degrees give Along, Up, Perpendicular, Down and Against. The
  // signs of these values matter: the march multiplies two of them to see whether segments run
  // alike.
  const double angle = segment.GetAngleTo(direction), right = std::numbers::pi / 2;
  if (angle < AngularTolerance) return Profile::Along;
  if (angle < right - AngularTolerance) return Profile::Up;
  if (angle <= right + AngularTolerance) return Profile::Perpendicular;
  return angle <= std::numbers::pi - AngularTolerance ? Profile::Down : Profile::Against;
}

}  // namespace

Profile::ZEOQDPolyAdaptiveExtrusionProfile(const Chain& chain, const ZEOMathDirection& direction, bool onlyCorners)
    : _Chain(chain) {
  // Edges that were cut at a corner have a common tangent there, so their bars are compared.
  const auto isCorner = [&](int rank) {
    const auto getPoints = [&](int k) { return ZEOQDPolyGetPointsAlong({chain.cells[k]}, {chain.orientations[k]}); };
    const ZEOListValZEOMathPoint before = getPoints(rank), behind = getPoints(rank + 1);
    return (before[before.Size()] - before[before.Size() - 1]).GetAngleTo(behind[2] - behind[1]) >
           ZEOMathSharpAngleInEdge;
  };
  const int last = chain.GetNbEdges();
  double length = 0;
  for (int rank = 0; rank <= last; ++rank) {
    // Edges are added up even if their vertex gets no place, so `length` remains the true distance
    // along the chain, from which a cut finds its edge.
    if (rank > 0) length += static_cast<const ZEOEdge*>(chain.cells[rank])->GetLength();
    // The first and last vertices get a place in any case.
    if (onlyCorners && 0 < rank && rank < last && !isCorner(rank)) continue;
    Place place{chain.GetVertex(rank), {}, 0, length, false, Perpendicular};
    place.vertex->GetPoint(place.position);
    if (rank > 0) {
      Place& before = _Places.back();
      // The direction of a segment is known only once its far place is found, so it is stored in
      // the previous one. The last place keeps Perpendicular. `before` mustn't be used after
      // push_back, which may move the places.
      before.next = GetSense(place.position - before.position, direction);
      place.height = (place.position - _Places.front().position) * direction;
    }
    _Places.push_back(place);
  }
  // The loop below needs one place per vertex of the chain, as it uses the same rank for both.
  // Here all places keep `isSmooth` unset.
  if (onlyCorners) return;
  // A smooth vertex lies in line with its neighbours.
  const double least = chain.cells[1]->GetContainer()->GetTolerance().SquareResolutionForLengthTest();
  for (int rank = 1; rank < last; ++rank) {
    Place& place = _Places[rank];
    const ZEOMathDirection line(_Places[rank + 1].position - _Places[rank - 1].position);
    // The cross product with a unit vector is the distance from the line. A vertex 0.2 beside it
    // gives 0.04, which is compared with the squared tolerance. The ends have one neighbour only
    // and never become smooth.
    const bool isInLine = ((place.position - _Places[rank - 1].position) ^ line).SquareNorm() <= least;
    place.isSmooth = isInLine && place.vertex->GetContinuity(static_cast<ZEOEdge&>(*chain.cells[rank]),
                                                             static_cast<ZEOEdge&>(*chain.cells[rank + 1]),
                                                             AngularTolerance) == ZEOSmooth;
  }
}

int Profile::Locate(const ZEOVertex* vertex) const {
  const auto found = std::ranges::find(_Places, vertex, &Place::vertex);
  // The index is the rank. The -1 for an unknown vertex makes the coupling ignore its couple.
  return found == _Places.end() ? -1 : static_cast<int>(found - _Places.begin());
}
