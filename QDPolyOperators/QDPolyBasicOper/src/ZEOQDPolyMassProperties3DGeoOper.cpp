#include "public/ZEOQDPolyMassProperties3DGeoOper.h"

#include "QDPolyBasicOper/ZEOQDPolyMassProperties3DGeoExt.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "framework/ZEOQDPolyCreateOperator.h"
#include "framework/ZEOQDPolyLoader.h"

ZEO_POLY_GEO_OPERATOR_SOURCE(ZEOQDPolyMassProperties3DGeoOper)

void ZEOQDPolyMassProperties3DGeoOper::SetQuery(unsigned char query) { GetExtension().SetQuery(query); }

double ZEOQDPolyMassProperties3DGeoOper::GetVolume() const {
  return GetExtension().GetProperties(Compute_Volume).volume;
}
double ZEOQDPolyMassProperties3DGeoOper::GetWetArea() const { return GetExtension().GetProperties(Compute_Area).area; }
double ZEOQDPolyMassProperties3DGeoOper::GetLength() const {
  return GetExtension().GetProperties(Compute_Length).length;
}
ZEOMathPoint ZEOQDPolyMassProperties3DGeoOper::GetCenterOfGravity() const {
  return GetExtension().GetCenterOfGravity();
}
ZEOMath3x3Matrix ZEOQDPolyMassProperties3DGeoOper::GetInertiaMatrix() const {
  return GetExtension().GetProperties(Compute_Inertia).inertia;
}

double ZEOQDPolyMassProperties3DGeoOper::GetVolumeRelativeError(unsigned char& available) const {
  available = 0;
  return 0;
}
double ZEOQDPolyMassProperties3DGeoOper::GetWetAreaRelativeError(unsigned char& available) const {
  available = 0;
  return 0;
}
void ZEOQDPolyMassProperties3DGeoOper::GetCenterOfGravityRelativeError(unsigned char& available, double* const,
                                                                       double* const) const {
  available = 0;
}

namespace {

ZEOQDPolyMassProperties3DGeoOper* Create(ZEOGeoFactory* factory, ZEOSoftwareConfiguration* configuration,
                                         ZEOTopology* object) {
  if (!ZEOQDPolyArePolyhedral(object)) return nullptr;
  return ZEOQDPolyCreateGeoOperator<ZEOQDPolyMassProperties3DGeoOper>(factory, configuration, *object);
}

}  // namespace

ZEOQDPolyMassProperties3DGeoOper* ZEOCreatePolyMassProperties3DGeoOper(ZEOGeoFactory* factory,
                                                                       ZEOSoftwareConfiguration* configuration,
                                                                       ZEOBody* body) {
  return Create(factory, configuration, body);
}
ZEOQDPolyMassProperties3DGeoOper* ZEOCreatePolyMassProperties3DGeoOper(ZEOGeoFactory* factory,
                                                                       ZEOSoftwareConfiguration* configuration,
                                                                       ZEOEdge* edge) {
  return Create(factory, configuration, edge);
}
ZEOQDPolyMassProperties3DGeoOper* ZEOCreatePolyMassProperties3DGeoOper(ZEOGeoFactory* factory,
                                                                       ZEOSoftwareConfiguration* configuration,
                                                                       ZEOFace* face) {
  return Create(factory, configuration, face);
}

extern "C" ZEO_OPERATORS_API ZEOKVXOperator* ZEOLoadPolyMassProperties3D(ZEOKVXStream& stream, short level,
                                                                         short version) {
  ZEOQDPolyGeoLoader loader(stream, level, version, 3);
  ZEOQDPolyMassProperties3DGeoExt::Inputs inputs;
  if (!loader.ReadFields(inputs)) return nullptr;
  ZEOTopology* object = loader.GetScaled(inputs.object);
  ZEOQDPolyMassProperties3DGeoOper* created =
      Create(loader.GetFactory(), inputs.topData.GetSoftwareConfiguration(), object);
  if (created) created->SetQuery(inputs.query);
  return loader.Finish(created);
}
