/*
 * Passes the settings of the operator on to its extension, where they wait in the options until
 * the run. Nothing is computed or checked at that moment, so a later call replaces what an earlier
 * one stored. Creation, in contrast, tests the bodies before an operator is made. One function
 * both writes the options to a record and reads them back, and it relies on the order in which the
 * input bodies were declared. The dumps print the options and the counters of the run.
 */
#include "public/ZEOQDPolySilhouetteTopOper.h"

#include "ZEOGeometricObjects/ZEOSurface.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolySilhouetteTopExt.h"
#include "framework/ZEOQDPolyCreateOperator.h"
#include "framework/ZEOQDPolyDump.h"
#include "framework/ZEOQDPolyLoader.h"

ZEO_POLY_OPERATOR_SOURCE(ZEOQDPolySilhouetteTopOper)

namespace {

// Traces the arguments of setters, if the environment asks for traces of the steps.
class SetterTrace {
 public:
  // The debug setting is read once per trace object, so a setter that keeps one object traces all
  // its arguments or none.
  explicit SetterTrace(const ZEOQDPolySilhouetteTopExt& extension) : _isOn(extension.GetDebug().TracesSteps()) {}

  void WriteValue(const char* text, int value) const {
    if (_isOn) ZEOKVXOutput::GetOut() << text << value << "\n";
  }
  // A null body is written as B_0, so a call that removes the screen body is visible in the trace
  // too.
  void WriteBody(const char* text, const ZEOBody* body) const {
    if (_isOn) ZEOKVXOutput::GetOut() << text << "B_" << (body ? body->GetTag() : 0) << "\n";
  }
  // Writes the coordinates of a point or a vector.
  template <class T>
  void WritePlace(const char* text, const T& place) const {
    if (!_isOn) return;
    ZEOKVXOutput::GetOut().Print("%s : X %+10.3f : Y %+10.3f : Z %+10.3f\n", text, place.GetX(), place.GetY(),
                                 place.GetZ());
  }

 private:
  const bool _isOn;
};

}  // namespace

void ZEOQDPolySilhouetteTopOper::SetProjectionScreenForShadows(const ZEOMathPlane& screen,
                                                               unsigned char lightSourceInFront) {
  const SetterTrace trace(GetExtension());
  trace.WritePlace("TRACESPEC SetProjectionScreenForShadows iScreenPlane Origin", screen.GetOrigin());
  trace.WritePlace("TRACESPEC SetProjectionScreenForShadows iScreenPlane Normal", screen.GetNormal());
  trace.WriteValue("TRACESPEC SetProjectionScreenForShadows iLightSourceInFront ", lightSourceInFront);
  ZEOQDPolySilhouetteTopExt::Options& options = GetExtension().options;
  options._InputMathScreen = screen;
  options._InputScreenBody = nullptr;  // the last screen counts
  options._Is_ClientMathPlane = 1;
  // Light in front of the screen travels against its normal, hence -1; light from behind travels
  // along it, hence 1. Any nonzero argument counts as in front.
  options._ScreenViewSide = lightSourceInFront ? -1 : 1;
}

// A plane given earlier stays in the options, but without its flag neither the record nor the dump
// uses it. The flag is cleared for a null body as well, which then leaves no screen at all, unlike
// in SetShadowScreen.
void ZEOQDPolySilhouetteTopOper::SetProjectionScreenForShadows(ZEOBody* screen, unsigned char lightSourceInFront) {
  const SetterTrace trace(GetExtension());
  trace.WriteBody("TRACESPEC SetProjectionScreenForShadows iScreenBody ", screen);
  trace.WriteValue("TRACESPEC SetProjectionScreenForShadows iLightSourceInFront ", lightSourceInFront);
  ZEOQDPolySilhouetteTopExt::Options& options = GetExtension().options;
  options._InputScreenBody = screen;
  options._Is_ClientMathPlane = 0;
  options._ScreenViewSide = lightSourceInFront ? -1 : 1;
}

void ZEOQDPolySilhouetteTopOper::SetShadowScreen(ZEOBody* screen, int outputDimension, int viewSide) {
  const SetterTrace trace(GetExtension());
  trace.WriteBody("TRACESPEC SetShadowScreen iScreenBody ", screen);
  trace.WriteValue("TRACESPEC SetShadowScreen iOutputDim ", outputDimension);
  trace.WriteValue("TRACESPEC SetShadowScreen iViewSide ", viewSide);
  ZEOQDPolySilhouetteTopExt::Options& options = GetExtension().options;
  options._InputScreenBody = screen;
  // With a null body, a plane given before remains the screen, so the call can change just the
  // dimension and the side. For example, SetShadowScreen(nullptr, 1, -1) after a plane keeps that
  // plane, asks for dimension 1 and looks against its normal. A body given before is dropped in
  // either case.
  if (screen) options._Is_ClientMathPlane = 0;
  options._SpecDimension = outputDimension;
  // Stored as given, so it replaces a side derived from the light source. Here it may also be 0,
  // which the dump treats as no side given.
  options._ScreenViewSide = viewSide;
}

