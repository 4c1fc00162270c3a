/*
 * Connects the rough offset with its callers: it stores, replays and dumps the options, and it
 * creates the operator. The setters only write into the options of the extension, and their values
 * are checked when the operator runs. Bodies are filtered earlier, in the creation function,
 * through which replayed records pass as well.
 */
#include "public/ZEOQDPolyRoughOffsetTopOper.h"

#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOQDPolyRoughOffsetTopExt.h"
#include "framework/ZEOQDPolyCreateOperator.h"
#include "framework/ZEOQDPolyDump.h"
#include "framework/ZEOQDPolyLoader.h"
#include "framework/ZEOQDPolyVariables.h"

// The same calls read and write, so the fields keep one order for both directions. The trailing
// numbers end at 4, the value that GetRecordVersion returns.
void ZEOQDPolyRoughOffsetTopExt::DescribeRecord(ZEOQDPolyRecord& record) {
  if (record.IsReading()) {
    // The record has no fields for these flags. Without them, CheckOptions would refuse a replayed
    // run because its offset counts as not set. A recorded accuracy of 0 is still replaced by
    // Medium there.
    options.hasOffset = options.hasAccuracy = true;
    options.isAddTrianglesDisabled = true;  // default for old records without this field
  }
  record.Length("OffsetValue", options.offset);
  record.Long("AccuracyLevel", options.accuracy);
  record.Boolean("ThickSurfMode", options.isThick);
  record.Boolean("EnvelopMode", options.isEnvelope);
  record.Boolean("DisableDecimation", options.isDecimationDisabled, 2);
  record.Boolean("DisableAddTriangles", options.isAddTrianglesDisabled, 3);
  record.Boolean("ExtraFineMode", options.isExtraFine, 4);
  // Comes after the fields, which would otherwise overwrite the forced values.
  if (record.IsReading()) ForceRecordedOptions();
}

// A run applies these forced options again. They are already applied here so that they are visible when a record is
// replayed.
void ZEOQDPolyRoughOffsetTopExt::ForceRecordedOptions() {
  // 0 means not forced, so an offset of 0 can't be forced. ForceOptions doesn't read this
  // variable; the value set here has to last until the run.
  const double offset = ZEOQDPolyVariables::PolyRoughOffset_ForceOffsetValue;
  if (offset != 0) options.offset = offset;
  // Any value but 0 switches the option on. A 0 keeps what the record contains, so a mode can't be
  // switched off this way.
  const auto force = [](int variable, bool& option, const char* name) {
    if (!variable) return;
    option = true;
    ZEOKVXOutput::GetOut() << "WARNING : " << name << " is forced\n";
  };
  force(ZEOQDPolyVariables::PolyRoughOffset_EnvelopMode, options.isEnvelope, "envelopMode");
  force(ZEOQDPolyVariables::PolyRoughOffset_ThickSurfaceMode, options.isThick, "thickSurfaceMode");
  force(ZEOQDPolyVariables::PolyRoughOffset_DisableDecimation, options.isDecimationDisabled, "disable_decimation");
}

void ZEOQDPolyRoughOffsetTopExt::DumpExt(ZEOKVXOutput& out) {
  ZEOQDPolyOperTopExt::DumpExt(out);
  ZEOQDPolyDumpHeading(out, 29, "#     ZEOQDPolyRoughOffset      ", GetSoftwareConfiguration());
  const auto enabled = [](bool on) { return on ? " ENABLED \n" : " DISABLED \n"; };
  // Indexed by the accuracy level, with 0 for a level that was never set.
  constexpr const char* Levels[] = {" Undefined ", " Coarse ", " Medium ", " Fine "};
  out << "  * Body to offset  = " << ZEOQDPolyNameAndTag{&_Body} << "\n  Offset Value   = " << kvxsetw(6)
      << options.offset << "\n  Accuracy Level  = ";
  // Keeps the index within the four names, as the setter accepts any number and a dump may come
  // before CheckOptions has corrected it.
  if (options.accuracy >= 0 && options.accuracy <= Fine) {
    out << Levels[options.accuracy] << "\n";
  } else {
    out << " Unexpected value = " << kvxsetw(4) << options.accuracy << "\n";
  }
  out << "  Extra-Fine mode  =  " << enabled(options.isExtraFine);
  out << "  ThickSurface Mode  =  " << enabled(options.isThick);
  out << "  Envelop Mode  =  " << enabled(options.isEnvelope);
  if (options.isDecimationDisabled) out << "  Decimation  =  DISABLED\n";
  // The option is stored as a prohibition, hence the negation.
  out << "  Add Triangles Mode  =  " << enabled(!options.isAddTrianglesDisabled);
}

// ---------------------------------------------------------------------------------------------------------------------
// The operator

