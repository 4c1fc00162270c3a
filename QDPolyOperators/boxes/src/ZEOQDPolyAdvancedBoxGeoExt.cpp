/*
 * Computes the tightest box around a topology, holds it until a caller takes it over, and lets the
 * computation be recorded, replayed and compared with a recorded result. A run leaves the geometry
 * to ZEOQDPolyMakeTopologyBox and can then turn the box into solids for developers. On a replay,
 * the recorded box is read back and judged by its kind and volume, not by its position or
 * orientation. Writing, dumping and validating the output all look at the held box, so they find
 * none once GetResult has released it.
 */
#include "boxes/ZEOQDPolyAdvancedBoxGeoExt.h"

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOKVXDebug.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "boxes/ZEOQDPolyTopologyBox.h"
#include "framework/ZEOQDPolyDump.h"
#include "framework/ZEOQDPolyRecord.h"
#include "framework/ZEOQDPolyVariables.h"
#include "public/ZEOQDPolyAdvancedBoxGeoOper.h"

ZEOQDPolyAdvancedBoxGeoExt::ZEOQDPolyAdvancedBoxGeoExt(ZEOGeoPolyFactory& factory,
                                                       ZEOSoftwareConfiguration& configuration, ZEOTopology& topology)
    : ZEOQDPolyOperGeoExt(factory, configuration) {
  _Inputs.topology = &topology;
  // DescribeRecord writes this top data with the other inputs, so it has to carry the
  // configuration of the operator.
  _Inputs.topData = ZEOTopData(&configuration);
}

ZEOQDPolyAdvancedBoxGeoExt::~ZEOQDPolyAdvancedBoxGeoExt() = default;

// Makes another run possible. The direction is forgotten as well, while the topology and the top
// data stay.
void ZEOQDPolyAdvancedBoxGeoExt::Clear() {
  _IsRunDone = _HasFailed = _Inputs.hasDirection = false;
  _Result.reset();
}

int ZEOQDPolyAdvancedBoxGeoExt::RunOperator() {
  if (!_IsRunDone) {
    // Set before the computation, so that a failed run isn't repeated either: the next call just
    // returns 1 again.
    _IsRunDone = true;
    _HasFailed = AdvancedRun() < 0;
    ShowCuboids();
  }
  return _HasFailed ? 1 : 0;
}

// The direction has no effect on the box.
HRESULT ZEOQDPolyAdvancedBoxGeoExt::AdvancedRun() {
  const HRESULT code = ComputeAdvancedBox();
  if (_Inputs.hasDirection) ZEOKVXOutput::GetOut() << "ZEOQDPolyAdvancedBoxGeoExt::AdvancedRun() : NYI\n";
  return code;
}

HRESULT ZEOQDPolyAdvancedBoxGeoExt::ComputeAdvancedBox() {
  // Only the box is kept, not the margin that comes with it. A null box means that there was
  // nothing to enclose, which counts as a failure.
  _Result = ZEOQDPolyMakeTopologyBox(*_Inputs.topology, _Configuration.Get()).box;
  return _Result ? S_OK : E_FAIL;
}

// For developers; the result doesn't depend on it.
void ZEOQDPolyAdvancedBoxGeoExt::ShowCuboids() {
  // Saving and showing are separate switches; either of them is enough to have the solids made.
  const int isSaved = ZEOQDPolyVariables::savebodyBOX, isShown = ZEOQDPolyVariables::showbodyBOX;
  if (!_Result || (!isSaved && !isShown)) return;
  ZEOListPtrZEOBody cuboids;
  ZEOQDPolyMakeCuboids(*_Inputs.topology->GetContainer(), _Configuration.Get(), *_Result, cuboids);
  if (isSaved) {
    // The enclosed topology comes first in the saved list, followed by the solids.
    ZEOListPtrZEOIKVXObject objects = {_Inputs.topology};
    objects.Append(ZEOListPtrZEOIKVXObject(cuboids));
    Save_LKVXObject_BOX(objects, GetDefaultOperatorId()->CStr(), "Cuboids");
  }
  for (ZEOBody* cuboid : cuboids) {
    // If the solids are only to be saved, the loop ends at the first of them.
    if (!isShown) break;
    ZEOKVXDebug::PutColor(cuboid, 5, 8, 10);
    ZEOKVXDebug::Show(cuboid);
  }
}

