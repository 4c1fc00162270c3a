/*
 * Offsets each wire of a polyhedral body as the trace of a draft. The operator's setters fill one
 * set of options, and the run turns them into a draft per wire, lets an engine offset that wire,
 * and collects the new wires in one body. Unless all points are to be kept, an optimizer then
 * simplifies this body. The engines write into one shared set of couplings between input and
 * result, which must follow the optimizer's changes before a caller takes them. The same options
 * are also recorded in a stream, read back from it, and dumped as text.
 */
#include "public/ZEOQDPolyDraftOffsetWireTopOper.h"

#include <algorithm>
#include <optional>
#include <vector>

#include "QDPolyBodyServices/ZEOQDPolyProfileBodyBuilder.h"
#include "QDPolyBodyServices/ZEOQDPolyWireLayout.h"
#include "WQ2CLAMP/ZEOError.h"
#include "ZEOGeometricObjects/ZEOGeoPolyCurve.h"
#include "ZEOGeometricObjects/ZEOKVXDebug.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOMathematics/ZEOMathConstants.h"
#include "ZEOMathematics/ZEOMathPlane.h"
#include "ZEOQDPolyDraftOffsetWireEngine.h"
#include "ZEOQDPolySideDump.h"
#include "extrusion/ZEOQDPolyStepOptions.h"
#include "framework/ZEOQDPolyCreateOperator.h"
#include "framework/ZEOQDPolyDump.h"
#include "framework/ZEOQDPolyLoader.h"
#include "framework/ZEOQDPolySubOperator.h"
#include "framework/ZEOQDPolyVariables.h"
#include "public/ZEOQDPolyWireOptimizerTopOper.h"

// The implementation object. Uses an engine for each wire, and an optimizer for all.
class ZEOQDPolyDraftOffsetWireTopExt : public ZEOQDPolyOperTopExt {
  ZEO_POLY_EXTENSION(ZEOQDPolyDraftOffsetWireTopExt, "PolyDraftOffsetWire")

  ZEOQDPolyDraftOffsetWireTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData, ZEOBody& wireBody,
                                 const ZEOMathPlane& plane, unsigned char isClientPlane)
      : ZEOQDPolyOperTopExt(factory, topData), _WireBody(wireBody), _Plane(plane), _ClientPlane(isClientPlane) {}

  // Values that belong to vertices.
  template <class Value>
  struct Local {
    // Entry k of this list, which counts from 1, belongs to values[k - 1]. Only Append may add to
    // either of them, or the ranks no longer fit.
    ZEOListPtrZEOVertex vertices;
    std::vector<Value> values;
    ZEOMapOfPtrToInt rankOf;  // by vertex: the rank of its latest value

    int Size() const { return vertices.Size(); }
    void Append(ZEOVertex& vertex, const Value& value) {
      vertices.Append(&vertex);
      values.push_back(value);
      // The size is read after both additions, so it is the 1-based rank of the new entry. If a
      // vertex gets 0.1, another one 0.2, and the first one then 0.3, its rank changes from 1 to 3
      // and Find returns 0.3. The entry with 0.1 stays in the lists, and is still recorded and
      // dumped.
      rankOf.Set(&vertex, Size());
    }
    // Returns null if the vertex has no value.
    const Value* Find(const ZEOVertex& vertex) const {
      const int rank = rankOf.Get(&vertex);
      return rank > 0 ? &values[rank - 1] : nullptr;
    }
  };
  struct Options {
    short draftSide = ZEOSideRight;
    double draftAngle = 0;
    // Unset differs from 0: with a client plane, an unset value means a draft by height, while 0
    // means a draft by a length of 0.
    std::optional<double> offsetValue;
    unsigned char coneEnvelope = 0, innerLoopsRemoval = 0, filiation = 0, roundedMode = 1;
    unsigned char smoothBisectorMode = ZEOQDPolyVariables::ZEOQDPolyDraftOffsetWire_SmoothBisectorMode != 0;
    std::optional<unsigned char> planarInterpolation;  // if it isn't set, the configuration decides
    int journalInfo = 0;
    bool keepsAllPoints = false;
    Local<double> angles, offsets;
    Local<ZEOMathDirection> directions;
    Local<ZEOQDPolyDraft::Deviation> deviations;
  };
  Options options;
  const ZEOQDPolyOffsetWireCouplings& GetCouplings() const { return _Couplings; }
  ZEOQDPolyOffsetWireCouplings& GetCouplings() { return _Couplings; }

  // While a record is read: all vertices of the first three kinds of local values, and those of the deviations.
  ZEOListPtrZEOVertex recordedVertices, recordedEnds;

  int RunOperator() override;
  void Clear() override;
  void ManageVersioning() override;
  // DescribeRecord passes numbers up to 8 as the versions of its fields, so this number has to
  // grow with any field that is added there.
  short GetRecordVersion() const override { return 8; }
  void RequireDefinitionOfInputAndOutputObjects() override;
  void DescribeRecord(ZEOQDPolyRecord& record) override;
  void DumpExt(ZEOKVXOutput& out) override;
  using ZEOQDPolyOperTopExt::DumpOutputExt;
  void DumpOutputExt(ZEOKVXOutput& out) override;

 private:
  HRESULT OffsetWire(ZEOWire& wire, ZEOBody& result);
  ZEOQDPolyDraft ReadDraft(const ZEOWire& wire) const;
  HRESULT OptimizeResultWires(ZEOBody*& body, ZEOQDPolyWorkingObjects& working);
  void CarryCouplings(const ZEOQDPolyWireOptimizerTopOper& optimizer);

  void BuildDebugProfileBodies();
  void AddDebugBody(ZEOBody* body, int red, int green, int blue);

  template <class Value, class Write>
  void DumpLocal(ZEOKVXOutput& out, const char* title, const Local<Value>& local, const char* heading,
                 const char* label, Write write) const;

  ZEOBody& _WireBody;
  ZEOMathPlane _Plane;  // its normal is the draft direction
  unsigned char _ClientPlane;
  unsigned char _PlanarInterpolation = 0;  // for this run
  ZEOQDPolyOffsetWireCouplings _Couplings;
  ZEOQDPolyWorkingObjects _DebugBodies;  // until the next run
};

