/*
 * Sets new vertices at given lengths along a wire, counted from a reference vertex. RunOperator
 * measures the wire first, because the reference and the offsets are turned into lengths from its
 * start. It then locates the reference, works out the lengths and adds a vertex for each. The
 * first place that can't take a vertex ends the series, and those set before it remain the result.
 * Vertices, positions and tangents are also kept in lists that can be queried after the run.
 */
#include "public/ZEOQDPolyOffsetVtxOnWireTopOper.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <optional>
#include <vector>

#include "QDPolyBodyServices/ZEOQDPolyBasicGeoServices.h"
#include "QDPolyBodyServices/ZEOQDPolyBodiesMapping.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOPolyhedralObjects/ZEOPolyPoint.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyObjects/ZEOQDPolyTrace.h"
#include "framework/ZEOQDPolyCreateOperator.h"
#include "framework/ZEOQDPolyDump.h"
#include "framework/ZEOQDPolyLoader.h"
#include "framework/ZEOQDPolyWorkingObjects.h"

// The implementation object. All places are lengths from the start of the wire.
class ZEOQDPolyOffsetVtxOnWireTopExt : public ZEOQDPolyOperTopExt {
  ZEO_POLY_EXTENSION(ZEOQDPolyOffsetVtxOnWireTopExt, "PolyOffsetVtxOnWire")

  ZEOQDPolyOffsetVtxOnWireTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData, ZEOWire& wire,
                                 ZEOVertex& reference)
      : ZEOQDPolyOperTopExt(factory, topData), _Wire(wire), _RefVertex(reference) {}

  struct Options {
    std::optional<double> length;  // otherwise the lengths below are used
    ZEOLengthType lengthType = ZEOLengthAbsolute;
    // Each value counts from the reference, not from the value before: 10 and then 4 go forward by
    // 10 and back by 6.
    ZEORawColldouble arcLengths;
    double toleranceFactor = 1;
    unsigned char repeatsLast = 0, isReverse = 0, extrapolates = 0, liesOnWire = 0;
    ZEOBody* wireBody = nullptr;
  };
  Options options;

  struct Results {
    ZEOListPtrZEOVertex vertices;
    ZEOListValZEOMathPoint points;
    ZEOListValZEOMathVector tangents;
    // Set only if a vertex was placed beyond an end of an open wire. If there are several, the
    // last one counts.
    std::optional<double> extrapolatedLength;
  };
  const Results& GetResults() const { return _Results; }

  int RunOperator() override;
  void Clear() override {
    ZEOQDPolyOperTopExt::Clear();
    _Results = {};
  }
  void ReactToConvertResultBody(const ZEOQDPolyBodiesMapping& mapping) override;
  void RequireDefinitionOfInputAndOutputObjects() override;
  void DescribeRecord(ZEOQDPolyRecord& record) override;
  void DumpExt(ZEOKVXOutput& out) override;

 private:
  void MeasureWire();
  std::vector<double> GetLengths() const;
  std::optional<double> LocateReference() const;
  bool IsOnEdgeBefore(int vertex, int step, int heading) const;
  bool AddVertex(double place, int step, int heading, ZEOBody& body);
  bool AddVertexBeyond(double place, ZEOBody& body);
  ZEOVertex& CreateVertex(ZEOGeometry& point, const ZEOMathPoint& position, const ZEOMathVector& tangent,
                          ZEOBody& body);

  ZEOWire& _Wire;
  ZEOVertex& _RefVertex;
  // It has one entry more than the wire has edges: edges of 3 and 4 give 0, 3, 7, and edge r runs
  // from entry r - 1 to entry r. On a closed wire the first and last entries stand for the same
  // vertex.
  std::vector<double> _LengthAt;  // from the start to each vertex of the wire
  bool _IsClosed = false;
  Results _Results;
};