ZEO_POLY_OPERATOR_SOURCE(ZEOQDPolyRoughOffsetTopOper)

void ZEOQDPolyRoughOffsetTopOper::SetOffsetValue(double value) {
  GetExtension().options.offset = value;
  GetExtension().options.hasOffset = true;
}
// Stores the level unchecked. A level outside 1 to 3, such as 5, is replaced by Medium at the
// start of the run.
void ZEOQDPolyRoughOffsetTopOper::SetMinimumAccuracyLevel(int level) {
  GetExtension().options.accuracy = level;
  GetExtension().options.hasAccuracy = true;
}
// This mode and the thick surface mode exclude each other. Setting both is accepted here, but the
// run fails in CheckOptions.
void ZEOQDPolyRoughOffsetTopOper::EnableEnvelopMode() { GetExtension().options.isEnvelope = true; }
void ZEOQDPolyRoughOffsetTopOper::EnableThickSurfaceMode() { GetExtension().options.isThick = true; }
void ZEOQDPolyRoughOffsetTopOper::DisableDecimation() { GetExtension().options.isDecimationDisabled = true; }
// Raises the deepest grid that GetMaxDepth permits from 12 to 14, thus from 4096 to 16384 voxels
// along each side.
void ZEOQDPolyRoughOffsetTopOper::AllowExtraFineMode(unsigned char allow) {
  GetExtension().options.isExtraFine = allow != 0;
}
// Inverts the argument, because the option says what is disabled. Triangles are added unless this
// is called with 0, while a record without the field has them disabled.
void ZEOQDPolyRoughOffsetTopOper::SetAddTrianglesOnBorders(unsigned char add) {
  GetExtension().options.isAddTrianglesDisabled = add == 0;
}
HRESULT ZEOQDPolyRoughOffsetTopOper::GetApproximationOfMinOffsetValue(double& value) {
  return GetExtension().GetApproximationOfMinOffsetValue(value);
}
HRESULT ZEOQDPolyRoughOffsetTopOper::GetAccuracyFromDeviation(double deviation, int& level, int& diagnosis) {
  return GetExtension().GetAccuracyFromDeviation(deviation, level, diagnosis);
}
HRESULT ZEOQDPolyRoughOffsetTopOper::GetApproximationOfMinMaxDeviation(double& deviation) {
  return GetExtension().GetApproximationOfMinMaxDeviation(deviation);
}
HRESULT ZEOQDPolyRoughOffsetTopOper::GetMaxDeviation(double& deviation, int* level) {
  return GetExtension().GetMaxDeviation(deviation, level);
}
HRESULT ZEOQDPolyRoughOffsetTopOper::IsExtraFineModeNeeded(unsigned char& needed) {
  return GetExtension().IsExtraFineModeNeeded(needed);
}

// Returns null for a body that isn't polyhedral, mixes dimensions or has a dimension below 2.
// Non-manifold bodies pass, because only the run knows whether the envelope mode permits them.
ZEOQDPolyRoughOffsetTopOper* ZEOCreatePolyRoughOffsetTopOper(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                             ZEOBody* body) {
  short dimension = 0;
  unsigned char isHomogeneous = 0;
  if (!ZEOQDPolyArePolyhedral(body) || body->GetHighestDimension(dimension, isHomogeneous) != S_OK) return nullptr;
  // CheckBody treats each dimension other than 2 as a volume, so wires and points have to be kept
  // out here.
  if (!isHomogeneous || dimension < 2) return nullptr;
  return ZEOQDPolyCreateTopOperator<ZEOQDPolyRoughOffsetTopOper>(factory, topData, *body);
}

// Gives the same operator through its more general type, under the same conditions for null.
ZEOPolyhedralRoughOffset* ZEOCreatePolyhedralRoughOffset(ZEOGeoFactory* factory, ZEOTopData* topData, ZEOBody* body) {
  return ZEOCreatePolyRoughOffsetTopOper(factory, topData, body);
}

// Rebuilds the operator from a record. The C linkage keeps the function's name unmangled, so that
// it can be looked up by name.
extern "C" ZEO_OPERATORS_API ZEOKVXOperator* ZEOLoadPolyRoughOffset(ZEOKVXStream& stream, short level, short version) {
  ZEOQDPolyTopLoader loader(stream, level, version);
  auto* body = loader.GetReadInput<ZEOBody>(1);  // some records list the body as a read input
  if (!body) body = loader.GetChangedInput<ZEOBody>(1);
  // The body passes the same checks as in a direct call, so the operator given to Finish may be
  // null.
  return loader.Finish(ZEOCreatePolyRoughOffsetTopOper(loader.GetFactory(), &loader.GetTopData(), body));
}
