// The records, checks and dumps of the wire optimizer.

#include <algorithm>
#include <cmath>

#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOMathematics/ZEOTolerance.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyWireOptimizerTopExt.h"
#include "ZEOTopologicalObjects/ZEOKVXTQBScaleManager.h"
#include "framework/ZEOQDPolyDump.h"
#include "framework/ZEOQDPolyRecord.h"

namespace {

constexpr const char* ValidateLabel = "ZEOQDPolyWireOptimizerTopExt::ValidateOutputExt";

struct EdgeInformation {
  ZEOEdge* edge;
  int nbPoints;
  ZEOMathDirection tangents[2];  // at the start and at the end of the curve
  int areComputed[2];            // from the bars; otherwise stored with the curve
};

// Lists the edges in the order of domains and of cells within them, which CompareWithInput needs
// to pair two bodies. Cells that aren't edges and edges without a polygonal curve are left out. An
// edge used twice appears twice.
std::vector<EdgeInformation> RetrieveBodyEdgesInformation(const ZEOBody& body) {
  std::vector<EdgeInformation> informations;
  for (const ZEODomain* domain : body.GetDomains()) {
    for (ZEOCell* cell : domain->GetOrientedCells()) {
      auto* edge = ZEOKVXCast<ZEOEdge>(cell);
      const ZEOGeoPolyCurve* curve = edge ? edge->GetPolyCurve() : nullptr;
      if (!curve) continue;
      EdgeInformation information = {edge, curve->GetNbPoints(), {}, {}};
      ZEOCrvParam ends[2];
      curve->GetEndParams(ends[0], ends[1]);
      for (const int end : {0, 1}) {
        curve->EvalTangent(ends[end], information.tangents[end], &information.areComputed[end]);
      }
      informations.push_back(information);
    }
  }
  return informations;
}

// Reports tangents that were stored with the old curve, but aren't the same on the new one.
void CompareTangents(const EdgeInformation& input, const EdgeInformation& result, double tolerance,
                     ZEOKVXOutput& report) {
  for (const int end : {0, 1}) {
    const char *flag = end ? " comend = " : " comsta = ", *name = end ? " TanEND " : " TanSTA ";
    const int wasComputed = input.areComputed[end], isComputed = result.areComputed[end];
    const ZEOMathVector change = result.tangents[end] - input.tangents[end];
    // The length of the difference of both tangents. For unit vectors it is close to the angle in
    // radians if that is small, and about 1.41 at a right angle.
    const double largest = ZEOMathPoint(change.GetX(), change.GetY(), change.GetZ()).GetMagnitude();
    // A pair is only passed over if both tangents were computed. These follow the first or last
    // bar, which may change when points are removed.
    if (largest > tolerance && !(wasComputed && isComputed)) {
      report << ValidateLabel << " Input" << flag << wasComputed << name << input.tangents[end] << "   Result" << flag
             << isComputed << name << result.tangents[end] << "\n";
    }
    // Reported even if the tangents are equal, as the new curve has then lost or gained a stored
    // tangent.
    if (wasComputed != isComputed) {
      report << ValidateLabel << " Tangent computed info diff on " << (end ? "END" : "STA") << ", inp = " << wasComputed
             << " vs res = " << isComputed << "\n";
    }
  }
}

// Returns the largest distance of the curve's points from its plane.
double GetMaxGap(const ZEOGeoPolyCurveOnPlane& curve) {
  ZEOSurface* planar = nullptr;
  ZEOPlane* plane = nullptr;
  curve.GetSupports(planar, plane);
  ZEOListValZEOMathPoint points;
  curve.GetReferenceCurve3D()->GetPoints(&points);
  double gap = 0.0;
  // The distance is signed, so points on both sides count by their absolute value: -0.3 and 0.1
  // give 0.3.
  for (const ZEOMathPoint& point : points) gap = std::max(gap, std::abs(plane->GetPlane().GetSignedDistance(point)));
  return gap;
}

}  // namespace