// The value is a set of bits, and 0 selects the default. IsExternalOnly compares the whole value
// with 1, so adding a second type to that bit ends the external-only treatment.
void ZEOQDPolySilhouetteTopOper::SetSilhouetteSelectionMode(int silhTypes) {
  SetterTrace(GetExtension()).WriteValue("TRACESPEC SetSilhouetteSelectionMode iSilhTypes ", silhTypes);
  GetExtension().options._SpecSilhTypes = silhTypes;
}

// The flag tells a given direction from the default value in the options. No setter clears it
// again.
void ZEOQDPolySilhouetteTopOper::SetViewDirection(const ZEOMathDirection& direction) {
  SetterTrace(GetExtension()).WritePlace("TRACESPEC SetViewDirection iDir", direction);
  GetExtension().options._InputViewDir = direction;
  GetExtension().options._Is_ClientViewDir = 1;
}

// Doesn't withdraw a direction given earlier: both flags can be set, and then both values are
// recorded and dumped.
void ZEOQDPolySilhouetteTopOper::SetViewPoint(const ZEOMathPoint& point) {
  SetterTrace(GetExtension()).WritePlace("TRACESPEC SetViewPoint iPt", point);
  GetExtension().options._InputViewPoint = point;
  GetExtension().options._Is_ClientViewPoint = 1;
}

void ZEOQDPolySilhouetteTopOper::SetLyingOnMode(unsigned char mode) { GetExtension().options._LyingOnMode = mode; }
// Shares its option with the output dimension of SetShadowScreen, so the later of the two calls
// decides.
void ZEOQDPolySilhouetteTopOper::EnableWireMode() { GetExtension().options._SpecDimension = 1; }
void ZEOQDPolySilhouetteTopOper::EnablePlanarModeling() { GetExtension().EnablePlanarModeling(); }
// The answer is the same for each wire, so the argument isn't looked at.
void ZEOQDPolySilhouetteTopOper::GetOutputDomainType(ZEOWire*, int& type) const { type = 1; }

// Returns null for an empty list or if the bodies don't pass the polyhedral test, so callers must
// check the result. The screen isn't known yet and takes no part in this test.
ZEOQDPolySilhouetteTopOper* ZEOCreatePolySilhouetteTopOper(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                           const ZEOListPtrZEOBody& bodies) {
  if (bodies.Size() == 0 || !ZEOQDPolyArePolyhedral(bodies)) return nullptr;
  return ZEOQDPolyCreateTopOperator<ZEOQDPolySilhouetteTopOper>(factory, topData, bodies);
}

ZEOQDPolySilhouetteTopOper* ZEOCreatePolySilhouetteTopOper(ZEOGeoFactory* factory, ZEOTopData* topData, ZEOBody* body) {
  return ZEOCreatePolySilhouetteTopOper(factory, topData, ZEOListPtrZEOBody{body});
}

// ---------------------------------------------------------------------------------------------------------------------
// The record

void ZEOQDPolySilhouetteTopExt::RequireDefinitionOfInputAndOutputObjects() {
  for (ZEOBody* body : _Bodies) AddInputBody(body, ZEOReadInput);
  // Must stay behind the loop: when a record is read, the screen body is recognized only by being
  // the last input.
  if (options._InputScreenBody) AddInputBody(options._InputScreenBody, ZEOReadInput);
}

// The screen body is recorded after the other inputs. While reading, it first counts as one of them.
void ZEOQDPolySilhouetteTopExt::DescribeRecord(ZEOQDPolyRecord& record) {
  // Writing and reading run through the same calls, so their order is the layout of the record.
  // Moving a line changes what existing records mean.
  DescribePolyInputs(record);
  bool hasScreenBody = options._InputScreenBody != nullptr;
  record.Boolean("With _InputScreenBody", hasScreenBody);
  // The list counts from 1, so RemoveAt(Size()) takes off the last body. With the inputs A, B and
  // S and the flag set, S becomes the screen and A and B remain. When writing, the screen is
  // already separate and the list must not be touched.
  if (record.IsReading() && hasScreenBody && _Bodies.Size() > 0) {
    options._InputScreenBody = _Bodies.Last();
    _Bodies.RemoveAt(_Bodies.Size());
  }
  // Comes after the screen body has been taken out, so that only the bodies to be projected are
  // tested. A record whose only body is the screen doesn't meet the condition.
  record.Require(_Bodies.Size() > 0 && ZEOQDPolyArePolyhedral(_Bodies));

  // The flags precede the geometry because the reader needs them to know which of the plane,
  // direction and point follow.
  record.Boolean("_Is_ClientMathPlane", options._Is_ClientMathPlane);
  record.Boolean("_Is_ClientViewDir", options._Is_ClientViewDir);
  record.Boolean("_Is_ClientViewPoint", options._Is_ClientViewPoint, 2);
  if (options._Is_ClientMathPlane) record.Plane("_InputMathScreen", options._InputMathScreen);
  if (options._Is_ClientViewDir) record.Direction("_InputViewDir", options._InputViewDir);
  if (options._Is_ClientViewPoint) record.Point("_InputViewPoint", options._InputViewPoint, 2);
  record.Long("_SpecSilhTypes", options._SpecSilhTypes);
  record.Long("_SpecDimension", options._SpecDimension);
  record.Long("_ScreenViewSide", options._ScreenViewSide);
  record.Boolean("_LyingOnMode", options._LyingOnMode, 3);
  record.Switch("_PlanarModelingRequest", _PlanarModelingRequest, 3);
}

