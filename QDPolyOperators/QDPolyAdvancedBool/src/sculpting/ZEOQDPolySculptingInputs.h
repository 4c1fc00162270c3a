#pragma once

#include <array>
#include <optional>
#include <vector>

#include "QDPolyAdvancedBool/ZEOQDPolyVolumeStepsTopExt.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOMathematics/ZEOMathPoint.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"

class ZEOVolumePartitionBodyToolKit;

// A body that becomes part of the skin, with the bodies that connect its border with the body to sculpt: a cutting one
// and a filling one. Each may be null.
struct ZEOQDPolySculptingBodyToSew {
  ZEOBody* body = nullptr;
  short orientation = ZEOOrientationUnknown;  // 1 if its oriented normals point out of the matter, otherwise -1
  std::array<ZEOBody*, 2> connecting{};
};

// A volume or surface that cuts out or fills in by itself.
struct ZEOQDPolySculptingImprintBody {
  ZEOBody* body = nullptr;
  short orientation = ZEOOrientationUnknown;  // as for a body to sew
};

// A sculpting has three layers, each with its own class and sources, and each only uses those before it: the inputs
// (here), the volumes on both sides of the skin (ZEOQDPolySculptingVolumes.h), and the result
// (ZEOQDPolySculptingTopExt.h).
//
// The first layer has the caller's options, and prepares the given bodies for the steps.
class ZEOQDPolySculptingInputs : public ZEOQDPolyVolumeStepsTopExt {
 public:
  // What is cut out of the body to sculpt, and what is filled in. Both are treated alike: lists of two have one entry
  // for each.
  enum Side { Cut, Fill };
  using BodyToSew = ZEOQDPolySculptingBodyToSew;
  using ImprintBody = ZEOQDPolySculptingImprintBody;

  struct StopperBody {
    ZEOBody* body = nullptr;
    double anchoringLength = 0.0;
  };
  struct MatterBody {
    ZEOBody* body = nullptr;
    std::array<ZEORef<ZEOKVXJournalList>, 2> journals;  // of what stays and of what is removed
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
    // Angles of the footprint, in degrees: along the bodies to sew, and along the connecting ones.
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

  void Clear() override;

  // All changes of the footprint are made by these two functions. They have no effect, and the first one returns 1, if
  // a variable of the environment determines the footprint.
  HRESULT EnableFootprintMinimization(const ZEOMathDirection& direction, const ZEORawColldouble& cuttingAngles,
                                      const ZEORawColldouble& fillingAngles, const double* minLength);
  void SetPrivateFootprintMinimization(const ZEOMathDirection& direction, int mode, double cuttingAngle,
                                       double fillingAngle, const double* minLength);

 protected:
  ZEOQDPolySculptingInputs(ZEOGeoPolyFactory& factory, const ZEOTopData& topData, ZEOBody& bodyToSculpt);

  // The prepared inputs, for all later steps.
  struct Inputs {
    ZEOBody* body = nullptr;  // to sculpt; with common faces if its lumps touch
    ZEOBody* skin = nullptr;  // its shells, or itself
    bool isVolumic = false;   // the body is a volume
    ZEOListPtrZEOFace walls;  // common faces of its volumes; no sewing keeps them
    std::vector<BodyToSew> bodiesToSew;
    ZEOSetOfPtr sewnFaces;                             // faces of the bodies that are sewn as a whole
    std::array<std::vector<ImprintBody>, 2> imprints;  // polyhedral, like the stoppers
    ZEOListPtrZEOBody stoppers;
    ZEOBody* stopper = nullptr;             // all in one
    double anchoringLength = 0.0;           // the greatest of the stoppers
    ZEORef<ZEOKVXJournalList> sharing;      // journal from the given body to the one with common faces
    ZEORef<ZEOKVXJournalList> conversions;  // journal from exact bodies to their polyhedral ones
  };

  HRESULT CheckInputs();
  HRESULT PrepareInputs();
  bool IsSewnAsWhole(const BodyToSew& sewn) const;
  // Returns all input bodies, with the body to sculpt first.
  ZEOListPtrZEOBody GetInputs() const;

  // Returns the bodies to sew that the caller has given. The tool is one of them if there is no other, and also beside
  // a single other one if the tool has several shells.
  std::vector<BodyToSew> GetGivenBodiesToSew() const;
  short GetOutwardOrientation() const;
  short GetSkinOrientation() const { return _Inputs.isVolumic ? -1 : 1; }
  int GetFootprintMode(Side side) const;
  void ReadFootprintVariable(const char* text);
  bool HasWalls() const { return _Inputs.walls.Size() > 0; }
  bool SplitsSkin() const { return options.isSplitMode && options.splitsBodyToSculpt; }

  // These run a step, with the next share of the progress.
  HRESULT RunStep(ZEOQDPolySubOperatorBase& step, double share);
  HRESULT TryRunStep(ZEOQDPolySubOperatorBase& step, double share);
  // Combines the bodies into one. Volumes that touch are merged, too, unless `staysApart` is set. Without a tolerance,
  // the resolution is used.
  ZEOBody* MakeBodiesCompatible(const ZEOListPtrZEOBody& bodies, ZEOKVXJournalList& journal, bool staysApart = false,
                                double tolerance = 0.0);
  ZEOBody* MakeOuterSkin(const ZEOVolumePartitionBodyToolKit& volumes);
  ZEOListPtrZEOCell GetBorderEdges(ZEOBody& body);
  // Returns the cells of a body that journals report: its faces and, for a skin, its border edges.
  ZEOListPtrZEOGeometry CollectCells(ZEOBody& body);

  ZEOBody& _BodyToSculpt;
  Inputs _Inputs;
  double _Progress = 0.0;

 private:
  void ReadFootprintAngle(const ZEOUnicodeString& text, bool isForCut, bool isForFill);
  HRESULT PrepareSkin();
  HRESULT ShareFacesOfLumps();
  void PrepareBodiesToSew();
  void SplitTool();
  ZEOBody* TakePieceAround(const ZEOBody& border, ZEOListPtrZEOBody& pieces) const;
  HRESULT MakePolyhedral(ZEOBody*& body);
  HRESULT PrepareImprints();
  HRESULT PrepareStopper();
};