// ---------------------------------------------------------------------------------------------------------------------
// Record

void ZEOQDPolyWireOptimizerTopExt::RequireDefinitionOfInputAndOutputObjects() { AddInputBody(&_Body, ZEOChangedInput); }

void ZEOQDPolyWireOptimizerTopExt::DescribeRecord(ZEOQDPolyRecord& record) {
  // Records of version 1 have one more number in front. It has to be passed over to reach the
  // options, and its value isn't used.
  if (record.GetVersion() == 1) {
    short version = 1;
    record.Short("iVersion", version);
  }
  record.Boolean("EnableHighTolerance", options.hasHighTolerance);
  record.Switch("EnableGeometryMapping", options.mapsGeometry, 2);
  record.Length("ChordalDeviation", options.chordalDeviation, 3);
  record.Boolean("AngularCriterion", options.hasAngularCriterion, 5);
}

// Adds a table to the common output: the number of edges, their tags, and their numbers of points
// in the same order. CompareWithReference reads it with the same calls, so both must be changed
// together.
void ZEOQDPolyWireOptimizerTopExt::WriteOutputExt(ZEOKVXStream& stream) {
  ZEOQDPolyOperTopExt::WriteOutputExt(stream);
  ZEORawCollint tags, nbPoints;
  for (const EdgeData& data : _EdgeData) {
    tags.Append(static_cast<int>(data.inputEdge->GetTag()));
    nbPoints.Append(data.nbPoints);
  }
  ZEOQDPolyRecord record(stream, GetRecordVersion());
  record.Header();
  // A variable, as the record takes the same arguments for reading, where the count is filled in.
  int nbRef = tags.Size();
  record.Long("nbRef", nbRef);
  record.Longs("tInputEdgesTags", nbRef, tags);
  record.Longs("tOutputEdgesNbPoints", nbRef, nbPoints);
}

// In a replay, each edge must have the same number of points, and none may have more than before.
unsigned char ZEOQDPolyWireOptimizerTopExt::ValidateOutputExt(ZEOKVXStream& reference, ZEOKVXOutput& report,
                                                              int version) {
  // Comes first because it reads the common part of the stream, after which the table follows.
  if (!ZEOQDPolyOperTopExt::ValidateOutputExt(reference, report, version)) return 0;
  // Streams before version 4 aren't searched for the table, and count as equal.
  const bool isSame = version < 4 || CompareWithReference(reference, report, static_cast<short>(version));
  // CompareWithInput stands on the left so that it also runs and reports if the reference differs.
  return CompareWithInput(report) && isSame;
}

bool ZEOQDPolyWireOptimizerTopExt::CompareWithReference(ZEOKVXStream& reference, ZEOKVXOutput& report,
                                                        short version) const {
  const ZEOKVXTQBScaleManager scaling;
  ZEOQDPolyRecord record(reference, version, scaling);
  record.Header();
  int nbRef = 0;
  ZEORawCollint tags, nbPoints;
  record.Long("nbRef", nbRef);
  record.Longs("tInputEdgesTags", nbRef, tags);
  record.Longs("tOutputEdgesNbPoints", nbRef, nbPoints);
  // An incomplete table counts as a difference, but adds no line of its own to the report.
  if (!record.Close()) return false;

  // Finds edges by tag, so the order of the edges may differ between reference and replay.
  ZEOMapOfIntToInt recorded;
  for (int k = 1; k <= nbRef; ++k) recorded.Insert(tags[k], nbPoints[k]);
  bool isSame = true;
  for (const EdgeData& data : _EdgeData) {
    const unsigned int tag = data.inputEdge->GetTag();
    // Starts with the edge's own number, so an edge that isn't in the reference passes.
    int expected = data.nbPoints;
    recorded.Locate(static_cast<int>(tag), expected);
    // Any difference counts, even an improvement: 12 recorded points and now 10 print "12 => 10"
    // and give false.
    if (expected == data.nbPoints) continue;
    report << ValidateLabel << " nbpt KO edge T" << tag << " " << expected << " => " << data.nbPoints << "\n";
    isSame = false;
  }
  return isSame;
}

