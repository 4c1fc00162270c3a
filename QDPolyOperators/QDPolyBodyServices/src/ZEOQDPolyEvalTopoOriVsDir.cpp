/*
 * Decides which way the border of a topology turns around a direction. The border is projected to
 * a plane normal to that direction, and the areas it encloses with positive and with negative
 * winding number are compared. It is held as a list of edges with signed multiplicity, gathered
 * first from the topology. For an exact topology its edges are then replaced by tessellated ones,
 * and the polylines go to the winding number builder as weighted bars. The steps share the list
 * and must keep this order, because the area step reads polylines.
 */
#include "QDPolyBodyServices/ZEOQDPolyEvalTopoOriVsDir.h"

#include <algorithm>
#include <limits>
#include <memory>

#include "QDPolyBodyServices/ZEOQDPolyTemporaryBody.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeoPolyCurve.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOMathStream/ZEOSoftwareConfiguration.h"
#include "ZEOMathematics/ZEOMathBox.h"
#include "ZEOMathematics/ZEOMathPlane.h"
#include "ZEOPolygonalTools/ZEOPolyPolygonTools2D.h"
#include "ZEOPolygonalTools/ZEOPolyPolygonWNBuilder2D.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDOperatorsInterfaces/ZEOExactRecognition.h"
#include "ZEOTopologicalObjects/ZEOTopTools.h"
#include "framework/ZEOQDPolySubOperator.h"
#include "public/ZEOQDPolyTessBodyTopOper.h"

ZEOQDPolyEvalTopoOriVsDir::ZEOQDPolyEvalTopoOriVsDir(ZEOTopology& topology, const ZEOMathDirection& direction,
                                                     ZEOSoftwareConfiguration* configuration)
    : _Topology(topology),
      _Direction(direction),
      _Configuration(ZEORef<ZEOSoftwareConfiguration>::Share(configuration)) {
  SetLengthToleranceValue(topology.GetContainer()->GetTolerance().LargeResolutionForLengthTest());
}

ZEOQDPolyEvalTopoOriVsDir::~ZEOQDPolyEvalTopoOriVsDir() = default;

// Returns S_OK with orientation 2 if the two areas differ by no more than the area tolerance, as
// for a figure eight with equal lobes. Callers must therefore test for 2 as well as for a failure.
HRESULT ZEOQDPolyEvalTopoOriVsDir::Compute(short& orientation, int* ratio) const {
  orientation = 2;
  if (ratio) *ratio = 0;
  // Declared at this level because the border points to edges of the tessellated body until the
  // areas are computed.
  ZEOQDPolyWorkingObjects working;
  std::vector<BorderEdge> border;
  double positive = 0.0, negative = 0.0;
  ZEOMathPlane plane;
  if (ComputeWorkingPlane(plane) < 0 || IdentifyEdgesWithMultiplicity(border) < 0) return E_FAIL;
  const bool isExact = ZEOTopTools::IsAKVXExactTopology(&_Topology);
  if (isExact && UpdateListOfEdgesWithMultiplicity(border, working) < 0) return E_FAIL;
  if (ComputePlanarFacesFromEdgesWithMultiplicity(border, plane, positive, negative) < 0) return E_FAIL;

  const double difference = std::abs(positive - negative);
  if (difference <= _AreaTolerance) return S_OK;
  orientation = positive > negative ? 1 : -1;
  // The ratio tells how close the decision was: areas 6 and 2 give 6 / 4, cut to 1, while 10 and 9
  // give 10. It stays 0 if the smaller area is within the tolerance. The bound is applied before
  // the cast, since converting a double beyond the range of int is undefined.
  if (ratio && std::min(positive, negative) > _AreaTolerance) {
    *ratio =
        static_cast<int>(std::min<double>(std::max(positive, negative) / difference, std::numeric_limits<int>::max()));
  }
  return S_OK;
}

// The normal decides the result. The centre of the box is just an origin: moving the plane would
// shift the projected border without changing its areas.
HRESULT ZEOQDPolyEvalTopoOriVsDir::ComputeWorkingPlane(ZEOMathPlane& plane) const {
  ZEOMathBox box;
  ZEOMathPoint centre;
  if (_Topology.GetBoundingBox(box) != S_OK || box.GetBoxCenter(centre) < 0) return E_FAIL;
  plane = ZEOMathPlane(centre, _Direction);
  return S_OK;
}

