/*
 * Provides the public operator that encloses a topology in a box, the extension that does its
 * work, and helpers that turn a box into volumes or solids. The creating functions return an
 * operator whose calls go through GetExtension to the extension, which keeps the inputs and
 * computes the box once until it is cleared. Whoever calls GetResult takes the box over, and later
 * dumps and records find none. An operator can also be rebuilt from a stream: the loader reads the
 * inputs through the same description that writes them, then creates the operator and sets its
 * direction again.
 */
#include "public/ZEOQDPolyAdvancedBoxGeoOper.h"

#include <memory>

#include "QDPolyBasicOper/ZEOQDPolyOperGeoExt.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOMathematics/ZEOMathOBB.h"
#include "ZEOQDModelInterfaces/ZEOTopData.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyBoxRecord.h"
#include "boxes/ZEOQDPolyTopologyBox.h"
#include "framework/ZEOQDPolyCreateOperator.h"
#include "framework/ZEOQDPolyDump.h"
#include "framework/ZEOQDPolyLoader.h"
#include "framework/ZEOQDPolyRecord.h"
#include "framework/ZEOQDPolyVariables.h"

// Holds the inputs, the state of the run and the box of one operator. Since GetResult gives the
// box away, a second call returns null, and running again doesn't help before Clear.
class ZEOQDPolyAdvancedBoxGeoExt : public ZEOQDPolyOperGeoExt {
  ZEO_POLY_EXTENSION(ZEOQDPolyAdvancedBoxGeoExt, "PolyAdvancedBox")

  struct Inputs {
    // Null at first in the inputs that a loader fills. The constructor of the extension sets it
    // from a reference, and the run dereferences it without a test.
    ZEOTopology* topology = nullptr;
    // While this is false, the default direction below is neither recorded nor dumped.
    bool hasDirection = false;
    ZEOMathDirection direction = ZEOMathK;
    ZEOTopData topData;

    // Belongs to the inputs rather than to the extension, because the loader needs it before there
    // is an operator.
    void DescribeRecord(ZEOQDPolyRecord& record);
  };

  ZEOQDPolyAdvancedBoxGeoExt(ZEOGeoPolyFactory& factory, ZEOSoftwareConfiguration& configuration,
                             ZEOTopology& topology);

  Inputs& GetInputs() { return _Inputs; }
  ZEOMathAdvancedBox* GetResult() { return _Result.release(); }

  // Computes the box once. Further runs return the same until `Clear`.
  int RunOperator() override;
  void Clear() override;

  void DescribeRecord(ZEOQDPolyRecord& record) override { _Inputs.DescribeRecord(record); }
  using ZEOQDPolyOperGeoExt::DumpExt;
  void DumpExt(ZEOKVXOutput& out) override;
  using ZEOQDPolyOperGeoExt::DumpOutputExt;
  void DumpOutputExt(ZEOKVXOutput& out) override;
  void WriteOutputExt(ZEOKVXStream& stream) override;
  unsigned char ValidateOutputExt(ZEOKVXStream& reference, ZEOKVXOutput& report, int version) override;

  // Returns E_FAIL unless the current box is of the same kind as the reference and has the same volume, after scaling.
  // `text`, which may be null, receives the details.
  static HRESULT Compare_AdvancedBox_Type_Volume(const ZEOMathAdvancedBox& reference, const ZEOMathAdvancedBox& current,
                                                 const ZEOTolerance& tolerance, double scale, ZEOUnicodeString* text);

 protected:
  ~ZEOQDPolyAdvancedBoxGeoExt() override;

  // Returns the name for the report of a replay.
  virtual const char* GetExtClassName() const { return "ZEOQDPolyAdvancedBoxGeoExt"; }
  // Can be replaced by a derived class. RunOperator takes a negative code as a failure, but shows
  // a box whenever one is held.
  virtual HRESULT AdvancedRun();

 private:
  HRESULT ComputeAdvancedBox();

  Inputs _Inputs;
  // True from the start of the first run, even if that run fails, until Clear.
  bool _IsRunDone = false;
  bool _HasFailed = false;
  std::unique_ptr<ZEOMathAdvancedBox> _Result;  // until the caller takes it
};