// Joins both parts of the name: "Cuboids" and "Box" give "Cuboids_Box". A null prefix becomes
// "UNK"; a null suffix also drops the underscore.
void ZEOQDPolyAdvancedBoxGeoExt::Save_LKVXObject_BOX(const ZEOListPtrZEOIKVXObject& objects, const char* suffix,
                                                     const char* prefix) {
  ZEOUnicodeString name(prefix ? prefix : "UNK");
  if (suffix) name = name + "_" + suffix;
  ZEOKVXOutput::GetOut() << "\nZEOQDPolyAdvancedBoxGeoExt::Save_LKVXObject_BOX : strcatcxname : " << name << "\n\n";
  if (ZEOCX_NKVX* debug = ZEOCX_NKVX::GetDebug(name, {}, 0)) debug->SaveObjects(objects, {}, nullptr, 0);
}

// Records and dumps

namespace {

void TraceStream(const char* function) {
  ZEOKVXOutput::GetOut() << "F_PrivatePolyAdvancedBoxStream : " << function << "\n";
}

// Indexed by the type of a box, so the order must follow the type constants, and IsKnown has to be
// checked before a lookup.
constexpr const char* KindNames[] = {"AABB", "OBB", "OBBCloud"};
bool IsKnown(const ZEOMathAdvancedBox& box) { return box.GetType() <= ZEOMathOBBCloudType; }

// Gives 0 if the volume can't be determined, because the return code is dropped and the total
// keeps its initial value.
double GetVolume(const ZEOMathAdvancedBox& box) {
  ZEORawColldouble volumes;
  double total = 0.0;
  ZEOQDPolyAdvancedBoxGeoOper::Compute_AdvancedBox_Volume(box, volumes, total);
  return total;
}

// By the number that records give to the kind; null for an unknown one.
std::unique_ptr<ZEOMathAdvancedBox> MakeBox(unsigned int code) {
  // These codes are the types plus one, as WriteOutputExt writes them. Its code 0, for a run
  // without a box, ends up in the default branch.
  switch (code) {
    case 1:
      return std::make_unique<ZEOMathAABB>();
    case 2:
      return std::make_unique<ZEOMathOBB>();
    case 3:
      return std::make_unique<ZEOMathOBBCloud>();
    default:
      return nullptr;
  }
}

}  // namespace

// Serves both reading and writing, so the order of the calls is the format of the record. The
// direction is present only if the flag before it is true; when reading, that flag has just been
// filled in.
void ZEOQDPolyAdvancedBoxGeoExt::Inputs::DescribeRecord(ZEOQDPolyRecord& record) {
  TraceStream(record.IsReading() ? "ZEOLoadPolyAdvancedBox" : "WriteInputExt");
  record.Header();
  // Written as it stands; when reading, the next call replaces it with the recorded character.
  unsigned char type = 'T';
  record.UnsignedChar("Type", type);
  if (type != 'T') {
    ZEOKVXOutput::GetOut() << "ZEOLoadPolyAdvancedBox : ERROR : Unknown object type : " << static_cast<char>(type)
                           << "\n";
  }
  record.Require(type == 'T');
  record.Object("Topology", topology);
  record.Boolean("Is_ClientSpecDir", hasDirection);
  if (hasDirection) record.Direction("ClientSpecDir", direction);
  record.TopData(topData);
}

void ZEOQDPolyAdvancedBoxGeoExt::WriteOutputExt(ZEOKVXStream& stream) {
  TraceStream("WriteOutputExt");
  ZEOQDPolyRecord record(stream, GetRecordVersion());
  record.Header();
  // Types are shifted by one to leave 0 for "no box": type 1, the "OBB" of KindNames, is written
  // as 2, which MakeBox turns back into a ZEOMathOBB.
  unsigned int code = _Result ? _Result->GetType() + 1 : 0;
  record.UnsignedLong("BoxType", code);
  if (_Result) stream.WriteAdvancedBox("AdvBox", *_Result);
}