// ---------------------------------------------------------------------------------------------------------------------
// The border

// Counts how often the border of a topology runs along each edge. Edges inside a shell cancel out.
class ZEOQDPolyEvalTopoOriVsDir::Border {
 public:
  explicit Border(std::vector<BorderEdge>& edges) : _Edges(edges) {}

  // Refuses closed shells, open chains and types that have no case here. For a body the results of
  // its domains are dropped, so a body with nothing usable shows up as an empty border, which
  // IdentifyEdgesWithMultiplicity turns into a failure.
  bool Add(const ZEOTopology& topology) {
    if (const auto* body = ZEOKVXCast<ZEOBody>(&topology)) {
      for (ZEODomain* domain : body->GetDomains()) Add(*domain);  // domains without a border are ignored
    } else if (const auto* shell = ZEOKVXCast<ZEOShell>(&topology)) {
      if (shell->IsClosed()) return false;
      RecordAllEdgesInOpenShell(*shell);
    } else if (const auto* chain = ZEOKVXCast<ZEOEdgeDomain>(&topology)) {
      const bool isSlit = chain->GetKind() == ZEOKVXKind::Loop && chain->GetLocation() == ZEOLocationInside;
      if (isSlit || !chain->IsClosed()) return false;
      RecordAllEdgesInClosedDomain(*chain, 1);
    } else if (const auto* face = ZEOKVXCast<ZEOFace>(&topology)) {
      RecordAllEdgesBoundingFace(*face, 1);
    } else {
      return false;
    }
    return true;
  }

 private:
  void RecordAllEdgesInOpenShell(const ZEOShell& shell) {
    for (const auto& [face, orientation] : shell.GetOrientedCells()) {
      RecordAllEdgesBoundingFace(static_cast<const ZEOFace&>(*face), orientation);
    }
  }

  void RecordAllEdgesBoundingFace(const ZEOFace& face, short orientation) {
    for (const auto& [domain, location] : face.GetLocatedDomains()) {
      const auto* loop = ZEOKVXCast<ZEOLoop>(domain);
      if (loop && location != ZEOLocationInside) RecordAllEdgesInClosedDomain(*loop, orientation);
    }
  }

  // An edge counts +1 if its orientation on the chain equals the one passed in, else -1. Two faces
  // with orientation 1 that run their common edge in opposite directions give 1 - 1 = 0.
  void RecordAllEdgesInClosedDomain(const ZEOEdgeDomain& chain, short orientation) {
    for (const auto& [edge, onChain] : chain.GetOrientedCells<ZEOEdge>()) {
      int position = 0;
      if (!_PositionOf.Locate(edge, position)) {
        // Stores an index and not a pointer, because the vector may move its entries as it grows.
        _PositionOf.Insert(edge, position = static_cast<int>(_Edges.size()));
        _Edges.push_back({edge, 0});
      }
      _Edges[position].multiplicity += onChain == orientation ? 1 : -1;
    }
  }

  std::vector<BorderEdge>& _Edges;
  ZEOMapOfPtrToInt _PositionOf;
};

// Entries with multiplicity 0 are erased once the Border is gone, as erasing shifts the positions
// it has stored. Later steps can rely on a border that isn't empty and on multiplicities other
// than 0.
HRESULT ZEOQDPolyEvalTopoOriVsDir::IdentifyEdgesWithMultiplicity(std::vector<BorderEdge>& border) const {
  if (!Border(border).Add(_Topology)) return E_FAIL;
  std::erase_if(border, [](const BorderEdge& entry) { return entry.multiplicity == 0; });
  return border.empty() ? E_FAIL : S_OK;
}