ZEOQDPolyAdvancedBoxGeoExt::ZEOQDPolyAdvancedBoxGeoExt(ZEOGeoPolyFactory& factory,
                                                       ZEOSoftwareConfiguration& configuration, ZEOTopology& topology)
    : ZEOQDPolyOperGeoExt(factory, configuration) {
  _Inputs.topology = &topology;
  _Inputs.topData = ZEOTopData(&configuration);
}

ZEOQDPolyAdvancedBoxGeoExt::~ZEOQDPolyAdvancedBoxGeoExt() = default;

// Drops the result but keeps all inputs, including the direction, so the next run computes the box
// again from the same topology.
void ZEOQDPolyAdvancedBoxGeoExt::Clear() {
  _IsRunDone = _HasFailed = false;
  _Result.reset();
}

int ZEOQDPolyAdvancedBoxGeoExt::RunOperator() {
  if (!_IsRunDone) {
    // Set first, so that a failure is remembered like a success and the computation isn't tried
    // again.
    _IsRunDone = true;
    _HasFailed = AdvancedRun() < 0;
    // The solids are made while the box is still held here; after GetResult there would be nothing
    // to show.
    if (_Result) {
      ZEOQDPolyShowCuboids(*_Inputs.topology, _Configuration.Get(), *_Result, GetDefaultOperatorId()->CStr(),
                           ZEOQDPolyVariables::showbodyBOX, {5, 8, 10});
    }
  }
  return _HasFailed ? 1 : 0;
}

// The direction has no effect on the box.
HRESULT ZEOQDPolyAdvancedBoxGeoExt::AdvancedRun() {
  const HRESULT code = ComputeAdvancedBox();
  // Only logs that a direction was set; the code returned is still that of the computation.
  if (_Inputs.hasDirection) ZEOKVXOutput::GetOut() << "ZEOQDPolyAdvancedBoxGeoExt::AdvancedRun() : NYI\n";
  return code;
}

HRESULT ZEOQDPolyAdvancedBoxGeoExt::ComputeAdvancedBox() {
  // The margin that comes with the box is dropped. Without anything to enclose the box is null,
  // and the run fails.
  _Result = ZEOQDPolyMakeTopologyBox(*_Inputs.topology, _Configuration.Get()).box;
  return _Result ? S_OK : E_FAIL;
}

// ---------------------------------------------------------------------------------------------------------------------
// Records and dumps

namespace {

void TraceStream(const char* function) {
  ZEOKVXOutput::GetOut() << "F_PrivatePolyAdvancedBoxStream : " << function << "\n";
}

// An unknown kind of box counts as 0: the return code is ignored and the total keeps its initial
// value.
double GetVolume(const ZEOMathAdvancedBox& box) {
  ZEORawColldouble volumes;
  double total = 0.0;
  ZEOQDPolyAdvancedBoxGeoOper::Compute_AdvancedBox_Volume(box, volumes, total);
  return total;
}

}  // namespace

// The same calls read and write, so changing their order changes the format. The flag must come
// before the direction, because it decides whether a direction follows.
void ZEOQDPolyAdvancedBoxGeoExt::Inputs::DescribeRecord(ZEOQDPolyRecord& record) {
  TraceStream(record.IsReading() ? "ZEOLoadPolyAdvancedBox" : "WriteInputExt");
  ZEOQDPolyDescribeTopology(record, "ZEOLoadPolyAdvancedBox", topology);
  record.Boolean("Is_ClientSpecDir", hasDirection);
  if (hasDirection) record.Direction("ClientSpecDir", direction);
  record.TopData(topData);
}

void ZEOQDPolyAdvancedBoxGeoExt::WriteOutputExt(ZEOKVXStream& stream) {
  TraceStream("WriteOutputExt");
  // Passes null if the run gave no box or the caller has already taken it.
  ZEOQDPolyWriteBox(stream, GetRecordVersion(), _Result.get());
}

