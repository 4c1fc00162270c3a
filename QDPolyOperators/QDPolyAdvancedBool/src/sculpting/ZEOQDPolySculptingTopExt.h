#pragma once

#include "ZEOQDPolySculptingVolumes.h"

// The last layer of a sculpting: the run, and its result. The faces of the volumes that come from connecting bodies are
// sewn to the bodies to sew. Where this new skin ends on the old one, the old one is split, and both are joined.
class ZEOQDPolySculptingTopExt : public ZEOQDPolySculptingVolumes {
  ZEO_POLY_EXTENSION(ZEOQDPolySculptingTopExt, "PolySculpting")

  // A face of the old surface, or of the volumes on both sides, that may become part of the new surface.
  struct SurfacePiece {
    ZEOFace* face;
    short orientation;
    bool isKept;
  };

  ZEOQDPolySculptingTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData, ZEOBody& bodyToSculpt);

  // The results of the last run. A body belongs to whoever takes it.
  ZEOBody* TakeVolume(Side side) { return _Held.Release(_Sides[side].volume); }
  ZEOBody* TakeScar() { return _Held.Release(_Scar); }
  std::array<ZEOBody*, 2> TakeResultsOfMatterBody(int index);
  const std::array<short, 2>& GetScarOrientations() const { return _ScarOrientations; }

  void Clear() override;
  void FinalizeOutputError() override;
  void RequireDefinitionOfInputAndOutputObjects() override;
  void DeclareInputBodiesWithPersistentMeshes(ZEOListPtrZEOBody& bodies) override;
  short GetRecordVersion() const override { return 13; }
  void DescribeRecord(ZEOQDPolyRecord& record) override;
  void DumpExt(ZEOKVXOutput& out) override;
  void DumpOutputExt(ZEOKVXOutput& out) override;
  void WriteOutputExt(ZEOKVXStream& stream) override;
  unsigned char ValidateOutputExt(ZEOKVXStream& reference, ZEOKVXOutput& report, int version) override;

  // The inputs of a record, until the fields that determine their roles are read.
  ZEOListPtrZEOBody recordedBodies, recordedMatterBodies;

 private:
  // Record
  template <class Visit>
  void VisitSewnInputs(Visit visit) const;
  static ZEOBody* TakeRecordedBody(ZEOQDPolyRecord& record, ZEOListPtrZEOBody& bodies);
  void DescribeBodiesToSew(ZEOQDPolyRecord& record);
  void DescribeFootprint(ZEOQDPolyRecord& record);
  void DescribeImprints(ZEOQDPolyRecord& record);
  void DescribeStoppers(ZEOQDPolyRecord& record);
  static void DescribeOutput(ZEOQDPolyRecord& record, std::array<ZEOBody*, 3>& bodies);

  // The run
  int RunSteps() override;
  void ForgetResults();
  HRESULT Sculpt();
  void ReportUnusedInputs();
  void CompleteJournals();
  void CompleteJournal(ZEOKVXJournalList& journal, ZEOBody& body) const;
  void ReturnToGivenBody();
  void HandOverJournals();
  void ReportCellsApart(const SideState& state);
  HRESULT DivideMatterBodies();

  // The result
  HRESULT JoinBodiesToSew();
  HRESULT BuildResultBody();
  HRESULT JoinSkins(ZEOBody& seam, ZEOBody& sewn);
  HRESULT KeepSkinsApart(ZEOBody& seam, ZEOBody& sewn);
  bool IsTight(const ZEOBody& sculpted) const;
  bool IsBalanced(const ZEOBody& rest, const ZEOBody& sewn) const;
  HRESULT CombineVolumes();
  HRESULT FailToChange();
  void TakeScarOfCombination();
  ZEOBody* SculptVolumes();
  std::vector<SurfacePiece> ChoosePieces(const ZEOBody& combined, const ZEOKVXJournalList& journal) const;
  bool HasFilm(const std::vector<SurfacePiece>& pieces, const ZEOKVXJournalList& journal) const;
  ZEOBody* SculptSurface();
  ZEOBody* BuildSurface(const std::vector<SurfacePiece>& pieces);
  bool KeepsWalls(const ZEOBody& combined, const ZEOKVXJournalList& journal);
  bool KeepsVolumesApart(const ZEOBody& former, const ZEOBody& combined, const ZEOKVXJournalList& journal);
  void ReportCombination(const ZEOBody& former, const ZEOBody& combined, const ZEOKVXJournalList& journal);
  ZEOBody* SewNewSkin();
  ZEOBody* TakeRestOfSkin(ZEOBody& seam, const ZEOBody& sewn);
  ZEOBody* SplitSkin(ZEOBody& seam, const ZEOBody& sewn, double threshold);
  ZEOBody* SeparateSkin(ZEOBody& seam, const ZEOBody& sewn);
  ZEOBody* JoinBodies(const ZEOListPtrZEOBody& bodies, bool isVolume, const Journals& journals);
  void TakeScar(ZEOBody& seam, bool isTurned);
  // Returns the side of the seam on which the rest of the old skin lies.
  short GetSideOfRest() const { return GetOutwardOrientation() == 1 ? -GetSkinOrientation() : GetSkinOrientation(); }
  // Returns the journals for the new skin, including that of the seam.
  Journals GetSkinJournals();

  ZEOBody* _BodyToSew = nullptr;         // all that are sewn as a whole
  bool _IsCombined = false;              // the result comes from the volumes, not from the skins
  ZEOBody* _PartitioningBody = nullptr;  // divides the matter bodies; null if the result does
  ZEOBody* _SculptedBody = nullptr;
  ZEOBody* _Scar = nullptr;
  std::array<short, 2> _ScarOrientations{};
  ZEOQDPolyWorkingObjects _Held;  // results, until the caller takes them
};
