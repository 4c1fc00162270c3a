#include "projection/ZEOQDPolyLayDownOnPolySupportTopExt.h"

#include <deque>

#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyEdgeOverlaying.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDOperatorsInterfaces/ZEOExactDistances.h"
#include "conversion/ZEOQDPolyBodyPrivateAdapter.h"
#include "projection/ZEOQDPolyLayDownCells.h"

ZEOQDPolyLayDownOnPolySupportTopExt::ZEOQDPolyLayDownOnPolySupportTopExt(ZEOGeoPolyFactory& factory,
                                                                         const ZEOTopData& topData, ZEOBody& body,
                                                                         ZEOBody& support)
    : ZEOQDPolyLayDownTopExt(factory, topData, body, support) {}
ZEOQDPolyLayDownOnPolySupportTopExt::~ZEOQDPolyLayDownOnPolySupportTopExt() = default;

void ZEOQDPolyLayDownOnPolySupportTopExt::Clear() {
  ZEOQDPolyLayDownTopExt::Clear();
  _Distance.Reset();
}

// ---------------------------------------------------------------------------------------------------------------------
// Wires

namespace {

using Context = ZEOQDPolyLayDownContext;

// The vertices and edges of the wires, found by their images.
struct WireCells {
  std::deque<ZEOQDPolyLayDownVertex> vertices;
  std::deque<ZEOQDPolyLayDownEdge> edges;
  ZEOMapOfPtrToPtr elementOf;
};

// Hands the pieces to the cells that they are of.
class ZEOQDPolyLayDownOverlayObserver : public ZEOPolyBodyEdgeOverlaying::Observer {
 public:
  explicit ZEOQDPolyLayDownOverlayObserver(const ZEOMapOfPtrToPtr& elementOf) : _ElementOf(elementOf) {}

  HRESULT OverlayVertex(ZEOPolyCell& wireVertex, const Point& point) override {
    if (void* vertex = _ElementOf.Get(&wireVertex)) static_cast<ZEOQDPolyLayDownVertex*>(vertex)->SetPoint(Keep(point));
    return S_OK;
  }
  HRESULT OverlayEdge(ZEOPolyCell& wireEdge, ZEOIPolyCurve& onMesh, ZEOPolyCell& support, const Point& start,
                      const Point& end) override {
    if (void* edge = _ElementOf.Get(&wireEdge)) {
      static_cast<ZEOQDPolyLayDownEdge*>(edge)->AddPiece(
          {ZEORef<ZEOIPolyCurve>::Share(&onMesh), &support, {Keep(start), Keep(end)}});
    }
    return S_OK;
  }

 private:
  static Context::Point Keep(const Point& point) {
    return {ZEORef<ZEOIPolyPoint>::Share(&point.onMesh), &point.support, point.rank, point.share};
  }

  const ZEOMapOfPtrToPtr& _ElementOf;
};

void CollectCells(const ZEOQDPolyBodyAdapter& adapter, WireCells& cells) {
  for (ZEOQDPolyBodyPrivateAdapter::Iterator it(adapter, 0); !it.End(); ++it) {
    cells.vertices.emplace_back(*it.GetVertexSource());
    cells.elementOf.Insert(it.GetImage(), &cells.vertices.back());
  }
  for (ZEOQDPolyBodyPrivateAdapter::Iterator it(adapter, 1); !it.End(); ++it) {
    short orientation = 1;
    it.GetEdgeImage(&orientation);
    ZEOEdge& edge = *it.GetEdgeSource();
    auto* start = static_cast<ZEOQDPolyLayDownVertex*>(cells.elementOf.Get(adapter.GetImage(*edge.GetStartVertex())));
    auto* end = static_cast<ZEOQDPolyLayDownVertex*>(cells.elementOf.Get(adapter.GetImage(*edge.GetEndVertex())));
    if (!start || !end) continue;
    cells.edges.emplace_back(edge, orientation, *start, *end);
    cells.elementOf.Insert(it.GetImage(), &cells.edges.back());
  }
}

}  // namespace