// Compares edge by edge, as both bodies have the same domains in the same order.
bool ZEOQDPolyWireOptimizerTopExt::CompareWithInput(ZEOKVXOutput& report) {
  if (!GetResult()) {
    report << ValidateLabel << " One body is missing, result or reference ?\n";
    // Nothing can be compared without a result, which is reported but doesn't fail the validation.
    return true;
  }
  const std::vector<EdgeInformation> inputs = RetrieveBodyEdgesInformation(_Body);
  const std::vector<EdgeInformation> results = RetrieveBodyEdgesInformation(*GetResult());
  // Different sizes are only reported. The loop below then stops at the end of the shorter list.
  if (inputs.size() != results.size()) {
    report << ValidateLabel << " Edge lists sizes are different\n"
           << ValidateLabel << " Point lists sizes are different\n";
  }

  bool isSound = true;
  for (std::size_t k = 0; k < std::min(inputs.size(), results.size()); ++k) {
    const EdgeInformation &input = inputs[k], &result = results[k];
    // The edge was taken over unchanged, so it has the same points and tangents and needs no
    // EdgeData.
    if (input.edge == result.edge) continue;
    const EdgeData* data = FindEdgeData(*input.edge);
    if (!data) {
      report << ValidateLabel << " EdgeData NULL\n";
    } else if (data->newEdge != result.edge) {
      // The image that the optimizer noted for the edge isn't the one found at the same place in
      // the result.
      report << ValidateLabel << " image and result have a different tag : " << data->newEdge->GetTag() << " vs "
             << result.edge->GetTag() << "\n";
    }
    // From 10 to 12 points is a regression of 2 and fails. From 10 to 10 is only reported, as an
    // edge was replaced without any gain.
    if (result.nbPoints >= input.nbPoints) {
      report << ValidateLabel << (result.nbPoints > input.nbPoints ? " REGRESSION  " : " WEIRD STABILITY ")
             << result.nbPoints - input.nbPoints << " points, InputEdge(T" << input.edge->GetTag() << ") "
             << input.nbPoints << " pts, ResultEdge(T" << result.edge->GetTag() << ") " << result.nbPoints << " pts\n";
    }
    // Once false, it stays false, but the loop goes on so that the report covers all edges.
    isSound = isSound && result.nbPoints <= input.nbPoints;
    CompareTangents(input, result, _Tolerance.LargeEpsgForRelativeTest(), report);
  }
  return isSound;
}

// ---------------------------------------------------------------------------------------------------------------------
// Dumps

void ZEOQDPolyWireOptimizerTopExt::DumpExt(ZEOKVXOutput& out) {
  ZEOQDPolyOperTopExt::DumpExt(out);
  ZEOQDPolyDumpHeading(out, 29, "#     ZEOQDPolyWireOptimizer      ", GetSoftwareConfiguration());
  out << "  * Wire Body  = " << ZEOQDPolyNameAndTag{&_Body} << "\n";
  out << "  EnableHighTolerance   " << ZEOQDPolyTrueFalse(options.hasHighTolerance) << "\n";
  out << "  EnableGeometryMapping " << ZEOQDPolyTrueFalse(options.mapsGeometry) << "\n";
  out << "  ChordalDeviation " << options.chordalDeviation << "\n";
  out << "  AngularCriterion " << ZEOQDPolyTrueFalse(options.hasAngularCriterion) << "\n";
}

void ZEOQDPolyWireOptimizerTopExt::DumpOutputExt(ZEOKVXOutput& out) {
  ZEOQDPolyOperTopExt::DumpOutputExt(out);
  const ZEOBody* result = GetResult();
  if (!result) return;
  ZEOQDPolyDumpResult(out, "ZEOQDPolyWireOptimizerTopOper", *result);
  out << "\n";
  // Both lists go through the supports of the new edges, so their lines match and the gaps before
  // and after can be compared.
  DumpLyingOn(out, " Coupling curves between input edges and their supports :\n", &EdgeData::inputEdge);
  DumpLyingOn(out, " Coupling curves between ouput edges and their supports :\n", &EdgeData::newEdge);
  out << "\n";
  DumpSummary(out);
}