unsigned char ZEOQDPolyAdvancedBoxGeoExt::ValidateOutputExt(ZEOKVXStream& stream, ZEOKVXOutput& report, int version) {
  TraceStream("ValidateOutputExt");
  // Read before the test for a current box, so the recorded one is consumed from the stream in
  // either case.
  const std::unique_ptr<ZEOMathAdvancedBox> reference = ZEOQDPolyReadBox(stream, version, report);
  // Without a scale manager, the recorded volume is compared as it is.
  const double scale = GetKVXTQBScaleManager() ? GetKVXTQBScaleManager()->GetScaleRatio() : 1.0;
  ZEOKVXOutput::GetOut() << "\nValidateOutputExt : GetKVXTQBScaleManager : XScaleFactor " << scale << "\n\n";
  if (!reference || !_Result) return 0;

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
  ZEOUnicodeString ignored;
  ZEOUnicodeString& out = text ? *text : ignored;
  // Receives the text by reference, so whatever it writes there stays in front of the volumes,
  // which are appended below.
  if (!ZEOQDPolyCompareKinds(reference, current, out)) return E_FAIL;
  // The cube of the scale converts a volume: at a scale of 10, a recorded 0.5 is expected as 500.
  const double recorded = GetVolume(reference), volume = GetVolume(current),
               expected = scale * scale * scale * recorded;
  ZEOKVXOutput::GetOut() << "\nCompare_AdvancedBox_Type_Volume : iXScaleFactor " << scale
                         << "\nCompare_AdvancedBox_Type_Volume : iTolerance.GetScale() " << tolerance.GetScale()
                         << "\n\nCompare_AdvancedBox_Type_Volume : XScaleFactor3 sur Volume_Ref "
                         << scale * scale * scale << "\n\n";
  const double resolution = tolerance.GetResolution(), difference = std::fabs(volume - expected);
  // The relative limit of one millionth governs large boxes, the cube of the resolution tiny ones.
  // For an expected volume of 500 and a resolution of 0.001, a difference of up to 0.0005 is
  // accepted.
  const bool isSame = difference <= std::max(resolution * resolution * resolution, 1e-6 * expected);
  // The volume printed for the reference is already scaled, so it can differ from the one in the
  // record.
  out += ZEOUnicodeString::Format("Volume_Ref = %g : Volume_Cur = %g\ndeltaVol = %g (%g %%)\n%s", expected, volume,
                                  difference, difference * 100 / expected,
                                  isSame ? "equivalent volumes" : "different volumes");
  return isSame ? S_OK : E_FAIL;
}

void ZEOQDPolyAdvancedBoxGeoExt::DumpExt(ZEOKVXOutput& out) {
  ZEOQDPolyDumpTitle(out, 35, "# ZEOQDPolyAdvancedBoxGeoExt::DumpExt");
  out << "\n";
  // The overload with two arguments is that of the base class, made visible by the using
  // declaration.
  DumpExt(out, 0);
  out << "_RefTopology = " << ZEOQDPolyNameAndTag{_Inputs.topology} << "\n";
  out << "_Is_ClientSpecDir = " << int{_Inputs.hasDirection} << "\n";
  if (_Inputs.hasDirection) out << "_ClientSpecDir = " << _Inputs.direction << "\n";
}

void ZEOQDPolyAdvancedBoxGeoExt::DumpOutputExt(ZEOKVXOutput& out) {
  constexpr const char* Line = "# -----------------------------------------\n";
  out << Line << "# ZEOQDPolyAdvancedBoxGeoExt::DumpOutputExt\n" << Line;
  // -1 means that no box is held.
  out << "Volume : " << (_Result ? GetVolume(*_Result) : -1.0) << "\n";
}

// ---------------------------------------------------------------------------------------------------------------------
// The operator

ZEO_POLY_GEO_OPERATOR_SOURCE(ZEOQDPolyAdvancedBoxGeoOper)

void ZEOQDPolyAdvancedBoxGeoOper::SetAdvancedModeDirection(const ZEOMathDirection& direction) {
  // The two fields belong together: without the flag, the direction would be missing from records
  // and dumps.
  GetExtension().GetInputs().direction = direction;
  GetExtension().GetInputs().hasDirection = true;
}
// The caller owns the box. The result is null before a run, after a failed one, and on a second
// call.
ZEOMathAdvancedBox* ZEOQDPolyAdvancedBoxGeoOper::GetResult() { return GetExtension().GetResult(); }

