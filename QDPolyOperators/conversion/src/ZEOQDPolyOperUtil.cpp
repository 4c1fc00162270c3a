/*
 * Turns exact bodies into polyhedral ones and back, and offers a few small queries on topology.
 * Each function creates an operator, runs it and hands over its result, with null or an error code
 * for failure. GetPolyhedralBody and CreatePolyRectangle both go through
 * ConvertExactBodyToPolyBody, which treats an infinite plane apart: it cuts a finite square out of
 * the plane and comes back through CreatePolyRectangle to convert that. Intermediate geometry is
 * registered with working objects, while journal entries go to the journal of the caller's data.
 */
#include "conversion/ZEOQDPolyOperUtil.h"

#include <cmath>
#include <memory>

#include "QDPolyBodyServices/ZEOQDPolyEvalTopoOriVsDir.h"
#include "ZEOGeometricObjects/ZEOCrvParam.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOSurface.h"
#include "ZEOMathematics/ZEOMathOBB.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDOperatorsInterfaces/ZEOExactSolids.h"
#include "ZEOTopologicalObjects/ZEOTopTools.h"
#include "conversion/ZEOConvertBodyToGeoPolyBody.h"
#include "conversion/ZEOGeoPolyBodyBuilder.h"
#include "framework/ZEOQDPolySubOperator.h"
#include "framework/ZEOQDPolyWorkingObjects.h"
#include "public/ZEOAdvancedBoundingBoxOper.h"
#include "public/ZEOConverterPolyToExactBody.h"
#include "public/ZEOConverterToPolyhedralBody.h"

namespace {

// Converts as much of the plane as fits into the model, around its point nearest to the origin. Returns null if the
// plane misses the model.
ZEOBody* ConvertInfinitePlane(ZEOGeoFactory& factory, ZEOTopData& topData, const ZEOBody& body, ZEOMathPlane plane,
                              ZEOKVXJournal::Type journalType) {
  ZEOMathPoint middle;
  plane.Project(ZEOMathPoint(), middle);
  plane.SetOrigin(middle);
  double reach = ZEOMathInfinite;
  for (int axis = 0; axis < 3; ++axis) {
    // How far this coordinate moves between the middle and the farthest corner of a square with
    // half size 1. For directions (1,0,0) and (0,1,0) the steps are 1, 1 and 0.
    const double step =
        std::abs(plane.GetFirstDirection().GetCoord(axis)) + std::abs(plane.GetSecondDirection().GetCoord(axis));
    const double room = factory.GetTolerance().ModelSize() - std::abs(middle.GetCoord(axis));
    // The tightest axis decides. With a model size of 1000, a middle at x = 400 and a step of 1,
    // the reach is at most 600. Comparing with the product avoids a division by zero for an axis
    // along which the plane doesn't extend, as long as the middle is inside the model there.
    if (room < reach * step) reach = room / step;
  }
  // The square is made without the caller's journal, which would otherwise refer to the temporary
  // exact skin instead of the caller's body. The entries are written by hand below.
  ZEOTopData plainData(topData.GetSoftwareConfiguration());
  ZEOBody* square = ZEOQDPolyOperUtil::CreatePolyRectangle(&factory, plainData, plane, {-reach, reach, -reach, reach});
  if (ZEOKVXJournalList* journal = square ? topData.GetJournal() : nullptr) {
    // The face of the square descends from the face of the plane. The edges have no source, so
    // they are reported as created from nothing.
    journal->Report(journalType, {body.GetCells(2)[1]}, {square->GetCells(2)[1]});
    for (ZEOCell* edge : square->GetCells(1)) journal->ReportCreation({}, edge);
  }
  return square;
}

}  // namespace

ZEOBody* ZEOQDPolyOperUtil::ConvertExactBodyToPolyBody(ZEOGeoFactory* factory, ZEOTopData& topData, ZEOBody* body,
                                                       ZEOKVXJournal::Type journalType) {
  short orientation = 1;
  if (const ZEOPlane* surface = ZEOTopBodyTools::GetInfinitePlanarBodySurface(body, &orientation); surface && factory) {
    ZEOMathPlane plane = surface->GetPlane();
    // The square takes its side from the plane, so a body that is oriented against its surface
    // needs the reversed plane.
    if (orientation < 0) plane.Reverse();
    return ConvertInfinitePlane(*factory, topData, *body, plane, journalType);
  }
  ZEOQDPolySubOperator converter(
      topData, [&](ZEOTopData* data) { return ZEOCreateConverterToPolyhedralBody(factory, data, body); });
  if (!converter) return nullptr;
  converter->SetJournalType(journalType);
  converter.Run();
  return converter.TakeResult();
}