// RunOperator starts with this, so that the couplings of an earlier run don't mix with those that
// the engines append. The reset also wipes the filiation flag, which is why it is set again from
// the options. A filiation option that was enabled after an earlier run therefore takes effect in
// the next one.
void ZEOQDPolyDraftOffsetWireTopExt::Clear() {
  ZEOQDPolyOperTopExt::Clear();
  _Couplings = {};
  _Couplings.hasFiliation = options.filiation;
  _DebugBodies.RemoveAll();
}

// Has to run before ReadDraft, which copies the mode into each draft. The caller's choice comes
// before the versioning level, and the variable can change the outcome of both: a negative value
// switches the mode off and 2 or more switches it on, even against the caller. A value of 1 only
// decides if the caller made no choice, and 0 changes nothing.
void ZEOQDPolyDraftOffsetWireTopExt::ManageVersioning() {
  const int forced = ZEOQDPolyVariables::ZEOQDPolyDraftOffsetWire_PlanarInterpolation;
  _PlanarInterpolation = options.planarInterpolation.value_or(
      CheckVersioningLevel(ZEOKVXVersionLevel_QDPolyDraftOffset_PlanarInterpolation));
  if (forced < 0) _PlanarInterpolation = 0;
  if (forced == 1 && !options.planarInterpolation) _PlanarInterpolation = _VersioningHelp.IsConfigLevelBestSoFar();
  if (forced >= 2) _PlanarInterpolation = 1;
}

int ZEOQDPolyDraftOffsetWireTopExt::RunOperator() {
  Clear();
  if (_WireBody.GetDimension() != 1) return Fail("QDPolyInPolyBody_InvalidInput_ERR_9230");
  if (ZEOQDPolyVariables::ZEOQDPolyDraftOffsetWire_CreateDbgProfileBody != 0 && !_ClientPlane)
    BuildDebugProfileBodies();
  ZEOQDPolyWorkingObjects working;
  // The body stays among the working objects until Release passes it on, so none of the early
  // returns below has to deal with it.
  ZEOBody* body = working.Add(_PolyFactory.CreateBody());
  const ZEOListPtrZEODomain wires = _WireBody.GetDomains(1);
  for (int k = 1; k <= wires.Size(); ++k) {
    if (OffsetWire(static_cast<ZEOWire&>(*wires[k]), *body) < 0) return E_FAIL;
    // The wires share the first 80 percent, and the optimizer reports from 80 to 100. After the
    // second of four wires, the value is 80 * 2 / 4 = 40. A negative return value ends the run.
    if (SetProgressionValue(80.0 * k / wires.Size()) < 0) return E_FAIL;
  }
  // This looks at the result of all wires together. A wire that adds nothing while its engine
  // succeeds is accepted, as long as another wire adds a domain.
  if (body->GetNbDomains() == 0) {
    Fail("QDPolyInOffsetWithoutResult");
    GetPendingError()->SetNLSAdviceParams("The wire can't be moved aside that far.");
    return E_FAIL;
  }
  // The body is passed by reference, because the optimizer may replace it. The line below then
  // releases whichever body is current.
  if (!options.keepsAllPoints && OptimizeResultWires(body, working) < 0) return E_FAIL;
  SetResult(working.Release(body));
  return S_OK;
}

HRESULT ZEOQDPolyDraftOffsetWireTopExt::OffsetWire(ZEOWire& wire, ZEOBody& result) {
  if (!ZEOQDPolyWireLayout::CanLayOut(wire)) return E_FAIL;
  ZEOQDPolyOffsetWireOptions engineOptions;
  engineOptions.side = options.draftSide;
  engineOptions.isRounded = options.roundedMode;
  engineOptions.hasSmoothBisectors = options.smoothBisectorMode;
  engineOptions.removesInnerLoops = options.innerLoopsRemoval;
  engineOptions.journal = GetWorkingJournal();
  engineOptions.journalInfoNumber = options.journalInfo;
  // All engines of a run get the same couplings and the same journal, so the entries of the wires
  // follow each other in the order of the domains.
  engineOptions.couplings = &_Couplings;
  ZEOQDPolyDraftOffsetWireEngine engine(GetSoftwareConfiguration(), _PolyFactory, _WireBody, wire, _Plane,
                                        engineOptions, ReadDraft(wire));
  const HRESULT code = engine.Run();
  // The wires are taken even if Run failed. In that case RunOperator returns before it releases
  // the body, so they never become part of a result.
  for (ZEOWire* offset : engine.TakeOffsetWires()) result.AddDomain(*offset);
  return code < 0 ? Fail("QDPolyInOffsetWithoutResult") : code;
}

