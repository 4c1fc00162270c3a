// How implementation objects check their result, and convert it to an exact body.

#include <algorithm>

#include "QDPolyBasicOper/ZEOQDPolyOperTopExt.h"
#include "QDPolyBodyServices/ZEOQDPolyBodiesMapping.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeoPolyCurve.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOGeometricObjects/ZEOSurface.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDOperatorsInterfaces/ZEOExactBodies.h"
#include "ZEOTopologicalObjects/ZEOTopTools.h"
#include "framework/ZEOQDPolyDump.h"
#include "framework/ZEOQDPolySubOperator.h"
#include "public/ZEOConverterPolyToExactBody.h"

// ---------------------------------------------------------------------------------------------------------------------
// Checks

unsigned char ZEOQDPolyOperTopExt::IsResultZEOBodyReady(ZEOBody& result) const {
  return CheckVersioningLevel(ZEOKVXVersionLevel_PolyOper_CheckResultZEOBodyReady)
             ? _ToolKit.IsZEOBodyReady(result)
             : !_ToolKit.IsSelfIntersecting(result);
}

HRESULT ZEOQDPolyOperTopExt::CheckBodyCurvesOnReferenceSurface(const ZEOBody& body, const ZEOSurface& surface,
                                                               unsigned char trace) {
  const ZEOListPtrZEOCell edges = body.GetCells(1);
  if (edges.Size() == 0) return S_FALSE;
  HRESULT code = S_OK;
  for (const ZEOCell* edge : edges) {
    ZEOSurface* planar = nullptr;
    ZEOPlane* plane = nullptr;
    if (const auto* curve = ZEOKVXCast<ZEOGeoPolyCurveOnPlane>(edge->GetGeometry())) curve->GetSupports(planar, plane);
    if (planar == &surface || plane == &surface) continue;
    code = E_FAIL;
    if (!trace) continue;
    ZEOKVXOutput::GetOut() << " No GeoPolyCurveOnPlane on RefSurf " << ZEOQDPolyNameAndTagInBrackets{&surface}
                           << " for body edge = " << ZEOQDPolyNameAndTagInBrackets{edge} << "\n";
  }
  return code;
}

// ---------------------------------------------------------------------------------------------------------------------
// Conversion

namespace {

// A result that is being converted to an exact body. The mapping and the journal lead from the polyhedral cells to
// those of the mapping's image body. All bodies made meanwhile are working objects.
struct Conversion {
  ZEOQDPolyBodiesMapping mapping;
  ZEOKVXJournalList& journal;
  ZEOQDPolyWorkingObjects& bodies;
};

// Lays the exact body down on a body on which it lies. If that gives nothing usable, everything stays as it is.
HRESULT LayDown(Conversion& conversion, ZEOBody& target, double tolerance, ZEOSoftwareConfiguration* configuration) {
  ZEOBody* exactBody = conversion.mapping.GetImageBody();
  const ZEORef journal(new ZEOKVXJournalList(configuration));
  ZEOTopData topData(configuration, journal.Get());
  const ZEORef layDown(ZEOPQDCreateLayDownOperator(exactBody->GetContainer(), &topData, exactBody, &target));
  if (!layDown) return S_FALSE;
  layDown->SetTolerance(tolerance);
  ZEOBody* laidBody = nullptr;
  ZEORef<ZEOError> error;
  ZEOQDPolyOperTopExt::RunOperAndGetResult(*layDown, laidBody, error.Out(), 0);
  if (!laidBody || laidBody == exactBody) return S_FALSE;

  ZEOQDPolyBodiesMapping toLaidBody(*exactBody, *conversion.bodies.Add(laidBody));
  if (toLaidBody.UpdateMappingFromJournal(*journal) < 0) return S_FALSE;
  if (toLaidBody.UpdateJournalFromMapping(conversion.journal, ZEOKVXJournal::Modification) < 0) return E_FAIL;
  return conversion.mapping.ConcatenateWith(toLaidBody);
}

}  // namespace

// The converter ignores faces. So a body that has any isn't converted.
bool ZEOQDPolyOperTopExt::IsToBeConverted(const ZEOBody& result) {
  if (!AuthorizeConversionToExactResult() || !ZEOTopTools::IsAKVXPolyhedralTopology(&result)) return false;
  short dimension = -1;
  unsigned char homogeneous = 0;
  result.GetHighestDimension(dimension, homogeneous);
  return dimension <= std::min(_ResultMaxDimConversionTrigger, 1);
}

// A body that can't be converted stays as it is, unless the converter reports a failure.
int ZEOQDPolyOperTopExt::ConvertPolyResultBodyIntoExact(ZEOBody& polyBody, ZEOBody*& exactBody) {
  exactBody = nullptr;
  ZEOSoftwareConfiguration* configuration = GetSoftwareConfiguration();
  const ZEORef items(new ZEOKVXJournalList(configuration));
  ZEOQDPolySubOperator converter(ZEOTopData(configuration, items.Get()), [&](ZEOTopData* topData) {
    return ZEOCreateConverterPolyToExactBody(&_PolyFactory, topData, &polyBody);
  });
  if (!converter) return 0;
  converter->SetJournalType(ZEOKVXJournal::Modification);
  const HRESULT code = converter.Run();
  if (code != S_OK) return code < 0 ? 1 : 0;

  ZEOQDPolyWorkingObjects working;
  Conversion conversion{ZEOQDPolyBodiesMapping(polyBody, *converter.GetResult()), *items, working};
  if (conversion.mapping.UpdateMappingFromJournal(*items) < 0) return 0;
  ZEOListPtrZEOBody targets;
  double tolerance = 0.0;
  if (GetLyingOnTargetCxBodies(targets, tolerance)) {
    for (ZEOBody* target : targets) {
      if (LayDown(conversion, *target, tolerance, configuration) < 0) return 0;
    }
  }

  ReactToConvertResultBody(conversion.mapping);
  InsertJournal(items.Get());
  exactBody = working.Release(conversion.mapping.GetImageBody());
  return 0;
}