ZEOBody* ZEOQDPolyOperUtil::GetPolyhedralBody(ZEOGeoPolyFactory& factory, ZEOSoftwareConfiguration* configuration,
                                              ZEOBody& body, ZEOKVXJournal::Type journalType,
                                              ZEOKVXJournalList* journal, ZEOQDPolyWorkingObjects& working) {
  // A body that is already polyhedral is returned itself: it isn't added to the working objects,
  // and the journal gets no entry. Callers can't assume that they got a new body.
  if (ZEOTopTools::IsAKVXPolyhedralTopology(&body)) return &body;
  // The conversion writes to a journal of its own, which is copied to the caller's only if there
  // is a result. A failed conversion thus leaves the caller's journal as it was.
  ZEOTopData topData(configuration, ZEORef(journal ? new ZEOKVXJournalList(configuration) : nullptr).Get());
  ZEOBody* converted = working.Add(ConvertExactBodyToPolyBody(&factory, topData, &body, journalType));
  if (converted && journal) journal->InsertCopy(*topData.GetJournal());
  return converted;
}

ZEOBody* ZEOQDPolyOperUtil::CreatePolyRectangle(ZEOGeoFactory* factory, ZEOTopData& topData, const ZEOMathPlane& plane,
                                                const ZEOSurLimits& limits) {
  ZEOQDPolyWorkingObjects working;
  ZEOPlane* surface = working.Add(factory->CreatePlane(plane));
  const ZEORef<ZEOIPQDTopOperator> skin(ZEOPQDCreateSkin(factory, nullptr, surface, limits));
  if (!skin || skin->Run() != 0) return nullptr;
  ZEOBody* exact = working.Add(skin->GetResult());
  // This calls the function that ConvertInfinitePlane serves. The recursion ends because the skin
  // is bounded by the limits and so isn't an infinite plane.
  return ConvertExactBodyToPolyBody(factory, topData, exact, ZEOKVXJournal::Modification);
}

ZEOBody* ZEOQDPolyOperUtil::ConvertPolyBodyToExactBody(ZEOGeoFactory* factory, ZEOTopData& topData, ZEOBody* body,
                                                       ZEOKVXJournal::Type journalType,
                                                       ZEOListPtrZEOGeometry* created) {
  // Emptied before anything can fail, so that the caller never sees geometries of an earlier call.
  if (created) created->RemoveAll();
  ZEOQDPolySubOperator converter(
      topData, [&](ZEOTopData* data) { return ZEOCreateConverterPolyToExactBody(factory, data, body); });
  if (!converter) return nullptr;
  converter->SetJournalType(journalType);
  // Only S_OK fills the list. After any other code it stays empty, even if there is a result to
  // take.
  if (converter.Run() == S_OK && created) converter->GetCreatedGeometries(*created);
  return converter.TakeResult();
}

ZEOGeoPolyBody* ZEOQDPolyOperUtil::ConvertBodyToGeoPolyBody(ZEOBody* body, ZEOGeoFactory* factory,
                                                            ZEOSoftwareConfiguration* configuration) {
  if (!body) return nullptr;
  // Without a factory, the new body goes to the container of the source.
  const std::unique_ptr<ZEOConvertBodyToGeoPolyBody> converter(
      ZEOCreateConvertBodyToGeoPolyBody(factory ? factory : body->GetContainer(), configuration));
  return converter ? converter->ConvertBody(body, nullptr, 0) : nullptr;
}

ZEOGeoPolyBody* ZEOQDPolyOperUtil::ConvertPolyBodyToGeoPolyBody(ZEOPolyBody* body, ZEOGeoFactory* factory,
                                                                ZEOSoftwareConfiguration* configuration) {
  const std::unique_ptr<ZEOGeoPolyBodyBuilder> builder(ZEOCreateGeoPolyBodyBuilder(factory, configuration));
  return builder ? builder->CreateFromPolyBody(body, nullptr, 0) : nullptr;
}

ZEOMathAdvancedBox* ZEOQDPolyOperUtil::ComputeTopMathAdvancedBox(ZEOSoftwareConfiguration* configuration,
                                                                 ZEOTopology* topology) {
  if (!topology) return nullptr;
  const std::unique_ptr<ZEOAdvancedBoundingBoxOper> oper(
      ZEOCreateAdvancedBoundingBoxOper(topology->GetContainer(), configuration, topology));
  return oper && oper->Run() == 0 ? oper->GetResult() : nullptr;
}

HRESULT ZEOQDPolyOperUtil::EstimateTopoAreaOrientation(ZEOSoftwareConfiguration* configuration, ZEOTopology* topology,
                                                       const ZEOMathDirection& direction, short& orientation) {
  // 2 stands for an undecided orientation. It is set first, so that it also holds on the early
  // return.
  orientation = 2;
  if (!topology) return E_FAIL;
  const HRESULT code = ZEOQDPolyEvalTopoOriVsDir(*topology, direction, configuration).Compute(orientation, nullptr);
  // A run that succeeds without deciding becomes S_FALSE: S_OK with orientation 2 gives S_FALSE,
  // while a negative code is passed on unchanged.
  return code >= 0 && orientation == 2 ? S_FALSE : code;
}
