// The faces at which the precise wrap searches for cavities. They are only needed if it doesn't take every cavity.

#include "QDPolyBodyServices/ZEOQDPolyOperBodyJournal.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOPolyhedralBodyOperators/ZEOMshRWTPolyPreciseWrap.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDOperatorsInterfaces/ZEOExactBodies.h"
#include "ZEOQDPolyCavityExtractTopExt.h"
#include "ZEOQDPolyObjects/ZEOQDPolyTrace.h"
#include "ZEOQDPolyUtilities/ZEOQDPolyDebugTools.h"
#include "framework/ZEOQDPolyVariables.h"

// Chooses the faces at which the precise wrap searches for cavities and hands them to it. Faces of
// exact bodies are filtered by thickness and stored in the run as their tessellated images; before
// the wrap, the journal of the operand translates them into polyhedral cells. This lookup only
// finds faces of the current operand, so the stored faces have to follow whenever the operand is
// replaced. If the way doesn't wrap, or the mode that keeps all cavities isn't negative, no lids
// are requested.
bool ZEOQDPolyCavityExtractTopExt::AreLidsRequested() const {
  return _Run.way.wraps && ZEOQDPolyVariables::ZEOQDPolyCavityExtract_KeepAllCavitiesMode < 0;
}

// Goes through the shells, so faces outside any shell are left out, and a face used by two shells
// is listed twice.
ZEOListPtrZEOFace ZEOQDPolyCavityExtractTopExt::GetShellFaces(const ZEOBody& body) {
  ZEOListPtrZEOFace faces;
  for (const ZEODomain* shell : body.GetDomains(2)) {
    for (const auto& [face, orientation] : shell->GetOrientedCells<ZEOFace>()) faces.Append(face);
  }
  return faces;
}

// Adds the lid faces of an exact body, as images in its tessellation.
void ZEOQDPolyCavityExtractTopExt::CollectLidFaces(const ZEOBody& body, const ZEOKVXJournalList& tessellation) {
  for (ZEOFace* lid : AnalyzeLidFacesFromBody(body)) {
    // Tessellation may give a face several images, each of which becomes a lid face. Images of
    // other types are skipped.
    for (ZEOGeometry* image : tessellation.GetLasts(*lid)) {
      if (auto* face = ZEOKVXCast<ZEOFace>(image)) _Run.lidFaces.Append(face);
    }
  }
}

// Returns the faces of the body that aren't thinner than the gaps that are closed.
ZEOListPtrZEOFace ZEOQDPolyCavityExtractTopExt::AnalyzeLidFacesFromBody(const ZEOBody& body) {
  constexpr char function[] = "ZEOQDPolyCavityExtractTopExt::AnalyzeLidFacesFromBody";
  const double gapSize = options.internalGapSize.value_or(0.0);
  ZEOListPtrZEOFace lids;
  for (ZEOFace* face : GetShellFaces(body)) {
    // Counts over all bodies of the run, so that the traces and saved bodies of different faces
    // have different numbers.
    ++_Run.nbAnalyzedLids;
    ZEOQDPolyWorkingObjects working;
    // Each face is analyzed as a body of its own, so its neighbors can't influence the result.
    ZEOBody* alone = working.Add(CreateBodyFromListOfCells({face}));
    ZEOTopData topData(GetSoftwareConfiguration());
    const ZEORef analyzer(ZEOPQDCreateThinFaceAnalyzerOpe(&_PolyFactory, &topData, alone, gapSize));
    if (!analyzer) continue;
    ZEOBody* thin = nullptr;
    ZEORef<ZEOError> error;
    const HRESULT code = RunOperAndGetResult(*analyzer, thin, error.Out(), 0);
    working.Add(thin);
    // A resulting body means that the face is thin. The return code and the error don't take part
    // in the decision: if the analysis yields no body, even because it failed, the face remains a
    // lid.
    if (thin) {
      QDPOLYTRA("%s TFA filtering %s(T%u)\n", function, face->GetTypeName(), face->GetTag());
    } else {
      lids.Append(face);
    }
    QDPOLYTRA("%s TFA igs %f lid %d rc %d %s result %s(T%u)\n", function, gapSize, _Run.nbAnalyzedLids, code,
              error ? "THROW" : "NOTHROW", thin ? thin->GetTypeName() : "NULL", thin ? thin->GetTag() : 0);
    const ZEOUnicodeString prefix = ZEOUnicodeString("__IGS__") + ZEOString::Format("%g", gapSize) + "__";
    if (error) {
      ZEOQDPolySaveAsNKVX(alone, prefix + "tfa_throw", _Run.nbAnalyzedLids);
    } else {
      ZEOQDPolySaveAsNKVX(thin, prefix + "tfa_filtered", _Run.nbAnalyzedLids);
    }
  }
  return lids;
}

// Sets which cavities the wrap takes.
HRESULT ZEOQDPolyCavityExtractTopExt::ConstrainPreciseWrap(ZEOMshRWTPolyPreciseWrap& wrap) const {
  wrap.SetNruExtractCavities(!AreLidsRequested());
  if (!AreLidsRequested()) return S_OK;
  // Rank 1 is the only operand; RunPreciseWrap has checked the number before it calls this method.
  const auto& journal = *static_cast<ZEOQDPolyOperBodyJournal*>(_Observer.GetListOfOperandJournal()[1]);
  ZEORawCollPV polyLids;
  // With the analysis, only the collected faces count. Without it, every shell face of the operand
  // is a lid.
  for (const ZEOFace* lid : _HasThinFaceAnalysis ? _Run.lidFaces : GetShellFaces(journal.GetInitialBody())) {
    const ZEOQDPolyOperCellJournal* cellJournal = journal.GetPolyOperCellJournal(*lid);
    // Only faces for which the operand has a polyhedral cell can constrain the wrap; the others
    // are skipped.
    if (cellJournal && cellJournal->GetInitialPolyCell()) polyLids.Append(cellJournal->GetInitialPolyCell());
  }
  ZEOKVXOutput::GetOut() << "PolyCavityTracker nblidsph " << polyLids.Size()
                         << " @ ZEOQDPolyCavityExtractTopExt::RunPreciseWrap\n"
                         << " ZEOQDPolyCavityExtractTopExt::ComputeCavitiesByPreciseWrap : " << polyLids.Size()
                         << " Input LIDS\n";
  if (IsFlowRequested() || CheckVersioningLevel(ZEOKVXVersionLevel_PolyCavityExtract_InternalGapSizeReady_V1)) {
    wrap.SetEnforceCavityExtractionForInternalWrapConstraint(false);
  }
  return wrap.AddInternalWrapConstraint(polyLids);
}
