#pragma once

#include <algorithm>
#include <memory>
#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

#include "WQ2CLAMP/ZEOSystem.h"
#include "framework/ZEOQDPolyWorkingObjects.h"
#include "framework/ZEOQDPolyWrappingOperTopExt.h"

class ZEOMshRWTPolyPreciseWrap;
class ZEOQDPolyPartitionCavityEngine;
class ZEOQDPolyTessBodyTopOper;

// What became of a container volume that has to be kept.
struct ZEOQDPolyCavityVolumeFollowUp {
  ZEOVolume* volume = nullptr;
  ZEOListPtrZEOVolume current;  // in the working operand
  unsigned char trimmed = 0;
  ZEOListPtrZEOVolume images;  // in the result
  ZEOListValZEOBoolean gapFilled;
};

// Extracts cavities. All containers and lids become one operand, which is healed: parts that touch get common faces,
// and the space between them is divided into volumes. An engine then distinguishes cavities from matter. The top of
// ZEOMshRWTPolyPreciseWrap.cpp explains why a cavity may be missing.
class ZEOQDPolyCavityExtractTopExt : public ZEOQDPolyWrappingOperTopExt {
  ZEO_POLY_EXTENSION(ZEOQDPolyCavityExtractTopExt, "PolyCavityExtract")
  static constexpr short DefaultLevel = 10704;

  struct Options {
    std::optional<double> openingSize;
    std::optional<double> internalGapSize;
    bool exteriorWrap = false;
    bool keepsOnlyLidCavities = false;
    ZEOBody* flowBox = nullptr;
    ZEOListPtrZEOBody flowPartition;
    ZEOListPtrZEOBody flowSides;
    ZEORawCollint flowSideOrientations;
    ZEOListPtrZEOVolume volumesToKeep;
    ZEORawCollint priorities;
    bool keepsOnlyContainers = false;
  };
  // The fields of the record. They determine the role of each input.
  struct Record {
    Options options;
    int nbContainersAndLids = 0;
    bool hasFlowBox = false;
    bool volumeJournalMode = false;
    void DescribeRecord(ZEOQDPolyRecord& record);
  };

  ZEOQDPolyCavityExtractTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData,
                               const ZEOListPtrZEOBody& containersAndLids);

  int RunOperator() override;
  void Clear() override;
  void ManageVersioning() override;
  unsigned char IsOperatorCellTrackerCompliant() override { return 0; }

  void RequireDefinitionOfInputAndOutputObjects() override;
  short GetRecordVersion() const override { return 4; }
  void DescribeRecord(ZEOQDPolyRecord& record) override;
  void DumpExt(ZEOKVXOutput& out) override;
  void DumpOutputExt(ZEOKVXOutput& out) override;

  // The results of a run other than its body.
  const ZEOListPtrZEOFace& GetAdditionalFaces() const { return _Answers.additionalFaces; }
  const ZEORawCollint& GetAdditionalFaceTypes() const { return _Answers.additionalFaceTypes; }
  struct UnusedLids {
    ZEOListPtrZEOFace faces;
    ZEOListPtrZEOBody bodies;
    ZEOListPtrZEOShell shells;
  };
  const UnusedLids& GetUnusedLids() const { return _Answers.unusedLids; }
  // Returns null if the volume wasn't to be kept.
  const ZEOQDPolyCavityVolumeFollowUp* GetFollowUp(const ZEOVolume* volume) const;
  HRESULT RetrieveSourceCellsFromImageCell(ZEOCell* cell, ZEOListPtrZEOCell& sources);

  // Removes cells that lie inside faces of the result, unless the inputs have these faces, too.
  HRESULT CleanResult(ZEOBody& result) const;

  Options options;

 protected:
  ~ZEOQDPolyCavityExtractTopExt() override;

 private:
  // Writes the CPU time of a step into the trace.
  class StepTimer {
   public:
    explicit StepTimer(const char* step) : _Step(step) { _Timer.Start(); }
    StepTimer(const StepTimer&) = delete;
    StepTimer& operator=(const StepTimer&) = delete;
    ~StepTimer();

   private:
    const char* _Step;
    ZEOCGATimer _Timer;
  };

  // Removes the working bodies at the end of a run, however it ends. They are kept if the sources of result cells may
  // be requested.
  struct WorkingBodiesScope {
    ZEOQDPolyCavityExtractTopExt& run;
    ~WorkingBodiesScope();
  };

  void DumpUnusedLids(ZEOKVXOutput& out) const;
  void DumpAdditionalFaces(ZEOKVXOutput& out);
  void DumpSources(ZEOKVXOutput& out);
  void DumpFollowUps(ZEOKVXOutput& out) const;

  void ForceConformalVolumes(int value);
  bool IsFlowRequested() const;
  bool IsExteriorWrapRequested() const;
  bool IsMatterRequested() const;

  // How space is divided: by the healing, which closes what touches, or by the precise wrap, which also closes larger
  // openings and gaps. With both, the wrap completes the healing.
  struct Way {
    bool heals = false, wraps = false;
    bool isTrial = false;  // tries a healing with larger gaps, although the wrap was requested
  };

  // The run
  std::vector<Way> ChooseWays();
  HRESULT ComputeOnWay(ZEOBody*& result);
  HRESULT CompleteHealing(ZEOBody*& partition);
  static void TraceResultOfTrial(const ZEOBody* result, bool isLast);
  ZEOBody* BuildFlowBoxOnTheFly();
  HRESULT MakePartition(ZEOBody*& partition);
  std::unique_ptr<ZEOQDPolyPartitionCavityEngine> CreateEngine(ZEOBody& partition);
  void ComputeCavities(ZEOBody& partition, ZEOBody*& result);
  HRESULT FailWithoutCavity();
  void CollectUnusedLids(bool failed);
  void RetrieveSourceCells(const ZEOCell& cell, ZEOListPtrZEOCell& sources);
  void RetrieveDirectSourceCells(const ZEOCell& cell, ZEOListPtrZEOCell& sources) const;

  // The working bodies
  HRESULT PrepareWorkingOperand();
  HRESULT PrepareWorkingBodies();
  void PrepareFollowUp();
  ZEOBody* PrepareWorkingBody(ZEOBody& body, double start, double end);
  ZEOBody* Tessellate(ZEOBody& body, const ZEOListPtrZEOVolume& volumesToKeep, double start, double end);
  void TranslateTessellationError();
  void FailOutOfRange();
  void FollowVolumes(const ZEOListPtrZEOVolume& volumes, const ZEOKVXJournalList& journal);
  void TrackCells(ZEOQDPolyTessBodyTopOper& tessellation, ZEOBody& body, ZEOBody& result);
  double GetStep() const;
  double GetHoleSize() const { return std::max(options.openingSize.value_or(0.0), _Sag); }
  double GetHealingGap() const;
  HRESULT SetWorkingOperand(ZEOBody& body);
  HRESULT ReplaceWorkingOperand(ZEOBody& body);
  HRESULT ImprintContactZonesInOperand();

  // Lids
  bool AreLidsRequested() const;
  static ZEOListPtrZEOFace GetShellFaces(const ZEOBody& body);
  void CollectLidFaces(const ZEOBody& body, const ZEOKVXJournalList& tessellation);
  ZEOListPtrZEOFace AnalyzeLidFacesFromBody(const ZEOBody& body);
  HRESULT ConstrainPreciseWrap(ZEOMshRWTPolyPreciseWrap& wrap) const;

  // The partition of space
  HRESULT HealAndFillWorkingOperand(ZEOBody*& healed);
  bool IsPartitionRequested() const;
  HRESULT RunPreciseWrap(ZEOBody*& partition);
  void SetSizes(ZEOMshRWTPolyPreciseWrap& wrap) const;
  HRESULT TakeResultOf(ZEOMshRWTPolyPreciseWrap& wrap, ZEOBody*& partition);
  void TakeCavities(ZEOBody& cavities, ZEOBody*& result);
  ZEOBody* ImportPartition(ZEOPolyBody& polyResult, const char* step);
  static bool CleanFillingDomains(ZEOBody& healed, ZEOQDPolyOperBodyJournal& journal);

  const ZEOListPtrZEOBody _ContainersAndLids;
  const int _RunIndex;  // counts these objects in the process

  // Settings that depend on the configuration
  unsigned char _HealingBooleanIfNoGap = 0;
  unsigned char _OpenCavitiesWithNoLids = 0;
  unsigned char _HasThinFaceAnalysis = 0;  // thin faces of exact bodies are no lids; off in runs without gaps to close
  double _Sag;
  std::optional<double> _Step;

  // The state of a run, which may try several ways.
  struct State {
    Way way;
    bool isWrapping = false;   // whether the wrap is the current step
    bool hasPartition = true;  // if not, there are only the cavities of the precise wrap
    ZEOListPtrZEOBody workingBodies;
    ZEOBody* workingOperand = nullptr;
    ZEOBody* healedOperand = nullptr;     // the working operand, if the wrap has to complete its healing
    ZEOSetOfPtr healedCavities;           // its volumes that are no matter
    ZEOListPtrZEOCell gapFillingVolumes;  // of the partition
    ZEOListPtrZEOFace lidFaces;           // of the working bodies
    int nbAnalyzedLids = 0;
    // Cells of bodies that the run has made, with the caller's cells from which they come. For reverse filiation only.
    std::unordered_map<const ZEOCell*, ZEOListPtrZEOCell> sources;
  };
  struct Answers {
    ZEOListPtrZEOFace additionalFaces;
    ZEORawCollint additionalFaceTypes;
    UnusedLids unusedLids;
    std::vector<ZEOQDPolyCavityVolumeFollowUp> followUps;
    ZEOMapOfPtrToInt followUpOfVolume;  // position of its follow-up, from 0
  };
  State _Run;
  Answers _Answers;
  bool _HasReverseFiliation = false;
  ZEOQDPolyWorkingObjects _Temporary;
};