int ZEOQDPolyOffsetVtxOnWireTopExt::RunOperator() {
  Clear();
  MeasureWire();
  const std::optional<double> reference = LocateReference();
  if (!reference) return E_FAIL;
  ZEOQDPolyWorkingObjects working;
  ZEOBody* body = working.Add(_PolyFactory.CreateBody());
  const std::vector<double> lengths = GetLengths();
  int heading = options.isReverse ? -1 : 1;
  for (std::size_t k = 0; k < lengths.size(); ++k) {
    // The difference from the previous length tells which way the step goes, and that decides the
    // edge if it ends at a wire vertex. Lengths 0, 10, 4 give the steps 0, 1, -1. A step of 0
    // keeps the heading, which at first comes from `isReverse`.
    const double length = lengths[k] - (k > 0 ? lengths[k - 1] : 0);
    const int step = length > 0 ? 1 : length < 0 ? -1 : 0;
    if (step != 0) heading = step;
    if (!AddVertex(*reference + lengths[k], step, heading, *body)) break;
    if (k % 64 == 0 && SetProgressionValue(100.0 * static_cast<double>(k) / static_cast<double>(lengths.size())) < 0) {
      return E_FAIL;
    }
  }
  // Ending the series early is no error as long as one vertex was set.
  if (_Results.vertices.Size() == 0) return Fail("QDPolyInOffsetWithoutResult");
  for (ZEOVertex* vertex : _Results.vertices) ReportCreation({}, vertex);
  SetResult(working.Release(body));
  return S_OK;
}

void ZEOQDPolyOffsetVtxOnWireTopExt::MeasureWire() {
  _IsClosed = _Wire.IsClosed();
  _LengthAt.assign(1, 0);
  for (const ZEOEdge* edge : _Wire.GetOrientedCells<ZEOEdge>())
    _LengthAt.push_back(_LengthAt.back() + edge->GetLength());
}

// Returns the lengths from the reference vertex, negative against the wire.
std::vector<double> ZEOQDPolyOffsetVtxOnWireTopExt::GetLengths() const {
  const double whole = _LengthAt.back(), resolution = _Tolerance.ResolutionForLengthTest();
  if (options.length) {
    // A relative length is a share of the wire: 0.25 on a wire of length 40 gives 10. A value
    // within the tolerance becomes exactly 0, so that RunOperator sees no step.
    const double length = options.lengthType == ZEOLengthRelative ? whole * *options.length : *options.length;
    return {std::abs(length) > options.toleranceFactor * resolution ? length : 0};
  }
  std::vector<double> lengths(options.arcLengths.begin(), options.arcLengths.end());
  // Only the last length is used here, as the distance between vertices that start at the
  // reference.
  if (options.repeatsLast && !lengths.empty()) {
    constexpr const char* Name = "ZEOQDPolyOffsetVtxOnWireTopExt::UpdateSamplingData";
    double step = lengths.back();
    lengths.clear();
    // The lower bound keeps the quotient below from growing without limit. A step of zero or less
    // leads to -1 and so to no lengths.
    if (step > 0) step = std::max(step, resolution);
    // The resolution is added so that rounding doesn't drop a vertex at the very end. A wire of 10
    // with step 3 gives 3, hence the lengths 0, 3, 6, 9.
    int last = step > 0 ? static_cast<int>((resolution + whole) / step) : -1;
    QDPOLYTRA("%s Closed wire    %s\n", Name, ZEOQDPolyTrueFalse(_IsClosed));
    QDPOLYTRA("%s WireLength     %f\n", Name, whole);
    QDPOLYTRA("%s SamplingLength %f\n", Name, step);
    // On a closed wire of length 9 with step 3, the last length 3 * 3 = 9 would set a second
    // vertex at the reference, so 3 becomes 2 and 0, 3, 6 remain.
    if (_IsClosed && whole - last * step <= resolution) {  // it would return to the reference
      QDPOLYTRA("%s Closed wire and ratio L/S %f : n == %d => %d\n", Name, whole / step, last, last - 1);
      --last;
    }
    QDPOLYTRA("%s n intervals    %d\n", Name, last);
    for (int k = 0; k <= last; ++k) lengths.push_back(k * step);
  }
  if (options.isReverse) {
    for (double& length : lengths) length = -length;
  }
  return lengths;
}

