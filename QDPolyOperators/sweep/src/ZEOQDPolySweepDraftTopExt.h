#pragma once

#include <algorithm>
#include <deque>
#include <optional>
#include <unordered_map>
#include <vector>

#include "ZEOQDPolyStripsTopExt.h"
#include "ZEOQDPolySweepDraftProfiles.h"
#include "framework/ZEOQDPolyWorkingObjects.h"
#include "sweep/ZEOQDPolySweepWireCoupling.h"

struct ZEOQDPolySweepDraftOptions {
  std::optional<ZEOMathPlane> clientPlane;  // The draft direction is its normal.

  struct Strip {
    short side;
    double angle;
    double value;  // The length, or the offset of the plane.
    bool isUpToPlane;
  };
  std::vector<Strip> strips;  // After those of the profiles.
  std::optional<ZEOQDPolySweepDraftProfile> globalProfile;
  std::vector<ZEOQDPolySweepDraftProfile> localProfiles;
  std::vector<ZEOQDPolySweepDraftPlanarProfileConstraint> constraints;

  ZEOBody* target = nullptr;
  ZEOBody* bodyOfVertices = nullptr;
  bool coneEnvelope = false;
  bool roundedMode = true;
  bool skeletonMode = false;
  bool planarProfileMode = false;
  bool volumeClosure = false;
  bool optimizedExtrapolation = false;
  bool extrapolatesByExtrusion = false;
  int ribbonStartingRank = 1;
  struct JournalInfo {
    bool onFaces, onSideEdges;
  };
  std::optional<JournalInfo> journalInfo;  // Without, the configuration decides.
};

// The implementation object of ZEOQDPolySweepDraftTopOper. This is the way of a run, Compute:
//  1. PrepareGuide makes wires of the guide, which have vertices wherever a profile is given.
//  2. ZEOQDPolySweepDraftProfileMaster checks the profiles, and finds the steps from wire to wire.
//  3. ComputeStrips builds the strips, each from the wire on which the one before ended. A volume gets one more, back
//     to the first wire. ZEOQDPolySweepDraftAdvTopExt makes all wires first, and then the strips.
//  4. For one strip, ZEOQDPolyDraftStripEngine offsets the wire, and lays faces between both: a ribbon, or what
//     ZEOQDPolyDraftStripMeetings.cpp makes where strips meet.
//  5. FillClosureFaces closes a volume at the ends of open wires, and BuildResult makes one body of all.
//
// A wire has a corner where ZEOMathSharpAngle says so. Two steps count more: for the planes of profiles also two
// straight edges that turn by less have one (FindTurn of ZEOQDPolyBisectorPlanesEngine), as no curve goes on there; for
// strips that are roofs each vertex is one (AddLine of ZEOQDPolyRoofSlopes), as its edges get slopes of their own.
class ZEOQDPolySweepDraftTopExt : public ZEOQDPolyStripsTopExt {
  ZEO_POLY_EXTENSION(ZEOQDPolySweepDraftTopExt, "PolySweepDraft")

  ZEOQDPolySweepDraftTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData, ZEOBody& guide,
                            const ZEOMathDirection& direction);
  ZEOQDPolySweepDraftTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData, ZEOBody& guide,
                            const ZEOMathPlane& plane);

  int RunOperator() override;
  void Clear() override;
  void ManageVersioning() override;
  void RequireDefinitionOfInputAndOutputObjects() override;
  short GetRecordVersion() const override { return 9; }
  void DescribeRecord(ZEOQDPolyRecord& record) override;
  void DumpExt(ZEOKVXOutput& out) override;
  using ZEOQDPolyOperTopExt::DumpOutputExt;
  void DumpOutputExt(ZEOKVXOutput& out) override;

  // Answers its number; 0 for one that cannot be built, which is left out.
  int AddStrip(const ZEOQDPolySweepDraftOptions::Strip& strip);
  HRESULT AddConstraint(ZEOWire* wire, int extremity, ZEOBody* planarBody, double deviationAngle);

  // The side border of the sweep at one end of an open wire.
  struct Boundary : ZEOQDPolyOrientedCells {
    short side = 2;
  };
  struct Extremity {
    ZEOVertex* guideVertex;
    bool isStart;
    ZEOVertex *first, *last;  // Of the chain.
    Boundary edges = {};
    ZEOFace* closureFace = nullptr;
  };
  // What a run tells besides its result.
  struct Outputs {
    std::vector<Extremity> extremities;
    Boundary referenceBoundary, oppositeBoundary;
    ZEOListPtrZEOCell extrapolationFaces;
    HRESULT extrapolationStatus = S_FALSE;

    void Append(const Outputs& others);
  };
  const Outputs& GetOutputs() const { return _Outputs; }

  ZEOQDPolySweepDraftOptions options;
  // The inputs of a record, from which reading it takes what belongs to the options.
  ZEOListPtrZEOBody recordedBodies;
  ZEOListPtrZEOVertex recordedVertices;
  ZEOListPtrZEOIKVXObject recordedFurther;

 protected:
  using Profile = ZEOQDPolySweepDraftProfile;
  using Bisector = ZEOQDPolyBisectorPlanesEngine::Bisector;
  // In which vertices of a wire move.
  struct Directions {
    ZEOListPtrZEOVertex vertices;
    std::vector<ZEOMathVector2D> values;
  };

  // What was made goes whichever way the run ends.
  struct Cleaner {
    ZEOQDPolySweepDraftTopExt& sweep;
    ~Cleaner() { sweep.RemoveWorkingBodies(); }
  };
  // The guide as wires, cut where profiles ask for it, and the local profiles on it.
  ZEOBody* PrepareGuide(std::vector<Profile>& profiles);

  virtual void SetProfileMasterOptions(ZEOQDPolySweepDraftProfileMaster& master);
  // Appends the bodies of the strips. The local profiles are those of the working guide.
  virtual HRESULT ComputeStrips(const ZEOQDPolySweepDraftProfileMaster& master, const std::vector<Profile>& profiles);

  // Within the share of the group of wires that is built.
  ZEOKVXProgressBar* CreateChildProgressBar(double start, double end);

  // That of a volume leads back to its start. Strips up to planes are no part of a profile.
  bool HasClosedProfile() const {
    return options.volumeClosure &&
           std::ranges::none_of(options.strips, &ZEOQDPolySweepDraftOptions::Strip::isUpToPlane);
  }
  bool IsPlanar() const { return options.planarProfileMode || !options.constraints.empty(); }
  // Strips for which this is given begin at a wire of their own, not at the guide.
  ZEOVertex* GetOrigin(ZEOVertex* vertex) const;
  static Directions ReadDirections(const std::vector<Bisector>& bisectors);

  void ReadProfiles();
  std::optional<Profile> MakeStripsProfile() const;
  std::vector<Profile> MakeWholeProfiles(const std::vector<Profile>& localProfiles) const;
  // The sides to which the strips of all profiles lead; 2 for those that lead straight on.
  HRESULT FindProfileSides(const std::vector<Profile>& profiles, std::vector<short>& sides) const;
  void SetTarget(Engine& engine) const;
  // What the operator tells of the first and of the last strip.
  void ReadBoundaries(const Engine& engine, bool isFirst, bool isLast);
  void SetCommonOptions(Engine& engine, int ribbonRank) const;
  std::vector<ZEOQDPolyDraftStripOptions::Deviation> FindDeviations(const ZEOBody& wires, int from, int to) const;
  static std::vector<Profile> MoveProfiles(const ZEOBody& wires, const std::vector<Profile>& profiles,
                                           const std::vector<Engine::Filiation>& filiation, bool skipsFirst);
  void KeepOrigins(const Engine& engine);

  // How a strip gets from wire to wire: the steps of a coupling, the points of the profiles before and behind each, and
  // the profiles on the wires behind them. The latter may be unknown.
  struct Way {
    ZEORawCollint steps;
    std::vector<int> points;
    std::vector<std::vector<Profile>> profiles;
  };
  struct Ribbon {
    int rank;
    bool isLast;
    double start, end;  // of the progress
  };
  static bool LeadsToTheRight(const Way& way);
  // Between wires that are there already, which are added to the list. The last one may go on to the target, by the
  // engine that made its wire.
  HRESULT ComputeRibbon(const Way& way, const Ribbon& ribbon, ZEOQDPolySweepWireCoupling& coupling,
                        std::vector<ZEOBody*>& wires, Engine* toTarget = nullptr);

  void CreateExtremities(const ZEOBody& wires);
  HRESULT ExtendExtremities(const ZEOQDPolySideEdges& sideEdges);
  HRESULT FillClosureFaces();
  ZEOBody* FillBorder(ZEOBody& border, const std::optional<ZEOMathPlane>& plane);
  std::optional<ZEOMathPlane> FindProfilePlane(const ZEOBody& border, const ZEOVertex& end) const;
  ZEOBody* BuildResult();
  void DeleteFromJournal(const ZEOBody& wires);
  void DeleteMiddleFromJournal(const ZEOBody& wires);

  ZEOBody& _Guide;
  ZEOQDPolyWorkingObjects _Made;  // During a run.
  ZEOBody* _Target = nullptr;     // That of the options as a polyhedral body, during a run.
  // Those of the options, as a run reads them.
  struct {
    std::optional<Profile> everywhere;
    std::vector<Profile> atVertices;  // of the working guide; none when all are the same
    std::vector<Profile> toShow;      // all of them
    std::vector<ZEOQDPolySweepDraftOptions::Strip> strips;
  } _Profiles;
  ZEOListPtrZEOBody _StripBodies;
  Outputs _Outputs;

 private:
  int CountStrips() const;
  bool DoWiresTouch() const;
  // How strips lead between wires that are there already. One run may have to try several.
  struct Manner {
    bool followsWires = true;     // Those between, where parts of these are gone behind them.
    bool isCutFromStart = false;  // See ZEOQDPolyDraftStripOptions.
    bool joinsTouchingWires = false;
  };
  ZEOBody* Compute(const Manner& manner);
  HRESULT ComputeGroups(ZEOBody& guide);
  HRESULT ComputeAlong(ZEOBody& guide, const std::vector<Profile>& localProfiles);
  void RemoveWorkingBodies();
  bool IsAlongDirection(const ZEODomain& wire) const;
  bool PrepareTarget();
  ZEOBody* CutGuide(ZEOBody& guide, std::vector<Profile>& profiles);
  ZEOBody* CutClosedEdges(ZEOBody& guide);
  void DescribeLocalProfiles(ZEOQDPolyRecord& record);
  void DescribeConstraints(ZEOQDPolyRecord& record);
  void DumpBisectorPlanes(ZEOKVXOutput& out);
  void BuildDebugBodies(const ZEOQDPolySweepDraftProfileMaster& master);

  // Where the strips have come to.
  struct Progress {
    ZEOBody* wire;
    Directions directions;
    std::vector<Profile> profiles;
    std::vector<short> sides;
    // For the closure of a volume: the local profiles with all their strips, on this wire and on each one since the
    // ribbon began.
    std::vector<Profile> wholeProfiles;
    std::vector<std::vector<Profile>> profilesOfWires = {};
  };
  HRESULT ComputeStrip(int rank, int count, Progress& progress, ZEOQDPolySweepWireCoupling* closure);
  void SetStripValues(int rank, const Progress& progress, ZEOQDPolyDraftStripOptions& values) const;
  HRESULT CloseVolume(const ZEOQDPolySweepDraftProfileMaster& master, int rank,
                      const std::vector<std::vector<Profile>>& profilesOfWires, ZEOQDPolySweepWireCoupling& coupling);
  std::vector<ZEORawCollint> DivideWay(const Way& way, ZEOQDPolySweepWireCoupling& coupling,
                                       std::unique_ptr<Engine>& roof);
  int RaiseWires(const ZEORawCollint& steps, const std::vector<Profile>& profiles, const std::vector<double>& heights,
                 ZEOQDPolySweepWireCoupling& coupling);

  std::unordered_map<ZEOVertex*, ZEOVertex*> _Origins;  // Of ends of wires: the vertex of the guide.
  Manner _Manner;
  std::pair<double, double> _ShareOfProgress{0, 1};     // where it begins, and how much it is
  bool _HasDividedWay = false;                          // A strip followed the wires between.
  int _ExtrapolationMode = 0, _ExtrapolationLevel = 0;  // See ZEOQDPolyDraftStripOptions.
  bool _HasJournalInfoOnFaces = false, _HasJournalInfoOnSideEdges = false;
  ZEOQDPolyWorkingObjects _DebugBodies;  // until the next run
};
