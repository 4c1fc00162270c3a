/*
 * Lays wires and points down on a polyhedral support. For wires, support and wires are turned into
 * polyhedral images, an overlay finds where the wire images run on the support, and an observer
 * hands each hit to the object that stands for the wire's cell. These objects then make the
 * result, edges before vertices, and fill the journals. The result is the prepared body if nothing
 * changed, or else a new one from the pieces. Points take a shorter way: a distance finder, made
 * at first use and kept until Clear(), gives the nearest cell within the tolerance.
 */
#include "ZEOQDPolyLayDownOnPolySupportTopExt.h"

#include <cmath>
#include <deque>

#include "QDPolyBodyServices/ZEOQDPolyBodyPart.h"
#include "QDPolyBodyServices/ZEOQDPolyOrientedCells.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyEdgeOverlaying.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyLayDownCells.h"
#include "conversion/ZEOQDPolyBodyPrivateAdapter.h"

ZEOQDPolyLayDownOnPolySupportTopExt::ZEOQDPolyLayDownOnPolySupportTopExt(ZEOGeoPolyFactory& factory,
                                                                         const ZEOTopData& topData, ZEOBody& body,
                                                                         ZEOBody& support)
    : ZEOQDPolyLayDownTopExt(factory, topData, body, support) {}
ZEOQDPolyLayDownOnPolySupportTopExt::~ZEOQDPolyLayDownOnPolySupportTopExt() = default;

void ZEOQDPolyLayDownOnPolySupportTopExt::Clear() {
  ZEOQDPolyLayDownTopExt::Clear();
  _Distance.reset();
}

// ---------------------------------------------------------------------------------------------------------------------
// Wires

// The vertices and edges of the wires, which are found by their images.
struct ZEOQDPolyLayDownOnPolySupportTopExt::WireCells {
  explicit WireCells(const ZEOQDPolyBodyAdapter& adapter);

  // Deques are needed here, because `elementOf` keeps pointers to the elements and these must not
  // move when more are added.
  std::deque<ZEOQDPolyLayDownVertex> vertices;
  std::deque<ZEOQDPolyLayDownEdge> edges;
  ZEOMapOfPtrToPtr elementOf;
};

ZEOQDPolyLayDownOnPolySupportTopExt::WireCells::WireCells(const ZEOQDPolyBodyAdapter& adapter) {
  // Vertices come first, since each edge looks up the elements of its two ends.
  for (ZEOQDPolyBodyPrivateAdapter::Iterator it(adapter, 0); !it.End(); ++it) {
    vertices.emplace_back(*it.GetVertexSource());
    elementOf.Insert(it.GetImage(), &vertices.back());
  }
  for (ZEOQDPolyBodyPrivateAdapter::Iterator it(adapter, 1); !it.End(); ++it) {
    short orientation = 1;
    // Tells whether the image runs like the source (1) or against it (-1).
    it.GetEdgeImage(&orientation);
    ZEOEdge& edge = *it.GetEdgeSource();
    auto* start = static_cast<ZEOQDPolyLayDownVertex*>(elementOf.Get(adapter.GetImage(*edge.GetStartVertex())));
    auto* end = static_cast<ZEOQDPolyLayDownVertex*>(elementOf.Get(adapter.GetImage(*edge.GetEndVertex())));
    // An edge needs both end elements, because its constructor counts itself at each.
    if (!start || !end) continue;
    edges.emplace_back(edge, orientation, *start, *end);
    elementOf.Insert(it.GetImage(), &edges.back());
  }
}

namespace {

using Context = ZEOQDPolyLayDownContext;

// Assigns the pieces to the cells from which they come.
class ZEOQDPolyLayDownOverlayObserver : public ZEOPolyBodyEdgeOverlaying::Observer {
 public:
  explicit ZEOQDPolyLayDownOverlayObserver(const ZEOMapOfPtrToPtr& elementOf) : _ElementOf(elementOf) {}

