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
  std::optional<ZEOMathPlane> clientPlane;  // its normal is the draft direction

  struct Strip {
    short side;
    double angle;
    double value;  // the length, or the offset of the plane
    bool isUpToPlane;
  };
  std::vector<Strip> strips;  // they follow those of the profiles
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
  std::optional<JournalInfo> journalInfo;  // without it, the configuration decides
};

// The implementation object of ZEOQDPolySweepDraftTopOper. A run (`Compute`) has these steps:
//  1. PrepareGuide makes wires of the guide, with vertices wherever a profile is given.
//  2. ZEOQDPolySweepDraftProfileMaster checks the profiles, and finds the steps from wire to wire.
//  3. ComputeStrips builds the strips, each from the wire on which the one before ended. A volume gets one more, back
//     to the first wire. ZEOQDPolySweepDraftAdvTopExt makes all wires first, and then the strips.
//  4. For one strip, ZEOQDPolyDraftStripEngine offsets the wire and builds the faces between both: a ribbon or, where
//     strips meet, what ZEOQDPolyDraftStripMeetings.cpp makes.
//  5. FillClosureFaces closes a volume at the ends of open wires, and BuildResult makes one body of everything.
//
// ZEOMathSharpAngle decides where a wire has a corner. Two steps find more corners. For the planes of profiles, there
// is also one where two straight edges turn by less, as no curve continues there (`FindTurn` of
// ZEOQDPolyBisectorPlanesEngine). For strips that are roofs, each vertex is one, as its edges get separate slopes
// (`AddLine` of ZEOQDPolyRoofSlopes).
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

  // Returns the number of the strip, or 0 for one that can't be built, which is left out.
  int AddStrip(const ZEOQDPolySweepDraftOptions::Strip& strip);
  HRESULT AddConstraint(ZEOWire* wire, int extremity, ZEOBody* planarBody, double deviationAngle);

  // A border of the result, and the side of its edges on which the result lies.
  struct Boundary : ZEOQDPolyOrientedCells {
    short side = 2;
  };
  // The border of the sweep at one end of an open wire.
  struct Extremity {
    ZEOVertex* guideVertex;
    bool isStart;
    ZEOVertex *first, *last;  // ends of the chain of edges
    Boundary edges = {};
    ZEOFace* closureFace = nullptr;
  };
  // The results of a run other than its body.
  struct Outputs {
    std::vector<Extremity> extremities;
    Boundary referenceBoundary, oppositeBoundary;
    ZEOListPtrZEOCell extrapolationFaces;
    HRESULT extrapolationStatus = S_FALSE;

    void Append(const Outputs& others);
  };
  const Outputs& GetOutputs() const { return _Outputs; }

  ZEOQDPolySweepDraftOptions options;
  // The inputs of a record. `DescribeRecord` takes from them what belongs to the options.
  ZEOListPtrZEOBody recordedBodies;
  ZEOListPtrZEOVertex recordedVertices;
  ZEOListPtrZEOIKVXObject recordedFurther;

 protected:
  using Profile = ZEOQDPolySweepDraftProfile;
  using Bisector = ZEOQDPolyBisectorPlanesEngine::Bisector;
  // The directions in which vertices of a wire are moved.
  struct Directions {
    ZEOListPtrZEOVertex vertices;
    std::vector<ZEOMathVector2D> values;
  };

  // Removes what a run made, however the run ends.
  struct Cleaner {
    ZEOQDPolySweepDraftTopExt& sweep;
    ~Cleaner() { sweep.RemoveWorkingBodies(); }
  };
  // Returns the guide as wires that are cut where profiles require it, and places the local profiles on them. Returns
  // null on failure.
  ZEOBody* PrepareGuide(std::vector<Profile>& profiles);

  virtual void SetProfileMasterOptions(ZEOQDPolySweepDraftProfileMaster& master);
  // Builds the strips and adds their bodies to `_StripBodies`. The local profiles are those of the working guide.
  // Returns S_FALSE if a strip fills all the space inside its wires.
  virtual HRESULT ComputeStrips(const ZEOQDPolySweepDraftProfileMaster& master, const std::vector<Profile>& profiles);

  // Creates a progress bar within the share of the group of wires that is being built.
  ZEOKVXProgressBar* CreateChildProgressBar(double start, double end);

  // Returns whether the profile leads back to its start, as that of a volume does. Strips up to planes aren't part of a
  // profile.
  bool HasClosedProfile() const {
    return options.volumeClosure &&
           std::ranges::none_of(options.strips, &ZEOQDPolySweepDraftOptions::Strip::isUpToPlane);
  }
  bool IsPlanar() const { return options.planarProfileMode || !options.constraints.empty(); }
  // Returns the vertex of the guide from which the end of an offset wire comes. Other vertices are returned as they
  // are.
  ZEOVertex* GetOrigin(ZEOVertex* vertex) const;
  static Directions ReadDirections(const std::vector<Bisector>& bisectors);

  void ReadProfiles();
  std::optional<Profile> MakeStripsProfile() const;
  std::vector<Profile> MakeWholeProfiles(const std::vector<Profile>& localProfiles) const;
  // Finds the side to which each strip leads in all profiles, or 2 if it leads straight on. Returns E_FAIL if profiles
  // disagree.
  HRESULT FindProfileSides(const std::vector<Profile>& profiles, std::vector<short>& sides) const;
  void SetTarget(Engine& engine) const;
  // Reads the borders of the result on the first and on the last strip.
  void ReadBoundaries(const Engine& engine, bool isFirst, bool isLast);
  void SetCommonOptions(Engine& engine, int ribbonRank) const;
  std::vector<ZEOQDPolyDraftStripOptions::Deviation> FindDeviations(const ZEOBody& wires, int from, int to) const;
  static std::vector<Profile> MoveProfiles(const ZEOBody& wires, const std::vector<Profile>& profiles,
                                           const std::vector<Engine::Filiation>& filiation, bool skipsFirst);
  void KeepOrigins(const Engine& engine);

  // How a strip leads from wire to wire: the steps of a coupling, the points of the profiles before and behind each
  // step, and the profiles on the wire behind it. The profiles may be unknown.
  struct Way {
    ZEORawCollint steps;
    std::vector<int> points;
    std::vector<std::vector<Profile>> profiles;
  };
  struct Ribbon {
    int rank;
    bool isLast;
    double start, end;  // its share of the progress
  };
  static bool LeadsToTheRight(const Way& way);
  // Builds the strip between existing wires, which are added to the list. If the last strip is extended to the target,
  // `toTarget` is the engine that made its wire.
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
  ZEOQDPolyWorkingObjects _Made;  // during a run
  ZEOBody* _Target = nullptr;     // the target of the options as a polyhedral body, during a run
  // The profiles and strips of the options, as a run uses them.
  struct {
    std::optional<Profile> everywhere;
    std::vector<Profile> atVertices;  // on the working guide; empty if all are the same
    std::vector<Profile> toShow;      // all profiles at vertices, for debug bodies
    std::vector<ZEOQDPolySweepDraftOptions::Strip> strips;
  } _Profiles;
  ZEOListPtrZEOBody _StripBodies;
  Outputs _Outputs;

 private:
  int CountStrips() const;
  bool DoWiresTouch() const;
  // How strips lead between existing wires. A run may have to try several ways.
  struct Attempt {
    bool followsWires = true;     // strips end on the wires in between if parts of these are lost
    bool isCutFromStart = false;  // see ZEOQDPolyDraftStripOptions
    bool joinsTouchingWires = false;
  };
  ZEOBody* Compute(const Attempt& attempt);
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

  // The wire that the strips have reached, with the values that hold there.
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

  std::unordered_map<ZEOVertex*, ZEOVertex*> _Origins;  // by end of an offset wire: the vertex of the guide
  Attempt _Attempt;
  std::pair<double, double> _ShareOfProgress{0, 1};          // where the current group begins, and how much it is
  const ZEOBody *_AllWires = nullptr, *_OwnWires = nullptr;  // see ZEOQDPolyDraftStripOptions
  bool _HasDividedWay = false;                               // a strip was divided at the wires in between
  int _ExtrapolationMode = 0, _ExtrapolationLevel = 0;       // see ZEOQDPolyDraftStripOptions
  bool _HasJournalInfoOnFaces = false, _HasJournalInfoOnSideEdges = false;
  ZEOQDPolyWorkingObjects _DebugBodies;  // until the next run
};
