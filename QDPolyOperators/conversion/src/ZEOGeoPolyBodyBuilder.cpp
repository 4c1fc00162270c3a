/*
 * Creates GeoPolyBodies from polyhedral bodies or from single surfaces. Input that is native or
 * not editable is used directly, while other input is copied first, so later changes to it don't
 * reach the result. Both entry points end in Build, and each keeps its prepared ZEOPolyBody in its
 * own map, so a repeated call skips the copy but still creates a new GeoPolyBody.
 */
#include "conversion/ZEOGeoPolyBodyBuilder.h"

#include <unordered_map>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeoPolySurface.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyCopier.h"
#include "ZEOPolyhedralObjects/ZEOPolyCompactMeshConst.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshCopier.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshTools.h"
#include "ZEOQDPolyUtilities/ZEOQDPolyDebugTools.h"
#include "ZEOSysTS/ZEOUnicodeString.h"
#include "framework/ZEOQDPolyVariables.h"

namespace {

class ZEOGeoPolyBodyBuilderImpl : public ZEOGeoPolyBodyBuilder {
 public:
  explicit ZEOGeoPolyBodyBuilderImpl(ZEOGeoPolyFactory& factory) : _PolyFactory(factory) {}

  ZEOGeoPolyBody* CreateFromPolyBody(ZEOPolyBody* body, void* extra, unsigned char noCache) override {
    if (!body) return nullptr;
    // A native body needs no copy, so it bypasses the map and noCache makes no difference.
    if (body->IsNative()) return Build(*body, extra);
    if (const auto known = _CopyOfBody.find(body); !noCache && known != _CopyOfBody.end()) {
      return Build(*known->second.body, extra);
    }
    ZEORef<ZEOPolyBody> copy;
    constexpr int CompactMeshes = 4;
    if (ZEOPolyBodyCopier(CompactMeshes).DoCopy(body, copy.Out()) < 0) return nullptr;
    ZEOGeoPolyBody* result = Build(*copy, extra);
    // Stored only after success, so a failed call is tried afresh next time. The copy is moved
    // last because Build still needs it.
    if (result && !noCache) _CopyOfBody[body] = {ZEORef<ZEOPolyRefCounted>::Share(body), std::move(copy)};
    return result;
  }

  ZEOGeoPolyBody* CreateFromSurface(ZEOIPolySurface* surface, void* extra, unsigned char noCache) override {
    if (!surface || !surface->GetMesh()) return nullptr;
    // The lookup goes by address alone. After a change to an editable surface, noCache is needed
    // to get a copy of its new mesh.
    if (const auto known = _BodyOfSurface.find(surface); !noCache && known != _BodyOfSurface.end()) {
      return Build(*known->second.body, extra);
    }
    // A mesh that others may still change is copied.
    const auto fixed =
        Poly::IsNotEditable(surface) ? ZEORef<ZEOIPolySurface>::Share(surface) : CopyMesh(*surface->GetMesh());
    if (!fixed) return nullptr;
    // The surface becomes the only face of a new native body, the form that Build takes without a
    // further copy.
    ZEORef<ZEOPolyBody> body(ZEOPolyBody::NewNative(0));
    Poly::SetSkinType(body.Get());
    if (!body->MakeFace(fixed.Get())) return nullptr;
    ZEOGeoPolyBody* result = Build(*body, extra);
    if (result && !noCache) _BodyOfSurface[surface] = {ZEORef<ZEOPolyRefCounted>::Share(surface), std::move(body)};
    return result;
  }

 private:
  // The reference to the source keeps its address from being reused.
  struct Entry {
    ZEORef<ZEOPolyRefCounted> source;
    ZEORef<ZEOPolyBody> body;
  };

  ZEOGeoPolyBody* Build(ZEOPolyBody& body, void* extra) {
    ZEOGeoPolyBody* result = _PolyFactory.CreateGeoPolyBody(body, extra);
    // The capture follows the creation and also runs when the factory returned null.
    ZEOQDPolyDebugTools::CapturePolyBody(&body, &_PolyFactory, ZEOQDPolyVariables::ZEOGeoPolyBodyBuilder_SavePath,
                                         "GeoPolyBodyBuilder", {});
    return result;
  }

  static ZEORef<ZEOIPolySurface> CopyMesh(const ZEOIPolyMesh& mesh) {
    // A mesh with neither vertices nor triangles gives an empty reference, which makes
    // CreateFromSurface return null.
    if (mesh.GetNbVertices() == 0 && mesh.GetNbTriangles() == 0) return ZEORef<ZEOIPolySurface>();
    ZEORef copy(ZEOPolyMeshCopier::MakeCopy(mesh, nullptr, nullptr));
    if (copy) copy->Finalize();
    // The copied mesh itself serves as the surface. Detach hands its reference over, so the count
    // stays balanced.
    return ZEORef<ZEOIPolySurface>(copy.Detach());
  }

  ZEOGeoPolyFactory& _PolyFactory;
  std::unordered_map<const ZEOPolyBody*, Entry> _CopyOfBody;
  std::unordered_map<const ZEOIPolySurface*, Entry> _BodyOfSurface;
};

}  // namespace

ZEOGeoPolyBodyBuilder* ZEOCreateGeoPolyBodyBuilder(ZEOGeoFactory* factory, ZEOSoftwareConfiguration*) {
  ZEOGeoPolyFactory* polyFactory = ZEOGeoPolyFactory::GetPolyFactory(factory);
  return polyFactory ? new ZEOGeoPolyBodyBuilderImpl(*polyFactory) : nullptr;
}