// With a plane, the wire is drafted by height, unless the caller gave a length.
ZEOQDPolyDraft ZEOQDPolyDraftOffsetWireTopExt::ReadDraft(const ZEOWire& wire) const {
  ZEOQDPolyDraft draft;
  draft.angle = options.draftAngle;
  // Without a client plane, the plane only stands for a direction and passes through the origin,
  // so there is no height to reach. The length is then always set, to 0 if need be, and IsByHeight
  // is false.
  if (!_ClientPlane || options.offsetValue) draft.length = options.offsetValue.value_or(0);
  draft.coneEnvelope = options.coneEnvelope;
  draft.planarInterpolation = _PlanarInterpolation;
  ZEOMathDirection2D direction;
  // In a closed wire, ranks 0 and the number of edges mean the same vertex, so it is read only
  // once. With four edges, a closed wire is read at ranks 1 to 4, and an open one at 0 to 4. The
  // order along the wire matters, because a direction may be taken from the vertex before.
  for (int rank = wire.IsClosed() ? 1 : 0; rank <= wire.GetNbEdges(); ++rank) {
    const ZEOVertex& vertex = *wire.GetVertex(rank);
    if (const double* angle = options.angles.Find(vertex)) draft.angles[&vertex] = *angle;
    if (const double* length = options.offsets.Find(vertex)) draft.lengths[&vertex] = *length;
    if (const ZEOMathDirection* local = options.directions.Find(vertex)) {
      // The products with the two axes of the plane drop the part along its normal. With axes
      // along x and y, (0.6, 0, 0.8) becomes (0.6, 0), whose norm is large enough to give a
      // direction, while (0, 0, 1) becomes (0, 0) and doesn't.
      const ZEOMathVector2D inPlane(*local * _Plane.GetFirstDirection(), *local * _Plane.GetSecondDirection());
      // A direction that isn't visible in the plane repeats the previous one.
      if (inPlane.Norm() > _Tolerance.LargeEpsgForAngleTest()) direction = ZEOMathDirection2D(inPlane);
      draft.directions[&vertex] = direction;
    }
  }
  // Equal values count as one. But if only lengths or only angles vary, vertices without values of their own still
  // follow the others in the plane.
  const auto readCommonValue = [](const auto& local, double margin, auto& everywhere) {
    if (local.empty()) return true;
    // The local values are compared with each other, not with the value for the whole wire. If the
    // draft angle is 0.2 and the only two local angles are both 0.1, the common value is 0.1 and
    // replaces 0.2 for the whole wire. An empty map leaves the general value as it is.
    const auto [least, most] = std::ranges::minmax_element(local, {}, [](const auto& value) { return value.second; });
    if (most->second - least->second > margin) return false;
    everywhere = least->second;
    return true;
  };
  if (readCommonValue(draft.angles, _Tolerance.EpsgForAngleTest(), draft.angle) &&
      readCommonValue(draft.lengths, _Tolerance.EpsgForLengthTest(), draft.length)) {
    // The maps are cleared only if both kinds have a common value, because the engine takes empty
    // maps to mean that all points move in the same way. A common length has been stored in
    // draft.length by then, so clearing the lengths doesn't turn the draft into one by height.
    draft.angles.clear();
    draft.lengths.clear();
  }
  ZEOVertex* ends[2];
  // Only an open wire has two extremities. For a closed one the draft is returned without
  // deviations, whatever the caller appended.
  if (wire.GetExtremities(ends[0], ends[1]) != 2) return draft;
  // If an end has several deviations, the first one is used.
  for (const int end : {0, 1}) {
    // Locate finds the first entry of the vertex, whereas Find would return its latest one, as it
    // does for angles, lengths and directions.
    const int rank = options.deviations.vertices.Locate(ends[end]);
    if (rank > 0) draft.deviations[end] = options.deviations.values[rank - 1];
  }
  return draft;
}

HRESULT ZEOQDPolyDraftOffsetWireTopExt::OptimizeResultWires(ZEOBody*& body, ZEOQDPolyWorkingObjects& working) {
  ZEOQDPolySubOperator optimizer(MakeChildTopData(), [&](ZEOTopData* topData) {
    return ZEOCreatePolyWireOptimizerTopOper(&_PolyFactory, topData, body);
  });
  if (!optimizer) return E_FAIL;
  optimizer->EnableHighTolerance();
  optimizer->EnableGeometryMapping();
  if (RunSubOperator(optimizer, 80, 100) != S_OK) return E_FAIL;
  // If the optimizer returns the body that it was given, the edges are still the same, so the
  // couplings remain valid and there is no journal to insert.
  if (optimizer.GetResult() == body) return S_OK;
  CarryCouplings(*optimizer.operator->());
  InsertJournalOf(optimizer);
  // The new body joins the working objects, so that RunOperator can release it in the same way as
  // the one it made itself.
  body = working.Add(optimizer.TakeResult());
  return S_OK;
}

