/*
 * Checks whether the shells of a solid overlap, first by their boxes and then, only if these meet,
 * by a full check of the body, and makes the error that reports it.
 */
#include "QDPolyBodyServices/ZEOQDPolyShellsOfVolumes.h"

#include "QDPolyBodyServices/ZEOQDPolyAdvancedToolKit.h"
#include "ZEOMathematics/ZEOTolerance.h"
#include "ZEOQDModelInterfaces/ZEOKVXDiagnosis.h"
#include "ZEOQDModelInterfaces/ZEOTopOpInError.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyObjects/ZEOQDPolyTopoTools.h"

// True is no proof of an overlap: the box of a shell around a void lies within that of the outer
// shell, though the shells may be apart. The shells of all volumes are tested together.
bool ZEOQDPolyMayShellsOverlap(const ZEOBody& solid, const ZEOTolerance& tolerance) {
  ZEOListPtrZEODomain shells;
  for (const ZEOCell* volume : solid.GetCells(3)) shells.Append(volume->GetDomains());
  return ZEOQDPolyTopoTools::DoBoxesMeet(shells, -tolerance.GetResolution());
}

bool ZEOQDPolyDoShellsOverlap(ZEOBody& solid, const ZEOTolerance& tolerance, const ZEOQDPolyAdvancedToolKit& toolKit) {
  if (!ZEOQDPolyMayShellsOverlap(solid, tolerance)) return false;
  // This must come before the check below, and it is why the solid can't be const.
  ZEOQDPolyTopoTools::SetBodyGeoLabel(solid, 0);  // the label is from a check of the shells, not of the volumes
  return !toolKit.IsZEOBodyReady(solid);
}

ZEOError* ZEOQDPolyMakeOverlapError(const char* operation, const ZEOListPtrZEOBody& bodies) {
  const ZEORef diagnosis(new ZEOKVXDiagnosis("QDPolyInPolySculptingOpInconsistentOperand_ERR_9213", "QDPolyOperators"));
  diagnosis->SetLocation(bodies, {});
  auto* error = new ZEOTopOpInError(operation, "QDPolyOperators");
  error->SetDiagnosisList({diagnosis.Get()});
  // Nothing here keeps the error, so the caller has to take it over.
  return error;
}