// Creates the operator directly instead of through ZEOCreatePolySilhouetteTopOper: the list may
// still end with the screen body, which needn't be polyhedral. DescribeRecord makes the test once
// that body is separated.
extern "C" ZEO_OPERATORS_API ZEOKVXOperator* ZEOLoadPolySilhouette(ZEOKVXStream& stream, short level, short version) {
  ZEOQDPolyTopLoader loader(stream, level, version);
  const ZEOListPtrZEOBody bodies = loader.Select<ZEOBody>(loader.GetReadInputs());
  return loader.Finish(
      ZEOQDPolyCreateTopOperator<ZEOQDPolySilhouetteTopOper>(loader.GetFactory(), &loader.GetTopData(), bodies));
}

// ---------------------------------------------------------------------------------------------------------------------
// Dumps

void ZEOQDPolySilhouetteTopExt::DumpExt(ZEOKVXOutput& out) {
  ZEOQDPolyOperTopExt::DumpExt(out);
  ZEOQDPolyDumpHeading(out, 34, "# ZEOQDPolySilhouetteTopExt::DumpExt", GetSoftwareConfiguration());
  out << "  " << kvxsetw(2) << _Bodies.Size() << " bodies to compute silhouettes = \n";
  for (int k = 1; k <= _Bodies.Size(); ++k) {
    out << "  * Body[" << kvxsetw(2) << k << "]  = " << ZEOQDPolyNameAndTag{_Bodies[k]} << "\n";
  }
  if (options._InputScreenBody) {
    out << " Input Screen body = " << ZEOQDPolyNameAndTag{options._InputScreenBody} << "\n";
  }
  if (options._Is_ClientMathPlane) out << " Input Planar Screen  = " << options._InputMathScreen << "\n";
  DumpScreenModeling(out);
  out << "  LyingOn Mode = " << ZEOQDPolyTrueFalse(options._LyingOnMode) << "\n";
  if (options._ScreenViewSide != 0) {
    out << " Logical view direction compared to the screen normal with factor = " << kvxsetw(1)
        << options._ScreenViewSide << "\n";
  }
  if (options._Is_ClientViewDir) out << " Input View Direction = " << options._InputViewDir << "\n";
  if (options._Is_ClientViewPoint) {
    out << " CONICAL View Mode : Input View Point = " << options._InputViewPoint << "\n";
  }
  out << "  Silhouette Types = ";
  // Needs its own test, since 0 has none of the bits below. Several types can be set together, so
  // the others are tested independently.
  if (options._SpecSilhTypes == 0) out << "ZEODefaultSilhType";
  if (options._SpecSilhTypes & ZEOExternalSilhType) out << "ZEOExternalSilhType, ";
  if (options._SpecSilhTypes & ZEOInternalSilhType) out << "ZEOInternalSilhType, ";
  if (options._SpecSilhTypes & ZEOInnerSilhType) out << "ZEOInnerSilhType, ";
  if (options._SpecSilhTypes & ZEOUnknownSilhType) out << "ZEOUnknownSilhType, ";
  out << "\n";
  // Only 1 is reported as a specification; any other value is shown as the default.
  if (options._SpecDimension == 1) {
    out << "  Output dimension = " << kvxsetw(1) << options._SpecDimension << " (input specification)\n";
  } else {
    out << "  Output dimension = 2 (default behavior)\n";
  }
}

// The counters belong to the spreading of light and the choice of points for rays. They start at
// 0, so zeros can also mean that no such step has run.
void ZEOQDPolySilhouetteTopExt::DumpOutputExt(ZEOKVXOutput& out) {
  ZEOQDPolyOperTopExt::DumpOutputExt(out);
  out << "\n";
  ZEOQDPolyDumpTitle(out, 40, "# ZEOQDPolySilhouetteTopExt::DumpOutputExt");
  out << "\n_N_propagation___expected " << _Counters._N_propagation___expected << "\n_N_propagation_shadowed_1 "
      << _Counters._N_propagation_shadowed_1 << "\n_N_propagation_shadowed_0 " << _Counters._N_propagation_shadowed_0
      << "\n_N_propagation__performed " << _Counters._N_propagation__performed << "\n\n_N_P3D_Pickable_ID "
      << _Counters._N_P3D_Pickable_ID << "\n_N_P3D_Failure_ID " << _Counters._N_P3D_Failure_ID << "\n_N_P3D_ToTreat_ID "
      << _Counters._N_P3D_ToTreat_ID << "\n_N_P3D_Treated_ID " << _Counters._N_P3D_Treated_ID
      << "\n_N_P3D_ReallyInside_ID " << _Counters._N_P3D_ReallyInside_ID << "\n_N_P3D_NearBoundary_ID "
      << _Counters._N_P3D_NearBoundary_ID << "\n";
}
