/*
 * Passes the settings and queries of the iso-surface operator on to its extension, which holds the
 * options and builds the result. Simple options are written straight into the extension's options,
 * while the others go through its own methods. The operator is only created for a model of
 * dimension 3. A recorded operator is replayed by reading all fields and inputs first, since
 * creation needs the model, then calling the same setters as a host would, and finally handing the
 * operator to the loader.
 */
#include "public/ZEOQDPolyORMIsoSurfaceTopOper.h"

#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyORMIsoSurfaceTopExt.h"
#include "framework/ZEOQDPolyCreateOperator.h"
#include "framework/ZEOQDPolyLoader.h"
#include "framework/ZEOQDPolyVariables.h"

ZEO_POLY_OPERATOR_SOURCE(ZEOQDPolyORMIsoSurfaceTopOper)

HRESULT ZEOQDPolyORMIsoSurfaceTopOper::SetOriginContext(const ZEOListPtrZEOBody& bodies,
                                                        const ZEOListPtrZEOCell& frozenCells) {
  return GetExtension().SetOriginContext(bodies, frozenCells);
}
void ZEOQDPolyORMIsoSurfaceTopOper::AddMergedFaces(const ZEOListPtrZEOFace& faces) {
  GetExtension().AddMergedFaces(faces);
}
void ZEOQDPolyORMIsoSurfaceTopOper::SetIgnoreInvalidTags(unsigned char on) { GetExtension().SetIgnoreInvalidTags(on); }
void ZEOQDPolyORMIsoSurfaceTopOper::EnableConvergenceToOrigin() { GetExtension().EnableConvergenceToOrigin(); }
void ZEOQDPolyORMIsoSurfaceTopOper::SetIgnoreFrozenElements(unsigned char on) {
  GetExtension().SetIgnoreFrozenElements(on);
}
void ZEOQDPolyORMIsoSurfaceTopOper::SetIgnoreNonOptimizableElements(unsigned char on) {
  GetExtension().SetIgnoreNonOptimizableElements(on);
}
void ZEOQDPolyORMIsoSurfaceTopOper::SetIsoValue(double iso) { GetExtension().options.iso = iso; }
void ZEOQDPolyORMIsoSurfaceTopOper::SetOrmBoundaryExtraction(int mode) {
  // Modes 1 to 3 are kept and all others become 0, so 4 and -1 both give 0.
  GetExtension().options.boundaryMode = mode >= 1 && mode <= 3 ? mode : 0;
}
void ZEOQDPolyORMIsoSurfaceTopOper::SetVolumesToOptimize(const ZEOListPtrZEOCell& volumes) {
  // Appends, so a second call adds to the volumes of the first instead of replacing them.
  GetExtension().options.volumesToOptimize.Append(volumes);
  // Set even for an empty list, which keeps "no volumes were given" apart from "an empty list was
  // given".
  GetExtension().options.hasVolumesToOptimize = true;
}
void ZEOQDPolyORMIsoSurfaceTopOper::SetReverseIsoSurface(unsigned char on) { GetExtension().options.reverses = on; }
void ZEOQDPolyORMIsoSurfaceTopOper::SetVolumePartitionMode(unsigned char on) { GetExtension().options.partitions = on; }
void ZEOQDPolyORMIsoSurfaceTopOper::SetMergeOfIsoNodes(unsigned char on, const double* tolerance) {
  GetExtension().SetMergeOfIsoNodes(on, tolerance);
}
HRESULT ZEOQDPolyORMIsoSurfaceTopOper::GetVolumeFiliation(const ZEOVolume* volume, int& type,
                                                          ZEOListPtrZEOCell& origins) {
  return GetExtension().GetVolumeFiliation(volume, type, origins);
}
HRESULT ZEOQDPolyORMIsoSurfaceTopOper::GetOriginVolumeImages(const ZEOVolume* origin, ZEOListPtrZEOCell& images,
                                                             ZEORawCollint& types) {
  return GetExtension().GetOriginVolumeImages(origin, images, types);
}
HRESULT ZEOQDPolyORMIsoSurfaceTopOper::GetZEOFacesOfType(int type, ZEOListPtrZEOFace& faces) {
  return GetExtension().GetZEOFacesOfType(type, faces);
}
HRESULT ZEOQDPolyORMIsoSurfaceTopOper::ApproximateSizeOfSmallestTopologyDetail(double& size) {
  return GetExtension().ApproximateSizeOfSmallestTopologyDetail(size);
}

