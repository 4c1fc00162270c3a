#include "QDPolyAdvancedBool/ZEOQDPolyTrimVolumeMinimization.h"

ZEOQDPolyTrimVolumeMinimization::ZEOQDPolyTrimVolumeMinimization(ZEOGeoPolyFactory& factory,
                                                                 ZEOSoftwareConfiguration* configuration, ZEOBody& body,
                                                                 const ZEOMathDirection& draftDirection,
                                                                 unsigned char positiveDraft)
    : ZEOQDPolyBodyBasicEngine(factory, body, configuration),
      _DraftDirection(draftDirection),
      _DraftSide(positiveDraft ? 1 : -1) {}

ZEOQDPolyTrimVolumeMinimization::~ZEOQDPolyTrimVolumeMinimization() = default;

void ZEOQDPolyTrimVolumeMinimization::SetDraftAngle(double angle) {
  _Options.draftAngle = angle;
  _Options.hasDraftAngle = true;
}

void ZEOQDPolyTrimVolumeMinimization::SetFullMinimizationBehavior(unsigned char full, double angle) {
  _Options.isFull = full != 0;
  _Options.fullDraftAngle = angle;
}

void ZEOQDPolyTrimVolumeMinimization::SetMinLength(double length) {
  _Options.minLength = length;
  _Options.hasMinLength = true;
}

void ZEOQDPolyTrimVolumeMinimization::SetMinimFaces(const ZEOListPtrZEOCell& faces) {
  _Options.minimFaces.Append(faces);
}

void ZEOQDPolyTrimVolumeMinimization::SetReverseSlopeValue(unsigned char reverse) {
  _Options.hasReverseSlope = reverse != 0;
}

void ZEOQDPolyTrimVolumeMinimization::SetSpecFaces(const ZEOListPtrZEOCell& facesToKeep,
                                                   const ZEOListPtrZEOCell& facesToMinimize,
                                                   const ZEOListPtrZEOCell* stopperFaces,
                                                   const ZEORawColldouble* anchoringLengths) {
  _Options.facesToKeep = facesToKeep;
  _Options.facesToMinimize = facesToMinimize;
  if (stopperFaces) _Options.stopperFaces = *stopperFaces;
  if (anchoringLengths) _Options.anchoringLengths = *anchoringLengths;
}

void ZEOQDPolyTrimVolumeMinimization::DisablePlanesInClash() { _Options.dropsClashes = true; }

// No volume is made smaller yet: to this engine there is nothing to minimise.
ZEOBody* ZEOQDPolyTrimVolumeMinimization::Compute(ZEOKVXJournalList* /*journal*/) { return &GetInputBody(); }