  HRESULT OverlayVertex(ZEOPolyCell& wireVertex, const Point& point) override {
    // The map holds untyped pointers, so the cast must name the very type that was inserted. That
    // holds because vertex images lead to vertex elements and edge images to edge elements. Cells
    // without an element are ignored.
    if (void* vertex = _ElementOf.Get(&wireVertex)) static_cast<ZEOQDPolyLayDownVertex*>(vertex)->SetPoint(Keep(point));
    return S_OK;
  }
  HRESULT OverlayEdge(ZEOPolyCell& wireEdge, ZEOIPolyCurve& onMesh, ZEOPolyCell& support, const Point& start,
                      const Point& end) override {
    if (void* edge = _ElementOf.Get(&wireEdge)) {
      // AddPiece() relies on the overlay to deliver the pieces of an edge in order. The curve is
      // shared, since it is used long after this call.
      static_cast<ZEOQDPolyLayDownEdge*>(edge)->AddPiece(
          {ZEORef<ZEOIPolyCurve>::Share(&onMesh), &support, {Keep(start), Keep(end)}});
    }
    return S_OK;
  }

 private:
  // Shares the mesh point to keep it beyond the call. The support cell is a plain pointer, which
  // is valid as long as LayDownWires() holds the image of the support.
  static Context::Point Keep(const Point& point) {
    return {ZEORef<ZEOIPolyPoint>::Share(&point.onMesh), &point.support, point.rank, point.share};
  }

  const ZEOMapOfPtrToPtr& _ElementOf;
};

}  // namespace

ZEOBody* ZEOQDPolyLayDownOnPolySupportTopExt::LayDownWires(ZEOBody& prepared) {
  // Points may have been removed from a wire that lay on the support. It may then be a little farther away than the
  // tolerance.
  const double excess = _Tolerance.LargeEpsgForLengthTest() / _Tolerance.ResolutionForLengthTest();
  // Treats the allowed distance and the excess as perpendicular: an excess of 0.1 makes the
  // tolerance about 1.005 times as large.
  const double tolerance = options.tolerance * std::hypot(1.0, excess);
  const std::unique_ptr<ZEOQDPolyBodyPrivateAdapter> ofSupport(
      ZEOQDPolyBodyPrivateAdapter::New(&_Support, GetSoftwareConfiguration()));
  const std::unique_ptr<ZEOQDPolyBodyPart> part = ZEOQDPolyBodyPart::NewToRead(_Support);
  if (part) {  // of thousands of faces, only few are near the wires
    // The part has to be placed and set before the adapter runs, so that just the faces near the
    // wires get an image. The margin of twice the tolerance leaves room for faces at the limit.
    part->SetPlace(prepared, 2 * tolerance);
    ofSupport->SetPart(part.get());
  }
  const std::unique_ptr<ZEOQDPolyBodyAdapter> ofWires(
      ZEOCreateQDPolyBodyAdapter(&prepared, GetSoftwareConfiguration()));
  ZEORef<ZEOPolyBody> support, wires;
  if (ofSupport->Run(support.Out(), 0) != S_OK || ofWires->Run(wires.Out(), 0) != S_OK) return nullptr;
  // Needs the images of the wires, so it has to follow the run of their adapter.
  WireCells cells(*ofWires);

  ZEOPolyBodyOverlayOptions overlayOptions;
  overlayOptions.SetSoftwareConfiguration(GetSoftwareConfiguration());
  overlayOptions.SetQDTolerance(_Tolerance);
  overlayOptions.SetOverlayTolerance(tolerance);
  ZEOQDPolyLayDownOverlayObserver observer(cells.elementOf);
  const HRESULT code =
      ZEOPolyBodyEdgeOverlaying(overlayOptions).Run(support.Get(), nullptr, wires.Get(), nullptr, observer);
  // Just negative codes are failures. Other codes go on, even if no piece was found; the cells are
  // then reported as deleted.
  if (code < 0) return nullptr;

  Context context{.factory = _PolyFactory,
                  .configuration = GetSoftwareConfiguration(),
                  .toolKit = _ToolKit,
                  .support = _Support,
                  .tolerance = tolerance + _Tolerance.EpsilonForLengthTest(),  // positions are rounded
                  .reportsModifications = _JournalMode == ModificationJournal,
                  .reportsSupports = _JournalMode == AdvancedCreationJournal,
                  .isCopy = IsCopy(prepared)};
  // Has to be filled before any cell is computed, since GetSupport() finds the cells of the
  // support through it.
  ofSupport->GetMapOfPolyCellToQDCell(context.supportOf, -1);
  // Edges go first, because their laid pieces give the end vertices the positions and counts that
  // these need.
  for (ZEOQDPolyLayDownEdge& edge : cells.edges) LayDownCell(edge, context);
  for (ZEOQDPolyLayDownVertex& vertex : cells.vertices) LayDownCell(vertex, context);
  return BuildResult(cells, prepared);
}

