/*
 * Encloses a list of bodies in a box, cylinder or sphere and builds that solid as a new body. The
 * operator methods near the end store the caller's choices in the extension's options, and the
 * getters read what the last run left in output and maxSag. A run resets its own data, completes
 * the axes, gathers points into one growing list, fits the permitted types and builds the chosen
 * solid. The choices can also be written to a record and read back, so that the loader can create
 * the same operator from a stream.
 */
#include "public/ZEOQDPolyBodyEnclosureTopOper.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <optional>
#include <string>

#include "QDPolyBasicOper/ZEOQDPolyOperTopExt.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOMathematics/ZEOMathPlane.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDOperatorsInterfaces/ZEOExactRecognition.h"
#include "ZEOQDOperatorsInterfaces/ZEOExactSolids.h"
#include "ZEOQDPolyEnclosureEngine.h"
#include "ZEOQDPolyEnclosureFit.h"
#include "ZEOTopologicalObjects/ZEOKVXTQBScaleManager.h"
#include "framework/ZEOQDPolyCreateOperator.h"
#include "framework/ZEOQDPolyDump.h"
#include "framework/ZEOQDPolyLoader.h"
#include "framework/ZEOQDPolyRecord.h"
#include "framework/ZEOQDPolyVariables.h"

// Collects points, fits a solid around them, and builds it.
class ZEOQDPolyBodyEnclosureTopExt : public ZEOQDPolyOperTopExt {
  ZEO_POLY_EXTENSION(ZEOQDPolyBodyEnclosureTopExt, "BasicEnclosure")
  static constexpr short DefaultLevel = 11380;

  ZEOQDPolyBodyEnclosureTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData, const ZEOListPtrZEOBody& bodies)
      : ZEOQDPolyOperTopExt(factory, topData), _Bodies(bodies) {}

  struct Options {
    ZEOPrimitiveType type = ZEOPrimitiveCube;
    bool isFine = false;
    bool ignoresSag = false;
    std::optional<bool> isAdvanced;  // if not set, the configuration decides
    // Unset stands for the XYZ axes, whereas an empty list leaves the axes free. DumpAxes reports
    // the two cases separately.
    std::optional<ZEOListValZEOMathVector> axes;
    // Rank from 1 to 3 of the axis meant for the cylinder, or 0 if none is specified.
    int cylinderAxis = 0;
    // Setting a centre also turns the advanced fitting off, see Fit.
    std::optional<ZEOMathPoint> centre;
    // Added to the margin of the fit, together with the sag unless ignoresSag is set.
    double thickness = 0;
  };
  Options options;
  HRESULT SetAxes(const ZEOListValZEOMathVector& axes, int cylinderAxis);

  ZEOQDPolyEnclosure output;
  // Sag that applied in the last pass of Fit. It is kept even if ignoresSag leaves it out of the
  // margin, so the caller can still read it.
  double maxSag = 0;

  int RunOperator() override;
  void Clear() override;
  void ManageVersioning() override;

  void RequireDefinitionOfInputAndOutputObjects() override;
  short GetRecordVersion() const override { return 5; }
  void DescribeRecord(ZEOQDPolyRecord& record) override;
  void WriteOutputExt(ZEOKVXStream& stream) override;
  unsigned char ValidateOutputExt(ZEOKVXStream& reference, ZEOKVXOutput& report, int version) override;
  int CheckOutputExt(ZEOKVXOutput& out) override;
  void DumpExt(ZEOKVXOutput& out) override;
  void DumpOutputExt(ZEOKVXOutput& out) override;

 private:
  double GetSag() const;
  bool HasKnownAxes() const;
  HRESULT CollectPoints(ZEOQDPolyEnclosureEngine& engine);
  HRESULT FitBest(ZEOQDPolyEnclosureEngine& engine);
  HRESULT Fit(ZEOPrimitiveType type, ZEOQDPolyEnclosureEngine& engine, ZEOQDPolyEnclosure& solid);
  ZEOBody* Build(const ZEOQDPolyEnclosure& solid);
  void DumpAxes(ZEOKVXOutput& out) const;

  const ZEOListPtrZEOBody _Bodies;
  // Set by ManageVersioning. Clear must leave these alone, because RunOperator calls it first and
  // would otherwise lose the choices made before the run.
  unsigned char _IgnoresSagOfStraightBodies = 0, _ChecksSize = 0, _IsAdvanced = 0;

  // Data of one run.
  ZEOQDPolyEnclosureAxes _Axes;
  // Shared by all types tried in one run: points added while fitting the cylinder are still there
  // when the sphere is fitted.
  ZEOListValZEOMathPoint _Points;
  // The caller's centre, or else the middle of the box once CollectPoints has computed it. It is
  // separate from options.centre so that Fit can tell the two apart and the next run does not
  // inherit a computed centre.
  std::optional<ZEOMathPoint> _Centre;
};

