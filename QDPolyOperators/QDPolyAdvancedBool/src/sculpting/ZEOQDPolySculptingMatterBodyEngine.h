#pragma once

#include <array>

#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"
#include "framework/ZEOQDPolyBodyBasicEngine.h"
#include "framework/ZEOQDPolyWorkingObjects.h"

class ZEOQDPolyCutterSide;

// Divides one matter body as the sculpting divided its own body: what lies in the cut goes, the rest stays. Construct,
// set, compute once, read, destroy.
class ZEOQDPolySculptingMatterBodyEngine : public ZEOQDPolyBodyBasicEngine {
 public:
  // The journals tell of the two results; each may be null.
  ZEOQDPolySculptingMatterBodyEngine(ZEOBody& matterBody, ZEOGeoPolyFactory& factory,
                                     ZEOSoftwareConfiguration* configuration, ZEOKVXJournalList* journalToKeep,
                                     ZEOKVXJournalList* journalToRemove);

  // What the sculpting cut out, with the voids in it; may be null.
  void SetCutVolume(ZEOBody* cutVolume) { _CutVolume = cutVolume; }
  // Items of type Modification in place of Creation.
  void SetJournalModificationMode(bool on) { _ModificationMode = on; }
  // Orientation 1 when its oriented normals point out of what stays, else -1. The journal tells how the body was made;
  // it may be null.
  void AddPartitioningBody(ZEOBody* body, ZEOKVXJournalList* journal, short orientation);

  HRESULT Compute();
  // What stays and what goes, null where there is none. They belong to the caller.
  const std::array<ZEOBody*, 2>& GetResults() const { return _Results; }

 private:
  enum Side { Kept, Removed };
  enum Place { Apart, Crossing, Inside };

  Place LocateMatterVsCutBody();
  ZEOBody* CopyBody(ZEOBody& body) const;
  ZEOBody* SplitMatterBody(ZEOQDPolyWorkingObjects& working, ZEOKVXJournalList& journal);
  std::array<ZEOListPtrZEOCell, 2> SortMatterVolumes(ZEOBody& split, ZEOKVXJournalList& journal) const;
  bool IsInCut(const ZEOVolume& volume, const ZEOQDPolyCutterSide& cut) const;
  void ReportResult(Side side, const ZEOKVXJournalList& split) const;
  ZEOGeometry* GetSourceOfPartitioningFace(ZEOGeometry* face) const;

  ZEOBody* _CutVolume = nullptr;
  bool _ModificationMode = false;
  ZEOListPtrZEOBody _PartitioningBodies;
  ZEORawCollint _PartitioningOrientations;
  ZEOSetOfPtr _PartitioningFaces;
  ZEORef<ZEOKVXJournalList> _PartitioningJournal;
  std::array<ZEORef<ZEOKVXJournalList>, 2> _Journals;  // by side
  std::array<ZEOBody*, 2> _Results{};
};
