#include "public/ZEOQDPolyAdvancedBoxGeoOper.h"

#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "boxes/ZEOQDPolyAdvancedBoxGeoExt.h"
#include "boxes/ZEOQDPolyTopologyBox.h"
#include "framework/ZEOQDPolyCreateOperator.h"
#include "framework/ZEOQDPolyLoader.h"

ZEO_POLY_GEO_OPERATOR_SOURCE(ZEOQDPolyAdvancedBoxGeoOper)

void ZEOQDPolyAdvancedBoxGeoOper::SetAdvancedModeDirection(const ZEOMathDirection& direction) {
  GetExtension().GetInputs().direction = direction;
  GetExtension().GetInputs().hasDirection = true;
}
ZEOMathAdvancedBox* ZEOQDPolyAdvancedBoxGeoOper::GetResult() { return GetExtension().GetResult(); }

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
  if (volume) {
    ZEORawColldouble volumes;
    *volume = 0.0;
    Compute_AdvancedBox_Volume(box, volumes, *volume);
  }
  return ZEOQDPolyMakeCuboids(factory, &configuration, box, cuboids);
}

ZEOBody* ZEOQDPolyAdvancedBoxGeoOper::CreateCuboidsBodyFromAdvancedBox(ZEOGeoFactory& factory,
                                                                       ZEOSoftwareConfiguration& configuration,
                                                                       const ZEOMathAdvancedBox& box, double* volume) {
  ZEOListPtrZEOBody cuboids;
  const HRESULT code = CreateCuboidsFromAdvancedBox(factory, configuration, box, cuboids, volume);
  if (code < 0 || cuboids.Size() == 0) return nullptr;
  ZEOBody* all = factory.CreateBody();
  for (ZEOBody* cuboid : cuboids) {
    for (int rank = 1; rank <= cuboid->GetNbDomains(); ++rank) all->AddDomain(*cuboid->GetDomain(rank));
    factory.Remove(cuboid);
  }
  return all;
}

ZEOQDPolyAdvancedBoxGeoOper* ZEOCreatePolyAdvancedBoxGeoOper(ZEOGeoFactory* factory,
                                                             ZEOSoftwareConfiguration* configuration,
                                                             ZEOTopology* topology) {
  if (!topology) return nullptr;
  return ZEOQDPolyCreateGeoOperator<ZEOQDPolyAdvancedBoxGeoOper>(factory, configuration, *topology);
}

ZEOAdvancedBoundingBoxOper* ZEOCreateAdvancedBoundingBoxOper(ZEOGeoFactory* factory,
                                                             ZEOSoftwareConfiguration* configuration,
                                                             ZEOTopology* topology) {
  return ZEOCreatePolyAdvancedBoxGeoOper(factory, configuration, topology);
}

extern "C" ZEO_OPERATORS_API ZEOKVXOperator* ZEOLoadPolyAdvancedBox(ZEOKVXStream& stream, short level, short version) {
  ZEOQDPolyGeoLoader loader(stream, level, version, 1);
  ZEOQDPolyAdvancedBoxGeoExt::Inputs inputs;
  if (!loader.ReadFields(inputs)) return nullptr;
  ZEOTopology* topology = loader.GetScaled(inputs.topology);
  ZEOQDPolyAdvancedBoxGeoOper* loaded =
      ZEOCreatePolyAdvancedBoxGeoOper(loader.GetFactory(), inputs.topData.GetSoftwareConfiguration(), topology);
  if (loaded && inputs.hasDirection) loaded->SetAdvancedModeDirection(inputs.direction);
  return loader.Finish(loaded);
}