// Computes the cell once and then describes the same result to each journal that exists. The cell
// tracker also gets the vertices between pieces.
void ZEOQDPolyLayDownOnPolySupportTopExt::LayDownCell(ZEOQDPolyLayDownCell& cell, Context& context) {
  cell.Compute(context);
  if (ZEOKVXJournalList* journal = GetWorkingJournal()) cell.FillJournal(*journal, context, false);
  if (ZEOKVXJournalList* tracked = GetCellTrackerWorkingJournal()) cell.FillJournal(*tracked, context, true);
}

ZEOBody* ZEOQDPolyLayDownOnPolySupportTopExt::BuildResult(const WireCells& cells, ZEOBody& prepared) {
  ZEOQDPolyOrientedCells pieces;
  bool isUnchanged = true, isCovering = true;
  for (const ZEOQDPolyLayDownEdge& edge : cells.edges) {
    // Pieces have the direction of their source, so they also take over its orientation in the
    // wire.
    for (ZEOCell* piece : edge.GetResults()) pieces.Append(*piece, edge.GetOrientation());
    isUnchanged &= edge.IsUnchanged();
    isCovering &= edge.IsCovered();
  }
  for (const ZEOQDPolyLayDownVertex& vertex : cells.vertices) {
    // Vertices with edges come into the result through the pieces, so just lone ones are added
    // here.
    if (!vertex.IsLone()) continue;
    if (vertex.IsLaid()) {
      pieces.Append(vertex.GetSource(), 1);
    } else {
      isUnchanged = isCovering = false;
    }
  }
  // An edge that was cut but has no gap makes the body changed and still covering. A gap or a lost
  // point makes it neither unchanged nor covering.
  if (!isUnchanged) return BuildResultOfPieces(pieces, isCovering);
  SetOutcome(BodyHasBeenLaidDown, AfterComputationResultIsLayDown, true);
  return &prepared;
}

// ---------------------------------------------------------------------------------------------------------------------
// Points

bool ZEOQDPolyLayDownOnPolySupportTopExt::LayDownVertex(ZEOVertex& vertex) {
  // The outer level of `_Distance` tells whether the finder was requested, the inner one whether
  // it exists. A failed creation is thus not repeated for each point.
  if (!_Distance) _Distance = MeasureDistance();
  ZEOMathPoint point;
  return *_Distance && vertex.GetPoint(point) == S_OK && ZEOQDPolyLayOnNearestCell(vertex, point, **_Distance);
}

ZEORef<ZEOIPQDDistancePointBody> ZEOQDPolyLayDownOnPolySupportTopExt::MeasureDistance() const {
  ZEOTopData topData(GetSoftwareConfiguration());
  const std::unique_ptr<ZEOQDPolyBodyPart> part = ZEOQDPolyBodyPart::NewToRead(_Support);
  // Limits the search to faces near the body if the support can be read in parts; otherwise the
  // finder gets the whole support.
  if (part) part->SetPlace(_Body, 2 * options.tolerance);
  ZEORef<ZEOIPQDDistancePointBody> distance(
      part ? ZEOPQDCreateDistancePointBody(part->CollectNearFaces().cells, &topData)
           : ZEOPQDCreateDistancePointBody(&_Support, &topData));
  // This limit makes the finder the test for the tolerance: a point farther away finds no cell and
  // isn't laid. It is set once, so a new tolerance takes effect after Clear().
  if (distance) distance->SetMaxDistance(options.tolerance);
  return distance;
}