// Appends the volume of each part to the list, which isn't emptied first, and sets the total to
// their sum. Overlapping parts of a cloud count in full: children of 2 and 3 give a total of 5
// wherever they lie. On failure, neither the list nor the total is touched.
HRESULT ZEOQDPolyAdvancedBoxGeoOper::Compute_AdvancedBox_Volume(const ZEOMathAdvancedBox& box,
                                                                ZEORawColldouble& volumes, double& total) {
  switch (box.GetType()) {
    case ZEOMathAABBType:
      volumes.Append(total = static_cast<const ZEOMathAABB&>(box).GetBox().Volume());
      return S_OK;
    case ZEOMathOBBType:
      volumes.Append(total = static_cast<const ZEOMathOBB&>(box).Volume());
      return S_OK;
    case ZEOMathOBBCloudType: {
      const ZEOMathOBB* children = nullptr;
      int count = 0;
      if (static_cast<const ZEOMathOBBCloud&>(box).GetChildren(children, count) < 0) return E_FAIL;
      total = 0.0;
      for (int i = 0; i < count; ++i) {
        volumes.Append(children[i].Volume());
        total += children[i].Volume();
      }
      return S_OK;
    }
    default:
      return E_FAIL;
  }
}

HRESULT ZEOQDPolyAdvancedBoxGeoOper::CreateCuboidsFromAdvancedBox(ZEOGeoFactory& factory,
                                                                  ZEOSoftwareConfiguration& configuration,
                                                                  const ZEOMathAdvancedBox& box,
                                                                  ZEOListPtrZEOBody& cuboids, double* volume) {
  // The volume is optional. It is set to 0 beforehand, since a failed computation leaves it
  // untouched; the code returned depends only on the making of the solids.
  if (volume) {
    ZEORawColldouble volumes;
    *volume = 0.0;
    Compute_AdvancedBox_Volume(box, volumes, *volume);
  }
  return ZEOQDPolyMakeCuboids(factory, &configuration, box, cuboids);
}

// Gathers the domains of all solids in a single new body. Returns null, without creating that
// body, if the solids can't be made or there are none.
ZEOBody* ZEOQDPolyAdvancedBoxGeoOper::CreateCuboidsBodyFromAdvancedBox(ZEOGeoFactory& factory,
                                                                       ZEOSoftwareConfiguration& configuration,
                                                                       const ZEOMathAdvancedBox& box, double* volume) {
  ZEOListPtrZEOBody cuboids;
  const HRESULT code = CreateCuboidsFromAdvancedBox(factory, configuration, box, cuboids, volume);
  if (code < 0 || cuboids.Size() == 0) return nullptr;
  ZEOBody* all = factory.CreateBody();
  for (ZEOBody* cuboid : cuboids) {
    // The domains are read from the solid, so they have to be added to the common body before the
    // solid is removed from the factory.
    for (ZEODomain* domain : cuboid->GetDomains()) all->AddDomain(*domain);
    factory.Remove(cuboid);
  }
  return all;
}

ZEOQDPolyAdvancedBoxGeoOper* ZEOCreatePolyAdvancedBoxGeoOper(ZEOGeoFactory* factory,
                                                             ZEOSoftwareConfiguration* configuration,
                                                             ZEOTopology* topology) {
  // Tested here because the creation below takes the topology by reference.
  if (!topology) return nullptr;
  return ZEOQDPolyCreateGeoOperator<ZEOQDPolyAdvancedBoxGeoOper>(factory, configuration, *topology);
}

// Gives the same operator through another of its types, so a null topology yields null here too.
ZEOAdvancedBoundingBoxOper* ZEOCreateAdvancedBoundingBoxOper(ZEOGeoFactory* factory,
                                                             ZEOSoftwareConfiguration* configuration,
                                                             ZEOTopology* topology) {
  return ZEOCreatePolyAdvancedBoxGeoOper(factory, configuration, topology);
}

// Rebuilds an operator from a record. The inputs are read into a separate structure, because the
// operator can't be created before its topology is known. The C linkage keeps the exported name
// unmangled.
extern "C" ZEO_OPERATORS_API ZEOKVXOperator* ZEOLoadPolyAdvancedBox(ZEOKVXStream& stream, short level, short version) {
  ZEOQDPolyGeoLoader loader(stream, level, version, 1);
  ZEOQDPolyAdvancedBoxGeoExt::Inputs inputs;
  if (!loader.ReadFields(inputs)) return nullptr;
  ZEOTopology* topology = loader.GetScaled(inputs.topology);
  ZEOQDPolyAdvancedBoxGeoOper* loaded =
      ZEOCreatePolyAdvancedBoxGeoOper(loader.GetFactory(), inputs.topData.GetSoftwareConfiguration(), topology);
  // The operator may be null at this point, and Finish receives it even then.
  if (loaded && inputs.hasDirection) loaded->SetAdvancedModeDirection(inputs.direction);
  return loader.Finish(loaded);
}
