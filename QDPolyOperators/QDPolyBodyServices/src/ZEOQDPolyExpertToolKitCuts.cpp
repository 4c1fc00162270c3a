/*
 * Cuts polyhedral edges at points, and wire bodies at the vertices that touch them. For a wire
 * body, a partition finds the contacts of the vertices. Contacts inside edges are grouped by edge,
 * so that an edge is cut once for the whole set of its points, and the body is then rebuilt with
 * the pieces in place of the edges. Cuts are sorted along the edge for the work, while ranks lead
 * their vertices back to the order of the input.
 */
#include <cmath>
#include <vector>

#include "QDPolyBodyServices/ZEOQDPolyCellsUVPartition.h"
#include "QDPolyBodyServices/ZEOQDPolyEdgePoint.h"
#include "QDPolyBodyServices/ZEOQDPolyExpertToolKit.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOMathematics/ZEOTolerance.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyObjects/ZEOQDPolyCheckUp.h"
#include "framework/ZEOQDPolyWorkingObjects.h"

namespace {

// Gets the parameters of the cuts, sorted along the edge, with the rank of each point. A cut close to a point of the
// curve would leave a bar without length, so it is moved to that point. Returns E_FAIL if a point isn't on this edge.
HRESULT GetParamsOfCuts(const ZEOEdge& edge, const ZEORawCollPV& points, double resolution,
                        ZEOListValZEOCrvParam& params, ZEORawCollint& ranks) {
  const ZEOGeoPolyCurve& curve = *edge.GetPolyCurve();
  ZEORawCollPV sorted;
  const double exactly = 0;
  ZEOQDPolyEdgePoint::SortListOfEdgePoints(points, sorted, &exactly, &ranks);
  for (const void* point : sorted) {
    ZEOCrvParam param;
    if (static_cast<const ZEOQDPolyEdgePoint*>(point)->GetEdgePointSupport(param) != &edge) return E_FAIL;
    // Checks both ends of the bar that holds the cut. The two numbers are taken before the loop
    // starts, so moving param doesn't change them. With resolution 0.001, a cut 0.0004 past a
    // point is moved to it.
    for (const int neighbour : {param.GetArcNumber(), param.GetArcNumber() + 1}) {
      ZEOCrvParam there;
      if (curve.GetPointParam(neighbour, there) != S_OK) continue;
      if (std::fabs(param.GetParam() - there.GetParam()) < resolution) param = there;
    }
    params.Append(param);
  }
  return S_OK;
}

}  // namespace

HRESULT ZEOQDPolyExpertToolKit::DisconnectPolyEdgeByPoints(ZEOEdge& edge, const ZEORawCollPV& points,
                                                           ZEOListPtrZEOEdge& pieces, ZEOListPtrZEOVertex* vertices,
                                                           ZEORawCollint* nbsRemoved) const {
  pieces.RemoveAll();
  if (vertices) vertices->RemoveAll();
  if (nbsRemoved) nbsRemoved->RemoveAll();
  const ZEOGeoPolyCurve* curve = edge.GetPolyCurve();
  ZEOCrvParam start, end;
  if (points.Size() == 0 || !curve || edge.GetParams(start, end) < 0) return E_FAIL;

  ZEOListValZEOCrvParam params;
  ZEORawCollint ranks;
  if (GetParamsOfCuts(edge, points, _Resolution, params, ranks) < 0) return E_FAIL;
  const auto isNear = [this](const ZEOCrvParam& a, const ZEOCrvParam& b) {
    return std::fabs(a.GetParam() - b.GetParam()) < _Resolution;
  };

  // The ends of all pieces, from the start of the edge to its end.
  struct Cut {
    ZEOVertex* vertex;
    ZEOCrvParam param;
  };
  // With resolution 0.001, an edge from 0 to 10 and cuts at 0, 4, 4.0005 and 10 yield the entries
  // 0, 4 and 10, so two pieces, and the vertices start, V, V, end. Comparing with the last entry
  // is enough, because the params are sorted.
  std::vector<Cut> cuts{{edge.GetStartVertex(), start}};
  if (vertices) vertices->SetSize(points.Size());
  for (int i = 1; i <= params.Size(); ++i) {
    const bool isAtEnd = isNear(params[i], end);
    if (!isAtEnd && !isNear(params[i], cuts.back().param)) {
      ZEOMathPoint position;
      curve->EvalPoint(params[i], position);
      cuts.push_back({BuildPolyVertexInSpace(position), params[i]});
    }
    if (vertices) (*vertices)[ranks[i]] = isAtEnd ? edge.GetEndVertex() : cuts.back().vertex;
  }
  cuts.push_back({edge.GetEndVertex(), end});

  for (std::size_t k = 1; k < cuts.size(); ++k) {
    ZEOVertex* const ends[2] = {cuts[k - 1].vertex, cuts[k].vertex};
    const ZEOCrvParam between[2] = {cuts[k - 1].param, cuts[k].param};
    int nbRemoved = 0;
    // Two entries mean that no cut lies inside the edge, which then is its own single piece and
    // not a new edge.
    pieces.Append(cuts.size() == 2 ? &edge : CreateEdgeOfPiece(edge, ends, between, &nbRemoved));
    if (nbsRemoved) nbsRemoved->Append(nbRemoved);
  }
  return S_OK;
}

// The edges of a body that vertices touch, with the pieces that replace them.
class ZEOQDPolyExpertToolKit::TouchedEdges {
 public:
  struct Touched {
    ZEOEdge* edge;
    ZEORawCollint ranks;  // of the vertices
    ZEORawCollPV points;  // one for each rank
    ZEOListPtrZEOEdge pieces;
  };

