/*
 * Thins the polylines of a body's edges by dropping points that are superfluous within a
 * tolerance, and rebuilds only the wires that contain a changed edge. One reducer goes through the
 * edges wire by wire; then edges that began to cross by losing points get their old shape back,
 * and after that the new wires and the new body are made. The list _EdgeData and its index
 * _PositionOfEdge connect these steps: an edge counts as changed exactly if it has an entry there,
 * and ReadImage returns the input itself for the others. Nothing may therefore change that list
 * once the first wire is built.
 */
#include "ZEOQDPolyWireOptimizerTopExt.h"

#include <algorithm>
#include <cmath>

#include "PolyWireEdgeBuilder.h"
#include "PolyWirePointReducer.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeoPolyCurve.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOMathStream/ZEOSoftwareConfiguration.h"
#include "ZEOMathematics/ZEOMathConstants.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyMeetingFinder.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOPolyhedralObjects/ZEOPolyLine.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyObjects/ZEOQDPolyTrace.h"
#include "framework/ZEOQDPolyWorkingObjects.h"

namespace {

constexpr const char* MappingLabel = "ZEOQDPolyWireOptimizerTopExt::BuildGeometryMapping";

double Square(double value) { return value * value; }

void TraceMapping(const PolyWirePoints& points, const ZEORawCollint& inputs, const ZEORawCollint& outputs) {
  if (ZEOQDPolyVars::qdpolytracesactive == 0) return;
  QDPOLYTRA("%s LInputGeometryIndices %d elts / %d total\n", MappingLabel, inputs.Size(), points.Size());
  const auto traceRow = [&](const char* title, const auto& valueAt) {
    QDPOLYTRA("%s %s", MappingLabel, title);
    for (int k = 1; k <= inputs.Size(); ++k) QDPOLYTRANI(" %4d", static_cast<int>(valueAt(k)));
    QDPOLYTRANI("\n");
  };
  traceRow("LInputGeometryIndices ", [&](int k) { return inputs[k]; });
  traceRow("LOutputGeometryIndices", [&](int k) { return outputs[k]; });
  traceRow("_LCurEdgeStatus       ", [&](int k) { return points.GetStatus(inputs[k]); });
}

}  // namespace

int ZEOQDPolyWireOptimizerTopExt::RunOperator() {
  const ZEOQDPolyTraceBlock block("%s", "ZEOQDPolyWireOptimizerTopExt::RunOperator");
  QDPOLYTRA("Reminder : set qdpolytracesactive>=2 for traces\n");
  Clear();
  SetResult(BuildNewBody());
  DumpSummary(ZEOKVXOutput::GetOut());
  return 0;
}

ZEOBody* ZEOQDPolyWireOptimizerTopExt::BuildNewBody() {
  _EdgeData.clear();
  _PositionOfEdge.RemoveAll();
  _NewWires.RemoveAll();

  const ZEOListPtrZEODomain domains = _Body.GetDomains();
  QDPOLYTRA("Body(T%u) has %d domain(s)\n", _Body.GetTag(), domains.Size());
  PolyWirePointReducer reducer = ManageChordalDeviation();
  ZEOListPtrZEOWire wires;
  for (ZEODomain* domain : domains) {
    // Domains that are no wires give null here. They are not thinned, and go into a new body as
    // they are.
    auto* wire = ZEOKVXCast<ZEOWire>(domain);
    if (wire && OptimizeEdges(*wire, reducer)) wires.Append(wire);
  }
  ZEOQDPolyWorkingObjects made;  // deletes new edges that no wire uses
  // This has to come before RestoreCrossingEdges, which erases entries and with them the pointers
  // to edges that are no longer wanted.
  for (const EdgeData& data : _EdgeData) made.Add(data.newEdge);
  RestoreCrossingEdges();
  for (ZEOWire* wire : wires) BuildNewWire(*wire);
  // Replacements are reported after the crossings are settled, so the journal has none that was
  // taken back.
  for (const EdgeData& data : _EdgeData) Report(ZEOKVXJournal::Modification, {data.inputEdge}, {data.newEdge});
  _LargestDegenGroup = reducer.GetLargestDegenGroup();
  _LargestColinGroup = reducer.GetLargestColinGroup();
  // Without a new wire, the result is the input body itself and not a copy.
  if (_NewWires.IsEmpty()) {
    QDPOLYTRA("ZEOQDPolyWireOptimizerTopExt::BuildNewBody : body unchanged\n");
    return &_Body;
  }
  ZEOBody* newBody = _PolyFactory.CreateBody();
  for (ZEODomain* domain : domains) {
    auto* wire = ZEOKVXCast<ZEOWire>(domain);
    newBody->AddDomain(wire ? *ReadImage(*wire) : *domain);
  }
  return newBody;
}

