#pragma once

#include <memory>
#include <utility>
#include <vector>

#include "QDPolyBasicOper/ZEOQDPolyOperTopExt.h"
#include "ZEOQDModelInterfaces/ZEOOperatorOptions.h"
#include "ZEOQDPolyTessImages.h"
#include "conversion/ZEOQDPolyTessOptions.h"
#include "framework/ZEOQDPolyCrossFactory.h"

class PolyTessBodyBuilder;
class ZEOKVXTessBody;
class ZEOQDPolyBodyCheckerCleanerTopOper;
class ZEOQDPolyTessBodyDriver;

// Tessellates a body, copies the tessellation into a new body, and checks that one. If faces cross, meshes them again
// or heals the body.
class ZEOQDPolyTessBodyTopExt : public ZEOQDPolyOperTopExt {
  ZEO_POLY_EXTENSION(ZEOQDPolyTessBodyTopExt, "PolyTessBody")

  ZEOQDPolyTessBodyTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData, ZEOBody& body,
                          ZEOQDPolyTessBodyDriver* driver);

  ZEOQDPolyTessOptions options;
  void SetAccuracyLevel(ZEOQDTessAccuracyLevel level) { _InputAccuracyLevel = level; }
  void EnableVolumeJournalMode() { _VolumeJournalMode = 1; }
  void ForceHealOnInvalidResult() { _ForceHealOnInvalidResult = 1; }
  void EnableHealingVolumeFilter(unsigned char enable = 1) { _EnableHealVolumeFilter = enable; }
  void EnableCanonicityTransfer() { _EnableCanonicityTransfer = 1; }
  void AddListOfSpecFaces(const ZEOListPtrZEOFace& faces, double sag, double angle, double step) {
    _SpecFaceGroups.push_back({faces, sag, angle, step});
    _SpecFaceGroups.back().faces.RemoveNulls();
  }
  // Sets the faces of all groups for a record that is about to be read.
  void SetRecordedSpecFaces(const ZEOListPtrZEOIKVXObject& faces) { _RecordedSpecFaces = faces; }
  bool HasSpecFaces() const { return !_SpecFaceGroups.empty(); }
  ZEOQDPolyCrossFactory& GetCrossFactory() { return _CrossFactory; }
  // Frees the memory of the tessellation after the run, for replays, which run only once.
  void EmptyBodyCacheAfterRun() { _EmptyBodyCache = 1; }

  void AfterRun() override;
  int RunOperator() override;
  unsigned char IsPolyOperator() override { return 0; }
  void RequireDefinitionOfInputAndOutputObjects() override;
  void OptionalDefinitionOfInputs(ZEOListPtrZEOIKVXObject& objects) override;
  void OptionalDefinitionOfOutputs(ZEOListPtrZEOIKVXObject& objects) override;
  void Clear() override;
  unsigned char AuthorizeConversionToExactResult() override { return 0; }
  unsigned char IsOperatorCellTrackerCompliant() override { return 1; }

  short GetRecordVersion() const override { return 6; }
  void DescribeRecord(ZEOQDPolyRecord& record) override;
  void DumpExt(ZEOKVXOutput& out) override;
  using ZEOQDPolyOperTopExt::DumpOutputExt;
  void DumpOutputExt(ZEOKVXOutput& out) override;
  void WriteOutputExt(ZEOKVXStream& stream) override;
  unsigned char ValidateOutputExt(ZEOKVXStream& reference, ZEOKVXOutput& report, int version) override;
  int CheckInputExt(ZEOKVXOutput& out) override;
  int CheckOutputExt(ZEOKVXOutput& out) override;

 protected:
  ~ZEOQDPolyTessBodyTopExt() override;

  // Does a whole run, traced under this name with this number.
  int RunAs(const char* label, int number);
  // Gets the geometric polyhedral body from the last check, the first or the second one. `rebuilt` is the new body that
  // the check has made if the domains were wrong.
  virtual void FinalizeGeoPolyBody(ZEOQDPolyBodyCheckerCleanerTopOper&, int /*checkIndex*/, ZEOBody* /*rebuilt*/) {}

  // Returns the map from each topology that the run made to its source.
  const ZEOMapOfPtrToPtr& GetSources() const { return _Images.GetSources(); }

  ZEOBody& _InputBody;
  // Set in the operator that creates a geometric polyhedral body. It meshes face groups with their own values, always
  // checks the body, and accepts whatever it gets.
  bool _GeoMode = false;
  unsigned char _EnableCanonicityTransfer = 0;
  static constexpr short _MeshOriVsSurfacicShell = -1;

 private:
  using FacePair = std::pair<ZEOFace*, ZEOFace*>;

  struct Check;
  struct Work;

  HRESULT InternalRun();
  HRESULT ControlSAG();
  ZEOQDPolyTessOptions::Limit GetMaxStep() const;
  ZEORef<ZEOKVXTessBody> CreateTessBody() const;
  HRESULT SetSpecFaces(ZEOKVXTessBody& tessellation) const;
  ZEOBody* Tessellate();
  void HandOver(Work& work);
  void ReportFiliation(ZEOKVXJournalList& journal, Work& work) const;
  void ReportCellTrackerFiliation(ZEOKVXJournalList& journal, Work& work) const;

  // Checks and healing. Each step may replace the working body by a better one.
  bool AllowsInvalidResult() const;
  bool IsCheckExpected() const;
  bool IsHealingActivated() const;
  HRESULT CheckAndRepair(Work& work);
  void Repair(Work& work);
  void RemeshCrossingFaces(Work& work);
  void chkcln_CheckBody(Work& work);
  void chkcln_ProcessAnomalies(Work& work);
  void chkcln_HealBody(Work& work);

  // Returns a copy of the working body in which these faces are meshed so that they no longer cross. Returns null if
  // that changes nothing.
  ZEOBody* chkcln_TessUpdate(std::vector<FacePair> pairs, Work& work);
  void SortFacePairs(std::vector<FacePair>& pairs) const;
  ZEOBody* DuplicateList(ZEOBody& body, const std::vector<ZEOCell*>& sources, ZEORef<ZEOKVXJournalList>& journal);
  ZEOBody* DuplicateListInBody(ZEOBody& body, const ZEOListPtrZEOCell& touched, ZEOKVXJournalList* journal);
  // `validities` contains what is known of each pair. It may be empty.
  static void DumpFAPairs(const std::vector<FacePair>& pairs, const std::vector<int>& validities = {});

  void DescribeOptions(ZEOQDPolyRecord& record);
  void DescribeSpecFaces(ZEOQDPolyRecord& record);
  void CompareTopology(const ZEOBody& result) const;
  void TraceVolumeImages(ZEOBody& result) const;
  void TraceFolds(ZEOBody& result) const;

  ZEOQDPolyCrossFactory _CrossFactory;  // destroyed last, since it may own everything else

  std::unique_ptr<ZEOQDPolyTessBodyDriver> _OwnDriver;  // read from a record
  ZEOQDPolyTessBodyDriver* _Driver;                     // may be null

  ZEOQDTessAccuracyLevel _InputAccuracyLevel = OptimizedTessAccuracy;
  unsigned char _VolumeJournalMode = 0;
  unsigned char _ForceHealOnInvalidResult = 0;
  unsigned char _EnableHealVolumeFilter = 0;
  unsigned char _EmptyBodyCache = 0;
  struct SpecFaces {
    ZEOListPtrZEOFace faces;
    double sag = 0.0, angle = 0.0, step = 0.0;
  };
  std::vector<SpecFaces> _SpecFaceGroups;
  ZEOListPtrZEOIKVXObject _RecordedSpecFaces;

  double _FinalSAG = 0.0;
  ZEOQDPolyTessImages _Images;
  std::unique_ptr<PolyTessBodyBuilder> _Builder;  // with the tessellation of the last run
  // What was done to the body: was it rebuilt by the check, meshed again, healed?
  enum Change { RebuiltVolumes, Synchronised, Healed, NbChanges };
  short _chk_array[NbChanges] = {};
};