// Points that were in line with others are no longer coupled: between couplings, lengths decide.
void ZEOQDPolyDraftOffsetWireTopExt::CarryCouplings(const ZEOQDPolyWireOptimizerTopOper& optimizer) {
  for (std::size_t k = 0; k < _Couplings.offsetEdges.size(); ++k) {
    ZEORef<ZEOQDPolySetOfEdgePtPositions>&input = _Couplings.inputEdges[k], &offset = _Couplings.offsetEdges[k];
    ZEORawCollint oldRanks, newRanks;
    ZEOCell* image = optimizer.ReadImage(offset->GetEdge(), &oldRanks, &newRanks);
    if (image == &offset->GetEdge()) continue;
    // Ranks of points start at 1, hence the extra entry. Points that the optimizer removed keep 0,
    // which can't be a rank. If oldRanks is 1, 3 and newRanks is 1, 2, the table maps 1 to 1 and 3
    // to 2, and leaves 2 at 0.
    std::vector<int> rankOf(offset->GetEdge().GetPolyCurve()->GetNbPoints() + 1);
    for (int i = 1; i <= oldRanks.Size(); ++i) rankOf[oldRanks[i]] = newRanks[i];

    ZEORawCollint inputPositions, offsetPositions;
    for (int i = 1; i <= offset->GetEdgeCurvePositions().Size(); ++i) {
      const int position = input->GetEdgeCurvePositions()[i], rank = rankOf[offset->GetEdgeCurvePositions()[i]];
      const int size = inputPositions.Size();
      // Skips pairs whose offset point is gone, and pairs that equal the last one kept. With the
      // table above, input positions 4, 5, 6 coupled with offset positions 1, 2, 3 become 4, 6 and
      // 1, 2. A pair that repeats only one of its two positions is kept, since one point may be
      // coupled with several.
      if (rank == 0 || (size > 0 && inputPositions[size] == position && offsetPositions[size] == rank)) continue;
      inputPositions.Append(position);
      offsetPositions.Append(rank);
    }
    // Both sets are rebuilt together, because position i of one belongs to position i of the other
    // and DumpOutputExt reads them with a single index. The input keeps its edge, while the offset
    // side now refers to the edge that replaced the old one.
    input.Reset(new ZEOQDPolySetOfEdgePtPositions(input->GetEdge(), inputPositions));
    offset.Reset(new ZEOQDPolySetOfEdgePtPositions(static_cast<ZEOEdge&>(*image), offsetPositions));
  }
}

// ---------------------------------------------------------------------------------------------------------------------
// Debug output that environment variables request

// Shows the draft at each vertex that has a value of its own, and the paths of the ends that are moved elsewhere. The
// bodies are kept if the variable is above 1.
void ZEOQDPolyDraftOffsetWireTopExt::BuildDebugProfileBodies() {
  // The builder gets no side of its own, so the side is put into the signs of the angles and local
  // directions. On the right side, an angle of 0.2 is passed as -0.2 and a local direction is
  // reversed.
  const int side = options.draftSide == ZEOSideRight ? -1 : 1;
  ZEOQDPolyProfileBodyBuilder builder(_WireBody, ZEOMathDirection(_Plane.GetNormal()), _PolyFactory,
                                      GetSoftwareConfiguration());
  ZEOListPtrZEOVertex vertices = options.angles.vertices;
  // A vertex may have values of several kinds, so it is added only once and gets a single profile.
  // Kinds that it lacks are filled with the general values below.
  for (const ZEOListPtrZEOVertex& others : {options.offsets.vertices, options.directions.vertices}) {
    for (ZEOVertex* vertex : others) vertices.AppendOnce(vertex);
  }
  for (ZEOVertex* vertex : vertices) {
    const double *angle = options.angles.Find(*vertex), *length = options.offsets.Find(*vertex);
    const ZEOMathDirection* local = options.directions.Find(*vertex);
    // The vector (1, 0, 0) only fills the variable if there is no local direction. The builder
    // gets a null pointer in that case.
    const ZEOMathDirection direction(local ? side * *local : ZEOMathVector(1, 0, 0));
    builder.AppendVertexProfile(*vertex, side * (angle ? *angle : options.draftAngle),
                                length ? *length : options.offsetValue.value_or(0), local ? &direction : nullptr);
  }
  ZEOBody* profiles = nullptr;
  // A failure here, or for a line below, only means that the body isn't shown. It doesn't affect
  // the result of the run.
  if (builder.Run(profiles) == S_OK) AddDebugBody(profiles, 15, 0, 0);
  for (int k = 1; k <= options.deviations.Size(); ++k) {
    ZEOVertex* const ends[] = {options.deviations.vertices[k],
                               _ToolKit.BuildPolyVertexInSpace(options.deviations.values[k - 1].target)};
    ZEOBody* line = nullptr;
    if (_ToolKit.BuildLinearBodyBetweenPolyVertices(ends, line) == S_OK) AddDebugBody(line, 0, 0, 15);
  }
}

void ZEOQDPolyDraftOffsetWireTopExt::AddDebugBody(ZEOBody* body, int red, int green, int blue) {
  ZEOKVXDebug::PutColor(body, red, green, blue);
  if (ZEOQDPolyVariables::ZEOQDPolyDraftOffsetWire_CreateDbgProfileBody <= 1) _DebugBodies.Add(body);
}

// ---------------------------------------------------------------------------------------------------------------------
// The record