// All limits are passed as squares, to be compared with squared lengths and sines. An explicit
// chordal deviation takes precedence over the high tolerance, which only counts if no deviation
// above zero is set.
PolyWirePointReducer ZEOQDPolyWireOptimizerTopExt::ManageChordalDeviation() const {
  double squareResolution = _Tolerance.SquareResolutionForLengthTest();
  if (options.hasHighTolerance && !HasChordalDeviation()) {
    squareResolution = _Tolerance.SquareLargeResolutionForLengthTest();
  }
  // The deviation cannot fall below the resolution. With a resolution of 0.001, a requested 0.0005
  // still gives 0.000001, whereas 0.01 gives 0.0001.
  const double squareDeviation =
      HasChordalDeviation() ? std::max(squareResolution, Square(options.chordalDeviation)) : squareResolution;
  QDPOLYTRA(
      "ZEOQDPolyWireOptimizerTopExt::ManageChordalDeviation _SquareResForLengthTest=%f _SquareDevForLengthTest=%f\n",
      squareResolution, squareDeviation);
  // The limit is the sine of 22.5 degrees, squared, which is about 0.1464, plus a small margin.
  const double squareMaxAngleSin = Square(std::sin(ZEOPI / 8)) + _Tolerance.LargeEpsgForRelativeTest();
  return PolyWirePointReducer({squareResolution, squareDeviation, Square(_Tolerance.LargeEpsgForLengthTest()),
                               _Tolerance.SquareEpsgForLengthTest(), squareMaxAngleSin, options.hasAngularCriterion,
                               CheckVersioningLevel(ZEOKVXVersionLevel_QDPolyWireOptimizer_CrossingSimplif) != 0});
}

// Returns false if one of the edges has no polyline. The wire then stays as it is.
bool ZEOQDPolyWireOptimizerTopExt::OptimizeEdges(ZEOWire& wire, PolyWirePointReducer& reducer) {
  QDPOLYTRA("Wire(T%u) has %d edge(s)\n", wire.GetTag(), wire.GetNbEdges());
  // All edges are checked before the first one is thinned, so a refused wire adds no entries of
  // its own.
  for (ZEOEdge* side : wire.GetOrientedCells<ZEOEdge>()) {
    if (!side->GetPolyCurve()) return false;
  }
  for (ZEOEdge* edge : wire.GetOrientedCells<ZEOEdge>()) {
    // A tag other than zero restricts the thinning to the one edge that has it.
    const unsigned int onlyTag = ZEOQDPolyVars::qdpolywireoptimedgetag;
    if (onlyTag && onlyTag != edge->GetTag()) continue;
    // An edge that is shared by wires, or used twice in one, must not get a second entry and a
    // second replacement. One that lost nothing has no entry, and is simply examined again.
    if (!FindEdgeData(*edge)) OptimizeEdge(*edge, reducer);
  }
  return true;
}

// Edges that run within a few resolutions of each other may cross after points were removed. These edges then keep
// their points, unless they crossed before.
void ZEOQDPolyWireOptimizerTopExt::RestoreCrossingEdges() {
  // The search is limited to runs with the normal resolution, and it takes two edges to make a
  // pair.
  if (_EdgeData.empty() || options.hasHighTolerance || HasChordalDeviation() || _Body.GetCells(1).Size() < 2) return;
  const Pairs crossing = FindCrossingEdges(true);
  if (crossing.empty()) return;
  // The old shapes are searched only if the new ones cross, which spares most of the work in the
  // usual case.
  const Pairs before = FindCrossingEdges(false);
  ZEOSetOfPtr restored;
  for (const auto& pair : crossing) {
    // An edge that meets itself is ignored here, as is a pair that crossed with its old shapes.
    if (pair.first == pair.second || before.contains(pair)) continue;
    restored.Insert(pair.first);
    restored.Insert(pair.second);
  }
  // Without its entry, an edge is its own image again. Erasing shifts the later entries, so the
  // index is rebuilt: of three entries, the third moves to position 2 if the second goes.
  std::erase_if(_EdgeData, [&](const EdgeData& data) { return restored.Contains(data.inputEdge); });
  _PositionOfEdge.RemoveAll();
  for (std::size_t k = 0; k < _EdgeData.size(); ++k) {
    _PositionOfEdge.Insert(_EdgeData[k].inputEdge, static_cast<int>(k + 1));
  }
}

