#pragma once

#include "ZEOQDPolySculptingInputs.h"
#include "framework/ZEOQDPolyErrorLocations.h"

// The second layer of a sculpting. It makes a volume of what lies between the skin and each body to sew, on both sides,
// and takes the faces of these volumes that belong to the new skin.
class ZEOQDPolySculptingVolumes : public ZEOQDPolySculptingInputs {
 public:
  void Clear() override;

 protected:
  using ZEOQDPolySculptingInputs::ZEOQDPolySculptingInputs;

  // The state of one side during a run.
  struct SideState {
    ZEOListPtrZEOBody pieces;  // of the volume, from trims and imprints
    ZEOBody* volume = nullptr;
    ZEORef<ZEOKVXJournalList> journal;  // from the faces of the input bodies to those of the volume
    ZEOSetOfPtr touched;                // faces of the input bodies of which the volume has a part
    ZEOBody* scarPiece = nullptr;       // the faces of the volume that belong to the new skin

    ZEOListPtrZEOBody imprintVolumes;
    ZEOListPtrZEOBody unusedImprints;  // imprint volumes that the skin doesn't cut
  };

  // Starts the journals of all steps. The journals of the result also describe the new skin.
  void StartJournals();
  HRESULT BuildVolumes();
  HRESULT BuildScarBody(Side side);

  // Returns whether faces with these sources lie on the old skin.
  bool IsOfSkin(const ZEOListPtrZEOGeometry& sources) const;
  HRESULT FailToFit(const std::vector<ZEOQDPolyErrorLocation>& locations);
  // Everything that this operator refuses has the same error id. The diagnoses explain what is wrong.
  static constexpr ZEOQDPolyReason Restriction{.id = "QDPolyInPolyOperatorCurrentRestriction_ERR_9210",
                                               .operation = "QDPolyInPolySculptingOpe_ERR_9200"};

  // Returns the journals to which changes are reported: that of the result if `isInResult` is set, and that of what
  // divides the matter bodies, if there is one.
  using Journals = std::vector<ZEOKVXJournalList*>;
  Journals GetJournals(bool isInResult);

  std::array<SideState, 2> _Sides;
  bool _LiesOnSkin = false;                  // a tool meets the skin, but nothing lies between them
  ZEOBody* _PlaceOfCut = nullptr;            // the volume that is cut out, including the voids in it
  ZEOSetOfPtr _UsedCells;                    // cells of the input bodies in the new skin
  ZEORef<ZEOKVXJournalList> _RunJournal;     // from the input bodies to the result
  ZEORef<ZEOKVXJournalList> _MatterJournal;  // to what divides the matter bodies, unless that is the result
  ZEORef<ZEOKVXJournalList> _ScarJournal;    // journal of the seam, if it was requested

 private:
  // What lies between the skin and the other bodies
  HRESULT ComputeCutAndFillBodies();
  HRESULT TrimSide(const BodyToSew& sewn, Side side, double share);
  ZEOListPtrZEOBody TrimVoids(ZEOBody& voids);
  HRESULT FailToTrim(ZEOError* taken);
  HRESULT ImprintBodies();
  HRESULT Imprint(Side side, const ImprintBody& imprint, ZEOListPtrZEOBody& pieces);
  ZEOBody* FillWithMatter(ZEOBody& shells);
  HRESULT ImprintVolume(Side side, ZEOBody& volume, ZEOListPtrZEOBody& pieces);
  ZEOBody* TakeUncutLumps(const ZEOBody& volume, const ZEOQDPolySubOperatorBase& split);
  HRESULT ImprintTouchingVolume(Side side, ZEOBody& volume, ZEOListPtrZEOBody& pieces);
  HRESULT ImprintSurface(Side side, const ImprintBody& imprint, ZEOListPtrZEOBody& pieces);
  void AddPiece(Side side, ZEOQDPolySubOperatorBase& step, ZEOListPtrZEOBody& pieces);

  // The volume of a side
  HRESULT BuildSideBody(Side side);
  HRESULT AddToVolume(Side side, ZEOListPtrZEOBody pieces);
  HRESULT RemoveFromVolume(Side side, ZEOBody& body);
  HRESULT AddUnusedImprints(Side side);
  HRESULT LeaveOutEnclosedShells(Side side);
  HRESULT EmptyOpenedVoids(ZEOListPtrZEOBody opened);
  void FindTouchedFaces(Side side);
  ZEOListPtrZEOBody FindOpenedVoids();
  ZEOBody* FindShellsInside(Side side, ZEOBody& volumes);

  // The part of a side in the new skin
  bool IsOfNewSkin(const ZEOListPtrZEOGeometry& sources) const;
  HRESULT CleanScarPiece(Side side);
  void ReportScarEdges(Side side);

  ZEOListPtrZEOBody _StopperPieces;  // pieces of the stoppers, which are also cut out
};