// Accepts zero to three mutually perpendicular directions and changes the options only after all
// checks have passed, so a rejected call keeps the previous axes. DescribeRecord uses it too,
// which puts axes read from a record through the same checks.
HRESULT ZEOQDPolyBodyEnclosureTopExt::SetAxes(const ZEOListValZEOMathVector& axes, int cylinderAxis) {
  if (axes.Size() > 3 || cylinderAxis < 0 || cylinderAxis > 3) return E_FAIL;
  const double tolerance = _Tolerance.EpsgForRelativeTest();
  // The list counts from 1. Converting to directions makes the products below independent of the
  // lengths of the vectors.
  const auto get = [&](int rank) { return ZEOMathDirection(axes[rank]); };
  // Compares each direction with those before it. With three directions the pairs are (2,1), (3,1)
  // and (3,2); with one or none the loop does nothing.
  for (int rank = 2; rank <= axes.Size(); ++rank) {
    for (int other = 1; other < rank; ++other) {
      if (std::abs(get(rank) * get(other)) > tolerance) return E_FAIL;
    }
  }
  // For perpendicular unit directions this product is close to 1 or -1, so the test rejects
  // left-handed systems. X, Y, Z gives 1 and passes; X, Y, -Z gives -1 and fails.
  if (axes.Size() == 3 && (get(1) ^ get(2)) * get(3) < tolerance) return E_FAIL;
  options.axes = axes;
  options.cylinderAxis = cylinderAxis;
  return S_OK;
}

// ---------------------------------------------------------------------------------------------------------------------
// The run

namespace {

// Returns whether the type is supported. If not, the reason is written to the trace.
bool IsSupported(ZEOPrimitiveType type) {
  // Relies on the order of the enumeration, in which the box and the cylinder lie between these
  // two. The unknown type is accepted because it makes FitBest try all three solids.
  if (type >= ZEOPrimitiveUnknown && type <= ZEOPrimitiveSphere) return true;
  ZEOKVXOutput& out = ZEOKVXOutput::GetOut();
  if (type == ZEOPrimitiveTorus || type == ZEOPrimitivePyramid) {
    out << (type == ZEOPrimitiveTorus ? " TORUS" : " PYRAMID")
        << " -> NOT SUPPORTED Type by ZEOTopBasicEnclosureOper ==> ERROR\n";
  } else {
    out << " Unexpected Primitive Type =" << type << " -> NOT SUPPORTED by ZEOTopBasicEnclosureOper ==> ERROR\n";
  }
  return false;
}

}  // namespace

