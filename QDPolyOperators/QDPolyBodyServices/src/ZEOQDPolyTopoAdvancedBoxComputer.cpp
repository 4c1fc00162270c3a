/*
 * Computes the box of a topology and can turn it into cuboids. Run drops the old result and, in
 * basic mode, has BasicRun store the new box with its margin; CreateCuboidsFromAdvancedBox works
 * from that stored box, so it needs a successful Run first. If a save path is set, Run also saves
 * the topology after a failure, with the status in the file name.
 */
#include "QDPolyBodyServices/ZEOQDPolyTopoAdvancedBoxComputer.h"

#include "WQ2CLAMP/ZEOFiles.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOKVXDebug.h"
#include "ZEOMathStream/ZEOSoftwareConfiguration.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "boxes/ZEOQDPolyTopologyBox.h"
#include "framework/ZEOQDPolyVariables.h"

ZEOQDPolyTopoAdvancedBoxComputer::ZEOQDPolyTopoAdvancedBoxComputer(ZEOTopology& topology,
                                                                   ZEOSoftwareConfiguration* configuration)
    : _Topology(topology),
      _Configuration(ZEORef<ZEOSoftwareConfiguration>::Share(configuration)),
      _BoxTolerance(topology.GetContainer()->GetTolerance().LargeResolutionForLengthTest()) {}

ZEOQDPolyTopoAdvancedBoxComputer::~ZEOQDPolyTopoAdvancedBoxComputer() = default;

void ZEOQDPolyTopoAdvancedBoxComputer::SetAdvancedModeDirection(const ZEOMathDirection&) { _IsAdvancedMode = true; }

HRESULT ZEOQDPolyTopoAdvancedBoxComputer::Run() {
  // A failed run must not leave an earlier box behind, because the cuboids are made from whatever
  // is stored.
  _Result.reset();
  const HRESULT code = _IsAdvancedMode ? E_FAIL : BasicRun();
  const char* folder = ZEOQDPolyVariables::TopoAdvancedBoxComputer_SavePath;
  if (folder && *folder) StreamTopObject(folder, code < 0 ? "AdvancedBoxKO" : "AdvancedBoxOK");
  return code;
}

HRESULT ZEOQDPolyTopoAdvancedBoxComputer::BasicRun() {
  ZEOQDPolyTopologyBox made = ZEOQDPolyMakeTopologyBox(_Topology, _Configuration.Get());
  _Result = std::move(made.box);
  // Until this replaces it, the tolerance is the large resolution of the topology's factory.
  _BoxTolerance = made.margin;
  return _Result ? S_OK : E_FAIL;
}

int ZEOQDPolyTopoAdvancedBoxComputer::CreateCuboidsFromAdvancedBox(ZEOGeoFactory& factory,
                                                                   ZEOListPtrZEOBody& cuboids) const {
  // The list is emptied even without a result, so the returned count is that of the new cuboids,
  // or 0.
  cuboids.RemoveAll();
  if (_Result) ZEOQDPolyMakeCuboids(factory, _Configuration.Get(), *_Result, cuboids);
  return cuboids.Size();
}

// Saves the topology with the cuboids of its box, for debugging.
void ZEOQDPolyTopoAdvancedBoxComputer::StreamTopObject(const char* folder, const char* status) const {
  // The scale category is used as an index, so the order here must follow its values.
  constexpr const char* Scales[] = {"NoS_", "XSS_", "SS_", "NS_", "LS_", "XLS_", "NaS_"};
  ZEOGeoFactory& factory = *_Topology.GetContainer();
  unsigned int id[3];
  // The id keeps a later save of the same topology from using the same file name.
  ZEONewUniqueId(id);
  const ZEOUnicodeString name =
      ZEOUnicodeString::Format("TopObject_%s%s#%u_UID%u%u%u_%s.NKVX", Scales[factory.GetTolerance().GetScaleCategory()],
                               _Topology.GetTypeName(), _Topology.GetTag(), id[0], id[1], id[2], status);
  ZEOListPtrZEOBody cuboids;
  CreateCuboidsFromAdvancedBox(factory, cuboids);
  ZEOListPtrZEOIKVXObject objects = {&_Topology};
  objects.Append(ZEOListPtrZEOIKVXObject(cuboids));
  TopoDebugTools::SaveObjToNKVX(objects, ZEOMakePath(folder, {}, name));
  // The cuboids were made in the topology's own factory and would stay there after the save.
  for (ZEOBody* cuboid : cuboids) factory.Remove(cuboid);
}