// Only includes supports that the new edges have, too.
void ZEOQDPolyWireOptimizerTopExt::DumpLyingOn(ZEOKVXOutput& out, const char* title, ZEOEdge* EdgeData::*edge) const {
  // Changed for the gaps only and set back at the end, as the stream belongs to the caller.
  const int precision = out.SetPrecision(8);
  for (const EdgeData& data : _EdgeData) {
    ZEOListPtrZEOCell supports;
    ZEOListPtrZEOGeometry geometries;
    data.newEdge->GetSupports(supports, geometries);
    for (const ZEOCell* support : supports) {
      if (title) out << title;
      // Printed before the first support only. If no edge has a support, the title doesn't appear
      // at all.
      title = nullptr;
      // Must be reset for each support, as null is how a missing geometry is recognised below.
      ZEOGeometry* geometry = nullptr;
      (data.*edge)->IsLyingOn(*support, &geometry);
      out << "Edge(T" << (data.*edge)->GetTag() << "), Support cell(T" << support->GetTag() << ")";
      if (!geometry) {
        out << ", lyingOnGeometry is NULL";
      } else if (const auto* coupling = ZEOKVXCast<ZEOGeoPolyCouplingCurve>(geometry)) {
        out << ", CouplingCurve(T" << coupling->GetTag() << "), max gap is " << coupling->GetMaxGap();
      } else if (const auto* onPlane = ZEOKVXCast<ZEOGeoPolyCurveOnPlane>(geometry)) {
        // A curve on a plane is measured point by point here, whereas a coupling curve gives its
        // own gap.
        out << ", CurveOnPlane(T" << geometry->GetTag() << "), max gap is " << GetMaxGap(*onPlane);
      }
      out << "\n";
    }
  }
  out.SetPrecision(precision);
}

// Prints what happened to each wire. In traces, this includes unchanged edges, and starts at level 2.
void ZEOQDPolyWireOptimizerTopExt::DumpSummary(ZEOKVXOutput& out) const {
  const bool isTrace = out.IsTraceOutput();
  if (isTrace && ZEOQDPolyVars::qdpolytracesactive < 2) return;
  for (ZEODomain* domain : _Body.GetDomains()) {
    auto* wire = ZEOKVXCast<ZEOWire>(domain);
    if (!wire) continue;
    const ZEOWire* newWire = ReadImage(*wire);
    // A wire that is its own image was left alone, so its edges needn't be looked at.
    if (newWire == wire) {
      if (isTrace) out << "Wire(T" << wire->GetTag() << ") has not been optimized.\n";
      continue;
    }
    out << "Wire(T" << wire->GetTag() << ") has been optimized and became Wire(T" << newWire->GetTag() << ")\n";
    for (const ZEOEdge* edge : wire->GetOrientedCells<ZEOEdge>()) {
      // A wire is replaced as soon as one of its edges is, so a new wire may still contain old
      // edges. Those have no EdgeData.
      if (const EdgeData* data = FindEdgeData(*edge)) {
        out << "Edge(T" << edge->GetTag() << ") has been optimized and became Edge(T" << data->newEdge->GetTag()
            << ")\n " << data->nbDegenerate << " points were removed for degenerated bars\n " << data->nbColinear
            << " points were removed for colinear bars\n";
      } else if (isTrace) {
        out << "Edge(T" << edge->GetTag() << ") has not been optimized.\n";
      }
    }
  }
  // The sizes of the largest groups are for traces only.
  if (!isTrace) return;
  out << "_LargestDegenGroup=" << _LargestDegenGroup << "\n_LargestColinGroup=" << _LargestColinGroup
      << "\n_NbColinGroupsWith2Pts=0\n";
}
