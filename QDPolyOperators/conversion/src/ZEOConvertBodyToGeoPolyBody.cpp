/*
 * Converts a body into a GeoPolyBody of a polyhedral factory. A body with polyhedral topology goes
 * straight to the adapter, any other is tessellated first; the adapter produces a ZEOPolyBody,
 * from which the factory creates the result. The converter keeps that intermediate body, not the
 * result, so repeated calls skip the conversion but still create a new GeoPolyBody.
 */
#include "conversion/ZEOConvertBodyToGeoPolyBody.h"

#include <memory>
#include <unordered_map>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeoPolySurface.h"
#include "ZEOMathStream/ZEOSoftwareConfiguration.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOTopologicalObjects/ZEOTopTools.h"
#include "conversion/ZEOQDPolyBodyAdapter.h"
#include "framework/ZEOQDPolyWorkingObjects.h"
#include "public/ZEOQDPolyMultiBodyTessOper.h"

namespace {

class ZEOConvertBodyToGeoPolyBodyImpl : public ZEOConvertBodyToGeoPolyBody {
 public:
  ZEOConvertBodyToGeoPolyBodyImpl(ZEOGeoPolyFactory& factory, ZEOSoftwareConfiguration* configuration)
      : _PolyFactory(factory), _Configuration(ZEORef<ZEOSoftwareConfiguration>::Share(configuration)) {}

  // Call this before converting: an image already kept is reused with the orientation it was made
  // with.
  void SetMeshOrientationVsSurfacicShell(short orientation) override { _MeshOriVsSurfacicShell = orientation; }

  ZEOGeoPolyBody* ConvertBody(ZEOBody* body, void* extra, unsigned char noCache) override {
    if (!body) return nullptr;
    // A kept image isn't compared with the current state of the body, so a body changed since then
    // needs noCache. That flag skips both the lookup and the storing, and leaves an earlier entry
    // in place.
    if (const auto known = _ImageOfBody.find(body); !noCache && known != _ImageOfBody.end()) {
      return _PolyFactory.CreateGeoPolyBody(*known->second.image, extra);
    }
    ZEORef<ZEOPolyBody> image = MakeImage(*body);
    ZEOGeoPolyBody* result = image ? _PolyFactory.CreateGeoPolyBody(*image, extra) : nullptr;
    if (result && !noCache) _ImageOfBody[body] = {ZEORef<ZEOBody>::Share(body), std::move(image)};
    return result;
  }

 private:
  ZEORef<ZEOPolyBody> MakeImage(ZEOBody& body) const {
    // Declared before the adapter and so destroyed after it, when the adapter no longer needs the
    // tessellated body.
    ZEOQDPolyWorkingObjects working;
    ZEOBody* source = ZEOTopTools::IsAKVXPolyhedralTopology(&body) ? &body : working.Add(Tessellate(body));
    ZEORef<ZEOPolyBody> image;
    const std::unique_ptr<ZEOQDPolyBodyAdapter> adapter(ZEOCreateQDPolyBodyAdapter(source, _Configuration.Get()));
    if (!adapter) return image;
    adapter->SetMeshOrientationVsSurfacicShell(_MeshOriVsSurfacicShell);
    adapter->EnableCanonicityTransfer();
    adapter->Run(image.Out(), 0);
    return image;
  }

  ZEOBody* Tessellate(ZEOBody& body) const {
    const std::unique_ptr<ZEOQDPolyMultiBodyTessOper> tessellation(
        ZEOCreatePolyMultiBodyTessOper(body.GetContainer(), _Configuration.Get()));
    tessellation->AllowInvalidResults(1);
    tessellation->AddTopology(body);
    // Any result code but 0 counts as failure and gives null.
    return tessellation->Run() == 0 ? ZEOKVXCast<ZEOBody>(tessellation->ReadImage(&body)) : nullptr;
  }

  // The reference to the body keeps its address from being reused.
  struct Entry {
    ZEORef<ZEOBody> body;
    ZEORef<ZEOPolyBody> image;
  };

  ZEOGeoPolyFactory& _PolyFactory;
  ZEORef<ZEOSoftwareConfiguration> _Configuration;
  short _MeshOriVsSurfacicShell = 1;
  // Entries are never removed, so the bodies stay referenced as long as the converter exists.
  std::unordered_map<const ZEOBody*, Entry> _ImageOfBody;
};

}  // namespace

ZEOConvertBodyToGeoPolyBody* ZEOCreateConvertBodyToGeoPolyBody(ZEOGeoFactory* factory,
                                                               ZEOSoftwareConfiguration* configuration) {
  ZEOGeoPolyFactory* polyFactory = ZEOGeoPolyFactory::GetPolyFactory(factory);
  // Null if the factory has no polyhedral counterpart; otherwise the caller owns the converter.
  return polyFactory ? new ZEOConvertBodyToGeoPolyBodyImpl(*polyFactory, configuration) : nullptr;
}
