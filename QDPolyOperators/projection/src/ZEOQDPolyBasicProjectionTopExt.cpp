/*
 * Shared part of the operators that project one body onto another. It narrows the target to the
 * covered faces if some are given, declares the input objects, keeps the result domains with their
 * distances, and dumps the options. GetTargetBody reports the border cells of the extracted faces
 * as created and remembers them, and ReportExtractedCellsDeletion later reports the same cells as
 * deleted, so the two calls belong together. Clear empties these lists between runs.
 */
#include "ZEOQDPolyBasicProjectionTopExt.h"

#include "QDPolyBodyServices/ZEOQDPolyBodiesMapping.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOGeometricObjects/ZEOSurface.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOMathematics/ZEOTolerance.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOTopologicalObjects/ZEOTopTools.h"
#include "framework/ZEOQDPolyDump.h"
#include "framework/ZEOQDPolySubOperator.h"
#include "public/ZEOQDPolyExtractCellsTopOper.h"

// An empty list of covered faces stands for the whole target, which is returned itself and not
// handed to `working`. Otherwise the result is a new body that `working` holds.
ZEOBody* ZEOQDPolyBasicProjectionTopExt::GetTargetBody(ZEOQDPolyWorkingObjects& working) {
  if (options.coveredFaces.Size() == 0) return &_TargetBody;
  const unsigned char keep = 1;
  ZEOQDPolySubOperator extract(MakeChildTopData(), [&](ZEOTopData* topData) {
    return ZEOCreatePolyExtractCellsTopOper(&_PolyFactory, topData, &_TargetBody,
                                            ZEOListPtrZEOCell(options.coveredFaces), keep);
  });
  if (!extract) return &_TargetBody;  // infinite planes have no other face
  if (RunSubOperator(extract, 0.0, 5.0) != S_OK) return nullptr;

  const ZEOKVXJournalList* ofExtraction = extract.GetJournal();
  ZEOKVXJournal* item = ofExtraction ? ofExtraction->Next(nullptr) : nullptr;
  // Copies only creations with exactly one created cell into this operator's journal. Each such
  // cell is also remembered, because its deletion has to be reported later.
  for (; item; item = ofExtraction->Next(item)) {
    if (item->GetType() != ZEOKVXJournal::Creation) continue;
    ZEOListPtrZEOGeometry sources, created;
    item->GetFirstObjs(sources);
    item->GetLastObjs(created);
    if (created.Size() != 1) continue;
    ReportCreation(sources, created[1]);
    _ExtractedCells.Append(created[1]);
  }
  return working.Add(extract.TakeResult());
}

void ZEOQDPolyBasicProjectionTopExt::ReportExtractedCellsDeletion() { ReportDeletion(_ExtractedCells); }

void ZEOQDPolyBasicProjectionTopExt::Clear() {
  ZEOQDPolyOperTopExt::Clear();
  _Distances.RemoveAll();
  _ResultDomains.RemoveAll();
  _ExtractedCells.RemoveAll();
}

// Returns 1 only if the result has to lie on the target and the target is exact. In the other
// cases the list is empty, the tolerance is 0 and the return value is 0.
unsigned char ZEOQDPolyBasicProjectionTopExt::GetLyingOnTargetCxBodies(ZEOListPtrZEOBody& bodies, double& tolerance) {
  bodies.RemoveAll();
  tolerance = 0.0;
  if (!options.liesOnTarget || !ZEOTopTools::IsAKVXExactTopology(&_TargetBody)) return 0;
  bodies.Append(&_TargetBody);
  tolerance = _Tolerance.GetResolution();
  return 1;
}

// Replaces each pointer in place, so that the domains keep their ranks and still match
// `_Distances`.
void ZEOQDPolyBasicProjectionTopExt::ReactToConvertResultBody(const ZEOQDPolyBodiesMapping& mapping) {
  for (ZEODomain*& domain : _ResultDomains) domain = mapping.GetSingleImageDomain(domain);
}

void ZEOQDPolyBasicProjectionTopExt::RequireDefinitionOfInputAndOutputObjects() {
  AddInputBody(&_Body, ZEOReadInput);
  AddInputBody(&_TargetBody, ZEOReadInput);
  AddInputObjects(ZEOListPtrZEOIKVXObject(options.coveredFaces), ZEOFurtherInput);
}

// ---------------------------------------------------------------------------------------------------------------------
// Dump

void ZEOQDPolyBasicProjectionTopExt::DumpExt(ZEOKVXOutput& out) {
  const auto yesNo = [](bool value) { return value ? " TRUE " : " FALSE "; };
  ZEOQDPolyOperTopExt::DumpExt(out);
  ZEOQDPolyDumpHeading(out, 36, "#      ZEOQDPolyBasicProjection       ", GetSoftwareConfiguration());
  out << "  * Body To Project  = " << ZEOQDPolyNameAndTag{&_Body}
      << "\n  * Target Body = " << ZEOQDPolyNameAndTag{&_TargetBody} << "\n";
  DumpPlanarModeling(out);
  out << "  LyingOnMode Mode = " << yesNo(options.liesOnTarget)
      << "\n  DistanceComputation Mode = " << yesNo(options.computesDistances) << "\n  _MaxDistanceMode  "
      << ZEOQDPolyTrueFalse(options.hasMaxDistance) << "\n  _MaxDistanceValue " << options.maxDistance << "\n";
  const ZEOListPtrZEOFace& faces = options.coveredFaces;
  if (faces.Size() == 0) return;
  out << "Specific list of " << faces.Size()
      << " faces on which the projection should be done. (By default, all faces are taken into account) \n";
  // Lists count from 1. A blank line follows every tenth face and the last one, so 12 faces are
  // printed as blocks of 10 and 2.
  for (int rank = 1; rank <= faces.Size(); ++rank) {
    out << "  * Covered Face [" << rank << "] = " << ZEOQDPolyNameAndTag{faces[rank]} << "\n";
    if (rank % 10 == 0 || rank == faces.Size()) out << "\n";
  }
}
