#pragma once

#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOMathematics/ZEOMathPoint.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"
#include "framework/ZEOQDPolyBodyBasicEngine.h"
#include "framework/ZEOQDPolyWorkingObjects.h"

class ZEOKVXJournalList;
class ZEOLump;

// Reduces the volumes that a skin and its extension enclose: removes everything that doesn't stand, along the draft
// direction, on faces to keep. Construct it, set the options, compute once, and destroy it.
class ZEO_OPERATORS_API ZEOQDPolyTrimVolumeMinimization : public ZEOQDPolyBodyBasicEngine {
 public:
  // The draft is positive for volumes that are filled in, and negative for volumes that are cut out.
  ZEOQDPolyTrimVolumeMinimization(ZEOGeoPolyFactory& factory, ZEOSoftwareConfiguration* configuration, ZEOBody& body,
                                  const ZEOMathDirection& draftDirection, unsigned char positiveDraft);
  ~ZEOQDPolyTrimVolumeMinimization() override;

  // Angles are in degrees, and limited to the range from 0 to 87.5. Without a draft angle, nothing is cut where faces
  // to keep end.
  void SetDraftAngle(double angle);
  // Also cuts off overhangs between faces to keep, by planes with this angle.
  void SetFullMinimizationBehavior(unsigned char full, double angle);
  // Ignores gaps between faces to keep up to this length.
  void SetMinLength(double length);
  // Adds faces to minimise along which nothing is cut.
  void SetMinimFaces(const ZEOListPtrZEOCell& faces);
  void SetReverseSlopeValue(unsigned char reverse);
  // Null for the stoppers or for their anchoring lengths keeps the previous ones.
  void SetSpecFaces(const ZEOListPtrZEOCell& facesToKeep, const ZEOListPtrZEOCell& facesToMinimize,
                    const ZEOListPtrZEOCell* stopperFaces, const ZEORawColldouble* anchoringLengths);
  // Doesn't cut at all where the planes at both ends of a gap meet.
  void DisablePlanesInClash();

  // Returns a new body that belongs to the caller, or the input body itself if there is nothing to reduce. Returns null
  // on failure, and if nothing is left. The input body isn't changed.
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