// Returns the place on the wire nearest to the reference vertex.
std::optional<double> ZEOQDPolyOffsetVtxOnWireTopExt::LocateReference() const {
  const int rank = _Wire.LocateVertex(_RefVertex);
  QDPOLYTRA("%s _VertexRank    %d\n", "ZEOQDPolyOffsetVtxOnWireTopExt::IdentifyVertexRankInWire", rank);
  if (rank >= 0) return _LengthAt[rank];
  ZEOMathPoint point;
  if (_RefVertex.GetPoint(point) < 0) return {};
  std::optional<double> place;
  double nearest = HUGE_VAL;
  int edgeRank = 0;
  for (const auto& [edge, inWire] : _Wire.GetOrientedCells<ZEOEdge>()) {
    // The rank moves on before the edge can be skipped, or later edges would get the wrong start.
    const double start = _LengthAt[edgeRank++];
    short onCurve = 1;
    const ZEOGeoPolyCurve* curve = edge->GetPolyCurve(&onCurve);
    double distance;
    ZEOListValZEOCrvParam params;
    if (!curve || !ZEOQDPolyBasicGeoServices::ProjectPointOnPolyCurve(GetSoftwareConfiguration(), point, *curve,
                                                                      distance, params)) {
      continue;
    }
    // A later edge must be nearer by more than the tolerance, so the first of several equally near
    // edges wins, as at a vertex they share.
    if (params.Size() == 0 || distance >= nearest - _Tolerance.LargeEpsgForLengthTest()) continue;
    nearest = distance;
    const double along = params[1].GetParam();
    // The parameter counts along the curve, which can run against the wire. For an edge that
    // starts at 10 with a curve of length 4, the value 1 gives 11 if both orientations agree and
    // 10 + 4 - 1 = 13 otherwise.
    place = start + (inWire == onCurve ? along : curve->GetLength() - along);
  }
  return place;
}

// Returns whether a new vertex at a vertex of the wire lies on the edge before that. It lies on the edge over which the
// step led there or, without a step, on the next one in the direction of the steps.
bool ZEOQDPolyOffsetVtxOnWireTopExt::IsOnEdgeBefore(int vertex, int step, int heading) const {
  // A step forward arrives over the edge before the vertex. The first vertex has such an edge only
  // on a closed wire, where it is the last one.
  if (step > 0) return vertex > 0 || _IsClosed;
  if (step == 0 && heading < 0) return vertex > 0;
  // A step back arrives over the edge after the vertex, which only the last vertex of an open wire
  // lacks.
  return vertex == _Wire.GetNbEdges() && !_IsClosed;
}

