/*
 * Rebuilds a body domain by domain, replacing each lump that can be reduced and keeping the other
 * domains as they are. The setters only record options, so they have to be called before Compute,
 * which turns the face lists into one category per face before it handles the first lump.
 */
#include "QDPolyAdvancedBool/ZEOQDPolyTrimVolumeMinimization.h"

#include <algorithm>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"

using Engine = ZEOQDPolyTrimVolumeMinimization;

Engine::ZEOQDPolyTrimVolumeMinimization(ZEOGeoPolyFactory& factory, ZEOSoftwareConfiguration* configuration,
                                        ZEOBody& body, const ZEOMathDirection& draftDirection,
                                        unsigned char positiveDraft)
    : ZEOQDPolyBodyBasicEngine(factory, body, configuration) {
  _Options.draftDirection = draftDirection;
  // This sign flips the direction from which the planes at run ends are built.
  _Options.draftSide = positiveDraft ? 1 : -1;
}

Engine::~ZEOQDPolyTrimVolumeMinimization() = default;

void Engine::SetDraftAngle(double angle) {
  _Options.draftAngle = std::clamp(angle, 0.0, 87.5);
  // The flag, not the value, turns on the planes at run ends, so an angle of 0 still creates them.
  _Options.hasDraftAngle = true;
}

void Engine::SetFullMinimizationBehavior(unsigned char full, double angle) {
  _Options.isFull = full != 0;
  _Options.fullDraftAngle = std::clamp(angle, 0.0, 87.5);
}

void Engine::SetMinLength(double length) {
  _Options.minLength = length;
  _Options.hasMinLength = true;
}

void Engine::SetMinimFaces(const ZEOListPtrZEOCell& faces) { _Options.minimFaces.Append(faces); }

void Engine::SetReverseSlopeValue(unsigned char reverse) { _Options.hasReverseSlope = reverse != 0; }

void Engine::SetSpecFaces(const ZEOListPtrZEOCell& facesToKeep, const ZEOListPtrZEOCell& facesToMinimize,
                          const ZEOListPtrZEOCell* stopperFaces, const ZEORawColldouble* anchoringLengths) {
  _Options.facesToKeep = facesToKeep;
  _Options.facesToMinimize = facesToMinimize;
  // A null pointer leaves the earlier value in place, whereas the two lists above are always
  // replaced.
  if (stopperFaces) _Options.stopperFaces = *stopperFaces;
  if (anchoringLengths) _Options.anchoringLengths = *anchoringLengths;
}

void Engine::DisablePlanesInClash() { _Options.dropsClashes = true; }

// ---------------------------------------------------------------------------------------------------------------------
// The run

ZEOBody* Engine::Compute(ZEOKVXJournalList* journal) {
  PrepareCategories();
  ZEOListPtrZEODomain domains;
  bool isReduced = false;
  const ZEOListPtrZEODomain all = GetInputBody().GetDomains();
  for (int k = 1; k <= all.Size(); ++k) {
    // Each domain gets an equal share of the progress: with four domains, the second runs from 25
    // to 50.
    const double start = 100.0 * (k - 1) / all.Size(), end = 100.0 * k / all.Size();
    if (SetProgressValue(start) < 0) return nullptr;
    auto* lump = ZEOKVXCast<ZEOLump>(all[k]);
    if (lump && MinimizeLump(*lump, start, end, journal, domains) == S_OK) {
      isReduced = true;
    } else {
      // Domains that aren't lumps, or whose reduction doesn't return S_OK, are carried over
      // unchanged.
      domains.Append(all[k]);
    }
  }
  if (HasBeenInterrupted()) return nullptr;
  // The caller gets the input body itself here, not a new one.
  if (!isReduced) return &GetInputBody();
  // Null thus means either an interruption or that nothing is left of the body.
  if (domains.Size() == 0) return nullptr;
  ZEOBody* result = _PolyFactory.CreateBody();
  for (ZEODomain* domain : domains) result->AddDomain(*domain);
  return result;
}

void Engine::PrepareCategories() {
  // A face keeps the first category that it gets.
  for (const ZEOCell* face : _Options.minimFaces) _CategoryOfFace.Insert(face, Minim);
  // The order of these loops sets the priority: a face listed both here and to be kept counts as
  // ToMinimize.
  for (const ZEOCell* face : _Options.facesToMinimize) _CategoryOfFace.Insert(face, ToMinimize);
  for (const ZEOCell* face : _Options.facesToKeep) _CategoryOfFace.Insert(face, ToKeep);
  for (const ZEOCell* face : _Options.stopperFaces) _CategoryOfFace.Insert(face, OfStopper);
}