// Returns pairs of input edges that cross, either with their new shapes or with the old ones.
auto ZEOQDPolyWireOptimizerTopExt::FindCrossingEdges(bool areThinned) const -> Pairs {
  const ZEORef<ZEOPolyBody> image(ZEOPolyBody::NewNative(0));
  ZEOMapOfPtrToPtr vertices, inputs;
  // Each vertex of the body is copied once, so edges that are joined in the body are joined in the
  // copy too.
  const auto getVertex = [&](const ZEOVertex* vertex) {
    ZEOPolyVertex* known = nullptr;
    if (!vertices.Locate(vertex, known)) vertices.Insert(vertex, known = image->MakeVertex());
    return known;
  };
  for (ZEOCell* cell : _Body.GetCells(1)) {
    const auto& edge = static_cast<ZEOEdge&>(areThinned ? *ReadImage(*cell, nullptr, nullptr) : *cell);
    short onCurve = 1;
    const ZEOGeoPolyCurve* curve = edge.GetPolyCurve(&onCurve);
    if (!curve) continue;
    ZEOListValZEOMathPoint points;
    curve->GetPoints(&points);
    ZEOPolyVertex *start = getVertex(edge.GetStartVertex()), *end = getVertex(edge.GetEndVertex());
    // The points come in the order of the curve. If the edge runs against it, its ends are swapped
    // to fit the first and the last point.
    if (onCurve == -1) std::swap(start, end);
    // The copy leads back to the input cell even if the new shape was used. Only so can the pairs
    // of both searches be compared.
    inputs.Insert(image->MakeEdge(ZEORef(ZEOPolyCreatePolyLine(points)).Get(), start, end), cell);
  }
  ZEOPolyMeetingFinder finder(_Tolerance);
  finder.Run(*image);
  Pairs pairs;
  for (const ZEOPolyMeeting& meeting : finder.GetMeetings()) {
    // The smaller pointer comes first, so a pair found as (A, B) and as (B, A) is a single entry.
    pairs.insert(std::minmax({inputs.Get(meeting.cell[0]), inputs.Get(meeting.cell[1])}));
  }
  return pairs;
}

void ZEOQDPolyWireOptimizerTopExt::BuildNewWire(ZEOWire& wire) {
  bool isChanged = false;
  for (const ZEOEdge* edge : wire.GetOrientedCells<ZEOEdge>()) isChanged = isChanged || FindEdgeData(*edge);
  if (!isChanged) {
    QDPOLYTRA("ZEOQDPolyWireOptimizerTopExt::BuildNewWire : wire unchanged\n");
    return;
  }
  ZEOWire* newWire = _PolyFactory.CreateWire();
  // The order and the orientations of the old wire are kept. Edges without an entry are their own
  // images, so both wires share them.
  for (const auto& [edge, orientation] : wire.GetOrientedCells()) {
    newWire->AddCell(*ReadImage(*edge, nullptr, nullptr), orientation);
  }
  _NewWires.Insert(&wire, newWire);
}

void ZEOQDPolyWireOptimizerTopExt::OptimizeEdge(ZEOEdge& edge, PolyWirePointReducer& reducer) {
  // This refers to the reducer's own points, which Load fills anew for each edge. Whatever is
  // needed of them must be taken before the next edge.
  PolyWirePoints& points = reducer.GetPoints();
  points.Load(*edge.GetPolyCurve());
  const int nbPoints = points.Size();
  QDPOLYTRA("ZEOEdge(T%u) has %d point(s)\n", edge.GetTag(), nbPoints);
  int nbDegenerate = 0;
  // Passes are repeated until one removes nothing, as a removal can create new short bars. If 100
  // points lose 6, then 2, then none, nbDegenerate is 8 and the search for colinear bars starts
  // with 92.
  for (int pass = 0; const int nbPtsRemoved = reducer.ProcessDegenerateBarGroups(pass); ++pass) {
    nbDegenerate += nbPtsRemoved;
    QDPOLYTRA("ZEOEdge(T%u) Degen removed %d pts, before %d, now %d, nbPasses %d\n", edge.GetTag(), nbDegenerate,
              nbPoints, nbPoints - nbDegenerate, pass + 1);
  }
  QDPOLYTRA("Degenerate bars : %d points removed\n", nbDegenerate);
  const int nbColinear = reducer.RemoveColinearBars();
  QDPOLYTRA("ZEOEdge(T%u) Colin removed %d pts, before %d, now %d\n", edge.GetTag(), nbColinear,
            nbPoints - nbDegenerate, nbPoints - nbDegenerate - nbColinear);
  if (nbDegenerate + nbColinear > 0) return BuildNewEdge(edge, points, nbDegenerate, nbColinear);
  QDPOLYTRA("ZEOQDPolyWireOptimizerTopExt::OptimizeEdge : edge unchanged\n");
}

