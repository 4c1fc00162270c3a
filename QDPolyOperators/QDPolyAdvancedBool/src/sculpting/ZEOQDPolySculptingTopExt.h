#pragma once

#include <array>
#include <optional>
#include <vector>

#include "QDPolyAdvancedBool/ZEOQDPolyVolumeStepsTopExt.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOMathematics/ZEOMathPoint.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"

class ZEOTopOpInError;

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
    BodyToSew tool;  // given with the body to sculpt; a body to sew when there are no others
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

  ZEOQDPolySculptingTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData, ZEOBody& bodyToSculpt);

  // All changes of the footprint go through these two. 1 where the environment decides.
  HRESULT EnableFootprintMinimization(const ZEOMathDirection& direction, const ZEORawColldouble& cuttingAngles,
                                      const ZEORawColldouble& fillingAngles, const double* minLength);
  void SetPrivateFootprintMinimization(const ZEOMathDirection& direction, int mode, double cuttingAngle,
                                       double fillingAngle, const double* minLength);

  // Of the last run. Whoever takes a body owns it.
  ZEOBody* TakeVolume(Side side) { return _Held.Release(_Sides[side].volume); }
  ZEOBody* TakeScar() { return _Held.Release(_Scar); }
  const std::array<short, 2>& GetScarOrientations() const { return _ScarOrientations; }

  void Clear() override;
  void ManageVersioning() override;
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
    ZEOListPtrZEOBody pieces;           // of the volume, from trims and imprints
    ZEOListPtrZEOCell faces;            // of these, what belongs to the new skin
    ZEORawCollint orientations;         // there
    ZEORef<ZEOKVXJournalList> journal;  // from the input bodies to the volume
    ZEOSetOfPtr sources;                // The input cells of which it has something.
    ZEOBody* volume = nullptr;
    ZEOBody* scarPiece = nullptr;  // the faces as a skin
    ZEOBody* imprintVolume = nullptr;
    ZEOListPtrZEOBody unusedImprints;  // Volumes that have nothing in common with the body.
  };
  // What a face of the input bodies is for the result.
  enum class FaceRole { None, Skin, Stopper, Imprint };

  // Options
  short GetOutwardOrientation() const;
  static ZEOTopOpInError* MakeRestrictionError();
  void ReadFootprintVariable(const char* text);
  void ReadFootprintAngle(const ZEOUnicodeString& text, bool isForCut, bool isForFill);
  int GetFootprintMode(Side side) const;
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
  HRESULT CheckInputs();
  HRESULT PrepareSkin();
  HRESULT PrepareBodiesToSew();
  void SplitTool();
  ZEOBody* TakePieceAround(const ZEOBody& border, ZEOListPtrZEOBody& pieces) const;
  HRESULT PrepareStopper();
  HRESULT Sculpt();
  void HandOverJournals();
  HRESULT DivideMatterBodies();
  // Over the next share of the progress.
  HRESULT RunStep(ZEOQDPolySubOperatorBase& step, double share);

  // What lies between the skin and the bodies to sew
  HRESULT ComputeCutAndFillBodies();
  HRESULT TrimSide(const BodyToSew& sewn, Side side, double share);
  HRESULT FailToTrim(ZEOError* taken);
  void ReportTrimmedFaces(const ZEOListPtrZEOCell& origins, const ZEOListPtrZEOCell& faces);
  void ReportUnusedCells(ZEOBody& body, const ZEOListPtrZEOCell& origins, const ZEOBody* volume);
  void TransferSideJournal(Side side, const ZEOKVXJournalList& journal, const ZEOBody& volume);

  // The volume of a side, and its part of the new skin
  HRESULT BuildSideBody(Side side);
  void FollowSideFaces(Side side);
  void ReportUnusedInputs(Side side);
  HRESULT BuildScarBody(Side side);
  void ReportScarEdges(Side side);

  // The result
  HRESULT JoinBodiesToSew();
  HRESULT BuildResultBody();
  HRESULT JoinScarPieces(ZEOBody*& sewn, ZEOBody*& seam);
  ZEOBody* SplitSkin(ZEOBody& seam);

  // Cells and journals
  HRESULT MakeBodiesCompatible(const ZEOListPtrZEOBody& bodies, ZEOBody*& combined, ZEOKVXJournalList& journal);
  ZEOListPtrZEOCell GetBorderEdges(ZEOBody& body);
  ZEOListPtrZEOGeometry CollectCells(ZEOBody& body);
  FaceRole GetFaceRole(const ZEOCell& face) const;
  std::vector<ZEOKVXJournalList*> GetRunJournals();
  std::vector<ZEOKVXJournalList*> GetSkinJournals();

  ZEOBody& _BodyToSculpt;
  bool _CombinesSafely = false;

  // Of the run.
  bool _IsVolumic = false;  // The body to sculpt is a volume, and the skin its shells.
  ZEOBody* _Skin = nullptr;
  std::vector<BodyToSew> _BodiesToSew;
  ZEOBody* _BodyToSew = nullptr;  // all that become part of the skin as they are
  ZEOBody* _Stopper = nullptr;
  double _AnchoringLength = 0.0;             // the greatest of the stoppers
  ZEOBody* _PartitioningBody = nullptr;      // divides the matter bodies; the result unless set
  ZEORef<ZEOKVXJournalList> _MatterJournal;  // what happens to the skin when only matter bodies are split
  ZEOSetOfPtr _NewFaces;                     // Of the volumes, those that come from no input.
  ZEOListPtrZEOGeometry _DeletedCells;
  ZEOListPtrZEOCell _ScarEdges;
  double _Progress = 0.0;

  // Results
  ZEOQDPolyWorkingObjects _Held;  // until the caller takes them
  std::array<SideState, 2> _Sides;
  ZEOBody* _Scar = nullptr;
  std::array<short, 2> _ScarOrientations{};
  ZEOBody* _SculptedBody = nullptr;
};