void ZEOQDPolyDraftOffsetWireTopExt::RequireDefinitionOfInputAndOutputObjects() {
  // The order is part of the record: the wire body is the first input, which the loader asks for
  // by its rank, and the vertices follow in the order in which DescribeRecord reads the angles,
  // offsets and directions. The ends with deviations form a separate group, which becomes
  // recordedEnds when reading. A change of order here needs the same change there.
  AddInputBody(&_WireBody, ZEOReadInput);
  AddInputObjects(ZEOListPtrZEOIKVXObject(options.angles.vertices), ZEOReadInput);
  AddInputObjects(ZEOListPtrZEOIKVXObject(options.offsets.vertices), ZEOReadInput);
  AddInputObjects(ZEOListPtrZEOIKVXObject(options.directions.vertices), ZEOReadInput);
  AddInputObjects(ZEOListPtrZEOIKVXObject(options.deviations.vertices), ZEOFurtherInput);
}

namespace {

// Records a list of values at vertices, with `nbNumbers` numbers for each value. When reading, the vertices are the
// first ones in `recorded`, and are removed from there.
template <class Values, class Write, class Read>
void DescribeLocal(ZEOQDPolyRecord& record, const char* countLabel, const char* label, int nbNumbers, short since,
                   ZEOListPtrZEOVertex& recorded, Values& local, Write write, Read read) {
  // When writing, this is the number of values. When reading, the recorded number replaces it, and
  // the size of `recorded` is passed along because each value takes one vertex from that list.
  int count = local.Size();
  record.Count(countLabel, count, recorded.Size(), since);
  if (count == 0 || !record.IsSound()) return;
  ZEORawColldouble numbers;
  for (const auto& value : local.values) write(value, numbers);
  record.Doubles(label, nbNumbers * count, numbers, since);
  // Writing ends here. When reading, a wrong number of values stops before any vertex is taken, so
  // that the loop can't read beyond the numbers.
  if (!record.IsReading() || numbers.Size() != nbNumbers * count) return;
  for (int k = 0; k < count; ++k) {
    ZEOVertex* vertex = recorded[1];
    // The vertex is removed even if it is null, so that the next value, and the next list that
    // shares `recorded`, start at the right one.
    recorded.RemoveAt(1);
    record.Require(vertex);
    // Each value starts nbNumbers after the previous one. With three numbers per direction, the
    // second direction (k = 1) begins at index 3.
    if (vertex) local.Append(*vertex, read(numbers.Data() + nbNumbers * k));
  }
}

void AppendCoordinates(const ZEOMathVector& vector, ZEORawColldouble& numbers) {
  for (const double number : {vector.GetX(), vector.GetY(), vector.GetZ()}) numbers.Append(number);
}

}  // namespace

void ZEOQDPolyDraftOffsetWireTopExt::DescribeRecord(ZEOQDPolyRecord& record) {
  record.Boolean("_ClientPlane", _ClientPlane);
  if (_ClientPlane) {
    record.Plane("ScreenPlane", _Plane);
  } else {
    ZEOMathDirection direction(_Plane.GetNormal());
    record.Direction("DraftDirection", direction);
    // Only the normal is recorded in this case. The plane through the origin is the same one that
    // the creating function makes from a direction.
    if (record.IsReading()) _Plane = ZEOMathPlane({0, 0, 0}, direction);
  }
  record.Double("DraftAngle", options.draftAngle);
  record.Short("DraftSide", options.draftSide);
  record.Boolean("ConeEnvelopeMode", options.coneEnvelope);
  record.Boolean("InnerLoopsRemoval", options.innerLoopsRemoval);
  record.Boolean("RoundedMode", options.roundedMode);
  record.Switch("_SmoothBisectorMode", options.smoothBisectorMode, 5);
  unsigned char planarInterpolation = options.planarInterpolation.value_or(_PlanarInterpolation);
  record.Boolean("_PlanarInterpolation", planarInterpolation, 6);
  // When reading, the flag starts with the mode that was just read, which gives it a meaning if
  // the record has no such field: a recorded 1 then counts as the caller's choice, and a 0 leaves
  // the decision to ManageVersioning. When writing, it tells whether the caller chose.
  unsigned char isSet = record.IsReading() ? planarInterpolation : options.planarInterpolation.has_value();
  record.Boolean("_PlnInterpolHasBeenSet", isSet, 7);
  if (isSet) options.planarInterpolation = planarInterpolation;
  record.Boolean("OffsetVtxFiliation", options.filiation, 3);
  if (record.Optional("ClientOffsetValue", options.offsetValue)) record.Length("OffsetValue", *options.offsetValue);

  // Converts lengths to the scale of the reading session. It applies to local offsets and to the
  // coordinates of deviation targets, but not to angles and directions, which have no length. With
  // a ratio of 1000, a recorded local offset of 2 becomes 2000.
  const double ratio = record.GetScaleRatio();
  const auto write = [](double value, ZEORawColldouble& numbers) { numbers.Append(value); };
  DescribeLocal(record, "NbLocalAngleValues", "LocalAngleValues", 1, 2, recordedVertices, options.angles, write,
                [](const double* numbers) { return *numbers; });
  DescribeLocal(record, "NbLocalOffsetValues", "LocalOffsetValues", 1, 2, recordedVertices, options.offsets, write,
                [=](const double* numbers) { return ratio * *numbers; });
  DescribeLocal(record, "NbLocalDirections", "LocalDirectionCoord", 3, 4, recordedVertices, options.directions,
                AppendCoordinates, [](const double* xyz) { return ZEOMathDirection(xyz[0], xyz[1], xyz[2]); });
  // The three lists above must have used up all their vertices. A rest means that the counts don't
  // fit the recorded inputs. When writing, the list is empty from the start.
  record.Require(recordedVertices.Size() == 0);

  ZEORawCollint types;
  for (const ZEOQDPolyDraft::Deviation& deviation : options.deviations.values) types.Append(deviation.type);
  DescribeLocal(
      record, "NbLocalDeviations", "LocalDeviationCoord", 3, 8, recordedEnds, options.deviations,
      [](const auto& deviation, auto& numbers) { AppendCoordinates(ZEOMathVector(deviation.target), numbers); },
      [=](const double* xyz) {
        // The type is recorded in a list of its own, so each deviation starts with 0 until the
        // loop below fills in the type.
        return ZEOQDPolyDraft::Deviation{{ratio * xyz[0], ratio * xyz[1], ratio * xyz[2]}, 0};
      });
  if (options.deviations.Size() > 0) record.Longs("DevTypes", options.deviations.Size(), types, 8);
  // When reading, either list may be shorter than expected, and the smaller size keeps the loop
  // within both. When writing, each type is merely stored back into the deviation it came from.
  for (int k = 1; k <= std::min(types.Size(), options.deviations.Size()); ++k) {
    options.deviations.values[k - 1].type = types[k];
  }
}