  // The contact must be a point on an edge, which the caller checks. Ranks and points are appended
  // together, so that a cut can be led back to its vertex.
  void Add(ZEOQDPolyCellPoint& contact, int rank) {
    ZEOEdge* edge = ZEOKVXCast<ZEOEdge>(&contact.GetCell());
    if (_Places.Insert(edge, static_cast<int>(_Edges.size())) == S_OK) _Edges.push_back({edge, {}, {}, {}});
    Touched& touched = _Edges[_Places.Get(edge)];
    touched.ranks.Append(rank);
    touched.points.Append(contact.SafeCastToEdgePoint());
  }
  std::vector<Touched>& GetAll() { return _Edges; }

  bool AreIn(const ZEODomain& domain) const {
    for (ZEOCell* cell : domain.GetOrientedCells()) {
      if (_Places.Contains(cell)) return true;
    }
    return false;
  }
  // Adds the cells of `domain` to `cut` in their order, with the pieces instead of edges that were cut.
  void AppendCells(const ZEODomain& domain, ZEODomain& cut) const {
    for (const auto& [cell, orientation] : domain.GetOrientedCells()) {
      ZEOListPtrZEOCell pieces{cell};
      int place = 0;
      if (_Places.Locate(cell, place)) pieces = ZEOListPtrZEOCell(_Edges[place].pieces);
      // Pieces run from the start of their edge to its end. A domain that uses the edge with -1
      // meets them the other way round: a, b become b, a, both with -1.
      if (orientation == -1) pieces.Reverse();
      for (ZEOCell* piece : pieces) cut.AddCell(*piece, orientation);
    }
  }

 private:
  std::vector<Touched> _Edges;
  ZEOMapOfPtrToInt _Places;
};

HRESULT ZEOQDPolyExpertToolKit::DisconnectPolyWireBodyByVertices(ZEOBody& wireBody, const ZEOListPtrZEOVertex& vertices,
                                                                 ZEOBody*& result, ZEOKVXJournalList* journal,
                                                                 ZEOListPtrZEOVertex* verticesOfResult) const {
  result = nullptr;
  if (verticesOfResult) verticesOfResult->RemoveAll();
  ZEOQDPolyCellsUVPartition partition(wireBody, _SoftwareConfig.Get());
  partition.SetTolValue(_Tolerance->LargeResolutionForLengthTest());
  if (vertices.Size() == 0 || partition.Compute() < 0) return E_FAIL;

  HRESULT status = S_OK;
  ZEOListPtrZEOVertex images;
  images.SetSize(vertices.Size());
  // Keeps the contacts alive until the edges are cut, as touchedEdges holds raw pointers to their
  // edge points.
  std::vector<std::vector<ZEORef<ZEOQDPolyCellPoint>>> contacts(vertices.Size());
  TouchedEdges touchedEdges;
  // A vertex without contacts ends the search with E_FAIL, yet the edges found up to then are
  // still cut and a result can be set, so a failure doesn't imply a null result.
  for (int rank = 1; rank <= vertices.Size() && status == S_OK; ++rank) {
    if (vertices[rank]) contacts[rank - 1] = partition.RetrieveAllContactsWith(*vertices[rank]);
    if (contacts[rank - 1].empty()) status = E_FAIL;
    for (const ZEORef<ZEOQDPolyCellPoint>& contact : contacts[rank - 1]) {
      if (contact->SafeCastToEdgePoint()) {
        touchedEdges.Add(*contact, rank);
      } else {
        images[rank] = contact->GetEquivalentVertex();
      }
    }
  }

  for (TouchedEdges::Touched& touched : touchedEdges.GetAll()) {
    ZEOListPtrZEOVertex cuts;
    if (DisconnectPolyEdgeByPoints(*touched.edge, touched.points, touched.pieces, &cuts) < 0) return E_FAIL;
    for (int i = 1; i <= cuts.Size(); ++i) {
      ZEOVertex*& image = images[touched.ranks[i]];
      // An existing vertex found by the partition takes priority over one from a cut. If a vertex
      // touches several edges, the first of them to be cut supplies the image.
      if (!image) image = cuts[i];
    }
    if (journal) journal->Report(ZEOKVXJournal::Subdivision, {touched.edge}, ZEOListPtrZEOGeometry(touched.pieces));
  }
  if (verticesOfResult) *verticesOfResult = images;
  // With no edge to cut, the result is the input body itself, so callers must not take it for a
  // new one.
  if (touchedEdges.GetAll().empty()) {
    result = &wireBody;
    return status;
  }

  result = BuildBodyOfPieces(wireBody, touchedEdges);
  return result ? status : E_FAIL;
}

// Creates a new wire for each one that was cut, then adds the others.
ZEOBody* ZEOQDPolyExpertToolKit::BuildBodyOfPieces(const ZEOBody& wireBody, const TouchedEdges& touchedEdges) const {
  ZEOQDPolyWorkingObjects working;
  ZEOBody* body = working.Add(_GeoPolyFactory.CreateBody());
  ZEOListPtrZEODomain uncut;
  // The order of the wires can change: if B alone is cut in A, B, C, the result holds the new B,
  // then A and C. Ranks of wires in the input therefore can't be used on the result.
  for (ZEODomain* wire : wireBody.GetDomains()) {
    if (touchedEdges.AreIn(*wire)) {
      ZEOWire* pieces = _GeoPolyFactory.CreateWire();
      body->AddDomain(*pieces);
      touchedEdges.AppendCells(*wire, *pieces);
    } else {
      uncut.Append(wire);
    }
  }
  for (ZEODomain* wire : uncut) body->AddDomain(*wire);
  ZEOQDPolyCheckUp::CheckTopo(body, 0, _SoftwareConfig.Get(), 1);
  return working.Release(body);
}