void ZEOQDPolyWireOptimizerTopExt::BuildNewEdge(ZEOEdge& edge, const PolyWirePoints& points, int nbDegenerate,
                                                int nbColinear) {
  PolyWireEdgeBuilder builder(_PolyFactory, edge, points);
  ZEOEdge* newEdge = builder.BuildNewEdge();
  // Without a new edge there is no entry either, so the old one stays in its wires.
  if (!newEdge) return;
  // Points that moved by more than the resolution no longer lie on the supports.
  if (!HasChordalDeviation()) builder.CarryLyingOn();

  EdgeData& data = CreateEdgeData(edge, *newEdge);
  data.nbDegenerate = nbDegenerate;
  data.nbColinear = nbColinear;
  if (options.mapsGeometry) BuildGeometryMapping(points, data);
}

ZEOQDPolyWireOptimizerTopExt::EdgeData& ZEOQDPolyWireOptimizerTopExt::CreateEdgeData(ZEOEdge& edge, ZEOEdge& newEdge) {
  // The returned reference points into the vector, and is valid only until the next entry is
  // added.
  EdgeData& data = _EdgeData.emplace_back();
  // The entry is already in the list, so its size is the position counted from 1. Zero remains
  // free to mean that an edge has no entry.
  _PositionOfEdge.Insert(&edge, static_cast<int>(_EdgeData.size()));
  data.inputEdge = &edge;
  data.newEdge = &newEdge;
  data.nbPoints = newEdge.GetPolyCurve()->GetNbPoints();
  return data;
}

// A merged point has the rank of the point into which it was merged, a removed one has none.
void ZEOQDPolyWireOptimizerTopExt::BuildGeometryMapping(const PolyWirePoints& points, EdgeData& data) {
  QDPOLYTRA("%s %s(T%u)\n", MappingLabel, data.inputEdge->GetTypeName(), data.inputEdge->GetTag());
  // The new rank is the number of pertinent points so far. If 1, 3 and 5 are pertinent, 2 is
  // removed and 4 is merged, the input ranks 1 3 4 5 go with the output ranks 1 2 2 3.
  int newRank = 0;
  for (int rank = 1; rank <= points.Size(); ++rank) {
    if (points.GetStatus(rank) == PolyWirePoints::Removed) continue;
    if (points.IsPertinent(rank)) ++newRank;
    data.LInputGeometryIndices.Append(rank);
    data.LOutputGeometryIndices.Append(newRank);
    POLY_WIRE_TRACE("%s in %d out %d status %d\n", MappingLabel, rank, newRank, points.GetStatus(rank));
  }
  TraceMapping(points, data.LInputGeometryIndices, data.LOutputGeometryIndices);
}

// ---------------------------------------------------------------------------------------------------------------------
// Images

const ZEOQDPolyWireOptimizerTopExt::EdgeData* ZEOQDPolyWireOptimizerTopExt::FindEdgeData(const ZEOCell& edge) const {
  const int position = _PositionOfEdge.Get(&edge);
  return position ? &_EdgeData[position - 1] : nullptr;
}

ZEOCell* ZEOQDPolyWireOptimizerTopExt::ReadImage(ZEOCell& cell, ZEORawCollint* inputRanks,
                                                 ZEORawCollint* outputRanks) const {
  // The ranks are appended to what the lists hold. For an edge without an entry the lists stay
  // untouched, which a caller can use to recognise it.
  const EdgeData* data = FindEdgeData(cell);
  if (!data) return &cell;
  if (inputRanks) inputRanks->Append(data->LInputGeometryIndices);
  if (outputRanks) outputRanks->Append(data->LOutputGeometryIndices);
  return data->newEdge;
}

ZEOWire* ZEOQDPolyWireOptimizerTopExt::ReadImage(ZEOWire& wire) const {
  ZEOWire* newWire = &wire;
  _NewWires.Locate(&wire, newWire);
  return newWire;
}