// Returns false if no vertex can be added: the position is off the wire, and `extrapolates` isn't set.
bool ZEOQDPolyOffsetVtxOnWireTopExt::AddVertex(double place, int step, int heading, ZEOBody& body) {
  const double whole = _LengthAt.back(), tolerance = options.toleranceFactor * _Tolerance.ResolutionForLengthTest();
  // The division below needs a length above zero.
  if (whole <= tolerance) return false;
  if (_IsClosed) {
    // Brings the place into a single round: on a wire of length 10, -3 becomes 7 and 12 becomes 2.
    // A closed wire therefore never extrapolates.
    place -= whole * std::floor(place / whole);
  } else if (place < -tolerance || place > whole + tolerance) {
    return options.extrapolates && AddVertexBeyond(place, body);
  }

  // The nearest vertex of the wire, and the edge on which the place lies.
  const int count = _Wire.GetNbEdges();
  // The first entry not below the place is the end of its edge. With entries 0, 3, 7 the place 4
  // gives `next` 2 and thus edge 2, while the nearest vertex is 1, since 4 - 3 is less than 7 - 4.
  const auto behind = std::ranges::lower_bound(_LengthAt, place);
  // The place may exceed an open wire by up to the tolerance, and the search then ends behind the
  // last entry.
  const int next = std::min(static_cast<int>(behind - _LengthAt.begin()), count);
  const int nearest = next > 0 && place - _LengthAt[next - 1] < _LengthAt[next] - place ? next - 1 : next;
  const bool isAtVertex = std::abs(_LengthAt[nearest] - place) <= tolerance;
  int edgeRank = std::max(next, 1);
  if (isAtVertex) {
    const bool isAtEnd = IsOnEdgeBefore(nearest, step, heading);
    // On a closed wire the edge before vertex 0 is the last one, and the edge after the last
    // vertex is edge 1. The place has to move to the matching end of that edge: with entries 0, 3,
    // 7, a step forward to vertex 0 gives edge 2 and place 7, so `along` is 7 - 3 = 4.
    edgeRank = isAtEnd ? (nearest > 0 ? nearest : count) : (nearest < count ? nearest + 1 : 1);
    place = _LengthAt[isAtEnd ? edgeRank : edgeRank - 1];
  }

  short inWire = 1, onCurve = 1;
  ZEOEdge* edge = _Wire.GetEdge(edgeRank, &inWire);
  ZEOGeoPolyCurve* curve = edge->GetPolyCurve(&onCurve);
  if (!curve) return false;
  const double along = std::clamp(place - _LengthAt[edgeRank - 1], 0.0, curve->GetLength());
  const ZEOCrvParam param = curve->ParamAtLength(inWire == onCurve ? along : curve->GetLength() - along);
  ZEOMathPoint position;
  ZEOMathDirection tangent;
  if (curve->EvalPoint(param, position) < 0 || curve->EvalTangent(param, tangent) < 0) return false;
  // The tangent is given along the wire, whichever way the curve runs.
  if (inWire != onCurve) tangent.Reverse();

  ZEOVertex* existing = isAtVertex ? _Wire.GetVertex(nearest) : nullptr;
  // A new vertex at a vertex of the wire shares its point if that is a polyhedral one. Otherwise
  // it gets a point at the evaluated position.
  ZEOGeometry* point = existing && ZEOKVXCast<ZEOGeoPolyPoint>(existing->GetGeometry())
                           ? existing->GetGeometry()
                           : _PolyFactory.CreatePoint(*ZEORef(ZEOPolyPoint::New(position)));
  ZEOVertex& vertex = CreateVertex(*point, position, tangent, body);
  if (!options.liesOnWire) return true;
  if (existing) {
    vertex.SetLyingOn(*existing, nullptr);
  } else {
    vertex.SetLyingOn(*edge, _ToolKit.CreatePolyPointOnCurve(*curve, param));
  }
  return true;
}

bool ZEOQDPolyOffsetVtxOnWireTopExt::AddVertexBeyond(double place, ZEOBody& body) {
  ZEOVertex* ends[2];
  ZEOMathDirection tangents[2];
  if (_Wire.GetExtremities(ends[0], ends[1], tangents) != 2) return false;
  const int end = place < 0 ? 0 : 1;
  // On a wire of length 10, the place 12 lies 2 beyond the end and -5 lies 5 before the start, so
  // the length is positive at both ends.
  const double length = end == 0 ? -place : place - _LengthAt.back();
  ZEOMathPoint position;
  if (ends[end]->GetPoint(position) < 0) return false;
  // The vertex has to move away from the wire. Its stored tangent therefore runs against the wire
  // at the start, unlike those from AddVertex.
  if (end == 0) tangents[0].Reverse();
  position = position + length * tangents[end];
  CreateVertex(*_PolyFactory.CreatePoint(*ZEORef(ZEOPolyPoint::New(position))), position, tangents[end], body);
  _Results.extrapolatedLength = length;
  return true;
}

ZEOVertex& ZEOQDPolyOffsetVtxOnWireTopExt::CreateVertex(ZEOGeometry& point, const ZEOMathPoint& position,
                                                        const ZEOMathVector& tangent, ZEOBody& body) {
  ZEOVertex& vertex = *_PolyFactory.CreateVertex();
  vertex.SetGeometry(&point);
  body.AddDomain(*_PolyFactory.CreateVertexInVolume(vertex));
  // The three lists grow together, so that one index gives a vertex with its position and tangent.
  _Results.vertices.Append(&vertex);
  _Results.points.Append(position);
  _Results.tangents.Append(tangent);
  return vertex;
}

