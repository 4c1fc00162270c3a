#pragma once

#include <array>
#include <optional>
#include <utility>
#include <vector>

#include "QDPolyAdvancedBool/ZEOQDPolyVolumeStepsTopExt.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOMathematics/ZEOMathPoint.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "framework/ZEOQDPolyErrorLocations.h"

class ZEOVolumePartitionBodyToolKit;

// A body that becomes part of the skin, with the bodies that connect its border with the body to sculpt: a cutting one
// and a filling one. Each may be null.
struct ZEOQDPolySculptingBodyToSew {
  ZEOBody* body = nullptr;
  short orientation = ZEOOrientationUnknown;  // 1 when its oriented normals point out of the matter, else -1
  std::array<ZEOBody*, 2> connecting{};
};

// A volume or surface that cuts out or fills in by itself.
struct ZEOQDPolySculptingImprintBody {
  ZEOBody* body = nullptr;
  short orientation = ZEOOrientationUnknown;  // as that of a body to sew
};

// Makes a volume of what lies between the skin and each body to sew, on both sides. The faces of these volumes that
// come from the connecting bodies are sewn to the bodies to sew. Where that new skin ends on the old one, the old one
// is split, and both are joined.
class ZEOQDPolySculptingTopExt : public ZEOQDPolyVolumeStepsTopExt {
  ZEO_POLY_EXTENSION(ZEOQDPolySculptingTopExt, "PolySculpting")

  // What is cut out of the body to sculpt, and what is filled in: everything is done for both alike. Lists of two have
  // one entry for each.
  enum Side { Cut, Fill };
  using BodyToSew = ZEOQDPolySculptingBodyToSew;
  using ImprintBody = ZEOQDPolySculptingImprintBody;

  struct StopperBody {
    ZEOBody* body = nullptr;
    double anchoringLength = 0.0;
  };
  struct MatterBody {
    ZEOBody* body = nullptr;
    std::array<ZEORef<ZEOKVXJournalList>, 2> journals;  // of what stays and of what goes
    std::array<ZEOBody*, 2> results{};
  };
  struct Request {
    bool isMade = false;
    ZEORef<ZEOKVXJournalList> journal;
  };
  struct SideOptions {
    bool isOnlyForInlay = false;
    bool ignoresUnconnectedLumps = false;
    Request volume;
    std::vector<ImprintBody> imprints;
    // Of the footprint, in degrees: along the bodies to sew, and along the connecting ones.
    std::array<double, 2> angles{};
    int nbAngles = 0;
  };
  struct Options {
    BodyToSew tool;  // given with the body to sculpt; see GetGivenBodiesToSew
    std::vector<BodyToSew> bodiesToSew;
    std::array<SideOptions, 2> sides;
    std::vector<StopperBody> stoppers;
    std::vector<MatterBody> matterBodies;
    Request scar;
    bool isSplitMode = false;
    bool splitsBodyToSculpt = true;

    int footprintMode = 0;
    ZEOMathDirection footprintDirection = ZEOMathI;
    std::optional<double> footprintMinLength;
  };
  Options options;

  // A face of the old surface or of the volumes on both sides, as the new surface may have it.
  struct SurfacePiece {
    ZEOFace* face;
    short orientation;
    bool isKept;
  };

  ZEOQDPolySculptingTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData, ZEOBody& bodyToSculpt);

  // All changes of the footprint go through these two. 1 where the environment decides.
  HRESULT EnableFootprintMinimization(const ZEOMathDirection& direction, const ZEORawColldouble& cuttingAngles,
                                      const ZEORawColldouble& fillingAngles, const double* minLength);
  void SetPrivateFootprintMinimization(const ZEOMathDirection& direction, int mode, double cuttingAngle,
                                       double fillingAngle, const double* minLength);

  // Of the last run. Whoever takes a body owns it.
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

  // The inputs of a record until its fields tell what they are.
  ZEOListPtrZEOBody recordedBodies, recordedMatterBodies;

 private:
  // One side of the run.
  struct SideState {
    ZEOListPtrZEOBody pieces;  // of the volume, from trims and imprints
    ZEOBody* volume = nullptr;
    ZEORef<ZEOKVXJournalList> journal;  // from the faces of the input bodies to those of the volume
    ZEOSetOfPtr touched;                // Faces of the input bodies of which the volume has a part.
    ZEOBody* scarPiece = nullptr;       // The faces of the volume that belong to the new skin.

    std::vector<ImprintBody> imprints;  // polyhedral
    ZEOListPtrZEOBody imprintVolumes;
    ZEOListPtrZEOBody unusedImprints;  // Those of them that the skin doesn't cut.
  };

  using Journals = std::vector<ZEOKVXJournalList*>;

  // Options

  // The tool is one of them when there is no other, and beside a single other one when it has several shells.
  std::vector<BodyToSew> GetGivenBodiesToSew() const;
  short GetOutwardOrientation() const;
  static constexpr const char* Operation = "QDPolyInPolySculptingOpe_ERR_9200";
  void ReadFootprintVariable(const char* text);
  void ReadFootprintAngle(const ZEOUnicodeString& text, bool isForCut, bool isForFill);
  int GetFootprintMode(Side side) const;
  short GetSkinOrientation() const { return _IsVolumic ? -1 : 1; }
  // Of the seam.
  short GetSideOfRest() const { return GetOutwardOrientation() == 1 ? -GetSkinOrientation() : GetSkinOrientation(); }
  bool HasWalls() const { return _Walls.Size() > 0; }
  bool SplitsSkin() const { return options.isSplitMode && options.splitsBodyToSculpt; }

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
  HRESULT CheckInputs();
  HRESULT PrepareSkin();
  HRESULT ShareFacesOfLumps();
  ZEOBody* MakeOuterSkin(const ZEOVolumePartitionBodyToolKit& volumes);
  void PrepareBodiesToSew();
  bool IsSewnAsWhole(const BodyToSew& sewn) const;
  void SplitTool();
  ZEOBody* TakePieceAround(const ZEOBody& border, ZEOListPtrZEOBody& pieces) const;
  HRESULT MakePolyhedral(ZEOBody*& body);
  HRESULT PrepareImprints();
  HRESULT PrepareStopper();
  HRESULT Sculpt();
  void CompleteJournals();
  void CompleteJournal(ZEOKVXJournalList& journal, ZEOBody& body) const;
  void ReturnToGivenBody();
  void HandOverJournals();
  void ReportCellsApart(const SideState& state);
  HRESULT DivideMatterBodies();
  // Over the next share of the progress.
  HRESULT RunStep(ZEOQDPolySubOperatorBase& step, double share);
  HRESULT TryRunStep(ZEOQDPolySubOperatorBase& step, double share);

  // What lies between the skin and the other bodies
  HRESULT ComputeCutAndFillBodies();
  HRESULT TrimSide(const BodyToSew& sewn, Side side, double share);
  ZEOListPtrZEOBody TrimVoids(ZEOBody& voids);
  HRESULT FailToTrim(ZEOError* taken);
  HRESULT FailToFit(const std::vector<ZEOQDPolyErrorLocation>& locations);
  HRESULT ImprintBodies();
  HRESULT Imprint(Side side, const ImprintBody& imprint, ZEOListPtrZEOBody& pieces);
  ZEOBody* FillWithMatter(ZEOBody& shells);
  HRESULT ImprintVolume(Side side, ZEOBody& volume, ZEOListPtrZEOBody& pieces);
  ZEOBody* TakeUncutLumps(const ZEOBody& volume, const ZEOQDPolySubOperatorBase& split);
  HRESULT ImprintTouchingVolume(Side side, ZEOBody& volume, ZEOListPtrZEOBody& pieces);
  HRESULT ImprintSurface(Side side, const ImprintBody& imprint, ZEOListPtrZEOBody& pieces);
  void AddPiece(Side side, ZEOQDPolySubOperatorBase& step, ZEOListPtrZEOBody& pieces);

  // The volume of a side, and its part of the new skin
  HRESULT BuildSideBody(Side side);
  HRESULT AddToVolume(Side side, ZEOListPtrZEOBody pieces);
  HRESULT RemoveFromVolume(Side side, ZEOBody& body);
  HRESULT AddUnusedImprints(Side side);
  HRESULT LeaveOutEnclosedShells(Side side);
  HRESULT EmptyOpenedVoids(ZEOListPtrZEOBody opened);
  void FindTouchedFaces(Side side);
  ZEOListPtrZEOBody FindOpenedVoids();
  ZEOBody* FindShellsInside(Side side, ZEOBody& volumes);
  HRESULT BuildScarBody(Side side);
  // Faces with these sources.
  bool IsOfNewSkin(const ZEOListPtrZEOGeometry& sources) const;
  bool IsOfSkin(const ZEOListPtrZEOGeometry& sources) const;
  HRESULT CleanScarPiece(Side side);
  void ReportScarEdges(Side side);
  void ReportUnusedInputs();

  // The result
  HRESULT JoinBodiesToSew();
  HRESULT BuildResultBody();
  HRESULT JoinSkins(ZEOBody& seam, ZEOBody& sewn);
  HRESULT KeepSkinsApart(ZEOBody& seam, ZEOBody& sewn);
  bool IsTight(const ZEOBody& sculpted) const;
  bool IsBalanced(const ZEOBody& rest, const ZEOBody& sewn) const;
  HRESULT CombineVolumes();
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

  // Cells and journals
  // Without a tolerance the resolution counts.
  ZEOBody* MakeBodiesCompatible(const ZEOListPtrZEOBody& bodies, ZEOKVXJournalList& journal, bool staysApart = false,
                                double tolerance = 0.0);
  ZEOListPtrZEOCell GetBorderEdges(ZEOBody& body);
  ZEOListPtrZEOGeometry CollectCells(ZEOBody& body);
  ZEOListPtrZEOBody GetInputs() const;
  // They follow the cells of the result, and those that only divide matter bodies.
  Journals GetJournals(bool isInResult);
  // The same for the new skin, with that of the seam.
  Journals GetSkinJournals();

  ZEOBody& _BodyToSculpt;
  ZEOBody* _Body = &_BodyToSculpt;  // Where its lumps touch, the same with common faces.

  // Of the run.
  bool _IsVolumic = false;   // The body to sculpt is a volume, and the skin its shells.
  ZEOListPtrZEOFace _Walls;  // The common faces of its volumes. No sewing keeps them.
  ZEOBody* _Skin = nullptr;
  std::vector<BodyToSew> _BodiesToSew;
  ZEOBody* _BodyToSew = nullptr;              // all that are sewn as a whole
  ZEOSetOfPtr _SewnFaces;                     // of these
  ZEOListPtrZEOBody _Stoppers;                // polyhedral
  ZEOBody* _Stopper = nullptr;                // all in one
  bool _LiesOnSkin = false;                   // A tool meets the skin, but nothing lies between them.
  ZEOBody* _PlaceOfCut = nullptr;             // The volume that is cut out, with the voids in it.
  bool _IsCombined = false;                   // The result comes from the volumes, not from the skins.
  double _AnchoringLength = 0.0;              // the greatest of the stoppers
  ZEOListPtrZEOBody _StopperPieces;           // cut out as well
  ZEOSetOfPtr _UsedCells;                     // of the input bodies, in the new skin
  ZEOBody* _PartitioningBody = nullptr;       // divides the matter bodies; the result unless set
  ZEORef<ZEOKVXJournalList> _RunJournal;      // from the input bodies to the result
  ZEORef<ZEOKVXJournalList> _MatterJournal;   // to the partitioning body, when that is no result
  ZEORef<ZEOKVXJournalList> _ScarJournal;     // of the seam, when it is asked for
  ZEORef<ZEOKVXJournalList> _SharingJournal;  // from the body to sculpt to that with common faces
  double _Progress = 0.0;

  // Results
  ZEOQDPolyWorkingObjects _Held;  // until the caller takes them
  std::array<SideState, 2> _Sides;
  ZEOBody* _Scar = nullptr;
  std::array<short, 2> _ScarOrientations{};
  ZEOBody* _SculptedBody = nullptr;
};