// ---------------------------------------------------------------------------------------------------------------------
// Dumps

template <class Value, class Write>
void ZEOQDPolyDraftOffsetWireTopExt::DumpLocal(ZEOKVXOutput& out, const char* title, const Local<Value>& local,
                                               const char* heading, const char* label, Write write) const {
  out << title << kvxsetw(3) << local.Size() << "\n";
  if (local.Size() == 0) return;
  out << heading << "\n";
  for (int k = 1; k <= local.Size(); ++k) {
    out << label << kvxsetw(2) << k << "] = " << ZEOQDPolyNameAndTag{local.vertices[k]} << "\n";
    write(local.values[k - 1]);
  }
  out << "\n";
}

void ZEOQDPolyDraftOffsetWireTopExt::DumpExt(ZEOKVXOutput& out) {
  ZEOQDPolyOperTopExt::DumpExt(out);
  ZEOQDPolyDumpHeading(out, 32, "#    ZEOQDPolyDraftOffsetWire     ", GetSoftwareConfiguration());
  const auto writeFlag = [&out](const char* label, bool value) { out << label << (value ? " TRUE \n" : " FALSE \n"); };
  const auto writeAngle = [&out](double angle) {
    out << kvxsetw(6) << angle << " Equivalent angle (degrees) = " << kvxsetw(6) << angle * ZEORadianToDegree << "\n";
  };
  out << "  * Wire Body  = " << ZEOQDPolyNameAndTag{&_WireBody} << "\n";
  if (_ClientPlane) {
    out << "  Target Plane  = " << _Plane << "\n";
  } else {
    out << "  Draft Direction  = " << _Plane.GetNormal() << "\n";
  }
  out << " Offset Vertex Filiation Option = " << (options.filiation ? " << ENABLED >> \n" : " >> DISABLED << \n");
  writeFlag(" Inner Loops Removal = ", options.innerLoopsRemoval);
  writeFlag(" Cone Envelope Behavior = ", options.coneEnvelope);
  writeFlag(" Rounded Mode = ", options.roundedMode);
  writeFlag(" Smooth Bisector Mode = ", options.smoothBisectorMode);
  // Tells what the caller chose, not which mode the run ends up with. The latter also depends on
  // the versioning level and the variable, and is decided in ManageVersioning.
  const char* const interpolation = !options.planarInterpolation   ? "internally set by versioning during Run() "
                                    : *options.planarInterpolation ? "has been ENABLED by the caller "
                                                                   : "has been DISABLED by the caller ";
  out << " Planar Interpolation Mode " << interpolation << "\n\n  Draft Side  = ";
  ZEOQDPolyDumpSide(out, options.draftSide);
  out << "\n\n  Draft Angle (radian)   = ";
  writeAngle(options.draftAngle);
  DumpLocal(out, " Nb local angles associated to initial vertices = ", options.angles,
            "  Local specification of angle values   = ", "  * Spec Vertex [", [&](double angle) {
              out << "  Local Draft Angle (radian)   = ";
              writeAngle(angle);
            });
  out << "\n  Offset Value   = ";
  if (options.offsetValue) {
    out << kvxsetw(6) << *options.offsetValue << "\n";
  } else {
    out << " NONE !\n";
  }
  DumpLocal(out, " Nb local offset values associated to initial vertices = ", options.offsets,
            "  Local specification of offset values   = ", "  * Spec Vertex [",
            [&](double value) { out << "  Local offset value (mm)   = " << kvxsetw(6) << value << "\n"; });
  DumpLocal(out, "\n Nb local planar directions associated to initial vertices = ", options.directions,
            "\n  Local specification of planar direction   = ", "  * Spec Vertex [",
            [&](const ZEOMathDirection& value) { out << "  Local Planar Direction  = " << value << "\n"; });
  DumpLocal(out, "\n Nb local deviation associated to initial wires extremities = ", options.deviations,
            "\n  Local deviation at wire extremity = ", "  * Spec wire extremity Vertex [",
            [&](const ZEOQDPolyDraft::Deviation& value) {
              // The names start at type -1, so type + 1 is the index: -1 gives CUT, 0 gives MOVE,
              // and 2 gives the last name. Other types must not reach the array, hence the range
              // check before it is used.
              const char* const names[] = {"CUT", "MOVE", "EXTRAPOLATE", "GENERATE A CIRCLE ARC"};
              out << "  Local Target Point  = " << value.target << " with deviation type = "
                  << (value.type < -1 || value.type > 2 ? "UNEXPECTED VALUE" : names[value.type + 1]) << "\n";
            });
}