void ZEOQDPolyOffsetVtxOnWireTopExt::ReactToConvertResultBody(const ZEOQDPolyBodiesMapping& mapping) {
  // GetOffsetVtxInformation has to hand out the vertices of the converted body, so the list
  // entries are replaced in place. A vertex without a single image stays as it is.
  for (ZEOVertex*& vertex : _Results.vertices) {
    if (auto* image = ZEOKVXCast<ZEOVertex>(mapping.GetSingleImageCell(vertex))) vertex = image;
  }
}

// ---------------------------------------------------------------------------------------------------------------------
// Record and dump

void ZEOQDPolyOffsetVtxOnWireTopExt::RequireDefinitionOfInputAndOutputObjects() {
  AddInputObject(&_Wire, ZEOReadInput);
  AddInputObject(&_RefVertex, ZEOReadInput);
  if (options.wireBody) AddInputBody(options.wireBody, ZEOReadInput);
}

void ZEOQDPolyOffsetVtxOnWireTopExt::DescribeRecord(ZEOQDPolyRecord& record) {
  record.Version("iVersion", 3);
  if (record.GetVersion() >= 2) DescribePolyInputs(record);
  // As in GetLengths, the presence of the single length chooses the branch. The tolerance factor
  // and the reversal have entries only with the sampled lengths.
  if (record.Optional("DefinedByLength", options.length)) {
    const double ratio = record.GetScaleRatio();
    record.Double("LengthValue", *options.length);
    record.Short("LengthType", options.lengthType);
    // A relative length is a ratio, so the scale of the record must not change it.
    if (record.IsReading() && options.lengthType == ZEOLengthAbsolute) *options.length *= ratio;
  } else {
    int count = options.arcLengths.Size();
    record.Count("SamplingArcLengthsSize", count, std::numeric_limits<int>::max());
    if (count > 0) record.Doubles("SamplingArcLengths", count, options.arcLengths);
    if (record.IsReading()) {
      for (double& length : options.arcLengths) length *= record.GetScaleRatio();
    }
    record.Double("TolFactor", options.toleranceFactor);
    record.Boolean("ReverseSamplingDirection", options.isReverse);
  }
  record.Boolean("LyingOnMode", options.liesOnWire);
  record.Boolean("ExtrapolMode", options.extrapolates);
  record.Boolean("_RepeatLastOnly", options.repeatsLast, 3);
}

void ZEOQDPolyOffsetVtxOnWireTopExt::DumpExt(ZEOKVXOutput& out) {
  ZEOQDPolyOperTopExt::DumpExt(out);
  ZEOQDPolyDumpHeading(out, 33, "#     ZEOQDPolyOffsetVtxOnWire      ", GetSoftwareConfiguration());
  out << "  * Wire = " << ZEOQDPolyNameAndTag{&_Wire} << "\n  * RefVertex  = " << ZEOQDPolyNameAndTag{&_RefVertex}
      << "\n";
  if (options.length) {
    out << "  Length Value  = " << kvxsetw(6) << *options.length << "\n  Length Type   = "
        << (options.lengthType != ZEOLengthAbsolute ? " ZEOLengthType_RELATIVE_L\n" : " ZEOLengthType_ABSOLUTE_L\n");
  } else {
    out << "  Nb Sampling Arc Lengths  = " << kvxsetw(2) << options.arcLengths.Size() << "\n";
    for (int k = 1; k <= options.arcLengths.Size(); ++k) {
      out << "   Length [" << kvxsetw(2) << k << "] = " << kvxsetw(6) << options.arcLengths[k] << "\n";
    }
    out << "  Reverse Sampling Direction = " << ZEOQDPolyTrueFalse(options.isReverse)
        << "\n  Tol Factor  = " << kvxsetw(6) << options.toleranceFactor << "\n";
  }
  if (options.wireBody) {
    out << "  * WireBody (Support for LayDown) = " << ZEOQDPolyNameAndTag{options.wireBody} << "\n";
  } else {
    out << "  * No WireBody Support for LayDown \n";
  }
  out << "  Lying On Mode = " << ZEOQDPolyTrueFalse(options.liesOnWire)
      << "\n  Extrapol Mode = " << ZEOQDPolyTrueFalse(options.extrapolates) << "\n Repeat Mode "
      << ZEOQDPolyTrueFalse(options.repeatsLast) << "\n";
}