ZEOQDPolyORMIsoSurfaceTopOper* ZEOCreatePolyORMIsoSurfaceTopOper(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                                 ZEOKVXOrmModel* model) {
  // Has to come before `*model` below. Callers get null for a missing model as well as for one of
  // another dimension.
  if (!model || model->GetDimension() != 3) return nullptr;
  return ZEOQDPolyCreateTopOperator<ZEOQDPolyORMIsoSurfaceTopOper>(factory, topData, *model);
}

ZEOPolyhedralORMIsoSurface* ZEOCreatePolyhedralORMIsoSurface(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                             ZEOKVXOrmModel* model) {
  return ZEOCreatePolyORMIsoSurfaceTopOper(factory, topData, model);
}

extern "C" ZEO_OPERATORS_API ZEOKVXOperator* ZEOLoadPolyORMIsoSurface(ZEOKVXStream& stream, short level,
                                                                      short version) {
  ZEOQDPolyTopLoader loader(stream, level, version);
  ZEOQDPolyORMIsoSurfaceTopExt::Options options;
  ZEOListPtrZEOIKVXObject volumes;
  // The fields come first, as TakeInputs then resolves the recorded inputs for them. `volumes` is
  // filled separately and only narrowed to cells further down.
  const bool isRead = loader.ReadFields(options) && options.common.TakeInputs(loader, volumes) == S_OK;
  if (!isRead) return nullptr;
  ZEOQDPolyORMIsoSurfaceTopOper* loaded =
      ZEOCreatePolyORMIsoSurfaceTopOper(loader.GetFactory(), &loader.GetTopData(), options.model.Get());
  if (!loaded) return nullptr;
  ZEOQDPolyORMOptions& common = options.common;
  // This setter has no argument to switch it off, so it is only called if the record has it on.
  if (common.convergesToOrigin) loaded->EnableConvergenceToOrigin();
  if (common.originBodies.Size() > 0) loaded->SetOriginContext(common.originBodies, common.originCells);
  for (const ZEOListPtrZEOFace& faces : common.mergedFaces) loaded->AddMergedFaces(faces);
  loaded->SetIgnoreFrozenElements(common.ignoresFrozenElements);
  loaded->SetIgnoreNonOptimizableElements(common.ignoresNonOptimizableElements);
  loaded->SetIgnoreInvalidTags(common.ignoresInvalidTags);
  loaded->SetIsoValue(options.iso);
  loaded->SetOrmBoundaryExtraction(options.boundaryMode);
  // If a record has fewer volumes than it says, none are used.
  if (options.nbVolumesToOptimize > volumes.Size()) volumes.RemoveAll();
  // The flag decides, not the size of the list. A list emptied above is still passed on, so the
  // operator keeps the flag.
  if (options.hasVolumesToOptimize) loaded->SetVolumesToOptimize(loader.Select<ZEOCell>(volumes));
  loaded->SetReverseIsoSurface(options.reverses);
  const int forced = ZEOQDPolyVariables::OrmModel_ForceVolumePartition;
  const bool isPrototype = ZEOQDPolyVariables::OrmModel_ReconstructionSurfaceProto != nullptr;
  // A forced value other than 0 wins over both the record and the prototype: 1 switches the
  // partition on, -1 switches it off. With 0, the recorded option counts, but only while no
  // prototype is set.
  loaded->SetVolumePartitionMode(forced != 0 ? forced > 0 : options.partitions && !isPrototype);
  // The tolerance is only passed if nodes are merged, otherwise the setter receives null.
  loaded->SetMergeOfIsoNodes(common.mergesIsoNodes, common.mergesIsoNodes ? &common.mergeTolerance : nullptr);
  return loader.Finish(loaded);
}
