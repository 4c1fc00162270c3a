/*
 * Passes the calls of the public operator on to its extension, which holds the options and answers
 * the questions about areas, curves and wires. The setters store or forward their values without
 * checking them here. Two creation functions make the operator for a surface model only. The load
 * function reads a record of options from a stream, creates the operator through the same path and
 * then replays the settings through the public setters.
 */
#include "public/ZEOQDPolyORMIsoCurvesTopOper.h"

#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyORMIsoCurvesTopExt.h"
#include "framework/ZEOQDPolyCreateOperator.h"
#include "framework/ZEOQDPolyLoader.h"

ZEO_POLY_OPERATOR_SOURCE(ZEOQDPolyORMIsoCurvesTopOper)

HRESULT ZEOQDPolyORMIsoCurvesTopOper::SetOriginContext(const ZEOListPtrZEOBody& bodies,
                                                       const ZEOListPtrZEOCell& frozenCells) {
  return GetExtension().SetOriginContext(bodies, frozenCells);
}
void ZEOQDPolyORMIsoCurvesTopOper::AddMergedFaces(const ZEOListPtrZEOFace& faces) {
  GetExtension().AddMergedFaces(faces);
}
void ZEOQDPolyORMIsoCurvesTopOper::SetIgnoreInvalidTags(unsigned char on) { GetExtension().SetIgnoreInvalidTags(on); }
void ZEOQDPolyORMIsoCurvesTopOper::SetIgnoreFrozenElements(unsigned char on) {
  GetExtension().SetIgnoreFrozenElements(on);
}
void ZEOQDPolyORMIsoCurvesTopOper::SetIsoValues(const ZEORawColldouble& values) {
  // The values aren't checked or sorted here. The mesher finds areas by binary search in them, so
  // they have to rise.
  GetExtension().options.isoValues = values;
}
void ZEOQDPolyORMIsoCurvesTopOper::SetAreasToKeep(const ZEORawCollint& flags) {
  // An empty list is accepted: the extension then treats the choice of areas as defaulted.
  GetExtension().options.areasToKeep = flags;
}
void ZEOQDPolyORMIsoCurvesTopOper::EnableWireMode() { GetExtension().options.isInWireMode = true; }
void ZEOQDPolyORMIsoCurvesTopOper::EnableConvergenceToOrigin() { GetExtension().EnableConvergenceToOrigin(); }
HRESULT ZEOQDPolyORMIsoCurvesTopOper::GetFacesOfArea(int area, ZEOListPtrZEOFace& faces, ZEORawCollint& groupStarts) {
  return GetExtension().GetFacesOfArea(area, faces, groupStarts);
}
HRESULT ZEOQDPolyORMIsoCurvesTopOper::GetEdgesOfIsoCurve(int curve, ZEOListPtrZEOEdge& edges,
                                                         ZEORawCollint& groupStarts, ZEORawCollint* orientations) {
  return GetExtension().GetEdgesOfIsoCurve(curve, edges, groupStarts, orientations);
}
HRESULT ZEOQDPolyORMIsoCurvesTopOper::GetWireContaingIsoCurve(int curve, ZEOListPtrZEOWire& wires) {
  return GetExtension().GetWireContaingIsoCurve(curve, wires);
}
HRESULT ZEOQDPolyORMIsoCurvesTopOper::GetWiresBoundingArea(int area, ZEOListPtrZEOWire& wires) {
  return GetExtension().GetWiresBoundingArea(area, wires);
}

ZEOQDPolyORMIsoCurvesTopOper* ZEOCreatePolyORMIsoCurvesTopOper(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                               ZEOKVXOrmModel* model) {
  // The null test has to come first, as the dimension is read through the pointer and the model is
  // passed on by reference.
  if (!model || model->GetDimension() != 2) return nullptr;
  return ZEOQDPolyCreateTopOperator<ZEOQDPolyORMIsoCurvesTopOper>(factory, topData, *model);
}

ZEOPolyhedralORMIsoCurves* ZEOCreatePolyhedralORMIsoCurves(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                           ZEOKVXOrmModel* model) {
  return ZEOCreatePolyORMIsoCurvesTopOper(factory, topData, model);
}

extern "C" ZEO_OPERATORS_API ZEOKVXOperator* ZEOLoadPolyORMIsoCurves(ZEOKVXStream& stream, short level, short version) {
  ZEOQDPolyTopLoader loader(stream, level, version);
  ZEOQDPolyORMIsoCurvesTopExt::Options options;
  ZEOListPtrZEOIKVXObject left;
  // The fields have to be read first, because TakeInputs works on the common options that they
  // fill. If either step fails, no operator has been created yet.
  if (!loader.ReadFields(options) || options.common.TakeInputs(loader, left) < 0) return nullptr;
  // A record without a model, or with one that isn't a surface, needs no test of its own: the
  // creation function returns null for both.
  ZEOQDPolyORMIsoCurvesTopOper* loaded =
      ZEOCreatePolyORMIsoCurvesTopOper(loader.GetFactory(), &loader.GetTopData(), options.model.Get());
  if (!loaded) return nullptr;
  const ZEOQDPolyORMOptions& common = options.common;
  // This switch and the wire mode have setters without an argument that can only turn them on, so
  // they are called only if the record has the flag.
  if (common.convergesToOrigin) loaded->EnableConvergenceToOrigin();
  // Origin cells are passed on only together with bodies; without bodies the context stays unset.
  if (common.originBodies.Size() > 0) loaded->SetOriginContext(common.originBodies, common.originCells);
  for (const ZEOListPtrZEOFace& faces : common.mergedFaces) loaded->AddMergedFaces(faces);
  loaded->SetIsoValues(options.isoValues);
  loaded->SetAreasToKeep(options.areasToKeep);
  if (options.isInWireMode) loaded->EnableWireMode();
  loaded->SetIgnoreFrozenElements(common.ignoresFrozenElements);
  loaded->SetIgnoreInvalidTags(common.ignoresInvalidTags);
  return loader.Finish(loaded);
}