void ZEOQDPolyBodyEnclosureTopExt::ManageVersioning() {
  _IgnoresSagOfStraightBodies =
      CheckVersioningLevel(ZEOKVXVersionLevel_BasicEnclosure_DoNotInflateStraightBodies,
                           ZEOQDPolyVariables::ZEOQDPolyBodyEnclosure_DoNotInflateStraightBodies);
  _ChecksSize = CheckVersioningLevel(ZEOKVXVersionLevel_QDPolyBodyEnclosure_OutOfRange,
                                     ZEOQDPolyVariables::ZEOQDPolyBodyEnclosure_CheckParameters);
  // A choice by the caller takes precedence over the versioning level. The level is queried in
  // both cases, since the argument of value_or is evaluated even if the value is set.
  _IsAdvanced = options.isAdvanced.value_or(CheckVersioningLevel(ZEOKVXVersionLevel_BasicEnclosure_BySmallestCylinder));
  // Passes on the mode actually chosen, which can differ from what the versioning level alone
  // would give.
  _VersioningHelp.ForceUpdateActivationStatus(ZEOQDPolyVariables::ZEOQDPolyBodyEnclosure_AdvancedFittingMode,
                                              _IsAdvanced);
}

int ZEOQDPolyBodyEnclosureTopExt::RunOperator() {
  // Comes before the type check, so that even a run refused for its type leaves no output of an
  // earlier run behind.
  Clear();
  if (!IsSupported(options.type)) return E_FAIL;
  // Without axes from the caller, the default value restored by Clear stays in use.
  if (options.axes) _Axes = ZEOQDPolyEnclosureAxes::Complete(*options.axes);
  _Centre = options.centre;
  ZEOQDPolyEnclosureEngine engine(_PolyFactory, _Bodies, GetSoftwareConfiguration(), GetSag());
  engine.RecordKVXProgressBar(CreateChildProgressBar(0.0, 60.0));
  // The fit is skipped if no points could be collected, since it would have nothing to enclose.
  const HRESULT result = CollectPoints(engine) < 0 ? E_FAIL : FitBest(engine);
  // The error and the interruption are handed over before the result is tested. Returning earlier
  // would lose the reason for a failure inside the engine.
  if (ZEOError* error = engine.TakeError()) SetPendingError(error);
  if (engine.HasBeenInterrupted()) Interrupt();
  if (result < 0 || SetProgressionValue(95.0) < 0) return E_FAIL;
  SetResult(Build(output));
  // Build returns null if the solid could not be created, and this turns that into a failure of
  // the run.
  return GetResult() ? S_OK : E_FAIL;
}

// Resets results and working data but not the options, so the operator can run again with the same
// settings.
void ZEOQDPolyBodyEnclosureTopExt::Clear() {
  ZEOQDPolyOperTopExt::Clear();
  output = {};
  maxSag = 0;
  _Axes = {};
  _Points.RemoveAll();
  _Centre.reset();
}

// Returns the sag of the tessellation accuracy chosen by isFine, or 0 if no access to the
// parameters could be created.
double ZEOQDPolyBodyEnclosureTopExt::GetSag() const {
  const std::unique_ptr<ZEOPQDTessParamAccess> access(
      ZEOPQDCreateTessParamAccess(&_PolyFactory, GetSoftwareConfiguration()));
  double sag = 0;
  if (access) access->GetSagValue(options.isFine ? FineTessAccuracy : OptimizedTessAccuracy, sag);
  return sag;
}

// Returns whether the axes are known before the fit. A sphere needs none.
bool ZEOQDPolyBodyEnclosureTopExt::HasKnownAxes() const {
  if (options.type == ZEOPrimitiveSphere) return true;
  // A cylinder needs one direction. A box needs two, from which the third follows as their
  // perpendicular, and so does the unknown type because it includes the box. With one given
  // direction the test is 1 > 0 for a cylinder and 1 > 1 for a box, so only the cylinder counts as
  // known.
  return _Axes.nbGiven > (options.type == ZEOPrimitiveCylinder ? 0 : 1);
}

