#pragma once

#include <array>

#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"
#include "framework/ZEOQDPolyBodyBasicEngine.h"
#include "framework/ZEOQDPolyWorkingObjects.h"

class ZEOQDPolyCutterSide;

// Divides a matter body in the same way as the sculpting has divided its own body: what lies in the cut is removed, the
// rest stays. Construct it, set the options, compute once, read the results, and destroy it.
class ZEOQDPolySculptingMatterBodyEngine : public ZEOQDPolyBodyBasicEngine {
 public:
  // The journals receive what happens to the two results. Each may be null.
  ZEOQDPolySculptingMatterBodyEngine(ZEOBody& matterBody, ZEOGeoPolyFactory& factory,
                                     ZEOSoftwareConfiguration* configuration, ZEOKVXJournalList* journalToKeep,
                                     ZEOKVXJournalList* journalToRemove);

  // Sets what the sculpting has cut out, including the voids in it. May be null.
  void SetCutVolume(ZEOBody* cutVolume) { _CutVolume = cutVolume; }
  // Reports items of the type Modification instead of Creation.
  void SetJournalModificationMode(bool on) { _ModificationMode = on; }
  // The orientation is 1 if the body's oriented normals point out of what stays, otherwise -1. The journal describes
  // how the body was made; it may be null.
  void AddPartitioningBody(ZEOBody* body, ZEOKVXJournalList* journal, short orientation);

  HRESULT Compute();
  // Returns what stays and what is removed, null if there is nothing. The bodies belong to the caller.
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