// ---------------------------------------------------------------------------------------------------------------------
// The operator

ZEO_POLY_OPERATOR_SOURCE(ZEOQDPolyOffsetVtxOnWireTopOper)

using Oper = ZEOQDPolyOffsetVtxOnWireTopOper;

void Oper::SetExtrapolationMode(unsigned char on) { GetExtension().options.extrapolates = on; }
void Oper::SetLayDown(unsigned char on, ZEOBody* wireBody) {
  GetExtension().options.liesOnWire = on;
  GetExtension().options.wireBody = wireBody;
}

void Oper::GetOffsetVtxInformation(ZEOListPtrZEOVertex* vertices, ZEOListValZEOMathPoint* points,
                                   ZEOListValZEOMathVector* tangents) const {
  const auto& results = GetExtension().GetResults();
  if (vertices) *vertices = results.vertices;
  if (points) *points = results.points;
  if (tangents) *tangents = results.tangents;
}

// Nonzero means that a vertex was set beyond an end of the wire, and the argument gets the
// distance from that end. Otherwise the argument becomes 0.
unsigned char Oper::IsOffsetVtxOnWire(double& extrapolatedLength) const {
  const std::optional<double>& length = GetExtension().GetResults().extrapolatedLength;
  extrapolatedLength = length.value_or(0);
  return length.has_value();
}

static Oper* Create(ZEOGeoFactory* factory, ZEOTopData* topData, ZEOWire* wire, ZEOVertex* reference,
                    const ZEOQDPolyOffsetVtxOnWireTopExt::Options& options) {
  if (!reference || !ZEOQDPolyArePolyhedral(wire)) return nullptr;
  Oper* oper = ZEOQDPolyCreateTopOperator<Oper>(factory, topData, *wire, *reference);
  // The options arrive after the construction, so the constructor can't depend on them.
  if (oper) static_cast<ZEOQDPolyOffsetVtxOnWireTopExt&>(oper->GetPolyOperExtension()).options = options;
  return oper;
}

Oper* ZEOCreatePolyOffsetVtxOnWireTopOper(ZEOGeoFactory* factory, ZEOTopData* topData, ZEOWire* wire,
                                          ZEOVertex* reference, const ZEORawColldouble& arcLengths,
                                          unsigned char repeatLastOnly, unsigned char reverseDirection,
                                          double toleranceFactor) {
  ZEOQDPolyOffsetVtxOnWireTopExt::Options options;
  options.arcLengths = arcLengths;
  options.repeatsLast = repeatLastOnly;
  options.isReverse = reverseDirection;
  options.toleranceFactor = toleranceFactor;
  return Create(factory, topData, wire, reference, options);
}

Oper* ZEOCreatePolyOffsetVtxOnWireTopOper(ZEOGeoFactory* factory, ZEOTopData* topData, ZEOWire* wire,
                                          ZEOVertex* reference, double length, ZEOLengthType type) {
  ZEOQDPolyOffsetVtxOnWireTopExt::Options options;
  options.length = length;
  options.lengthType = type;
  return Create(factory, topData, wire, reference, options);
}

extern "C" ZEO_OPERATORS_API ZEOKVXOperator* ZEOLoadPolyOffsetVtxOnWire(ZEOKVXStream& stream, short level,
                                                                        short version) {
  ZEOQDPolyTopLoader loader(stream, level, version);
  const auto& inputs = loader.GetReadInputs();
  ZEOQDPolyOffsetVtxOnWireTopExt::Options options;
  // Inputs are picked by type, so a record without a wire body doesn't shift the others. The
  // remaining options have entries in DescribeRecord.
  options.wireBody = ZEOQDPolyTopLoader::Select<ZEOBody>(inputs).Get(1);
  return loader.Finish(Create(loader.GetFactory(), &loader.GetTopData(),
                              ZEOQDPolyTopLoader::Select<ZEOWire>(inputs).Get(1),
                              ZEOQDPolyTopLoader::Select<ZEOVertex>(inputs).Get(1), options));
}