// Starts with the points that determine the box along the axes, whose middle is the centre unless one was set. Then
// adds the points that are farthest from the centre, or from an axis through it.
HRESULT ZEOQDPolyBodyEnclosureTopExt::CollectPoints(ZEOQDPolyEnclosureEngine& engine) {
  engine.AddPointsOfPolyBodies(_Points);
  // Without known axes there are no directions in which to look for extreme points, so every point
  // is kept for the fit to find the axes itself.
  if (!HasKnownAxes()) return engine.AddAllPoints(_Points) < 0 || _Points.Size() == 0 ? E_FAIL : S_OK;

  // A box needs its six extremes even if a centre is set. For the other types a given centre makes
  // this pass unnecessary: the ways chosen below include the same six, except for a sphere, which
  // only needs distances from the centre.
  if (!_Centre || options.type == ZEOPrimitiveCube) {
    if (engine.AddExtremePoints({{}, _Axes.directions}, {0, 1, 2, 3, 4, 5}, _Points) < 0) return E_FAIL;
  }
  if (options.type == ZEOPrimitiveCube) return _Points.Size() > 0 ? S_OK : E_FAIL;
  // With no points there is no box to take a centre from. The centre then stays unset and the next
  // test fails the run.
  if (!_Centre && _Points.Size() > 0) {
    const ZEOQDPolyEnclosureFit::Options ofBox{_Axes};
    _Centre = ZEOQDPolyEnclosureFit(_Points, ofBox, _Tolerance).Fit(ZEOPrimitiveCube).centre;
  }
  if (!_Centre) return E_FAIL;

  ZEOQDPolyEnclosureEngine::Ways ways;
  for (int axis = 0; axis < 3 && options.type != ZEOPrimitiveSphere; ++axis) {
    // Two opposite senses along the axis bound the length of a cylinder, and the distance from the
    // axis bounds its radius. For axis 1 this adds the ways 2, 3 and FromFirstAxis + 1. All three
    // axes are covered whatever cylinderAxis says.
    ways.insert(ways.end(), {2 * axis, 2 * axis + 1, ZEOQDPolyEnclosureEngine::FromFirstAxis + axis});
  }
  // The distance from the centre matters for a sphere, so it is also needed when the type is still
  // open.
  if (options.type != ZEOPrimitiveCylinder) ways.push_back(ZEOQDPolyEnclosureEngine::FromOrigin);
  if (engine.AddExtremePoints({*_Centre, _Axes.directions}, ways, _Points) < 0) return E_FAIL;
  return _Points.Size() > 0 ? S_OK : E_FAIL;
}

// If several types are allowed, chooses the first one unless a later one is clearly smaller.
HRESULT ZEOQDPolyBodyEnclosureTopExt::FitBest(ZEOQDPolyEnclosureEngine& engine) {
  // The cube of the length resolution serves as the tolerance for volumes. If the resolution were
  // 0.001, a later solid would have to be smaller by more than 1e-9, which keeps rounding noise
  // from changing the chosen type.
  const double leastGain = std::pow(_Tolerance.ResolutionForLengthTest(), 3);
  // The order decides ties: the box wins over an equally large cylinder, and either wins over an
  // equally large sphere.
  for (const ZEOPrimitiveType type : {ZEOPrimitiveCube, ZEOPrimitiveCylinder, ZEOPrimitiveSphere}) {
    if (options.type != ZEOPrimitiveUnknown && options.type != type) continue;
    ZEOQDPolyEnclosure solid;
    // A failed fit ends the run, even if an earlier type has already given a usable solid.
    if (Fit(type, engine, solid) < 0) return E_FAIL;
    // A solid that exceeds the model size is passed over rather than treated as an error, so a
    // smaller type can still be chosen. The run fails only if no candidate remains.
    if (_ChecksSize && !solid.IsInside(_Tolerance.ModelSize(), _Tolerance.LargeEpsgForLengthTest())) continue;
    // With volumes of 100 for the box, 80 for the cylinder and 90 for the sphere, the output
    // becomes the box, then the cylinder, and stays there.
    if (output.type == ZEOPrimitiveUnknown || solid.volume < output.volume - leastGain) output = solid;
  }
  if (output.type != ZEOPrimitiveUnknown) return S_OK;
  return Fail("QDPolyInEnclosure_OutOfModelSizeResult_ERR_9247");
}