// Replaces exact edges by their polyhedral images.
HRESULT ZEOQDPolyEvalTopoOriVsDir::UpdateListOfEdgesWithMultiplicity(std::vector<BorderEdge>& border,
                                                                     ZEOQDPolyWorkingObjects& working) const {
  ZEOListPtrZEOCell edges;
  ZEORawCollint orientations;
  for (const BorderEdge& entry : border) {
    edges.Append(entry.edge);
    // The body gets plain orientations, so a multiplicity of -2 is passed as -1; the count itself
    // stays in the entry.
    orientations.Append(entry.multiplicity > 0 ? 1 : -1);
  }
  const ZEOQDPolyTemporaryBody body(edges, &orientations, _Configuration.Get());
  const ZEORef journal(new ZEOKVXJournalList(_Configuration.Get()));
  ZEOQDPolySubOperator tessellation(ZEOTopData(_Configuration.Get(), journal.Get()), [&](ZEOTopData* topData) {
    return ZEOCreatePolyTessBodyTopOper(_Topology.GetContainer(), topData, body.Get(), nullptr);
  });
  if (!tessellation) return E_FAIL;
  const std::unique_ptr<ZEOPQDTessParamAccess> access(
      ZEOPQDCreateTessParamAccess(_Topology.GetContainer(), _Configuration.Get()));
  double sag = 0.0;
  if (access && access->GetSagValue(FineTessAccuracy, sag) == S_OK) tessellation->SetSag(sag);
  tessellation->SetJournalType(ZEOKVXJournal::Modification);
  if (tessellation.Run() != S_OK) return E_FAIL;
  working.Add(tessellation.TakeResult());
  for (BorderEdge& entry : border) {
    // An edge must have exactly one image, or the whole computation fails. The multiplicity is
    // kept as it is, which requires that the image runs the same way as the exact edge.
    const ZEOListPtrZEOGeometry images = journal->GetLasts(*entry.edge);
    entry.edge = images.Size() == 1 ? ZEOKVXCast<ZEOEdge>(images[1]) : nullptr;
    if (!entry.edge) return E_FAIL;
  }
  return S_OK;
}

// ---------------------------------------------------------------------------------------------------------------------
// The areas

namespace {

class AreaRule : public ZEOPolyPolygonWNBuilder2D::WindingRule {
 public:
  // Sums up the areas while the builder asks which regions to keep. A region of area 3 with
  // winding number 2 adds 6 to positive, one of area 5 with -1 adds 5 to negative, and winding
  // number 0 adds nothing.
  unsigned char Keep(ZEOPolyFace2D* region, int windingNumber) override {
    const double area = ZEOPolyPolygonTools2D::GetArea(region);
    (windingNumber > 0 ? positive : negative) += std::abs(area * windingNumber);
    return windingNumber != 0;
  }
  double positive = 0.0, negative = 0.0;
};

}  // namespace

// Projects the border to the plane, and sums up the enclosed areas, each multiplied by its winding number.
HRESULT ZEOQDPolyEvalTopoOriVsDir::ComputePlanarFacesFromEdgesWithMultiplicity(const std::vector<BorderEdge>& border,
                                                                               const ZEOMathPlane& plane,
                                                                               double& positive,
                                                                               double& negative) const {
  ZEOPolyPolygonOverlayOptions2D options;
  options.SetSoftwareConfiguration(_Configuration.Get());
  ZEOPolyPolygonWNBuilder2D builder(options);
  const auto addVertex = [&](const ZEOMathPoint& point) {
    ZEOPolyVertex2D* vertex = nullptr;
    builder.AddVertex(plane.Project(point), vertex);
    return vertex;
  };
  // Ends of edges are shared through their topological vertex, so that the bars of adjoining edges
  // meet in one 2D vertex even if their end points differ slightly. The edge that comes first sets
  // the position.
  ZEOMapOfPtrToPtr vertices;
  const auto getEnd = [&](const ZEOVertex* end, const ZEOMathPoint& point) {
    ZEOPolyVertex2D* vertex = nullptr;
    if (!vertices.Locate(end, vertex)) vertices.Insert(end, vertex = addVertex(point));
    return vertex;
  };

  for (const auto& [edge, multiplicity] : border) {
    const ZEOListValZEOMathPoint points = edge->GetPolyPoints();
    const int count = points.Size();
    if (count == 0) return E_FAIL;
    ZEOPolyVertex2D* last = getEnd(edge->GetStartVertex(), points[1]);
    for (int rank = 2; rank <= count; ++rank) {
      // A polyline of 4 points gives 3 bars: points 2 and 3 become vertices of their own, point 4
      // goes to the end vertex. On a closed edge that is the vertex it started from, so the ring
      // closes.
      ZEOPolyVertex2D* next = rank == count ? getEnd(edge->GetEndVertex(), points[rank]) : addVertex(points[rank]);
      ZEOPolyBar2D* bar = nullptr;
      builder.AddBar(last, next, bar, multiplicity);
      last = next;
    }
  }
  AreaRule rule;
  if (builder.Run(rule) < 0) return E_FAIL;
  positive = rule.positive;
  negative = rule.negative;
  return S_OK;
}
