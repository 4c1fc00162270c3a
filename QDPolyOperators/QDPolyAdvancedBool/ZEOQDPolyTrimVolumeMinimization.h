#pragma once

#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOMathematics/ZEOMathPoint.h"
#include "framework/ZEOQDPolyBodyBasicEngine.h"

class ZEOKVXJournalList;

// Makes the volumes smaller that a skin and its extension enclose: what doesn't stand along the draft direction on
// faces to keep goes. Construct, set, compute once, destroy.
class ZEO_OPERATORS_API ZEOQDPolyTrimVolumeMinimization : public ZEOQDPolyBodyBasicEngine {
 public:
  // The draft is positive for volumes that are filled in, negative for volumes that are cut out.
  ZEOQDPolyTrimVolumeMinimization(ZEOGeoPolyFactory& factory, ZEOSoftwareConfiguration* configuration, ZEOBody& body,
                                  const ZEOMathDirection& draftDirection, unsigned char positiveDraft);
  ~ZEOQDPolyTrimVolumeMinimization() override;

  // Angles in degrees. Without this one nothing is cut where faces to keep end.
  void SetDraftAngle(double angle);
  // Also cuts off what hangs out between faces to keep.
  void SetFullMinimizationBehavior(unsigned char full, double angle);
  // Gaps between faces to keep up to this length are none.
  void SetMinLength(double length);
  // Adds faces to minimise along which nothing is cut.
  void SetMinimFaces(const ZEOListPtrZEOCell& faces);
  void SetReverseSlopeValue(unsigned char reverse);
  // Null for stoppers and their anchoring lengths leaves those set before.
  void SetSpecFaces(const ZEOListPtrZEOCell& facesToKeep, const ZEOListPtrZEOCell& facesToMinimize,
                    const ZEOListPtrZEOCell* stopperFaces, const ZEORawColldouble* anchoringLengths);
  // Where the planes at both ends of a gap meet, neither cuts.
  void DisablePlanesInClash();

  // A new body that belongs to the caller; the input body itself when there is nothing to minimise; null on failure.
  // The input body stays as it is.
  ZEOBody* Compute(ZEOKVXJournalList* journal);

 private:
  struct Options {
    double draftAngle = 0, fullDraftAngle = 0, minLength = 0;
    bool hasDraftAngle = false, hasMinLength = false, isFull = false, hasReverseSlope = false, dropsClashes = false;
    ZEOListPtrZEOCell facesToKeep, facesToMinimize, minimFaces, stopperFaces;
    ZEORawColldouble anchoringLengths;
  };

  const ZEOMathDirection _DraftDirection;
  const int _DraftSide;
  Options _Options;
};