// The axis of a cylinder may move away from the centre. Cells that were ignored before can then lie outside, so that
// their points have to be added.
HRESULT ZEOQDPolyBodyEnclosureTopExt::Fit(ZEOPrimitiveType type, ZEOQDPolyEnclosureEngine& engine,
                                          ZEOQDPolyEnclosure& solid) {
  int nbPoints;
  do {
    nbPoints = _Points.Size();
    // Evaluated again in each pass, because adding points may have made the engine tessellate
    // further bodies. Bodies without curvature add no sag if _IgnoresSagOfStraightBodies is set.
    const bool hasSag = engine.HasTessellated() && (engine.HasCurvedBody() || !_IgnoresSagOfStraightBodies);
    maxSag = hasSag ? GetSag() : 0;
    // Only a centre given by the caller rules out the advanced fitting. One computed from the box
    // is passed as well but leaves that fitting available.
    ZEOQDPolyEnclosureFit::Options ofFit{_Axes, options.cylinderAxis, _Centre, _IsAdvanced && !options.centre};
    // With a thickness of 0.4 and a sag of 0.1 the margin is 0.5, or 0.4 if ignoresSag is set.
    ofFit.margin = options.thickness + (options.ignoresSag ? 0 : maxSag);
    solid = ZEOQDPolyEnclosureFit(_Points, ofFit, _Tolerance).Fit(type);
    // The box and the sphere are done after one pass; the search below is only for a cylinder
    // whose axis may have moved.
    if (type != ZEOPrimitiveCylinder) return S_OK;

    // The plane across the axis supplies two perpendicular directions to complete the frame. Their
    // rotation about the axis does not matter, since only the distance from the axis is compared.
    const ZEOMathPlane across(solid.centre, solid.axes[0]);
    const ZEOQDPolyEnclosureEngine::Frame frame{
        solid.centre, {solid.axes[0], across.GetFirstDirection(), across.GetSecondDirection()}};
    // The margin is taken off again to compare with the radius around the points themselves. With
    // a radius of 10.5 and a margin of 0.5, the search starts beyond 10; using 10.5 would miss
    // points that use up the margin.
    if (engine.AddPointsBeyond(frame, solid.radius - ofFit.margin, _Points) < 0) return E_FAIL;
  } while (_Points.Size() > nbPoints);
  return S_OK;
}

// Returns null if the operator cannot be created or gives no body; an error is handed on as
// pending for the caller of the run.
ZEOBody* ZEOQDPolyBodyEnclosureTopExt::Build(const ZEOQDPolyEnclosure& solid) {
  ZEOTopData topData(GetSoftwareConfiguration(), GetWorkingJournal());
  // The meaning of the points depends on the type: a box uses all four, a cylinder the first
  // three, and a sphere only the first, together with the radius.
  const auto& [p0, p1, p2, p3] = solid.points;
  const ZEORef<ZEOIPQDTopOperator> build(
      solid.type == ZEOPrimitiveCube       ? ZEOPQDTopCreateSolidCuboid(&_PolyFactory, &topData, p0, p1, p2, p3)
      : solid.type == ZEOPrimitiveCylinder ? ZEOPQDTopCreateSolidCylinder(&_PolyFactory, &topData, p0, p1, p2)
                                           : ZEOPQDTopCreateSolidSphere(&_PolyFactory, &topData, p0, solid.radius));
  ZEOBody* body = nullptr;
  ZEOError* error = nullptr;
  if (build) RunOperAndGetResult(*build, body, error, 0);
  if (error) SetPendingError(error);
  return body;
}

// ---------------------------------------------------------------------------------------------------------------------
// Record and dumps

void ZEOQDPolyBodyEnclosureTopExt::RequireDefinitionOfInputAndOutputObjects() {
  // Registers the bodies as read inputs, the group from which ZEOLoadBasicEnclosure selects them
  // again.
  for (ZEOBody* body : _Bodies) AddInputBody(body, ZEOReadInput);
}