ZEOBody* ZEOQDPolyLayDownOnPolySupportTopExt::LayDownWires(ZEOBody& prepared) {
  const std::unique_ptr<ZEOQDPolyBodyAdapter> ofSupport(
      ZEOCreateQDPolyBodyAdapter(&_Support, GetSoftwareConfiguration()));
  const std::unique_ptr<ZEOQDPolyBodyAdapter> ofWires(
      ZEOCreateQDPolyBodyAdapter(&prepared, GetSoftwareConfiguration()));
  ZEORef<ZEOPolyBody> support, wires;
  if (ofSupport->Run(support.Out(), 0) != S_OK || ofWires->Run(wires.Out(), 0) != S_OK) return nullptr;
  WireCells cells;
  CollectCells(*ofWires, cells);

  ZEOPolyBodyOverlayOptions options;
  options.SetSoftwareConfiguration(GetSoftwareConfiguration());
  options.SetQDTolerance(_Tolerance);
  options.SetOverlayTolerance(_Options.tolerance);
  ZEOQDPolyLayDownOverlayObserver observer(cells.elementOf);
  if (ZEOPolyBodyEdgeOverlaying(options).Run(support.Get(), nullptr, wires.Get(), nullptr, observer) < 0)
    return nullptr;

  Context context{_PolyFactory,
                  GetSoftwareConfiguration(),
                  _ToolKit,
                  _Support,
                  {},
                  _Options.tolerance + _Tolerance.EpsilonForLengthTest(),  // places on the mesh are rounded
                  _JournalMode == ModificationJournal,
                  _JournalMode == AdvancedCreationJournal,
                  IsCopy(prepared)};
  ofSupport->GetMapOfPolyCellToQDCell(context.supportOf, -1);
  ZEOKVXJournalList *journal = GetWorkingJournal(), *tracked = GetCellTrackerWorkingJournal();
  ZEOListPtrZEOCell pieces;
  ZEORawCollint orientations;
  bool isUnchanged = true, isCovering = true;
  for (ZEOQDPolyLayDownEdge& edge : cells.edges) {
    edge.Compute(context);
    for (ZEOCell* piece : edge.GetResults()) {
      pieces.Append(piece);
      orientations.Append(edge.GetOrientation());
    }
    isUnchanged &= edge.IsUnchanged();
    isCovering &= edge.IsCovered();
    if (journal) edge.FillJournal(*journal, context, false);
    if (tracked) edge.FillJournal(*tracked, context, true);
  }
  for (ZEOQDPolyLayDownVertex& vertex : cells.vertices) {
    vertex.Compute(context);
    if (journal) vertex.FillJournal(*journal, false);
    if (tracked) vertex.FillJournal(*tracked, true);
  }
  if (!isUnchanged) return BuildResultOfPieces(pieces, orientations, isCovering);
  SetOutcome(BodyHasBeenLaidDown, AfterComputationResultIsLayDown, true);
  return &prepared;
}

// ---------------------------------------------------------------------------------------------------------------------
// Points

bool ZEOQDPolyLayDownOnPolySupportTopExt::LayDownVertex(ZEOVertex& vertex) {
  if (!_Distance) {
    ZEOTopData topData(GetSoftwareConfiguration());
    _Distance.Reset(ZEOPQDCreateDistancePointBody(&_Support, &topData));
    if (!_Distance) return false;
    _Distance->SetMaxDistance(_Options.tolerance);
  }
  ZEOMathPoint point;
  if (vertex.GetPoint(point) < 0) return false;
  _Distance->SetPoint(point);
  if (_Distance->Run() != S_OK) return false;
  ZEOCell* support = _Distance->GetNearestCell();
  ZEOPoint* onSupport = support->GetDimension() > 0 ? _Distance->CreateNearestPoint() : nullptr;
  return vertex.SetLyingOn(*support, onSupport) == S_OK;
}