void ZEOQDPolyDraftOffsetWireTopExt::DumpOutputExt(ZEOKVXOutput& out) {
  ZEOQDPolyOperTopExt::DumpOutputExt(out);
  if (!GetResult()) return;
  const ZEOQDPolyOffsetWireCouplings& all = _Couplings;
  if (all.inputVertices.Size() > 0) {
    out << " Nb couples of vertices = " << kvxsetw(3) << all.inputVertices.Size() << "\n";
    for (int k = 1; k <= all.inputVertices.Size(); ++k) {
      out << " couple [" << kvxsetw(4) << k << " ] = { Input Vertex Tag = " << kvxsetw(6)
          << all.inputVertices[k]->GetTag() << ", Output Vertex Tag = " << kvxsetw(6) << all.offsetVertices[k]->GetTag()
          << " }\n";
    }
    out << "\n";
  }
  if (!all.inputEdges.empty()) out << " Nb couples of edges = " << kvxsetw(3) << int(all.inputEdges.size()) << "\n";
  for (std::size_t k = 0; k < all.inputEdges.size(); ++k) {
    const ZEORawCollint &input = all.inputEdges[k]->GetEdgeCurvePositions(),
                        &offset = all.offsetEdges[k]->GetEdgeCurvePositions();
    out << " couple [" << kvxsetw(4) << int(k) + 1 << " ] = { Input Edge Tag = " << kvxsetw(6)
        << all.inputEdges[k]->GetEdge().GetTag() << ", Output Edge Tag = " << kvxsetw(6)
        << all.offsetEdges[k]->GetEdge().GetTag() << " }";
    for (int i = 1; i <= input.Size(); ++i) {
      // Starts a new line before pairs 1, 11, 21 and so on, so that a line holds at most ten
      // pairs.
      if (i % 10 == 1) out << "\n                              ";
      out << " BiPts#" << i << " = { " << input[i] << "," << offset[i] << " } ";
    }
    out << "\n";
  }
  if (all.vertices.Size() == 0) return;
  out << "\n Nb offset vertices = " << kvxsetw(3) << all.vertices.Size() << "\n";
  for (int k = 1; k <= all.vertices.Size(); ++k) {
    out << " Offset vertex Tag [" << kvxsetw(4) << k << " ] = " << kvxsetw(6) << all.vertices[k]->GetTag();
    for (const auto* points : {&all.firstPoints, &all.secondPoints}) {
      // An offset vertex can have up to two points on the input, and an entry without a point is
      // null. The lists of points have one entry per offset vertex, so they are indexed by the
      // rank of the vertex.
      const ZEOQDPolyPointOnWire* point = (*points)[k - 1].Get();
      if (!point) continue;
      ZEOCrvParam param;
      // The support is null if the point isn't inside an edge but at a vertex, which is then the
      // cell itself. The parameter is only set in the first case.
      if (const ZEOEdge* edge = point->GetCellPoint().GetEdgePointSupport(param)) {
        out << " Parameter = " << kvxsetw(10) << param.GetParam() << " on original Edge Tag = " << kvxsetw(6)
            << edge->GetTag() << "  ";
      } else {
        out << " Original Vertex Tag = " << kvxsetw(6) << point->GetCellPoint().GetCell().GetTag() << "  ";
      }
    }
    out << "\n";
  }
  out << "\n";
}

// ---------------------------------------------------------------------------------------------------------------------
// The operator

ZEO_POLY_OPERATOR_SOURCE(ZEOQDPolyDraftOffsetWireTopOper)

using Oper = ZEOQDPolyDraftOffsetWireTopOper;

void Oper::SetDraftAngle(double angle) { GetExtension().options.draftAngle = angle; }
void Oper::SetDraftSide(short side) { GetExtension().options.draftSide = side; }
// Any call, even with 0, makes the draft one by length. With a client plane, leaving this call out
// is the only way to reach the plane by height, apart from local offset values, which also switch
// to lengths.
void Oper::SetOffsetValue(double value) { GetExtension().options.offsetValue = value; }
void Oper::SetRoundedMode(unsigned char on) { GetExtension().options.roundedMode = on; }
// Passing 0 is a choice as well: it keeps the versioning level from switching the mode on.
void Oper::SetPlanarInterpolationMode(unsigned char on) { GetExtension().options.planarInterpolation = on; }
void Oper::EnableConeEnvelopeBehavior() { GetExtension().options.coneEnvelope = 1; }
void Oper::EnableInnerLoopsRemoval() { GetExtension().options.innerLoopsRemoval = 1; }
void Oper::EnableOffsetVerticesFiliation() { GetExtension().options.filiation = 1; }
void Oper::EnableSmoothBisectorMode() { GetExtension().options.smoothBisectorMode = 1; }
void Oper::SetAdditionalJournalInfo(int number) { GetExtension().options.journalInfo = number; }
void ZEOQDPolyKeepAllPoints(Oper& offset) {
  // Skips OptimizeResultWires, so points in line with others stay in the result, and the couplings
  // remain as the engines wrote them.
  static_cast<ZEOQDPolyDraftOffsetWireTopExt&>(offset.GetPolyOperExtension()).options.keepsAllPoints = true;
}