// Older records, without the advanced fitting, are replayed without it.
void ZEOQDPolyBodyEnclosureTopExt::DescribeRecord(ZEOQDPolyRecord& record) {
  record.Long("_PrimitiveType", options.type);
  record.Boolean("_FineMode", options.isFine);
  record.Boolean("_IgnoreChordalDev", options.ignoresSag, 3);
  // When reading, the mode starts as set and off. Fields absent from a record thus leave
  // isAdvanced at false instead of unset, and ManageVersioning does not fall back on the
  // versioning level.
  bool isFittingSet = options.isAdvanced.has_value() || record.IsReading();
  bool isAdvanced = options.isAdvanced.value_or(false);
  record.Boolean("_AdvFittingModeHasBeenSet", isFittingSet, 5);
  if (isFittingSet) record.Boolean("_AdvFittingMode", isAdvanced, 4);
  if (isFittingSet) options.isAdvanced = isAdvanced;

  bool hasAxes = options.axes.has_value();
  ZEOListValZEOMathVector axes = options.axes.value_or(ZEOListValZEOMathVector());
  int nbAxes = axes.Size();
  record.Boolean("_AxisSystemHasBeenSet", hasAxes);
  // Only the flag is recorded here; the coordinates follow after the axes.
  const bool hasCentre = record.Optional("_PointHasBeenSet", options.centre);
  record.Count("_NbInputAxisDir", nbAxes, 3);
  record.Long("_InputCylinderAxisNum", options.cylinderAxis, 2);
  for (int rank = 1; rank <= nbAxes; ++rank) {
    // When reading, the local list starts without the recorded axes and grows to the recorded
    // count. When writing, the count equals its size and nothing is appended.
    if (rank > axes.Size()) axes.Append(ZEOMathVector());
    // The names in the record count from 0, the list from 1.
    record.Vector(("_InputAxisDirection[" + std::to_string(rank - 1) + "]").c_str(), axes[rank]);
  }
  // Axes that are not perpendicular or not right-handed make the record invalid instead of
  // reaching a run.
  if (hasAxes && record.IsReading()) record.Require(SetAxes(axes, options.cylinderAxis) == S_OK);
  if (hasCentre) record.Point("_InputCircleCenter", *options.centre);
  record.Length("_ThicknessValue", options.thickness);
}

// So far, only a version follows the usual reference outputs.
void ZEOQDPolyBodyEnclosureTopExt::WriteOutputExt(ZEOKVXStream& stream) {
  ZEOQDPolyOperTopExt::WriteOutputExt(stream);
  ZEOQDPolyRecord record(stream, GetRecordVersion());
  record.Header();
  short version = 1;
  record.Short("OutputStreamVersion", version);
}

// Reads in the order in which WriteOutputExt writes: the usual outputs, the header, then the
// version. A difference in the usual outputs returns 0 at once.
unsigned char ZEOQDPolyBodyEnclosureTopExt::ValidateOutputExt(ZEOKVXStream& reference, ZEOKVXOutput& report,
                                                              int version) {
  if (!ZEOQDPolyOperTopExt::ValidateOutputExt(reference, report, version)) return 0;
  const ZEOKVXTQBScaleManager scaling;
  ZEOQDPolyRecord record(reference, static_cast<short>(version), scaling);
  record.Header();
  short outputVersion = 0;
  record.Short("OutputStreamVersion", outputVersion);
  return record.Close();
}

int ZEOQDPolyBodyEnclosureTopExt::CheckOutputExt(ZEOKVXOutput& out) {
  out << "Force return ZEOKVXOperator::CheckOK in ZEOQDPolyBodyEnclosureTopExt::CheckOutputExt\n";
  return 0;
}