unsigned char ZEOQDPolyAdvancedBoxGeoExt::ValidateOutputExt(ZEOKVXStream& stream, ZEOKVXOutput& report, int version) {
  TraceStream("ValidateOutputExt");
  // The record gets a scale manager of its own, because the scale of the replay is applied later,
  // to the recorded volume.
  const ZEOKVXTQBScaleManager unscaled;
  ZEOQDPolyRecord record(stream, static_cast<short>(version), unscaled);
  record.Header();
  unsigned int code = 0;
  record.UnsignedLong("BoxType", code);
  const std::unique_ptr<ZEOMathAdvancedBox> reference = MakeBox(code);
  if (!reference) report << "ERROR : wrong BoxType : " << code << "\n";
  const bool isRead = reference && stream.ReadAdvancedBox(*reference, "") == S_OK;
  const double scale = GetKVXTQBScaleManager() ? GetKVXTQBScaleManager()->GetScaleRatio() : 1.0;
  ZEOKVXOutput::GetOut() << "\nValidateOutputExt : GetKVXTQBScaleManager : XScaleFactor " << scale << "\n\n";
  // Close stands first in the condition, so it is called even if no box was read or there is no
  // current one.
  if (!record.Close() || !isRead || !_Result) return 0;

  ZEOUnicodeString text;
  const bool isSame =
      Compare_AdvancedBox_Type_Volume(*reference, *_Result, _PolyFactory.GetTolerance(), scale, &text) >= 0;
  report << GetExtClassName() << (isSame ? " : OK" : " : ERROR") << "\n" << text << "\n";
  return isSame;
}

HRESULT ZEOQDPolyAdvancedBoxGeoExt::Compare_AdvancedBox_Type_Volume(const ZEOMathAdvancedBox& reference,
                                                                    const ZEOMathAdvancedBox& current,
                                                                    const ZEOTolerance& tolerance, double scale,
                                                                    ZEOUnicodeString* text) {
  // Takes the text if the caller passes null, so that the code below can write it without further
  // tests.
  ZEOUnicodeString ignored;
  ZEOUnicodeString& out = text ? *text : ignored;
  const int referenceType = reference.GetType(), currentType = current.GetType();
  if (!IsKnown(reference) || !IsKnown(current)) {
    out = ZEOUnicodeString::Format("incorrect type of ZEOMathAdvancedBox : %d : %d", referenceType, currentType);
    return E_FAIL;
  }
  if (referenceType != currentType) {
    out = ZEOUnicodeString::Format("BoxType_Ref = %d : BoxType_Cur = %d : different types", referenceType, currentType);
    return E_FAIL;
  }
  // Lengths grow with the scale but volumes with its cube: at a scale of 2, a recorded volume of 5
  // is expected as 40.
  const double recorded = GetVolume(reference), volume = GetVolume(current),
               expected = scale * scale * scale * recorded;
  ZEOKVXOutput::GetOut() << "\nCompare_AdvancedBox_Type_Volume : iXScaleFactor " << scale
                         << "\nCompare_AdvancedBox_Type_Volume : iTolerance.GetScale() " << tolerance.GetScale()
                         << "\n\nCompare_AdvancedBox_Type_Volume : XScaleFactor3 sur Volume_Ref "
                         << scale * scale * scale << "\n\n";
  const double resolution = tolerance.GetResolution(), difference = std::fabs(volume - expected);
  // The larger of two limits applies: a cube with the resolution as its edge, or a millionth of
  // the expected volume. With a resolution of 0.001 and an expected volume of 8000 these are 1e-9
  // and 0.008, so 8000.005 passes and 8000.01 doesn't.
  const bool isSame = difference <= std::max(resolution * resolution * resolution, 1e-6 * expected);
  out = ZEOUnicodeString::Format(
      "BoxType_Ref = %s : BoxType_Cur = %s\nVolume_Ref = %g : Volume_Cur = %g\ndeltaVol = %g (%g %%)\n%s",
      KindNames[referenceType], KindNames[currentType], expected, volume, difference, difference * 100 / expected,
      isSame ? "equivalent volumes" : "different volumes");
  return isSame ? S_OK : E_FAIL;
}

void ZEOQDPolyAdvancedBoxGeoExt::DumpExt(ZEOKVXOutput& out) {
  ZEOQDPolyDumpTitle(out, 35, "# ZEOQDPolyAdvancedBoxGeoExt::DumpExt");
  // Calls the overload of the base class, which this override would hide without the using
  // declaration in the class.
  DumpExt(out, 0);
  out << "_RefTopology = " << ZEOQDPolyNameAndTag{_Inputs.topology} << "\n";
  out << "_Is_ClientSpecDir = " << int{_Inputs.hasDirection} << "\n";
  if (_Inputs.hasDirection) out << "_ClientSpecDir = " << _Inputs.direction << "\n";
}

void ZEOQDPolyAdvancedBoxGeoExt::DumpOutputExt(ZEOKVXOutput& out) {
  constexpr const char* Line = "# -----------------------------------------\n";
  out << Line << "# ZEOQDPolyAdvancedBoxGeoExt::DumpOutputExt\n" << Line;
  // -1 marks a missing box, which 0 couldn't tell apart from a flat one.
  out << "Volume : " << (_Result ? GetVolume(*_Result) : -1.0) << "\n";
}