void Oper::AppendLocalDraftAngle(ZEOVertex& vertex, double angle) {
  // The vertex isn't checked here. ReadDraft looks values up by the vertices of the wires, so a
  // value at any other vertex doesn't change the result.
  GetExtension().options.angles.Append(vertex, angle);
}
void Oper::AppendLocalOffsetValue(ZEOVertex& vertex, double value) {
  GetExtension().options.offsets.Append(vertex, value);
}
void Oper::AppendLocalPlanarDirection(ZEOVertex& vertex, const ZEOMathDirection& direction) {
  GetExtension().options.directions.Append(vertex, direction);
}
void Oper::AppendLocalDeviation(ZEOVertex& vertex, const ZEOMathPoint& target, int type) {
  // Takes effect only at an end of an open wire, since ReadDraft looks for deviations nowhere
  // else.
  GetExtension().options.deviations.Append(vertex, {target, type});
}

void Oper::GetCouplingVertices(ZEOListPtrZEOVertex& input, ZEOListPtrZEOVertex& offset) const {
  // These are copies, so this can be called repeatedly, unlike the two methods below, which empty
  // what they return.
  input = GetExtension().GetCouplings().inputVertices;
  offset = GetExtension().GetCouplings().offsetVertices;
}

// Passes the references to the caller.
template <class T>
static void HandOver(std::vector<ZEORef<T>>& owned, ZEORawCollPV& taken) {
  taken.RemoveAll();
  // Detach gives up the reference without releasing it, so the caller now has to release each
  // object. Clearing the vector afterwards only drops empty references. A second call returns
  // empty lists until the operator runs again.
  for (ZEORef<T>& object : owned) taken.Append(object.Detach());
  owned.clear();
}

void Oper::GetCouplingPointsOnEdges(ZEORawCollPV& input, ZEORawCollPV& offset) {
  HandOver(GetExtension().GetCouplings().inputEdges, input);
  HandOver(GetExtension().GetCouplings().offsetEdges, offset);
}

void Oper::GetOffsetVerticesFiliation(ZEOListPtrZEOVertex& offset, ZEORawCollPV& first, ZEORawCollPV& second) {
  // The vertices are taken out together with their points, because DumpOutputExt uses the number
  // of vertices to index the points. Vertices left behind would make it read beyond the emptied
  // vectors.
  offset = std::exchange(GetExtension().GetCouplings().vertices, {});
  HandOver(GetExtension().GetCouplings().firstPoints, first);
  HandOver(GetExtension().GetCouplings().secondPoints, second);
}

Oper* ZEOCreatePolyDraftOffsetWireTopOper(ZEOGeoFactory* factory, ZEOTopData* topData, ZEOBody* wireBody,
                                          const ZEOMathDirection& direction) {
  if (!ZEOQDPolyArePolyhedral(wireBody)) return nullptr;
  // The last argument becomes _ClientPlane. With 0, the position of the plane has no meaning, and
  // the wire is drafted by length.
  return ZEOQDPolyCreateTopOperator<Oper>(factory, topData, *wireBody, ZEOMathPlane({0, 0, 0}, direction), 0);
}

Oper* ZEOCreatePolyDraftOffsetWireTopOper(ZEOGeoFactory* factory, ZEOTopData* topData, ZEOBody* wireBody,
                                          const ZEOMathPlane& screenPlane) {
  if (!ZEOQDPolyArePolyhedral(wireBody)) return nullptr;
  return ZEOQDPolyCreateTopOperator<Oper>(factory, topData, *wireBody, screenPlane, 1);
}

extern "C" ZEO_OPERATORS_API ZEOKVXOperator* ZEOLoadPolyDraftOffsetWire(ZEOKVXStream& stream, short level,
                                                                        short version) {
  ZEOQDPolyTopLoader loader(stream, level, version);
  // The default direction only serves to create the object. DescribeRecord replaces the plane in
  // either of its branches, along with the flag that tells which kind it is.
  Oper* loaded = ZEOCreatePolyDraftOffsetWireTopOper(loader.GetFactory(), &loader.GetTopData(),
                                                     loader.GetReadInput<ZEOBody>(1), ZEOMathDirection());
  if (loaded) {
    auto& extension = static_cast<ZEOQDPolyDraftOffsetWireTopExt&>(loaded->GetPolyOperExtension());
    // Both lists must be filled before DescribeRecord reads the local values, because it takes the
    // vertices from them. Selecting by type leaves out the wire body, which is also among the read
    // inputs, and keeps the recorded order.
    extension.recordedVertices = ZEOQDPolyTopLoader::Select<ZEOVertex>(loader.GetReadInputs());
    extension.recordedEnds = ZEOQDPolyTopLoader::Select<ZEOVertex>(loader.GetFurtherInputs());
  }
  return loader.Finish(loaded);
}