void ZEOQDPolyBodyEnclosureTopExt::DumpExt(ZEOKVXOutput& out) {
  ZEOQDPolyOperTopExt::DumpExt(out);
  ZEOQDPolyDumpHeading(out, 29, "#     ZEOQDPolyBodyEnclosureTopExt::DumpExt", GetSoftwareConfiguration());
  out << _Bodies.Size() << " input bodies\n";
  for (int rank = 1; rank <= _Bodies.Size(); ++rank) {
    const ZEOBody* body = _Bodies[rank];
    out << "\n input Body [" << rank << "] = " << (ZEOQDPolyArePolyhedral(body) ? "PH " : "CX ")
        << ZEOQDPolyNameAndTagInBrackets{body} << "\n";
  }
  // Indexed by the enumeration value, so the entries must follow its order. The range test below
  // covers types that a caller set but a run would refuse.
  constexpr const char* Names[] = {
      "UNKNOWN -> requires an adaptive behavior", "CUBE", "CYLINDER", "SPHERE", "TORUS -> NOT SUPPORTED ==> ERROR",
      "PYRAMID -> NOT SUPPORTED ==> ERROR"};
  out << " Enclosure Primitive type = ";
  if (options.type >= 0 && options.type < std::ssize(Names)) {
    out << Names[options.type] << "\n";
  } else {
    out << "Unexpected value =" << options.type << " -> NOT SUPPORTED ==> ERROR\n";
  }
  DumpAxes(out);
  if (options.centre) {
    out << " an input Circle Center Point has been specified = " << *options.centre << "\n";
  } else {
    out << " No Circle Center Point has been specified \n";
  }
  out << " required Thickness value = " << options.thickness
      << "\n Fine accuracy mode = " << (options.isFine ? "ENABLED" : "disabled")
      << "\n Ignore chordal deviation = " << ZEOQDPolyTrueFalse(options.ignoresSag) << "\n";
  if (options.isAdvanced) {
    out << " Advanced FITTING mode has been set by the caller to " << (*options.isAdvanced ? "ENABLED" : "disabled")
        << "\n";
  } else {
    out << " Advanced FITTING mode not set by the caller, default value depending on versioning level\n";
  }
}

void ZEOQDPolyBodyEnclosureTopExt::DumpAxes(ZEOKVXOutput& out) const {
  const int nbAxes = options.axes ? options.axes->Size() : 0;
  if (!options.axes) {
    out << " default Axis System = XYZ";
  } else if (nbAxes == 0) {
    out << " free Axis System";
  } else if (nbAxes == 1) {
    out << " with one specific direction = " << (*options.axes)[1];
  } else {
    out << " with " << nbAxes << " axis directions = { ";
    for (int rank = 1; rank <= nbAxes; ++rank) out << (rank > 1 ? ", " : "") << (*options.axes)[rank];
    out << " }";
  }
  out << "\n";
  if (options.cylinderAxis > 0) {
    out << " specified axis number as main cylinder axis = " << options.cylinderAxis << "\n";
  } else if (options.type == ZEOPrimitiveUnknown || options.type == ZEOPrimitiveCylinder) {
    out << " no specified axis number as main cylinder axis !\n";
  }
}

void ZEOQDPolyBodyEnclosureTopExt::DumpOutputExt(ZEOKVXOutput& out) {
  ZEOQDPolyOperTopExt::DumpOutputExt(out);
  // Four entries are enough, because FitBest stores only a box, a cylinder or a sphere, and the
  // output is unknown before that.
  constexpr const char* Names[] = {"UNKNOWN -> Output Primitive = NULL", "CUBE", "CYLINDER", "SPHERE"};
  out << " Output Enclosure Primitive type = " << Names[output.type] << "\n";
  if (output.type != ZEOPrimitiveUnknown) {
    out << " Nb output axes = " << output.nbAxes << "\n";
    for (int axis = 0; axis < output.nbAxes; ++axis) out << " Axis[" << axis << "] = " << output.axes[axis] << "\n";
    out << " Output center point = " << output.centre << "\n Output radius = " << output.radius
        << (output.type == ZEOPrimitiveCube ? "" : " mm") << "\n Output volume = " << output.volume << " mm3\n";
  }
  out << " Max chordal deviation = " << maxSag << "\n";
}

// ---------------------------------------------------------------------------------------------------------------------
// The operator

ZEO_POLY_OPERATOR_SOURCE(ZEOQDPolyBodyEnclosureTopOper)

