#pragma once

#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOMathematics/ZEOMathPoint.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"
#include "framework/ZEOQDPolyBodyBasicEngine.h"
#include "framework/ZEOQDPolyWorkingObjects.h"

class ZEOKVXJournalList;
class ZEOLump;

// Makes the volumes smaller that a skin and its extension enclose: what doesn't stand along the draft direction on
// faces to keep goes. Construct, set, compute once, destroy.
class ZEO_OPERATORS_API ZEOQDPolyTrimVolumeMinimization : public ZEOQDPolyBodyBasicEngine {
 public:
  // The draft is positive for volumes that are filled in, negative for volumes that are cut out.
  ZEOQDPolyTrimVolumeMinimization(ZEOGeoPolyFactory& factory, ZEOSoftwareConfiguration* configuration, ZEOBody& body,
                                  const ZEOMathDirection& draftDirection, unsigned char positiveDraft);
  ~ZEOQDPolyTrimVolumeMinimization() override;

  // Angles are in degrees and count from 0 to 87.5. Without this one nothing is cut where faces to keep end.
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
  friend class ZEOQDPolyTrimVolumeCutters;

  struct Options {
    ZEOMathDirection draftDirection;
    int draftSide = 1;
    double draftAngle = 0, fullDraftAngle = 0, minLength = 0;
    bool hasDraftAngle = false, hasMinLength = false, isFull = false, hasReverseSlope = false, dropsClashes = false;
    ZEOListPtrZEOCell facesToKeep, facesToMinimize, minimFaces, stopperFaces;
    ZEORawColldouble anchoringLengths;
  };
  enum FaceCategory { NoCategory, ToMinimize, Minim, ToKeep, OfStopper };
  struct Division;

  void PrepareCategories();
  HRESULT MinimizeLump(ZEOLump& lump, double start, double end, ZEOKVXJournalList* journal,
                       ZEOListPtrZEODomain& domains);
  ZEOListPtrZEOCell SelectVolumes(const Division& division) const;
  HRESULT SecondMinimization(const Division& division, ZEOListPtrZEOCell& volumes, ZEOKVXJournalList& journal);
  void PrepareSecondMinimization(const Division& division, const ZEOBody& body, const ZEOSetOfPtr& walls,
                                 ZEOQDPolyTrimVolumeMinimization& next) const;
  static bool DividesCommonFaces(const ZEOBody& minimized, const ZEOListPtrZEOCell& others,
                                 const ZEOKVXJournalList& journal);
  void ReportReduction(const Division& division, const ZEOKVXJournalList& secondJournal,
                       const ZEOListPtrZEODomain& reduced, ZEOKVXJournalList& journal) const;

  Options _Options;
  ZEOMapOfPtrToInt _CategoryOfFace;
  ZEOQDPolyWorkingObjects _CreatedBodies;
};