void ZEOQDPolyBodyEnclosureTopOper::SetPrimitiveType(ZEOPrimitiveType type) { GetExtension().options.type = type; }
// Passes on the failure of SetAxes, in which case the axes set before remain in force.
HRESULT ZEOQDPolyBodyEnclosureTopOper::SetOrthonormalAxisSystem(const ZEOListValZEOMathVector& axes,
                                                                int cylinderAxisNumber) {
  return GetExtension().SetAxes(axes, cylinderAxisNumber);
}
void ZEOQDPolyBodyEnclosureTopOper::SetCircleCenterPoint(const ZEOMathPoint& centre) {
  GetExtension().options.centre = centre;
}
void ZEOQDPolyBodyEnclosureTopOper::SetThicknessValue(double thickness) {
  GetExtension().options.thickness = thickness;
}
// Any value other than 0 turns an option on.
void ZEOQDPolyBodyEnclosureTopOper::SetFineAccuracyMode(unsigned char fine, unsigned char ignoreChordalDeviation) {
  GetExtension().options.isFine = fine;
  GetExtension().options.ignoresSag = ignoreChordalDeviation;
}
// Once this has been called, even with 0, the versioning level no longer decides the mode.
void ZEOQDPolyBodyEnclosureTopOper::SetAdvancedFittingMode(unsigned char on) {
  GetExtension().options.isAdvanced = on != 0;
}

ZEOPrimitiveType ZEOQDPolyBodyEnclosureTopOper::GetOutputPrimitiveType() const { return GetExtension().output.type; }
// Copies all stored axes, so the array needs room for three, but only as many as the returned
// number are meaningful.
int ZEOQDPolyBodyEnclosureTopOper::GetOutputAxisDirections(ZEOMathDirection axes[3]) const {
  std::ranges::copy(GetExtension().output.axes, axes);
  return GetExtension().output.nbAxes;
}
// The point is overwritten even if 0 is returned, which means that there is no output.
unsigned char ZEOQDPolyBodyEnclosureTopOper::GetOutputCenterPoint(ZEOMathPoint& centre) const {
  centre = GetExtension().output.centre;
  return GetExtension().output.type != ZEOPrimitiveUnknown;
}
double ZEOQDPolyBodyEnclosureTopOper::GetOutputRadius() const { return GetExtension().output.radius; }
double ZEOQDPolyBodyEnclosureTopOper::GetOutputVolume() const { return GetExtension().output.volume; }
double ZEOQDPolyBodyEnclosureTopOper::GetMaxChordalDeviation() const { return GetExtension().maxSag; }

ZEOQDPolyBodyEnclosureTopOper* ZEOCreatePolyBodyEnclosureTopOper(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                                 const ZEOListPtrZEOBody& bodies) {
  // Locate counts from 1, so a result above 0 means that the list contains a null body. Refusing
  // it here spares the run from testing each pointer.
  if (bodies.Size() == 0 || bodies.Locate(nullptr) > 0) return nullptr;
  return ZEOQDPolyCreateTopOperator<ZEOQDPolyBodyEnclosureTopOper>(factory, topData, bodies);
}
ZEOTopBasicEnclosureOper* ZEOCreateTopBasicEnclosureOper(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                         const ZEOListPtrZEOBody& bodies) {
  return ZEOCreatePolyBodyEnclosureTopOper(factory, topData, bodies);
}

// C linkage keeps the exported name free of C++ decoration. The bodies come from the read inputs
// of the record, and the factory and the data come from the loader, so the operator is created
// just as a direct caller would create it.
extern "C" ZEO_OPERATORS_API ZEOKVXOperator* ZEOLoadBasicEnclosure(ZEOKVXStream& stream, short level, short version) {
  ZEOQDPolyTopLoader loader(stream, level, version);
  return loader.Finish(ZEOCreatePolyBodyEnclosureTopOper(loader.GetFactory(), &loader.GetTopData(),
                                                         loader.Select<ZEOBody>(loader.GetReadInputs())));
}
